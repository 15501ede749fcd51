// Integrals 801 to 900: sinh and cosh; inverse functions; square roots.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Maps an integral number from 801 to 900 to one table entry: the integrand, an antiderivative of
// it and, on the last few rows, a condition on the parameters. Each case returns at once, so no
// row depends on another and nothing is kept between calls; a number without a case gives an entry
// built from empty braces. Formulas that change with their parameters hold their alternatives in
// cases and when. The fields are positional, so their order must stay. No constant of integration
// is written, and a changed row can be checked by differentiating its second field and comparing
// the result with the first.
Entry BuildIntegralRulesBlock9(int number) {
  switch (number) {
    // cosh is even, so the sign inside it has no effect, while the odd sinh turns the product into
    // -sinh(2x)/2, which integrates to -cosh(2x)/4. The fraction goes through frac because 1 / 4
    // between two int literals is integer division and gives 0.
    case 801: return {sinh(-x) * cosh(-x), (-frac(1, 4)) * cosh(-(2 * x))};
    case 802:
      return {sinh(-(a * x)) * cosh(x),
              cosh((1 - a) * x) / (2 * (1 - a)) - cosh((a + 1) * x) / (2 * (a + 1))};
    case 803:
      return {sinh(x) * cosh(-(b * x)),
              cosh((1 + b) * x) / (2 * (1 + b)) + cosh((1 - b) * x) / (2 * (1 - b))};
    // Rests on sinh(p)cosh(q) = (sinh(p + q) + sinh(p - q)) / 2. When a == b the difference term
    // would divide by zero, but its integrand is sinh(0) = 0, so only the sum term remains. With a
    // = b = 1 the second branch gives -cosh(2x)/4, the same as row 801.
    case 804:
      return {sinh(-(a * x)) * cosh(-(b * x)),
              cases(when(a != b,
                         -(cosh((a + b) * x) / (2 * (a + b))) - cosh((a - b) * x) / (2 * (a - b))),
                    when(a == b, -(cosh(2 * a * x) / (4 * a))))};
    case 805:
      return {sinh(x + b) * cosh(c * x + d), cosh((1 + c) * x + b + d) / (2 * (1 + c)) +
                                                 cosh((1 - c) * x + b - d) / (2 * (1 - c))};
    // Equal x coefficients make the difference half of the product the constant sinh(b - d)/2, so
    // it integrates to a term linear in x and not to a second cosh. With b = d that term vanishes
    // and cosh(2x + 2b)/4 is left.
    case 806: return {sinh(x + b) * cosh(x + d), cosh(2 * x + b + d) / 4 + (x / 2) * sinh(b - d)};
    case 807:
      return {sinh(a * x + b) * cosh(x + d), cosh((a + 1) * x + b + d) / (2 * (a + 1)) +
                                                 cosh((a - 1) * x + b - d) / (2 * (a - 1))};
    case 808:
      return {sinh(a * x + b) * cosh(a * x + d),
              cosh(2 * a * x + b + d) / (4 * a) + (x / 2) * sinh(b - d)};
    case 809:
      return {sinh(-(a * x) + b) * cosh(-(a * x) + d),
              -(cosh(-(2 * a * x) + b + d) / (4 * a)) + (x / 2) * sinh(b - d)};
    case 810:
      return {sinh(a * x + b) * cosh(c * x + d),
              (1 / (2 * (c + a))) * cosh((a + c) * x + b + d) +
                  (1 / (2 * (a - c))) * cosh((a - c) * x + b - d)};
    // The two slopes are -(a + c) and -a + c, and each must match between its cosh argument and
    // its divisor. For a = 1 and c = 3 they are -4 and 2, which gives -cosh(-4x + b + d)/8 +
    // cosh(2x + b - d)/4.
    case 811:
      return {sinh(-(a * x) + b) * cosh(-(c * x) + d),
              -(cosh(-((a + c) * x) + b + d) / (2 * (a + c))) +
                  cosh((c - a) * x + b - d) / (2 * (c - a))};
    case 812: return {sinh(x) * pow(cosh(x), 2), frac(1, 3) * pow(cosh(x), 3)};
    // Differentiating the result gives cosh(x)^2 * (sinh(x)cosh(3x) + cosh(x)sinh(3x)), and the
    // bracket is sinh(4x) by the addition formula. The factor 3 from each derivative cancels the
    // 1/3.
    case 813: return {pow(cosh(x), 2) * sinh(4 * x), frac(1, 3) * pow(cosh(x), 3) * cosh(3 * x)};
    case 814: return {pow(cosh(x) * sinh(x), 2), sinh(4 * x) / 32 - x / 8};
    // With u = 2x the integrand becomes sinh(u)^3 / 8 and dx becomes du / 2. Since sinh(u)^3
    // integrates to cosh(u)^3 / 3 - cosh(u), the common factor 1/16 leads to the divisors 48 and
    // 16.
    case 815:
      return {pow(sinh(x), 3) * pow(cosh(x), 3), pow(cosh(2 * x), 3) / 48 - cosh(2 * x) / 16};
    case 816: return {pow(sinh(x), n) * cosh(x), (1 / (n + 1)) * pow(sinh(x), n + 1)};
    // The substitution t = tanh(x/2) turns this into 2 dt / (a + 2bt - a t^2), and completing the
    // square gives the arctanh. Row 818 is the same with b replaced by -b: only the sign inside
    // the arctanh changes, because b enters the root squared.
    case 817:
      return {1 / (b * sinh(x) + a),
              (2 / sqrt(pow(a, 2) + pow(b, 2))) *
                  arctanh((a * tanh(x / 2) - b) / sqrt(pow(a, 2) + pow(b, 2)))};
    case 818:
      return {1 / (-(b * sinh(x)) + a),
              (2 / sqrt(pow(a, 2) + pow(b, 2))) *
                  arctanh((a * tanh(x / 2) + b) / sqrt(pow(a, 2) + pow(b, 2)))};
    case 819: return {1 / (pow(sinh(x), 2) + 1), tanh(x)};
    case 820: return {1 / (cosh(x) - 1), -coth(x / 2)};
    case 821: return {1 / (cosh(x) + 1), tanh(x / 2)};
    // For real nonzero x, sqrt(2) * coth(x) has a magnitude above sqrt(2), so it stays inside the
    // real domain of arccoth, which needs a magnitude above 1. The same value can be written as
    // arctanh(tanh(x) / sqrt(2)).
    case 822: return {1 / (pow(cosh(x), 2) + 1), sqrt(frac(1, 2)) * arccoth(sqrt(2) * coth(x))};
    case 823: return {1 / (cos(a) + cosh(x)), 2 * csc(a) * arctan(tanh(x / 2) * tan(a / 2))};
    case 824: return {1 / (cosh(a) + cosh(x)), (2 / sinh(a)) * arctanh(tanh(x / 2) * tanh(a / 2))};
    case 825: return {1 / (cosh(x) + sinh(x)), -exp(-x)};
    // The denominator collapses into one shifted function. For b > 1 it is sqrt(b^2 - 1) * sinh(x
    // + arctanh(1/b)), which integrates to a logarithm; for |b| < 1 it is sqrt(1 - b^2) * cosh(x +
    // arctanh(b)), which integrates to an arctan. The split also keeps the arctanh argument below
    // 1 in magnitude. The values b = 1 and b = -1 are rows 825 and 829.
    case 826:
      return {1 / (cosh(x) + b * sinh(x)),
              cases(when(b > 1, (1 / sqrt(pow(b, 2) - 1)) *
                                    ln(abs(tanh(x / 2 + frac(1, 2) * arctanh(1 / b))))),
                    when(abs(b) < 1, (1 / sqrt(1 - pow(b, 2))) * arctan(sinh(x + arctanh(b)))))};
    case 827:
      return {1 / (a * cosh(x) + sinh(x)),
              cases(when(abs(a) < 1, (1 / sqrt(1 - pow(a, 2))) *
                                         ln(abs(tanh(x / 2 + frac(1, 2) * arctanh(a))))),
                    when(a > 1, (1 / sqrt(pow(a, 2) - 1)) * arctan(sinh(x + arctanh(1 / a)))))};
    // Equal squares need their own branch, since the other two divide by the root of their
    // difference. That branch serves both signs: a = b = 1 gives sinh(x) - cosh(x) = -exp(-x), and
    // a = 1, b = -1 gives sinh(x) + cosh(x) = exp(x). For unequal squares, u = exp(x) makes the
    // denominator quadratic in u, and the sign of a^2 - b^2 decides between arctan and logarithm.
    case 828:
      return {
          1 / (a * cosh(x) + b * sinh(x)),
          cases(when(pow(a, 2) == pow(b, 2), sinh(x) / a - b * cosh(x) / pow(a, 2)),
                when(pow(a, 2) != pow(b, 2),
                     cases(when(pow(a, 2) > pow(b, 2),
                                (2 / sqrt(pow(a, 2) - pow(b, 2))) *
                                    arctan((a + b) * exp(x) / sqrt(pow(a, 2) - pow(b, 2)))),
                           when(pow(a, 2) < pow(b, 2),
                                (1 / sqrt(pow(b, 2) - pow(a, 2))) *
                                    ln(abs(((a + b) * exp(x) - sqrt(pow(b, 2) - pow(a, 2))) /
                                           ((a + b) * exp(x) + sqrt(pow(b, 2) - pow(a, 2)))))))))};
    case 829: return {1 / (cosh(x) - sinh(x)), exp(x)};
    case 830: return {1 / (-cosh(x) + sinh(x)), -exp(x)};
    case 831:
      return {1 / (cosh(x) - b * sinh(x)),
              cases(when(b > 1, -((1 / sqrt(pow(b, 2) - 1)) *
                                  ln(abs(tanh(x / 2 - frac(1, 2) * arctanh(1 / b)))))),
                    when(abs(b) < 1, (1 / sqrt(1 - pow(b, 2))) * arctan(sinh(x - arctanh(b)))))};
    case 832:
      return {1 / (a * cosh(x) - sinh(x)),
              cases(when(abs(a) < 1, -((1 / sqrt(1 - pow(a, 2))) *
                                       ln(abs(tanh(x / 2 - frac(1, 2) * arctanh(a)))))),
                    when(a > 1, (1 / sqrt(pow(a, 2) - 1)) * arctan(sinh(x - arctanh(1 / a)))))};
    case 833:
      return {
          1 / (a * cosh(x) - b * sinh(x)),
          cases(when(pow(a, 2) == pow(b, 2), sinh(x) / a + b * cosh(x) / pow(a, 2)),
                when(pow(a, 2) != pow(b, 2),
                     cases(when(pow(a, 2) > pow(b, 2),
                                (2 / sqrt(pow(a, 2) - pow(b, 2))) *
                                    arctan((a - b) * exp(x) / sqrt(pow(a, 2) - pow(b, 2)))),
                           when(pow(a, 2) < pow(b, 2),
                                (1 / sqrt(pow(b, 2) - pow(a, 2))) *
                                    ln(abs(((a - b) * exp(x) - sqrt(pow(b, 2) - pow(a, 2))) /
                                           ((a - b) * exp(x) + sqrt(pow(b, 2) - pow(a, 2)))))))))};
    // The denominator is the negative of the one in row 831, so both branches are that row with
    // the sign reversed. A change to either row has to be made in the other too.
    case 834:
      return {1 / (-cosh(x) + b * sinh(x)),
              cases(when(b > 1, (1 / sqrt(pow(b, 2) - 1)) *
                                    ln(abs(tanh(x / 2 - frac(1, 2) * arctanh(1 / b))))),
                    when(abs(b) < 1, -((1 / sqrt(1 - pow(b, 2))) * arctan(sinh(x - arctanh(b))))))};
    case 835:
      return {1 / (-(a * cosh(x)) + sinh(x)),
              cases(when(abs(a) < 1, (1 / sqrt(1 - pow(a, 2))) *
                                         ln(abs(tanh(x / 2 - frac(1, 2) * arctanh(a))))),
                    when(a > 1, -((1 / sqrt(pow(a, 2) - 1)) * arctan(sinh(x - arctanh(1 / a))))))};
    // This is the negative of row 833, yet no minus stands before the arctan or the logarithm.
    // Writing (b - a) in place of (a - b) supplies it: arctan is odd, and in the logarithm the
    // swap inverts the quotient, which negates its value.
    case 836:
      return {
          1 / (-(a * cosh(x)) + b * sinh(x)),
          cases(when(pow(a, 2) == pow(b, 2), -(sinh(x) / a) - b * cosh(x) / pow(a, 2)),
                when(pow(a, 2) != pow(b, 2),
                     cases(when(pow(a, 2) > pow(b, 2),
                                (2 / sqrt(pow(a, 2) - pow(b, 2))) *
                                    arctan((b - a) * exp(x) / sqrt(pow(a, 2) - pow(b, 2)))),
                           when(pow(a, 2) < pow(b, 2),
                                (1 / sqrt(pow(b, 2) - pow(a, 2))) *
                                    ln(abs(((b - a) * exp(x) - sqrt(pow(b, 2) - pow(a, 2))) /
                                           ((b - a) * exp(x) + sqrt(pow(b, 2) - pow(a, 2)))))))))};
    case 837:
      return {pow(arcsinh(x), 2),
              x * pow(arcsinh(x), 2) - 2 * sqrt(pow(x, 2) + 1) * arcsinh(x) + 2 * x};
    case 838:
      return {pow(arccosh(x), 2),
              x * pow(arccosh(x), 2) - 2 * sqrt(pow(x, 2) - 1) * arccosh(x) + 2 * x};
    // The derivative of arccosh(x / a) carries the factor abs(a) / a once a is taken out of the
    // root, so a / abs(a) is needed here to cancel it. For a > 0 the factor is 1; for a < 0 it is
    // -1, and without it the terms would add up where they should cancel.
    case 839:
      return {pow(arccosh((1 / a) * x), 2),
              x * pow(arccosh(x / a), 2) -
                  2 * (a / abs(a)) * sqrt(pow(x, 2) - pow(a, 2)) * arccosh(x / a) + 2 * x};
    case 840:
      return {x * arcsinh(x),
              ((2 * pow(x, 2) + 1) / 4) * arcsinh(x) - (x / 4) * pow(pow(x, 2) + 1, frac(1, 2))};
    case 841:
      return {x * arcsinh((1 / a) * x), ((2 * pow(x, 2) + pow(a, 2)) / 4) * arcsinh(x / a) -
                                            (x / 4) * (a / abs(a)) * sqrt(pow(x, 2) + pow(a, 2))};
    case 842:
      return {x * arccosh(x),
              ((2 * pow(x, 2) - 1) / 4) * arccosh(x) - (x / 4) * pow(pow(x, 2) - 1, frac(1, 2))};
    case 843:
      return {x * arccosh((1 / a) * x), ((2 * pow(x, 2) - pow(a, 2)) / 4) * arccosh(x / a) -
                                            (x / 4) * (a / abs(a)) * sqrt(pow(x, 2) - pow(a, 2))};
    // Using (x^2 - 1)/2 in place of x^2/2 makes the product with the derivative 1 / (1 - x^2) the
    // constant -1/2, which the x/2 term cancels. Row 846 has the same form because arccoth has the
    // same derivative as arctanh.
    case 844: return {x * arctanh(x), ((pow(x, 2) - 1) / 2) * arctanh(x) + x / 2};
    case 845:
      return {x * arctanh((1 / a) * x), ((pow(x, 2) - pow(a, 2)) / 2) * arctanh(x / a) + a * x / 2};
    case 846: return {x * arccoth(x), ((pow(x, 2) - 1) / 2) * arccoth(x) + x / 2};
    case 847:
      return {x * arccoth((1 / a) * x), ((pow(x, 2) - pow(a, 2)) / 2) * arccoth(x / a) + a * x / 2};
    case 848: return {x * arcsech(x), (pow(x, 2) / 2) * arcsech(x) - sqrt(1 - pow(x, 2)) / 2};
    case 849:
      return {pow(x, 2) * arccosh(x),
              (pow(x, 3) / 3) * arccosh(x) - ((pow(x, 2) + 2) / 9) * sqrt(pow(x, 2) - 1)};
    case 850:
      return {pow(x, 2) * arccosh((1 / a) * x),
              (pow(x, 3) / 3) * arccosh(x / a) -
                  ((pow(x, 2) + 2 * pow(a, 2)) / 9) * (a / abs(a)) * sqrt(pow(x, 2) - pow(a, 2))};
    case 851:
      return {pow(x, 2) * arctanh(x),
              (pow(x, 3) / 3) * arctanh(x) + pow(x, 2) / 6 + frac(1, 6) * ln(1 - pow(x, 2))};
    case 852:
      return {pow(x, 2) * arctanh((1 / a) * x), (pow(x, 3) / 3) * arctanh(x / a) +
                                                    a * pow(x, 2) / 6 +
                                                    (pow(a, 3) / 6) * ln(pow(a, 2) - pow(x, 2))};
    // The logarithm takes x^2 - 1 here and 1 - x^2 in row 851, because arccoth is real for |x| > 1
    // and arctanh for |x| < 1. The two have the same derivative, so only the domain tells the rows
    // apart.
    case 853:
      return {pow(x, 2) * arccoth(x),
              (pow(x, 3) / 3) * arccoth(x) + pow(x, 2) / 6 + frac(1, 6) * ln(pow(x, 2) - 1)};
    case 854:
      return {pow(x, 2) * arccoth((1 / a) * x), (pow(x, 3) / 3) * arccoth(x / a) +
                                                    a * pow(x, 2) / 6 +
                                                    (pow(a, 3) / 6) * ln(pow(x, 2) - pow(a, 2))};
    case 855: return {arccosh(x) / pow(x, 2), -((1 / x) * arccosh(x)) - arcsin(1 / x)};
    case 856:
      return {arccosh(x / a) / pow(x, 2), -((1 / x) * arccosh(x / a)) - (1 / a) * arcsin(a / x)};
    // The abs keeps the arccosh argument positive when x and a have opposite signs, for example x
    // = -3 and a = 2, where x / a = -1.5 lies outside the real domain. Row 860 uses the same term
    // with a minus, as arccos has the opposite derivative.
    case 857: return {arcsin(a * (1 / x)), x * arcsin(a / x) + a * arccosh(abs(x / a))};
    case 858:
      return {pow(arcsin(x), 2),
              x * pow(arcsin(x), 2) + 2 * sqrt(1 - pow(x, 2)) * arcsin(x) - 2 * x};
    case 859:
      return {pow(arccos(x), 2),
              x * pow(arccos(x), 2) - 2 * sqrt(1 - pow(x, 2)) * arccos(x) - 2 * x};
    case 860: return {arccos(a * (1 / x)), x * arccos(a / x) - a * arccosh(abs(x / a))};
    case 861:
      return {x * arcsin(x), ((2 * pow(x, 2) - 1) / 4) * arcsin(x) + (x / 4) * sqrt(1 - pow(x, 2))};
    case 862:
      return {x * arcsin(a * x), (pow(x, 2) / 2 - 1 / (4 * pow(a, 2))) * arcsin(a * x) +
                                     (x / (4 * a)) * sqrt(1 - pow(a, 2) * pow(x, 2))};
    case 863:
      return {x * arccos(x), ((2 * pow(x, 2) - 1) / 4) * arccos(x) - (x / 4) * sqrt(1 - pow(x, 2))};
    case 864:
      return {x * arccos(a * x), (pow(x, 2) / 2 - 1 / (4 * pow(a, 2))) * arccos(a * x) -
                                     (x / (4 * a)) * sqrt(1 - pow(a, 2) * pow(x, 2))};
    case 865: return {x * arctan(x), ((pow(x, 2) + 1) / 2) * arctan(x) - x / 2};
    case 866:
      return {x * arctan(a * x),
              (pow(x, 2) / 2 + 1 / (2 * pow(a, 2))) * arctan(a * x) - x / (2 * a)};
    case 867: return {x * arctan(x / a), ((pow(x, 2) + pow(a, 2)) / 2) * arctan(x / a) - a * x / 2};
    // arccot has the negative of the derivative of arctan, so the correction is + x/2 where row
    // 865 has - x/2.
    case 868: return {x * arccot(x), ((pow(x, 2) + 1) / 2) * arccot(x) + x / 2};
    case 869:
      return {x * arccot(a * x),
              (pow(x, 2) / 2 + 1 / (2 * pow(a, 2))) * arccot(a * x) + x / (2 * a)};
    case 870: return {x * arccot(x / a), ((pow(x, 2) + pow(a, 2)) / 2) * arccot(x / a) + a * x / 2};
    // The root is kept as x * sqrt(1 - 1/x^2) and not shortened to sqrt(x^2 - 1): the two differ
    // in sign for negative x. The outer x is what makes the formula hold on both x >= 1 and x <=
    // -1.
    case 871:
      return {x * arcsec(x), (pow(x, 2) / 2) * arcsec(x) - (x / 2) * sqrt(1 - 1 / pow(x, 2))};
    case 872:
      return {x * arccsc(x), (pow(x, 2) / 2) * arccsc(x) + (x / 2) * sqrt(1 - 1 / pow(x, 2))};
    case 873: return {x * sqrt(x + b), (2 * (3 * x - 2 * b) / 15) * pow(x + b, frac(3, 2))};
    // The same product as row 873 with its factors swapped, so the two results must stay equal.
    // Such pairs continue for the other linear roots up to row 887.
    case 874: return {sqrt(x + b) * x, (2 * (3 * x - 2 * b) / 15) * pow(x + b, frac(3, 2))};
    case 875:
      return {x * sqrt(a * x + b),
              (2 * (3 * a * x - 2 * b) / (15 * pow(a, 2))) * pow(a * x + b, frac(3, 2))};
    case 876:
      return {sqrt(a * x + b) * x,
              (2 * (3 * a * x - 2 * b) / (15 * pow(a, 2))) * pow(a * x + b, frac(3, 2))};
    case 877: return {x * sqrt(-x + b), -(2 * (3 * x + 2 * b) * pow(b - x, frac(3, 2)) / 15)};
    case 878: return {sqrt(-x + b) * x, -(2 * (3 * x + 2 * b) * pow(b - x, frac(3, 2)) / 15)};
    case 879:
      return {x * sqrt(-(a * x) + b),
              -(2 * (3 * a * x + 2 * b) * pow(b - a * x, frac(3, 2)) / (15 * pow(a, 2)))};
    case 880:
      return {sqrt(-(a * x) + b) * x,
              -(2 * (3 * a * x + 2 * b) * pow(b - a * x, frac(3, 2)) / (15 * pow(a, 2)))};
    // With u = x + b the integrand is (u - b)^2 * sqrt(u), and the three terms are its expanded
    // powers with u^(3/2) taken out. Over the common divisor 105 the bracket is 15x^2 - 12bx +
    // 8b^2, the polynomial that row 883 shows for a = 1.
    case 881:
      return {
          pow(x, 2) * sqrt(x + b),
          2 * (pow(x + b, 2) / 7 - 2 * b * (x + b) / 5 + pow(b, 2) / 3) * pow(x + b, frac(3, 2))};
    case 882:
      return {
          sqrt(x + b) * pow(x, 2),
          2 * (pow(x + b, 2) / 7 - 2 * b * (x + b) / 5 + pow(b, 2) / 3) * pow(x + b, frac(3, 2))};
    case 883:
      return {pow(x, 2) * sqrt(a * x + b),
              2 * (15 * pow(a, 2) * pow(x, 2) - 12 * a * b * x + 8 * pow(b, 2)) *
                  pow(a * x + b, frac(3, 2)) / (105 * pow(a, 3))};
    case 884:
      return {pow(x, 2) * sqrt(-x + b),
              -(2 * (15 * pow(x, 2) + 12 * b * x + 8 * pow(b, 2)) * pow(b - x, frac(3, 2)) / 105)};
    case 885:
      return {sqrt(-x + b) * pow(x, 2),
              -(2 * (15 * pow(x, 2) + 12 * b * x + 8 * pow(b, 2)) * pow(b - x, frac(3, 2)) / 105)};
    case 886:
      return {pow(x, 2) * sqrt(-(a * x) + b),
              -(2 * (15 * pow(a, 2) * pow(x, 2) + 12 * a * b * x + 8 * pow(b, 2)) *
                pow(b - a * x, frac(3, 2)) / (105 * pow(a, 3)))};
    case 887:
      return {sqrt(-(a * x) + b) * pow(x, 2),
              -(2 * (15 * pow(a, 2) * pow(x, 2) + 12 * a * b * x + 8 * pow(b, 2)) *
                pow(b - a * x, frac(3, 2)) / (105 * pow(a, 3)))};
    case 888:
      return {sqrt(pow(x, 2) + a),
              frac(1, 2) * (x * sqrt(pow(x, 2) + a) + a * ln(abs(x + sqrt(pow(x, 2) + a))))};
    case 889:
      return {sqrt(-pow(x, 2) + a),
              frac(1, 2) * (x * sqrt(a - pow(x, 2)) + a * arcsin(x / sqrt(abs(a))))};
    case 890:
      return {sqrt(a * pow(x, 2) + c),
              frac(1, 2) * (x * sqrt(a * pow(x, 2) + c) +
                            (c / sqrt(a)) * ln(abs(sqrt(a) * x + sqrt(a * pow(x, 2) + c))))};
    // Taking sqrt(c) out of the root leaves sqrt(1 - (a/c) * x^2), hence the argument x * sqrt(a /
    // c). For a = 4 and c = 1 it is arcsin(2x) with the factor 1/2.
    case 891:
      return {sqrt(-(a * pow(x, 2)) + c),
              frac(1, 2) * (x * sqrt(c - a * pow(x, 2)) + (c / sqrt(a)) * arcsin(x * sqrt(a / c)))};
    case 892:
      return {sqrt(pow(x, 2) + x), ((2 * x + 1) / 4) * sqrt(pow(x, 2) + x) -
                                       frac(1, 8) * ln(abs(2 * sqrt(pow(x, 2) + x) + 2 * x + 1))};
    case 893:
      return {sqrt(a * pow(x, 2) + x),
              ((2 * a * x + 1) / (4 * a)) * sqrt(a * pow(x, 2) + x) -
                  (1 / (8 * pow(a, frac(3, 2)))) *
                      ln(abs(2 * sqrt(a * (a * pow(x, 2) + x)) + 2 * a * x + 1))};
    case 894:
      return {sqrt(pow(x, 2) + b * x),
              ((2 * x + b) / 4) * sqrt(pow(x, 2) + b * x) -
                  (pow(b, 2) / 8) * ln(abs(2 * sqrt(pow(x, 2) + b * x) + 2 * x + b))};
    case 895:
      return {sqrt(a * pow(x, 2) + b * x),
              ((2 * a * x + b) / (4 * a)) * sqrt(a * pow(x, 2) + b * x) -
                  (pow(b, 2) / (8 * pow(a, frac(3, 2)))) *
                      ln(abs(2 * sqrt(a * (a * pow(x, 2) + b * x)) + 2 * a * x + b))};
    // The condition excludes a zero discriminant, where the quadratic is a times a perfect square
    // and the root reduces to a multiple of an absolute value. The same test, reduced for a = 1 or
    // b = 1, stands on the rows below.
    case 896:
      return {sqrt(a * pow(x, 2) - b * x + c),
              ((2 * a * x - b) / (4 * a)) * sqrt(a * pow(x, 2) - b * x + c) +
                  ((4 * a * c - pow(b, 2)) / (8 * pow(a, frac(3, 2)))) *
                      ln(abs(2 * sqrt(a * (a * pow(x, 2) - b * x + c)) + 2 * a * x - b)),
              pow(b, 2) != 4 * a * c};
    // The last term stays an unevaluated integral, so whoever uses the result still has the
    // reciprocal root to integrate. In exchange, this row takes no root of a, which row 896 needs
    // for its logarithm.
    case 897:
      return {
          sqrt(a * pow(x, 2) + b * x + c),
          ((2 * a * x + b) / (4 * a)) * sqrt(a * pow(x, 2) + b * x + c) +
              ((4 * a * c - pow(b, 2)) / (8 * a)) * integral(1 / sqrt(a * pow(x, 2) + b * x + c)),
          pow(b, 2) != 4 * a * c};
    case 898:
      return {sqrt(pow(x, 2) - b * x + c),
              ((2 * x - b) / 4) * sqrt(pow(x, 2) - b * x + c) +
                  ((4 * c - pow(b, 2)) / 8) * ln(abs(2 * sqrt(pow(x, 2) - b * x + c) + 2 * x - b)),
              pow(b, 2) != 4 * c};
    // Row 898 with b = 1, so the condition b^2 != 4c becomes 1 != 4c. At c = 1/4 the quadratic is
    // (x - 1/2)^2.
    case 899:
      return {sqrt(pow(x, 2) - x + c),
              ((2 * x - 1) / 4) * sqrt(pow(x, 2) - x + c) +
                  ((4 * c - 1) / 8) * ln(abs(2 * sqrt(pow(x, 2) - x + c) + 2 * x - 1)),
              1 != 4 * c};
    case 900:
      return {sqrt(pow(x, 2) + x + c),
              ((2 * x + 1) / 4) * sqrt(pow(x, 2) + x + c) +
                  ((4 * c - 1) / 8) * ln(abs(2 * sqrt(pow(x, 2) + x + c) + 2 * x + 1)),
              1 != 4 * c};
    default: return {};
  }
}

}  // namespace integral_table

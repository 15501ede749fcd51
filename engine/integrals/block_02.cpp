// Integrals 101 to 200: sinh and cosh; quotients by a x^2 + b x + c.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Turns a rule number from 101 to 200 into one symbolic integration rule: an Entry whose first
// value is the integrand and whose second is its antiderivative in x, without a constant of
// integration. Many answers are reductions that still contain integral(...) of a simpler
// integrand, often one that another rule here covers, as 176 leans on 119. Where the formula
// depends on the parameters, the conditions travel inside the answer through cases(when(...)); the
// switch itself chooses by number alone. One identity recurs as separate rules with b negated, b =
// 1 or -1, or a = 1, so a changed sign or factor has counterparts in its siblings.
Entry BuildIntegralRulesBlock2(int number) {
  switch (number) {
    // Write D for b + c cosh(ax). Differentiating c sinh(ax) / D gives a (b D + c^2 - b^2) / D^2,
    // and solving that for 1 / D^2 yields the first branch. The split is needed because c^2 - b^2
    // is a divisor there. When b^2 = c^2 the second branch gives a closed form with no integral
    // left.
    case 101:
      return {1 / pow(b + c * cosh(a * x), 2),
              cases(when(pow(b, 2) != pow(c, 2),
                         c * sinh(a * x) / (a * (pow(c, 2) - pow(b, 2)) * (b + c * cosh(a * x))) -
                             (b / (pow(c, 2) - pow(b, 2))) * integral(1 / (b + c * cosh(a * x)))),
                    when(pow(b, 2) == pow(c, 2), sinh(a * x) * (2 * c + b * cosh(a * x)) /
                                                     (3 * a * b * pow(b + c * cosh(a * x), 2))))};
    case 102:
      return {1 / pow(b + cosh(a * x), 2),
              sinh(a * x) / (a * (1 - pow(b, 2)) * (b + cosh(a * x))) -
                  (b / (1 - pow(b, 2))) * integral(1 / (b + cosh(a * x)))};
    // With a = 1 the factor a leaves both branches: it vanishes from the first denominator, and 3
    // a b becomes 3 b. The condition on b^2 and c^2 is unaffected by the scale of x.
    case 103:
      return {1 / pow(b + c * cosh(x), 2),
              cases(when(pow(b, 2) != pow(c, 2),
                         c * sinh(x) / ((pow(c, 2) - pow(b, 2)) * (b + c * cosh(x))) -
                             (b / (pow(c, 2) - pow(b, 2))) * integral(1 / (b + c * cosh(x)))),
                    when(pow(b, 2) == pow(c, 2),
                         sinh(x) * (2 * c + b * cosh(x)) / (3 * b * pow(b + c * cosh(x), 2))))};
    // This is 103 with c = 1, so the split falls at b^2 = 1. The b in 3 b must stay, because b may
    // be -1 as well as 1: b = -1 gives sinh(x) (2 - cosh(x)) / (-3 (cosh(x) - 1)^2), where the
    // sign comes from that b.
    case 104:
      return {
          1 / pow(b + cosh(x), 2),
          cases(when(pow(b, 2) != 1, sinh(x) / ((1 - pow(b, 2)) * (b + cosh(x))) -
                                         (b / (1 - pow(b, 2))) * integral(1 / (b + cosh(x)))),
                when(pow(b, 2) == 1, sinh(x) * (2 + b * cosh(x)) / (3 * b * pow(b + cosh(x), 2))))};
    // Integration by parts, with cosh^2 - sinh^2 = 1 used to remove sinh^2, lowers the power by
    // two. For n = 2 the result is cosh(ax) sinh(ax) / (2a) plus half the integral of 1, so an
    // even positive n ends at a constant and an odd one at cosh itself. The rule needs n other
    // than 0, since n divides both terms.
    case 105:
      return {pow(cosh(a * x), n), pow(cosh(a * x), n - 1) * sinh(a * x) / (a * n) +
                                       ((n - 1) / n) * integral(pow(cosh(a * x), n - 2))};
    case 106:
      return {pow(cosh(x), n),
              pow(cosh(x), n - 1) * sinh(x) / n + ((n - 1) / n) * integral(pow(cosh(x), n - 2))};
    // The reciprocal power also drops by two, but the divisor is now n - 1, so n = 1 is outside
    // the rule. At n = 2 the factor n - 2 removes the remaining integral and leaves sinh(ax) / (a
    // cosh(ax)), which is tanh(ax) / a.
    case 107:
      return {1 / pow(cosh(a * x), n),
              sinh(a * x) / (a * (n - 1) * pow(cosh(a * x), n - 1)) +
                  ((n - 2) / (n - 1)) * integral(1 / pow(cosh(a * x), n - 2))};
    case 108:
      return {1 / pow(cosh(x), n), sinh(x) / ((n - 1) * pow(cosh(x), n - 1)) +
                                       ((n - 2) / (n - 1)) * integral(1 / pow(cosh(x), n - 2))};
    // The derivative of sinh(ax)^2 is 2a sinh(ax) cosh(ax), which is where the divisor 2a comes
    // from.
    case 109: return {sinh(a * x) * cosh(a * x), pow(sinh(a * x), 2) / (2 * a)};
    // The product is first written as half the sum of sinh((1 + b) x) and sinh((1 - b) x), then
    // each part is integrated. With b = 3 this gives cosh(4x) / 8 - cosh(2x) / 4: the minus sign
    // comes from the divisor 2 (1 - b) = -4, while cosh ignores the sign of its argument. The
    // formula applies for b other than 1 and -1.
    case 110:
      return {sinh(x) * cosh(b * x),
              cosh((1 + b) * x) / (2 * (1 + b)) + cosh((1 - b) * x) / (2 * (1 - b))};
    // Here the parameter sits on sinh, so the difference is a - 1 and not 1 - a. Swapping the
    // order in the divisor would flip the sign of the second term. For a = 2 the answer is
    // cosh(3x) / 6 + cosh(x) / 2.
    case 111:
      return {sinh(a * x) * cosh(x),
              cosh((a + 1) * x) / (2 * (a + 1)) + cosh((a - 1) * x) / (2 * (a - 1))};
    // Substituting u = sinh(ax) turns this into the integral of u^n / a. The power rule would
    // divide by n + 1 = 0 at n = -1, so that value takes the logarithm instead; the absolute value
    // is needed because sinh is negative for negative arguments.
    case 112:
      return {pow(sinh(a * x), n) * cosh(a * x),
              cases(when(n != -1, pow(sinh(a * x), n + 1) / ((n + 1) * a)),
                    when(n == -1, (1 / a) * ln(abs(sinh(a * x)))))};
    case 113:
      return {pow(sinh(x), n) * cosh(x),
              cases(when(n != -1, pow(sinh(x), n + 1) / (n + 1)), when(n == -1, ln(abs(sinh(x)))))};
    // Same substitution as in 112, with u = cosh(ax). The sign stays positive because the
    // derivative of cosh is +sinh, unlike the circular cosine. At n = -1 the integrand is
    // tanh(ax).
    case 114:
      return {pow(cosh(a * x), n) * sinh(a * x),
              cases(when(n != -1, pow(cosh(a * x), n + 1) / ((n + 1) * a)),
                    when(n == -1, (1 / a) * ln(abs(cosh(a * x)))))};
    case 115:
      return {pow(cosh(x), n) * sinh(x),
              cases(when(n != -1, pow(cosh(x), n + 1) / (n + 1)), when(n == -1, ln(abs(cosh(x)))))};
    // Two integrations by parts: the first gives x^2 cosh(ax) / a and leaves (2 / a) times the
    // integral of x cosh(ax); the second supplies the -2x / a^2 and 2 / a^3 terms. Each further
    // integration adds one more factor 1 / a.
    case 116:
      return {sinh(a * x) * pow(x, 2),
              (pow(x, 2) / a + 2 / pow(a, 3)) * cosh(a * x) - (2 * x / pow(a, 2)) * sinh(a * x)};
    case 117: return {sinh(x) * pow(x, 2), (pow(x, 2) + 2) * cosh(x) - 2 * x * sinh(x)};
    // There is no elementary antiderivative, so the answer is a series. Dividing the sinh series
    // by x and integrating turns the term of odd power k into (ax)^k / (k k!), for example (ax)^3
    // / (3 * 3!) = (ax)^3 / 18. The andSoOn() term marks the written sum as a prefix, not the full
    // value.
    case 118:
      return {sinh(a * x) / x,
              a * x + pow(a * x, 3) / (3 * factorial(3)) + pow(a * x, 5) / (5 * factorial(5)) +
                  pow(a * x, 7) / (7 * factorial(7)) + pow(a * x, 9) / (9 * factorial(9)) +
                  pow(a * x, 11) / (11 * factorial(11)) + andSoOn()};
    // The quadratic equals ((2ax + b)^2 + 4ac - b^2) / (4a), so the sign of 4ac - b^2 picks the
    // form. Equality is split off first because both other forms divide by its square root. With a
    // = 1, b = 2, c = 5 the root is 4 and the answer is (1/2) arctan((2x + 2) / 4); with a = 1, b
    // = 3, c = 2 it is ln|(2x + 2) / (2x + 4)|. The last value, a != 0, is a condition on the
    // whole rule, since with a = 0 the denominator is no longer quadratic.
    case 119:
      return {1 / (a * pow(x, 2) + b * x + c),
              cases(when(pow(b, 2) == 4 * a * c, -(2 / (2 * a * x + b))),
                    when(pow(b, 2) != 4 * a * c,
                         cases(when(pow(b, 2) < 4 * a * c,
                                    (2 / sqrt(4 * a * c - pow(b, 2))) *
                                        arctan((2 * a * x + b) / sqrt(4 * a * c - pow(b, 2)))),
                               when(pow(b, 2) > 4 * a * c,
                                    (1 / sqrt(pow(b, 2) - 4 * a * c)) *
                                        ln(abs((2 * a * x + b - sqrt(pow(b, 2) - 4 * a * c)) /
                                               (2 * a * x + b + sqrt(pow(b, 2) - 4 * a * c)))))))),
              a != 0};
    // Replacing b by -b in 119 changes only the linear term 2ax + b. The comparisons and square
    // roots use b^2 and therefore stay identical.
    case 120:
      return {1 / (a * pow(x, 2) - b * x + c),
              cases(when(pow(b, 2) == 4 * a * c, -(2 / (2 * a * x - b))),
                    when(pow(b, 2) != 4 * a * c,
                         cases(when(pow(b, 2) < 4 * a * c,
                                    (2 / sqrt(4 * a * c - pow(b, 2))) *
                                        arctan((2 * a * x - b) / sqrt(4 * a * c - pow(b, 2)))),
                               when(pow(b, 2) > 4 * a * c,
                                    (1 / sqrt(pow(b, 2) - 4 * a * c)) *
                                        ln(abs((2 * a * x - b - sqrt(pow(b, 2) - 4 * a * c)) /
                                               (2 * a * x - b + sqrt(pow(b, 2) - 4 * a * c)))))))),
              a != 0};
    // The part outside the integral is chosen so that its derivative, together with 2c / (4c -
    // b^2) times 1 / (x^2 + bx + c), gives the integrand. It divides by 4c - b^2, so the answer is
    // stated just for b^2 != 4c, when the quadratic has no repeated root.
    case 121:
      return {
          pow(x, 2) / pow(pow(x, 2) + b * x + c, 2),
          cases(when(
              pow(b, 2) != 4 * c,
              (x * (pow(b, 2) - 2 * c) + b * c) / ((4 * c - pow(b, 2)) * (pow(x, 2) + b * x + c)) +
                  (2 * c / (4 * c - pow(b, 2))) * integral(1 / (pow(x, 2) + b * x + c))))};
    // Negating b flips b c in the numerator, while b^2 - 2c keeps its sign because b appears
    // squared.
    case 122:
      return {
          pow(x, 2) / pow(pow(x, 2) - b * x + c, 2),
          cases(when(
              pow(b, 2) != 4 * c,
              (x * (pow(b, 2) - 2 * c) - b * c) / ((4 * c - pow(b, 2)) * (pow(x, 2) - b * x + c)) +
                  (2 * c / (4 * c - pow(b, 2))) * integral(1 / (pow(x, 2) - b * x + c))))};
    // The general leading coefficient adds a factor a to the first denominator but not to the
    // coefficient 2c / (4ac - b^2) of the remaining integral. With a = 1 this becomes 122.
    case 123:
      return {pow(x, 2) / pow(a * pow(x, 2) - b * x + c, 2),
              cases(when(pow(b, 2) != 4 * a * c,
                         (x * (pow(b, 2) - 2 * a * c) - b * c) /
                                 ((4 * a * c - pow(b, 2)) * a * (a * pow(x, 2) - b * x + c)) +
                             (2 * c / (4 * a * c - pow(b, 2))) *
                                 integral(1 / (a * pow(x, 2) - b * x + c))))};
    // This is 120 with b = 1, so b^2 turns into the literal 1 in the comparisons and roots. With a
    // = 1 and c = -2 the root is sqrt(9) = 3, and the answer (1/3) ln|(2x - 4) / (2x + 2)| matches
    // the factors (x - 2)(x + 1).
    case 124:
      return {
          1 / (a * pow(x, 2) - x + c),
          cases(
              when(4 * a * c == 1, -(2 / (2 * a * x - 1))),
              when(4 * a * c != 1,
                   cases(when(1 < 4 * a * c, (2 / sqrt(4 * a * c - 1)) *
                                                 arctan((2 * a * x - 1) / sqrt(4 * a * c - 1))),
                         when(1 > 4 * a * c, (1 / sqrt(1 - 4 * a * c)) *
                                                 ln(abs((2 * a * x - 1 - sqrt(1 - 4 * a * c)) /
                                                        (2 * a * x - 1 + sqrt(1 - 4 * a * c)))))))),
          a != 0};
    case 125:
      return {
          1 / (a * pow(x, 2) + x + c),
          cases(
              when(4 * a * c == 1, -(2 / (2 * a * x + 1))),
              when(4 * a * c != 1,
                   cases(when(1 < 4 * a * c, (2 / sqrt(4 * a * c - 1)) *
                                                 arctan((2 * a * x + 1) / sqrt(4 * a * c - 1))),
                         when(1 > 4 * a * c, (1 / sqrt(1 - 4 * a * c)) *
                                                 ln(abs((2 * a * x + 1 - sqrt(1 - 4 * a * c)) /
                                                        (2 * a * x + 1 + sqrt(1 - 4 * a * c)))))))),
          a != 0};
    // With a = 1 the quadratic cannot lose its x^2 term, so no a != 0 condition goes with this
    // rule or with 127 to 129.
    case 126:
      return {
          1 / (pow(x, 2) + b * x + c),
          cases(
              when(pow(b, 2) == 4 * c, -(2 / (2 * x + b))),
              when(pow(b, 2) != 4 * c,
                   cases(when(pow(b, 2) < 4 * c, (2 / sqrt(4 * c - pow(b, 2))) *
                                                     arctan((2 * x + b) / sqrt(4 * c - pow(b, 2)))),
                         when(pow(b, 2) > 4 * c,
                              (1 / sqrt(pow(b, 2) - 4 * c)) *
                                  ln(abs((2 * x + b - sqrt(pow(b, 2) - 4 * c)) /
                                         (2 * x + b + sqrt(pow(b, 2) - 4 * c))))))))};
    case 127:
      return {
          1 / (pow(x, 2) - b * x + c),
          cases(
              when(pow(b, 2) == 4 * c, -(2 / (2 * x - b))),
              when(pow(b, 2) != 4 * c,
                   cases(when(pow(b, 2) < 4 * c, (2 / sqrt(4 * c - pow(b, 2))) *
                                                     arctan((2 * x - b) / sqrt(4 * c - pow(b, 2)))),
                         when(pow(b, 2) > 4 * c,
                              (1 / sqrt(pow(b, 2) - 4 * c)) *
                                  ln(abs((2 * x - b - sqrt(pow(b, 2) - 4 * c)) /
                                         (2 * x - b + sqrt(pow(b, 2) - 4 * c))))))))};
    // Both parameters but c are fixed, so the split is at c = 1/4, where x^2 - x + c is (x -
    // 1/2)^2 and the answer is -1 / (x - 1/2), written as -2 / (2x - 1). At c = 1 the arctan
    // branch applies with sqrt(4c - 1) = sqrt(3).
    case 128:
      return {1 / (pow(x, 2) - x + c),
              cases(when(4 * c == 1, -(2 / (2 * x - 1))),
                    when(4 * c != 1,
                         cases(when(1 < 4 * c,
                                    (2 / sqrt(4 * c - 1)) * arctan((2 * x - 1) / sqrt(4 * c - 1))),
                               when(1 > 4 * c, (1 / sqrt(1 - 4 * c)) *
                                                   ln(abs((2 * x - 1 - sqrt(1 - 4 * c)) /
                                                          (2 * x - 1 + sqrt(1 - 4 * c))))))))};
    case 129:
      return {1 / (pow(x, 2) + x + c),
              cases(when(4 * c == 1, -(2 / (2 * x + 1))),
                    when(4 * c != 1,
                         cases(when(1 < 4 * c,
                                    (2 / sqrt(4 * c - 1)) * arctan((2 * x + 1) / sqrt(4 * c - 1))),
                               when(1 > 4 * c, (1 / sqrt(1 - 4 * c)) *
                                                   ln(abs((2 * x + 1 - sqrt(1 - 4 * c)) /
                                                          (2 * x + 1 + sqrt(1 - 4 * c))))))))};
    // The numerator is rewritten as x = ((2ax + b) - b) / (2a). The first part is the derivative
    // of the denominator and gives the logarithm; the second leaves the integral that 119 handles.
    case 130:
      return {x / (a * pow(x, 2) + b * x + c),
              (1 / (2 * a)) * ln(a * pow(x, 2) + b * x + c) -
                  (b / (2 * a)) * integral(1 / (a * pow(x, 2) + b * x + c))};
    // With -b the same rewriting gives x = ((2ax - b) + b) / (2a), so the remaining integral is
    // added here and subtracted in 130.
    case 131:
      return {x / (a * pow(x, 2) - b * x + c),
              (1 / (2 * a)) * ln(a * pow(x, 2) - b * x + c) +
                  (b / (2 * a)) * integral(1 / (a * pow(x, 2) - b * x + c))};
    case 132:
      return {x / (a * pow(x, 2) + x + c),
              (1 / (2 * a)) * ln(a * pow(x, 2) + x + c) -
                  (1 / (2 * a)) * integral(1 / (a * pow(x, 2) + x + c))};
    // frac(1, 2) is needed for a constant factor because 1 / 2 on two int literals is integer
    // division in C++ and gives 0. The form b / 2 does not have this problem, as b is an operand
    // of the expression.
    case 133:
      return {x / (pow(x, 2) + b * x + c), frac(1, 2) * ln(pow(x, 2) + b * x + c) -
                                               (b / 2) * integral(1 / (pow(x, 2) + b * x + c))};
    case 134:
      return {x / (pow(x, 2) - b * x + c), frac(1, 2) * ln(pow(x, 2) - b * x + c) +
                                               (b / 2) * integral(1 / (pow(x, 2) - b * x + c))};
    case 135:
      return {x / (pow(x, 2) + x + c),
              frac(1, 2) * ln(pow(x, 2) + x + c) - frac(1, 2) * integral(1 / (pow(x, 2) + x + c))};
    // Division comes first: the integrand is 1 - (bx + c) / (x^2 + bx + c). The 1 gives x, and
    // applying 133 to the bx part gives -(b / 2) ln and +b^2 / 2, which joins -c as (b^2 - 2c) /
    // 2. With b = 3 and c = 2 that last coefficient is 5/2.
    case 136:
      return {pow(x, 2) / (pow(x, 2) + b * x + c),
              x - (b / 2) * ln(pow(x, 2) + b * x + c) +
                  ((pow(b, 2) - 2 * c) / 2) * integral(1 / (pow(x, 2) + b * x + c))};
    case 137:
      return {pow(x, 2) / (pow(x, 2) - b * x + c),
              x + (b / 2) * ln(pow(x, 2) - b * x + c) +
                  ((pow(b, 2) - 2 * c) / 2) * integral(1 / (pow(x, 2) - b * x + c))};
    // Dividing out x^2 gives 1 / a, and integrating the bx remainder through 130 brings a second 1
    // / a. This is why x has the divisor a while the logarithm and the remaining integral have
    // 2a^2.
    case 138:
      return {pow(x, 2) / (a * pow(x, 2) + b * x + c),
              x / a - (b / (2 * pow(a, 2))) * ln(a * pow(x, 2) + b * x + c) +
                  ((pow(b, 2) - 2 * a * c) / (2 * pow(a, 2))) *
                      integral(1 / (a * pow(x, 2) + b * x + c))};
    case 139:
      return {pow(x, 2) / (a * pow(x, 2) + x + c),
              x / a - (1 / (2 * pow(a, 2))) * ln(a * pow(x, 2) + x + c) +
                  ((1 - 2 * a * c) / (2 * pow(a, 2))) * integral(1 / (a * pow(x, 2) + x + c))};
    case 140:
      return {pow(x, 2) / (a * pow(x, 2) - x + c),
              x / a + (1 / (2 * pow(a, 2))) * ln(a * pow(x, 2) - x + c) +
                  ((1 - 2 * a * c) / (2 * pow(a, 2))) * integral(1 / (a * pow(x, 2) - x + c))};
    case 141:
      return {pow(x, 2) / (pow(x, 2) + x + c),
              x - frac(1, 2) * ln(pow(x, 2) + x + c) +
                  ((1 - 2 * c) / 2) * integral(1 / (pow(x, 2) + x + c))};
    case 142:
      return {pow(x, 2) / (pow(x, 2) - x + c),
              x + frac(1, 2) * ln(pow(x, 2) - x + c) +
                  ((1 - 2 * c) / 2) * integral(1 / (pow(x, 2) - x + c))};
    // Compared with 138, the sign of the logarithm term flips because it is odd in b; the last
    // coefficient is even in b and stays the same.
    case 143:
      return {pow(x, 2) / (a * pow(x, 2) - b * x + c),
              x / a + (b / (2 * pow(a, 2))) * ln(a * pow(x, 2) - b * x + c) +
                  ((pow(b, 2) - 2 * a * c) / (2 * pow(a, 2))) *
                      integral(1 / (a * pow(x, 2) - b * x + c))};
    // Follows from a x^m = x^(m-2) ((ax^2 + bx + c) - bx - c). One application yields two
    // integrals, with powers m - 1 and m - 2, so the recursion branches. For m = 3 they are the
    // forms of 138 and 130, where it can stop. The divisor m - 1 rules out m = 1, which 130 covers
    // directly.
    case 144:
      return {pow(x, m) / (a * pow(x, 2) + b * x + c),
              pow(x, m - 1) / ((m - 1) * a) -
                  (c / a) * integral(pow(x, m - 2) / (a * pow(x, 2) + b * x + c)) -
                  (b / a) * integral(pow(x, m - 1) / (a * pow(x, 2) + b * x + c))};
    case 145:
      return {pow(x, m) / (a * pow(x, 2) - b * x + c),
              pow(x, m - 1) / ((m - 1) * a) -
                  (c / a) * integral(pow(x, m - 2) / (a * pow(x, 2) - b * x + c)) +
                  (b / a) * integral(pow(x, m - 1) / (a * pow(x, 2) - b * x + c))};
    // With a = 1 the divisions by a drop out and the coefficients are plainly c and b.
    case 146:
      return {pow(x, m) / (pow(x, 2) + b * x + c),
              pow(x, m - 1) / (m - 1) - c * integral(pow(x, m - 2) / (pow(x, 2) + b * x + c)) -
                  b * integral(pow(x, m - 1) / (pow(x, 2) + b * x + c))};
    case 147:
      return {pow(x, m) / (pow(x, 2) - b * x + c),
              pow(x, m - 1) / (m - 1) - c * integral(pow(x, m - 2) / (pow(x, 2) - b * x + c)) +
                  b * integral(pow(x, m - 1) / (pow(x, 2) - b * x + c))};
    case 148:
      return {pow(x, m) / (a * pow(x, 2) + x + c),
              pow(x, m - 1) / ((m - 1) * a) -
                  (c / a) * integral(pow(x, m - 2) / (a * pow(x, 2) + x + c)) -
                  (1 / a) * integral(pow(x, m - 1) / (a * pow(x, 2) + x + c))};
    // The coefficient of x is -1, so the integral with power m - 1 is added with weight 1 / a. The
    // power m - 2 integral depends on c alone and keeps its minus sign.
    case 149:
      return {pow(x, m) / (a * pow(x, 2) - x + c),
              pow(x, m - 1) / ((m - 1) * a) -
                  (c / a) * integral(pow(x, m - 2) / (a * pow(x, 2) - x + c)) +
                  (1 / a) * integral(pow(x, m - 1) / (a * pow(x, 2) - x + c))};
    case 150:
      return {pow(x, m) / (pow(x, 2) + x + c),
              pow(x, m - 1) / (m - 1) - c * integral(pow(x, m - 2) / (pow(x, 2) + x + c)) -
                  integral(pow(x, m - 1) / (pow(x, 2) + x + c))};
    case 151:
      return {pow(x, m) / (pow(x, 2) - x + c),
              pow(x, m - 1) / (m - 1) - c * integral(pow(x, m - 2) / (pow(x, 2) - x + c)) +
                  integral(pow(x, m - 1) / (pow(x, 2) - x + c))};
    // Partial fractions give (1 / c) (1 / x - (ax + b) / (ax^2 + bx + c)), so c must not be 0. The
    // x^2 inside the logarithm lets ln|x| share the factor 1 / (2c) with the quadratic's
    // logarithm. Of the -b / c from the fraction, half is cancelled by integrating the ax part,
    // leaving -b / (2c).
    case 152:
      return {1 / ((a * pow(x, 2) + b * x + c) * x),
              (1 / (2 * c)) * ln(abs(pow(x, 2) / (a * pow(x, 2) + b * x + c))) -
                  (b / (2 * c)) * integral(1 / (a * pow(x, 2) + b * x + c))};
    case 153:
      return {1 / ((a * pow(x, 2) - b * x + c) * x),
              (1 / (2 * c)) * ln(abs(pow(x, 2) / (a * pow(x, 2) - b * x + c))) +
                  (b / (2 * c)) * integral(1 / (a * pow(x, 2) - b * x + c))};
    case 154:
      return {1 / ((pow(x, 2) + b * x + c) * x),
              (1 / (2 * c)) * ln(abs(pow(x, 2) / (pow(x, 2) + b * x + c))) -
                  (b / (2 * c)) * integral(1 / (pow(x, 2) + b * x + c))};
    case 155:
      return {1 / ((pow(x, 2) - b * x + c) * x),
              (1 / (2 * c)) * ln(abs(pow(x, 2) / (pow(x, 2) - b * x + c))) +
                  (b / (2 * c)) * integral(1 / (pow(x, 2) - b * x + c))};
    case 156:
      return {1 / ((a * pow(x, 2) + x + c) * x),
              (1 / (2 * c)) * ln(abs(pow(x, 2) / (a * pow(x, 2) + x + c))) -
                  (1 / (2 * c)) * integral(1 / (a * pow(x, 2) + x + c))};
    case 157:
      return {1 / ((a * pow(x, 2) - x + c) * x),
              (1 / (2 * c)) * ln(abs(pow(x, 2) / (a * pow(x, 2) - x + c))) +
                  (1 / (2 * c)) * integral(1 / (a * pow(x, 2) - x + c))};
    case 158:
      return {1 / ((pow(x, 2) + x + c) * x),
              (1 / (2 * c)) * ln(abs(pow(x, 2) / (pow(x, 2) + x + c))) -
                  (1 / (2 * c)) * integral(1 / (pow(x, 2) + x + c))};
    case 159:
      return {1 / ((pow(x, 2) - x + c) * x),
              (1 / (2 * c)) * ln(abs(pow(x, 2) / (pow(x, 2) - x + c))) +
                  (1 / (2 * c)) * integral(1 / (pow(x, 2) - x + c))};
    // The logarithm's ratio is the inverse of the one in 152, which is why its coefficient is +b /
    // (2c^2). The result equals 168 at n = 2 once 152 is substituted: b^2 / (2c^2) from there and
    // -a / c combine into (b^2 - 2ac) / (2c^2).
    case 160:
      return {1 / ((a * pow(x, 2) + b * x + c) * pow(x, 2)),
              (b / (2 * pow(c, 2))) * ln(abs((a * pow(x, 2) + b * x + c) / pow(x, 2))) -
                  1 / (c * x) +
                  ((pow(b, 2) - 2 * a * c) / (2 * pow(c, 2))) *
                      integral(1 / (a * pow(x, 2) + b * x + c))};
    // Only the logarithm's coefficient changes sign against 160; -1 / (cx) does not depend on b,
    // and the last coefficient contains b^2.
    case 161:
      return {1 / ((a * pow(x, 2) - b * x + c) * pow(x, 2)),
              (-b / (2 * pow(c, 2))) * ln(abs((a * pow(x, 2) - b * x + c) / pow(x, 2))) -
                  1 / (c * x) +
                  ((pow(b, 2) - 2 * a * c) / (2 * pow(c, 2))) *
                      integral(1 / (a * pow(x, 2) - b * x + c))};
    case 162:
      return {1 / ((pow(x, 2) + b * x + c) * pow(x, 2)),
              (b / (2 * pow(c, 2))) * ln(abs((pow(x, 2) + b * x + c) / pow(x, 2))) - 1 / (c * x) +
                  ((pow(b, 2) - 2 * c) / (2 * pow(c, 2))) * integral(1 / (pow(x, 2) + b * x + c))};
    case 163:
      return {1 / ((pow(x, 2) - b * x + c) * pow(x, 2)),
              (-b / (2 * pow(c, 2))) * ln(abs((pow(x, 2) - b * x + c) / pow(x, 2))) - 1 / (c * x) +
                  ((pow(b, 2) - 2 * c) / (2 * pow(c, 2))) * integral(1 / (pow(x, 2) - b * x + c))};
    case 164:
      return {1 / ((a * pow(x, 2) + x + c) * pow(x, 2)),
              (1 / (2 * pow(c, 2))) * ln(abs((a * pow(x, 2) + x + c) / pow(x, 2))) - 1 / (c * x) +
                  ((1 - 2 * a * c) / (2 * pow(c, 2))) * integral(1 / (a * pow(x, 2) + x + c))};
    case 165:
      return {1 / ((a * pow(x, 2) - x + c) * pow(x, 2)),
              (-1 / (2 * pow(c, 2))) * ln(abs((a * pow(x, 2) - x + c) / pow(x, 2))) - 1 / (c * x) +
                  ((1 - 2 * a * c) / (2 * pow(c, 2))) * integral(1 / (a * pow(x, 2) - x + c))};
    case 166:
      return {1 / ((pow(x, 2) + x + c) * pow(x, 2)),
              (1 / (2 * pow(c, 2))) * ln(abs((pow(x, 2) + x + c) / pow(x, 2))) - 1 / (c * x) +
                  ((1 - 2 * c) / (2 * pow(c, 2))) * integral(1 / (pow(x, 2) + x + c))};
    case 167:
      return {1 / ((pow(x, 2) - x + c) * pow(x, 2)),
              (-1 / (2 * pow(c, 2))) * ln(abs((pow(x, 2) - x + c) / pow(x, 2))) - 1 / (c * x) +
                  ((1 - 2 * c) / (2 * pow(c, 2))) * integral(1 / (pow(x, 2) - x + c))};
    // Uses 1 = ((ax^2 + bx + c) - bx - ax^2) / c to lower the power of 1 / x by one and by two.
    // For n = 2 the two integrals are those of 152 and 119, which ends the descent. The divisor n
    // - 1 excludes n = 1, the case of 152, and c must be nonzero.
    case 168:
      return {1 / ((a * pow(x, 2) + b * x + c) * pow(x, n)),
              -(1 / ((n - 1) * c * pow(x, n - 1))) -
                  (b / c) * integral(1 / ((a * pow(x, 2) + b * x + c) * pow(x, n - 1))) -
                  (a / c) * integral(1 / ((a * pow(x, 2) + b * x + c) * pow(x, n - 2)))};
    // The middle term keeps the layout of 168 with -b put in place of b, so subtracting (-b / c)
    // adds the integral. Dropping just one of the two minus signs would reverse the term.
    case 169:
      return {1 / ((a * pow(x, 2) - b * x + c) * pow(x, n)),
              -(1 / ((n - 1) * c * pow(x, n - 1))) -
                  (-b / c) * integral(1 / ((a * pow(x, 2) - b * x + c) * pow(x, n - 1))) -
                  (a / c) * integral(1 / ((a * pow(x, 2) - b * x + c) * pow(x, n - 2)))};
    case 170:
      return {1 / ((pow(x, 2) + b * x + c) * pow(x, n)),
              -(1 / ((n - 1) * c * pow(x, n - 1))) -
                  (b / c) * integral(1 / ((pow(x, 2) + b * x + c) * pow(x, n - 1))) -
                  (1 / c) * integral(1 / ((pow(x, 2) + b * x + c) * pow(x, n - 2)))};
    case 171:
      return {1 / ((pow(x, 2) - b * x + c) * pow(x, n)),
              -(1 / ((n - 1) * c * pow(x, n - 1))) -
                  (-b / c) * integral(1 / ((pow(x, 2) - b * x + c) * pow(x, n - 1))) -
                  (1 / c) * integral(1 / ((pow(x, 2) - b * x + c) * pow(x, n - 2)))};
    case 172:
      return {1 / ((a * pow(x, 2) + x + c) * pow(x, n)),
              -(1 / ((n - 1) * c * pow(x, n - 1))) -
                  (1 / c) * integral(1 / ((a * pow(x, 2) + x + c) * pow(x, n - 1))) -
                  (a / c) * integral(1 / ((a * pow(x, 2) + x + c) * pow(x, n - 2)))};
    // Here the double negative is already resolved: with b = -1 the middle term is written as +(1
    // / c), unlike the form used in 169.
    case 173:
      return {1 / ((a * pow(x, 2) - x + c) * pow(x, n)),
              -(1 / ((n - 1) * c * pow(x, n - 1))) +
                  (1 / c) * integral(1 / ((a * pow(x, 2) - x + c) * pow(x, n - 1))) -
                  (a / c) * integral(1 / ((a * pow(x, 2) - x + c) * pow(x, n - 2)))};
    case 174:
      return {1 / ((pow(x, 2) + x + c) * pow(x, n)),
              -(1 / ((n - 1) * c * pow(x, n - 1))) -
                  (1 / c) * integral(1 / ((pow(x, 2) + x + c) * pow(x, n - 1))) -
                  (1 / c) * integral(1 / ((pow(x, 2) + x + c) * pow(x, n - 2)))};
    case 175:
      return {1 / ((pow(x, 2) - x + c) * pow(x, n)),
              -(1 / ((n - 1) * c * pow(x, n - 1))) +
                  (1 / c) * integral(1 / ((pow(x, 2) - x + c) * pow(x, n - 1))) -
                  (1 / c) * integral(1 / ((pow(x, 2) - x + c) * pow(x, n - 2)))};
    // Lowers the squared denominator to the first power, leaving the integral of 119. With a = 1,
    // b = 0, c = 1 the divisor is 4, giving 2x / (4 (x^2 + 1)) + (1/2) arctan(x). A repeated root
    // makes 4ac - b^2 zero, so the condition excludes it.
    case 176:
      return {1 / pow(a * pow(x, 2) + b * x + c, 2),
              cases(when(pow(b, 2) != 4 * a * c,
                         (2 * a * x + b) / ((4 * a * c - pow(b, 2)) * (a * pow(x, 2) + b * x + c)) +
                             (2 * a / (4 * a * c - pow(b, 2))) *
                                 integral(1 / (a * pow(x, 2) + b * x + c))))};
    case 177:
      return {1 / pow(a * pow(x, 2) - b * x + c, 2),
              cases(when(pow(b, 2) != 4 * a * c,
                         (2 * a * x - b) / ((4 * a * c - pow(b, 2)) * (a * pow(x, 2) - b * x + c)) +
                             (2 * a / (4 * a * c - pow(b, 2))) *
                                 integral(1 / (a * pow(x, 2) - b * x + c))))};
    case 178:
      return {1 / pow(pow(x, 2) + b * x + c, 2),
              cases(when(pow(b, 2) != 4 * c,
                         (2 * x + b) / ((4 * c - pow(b, 2)) * (pow(x, 2) + b * x + c)) +
                             (2 / (4 * c - pow(b, 2))) * integral(1 / (pow(x, 2) + b * x + c))))};
    case 179:
      return {1 / pow(pow(x, 2) - b * x + c, 2),
              cases(when(pow(b, 2) != 4 * c,
                         (2 * x - b) / ((4 * c - pow(b, 2)) * (pow(x, 2) - b * x + c)) +
                             (2 / (4 * c - pow(b, 2))) * integral(1 / (pow(x, 2) - b * x + c))))};
    // With b = 1 the divisor becomes 4ac - 1. For a = c = 1 it is 3, and the answer is (2x + 1) /
    // (3 (x^2 + x + 1)) plus 2/3 of the remaining integral.
    case 180:
      return {1 / pow(a * pow(x, 2) + x + c, 2),
              cases(when(1 != 4 * a * c,
                         (2 * a * x + 1) / ((4 * a * c - 1) * (a * pow(x, 2) + x + c)) +
                             (2 * a / (4 * a * c - 1)) * integral(1 / (a * pow(x, 2) + x + c))))};
    case 181:
      return {1 / pow(a * pow(x, 2) - x + c, 2),
              cases(when(1 != 4 * a * c,
                         (2 * a * x - 1) / ((4 * a * c - 1) * (a * pow(x, 2) - x + c)) +
                             (2 * a / (4 * a * c - 1)) * integral(1 / (a * pow(x, 2) - x + c))))};
    case 182:
      return {1 / pow(pow(x, 2) + x + c, 2),
              cases(when(4 * c != 1, (2 * x + 1) / ((4 * c - 1) * (pow(x, 2) + x + c)) +
                                         (2 / (4 * c - 1)) * integral(1 / (pow(x, 2) + x + c))))};
    case 183:
      return {1 / pow(pow(x, 2) - x + c, 2),
              cases(when(4 * c != 1, (2 * x - 1) / ((4 * c - 1) * (pow(x, 2) - x + c)) +
                                         (2 / (4 * c - 1)) * integral(1 / (pow(x, 2) - x + c))))};
    // Splitting x into half of (2x + b) minus b / 2 gives -1 / (2 (x^2 + bx + c)) and a multiple
    // of 178; merging the fractions produces the numerator 2c + bx. With b = 0 and c = 1 the
    // integral vanishes and -1 / (2 (x^2 + 1)) remains.
    case 184:
      return {x / pow(pow(x, 2) + b * x + c, 2),
              cases(when(pow(b, 2) != 4 * c,
                         -((2 * c + b * x) / ((4 * c - pow(b, 2)) * (pow(x, 2) + b * x + c))) -
                             (b / (4 * c - pow(b, 2))) * integral(1 / (pow(x, 2) + b * x + c))))};
    case 185:
      return {x / pow(pow(x, 2) - b * x + c, 2),
              cases(when(pow(b, 2) != 4 * c,
                         -((2 * c - b * x) / ((4 * c - pow(b, 2)) * (pow(x, 2) - b * x + c))) -
                             (-b / (4 * c - pow(b, 2))) * integral(1 / (pow(x, 2) - b * x + c))))};
    // Substituting b = -1 into 189 gives 2c - x in the numerator and a coefficient of -1 on the
    // integral, which the preceding minus turns into an addition.
    case 186:
      return {x / pow(a * pow(x, 2) - x + c, 2),
              cases(when(1 != 4 * a * c,
                         -((2 * c - x) / ((4 * a * c - 1) * (a * pow(x, 2) - x + c))) -
                             (-1 / (4 * a * c - 1)) * integral(1 / (a * pow(x, 2) - x + c))))};
    case 187:
      return {x / pow(pow(x, 2) + x + c, 2),
              cases(when(1 != 4 * c, -((2 * c + x) / ((4 * c - 1) * (pow(x, 2) + x + c))) -
                                         (1 / (4 * c - 1)) * integral(1 / (pow(x, 2) + x + c))))};
    case 188:
      return {x / pow(pow(x, 2) - x + c, 2),
              cases(when(1 != 4 * c, -((2 * c - x) / ((4 * c - 1) * (pow(x, 2) - x + c))) -
                                         (-1 / (4 * c - 1)) * integral(1 / (pow(x, 2) - x + c))))};
    // The leading coefficient enters only through 4ac - b^2 and the quadratic itself; no separate
    // factor a appears, in contrast to the x^2 numerator in 191.
    case 189:
      return {x / pow(a * pow(x, 2) + b * x + c, 2),
              cases(when(
                  pow(b, 2) != 4 * a * c,
                  -((2 * c + b * x) / ((4 * a * c - pow(b, 2)) * (a * pow(x, 2) + b * x + c))) -
                      (b / (4 * a * c - pow(b, 2))) * integral(1 / (a * pow(x, 2) + b * x + c))))};
    case 190:
      return {x / pow(a * pow(x, 2) - b * x + c, 2),
              cases(when(
                  pow(b, 2) != 4 * a * c,
                  -((2 * c - b * x) / ((4 * a * c - pow(b, 2)) * (a * pow(x, 2) - b * x + c))) -
                      (-b / (4 * a * c - pow(b, 2))) * integral(1 / (a * pow(x, 2) - b * x + c))))};
    // The counterpart of 123 with +b, so b c is added in the numerator. The extra a in the first
    // denominator belongs to that fraction alone.
    case 191:
      return {pow(x, 2) / pow(a * pow(x, 2) + b * x + c, 2),
              cases(when(pow(b, 2) != 4 * a * c,
                         (x * (pow(b, 2) - 2 * a * c) + b * c) /
                                 ((4 * a * c - pow(b, 2)) * a * (a * pow(x, 2) + b * x + c)) +
                             (2 * c / (4 * a * c - pow(b, 2))) *
                                 integral(1 / (a * pow(x, 2) + b * x + c))))};
    // With b = -1 the numerator is x (1 - 2c) - c. At c = 1 the answer is -(x + 1) / (3 (x^2 - x +
    // 1)) plus 2/3 of the remaining integral.
    case 192:
      return {
          pow(x, 2) / pow(pow(x, 2) - x + c, 2),
          cases(when(1 != 4 * c, (x * (1 - 2 * c) - c) / ((4 * c - 1) * (pow(x, 2) - x + c)) +
                                     (2 * c / (4 * c - 1)) * integral(1 / (pow(x, 2) - x + c))))};
    case 193:
      return {
          pow(x, 2) / pow(pow(x, 2) + x + c, 2),
          cases(when(1 != 4 * c, (x * (1 - 2 * c) + c) / ((4 * c - 1) * (pow(x, 2) + x + c)) +
                                     (2 * c / (4 * c - 1)) * integral(1 / (pow(x, 2) + x + c))))};
    case 194:
      return {
          pow(x, 2) / pow(a * pow(x, 2) - x + c, 2),
          cases(when(1 != 4 * a * c,
                     (x * (1 - 2 * a * c) - c) / ((4 * a * c - 1) * a * (a * pow(x, 2) - x + c)) +
                         (2 * c / (4 * a * c - 1)) * integral(1 / (a * pow(x, 2) - x + c))))};
    // For b = 1 the term c is added, where 194 subtracts it. The factors 4ac - 1 and 2c are the
    // same in both because they do not depend on the sign of b.
    case 195:
      return {
          pow(x, 2) / pow(a * pow(x, 2) + x + c, 2),
          cases(when(1 != 4 * a * c,
                     (x * (1 - 2 * a * c) + c) / ((4 * a * c - 1) * a * (a * pow(x, 2) + x + c)) +
                         (2 * c / (4 * a * c - 1)) * integral(1 / (a * pow(x, 2) + x + c))))};
    // This is 197 at n = 2 with its last integral already worked out: 1 / (2a) times (1 / (2
    // sqrt(a))) ln|...| gives the factor 1 / (4 a sqrt(a)). The square roots are real and usable
    // as divisors for a > 0.
    case 196:
      return {1 / pow(pow(x, 2) - a, 2),
              -(x / (2 * a * (pow(x, 2) - a))) -
                  (1 / (4 * a * sqrt(a))) * ln(abs((x - sqrt(a)) / (x + sqrt(a))))};
    // Lowers the exponent by one at a time until the integral of 1 / (x^2 - a) remains. The
    // divisors n - 1 and 2n - 2 exclude n = 1. At n = 3 the first term is -x / (4a (x^2 - a)^2)
    // and the remaining integral, that of 196, has the factor 3 / (4a).
    case 197:
      return {1 / pow(pow(x, 2) - a, n),
              -x / (2 * (n - 1) * a * pow(pow(x, 2) - a, n - 1)) -
                  ((2 * n - 3) / ((2 * n - 2) * a)) * integral(1 / pow(pow(x, 2) - a, n - 1))};
    // Splitting off 1 / x leaves -(ax + b) over the squared quadratic, divided by c. Half the
    // quadratic's derivative accounts for 1 / (2c (ax^2 + bx + c)), and the leftover b / 2 gives
    // the second term. The two integrals are those of 176 and 152, so a full evaluation passes
    // through both.
    case 198:
      return {1 / (pow(a * pow(x, 2) + b * x + c, 2) * x),
              1 / (2 * c * (a * pow(x, 2) + b * x + c)) -
                  (b / (2 * c)) * integral(1 / pow(a * pow(x, 2) + b * x + c, 2)) +
                  (1 / c) * integral(1 / ((a * pow(x, 2) + b * x + c) * x))};
    // Putting -b into 198 affects only the middle term, which becomes an addition; the two
    // integrals are now those of 177 and 153.
    case 199:
      return {1 / (pow(a * pow(x, 2) - b * x + c, 2) * x),
              1 / (2 * c * (a * pow(x, 2) - b * x + c)) -
                  (-b / (2 * c)) * integral(1 / pow(a * pow(x, 2) - b * x + c, 2)) +
                  (1 / c) * integral(1 / ((a * pow(x, 2) - b * x + c) * x))};
    // With b = 1 the middle coefficient is 1 / (2c), and the remaining integrals are those of 180
    // and 156.
    case 200:
      return {1 / (pow(a * pow(x, 2) + x + c, 2) * x),
              1 / (2 * c * (a * pow(x, 2) + x + c)) -
                  (1 / (2 * c)) * integral(1 / pow(a * pow(x, 2) + x + c, 2)) +
                  (1 / c) * integral(1 / ((a * pow(x, 2) + x + c) * x))};
    // A number outside 101 to 200 gets an Entry made from empty braces, with neither integrand nor
    // antiderivative supplied, and no error is raised here.
    default: return {};
  }
}

}  // namespace integral_table

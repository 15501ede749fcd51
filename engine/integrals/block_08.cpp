// Integrals 701 to 800: exponentials times sine and cosine; products with sinh and cosh.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Picks one integrand and antiderivative pair by number, from 701 to 800, in a single switch with
// no state between calls. The exponential part rests on integration by parts, with powers and
// products of sines or cosines lowered first. The hyperbolic part uses by-parts results for
// polynomial factors and product-to-sum identities for products. Many cases are another case with
// a sign reversed or a parameter set to 1, so a change to one formula should be checked against
// its relatives. Other numbers return an Entry made from empty braces.
Entry BuildIntegralRulesBlock8(int number) {
  switch (number) {
    case 701:
      // The square makes sin(-x) and sin(x) interchangeable, so the result uses cos(2 * x) and
      // sin(2 * x) with positive arguments. The divisor a^2 + 4 comes from the rate a and the
      // doubled angle.
      return {exp(a * x) * pow(sin(-x), 2),
              exp(a * x) / (2 * a) -
                  (exp(a * x) / (pow(a, 2) + 4)) * ((a / 2) * cos(2 * x) + sin(2 * x))};
    case 702:
      return {exp(-x) * pow(sin(-x), 2),
              (exp(-x) / 5) * (frac(1, 2) * cos(2 * x) - sin(2 * x)) - exp(-x) / 2};
    case 703:
      return {exp(-(a * x)) * pow(sin(-x), 2),
              (exp(-(a * x)) / (pow(a, 2) + 4)) * ((a / 2) * cos(2 * x) - sin(2 * x)) -
                  exp(-(a * x)) / (2 * a)};
    case 704:
      return {exp(x) * pow(sin(-(b * x)), 2),
              exp(x) / 2 - (exp(x) / (4 * pow(b, 2) + 1)) *
                               (frac(1, 2) * cos(2 * b * x) + b * sin(2 * b * x))};
    case 705:
      return {exp(a * x) * pow(sin(-(b * x)), 2),
              exp(a * x) / (2 * a) - (exp(a * x) / (pow(a, 2) + 4 * pow(b, 2))) *
                                         ((a / 2) * cos(2 * b * x) + b * sin(2 * b * x))};
    case 706:
      return {exp(-x) * pow(sin(-(b * x)), 2),
              (exp(-x) / (4 * pow(b, 2) + 1)) * (frac(1, 2) * cos(2 * b * x) - b * sin(2 * b * x)) -
                  exp(-x) / 2};
    case 707:
      // Written as rule 705 with a and b replaced by -a and -b throughout. The double negation in
      // (-b) * sin(2 * (-b) * x) cancels, since sine is odd, and the cosine is unaffected.
      return {exp(-(a * x)) * pow(sin(-(b * x)), 2),
              exp(-(a * x)) / (2 * (-a)) -
                  (exp(-(a * x)) / (pow(a, 2) + 4 * pow(b, 2))) *
                      ((-a / 2) * cos(2 * (-b) * x) + (-b) * sin(2 * (-b) * x))};
    case 708:
      // This is rule 709 at a = 1: the outer divisor is 1 + 9 = 10, and the inner factor 6 / (1 +
      // 1) gives the 3 before sin(x) - cos(x).
      return {exp(x) * pow(sin(x), 3),
              exp(x) * (pow(sin(x), 3) - 3 * pow(sin(x), 2) * cos(x) + 3 * (sin(x) - cos(x))) / 10};
    case 709:
      // By parts twice, the cube reduces to the integral of exp(a * x) * sin(x) times 6 / (a^2 +
      // 9). That integral supplies the nested divisor a^2 + 1, so both divisors are positive for
      // real a.
      return {exp(a * x) * pow(sin(x), 3), exp(a * x) *
                                               (a * pow(sin(x), 3) - 3 * pow(sin(x), 2) * cos(x) +
                                                6 * (a * sin(x) - cos(x)) / (pow(a, 2) + 1)) /
                                               (pow(a, 2) + 9)};
    case 710:
      return {
          exp(-x) * pow(sin(x), 3),
          exp(-x) * (-pow(sin(x), 3) - 3 * pow(sin(x), 2) * cos(x) - 3 * (sin(x) + cos(x))) / 10};
    case 711:
      // Replacing a by -a in rule 709 flips the terms that carry a, while the cos(x) terms keep
      // their minus sign.
      return {exp(-(a * x)) * pow(sin(x), 3),
              exp(-(a * x)) *
                  (-(a * pow(sin(x), 3)) - 3 * pow(sin(x), 2) * cos(x) -
                   6 * (a * sin(x) + cos(x)) / (pow(a, 2) + 1)) /
                  (pow(a, 2) + 9)};
    case 712:
      return {exp(x) * pow(cos(x), 2),
              exp(x) * cos(x) * (cos(x) + 2 * sin(x)) / 5 + 2 * exp(x) / 5};
    case 713:
      // The first term is the reduction of the squared cosine; the second is 2 / (a^2 + 4) times
      // the integral of exp(a * x), which adds the extra divisor a. At a = 1 the divisors become
      // 5, as in rule 712.
      return {exp(a * x) * pow(cos(x), 2),
              exp(a * x) * cos(x) * (a * cos(x) + 2 * sin(x)) / (pow(a, 2) + 4) +
                  2 * exp(a * x) / (a * (pow(a, 2) + 4))};
    case 714:
      return {exp(-x) * pow(cos(x), 2),
              exp(-x) * cos(x) * (2 * sin(x) - cos(x)) / 5 - 2 * exp(-x) / 5};
    case 715:
      return {exp(-(a * x)) * pow(cos(x), 2),
              exp(-(a * x)) * cos(x) * (2 * sin(x) - a * cos(x)) / (pow(a, 2) + 4) -
                  2 * exp(-(a * x)) / (a * (pow(a, 2) + 4))};
    case 716:
      return {exp(x) * pow(cos(b * x), 2),
              exp(x) * cos(b * x) * (cos(b * x) + 2 * b * sin(b * x)) / (4 * pow(b, 2) + 1) +
                  2 * pow(b, 2) * exp(x) / (4 * pow(b, 2) + 1)};
    case 717:
      // The frequency enters twice: the remainder term gets 2 * b^2 and the divisor gets 4 * b^2.
      // At b = 0 the whole expression falls to exp(a * x) / a, as it should for a cosine of 1.
      return {exp(a * x) * pow(cos(b * x), 2),
              exp(a * x) * cos(b * x) * (a * cos(b * x) + 2 * b * sin(b * x)) /
                      (4 * pow(b, 2) + pow(a, 2)) +
                  2 * pow(b, 2) * exp(a * x) / ((4 * pow(b, 2) + pow(a, 2)) * a)};
    case 718:
      return {exp(-x) * pow(cos(b * x), 2),
              exp(-x) * cos(b * x) * (2 * b * sin(b * x) - cos(b * x)) / (4 * pow(b, 2) + 1) -
                  2 * pow(b, 2) * exp(-x) / (4 * pow(b, 2) + 1)};
    case 719:
      return {exp(-(a * x)) * pow(cos(b * x), 2),
              exp(-(a * x)) * cos(b * x) * (2 * b * sin(b * x) - a * cos(b * x)) /
                      (pow(a, 2) + 4 * pow(b, 2)) -
                  2 * pow(b, 2) * exp(-(a * x)) / (a * (pow(a, 2) + 4 * pow(b, 2)))};
    case 720:
      // Keeping cos(-x) and sin(-x) in the result turns the sign of the sine term around compared
      // with rule 712. The value is the same because sine is odd and cosine is even.
      return {exp(x) * pow(cos(-x), 2),
              exp(x) * cos(-x) * (cos(-x) - 2 * sin(-x)) / 5 + 2 * exp(x) / 5};
    case 721:
      return {exp(a * x) * pow(cos(-x), 2),
              exp(a * x) * cos(-x) * (a * cos(-x) - 2 * sin(-x)) / (pow(a, 2) + 4) +
                  2 * exp(a * x) / (a * (pow(a, 2) + 4))};
    case 722:
      return {exp(-x) * pow(cos(-x), 2),
              -(exp(-x) * cos(-x) * (cos(-x) + 2 * sin(-x)) / 5) - 2 * exp(-x) / 5};
    case 723:
      return {exp(-(a * x)) * pow(cos(-x), 2),
              -(exp(-(a * x)) * cos(-x) * (a * cos(-x) + 2 * sin(-x)) / (pow(a, 2) + 4)) -
                  2 * exp(-(a * x)) / (a * (pow(a, 2) + 4))};
    case 724:
      return {
          exp(x) * pow(cos(-(b * x)), 2),
          exp(x) * cos(-(b * x)) * (cos(-(b * x)) - 2 * b * sin(-(b * x))) / (4 * pow(b, 2) + 1) +
              2 * pow(b, 2) * exp(x) / (4 * pow(b, 2) + 1)};
    case 725:
      return {exp(a * x) * pow(cos(-(b * x)), 2),
              exp(a * x) * cos(-(b * x)) * (a * cos(-(b * x)) - 2 * b * sin(-(b * x))) /
                      (pow(a, 2) + 4 * pow(b, 2)) +
                  2 * pow(b, 2) * exp(a * x) / (a * (pow(a, 2) + 4 * pow(b, 2)))};
    case 726:
      return {exp(-x) * pow(cos(-(b * x)), 2),
              -(exp(-x) * cos(-(b * x)) * (cos(-(b * x)) + 2 * b * sin(-(b * x))) /
                (4 * pow(b, 2) + 1)) -
                  2 * pow(b, 2) * exp(-x) / (4 * pow(b, 2) + 1)};
    case 727:
      // The negative rate is taken outside as an overall minus, and the negative angle is kept in
      // the functions, so the inner sine term reads as positive.
      return {exp(-(a * x)) * pow(cos(-(b * x)), 2),
              -(exp(-(a * x)) * cos(-(b * x)) * (a * cos(-(b * x)) + 2 * b * sin(-(b * x))) /
                (pow(a, 2) + 4 * pow(b, 2))) -
                  2 * pow(b, 2) * exp(-(a * x)) / (a * (pow(a, 2) + 4 * pow(b, 2)))};
    case 728:
      return {exp(x) * pow(cos(x), 3),
              frac(1, 10) * exp(x) *
                  (pow(cos(x), 3) + 3 * sin(x) * pow(cos(x), 2) + 3 * (cos(x) + sin(x)))};
    case 729:
      // Mirrors the cubed sine rule: 3 * sin(x) * cos(x)^2 is now positive because the derivative
      // of cosine brings the opposite sign. The remainder is 6 / (a^2 + 9) times the integral of
      // exp(a * x) * cos(x).
      return {exp(a * x) * pow(cos(x), 3), (1 / (pow(a, 2) + 9)) * exp(a * x) *
                                               (a * pow(cos(x), 3) + 3 * sin(x) * pow(cos(x), 2) +
                                                6 * (a * cos(x) + sin(x)) / (pow(a, 2) + 1))};
    case 730:
      return {exp(-x) * pow(cos(x), 3),
              frac(1, 10) * exp(-x) *
                  (-pow(cos(x), 3) + 3 * sin(x) * pow(cos(x), 2) - 3 * (cos(x) - sin(x)))};
    case 731:
      return {exp(-(a * x)) * pow(cos(x), 3),
              (1 / (pow(a, 2) + 9)) * exp(-(a * x)) *
                  (-(a * pow(cos(x), 3)) + 3 * sin(x) * pow(cos(x), 2) -
                   6 * (a * cos(x) - sin(x)) / (pow(a, 2) + 1))};
    // With u = cos(x), sin(x) is minus the derivative of u, so the result is -exp(u) with no
    // further factor.
    case 732: return {exp(cos(x)) * sin(x), -exp(cos(x))};
    // Rule 734 at a = 1: there (a^2 - 1) / (a^2 + 1) vanishes and 2 * a / (a^2 + 1) is 1, leaving
    // x and x - 1 as the coefficients.
    case 733: return {exp(x) * x * sin(x), frac(1, 2) * exp(x) * (x * sin(x) - (x - 1) * cos(x))};
    case 734:
      return {exp(a * x) * x * sin(x), (1 / (pow(a, 2) + 1)) * exp(a * x) *
                                           ((a * x - (pow(a, 2) - 1) / (pow(a, 2) + 1)) * sin(x) -
                                            (x - 2 * a / (pow(a, 2) + 1)) * cos(x))};
    case 735:
      return {exp(-x) * x * sin(x), -(frac(1, 2) * exp(-x) * (x * sin(x) + (x + 1) * cos(x)))};
    case 736:
      return {exp(-(a * x)) * x * sin(x), -((1 / (pow(a, 2) + 1)) * exp(-(a * x)) *
                                            ((a * x + (pow(a, 2) - 1) / (pow(a, 2) + 1)) * sin(x) +
                                             (x + 2 * a / (pow(a, 2) + 1)) * cos(x)))};
    case 737:
      return {exp(x) * x * sin(b * x), (1 / (pow(b, 2) + 1)) * exp(x) *
                                           ((x - (1 - pow(b, 2)) / (pow(b, 2) + 1)) * sin(b * x) -
                                            (b * x - 2 * b / (pow(b, 2) + 1)) * cos(b * x))};
    case 738:
      // Differentiating rule 681 with c = 0 by the parameter a explains this shape: the factor x
      // comes from the exponential and the corrections from the a-dependent remainder. For a = 1
      // and b = 2 the result is (exp(x) / 5) * ((x + 3/5) * sin(2 * x) - (2 * x - 4/5) * cos(2 *
      // x)). It requires a^2 + b^2 to be nonzero.
      return {exp(a * x) * x * sin(b * x),
              (1 / (pow(a, 2) + pow(b, 2))) * exp(a * x) *
                  ((a * x - (pow(a, 2) - pow(b, 2)) / (pow(a, 2) + pow(b, 2))) * sin(b * x) -
                   (b * x - 2 * a * b / (pow(a, 2) + pow(b, 2))) * cos(b * x))};
    case 739:
      return {exp(-x) * x * sin(b * x), -((1 / (pow(b, 2) + 1)) * exp(-x) *
                                          ((x + (1 - pow(b, 2)) / (pow(b, 2) + 1)) * sin(b * x) +
                                           (b * x + 2 * b / (pow(b, 2) + 1)) * cos(b * x)))};
    case 740:
      // For a negative rate, a^2 - b^2 is unchanged but 2 * a * b changes sign. With the overall
      // minus taken out, both corrections are added instead of subtracted.
      return {exp(-(a * x)) * x * sin(b * x),
              -((1 / (pow(a, 2) + pow(b, 2))) * exp(-(a * x)) *
                ((a * x + (pow(a, 2) - pow(b, 2)) / (pow(a, 2) + pow(b, 2))) * sin(b * x) +
                 (b * x + 2 * a * b / (pow(a, 2) + pow(b, 2))) * cos(b * x)))};
    case 741:
      return {exp(a * x) * x * sin(b * x),
              (1 / (pow(a, 2) + pow(b, 2))) * exp(a * x) *
                  ((a * x - (pow(a, 2) - pow(b, 2)) / (pow(a, 2) + pow(b, 2))) * sin(b * x) -
                   (b * x - 2 * a * b / (pow(a, 2) + pow(b, 2))) * cos(b * x))};
    case 742:
      return {exp(x) * x * sin(-x), frac(1, 2) * exp(x) * (x * sin(-x) + (x - 1) * cos(-x))};
    case 743:
      // The sine keeps its reversed argument, so the cosine term changes sign against rule 734.
      // Rules 742 to 749 follow this pattern.
      return {exp(a * x) * x * sin(-x), (1 / (pow(a, 2) + 1)) * exp(a * x) *
                                            ((a * x - (pow(a, 2) - 1) / (pow(a, 2) + 1)) * sin(-x) +
                                             (x - 2 * a / (pow(a, 2) + 1)) * cos(-x))};
    case 744:
      return {exp(-x) * x * sin(-x), -(frac(1, 2) * exp(-x) * (x * sin(-x) - (x + 1) * cos(-x)))};
    case 745:
      return {exp(-(a * x)) * x * sin(-x),
              -((1 / (pow(a, 2) + 1)) * exp(-(a * x)) *
                ((a * x + (pow(a, 2) - 1) / (pow(a, 2) + 1)) * sin(-x) -
                 (x + 2 * a / (pow(a, 2) + 1)) * cos(-x)))};
    case 746:
      return {exp(x) * x * sin(-(b * x)),
              (1 / (pow(b, 2) + 1)) * exp(x) *
                  ((x - (1 - pow(b, 2)) / (pow(b, 2) + 1)) * sin(-(b * x)) +
                   (b * x - 2 * b / (pow(b, 2) + 1)) * cos(-(b * x)))};
    case 747:
      return {exp(a * x) * x * sin(-(b * x)),
              (1 / (pow(a, 2) + pow(b, 2))) * exp(a * x) *
                  ((a * x - (pow(a, 2) - pow(b, 2)) / (pow(a, 2) + pow(b, 2))) * sin(-(b * x)) +
                   (b * x - 2 * a * b / (pow(a, 2) + pow(b, 2))) * cos(-(b * x)))};
    case 748:
      return {exp(-x) * x * sin(-(b * x)),
              -((1 / (pow(b, 2) + 1)) * exp(-x) *
                ((x + (1 - pow(b, 2)) / (pow(b, 2) + 1)) * sin(-(b * x)) -
                 (b * x + 2 * b / (pow(b, 2) + 1)) * cos(-(b * x))))};
    case 749:
      // Both signs are reversed here: the rate puts a minus in front of everything, and the angle
      // makes the cosine term inside the brackets negative.
      return {exp(-(a * x)) * x * sin(-(b * x)),
              -((1 / (pow(a, 2) + pow(b, 2))) * exp(-(a * x)) *
                ((a * x + (pow(a, 2) - pow(b, 2)) / (pow(a, 2) + pow(b, 2))) * sin(-(b * x)) -
                 (b * x + 2 * a * b / (pow(a, 2) + pow(b, 2))) * cos(-(b * x))))};
    case 750:
      // The product of sines is first turned into (cos(c) - cos(2 * x + c)) / 2. The constant half
      // gives the cos(c) term, and the other half is divided by 2 * (1 + 4) = 10. With c = 0 the
      // result equals the one for exp(x) * sin(x)^2.
      return {exp(x) * sin(x) * sin(x + c),
              -(frac(1, 10) * (cos(2 * x + c) + 2 * sin(2 * x + c)) * exp(x)) +
                  frac(1, 2) * cos(c) * exp(x)};
    case 751:
      // The phase splits between the terms: cos(c) multiplies the exponential alone, while 2 * x +
      // c stays inside the oscillating part. The first term requires a to be nonzero.
      return {exp(a * x) * sin(x) * sin(x + c),
              cos(c) * exp(a * x) / (2 * a) -
                  exp(a * x) * (a * cos(2 * x + c) + 2 * sin(2 * x + c)) / (2 * (pow(a, 2) + 4))};
    case 752:
      return {exp(-x) * sin(x) * sin(x + c),
              exp(-x) * (cos(2 * x + c) - 2 * sin(2 * x + c)) / 10 - cos(c) * exp(-x) / 2};
    case 753:
      return {exp(-(a * x)) * sin(x) * sin(x + c),
              exp(-(a * x)) * (a * cos(2 * x + c) - 2 * sin(2 * x + c)) / (2 * (pow(a, 2) + 4)) -
                  cos(c) * exp(-(a * x)) / (2 * a)};
    case 754:
      return {
          exp(-x) * sin(b * x) * sin(b * x + c),
          exp(-x) * (cos(2 * b * x + c) - 2 * b * sin(2 * b * x + c)) / (2 * (4 * pow(b, 2) + 1)) -
              cos(c) * exp(-x) / 2};
    case 755:
      return {exp(-(a * x)) * sin(b * x) * sin(b * x + c),
              exp(-(a * x)) * (a * cos(2 * b * x + c) - 2 * b * sin(2 * b * x + c)) /
                      (2 * (pow(a, 2) + 4 * pow(b, 2))) -
                  cos(c) * exp(-(a * x)) / (2 * a)};
    case 756:
      // The angular rate is 2 * b after the product is expanded, so the sine coefficient is 2 * b
      // and the divisor is 2 * (a^2 + 4 * b^2). Rules 754, 755 and 757 are this formula with other
      // values of a.
      return {exp(a * x) * sin(b * x) * sin(b * x + c),
              cos(c) * exp(a * x) / (2 * a) -
                  exp(a * x) * (a * cos(2 * b * x + c) + 2 * b * sin(2 * b * x + c)) /
                      (2 * (pow(a, 2) + 4 * pow(b, 2)))};
    case 757:
      return {exp(x) * sin(b * x) * sin(b * x + c),
              cos(c) * exp(x) / 2 - exp(x) * (cos(2 * b * x + c) + 2 * b * sin(2 * b * x + c)) /
                                        (2 * (4 * pow(b, 2) + 1))};
    // By parts with x differentiated: x * cosh(x) minus the integral of cosh(x). No sign
    // alternation comes from the hyperbolic functions themselves, unlike sine and cosine.
    case 758: return {x * sinh(x), x * cosh(x) - sinh(x)};
    case 759: return {x * sinh(c * x), -(sinh(c * x) / pow(c, 2)) + x * cosh(c * x) / c};
    // The integral of sinh(-x) is -cosh(-x), while integrating twice restores the sign. That is
    // why x * cosh(-x) is negated and the sinh(-x) term keeps the minus it has in rule 758.
    case 760: return {x * sinh(-x), -(x * cosh(-x)) - sinh(-x)};
    case 761: return {x * sinh(-(c * x)), -(sinh(-(c * x)) / pow(c, 2)) - x * cosh(-(c * x)) / c};
    case 762:
      // The linear factor is differentiated once, giving b, so the second term has b / c^2.
      // Setting a = 0 and b = 1 gives rule 759.
      return {(a + b * x) * sinh(c * x),
              (a + b * x) * cosh(c * x) / c - b * sinh(c * x) / pow(c, 2)};
    // Uses sinh(x)^2 = (cosh(2 * x) - 1) / 2; the constant half becomes -x / 2.
    case 763: return {sinh(x) * sinh(x), sinh(2 * x) / 4 - x / 2};
    case 764: return {sinh(a * x) * sinh(a * x), sinh(2 * a * x) / (4 * a) - x / 2};
    case 765: return {sinh(-x) * sinh(-x), -(sinh(-(2 * x)) / 4) - x / 2};
    case 766: return {sinh(-(a * x)) * sinh(-(a * x)), -(sinh(-(2 * a * x)) / (4 * a)) - x / 2};
    case 767: return {sinh(x + b) * sinh(x), sinh(2 * x + b) / 4 - (x / 2) * cosh(b)};
    case 768:
      return {sinh(a * x + b) * sinh(a * x), sinh(2 * a * x + b) / (4 * a) - (x / 2) * cosh(b)};
    case 769: return {sinh(x + b) * sinh(x + c), sinh(2 * x + b + c) / 4 - (x / 2) * cosh(b - c)};
    case 770:
      // The product equals (cosh(2 * a * x + b + c) - cosh(b - c)) / 2. Only the sum of the
      // arguments depends on x, so the difference term is a constant that integrates to a multiple
      // of x. With b = c = 0 it reduces to rule 764.
      return {sinh(a * x + b) * sinh(a * x + c),
              sinh(2 * a * x + b + c) / (4 * a) - (x / 2) * cosh(b - c)};
    case 771:
      // Negating x in both factors leaves the difference b - c alone, while the sum now has slope
      // -2, which gives the minus and the divisor 4.
      return {sinh(-x + b) * sinh(-x + c), -(sinh(-(2 * x) + b + c) / 4) - (x / 2) * cosh(b - c)};
    case 772:
      return {sinh(-(a * x) + b) * sinh(-(a * x) + c),
              -(sinh(-(2 * a * x) + b + c) / (4 * a)) - (x / 2) * cosh(b - c)};
    // The square is replaced by (cosh(2 * x) - 1) / 2, then x * cosh(2 * x) is integrated by
    // parts. The leftover -x / 2 supplies -x^2 / 4.
    case 773: return {x * pow(sinh(x), 2), (x / 4) * sinh(2 * x) - cosh(2 * x) / 8 - pow(x, 2) / 4};
    case 774:
      return {pow(x, 2) * pow(sinh(x), 2),
              ((2 * pow(x, 2) + 1) / 8) * sinh(2 * x) - (x / 4) * cosh(2 * x) - pow(x, 3) / 6};
    case 775:
      // Starts from sinh(x)^3 = (sinh(3 * x) - 3 * sinh(x)) / 4. The tripled angle contributes 1 /
      // (4 * 3) = 1/12 and then 1 / (4 * 9) = 1/36.
      return {x * pow(sinh(x), 3),
              (x / 12) * cosh(3 * x) - sinh(3 * x) / 36 - frac(3, 4) * (x * cosh(x) - sinh(x))};
    case 776:
      // Two rounds by parts on x^2 * sinh(3 * x) / 4 give the coefficients 1/12, 2/36 = 1/18 and
      // 2/108 = 1/54. The 1/54 is grouped with x^2 because both multiply cosh(3 * x).
      return {pow(x, 2) * pow(sinh(x), 3),
              (pow(x, 2) / 12 + frac(1, 54)) * cosh(3 * x) - (x / 18) * sinh(3 * x) -
                  frac(3, 4) * ((pow(x, 2) + 2) * cosh(x) - 2 * x * sinh(x))};
    case 777: return {x * cosh(x), x * sinh(x) - cosh(x)};
    case 778: return {x * cosh(c * x), x * sinh(c * x) / c - cosh(c * x) / pow(c, 2)};
    case 779: return {(a + x) * cosh(x), (a + x) * sinh(x) - cosh(x)};
    case 780: return {(a + x) * cosh(c * x), (a + x) * sinh(c * x) / c - cosh(c * x) / pow(c, 2)};
    case 781:
      return {(a + b * x) * cosh(c * x),
              (a + b * x) * sinh(c * x) / c - b * cosh(c * x) / pow(c, 2)};
    case 782: return {x * cosh(-x), -(x * sinh(-x)) - cosh(-x)};
    case 783: return {x * cosh(-(c * x)), -(x * sinh(-(c * x)) / c) - cosh(-(c * x)) / pow(c, 2)};
    case 784: return {pow(x, 2) * cosh(x), (pow(x, 2) + 2) * sinh(x) - 2 * x * cosh(x)};
    case 785:
      // The polynomial is differentiated to zero while cosh is integrated repeatedly, so the
      // divisors rise as c, c^2 and c^3. The even steps carry sinh and the odd step carries cosh
      // with a minus. It requires c to be nonzero.
      return {pow(x, 2) * cosh(c * x),
              (pow(x, 2) / c + 2 / pow(c, 3)) * sinh(c * x) - 2 * x * cosh(c * x) / pow(c, 2)};
    case 786: return {pow(x, 2) * cosh(-x), -((pow(x, 2) + 2) * sinh(-x)) - 2 * x * cosh(-x)};
    case 787:
      return {pow(x, 2) * cosh(-(c * x)), -((pow(x, 2) / c + 2 / pow(c, 3)) * sinh(-(c * x))) -
                                              2 * x * cosh(-(c * x)) / pow(c, 2)};
    case 788:
      return {pow(x + a, 2) * cosh(x), (pow(x + a, 2) + 2) * sinh(x) - 2 * (x + a) * cosh(x)};
    case 789:
      return {pow(x + a, 2) * cosh(c * x), (pow(x + a, 2) / c + 2 / pow(c, 3)) * sinh(c * x) -
                                               2 * (x + a) * cosh(c * x) / pow(c, 2)};
    case 790:
      // The derivatives of the square are 2 * b * (a + b * x) and 2 * b^2, which meet c^2 and c^3.
      // With a = 0 and b = 1 the result is rule 785.
      return {pow(a + b * x, 2) * cosh(c * x),
              (pow(a + b * x, 2) / c + 2 * pow(b, 2) / pow(c, 3)) * sinh(c * x) -
                  2 * b * (a + b * x) * cosh(c * x) / pow(c, 2)};
    case 791:
      // The inner derivative is -b, so the cosh term turns positive compared with rule 790, while
      // b^2 in the sinh term does not change.
      return {pow(a - b * x, 2) * cosh(c * x),
              2 * (b * (-(b * x) + a) * cosh(c * x) / pow(c, 2)) +
                  (pow(-(b * x) + a, 2) + 2 * (pow(b, 2) / pow(c, 2))) * sinh(c * x) / c};
    // The squared cosine differs from the squared sine here only by +1 in place of -1 before
    // halving, so just the x^2 / 4 term changes sign against rule 773.
    case 792: return {x * pow(cosh(x), 2), (x / 4) * sinh(2 * x) - cosh(2 * x) / 8 + pow(x, 2) / 4};
    case 793:
      // Uses cosh(x)^3 = (cosh(3 * x) + 3 * cosh(x)) / 4, so the single-angle part is added rather
      // than subtracted as in rule 775.
      return {x * pow(cosh(x), 3),
              (x / 12) * sinh(3 * x) - cosh(3 * x) / 36 + frac(3, 4) * (x * sinh(x) - cosh(x))};
    case 794:
      return {pow(x, 2) * pow(cosh(x), 2),
              ((2 * pow(x, 2) + 1) / 8) * sinh(2 * x) - (x / 4) * cosh(2 * x) + pow(x, 3) / 6};
    case 795:
      return {pow(x, 2) * pow(cosh(x), 3),
              (pow(x, 2) / 12 + frac(1, 54)) * sinh(3 * x) - (x / 18) * cosh(3 * x) +
                  frac(3, 4) * ((pow(x, 2) + 2) * sinh(x) - 2 * x * cosh(x))};
    case 796:
      // Successive derivatives of x^5 are 5 * x^4, 20 * x^3, 60 * x^2, 120 * x and 120. Taken in
      // turn, they alternate between the sinh factor, added, and the cosh factor, subtracted.
      return {pow(x, 5) * cosh(x), (pow(x, 5) + 20 * pow(x, 3) + 120 * x) * sinh(x) -
                                       (5 * pow(x, 4) + 60 * pow(x, 2) + 120) * cosh(x)};
    // The integrand is sinh(2 * x) / 2. The result differs from sinh(x)^2 / 2 by the constant 1/4,
    // so a comparison of antiderivatives must allow for a constant.
    case 797: return {sinh(x) * cosh(x), frac(1, 4) * cosh(2 * x)};
    case 798:
      // The product is split into half of sinh((a + 1) * x) plus half of sinh((a - 1) * x). For a
      // = 3 this gives cosh(4 * x) / 8 + cosh(2 * x) / 4. The values a = 1 and a = -1 are excluded
      // because a divisor becomes zero; rule 797 gives the a = 1 case.
      return {sinh(a * x) * cosh(x),
              cosh((a + 1) * x) / (2 * (a + 1)) + cosh((a - 1) * x) / (2 * (a - 1))};
    case 799:
      return {sinh(x) * cosh(b * x),
              cosh((1 + b) * x) / (2 * (1 + b)) + cosh((1 - b) * x) / (2 * (1 - b))};
    case 800:
      // Contains rules 798 and 799 as b = 1 and a = 1. It holds when a + b and a - b are both
      // nonzero, so equal or opposite rates need a separate formula.
      return {sinh(a * x) * cosh(b * x),
              cosh((a + b) * x) / (2 * (a + b)) + cosh((a - b) * x) / (2 * (a - b))};
    default: return {};
  }
}

}  // namespace integral_table

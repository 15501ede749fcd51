// Integrals 601 to 700: quotients and roots of exponentials; exponentials times sines.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Maps a rule number from 601 to 700 to a pair of symbolic expressions: first the integrand, then
// an antiderivative without its constant of integration. Each case builds its pair on its own, so
// nothing is shared between calls and order does not matter. Within a family the plain form
// usually comes first, and variants with a scale or a minus sign follow by the chain rule. A
// number outside the range gives an Entry made from empty braces. Conditions on the parameters,
// such as a nonzero divisor, are not stored in the pair.
Entry BuildIntegralRulesBlock7(int number) {
  switch (number) {
    case 601:
      // Integration by parts, with the power differentiated and the exponential integrated. The
      // result still holds an integral whose exponent is one lower, so it is a reduction step that
      // must be applied repeatedly. For n = 1 the remaining integrand is exp(-x), giving -(a - x)
      // * exp(-x) + exp(-x). The chain ends by itself when n is a positive integer.
      return {pow(a - x, n) * exp(-x),
              -(pow(-x + a, n) * exp(-x)) - n * integral(pow(-x + a, n - 1) * exp(-x))};
    case 602:
      return {pow(a - x, n) * exp(-(c * x)),
              -((1 / c) * pow(-x + a, n) * exp(-(c * x))) -
                  (n / c) * integral(pow(-x + a, n - 1) * exp(-(c * x)))};
    case 603:
      // Here the exponential keeps its sign when integrated while the inner derivative is -b, so
      // the two minus signs make the remaining integral positive.
      return {pow(a - b * x, n) * exp(x),
              pow(-(b * x) + a, n) * exp(x) + n * b * integral(pow(-(b * x) + a, n - 1) * exp(x))};
    case 604:
      // The factor -n * (-b / c) is positive n * b / c; the inner derivative -b is left visible.
      // Setting c = 1 gives rule 603.
      return {pow(a - b * x, n) * exp(c * x),
              (1 / c) * exp(c * x) * pow(a - b * x, n) -
                  n * (-b / c) * integral(pow(a - b * x, n - 1) * exp(c * x))};
    case 605:
      return {
          pow(a - b * x, n) * exp(-x),
          -(pow(-(b * x) + a, n) * exp(-x)) - n * b * integral(pow(-(b * x) + a, n - 1) * exp(-x))};
    case 606:
      return {pow(a - b * x, n) * exp(-(c * x)),
              -((1 / c) * pow(a - b * x, n) * exp(-(c * x))) -
                  (n * b / c) * integral(pow(a - b * x, n - 1) * exp(-(c * x)))};
    // Writing 1 / (exp(x) + a) as (1 / a) * (1 - exp(x) / (exp(x) + a)) gives x minus a logarithm.
    // It needs a to be nonzero.
    case 607: return {1 / (exp(x) + a), (1 / a) * (x - ln(abs(exp(x) + a)))};
    // Multiplying top and bottom by exp(-(c * x)) puts the derivative of the new denominator in
    // the numerator, up to the factor -(a * c). That is why no separate x term appears, although
    // for c = 1 this equals rule 607.
    case 608: return {1 / (exp(c * x) + a), (1 / (-(a * c))) * ln(abs(a * exp(-(c * x)) + 1))};
    case 609: return {1 / (exp(-x) + a), (1 / a) * ln(abs(a * exp(x) + 1))};
    case 610: return {1 / (exp(-(c * x)) + a), (1 / (a * c)) * ln(abs(a * exp(c * x) + 1))};
    // The denominator becomes a * exp(-x) - 1 after the same multiplication. The absolute value
    // keeps the logarithm real on both sides of the pole at exp(x) = a.
    case 611: return {1 / (-exp(x) + a), -((1 / a) * ln(abs(a * exp(-x) - 1)))};
    case 612: return {1 / (-exp(c * x) + a), -((1 / (a * c)) * ln(abs(a * exp(-(c * x)) - 1)))};
    case 613: return {1 / (-exp(-x) + a), (1 / a) * ln(abs(a * exp(x) - 1))};
    case 614: return {1 / (-exp(-(c * x)) + a), (1 / (a * c)) * ln(abs(a * exp(c * x) - 1))};
    // No 1 / b appears outside the logarithm because the b from the inner derivative cancels the b
    // in the numerator of the split fraction.
    case 615: return {1 / (b * exp(x) + a), (1 / a) * (x - ln(abs(b * exp(x) + a)))};
    case 616: return {1 / (-(b * exp(x)) + a), (1 / a) * (x - ln(abs(-(b * exp(x)) + a)))};
    // Multiplying by exp(x) / exp(x) gives exp(x) / (1 + exp(2 * x)), which is the derivative of
    // arctan(u) with u = exp(x). Rules 618 to 624 scale u to absorb a, b and c.
    case 617: return {1 / (exp(-x) + exp(x)), arctan(exp(x))};
    // Real values need a > 0, because sqrt(a) appears both in the argument and as a divisor.
    case 618: return {1 / (exp(-x) + a * exp(x)), (1 / sqrt(a)) * arctan(exp(x) * sqrt(a))};
    case 619: return {1 / (b * exp(-x) + exp(x)), (1 / sqrt(b)) * arctan(exp(x) * sqrt(1 / b))};
    case 620:
      // The argument is written a * exp(x) / sqrt(a * b), not exp(x) * sqrt(a / b), so the sign of
      // a is kept. The formula therefore also holds when a and b are both negative.
      return {1 / (b * exp(-x) + a * exp(x)), (1 / sqrt(a * b)) * arctan(a * exp(x) / sqrt(a * b))};
    case 621: return {1 / (exp(-(c * x)) + exp(c * x)), (1 / c) * arctan(exp(c * x))};
    case 622:
      return {1 / (exp(-(c * x)) + a * exp(c * x)),
              (1 / (c * sqrt(a))) * arctan(exp(c * x) * sqrt(a))};
    case 623:
      return {1 / (b * exp(-(c * x)) + exp(c * x)),
              (1 / (c * sqrt(b))) * arctan(exp(c * x) * sqrt(1 / b))};
    case 624:
      return {1 / (b * exp(-(c * x)) + a * exp(c * x)),
              (1 / (c * sqrt(a * b))) * arctan(a * exp(c * x) / sqrt(a * b))};
    // Opposite signs give u^2 - 1 instead of u^2 + 1 after substituting u = exp(x), so partial
    // fractions yield a logarithm rather than an arctangent. The point x = 0 is a pole.
    case 625: return {1 / (-exp(-x) + exp(x)), frac(1, 2) * ln(abs((1 - exp(x)) / (1 + exp(x))))};
    // This is rule 618 with -1 taken out of the denominator. Rules 627 to 632 negate 619 to 624 in
    // the same way.
    case 626: return {1 / (-exp(-x) - a * exp(x)), -((1 / sqrt(a)) * arctan(exp(x) * sqrt(a)))};
    case 627:
      return {1 / (-(b * exp(-x)) - exp(x)), -((1 / sqrt(b)) * arctan(exp(x) * sqrt(1 / b)))};
    case 628:
      return {1 / (-(b * exp(-x)) - a * exp(x)),
              -((1 / sqrt(a * b)) * arctan(a * exp(x) / sqrt(a * b)))};
    case 629: return {1 / (-exp(-(c * x)) - exp(c * x)), -((1 / c) * arctan(exp(c * x)))};
    case 630:
      return {1 / (-exp(-(c * x)) - a * exp(c * x)),
              -((1 / (c * sqrt(a))) * arctan(exp(c * x) * sqrt(a)))};
    case 631:
      return {1 / (-(b * exp(-(c * x))) - exp(c * x)),
              -((1 / (c * sqrt(b))) * arctan(exp(c * x) * sqrt(1 / b)))};
    case 632:
      return {1 / (-(b * exp(-(c * x))) - a * exp(c * x)),
              -((1 / (c * sqrt(a * b))) * arctan(a * exp(c * x) / sqrt(a * b)))};
    // The quotient equals 2 * exp(x) / (exp(x) - a) - 1, and the two parts integrate to the
    // logarithm and to -x.
    case 633: return {(exp(x) + a) / (exp(x) - a), 2 * ln(abs(a - exp(x))) - x};
    case 634: return {(exp(c * x) + a) / (exp(c * x) - a), (2 / c) * ln(abs(a - exp(c * x))) - x};
    // With exp(-x) the logarithm changes sign, but the -x term does not, since it comes from the
    // constant -1.
    case 635: return {(exp(-x) + a) / (exp(-x) - a), -(2 * ln(abs(a - exp(-x)))) - x};
    case 636:
      return {(exp(-(c * x)) + a) / (exp(-(c * x)) - a),
              -((2 / c) * ln(abs(a - exp(-(c * x))))) - x};
    // The quotient rule on exp(x) / (1 + x) leaves (1 + x) - 1 = x in the numerator, so the
    // derivative matches exactly.
    case 637: return {exp(x) * x / pow(x + 1, 2), exp(x) / (1 + x)};
    // One factor a comes from the exponential and another from a * x, hence the division by a^2.
    // For a = 2 the result is exp(2 * x) / (4 * (1 + 2 * x)).
    case 638: return {exp(a * x) * x / pow(a * x + 1, 2), exp(a * x) / (pow(a, 2) * (1 + a * x))};
    case 639: return {exp(-x) * x / pow(-x + 1, 2), exp(-x) / (1 - x)};
    case 640:
      return {exp(-(a * x)) * x / pow(-(a * x) + 1, 2), exp(-(a * x)) / (pow(a, 2) * (1 - a * x))};
    case 641: return {sqrt(exp(x) + a) * exp(x), frac(2, 3) * pow(exp(x) + a, frac(3, 2))};
    case 642:
      // Substituting the radicand turns rules 641 to 656 into a power integral divided by the
      // radicand's inner derivative factor, here c.
      return {sqrt(exp(c * x) + a) * exp(c * x),
              frac(2, 3) * (pow(exp(c * x) + a, frac(3, 2)) / c)};
    case 643: return {sqrt(exp(-x) + a) * exp(-x), -(frac(2, 3) * pow(exp(-x) + a, frac(3, 2)))};
    case 644:
      return {sqrt(exp(-(c * x)) + a) * exp(-(c * x)),
              -(frac(2, 3) * (pow(exp(-(c * x)) + a, frac(3, 2)) / c))};
    case 645:
      return {sqrt(b * exp(x) + a) * exp(x), frac(2, 3) * (pow(b * exp(x) + a, frac(3, 2)) / b)};
    case 646:
      return {sqrt(b * exp(c * x) + a) * exp(c * x),
              frac(2, 3) * (pow(b * exp(c * x) + a, frac(3, 2)) / (b * c))};
    case 647:
      return {sqrt(b * exp(-x) + a) * exp(-x),
              -(frac(2, 3) * (pow(b * exp(-x) + a, frac(3, 2)) / b))};
    case 648:
      // The radicand's derivative carries -(b * c), which sets both the divisor and the sign. With
      // b = 2 and c = 3 the factor is -(2/3) / 6 = -1/9.
      return {sqrt(b * exp(-(c * x)) + a) * exp(-(c * x)),
              -(frac(2, 3) * (pow(b * exp(-(c * x)) + a, frac(3, 2)) / (b * c)))};
    case 649: return {sqrt(-exp(x) + a) * exp(x), -(frac(2, 3) * pow(-exp(x) + a, frac(3, 2)))};
    case 650:
      return {sqrt(-exp(c * x) + a) * exp(c * x),
              -(frac(2, 3) * (pow(-exp(c * x) + a, frac(3, 2)) / c))};
    case 651: return {sqrt(-exp(-x) + a) * exp(-x), frac(2, 3) * pow(-exp(-x) + a, frac(3, 2))};
    case 652:
      return {sqrt(-exp(-(c * x)) + a) * exp(-(c * x)),
              frac(2, 3) * (pow(-exp(-(c * x)) + a, frac(3, 2)) / c)};
    case 653:
      return {sqrt(-(b * exp(x)) + a) * exp(x),
              -(frac(2, 3) * (pow(-(b * exp(x)) + a, frac(3, 2)) / b))};
    case 654:
      return {sqrt(-(b * exp(c * x)) + a) * exp(c * x),
              -(frac(2, 3) * (pow(-(b * exp(c * x)) + a, frac(3, 2)) / (b * c)))};
    case 655:
      return {sqrt(-(b * exp(-x)) + a) * exp(-x),
              frac(2, 3) * (pow(-(b * exp(-x)) + a, frac(3, 2)) / b)};
    case 656:
      // Two minus signs, one before b and one in the exponent, cancel, so this result is positive.
      return {sqrt(-(b * exp(-(c * x))) + a) * exp(-(c * x)),
              frac(2, 3) * (pow(-(b * exp(-(c * x))) + a, frac(3, 2)) / (b * c))};
    // The same substitution with the root in the denominator gives twice the root; 658 to 668
    // again divide by the inner factor and take its sign.
    case 657: return {exp(x) / sqrt(exp(x) + a), 2 * sqrt(exp(x) + a)};
    case 658: return {exp(c * x) / sqrt(exp(c * x) + a), (2 / c) * sqrt(exp(c * x) + a)};
    case 659: return {exp(-x) / sqrt(exp(-x) + a), -(2 * sqrt(exp(-x) + a))};
    case 660:
      return {exp(-(c * x)) / sqrt(exp(-(c * x)) + a), -((2 / c) * sqrt(exp(-(c * x)) + a))};
    case 661: return {exp(x) / sqrt(b * exp(x) + a), (2 / b) * sqrt(b * exp(x) + a)};
    case 662:
      return {exp(c * x) / sqrt(b * exp(c * x) + a), (2 / (b * c)) * sqrt(b * exp(c * x) + a)};
    case 663: return {exp(-x) / sqrt(b * exp(-x) + a), -((2 / b) * sqrt(b * exp(-x) + a))};
    case 664:
      return {exp(-(c * x)) / sqrt(b * exp(-(c * x)) + a),
              -((2 / (b * c)) * sqrt(b * exp(-(c * x)) + a))};
    case 665:
      return {exp(-(c * x)) / sqrt(-(b * exp(-(c * x))) + a),
              (2 / (b * c)) * sqrt(-(b * exp(-(c * x))) + a)};
    case 666: return {exp(-x) / sqrt(-(b * exp(-x)) + a), (2 / b) * sqrt(-(b * exp(-x)) + a)};
    case 667:
      return {exp(c * x) / sqrt(-(b * exp(c * x)) + a),
              -((2 / (b * c)) * sqrt(-(b * exp(c * x)) + a))};
    case 668: return {exp(x) / sqrt(-(b * exp(x)) + a), -((2 / b) * sqrt(-(b * exp(x)) + a))};
    // Multiplying inside the root by exp(x) - 1 splits the integrand into exp(x) / sqrt(exp(2 * x)
    // - 1) minus 1 / sqrt(exp(2 * x) - 1). These give arccosh and arccos in turn. Real values need
    // x >= 0, and both terms are zero at x = 0.
    case 669: return {sqrt((exp(x) - 1) / (exp(x) + 1)), arccosh(exp(x)) - arccos(1 / exp(x))};
    case 670:
      return {sqrt((exp(c * x) - 1) / (exp(c * x) + 1)),
              (-arccos(1 / exp(c * x)) + arccosh(exp(c * x))) * (1 / c)};
    case 671:
      // Differentiating the result gives the numerator (1 + x) * (1 - x) + 1 = 2 - x^2. Real
      // values need x between -1 and 1.
      return {(-pow(x, 2) + 2) * exp(x) / (pow(-x + 1, frac(3, 2)) * sqrt(x + 1)),
              exp(x) * sqrt((1 + x) / (1 - x))};
    case 672: return {exp(x) * sin(x), frac(1, 2) * exp(x) * (sin(x) - cos(x))};
    case 673:
      return {exp(a * x) * sin(x), (1 / (pow(a, 2) + 1)) * exp(a * x) * (a * sin(x) - cos(x))};
    case 674: return {exp(-x) * sin(x), -(frac(1, 2) * exp(-x) * (sin(x) + cos(x)))};
    case 675:
      return {exp(-(a * x)) * sin(x),
              -((1 / (pow(a, 2) + 1)) * exp(-(a * x)) * (a * sin(x) + cos(x)))};
    case 676: return {exp(x) * sin(x + c), frac(1, 2) * exp(x) * (sin(x + c) - cos(x + c))};
    case 677:
      return {exp(a * x) * sin(x + c),
              (1 / (pow(a, 2) + 1)) * exp(a * x) * (a * sin(x + c) - cos(x + c))};
    case 678: return {exp(-x) * sin(x + c), -(frac(1, 2) * exp(-x) * (sin(x + c) + cos(x + c)))};
    case 679:
      return {exp(-(a * x)) * sin(x + c),
              -((1 / (pow(a, 2) + 1)) * exp(-(a * x)) * (a * sin(x + c) + cos(x + c)))};
    case 680:
      return {exp(x) * sin(b * x + c),
              (1 / (pow(b, 2) + 1)) * exp(x) * (sin(b * x + c) - b * cos(b * x + c))};
    case 681:
      // General form of the sine family: the divisor a^2 + b^2 comes from integrating by parts
      // twice and solving for the original integral. For a = 1 and b = 2 it gives exp(x) * (sin(2
      // * x + c) - 2 * cos(2 * x + c)) / 5. The phase c passes through unchanged.
      return {exp(a * x) * sin(b * x + c), (1 / (pow(a, 2) + pow(b, 2))) * exp(a * x) *
                                               (a * sin(b * x + c) - b * cos(b * x + c))};
    case 682:
      return {exp(-x) * sin(b * x + c),
              -((1 / (pow(b, 2) + 1)) * exp(-x) * (sin(b * x + c) + b * cos(b * x + c)))};
    case 683:
      return {exp(-(a * x)) * sin(b * x + c), -((1 / (pow(a, 2) + pow(b, 2))) * exp(-(a * x)) *
                                                (a * sin(b * x + c) + b * cos(b * x + c)))};
    // Reversing the sign of x inside the sine flips the cosine term, because that term carries the
    // inner derivative.
    case 684: return {exp(x) * sin(-x + c), frac(1, 2) * exp(x) * (sin(-x + c) + cos(-x + c))};
    case 685:
      return {exp(a * x) * sin(-x + c),
              (1 / (pow(a, 2) + 1)) * exp(a * x) * (a * sin(-x + c) + cos(-x + c))};
    case 686: return {exp(-x) * sin(-x + c), frac(1, 2) * exp(-x) * (cos(-x + c) - sin(-x + c))};
    case 687:
      return {exp(-(a * x)) * sin(-x + c),
              (1 / (pow(a, 2) + 1)) * exp(-(a * x)) * (cos(-x + c) - a * sin(-x + c))};
    case 688:
      return {exp(x) * sin(-(b * x) + c),
              (1 / (pow(b, 2) + 1)) * exp(x) * (sin(-(b * x) + c) + b * cos(-(b * x) + c))};
    case 689:
      return {exp(a * x) * sin(-(b * x) + c), (1 / (pow(a, 2) + pow(b, 2))) * exp(a * x) *
                                                  (a * sin(-(b * x) + c) + b * cos(-(b * x) + c))};
    case 690:
      return {exp(-x) * sin(-(b * x) + c),
              (1 / (pow(b, 2) + 1)) * exp(-x) * (b * cos(-(b * x) + c) - sin(-(b * x) + c))};
    case 691:
      return {exp(-(a * x)) * sin(-(b * x) + c),
              (1 / (pow(a, 2) + pow(b, 2))) * exp(-(a * x)) *
                  (b * cos(-(b * x) + c) - a * sin(-(b * x) + c))};
    case 692:
      // Uses sin(x)^2 = (1 - cos(2 * x)) / 2. The divisor 5 is 1^2 + 2^2, from the exponential
      // rate and the doubled angle.
      return {exp(x) * pow(sin(x), 2),
              exp(x) / 2 - (exp(x) / 5) * (frac(1, 2) * cos(2 * x) + sin(2 * x))};
    case 693:
      // This form keeps sin(x)^2 instead of the doubled angle. At a = 1 it equals rule 692, and
      // the 2 / a term means a must be nonzero.
      return {exp(a * x) * pow(sin(x), 2),
              (exp(a * x) / (pow(a, 2) + 4)) * (a * pow(sin(x), 2) - 2 * sin(x) * cos(x) + 2 / a)};
    case 694:
      return {exp(-x) * pow(sin(x), 2),
              -((exp(-x) / 5) * (pow(sin(x), 2) + 2 * sin(x) * cos(x) + 2))};
    case 695:
      return {exp(-(a * x)) * pow(sin(x), 2),
              -((exp(-(a * x)) / (pow(a, 2) + 4)) *
                (a * pow(sin(x), 2) + 2 * sin(x) * cos(x) + 2 / a))};
    case 696:
      return {exp(x) * pow(sin(b * x), 2),
              exp(x) / 2 - (exp(x) / (4 * pow(b, 2) + 1)) *
                               (frac(1, 2) * cos(2 * b * x) + b * sin(2 * b * x))};
    case 697:
      // The first term integrates the constant half of the squared sine, and the second its cosine
      // half at angle 2 * b * x, hence a^2 + 4 * b^2.
      return {exp(a * x) * pow(sin(b * x), 2),
              exp(a * x) / (2 * a) - (exp(a * x) / (pow(a, 2) + 4 * pow(b, 2))) *
                                         ((a / 2) * cos(2 * b * x) + b * sin(2 * b * x))};
    case 698:
      return {exp(-x) * pow(sin(b * x), 2),
              (exp(-x) / (4 * pow(b, 2) + 1)) * (frac(1, 2) * cos(2 * b * x) - b * sin(2 * b * x)) -
                  exp(-x) / 2};
    case 699:
      return {exp(-(a * x)) * pow(sin(b * x), 2),
              (exp(-(a * x)) / (pow(a, 2) + 4 * pow(b, 2))) *
                      ((a / 2) * cos(2 * b * x) - b * sin(2 * b * x)) -
                  exp(-(a * x)) / (2 * a)};
    case 700:
      // Squaring removes the sign of the argument, so the antiderivative is the same as in rule
      // 692.
      return {exp(x) * pow(sin(-x), 2),
              exp(x) / 2 - (exp(x) / 5) * (frac(1, 2) * cos(2 * x) + sin(2 * x))};
    default: return {};
  }
}

}  // namespace integral_table

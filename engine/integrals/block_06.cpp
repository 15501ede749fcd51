// Integrals 501 to 600: roots; x^n times sine, cosine and logarithm; polynomials times
// exponentials.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Returns, for a rule number from 501 to 600, an integrand and an antiderivative of it as symbolic
// expressions, leaving out the constant of integration. One switch picks the case and nothing is
// kept between calls. Rules with a general exponent lower it by one or two and leave the rest
// inside integral(...), while those with a fixed small power are fully worked out. Neighbouring
// cases often differ only in the sign or presence of a coefficient, so a change to one formula
// usually has counterparts nearby. Other numbers give an Entry made from empty braces.
Entry BuildIntegralRulesBlock6(int number) {
  switch (number) {
    case 501: return {1 / sqrt(-(a * x) + b), 2 * (-(sqrt(b - a * x) / a))};
    // With u = sqrt(x + b) the integral becomes that of 2 / (u^2 - b), so the sign of b decides
    // between a logarithm and an arctangent. For b = 4 and x = 5, u is 3 and the value is (1 / 2)
    // * ln(1 / 5). Neither condition holds for b = 0.
    case 502:
      return {1 / (x * sqrt(x + b)),
              cases(when(b > 0, (1 / sqrt(b)) *
                                    ln(abs((sqrt(x + b) - sqrt(b)) / (sqrt(x + b) + sqrt(b))))),
                    when(b < 0, (2 / sqrt(abs(b))) * arctan(sqrt((x + b) / abs(b)))))};
    case 503:
      return {1 / (x * sqrt(-x + b)),
              cases(when(b > 0, (1 / sqrt(b)) *
                                    ln(abs((sqrt(b - x) - sqrt(b)) / (sqrt(b - x) + sqrt(b))))),
                    when(b < 0, (2 / sqrt(abs(b))) * arctan(sqrt((b - x) / abs(b)))))};
    // The coefficient a is absent from the result outside the root: with u = sqrt(a * x + b), dx /
    // x equals 2 * u du / (u^2 - b), so a cancels.
    case 504:
      return {1 / (x * sqrt(a * x + b)),
              cases(when(b > 0, (1 / sqrt(b)) * ln(abs((sqrt(a * x + b) - sqrt(b)) /
                                                       (sqrt(a * x + b) + sqrt(b))))),
                    when(b < 0, (2 / sqrt(abs(b))) * arctan(sqrt((a * x + b) / abs(b)))))};
    case 505:
      return {1 / (x * sqrt(-(a * x) + b)),
              cases(when(b > 0, (1 / sqrt(b)) * ln(abs((sqrt(b - a * x) - sqrt(b)) /
                                                       (sqrt(b - a * x) + sqrt(b))))),
                    when(b < 0, (2 / sqrt(abs(b))) * arctan(sqrt((b - a * x) / abs(b)))))};
    case 506:
      return {1 / (pow(x, 2) * sqrt(x + b)),
              -(sqrt(x + b) / (b * x)) - (1 / (2 * b)) * integral(1 / (sqrt(x + b) * x))};
    // Trades the square of x for a single x, so the remaining integral has the form of 504, with
    // the factors in another order. Here b must not be 0.
    case 507:
      return {1 / (pow(x, 2) * sqrt(a * x + b)),
              -(sqrt(a * x + b) / (b * x)) - (a / (2 * b)) * integral(1 / (sqrt(b + a * x) * x))};
    case 508: return {1 / sqrt(1 - pow(x, 2)), arcsin(x)};
    case 509: return {1 / sqrt(-pow(x, 2) + a), arcsin(x / sqrt(a))};
    // The abs is needed for x < -1: it turns the derivative of arcsec into 1 / (x * sqrt(x^2 - 1))
    // on both sides, keeping the sign of x.
    case 510: return {1 / (x * sqrt(pow(x, 2) - 1)), arcsec(abs(x))};
    // Holds for positive and negative b as long as x^2 + b is not negative, since b enters the
    // logarithm only through the root. The rule for b - x^2 below takes sqrt(b) and so needs b >
    // 0.
    case 511:
      return {sqrt(pow(x, 2) + b),
              frac(1, 2) * (x * sqrt(pow(x, 2) + b) + b * ln(abs(x + sqrt(pow(x, 2) + b))))};
    case 512:
      return {sqrt(-pow(x, 2) + b),
              frac(1, 2) * (x * sqrt(b - pow(x, 2)) + b * arcsin(x / sqrt(b)))};
    case 513: return {1 / sqrt(pow(x, 2) + b), ln(abs(x + sqrt(pow(x, 2) + b)))};
    // For b = 4 the arcsine coefficient is 3 * 16 / 8 = 6. Between 0 and 2 the root term vanishes
    // at both ends, so the integral is 6 * pi / 2 = 3 * pi.
    case 514:
      return {pow(b - pow(x, 2), frac(3, 2)),
              (x / 8) * (5 * b - 2 * pow(x, 2)) * sqrt(b - pow(x, 2)) +
                  (3 * pow(b, 2) / 8) * arcsin(x / sqrt(b))};
    // Integrating by parts twice brings the original integral back with a minus sign; solving for
    // it gives the divisor 2 here and sums of squares in the rules up to 530.
    case 515: return {exp(x) * sin(x), (exp(x) / 2) * (sin(x) - cos(x))};
    case 516:
      return {exp(x) * sin(b * x), (exp(x) / (1 + pow(b, 2))) * (sin(b * x) - b * cos(b * x))};
    case 517: return {exp(x) * cos(x), (exp(x) / 2) * (cos(x) + sin(x))};
    case 518:
      return {exp(x) * cos(b * x), (exp(x) / (1 + pow(b, 2))) * (cos(b * x) + b * sin(b * x))};
    case 519: return {exp(-x) * sin(x), -((exp(-x) / 2) * (sin(x) + cos(x)))};
    case 520:
      return {exp(-x) * sin(b * x), -((exp(-x) / (1 + pow(b, 2))) * (sin(b * x) + b * cos(b * x)))};
    case 521: return {exp(-x) * cos(x), (exp(-x) / 2) * (sin(x) - cos(x))};
    case 522:
      return {exp(-x) * cos(b * x), (exp(-x) / (1 + pow(b, 2))) * (b * sin(b * x) - cos(b * x))};
    case 523: return {exp(a * x) * sin(x), (exp(a * x) / (pow(a, 2) + 1)) * (a * sin(x) - cos(x))};
    // General form of the group: a = 1 gives 516 and b = 1 gives 523. Since a^2 + b^2 is the
    // divisor, a and b must not both be 0.
    case 524:
      return {exp(a * x) * sin(b * x),
              (exp(a * x) / (pow(a, 2) + pow(b, 2))) * (a * sin(b * x) - b * cos(b * x))};
    case 525: return {exp(a * x) * cos(x), (exp(a * x) / (pow(a, 2) + 1)) * (a * cos(x) + sin(x))};
    case 526:
      return {exp(a * x) * cos(b * x),
              (exp(a * x) / (pow(a, 2) + pow(b, 2))) * (a * cos(b * x) + b * sin(b * x))};
    case 527:
      return {exp(-(a * x)) * sin(x), -((exp(-(a * x)) / (pow(a, 2) + 1)) * (a * sin(x) + cos(x)))};
    // This is 524 with -a in place of a. The divisor is unchanged because a is squared there, and
    // the common minus of both terms is pulled to the front.
    case 528:
      return {exp(-(a * x)) * sin(b * x),
              -((exp(-(a * x)) / (pow(a, 2) + pow(b, 2))) * (a * sin(b * x) + b * cos(b * x)))};
    case 529:
      return {exp(-(a * x)) * cos(x), (exp(-(a * x)) / (pow(a, 2) + 1)) * (sin(x) - a * cos(x))};
    case 530:
      return {exp(-(a * x)) * cos(b * x),
              (exp(-(a * x)) / (pow(a, 2) + pow(b, 2))) * (b * sin(b * x) - a * cos(b * x))};
    case 531: return {x * ln(x), (pow(x, 2) / 2) * ln(x) - pow(x, 2) / 4};
    // By parts the power is raised first and then integrated again, hence the squared n + 1, and n
    // must not be -1. With n = 1 the two terms become x^2 / 2 * ln(x) and x^2 / 4, as in 531.
    case 532:
      return {pow(x, n) * ln(x), (pow(x, n + 1) / (n + 1)) * ln(x) - pow(x, n + 1) / pow(n + 1, 2)};
    // The scale a stays inside the logarithm, because the derivative of ln(a * x) is 1 / x
    // whatever a is.
    case 533: return {x * ln(a * x), (pow(x, 2) / 2) * ln(a * x) - pow(x, 2) / 4};
    case 534:
      return {pow(x, n) * ln(a * x),
              (pow(x, n + 1) / (n + 1)) * ln(a * x) - pow(x, n + 1) / pow(n + 1, 2)};
    case 535: return {x * sin(x), sin(x) - x * cos(x)};
    case 536: return {x * sin(a * x), (1 / pow(a, 2)) * sin(a * x) - (x / a) * cos(a * x)};
    case 537: return {x * cos(x), cos(x) + x * sin(x)};
    case 538: return {x * cos(a * x), (1 / pow(a, 2)) * cos(a * x) + (x / a) * sin(a * x)};
    // This rule and 541 hand over to each other, each lowering m by one. For m = 2 it leaves 2
    // times the integral of x * cos(x), and 541 then leaves the integral of sin(x), where the
    // power is gone.
    case 539:
      return {pow(x, m) * sin(x), -(pow(x, m) * cos(x)) + m * integral(pow(x, m - 1) * cos(x))};
    case 540:
      return {pow(x, m) * sin(a * x),
              -(pow(x, m) * cos(a * x) / a) + (m / a) * integral(pow(x, m - 1) * cos(a * x))};
    case 541:
      return {pow(x, m) * cos(x), pow(x, m) * sin(x) - m * integral(pow(x, m - 1) * sin(x))};
    case 542:
      return {pow(x, m) * cos(a * x),
              pow(x, m) * sin(a * x) / a - (m / a) * integral(pow(x, m - 1) * sin(a * x))};
    // For n = 2 this gives -sin(x) * cos(x) / 2 plus half the integral of 1. An even n steps down
    // to that constant and an odd n to sin(x); n must not be 0.
    case 543:
      return {pow(sin(x), n),
              -(pow(sin(x), n - 1) * cos(x) / n) + ((n - 1) / n) * integral(pow(sin(x), n - 2))};
    case 544:
      return {pow(cos(x), n),
              pow(cos(x), n - 1) * sin(x) / n + ((n - 1) / n) * integral(pow(cos(x), n - 2))};
    // Treats a^x as exp(x * ln(a)), so a must be positive and, because ln(a) is a divisor, not 1.
    case 545: return {x * pow(a, x), x * pow(a, x) / ln(a) - pow(a, x) / pow(ln(a), 2)};
    case 546: return {exp(x) * x, exp(x) * (x - 1)};
    case 547: return {exp(a * x) * x, exp(a * x) * (x / a - 1 / pow(a, 2))};
    case 548: return {exp(-x) * x, -(exp(-x) * (x + 1))};
    case 549: return {exp(-(a * x)) * x, -(exp(-(a * x)) * (x / a + 1 / pow(a, 2)))};
    case 550:
      return {exp(x) * pow(x, n), pow(x, n) * exp(x) - n * integral(pow(x, n - 1) * exp(x))};
    case 551:
      return {exp(-x) * pow(x, n), -(pow(x, n) * exp(-x)) + n * integral(pow(x, n - 1) * exp(-x))};
    case 552:
      return {pow(x, n) * exp(a * x),
              (1 / a) * pow(x, n) * exp(a * x) - (n / a) * integral(pow(x, n - 1) * exp(a * x))};
    // This is 552 with -a substituted literally, which is why (-a) stands in the divisors. The two
    // minus signs in the second term make the integral's contribution n / a, a positive one when n
    // and a are.
    case 553:
      return {exp(-(a * x)) * pow(x, n), (1 / (-a)) * pow(x, n) * exp(-(a * x)) -
                                             (n / (-a)) * integral(pow(x, n - 1) * exp(-(a * x)))};
    // Cases 554 to 569 all follow p / c - p' / c^2 for a linear p times exp(c * x), where p' is
    // its slope. Here p = a + x and c = 1, giving a + x - 1.
    case 554: return {(a + x) * exp(x), exp(x) * (a + x - 1)};
    case 555: return {(a + x) * exp(c * x), exp(c * x) * ((a + x) / c - 1 / pow(c, 2))};
    case 556: return {(a + x) * exp(-x), -(exp(-x) * (a + x + 1))};
    case 557: return {(a + x) * exp(-(c * x)), exp(-(c * x)) * ((a + x) / (-c) - 1 / pow(c, 2))};
    case 558: return {(a + b * x) * exp(x), exp(x) * (a + b * x - b)};
    case 559: return {(a + b * x) * exp(c * x), exp(c * x) * ((a + b * x) / c - b / pow(c, 2))};
    case 560: return {(a + b * x) * exp(-x), -(exp(-x) * (a + b * x + b))};
    case 561:
      return {(a + b * x) * exp(-(c * x)), exp(-(c * x)) * ((a + b * x) / (-c) - b / pow(c, 2))};
    // The slope of a - x is -1, so the correction term is added instead of subtracted.
    case 562: return {(a - x) * exp(x), exp(x) * (a - x + 1)};
    case 563: return {(a - x) * exp(c * x), exp(c * x) * ((a - x) / c + 1 / pow(c, 2))};
    // The outer minus of exp(-x) has been multiplied in: -(a - x - 1) becomes x - a + 1.
    case 564: return {(a - x) * exp(-x), exp(-x) * (x - a + 1)};
    case 565: return {(a - x) * exp(-(c * x)), exp(-(c * x)) * (1 / pow(c, 2) - (a - x) / c)};
    case 566: return {(a - b * x) * exp(x), exp(x) * (a - b * x + b)};
    case 567: return {(a - b * x) * exp(c * x), exp(c * x) * ((a - b * x) / c + b / pow(c, 2))};
    case 568: return {(a - b * x) * exp(-x), exp(-x) * (b * x - a + b)};
    case 569:
      return {(a - b * x) * exp(-(c * x)), exp(-(c * x)) * (b / pow(c, 2) - (a - b * x) / c)};
    // A squared factor needs one more step: p / c - p' / c^2 + p'' / c^3. With a = 1 the bracket
    // is (1 + x)^2 - 2 * (1 + x) + 2, which simplifies to x^2 + 1.
    case 570: return {pow(a + x, 2) * exp(x), exp(x) * (pow(a + x, 2) - 2 * (a + x) + 2)};
    case 571:
      return {pow(a + x, 2) * exp(c * x),
              exp(c * x) * (pow(a + x, 2) / c - 2 * (a + x) / pow(c, 2) + 2 / pow(c, 3))};
    case 572: return {pow(a + x, 2) * exp(-x), -(exp(-x) * (pow(a + x, 2) + 2 * (a + x) + 2))};
    // A negative exponent flips the odd powers of c, so with the minus in front all three terms
    // inside the bracket are added. exp((-c) * x) has the same value as exp(-(c * x)).
    case 573:
      return {pow(a + x, 2) * exp(-(c * x)),
              -(exp((-c) * x) * (pow(a + x, 2) / c + 2 * (a + x) / pow(c, 2) + 2 / pow(c, 3)))};
    case 574:
      return {pow(a + b * x, 2) * exp(x),
              exp(x) * (pow(a + b * x, 2) - 2 * b * (a + b * x) + 2 * pow(b, 2))};
    // Each derivative of a + b * x brings out another b, so the power of b rises by one per term,
    // as does the power of c below it.
    case 575:
      return {pow(a + b * x, 2) * exp(c * x),
              exp(c * x) * (pow(a + b * x, 2) / c - 2 * b * (a + b * x) / pow(c, 2) +
                            2 * pow(b, 2) / pow(c, 3))};
    case 576:
      return {pow(a + b * x, 2) * exp(-x),
              -(exp(-x) * (pow(a + b * x, 2) + 2 * b * (a + b * x) + 2 * pow(b, 2)))};
    case 577:
      return {pow(a + b * x, 2) * exp(-(c * x)),
              -(exp(-(c * x)) * (pow(a + b * x, 2) / c + 2 * b * (a + b * x) / pow(c, 2) +
                                 2 * pow(b, 2) / pow(c, 3)))};
    case 578: return {pow(a - x, 2) * exp(x), exp(x) * (pow(a - x, 2) + 2 * (a - x) + 2)};
    case 579:
      return {pow(a - x, 2) * exp(c * x),
              exp(c * x) * (pow(a - x, 2) / c + 2 * (a - x) / pow(c, 2) + 2 / pow(c, 3))};
    // Two sign changes meet in the middle term: one from the negative exponent and one from the
    // slope -1 of a - x. With the minus pulled to the front, that term is the subtracted one.
    case 580:
      return {pow(a - x, 2) * exp(-(c * x)),
              -(exp(-(c * x)) * (pow(a - x, 2) / c - 2 * (a - x) / pow(c, 2) + 2 / pow(c, 3)))};
    case 581: return {pow(a - x, 2) * exp(-x), -(exp(-x) * (pow(a - x, 2) - 2 * (a - x) + 2))};
    case 582:
      return {pow(a - b * x, 2) * exp(x),
              exp(x) * (pow(a - b * x, 2) + 2 * b * (a - b * x) + 2 * pow(b, 2))};
    case 583:
      return {pow(a - b * x, 2) * exp(c * x),
              exp(c * x) * (pow(a - b * x, 2) / c + 2 * b * (a - b * x) / pow(c, 2) +
                            2 * pow(b, 2) / pow(c, 3))};
    case 584:
      return {pow(a - b * x, 2) * exp(-x),
              -(exp(-x) * (pow(a - b * x, 2) - 2 * b * (a - b * x) + 2 * pow(b, 2)))};
    case 585:
      return {pow(a - b * x, 2) * exp(-(c * x)),
              -(exp(-(c * x)) * (pow(a - b * x, 2) / c - 2 * b * (a - b * x) / pow(c, 2) +
                                 2 * pow(b, 2) / pow(c, 3)))};
    // The coefficients 3, 6, 6 are 3, 3 * 2 and 3 * 2 * 1 from repeated differentiation of the
    // cube, with signs that alternate because the exponent is positive.
    case 586:
      return {pow(a + b * x, 3) * exp(x), exp(x) * (pow(a + b * x, 3) - 3 * b * pow(a + b * x, 2) +
                                                    6 * pow(b, 2) * (a + b * x) - 6 * pow(b, 3))};
    case 587:
      return {pow(a + b * x, 3) * exp(c * x),
              exp(c * x) * (pow(a + b * x, 3) / c - 3 * b * pow(a + b * x, 2) / pow(c, 2) +
                            6 * pow(b, 2) * (a + b * x) / pow(c, 3) - 6 * pow(b, 3) / pow(c, 4))};
    case 588:
      return {
          pow(a + b * x, 3) * exp(-(c * x)),
          -(exp(-(c * x)) * (pow(a + b * x, 3) / c + 3 * b * pow(a + b * x, 2) / pow(c, 2) +
                             6 * pow(b, 2) * (a + b * x) / pow(c, 3) + 6 * pow(b, 3) / pow(c, 4)))};
    case 589:
      return {pow(a + b * x, 4) * exp(x), exp(x) * (pow(a + b * x, 4) - 4 * b * pow(a + b * x, 3) +
                                                    12 * pow(b, 2) * pow(a + b * x, 2) -
                                                    24 * pow(b, 3) * (a + b * x) + 24 * pow(b, 4))};
    // Fourth-power pattern: 4, 12, 24, 24, each times the matching power of b, with divisors from
    // c to c^5. Setting c = 1 gives 589, so the two have to stay in step.
    case 590:
      return {pow(a + b * x, 4) * exp(c * x),
              exp(c * x) * (pow(a + b * x, 4) / c - 4 * b * pow(a + b * x, 3) / pow(c, 2) +
                            12 * pow(b, 2) * pow(a + b * x, 2) / pow(c, 3) -
                            24 * pow(b, 3) * (a + b * x) / pow(c, 4) + 24 * pow(b, 4) / pow(c, 5))};
    // Each use lowers n by one, so a positive whole n reaches a plain exponential after n steps.
    // For n = 1 the result is (a + x) * exp(x) minus the integral of exp(x), which agrees with
    // 554.
    case 591:
      return {pow(a + x, n) * exp(x),
              pow(a + x, n) * exp(x) - n * integral(pow(a + x, n - 1) * exp(x))};
    case 592:
      return {pow(a + x, n) * exp(c * x), (1 / c) * pow(a + x, n) * exp(c * x) -
                                              (n / c) * integral(pow(a + x, n - 1) * exp(c * x))};
    case 593:
      return {pow(a + x, n) * exp(-x),
              -(pow(a + x, n) * exp(-x)) + n * integral(pow(a + x, n - 1) * exp(-x))};
    case 594:
      return {pow(a + x, n) * exp(-(c * x)),
              -((1 / c) * pow(a + x, n) * exp(-(c * x))) +
                  (n / c) * integral(pow(a + x, n - 1) * exp(-(c * x)))};
    case 595:
      return {pow(a + b * x, n) * exp(x),
              pow(a + b * x, n) * exp(x) - n * b * integral(pow(a + b * x, n - 1) * exp(x))};
    // The factor b comes from differentiating (a + b * x)^n. With n = 2, b = 3 and c = 2 the
    // remaining integral is multiplied by 2 * 3 / 2 = 3.
    case 596:
      return {pow(a + b * x, n) * exp(c * x),
              (1 / c) * pow(a + b * x, n) * exp(c * x) -
                  (n * b / c) * integral(pow(a + b * x, n - 1) * exp(c * x))};
    case 597:
      return {pow(a + b * x, n) * exp(-x),
              -(pow(a + b * x, n) * exp(-x)) + n * b * integral(pow(a + b * x, n - 1) * exp(-x))};
    // The antiderivative of exp(-(c * x)) has the divisor -c, so the first term is negative and
    // the integral is added.
    case 598:
      return {pow(a + b * x, n) * exp(-(c * x)),
              -((1 / c) * pow(a + b * x, n) * exp(-(c * x))) +
                  (n * b / c) * integral(pow(a + b * x, n - 1) * exp(-(c * x)))};
    // Differentiating (a - x)^n gives -n * (a - x)^(n - 1), so the minus from integration by parts
    // turns into a plus before the integral.
    case 599:
      return {pow(a - x, n) * exp(x),
              pow(a - x, n) * exp(x) + n * integral(pow(a - x, n - 1) * exp(x))};
    case 600:
      return {pow(a - x, n) * exp(c * x), (1 / c) * pow(a - x, n) * exp(c * x) +
                                              (n / c) * integral(pow(a - x, n - 1) * exp(c * x))};
    default: return {};
  }
}

}  // namespace integral_table

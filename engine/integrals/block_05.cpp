// Integrals 401 to 500: trigonometric and hyperbolic quotients and powers; inverse functions.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Maps a rule number from 401 to 500 to a pair of symbolic expressions, the integrand first and an
// antiderivative second, without a constant of integration. A call runs one switch, builds just
// the expressions of the selected case and keeps no state of its own, so calls can come in any
// order. Many results are closed forms; the others are reduction or rewriting rules whose second
// expression still holds integral(...) of a simpler or differently written integrand. A number
// outside the range gives an Entry made from empty braces. Divisors such as m - 1 or a must not be
// zero, and an entry records a condition just where it uses when(...).
Entry BuildIntegralRulesBlock5(int number) {
  switch (number) {
    // Lowers the sine power by two and leaves the cosine power alone, so m must not be 1. With m =
    // 3 and n = 1 the factor (m + n - 2) / (m - 1) is 2 / 2 = 1, which leaves -1 / (2 * a * sin^2)
    // plus the integral of 1 / (sin * cos).
    case 401:
      return {1 / (pow(sin(a * x), m) * pow(cos(a * x), n)),
              -(1 / (a * (m - 1) * pow(sin(a * x), m - 1) * pow(cos(a * x), n - 1))) +
                  ((m + n - 2) / (m - 1)) *
                      integral(1 / (pow(sin(a * x), m - 2) * pow(cos(a * x), n)))};
    // Works on the other exponent: the cosine power drops by two while m stays, so here it is n
    // that must not be 1. The first term is positive because differentiating a negative power of
    // cosine gives a positive multiple of sine.
    case 402:
      return {1 / (pow(sin(x), m) * pow(cos(x), n)),
              1 / ((n - 1) * pow(sin(x), m - 1) * pow(cos(x), n - 1)) +
                  ((m + n - 2) / (n - 1)) * integral(1 / (pow(sin(x), m) * pow(cos(x), n - 2)))};
    // With a sine power of 1 the factor (1 + n - 2) / (n - 1) cancels, so the integral has no
    // coefficient. Repeated use takes an odd n down to 1 / (sin * cos) and an even n down to 1 /
    // sin.
    case 403:
      return {1 / (sin(a * x) * pow(cos(a * x), n)),
              1 / (a * (n - 1) * pow(cos(a * x), n - 1)) +
                  integral(1 / (sin(a * x) * pow(cos(a * x), n - 2)))};
    case 404:
      return {1 / (sin(x) * pow(cos(x), n)),
              1 / ((n - 1) * pow(cos(x), n - 1)) + integral(1 / (sin(x) * pow(cos(x), n - 2)))};
    // The first branch keeps m and lowers n by two; the second lowers both. For m = 2 and n = 4
    // the factor (m - n + 2) / (n - 1) is 0, so the result ends at -cos^3 / (3 * a * sin^3). Both
    // branches divide by n - 1, so n must not be 1.
    case 405:
      return {
          pow(cos(a * x), m) / pow(sin(a * x), n),
          cases(when(m < n, -(pow(cos(a * x), m + 1) / (a * (n - 1) * pow(sin(a * x), n - 1))) -
                                ((m - n + 2) / (n - 1)) *
                                    integral(pow(cos(a * x), m) / pow(sin(a * x), n - 2))),
                when(m >= n, -(pow(cos(a * x), m - 1) / (a * (n - 1) * pow(sin(a * x), n - 1))) -
                                 ((m - 1) / (n - 1)) *
                                     integral(pow(cos(a * x), m - 2) / pow(sin(a * x), n - 2))))};
    // Multiplying through by the cosine gives cos / (1 + c * cos), which equals 1 / c - (1 / c) /
    // (1 + c * cos). The first part integrates to x / c, so c must not be 0.
    case 406: return {1 / (c + sec(a * x)), x / c - (1 / c) * integral(1 / (1 + c * cos(a * x)))};
    case 407: return {1 / (b + sec(x)), x / b - (1 / b) * integral(1 / (1 + b * cos(x)))};
    case 408: return {1 / csc(a * x), -cos(a * x) / a};
    case 409: return {1 / csc(x), -cos(x)};
    // Integration by parts: csc^2(a * x) integrates to -cot(a * x) / a, and integrating that
    // cotangent gives the logarithm with a second factor 1 / a.
    case 410:
      return {x * pow(csc(a * x), 2),
              -(x * cot(a * x)) / a + (1 / pow(a, 2)) * ln(abs(sin(a * x)))};
    case 411: return {x * pow(csc(x), 2), -(x * cot(x)) + ln(abs(sin(x)))};
    case 412:
      return {1 / (c + b * csc(a * x)), x / c - (b / c) * integral(1 / (b + c * sin(a * x)))};
    case 413: return {1 / (c + b * csc(x)), x / c - (b / c) * integral(1 / (b + c * sin(x)))};
    // Same formula as the m < n branch of 405 with a = 1. It needs no such condition, because the
    // identity holds for any m as long as n is not 1; the other branch there is an alternative
    // reduction.
    case 414:
      return {pow(cos(x), m) / pow(sin(x), n),
              -(pow(cos(x), m + 1) / ((n - 1) * pow(sin(x), n - 1))) -
                  ((m - n + 2) / (n - 1)) * integral(pow(cos(x), m) / pow(sin(x), n - 2))};
    case 415:
      return {pow(sin(x), m) / pow(cos(x), n),
              pow(sin(x), m + 1) / ((n - 1) * pow(cos(x), n - 1)) -
                  ((m - n + 2) / (n - 1)) * integral(pow(sin(x), m) / pow(cos(x), n - 2))};
    // Dividing by cos^2 turns the integrand into sec^2 / (a + b * tan^2), and t = tan(x) makes
    // that an arctangent. The real root needs a * b > 0. Because tan(x) jumps at odd multiples of
    // pi / 2, the result is continuous only between two such points.
    case 416:
      return {1 / (a * pow(cos(x), 2) + b * pow(sin(x), 2)),
              (1 / sqrt(a * b)) * arctan(b * tan(x) / sqrt(a * b))};
    case 417:
      return {1 / (pow(cos(x), 2) + b * pow(sin(x), 2)), (1 / sqrt(b)) * arctan(sqrt(b) * tan(x))};
    case 418:
      return {1 / (a * pow(cos(x), 2) + pow(sin(x), 2)), (1 / sqrt(a)) * arctan(tan(x) / sqrt(a))};
    // Splits the integrand into ((a + b) / b) / (a + b * sin^2) - 1 / b, which is where -x / b
    // comes from. Here b and c must be nonzero and (a + b) / a positive. With a = 1, b = 3 and c =
    // 1 the root is 2, giving (2 / 3) * arctan(2 * tan(x)) - x / 3.
    case 419:
      return {pow(cos(c * x), 2) / (b * pow(sin(c * x), 2) + a),
              (sqrt((a + b) / a) / (b * c)) * arctan(sqrt((a + b) / a) * tan(c * x)) - x / b};
    case 420:
      return {pow(cos(x), 2) / (b * pow(sin(x), 2) + a),
              (sqrt((a + b) / a) / b) * arctan(sqrt((a + b) / a) * tan(x)) - x / b};
    case 421:
      return {pow(cos(c * x), 2) / (pow(sin(c * x), 2) + a),
              (sqrt((a + 1) / a) / c) * arctan(sqrt((a + 1) / a) * tan(c * x)) - x};
    case 422:
      return {pow(cos(x), 2) / (b * pow(sin(x), 2) + a),
              (sqrt((a + b) / a) / b) * arctan(sqrt((a + b) / a) * tan(x)) - x / b};
    // Uses sin / (1 + sin) = 1 - 1 / (1 + sin). The last part integrates to -(1 / a) * tan(pi / 4
    // - a * x / 2), so the two minus signs cancel.
    case 423: return {sin(a * x) / (sin(a * x) + 1), x + (1 / a) * tan(pi / 4 - a * x / 2)};
    case 424: return {sin(a * x) / (-sin(a * x) + 1), -x + (1 / a) * tan(pi / 4 + a * x / 2)};
    case 425: return {sin(x) / (sin(x) + 1), x + tan(pi / 4 - x / 2)};
    case 426: return {sin(x) / (-sin(x) + 1), -x + tan(pi / 4 + x / 2)};
    // Partial fractions give 1 / sin - 1 / (1 + sin): the logarithm comes from the first term and
    // the tangent from the second.
    case 427:
      return {1 / ((1 + sin(a * x)) * sin(a * x)),
              (1 / a) * tan(pi / 4 - a * x / 2) + (1 / a) * ln(abs(tan(a * x / 2)))};
    case 428: return {1 / ((1 + sin(x)) * sin(x)), tan(pi / 4 - x / 2) + ln(abs(tan(x / 2)))};
    case 429:
      return {1 / ((1 - sin(a * x)) * sin(a * x)),
              (1 / a) * tan(pi / 4 + a * x / 2) + (1 / a) * ln(abs(tan(a * x / 2)))};
    // With t = tan(a * x / 2) the integrand becomes (1 - t^2) / (2 * a) dt, which gives the linear
    // and cubic terms.
    case 430:
      return {cos(a * x) / pow(1 + cos(a * x), 2),
              (1 / (2 * a)) * tan(a * x / 2) - (1 / (6 * a)) * pow(tan(a * x / 2), 3)};
    // The substitution from 430 leaves (1 - t^2) / (2 * a * t^4) here, so negative powers of t
    // appear, written as cot.
    case 431:
      return {cos(a * x) / pow(1 - cos(a * x), 2),
              (1 / (2 * a)) * cot(a * x / 2) - (1 / (6 * a)) * pow(cot(a * x / 2), 3)};
    // Coefficients made of two literals go through frac, because a plain 1 / 2 in C++ is integer
    // division and yields 0.
    case 432:
      return {cos(x) / pow(1 - cos(x), 2),
              frac(1, 2) * cot(x / 2) - frac(1, 6) * pow(cot(x / 2), 3)};
    case 433:
      return {cos(x) / pow(1 + cos(x), 2),
              frac(1, 2) * tan(x / 2) - frac(1, 6) * pow(tan(x / 2), 3)};
    // The factor a / abs(a) is the sign of a. Differentiating arcsin(x / a) gives that sign over
    // sqrt(a^2 - x^2), so dropping it would break the rule for negative a: with a = -2 the factor
    // is -1.
    case 434:
      return {x * arcsin(x / a), (pow(x, 2) / 2 - pow(a, 2) / 4) * arcsin(x / a) +
                                     x * (a / abs(a)) * sqrt(pow(a, 2) - pow(x, 2)) / 4};
    case 435: return {1 / ((1 - sin(x)) * sin(x)), tan(pi / 4 + x / 2) + ln(abs(tan(x / 2)))};
    // Sine counterpart of 405, with positive first terms. For m = n = 3 the second branch applies
    // and gives sin^2 / (2 * a * cos^2) minus the integral of sin / cos.
    case 436:
      return {pow(sin(a * x), m) / pow(cos(a * x), n),
              cases(when(m < n, pow(sin(a * x), m + 1) / (a * (n - 1) * pow(cos(a * x), n - 1)) -
                                    ((m - n + 2) / (n - 1)) *
                                        integral(pow(sin(a * x), m) / pow(cos(a * x), n - 2))),
                    when(m >= n, pow(sin(a * x), m - 1) / (a * (n - 1) * pow(cos(a * x), n - 1)) -
                                     ((m - 1) / (n - 1)) * integral(pow(sin(a * x), m - 2) /
                                                                    pow(cos(a * x), n - 2))))};
    case 437:
      return {pow(x, 2) * arcsin(x / a),
              (pow(x, 3) / 3) * arcsin(x / a) +
                  (pow(x, 2) + 2 * pow(a, 2)) * (a / abs(a)) * sqrt(pow(a, 2) - pow(x, 2)) / 9};
    // For negative a the numerator equals -(|a| + sqrt(...)), and the surrounding abs removes that
    // common minus. Without the sign factor the root would be subtracted from |a| instead.
    case 438:
      return {arcsin((1 / a) * x) / pow(x, 2),
              -(arcsin(x / a) / x) -
                  (1 / a) * ln(abs((a + (a / abs(a)) * sqrt(pow(a, 2) - pow(x, 2))) / x))};
    case 439:
      return {arcsin(x) / pow(x, 2), -(arcsin(x) / x) - ln(abs((1 + sqrt(1 - pow(x, 2))) / x))};
    // Two rounds of integration by parts: the first leaves the root term times arcsin, the second
    // leaves the constant whose integral is -2 * x.
    case 440:
      return {pow(arcsin((1 / a) * x), 2),
              x * pow(arcsin(x / a), 2) +
                  2 * (a / abs(a)) * sqrt(pow(a, 2) - pow(x, 2)) * arcsin(x / a) - 2 * x};
    case 441:
      return {pow(arcsin(x), 2),
              x * pow(arcsin(x), 2) + 2 * sqrt(1 - pow(x, 2)) * arcsin(x) - 2 * x};
    case 442:
      return {x * arccos(x / a), (pow(x, 2) / 2 - pow(a, 2) / 4) * arccos(x / a) -
                                     x * (a / abs(a)) * sqrt(pow(a, 2) - pow(x, 2)) / 4};
    case 443:
      return {pow(x, 2) * arccos(x / a),
              (pow(x, 3) / 3) * arccos(x / a) -
                  (pow(x, 2) + 2 * pow(a, 2)) * (a / abs(a)) * sqrt(pow(a, 2) - pow(x, 2)) / 9};
    // The logarithm has the opposite sign to 438, since arcsin and arccos add up to pi / 2 and
    // their derivatives are therefore negatives of each other.
    case 444:
      return {arccos((1 / a) * x) / pow(x, 2),
              -(arccos(x / a) / x) +
                  (1 / a) * ln(abs((a + (a / abs(a)) * sqrt(pow(a, 2) - pow(x, 2))) / x))};
    case 445:
      return {arccos(x) / pow(x, 2), -(arccos(x) / x) + ln(abs((1 + sqrt(1 - pow(x, 2))) / x))};
    case 446:
      return {pow(arccos((1 / a) * x), 2),
              x * pow(arccos(x / a), 2) -
                  2 * (a / abs(a)) * sqrt(pow(a, 2) - pow(x, 2)) * arccos(x / a) - 2 * x};
    // By parts leaves a * x^3 / (3 * (x^2 + a^2)); writing x^3 as x * (x^2 + a^2) - a^2 * x yields
    // the quadratic and logarithm terms. The logarithm needs no abs because its argument is a sum
    // of squares.
    case 447:
      return {pow(x, 2) * arctan(x / a), (pow(x, 3) / 3) * arctan(x / a) - a * pow(x, 2) / 6 +
                                             (pow(a, 3) / 6) * ln(pow(x, 2) + pow(a, 2))};
    case 448:
      return {pow(x, n) * arctan(x / a),
              (pow(x, n + 1) / (n + 1)) * arctan(x / a) -
                  (a / (n + 1)) * integral(pow(x, n + 1) / (pow(x, 2) + pow(a, 2)))};
    case 449:
      return {pow(x, n) * arctan(x), (pow(x, n + 1) / (n + 1)) * arctan(x) -
                                         (1 / (n + 1)) * integral(pow(x, n + 1) / (pow(x, 2) + 1))};
    case 450:
      return {pow(x, 2) * arctan(x),
              (pow(x, 3) / 3) * arctan(x) - pow(x, 2) / 6 + frac(1, 6) * ln(pow(x, 2) + 1)};
    // Writes x^m as x^(m - 2) * ((x^2 + a) - a), so one integral loses a power of the denominator
    // while the other keeps it.
    case 451:
      return {pow(x, m) / pow(pow(x, 2) + a, n),
              integral(pow(x, m - 2) / pow(pow(x, 2) + a, n - 1)) -
                  a * integral(pow(x, m - 2) / pow(pow(x, 2) + a, n))};
    case 452:
      return {pow(x, m) / (pow(x, 2) + a),
              integral(pow(x, m - 2)) - a * integral(pow(x, m - 2) / (pow(x, 2) + a))};
    case 453:
      return {pow(x, m) / (a * pow(x, 2) + 1), (1 / a) * integral(pow(x, m) / (pow(x, 2) + 1 / a))};
    // Moves sqrt(a) out of the root, which needs a > 0. The remaining integral has the shape of
    // 455 with 1 / a in place of a.
    case 454:
      return {pow(x, m) / sqrt(1 - a * pow(x, 2)),
              (1 / sqrt(a)) * integral(pow(x, m) / sqrt(1 / a - pow(x, 2)))};
    // For m = 1 the factor a * (m - 1) / m is 0 and the result is just -sqrt(a - x^2). For m = 2
    // what remains is the integral of 1 / sqrt(a - x^2).
    case 455:
      return {pow(x, m) / sqrt(a - pow(x, 2)),
              -(pow(x, m - 1) * sqrt(a - pow(x, 2)) / m) +
                  (a * (m - 1) / m) * integral(pow(x, m - 2) / sqrt(a - pow(x, 2)))};
    // The when condition keeps out n = -1, where n + 1 would be a zero divisor; no branch is given
    // for that exponent.
    case 456:
      return {pow(x, n) * arcsin(x / a),
              cases(when(n != -1, (pow(x, n + 1) / (n + 1)) * arcsin(x / a) -
                                      (a / (abs(a) * (n + 1))) *
                                          integral(pow(x, n + 1) / sqrt(pow(a, 2) - pow(x, 2)))))};
    case 457:
      return {
          pow(x, n) * arcsin(x),
          cases(when(n != -1, (pow(x, n + 1) / (n + 1)) * arcsin(x) -
                                  (1 / (n + 1)) * integral(pow(x, n + 1) / sqrt(1 - pow(x, 2)))))};
    case 458:
      return {pow(x, n) * arccos(x / a),
              cases(when(n != -1, (pow(x, n + 1) / (n + 1)) * arccos(x / a) +
                                      (a / (abs(a) * (n + 1))) *
                                          integral(pow(x, n + 1) / sqrt(pow(a, 2) - pow(x, 2)))))};
    case 459:
      return {
          pow(x, n) * arccos(x),
          cases(when(n != -1, (pow(x, n + 1) / (n + 1)) * arccos(x) +
                                  (1 / (n + 1)) * integral(pow(x, n + 1) / sqrt(1 - pow(x, 2)))))};
    // The integral is added, not subtracted as in 449, because the derivative of arccot(x) is -1 /
    // (x^2 + 1).
    case 460:
      return {pow(x, n) * arccot(x),
              cases(when(n != -1, (pow(x, n + 1) / (n + 1)) * arccot(x) +
                                      (1 / (n + 1)) * integral(pow(x, n + 1) / (pow(x, 2) + 1))))};
    case 461:
      return {pow(x, n) * arccot((1 / a) * x),
              cases(when(n != -1,
                         (pow(x, n + 1) / (n + 1)) * arccot(x / a) +
                             (a / (n + 1)) * integral(pow(x, n + 1) / (pow(x, 2) + pow(a, 2)))))};
    case 462:
      return {pow(x, 2) * arccot((1 / a) * x), frac(1, 3) * pow(x, 3) * arccot(x / a) +
                                                   a * pow(x, 2) / 6 -
                                                   (pow(a, 3) / 6) * ln(pow(x, 2) + pow(a, 2))};
    case 463:
      return {arccot((1 / a) * x) / pow(x, 2),
              -(arccot(x / a) / x) + (1 / (2 * a)) * ln((pow(x, 2) + pow(a, 2)) / pow(x, 2))};
    case 464:
      return {arccot(x) / pow(x, 2),
              -(arccot(x) / x) + frac(1, 2) * ln((pow(x, 2) + 1) / pow(x, 2))};
    case 465:
      return {arctan((1 / a) * x) / pow(x, 2),
              -(arctan(x / a) / x) - (1 / (2 * a)) * ln((pow(x, 2) + pow(a, 2)) / pow(x, 2))};
    case 466:
      return {arctan(x) / pow(x, 2),
              -(arctan(x) / x) - frac(1, 2) * ln((pow(x, 2) + 1) / pow(x, 2))};
    case 467:
      return {1 / (pow(pow(x, 2) + a, frac(3, 2)) * pow(x, 2)),
              -((1 / pow(a, 2)) * (sqrt(pow(x, 2) + a) / x + x / sqrt(pow(x, 2) + a)))};
    // From here to 475 the reciprocal of a trigonometric power is only rewritten as a power of its
    // reciprocal function; the integral itself is left standing.
    case 468: return {1 / pow(sec(x), n), integral(pow(cos(x), n))};
    case 469: return {1 / pow(sec(a * x), n), integral(pow(cos(a * x), n))};
    case 470: return {1 / pow(csc(x), n), integral(pow(sin(x), n))};
    case 471: return {1 / pow(csc(a * x), n), integral(pow(sin(a * x), n))};
    case 472: return {1 / pow(cot(x), n), integral(pow(tan(x), n))};
    case 473: return {1 / pow(cot(a * x), n), integral(pow(tan(a * x), n))};
    case 474: return {1 / pow(tan(x), n), integral(pow(cot(x), n))};
    case 475: return {1 / pow(tan(a * x), n), integral(pow(cot(a * x), n))};
    // Follows from coth^2 = 1 + csch^2. With n = 3 it gives -coth^2 / (2 * a) plus the integral of
    // coth; n must not be 1.
    case 476:
      return {pow(coth(a * x), n),
              -pow(coth(a * x), n - 1) / (a * (n - 1)) + integral(pow(coth(a * x), n - 2))};
    case 477:
      return {pow(coth(x), n), -pow(coth(x), n - 1) / (n - 1) + integral(pow(coth(x), n - 2))};
    case 478: return {1 / tanh(x), integral(coth(x))};
    case 479: return {1 / tanh(a * x), integral(coth(a * x))};
    case 480: return {1 / pow(tanh(x), n), integral(pow(coth(x), n))};
    case 481: return {1 / pow(tanh(a * x), n), integral(pow(coth(a * x), n))};
    case 482: return {1 / sinh(x), integral(csch(x))};
    case 483: return {1 / sinh(a * x), integral(csch(a * x))};
    // For n = 2 the factor (n - 2) / (n - 1) is 0 and csch^0 is 1, so the result collapses to
    // -coth(a * x) / a.
    case 484:
      return {pow(csch(a * x), n), -(pow(csch(a * x), n - 2) * coth(a * x) / (a * (n - 1))) -
                                       ((n - 2) / (n - 1)) * integral(pow(csch(a * x), n - 2))};
    case 485:
      return {pow(csch(x), n), -(pow(csch(x), n - 2) * coth(x) / (n - 1)) -
                                   ((n - 2) / (n - 1)) * integral(pow(csch(x), n - 2))};
    case 486: return {1 / pow(sinh(x), n), integral(pow(csch(x), n))};
    case 487: return {1 / pow(sinh(a * x), n), integral(pow(csch(a * x), n))};
    case 488: return {1 / cosh(x), integral(sech(x))};
    case 489: return {1 / cosh(a * x), integral(sech(a * x))};
    case 490: return {1 / pow(cosh(x), n), integral(pow(sech(x), n))};
    case 491: return {1 / pow(cosh(a * x), n), integral(pow(sech(a * x), n))};
    // Substituting u = sqrt(x + b) gives this form. Check with b = 1 from 0 to 3: 112 / 15 - (-4 /
    // 15) = 116 / 15.
    case 492: return {x * sqrt(x + b), frac(2, 15) * (3 * x - 2 * b) * pow(x + b, frac(3, 2))};
    case 493:
      return {x * sqrt(a * x + b),
              (2 / (15 * pow(a, 2))) * (3 * a * x - 2 * b) * pow(a * x + b, frac(3, 2))};
    case 494: return {x * sqrt(-x + b), -(frac(2, 15) * (3 * x + 2 * b) * pow(b - x, frac(3, 2)))};
    case 495:
      return {x * sqrt(-(a * x) + b),
              -((2 / (15 * pow(a, 2))) * (3 * a * x + 2 * b) * pow(b - a * x, frac(3, 2)))};
    // Splits (x + b) / (x * sqrt(x + b)) into 1 / sqrt(x + b) and b / (x * sqrt(x + b)); the first
    // part supplies 2 * sqrt(x + b).
    case 496: return {sqrt(x + b) / x, 2 * sqrt(x + b) + b * integral(1 / (x * sqrt(x + b)))};
    case 497:
      return {sqrt(a * x + b) / x, 2 * sqrt(a * x + b) + b * integral(1 / (x * sqrt(a * x + b)))};
    case 498: return {1 / sqrt(x + b), 2 * sqrt(x + b)};
    case 499: return {1 / sqrt(-x + b), -(2 * sqrt(b - x))};
    case 500: return {1 / sqrt(a * x + b), 2 * sqrt(a * x + b) / a};
    default: return {};
  }
}

}  // namespace integral_table

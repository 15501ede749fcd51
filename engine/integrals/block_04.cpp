// Integrals 301 to 400: quotients of the trigonometric functions.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Maps a rule number to an integrand and its antiderivative in x, for quotients and products of
// trigonometric functions. Each call builds one Entry from the switch and depends on nothing but
// the number; a number without a case gives an empty-braced Entry. Where a formula would divide by
// zero for certain coefficients, several entries hold cases(...) with a separate result under each
// condition. A few reductions leave an integral(...) whose integrand has the form of another
// entry, and most formulas reappear with a, b or c set to 1, so related entries should be changed
// together.
Entry BuildIntegralRulesBlock4(int number) {
  switch (number) {
    // With t = tan(a * x / 2) the denominator becomes (b + c) + (b - c) * t^2, so the signs of b +
    // c and b - c decide between arctangent and logarithm. For a = 1, b = 5, c = 3 the result is
    // arctan(2 * t / 4) / 2; for b = 3, c = 5 it is ln|(2 * t + 4) / (2 * t - 4)| / 4. At b^2 =
    // c^2 the root is 0 and the quotient form takes over.
    case 301:
      return {1 / (b + c * cos(a * x)),
              cases(when(pow(b, 2) == pow(c, 2), sin(a * x) / (a * (c + b * cos(a * x)))),
                    when(pow(b, 2) != pow(c, 2),
                         cases(when(pow(c, 2) < pow(b, 2), (2 / (a * sqrt(pow(b, 2) - pow(c, 2)))) *
                                                               arctan((b - c) * tan(a * x / 2) /
                                                                      sqrt(pow(b, 2) - pow(c, 2)))),
                               when(pow(c, 2) > pow(b, 2),
                                    (1 / (a * sqrt(pow(c, 2) - pow(b, 2)))) *
                                        ln(abs(((c - b) * tan(frac(1, 2) * a * x) +
                                                sqrt(pow(c, 2) - pow(b, 2))) /
                                               ((c - b) * tan(frac(1, 2) * a * x) -
                                                sqrt(pow(c, 2) - pow(b, 2)))))))))};
    // Case 301 with c = 1. The logarithm has been divided through by 1 - b, which turns sqrt(1 -
    // b^2) / (1 - b) into sqrt((1 + b) / (1 - b)). With b = 3/5 that root is 2, while the root in
    // front is 0.8.
    case 302:
      return {
          1 / (b + cos(a * x)),
          cases(
              when(pow(b, 2) == 1, sin(a * x) / (a * (1 + b * cos(a * x)))),
              when(pow(b, 2) != 1,
                   cases(when(1 < pow(b, 2),
                              (2 / (a * sqrt(pow(b, 2) - 1))) *
                                  arctan((b - 1) * tan(a * x / 2) / sqrt(pow(b, 2) - 1))),
                         when(1 > pow(b, 2),
                              (1 / (a * sqrt(1 - pow(b, 2)))) *
                                  ln(abs((tan(frac(1, 2) * a * x) + sqrt((1 + b) / (1 - b))) /
                                         (tan(frac(1, 2) * a * x) - sqrt((1 + b) / (1 - b)))))))))};
    // Splits the integrand into 1 / (1 + sin) minus 1 / (1 + sin)^2. The tangent coefficients -1 /
    // a and +1 / (2 * a) combine to -1 / (2 * a), and the cubic term changes sign against the
    // plain squared reciprocal.
    case 303:
      return {sin(a * x) / pow(1 + sin(a * x), 2),
              -((1 / (2 * a)) * tan(pi / 4 - a * x / 2)) +
                  (1 / (6 * a)) * pow(tan(pi / 4 - a * x / 2), 3)};
    case 304:
      return {sin(x) / pow(1 + sin(x), 2),
              -(frac(1, 2) * tan(pi / 4 - x / 2)) + frac(1, 6) * pow(tan(pi / 4 - x / 2), 3)};
    // Same split for 1 - sin. The cot of pi / 4 - a * x / 2 equals the tan of pi / 4 + a * x / 2,
    // so this grows with x despite the minus inside the angle.
    case 305:
      return {sin(a * x) / pow(1 - sin(a * x), 2),
              -((1 / (2 * a)) * cot(pi / 4 - a * x / 2)) +
                  (1 / (6 * a)) * pow(cot(pi / 4 - a * x / 2), 3)};
    case 306:
      return {sin(x) / pow(1 - sin(x), 2),
              -(frac(1, 2) * cot(pi / 4 - x / 2)) + frac(1, 6) * pow(cot(pi / 4 - x / 2), 3)};
    // Reduces the square to the integrand of case 301. The divisor is c^2 - b^2, in that order,
    // and it fixes the signs of both terms; at equality it is 0, so a closed form replaces the
    // reduction.
    case 307:
      return {1 / pow(b + c * cos(a * x), 2),
              cases(when(pow(b, 2) != pow(c, 2),
                         c * sin(a * x) / (a * (pow(c, 2) - pow(b, 2)) * (b + c * cos(a * x))) -
                             (b / (pow(c, 2) - pow(b, 2))) * integral(1 / (b + c * cos(a * x)))),
                    when(pow(b, 2) == pow(c, 2), sin(a * x) * (2 * c + b * cos(a * x)) /
                                                     (3 * a * b * pow(b + c * cos(a * x), 2))))};
    case 308:
      return {
          1 / pow(b + cos(a * x), 2),
          cases(when(pow(b, 2) != 1, sin(a * x) / (a * (1 - pow(b, 2)) * (b + cos(a * x))) -
                                         (b / (1 - pow(b, 2))) * integral(1 / (b + cos(a * x)))),
                when(pow(b, 2) == 1,
                     sin(a * x) * (2 + b * cos(a * x)) / (3 * a * b * pow(b + cos(a * x), 2))))};
    case 309:
      return {1 / pow(b + c * cos(x), 2),
              cases(when(pow(b, 2) != pow(c, 2),
                         c * sin(x) / ((pow(c, 2) - pow(b, 2)) * (b + c * cos(x))) -
                             (b / (pow(c, 2) - pow(b, 2))) * integral(1 / (b + c * cos(x)))),
                    when(pow(b, 2) == pow(c, 2),
                         sin(x) * (2 * c + b * cos(x)) / (3 * b * pow(b + c * cos(x), 2))))};
    case 310:
      return {
          1 / pow(b + cos(x), 2),
          cases(when(pow(b, 2) != 1, sin(x) / ((1 - pow(b, 2)) * (b + cos(x))) -
                                         (b / (1 - pow(b, 2))) * integral(1 / (b + cos(x)))),
                when(pow(b, 2) == 1, sin(x) * (2 + b * cos(x)) / (3 * b * pow(b + cos(x), 2))))};
    // cos * sin is sin(2 * a * x) / 2, and squaring it gives (1 - cos(4 * a * x)) / 8; integrating
    // supplies the 8 and the 32 * a.
    case 311: return {pow(cos(a * x) * sin(a * x), 2), x / 8 - sin(4 * a * x) / (32 * a)};
    case 312: return {1 / (sin(a * x) * cos(a * x)), (1 / a) * ln(abs(tan(a * x)))};
    case 313: return {1 / (sin(x) * cos(x)), ln(abs(tan(x)))};
    // Putting sin^2 + cos^2 on top splits this into 1 / cos, which gives the logarithm, and cos /
    // sin^2, which gives -1 / sin. Case 316 swaps the roles, and its second term turns positive
    // because the derivative of cos is negative.
    case 314:
      return {1 / (pow(sin(a * x), 2) * cos(a * x)),
              (1 / a) * ln(abs(tan(pi / 4 + a * x / 2))) - 1 / (a * sin(a * x))};
    case 315: return {1 / (pow(sin(x), 2) * cos(x)), ln(abs(tan(pi / 4 + x / 2))) - 1 / sin(x)};
    case 316:
      return {1 / (sin(a * x) * pow(cos(a * x), 2)),
              (1 / a) * ln(abs(tan(a * x / 2))) + 1 / (a * cos(a * x))};
    case 317: return {1 / (sin(x) * pow(cos(x), 2)), ln(abs(tan(x / 2))) + 1 / cos(x)};
    // The product is sin(2 * a * x) / 2, so the integrand is 4 / sin(2 * a * x)^2; the 4 over the
    // inner factor 2 * a leaves the 2 / a.
    case 318: return {1 / pow(cos(a * x) * sin(a * x), 2), -(2 * cot(2 * a * x)) / a};
    case 319: return {1 / pow(cos(x) * sin(x), 2), -(2 * cot(2 * x))};
    case 320:
      return {pow(cos(a * x), 2) / sin(a * x), cos(a * x) / a + (1 / a) * ln(abs(tan(a * x / 2)))};
    case 321: return {pow(cos(x), 2) / sin(x), cos(x) + ln(abs(tan(x / 2)))};
    case 322:
      return {pow(sin(a * x), 2) / cos(a * x),
              -sin(a * x) / a + (1 / a) * ln(abs(tan(a * x / 2 + pi / 4)))};
    case 323: return {pow(sin(x), 2) / cos(x), -sin(x) + ln(abs(tan(x / 2 + pi / 4)))};
    // With u = sin(a * x) this is 1 / ((1 - u) * (1 + u)^2): the squared factor gives the fraction
    // and the two simple ones merge into the logarithm. Cases 326 to 331 follow the same scheme,
    // the fraction's sign depending on which factor is squared and on whether u is sin or cos.
    case 324:
      return {1 / (cos(a * x) * (1 + sin(a * x))),
              -(1 / (2 * a * (1 + sin(a * x)))) + (1 / (2 * a)) * ln(tan(a * x / 2 + pi / 4))};
    case 325:
      return {1 / (cos(x) * (1 + sin(x))),
              -(1 / (2 * (1 + sin(x)))) + frac(1, 2) * ln(tan(x / 2 + pi / 4))};
    case 326:
      return {1 / (cos(a * x) * (1 - sin(a * x))),
              1 / (2 * a * (1 - sin(a * x))) + (1 / (2 * a)) * ln(tan(a * x / 2 + pi / 4))};
    case 327:
      return {1 / (cos(x) * (1 - sin(x))),
              1 / (2 * (1 - sin(x))) + frac(1, 2) * ln(tan(x / 2 + pi / 4))};
    case 328:
      return {1 / (sin(a * x) * (1 + cos(a * x))),
              1 / (2 * a * (1 + cos(a * x))) + (1 / (2 * a)) * ln(tan(a * x / 2))};
    case 329:
      return {1 / (sin(x) * (1 + cos(x))), 1 / (2 * (1 + cos(x))) + frac(1, 2) * ln(tan(x / 2))};
    case 330:
      return {1 / (sin(a * x) * (1 - cos(a * x))),
              -(1 / (2 * a * (1 - cos(a * x)))) + (1 / (2 * a)) * ln(tan(a * x / 2))};
    case 331:
      return {1 / (sin(x) * (1 - cos(x))), -(1 / (2 * (1 - cos(x)))) + frac(1, 2) * ln(tan(x / 2))};
    // sin + cos is sqrt(2) * sin(a * x + pi / 4), so this is the 1 / sin rule with a shifted
    // angle; halving the shift gives pi / 8. The difference in case 334 shifts by -pi / 4 instead.
    case 332:
      return {1 / (sin(a * x) + cos(a * x)), (1 / (a * sqrt(2))) * ln(tan(a * x / 2 + pi / 8))};
    case 333: return {1 / (sin(x) + cos(x)), (1 / sqrt(2)) * ln(tan(x / 2 + pi / 8))};
    case 334:
      return {1 / (sin(a * x) - cos(a * x)), (1 / (a * sqrt(2))) * ln(tan(a * x / 2 - pi / 8))};
    case 335: return {1 / (sin(x) - cos(x)), (1 / sqrt(2)) * ln(tan(x / 2 - pi / 8))};
    // The numerator is half the denominator minus half its derivative over a, which gives x / 2
    // and the logarithm. The entries up to case 343 vary just the signs of these two halves.
    case 336:
      return {sin(a * x) / (sin(a * x) + cos(a * x)),
              x / 2 - (1 / (2 * a)) * ln(cos(a * x) + sin(a * x))};
    case 337: return {sin(x) / (sin(x) + cos(x)), x / 2 - frac(1, 2) * ln(cos(x) + sin(x))};
    case 338:
      return {sin(a * x) / (sin(a * x) - cos(a * x)),
              x / 2 + (1 / (2 * a)) * ln(cos(a * x) - sin(a * x))};
    case 339: return {sin(x) / (sin(x) - cos(x)), x / 2 + frac(1, 2) * ln(cos(x) - sin(x))};
    case 340:
      return {cos(a * x) / (sin(a * x) + cos(a * x)),
              x / 2 + (1 / (2 * a)) * ln(sin(a * x) + cos(a * x))};
    case 341: return {cos(x) / (sin(x) + cos(x)), x / 2 + frac(1, 2) * ln(sin(x) + cos(x))};
    case 342:
      return {cos(a * x) / (sin(a * x) - cos(a * x)),
              -(x / 2) + (1 / (2 * a)) * ln(sin(a * x) - cos(a * x))};
    case 343: return {cos(x) / (sin(x) - cos(x)), -(x / 2) + frac(1, 2) * ln(sin(x) - cos(x))};
    // The numerator is the derivative of the base up to a constant, so a power rule suffices. It
    // needs n != 1, and c != 0 where c appears. Sine on top gives a positive result, cosine on top
    // (cases 348 to 351) a negative one.
    case 344:
      return {sin(a * x) / pow(b + c * cos(a * x), n),
              1 / (a * c * (n - 1) * pow(b + c * cos(a * x), n - 1))};
    case 345: return {sin(x) / pow(b + cos(x), n), 1 / ((n - 1) * pow(b + cos(x), n - 1))};
    case 346:
      return {sin(a * x) / pow(b + cos(a * x), n), 1 / (a * (n - 1) * pow(b + cos(a * x), n - 1))};
    case 347:
      return {sin(x) / pow(b + c * cos(x), n), 1 / (c * (n - 1) * pow(b + c * cos(x), n - 1))};
    case 348:
      return {cos(a * x) / pow(b + c * sin(a * x), n),
              -1 / (a * c * (n - 1) * pow(b + c * sin(a * x), n - 1))};
    case 349:
      return {cos(x) / pow(b + c * sin(x), n), -1 / (c * (n - 1) * pow(b + c * sin(x), n - 1))};
    case 350:
      return {cos(a * x) / pow(b + sin(a * x), n), -1 / (a * (n - 1) * pow(b + sin(a * x), n - 1))};
    case 351: return {cos(x) / pow(b + sin(x), n), -1 / ((n - 1) * pow(b + sin(x), n - 1))};
    // Folds the denominator into one sine with amplitude sqrt(b^2 + c^2) and phase arctan(c / b).
    // The arctangent alone cannot tell b from -b, so b / abs(b) restores the sign; b must be
    // nonzero. With b = -3, c = 4 the amplitude is 5 and the factor is -1.
    case 352:
      return {1 / (c * cos(a * x) + b * sin(a * x)), (b / abs(b)) *
                                                         (1 / (a * sqrt(pow(b, 2) + pow(c, 2)))) *
                                                         ln(abs(tan((a * x + arctan(c / b)) / 2)))};
    case 353:
      return {1 / (c * cos(x) + sin(x)),
              (1 / sqrt(1 + pow(c, 2))) * ln(abs(tan((x + arctan(c)) / 2)))};
    case 354:
      return {1 / (cos(x) + b * sin(x)),
              (b / abs(b)) * (1 / sqrt(pow(b, 2) + 1)) * ln(abs(tan((x + arctan(1 / b)) / 2)))};
    // Repeats case 353 term for term, as case 359 repeats case 354; an edit to one of a pair has
    // to be made in the other as well.
    case 355:
      return {1 / (c * cos(x) + sin(x)),
              (1 / sqrt(1 + pow(c, 2))) * ln(abs(tan((x + arctan(c)) / 2)))};
    case 356:
      return {1 / (c * cos(x) + b * sin(x)), (b / abs(b)) * (1 / sqrt(pow(b, 2) + pow(c, 2))) *
                                                 ln(abs(tan((x + arctan(c / b)) / 2)))};
    case 357:
      return {1 / (cos(a * x) + b * sin(a * x)), (b / abs(b)) * (1 / (a * sqrt(pow(b, 2) + 1))) *
                                                     ln(abs(tan((a * x + arctan(1 / b)) / 2)))};
    case 358:
      return {1 / (c * cos(a * x) + sin(a * x)),
              (1 / (a * sqrt(1 + pow(c, 2)))) * ln(abs(tan((a * x + arctan(c)) / 2)))};
    case 359:
      return {1 / (cos(x) + b * sin(x)),
              (b / abs(b)) * (1 / sqrt(pow(b, 2) + 1)) * ln(abs(tan((x + arctan(1 / b)) / 2)))};
    case 360:
      return {pow(sec(a * x), 2) * pow(tan(a * x), n), pow(tan(a * x), n + 1) / (a * (n + 1))};
    case 361: return {pow(tan(x), n) * pow(sec(x), 2), pow(tan(x), n + 1) / (n + 1)};
    case 362: return {1 / tan(a * x), (1 / a) * ln(abs(sin(a * x)))};
    case 363: return {1 / tan(x), ln(abs(sin(x)))};
    // Differentiating x * tan(x / 2) gives tan(x / 2), which is sin(x) / (1 + cos(x)), plus x / (1
    // + cos(x)); the two add up to the integrand, so no logarithm is left.
    case 364: return {(sin(x) + x) / (cos(x) + 1), x * tan(x / 2)};
    case 365: return {(-sin(x) + x) / (-cos(x) + 1), -(x * cot(x / 2))};
    // The root is sqrt(2) * |sin(a * x / 2)|. The quotient is 0 / 0 where cos(a * x) = 1 and
    // changes sign there, so it holds on intervals between such points.
    case 366: return {sqrt(1 - cos(a * x)), -(2 * sin(a * x) / (a * sqrt(1 - cos(a * x))))};
    case 367: return {sqrt(1 - cos(x)), -(2 * sin(x) / sqrt(1 - cos(x)))};
    case 368: return {sqrt(1 + cos(a * x)), 2 * sin(a * x) / (a * sqrt(1 + cos(a * x)))};
    case 369: return {sqrt(1 + cos(x)), 2 * sin(x) / sqrt(1 + cos(x))};
    // tan^2 is sec^2 - 1: the 1 yields -x^2 / 2, and x * sec^2 by parts yields the tangent term
    // and the logarithm. Case 384 does the same with cot and csc.
    case 370:
      return {x * pow(tan(a * x), 2),
              x * tan(a * x) / a + (1 / pow(a, 2)) * ln(cos(a * x)) - pow(x, 2) / 2};
    case 371: return {x * pow(tan(x), 2), x * tan(x) + ln(cos(x)) - pow(x, 2) / 2};
    // The integrand equals cos / D with D = c * sin + b * cos, and cos is (b * D + c * D' / a) /
    // (b^2 + c^2). The D part gives the term in x, the D' part the logarithm. Cases up to 379 set
    // c to -c or 1, or a to 1.
    case 372:
      return {1 / (b + c * tan(a * x)),
              b * x / (pow(b, 2) + pow(c, 2)) +
                  (c / (a * (pow(b, 2) + pow(c, 2)))) * ln(abs(c * sin(a * x) + b * cos(a * x)))};
    case 373:
      return {1 / (b - c * tan(a * x)),
              b * x / (pow(b, 2) + pow(c, 2)) -
                  (c / (a * (pow(b, 2) + pow(c, 2)))) * ln(abs(c * sin(a * x) - b * cos(a * x)))};
    case 374:
      return {1 / (b + tan(x)),
              b * x / (pow(b, 2) + 1) + (1 / (pow(b, 2) + 1)) * ln(abs(sin(x) + b * cos(x)))};
    case 375:
      return {1 / (b - tan(x)),
              b * x / (pow(b, 2) + 1) - (1 / (pow(b, 2) + 1)) * ln(abs(sin(x) - b * cos(x)))};
    case 376:
      return {1 / (b + tan(a * x)),
              b * x / (pow(b, 2) + 1) +
                  (1 / (a * (pow(b, 2) + 1))) * ln(abs(sin(a * x) + b * cos(a * x)))};
    case 377:
      return {1 / (b - tan(a * x)),
              b * x / (pow(b, 2) + 1) -
                  (1 / (a * (pow(b, 2) + 1))) * ln(abs(sin(a * x) - b * cos(a * x)))};
    case 378:
      return {1 / (b + c * tan(x)),
              b * x / (pow(b, 2) + pow(c, 2)) +
                  (c / (pow(b, 2) + pow(c, 2))) * ln(abs(c * sin(x) + b * cos(x)))};
    case 379:
      return {1 / (b - c * tan(x)),
              b * x / (pow(b, 2) + pow(c, 2)) -
                  (c / (pow(b, 2) + pow(c, 2))) * ln(abs(c * sin(x) - b * cos(x)))};
    case 380:
      return {pow(cot(a * x), n) * pow(csc(a * x), 2), -(pow(cot(a * x), n + 1) / (a * (n + 1)))};
    case 381: return {pow(cot(x), n) * pow(csc(x), 2), -(pow(cot(x), n + 1) / (n + 1))};
    case 382: return {1 / cot(a * x), -((1 / a) * ln(abs(cos(a * x))))};
    case 383: return {1 / cot(x), -(1 * ln(abs(cos(x))))};
    case 384:
      return {x * pow(cot(a * x), 2),
              -(x * cot(a * x)) / a + (1 / pow(a, 2)) * ln(abs(sin(a * x))) - pow(x, 2) / 2};
    case 385: return {x * pow(cot(x), 2), -(x * cot(x)) + ln(abs(sin(x))) - pow(x, 2) / 2};
    // Here the integrand is sin / D with D = b * sin + c * cos. The derivative of D enters with a
    // minus, so the logarithm is subtracted, and b and c swap places inside it compared with case
    // 372.
    case 386:
      return {1 / (b + c * cot(a * x)),
              b * x / (pow(b, 2) + pow(c, 2)) -
                  (c / (a * (pow(b, 2) + pow(c, 2)))) * ln(abs(b * sin(a * x) + c * cos(a * x)))};
    case 387:
      return {1 / (b + c * cot(x)),
              b * x / (pow(b, 2) + pow(c, 2)) -
                  (c / (pow(b, 2) + pow(c, 2))) * ln(abs(b * sin(x) + c * cos(x)))};
    case 388:
      return {1 / (b + cot(a * x)),
              b * x / (pow(b, 2) + 1) -
                  (1 / (a * (pow(b, 2) + 1))) * ln(abs(b * sin(a * x) + cos(a * x)))};
    case 389:
      return {1 / (b + cot(x)),
              b * x / (pow(b, 2) + 1) - (1 / (pow(b, 2) + 1)) * ln(abs(b * sin(x) + cos(x)))};
    case 390: return {1 / sec(a * x), sin(a * x) / a};
    case 391: return {1 / sec(x), sin(x)};
    // Multiplying by cos gives cos / (b + c * cos), which is 1 / c minus (b / c) / (b + c * cos);
    // the remaining integral is case 301. c must be nonzero. In cases 395 and 396 sin takes the
    // place of cos and b is 1.
    case 392:
      return {1 / (c + b * sec(a * x)), x / c - (b / c) * integral(1 / (b + c * cos(a * x)))};
    case 393: return {1 / (c + b * sec(x)), x / c - (b / c) * integral(1 / (b + c * cos(x)))};
    case 394: return {1 / (c + sec(x)), x / c - (1 / c) * integral(1 / (1 + c * cos(x)))};
    case 395: return {1 / (c + csc(a * x)), x / c - (1 / c) * integral(1 / (1 + c * sin(a * x)))};
    case 396: return {1 / (c + csc(x)), x / c - (1 / c) * integral(1 / (1 + c * sin(x)))};
    // Splits the product into half of sin((a + b) * x) plus half of sin((a - b) * x). With a = 3,
    // b = 1 the result is -cos(4 * x) / 8 - cos(2 * x) / 4. At a == b the second divisor would be
    // 0, and the integrand is then half the derivative of sin^2 over a.
    case 397:
      return {sin(a * x) * cos(b * x), cases(when(a != b, -(cos((a + b) * x) / (2 * (a + b))) -
                                                              cos((a - b) * x) / (2 * (a - b))),
                                             when(a == b, pow(sin(a * x), 2) / (2 * a)))};
    case 398: return {sin(a * x) / pow(cos(a * x), 2), 1 / (a * cos(a * x))};
    case 399: return {cos(a * x) / pow(sin(a * x), 2), -(1 / (a * sin(a * x)))};
    // Same integrand and value as case 322, with 1 / a written as a factor; keep the two in
    // agreement.
    case 400:
      return {pow(sin(a * x), 2) / cos(a * x),
              -((1 / a) * sin(a * x)) + (1 / a) * ln(abs(tan(a * x / 2 + pi / 4)))};
    default: return {};
  }
}

}  // namespace integral_table

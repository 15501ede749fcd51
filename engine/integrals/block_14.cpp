// Integrals 1301 to 1400: quotients by a - x^2, x^2 + a and x^3 + a.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Builds one table entry on demand: the number selects a case, and that case alone allocates the
// terms of its integrand and antiderivative. Letters and ints become terms through the conversions
// of Formula, so pow(x, 2) - a makes a tree and computes nothing. No entry here fills the third
// part; where an answer depends on the sign of a or on n, the distinction sits inside it as
// cases(). Reduction formulas leave an integral() with a smaller exponent in the answer. A number
// without a case, such as 1355, gives an empty Entry, whose null integrand marks it as not in use.
Entry BuildIntegralRulesBlock14(int number) {
  switch (number) {
    case 1301: return {x / pow(pow(x, 2) - a, n), -(1 / (2 * (n - 1) * pow(pow(x, 2) - a, n - 1)))};
    // 1 / x equals (x^2 - (x^2 - a)) / (a * x), which splits the integrand into 1 / a times entry
    // 1301 less the integral that remains. The step divides by n - 1, so it holds from n = 2 on,
    // where the remaining exponent is 1.
    case 1302:
      return {1 / (pow(pow(x, 2) - a, n) * x),
              -(1 / (2 * (n - 1) * a * pow(pow(x, 2) - a, n - 1))) -
                  (1 / a) * integral(1 / (pow(pow(x, 2) - a, n - 1) * x))};
    // x^m is x^(m - 2) * ((x^2 - a) + a): the first part cancels one power of the denominator, the
    // second keeps n and lowers m alone. Each use takes 2 from m, so m = 5 leads to 3 and then to
    // 1.
    case 1303:
      return {pow(x, m) / pow(pow(x, 2) - a, n),
              integral(pow(x, m - 2) / pow(pow(x, 2) - a, n - 1)) +
                  a * integral(pow(x, m - 2) / pow(pow(x, 2) - a, n))};
    // The numerator 1 is written as ((x^2 + a) - x^2) / a, so one integral loses a power of the
    // denominator and the other two powers of x.
    case 1304:
      return {1 / (pow(pow(x, 2) + a, n) * pow(x, m)),
              (1 / a) * (integral(1 / (pow(pow(x, 2) + a, n - 1) * pow(x, m))) -
                         integral(1 / (pow(pow(x, 2) + a, n) * pow(x, m - 2))))};
    // Here a is x^2 - (x^2 - a), so the two integrals stand in the opposite order to 1304;
    // exchanging them would flip the sign of the answer.
    case 1305:
      return {1 / (pow(pow(x, 2) - a, n) * pow(x, m)),
              (1 / a) * (integral(1 / (pow(pow(x, 2) - a, n) * pow(x, m - 2))) -
                         integral(1 / (pow(pow(x, 2) - a, n - 1) * pow(x, m))))};
    case 1306:
      return {1 / (a - pow(x, 2)),
              (1 / (2 * sqrt(a))) * (ln(abs(sqrt(a) + x)) - ln(abs(sqrt(a) - x)))};
    // The quotient is -1 + a / (a - x^2), hence the -x in both cases. For a > 0 the rest has poles
    // at plus and minus sqrt(a) and gives a logarithm; for a < 0 it is |a| / (|a| + x^2) and gives
    // an arctangent. With a = -4 the answer is -x + 2 * arctan(x / 2). Neither condition admits a
    // = 0.
    case 1307:
      return {pow(x, 2) / (a - pow(x, 2)),
              cases(when(a > 0, -x + (sqrt(a) / 2) * ln(abs((x + sqrt(a)) / (x - sqrt(a))))),
                    when(a < 0, -x + sqrt(abs(a)) * arctan(x / sqrt(abs(a)))))};
    case 1308:
      return {pow(x, 3) / (a - pow(x, 2)), -(pow(x, 2) / 2) - (a / 2) * ln(abs(a - pow(x, 2)))};
    case 1309:
      return {1 / ((a - pow(x, 2)) * x), (1 / (2 * a)) * ln(pow(x, 2) / abs(a - pow(x, 2)))};
    // The integrand is (1 / a) * (1 / x^2 + 1 / (a - x^2)). For a < 0 the second part is -1 / (|a|
    // + x^2), hence the minus before the arctangent. The a in front of the root keeps its sign:
    // with a = -1 the answer is 1 / x + arctan(x).
    case 1310:
      return {
          1 / ((a - pow(x, 2)) * pow(x, 2)),
          cases(when(a > 0, -(1 / (a * x)) +
                                (1 / (2 * a * sqrt(a))) * ln(abs((x + sqrt(a)) / (x - sqrt(a))))),
                when(a < 0, -(1 / (a * x)) - (1 / (a * sqrt(abs(a)))) * arctan(x / sqrt(abs(a)))))};
    case 1311:
      return {1 / ((a - pow(x, 2)) * pow(x, 3)),
              (1 / (2 * pow(a, 2))) * ln(pow(x, 2) / abs(a - pow(x, 2))) - 1 / (2 * a * pow(x, 2))};
    case 1312: return {x / pow(a - pow(x, 2), 2), 1 / (2 * (a - pow(x, 2)))};
    case 1313:
      return {pow(x, 2) / pow(a - pow(x, 2), 2),
              cases(when(a > 0, x / (2 * (a - pow(x, 2))) -
                                    (1 / (4 * sqrt(a))) * ln(abs((x + sqrt(a)) / (x - sqrt(a))))),
                    when(a < 0, x / (2 * (a - pow(x, 2))) +
                                    (1 / (2 * sqrt(abs(a)))) * arctan(x / sqrt(abs(a)))))};
    // The half needs frac, as two ints would divide to 0 and the logarithm would vanish; in a / (2
    // * ...) the letter already makes the division one of formulas.
    case 1314:
      return {pow(x, 3) / pow(a - pow(x, 2), 2),
              frac(1, 2) * ln(abs(a - pow(x, 2))) + a / (2 * (a - pow(x, 2)))};
    case 1315:
      return {1 / (pow(a - pow(x, 2), 2) * x),
              (1 / (2 * pow(a, 2))) * ln(pow(x, 2) / abs(a - pow(x, 2))) +
                  1 / (2 * a * (a - pow(x, 2)))};
    // The 3 gathers two shares of the integral of 1 / (a - x^2): 1 / a^2 from splitting off 1 /
    // x^2 and 1 / (2 * a^2) from lowering the square, together 3 / (2 * a^2). The logarithm brings
    // a further 1 / (2 * sqrt(a)), the arctangent -1 / sqrt(|a|).
    case 1316:
      return {
          1 / (pow(a - pow(x, 2), 2) * pow(x, 2)),
          cases(when(a > 0,
                     -(1 / (pow(a, 2) * x)) + x / (2 * pow(a, 2) * (a - pow(x, 2))) +
                         (3 / (4 * pow(a, 2) * sqrt(a))) * ln(abs((x + sqrt(a)) / (x - sqrt(a))))),
                when(a < 0, -(1 / (pow(a, 2) * x)) + x / (2 * pow(a, 2) * (a - pow(x, 2))) -
                                (3 / (2 * pow(a, 2) * sqrt(abs(a)))) * arctan(x / sqrt(abs(a)))))};
    case 1317:
      return {1 / (pow(a - pow(x, 2), 2) * pow(x, 3)),
              (1 / pow(a, 3)) * ln(pow(x, 2) / abs(a - pow(x, 2))) +
                  1 / (2 * pow(a, 2) * (a - pow(x, 2))) - 1 / (2 * pow(a, 2) * pow(x, 2))};
    // The step divides by n - 1, so n = 1 is outside it. With n = 2 the factor of the remaining
    // integral is (4 - 3) / ((4 - 2) * a) = 1 / (2 * a), and what remains is the integrand of
    // 1306.
    case 1318:
      return {1 / pow(a - pow(x, 2), n),
              x / (2 * (n - 1) * a * pow(a - pow(x, 2), n - 1)) +
                  ((2 * n - 3) / ((2 * n - 2) * a)) * integral(1 / pow(a - pow(x, 2), n - 1))};
    case 1319: return {x / pow(a - pow(x, 2), n), 1 / (2 * (n - 1) * pow(a - pow(x, 2), n - 1))};
    case 1320:
      return {1 / (pow(a - pow(x, 2), n) * x),
              1 / (2 * (n - 1) * a * pow(a - pow(x, 2), n - 1)) +
                  (1 / a) * integral(1 / (pow(a - pow(x, 2), n - 1) * x))};
    // This splits x^2 as 1303 does, but as a - (a - x^2), so the integral with n - 1 is the one
    // subtracted.
    case 1321:
      return {pow(x, m) / pow(a - pow(x, 2), n),
              a * integral(pow(x, m - 2) / pow(a - pow(x, 2), n)) -
                  integral(pow(x, m - 2) / pow(a - pow(x, 2), n - 1))};
    case 1322:
      return {1 / pow(a - pow(x, 2), n),
              x / (2 * (n - 1) * a * pow(a - pow(x, 2), n - 1)) +
                  ((2 * n - 3) / ((2 * n - 2) * a)) * integral(1 / pow(a - pow(x, 2), n - 1))};
    // With u = x^2 + a, x^3 dx is (u - a) du / 2, and the two terms are the integrals of sqrt(u) /
    // 2 and -a / (2 * sqrt(u)).
    case 1323:
      return {pow(x, 3) / sqrt(pow(x, 2) + a),
              pow(pow(x, 2) + a, frac(3, 2)) / 3 - a * sqrt(pow(x, 2) + a)};
    case 1324:
      return {1 / (sqrt(pow(x, 2) + a) * pow(x, 3)),
              (1 / (2 * a * sqrt(a))) * ln((sqrt(pow(x, 2) + a) + sqrt(a)) / abs(x)) -
                  sqrt(pow(x, 2) + a) / (2 * a * pow(x, 2))};
    case 1325: return {sqrt(pow(x, 2) + a) * x, frac(1, 3) * pow(pow(x, 2) + a, frac(3, 2))};
    case 1326:
      return {sqrt(pow(x, 2) + a) / pow(x, 2),
              ln(abs(x + sqrt(pow(x, 2) + a))) - sqrt(pow(x, 2) + a) / x};
    // Integration by parts gives the first term, common to both cases, and half the integral of 1
    // / (x * sqrt(x^2 + a)). That half is a logarithm for a > 0 and an arctangent for a < 0, so a
    // change to the common term has to be made twice.
    case 1327:
      return {
          sqrt(pow(x, 2) + a) / pow(x, 3),
          cases(when(a > 0, -(sqrt(pow(x, 2) + a) / (2 * pow(x, 2))) -
                                (1 / (2 * sqrt(a))) * ln((sqrt(pow(x, 2) + a) + sqrt(a)) / abs(x))),
                when(a < 0,
                     -(sqrt(pow(x, 2) + a) / (2 * pow(x, 2))) +
                         (1 / (2 * sqrt(abs(a)))) * arctan(sqrt(pow(x, 2) + a) / sqrt(abs(a)))))};
    case 1328: return {1 / pow(pow(x, 2) + a, frac(3, 2)), x / (a * sqrt(pow(x, 2) + a))};
    case 1329: return {x / pow(pow(x, 2) + a, frac(3, 2)), -(1 / sqrt(pow(x, 2) + a))};
    case 1330:
      return {pow(x, 2) / pow(pow(x, 2) + a, frac(3, 2)),
              ln(abs(x + sqrt(pow(x, 2) + a))) - x / sqrt(pow(x, 2) + a)};
    case 1331:
      return {pow(x, 3) / pow(pow(x, 2) + a, frac(3, 2)),
              sqrt(pow(x, 2) + a) + a / sqrt(pow(x, 2) + a)};
    case 1332:
      return {1 / (pow(pow(x, 2) + a, frac(3, 2)) * x),
              1 / (a * sqrt(pow(x, 2) + a)) -
                  (1 / (a * sqrt(a))) * ln((sqrt(pow(x, 2) + a) + sqrt(a)) / abs(x))};
    case 1333:
      return {1 / (pow(pow(x, 2) + a, frac(3, 2)) * pow(x, 3)),
              (3 / (2 * pow(a, 2) * sqrt(a))) * ln((sqrt(pow(x, 2) + a) + sqrt(a)) / abs(x)) -
                  3 / (2 * pow(a, 2) * sqrt(pow(x, 2) + a)) -
                  1 / (2 * a * pow(x, 2) * sqrt(pow(x, 2) + a))};
    case 1334:
      return {1 / (pow(pow(x, 2) + a, frac(3, 2)) * pow(x, 2)),
              -((1 / pow(a, 2)) * (sqrt(pow(x, 2) + a) / x + x / sqrt(pow(x, 2) + a)))};
    case 1335:
      return {pow(pow(x, 2) + a, frac(3, 2)) / x,
              pow(pow(x, 2) + a, frac(3, 2)) / 3 + a * sqrt(pow(x, 2) + a) -
                  a * sqrt(a) * ln((sqrt(pow(x, 2) + a) + sqrt(a)) / abs(x))};
    case 1336:
      return {pow(pow(x, 2) + a, frac(3, 2)) / pow(x, 2),
              frac(3, 2) * (x * sqrt(pow(x, 2) + a) + a * ln(abs(x + sqrt(pow(x, 2) + a)))) -
                  pow(pow(x, 2) + a, frac(3, 2)) / x};
    case 1337:
      return {pow(pow(x, 2) + a, frac(3, 2)) / pow(x, 3),
              frac(3, 2) * (sqrt(pow(x, 2) + a) -
                            sqrt(a) * ln((sqrt(pow(x, 2) + a) + sqrt(a)) / abs(x))) -
                  pow(pow(x, 2) + a, frac(3, 2)) / (2 * pow(x, 2))};
    // With k = a^(1/3) the denominator is (x + k) * (x^2 - k * x + k^2). The logarithm needs no
    // abs: its numerator is a square, and the quadratic is positive for real k other than 0. For a
    // = 8, k is 2 and the factors are 1 / 24 and 1 / (4 * sqrt(3)). A Formula may go into one
    // larger formula only, so k is built anew at each place and must not be shared through a
    // local.
    case 1338:
      return {1 / (pow(x, 3) + a),
              (1 / (6 * pow(a, frac(2, 3)))) *
                      ln(pow(x + root(a, 3), 2) /
                         (pow(x, 2) - pow(a, frac(1, 3)) * x + pow(a, frac(2, 3)))) +
                  (1 / (pow(a, frac(2, 3)) * sqrt(3))) *
                      arctan((2 * x - pow(a, frac(1, 3))) / (pow(a, frac(1, 3)) * sqrt(3)))};
    case 1339:
      return {x / (pow(x, 3) + a),
              (1 / (6 * pow(a, frac(1, 3)))) *
                      ln((pow(x, 2) - pow(a, frac(1, 3)) * x + pow(a, frac(2, 3))) /
                         pow(x + root(a, 3), 2)) +
                  (1 / (pow(a, frac(1, 3)) * sqrt(3))) *
                      arctan((2 * x - pow(a, frac(1, 3))) / (pow(a, frac(1, 3)) * sqrt(3)))};
    case 1340:
      return {1 / ((pow(x, 3) + a) * x),
              (1 / (3 * a)) * (-ln(abs(pow(x, 3) + a)) + ln(pow(abs(x), 3)))};
    // The integrand is (1 / a) * (1 / x^2 - x / (x^3 + a)), so this is -1 / (a * x) less 1 / a
    // times entry 1339. The minus shows in the arctangent, but in the logarithm it has turned the
    // ratio upside down.
    case 1341:
      return {1 / ((pow(x, 3) + a) * pow(x, 2)),
              (1 / (6 * pow(a, frac(4, 3)))) *
                      ln(pow(x + root(a, 3), 2) /
                         (pow(x, 2) - pow(a, frac(1, 3)) * x + pow(a, frac(2, 3)))) -
                  (1 / (pow(a, frac(4, 3)) * sqrt(3))) *
                      arctan((2 * x - pow(a, frac(1, 3))) / (pow(a, frac(1, 3)) * sqrt(3))) -
                  1 / (a * x)};
    // Lowering the square leaves 2 / (3 * a) times entry 1338, so the factor 1 / 6 there becomes 2
    // / 18 = 1 / 9 here.
    case 1342:
      return {1 / pow(pow(x, 3) + a, 2),
              x / (3 * a * (pow(x, 3) + a)) +
                  (1 / (9 * pow(a, frac(5, 3)))) *
                      ln(pow(x + root(a, 3), 2) /
                         (pow(x, 2) - pow(a, frac(1, 3)) * x + pow(a, frac(2, 3)))) +
                  (2 / (3 * pow(a, frac(5, 3)) * sqrt(3))) *
                      arctan((2 * x - pow(a, frac(1, 3))) / (pow(a, frac(1, 3)) * sqrt(3)))};
    case 1343:
      return {x / pow(pow(x, 3) + a, 2),
              pow(x, 2) / (3 * a * (pow(x, 3) + a)) +
                  (1 / (18 * pow(a, frac(4, 3)))) *
                      ln((pow(x, 2) - pow(a, frac(1, 3)) * x + pow(a, frac(2, 3))) /
                         pow(x + root(a, 3), 2)) +
                  (1 / (3 * pow(a, frac(4, 3)) * sqrt(3))) *
                      arctan((2 * x - pow(a, frac(1, 3))) / (pow(a, frac(1, 3)) * sqrt(3)))};
    case 1344: return {pow(x, 2) / pow(pow(x, 3) + a, 2), -(1 / (3 * (pow(x, 3) + a)))};
    case 1345:
      return {1 / (pow(pow(x, 3) + a, 2) * x),
              (1 / (3 * pow(a, 2))) * ln(abs(pow(x, 3) / (pow(x, 3) + a))) +
                  1 / (3 * a * (pow(x, 3) + a))};
    // This is 1 / a times the difference of entries 1341 and 1343, which fixes the factors: 1 / 6
    // + 1 / 18 = 2 / 9 for the logarithm and 1 + 1 / 3 = 4 / 3 for the arctangent.
    case 1346:
      return {1 / (pow(pow(x, 3) + a, 2) * pow(x, 2)),
              (2 / (9 * pow(a, 2) * pow(a, frac(1, 3)))) *
                      ln(pow(x + pow(a, frac(1, 3)), 2) /
                         (pow(x, 2) - pow(a, frac(1, 3)) * x + pow(a, frac(2, 3)))) -
                  (4 / (3 * pow(a, 2) * pow(a, frac(1, 3)) * sqrt(3))) *
                      arctan((2 * x - pow(a, frac(1, 3))) / (pow(a, frac(1, 3)) * sqrt(3))) -
                  pow(x, 2) / (3 * pow(a, 2) * (pow(x, 3) + a)) - 1 / (pow(a, 2) * x)};
    // The general step divides by n - 2, so n = 2 has its own case, where the numerator is a third
    // of the denominator's derivative. With n = 5 the step gives x^3 / 3 and leaves the integral
    // for n = 2.
    case 1347:
      return {pow(x, n) / (pow(x, 3) + a),
              cases(when(n != 2,
                         pow(x, n - 2) / (n - 2) - a * integral(pow(x, n - 3) / (pow(x, 3) + a))),
                    when(n == 2, frac(1, 3) * ln(abs(pow(x, 3) + a))))};
    // 1 is written as ((x^3 + a) - x^3) / a, so each step takes 3 from n; n = 4 leaves the
    // integrand of 1340.
    case 1348:
      return {1 / ((pow(x, 3) + a) * pow(x, n)),
              -(1 / ((n - 1) * a * pow(x, n - 1))) -
                  (1 / a) * integral(1 / ((pow(x, 3) + a) * pow(x, n - 3)))};
    case 1349:
      return {pow(x, 3) / pow(pow(x, 2) - a, 2),
              frac(1, 2) * ln(abs(pow(x, 2) - a)) - a / (2 * (pow(x, 2) - a))};
    case 1350:
      return {1 / (pow(pow(x, 2) - a, 2) * pow(x, 2)),
              -((3 / (4 * pow(a, 2) * sqrt(a))) * ln(abs((x - sqrt(a)) / (x + sqrt(a))))) -
                  x / (2 * pow(a, 2) * (pow(x, 2) - a)) - 1 / (pow(a, 2) * x)};
    case 1351:
      return {pow(x, 2) / (pow(x, 2) - a),
              x + (sqrt(a) / 2) * ln(abs((x - sqrt(a)) / (x + sqrt(a))))};
    case 1352:
      return {pow(x, 3) / (pow(x, 2) - a), pow(x, 2) / 2 + (a / 2) * ln(abs(pow(x, 2) - a))};
    // The general form has b^2 - a^2 below the line, which is 0 for a = b. There the integrand is
    // (exp(2 * a * x) - 1) / 2, and the second case is its integral.
    case 1353:
      return {exp(a * x) * sinh(b * x),
              cases(when(a != b, b * exp(a * x) * cosh(b * x) / (-pow(a, 2) + pow(b, 2)) -
                                     a * exp(a * x) * sinh(b * x) / (-pow(a, 2) + pow(b, 2))),
                    when(1 > 0, exp(2 * a * x) / (4 * a) - frac(1, 2) * x))};
    // For a = b the integrand is (exp(2 * a * x) + 1) / 2, hence plus x / 2 where 1353 has a
    // minus.
    case 1354:
      return {exp(a * x) * cosh(b * x),
              cases(when(a != b, a * exp(a * x) * cosh(b * x) / (pow(a, 2) - pow(b, 2)) -
                                     b * exp(a * x) * sinh(b * x) / (pow(a, 2) - pow(b, 2))),
                    when(1 > 0, exp(2 * a * x) / (4 * a) + x / 2))};
    default: return {};
  }
}

}  // namespace integral_table

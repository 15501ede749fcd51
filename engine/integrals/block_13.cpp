// Integrals 1201 to 1300: one and two linear factors and their roots; quotients by x^2 + a.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Looks up one row of a table of antiderivatives by its number and builds that row afresh on each
// call, with no shared state. A row holds the integrand first, then its antiderivative without a
// constant of integration; the rows from 1261 to 1264 add a third value, a condition on the
// parameters. Many families give the general form in a*x + b and p*x + q, followed by versions
// with a, p or both set to 1, so a change to one form has to be carried through its siblings.
// Where no closed form is given, the antiderivative contains an integral() term of lower degree or
// simpler shape, which matches another row or the same one with a smaller exponent. A number
// outside 1201 to 1300 gives a value-initialized Entry.
Entry BuildIntegralRulesBlock13(int number) {
  switch (number) {
    // Substituting u = x + b turns the integrand into 1 - 3b/u + 3b^2/u^2 - b^3/u^3, which is
    // integrated term by term. With b = 1 and x = 1 that sum is 1 - 3/2 + 3/4 - 1/8 = 1/8, the
    // same as x^3/(x + b)^3.
    case 1201:
      return {
          pow(x, 3) / pow(x + b, 3),
          x - 3 * pow(b, 2) / (x + b) + pow(b, 3) / (2 * pow(x + b, 2)) - 3 * b * ln(abs(x + b))};
    // Partial fractions in 1/x and the first three powers of 1/(a*x + b). No factor a survives,
    // because each numerator a cancels against the 1/a from integrating a power of a*x + b. Every
    // term divides by b, so b must be nonzero.
    case 1202:
      return {1 / (pow(a * x + b, 3) * x), 1 / (pow(b, 2) * (a * x + b)) +
                                               1 / (2 * b * pow(a * x + b, 2)) -
                                               (1 / pow(b, 3)) * ln(abs((a * x + b) / x))};
    case 1203:
      return {1 / (pow(x + b, 3) * x), 1 / (pow(b, 2) * (x + b)) + 1 / (2 * b * pow(x + b, 2)) -
                                           (1 / pow(b, 3)) * ln(abs((x + b) / x))};
    // Setting b = 0 and a = 1 is a quick check: the bracket shrinks to 3x^2 and the result to
    // (2/5)*x^(5/2). Row 1205 is this one with a = 1.
    case 1204:
      return {pow(x, 2) / sqrt(a * x + b),
              (2 * (3 * pow(a, 2) * pow(x, 2) - 4 * a * b * x + 8 * pow(b, 2)) / (15 * pow(a, 3))) *
                  sqrt(a * x + b)};
    case 1205:
      return {pow(x, 2) / sqrt(x + b),
              (2 * (3 * pow(x, 2) - 4 * b * x + 8 * pow(b, 2)) / 15) * sqrt(x + b)};
    // Each use lowers m by one. At m = 0 the factor 2*m*b removes the remaining integral and
    // leaves (2/a)*sqrt(a*x + b). At m = 1 it gives 2(a*x - 2b)/(3a^2) times the root, which
    // agrees with row 1253 for p = 1, q = 0. The divisor 2*m + 1 rules out m = -1/2.
    case 1206:
      return {pow(x, m) / sqrt(a * x + b),
              (2 * pow(x, m) / ((2 * m + 1) * a)) * sqrt(a * x + b) -
                  (2 * m * b / ((2 * m + 1) * a)) * integral(pow(x, m - 1) / sqrt(a * x + b))};
    case 1207:
      return {pow(x, m) / sqrt(x + b),
              (2 * pow(x, m) / (2 * m + 1)) * sqrt(x + b) -
                  (2 * m * b / (2 * m + 1)) * integral(pow(x, m - 1) / sqrt(x + b))};
    // Here x is in the denominator, so the recursion lowers m towards 1 and has to stop there: m -
    // 1 and 2*m - 2 are both zero at m = 1. The last integral, 1/(x*sqrt(a*x + b)), is row 1258
    // with q = 0. For m = 2 the coefficient in front of it is a/(2b).
    case 1208:
      return {1 / (pow(x, m) * sqrt(a * x + b)),
              -(sqrt(a * x + b) / ((m - 1) * b * pow(x, m - 1))) -
                  ((2 * m - 3) * a / ((2 * m - 2) * b)) *
                      integral(1 / (pow(x, m - 1) * sqrt(a * x + b)))};
    case 1209:
      return {1 / (pow(x, m) * sqrt(x + b)),
              -(sqrt(x + b) / ((m - 1) * b * pow(x, m - 1))) -
                  ((2 * m - 3) / ((2 * m - 2) * b)) * integral(1 / (pow(x, m - 1) * sqrt(x + b)))};
    // The exponent is written frac(3, 2) because 3 / 2 between two C++ ints is 1, which would
    // silently turn the three-halves power into a first power. Elsewhere a plain slash is enough,
    // since at least one operand is not an int literal.
    case 1210:
      return {pow(x, m) * sqrt(a * x + b),
              (2 * pow(x, m) / ((2 * m + 3) * a)) * pow(a * x + b, frac(3, 2)) -
                  (2 * m * b / (a * (2 * m + 3))) * integral(pow(x, m - 1) * sqrt(a * x + b))};
    case 1211:
      return {pow(x, m) * sqrt(x + b),
              (2 * pow(x, m) / (2 * m + 3)) * pow(x + b, frac(3, 2)) -
                  (2 * m * b / (2 * m + 3)) * integral(pow(x, m - 1) * sqrt(x + b))};
    // Splits one factor a*x + b into a*x and b: the first part integrates directly and the second
    // leaves the same integrand with m lowered by 2. Odd m therefore passes through half powers
    // down to m = 1, where the remaining integral is 1/(x*sqrt(a*x + b)), while even m reaches b
    // times the integral of 1/x. The formula divides by m, so m = 0 is outside it.
    case 1212:
      return {pow(a * x + b, m / 2) / x,
              2 * (pow(a * x + b, m / 2) / m) + b * integral(pow(a * x + b, (m - 2) / 2) / x)};
    case 1213:
      return {pow(x + b, m / 2) / x,
              2 * (pow(x + b, m / 2) / m) + b * integral(pow(x + b, (m - 2) / 2) / x)};
    // Integration by parts removes the x^2 but keeps the power m/2, so the remaining integral is
    // exactly the integrand of row 1212, and evaluation continues there. It needs b nonzero.
    case 1214:
      return {pow(a * x + b, m / 2) / pow(x, 2),
              -(pow(a * x + b, (m + 2) / 2) / (b * x)) +
                  (m * a / (2 * b)) * integral(pow(a * x + b, m / 2) / x)};
    case 1215:
      return {pow(x + b, m / 2) / pow(x, 2), -(pow(x + b, (m + 2) / 2) / (b * x)) +
                                                 (m / (2 * b)) * integral(pow(x + b, m / 2) / x)};
    // The sign and size of b*p - a*q decide everything in the two-factor rows: it is zero exactly
    // when the factors are proportional and share a root. With a = 1, b = 2, p = 1, q = 1 it is 1
    // and the result is ln(|x + 1|/|x + 2|). With a = b = 1 and p = q = 2 the integrand is 1/(2(x
    // + 1)^2), so the second branch gives -1/(2(x + 1)); the first would divide by zero.
    case 1216:
      return {
          1 / ((a * x + b) * (p * x + q)),
          cases(when(b * p != a * q, (1 / (b * p - a * q)) * ln(abs(p * x + q) / abs(a * x + b))),
                when(b * p == a * q, -(1 / (p * (a * x + b)))))};
    case 1217:
      return {1 / ((x + b) * (p * x + q)),
              cases(when(b * p != q, (1 / (b * p - q)) * ln(abs(p * x + q) / abs(x + b))),
                    when(b * p == q, -(1 / (p * (x + b)))))};
    case 1218:
      return {1 / ((a * x + b) * (x + q)),
              cases(when(b != a * q, (1 / (b - a * q)) * ln(abs(x + q) / abs(a * x + b))),
                    when(b == a * q, -(1 / (a * x + b))))};
    case 1219:
      return {1 / ((x + b) * (x + q)),
              cases(when(b != q, (1 / (b - q)) * ln(abs(x + q) / abs(x + b))),
                    when(b == q, -(1 / (x + b))))};
    // The same split as row 1216, with each logarithm weighted by its own root: b/a for the first
    // factor and q/p for the second. For a = 1, b = 2, p = 1, q = 1 this is 2*ln|x + 2| - ln|x +
    // 1|. With proportional factors the integrand becomes (a/p)*x/(a*x + b)^2, hence the factor
    // 1/(a*p) there.
    case 1220:
      return {x / ((a * x + b) * (p * x + q)),
              cases(when(b * p != a * q, (1 / (b * p - a * q)) * ((b / a) * ln(abs(a * x + b)) -
                                                                  (q / p) * ln(abs(p * x + q)))),
                    when(b * p == a * q, (1 / (a * p)) * (ln(abs(a * x + b)) + b / (a * x + b))))};
    case 1221:
      return {x / ((x + b) * (x + q)),
              cases(when(b != q, (1 / (b - q)) * (b * ln(abs(x + b)) - q * ln(abs(x + q)))),
                    when(b == q, ln(abs(x + b)) + b / (x + b)))};
    case 1222:
      return {x / ((a * x + b) * (x + q)),
              cases(when(b != a * q,
                         (1 / (b - a * q)) * ((b / a) * ln(abs(a * x + b)) - q * ln(abs(x + q)))),
                    when(b == a * q, (1 / a) * (ln(abs(a * x + b)) + b / (a * x + b))))};
    case 1223:
      return {x / ((x + b) * (p * x + q)),
              cases(when(b * p != q,
                         (1 / (b * p - q)) * (b * ln(abs(x + b)) - (q / p) * ln(abs(p * x + q)))),
                    when(b * p == q, (1 / p) * (ln(abs(x + b)) + b / (x + b))))};
    // The squared factor adds a 1/(a*x + b) term, and the logarithm picks up a second division by
    // b*p - a*q. When the factors are proportional the integrand is a/(p*(a*x + b)^3), a pure
    // power, so no logarithm remains.
    case 1224:
      return {1 / (pow(a * x + b, 2) * (p * x + q)),
              cases(when(b * p != a * q,
                         (1 / (b * p - a * q)) *
                             (1 / (a * x + b) +
                              (p / (b * p - a * q)) * ln(abs(p * x + q) / abs(a * x + b)))),
                    when(b * p == a * q, -(1 / (2 * p * pow(a * x + b, 2)))))};
    case 1225:
      return {1 / (pow(x + b, 2) * (x + q)),
              cases(when(b != q, (1 / (b - q)) *
                                     (1 / (x + b) + (1 / (b - q)) * ln(abs(x + q) / abs(x + b)))),
                    when(b == q, -(1 / (2 * pow(x + b, 2)))))};
    // The logarithm's ratio is the other way up from row 1224, with the squared factor on top, so
    // that its coefficient q/(b*p - a*q)^2 carries a plus sign. Flipping the ratio without
    // changing the sign breaks the derivative. For q = 0 the logarithm vanishes, as it should once
    // x cancels.
    case 1226:
      return {x / (pow(a * x + b, 2) * (p * x + q)),
              cases(when(b * p != a * q,
                         (q / pow(b * p - a * q, 2)) * ln(abs(a * x + b) / abs(p * x + q)) -
                             b / (a * (b * p - a * q) * (a * x + b))),
                    when(b * p == a * q,
                         (1 / (a * p)) * (b / (2 * pow(a * x + b, 2)) - 1 / (a * x + b))))};
    case 1227:
      return {x / (pow(x + b, 2) * (p * x + q)),
              cases(when(b * p != q, (q / pow(b * p - q, 2)) * ln(abs(x + b) / abs(p * x + q)) -
                                         b / ((b * p - q) * (x + b))),
                    when(b * p == q, (1 / p) * (b / (2 * pow(x + b, 2)) - 1 / (x + b))))};
    case 1228:
      return {x / (pow(a * x + b, 2) * (x + q)),
              cases(when(b != a * q, (q / pow(b - a * q, 2)) * ln(abs(a * x + b) / abs(x + q)) -
                                         b / (a * (b - a * q) * (a * x + b))),
                    when(b == a * q, (1 / a) * (b / (2 * pow(a * x + b, 2)) - 1 / (a * x + b))))};
    case 1229:
      return {x / (pow(x + b, 2) * (x + q)),
              cases(when(b != q, (q / pow(b - q, 2)) * ln(abs(x + b) / abs(x + q)) -
                                     b / ((b - q) * (x + b))),
                    when(b == q, b / (2 * pow(x + b, 2)) - 1 / (x + b)))};
    // The two logarithms have different coefficients and cannot be merged into one ratio. For a =
    // 1, b = 2, p = 1, q = 1 the second coefficient b*(b*p - 2*a*q) is zero and the result is ln|x
    // + 1| + 4/(x + 2), whose derivative is x^2/((x + 2)^2*(x + 1)).
    case 1230:
      return {pow(x, 2) / (pow(a * x + b, 2) * (p * x + q)),
              cases(when(b * p != a * q,
                         (1 / pow(b * p - a * q, 2)) *
                                 ((pow(q, 2) / p) * ln(abs(p * x + q)) +
                                  (b * (b * p - 2 * a * q) / pow(a, 2)) * ln(abs(a * x + b))) +
                             pow(b, 2) / (pow(a, 2) * (b * p - a * q) * (a * x + b))),
                    when(b * p == a * q,
                         (1 / (pow(a, 2) * p)) * (ln(abs(a * x + b)) + 2 * b / (a * x + b) -
                                                  pow(b, 2) / (2 * pow(a * x + b, 2)))))};
    case 1231:
      return {
          pow(x, 2) / (pow(x + b, 2) * (p * x + q)),
          cases(when(b * p != q, (1 / pow(b * p - q, 2)) * ((pow(q, 2) / p) * ln(abs(p * x + q)) +
                                                            b * (b * p - 2 * q) * ln(abs(x + b))) +
                                     pow(b, 2) / ((b * p - q) * (x + b))),
                when(b * p == q, (1 / p) * (ln(abs(x + b)) + 2 * b / (x + b) -
                                            pow(b, 2) / (2 * pow(x + b, 2)))))};
    case 1232:
      return {pow(x, 2) / (pow(a * x + b, 2) * (x + q)),
              cases(when(b != a * q, (1 / pow(b - a * q, 2)) * (pow(q, 2) * ln(abs(x + q)) +
                                                                (b * (b - 2 * a * q) / pow(a, 2)) *
                                                                    ln(abs(a * x + b))) +
                                         pow(b, 2) / (pow(a, 2) * (b - a * q) * (a * x + b))),
                    when(b == a * q, (1 / pow(a, 2)) * (ln(abs(a * x + b)) + 2 * b / (a * x + b) -
                                                        pow(b, 2) / (2 * pow(a * x + b, 2)))))};
    case 1233:
      return {
          pow(x, 2) / (pow(x + b, 2) * (x + q)),
          cases(when(b != q, (1 / pow(b - q, 2)) * (pow(q, 2) * ln(abs(x + q)) +
                                                    b * (b - 2 * q) * ln(abs(x + b))) +
                                 pow(b, 2) / ((b - q) * (x + b))),
                when(b == q, ln(abs(x + b)) + 2 * b / (x + b) - pow(b, 2) / (2 * pow(x + b, 2))))};
    // Polynomial division gives a/p plus a remainder (b*p - a*q)/p over p*x + q; integrating the
    // remainder supplies the second p in pow(p, 2). If the factors are proportional the
    // logarithm's coefficient is zero and the constant a/p integrates to a*x/p, so no case split
    // is needed.
    case 1234:
      return {(a * x + b) / (p * x + q),
              a * x / p + ((b * p - a * q) / pow(p, 2)) * ln(abs(p * x + q))};
    case 1235: return {(a * x + b) / (x + q), a * x + (b - a * q) * ln(abs(x + q))};
    case 1236:
      return {(x + b) / (p * x + q), x / p + ((b * p - q) / pow(p, 2)) * ln(abs(p * x + q))};
    // Writes x as ((a*x + b) - b)/a, which leaves two plain powers to integrate. The divisors m +
    // 4 and m + 2 exclude m = -4 and m = -2, where one of those powers is 1/(a*x + b) and
    // integrates to a logarithm instead.
    case 1237:
      return {pow(a * x + b, m / 2) * x,
              (2 / pow(a, 2)) * (pow(a * x + b, (m + 4) / 2) / (m + 4) -
                                 b * pow(a * x + b, (m + 2) / 2) / (m + 2))};
    case 1238:
      return {pow(x + b, m / 2) * x,
              2 * (pow(x + b, (m + 4) / 2) / (m + 4) - b * pow(x + b, (m + 2) / 2) / (m + 2))};
    // The same substitution as row 1237 with x squared, so the binomial weights 1, -2b and b^2
    // appear along with a third divisor. The excluded values of m are -6, -4 and -2.
    case 1239:
      return {pow(a * x + b, m / 2) * pow(x, 2),
              (2 / pow(a, 3)) * (pow(a * x + b, (m + 6) / 2) / (m + 6) -
                                 2 * b * pow(a * x + b, (m + 4) / 2) / (m + 4) +
                                 pow(b, 2) * pow(a * x + b, (m + 2) / 2) / (m + 2))};
    case 1240:
      return {pow(x + b, m / 2) * pow(x, 2),
              2 * (pow(x + b, (m + 6) / 2) / (m + 6) - 2 * b * pow(x + b, (m + 4) / 2) / (m + 4) +
                   pow(b, 2) * pow(x + b, (m + 2) / 2) / (m + 2))};
    // Holds the same pair as row 1215, so both must be edited together. The same goes for 1245
    // with 1213, 1246 with 1212, and 1248 with 1214.
    case 1241:
      return {pow(x + b, m / 2) / pow(x, 2), -(pow(x + b, (m + 2) / 2) / (b * x)) +
                                                 (m / (2 * b)) * integral(pow(x + b, m / 2) / x)};
    // Substituting s = sqrt(x + b) gives 2/(s^2 - b). A positive b factors that into two real
    // roots and yields a logarithm; a negative b makes it a sum of squares and yields an
    // arctangent. Row 1243 repeats this pair.
    case 1242:
      return {1 / (sqrt(x + b) * x),
              cases(when(b > 0, (1 / sqrt(b)) *
                                    ln(abs((sqrt(x + b) - sqrt(b)) / (sqrt(x + b) + sqrt(b))))),
                    when(b <= 0, (2 / sqrt(abs(b))) * arctan(sqrt((x + b) / abs(b)))))};
    case 1243:
      return {1 / (sqrt(x + b) * x),
              cases(when(b > 0, (1 / sqrt(b)) *
                                    ln(abs((sqrt(x + b) - sqrt(b)) / (sqrt(x + b) + sqrt(b))))),
                    when(b <= 0, (2 / sqrt(abs(b))) * arctan(sqrt((x + b) / abs(b)))))};
    // Uses 1 = ((x + b) - x)/b to lower m by 2 on each pass. The direct term divides by m - 2, so
    // m = 2 has its own logarithmic result, and an even m starting above 2 ends there. An odd m
    // from 3 upwards ends at m = 1, which is row 1242.
    case 1244:
      return {1 / (pow(x + b, m / 2) * x),
              cases(when(m != 2, 2 / ((m - 2) * b * pow(x + b, (m - 2) / 2)) +
                                     (1 / b) * integral(1 / (x * pow(x + b, (m - 2) / 2)))),
                    when(m == 2, (1 / b) * ln(abs(x / (x + b)))))};
    case 1245:
      return {pow(x + b, m / 2) / x,
              2 * (pow(x + b, m / 2) / m) + b * integral(pow(x + b, (m - 2) / 2) / x)};
    case 1246:
      return {pow(a * x + b, m / 2) / x,
              2 * (pow(a * x + b, m / 2) / m) + b * integral(pow(a * x + b, (m - 2) / 2) / x)};
    // Differs from row 1244 only in the linear factor. No a appears in the coefficients, because
    // the a from splitting the numerator cancels the 1/a from integrating the power.
    case 1247:
      return {1 / (pow(a * x + b, m / 2) * x),
              cases(when(m != 2, 2 / ((m - 2) * b * pow(a * x + b, (m - 2) / 2)) +
                                     (1 / b) * integral(1 / (x * pow(a * x + b, (m - 2) / 2)))),
                    when(m == 2, (1 / b) * ln(abs(x / (a * x + b)))))};
    case 1248:
      return {pow(a * x + b, m / 2) / pow(x, 2),
              -(pow(a * x + b, (m + 2) / 2) / (b * x)) +
                  (m * a / (2 * b)) * integral(pow(a * x + b, m / 2) / x)};
    // With s = sqrt(a*x + b) the integrand becomes 2s^2/(p*s^2 - (b*p - a*q)), so the sign of
    // p*(b*p - a*q) picks logarithm or arctangent. Multiplying by p keeps the test right for
    // negative p. Zero can share the first branch: the coefficient is 0 and the logarithm's
    // argument is 1, leaving (2/p)*s. For a = p = 1, b = 0, q = 1 the product is -1 and the result
    // is 2*sqrt(x) - 2*arctan(sqrt(x)).
    case 1249:
      return {sqrt(a * x + b) / (p * x + q),
              cases(when(p * (b * p - a * q) >= 0,
                         (2 / p) * sqrt(a * x + b) +
                             (sqrt(p * (b * p - a * q)) / pow(p, 2)) *
                                 ln(abs((p * sqrt(a * x + b) - sqrt(p * (b * p - a * q))) /
                                        (p * sqrt(a * x + b) + sqrt(p * (b * p - a * q)))))),
                    when(p * (b * p - a * q) < 0,
                         (2 / p) * sqrt(a * x + b) -
                             (2 * sqrt(p * (a * q - b * p)) / pow(p, 2)) *
                                 arctan(p * sqrt(a * x + b) / sqrt(p * (a * q - b * p)))))};
    case 1250:
      return {
          sqrt(x + b) / (p * x + q),
          cases(
              when(p * (b * p - q) >= 0,
                   (2 / p) * sqrt(x + b) + (sqrt(p * (b * p - q)) / pow(p, 2)) *
                                               ln(abs((p * sqrt(x + b) - sqrt(p * (b * p - q))) /
                                                      (p * sqrt(x + b) + sqrt(p * (b * p - q)))))),
              when(p * (b * p - q) < 0,
                   (2 / p) * sqrt(x + b) - (2 * sqrt(p * (q - b * p)) / pow(p, 2)) *
                                               arctan(p * sqrt(x + b) / sqrt(p * (q - b * p)))))};
    // Row 1249 with p = 1, where the test p*(b*p - a*q) >= 0 reduces to comparing b with a*q.
    case 1251:
      return {sqrt(a * x + b) / (x + q),
              cases(when(b >= a * q,
                         2 * sqrt(a * x + b) +
                             sqrt(b - a * q) * ln(abs((sqrt(a * x + b) - sqrt(b - a * q)) /
                                                      (sqrt(a * x + b) + sqrt(b - a * q))))),
                    when(b < a * q,
                         2 * sqrt(a * x + b) -
                             2 * sqrt(a * q - b) * arctan(sqrt(a * x + b) / sqrt(a * q - b))))};
    case 1252:
      return {
          sqrt(x + b) / (x + q),
          cases(
              when(b >= q, 2 * sqrt(x + b) + sqrt(b - q) * ln(abs((sqrt(x + b) - sqrt(b - q)) /
                                                                  (sqrt(x + b) + sqrt(b - q))))),
              when(b < q, 2 * sqrt(x + b) - 2 * sqrt(q - b) * arctan(sqrt(x + b) / sqrt(q - b))))};
    // Linear in x times the root, found by matching coefficients; the 3*a*q - 2*b*p part makes the
    // constant terms agree after differentiation. For q = 0 and p = 1 it equals the first step of
    // row 1206 fully worked out.
    case 1253:
      return {(p * x + q) / sqrt(a * x + b),
              (2 * (a * p * x + 3 * a * q - 2 * b * p) / (3 * pow(a, 2))) * sqrt(a * x + b)};
    case 1254:
      return {(x + q) / sqrt(a * x + b),
              (2 * (a * x + 3 * a * q - 2 * b) / (3 * pow(a, 2))) * sqrt(a * x + b)};
    case 1255:
      return {(p * x + q) / sqrt(x + b), (2 * (p * x + 3 * q - 2 * b * p) / 3) * sqrt(x + b)};
    case 1256: return {(x + q) / sqrt(x + b), (2 * (x + 3 * q - 2 * b) / 3) * sqrt(x + b)};
    // Unlike row 1249, the zero case must be separated first, because both inner results divide by
    // a square root of p*(b*p - a*q) or its negative. There the integrand is a/(p*(a*x +
    // b)^(3/2)), giving -2/(p*sqrt(a*x + b)). The inner tests can then be strict, and the three
    // conditions do not overlap.
    case 1257:
      return {
          1 / ((p * x + q) * sqrt(a * x + b)),
          cases(when(b * p == a * q, -(2 / (p * sqrt(a * x + b)))),
                when(b * p != a * q,
                     cases(when(p * (b * p - a * q) > 0,
                                (1 / sqrt(p * (b * p - a * q))) *
                                    ln(abs((p * sqrt(a * x + b) - sqrt(p * (b * p - a * q))) /
                                           (p * sqrt(a * x + b) + sqrt(p * (b * p - a * q)))))),
                           when(p * (b * p - a * q) < 0,
                                (2 / sqrt(p * (a * q - b * p))) *
                                    arctan(p * sqrt(a * x + b) / sqrt(p * (a * q - b * p)))))))};
    case 1258:
      return {1 / ((x + q) * sqrt(a * x + b)),
              cases(when(b == a * q, -(2 / sqrt(a * x + b))),
                    when(b != a * q,
                         cases(when(b > a * q, (1 / sqrt(b - a * q)) *
                                                   ln(abs((sqrt(a * x + b) - sqrt(b - a * q)) /
                                                          (sqrt(a * x + b) + sqrt(b - a * q))))),
                               when(b < a * q, (2 / sqrt(a * q - b)) *
                                                   arctan(sqrt(a * x + b) / sqrt(a * q - b))))))};
    case 1259:
      return {1 / ((p * x + q) * sqrt(x + b)),
              cases(when(b * p == q, -(2 / (p * sqrt(x + b)))),
                    when(b * p != q,
                         cases(when(p * (b * p - q) > 0,
                                    (1 / sqrt(p * (b * p - q))) *
                                        ln(abs((p * sqrt(x + b) - sqrt(p * (b * p - q))) /
                                               (p * sqrt(x + b) + sqrt(p * (b * p - q)))))),
                               when(p * (b * p - q) < 0,
                                    (2 / sqrt(p * (q - b * p))) *
                                        arctan(p * sqrt(x + b) / sqrt(p * (q - b * p)))))))};
    case 1260:
      return {
          1 / ((x + q) * sqrt(x + b)),
          cases(when(b == q, -(2 / sqrt(x + b))),
                when(b != q,
                     cases(when(b > q, (1 / sqrt(b - q)) * ln(abs((sqrt(x + b) - sqrt(b - q)) /
                                                                  (sqrt(x + b) + sqrt(b - q))))),
                           when(b < q, (2 / sqrt(q - b)) * arctan(sqrt(x + b) / sqrt(q - b))))))};
    // The condition a*q != b*p excludes proportional factors, whose product is a perfect square up
    // to a constant. The logarithm can then collapse: with a = b = p = q = 1 and x = -2 its
    // argument is 2*1 - 4 + 1 + 1 = 0. The minus sign before the arctangent is needed because
    // 2*a*p*x falls as x grows when a*p is negative.
    case 1261:
      return {1 / sqrt((a * x + b) * (p * x + q)),
              cases(when(a * p > 0, (1 / sqrt(a * p)) *
                                        ln(abs(2 * sqrt(a * p) * sqrt((a * x + b) * (p * x + q)) +
                                               2 * a * p * x + a * q + b * p))),
                    when(a * p <= 0, -((1 / sqrt(-(a * p))) *
                                       arctan((2 * a * p * x + a * q + b * p) /
                                              (2 * sqrt(-(a * p * (a * x + b) * (p * x + q)))))))),
              a * q != b * p};
    // For positive p the real integrand needs both factors to have the same sign. The quotient (x
    // + b)/|x + b| is that sign: when both are negative, the absolute values inside the roots
    // reverse the derivative and this factor turns it back.
    case 1262:
      return {
          1 / sqrt((x + b) * (p * x + q)),
          cases(when(p > 0, (2 * (x + b) / (sqrt(p) * abs(x + b))) *
                                ln(sqrt(abs(p * x + q)) + sqrt(abs(p * (x + b))))),
                when(p <= 0, -((1 / sqrt(-p)) * arctan((2 * p * x + b * p + q) /
                                                       (2 * sqrt(-(p * (x + b) * (p * x + q)))))))),
          q != b * p};
    // The mirror of row 1262: the factor with unit slope is now x + q, so that is the one
    // supplying the sign.
    case 1263:
      return {1 / sqrt((a * x + b) * (x + q)),
              cases(when(a > 0, (2 * (x + q) / (sqrt(a) * abs(x + q))) *
                                    ln(sqrt(abs(a * x + b)) + sqrt(abs(a * (x + q))))),
                    when(a <= 0,
                         -((1 / sqrt(abs(a))) * arctan((2 * a * x + a * q + b) /
                                                       (2 * sqrt(-(a * (a * x + b) * (x + q)))))))),
              a * q != b};
    case 1264:
      return {1 / sqrt((x + b) * (x + q)), ln(abs(2 * sqrt((x + b) * (x + q)) + 2 * x + b + q)),
              q != b};
    // The derivative of the root of the product gives x plus a constant over that root; the second
    // term removes the constant and hands over to row 1261. Rows 1266 to 1268 hand over to 1262,
    // 1263 and 1264 in the same way.
    case 1265:
      return {x / sqrt((a * x + b) * (p * x + q)),
              sqrt((a * x + b) * (p * x + q)) / (a * p) -
                  ((a * q + b * p) / (2 * a * p)) * integral(1 / sqrt((a * x + b) * (p * x + q)))};
    case 1266:
      return {x / sqrt((x + b) * (p * x + q)),
              sqrt((x + b) * (p * x + q)) / p -
                  ((q + b * p) / (2 * p)) * integral(1 / sqrt((x + b) * (p * x + q)))};
    case 1267:
      return {x / sqrt((a * x + b) * (x + q)),
              sqrt((a * x + b) * (x + q)) / a -
                  ((a * q + b) / (2 * a)) * integral(1 / sqrt((a * x + b) * (x + q)))};
    case 1268:
      return {x / sqrt((x + b) * (x + q)),
              sqrt((x + b) * (x + q)) - ((q + b) / 2) * integral(1 / sqrt((x + b) * (x + q)))};
    // The result is a multiple of sqrt((c*x + d)/(a*x + b)), written as the root of the product
    // over a*x + b so that its sign stays right when both factors are negative. This group names
    // the second factor c*x + d, so the test is b*c against a*d, not b*p against a*q.
    case 1269:
      return {1 / ((a * x + b) * sqrt((a * x + b) * (c * x + d))),
              cases(when(b * c != a * d,
                         2 * sqrt((a * x + b) * (c * x + d)) / ((b * c - a * d) * (a * x + b))),
                    when(b * c == a * d, -(1 / (a * sqrt((a * x + b) * (c * x + d))))))};
    case 1270:
      return {1 / ((x + b) * sqrt((x + b) * (c * x + d))),
              cases(when(b * c != d, 2 * sqrt((x + b) * (c * x + d)) / ((b * c - d) * (x + b))),
                    when(b * c == d, -(1 / sqrt((x + b) * (c * x + d)))))};
    case 1271:
      return {1 / ((a * x + b) * sqrt((a * x + b) * (x + d))),
              cases(when(b != a * d, 2 * sqrt((a * x + b) * (x + d)) / ((b - a * d) * (a * x + b))),
                    when(b == a * d, -(1 / (a * sqrt((a * x + b) * (x + d))))))};
    case 1272:
      return {1 / ((x + b) * sqrt((x + b) * (x + d))),
              cases(when(b != d, 2 * sqrt((x + b) * (x + d)) / ((b - d) * (x + b))),
                    when(b == d, -(1 / sqrt((x + b) * (x + d)))))};
    // Rewrites the root of a quotient as sqrt(product)/|a*x + b|. The leading quotient is the sign
    // of a*x + b and restores what the absolute value dropped. The rest is (p*x +
    // q)/sqrt(product), integrated by combining rows 1265 and 1261. Dropping the sign factor would
    // negate the result wherever a*x + b is negative.
    case 1273:
      return {sqrt((p * x + q) / (a * x + b)),
              ((a * x + b) / abs(a * x + b)) *
                  (sqrt((a * x + b) * (p * x + q)) / a +
                   ((a * q - b * p) / (2 * a)) * integral(1 / sqrt((a * x + b) * (p * x + q))))};
    case 1274:
      return {sqrt((x + q) / (a * x + b)),
              ((a * x + b) / abs(a * x + b)) *
                  (sqrt((a * x + b) * (x + q)) / a +
                   ((a * q - b) / (2 * a)) * integral(1 / sqrt((a * x + b) * (x + q))))};
    case 1275:
      return {
          sqrt((p * x + q) / (x + b)),
          ((x + b) / abs(x + b)) * (sqrt((x + b) * (p * x + q)) +
                                    ((q - b * p) / 2) * integral(1 / sqrt((x + b) * (p * x + q))))};
    case 1276:
      return {sqrt((x + q) / (x + b)),
              ((x + b) / abs(x + b)) * (sqrt((x + b) * (x + q)) +
                                        ((q - b) / 2) * integral(1 / sqrt((x + b) * (x + q))))};
    // Repeats the pair of row 1202, as 1278 does that of 1203; keep each pair identical.
    case 1277:
      return {1 / (pow(a * x + b, 3) * x), 1 / (pow(b, 2) * (a * x + b)) +
                                               1 / (2 * b * pow(a * x + b, 2)) -
                                               (1 / pow(b, 3)) * ln(abs((a * x + b) / x))};
    case 1278:
      return {1 / (pow(x + b, 3) * x), 1 / (pow(b, 2) * (x + b)) + 1 / (2 * b * pow(x + b, 2)) -
                                           (1 / pow(b, 3)) * ln(abs((x + b) / x))};
    // The arctangent is real for a > 0. The logarithmic counterpart, for x^2 - a, is row 1296.
    case 1279: return {1 / (a + pow(x, 2)), (1 / sqrt(a)) * arctan(x / sqrt(a))};
    case 1280: return {pow(x, 2) / (pow(x, 2) + a), x - sqrt(a) * arctan(x / sqrt(a))};
    case 1281:
      return {pow(x, 3) / (a + pow(x, 2)), pow(x, 2) / 2 - (a / 2) * ln(abs(pow(x, 2) + a))};
    case 1282:
      return {1 / ((pow(x, 2) + a) * x), (1 / (2 * a)) * ln(pow(x, 2) / abs(pow(x, 2) + a))};
    case 1283:
      return {1 / ((pow(x, 2) + a) * pow(x, 2)),
              -(1 / (a * x)) - (1 / (a * sqrt(a))) * arctan(x / sqrt(a))};
    // Splits off 1/(a*x^3) and subtracts 1/a times the integrand of row 1282, so the logarithm's
    // ratio is inverted compared with that row.
    case 1284:
      return {1 / ((pow(x, 2) + a) * pow(x, 3)),
              (1 / (2 * pow(a, 2))) * ln(abs(pow(x, 2) + a) / pow(x, 2)) - 1 / (2 * a * pow(x, 2))};
    // One reduction step down to 1/(x^2 + a), then a split on the sign of a. In the negative
    // branch the coefficient keeps the signed a in 4*a while only the root takes abs(a). For a =
    // -1 the result is -x/(2(x^2 - 1)) - (1/4)*ln|(x - 1)/(x + 1)|, whose derivative at x = 0 is
    // 1/2 + 1/2 = 1, as required.
    case 1285:
      return {1 / pow(pow(x, 2) + a, 2),
              cases(when(a > 0, x / (2 * a * (pow(x, 2) + a)) +
                                    (1 / (2 * a * sqrt(a))) * arctan(x / sqrt(a))),
                    when(a < 0, x / (2 * a * (pow(x, 2) + a)) +
                                    (1 / (4 * a * sqrt(abs(a)))) *
                                        ln(abs((x - sqrt(abs(a))) / (x + sqrt(abs(a)))))))};
    case 1286: return {x / pow(pow(x, 2) + a, 2), -(1 / (2 * (pow(x, 2) + a)))};
    case 1287:
      return {pow(x, 2) / pow(pow(x, 2) + a, 2),
              (1 / (2 * sqrt(a))) * arctan(x / sqrt(a)) - x / (2 * (pow(x, 2) + a))};
    // Uses frac(1, 2) because 1 / 2 in C++ is integer division and equals 0, which would erase the
    // logarithm.
    case 1288:
      return {pow(x, 3) / pow(pow(x, 2) + a, 2),
              frac(1, 2) * ln(abs(pow(x, 2) + a)) + a / (2 * (pow(x, 2) + a))};
    case 1289:
      return {1 / (pow(pow(x, 2) + a, 2) * x),
              (1 / (2 * pow(a, 2))) * ln(pow(x, 2) / abs(pow(x, 2) + a)) +
                  1 / (2 * a * (pow(x, 2) + a))};
    // The 3 collects one full and one half contribution of the integral of 1/(x^2 + a), giving
    // 3/(2a^2). The negative branch replaces that integral with its logarithmic form, whose own
    // 1/(2*sqrt(|a|)) turns the 2 into a 4.
    case 1290:
      return {1 / (pow(pow(x, 2) + a, 2) * pow(x, 2)),
              cases(when(a > 0, -(1 / (pow(a, 2) * x)) - x / (2 * pow(a, 2) * (pow(x, 2) + a)) -
                                    (3 / (2 * pow(a, 2) * sqrt(a))) * arctan(x / sqrt(a))),
                    when(a < 0, -(1 / (pow(a, 2) * x)) - x / (2 * pow(a, 2) * (pow(x, 2) + a)) -
                                    (3 / (4 * pow(a, 2) * sqrt(abs(a)))) *
                                        ln(abs((x - sqrt(abs(a))) / (x + sqrt(abs(a)))))))};
    case 1291:
      return {1 / (pow(pow(x, 2) + a, 2) * pow(x, 3)),
              (1 / pow(a, 3)) * ln(abs(pow(x, 2) + a) / pow(x, 2)) -
                  1 / (2 * pow(a, 2) * (pow(x, 2) + a)) - 1 / (2 * pow(a, 2) * pow(x, 2))};
    // Lowers n by one on each pass and stops at n = 1, where both divisors are zero; row 1279
    // takes over there. For n = 2 the coefficient is 1/(2a), which reproduces row 1285.
    case 1292:
      return {1 / pow(pow(x, 2) + a, n),
              x / (2 * (n - 1) * a * pow(pow(x, 2) + a, n - 1)) +
                  ((2 * n - 3) / ((2 * n - 2) * a)) * integral(1 / pow(pow(x, 2) + a, n - 1))};
    case 1293: return {x / pow(pow(x, 2) + a, n), -(1 / (2 * (n - 1) * pow(pow(x, 2) + a, n - 1)))};
    // Also stops at n = 1, handing over to row 1282. One step from n = 2 gives exactly row 1289.
    case 1294:
      return {1 / (pow(pow(x, 2) + a, n) * x),
              1 / (2 * (n - 1) * a * pow(pow(x, 2) + a, n - 1)) +
                  (1 / a) * integral(1 / (pow(pow(x, 2) + a, n - 1) * x))};
    // Replaces x^2 by (x^2 + a) - a, so the first integral lowers both m and n while the second
    // lowers only m. For m = 3, n = 2 these become the integrals of x/(x^2 + a) and x/(x^2 + a)^2,
    // which add up to row 1288.
    case 1295:
      return {pow(x, m) / pow(pow(x, 2) + a, n),
              integral(pow(x, m - 2) / pow(pow(x, 2) + a, n - 1)) -
                  a * integral(pow(x, m - 2) / pow(pow(x, 2) + a, n))};
    case 1296:
      return {1 / (pow(x, 2) - a), (1 / (2 * sqrt(a))) * ln(abs((x - sqrt(a)) / (x + sqrt(a))))};
    // Row 1284 with a replaced by -a: the a^2 coefficient is unchanged and only the last term
    // changes sign.
    case 1297:
      return {1 / ((pow(x, 2) - a) * pow(x, 3)),
              (1 / (2 * pow(a, 2))) * ln(abs(pow(x, 2) - a) / pow(x, 2)) + 1 / (2 * a * pow(x, 2))};
    case 1298: return {x / pow(pow(x, 2) - a, 2), -(1 / (2 * (pow(x, 2) - a)))};
    case 1299:
      return {1 / (pow(pow(x, 2) - a, 2) * x),
              (1 / (2 * pow(a, 2))) * ln(pow(x, 2) / abs(pow(x, 2) - a)) -
                  1 / (2 * a * (pow(x, 2) - a))};
    // Row 1291 with a replaced by -a. The odd power a^3 changes sign, which is absorbed by
    // inverting the logarithm's ratio, while the two terms with a^2 keep their minus signs.
    case 1300:
      return {1 / (pow(pow(x, 2) - a, 2) * pow(x, 3)),
              (1 / pow(a, 3)) * ln(pow(x, 2) / abs(pow(x, 2) - a)) -
                  1 / (2 * pow(a, 2) * (pow(x, 2) - a)) - 1 / (2 * pow(a, 2) * pow(x, 2))};
    default: return {};
  }
}

}  // namespace integral_table

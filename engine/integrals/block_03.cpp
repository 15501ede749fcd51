// Integrals 201 to 300: quadratics under roots, x^n + a, a - x^2, sine and cosine.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Maps a rule number to one integral pair: the integrand first, an antiderivative in x second and,
// for some quadratics under a root, a condition on the coefficients third. The switch builds just
// the selected Entry, keeps no state between calls, and returns an empty-braced Entry for a number
// that has no case. Some results are closed forms; others still hold integral(...) terms, in
// several cases with the integrand of a neighbouring entry, so a reduction and its target have to
// agree in shape. Many formulas recur with a coefficient fixed at 1 or its sign flipped, so a
// change to one form usually has to be carried to its siblings.
Entry BuildIntegralRulesBlock3(int number) {
  switch (number) {
    // Reduction from c = R - x * (a * x + b), where R is the quadratic: dividing by R^2 * x leaves
    // integrals of 1 / R^2 and 1 / (R * x). Here b is -1, which is why the middle factor reads
    // -(-1 / (2 * c)) and acts as a plus. Every term divides by c, so c must be nonzero.
    case 201:
      return {1 / (pow(a * pow(x, 2) - x + c, 2) * x),
              1 / (2 * c * (a * pow(x, 2) - x + c)) -
                  (-1 / (2 * c)) * integral(1 / pow(a * pow(x, 2) - x + c, 2)) +
                  (1 / c) * integral(1 / ((a * pow(x, 2) - x + c) * x))};
    case 202:
      return {1 / (pow(pow(x, 2) + b * x + c, 2) * x),
              1 / (2 * c * (pow(x, 2) + b * x + c)) -
                  (b / (2 * c)) * integral(1 / pow(pow(x, 2) + b * x + c, 2)) +
                  (1 / c) * integral(1 / ((pow(x, 2) + b * x + c) * x))};
    // Case 202 with b replaced by -b. The substitution stays visible as two minus signs, whereas
    // case 205 folds them into a plus; both spellings have the same value, so changing one sign
    // alone breaks the entry.
    case 203:
      return {1 / (pow(pow(x, 2) - b * x + c, 2) * x),
              1 / (2 * c * (pow(x, 2) - b * x + c)) -
                  (-b / (2 * c)) * integral(1 / pow(pow(x, 2) - b * x + c, 2)) +
                  (1 / c) * integral(1 / ((pow(x, 2) - b * x + c) * x))};
    case 204:
      return {1 / (pow(pow(x, 2) + x + c, 2) * x),
              1 / (2 * c * (pow(x, 2) + x + c)) -
                  (1 / (2 * c)) * integral(1 / pow(pow(x, 2) + x + c, 2)) +
                  (1 / c) * integral(1 / ((pow(x, 2) + x + c) * x))};
    case 205:
      return {1 / (pow(pow(x, 2) - x + c, 2) * x),
              1 / (2 * c * (pow(x, 2) - x + c)) +
                  (1 / (2 * c)) * integral(1 / pow(pow(x, 2) - x + c, 2)) +
                  (1 / c) * integral(1 / ((pow(x, 2) - x + c) * x))};
    // The derivative of the logarithm's argument is the argument itself times sqrt(a) / sqrt(R), R
    // being the quadratic, so the factor 1 / sqrt(a) cancels. The condition rules out perfect
    // squares: with a = 1, b = 2, c = 1, R is (x + 1)^2 and for x < -1 the argument collapses to
    // 0.
    case 206:
      return {
          1 / sqrt(a * pow(x, 2) + b * x + c),
          (1 / sqrt(a)) * ln(abs(2 * sqrt(a) * sqrt(a * pow(x, 2) + b * x + c) + 2 * a * x + b)),
          pow(b, 2) != 4 * a * c};
    // Writes x as (R' - b) / (2 * a): the R' part integrates to sqrt(R) / a and the rest is a
    // multiple of case 206. The entries up to case 221 with x on top repeat this with b set to -b,
    // 1 or -1.
    case 207:
      return {x / sqrt(a * pow(x, 2) + b * x + c),
              sqrt(a * pow(x, 2) + b * x + c) / a -
                  (b / (2 * a)) * integral(1 / sqrt(a * pow(x, 2) + b * x + c))};
    case 208:
      return {
          1 / sqrt(a * pow(x, 2) - b * x + c),
          (1 / sqrt(a)) * ln(abs(2 * sqrt(a) * sqrt(a * pow(x, 2) - b * x + c) + 2 * a * x - b)),
          pow(b, 2) != 4 * a * c};
    case 209:
      return {x / sqrt(a * pow(x, 2) - b * x + c),
              sqrt(a * pow(x, 2) - b * x + c) / a -
                  (-b / (2 * a)) * integral(1 / sqrt(a * pow(x, 2) - b * x + c))};
    // With a equal to 1 the factor 1 / sqrt(a) drops out and the perfect-square test shortens to
    // b^2 != 4 * c. So b = 4, c = 4 is excluded as (x + 2)^2, while b = 2, c = 5 is accepted.
    case 210:
      return {1 / sqrt(pow(x, 2) + b * x + c), ln(abs(2 * sqrt(pow(x, 2) + b * x + c) + 2 * x + b)),
              pow(b, 2) != 4 * c};
    case 211:
      return {x / sqrt(pow(x, 2) + b * x + c),
              sqrt(pow(x, 2) + b * x + c) - (b / 2) * integral(1 / sqrt(pow(x, 2) + b * x + c))};
    case 212:
      return {1 / sqrt(pow(x, 2) - b * x + c), ln(abs(2 * sqrt(pow(x, 2) - b * x + c) + 2 * x - b)),
              pow(b, 2) != 4 * c};
    case 213:
      return {x / sqrt(pow(x, 2) - b * x + c),
              sqrt(pow(x, 2) - b * x + c) + (b / 2) * integral(1 / sqrt(pow(x, 2) - b * x + c))};
    case 214:
      return {1 / sqrt(a * pow(x, 2) + x + c),
              (1 / sqrt(a)) * ln(abs(2 * sqrt(a) * sqrt(a * pow(x, 2) + x + c) + 2 * a * x + 1)),
              1 != 4 * a * c};
    case 215:
      return {x / sqrt(a * pow(x, 2) + x + c),
              sqrt(a * pow(x, 2) + x + c) / a -
                  (1 / (2 * a)) * integral(1 / sqrt(a * pow(x, 2) + x + c))};
    case 216:
      return {1 / sqrt(a * pow(x, 2) - x + c),
              (1 / sqrt(a)) * ln(abs(2 * sqrt(a) * sqrt(a * pow(x, 2) - x + c) + 2 * a * x - 1)),
              1 != 4 * a * c};
    case 217:
      return {x / sqrt(a * pow(x, 2) - x + c),
              sqrt(a * pow(x, 2) - x + c) / a +
                  (1 / (2 * a)) * integral(1 / sqrt(a * pow(x, 2) - x + c))};
    case 218:
      return {1 / sqrt(pow(x, 2) + x + c), ln(abs(2 * sqrt(pow(x, 2) + x + c) + 2 * x + 1)),
              1 != 4 * c};
    // The half has to be frac(1, 2): a plain 1 / 2 between integer literals is integer division
    // and gives 0, which would drop the integral term without any error. In case 211, b / 2 is not
    // a quotient of two literals.
    case 219:
      return {x / sqrt(pow(x, 2) + x + c),
              sqrt(pow(x, 2) + x + c) - frac(1, 2) * integral(1 / sqrt(pow(x, 2) + x + c))};
    case 220:
      return {1 / sqrt(pow(x, 2) - x + c), ln(abs(2 * sqrt(pow(x, 2) - x + c) + 2 * x - 1)),
              1 != 4 * c};
    case 221:
      return {x / sqrt(pow(x, 2) - x + c),
              sqrt(pow(x, 2) - x + c) + frac(1, 2) * integral(1 / sqrt(pow(x, 2) - x + c))};
    // The sign of a decides how the quartic factors, with k = |a|^(1/4) in both branches. For a >
    // 0 it splits into x^2 + k * x * sqrt(2) + k^2 and its mirror image; for a < 0 into x^2 - k^2
    // and x^2 + k^2. With a = -16, k is 2 and the result is ln|(x - 2) / (x + 2)| / 32 - arctan(x
    // / 2) / 16.
    case 222:
      return {
          1 / (pow(x, 4) + a),
          cases(
              when(a > 0, (1 / (4 * pow(abs(a), frac(3, 4)) * sqrt(2))) *
                                  ln(abs((pow(x, 2) + pow(abs(a), frac(1, 4)) * x * sqrt(2) +
                                          pow(abs(a), frac(1, 2))) /
                                         (pow(x, 2) - pow(abs(a), frac(1, 4)) * x * sqrt(2) +
                                          pow(abs(a), frac(1, 2))))) -
                              (1 / (2 * pow(abs(a), frac(3, 4)) * sqrt(2))) *
                                  (arctan(1 - x * sqrt(2) / pow(abs(a), frac(1, 4))) -
                                   arctan(1 + x * sqrt(2) / pow(abs(a), frac(1, 4))))),
              when(a < 0,
                   (1 / (4 * pow(abs(a), frac(3, 4)))) *
                           ln(abs((x - pow(abs(a), frac(1, 4))) / (x + pow(abs(a), frac(1, 4))))) -
                       (1 / (2 * pow(abs(a), frac(3, 4)))) * arctan(x / pow(abs(a), frac(1, 4)))))};
    // Same factoring as case 222, but x^2 on top lowers the divisor from k^3 to k, inverts the
    // quotient for a > 0 and adds the arctangent for a < 0. With a = -16 the weights become 1/8
    // and 1/4. The first logarithm needs no abs because both of its quadratics have the negative
    // discriminant -2 * k^2.
    case 223:
      return {
          pow(x, 2) / (pow(x, 4) + a),
          cases(
              when(a > 0, (1 / (4 * pow(abs(a), frac(1, 4)) * sqrt(2))) *
                                  ln((pow(x, 2) - pow(abs(a), frac(1, 4)) * x * sqrt(2) +
                                      pow(abs(a), frac(1, 2))) /
                                     (pow(x, 2) + pow(abs(a), frac(1, 4)) * x * sqrt(2) +
                                      pow(abs(a), frac(1, 2)))) +
                              (1 / (2 * pow(abs(a), frac(1, 4)) * sqrt(2))) *
                                  (arctan(1 + x * sqrt(2) / pow(abs(a), frac(1, 4))) -
                                   arctan(1 - x * sqrt(2) / pow(abs(a), frac(1, 4))))),
              when(a < 0,
                   (1 / (4 * pow(abs(a), frac(1, 4)))) *
                           ln(abs((x - pow(abs(a), frac(1, 4))) / (x + pow(abs(a), frac(1, 4))))) +
                       (1 / (2 * pow(abs(a), frac(1, 4)))) * arctan(x / pow(abs(a), frac(1, 4)))))};
    // Substituting u = x^2 leaves half the integral of 1 / (u^2 + a). For a = 9 that gives
    // arctan(x^2 / 3) / 6, for a = -9 it gives ln(|x^2 - 3| / (x^2 + 3)) / 12. The abs covers the
    // numerator alone, since the denominator is positive.
    case 224:
      return {
          x / (pow(x, 4) + a),
          cases(when(a > 0, (1 / (2 * sqrt(abs(a)))) * arctan(pow(x, 2) / pow(abs(a), frac(1, 2)))),
                when(a < 0, (1 / (4 * pow(abs(a), frac(1, 2)))) *
                                ln(abs(pow(x, 2) - pow(abs(a), frac(1, 2))) /
                                   (pow(x, 2) + pow(abs(a), frac(1, 2))))))};
    // Both branches are the same function: for negative a, 1 / (n * a) is -1 / (n * |a|), and
    // inverting the quotient inside the logarithm absorbs the minus. Each divides by n, so n must
    // not be 0.
    case 225:
      return {1 / ((pow(x, n) + a) * x),
              cases(when(a > 0, (1 / (n * a)) * ln(pow(x, n) / (pow(x, n) + a))),
                    when(a < 0, (1 / (n * abs(a))) * ln((pow(x, n) + a) / pow(x, n))))};
    // With u = sqrt(x^n + a) the integral becomes 2 / n times that of 1 / (u^2 - a): a logarithm
    // for positive a, an arctangent for negative a, written here as an arccos. Its argument cannot
    // exceed 1 where x^n + a >= 0, so it stays in the domain.
    case 226:
      return {1 / (sqrt(pow(x, n) + a) * x),
              cases(when(a > 0, (1 / (n * sqrt(a))) * ln((sqrt(pow(x, n) + a) - sqrt(a)) /
                                                         (sqrt(pow(x, n) + a) + sqrt(a)))),
                    when(a < 0, (2 / (sqrt(abs(a)) * n)) * arccos(sqrt(abs(a) / pow(x, n)))))};
    // Dividing through by cos^2 and setting u = tan(a * x) leaves 1 / (b * u^2 - c). The opposite
    // signs give real linear factors and so a logarithm. With a = 1, b = 4, c = 9 the result is
    // ln|(2 * tan(x) - 3) / (2 * tan(x) + 3)| / 12.
    case 227:
      return {1 / (-(c * pow(cos(a * x), 2)) + b * pow(sin(a * x), 2)),
              (1 / (2 * a * sqrt(b * c))) *
                  ln(abs((sqrt(b) * tan(a * x) - sqrt(c)) / (sqrt(b) * tan(a * x) + sqrt(c))))};
    case 228:
      return {1 / (-pow(cos(a * x), 2) + b * pow(sin(a * x), 2)),
              (1 / (2 * a * sqrt(b))) *
                  ln(abs((sqrt(b) * tan(a * x) - 1) / (sqrt(b) * tan(a * x) + 1)))};
    case 229:
      return {1 / (-pow(cos(x), 2) + b * pow(sin(x), 2)),
              (1 / (2 * sqrt(b))) * ln(abs((sqrt(b) * tan(x) - 1) / (sqrt(b) * tan(x) + 1)))};
    case 230:
      return {1 / (-(c * pow(cos(a * x), 2)) + pow(sin(a * x), 2)),
              (1 / (2 * a * sqrt(c))) * ln(abs((tan(a * x) - sqrt(c)) / (tan(a * x) + sqrt(c))))};
    case 231:
      return {1 / (-(c * pow(cos(x), 2)) + b * pow(sin(x), 2)),
              (1 / (2 * sqrt(b * c))) *
                  ln(abs((sqrt(b) * tan(x) - sqrt(c)) / (sqrt(b) * tan(x) + sqrt(c))))};
    // Same substitution as case 227, but the sum b * u^2 + c has no real roots for positive b and
    // c, hence an arctangent. It holds between neighbouring poles of tan(a * x); a definite
    // integral across a pole has to be split there.
    case 232:
      return {1 / (c * pow(cos(a * x), 2) + b * pow(sin(a * x), 2)),
              (1 / (a * sqrt(b * c))) * arctan(sqrt(b) * tan(a * x) / sqrt(c))};
    case 233:
      return {1 / (c * pow(cos(a * x), 2) + pow(sin(a * x), 2)),
              (1 / (a * sqrt(c))) * arctan(tan(a * x) / sqrt(c))};
    case 234:
      return {1 / (c * pow(cos(x), 2) + b * pow(sin(x), 2)),
              (1 / sqrt(b * c)) * arctan(sqrt(b) * tan(x) / sqrt(c))};
    case 235:
      return {1 / (pow(cos(x), 2) + b * pow(sin(x), 2)), (1 / sqrt(b)) * arctan(sqrt(b) * tan(x))};
    case 236:
      return {1 / (c * pow(cos(x), 2) + pow(sin(x), 2)), (1 / sqrt(c)) * arctan(tan(x) / sqrt(c))};
    case 237:
      return {1 / (pow(cos(a * x), 2) + b * pow(sin(a * x), 2)),
              (1 / (a * sqrt(b))) * arctan(sqrt(b) * tan(a * x))};
    // With t = tan(a * x / 2), cos + 1 is 2 / (1 + t^2), sin is 2 * t / (1 + t^2) and dx is 2 / (a
    // * (1 + t^2)) dt, so it all cancels to 1 / (c + b * t). Cases 239 to 244 set some of a, b and
    // c to 1.
    case 238:
      return {1 / (c * (cos(a * x) + 1) + b * sin(a * x)),
              (1 / (a * b)) * ln(abs(c + b * tan(a * x / 2)))};
    case 239: return {1 / (c * (cos(x) + 1) + sin(x)), ln(abs(c + tan(x / 2)))};
    case 240: return {1 / (cos(x) + b * sin(x) + 1), (1 / b) * ln(abs(1 + b * tan(x / 2)))};
    case 241: return {1 / (c * (cos(x) + 1) + b * sin(x)), (1 / b) * ln(abs(c + b * tan(x / 2)))};
    case 242:
      return {1 / (cos(a * x) + b * sin(a * x) + 1),
              (1 / (a * b)) * ln(abs(1 + b * tan(a * x / 2)))};
    case 243:
      return {1 / (c * (cos(a * x) + 1) + sin(a * x)), (1 / a) * ln(abs(c + tan(a * x / 2)))};
    case 244: return {1 / (cos(x) + sin(x) + 1), ln(abs(1 + tan(x / 2)))};
    // Only the constant b is taken out, so b must be nonzero. The integral left over is case 257
    // with a = 1; the entries with a minus sign lead to case 258 in the same way.
    case 245: return {1 / (b + b * sin(x)), integral(1 / (1 + sin(x))) / b};
    case 246: return {1 / (b - b * sin(x)), integral(1 / (1 - sin(x))) / b};
    case 247: return {1 / (b + b * sin(a * x)), integral(1 / (1 + sin(a * x))) / b};
    case 248: return {1 / (b - b * sin(a * x)), integral(1 / (1 - sin(a * x))) / b};
    case 249: return {1 / sqrt(a - pow(x, 2)), arcsin(x / sqrt(a))};
    case 250: return {x / sqrt(a - pow(x, 2)), -sqrt(a - pow(x, 2))};
    case 251:
      return {pow(x, 2) / sqrt(a - pow(x, 2)),
              -(x * sqrt(a - pow(x, 2))) / 2 + (a / 2) * arcsin(x / sqrt(a))};
    // With u = a - x^2, x^3 dx equals -(a - u) / 2 du, so just powers of u remain. Case 259 is the
    // same step with one more u in the denominator, which lowers both exponents by one.
    case 252:
      return {pow(x, 3) / sqrt(a - pow(x, 2)),
              pow(a - pow(x, 2), frac(3, 2)) / 3 - a * sqrt(a - pow(x, 2))};
    case 253:
      return {1 / (sqrt(a - pow(x, 2)) * pow(x, 3)),
              -(sqrt(a - pow(x, 2)) / (2 * a * pow(x, 2))) -
                  (1 / (2 * a * sqrt(a))) * ln(abs((sqrt(a) + sqrt(a - pow(x, 2))) / x))};
    case 254:
      return {sqrt(a - pow(x, 2)) / pow(x, 3),
              -sqrt(a - pow(x, 2)) / (2 * pow(x, 2)) +
                  (1 / (2 * sqrt(a))) * ln((sqrt(a) + sqrt(a - pow(x, 2))) / x)};
    case 255: return {1 / pow(a - pow(x, 2), frac(3, 2)), x / (a * sqrt(a - pow(x, 2)))};
    case 257: return {1 / (1 + sin(a * x)), -((1 / a) * tan(pi / 4 - a * x / 2))};
    case 258: return {1 / (1 - sin(a * x)), (1 / a) * tan(pi / 4 + a * x / 2)};
    case 259:
      return {pow(x, 3) / pow(a - pow(x, 2), frac(3, 2)),
              sqrt(a - pow(x, 2)) + a / sqrt(a - pow(x, 2))};
    // Uses a = u + x^2 with u = a - x^2: multiplying the integrand by (u + x^2) / a splits it into
    // 1 / (x * sqrt(u)) and x / u^(3/2), each elementary. Cases 261 and 262 follow from the same
    // identity, which is where their higher powers of a come from.
    case 260:
      return {1 / (pow(a - pow(x, 2), frac(3, 2)) * x),
              1 / (a * sqrt(a - pow(x, 2))) -
                  (1 / pow(a, frac(3, 2))) * ln(abs((sqrt(a) + sqrt(a - pow(x, 2))) / x))};
    case 261:
      return {1 / (pow(a - pow(x, 2), frac(3, 2)) * pow(x, 2)),
              -sqrt(a - pow(x, 2)) / (pow(a, 2) * x) + x / (pow(a, 2) * sqrt(a - pow(x, 2)))};
    case 262:
      return {1 / (pow(a - pow(x, 2), frac(3, 2)) * pow(x, 3)),
              3 / (2 * pow(a, 2) * sqrt(-pow(x, 2) + a)) -
                  1 / (2 * a * sqrt(-pow(x, 2) + a) * pow(x, 2)) -
                  (3 * ln(abs(sqrt(-pow(x, 2) + a) + sqrt(a))) / (2 * pow(a, frac(5, 2))) -
                   3 * ln(abs(x)) / (2 * pow(a, frac(5, 2))))};
    case 263:
      return {pow(a - pow(x, 2), frac(3, 2)) / x,
              pow(a - pow(x, 2), frac(3, 2)) / 3 + a * sqrt(a - pow(x, 2)) -
                  pow(a, frac(3, 2)) * (ln(abs(sqrt(-pow(x, 2) + a) + sqrt(a))) - ln(abs(x)))};
    // By parts: differentiating u^(3/2), u = a - x^2, yields -3 * x * sqrt(u), which cancels one
    // power of x and leaves -3 times the integral of sqrt(u). With a = 4 the arcsin coefficient is
    // -6. Case 265 proceeds alike but ends in sqrt(u) / x, hence its logarithm.
    case 264:
      return {pow(a - pow(x, 2), frac(3, 2)) / pow(x, 2), -(pow(a - pow(x, 2), frac(3, 2)) / x) -
                                                              3 * x * sqrt(-pow(x, 2) + a) / 2 -
                                                              frac(3, 2) * a * arcsin(x / sqrt(a))};
    case 265:
      return {pow(a - pow(x, 2), frac(3, 2)) / pow(x, 3),
              -(pow(a - pow(x, 2), frac(3, 2)) / (2 * pow(x, 2))) - 3 * sqrt(-pow(x, 2) + a) / 2 +
                  (3 * sqrt(a) / 2) * ln(abs((sqrt(-pow(x, 2) + a) + sqrt(a)) / x))};
    case 266: return {1 / sin(a * x), (1 / a) * ln(abs(tan(a * x / 2)))};
    case 267: return {1 / sin(x), ln(abs(tan(x / 2)))};
    // Replacing sin^2 by (1 - cos(2 * a * x)) / 2 gives x^2 / 4 minus half the integral of x *
    // cos(2 * a * x); the double angle accounts for the divisors 4 * a and 8 * a^2.
    case 268:
      return {x * pow(sin(a * x), 2),
              pow(x, 2) / 4 - x * sin(2 * a * x) / (4 * a) - cos(2 * a * x) / (8 * pow(a, 2))};
    case 269: return {x * pow(sin(x), 2), pow(x, 2) / 4 - x * sin(2 * x) / 4 - cos(2 * x) / 8};
    case 270: return {1 / pow(sin(a * x), 2), -((1 / a) * cot(a * x))};
    case 271: return {1 / pow(sin(x), 2), -cot(x)};
    case 272:
      return {1 / pow(sin(a * x), 3),
              -cos(a * x) / (2 * a * pow(sin(a * x), 2)) + (1 / (2 * a)) * ln(abs(tan(a * x / 2)))};
    case 273:
      return {1 / pow(sin(x), 3),
              -cos(x) / (2 * pow(sin(x), 2)) + frac(1, 2) * ln(abs(tan(x / 2)))};
    // By parts on case 258, leaving the integral of a tangent. Its logarithm of cos(pi / 4 + a * x
    // / 2) is written as sin(pi / 4 - a * x / 2), the two angles adding up to pi / 2, so the
    // differing signs inside tan and sin are intended to differ.
    case 274:
      return {x / (1 - sin(a * x)), (x / a) * tan(pi / 4 + a * x / 2) +
                                        (2 / pow(a, 2)) * ln(abs(sin(pi / 4 - a * x / 2)))};
    case 275:
      return {x / (1 + sin(a * x)), -((x / a) * tan(pi / 4 - a * x / 2)) +
                                        (2 / pow(a, 2)) * ln(abs(sin(pi / 4 + a * x / 2)))};
    case 276:
      return {x / (1 + sin(x)), -(x * tan(pi / 4 - x / 2)) + 2 * ln(abs(sin(pi / 4 + x / 2)))};
    case 277: return {x / (1 - sin(x)), x * tan(pi / 4 + x / 2) + 2 * ln(abs(sin(pi / 4 - x / 2)))};
    // 1 - sin(a * x) is 2 * cos(u)^2 with u = pi / 4 + a * x / 2, so sec(u)^4 remains and
    // integrates to tan(u) + tan(u)^3 / 3; hence the 1/2 and 1/6. Cases 279 and 280 use pi / 4
    // minus the half angle, which turns both signs negative.
    case 278:
      return {1 / pow(1 - sin(a * x), 2), (1 / (2 * a)) * tan(pi / 4 + a * x / 2) +
                                              (1 / (6 * a)) * pow(tan(pi / 4 + a * x / 2), 3)};
    case 279:
      return {1 / pow(1 + sin(a * x), 2), -((1 / (2 * a)) * tan(pi / 4 - a * x / 2)) -
                                              (1 / (6 * a)) * pow(tan(pi / 4 - a * x / 2), 3)};
    case 280:
      return {1 / pow(1 + sin(x), 2),
              -(frac(1, 2) * tan(pi / 4 - x / 2)) - frac(1, 6) * pow(tan(pi / 4 - x / 2), 3)};
    case 281:
      return {1 / pow(1 - sin(x), 2),
              frac(1, 2) * tan(pi / 4 + x / 2) + frac(1, 6) * pow(tan(pi / 4 + x / 2), 3)};
    // With t = tan(a * x / 2) the denominator becomes b * t^2 + 2 * c * t + b, and the sign of c^2
    // - b^2 picks the branch. For a = 1, b = 5, c = 3 the root is 4 and the result arctan((5 * t +
    // 3) / 4) / 2; for b = 3, c = 5 it is ln|(3 * t + 1) / (3 * t + 9)| / 4. At b^2 = c^2 the root
    // would be a zero divisor, hence the separate form.
    case 282:
      return {
          1 / (c * sin(a * x) + b),
          cases(
              when(pow(b, 2) == pow(c, 2), -(cos(a * x) / (a * (c + b * sin(a * x))))),
              when(
                  pow(b, 2) != pow(c, 2),
                  cases(when(pow(c, 2) < pow(b, 2), (2 / (a * sqrt(pow(b, 2) - pow(c, 2)))) *
                                                        arctan((b * tan(frac(1, 2) * a * x) + c) /
                                                               sqrt(pow(b, 2) - pow(c, 2)))),
                        when(pow(c, 2) > pow(b, 2), (1 / (a * sqrt(pow(c, 2) - pow(b, 2)))) *
                                                        ln(abs((b * tan(frac(1, 2) * a * x) + c -
                                                                sqrt(pow(c, 2) - pow(b, 2))) /
                                                               (b * tan(frac(1, 2) * a * x) + c +
                                                                sqrt(pow(c, 2) - pow(b, 2)))))))))};
    case 283:
      return {
          1 / (c * sin(x) + b),
          cases(
              when(pow(b, 2) == pow(c, 2), -(cos(x) / (c + b * sin(x)))),
              when(pow(b, 2) != pow(c, 2),
                   cases(
                       when(pow(c, 2) < pow(b, 2), (2 / sqrt(pow(b, 2) - pow(c, 2))) *
                                                       arctan((b * tan(frac(1, 2) * x) + c) /
                                                              sqrt(pow(b, 2) - pow(c, 2)))),
                       when(pow(c, 2) > pow(b, 2),
                            (1 / sqrt(pow(c, 2) - pow(b, 2))) *
                                ln(abs((b * tan(frac(1, 2) * x) + c - sqrt(pow(c, 2) - pow(b, 2))) /
                                       (b * tan(frac(1, 2) * x) + c +
                                        sqrt(pow(c, 2) - pow(b, 2)))))))))};
    // Case 282 with c = 1, so b^2 is compared with 1. One equality branch serves both signs: b = 1
    // gives -cos / (a * (1 + sin)) and b = -1 gives -cos / (a * (1 - sin)).
    case 284:
      return {
          1 / (sin(a * x) + b),
          cases(when(pow(b, 2) == 1, -(cos(a * x) / (a * (1 + b * sin(a * x))))),
                when(pow(b, 2) != 1,
                     cases(when(1 < pow(b, 2), (2 / (a * sqrt(pow(b, 2) - 1))) *
                                                   arctan((b * tan(frac(1, 2) * a * x) + 1) /
                                                          sqrt(pow(b, 2) - 1))),
                           when(1 > pow(b, 2),
                                (1 / (a * sqrt(1 - pow(b, 2)))) *
                                    ln(abs((b * tan(frac(1, 2) * a * x) + 1 - sqrt(1 - pow(b, 2))) /
                                           (b * tan(frac(1, 2) * a * x) + 1 +
                                            sqrt(1 - pow(b, 2)))))))))};
    case 285:
      return {
          1 / (sin(x) + b),
          cases(
              when(pow(b, 2) == 1, -(cos(x) / (1 + b * sin(x)))),
              when(pow(b, 2) != 1,
                   cases(when(1 < pow(b, 2),
                              (2 / sqrt(pow(b, 2) - 1)) *
                                  arctan((b * tan(frac(1, 2) * x) + 1) / sqrt(pow(b, 2) - 1))),
                         when(1 > pow(b, 2),
                              (1 / sqrt(1 - pow(b, 2))) *
                                  ln(abs((b * tan(frac(1, 2) * x) + 1 - sqrt(1 - pow(b, 2))) /
                                         (b * tan(frac(1, 2) * x) + 1 + sqrt(1 - pow(b, 2)))))))))};
    // Lowers the square to the integrand of case 282. Both terms divide by b^2 - c^2, so equality
    // needs its own closed form. With a = b = c = 1 that form has slope 1 at x = 0, equal to the
    // integrand there.
    case 286:
      return {1 / pow(b + c * sin(a * x), 2),
              cases(when(pow(c, 2) != pow(b, 2),
                         c * cos(a * x) / (a * (pow(b, 2) - pow(c, 2)) * (c * sin(a * x) + b)) +
                             (b / (pow(b, 2) - pow(c, 2))) * integral(1 / (c * sin(a * x) + b))),
                    when(pow(b, 2) == pow(c, 2), -(cos(a * x) * (2 * c + b * sin(a * x)) /
                                                   (3 * a * b * pow(b + c * sin(a * x), 2)))))};
    // Lowers the power by two. n = 1 would divide by zero and belongs to case 266. At n = 2 the
    // integral term has factor 0 and the rest is case 270; at n = 3 the factor is 1/2, which
    // yields case 272.
    case 287:
      return {1 / pow(sin(a * x), n),
              -cos(a * x) / (a * (n - 1) * pow(sin(a * x), n - 1)) +
                  ((n - 2) / (n - 1)) * integral(1 / pow(sin(a * x), n - 2))};
    case 288:
      return {1 / pow(sin(x), n), -cos(x) / ((n - 1) * pow(sin(x), n - 1)) +
                                      ((n - 2) / (n - 1)) * integral(1 / pow(sin(x), n - 2))};
    case 289: return {1 / cos(a * x), (1 / a) * ln(sec(a * x) + tan(a * x))};
    case 290: return {1 / cos(x), ln(sec(x) + tan(x))};
    // Same integrand as case 267, because csc(x) - cot(x) equals tan(x / 2); case 292 relates to
    // case 266 in the same way.
    case 291: return {1 / sin(x), ln(csc(x) - cot(x))};
    case 292: return {1 / sin(a * x), ln(abs(csc(a * x) - cot(a * x))) / a};
    case 293:
      return {x / (1 - cos(a * x)),
              -((x / a) * cot(a * x / 2)) + (2 / pow(a, 2)) * ln(abs(sin(a * x / 2)))};
    case 294:
      return {x / (1 + cos(a * x)),
              (x / a) * tan(a * x / 2) + (2 / pow(a, 2)) * ln(abs(cos(a * x / 2)))};
    case 295: return {x / (1 + cos(x)), x * tan(x / 2) + 2 * ln(abs(cos(x / 2)))};
    case 296: return {x / (1 - cos(x)), -(x * cot(x / 2)) + 2 * ln(abs(sin(x / 2)))};
    // 1 - cos(a * x) is 2 * sin(a * x / 2)^2, so this is the fourth-power pattern of case 278 with
    // cot, whose negative derivative makes both terms negative. Cases 299 and 300 rest on 2 *
    // cos^2 and tan, and stay positive.
    case 297:
      return {1 / pow(-cos(a * x) + 1, 2),
              -((1 / (2 * a)) * cot(a * x / 2)) - (1 / (6 * a)) * pow(cot(a * x / 2), 3)};
    case 298:
      return {1 / pow(1 - cos(x), 2), -(frac(1, 2) * cot(x / 2)) - frac(1, 6) * pow(cot(x / 2), 3)};
    case 299:
      return {1 / pow(1 + cos(a * x), 2),
              (1 / (2 * a)) * tan(a * x / 2) + (1 / (6 * a)) * pow(tan(a * x / 2), 3)};
    case 300:
      return {1 / pow(1 + cos(x), 2), frac(1, 2) * tan(x / 2) + frac(1, 6) * pow(tan(x / 2), 3)};
    default: return {};
  }
}

}  // namespace integral_table

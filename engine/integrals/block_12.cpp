// Integrals 1101 to 1200: trigonometric and hyperbolic products and powers; quotients by a x + b.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Serves the next range of the same numbered table, again returning an integrand together with an
// antiderivative that omits the constant. Reduction rules hand part of the work back as a
// remaining integral, with one exponent lowered, and depend on further rules to finish it. Two
// numbers can share an integrand: 1113 and 1114 reduce the same product in different exponents, so
// a search by integrand may have to choose between them. Numbers without a case, 1140 and 1143
// among them, return a value-initialized Entry.
Entry BuildIntegralRulesBlock12(int number) {
  switch (number) {
    // The integrand equals a / (x sqrt(a x - x^2)) - 1 / sqrt(a x - x^2). The first part
    // integrates by 1103, where its a cancels, and the second is the arcsin.
    case 1101:
      return {sqrt(-pow(x, 2) + a * x) / pow(x, 2),
              -(2 * sqrt(a * x - pow(x, 2)) / x) - arcsin((2 * x - a) / abs(a))};
    case 1102:
      return {x / sqrt(-pow(x, 2) + a * x),
              -sqrt(a * x - pow(x, 2)) + (a / 2) * arcsin((2 * x - a) / abs(a))};
    case 1103:
      return {1 / (sqrt(-pow(x, 2) + a * x) * x), -(2 * sqrt(a * x - pow(x, 2)) / (a * x))};
    case 1104: return {1 / (sqrt(-pow(x, 2) + x) * x), -(2 * sqrt(x - pow(x, 2)) / x)};
    // Substituting sqrt(b) x for x turns this into the case b = 1, which is why the arcsec
    // argument carries sqrt(b / a). For a = 1 and b = 4 the result is arcsec(abs(2 x)).
    case 1105:
      return {1 / (sqrt(b * pow(x, 2) - a) * x), (1 / sqrt(a)) * arcsec(abs(x * sqrt(b / a)))};
    // Differs from the answer of 1065 only by a constant: sin(x)^2 / 2 = 1/4 - cos(2 x) / 4.
    case 1106: return {sin(x) * cos(x), -(cos(2 * x) / 4)};
    // Rewrites the product as half of sin((1 + b) x) + sin((1 - b) x) and integrates each part. b
    // = 1 or b = -1 would make a divisor zero; 1106 is the b = 1 integrand.
    case 1107:
      return {sin(x) * cos(b * x),
              -(cos((1 + b) * x) / (2 * (1 + b))) - cos((1 - b) * x) / (2 * (1 - b))};
    case 1108:
      return {sin(a * x) * cos(x),
              -(cos((a + 1) * x) / (2 * (a + 1))) - cos((a - 1) * x) / (2 * (a - 1))};
    // The product is half of cos((a - b) x) - cos((a + b) x), hence the minus sign; 1110 has the
    // sum instead. For a = 3 and b = 1 this gives sin(2 x) / 4 - sin(4 x) / 8. Needs a != b and a
    // != -b.
    case 1109:
      return {sin(a * x) * sin(b * x),
              sin((a - b) * x) / (2 * (a - b)) - sin((a + b) * x) / (2 * (a + b))};
    case 1110:
      return {cos(a * x) * cos(b * x),
              sin((a - b) * x) / (2 * (a - b)) + sin((a + b) * x) / (2 * (a + b))};
    case 1111: return {pow(sin(a * x), n) * cos(a * x), pow(sin(a * x), n + 1) / ((n + 1) * a)};
    case 1112: return {pow(cos(a * x), n) * sin(a * x), -(pow(cos(a * x), n + 1) / ((n + 1) * a))};
    // Lowers the power of sin by 2 and leaves m alone, so it suits a positive n. At n = 1 the
    // remainder drops out and the answer matches 1112 with m as its exponent.
    case 1113:
      return {pow(sin(a * x), n) * pow(cos(a * x), m),
              -(pow(sin(a * x), n - 1) * pow(cos(a * x), m + 1)) / (a * (n + m)) +
                  ((n - 1) / (m + n)) * integral(pow(sin(a * x), n - 2) * pow(cos(a * x), m))};
    // The counterpart that lowers the power of cos. At m = 1 the remainder vanishes and the answer
    // becomes that of 1111. Both reductions divide by n + m, so neither works for opposite
    // exponents.
    case 1114:
      return {pow(sin(a * x), n) * pow(cos(a * x), m),
              pow(sin(a * x), n + 1) * pow(cos(a * x), m - 1) / (a * (n + m)) +
                  ((m - 1) / (m + n)) * integral(pow(sin(a * x), n) * pow(cos(a * x), m - 2))};
    case 1115: return {1 / (1 + cos(a * x)), tan(a * x / 2) / a};
    case 1116: return {1 / (1 - cos(a * x)), -(cot(a * x / 2) / a)};
    case 1117:
      return {x * pow(cos(a * x), 2),
              pow(x, 2) / 4 + x * sin(2 * a * x) / (4 * a) + cos(2 * a * x) / (8 * pow(a, 2))};
    case 1118: return {x * pow(cos(x), 2), pow(x, 2) / 4 + x * sin(2 * x) / 4 + cos(2 * x) / 8};
    case 1119:
      return {pow(tan(a * x), n),
              pow(tan(a * x), n - 1) / (a * (n - 1)) - integral(pow(tan(a * x), n - 2))};
    case 1120:
      return {pow(cot(a * x), n),
              -(pow(cot(a * x), n - 1) / (a * (n - 1))) - integral(pow(cot(a * x), n - 2))};
    case 1121: return {pow(sec(a * x), 2), tan(a * x) / a};
    case 1122: return {pow(csc(a * x), 2), -(cot(a * x) / a)};
    // The remainder carries the factor n - 2, so n = 2 ends at once with tan(a x) / a, as in 1121.
    // n = 1 is excluded by the divisor n - 1.
    case 1123:
      return {pow(sec(a * x), n), pow(sec(a * x), n - 2) * tan(a * x) / (a * (n - 1)) +
                                      ((n - 2) / (n - 1)) * integral(pow(sec(a * x), n - 2))};
    case 1124:
      return {pow(csc(a * x), n), -(pow(csc(a * x), n - 2) * cot(a * x) / (a * (n - 1))) +
                                      ((n - 2) / (n - 1)) * integral(pow(csc(a * x), n - 2))};
    case 1125: return {pow(csc(a * x), n) * cot(a * x), -(pow(csc(a * x), n) / (a * n))};
    case 1126: return {pow(sec(a * x), n) * tan(a * x), pow(sec(a * x), n) / (a * n)};
    case 1127: return {pow(sinh(a * x), 2), sinh(2 * a * x) / (4 * a) - x / 2};
    case 1128: return {pow(sinh(x), 2), sinh(2 * x) / 4 - x / 2};
    case 1129: return {pow(cosh(a * x), 2), sinh(2 * a * x) / (4 * a) + x / 2};
    case 1130: return {pow(cosh(x), 2), sinh(2 * x) / 4 + x / 2};
    // The remainder is subtracted because cosh^2 = 1 + sinh^2. In 1133 it is added, since there
    // sinh^2 = cosh^2 - 1. At n = 2 this gives sinh(a x) cosh(a x) / (2 a) minus half the integral
    // of 1.
    case 1131:
      return {pow(sinh(a * x), n), pow(sinh(a * x), n - 1) * cosh(a * x) / (a * n) -
                                       ((n - 1) / n) * integral(pow(sinh(a * x), n - 2))};
    case 1132:
      return {pow(sinh(x), n),
              pow(sinh(x), n - 1) * cosh(x) / n - ((n - 1) / n) * integral(pow(sinh(x), n - 2))};
    case 1133:
      return {pow(cosh(a * x), n), pow(cosh(a * x), n - 1) * sinh(a * x) / (a * n) +
                                       ((n - 1) / n) * integral(pow(cosh(a * x), n - 2))};
    case 1134:
      return {pow(cosh(x), n),
              pow(cosh(x), n - 1) * sinh(x) / n + ((n - 1) / n) * integral(pow(cosh(x), n - 2))};
    case 1135: return {pow(sech(a * x), 2), tanh(a * x) / a};
    case 1136: return {pow(sech(x), 2), tanh(x)};
    case 1137:
      return {pow(sech(x), n), pow(sech(x), n - 2) * tanh(x) / (n - 1) +
                                   ((n - 2) / (n - 1)) * integral(pow(sech(x), n - 2))};
    // Negative, unlike the sec rule 1126, because the derivative of sech is -sech * tanh. Needs n
    // != 0.
    case 1138: return {pow(sech(x * a), n) * tanh(x * a), -(pow(sech(a * x), n) / (n * a))};
    case 1139: return {pow(sech(x), n) * tanh(x), -(pow(sech(x), n) / n)};
    // Splitting cosh into exponentials gives exponents 1 + b and 1 - b, which become the divisors.
    // For b = 2 the result is exp(3 x) / 6 - exp(-x) / 2. At b = 1 or b = -1 one exponential is
    // constant and this form cannot be used.
    case 1141:
      return {exp(x) * cosh(b * x),
              (exp(x) / 2) * (exp(b * x) / (1 + b) + exp(-(b * x)) / (1 - b))};
    case 1142:
      return {exp(a * x) * cosh(x), (exp(a * x) / 2) * (exp(x) / (a + 1) + exp(-x) / (a - 1))};
    case 1144:
      return {exp(x) * sinh(b * x),
              (exp(x) / 2) * (exp(b * x) / (1 + b) - exp(-(b * x)) / (1 - b))};
    case 1145:
      return {exp(a * x) * sinh(x), (exp(a * x) / 2) * (exp(x) / (a + 1) - exp(-x) / (a - 1))};
    // Each step lowers n by 1 and keeps the exponential, so a positive whole n is used up after n
    // steps: at n = 1 the remainder is 1 / a times the integral of exp(a x).
    case 1146:
      return {exp(a * x) * pow(x, n),
              pow(x, n) * exp(a * x) / a - (n / a) * integral(pow(x, n - 1) * exp(a * x))};
    case 1147:
      return {exp(-x) * pow(x, n), -(exp(-x) * pow(x, n)) + n * integral(exp(-x) * pow(x, n - 1))};
    // Lowers the power of the logarithm while the power of x stays the same. It needs n != -1, the
    // exponent handled by 1149; that rule in turn needs m != -1, which is the integrand of 1150.
    case 1148:
      return {pow(ln(a * x), m) * pow(x, n),
              pow(x, n + 1) * pow(ln(a * x), m) / (n + 1) -
                  (m / (n + 1)) * integral(pow(x, n) * pow(ln(a * x), m - 1))};
    case 1149: return {pow(ln(a * x), m) / x, pow(ln(a * x), m + 1) / (m + 1)};
    case 1150: return {1 / (x * ln(a * x)), ln(abs(ln(a * x)))};
    // Integration by parts leaves -3/2 times the integral of sqrt(a - x^2) / x. Multiplying the
    // answer of 1089 by -3/2 makes its root negative and its logarithm positive.
    case 1151:
      return {pow(a - pow(x, 2), frac(3, 2)) / pow(x, 3),
              -(pow(a - pow(x, 2), frac(3, 2)) / (2 * pow(x, 2))) - 3 * sqrt(a - pow(x, 2)) / 2 +
                  (3 * sqrt(a) / 2) * ln(abs((sqrt(a - pow(x, 2)) + sqrt(a)) / x))};
    case 1152:
      return {pow(pow(x, 2) - a, frac(3, 2)) / pow(x, 3),
              -(pow(pow(x, 2) - a, frac(3, 2)) / (2 * pow(x, 2))) + 3 * sqrt(pow(x, 2) - a) / 2 -
                  (3 * sqrt(a) / 2) * arcsec(abs(x / sqrt(a)))};
    case 1153:
      return {pow(pow(x, 2) - a, frac(3, 2)) / pow(x, 2),
              -(pow(pow(x, 2) - a, frac(3, 2)) / x) + 3 * x * sqrt(pow(x, 2) - a) / 2 -
                  (3 * a / 2) * ln(abs(x + sqrt(pow(x, 2) - a)))};
    // With u = sqrt(x^2 - a) the integrand becomes u^4 / (u^2 + a) du = (u^2 - a + a^2 / (u^2 +
    // a)) du. The last part is an arctan of u / sqrt(a), which equals arcsec(abs(x / sqrt(a))) for
    // a > 0. The arcsec terms in 1156 to 1158 arise from the same substitution.
    case 1154:
      return {pow(pow(x, 2) - a, frac(3, 2)) / x,
              pow(pow(x, 2) - a, frac(3, 2)) / 3 - a * sqrt(pow(x, 2) - a) +
                  pow(a, frac(3, 2)) * arcsec(abs(x / sqrt(a)))};
    // The derivatives of the two quotients are a / (x^2 sqrt(x^2 - a)) and -a / (x^2 - a)^(3/2).
    // Their sum is -a^2 times the integrand, hence the factor -1 / a^2.
    case 1155:
      return {1 / (pow(pow(x, 2) - a, frac(3, 2)) * pow(x, 2)),
              -((1 / pow(a, 2)) * (sqrt(pow(x, 2) - a) / x + x / sqrt(pow(x, 2) - a)))};
    case 1156:
      return {1 / (pow(pow(x, 2) - a, frac(3, 2)) * pow(x, 3)),
              1 / (2 * a * pow(x, 2) * sqrt(pow(x, 2) - a)) -
                  3 / (2 * pow(a, 2) * sqrt(pow(x, 2) - a)) -
                  (3 / (2 * pow(a, 2) * sqrt(a))) * arcsec(abs(x / sqrt(a)))};
    case 1157:
      return {1 / (pow(pow(x, 2) - a, frac(3, 2)) * x),
              -(1 / (a * sqrt(pow(x, 2) - a))) - (1 / (a * sqrt(a))) * arcsec(abs(x / sqrt(a)))};
    case 1158:
      return {1 / (sqrt(pow(x, 2) - a) * pow(x, 3)),
              sqrt(pow(x, 2) - a) / (2 * a * pow(x, 2)) +
                  (1 / (2 * a * sqrt(a))) * arcsec(abs(x / sqrt(a)))};
    case 1159:
      return {pow(x, 2) / pow(pow(x, 2) - a, 2),
              -(x / (2 * (pow(x, 2) - a))) +
                  (1 / (4 * sqrt(a))) * ln(abs((x - sqrt(a)) / (x + sqrt(a))))};
    case 1160:
      return {1 / ((pow(x, 2) - a) * pow(x, 2)),
              1 / (a * x) + (1 / (2 * a * sqrt(a))) * ln(abs((x - sqrt(a)) / (x + sqrt(a))))};
    case 1161:
      return {1 / ((pow(x, 2) - a) * x), (1 / (2 * a)) * ln(abs((pow(x, 2) - a) / pow(x, 2)))};
    case 1162:
      return {1 / (x * sqrt(x + b)),
              cases(when(b > 0, (1 / sqrt(b)) *
                                    ln(abs((sqrt(x + b) - sqrt(b)) / (sqrt(x + b) + sqrt(b))))),
                    when(b < 0, (2 / sqrt(abs(b))) * arctan(sqrt((x + b) / abs(b)))))};
    // Uses 1 / (x (x + b)) = (1/x - 1/(x + b)) / b, squared. The two squares give the fractions
    // and the cross term gives the logarithm with 2 / b^3.
    case 1163:
      return {1 / (pow(x + b, 2) * pow(x, 2)), -(1 / (pow(b, 2) * x)) - 1 / (pow(b, 2) * (x + b)) +
                                                   (2 / pow(b, 3)) * ln(abs((x + b) / x))};
    case 1164:
      return {pow(tan(a * x), n) * pow(sec(a * x), 2), pow(tan(a * x), n + 1) / (a * (n + 1))};
    // The general form divides by b - a q. When that is zero, a x + b = a (x + q), so the
    // integrand is a / (a x + b)^3 and a single power remains. With a = 1, b = 2 and q = 1 the
    // first branch gives 1 / (x + 2) + ln(abs((x + 1) / (x + 2))).
    case 1165:
      return {1 / (pow(a * x + b, 2) * (x + q)),
              cases(when(b != a * q,
                         (1 / (b - a * q)) * (1 / (a * x + b) +
                                              (1 / (b - a * q)) * ln(abs((x + q) / (a * x + b))))),
                    when(b == a * q, -(1 / (2 * pow(a * x + b, 2)))))};
    // The second branch applies when p x + q = p (x + b): the integrand is then 1 / (p (x + b)^3),
    // which leaves p in the divisor.
    case 1166:
      return {
          1 / (pow(x + b, 2) * (p * x + q)),
          cases(when(b * p != q, (1 / (b * p - q)) *
                                     (1 / (x + b) + (p / (b * p - q)) * ln((p * x + q) / (x + b)))),
                when(b * p == q, -(1 / (2 * p * pow(x + b, 2)))))};
    case 1167: return {pow(tan(x), n) * pow(sec(x), 2), pow(tan(x), n + 1) / (n + 1)};
    case 1168: return {sin(sqrt(x)) / sqrt(x), -(2 * cos(sqrt(x)))};
    case 1169: return {cos(sqrt(x)) / sqrt(x), 2 * sin(sqrt(x))};
    case 1170:
      return {x * pow(tan(a * x), 2),
              x * tan(a * x) / a + (1 / pow(a, 2)) * ln(abs(cos(a * x))) - pow(x, 2) / 2};
    case 1171: return {x * pow(tan(x), 2), x * tan(x) + ln(abs(cos(x))) - pow(x, 2) / 2};
    // Let D = c sin(a x) + b cos(a x), so that the integrand is cos(a x) / D. Since (b^2 + c^2)
    // cos(a x) = b D + (c / a) D', the first part integrates to the term in x and the second to
    // the logarithm of D. Needs b^2 + c^2 != 0.
    case 1172:
      return {1 / (b + c * tan(a * x)),
              b * x / (pow(b, 2) + pow(c, 2)) +
                  (c / (a * (pow(b, 2) + pow(c, 2)))) * ln(abs(c * sin(a * x) + b * cos(a * x)))};
    case 1173:
      return {1 / (b + tan(a * x)),
              b * x / (pow(b, 2) + 1) +
                  (1 / (a * (pow(b, 2) + 1))) * ln(abs(sin(a * x) + b * cos(a * x)))};
    case 1174:
      return {1 / (b + c * tan(x)),
              b * x / (pow(b, 2) + pow(c, 2)) +
                  (c / (pow(b, 2) + pow(c, 2))) * ln(abs(c * sin(x) + b * cos(x)))};
    case 1175: return {1 / tan(a * x), (1 / a) * ln(abs(sin(a * x)))};
    case 1176: return {1 / tan(x), ln(abs(sin(x)))};
    case 1177: return {1 / sin(a * x), (1 / a) * ln(abs(tan(a * x / 2)))};
    // With u = sqrt(a x + b), x is (u^2 - b) / a and the integral is (2 / a^2) (u^3 / 3 - b u).
    // Taking out u / 3 leaves u^2 - 3 b = a x - 2 b.
    case 1178:
      return {x / sqrt(a * x + b), (2 * (a * x - 2 * b) / (3 * pow(a, 2))) * sqrt(a * x + b)};
    case 1179: return {x / sqrt(x + b), (2 * (x - 2 * b) / 3) * sqrt(x + b)};
    case 1180: return {x / (a * x + b), x / a - (b / pow(a, 2)) * ln(abs(a * x + b))};
    case 1181: return {x / (x + b), x - b * ln(abs(x + b))};
    case 1182:
      return {pow(x, 2) / (a * x + b), pow(x, 2) / (2 * a) - b * x / pow(a, 2) +
                                           (pow(b, 2) / pow(a, 3)) * ln(abs(a * x + b))};
    case 1183:
      return {1 / (pow(x, 2) * (x + b)), -(1 / (b * x)) + (1 / pow(b, 2)) * ln(abs((x + b) / x))};
    case 1184:
      return {1 / (pow(x, 2) * (a * x + b)),
              -(1 / (b * x)) + (a / pow(b, 2)) * ln(abs((a * x + b) / x))};
    case 1185:
      return {pow(x, 3) / (x + b),
              pow(x, 3) / 3 - b * pow(x, 2) / 2 + pow(b, 2) * x - pow(b, 3) * ln(abs(x + b))};
    // Polynomial division gives x^2 / a - b x / a^2 + b^2 / a^3 with remainder -b^3 / a^3 over a x
    // + b. Integrating the remainder adds one more 1 / a, hence a^4 under the logarithm.
    case 1186:
      return {pow(x, 3) / (a * x + b), pow(x, 3) / (3 * a) - b * pow(x, 2) / (2 * pow(a, 2)) +
                                           pow(b, 2) * x / pow(a, 3) -
                                           (pow(b, 3) / pow(a, 4)) * ln(abs(a * x + b))};
    case 1187: return {pow(x, 2) / (x + b), pow(x, 2) / 2 - b * x + pow(b, 2) * ln(abs(x + b))};
    case 1188:
      return {pow(x, 2) / pow(a * x + b, 2), x / pow(a, 2) - pow(b, 2) / (pow(a, 3) * (a * x + b)) -
                                                 (2 * b / pow(a, 3)) * ln(abs(a * x + b))};
    case 1189: return {pow(x, 2) / pow(x + b, 2), x - pow(b, 2) / (x + b) - 2 * b * ln(abs(x + b))};
    // Expanding in u = a x + b gives u^2 / 2 - 3 b u over a^4. The square contributes + a b x, so
    // the linear coefficient ends as -2 b rather than -3 b; the constants left over are dropped.
    case 1190:
      return {pow(x, 3) / pow(a * x + b, 2), pow(x, 2) / (2 * pow(a, 2)) - 2 * b * x / pow(a, 3) +
                                                 pow(b, 3) / (pow(a, 4) * (a * x + b)) +
                                                 (3 * pow(b, 2) / pow(a, 4)) * ln(abs(a * x + b))};
    case 1191:
      return {pow(x, 3) / pow(x + b, 2),
              pow(x, 2) / 2 - 2 * b * x + pow(b, 3) / (x + b) + 3 * pow(b, 2) * ln(abs(x + b))};
    case 1192:
      return {1 / (pow(a * x + b, 2) * x),
              1 / (b * (a * x + b)) - (1 / pow(b, 2)) * ln(abs((a * x + b) / x))};
    case 1193:
      return {1 / (pow(x + b, 2) * x), 1 / (b * (x + b)) - (1 / pow(b, 2)) * ln(abs((x + b) / x))};
    case 1194:
      return {1 / (pow(a * x + b, 2) * pow(x, 2)),
              -(1 / (pow(b, 2) * x)) - a / (pow(b, 2) * (a * x + b)) +
                  (2 * a / pow(b, 3)) * ln(abs((a * x + b) / x))};
    // Substituting v = (a x + b) / x turns the integral into -(v - a)^3 / (b^4 v^2) dv. The four
    // terms are the integrals of v, -3 a, 3 a^2 / v and -a^3 / v^2, in another order, and a^3 x /
    // (a x + b) is simply a^3 / v.
    case 1195:
      return {1 / (pow(x, 3) * pow(a * x + b, 2)),
              -(pow(a * x + b, 2) / (2 * pow(b, 4) * pow(x, 2))) +
                  3 * a * (a * x + b) / (pow(b, 4) * x) -
                  pow(a, 3) * x / (pow(b, 4) * (a * x + b)) -
                  (3 * pow(a, 2) / pow(b, 4)) * ln((a * x + b) / x)};
    // Splitting x gives -1 / u + b / (2 u^2) over a^2, where u = a x + b. On the common
    // denominator 2 u^2 the numerator is -2 u + b = -(2 a x + b).
    case 1196:
      return {x / pow(a * x + b, 3), -((2 * a * x + b) / (2 * pow(a, 2) * pow(a * x + b, 2)))};
    case 1197: return {x / pow(x + b, 3), -((2 * x + b) / (2 * pow(x + b, 2)))};
    case 1198:
      return {pow(x, 2) / pow(a * x + b, 3), 2 * b / (pow(a, 3) * (a * x + b)) -
                                                 pow(b, 2) / (2 * pow(a, 3) * pow(a * x + b, 2)) +
                                                 (1 / pow(a, 3)) * ln(abs(a * x + b))};
    case 1199:
      return {pow(x, 2) / pow(x + b, 3),
              2 * b / (x + b) - pow(b, 2) / (2 * pow(x + b, 2)) + ln(abs(x + b))};
    // Comes from (u - b)^3 / u^3 = 1 - 3 b / u + 3 b^2 / u^2 - b^3 / u^3 with u = a x + b.
    // Integrating the last two negative powers reverses their signs, and u / a^4 is written as x /
    // a^3 because the two differ by a constant.
    case 1200:
      return {pow(x, 3) / pow(a * x + b, 3), x / pow(a, 3) -
                                                 3 * pow(b, 2) / (pow(a, 4) * (a * x + b)) +
                                                 pow(b, 3) / (2 * pow(a, 4) * pow(a * x + b, 2)) -
                                                 (3 * b / pow(a, 4)) * ln(abs(a * x + b))};
    default: return {};
  }
}

}  // namespace integral_table

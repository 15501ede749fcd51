// Integrals 1001 to 1100: logarithms; powers of the trigonometric functions; roots.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Looks up one integration rule by number and returns it as a braced pair: the integrand first,
// then its antiderivative in x, both built as symbolic expressions. Many answers are closed forms.
// The reduction rules instead leave an integral of a lower power inside the answer, so a caller
// has to keep applying rules until none remains. Where the form depends on the size or sign of a
// parameter, cases and when attach the conditions to the alternatives. No answer carries a
// constant of integration, so two correct rules may differ by a constant. A number without a case
// yields a value-initialized Entry.
Entry BuildIntegralRulesBlock11(int number) {
  switch (number) {
    // The factor (b^2 x^2 - a^2) / (2 b^2) is x^2 / 2 shifted by a constant so that it vanishes
    // together with a - b x. Integration by parts then leaves only (b x + a) / (2 b), which the
    // two polynomial terms cancel. Rules 1014 and 1021 to 1028 choose their constants the same
    // way.
    case 1001:
      return {x * ln(-(b * x) + a),
              ((pow(b, 2) * pow(x, 2) - pow(a, 2)) / (2 * pow(b, 2))) * ln(a - b * x) -
                  pow(x, 2) / 4 - a * x / (2 * b)};
    // The last logarithm needs no abs: the integrand requires x^2 - 1 > 0, and then x + 1 and x -
    // 1 have the same sign. At x = -2 the quotient is (-1) / (-3) = 1/3.
    case 1002:
      return {pow(x, 2) * ln(pow(x, 2) - 1), (pow(x, 3) / 3) * ln(pow(x, 2) - 1) -
                                                 2 * pow(x, 3) / 9 - 2 * x / 3 +
                                                 frac(1, 3) * ln((x + 1) / (x - 1))};
    // frac(1, 3) is needed because 1 / 3 on two ints is 0 in C++ and would erase the term. Forms
    // such as 2 * pow(x, 3) / 9 do without it, since the product is formed first and the division
    // then acts on an expression.
    case 1003:
      return {pow(x, 2) * ln(x),
              (frac(1, 3) * pow(x, 2) * ln(abs(x)) - frac(1, 9) * pow(x, 2)) * x};
    case 1004: return {pow(x, 2) * ln(b * x), (pow(x, 3) / 3) * ln(abs(b * x)) - pow(x, 3) / 9};
    case 1005: return {pow(x, 2) * ln(-(b * x)), (pow(x, 3) / 3) * ln(-(b * x)) - pow(x, 3) / 9};
    case 1006: return {pow(x, 2) * ln(-x), (pow(x, 3) / 3) * ln(-x) - pow(x, 3) / 9};
    case 1007: return {pow(x, 3) * ln(x), (pow(x, 4) / 4) * ln(abs(x)) - pow(x, 4) / 16};
    case 1008: return {pow(x, 3) * ln(b * x), (pow(x, 4) / 4) * ln(abs(b * x)) - pow(x, 4) / 16};
    case 1009: return {pow(x, 3) * ln(-x), (pow(x, 4) / 4) * ln(-x) - pow(x, 4) / 16};
    case 1010: return {pow(x, 3) * ln(-(b * x)), (pow(x, 4) / 4) * ln(-(b * x)) - pow(x, 4) / 16};
    case 1011:
      return {pow(x, 2) * ln(pow(x, 2)), (pow(x, 3) / 3) * ln(pow(x, 2)) - 2 * pow(x, 3) / 9};
    // Integration by parts leaves (2 a^2 / 3) / (x^2 + a) to subtract, and the sign of a decides
    // whether that gives an arctan or a logarithm. The second branch keeps a signed outside the
    // root: a = -4 gives the coefficient -4 * 2 / 3 = -8/3. Zero matches neither branch; that
    // integrand is the one in 1011.
    case 1012:
      return {pow(x, 2) * ln(pow(x, 2) + a),
              cases(when(a > 0, (pow(x, 3) / 3) * ln(pow(x, 2) + a) - 2 * pow(x, 3) / 9 +
                                    2 * a * x / 3 - (2 * a * sqrt(a) / 3) * arctan(x / sqrt(a))),
                    when(a < 0, (pow(x, 3) / 3) * ln(pow(x, 2) + a) - 2 * pow(x, 3) / 9 +
                                    2 * a * x / 3 +
                                    (a * sqrt(abs(a)) / 3) *
                                        ln(abs((x - sqrt(abs(a))) / (x + sqrt(abs(a)))))))};
    case 1013: return {pow(x, 5) * ln(pow(x, 2)), (pow(x, 6) / 6) * ln(pow(x, 2)) - pow(x, 6) / 18};
    case 1014:
      return {pow(x, 5) * ln(pow(x, 2) + a), ((pow(x, 6) + pow(a, 3)) / 6) * ln(pow(x, 2) + a) -
                                                 pow(x, 6) / 18 + a * pow(x, 4) / 12 -
                                                 pow(a, 2) * pow(x, 2) / 6};
    // Requires n != -1, because n + 1 is a divisor twice; 1017 covers that exponent. For n = 1 the
    // result is (x^2 / 2) * (ln(x) - 1/2).
    case 1015: return {pow(x, n) * ln(x), (pow(x, n + 1) / (n + 1)) * (ln(x) - 1 / (n + 1))};
    case 1016:
      return {pow(x, n) * ln(a * x), (pow(x, n + 1) / (n + 1)) * (ln(a * x) - 1 / (n + 1))};
    case 1017: return {ln(x) / x, pow(ln(x), 2) / 2};
    // This is 1015 with n replaced by -n, which turns n + 1 into -(n - 1) and explains both signs.
    // For n = 2 it gives -(ln(x) + 1) / x. The excluded value is now n = 1, again the integrand of
    // 1017.
    case 1018: return {ln(x) / pow(x, n), -((ln(x) + 1 / (n - 1)) / ((n - 1) * pow(x, n - 1)))};
    case 1019:
      return {pow(x, n) * ln(-(a * x)), (pow(x, n + 1) / (n + 1)) * (ln(-(a * x)) - 1 / (n + 1))};
    case 1020: return {pow(x, n) * ln(-x), (pow(x, n + 1) / (n + 1)) * (ln(-x) - 1 / (n + 1))};
    // Dividing b^4 x^4 - a^4 by b x - a gives b^3 x^3 + a b^2 x^2 + a^2 b x + a^3, all with plus
    // signs, so every polynomial term here is subtracted.
    case 1021:
      return {pow(x, 3) * ln(-(b * x) + a),
              ((pow(b, 4) * pow(x, 4) - pow(a, 4)) / (4 * pow(b, 4))) * ln(a - b * x) -
                  pow(x, 4) / 16 - a * pow(x, 3) / (12 * b) -
                  pow(a, 2) * pow(x, 2) / (8 * pow(b, 2)) - pow(a, 3) * x / (4 * pow(b, 3))};
    case 1022:
      return {pow(x, 3) * ln(-x + a), ((pow(x, 4) - pow(a, 4)) / 4) * ln(a - x) - pow(x, 4) / 16 -
                                          a * pow(x, 3) / 12 - pow(a, 2) * pow(x, 2) / 8 -
                                          pow(a, 3) * x / 4};
    // Replacing b by -b in 1021 flips just the terms with an odd power of b. That is why a x^3 /
    // (12 b) and a^3 x / (4 b^3) are added while the other two stay subtracted.
    case 1023:
      return {pow(x, 3) * ln(b * x + a),
              ((pow(b, 4) * pow(x, 4) - pow(a, 4)) / (4 * pow(b, 4))) * ln(b * x + a) -
                  pow(x, 4) / 16 + a * pow(x, 3) / (12 * b) -
                  pow(a, 2) * pow(x, 2) / (8 * pow(b, 2)) + pow(a, 3) * x / (4 * pow(b, 3))};
    case 1024:
      return {pow(x, 3) * ln(x + a), ((pow(x, 4) - pow(a, 4)) / 4) * ln(x + a) - pow(x, 4) / 16 +
                                         a * pow(x, 3) / 12 - pow(a, 2) * pow(x, 2) / 8 +
                                         pow(a, 3) * x / 4};
    case 1025:
      return {pow(x, 2) * ln(-(b * x) + a),
              ((pow(b, 3) * pow(x, 3) - pow(a, 3)) / (3 * pow(b, 3))) * ln(a - b * x) -
                  pow(x, 3) / 9 - a * pow(x, 2) / (6 * b) - pow(a, 2) * x / (3 * pow(b, 2))};
    // With a cubic the sign of the constant matters: x^3 + a^3 vanishes at x = -a, where x + a
    // does, while 1028 needs x^3 - a^3 for a - x. The quartics in 1022 and 1024 can share -a^4,
    // because a fourth power hides the sign.
    case 1026:
      return {pow(x, 2) * ln(x + a), ((pow(x, 3) + pow(a, 3)) / 3) * ln(x + a) - pow(x, 3) / 9 +
                                         a * pow(x, 2) / 6 - pow(a, 2) * x / 3};
    case 1027:
      return {pow(x, 2) * ln(b * x + a),
              ((pow(b, 3) * pow(x, 3) + pow(a, 3)) / (3 * pow(b, 3))) * ln(b * x + a) -
                  pow(x, 3) / 9 + a * pow(x, 2) / (6 * b) - pow(a, 2) * x / (3 * pow(b, 2))};
    case 1028:
      return {pow(x, 2) * ln(-x + a), ((pow(x, 3) - pow(a, 3)) / 3) * ln(a - x) - pow(x, 3) / 9 -
                                          a * pow(x, 2) / 6 - pow(a, 2) * x / 3};
    case 1029: return {sin(x / a), -(a * cos(x / a))};
    case 1030: return {sin(-(x / a)), a * cos(x / a)};
    case 1031: return {pow(sin(x), 2), (x - sin(x) * cos(x)) / 2};
    case 1032: return {pow(sin(a * x), 2), x / 2 - sin(2 * a * x) / (4 * a)};
    case 1033: return {pow(sin(-(a * x)), 2), x / 2 - sin(2 * a * x) / (4 * a)};
    case 1034: return {pow(sin(x), 3), pow(cos(x), 3) / 3 - cos(x)};
    case 1035:
      return {pow(sin(x), 4), -(pow(sin(x), 3) * cos(x) / 4) - 3 * sin(x) * cos(x) / 8 + 3 * x / 8};
    // The power is first written as multiple angles: sin(x)^5 = (10 sin(x) - 5 sin(3x) + sin(5x))
    // / 16. Integrating divides by 1, 3 and 5, hence 5/8, 5/48 and 1/80. Rules 1038 and 1042 to
    // 1045 get their coefficients in this way too.
    case 1036: return {pow(sin(x), 5), -(5 * cos(x) / 8) + 5 * cos(3 * x) / 48 - cos(5 * x) / 80};
    case 1037:
      return {pow(sin(x), 6), -(frac(1, 6) * cos(x) * pow(sin(x), 5)) -
                                  frac(5, 24) * cos(x) * pow(sin(x), 3) -
                                  frac(5, 16) * cos(x) * sin(x) + frac(5, 16) * x};
    case 1038:
      return {pow(sin(x), 7),
              -(35 * cos(x) / 64) + 7 * cos(3 * x) / 64 - 7 * cos(5 * x) / 320 + cos(7 * x) / 448};
    // Each use lowers n by 2. At n = 2 it gives -sin(x) cos(x) / 2 plus half the integral of 1, in
    // agreement with 1031; at n = 1 the factor n - 1 becomes 0 and only -cos(x) is left. The rule
    // cannot be used at n = 0.
    case 1039:
      return {pow(sin(x), n),
              -(pow(sin(x), n - 1) * cos(x)) / n + ((n - 1) / n) * integral(pow(sin(x), n - 2))};
    // Only the finished term is divided by a. The remaining integral still has a x as its argument
    // and picks up its own 1 / a when it is resolved, so dividing it here would count the factor
    // twice.
    case 1040:
      return {pow(sin(a * x), n), -(pow(sin(a * x), n - 1) * cos(a * x)) / (n * a) +
                                      ((n - 1) / n) * integral(pow(sin(a * x), n - 2))};
    case 1041: return {pow(cos(x), 2), x / 2 + sin(2 * x) / 4};
    case 1042: return {pow(cos(x), 3), 3 * sin(x) / 4 + sin(3 * x) / 12};
    case 1043: return {pow(cos(x), 4), 3 * x / 8 + sin(2 * x) / 4 + sin(4 * x) / 32};
    case 1044: return {pow(cos(x), 5), 5 * sin(x) / 8 + 5 * sin(3 * x) / 48 + sin(5 * x) / 80};
    case 1045:
      return {pow(cos(x), 6),
              5 * x / 16 + 15 * sin(2 * x) / 64 + 3 * sin(4 * x) / 64 + sin(6 * x) / 192};
    case 1046:
      return {pow(cos(x), n),
              pow(cos(x), n - 1) * sin(x) / n + ((n - 1) / n) * integral(pow(cos(x), n - 2))};
    case 1047:
      return {pow(cos(a * x), n), pow(cos(a * x), n - 1) * sin(a * x) / (n * a) +
                                      ((n - 1) / n) * integral(pow(cos(a * x), n - 2))};
    case 1048: return {pow(tan(x), 2), tan(x) - x};
    case 1049: return {pow(tan(x), 4), pow(tan(x), 3) / 3 - tan(x) + x};
    // Follows from tan^2 = sec^2 - 1: the sec^2 part integrates to a power of tan and the -1
    // leaves the lower integral. At n = 2 it reduces to tan(x) minus the integral of 1, as in
    // 1048. It needs n != 1.
    case 1050: return {pow(tan(x), n), pow(tan(x), n - 1) / (n - 1) - integral(pow(tan(x), n - 2))};
    case 1051:
      return {pow(tan(a * x), n),
              pow(tan(a * x), n - 1) / (a * (n - 1)) - integral(pow(tan(a * x), n - 2))};
    case 1052: return {cot(x), ln(abs(sin(x)))};
    case 1053: return {pow(cot(x), 2), -cot(x) - x};
    case 1054: return {pow(cot(x), 4), -(pow(cot(x), 3) / 3) + cot(x) + x};
    // The derivative of cot is -csc^2, so the power term is negative here although it is positive
    // for tan. The remaining integral is subtracted in both.
    case 1055:
      return {pow(cot(x), n), -(pow(cot(x), n - 1) / (n - 1)) - integral(pow(cot(x), n - 2))};
    case 1056:
      return {pow(cot(a * x), n),
              -(pow(cot(a * x), n - 1) / (a * (n - 1))) - integral(pow(cot(a * x), n - 2))};
    case 1057: return {pow(sec(x), 2), tan(x)};
    case 1058: return {pow(csc(x), 2), -cot(x)};
    case 1059: return {x * sin(x), sin(x) - x * cos(x)};
    case 1060: return {pow(x, 2) * sin(x), 2 * x * sin(x) - (pow(x, 2) - 2) * cos(x)};
    // With t = tan(x / 2) the integrand becomes 2 / ((a + 1) + (a - 1) t^2) dt. Coefficients of
    // equal sign give the arctan, of opposite sign the logarithm, and at abs(a) = 1 one of them
    // vanishes, so that value needs its own form. For a = 2 the result is (2 / sqrt(3)) *
    // arctan(tan(x / 2) / sqrt(3)).
    case 1061:
      return {
          1 / (cos(x) + a),
          cases(when(abs(a) == 1, sin(x) / (1 + a * cos(x))),
                when(abs(a) != 1,
                     cases(when(abs(a) > 1, (2 / sqrt(pow(a, 2) - 1)) *
                                                arctan((a - 1) * tan(x / 2) / sqrt(pow(a, 2) - 1))),
                           when(abs(a) < 1,
                                (1 / sqrt(1 - pow(a, 2))) *
                                    ln(abs(((1 - a) * tan(x / 2) + sqrt(1 - pow(a, 2))) /
                                           ((1 - a) * tan(x / 2) - sqrt(1 - pow(a, 2)))))))))};
    // In the equal case a and b trade places in the denominator so that one formula serves both
    // signs: a = 1, b = -1 gives sin(x) / (cos(x) - 1), whose derivative is 1 / (1 - cos(x)). The
    // arctan form avoids tan(x / 2) and relies on (b + a cos(x))^2 + (a^2 - b^2) sin(x)^2 = (a + b
    // cos(x))^2.
    case 1062:
      return {
          1 / (b * cos(x) + a),
          cases(
              when(abs(a) == abs(b), sin(x) / (b + a * cos(x))),
              when(abs(a) != abs(b),
                   cases(when(abs(a) > abs(b),
                              (1 / sqrt(pow(a, 2) - pow(b, 2))) *
                                  arctan(sqrt(pow(a, 2) - pow(b, 2)) * sin(x) / (b + a * cos(x)))),
                         when(abs(a) < abs(b),
                              (1 / sqrt(pow(b, 2) - pow(a, 2))) *
                                  ln(abs((sqrt(pow(b, 2) - pow(a, 2)) * tan(x / 2) + a + b) /
                                         (sqrt(pow(b, 2) - pow(a, 2)) * tan(x / 2) - a - b)))))))};
    // Changing the sign of cos swaps the half-angle coefficients of 1061, to a - 1 and a + 1, so a
    // + 1 now multiplies tan(x / 2) and the logarithm's quotient is turned over.
    case 1063:
      return {
          1 / (-cos(x) + a),
          cases(when(abs(a) == 1, -(sin(x) / (1 - a * cos(x)))),
                when(abs(a) != 1,
                     cases(when(abs(a) > 1, (2 / sqrt(pow(a, 2) - 1)) *
                                                arctan((a + 1) * tan(x / 2) / sqrt(pow(a, 2) - 1))),
                           when(abs(a) < 1,
                                (1 / sqrt(1 - pow(a, 2))) *
                                    ln(abs(((a + 1) * tan(x / 2) - sqrt(1 - pow(a, 2))) /
                                           ((a + 1) * tan(x / 2) + sqrt(1 - pow(a, 2)))))))))};
    // Same rule as 1050 with the factor 1 / (n - 1) written in front; a change to one belongs in
    // the other.
    case 1064:
      return {pow(tan(x), n), (1 / (n - 1)) * pow(tan(x), n - 1) - integral(pow(tan(x), n - 2))};
    case 1065: return {sin(x) * cos(x), pow(sin(x), 2) / 2};
    case 1066: return {cos(x) * pow(sin(x), m), pow(sin(x), m + 1) / (m + 1)};
    case 1067: return {pow(cos(x), n) * sin(x), -(pow(cos(x), n + 1) / (n + 1))};
    // Lowers both exponents by 2 at once. For m = n = 2 it gives sin(x) cos(x) (sin(x)^2 - 1/2) /
    // 4 plus 1/8 of the integral of 1. Neither m + n = 0 nor m + n = 2 is allowed, since both sums
    // are divisors.
    case 1068:
      return {pow(sin(x), m) * pow(cos(x), n),
              (pow(sin(x), m - 1) * pow(cos(x), n - 1) / (m + n)) *
                      (pow(sin(x), 2) - (n - 1) / (m + n - 2)) +
                  ((m - 1) * (n - 1) / ((m + n) * (m + n - 2))) *
                      integral(pow(sin(x), m - 2) * pow(cos(x), n - 2))};
    // With t = tan(x / 2) the denominator is a t^2 + 2 t + a. Multiplied by a it becomes (a t +
    // 1)^2 + (a^2 - 1), which is where a t + 1 and the test of abs(a) against 1 come from.
    case 1069:
      return {1 / (sin(x) + a),
              cases(when(abs(a) > 1, (2 / sqrt(pow(a, 2) - 1)) *
                                         arctan((a * tan(x / 2) + 1) / sqrt(pow(a, 2) - 1))),
                    when(abs(a) < 1, (1 / sqrt(1 - pow(a, 2))) *
                                         ln(abs((a * tan(x / 2) + 1 - sqrt(1 - pow(a, 2))) /
                                                (a * tan(x / 2) + 1 + sqrt(1 - pow(a, 2)))))))};
    case 1070:
      return {1 / (b * sin(x) + a),
              cases(when(abs(a) > abs(b),
                         (2 / sqrt(pow(a, 2) - pow(b, 2))) *
                             arctan((a * tan(x / 2) + b) / sqrt(pow(a, 2) - pow(b, 2)))),
                    when(abs(a) < abs(b),
                         (1 / sqrt(pow(b, 2) - pow(a, 2))) *
                             ln(abs((a * tan(x / 2) + b - sqrt(pow(b, 2) - pow(a, 2))) /
                                    (a * tan(x / 2) + b + sqrt(pow(b, 2) - pow(a, 2)))))))};
    // One formula covers both signs of a unit a: a = -1 gives cos(x) / (1 + sin(x)), with
    // derivative -1 / (1 + sin(x)), which equals 1 / (-1 - sin(x)).
    case 1071:
      return {
          1 / (-sin(x) + a),
          cases(when(abs(a) == 1, cos(x) / (1 - a * sin(x))),
                when(abs(a) != 1,
                     cases(when(abs(a) > 1, (2 / sqrt(pow(a, 2) - 1)) *
                                                arctan((a * tan(x / 2) - 1) / sqrt(pow(a, 2) - 1))),
                           when(abs(a) < 1,
                                (1 / sqrt(1 - pow(a, 2))) *
                                    ln(abs((a * tan(x / 2) - 1 - sqrt(1 - pow(a, 2))) /
                                           (a * tan(x / 2) - 1 + sqrt(1 - pow(a, 2)))))))))};
    case 1072: return {x / sqrt(a - b * pow(x, 2)), -(sqrt(a - b * pow(x, 2)) / b)};
    case 1073: return {x / sqrt(a + b * pow(x, 2)), sqrt(a + b * pow(x, 2)) / b};
    // The exponent must stay a fraction; the int expression 3 / 2 is 1 and would describe another
    // integrand.
    case 1074: return {x / pow(a - pow(x, 2), frac(3, 2)), 1 / sqrt(a - pow(x, 2))};
    case 1075:
      return {1 / (pow(x, 2) - a), (1 / (2 * sqrt(a))) * ln(abs((x - sqrt(a)) / (x + sqrt(a))))};
    case 1076: return {pow(a * x + b, n), pow(a * x + b, n + 1) / (a * (n + 1))};
    // Writes x as ((a x + b) - b) / a and integrates two powers of a x + b. Both n = -1 and n = -2
    // would divide by zero, and 1078 and 1079 supply these two exponents with logarithms.
    case 1077:
      return {pow(a * x + b, n) * x, pow(a * x + b, n + 2) / (pow(a, 2) * (n + 2)) -
                                         b * pow(a * x + b, n + 1) / (pow(a, 2) * (n + 1))};
    case 1078: return {pow(a * x + b, -1) * x, x / a - (b / pow(a, 2)) * ln(abs(a * x + b))};
    case 1079:
      return {x / pow(a * x + b, 2), (1 / pow(a, 2)) * (ln(abs(a * x + b)) + b / (a * x + b))};
    case 1080: return {1 / ((a * x + b) * x), (1 / b) * ln(abs(x / (a * x + b)))};
    // With u = sqrt(a x + b) this is the integral of 2 / (u^2 - b) du, so the sign of b selects
    // the form. For b = -4 the second branch is arctan(sqrt((a x + b) / 4)), with coefficient 2 /
    // 2 = 1.
    case 1081:
      return {1 / (sqrt(a * x + b) * x),
              cases(when(b > 0, (1 / sqrt(b)) * ln(abs((sqrt(a * x + b) - sqrt(b)) /
                                                       (sqrt(a * x + b) + sqrt(b))))),
                    when(b < 0, (2 / sqrt(abs(b))) * arctan(sqrt((a * x + b) / abs(b)))))};
    case 1082: return {1 / (sqrt(a * x - b) * x), (2 / sqrt(b)) * arctan(sqrt((a * x - b) / b))};
    // Integration by parts removes the square of x. What remains is the integrand of 1081 apart
    // from the order of its factors.
    case 1083:
      return {sqrt(a * x + b) / pow(x, 2),
              -(sqrt(a * x + b) / x) + (a / 2) * integral(1 / (x * sqrt(a * x + b)))};
    // The leading minus for a < 0 comes from the integrand itself: for a = -4, 1 / (-4 - x^2) = -1
    // / (x^2 + 4), giving -arctan(x / 2) / 2.
    case 1084:
      return {1 / (a - pow(x, 2)),
              cases(when(a > 0, (1 / (2 * sqrt(a))) * ln(abs((x + sqrt(a)) / (x - sqrt(a))))),
                    when(a < 0, -((1 / sqrt(abs(a))) * arctan(x / sqrt(abs(a))))))};
    case 1085:
      return {sqrt(a + pow(x, 2)) / x,
              cases(when(a > 0, sqrt(a + pow(x, 2)) -
                                    sqrt(a) * ln(abs((sqrt(a + pow(x, 2)) + sqrt(a)) / x))),
                    when(a < 0, sqrt(a + pow(x, 2)) -
                                    sqrt(abs(a)) * arctan(sqrt(a + pow(x, 2)) / sqrt(abs(a)))))};
    // Both branches equal x / (2 a (a + x^2)) plus 1 / (2 a) times the integral of 1 / (a + x^2).
    // That a must keep its sign; only the one under the root takes abs. For a = -4 the logarithm's
    // coefficient is 1 / (4 * -4 * 2) = -1/32.
    case 1086:
      return {1 / pow(a + pow(x, 2), 2),
              cases(when(a > 0, x / (2 * a * (a + pow(x, 2))) +
                                    (1 / (2 * a * sqrt(a))) * arctan(x / sqrt(a))),
                    when(a < 0, x / (2 * a * (a + pow(x, 2))) +
                                    (1 / (4 * a * sqrt(abs(a)))) *
                                        ln(abs((x - sqrt(abs(a))) / (x + sqrt(abs(a)))))))};
    case 1087:
      return {
          1 / pow(a - pow(x, 2), 2),
          cases(when(a > 0, x / (2 * a * (a - pow(x, 2))) +
                                (1 / (4 * a * sqrt(a))) * ln(abs((x + sqrt(a)) / (x - sqrt(a))))),
                when(a < 0, x / (2 * a * (a - pow(x, 2))) -
                                (1 / (2 * a * sqrt(abs(a)))) * arctan(x / sqrt(abs(a)))))};
    case 1088:
      return {sqrt(pow(a, 2) + pow(x, 2)) / pow(x, 2),
              -(sqrt(pow(a, 2) + pow(x, 2)) / x) + ln(x + sqrt(pow(a, 2) + pow(x, 2)))};
    case 1089:
      return {sqrt(-pow(x, 2) + a) / x,
              sqrt(-pow(x, 2) + a) - sqrt(a) * ln(abs((sqrt(-pow(x, 2) + a) + sqrt(a)) / x))};
    case 1090:
      return {pow(x, 2) / sqrt(-pow(x, 2) + a),
              -(x * sqrt(-pow(x, 2) + a) / 2) + (a / 2) * arcsin(x / sqrt(a))};
    case 1091:
      return {pow(pow(x, 2) - a, n / 2),
              x * pow(pow(x, 2) - a, n / 2) / (n + 1) -
                  (n * a / (n + 1)) * integral(pow(pow(x, 2) - a, (n - 2) / 2))};
    // The general form divides by n - 2, so n = 2 is handed on as the plain integrand of 1075. At
    // n = 3 the factor n - 3 is 0 and the chain ends with -x / (a sqrt(x^2 - a)).
    case 1092:
      return {1 / pow(pow(x, 2) - a, n / 2),
              cases(when(n != 2, -(x / ((n - 2) * a * pow(pow(x, 2) - a, (n - 2) / 2))) -
                                     ((n - 3) / ((n - 2) * a)) *
                                         integral(1 / pow(pow(x, 2) - a, (n - 2) / 2))),
                    when(n == 2, integral(1 / (pow(x, 2) - a))))};
    case 1093: return {pow(pow(x, 2) - a, n / 2) * x, pow(sqrt(pow(x, 2) - a), n + 2) / (n + 2)};
    case 1094:
      return {x / pow(pow(x, 2) - a, n / 2),
              cases(when(n != 2, -(1 / ((n - 2) * pow(pow(x, 2) - a, (n - 2) / 2)))),
                    when(n == 2, ln(abs(pow(x, 2) - a)) / 2))};
    // abs makes the answer hold for negative x too: the derivative of arcsec(abs(x / sqrt(a))) is
    // sqrt(a) / (x sqrt(x^2 - a)) on both sides.
    case 1095:
      return {sqrt(pow(x, 2) - a) / x, sqrt(pow(x, 2) - a) - sqrt(a) * arcsec(abs(x / sqrt(a)))};
    // Completing the square gives 2 a x - x^2 = a^2 - (x - a)^2. The divisor is abs(a) because
    // sqrt(a^2) is never negative; a plain a would flip the sign of the answer for negative a.
    case 1096: return {1 / sqrt(2 * a * x - pow(x, 2)), arcsin((x - a) / abs(a))};
    // Each step lowers n by 2, that is, the exponent n / 2 by 1. For n = 1 it gives (2 x - a)
    // sqrt(a x - x^2) / 4 plus a^2 / 8 times the integral of 1 / sqrt(a x - x^2).
    case 1097:
      return {pow(-pow(x, 2) + a * x, n / 2),
              cases(when(n > 0, (2 * x - a) * pow(-pow(x, 2) + a * x, n / 2) / (2 * (n + 1)) +
                                    (n * pow(a, 2) / (4 * (n + 1))) *
                                        integral(pow(-pow(x, 2) + a * x, (n - 2) / 2))))};
    case 1098: return {sqrt(-pow(x, 2) + x) / x, sqrt(x - pow(x, 2)) + arcsin(2 * x - 1) / 2};
    case 1099:
      return {sqrt(-pow(x, 2) + a * x) / x,
              sqrt(a * x - pow(x, 2)) + (a / 2) * arcsin((2 * x - a) / abs(a))};
    case 1100:
      return {sqrt(-pow(x, 2) + x) / pow(x, 2), -(2 * sqrt(x - pow(x, 2)) / x) - arcsin(2 * x - 1)};
    default: return {};
  }
}

}  // namespace integral_table

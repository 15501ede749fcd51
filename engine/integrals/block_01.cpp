// Integrals 1 to 100: exponentials, logarithms, sinh and cosh.
#include "engine/integrals/blocks.h"

namespace integral_table {

Entry BuildIntegralRulesBlock1(int number) {
  switch (number) {
    case 1: return {exp(sqrt(x)) / sqrt(x), 2 * exp(sqrt(x))};
    case 2:
      return {exp(a * x) / x,
              ln(x) + a * x + pow(a * x, 2) / (2 * factorial(2)) +
                  pow(a * x, 3) / (3 * factorial(3)) + pow(a * x, 4) / (4 * factorial(4)) +
                  pow(a * x, 5) / (5 * factorial(5)) + pow(a * x, 6) / (6 * factorial(6)) +
                  pow(a * x, 7) / (7 * factorial(7)) + pow(a * x, 8) / (8 * factorial(8)) +
                  pow(a * x, 9) / (9 * factorial(9)) + pow(a * x, 10) / (10 * factorial(10)) +
                  andSoOn()};
    case 3:
      return {exp(x) / x, ln(x) + x + pow(x, 2) / (2 * factorial(2)) +
                              pow(x, 3) / (3 * factorial(3)) + pow(x, 4) / (4 * factorial(4)) +
                              pow(x, 5) / (5 * factorial(5)) + pow(x, 6) / (6 * factorial(6)) +
                              pow(x, 7) / (7 * factorial(7)) + pow(x, 8) / (8 * factorial(8)) +
                              pow(x, 9) / (9 * factorial(9)) + pow(x, 10) / (10 * factorial(10)) +
                              andSoOn()};
    case 4:
      return {exp(a * x) / pow(x, n), -exp(a * x) / ((n - 1) * pow(x, n - 1)) +
                                          (a / (n - 1)) * integral(exp(a * x) / pow(x, n - 1))};
    case 5: return {1 / (b + c * exp(a * x)), x / b - (1 / (a * b)) * ln(b + c * exp(a * x))};
    case 6:
      return {1 / pow(b + c * exp(a * x), 2), x / pow(b, 2) + 1 / (a * b * (b + c * exp(a * x))) -
                                                  (1 / (a * pow(b, 2))) * ln(b + c * exp(a * x))};
    case 7:
      return {1 / pow(b + exp(x), 2),
              x / pow(b, 2) + 1 / (b * (b + exp(x))) - (1 / pow(b, 2)) * ln(b + exp(x))};
    case 8:
      return {1 / pow(b + c * exp(x), 2),
              x / pow(b, 2) + 1 / (b * (b + c * exp(x))) - (1 / pow(b, 2)) * ln(b + c * exp(x))};
    case 9:
      return {1 / pow(b + exp(a * x), 2), x / pow(b, 2) + 1 / (a * b * (b + exp(a * x))) -
                                              (1 / (a * pow(b, 2))) * ln(b + exp(a * x))};
    case 10:
      return {exp(a * x) * x * cos(b * x),
              (a * cos(b * x) + b * sin(b * x)) * x * exp(a * x) / (pow(a, 2) + pow(b, 2)) -
                  exp(a * x) * ((pow(a, 2) - pow(b, 2)) * cos(b * x) + 2 * a * b * sin(b * x)) /
                      pow(pow(a, 2) + pow(b, 2), 2)};
    case 11:
      return {
          exp(x) * x * cos(b * x),
          (cos(b * x) + b * sin(b * x)) * x * exp(x) / (1 + pow(b, 2)) -
              exp(x) * ((1 - pow(b, 2)) * cos(b * x) + 2 * b * sin(b * x)) / pow(1 + pow(b, 2), 2)};
    case 12:
      return {exp(a * x) * x * cos(x),
              (a * cos(x) + sin(x)) * x * exp(a * x) / (pow(a, 2) + 1) -
                  exp(a * x) * ((pow(a, 2) - 1) * cos(x) + 2 * a * sin(x)) / pow(pow(a, 2) + 1, 2)};
    case 13:
      return {exp(a * x) * ln(x), exp(a * x) * ln(x) / a - (1 / a) * integral(exp(a * x) / x)};
    case 14: return {exp(x) * ln(x), exp(x) * ln(x) - integral(exp(x) / x)};
    case 15:
      return {exp(a * x) * pow(sin(b * x), n),
              (exp(a * x) * pow(sin(b * x), n - 1) / (pow(a, 2) + pow(n, 2) * pow(b, 2))) *
                      (a * sin(b * x) - n * b * cos(b * x)) +
                  (n * (n - 1) * pow(b, 2) / (pow(a, 2) + pow(n, 2) * pow(b, 2))) *
                      integral(exp(a * x) * pow(sin(b * x), n - 2))};
    case 16:
      return {exp(a * x) * pow(cos(b * x), n),
              (exp(a * x) * pow(cos(b * x), n - 1) / (pow(a, 2) + pow(n, 2) * pow(b, 2))) *
                      (a * cos(b * x) + n * b * sin(b * x)) +
                  (n * (n - 1) * pow(b, 2) / (pow(a, 2) + pow(n, 2) * pow(b, 2))) *
                      integral(exp(a * x) * pow(cos(b * x), n - 2))};
    case 17:
      return {exp(x) * pow(cos(b * x), n),
              (exp(x) * pow(cos(b * x), n - 1) / (1 + pow(n, 2) * pow(b, 2))) *
                      (cos(b * x) + n * b * sin(b * x)) +
                  (n * (n - 1) * pow(b, 2) / (1 + pow(n, 2) * pow(b, 2))) *
                      integral(exp(x) * pow(cos(b * x), n - 2))};
    case 18:
      return {exp(x) * pow(sin(b * x), n),
              (exp(x) * pow(sin(b * x), n - 1) / (1 + pow(n, 2) * pow(b, 2))) *
                      (sin(b * x) - n * b * cos(b * x)) +
                  (n * (n - 1) * pow(b, 2) / (1 + pow(n, 2) * pow(b, 2))) *
                      integral(exp(x) * pow(sin(b * x), n - 2))};
    case 19: return {exp(-pow(x, 2)) * x, -(frac(1, 2) * exp(-pow(x, 2)))};
    case 20:
      return {pow(ln(x), n) / x,
              cases(when(n != -1, pow(ln(x), n + 1) / (n + 1)), when(n == -1, ln(ln(x))))};
    case 21:
      return {1 / ln(x),
              ln(ln(x)) + ln(x) + pow(ln(x), 2) / (2 * factorial(2)) +
                  pow(ln(x), 3) / (3 * factorial(3)) + pow(ln(x), 4) / (4 * factorial(4)) +
                  pow(ln(x), 5) / (5 * factorial(5)) + pow(ln(x), 6) / (6 * factorial(6)) +
                  pow(ln(x), 7) / (7 * factorial(7)) + pow(ln(x), 8) / (8 * factorial(8)) +
                  pow(ln(x), 9) / (9 * factorial(9)) + pow(ln(x), 10) / (10 * factorial(10)) +
                  andSoOn()};
    case 22:
      return {pow(x, m) / ln(x),
              ln(ln(x)) + ln(x) * (m + 1) + (pow(ln(x), 2) / (2 * factorial(2))) * pow(m + 1, 2) +
                  (pow(ln(x), 3) / (3 * factorial(3))) * pow(m + 1, 3) +
                  (pow(ln(x), 4) / (4 * factorial(4))) * pow(m + 1, 4) +
                  (pow(ln(x), 5) / (5 * factorial(5))) * pow(m + 1, 5) +
                  (pow(ln(x), 6) / (6 * factorial(6))) * pow(m + 1, 6) +
                  (pow(ln(x), 7) / (7 * factorial(7))) * pow(m + 1, 7) +
                  (pow(ln(x), 8) / (8 * factorial(8))) * pow(m + 1, 8) +
                  (pow(ln(x), 9) / (9 * factorial(9))) * pow(m + 1, 9) +
                  (pow(ln(x), 10) / (10 * factorial(10))) * pow(m + 1, 10) + andSoOn()};
    case 23:
      return {pow(x, m) * pow(ln(x), n),
              pow(x, m + 1) * pow(ln(x), n) / (m + 1) -
                  (n / (m + 1)) * integral(pow(x, m) * pow(ln(x), n - 1))};
    case 24: return {ln(sqrt(x)) / sqrt(x), sqrt(x) * (ln(x) - 2)};
    case 25:
      return {pow(x, m) * ln(pow(x, 2) + a),
              pow(x, m + 1) * ln(pow(x, 2) + a) / (m + 1) -
                  (2 / (m + 1)) * integral(pow(x, m + 2) / (pow(x, 2) + a))};
    case 26:
      return {pow(x, m) / (pow(x, 2) + a),
              integral(pow(x, m - 2)) - integral(pow(x, m - 2) / (pow(x, 2) + a)) * a};
    case 27:
      return {pow(x, 2) * sinh(a * x),
              (pow(x, 2) / a + 2 / pow(a, 3)) * cosh(a * x) - (2 * x / pow(a, 2)) * sinh(a * x)};
    case 28: return {pow(x, 2) * sinh(x), (pow(x, 2) + 2) * cosh(x) - 2 * x * sinh(x)};
    case 29:
      return {sinh(a * x) / x,
              a * x + pow(a * x, 3) / (3 * factorial(3)) + pow(a * x, 5) / (5 * factorial(5)) +
                  pow(a * x, 7) / (7 * factorial(7)) + pow(a * x, 9) / (9 * factorial(9)) +
                  pow(a * x, 11) / (11 * factorial(11)) + pow(a * x, 13) / (13 * factorial(13)) +
                  pow(a * x, 15) / (15 * factorial(15)) + andSoOn()};
    case 30:
      return {sinh(x) / x, x + pow(x, 3) / (3 * factorial(3)) + pow(x, 5) / (5 * factorial(5)) +
                               pow(x, 7) / (7 * factorial(7)) + pow(x, 9) / (9 * factorial(9)) +
                               pow(x, 11) / (11 * factorial(11)) +
                               pow(x, 13) / (13 * factorial(13)) +
                               pow(x, 15) / (15 * factorial(15)) + andSoOn()};
    case 31:
      return {cosh(x) / x, ln(abs(x)) + pow(x, 2) / (2 * factorial(2)) +
                               pow(x, 4) / (4 * factorial(4)) + pow(x, 6) / (6 * factorial(6)) +
                               pow(x, 8) / (8 * factorial(8)) + pow(x, 10) / (10 * factorial(10)) +
                               pow(x, 12) / (12 * factorial(12)) +
                               pow(x, 14) / (14 * factorial(14)) +
                               pow(x, 16) / (16 * factorial(16)) + andSoOn()};
    case 32:
      return {cosh(a * x) / x,
              ln(x) + pow(a * x, 2) / (2 * factorial(2)) + pow(a * x, 4) / (4 * factorial(4)) +
                  pow(a * x, 6) / (6 * factorial(6)) + pow(a * x, 8) / (8 * factorial(8)) +
                  pow(a * x, 10) / (10 * factorial(10)) + pow(a * x, 12) / (12 * factorial(12)) +
                  pow(a * x, 14) / (14 * factorial(14)) + pow(a * x, 16) / (16 * factorial(16)) +
                  andSoOn()};
    case 33: return {sinh(a * x) / pow(x, 2), -(sinh(a * x) / x) + a * integral(cosh(a * x) / x)};
    case 34: return {sinh(x) / pow(x, 2), -(sinh(x) / x) + integral(cosh(x) / x)};
    case 35: return {cosh(a * x) / pow(x, 2), -(cosh(a * x) / x) + a * integral(sinh(a * x) / x)};
    case 36: return {cosh(x) / pow(x, 2), -(cosh(x) / x) + integral(sinh(x) / x)};
    case 37: return {1 / sinh(a * x), (1 / a) * ln(abs(tanh(a * x / 2)))};
    case 38: return {1 / sinh(x), ln(abs(tanh(x / 2)))};
    case 39: return {pow(sinh(a * x), 2), sinh(a * x) * cosh(a * x) / (2 * a) - x / 2};
    case 40: return {pow(sinh(x), 2), sinh(x) * cosh(x) / 2 - x / 2};
    case 41:
      return {pow(sinh(a * x), 2) * x,
              x * sinh(2 * a * x) / (4 * a) + -cosh(2 * a * x) / (8 * pow(a, 2)) - pow(x, 2) / 4};
    case 42: return {1 / pow(sinh(a * x), 2), -coth(a * x) / a};
    case 43: return {1 / pow(sinh(x), 2), -coth(x)};
    case 44:
      return {
          sinh(a * x) * sinh(b * x),
          cases(when(a != b, sinh((a + b) * x) / (2 * (a + b)) - sinh((a - b) * x) / (2 * (a - b))),
                when(a == b, sinh(a * x) * cosh(a * x) / (2 * a) - x / 2))};
    case 45:
      return {
          sinh(a * x) * sin(b * x),
          (a * cosh(a * x) * sin(b * x) - b * sinh(a * x) * cos(b * x)) / (pow(a, 2) + pow(b, 2))};
    case 46:
      return {sinh(x) * sinh(b * x),
              sinh((1 + b) * x) / (2 * (1 + b)) - sinh((1 - b) * x) / (2 * (1 - b))};
    case 47:
      return {sinh(x) * sin(b * x),
              (cosh(x) * sin(b * x) - b * sinh(x) * cos(b * x)) / (1 + pow(b, 2))};
    case 48:
      return {sinh(a * x) * sin(x),
              (a * cosh(a * x) * sin(x) - sinh(a * x) * cos(x)) / (pow(a, 2) + 1)};
    case 49: return {sinh(x) * sin(x), (cosh(x) * sin(x) - sinh(x) * cos(x)) / 2};
    case 50:
      return {
          sinh(a * x) * cos(b * x),
          (a * cosh(a * x) * cos(b * x) + b * sinh(a * x) * sin(b * x)) / (pow(a, 2) + pow(b, 2))};
    case 51:
      return {sinh(x) * cos(b * x),
              (cosh(x) * cos(b * x) + b * sinh(x) * sin(b * x)) / (1 + pow(b, 2))};
    case 52:
      return {sinh(a * x) * cos(x),
              (a * cosh(a * x) * cos(x) + sinh(a * x) * sin(x)) / (pow(a, 2) + 1)};
    case 53: return {sinh(x) * cos(x), (cosh(x) * cos(x) + sinh(x) * sin(x)) / 2};
    case 54:
      return {1 / (b + sinh(a * x)),
              (1 / (a * sqrt(pow(b, 2) + 1))) * ln(abs((exp(a * x) + b - sqrt(pow(b, 2) + 1)) /
                                                       (exp(a * x) + b + sqrt(pow(b, 2) + 1))))};
    case 55:
      return {1 / (b + sinh(x)),
              (1 / sqrt(pow(b, 2) + 1)) *
                  ln(abs((exp(x) + b - sqrt(pow(b, 2) + 1)) / (exp(x) + b + sqrt(pow(b, 2) + 1))))};
    case 56:
      return {1 / pow(b + sinh(a * x), 2),
              -cosh(a * x) / (a * (pow(b, 2) + 1) * (b + sinh(a * x))) +
                  (b / (pow(b, 2) + 1)) * integral(1 / (b + sinh(a * x)))};
    case 57:
      return {1 / pow(b + c * sinh(a * x), 2),
              -(c * cosh(a * x)) / (a * (pow(b, 2) + pow(c, 2)) * (b + c * sinh(a * x))) +
                  (b / (pow(b, 2) + pow(c, 2))) * integral(1 / (b + c * sinh(a * x)))};
    case 58:
      return {1 / pow(b + c * sinh(x), 2),
              -(c * cosh(x)) / ((pow(b, 2) + pow(c, 2)) * (b + c * sinh(x))) +
                  (b / (pow(b, 2) + pow(c, 2))) * integral(1 / (b + c * sinh(x)))};
    case 59:
      return {1 / pow(b + c * sinh(a * x), 2),
              -(c * cosh(a * x)) / (a * (pow(b, 2) + pow(c, 2)) * (b + c * sinh(a * x))) +
                  (b / (pow(b, 2) + pow(c, 2))) * integral(1 / (b + c * sinh(a * x)))};
    case 60:
      return {1 / pow(b + sinh(x), 2), -cosh(x) / ((pow(b, 2) + 1) * (b + sinh(x))) +
                                           (b / (pow(b, 2) + 1)) * integral(1 / (b + sinh(x)))};
    case 61:
      return {pow(x, n) * sinh(a * x),
              pow(x, n) * cosh(a * x) / a - (n / a) * integral(pow(x, n - 1) * cosh(a * x))};
    case 62:
      return {pow(x, n) * sinh(x), pow(x, n) * cosh(x) - n * integral(pow(x, n - 1) * cosh(x))};
    case 63: return {x * cosh(a * x), x * sinh(a * x) / a - cosh(a * x) / pow(a, 2)};
    case 64: return {x * cosh(x), x * sinh(x) - cosh(x)};
    case 65:
      return {pow(x, 2) * cosh(a * x),
              -(2 * x * cosh(a * x)) / pow(a, 2) + (pow(x, 2) / a + 2 / pow(a, 3)) * sinh(a * x)};
    case 66: return {pow(x, 2) * cosh(x), -(2 * x * cosh(x)) + (pow(x, 2) + 2) * sinh(x)};
    case 67:
      return {pow(x, n) * cosh(a * x),
              pow(x, n) * sinh(a * x) / a - (n / a) * integral(pow(x, n - 1) * sinh(a * x))};
    case 68:
      return {pow(x, n) * cosh(x), pow(x, n) * sinh(x) - n * integral(pow(x, n - 1) * sinh(x))};
    case 69: return {1 / cosh(a * x), (2 / a) * arctan(exp(a * x))};
    case 70: return {1 / cosh(x), 2 * arctan(exp(x))};
    case 71: return {pow(cosh(a * x), 2), x / 2 + (sinh(a * x) / (2 * a)) * cosh(a * x)};
    case 72: return {pow(cosh(x), 2), x / 2 + (sinh(x) / 2) * cosh(x)};
    case 73: return {1 / pow(cosh(a * x), 2), tanh(a * x) / a};
    case 74: return {1 / pow(cosh(x), 2), tanh(x)};
    case 75:
      return {
          cosh(a * x) * cosh(b * x),
          cases(when(a != b, sinh((a - b) * x) / (2 * (a - b)) + sinh((a + b) * x) / (2 * (a + b))),
                when(a == b, x / 2 + (sinh(a * x) / (2 * a)) * cosh(a * x)))};
    case 76:
      return {cosh(x) * cosh(b * x),
              sinh((1 - b) * x) / (2 * (1 - b)) + sinh((1 + b) * x) / (2 * (1 + b))};
    case 77:
      return {x * pow(cosh(a * x), 2),
              pow(x, 2) / 4 + x * (sinh(2 * a * x) / (4 * a)) - cosh(2 * a * x) / (8 * pow(a, 2))};
    case 78: return {x * pow(cosh(x), 2), pow(x, 2) / 4 + x * (sinh(2 * x) / 4) - cosh(2 * x) / 8};
    case 79:
      return {
          cosh(a * x) * sin(b * x),
          (a * sinh(a * x) * sin(b * x) - b * cosh(a * x) * cos(b * x)) / (pow(a, 2) + pow(b, 2))};
    case 80:
      return {cosh(a * x) * sin(x),
              (a * sinh(a * x) * sin(x) - cosh(a * x) * cos(x)) / (pow(a, 2) + 1)};
    case 81:
      return {cosh(x) * sin(b * x),
              (sinh(x) * sin(b * x) - b * cosh(x) * cos(b * x)) / (1 + pow(b, 2))};
    case 82: return {cosh(x) * sin(x), (sinh(x) * sin(x) - cosh(x) * cos(x)) / 2};
    case 83:
      return {
          cosh(a * x) * cos(b * x),
          (a * sinh(a * x) * cos(b * x) + b * cosh(a * x) * sin(b * x)) / (pow(a, 2) + pow(b, 2))};
    case 84:
      return {cosh(x) * cos(b * x),
              (sinh(x) * cos(b * x) + b * cosh(x) * sin(b * x)) / (1 + pow(b, 2))};
    case 85:
      return {cosh(a * x) * cos(x),
              (a * sinh(a * x) * cos(x) + cosh(a * x) * sin(x)) / (pow(a, 2) + 1)};
    case 86: return {cosh(x) * cos(x), (sinh(x) * cos(x) + cosh(x) * sin(x)) / 2};
    case 87: return {1 / (cosh(a * x) + 1), (1 / a) * tanh((a / 2) * x)};
    case 88: return {1 / (cosh(a * x) - 1), (1 / a) * (-coth((a / 2) * x))};
    case 89:
      return {x / (cosh(a * x) + 1),
              (x / a) * tanh(a * x / 2) - (2 / pow(a, 2)) * ln(abs(cosh(frac(1, 2) * a * x)))};
    case 90: return {x / (cosh(x) + 1), x * tanh(x / 2) - 2 * ln(abs(cosh(frac(1, 2) * x)))};
    case 91:
      return {x / (cosh(a * x) - 1),
              -((x / a) * coth(a * x / 2)) + (2 / pow(a, 2)) * ln(abs(sinh(frac(1, 2) * a * x)))};
    case 92: return {x / (cosh(x) - 1), -(x * coth(x / 2)) + 2 * ln(abs(sinh(frac(1, 2) * x)))};
    case 93:
      return {1 / pow(cosh(a * x) + 1, 2),
              (1 / (2 * a)) * tanh(a * x / 2) - (1 / (6 * a)) * pow(tanh(a * x / 2), 3)};
    case 94:
      return {1 / pow(cosh(x) + 1, 2), frac(1, 2) * tanh(x / 2) - frac(1, 6) * pow(tanh(x / 2), 3)};
    case 95:
      return {1 / pow(cosh(a * x) - 1, 2),
              (1 / (2 * a)) * coth(a * x / 2) - (1 / (6 * a)) * pow(coth(a * x / 2), 3)};
    case 96:
      return {1 / pow(cosh(x) - 1, 2), frac(1, 2) * coth(x / 2) - frac(1, 6) * pow(coth(x / 2), 3)};
    case 97:
      return {1 / (b + c * cosh(a * x)),
              cases(when(pow(b, 2) == pow(c, 2), sinh(a * x) / (a * (c + b * cosh(a * x)))),
                    when(pow(b, 2) != pow(c, 2),
                         cases(when(pow(c, 2) > pow(b, 2),
                                    (2 / (a * sqrt(pow(c, 2) - pow(b, 2)))) *
                                        arctan((c * exp(a * x) + b) / sqrt(pow(c, 2) - pow(b, 2)))),
                               when(pow(c, 2) < pow(b, 2),
                                    (1 / (a * sqrt(pow(b, 2) - pow(c, 2)))) *
                                        ln((c * exp(a * x) + b - sqrt(pow(b, 2) - pow(c, 2))) /
                                           (c * exp(a * x) + b + sqrt(pow(b, 2) - pow(c, 2))))))))};
    case 98:
      return {1 / (b + cosh(a * x)),
              cases(when(1 > pow(b, 2), (2 / (a * sqrt(1 - pow(b, 2)))) *
                                            arctan((exp(a * x) + b) / sqrt(1 - pow(b, 2)))),
                    when(1 < pow(b, 2), (1 / (a * sqrt(pow(b, 2) - 1))) *
                                            ln((exp(a * x) + b - sqrt(pow(b, 2) - 1)) /
                                               (exp(a * x) + b + sqrt(pow(b, 2) - 1)))))};
    case 99:
      return {1 / (b + cosh(x)),
              cases(when(pow(b, 2) == 1, sinh(x) / (1 + b * cosh(x))),
                    when(pow(b, 2) != 1,
                         cases(when(1 > pow(b, 2), (2 / sqrt(1 - pow(b, 2))) *
                                                       arctan((exp(x) + b) / sqrt(1 - pow(b, 2)))),
                               when(1 < pow(b, 2), (1 / sqrt(pow(b, 2) - 1)) *
                                                       ln((exp(x) + b - sqrt(pow(b, 2) - 1)) /
                                                          (exp(x) + b + sqrt(pow(b, 2) - 1)))))))};
    case 100:
      return {1 / (b + c * cosh(x)),
              cases(when(pow(b, 2) == pow(c, 2), sinh(x) / (c + b * cosh(x))),
                    when(pow(b, 2) != pow(c, 2),
                         cases(when(pow(c, 2) > pow(b, 2),
                                    (2 / sqrt(pow(c, 2) - pow(b, 2))) *
                                        arctan((c * exp(x) + b) / sqrt(pow(c, 2) - pow(b, 2)))),
                               when(pow(c, 2) < pow(b, 2),
                                    (1 / sqrt(pow(b, 2) - pow(c, 2))) *
                                        ln((c * exp(x) + b - sqrt(pow(b, 2) - pow(c, 2))) /
                                           (c * exp(x) + b + sqrt(pow(b, 2) - pow(c, 2))))))))};
    default: return {};
  }
}

}  // namespace integral_table

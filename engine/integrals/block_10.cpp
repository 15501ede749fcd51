// Integrals 901 to 1000: roots of linear and quadratic terms; logarithms.
#include "engine/integrals/blocks.h"

namespace integral_table {

// Returns the table entry for an integral number from 901 to 1000: the integrand, an
// antiderivative and, where a row states one, a condition on its parameters. A single switch picks
// the row and returns its expressions directly, and a number without a case gives an entry built
// from empty braces. Many rows are special cases or sign variants of their neighbours, derived by
// completing the square, by lowering the power before a root or by substituting for the argument
// of a logarithm. Each formula is nevertheless written out in full, so a change to one row has to
// be carried to its relatives by hand.
Entry BuildIntegralRulesBlock10(int number) {
  switch (number) {
    case 901:
      return {sqrt(pow(x, 2) - x), ((2 * x - 1) / 4) * sqrt(pow(x, 2) - x) +
                                       frac(-1, 8) * ln(abs(2 * sqrt(pow(x, 2) - x) + 2 * x - 1))};
    case 902:
      return {sqrt(pow(x, 2) - b * x),
              ((2 * x - b) / 4) * sqrt(pow(x, 2) - b * x) -
                  (pow(b, 2) / 8) * ln(abs(2 * sqrt(pow(x, 2) - b * x) + 2 * x - b))};
    case 903:
      return {sqrt(a * pow(x, 2) - x),
              ((2 * a * x - 1) / (4 * a)) * sqrt(a * pow(x, 2) - x) -
                  (1 / (8 * pow(a, frac(3, 2)))) *
                      ln(abs(2 * sqrt(a * (a * pow(x, 2) - x)) + 2 * a * x - 1))};
    case 904:
      return {sqrt(a * pow(x, 2) - b * x),
              ((2 * a * x - b) / (4 * a)) * sqrt(a * pow(x, 2) - b * x) +
                  (-pow(b, 2) / (8 * pow(a, frac(3, 2)))) *
                      ln(abs(2 * sqrt(a * (a * pow(x, 2) - b * x)) + 2 * a * x - b))};
    // Completing the square gives 1/4 - (x - 1/2)^2, a half circle of radius 1/2. The 1/4 before
    // the arcsin is that radius squared, and 2 * (x - 1/2) runs from -1 to 1 as x goes from 0 to
    // 1.
    case 905:
      return {sqrt(-pow(x, 2) + x), frac(1, 2) * ((x - frac(1, 2)) * sqrt(x - pow(x, 2)) +
                                                  frac(1, 4) * arcsin(2 * (x - frac(1, 2))))};
    // The root is real between 0 and a, whichever sign a has. Dividing by abs(a) keeps the arcsin
    // rising over that interval: for a = -2 and x from -2 to 0, (2x + 2) / 2 runs from -1 to 1.
    // Dividing by a itself would reverse it.
    case 906:
      return {sqrt(-pow(x, 2) + a * x), ((2 * x - a) / 4) * sqrt(a * x - pow(x, 2)) +
                                            (pow(a, 2) / 8) * arcsin((2 * x - a) / abs(a))};
    case 907:
      return {sqrt(-pow(x, 2) - x),
              ((2 * x + 1) / 4) * sqrt(-pow(x, 2) - x) + frac(1, 8) * arcsin(2 * x + 1)};
    case 908:
      return {sqrt(-pow(x, 2) - a * x), ((2 * x + a) / 4) * sqrt(-pow(x, 2) - a * x) +
                                            (pow(a, 2) / 8) * arcsin((2 * x + a) / abs(a))};
    case 909: return {x * sqrt(pow(x, 2) + a), frac(1, 3) * pow(pow(x, 2) + a, frac(3, 2))};
    case 910: return {x * sqrt(a - pow(x, 2)), -(frac(1, 3) * pow(a - pow(x, 2), frac(3, 2)))};
    // x is split into (2x + 1)/2 - 1/2. The first part integrates to the 3/2 power, and the second
    // subtracts half of the integral of sqrt(x^2 + x) in row 892. That is why the divisors 4 and 8
    // there become 8 and 16 here, and why the logarithm turns positive.
    case 911:
      return {x * sqrt(pow(x, 2) + x),
              frac(1, 3) * pow(pow(x, 2) + x, frac(3, 2)) -
                  ((2 * x + 1) / 8) * sqrt(pow(x, 2) + x) +
                  frac(1, 16) * ln(abs(2 * sqrt(pow(x, 2) + x) + 2 * x + 1))};
    case 912:
      return {x * sqrt(pow(x, 2) + x + c),
              frac(1, 3) * pow(pow(x, 2) + x + c, frac(3, 2)) -
                  ((2 * x + 1) / 8) * sqrt(pow(x, 2) + x + c) -
                  ((4 * c - 1) / 16) * ln(abs(2 * sqrt(pow(x, 2) + x + c) + 2 * x + 1)),
              1 != 4 * c};
    case 913:
      return {
          x * sqrt(pow(x, 2) + b * x + c),
          frac(1, 3) * pow(pow(x, 2) + b * x + c, frac(3, 2)) -
              (b * (2 * x + b) / 8) * sqrt(pow(x, 2) + b * x + c) -
              (b * (4 * c - pow(b, 2)) / 16) * ln(abs(2 * sqrt(pow(x, 2) + b * x + c) + 2 * x + b)),
          pow(b, 2) != 4 * c};
    // The general form of the split: x is (2ax + b)/(2a) - b/(2a), so the 3/2 power is divided by
    // 3a and b/(2a) times the integral of the plain root is subtracted. That factor raises the
    // divisor 8a^(3/2) of the plain root's logarithm to 16a^(5/2).
    case 914:
      return {x * sqrt(a * pow(x, 2) + b * x + c),
              pow(a * pow(x, 2) + b * x + c, frac(3, 2)) / (3 * a) -
                  (b * (2 * a * x + b) / (8 * pow(a, 2))) * sqrt(a * pow(x, 2) + b * x + c) -
                  (b * (4 * a * c - pow(b, 2)) / (16 * pow(a, frac(5, 2)))) *
                      ln(abs(2 * sqrt(a * (a * pow(x, 2) + b * x + c)) + 2 * a * x + b)),
              pow(b, 2) != 4 * a * c};
    case 915:
      return {x * sqrt(pow(x, 2) - x),
              frac(1, 3) * pow(pow(x, 2) - x, frac(3, 2)) +
                  ((2 * x - 1) / 8) * sqrt(pow(x, 2) - x) -
                  frac(1, 16) * ln(abs(2 * sqrt(pow(x, 2) - x) + 2 * x - 1))};
    case 916:
      return {x * sqrt(pow(x, 2) - x + c),
              frac(1, 3) * pow(pow(x, 2) - x + c, frac(3, 2)) +
                  ((2 * x - 1) / 8) * sqrt(pow(x, 2) - x + c) +
                  ((4 * c - 1) / 16) * ln(abs(2 * sqrt(pow(x, 2) - x + c) + 2 * x - 1)),
              1 != 4 * c};
    case 917:
      return {
          x * sqrt(pow(x, 2) - b * x + c),
          frac(1, 3) * pow(pow(x, 2) - b * x + c, frac(3, 2)) +
              (b * (2 * x - b) / 8) * sqrt(pow(x, 2) - b * x + c) +
              (b * (4 * c - pow(b, 2)) / 16) * ln(abs(2 * sqrt(pow(x, 2) - b * x + c) + 2 * x - b)),
          pow(b, 2) != 4 * c};
    // Row 914 with b replaced by -b. The two correction terms turn positive because b is a factor
    // of both, while 4ac - b^2 and the condition do not change, as b appears there only squared.
    case 918:
      return {x * sqrt(a * pow(x, 2) - b * x + c),
              pow(a * pow(x, 2) - b * x + c, frac(3, 2)) / (3 * a) +
                  (b * (2 * a * x - b) / (8 * pow(a, 2))) * sqrt(a * pow(x, 2) - b * x + c) +
                  (b * (4 * a * c - pow(b, 2)) / (16 * pow(a, frac(5, 2)))) *
                      ln(abs(2 * sqrt(a * (a * pow(x, 2) - b * x + c)) + 2 * a * x - b)),
              pow(b, 2) != 4 * a * c};
    case 919:
      return {pow(x, 2) * sqrt(a - pow(x, 2)), (x * (2 * pow(x, 2) - a) / 8) * sqrt(a - pow(x, 2)) +
                                                   (pow(a, 2) / 8) * arcsin(x / sqrt(a))};
    case 920:
      return {pow(x, 2) * sqrt(pow(x, 2) + a),
              (x * (2 * pow(x, 2) + a) / 8) * sqrt(pow(x, 2) + a) -
                  (pow(a, 2) / 8) * ln(abs(x + sqrt(pow(x, 2) + a)))};
    // Lowers the power in two steps. The 3/2 power takes up the x^2 and leaves (5b^2 - 4ac) /
    // (16a^2) times the integral of the plain root, which is then written out. This explains the
    // factor 5b^2 - 4ac in both remaining terms and the divisors 64a^3 = 16a^2 * 4a and 128a^(7/2)
    // = 16a^2 * 8a^(3/2).
    case 921:
      return {
          pow(x, 2) * sqrt(a * pow(x, 2) + b * x + c),
          ((6 * a * x - 5 * b) / (24 * pow(a, 2))) * pow(a * pow(x, 2) + b * x + c, frac(3, 2)) +
              ((5 * pow(b, 2) - 4 * a * c) * (2 * a * x + b) / (64 * pow(a, 3))) *
                  sqrt(a * pow(x, 2) + b * x + c) +
              ((5 * pow(b, 2) - 4 * a * c) * (4 * a * c - pow(b, 2)) / (128 * pow(a, frac(7, 2)))) *
                  ln(abs(2 * sqrt(a * (a * pow(x, 2) + b * x + c)) + 2 * a * x + b)),
          pow(b, 2) != 4 * a * c};
    // An odd power of x lets u = x^2 + a absorb one x, so no logarithm appears. Differentiating
    // gives x * sqrt(x^2 + a) * (6x^2 + 6a + 9x^2 - 6a) / 15, where the a terms cancel and x^3 *
    // sqrt(x^2 + a) is left.
    case 922:
      return {pow(x, 3) * sqrt(pow(x, 2) + a),
              ((3 * pow(x, 2) - 2 * a) / 15) * pow(pow(x, 2) + a, frac(3, 2))};
    case 923:
      return {pow(x, 3) * sqrt(a - pow(x, 2)),
              -(((3 * pow(x, 2) + 2 * a) / 15) * pow(a - pow(x, 2), frac(3, 2)))};
    case 924:
      return {pow(x, 4) * sqrt(pow(x, 2) + a),
              (x * (8 * pow(x, 4) + 2 * a * pow(x, 2) - 3 * pow(a, 2)) / 48) * sqrt(pow(x, 2) + a) +
                  (pow(a, 3) / 16) * ln(abs(x + sqrt(pow(x, 2) + a)))};
    // The polynomial and the logarithm are tied through their coefficients: at x = 0 the
    // derivative has to vanish, so -3a^2 / (48c^2) times sqrt(a) must cancel the a^3 / (16c^(5/2))
    // term. Changing one of them alone breaks the row. With c = 1 it becomes row 924.
    case 925:
      return {pow(x, 4) * sqrt(a + c * pow(x, 2)),
              (x * (8 * pow(c, 2) * pow(x, 4) + 2 * a * c * pow(x, 2) - 3 * pow(a, 2)) /
               (48 * pow(c, 2))) *
                      sqrt(a + c * pow(x, 2)) +
                  (pow(a, 3) / (16 * pow(c, frac(5, 2)))) *
                      ln(abs(sqrt(c) * x + sqrt(a + c * pow(x, 2))))};
    // Setting u = x^2 turns this into half the integral of u^2 * sqrt(u + a), so the coefficients
    // 15, -12, 8 and the divisor 105 are those of row 883.
    case 926:
      return {pow(x, 5) * sqrt(pow(x, 2) + a),
              ((15 * pow(x, 4) - 12 * a * pow(x, 2) + 8 * pow(a, 2)) / 105) *
                  pow(pow(x, 2) + a, frac(3, 2))};
    // Only b appears in the divisor, never the coefficient of x^2, because the x^2 terms cancel
    // when the quotient is differentiated. Rows 928 to 930 therefore share this form and differ
    // only in what stands under the root.
    case 927:
      return {sqrt(pow(x, 2) + b) / pow(x, 4),
              -(pow(pow(x, 2) + b, frac(3, 2)) / (3 * b * pow(x, 3)))};
    case 928:
      return {sqrt(-pow(x, 2) + b) / pow(x, 4),
              -(pow(b - pow(x, 2), frac(3, 2)) / (3 * b * pow(x, 3)))};
    case 929:
      return {sqrt(a * pow(x, 2) + b) / pow(x, 4),
              -(pow(a * pow(x, 2) + b, frac(3, 2)) / (3 * b * pow(x, 3)))};
    case 930:
      return {sqrt(-(a * pow(x, 2)) + b) / pow(x, 4),
              -(pow(b - a * pow(x, 2), frac(3, 2)) / (3 * b * pow(x, 3)))};
    case 931: return {1 / sqrt(a + b * x), (2 / b) * sqrt(a + b * x)};
    // Integration by parts leaves 1 / (x * sqrt(x + b)), whose integral depends on the sign of b.
    // For b > 0 the roots of b are real and a logarithm results; for b < 0 the arctan form uses
    // abs(b). For b = -4 and x = 8 its argument is sqrt(4 / 4) = 1. Both branches divide by b, so
    // zero belongs to neither.
    case 932:
      return {1 / (sqrt(x + b) * pow(x, 2)),
              cases(when(b > 0, -(sqrt(x + b) / (b * x)) -
                                    (1 / (2 * b * sqrt(b))) *
                                        ln(abs((sqrt(x + b) - sqrt(b)) / (sqrt(x + b) + sqrt(b))))),
                    when(b < 0, -(sqrt(x + b) / (b * x)) -
                                    arctan(sqrt((x + b) / abs(b))) / (b * sqrt(abs(b)))))};
    case 933:
      return {
          1 / (sqrt(a * x + b) * pow(x, 2)),
          cases(when(b > 0, -(sqrt(a * x + b) / (b * x) +
                              (a / (2 * b * sqrt(b))) *
                                  ln((sqrt(a * x + b) - sqrt(b)) / (sqrt(a * x + b) + sqrt(b))))),
                when(b < 0, -(sqrt(a * x + b) / (b * x)) -
                                a * (arctan(sqrt((a * x + b) / abs(b))) / (sqrt(abs(b)) * b))))};
    case 934: return {1 / sqrt(pow(x, 2) + a), ln(abs(x + sqrt(pow(x, 2) + a)))};
    case 935:
      return {1 / sqrt(a + b * pow(x, 2)),
              (1 / sqrt(b)) * ln(abs(sqrt(b) * x + sqrt(a + b * pow(x, 2))))};
    case 936: return {1 / sqrt(a - b * pow(x, 2)), (1 / sqrt(b)) * arcsin(x * sqrt(b / a))};
    // Only a square root of a - x^2 type is left after completing the square, so the result is the
    // arcsin of the distance from a/2 in units of abs(a)/2. It is the same arcsin as in row 906,
    // there weighted by a^2 / 8.
    case 937: return {1 / sqrt(-pow(x, 2) + a * x), arcsin((2 * x - a) / abs(a))};
    case 938: return {x / sqrt(pow(x, 2) + b), sqrt(pow(x, 2) + b)};
    case 939: return {x / sqrt(a * pow(x, 2) + b), sqrt(a * pow(x, 2) + b) / a};
    case 940:
      return {pow(x, 2) / sqrt(pow(x, 2) + a),
              (x / 2) * sqrt(pow(x, 2) + a) - (a / 2) * ln(abs(x + sqrt(pow(x, 2) + a)))};
    case 941:
      return {1 / (sqrt(-pow(x, 2) + a) * x),
              -((1 / sqrt(a)) * ln(abs((sqrt(a) + sqrt(a - pow(x, 2))) / x)))};
    // With u = sqrt(x^2 + a) the integrand becomes du / (u^2 - a). A positive a makes the
    // denominator factor and gives a logarithm, while a negative a makes it u^2 + |a| and gives an
    // arctan. For a = -4 the second branch is arctan(u / 2) / 2.
    case 942:
      return {1 / (sqrt(pow(x, 2) + a) * x),
              cases(when(a > 0, -((1 / sqrt(a)) * ln(abs((sqrt(a) + sqrt(pow(x, 2) + a)) / x)))),
                    when(a < 0, (1 / sqrt(abs(a))) * arctan(sqrt(pow(x, 2) + a) / sqrt(abs(a)))))};
    case 943: return {1 / (sqrt(pow(x, 2) + b) * pow(x, 2)), -(sqrt(pow(x, 2) + b) / (b * x))};
    case 944: return {1 / (sqrt(-pow(x, 2) + b) * pow(x, 2)), -(sqrt(b - pow(x, 2)) / (b * x))};
    case 945:
      return {1 / (sqrt(a * pow(x, 2) + b) * pow(x, 2)), -(sqrt(a * pow(x, 2) + b) / (b * x))};
    case 946:
      return {1 / (sqrt(-(a * pow(x, 2)) + b) * pow(x, 2)), -(sqrt(b - a * pow(x, 2)) / (b * x))};
    case 947:
      return {pow(a + b * x, frac(3, 2)) * x,
              2 * (5 * b * x - 2 * a) * pow(a + b * x, frac(5, 2)) / (35 * pow(b, 2))};
    // Substituting u = a + bx gives (u - a)^2 * u^(3/2) / b^3. Its three powers over the common
    // divisor 315 are 35u^2 - 90au + 63a^2, and putting a + bx back yields 35b^2x^2 - 20abx +
    // 8a^2.
    case 948:
      return {pow(a + b * x, frac(3, 2)) * pow(x, 2),
              2 * (35 * pow(b, 2) * pow(x, 2) - 20 * a * b * x + 8 * pow(a, 2)) *
                  pow(a + b * x, frac(5, 2)) / (315 * pow(b, 3))};
    case 949:
      return {pow(pow(x, 2) + a, frac(3, 2)),
              (x * (2 * pow(x, 2) + 5 * a) / 8) * sqrt(pow(x, 2) + a) +
                  (3 * pow(a, 2) / 8) * ln(abs(x + sqrt(pow(x, 2) + a)))};
    case 950:
      return {pow(a + c * pow(x, 2), frac(3, 2)),
              (x * (2 * c * pow(x, 2) + 5 * a) / 8) * sqrt(a + c * pow(x, 2)) +
                  (3 * pow(a, 2) / (8 * sqrt(c))) * ln(abs(sqrt(c) * x + sqrt(a + c * pow(x, 2))))};
    case 951: return {pow(a + pow(x, 2), frac(3, 2)) * x, frac(1, 5) * pow(sqrt(pow(x, 2) + a), 5)};
    case 952:
      return {
          pow(pow(x, 2) + a, frac(3, 2)) * pow(x, 2),
          (x * (8 * pow(x, 4) + 14 * a * pow(x, 2) + 3 * pow(a, 2)) / 48) * sqrt(pow(x, 2) + a) -
              (pow(a, 3) / 16) * ln(abs(x + sqrt(pow(x, 2) + a)))};
    case 953:
      return {pow(a + pow(x, 2), frac(3, 2)) * pow(x, 3),
              ((5 * pow(x, 2) - 2 * a) / 35) * pow(pow(x, 2) + a, frac(5, 2))};
    // The -3a^3 in the polynomial and the +3a^4 before the logarithm belong together:
    // differentiating the first leaves -3a^4 over the root, which the second removes. The x^2
    // terms cancel in the same way, which leaves exactly x^4 * (x^2 + a)^2 over the root.
    case 954:
      return {
          pow(a + pow(x, 2), frac(3, 2)) * pow(x, 4),
          (x * (16 * pow(x, 6) + 24 * a * pow(x, 4) + 2 * pow(a, 2) * pow(x, 2) - 3 * pow(a, 3)) /
           128) * sqrt(pow(x, 2) + a) +
              (3 * pow(a, 4) / 128) * ln(abs(x + sqrt(pow(x, 2) + a)))};
    // With u = sqrt(x) + c, dx is 2(u - c) du, and the integral is (4/15) * (3u - 5c) * u^(3/2).
    // Putting u back turns 3u - 5c into 3 * sqrt(x) - 2c. The coefficient needs frac, since 4 / 15
    // on int literals would be 0.
    case 955:
      return {sqrt(sqrt(x) + c),
              frac(4, 15) * (3 * sqrt(x) - 2 * c) * pow(sqrt(x) + c, frac(3, 2))};
    case 956:
      return {sqrt(sqrt(a * x) + c),
              (4 / (15 * a)) * (3 * sqrt(a * x) - 2 * c) * pow(sqrt(a * x) + c, frac(3, 2))};
    // The shift b shows up only under the inner root. Taking w = ax + b replaces dx by dw / a, so
    // the result is row 955 in w with the extra divisor a.
    case 957:
      return {sqrt(sqrt(a * x + b) + c), (4 / (15 * a)) * (3 * sqrt(a * x + b) - 2 * c) *
                                             pow(sqrt(a * x + b) + c, frac(3, 2))};
    case 958:
      return {pow(-pow(x, 2) + a, frac(3, 2)),
              (x * (5 * a - 2 * pow(x, 2)) / 8) * sqrt(a - pow(x, 2)) +
                  (3 * pow(a, 2) / 8) * arcsin(x / sqrt(a))};
    case 959:
      return {pow(-pow(x, 2) + a, frac(3, 2)) * x, -(frac(1, 5) * pow(a - pow(x, 2), frac(5, 2)))};
    // The arcsin comes first here and the polynomial is subtracted. At x = 0 the derivative must
    // be zero, and it is: a^3 / (16 * sqrt(a)) minus 3a^2 * sqrt(a) / 48 cancels because 3/48 is
    // 1/16.
    case 960:
      return {pow(-pow(x, 2) + a, frac(3, 2)) * pow(x, 2),
              (pow(a, 3) / 16) * arcsin(x / sqrt(a)) -
                  (x * (8 * pow(x, 4) - 14 * a * pow(x, 2) + 3 * pow(a, 2)) / 48) *
                      sqrt(a - pow(x, 2))};
    case 961:
      return {pow(-pow(x, 2) + a, frac(3, 2)) * pow(x, 3),
              -(((5 * pow(x, 2) + 2 * a) / 35) * pow(a - pow(x, 2), frac(5, 2)))};
    case 962:
      return {
          pow(a + c * pow(x, 2), frac(5, 2)),
          (x * (8 * pow(c, 2) * pow(x, 4) + 26 * a * c * pow(x, 2) + 33 * pow(a, 2)) / 48) *
                  sqrt(a + c * pow(x, 2)) +
              (5 * pow(a, 3) / (16 * sqrt(c))) * ln(abs(sqrt(c) * x + sqrt(a + c * pow(x, 2))))};
    case 963: return {x * ln(x), (pow(x, 2) / 2) * ln(x) - pow(x, 2) / 4};
    // Substituting u = ln(x) reduces this to the power rule for u^(-n), which needs n != 1. The
    // case n = 1 is row 965, where the logarithm is nested.
    case 964: return {1 / (x * pow(ln(x), n)), (1 / (1 - n)) * pow(ln(x), 1 - n)};
    case 965: return {1 / (x * ln(x)), ln(abs(ln(x)))};
    case 966: return {-(x * ln(x)), -((pow(x, 2) / 2) * ln(x) - pow(x, 2) / 4)};
    case 967: return {x * ln(pow(x, 2)), (pow(x, 2) / 2) * (ln(pow(x, 2)) - 1)};
    // Using x^2 + a as the inner function gives (u ln(u) - u) / 2 with u = x^2 + a. The constant
    // -a/2 this leaves is dropped, so only x^2/2 is subtracted.
    case 968:
      return {x * ln(pow(x, 2) + a), ((pow(x, 2) + a) / 2) * ln(pow(x, 2) + a) - pow(x, 2) / 2};
    case 969:
      return {ln(pow(x, 2) + a),
              cases(when(a < 0, x * ln(a + pow(x, 2)) +
                                    2 * sqrt(abs(a)) * arctanh(x / sqrt(abs(a))) - 2 * x),
                    when(a >= 0, x * ln(pow(x, 2) + a) + 2 * (sqrt(a) * arctan(x / sqrt(a)) - x)))};
    // Integration by parts leaves 3a / (x^3 + a), split by the cube root of a into a logarithm and
    // an arctan. The quadratic factor is not written out: its logarithm is ln(x^3 + a) - ln(x +
    // a^(1/3)), which is why the linear factor has the weight 3.
    case 970:
      return {ln(pow(x, 3) + a),
              x * ln(pow(x, 3) + a) - 3 * x +
                  (pow(a, frac(1, 3)) / 2) *
                      (3 * ln(x + pow(a, frac(1, 3))) - ln(pow(x, 3) + a) +
                       2 * sqrt(3) *
                           arctan((2 * x - pow(a, frac(1, 3))) / (sqrt(3) * pow(a, frac(1, 3)))))};
    // Parts leave 4a / (x^4 - a), and x^4 - a factors into x^2 minus and x^2 plus the square root
    // of a. The first factor gives the logarithm of the quotient, the second the arctan, both
    // scaled by the fourth root of a.
    case 971:
      return {ln(pow(x, 4) - a),
              x * ln(pow(x, 4) - a) - 4 * x +
                  pow(a, frac(1, 4)) * (ln((x + pow(a, frac(1, 4))) / (x - pow(a, frac(1, 4)))) +
                                        2 * arctan(x / pow(a, frac(1, 4))))};
    case 972: return {pow(ln(x), 2), x * pow(ln(x), 2) - 2 * x * ln(x) + 2 * x};
    case 973:
      return {pow(ln(x), 3), x * pow(ln(x), 3) - 3 * x * pow(ln(x), 2) + 6 * x * ln(x) - 6 * x};
    case 974:
      return {pow(ln(b * x), 3),
              x * pow(ln(b * x), 3) - 3 * x * pow(ln(b * x), 2) + 6 * x * ln(b * x) - 6 * x};
    case 975:
      return {pow(ln(-x), 3), x * pow(ln(-x), 3) - 3 * x * pow(ln(-x), 2) + 6 * x * ln(-x) - 6 * x};
    case 976:
      return {pow(ln(-(b * x)), 3), x * pow(ln(-(b * x)), 3) - 3 * x * pow(ln(-(b * x)), 2) +
                                        6 * x * ln(-(b * x)) - 6 * x};
    // Rows 977 to 980 hold the same integrands and results as rows 973 to 976, so an edit to one
    // group has to be repeated in the other.
    case 977:
      return {pow(ln(x), 3), x * pow(ln(x), 3) - 3 * x * pow(ln(x), 2) + 6 * x * ln(x) - 6 * x};
    case 978:
      return {pow(ln(b * x), 3),
              x * pow(ln(b * x), 3) - 3 * x * pow(ln(b * x), 2) + 6 * x * ln(b * x) - 6 * x};
    case 979:
      return {pow(ln(-x), 3), x * pow(ln(-x), 3) - 3 * x * pow(ln(-x), 2) + 6 * x * ln(-x) - 6 * x};
    case 980:
      return {pow(ln(-(b * x)), 3), x * pow(ln(-(b * x)), 3) - 3 * x * pow(ln(-(b * x)), 2) +
                                        6 * x * ln(-(b * x)) - 6 * x};
    // The bracket is multiplied by x + a, but the last term is only -6x: the missing -6a is a
    // constant and changes nothing in the derivative.
    case 981:
      return {pow(ln(x + a), 3),
              (x + a) * (pow(ln(x + a), 3) - 3 * pow(ln(x + a), 2) + 6 * ln(x + a)) - 6 * x};
    case 982:
      return {pow(ln(b * x + a), 3),
              ((b * x + a) / b) *
                      (pow(ln(b * x + a), 3) - 3 * pow(ln(b * x + a), 2) + 6 * ln(b * x + a)) -
                  6 * x};
    // The outer factor is x - a although the logarithm takes a - x. The inner derivative is -1,
    // and this sign reversal makes up for it; row 984 does the same with (bx - a) / b.
    case 983:
      return {pow(ln(-x + a), 3),
              (x - a) * (pow(ln(a - x), 3) - 3 * pow(ln(a - x), 2) + 6 * ln(a - x)) - 6 * x};
    case 984:
      return {pow(ln(-(b * x) + a), 3),
              ((b * x - a) / b) *
                      (pow(ln(a - b * x), 3) - 3 * pow(ln(a - b * x), 2) + 6 * ln(a - b * x)) -
                  6 * x};
    case 985: return {(x + a) * ln(x), (pow(x, 2) / 2 + a * x) * ln(x) - pow(x, 2) / 4 - a * x};
    case 986:
      return {(b * x + a) * ln(x), (b * pow(x, 2) / 2 + a * x) * ln(x) - b * pow(x, 2) / 4 - a * x};
    case 987: return {(-x + a) * ln(x), (a * x - pow(x, 2) / 2) * ln(x) + pow(x, 2) / 4 - a * x};
    case 988:
      return {(-(b * x) + a) * ln(x),
              (a * x - b * pow(x, 2) / 2) * ln(x) + b * pow(x, 2) / 4 - a * x};
    case 989: return {pow(x, 3) * ln(x), (pow(x, 4) / 4) * ln(x) - pow(x, 4) / 16};
    case 990: return {pow(-x, 3) * ln(x), pow(x, 4) / 16 - (pow(x, 4) / 4) * ln(x)};
    // Subtracting a^4 from (x + a)^4 removes the constant term, so the division by x during
    // integration by parts leaves a plain polynomial: (x^3 + 4ax^2 + 6a^2x + 4a^3) / 4. Without
    // the subtraction an a^4 / x term would remain and bring in a squared logarithm.
    case 991:
      return {pow(x + a, 3) * ln(x), ((pow(x + a, 4) - pow(a, 4)) / 4) * ln(x) - pow(x, 4) / 16 -
                                         a * pow(x, 3) / 3 - 3 * pow(a, 2) * pow(x, 2) / 4 -
                                         pow(a, 3) * x};
    case 992:
      return {pow(b * x + a, 3) * ln(x), ((pow(b * x + a, 4) - pow(a, 4)) / (4 * b)) * ln(x) -
                                             pow(b, 3) * pow(x, 4) / 16 -
                                             a * pow(b, 2) * pow(x, 3) / 3 -
                                             3 * pow(a, 2) * b * pow(x, 2) / 4 - pow(a, 3) * x};
    case 993:
      return {pow(-x + a, 3) * ln(x), ((pow(a, 4) - pow(a - x, 4)) / 4) * ln(x) + pow(x, 4) / 16 -
                                          a * pow(x, 3) / 3 + 3 * pow(a, 2) * pow(x, 2) / 4 -
                                          pow(a, 3) * x};
    // The power difference is reversed compared with row 992, since the inner derivative is -b.
    // The signs of the polynomial terms then alternate: odd powers of b keep a plus, even powers a
    // minus. With b = 1 this is row 993.
    case 994:
      return {pow(-(b * x) + a, 3) * ln(x), ((pow(a, 4) - pow(a - b * x, 4)) / (4 * b)) * ln(x) +
                                                pow(b, 3) * pow(x, 4) / 16 -
                                                a * pow(b, 2) * pow(x, 3) / 3 +
                                                3 * pow(a, 2) * b * pow(x, 2) / 4 - pow(a, 3) * x};
    case 995: return {x * ln(b * x), frac(1, 2) * pow(x, 2) * ln(b * x) - frac(1, 4) * pow(x, 2)};
    case 996: return {x * ln(-x), frac(1, 2) * pow(x, 2) * ln(-x) - frac(1, 4) * pow(x, 2)};
    case 997:
      return {x * ln(-(b * x)), frac(1, 2) * pow(x, 2) * ln(-(b * x)) - frac(1, 4) * pow(x, 2)};
    // Choosing (x^2 - a^2)/2 as the factor lets x + a cancel after differentiation, leaving (x -
    // a)/2, which the last two terms remove.
    case 998:
      return {x * ln(x + a), ((pow(x, 2) - pow(a, 2)) / 2) * ln(x + a) - pow(x, 2) / 4 + a * x / 2};
    case 999:
      return {x * ln(b * x + a),
              ((pow(b, 2) * pow(x, 2) - pow(a, 2)) / (2 * pow(b, 2))) * ln(b * x + a) -
                  pow(x, 2) / 4 + a * x / (2 * b)};
    // The factor x^2 - a^2 is the same as in row 998, but here it cancels against x - a and leaves
    // (x + a)/2, so the linear term is negative.
    case 1000:
      return {x * ln(-x + a),
              ((pow(x, 2) - pow(a, 2)) / 2) * ln(a - x) - pow(x, 2) / 4 - a * x / 2};
    default: return {};
  }
}

}  // namespace integral_table

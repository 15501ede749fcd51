// Recognition works on the continued fraction of 1/x: it ends for a fraction and becomes periodic
// for a quadratic irrational.
#include "engine/numeric/analysis/recognize.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>
#include <span>

#include "engine/terms/build.h"
#include "engine/terms/numbers.h"
#include "engine/terms/owned.h"
#include "engine/terms/special_names.h"
#include "portable/runtime/poll.h"

namespace {

// Turns computed floating-point values back into exact terms such as fractions, surds and
// multiples of pi. RecognizeOrdinary does the core work: it expands a value into integer quotients
// and rebuilds a fraction or a quadratic surd from them. The other recognizers feed it a
// transformed value, such as x / pi, x * x or log(x), and undo the transformation in the term they
// build. Null means that no form was found, so the forms are tried in order and the first hit
// wins. UnCalculateTerm applies this to the decimals inside a whole term.
constexpr int kMaxQuotients = 24;
constexpr double kLargestQuotient = 1e6;
constexpr double kVanishingRemainder = 20 * gNumericTolerance;
// Bounds both parts of a finished fraction, so 70000 is refused although its expansion ends at
// once.
constexpr int kLargestPart = 65535;
constexpr int kLongestPeriod = 17;
constexpr int kRepeatsNeeded = 8;
constexpr size_t kLongestTypedDecimal = 12;
// Relative to the value being compared, not an absolute error.
constexpr double kSurdAgreement = 1e-11;

using Quotients = std::span<const int32_t>;

// rational + sqrt(radicand), or minus
struct QuadraticSurd {
  Fraction rational;
  Fraction radicand;
  bool subtracts = false;

  // Multiplying by 1.0 first makes both divisions floating-point; integer division would drop the
  // fractional part.
  double value() const {
    const double root = std::sqrt(1.0 * radicand.numerator / radicand.denominator);
    return 1.0 * rational.numerator / rational.denominator + (subtracts ? -root : root);
  }
};

struct Period {
  int start;
  int length;
};

// Folds from the last quotient to the first, each step taking v to 1 / (q + v). For x = 3 the
// quotients are {0, 3}: 3 gives 1/3, then 0 + 1/3 gives 3. Because the expansion is of 1/x, the
// final reciprocal yields x itself.
std::optional<Fraction> FractionFromQuotients(Quotients quotients) {
  Fraction value;
  for (size_t j = quotients.size(); j-- > 0;) {
    const auto sum = AddFractions({quotients[j]}, value);
    if (!sum) return {};
    value = ReciprocalFraction(*sum);
  }
  if (std::abs(value.numerator) > kLargestPart || value.denominator > kLargestPart) return {};
  if (value.denominator == 0) return {};
  return value;
}

// The last quotient is too uncertain to be compared.
std::optional<Period> FindPeriodicTail(Quotients quotients) {
  // Shorter periods are tried first, so a tail of equal quotients is reported with length 1 and
  // not as a multiple of it.
  for (int length = 1; length <= kLongestPeriod; ++length) {
    int start = 0;
    for (int i = 0; i + length + 1 < std::ssize(quotients); ++i) {
      // A mismatch restarts the run just behind it, so everything before start becomes the
      // pre-period. A hit needs at least start + length + 9 quotients: eight matching pairs, plus
      // the last quotient, which is left out.
      if (quotients[i] != quotients[i + length]) start = i + 1;
      if (i + 1 - start >= kRepeatsNeeded) return Period{start, length};
    }
  }
  return {};
}

// Doubles hold the intermediate products, and this check keeps the cast to int32_t within range.
std::optional<int32_t> Narrowed(double whole) {
  if (std::abs(whole) >= INT32_MAX) return {};
  return static_cast<int32_t>(whole);
}

// One period maps u to (a u + b) / (c u + d). The tail is a fixed point: c u^2 + (d - a) u - b = 0.
std::optional<QuadraticSurd> SurdOfPeriod(Quotients period) {
  double a = 1, b = 0, c = 0, d = 1;
  // Going backwards, each quotient q puts u -> 1 / (q + u) in front of the map built so far. The
  // period {2} gives a = 0, b = 1, c = 1, d = 2, that is u = 1 / (2 + u).
  for (size_t j = period.size(); j-- > 0;) {
    a = std::exchange(c, period[j] * c + a);
    b = std::exchange(d, period[j] * d + b);
    if (!Narrowed(c) || !Narrowed(d)) return {};
  }
  // For the period {2} the discriminant is 8 and the square 4, so the result is -2/2 + sqrt(8/4) =
  // -1 + sqrt(2). Since 4 c^2 must fit, 2 c fits as well.
  const auto discriminant = Narrowed((a - d) * (a - d) + 4 * b * c);
  const auto square = Narrowed(4 * c * c);
  if (!discriminant || !square || c == 0) return {};
  return QuadraticSurd{ReduceFraction({static_cast<int32_t>(a - d), static_cast<int32_t>(2 * c)}),
                       ReduceFraction({*discriminant, *square})};
}

// 1 / (r + sqrt(d)) -> r / n - sqrt(d / n^2)    n = r^2 - d, up to the sign of the root
std::optional<QuadraticSurd> ReciprocalOfSurd(QuadraticSurd surd) {
  const auto square = MultiplyFractions(surd.rational, surd.rational);
  const auto norm = square ? SubtractFractions(*square, surd.radicand) : std::nullopt;
  // A zero norm would make both divisions below divide by zero.
  if (!norm || norm->numerator == 0) return {};
  const auto normSquared = MultiplyFractions(*norm, *norm);
  const auto rational = DivideFractions(surd.rational, *norm);
  const auto radicand = normSquared ? DivideFractions(surd.radicand, *normSquared) : std::nullopt;
  if (!rational || !radicand) return {};
  return QuadraticSurd{*rational, *radicand};
}

// Undoes the quotients before the period, the nearest first. For sqrt(2) they are {0, 1} and the
// tail is -1 + sqrt(2): adding 1 and inverting gives sqrt(1/2), then adding 0 and inverting gives
// sqrt(2). An empty surd passes straight through, and a failed step ends the loop.
std::optional<QuadraticSurd> ApplyPrePeriod(std::optional<QuadraticSurd> surd, Quotients before) {
  for (size_t j = before.size(); surd && j-- > 0;) {
    const auto shifted = AddFractions(surd->rational, {before[j]});
    surd = shifted ? ReciprocalOfSurd({*shifted, surd->radicand}) : std::nullopt;
  }
  return surd;
}

// A few repeats happen by chance, so the value decides, and it also picks the sign of the root.
std::optional<QuadraticSurd> RecognizeQuadraticIrrational(Quotients quotients, double x) {
  const std::optional<Period> period = FindPeriodicTail(quotients);
  if (!period) return {};
  auto surd = ApplyPrePeriod(SurdOfPeriod(quotients.subspan(period->start, period->length)),
                             quotients.first(period->start));
  if (!surd) return {};
  for (const bool subtracts : {false, true}) {
    surd->subtracts = subtracts;
    if (std::abs(surd->value() - x) <= kSurdAgreement * std::abs(x)) return surd;
  }
  return {};
}

Term TermOf(Fraction f) { return FractionTerm(f.numerator, f.denominator); }

// sqrt(n / d) -> sqrt(n d) / d    when n d fits
Term RationalizedRoot(Fraction f) {
  const auto product = CheckedMultiply(f.numerator, f.denominator);
  if (!product) return nullptr;
  Term root = MakeSquareRoot(NewIntegerTerm(*product));
  return f.denominator == 1 ? root : MakeQuotient(root, NewIntegerTerm(f.denominator));
}

Term QuadraticSurdTerm(const QuadraticSurd& surd) {
  if (surd.radicand.numerator == 0) return TermOf(surd.rational);
  Term root = RationalizedRoot(surd.radicand);
  // When the product does not fit, the fraction stays whole under the root.
  if (!root) root = MakeSquareRoot(TermOf(surd.radicand));
  if (surd.subtracts) root = MakeNegation(root);
  return surd.rational.numerator == 0 ? root : MakeSum(TermOf(surd.rational), root);
}

// Null also for 0 and for what is not finite, which here are the marks of underflow and overflow.
Term RecognizeOrdinary(double x) {
  if (!std::isnormal(x)) return nullptr;
  std::array<int32_t, kMaxQuotients> quotients;
  size_t count = 0;
  double a = 1;
  double b = x;
  while (count < kMaxQuotients) {
    // The tolerance lifts a ratio that rounding left just below an integer, which floor would
    // otherwise make one too small. The remainder can then come out slightly negative, hence the
    // absolute value in the test below.
    const double quotient = std::floor(a / b + gNumericTolerance);
    // Checked before the cast, which also keeps the quotient within int32_t.
    if (std::abs(quotient) > kLargestQuotient) return nullptr;
    quotients[count++] = static_cast<int32_t>(quotient);
    a = std::exchange(b, a - quotient * b);
    // Leaving the loop here also keeps the next division from having a vanishing divisor. If the
    // fraction is refused, the quotients gathered so far are still examined for a period.
    if (std::abs(b) < kVanishingRemainder) {
      if (const auto fraction = FractionFromQuotients({quotients.data(), count}))
        return TermOf(*fraction);
      break;
    }
  }
  const auto surd = RecognizeQuadraticIrrational({quotients.data(), count}, x);
  return surd ? QuadraticSurdTerm(*surd) : nullptr;
}

// The factor times a predefined constant, or its square; null for null.
Term TimesConstant(Term factor, Predefined constant, bool squared = false) {
  if (!factor) return nullptr;
  OwnedTerm owned(factor);
  Term name = PredefinedNameTerm(constant);
  if (squared) name = MakeSquare(name);
  if (IsOneTerm(factor)) return name;
  if (IsMinusOneTerm(factor)) return MakeNegation(name);
  return MakeProduct(owned.release(), name);
}

// sqrt(sqrt(y)) -> y^(1/4)
Term SquareRootTermOf(Term term) {
  if (!Is(term, Kind::SquareRoot)) return MakeSquareRoot(term);
  return MakePower(KeepOnlyChild(term, 0), FractionTerm(1, 4));
}

// Applies the root above and below the fraction bar separately, so a root of sqrt(2) / 2 becomes
// 2^(1/4) / sqrt(2).
Term RootOfParts(Term term, Term (*root)(Term)) {
  return Is(term, Kind::Quotient) ? MapChildren(term, root) : root(term);
}

// Reaches nested roots such as sqrt(1 + sqrt(2)), whose square is a quadratic surd. Squaring loses
// the sign, so the last line restores it.
Term RecognizeSquareRoot(double x) {
  OwnedTerm square(RecognizeOrdinary(x * x));
  if (!square) return nullptr;
  Term root = nullptr;
  if (Is(square, Kind::Quotient) && Is(Child(square, 0), Kind::Integer))
    root = RationalizedRoot({IntegerValue(Child(square, 0)), IntegerValue(Child(square, 1))});
  // Ownership leaves square only on this path; after a rationalized root it still holds the term.
  if (!root) root = RootOfParts(square.release(), SquareRootTermOf);
  return x < 0 ? MakeNegation(root) : root;
}

Term RecognizeExtendedForm(double x) {
  using std::numbers::pi;
  if (Term factor = RecognizeOrdinary(x / (pi * pi)))
    return TimesConstant(factor, Predefined::Pi, true);
  // For negative x the logarithm is NaN, which RecognizeOrdinary answers with null, so the search
  // moves on to the cube, which keeps the sign.
  if (OwnedTerm exponent{RecognizeOrdinary(std::log(x))}; exponent.get()) {
    Term e = PredefinedNameTerm(Predefined::E);
    return MakePower(e, exponent.release());
  }
  Term cube = RecognizeOrdinary(x * x * x);
  return cube ? RootOfParts(cube, MakeCubeRoot) : nullptr;
}

// 1.6e-19 -> 8/5 10^-19      when it has few digits
Term RecognizeScaled(double x) {
  constexpr double kDigits = 1e4;
  if (!std::isnormal(x)) return nullptr;
  const int exponent = static_cast<int>(std::floor(std::log10(std::abs(x))));
  const double digits = x / std::pow(10.0, exponent) * kDigits;
  if (std::abs(digits - std::round(digits)) > kSurdAgreement * kDigits) return nullptr;
  // Uses the rounded digits rather than x, so the error of dividing by the power of ten does not
  // reach the expansion.
  Term factor = RecognizeOrdinary(std::round(digits) / kDigits);
  if (!factor) return nullptr;
  Term scale = MakePower(NewIntegerTerm(10), NewIntegerTerm(exponent));
  if (!IsOneTerm(factor)) return MakeProduct(factor, scale);
  FreeTerm(factor);
  return scale;
}

bool IsDecimal(Term term) { return Is(term, Kind::Real) || Is(term, Kind::Numeral); }

// In a sum, what rounding has left behind.
bool IsTrace(Term term) {
  if (Is(term, Kind::Negation)) term = Child(term, 0);
  return IsDecimal(term) && std::abs(TermToDouble(term)) < gNumericTolerance;
}

bool IsReal(Term term) { return Is(term, Kind::Real); }

// Compares the length of the formatted text, not a count of its digits.
bool HasManyDigits(Term term) {
  return IsReal(term) &&
         FormatRealText(RealValue(term), RealDigits::Rounded).size() >= kLongestTypedDecimal;
}

// False when the term is more than a number.
bool ScanForDecimals(Term term, bool (*isMeant)(Term), bool& found) {
  if (isMeant(term)) found = true;
  // The imaginary unit is the one declared name that still counts as part of a number.
  if (Is(term, Kind::DeclaredName)) return IsImaginaryUnit(term);
  if (Is(term, Kind::Product) && ChildCount(term) != 2) return false;
  if (!IsNaryTerm(term) && !Is(term, Kind::Negation) && !Is(term, Kind::Quotient)) return true;
  return std::ranges::all_of(Children(term),
                             [&](Term part) { return ScanForDecimals(part, isMeant, found); });
}

}  // namespace

bool IsInexactNumber(Term term) {
  bool found = false;
  return ScanForDecimals(term, IsReal, found) && found;
}

bool IsRoundedNumber(Term term) {
  bool found = false;
  return ScanForDecimals(term, HasManyDigits, found) && found;
}

Term FractionTerm(int numerator, int denominator) {
  Term top = NewIntegerTerm(numerator);
  return denominator == 1 ? top : MakeQuotient(top, NewIntegerTerm(denominator));
}

Term RecognizeFraction(double x) {
  // Zero, infinities and NaN come back as a real term instead of null, so RecognizeExactValue ends
  // with them at once and its later attempts see only finite, nonzero values.
  return x == 0 || !std::isfinite(x) ? NewRealTerm(x) : RecognizeOrdinary(x);
}

Term RecognizeExactValue(double x, bool extended) {
  using std::numbers::e, std::numbers::pi;
  // The plain form comes first, so a constant or an outer root is introduced only when a fraction
  // or surd does not fit.
  if (Term exact = RecognizeFraction(x)) return exact;
  if (Term factor = RecognizeOrdinary(x / pi)) return TimesConstant(factor, Predefined::Pi);
  if (Term factor = RecognizeOrdinary(x / e)) return TimesConstant(factor, Predefined::E);
  if (Term root = RecognizeSquareRoot(x)) return root;
  return extended ? RecognizeExtendedForm(x) : nullptr;
}

Term RecognizeExactComplex(Complex z) {
  if (HasNaN(z)) return NewPlaceholderTerm();
  // Testing for a zero imaginary part first settles z = 0, where the ratio would be 0 / 0. A part
  // that is negligible beside the other is dropped.
  if (z.im == 0 || std::abs(z.im / z.re) < kNegligiblePart) return RecognizeExactValue(z.re);
  const bool isImaginary = std::abs(z.re / z.im) < kNegligiblePart;
  OwnedTerm real(isImaginary ? nullptr : RecognizeExactValue(z.re));
  // Both parts must be recognized; a half-exact sum is not returned.
  if (!isImaginary && !real) return nullptr;
  Term imaginary = TimesConstant(RecognizeExactValue(z.im), Predefined::ImaginaryUnit);
  return isImaginary || !imaginary ? imaginary : MakeSum(real.release(), imaginary);
}

// Takes ownership of the term and returns its replacement, or the term itself when nothing exact
// is found.
Term UnCalculateTerm(Term term) {
  OwnedTerm owned(term);
  oPollUserBreak();
  if (!IsDecimal(term)) {
    // True for a sum with at least one part that is not a trace; its traces then become zero. If
    // all parts are traces, they are the actual content, and each is recognized by itself.
    const bool hasTraces = Is(term, Kind::Sum) && !std::ranges::all_of(Children(term), IsTrace);
    MapChildren(term, [hasTraces](Term part) {
      if (!hasTraces || !IsTrace(part)) return UnCalculateTerm(part);
      FreeTerm(part);
      return NewZeroTerm();
    });
    return owned.release();
  }
  const double value = TermToDouble(term);
  if (value == 0) return NewZeroTerm();
  // A tiny value is recognized by its leading digits and a power of ten, as its own expansion
  // would start with a huge quotient.
  Term exact = IsTrace(term) ? RecognizeScaled(value) : RecognizeExactValue(value, true);
  return exact ? exact : owned.release();
}

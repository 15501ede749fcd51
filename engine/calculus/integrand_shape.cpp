/*
 * Turns an integrand or a table pattern into a normal form of sign, coefficient and x-dependent
 * factors, then searches for letter values that make the pattern equal the integrand. Reading is
 * recursive: the operands of a sum, power or call become shapes of their own, so matching walks
 * two trees side by side. The search backtracks: a step gets the letters bound so far and returns
 * a list of extensions, and an empty list means failure. The values found point into the
 * coefficients of the two shapes and own nothing, so both shapes must outlive them.
 */
#include "engine/calculus/integrand_shape.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "engine/algebra/formula.h"
#include "engine/integrals/notation.h"
#include "engine/names/dependence.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"

using namespace formula;
using Form = ShapeFactor::Form;

namespace {

// ---- Reading a term

bool IsWholePowerOfProduct(Term term) {
  // The exponent must be an Integer, since the rule can fail for a fraction: with u = v = -1,
  // sqrt(u v) is 1 but sqrt(u) sqrt(v) is -1.
  return Is(term, Kind::Power) && Is(Child(term, 1), Kind::Integer) &&
         (Is(Child(term, 0), Kind::Product) || Is(Child(term, 0), Kind::Quotient));
}

// (u v)^n -> u^n v^n,  (u/v)^n -> u^n / v^n
OwnedTerm Distributed(Term power) {
  OwnedTerm base = Copy(Child(power, 0));
  // A part that is 1 is kept as it is, so (1/u)^2 gives 1/u^2 and leaves no 1^2 to end up in the
  // coefficient.
  ChangeChildren(base, [&](OwnedTerm part) {
    return IsOneTerm(part) ? std::move(part) : Pow(std::move(part), Copy(Child(power, 1)));
  });
  return base;
}

// 1.5 -> 3/2
OwnedTerm InHalves(Term exponent) {
  // 1.5 doubles to 3, which is odd, and becomes 3/2; 2.0 doubles to 4 and is copied. An exponent
  // that is not Real counts as 0 here and is copied too. As a quotient it can meet a pattern
  // exponent such as m/2, which is compared part by part.
  const double halves = Is(exponent, Kind::Real) ? 2 * RealValue(exponent) : 0;
  return std::fmod(halves, 2) == 1 ? Real(halves) / Int(2) : Copy(exponent);
}

// Only isVariable, isConstant and nameOf depend on whether a pattern or an integrand is read. The
// rest of the walk is shared, which keeps the two comparable.
class ShapeReader {
 public:
  explicit ShapeReader(Term x) : x_(x) {}

  IntegrandShape read(Term term) const {
    CheckRecursionDepth(term);
    IntegrandShape shape;
    Constants constants;
    collect(term, false, shape, constants);
    OwnedTerm above = Joined(Kind::Product, std::move(constants.above));
    shape.coefficient = constants.below.empty()
                            ? std::move(above)
                            : std::move(above) / Joined(Kind::Product, std::move(constants.below));
    return shape;
  }

 private:
  struct Constants {
    Terms above;
    Terms below;
  };

  static bool IsWildcardX(Term term) {
    return Is(term, Kind::Wildcard) && WildcardLetter(term) == integral_table::x.letter;
  }
  bool isVariable(Term term) const { return x_ ? TermsEqual(term, x_) : IsWildcardX(term); }
  bool isConstant(Term term) const {
    if (!x_) return !Contains(term, IsWildcardX);
    // A term whose class lies above Variable is kept as a factor even when it is free of x, so it
    // does not enter the coefficient.
    return IsFreeOf(term, x_) && TermClass(term) <= NameClass::Variable;
  }
  Predefined nameOf(Term term) const {
    return x_ ? PredefinedNumberOfTerm(term) : integral_table::NameOf(term);
  }

  // Quotients are taken apart before the test for a constant, so x/2 and (1/2) x both give the
  // factor x and a 2 in `below`, while the 1 is dropped. `divides` flips in each denominator: in
  // a/(b/c), c ends up above the line again. Each negation flips the one sign of the whole shape,
  // wherever it stands among the factors.
  void collect(Term term, bool divides, IntegrandShape& shape, Constants& constants) const {
    term = SkipParentheses(term);
    if (Is(term, Kind::Negation)) shape.negative = !shape.negative;
    if (Is(term, Kind::Negation) || Is(term, Kind::Product)) {
      for (Term factor : Children(term)) collect(factor, divides, shape, constants);
    } else if (Is(term, Kind::Quotient)) {
      collect(Child(term, 0), divides, shape, constants);
      collect(Child(term, 1), !divides, shape, constants);
    } else if (IsWholePowerOfProduct(term)) {
      collect(Distributed(term), divides, shape, constants);
    } else if (!isConstant(term)) {
      shape.factors.push_back(placed(readFactor(term), divides));
    } else if (!IsOneTerm(term)) {
      (divides ? constants.below : constants.above).push_back(Copy(term));
    }
  }

  // 1/e^u -> e^-u
  static ShapeFactor placed(ShapeFactor factor, bool divides) {
    // The sign moves into the exponent and `divides` stays false, so both ways of writing have the
    // same divisor count in key() and pass the same test in match.
    if (divides && factor.function == Predefined::Exp)
      factor.operands[0].negative = !factor.operands[0].negative;
    else
      factor.divides = divides;
    return factor;
  }

  ShapeFactor over(Form form, std::initializer_list<Term> operands,
                   Predefined function = Predefined::None) const {
    // An operand may be a temporary, like the 1/2 of a square root. read copies the constants it
    // keeps, so nothing in the shape points back to it.
    ShapeFactor factor{.form = form, .function = function};
    for (Term operand : operands) factor.operands.push_back(read(operand));
    return factor;
  }

  ShapeFactor readSum(Term sum) const {
    ShapeFactor factor{Form::Sum};
    Terms constants;
    for (Term summand : Children(sum)) {
      if (isConstant(summand))
        constants.push_back(Copy(summand));
      else
        factor.operands.push_back(read(summand));
    }
    // x + 2 + c is thus read as x and (2 + c), which lets the pattern a x + b take b = 2 + c.
    if (!constants.empty())
      factor.operands.push_back(read(Joined(Kind::Sum, std::move(constants))));
    return factor;
  }

  ShapeFactor readFactor(Term term) const {
    if (isVariable(term)) return {Form::Variable};
    switch (KindOf(term)) {
      case Kind::Sum: return readSum(term);
      case Kind::SquareRoot: return over(Form::Power, {Child(term, 0), Rational({1, 2})});
      case Kind::Application: return over(Form::Call, {Child(term, 1)}, nameOf(Child(term, 0)));
      case Kind::Power:
        return nameOf(Child(term, 0)) == Predefined::E
                   ? over(Form::Call, {Child(term, 1)}, Predefined::Exp)
                   : over(Form::Power, {Child(term, 0), InHalves(Child(term, 1))});
      case Kind::Root: return over(Form::Power, {Child(term, 0), Int(1) / Copy(Child(term, 1))});
      default: return {};
    }
  }

  Term x_;
};

// One bit for each function that occurs; functions may share a bit.
std::uint64_t FunctionBits(const IntegrandShape& shape) {
  // The remainder keeps the shift below 64. Numbers 3 and 62 share bit 3, which can only make keys
  // equal that would otherwise differ.
  constexpr int kBits = 59;
  std::uint64_t bits = 0;
  for (const ShapeFactor& factor : shape.factors) {
    if (factor.form == Form::Call) bits |= 1ull << static_cast<int>(factor.function) % kBits;
    for (const IntegrandShape& operand : factor.operands) bits |= FunctionBits(operand);
  }
  return bits;
}

// ---- Matching

bool IsIntegerLetter(Term term) {
  return Is(term, Kind::Wildcard) && (WildcardLetter(term) == integral_table::m.letter ||
                                      WildcardLetter(term) == integral_table::n.letter);
}

bool IsReciprocal(Term term) { return Is(term, Kind::Quotient) && IsOneTerm(Child(term, 0)); }

bool Bind(Term wildcard, LetterValue value, LetterValues& letters) {
  if (IsIntegerLetter(wildcard) && (value.negative || !Is(value.magnitude, Kind::Integer)))
    return false;
  // The first binding is stored; a later one must agree in sign, inversion and magnitude. Two null
  // magnitudes agree as well, both being 0.
  LetterValue& known = letters[WildcardLetter(wildcard)];
  value.bound = true;
  if (!known.bound) known = value;
  return known.negative == value.negative && known.inverted == value.inverted &&
         (known.magnitude == value.magnitude ||
          (known.magnitude && value.magnitude &&
           TermsEqualNumerically(known.magnitude, value.magnitude)));
}

// Finds the letters in a constant of the pattern: a, 1/a, m/2, cos(a), 3/2.
bool SolveConstant(Term pattern, LetterValue value, LetterValues& letters) {
  // A failure may leave some letters already bound, so callers pass a copy that they can drop.
  // Only a bare letter can stand for 0, as every other pattern needs a magnitude.
  if (Is(pattern, Kind::Wildcard)) return Bind(pattern, value, letters);
  Term term = value.magnitude;
  if (!term) return false;
  if (IsReciprocal(pattern) && Is(Child(pattern, 1), Kind::Wildcard)) {
    // For the pattern 1/a, the term 1/7 gives a = 7 directly, while 5 gives a = 1/5, stored as
    // magnitude 5 with `inverted` set. This way no new term has to be built and owned.
    value.inverted = !IsReciprocal(term);
    if (!value.inverted) value.magnitude = Child(term, 1);
    return Bind(Child(pattern, 1), value, letters);
  }
  // From here on the pattern has no letter that could absorb the sign.
  if (value.negative) return false;
  if (Is(pattern, Kind::Integer)) return IsNumberEqualTo(term, IntegerValue(pattern));
  if (const Predefined name = integral_table::NameOf(pattern); name != Predefined::None)
    return Is(term, name);
  // Against m/2 the term 3/2 has the same kind, m takes 3, and 2 equals 2. The parts must also
  // agree in number.
  return KindOf(pattern) == KindOf(term) &&
         std::ranges::equal(Children(pattern), Children(term), [&](Term part, Term termPart) {
           return SolveConstant(part, {termPart}, letters);
         });
}

using Matches = std::vector<LetterValues>;

void Add(Matches& matches, const Matches& more) {
  matches.insert(matches.end(), more.begin(), more.end());
}

// One factor, above the line, without sign or coefficient.
bool IsBare(const IntegrandShape& shape) {
  return shape.factors.size() == 1 && !shape.factors[0].divides && !shape.negative &&
         IsOneTerm(shape.coefficient);
}
bool IsBareSum(const IntegrandShape& shape) {
  return IsBare(shape) && shape.factors[0].form == Form::Sum;
}

class ShapeMatcher {
 public:
  // This relies on the order of Fit: Degenerate comes after Loose and includes it.
  explicit ShapeMatcher(Fit fit) : loose_(fit >= Fit::Loose), degenerate_(fit == Fit::Degenerate) {}

  Matches match(const IntegrandShape& pattern, const IntegrandShape& shape,
                LetterValues letters) const {
    // The whole shape is treated as the only summand, with its sign and coefficient. For a x + b,
    // the shape 3 x gives a = 3 and leaves b without a part, hence 0.
    if (degenerate_ && IsBareSum(pattern) && !IsBareSum(shape))
      return matchInAnyOrder<IntegrandShape>(pattern.factors[0].operands, {&shape, 1}, 0, letters);
    if (pattern.factors.size() != shape.factors.size()) return {};
    if (!loose_ && !IsWrittenAlike(pattern, shape)) return {};
    // The letter takes up the difference in sign: the pattern -a x gives a = 3 for -3 x, and a =
    // -3 for 3 x.
    if (!SolveConstant(pattern.coefficient, {shape.coefficient, pattern.negative != shape.negative},
                       letters))
      return {};
    return matchInAnyOrder<ShapeFactor>(pattern.factors, shape.factors, 0, letters);
  }

 private:
  // A constant on its own may be negative where the pattern has a bare letter.
  static bool IsWrittenAlike(const IntegrandShape& pattern, const IntegrandShape& shape) {
    // So b may stand for -3, but -b does not literally fit 3. With factors present, a x does not
    // literally fit x, because no coefficient is written.
    if (pattern.isConstant()) return shape.negative || !pattern.negative;
    return pattern.negative == shape.negative &&
           IsOneTerm(pattern.coefficient) == IsOneTerm(shape.coefficient);
  }

  Matches match(const ShapeFactor& pattern, const ShapeFactor& factor,
                const LetterValues& letters) const {
    if (pattern.divides != factor.divides) return {};
    return matchForm(pattern, factor, letters);
  }

  Matches matchForm(const ShapeFactor& pattern, const ShapeFactor& factor,
                    const LetterValues& letters) const {
    if (pattern.form == Form::Power && factor.form != Form::Power)
      return matchFirstPower(pattern, factor, letters);
    if (pattern.form != factor.form || pattern.function != factor.function) return {};
    if (pattern.form == Form::Sum) {
      // Each summand of the integrand needs a pattern of its own. Having fewer is left to
      // matchInAnyOrder, which decides whether the rest may be 0.
      if (factor.operands.size() > pattern.operands.size()) return {};
      return matchInAnyOrder<IntegrandShape>(pattern.operands, factor.operands, 0, letters);
    }
    Matches matches{letters};
    // Outside sums, equal forms have equally many operands, so one index serves both. Each operand
    // is tried with every set of letters that the ones before it allowed.
    for (std::size_t i = 0; i < pattern.operands.size(); ++i)
      for (const LetterValues& soFar : std::exchange(matches, {}))
        Add(matches, match(pattern.operands[i], factor.operands[i], soFar));
    return matches;
  }

  // u as u^n, where the coefficient of the base lends n its 1
  Matches matchFirstPower(const ShapeFactor& pattern, const ShapeFactor& factor,
                          LetterValues letters) const {
    const IntegrandShape& base = pattern.operands[0];
    const IntegrandShape& exponent = pattern.operands[1];
    // sin(x) fits sin(x)^n with n = 1, unless n is already bound to another number. A bare base is
    // required because its coefficient, being 1, becomes the value of n; that value is lent by the
    // pattern, not by the integrand.
    if (!loose_ || !IsBare(base) || !IsIntegerLetter(exponent.coefficient) ||
        !Bind(exponent.coefficient, {base.coefficient}, letters))
      return {};
    return matchForm(base.factors[0], factor, letters);
  }

  // Gives each pattern a part that is not yet used. A summand may be left without: it is 0 then.
  template <class Part>
  Matches matchInAnyOrder(std::span<const Part> patterns, std::span<const Part> parts,
                          unsigned used, const LetterValues& letters) const {
    if (patterns.empty()) return {letters};
    Matches matches;
    for (std::size_t i = 0; i < parts.size(); ++i) {
      // Bit i of `used` marks parts[i] as taken. All orders are followed and kept, since an
      // assignment that works here may still fail at a later operand.
      if (used & 1u << i) continue;
      for (const LetterValues& soFar : match(patterns[0], parts[i], letters))
        Add(matches, matchInAnyOrder(patterns.subspan(1), parts, used | 1u << i, soFar));
    }
    if constexpr (std::is_same_v<Part, IntegrandShape>) {
      // A pattern is skipped only while more patterns than free parts remain, so no summand of the
      // integrand is ever left over. For x^2 + 1 against a x^2 + b x + c, one of the three can be
      // skipped, giving b = 0.
      const bool hasSpare = patterns.size() > parts.size() - std::popcount(used);
      if (LetterValues with = letters;
          loose_ && hasSpare && SolveConstant(patterns[0].coefficient, {}, with))
        Add(matches, matchInAnyOrder(patterns.subspan(1), parts, used, with));
    }
    return matches;
  }

  bool loose_;
  bool degenerate_;
};

}  // namespace

IntegrandShape IntegrandShape::of(Term term, Term x) { return ShapeReader(x).read(term); }

std::uint64_t IntegrandShape::key() const {
  // Without functions, x and sqrt(a x + b) both have one factor and no divisor, so both get the
  // multiplier itself as key, and 1/x gets one more. Equal keys do not prove a match. Overflow
  // simply wraps, as the type is unsigned.
  constexpr std::uint64_t kOddMultiplier = 0x9E3779B97F4A7C15;
  const auto divisors = std::ranges::count_if(factors, &ShapeFactor::divides);
  return (FunctionBits(*this) * kOddMultiplier + factors.size()) * kOddMultiplier + divisors;
}

bool IntegrandShape::liftReciprocalFunctions() {
  using enum Predefined;
  constexpr std::pair<Predefined, Predefined> kReciprocals[] = {
      {Sin, Csc}, {Cos, Sec}, {Sinh, Csch}, {Cosh, Sech}};
  bool lifted = false;
  for (ShapeFactor& factor : factors) {
    // In 1/cos(x)^2 the divisor is the power, so the function is renamed inside its base while
    // `divides` is cleared on the power, giving sec(x)^2. Both changes enter key(), so a key taken
    // before is out of date.
    const bool isPower = factor.form == Form::Power && IsBare(factor.operands[0]);
    ShapeFactor& call = isPower ? factor.operands[0].factors[0] : factor;
    for (const auto& [function, reciprocal] : kReciprocals) {
      if (!factor.divides || call.function != function) continue;
      call.function = reciprocal;
      factor.divides = false;
      lifted = true;
    }
  }
  return lifted;
}

OwnedTerm LetterValue::newTerm() const {
  // A letter that was never bound has no magnitude either and also gives 0.
  if (!magnitude) return Int(0);
  return NegatedIf(negative, inverted ? Int(1) / Copy(magnitude) : Copy(magnitude));
}

std::vector<LetterValues> MatchShape(const IntegrandShape& pattern, const IntegrandShape& integrand,
                                     Fit fit) {
  return ShapeMatcher(fit).match(pattern, integrand, {});
}

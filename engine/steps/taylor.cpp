#include "engine/steps/taylor.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "engine/algebra/formula.h"
#include "engine/algebra/known_places.h"
#include "engine/calculus/slope.h"
#include "engine/calculus/variables.h"
#include "engine/names/binding.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/numeric/analysis/recognize.h"
#include "engine/numeric/calculate.h"
#include "engine/numeric/rounding.h"
#include "engine/terms/derivation.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

// ---- The series

OwnedTerm Calculated(OwnedTerm term) { return Own(CalculateTerm(term.release())); }
OwnedTerm UnCalculated(OwnedTerm term) { return Own(UnCalculateTerm(term.release())); }

bool IsTinyReal(Term term) {
  return Is(term, Kind::Real) && RealValue(term) > 0 && RealValue(term) < gNumericTolerance;
}

// Makes the statements working that define names of the term, and names of these definitions. The
// questions about dependence that follow do not do that, and would take y for a name without a
// value.
void GuessDefinitions(Term term, Term x, std::vector<Term>& known) {
  CheckRecursionDepth(term);
  if (!FindVarRecord(term)) {
    for (Term child : Children(term)) GuessDefinitions(child, x, known);
  } else if (!TermsEqual(term, x)) {
    const Term value = LookupNameValue(term).value;
    if (!value || std::ranges::count(known, value) > 0) return;
    known.push_back(value);
    GuessDefinitions(value, x, known);
  }
}

OwnedTerm SimplifiedOnce(OwnedTerm term) {
  const ScopedSet once(gRepeatSimplify, false);
  return Simplified(std::move(term));
}

struct Expansion : TaylorParameters {
  // How many terms a series may have that ends early. The user hears of it, which a replay cannot
  // tell him, so there one that is shorter than ever before is an error.
  int accepted = 0;
  int shortest = terms;

  void endEarly(int length, Term at) {
    if (length < accepted) RaiseErrorAtTerm(Message::TaylorCutShort, at);
    ReportErrorAtTerm(Message::TaylorCutShort, at);
    shortest = std::min(shortest, length);
  }
};

// Whether the term has a value of which rounding leaves at least the first digits.
bool HasFirmValue(Term term) {
  constexpr double kLargestShare = 1e-2;
  const auto value = FiniteValueOf(term);
  return value && RoundingNoiseOf(term) <= kLargestShare * ComplexMagnitude(*value);
}

// sin(pi) -> 0,  1/sin(pi) -> 1/0,  tan(pi/2) -> ?
OwnedTerm WithoutRoundingNoise(OwnedTerm term) {
  if (HasFirmValue(term)) return term;
  ChangeChildren(term, WithoutRoundingNoise);
  const auto value = FiniteValueOf(term);
  if (value && Is(term, Kind::Application) && ComplexMagnitude(*value) > 1 && !HasFirmValue(term))
    return Own(NewPlaceholderTerm());
  return VanishesWithinRounding(term) ? Int(0) : std::move(term);
}

// 0^(n - 3) is infinite for some n.
bool IsPowerOfZero(Term term) { return Is(term, Kind::Power) && IsZeroTerm(Child(term, 0)); }

bool IsNotFinite(Term term) {
  return IsPlaceholderTerm(term) || IsInfinityTerm(term) || IsPowerOfZero(term) ||
         (Is(term, Kind::Real) && !std::isfinite(RealValue(term)));
}

// Null where the derivative has no finite value. UnCalculate would take a tiny number for 0.
OwnedTerm SeriesCoefficient(Term derivative, const TaylorParameters& p) {
  OwnedTerm value = Calculated(WithoutRoundingNoise(Substituted(derivative, p.variable, p.point)));
  if (Contains(value, IsNotFinite) || Contains(SimplifiedTwice(Copy(value)), IsNotFinite))
    return {};
  return Contains(value, IsTinyReal) ? std::move(value) : UnCalculated(std::move(value));
}

// (2 a b/c)^n -> a^n b^n/c^n throughout the factors, the numbers going into `number`. The quotient
// rule squares whole denominators, and Simplify collects no terms whose numbers stand on a bar.
OwnedTerm WithoutNumbers(OwnedTerm term, int n, double& number) {
  CheckRecursionDepth(term);
  if (Is(term, Kind::Integer) || Is(term, Kind::Real)) {
    number *= std::pow(TermToDouble(term), n);
    return Int(1);
  }
  if (Is(term, Kind::Negation)) {
    if (IsOdd(n)) number = -number;
    return WithoutNumbers(Take(term, 0), n, number);
  }
  if (Is(term, Kind::Power) && Is(Child(term, 1), Kind::Integer))
    if (const auto both = CheckedMultiply(n, IntegerValue(Child(term, 1))))
      return WithoutNumbers(Take(term, 0), *both, number);
  if (TermClass(term) > NameClass::Variable) return Pow(std::move(term), n);
  if (Is(term, Kind::Quotient))
    return WithoutNumbers(Take(term, 0), n, number) * WithoutNumbers(Take(term, 1), -n, number);
  if (!IsPlainProduct(term)) return Pow(std::move(term), n);
  ChangeChildren(term, [&](OwnedTerm part) { return WithoutNumbers(std::move(part), n, number); });
  return term;
}

// The sum, divided by a number, with its like terms collected.
OwnedTerm CollectedOver(Terms summands, int divisor) {
  Terms shapes;
  std::vector<double> numbers;
  for (OwnedTerm& summand : summands) {
    double number = 1;
    OwnedTerm shape = FullySimplified(WithoutNumbers(std::move(summand), 1, number));
    const auto isLike = [&](Term known) { return TermsEqual(known, shape); };
    const std::size_t k = std::ranges::find_if(shapes, isLike) - shapes.begin();
    if (k == shapes.size()) {
      shapes.push_back(std::move(shape));
      numbers.push_back(0);
    }
    numbers[k] += number;
    if (std::abs(numbers[k]) < gNumericTolerance * std::abs(number)) numbers[k] = 0;
  }
  Terms collected;
  for (std::size_t k = 0; k < shapes.size(); ++k)
    if (numbers[k] != 0) collected.push_back(Real(numbers[k] / divisor) * std::move(shapes[k]));
  return Joined(Kind::Sum, std::move(collected));
}

// (a + b) c/d -> a c/d, b c/d. Constants, denominators and powers stay closed.
Terms Summands(OwnedTerm term, Term x) {
  CheckRecursionDepth(term);
  Terms summands;
  if (Is(term, Kind::Sum) && !IsFreeOf(term, x)) {
    for (OwnedTerm& part : TakeChildren(term)) Append(summands, Summands(std::move(part), x));
  } else if (Is(term, Kind::Negation) || Is(term, Kind::Quotient)) {
    for (OwnedTerm& part : Summands(Take(term, 0), x))
      summands.push_back(Own(SetChild(CopyTerm(term), 0, part.release())));
  } else if (IsPlainProduct(term)) {
    summands.push_back(Int(1));
    for (OwnedTerm& factor : TakeChildren(term)) {
      const Terms lefts = std::exchange(summands, {}), rights = Summands(std::move(factor), x);
      if (lefts.size() * rights.size() > kMaxChildren) oRaiseError(Message::TooManyTerms);
      for (Term left : lefts)
        for (Term right : rights) summands.push_back(Copy(left) * Copy(right));
    }
  } else {
    summands.push_back(std::move(term));
  }
  return summands;
}

// f^(i)/i! from f^(i-1)/(i-1)!. As a flat sum its like terms are collected; left nested, it would
// grow threefold with every order. A part that cannot be worked out is returned alone.
OwnedTerm NextDerivative(OwnedTerm f, Term x, int i) {
  Terms summands;
  for (OwnedTerm& part : Operands(Kind::Sum, std::move(f))) {
    OwnedTerm slope = SimplifiedOnce(Unary(Kind::Derivative, Copy(x)) * std::move(part));
    if (FindOperatorOver(x, slope)) slope = FullySimplified(std::move(slope));
    if (FindOperatorOver(x, slope)) return slope;
    Append(summands, Summands(std::move(slope), x));
  }
  return CollectedOver(std::move(summands), i);
}

// The sum of f^(i)(a)/i! (x - a)^i
OwnedTerm TaylorSeriesTerms(OwnedTerm f, Expansion& p) {
  Term x = p.variable;
  const KnownPlaces places(x, p.point);
  OwnedTerm derivative = WithCallsOpened(WithDefinitionsOpened(Copy(f), x));
  Terms series;
  for (int i = 0; i < p.terms; ++i) {
    derivative = WithParametersStill(std::move(derivative), x, [&](OwnedTerm held) {
      if (i > 0) held = NextDerivative(std::move(held), x, i);
      return FindOperatorOver(x, held) ? FullySimplified(std::move(held)) : std::move(held);
    });
    // Into an operator over x no point can be put.
    Term open = FindOperatorOver(x, derivative);
    OwnedTerm coefficient = open ? OwnedTerm() : SeriesCoefficient(derivative, p);
    if (!coefficient) {
      p.endEarly(i, open ? (Parent(open) ? Parent(open) : open) : f.get());
      // Without a slope there is no series: sqrt(x) = 0 would stay in the notebook.
      if (i == 1) return f;
      break;
    }
    series.push_back(std::move(coefficient) * Pow(Copy(x) - Calculated(Copy(p.point)), Int(i)));
  }
  return series.empty() ? std::move(f) : Joined(Kind::Sum, std::move(series));
}

bool HasConstantFactorsFirst(Term term, Term x) {
  if (!Is(term, Kind::Product) || ChildCount(term) == 0) return false;
  return std::ranges::all_of(Children(term).first(ChildCount(term) - 1), [&](Term factor) {
    return IsFreeOf(factor, x) && !IsDerivativeOperator(factor);
  });
}

bool IsLowPower(Term term, const TaylorParameters& p) {
  return Is(term, Kind::Power) && IsIntegerTerm(Child(term, 1)) &&
         TermsEqual(Child(term, 0), p.variable) && TermToInteger(Child(term, 1)) < p.terms;
}

bool IsSummation(Term term) { return Is(term, Kind::Summation); }

OwnedTerm Series(OwnedTerm term, Expansion& p) {
  CheckRecursionDepth(term);
  // a x + b and x^2 are their own series
  if (IsLinearIn(term, p.variable) || IsLowPower(term, p)) return term;

  // The sum over k of x^k -> T(x + x^2 + ...), since 0^k needs its k
  if (Is(term, Kind::Product) && std::ranges::any_of(Children(term), IsSummation)) {
    auto written = Attempt([&] { return Expanded(Copy(term)); });
    if (written && !Contains(*written, IsSummation)) return Series(std::move(*written), p);
  }
  // T(f + g) -> T(f) + T(g)
  if (Is(term, Kind::Sum) || Is(term, Kind::Negation)) {
    ChangeChildren(term, [&](OwnedTerm part) { return Series(std::move(part), p); });
    return term;
  }
  // T(c f) -> c T(f)
  if (HasConstantFactorsFirst(term, p.variable)) {
    const int last = ChildCount(term) - 1;
    Put(term, last, Series(Take(term, last), p));
    return term;
  }
  return TaylorSeriesTerms(std::move(term), p);
}

OwnedTerm Expand(OwnedTerm term, Expansion& expansion) {
  CheckTaylorSelection(term);
  std::vector<Term> known;
  GuessDefinitions(term, expansion.variable, known);
  return Series(std::move(term), expansion);
}

// ---- The record: -1, terms, the terms of a series that ended early or 0, -1, the sources that
// declare the point and the variable. Old records have only the terms and the sources. The
// subscripts of both names follow, as text.

constexpr std::int32_t kMark = -1;
constexpr std::int32_t kEndOfText = 0;

Term DeclarationOfName(Term name) {
  Term base = BaseName(name);
  return BindNameToDeclaration(base) == Kind::DeclaredName ? DeclarationOf(base) : nullptr;
}

void RecordParameters(const Expansion& p) {
  const std::int32_t accepted = p.shortest < p.terms ? p.shortest : 0;
  AppendPathWords(std::array{kMark, std::int32_t{p.terms}, accepted, kMark});
  for (Term name : {p.point, p.variable})
    RecordSourceIndex(gComputingStatement, DeclarationOfName(name));
  if (!Is(p.point, Kind::Subscript) && !Is(p.variable, Kind::Subscript)) return;
  for (Term name : {p.point, p.variable}) {
    if (Is(name, Kind::Subscript))
      for (char character : TermText(name)) AppendPathWord(character);
    AppendPathWord(kEndOfText);
  }
}

std::string TakeText(StepWords& words) {
  std::string text;
  while (!words.empty()) {
    const std::int32_t word = TakeWord(words);
    if (word == kEndOfText) break;
    text += static_cast<char>(word);
  }
  return text;
}

// The declaration gives the name, which may have been changed since; the text its subscripts.
OwnedTerm RecordedName(Term conclusion, int source, const std::string& text) {
  const auto sources = Sources(conclusion);
  if (source < 0 || source >= std::ssize(sources) || !Is(sources[source], Kind::Declaration))
    oRaiseError(Message::SelectionGone);
  RecordDependency(conclusion, sources[source]);
  OwnedTerm name(NewVariableReference(sources[source]));
  if (text.empty()) return name;

  OwnedTerm subscripted(ParseTermText(text).term);
  if (!Is(subscripted, Kind::Subscript)) oRaiseError(Message::CorruptDerivation);
  ReplaceTermInParent(BaseName(subscripted), name.release());
  if (!IsVariableTerm(subscripted)) oRaiseError(Message::SelectionGone);
  return subscripted;
}

}  // namespace

void CheckTaylorSelection(Term term) {
  if (IsRelationTerm(term)) RaiseErrorAtTerm(Message::TaylorBadSelection, term);
}

Message CheckTaylorParameters(const TaylorParameters& parameters) {
  if (!parameters.variable) return Message::TaylorNeedsVariable;
  return TermsEqual(parameters.variable, parameters.point) ? Message::TaylorPointIsVariable
                                                           : Message::None;
}

Term TaylorExpand(Term term, const TaylorParameters& parameters) {
  Expansion expansion{parameters};
  return Expand(Own(term), expansion).release();
}

Term TaylorStep(Term term, const TaylorParameters& parameters) {
  OwnedTerm owned(term);
  RaiseIfError(CheckTaylorParameters(parameters));
  TaylorParameters bounded = parameters;
  bounded.terms = std::clamp(parameters.terms, 1, kMostTaylorTerms);
  Expansion expansion{bounded};
  const OwnedTerm before = Copy(owned);
  OwnedTerm series = Expand(std::move(owned), expansion);
  RecordParameters(expansion);
  if (TermsEqual(series, before)) return series.release();
  return Stabilized(std::move(series)).release();
}

Term ReapplyTaylor(Term term, StepWords words, Term conclusion) {
  OwnedTerm owned(term);
  int terms = TakeWord(words), accepted = 0;
  if (terms == kMark) {
    terms = TakeWord(words);
    for (std::int32_t word; (word = TakeWord(words)) != kMark;) accepted = word;
  }
  if (terms < 1 || terms > kMostTaylorTerms) oRaiseError(Message::CorruptDerivation);

  const int pointSource = TakeWord(words), variableSource = TakeWord(words);
  const std::string pointText = TakeText(words), variableText = TakeText(words);
  const OwnedTerm point =
      pointSource < 0 ? Int(0) : RecordedName(conclusion, pointSource, pointText);
  const OwnedTerm variable = RecordedName(conclusion, variableSource, variableText);
  if (TermsEqual(variable, point)) ReportErrorAtTerm(Message::TaylorPointIsVariable, term);
  Expansion expansion{{variable, point, terms}};
  expansion.accepted = accepted > 0 ? accepted : terms;
  return Expand(std::move(owned), expansion).release();
}

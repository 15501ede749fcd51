#include "engine/steps/taylor.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/numeric/calculate.h"
#include "engine/numeric/recognize.h"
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

// With y = x^2, the point must get into y too.
OwnedTerm WithDefinitionsOpened(OwnedTerm term, Term x) {
  CheckRecursionDepth(term);
  if (!FindVarRecord(term)) {
    ChangeChildren(term, [&](OwnedTerm part) { return WithDefinitionsOpened(std::move(part), x); });
    return term;
  }
  if (TermsEqual(term, x) || IsFreeOf(term, x)) return term;
  Term value = LookupNameValue(term, /*guess=*/false).value;
  return value ? WithDefinitionsOpened(Copy(value), x) : std::move(term);
}

OwnedTerm SimplifiedOnce(OwnedTerm term) {
  const ScopedSet once(gRepeatSimplify, false);
  return Simplified(std::move(term));
}

// Says so when an operator over x remains, into which no point can be put.
bool IsWorkedOut(Term term, Term x) {
  Term open = FindOperatorOver(x, term);
  if (open) ReportErrorAtTerm(Message::TaylorCutShort, Parent(open) ? Parent(open) : open);
  return !open;
}

OwnedTerm WithoutRoundingNoise(OwnedTerm term) {
  if (FiniteValueOf(term)) return VanishesWithinRounding(term) ? Int(0) : std::move(term);
  ChangeChildren(term, WithoutRoundingNoise);
  return term;
}

bool IsNotFinite(Term term) {
  return IsPlaceholderTerm(term) || IsInfinityTerm(term) ||
         (Is(term, Kind::Real) && !std::isfinite(RealValue(term)));
}

// Null where the derivative has no finite value. UnCalculate would take a tiny number for 0.
OwnedTerm SeriesCoefficient(Term derivative, int i, const TaylorParameters& p) {
  const auto exact = [](OwnedTerm value) {
    return Contains(value, IsTinyReal) ? std::move(value) : UnCalculated(std::move(value));
  };
  OwnedTerm value = Calculated(WithoutRoundingNoise(Substituted(derivative, p.variable, p.point)));
  if (Contains(value, IsNotFinite) || Contains(SimplifiedTwice(Copy(value)), IsNotFinite))
    return {};
  return exact(Calculated(exact(std::move(value)) / Unary(Kind::Factorial, Int(i))));
}

// The sum of f^(i)(a)/i! (x - a)^i
OwnedTerm TaylorSeriesTerms(OwnedTerm f, const TaylorParameters& p) {
  Term x = p.variable;
  OwnedTerm derivative = WithDefinitionsOpened(Copy(f), x);
  Terms series;
  for (int i = 0; i < p.terms; ++i) {
    if (i > 0)
      derivative = SimplifiedOnce(Unary(Kind::Derivative, Copy(x)) * std::move(derivative));
    if (FindOperatorOver(x, derivative)) derivative = FullySimplified(std::move(derivative));
    if (!IsWorkedOut(derivative, x)) break;
    OwnedTerm coefficient = SeriesCoefficient(derivative, i, p);
    if (!coefficient) {
      ReportErrorAtTerm(Message::TaylorCutShort, f);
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

OwnedTerm Series(OwnedTerm term, const TaylorParameters& p) {
  CheckRecursionDepth(term);
  // a x + b and x^2 are their own series
  if (IsLinearIn(term, p.variable) || IsLowPower(term, p)) return term;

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

// ---- The record: -1, terms, options, -1, the sources that declare the point and the variable.
// Old records have only the terms and the sources. The subscripts of both names follow, as text.

constexpr std::int32_t kMark = -1;
constexpr std::int32_t kNoOptions = 0;
constexpr std::int32_t kEndOfText = 0;

Term DeclarationOfName(Term name) {
  Term base = BaseName(name);
  return BindNameToDeclaration(base) == Kind::DeclaredName ? DeclarationOf(base) : nullptr;
}

void RecordParameters(const TaylorParameters& p) {
  gPathWords.insert(gPathWords.end(), {kMark, p.terms, kNoOptions, kMark});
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
  OwnedTerm owned(term);
  CheckTaylorSelection(term);
  return Series(std::move(owned), parameters).release();
}

Term TaylorStep(Term term, const TaylorParameters& parameters) {
  OwnedTerm owned(term);
  RaiseIfError(CheckTaylorParameters(parameters));
  TaylorParameters bounded = parameters;
  bounded.terms = std::clamp(parameters.terms, 1, kMostTaylorTerms);
  OwnedTerm series(TaylorExpand(owned.release(), bounded));
  RecordParameters(bounded);
  return Stabilized(std::move(series)).release();
}

Term ReapplyTaylor(Term term, StepWords words, Term conclusion) {
  OwnedTerm owned(term);
  int terms = TakeWord(words);
  if (terms == kMark) {
    terms = TakeWord(words);
    while (TakeWord(words) != kMark) {
    }
  }
  if (terms < 1 || terms > kMostTaylorTerms) oRaiseError(Message::CorruptDerivation);

  const int pointSource = TakeWord(words), variableSource = TakeWord(words);
  const std::string pointText = TakeText(words), variableText = TakeText(words);
  const OwnedTerm point =
      pointSource < 0 ? Int(0) : RecordedName(conclusion, pointSource, pointText);
  const OwnedTerm variable = RecordedName(conclusion, variableSource, variableText);
  if (TermsEqual(variable, point)) ReportErrorAtTerm(Message::TaylorPointIsVariable, term);
  return TaylorExpand(owned.release(), {variable, point, terms});
}

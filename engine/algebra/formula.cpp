/*
 * Helpers that build, take apart and test formula trees, with OwnedTerm and Terms holding whatever
 * is detached at the moment. Operands and TakeChildren empty a node into a list, Append and
 * Remaining work on such lists, and NodeOf or Joined turn a list back into one term. The tests
 * only look at a borrowed term and work on a copy where they must simplify.
 */
#include "engine/algebra/formula.h"

#include <algorithm>
#include <cmath>

#include "engine/numeric/analysis/recognize.h"
#include "engine/numeric/evaluator.h"
#include "engine/terms/host.h"
#include "engine/terms/match.h"

namespace formula {

OwnedTerm NodeOf(Kind kind, Terms children) {
  OwnedTerm node(NewNaryTerm(kind, static_cast<int>(children.size())));
  for (int i = 0; i < ChildCount(node); ++i) Put(node, i, std::move(children[i]));
  return node;
}

OwnedTerm Joined(Kind kind, Terms operands) {
  if (operands.empty()) return Int(kind == Kind::Sum ? 0 : 1);
  return operands.size() == 1 ? std::move(operands[0]) : NodeOf(kind, std::move(operands));
}

Terms TakeChildren(Term term, int first) {
  Terms children;
  // The loop relies on a detached child leaving its slot behind, so that indices and ChildCount
  // hold until the end.
  children.reserve(ChildCount(term) - first);
  for (int i = first; i < ChildCount(term); ++i) children.push_back(Take(term, i));
  return children;
}

Terms Operands(Kind kind, OwnedTerm term) {
  if (Is(term, kind)) return TakeChildren(term);
  Terms alone;
  alone.push_back(std::move(term));
  return alone;
}

void Append(Terms& terms, Terms more) { std::ranges::move(more, std::back_inserter(terms)); }

Terms Remaining(const Terms& terms, const Terms& taken) {
  // Each taken term cancels one equal term only: a, a, b without a leaves a, b.
  std::vector<Term> open(taken.begin(), taken.end());
  Terms rest;
  for (Term term : terms) {
    const auto same = std::ranges::find_if(open, [&](Term one) { return TermsEqual(one, term); });
    if (same == open.end())
      rest.push_back(Copy(term));
    else
      open.erase(same);
  }
  return rest;
}

bool ExpandsToZero(Term term) {
  // Numbers are decided at once. AsFraction refuses a zero denominator, so for -(0/5) the
  // numerator alone settles it.
  if (IsPlainNumber(term) || AsFraction(term)) {
    Term magnitude = WithoutSign(term);
    return IsZeroTerm(Is(magnitude, Kind::Quotient) ? Child(magnitude, 0) : magnitude);
  }
  return IsZeroTerm(SimplifiedTwice(Expanded(Simplified(Copy(term)))));
}

std::optional<Fraction> AsFraction(Term term) {
  // An outer sign moves into the numerator, so -(3/4) gives -3 and 4. The fraction is not reduced,
  // and 2/4 stays 2 and 4.
  const int sign = Is(term, Kind::Negation) ? -1 : 1;
  term = WithoutSign(term);
  if (Is(term, Kind::Integer)) return Fraction{sign * IntegerValue(term), 1};
  if (!Is(term, Kind::Quotient)) return std::nullopt;
  Term top = Child(term, 0);
  Term bottom = Child(term, 1);
  if (!Is(top, Kind::Integer) || !Is(bottom, Kind::Integer) || IsZeroTerm(bottom))
    return std::nullopt;
  return Fraction{sign * IntegerValue(top), IntegerValue(bottom)};
}

std::size_t NodeCount(Term term) {
  std::size_t count = 1;
  for (Term child : Children(term)) count += NodeCount(child);
  return count;
}

bool Contains(Term term, bool (*test)(Term)) {
  return test(term) ||
         std::ranges::any_of(Children(term), [&](Term child) { return Contains(child, test); });
}

bool ApplyRules(OwnedTerm& term, RuleSet rules) {
  Term result = gEngineHost.applyNotebookRules(term, rules);
  if (!result) return false;
  gRuleWasUsed = true;
  static_cast<void>(term.release());  // the rule has freed it
  term.reset(result);
  return true;
}

std::optional<Complex> FiniteValueOf(Term term) {
  // A raised error, an infinite part and a NaN all end as no value.
  const auto value = Attempt([&] { return EvaluateToComplex(term); });
  return value && std::isfinite(value->re) && std::isfinite(value->im) ? value : std::nullopt;
}

OwnedTerm ExactOrDecimal(Complex value) {
  if (Term exact = RecognizeExactComplex(value)) return Own(exact);
  return Own(NewComplexTerm(value.re, value.im));
}

}  // namespace formula

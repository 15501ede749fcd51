// Formulas over owned terms, for the files that hold rewrite rules: Int(4) * Copy(a) * Copy(c)
// builds that product, and whatever is half built when an error passes frees itself.
#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "engine/algebra/expand.h"
#include "engine/algebra/simplify.h"
#include "engine/numeric/complex.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "engine/terms/owned.h"
#include "engine/terms/special_names.h"
#include "portable/runtime/transient.h"

namespace formula {

using Terms = std::vector<OwnedTerm>;
using Rule = OwnedTerm (*)(OwnedTerm);

inline OwnedTerm Own(Term term) { return OwnedTerm(term); }
inline OwnedTerm Copy(Term term) { return Own(CopyTerm(term)); }
inline OwnedTerm Take(Term parent, int index) { return Own(DetachChild(parent, index)); }
inline void Put(Term parent, int index, OwnedTerm child) {
  SetChild(parent, index, child.release());
}
inline OwnedTerm Unchanged(OwnedTerm term) { return term; }

inline OwnedTerm Int(std::int32_t n) { return Own(NewIntegerTerm(n)); }
inline OwnedTerm Real(double x) { return Own(NewRealTerm(x)); }
inline OwnedTerm Named(Predefined name) { return Own(PredefinedNameTerm(name)); }

inline OwnedTerm Unary(Kind kind, OwnedTerm x) { return Own(NewUnaryTerm(kind, x.release())); }
inline OwnedTerm Binary(Kind kind, OwnedTerm a, OwnedTerm b) {
  return Own(NewBinaryTerm(kind, a.release(), b.release()));
}
inline OwnedTerm operator-(OwnedTerm x) { return Unary(Kind::Negation, std::move(x)); }
inline OwnedTerm operator+(OwnedTerm a, OwnedTerm b) {
  return Binary(Kind::Sum, std::move(a), std::move(b));
}
inline OwnedTerm operator-(OwnedTerm a, OwnedTerm b) { return std::move(a) + -std::move(b); }
inline OwnedTerm operator*(OwnedTerm a, OwnedTerm b) {
  return Binary(Kind::Product, std::move(a), std::move(b));
}
inline OwnedTerm operator/(OwnedTerm a, OwnedTerm b) {
  return Binary(Kind::Quotient, std::move(a), std::move(b));
}
inline OwnedTerm Pow(OwnedTerm base, OwnedTerm exponent) {
  return Binary(Kind::Power, std::move(base), std::move(exponent));
}
inline OwnedTerm Pow(OwnedTerm base, std::int32_t n) {
  return n == 1 ? std::move(base) : Pow(std::move(base), Int(n));
}
inline OwnedTerm Sqrt(OwnedTerm x) { return Unary(Kind::SquareRoot, std::move(x)); }
inline OwnedTerm Abs(OwnedTerm x) { return Unary(Kind::AbsoluteValue, std::move(x)); }
inline OwnedTerm Call(Predefined f, OwnedTerm x) { return Own(MakePredefinedCall(f, x.release())); }
inline OwnedTerm Root(OwnedTerm x, OwnedTerm index) {
  return Binary(Kind::Root, std::move(x), std::move(index));
}
inline OwnedTerm NegatedIf(bool negate, OwnedTerm x) {
  return negate ? -std::move(x) : std::move(x);
}
inline OwnedTerm Rational(Fraction f) {
  return f.denominator == 1 ? Int(f.numerator) : Int(f.numerator) / Int(f.denominator);
}

// A node over the terms, however few.
OwnedTerm NodeOf(Kind kind, Terms children);
// A sum or product of the terms: of none, 0 or 1; of one, that term.
OwnedTerm Joined(Kind kind, Terms operands);
// Moves the children out.
Terms TakeChildren(Term term, int first = 0);
// The children of a term of the kind; any other term alone.
Terms Operands(Kind kind, OwnedTerm term);
void Append(Terms& terms, Terms more);
// Copies of what is left when each of the taken terms has met one of the others.
Terms Remaining(const Terms& terms, const Terms& taken);

// Replaces each child by change(child). The term is only lent.
template <class Change>
void ChangeChildren(Term term, Change change) {
  MapChildren(term, [&](Term child) { return change(Own(child)).release(); });
}

inline OwnedTerm Unwrapped(OwnedTerm x) { return Own(UnwrapTrivialTerm(x.release())); }
inline OwnedTerm Simplified(OwnedTerm x) { return Own(SimplifyTerm(x.release())); }
inline OwnedTerm SimplifiedTwice(OwnedTerm x) { return Own(SimplifyTermTwice(x.release())); }
inline OwnedTerm SimplifiedIfAuto(OwnedTerm x) {
  return gRepeatSimplify ? Simplified(std::move(x)) : std::move(x);
}
inline OwnedTerm Stabilized(OwnedTerm x) { return Own(SimplifyUntilStable(x.release())); }
inline OwnedTerm Expanded(OwnedTerm x) { return Own(ExpandTerm(x.release())); }
bool ExpandsToZero(Term term);

inline bool IsOdd(std::int32_t n) { return n % 2 != 0; }
inline bool IsRootKind(Term term) { return Is(term, Kind::SquareRoot) || Is(term, Kind::Root); }
inline bool IsPowerOrRoot(Term term) { return Is(term, Kind::Power) || IsRootKind(term); }
inline bool IsPlainNumber(Term term) { return IsSignedIntegerTerm(term) || IsSignedRealTerm(term); }
inline Term WithoutSign(Term term) { return Is(term, Kind::Negation) ? Child(term, 0) : term; }
// The value of n or p/q, with or without a negation around it.
std::optional<Fraction> AsFraction(Term term);
std::size_t NodeCount(Term term);
bool Contains(Term term, bool (*test)(Term));

// Set when a rule of the notebook was used, which may say anything.
inline bool& gRuleWasUsed = Transient(false);
// Replaces the term by what the notebook's rules make of it; false when none applies.
bool ApplyRules(OwnedTerm& term, RuleSet rules);

// Runs a numeric attempt and answers its result, or nothing when it raises. Only Esc gets through.
template <class Work>
auto Attempt(Work work) -> std::optional<decltype(work())> {
  try {
    return work();
  } catch (const oError& error) {
    if (error.id == Message::UserBreak || error.id == Message::OutOfMemory) throw;
  }
  ClearErrorTerm();
  return std::nullopt;
}

// The finite value of a term, its names taking their defined values.
std::optional<Complex> FiniteValueOf(Term term);
// The exact form of a number where it has one, else its decimals.
OwnedTerm ExactOrDecimal(Complex value);

}  // namespace formula

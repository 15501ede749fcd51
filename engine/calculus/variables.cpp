#include "engine/calculus/variables.h"

#include <algorithm>

#include "engine/algebra/formula.h"
#include "engine/calculus/integrate.h"
#include "engine/names/binding.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

// With f(?a) = x ?a, f(t) is x t. Null when no formula defines the function for these arguments.
OwnedTerm BodyOfCall(Term call) {
  Term body = LookupNameValue(Child(call, 0), /*guess=*/false).value;
  if (!body) return {};
  Term parameter = SkipParentheses(Child(Child(Parent(body), 0), 1));
  Term argument = SkipParentheses(Child(call, 1));
  if (!Is(parameter, Kind::Matrix)) return Substituted(body, parameter, argument);
  if (!Is(argument, Kind::Matrix) || ChildCount(argument) != ChildCount(parameter)) return {};
  OwnedTerm filled = Copy(body);
  for (int i = 0; i < ChildCount(parameter); ++i)
    filled = Substituted(filled, Child(parameter, i), Child(argument, i));
  return filled;
}

// What stands for a name or a call whose definition depends on x; else null.
OwnedTerm DefinitionInTermsOf(Term x, Term term) {
  if (FindVarRecord(term)) return Copy(LookupNameValue(term, /*guess=*/false).value);
  const bool isCall = Is(term, Kind::Application) && !IsFunctionFreeOf(Child(term, 0), x);
  return isCall ? BodyOfCall(term) : OwnedTerm();
}

OwnedTerm Opened(OwnedTerm term, Term x, int definitionsLeft) {
  if (TermsEqual(term, x) || IsFreeOf(term, x) || definitionsLeft == 0) return term;
  if (OwnedTerm definition = DefinitionInTermsOf(x, term))
    return Opened(std::move(definition), x, definitionsLeft - 1);
  if (FindVarRecord(term)) return term;
  for (int i = Is(term, Kind::Application) ? 1 : 0; i < ChildCount(term); ++i)
    Put(term, i, Opened(Take(term, i), x, definitionsLeft));
  return term;
}

}  // namespace

OwnedTerm VariableNamed(std::string_view text) {
  Term theory = gNameContextTheory ? gNameContextTheory : gCurrentNotebookRoot;
  Term declaration = FindDeclaration(theory, text);
  if (!declaration) declaration = InsertNewDeclarationNamed(text, NameClass::Variable, theory);
  return Own(NewVariableReference(declaration));
}

bool Occurs(Term part, Term term) {
  return TermsEqual(part, term) ||
         std::ranges::any_of(Children(term), [&](Term child) { return Occurs(part, child); });
}

Term FindOperatorOver(Term variable, Term term) {
  if (Term bound = BoundVariableOf(term); bound && TermsEqual(bound, variable)) return term;
  for (Term child : Children(term))
    if (Term found = FindOperatorOver(variable, child)) return found;
  return nullptr;
}

OwnedTerm Substituted(Term term, Term old, Term replacement) {
  OwnedTerm copy = Copy(term);
  if (TermsEqual(copy, old)) return Copy(replacement);
  SubstituteSubterm(copy, old, replacement);
  return copy;
}

OwnedTerm WithDefinitionsOpened(OwnedTerm term, Term x) {
  constexpr int kMostDefinitionsInARow = 12;
  return Opened(std::move(term), x, kMostDefinitionsInARow);
}

OwnedTerm FullySimplified(OwnedTerm term) {
  const ScopedSet repeat(gRepeatSimplify, true);
  return Stabilized(std::move(term));
}

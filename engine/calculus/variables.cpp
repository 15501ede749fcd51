#include "engine/calculus/variables.h"

#include <algorithm>

#include "engine/algebra/formula.h"
#include "engine/algebra/rule_conditions.h"
#include "engine/calculus/integrate.h"
#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {}  // namespace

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
  if (Term binder = BinderOf(term);
      binder && TermsEqual(Is(binder, Kind::Equal) ? Child(binder, 0) : binder, variable))
    return term;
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

OwnedTerm FullySimplified(OwnedTerm term) {
  const ScopedSet repeat(gRepeatSimplify, true);
  return Stabilized(std::move(term));
}

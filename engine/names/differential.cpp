#include "engine/names/differential.h"

#include <algorithm>
#include <span>

#include "engine/algebra/formula.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/selection_code.h"

using namespace formula;

namespace {

// d x, or d f(x); a product also where the d is the last factor
OwnedTerm CopyOfDifferential(Term term) {
  if (Is(term, Kind::Integral)) return {};
  const std::span<const Term> parts = Children(term);
  const auto d = std::ranges::find_if(parts, IsDifferentialOperator);
  if (Is(term, Kind::Product) && d != parts.end())
    return NodeOf(Kind::Product, TakeChildren(Copy(term), int(d - parts.begin())));
  for (Term part : parts)
    if (OwnedTerm found = CopyOfDifferential(part)) return found;
  return {};
}

}  // namespace

bool EndsInDifferential(Term term) {
  if (!Is(term, Kind::Product) || ChildCount(term) < 2) return false;
  Term d = Child(term, ChildCount(term) - 2);
  NormalizeNameOrNumeral(d);
  return IsDifferentialOperator(d) && IsVariableTerm(LastChild(term)) &&
         TermClass(LastChild(term)) < NameClass::Function;
}

OwnedTerm FactorsBeforeDifferential(Term term) {
  return OwnedTerm(EndsInDifferential(term) ? CopyChildRange(term, 0, ChildCount(term) - 2)
                                            : nullptr);
}

Term FindDifferentialVariable(Term integrand) {
  if (!integrand || Is(integrand, Kind::Integral)) return nullptr;
  if (EndsInDifferential(integrand)) return LastChild(integrand);
  for (int i = ChildCount(integrand) - 1; i >= FirstBodyChild(integrand); --i)
    if (Term variable = FindDifferentialVariable(Child(integrand, i))) return variable;
  return nullptr;
}

bool IsDifferentialProduct(Term term) { return EndsInDifferential(term) && ChildCount(term) == 2; }

OwnedTerm WithDifferentialOf(Term part, int selectionCode, OwnedTerm result) {
  if (!IsWholeCode(selectionCode) || !IsZeroTerm(result) || !Is(Parent(part), Kind::Integral) ||
      IndexInParent(part) != 0)
    return result;
  OwnedTerm product = CopyOfDifferential(part);
  if (!product) return result;
  InsertTermChild(product, 0, result.release());
  return product;
}

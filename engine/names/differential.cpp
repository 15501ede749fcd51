#include "engine/names/differential.h"

#include <algorithm>
#include <span>

#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/build.h"
#include "engine/terms/numbers.h"
#include "engine/terms/selection_code.h"
#include "engine/terms/special_names.h"

namespace {

// d x, or d f(x)
Term CopyOfDifferential(Term term) {
  if (!term || Is(term, Kind::Integral)) return nullptr;
  const std::span<const Term> parts = Children(term);
  const auto d = std::ranges::find_if(parts, IsDifferentialOperator);
  if (Is(term, Kind::Product) && d != parts.end())
    return CopyChildRange(term, int(d - parts.begin()), ChildCount(term));
  for (Term part : parts)
    if (const Term found = CopyOfDifferential(part)) return found;
  return nullptr;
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
  OwnedTerm product(CopyOfDifferential(part));
  if (!product) return result;
  InsertTermChild(product, 0, result.release());
  return product;
}

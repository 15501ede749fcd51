#include "engine/steps/labels.h"

#include <algorithm>

#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/binding.h"
#include "engine/names/names.h"
#include "engine/steps/trial_values.h"
#include "engine/terms/build.h"
#include "engine/terms/match.h"

using namespace formula;

namespace {

bool RunsThroughLabel(Term op, Term label) {
  const Term variable = BoundVariableOf(op);
  return variable && !kCountingOperators.contains(KindOf(op)) && TermsEqual(variable, label);
}

bool IsTakenForVariable(Term name) {
  return Is(name, Kind::Subscript) && IsLabel(Child(name, 1)) &&
         std::ranges::any_of(OperatorsOver(name),
                             [&](Term op) { return RunsThroughLabel(op, Child(name, 1)); });
}

}  // namespace

OwnedTerm LabelsApart::takenApart(OwnedTerm part, DerivationCode code) {
  std::vector<Term> found;
  WalkTermTree(part, [&](Term name) {
    if (IsTakenForVariable(name) && !IsDefinedThrough(name, Child(name, 1)) &&
        !(code == DerivationCode::Calculate && DefinitionInSight(name)))
      found.push_back(name);
  });
  for (Term name : found) {
    auto known = std::ranges::find_if(
        standIns_, [&](const StandIn& other) { return TermsEqual(other.name, name); });
    if (known == standIns_.end()) {
      const int index = kMaxSubscript - static_cast<int>(standIns_.size());
      known = standIns_.insert(
          known, {Copy(name), Binary(Kind::Subscript, Copy(Child(name, 0)), Int(index))});
    }
    if (name == part) return Copy(known->standIn);
    ReplaceTermInParent(name, CopyTerm(known->standIn));
  }
  return part;
}

OwnedTerm LabelsApart::putBack(OwnedTerm result) const {
  for (const auto& [name, standIn] : standIns_)
    result = Own(SubstituteSubterm(result.release(), standIn, name));
  return result;
}

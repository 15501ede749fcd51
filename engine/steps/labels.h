// Names such as F_x, whose x is only a label.
#pragma once

#include <utility>
#include <vector>

#include "engine/terms/derivation.h"
#include "engine/terms/owned.h"

// While an integral, a derivative or a limit over x is worked out, another name stands in for each
// F_x in it, so that nobody takes that x for theirs.
class LabelsApart {
 public:
  OwnedTerm takenApart(OwnedTerm part, DerivationCode code);
  OwnedTerm putBack(OwnedTerm result) const;

 private:
  struct StandIn {
    OwnedTerm name;
    OwnedTerm standIn;  // F_30000
  };
  std::vector<StandIn> standIns_;
};

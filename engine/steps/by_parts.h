// Integration by parts and by substitution, as it is done by hand: the user selects u. The steps
// put their result in the place of the integral and return it; an error leaves the integral as it
// was.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "engine/steps/selected_part.h"
#include "engine/terms/owned.h"

// The integral of whose integrand all the parts are factors; raises when there is none.
Term FindSelectedIntegral(std::span<const SelectedPart> parts);
// When the parts do not split the integrand, it says so and returns the integral.
Term IntegrateByPartsStep(std::span<const SelectedPart> parts);

struct USubstitution {
  Term integral;
  OwnedTerm equation;   // name = u
  OwnedTerm integrand;  // in that name
};
// Raises unless the substitution is complete. It may declare the name.
USubstitution PrepareUSubstitution(SelectedPart u);
Term IntegrateByUSubStep(SelectedPart u);

// Both steps record the path of each selected part, then this word.
inline constexpr std::int32_t kEndOfSelections = -5;

// Reads such a record. `findPart` follows one path and returns the words after it.
using RecordedWords = std::span<const std::int32_t>;
std::vector<SelectedPart> FindRecordedParts(
    RecordedWords words,
    const std::function<RecordedWords(RecordedWords, SelectedPart&)>& findPart);

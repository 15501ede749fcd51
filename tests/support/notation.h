// Terms in the notation of the case files: a kind and its children, as in +(*(2,x),^(x,2)).
#pragma once

#include <string>
#include <string_view>

#include "engine/steps/selected_part.h"
#include "engine/terms/owned.h"

// Names are bound where the name context declares them. Throws std::invalid_argument.
OwnedTerm ReadCaseTerm(std::string_view text);
std::string CaseText(Term term);

// The parts that were written with @ before them; marked neighbours in a sum or product are one.
std::vector<SelectedPart> TakeMarkedParts(Term term);

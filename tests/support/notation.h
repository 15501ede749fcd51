// Terms in the notation of the case files: a kind and its children, as in +(*(2,x),^(x,2)).
#pragma once

#include <string>
#include <string_view>

#include "engine/terms/owned.h"

// Names are bound where the name context declares them. Throws std::invalid_argument.
OwnedTerm ReadCaseTerm(std::string_view text);
std::string CaseText(Term term);

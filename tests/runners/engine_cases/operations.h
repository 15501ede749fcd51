// What the first field of a case can ask for.
#pragma once

#include <complex>
#include <string>
#include <string_view>
#include <variant>

#include "engine/terms/owned.h"

using Outcome = std::variant<OwnedTerm, std::complex<double>, std::string>;
using Operation = Outcome (*)(OwnedTerm input);

// Null when there is none of that name.
Operation FindOperation(std::string_view name);

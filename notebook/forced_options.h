// While one of these is set, `LoadWorkingPreferences` takes it instead of the notebook's own.
#pragma once

#include <optional>

struct ForcedOptions {
  std::optional<bool> autoSimplify;
  std::optional<bool> autoCasing;
};
inline ForcedOptions gForcedOptions;

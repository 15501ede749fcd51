// The one state of the keyboard that the windows set and the engine reads.
#pragma once

#include "portable/runtime/transient.h"

// Alt and Control were held when the command was given.
inline bool& gOptionCommandDown = Transient(false);

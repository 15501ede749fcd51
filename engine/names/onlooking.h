// For those who try something with the names as they are, and must leave no trace.
#pragma once

#include "engine/terms/term.h"
#include "portable/runtime/transient.h"

// While false, lookups count the definitions that they would make working, but change none.
inline bool& gMayMakeWorking = Transient(true);

// Runs the internal command codes that keys, menu items and palette cells send.
#pragma once

#include "boxes/command_codes.h"
#include "portable/runtime/transient.h"
#include "view/view_calls.h"

// Shows its errors itself; none reaches the caller. Unknown codes are ignored.
void ExecuteCommand(int code);
// The same as a part of another command: Apply mode does not see it, and errors are raised.
void RunCommandCode(int code);

// The command of a key code; 0 when it has none.
int KeystrokeCommandOf(int keyCode);

// The next key begins a new step of Undo.
void EndTypingRun();

// Makes the numbers that Random Number inserts repeatable.
void SeedRandomNumbers(unsigned seed);  // for tests

// Whether operators leave exponents, indices and denominators by themselves: the notebook's
// preference, or forced on while the counter is above 0.
inline bool gFortranish = true;
inline int gForceFortranish = 0;
// The character of the last structure typed; '%' is a square root and '$' any other root.
inline char& gLastTypedOperator = Transient<char>(0);
// Set while one edit is applied to several selected items.
inline bool gMultiEdit = false;

// Apply: what is typed goes to both sides of a relation, above and below a fraction bar, or into a
// sum or product together with its inverse. The keys are recorded, and a recompute types them
// again.
#pragma once

#include "engine/terms/derivation.h"

// Begins the mode, or ends it.
void DoApplyCommand();
void EndApplyMode();
bool IsApplyModeArmed();
// Sees every command code first; answers whether it has run it.
bool ApplyModeKeyHook(int code);

// Around a Compute command: closes the step, and answers whether to resume on the result. Straight
// after typing, the command gets the whole of both parts that were typed into.
bool SuspendApplyMode();
void ResumeApplyMode();

void ReapplyApply(Term conclusion, StepWords words);

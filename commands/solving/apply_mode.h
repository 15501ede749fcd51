// Apply: what is typed goes to both sides of a relation, above and below a fraction bar, or into a
// sum or product together with its inverse. The keys are recorded, and a recompute types them
// again.
#pragma once

#include <functional>

#include "engine/terms/derivation.h"

// Begins the mode, or ends it.
void DoApplyCommand();
void EndApplyMode();
bool IsApplyModeArmed();
// Sees every command code first; answers whether it has run it.
bool ApplyModeKeyHook(int code);
// Runs a command that is no key of the step. One that leaves the formula and the places in it
// alone, such as saving, finds a finished step, in which typing then goes on.
void RunBetweenKeys(const std::function<void()>& command);

// Around a Compute command: closes the step, and answers whether to resume on the result. Straight
// after typing, the command gets the whole of both parts that were typed into.
bool SuspendApplyMode();
void ResumeApplyMode();

void ReapplyApply(Term conclusion, StepWords words);

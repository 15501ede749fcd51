// Commands that take several ordinary steps, each with a conclusion of its own. They keep to the
// selected term, and one Undo takes all their steps back.
#pragma once

#include "engine/terms/predefined.h"

void DoReduceRootCommand();
// "Rationalize Denominator"
void DoMultiplyByOneCommand();
void DoFactorPairsCommand();
void DoConvertTableListCommand();
void DoCompleteTheSquareCommand();
void DoSolveByFactoringCommand();
void DoSolveByNewtonCommand();
// NewtonSeed = 1, where that iteration begins.
void DoNewtonSeedCommand();
// A new assumption with the function of the selected part, such as ceil(2.5), and its value. Of an
// equation it is the right side.
void DoCalculateFunctionCommand(Predefined function);
void DoLimitsViaFactoringCommand();
void DoLimitsViaLHopitalCommand();

// Commands that take several ordinary steps, each with a conclusion of its own. They keep to the
// selected term, and one Undo takes all their steps back.
#pragma once

void DoReduceRootCommand();
// "Rationalize Denominator"
void DoMultiplyByOneCommand();
void DoFactorPairsCommand();
void DoConvertTableListCommand();
void DoCompleteTheSquareCommand();
void DoSolveByFactoringCommand();
void DoSolveByNewtonCommand();
void DoLimitsViaFactoringCommand();
void DoLimitsViaLHopitalCommand();

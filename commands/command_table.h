// The commands of the Compute menu. Each acts on the selection and raises what goes wrong.
#pragma once

void DoCalculateCommand();
void DoSimplifyCommand();
void DoExpandCommand();
void DoMiniExpandCommand();
void DoCollectCommand();
void DoFactorCommand();
void DoFactorNiceCommand();
void DoFactorOverRealsCommand();
// "Rationalize Denominator"
void DoMultiplyByOneCommand();

// Fills this room's rows in the calls of the engine, the notebook and the view.
void InstallCommands();

// Move Over's own steps: taking one operand of a relation's left side across to the right.
#pragma once

#include "engine/steps/isolate_steps.h"

// What really moves when the target is selected: the -x of x, the sin(x) of x, the v_0 of v.
Term WidenMoveOverTarget(Term target);

// Brings a factor that is buried in products and quotients nearer to the top, in place. Returns the
// factor as it then stands: a divisor has become its reciprocal.
Term RegroupFactorChain(Term target);

// a < b -> 0 < b - a
IsolateCases MoveWholeSide(Term relation);
// Moves that child of the left side.
IsolateCases MoveOverStep(Term relation, int index);

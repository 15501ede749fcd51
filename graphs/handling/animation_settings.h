// The terms of a graph's animation: its range "v = a...b", its step and its number of frames, and
// the statement inside the graph that gives the variable its value.
#pragma once

#include "engine/terms/term.h"

// The left side of the range; null when that is no equation.
Term AnimationVariable(Term graph);
// Raises unless the range has its proper form.
void RequireAnimationRange(Term graph);

// The equation that the graph wrote itself, else the one for the variable, else null.
Term FindAnimationValueEquation(Term graph);
// The samples go with the old value.
void SetAnimationValue(Term graph, double value);
// For the command that starts or ends the animation, which has begun its list of Undo.
void AddAnimationValueStatement(Term graph);
void RemoveAnimationValueStatement(Term graph);

// After an edit of one of the three terms, makes another agree. Null stands for the range.
void SyncAnimationSettings(Term graph, Term edited);

// Typed brackets that fill a numerator, a denominator, a radicand or an exponent say nothing that
// the layout does not say. They are drawn only while the selection is inside them.
#pragma once

#include "engine/terms/term.h"

bool AreBracketsHidden(Term parentheses);
// Lays out again the brackets that the selection has entered or left.
void ShowBracketsAroundSelection();

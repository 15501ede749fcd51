// Typed brackets that fill a numerator, a denominator, a radicand or an exponent say nothing that
// the layout does not say. They are drawn only while the selection is inside them.
#pragma once

#include <vector>

#include "engine/terms/term.h"
#include "portable/runtime/scoped.h"

bool AreBracketsHidden(Term parentheses);
// Lays out again what the selection has entered or left: brackets, and a comment with its ruler.
void ShowBracketsAroundSelection();
// A number shows all its digits while it is being typed, however few the notebook shows of others:
// the next one belongs where the caret is.
void ShowAllDigitsOf(Term number);
bool ShowsAllDigits(Term number);
// For a picture of a formula: while the result lives, it is as if this part of it were selected.
ScopedSet<std::vector<Term>> ShowBracketsAround(Term part);

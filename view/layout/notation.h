// The rules of mathematical notation that need no port: signs, brackets and the gaps between
// factors.
#pragma once

#include <string>

#include "boxes/variants.h"
#include "engine/terms/special_chars.h"
#include "engine/terms/term.h"

bool IsRomanLetter(char character);
bool IsNameCharacter(char character);

// The sign between the operands of a relation, a cross product or a dot product.
SymbolChar SignOfKind(Kind kind);

// The characters that a name, a number or a wildcard shows.
std::string ShownText(Term leaf);
// Names, declared or not, and numbers: the leaves in which a caret can stand.
bool HoldsText(Term term);
bool IsAnyName(Term term);
bool IsFunctionName(Term term);
// One Roman or small Greek letter, with or without primes, that names no function.
bool IsItalicName(Term name);
bool IsDifferentialName(Term term);
bool IsRowMatrix(Term term);

bool NeedsBrackets(Term parent, int index, Term child);
// Whether it needs them where it stands.
bool IsBracketed(Term term);

enum class Gap { None, Thin, Dot };
// Between two neighbours in a product.
Gap FactorGap(Term left, Term right);

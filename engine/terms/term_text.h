// Terms as ordinary typed mathematics, for files and the clipboard: "x^2 + Sqrt[y]/2".
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

#include "engine/terms/term.h"

// Printable ASCII that reads back to the same tree. It is put in brackets when the term binds no
// stronger than `strength`. An empty slot is written as a placeholder.
std::string TermText(Term term, int strength = 0);

enum class RealText { Exact, Rounded };
// The same with the brackets that were typed, as in v*(3)^2.
std::string TermTextAsTyped(Term term, RealText reals);

struct ParsedTerm {
  Term term = nullptr;  // the caller's; null when the text is no term
  std::size_t errorPosition = 0;
};
inline constexpr int kDeepestTermText = 500;
// For whoever makes a notebook's formula deeper: raises unless it can still be read back with
// `part` and a few new levels in the place of a term. A null place is the top. It also raises for a
// part of too many nodes to show.
void RequireRoomToNest(Term place, Term part);

// Raises nothing and needs no notebook: all names come undeclared. a/m(3) is written for a/(m(3)),
// unless `isFactor` says of the m that a person would mean (a/m)(3).
ParsedTerm ParseTermText(std::string_view text, std::function<bool(Term name)> isFactor = {});

// Finding what lies under a point.
#pragma once

#include <optional>
#include <vector>

#include "notebook/selection.h"
#include "portable/ui/cursor.h"

enum class HitPart {
  Term,
  Beside,  // the blank left or right of a formula; the entry is its first or last stop
  Icon,
  Button,       // of a sentence
  CommentText,  // with its ruler
  Foreign,      // inside a statement that another room shows
};

// For the last four parts the entry is the statement.
struct Hit {
  SelectionEntry entry;
  HitPart part = HitPart::Term;
  PointDescription description;
};

// Points and the box of the result are in the coordinates of the term's parent. The metrics must be
// those with which the term was laid out.
std::optional<Hit> HitTestTerm(Term term, BoxPoint point);
// The same for a press in a notebook, which the blank beside a formula takes too.
std::optional<Hit> HitTestPress(Term root, BoxPoint point);
// The innermost statement at that height, or else the nearest above it; null above them all.
Term StatementReached(Term container, int y);
// What a drag selects: a part of one formula, or the statements from one point to the other.
// Empty while the pointer is where neither can be told.
std::vector<SelectionEntry> HitTestDrag(Term root, BoxPoint point, BoxPoint pressed);

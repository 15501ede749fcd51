// Finding what lies under a point.
#pragma once

#include <optional>

#include "notebook/selection.h"
#include "portable/ui/cursor.h"

enum class HitPart {
  Term,
  Icon,
  Button,       // of a sentence
  CommentText,  // with its ruler
  Foreign,      // inside a statement that another room shows
};

// For all but terms the entry is the statement.
struct Hit {
  SelectionEntry entry;
  HitPart part = HitPart::Term;
  PointDescription description;
};

// Points and the box of the result are in the coordinates of the term's parent. The metrics must be
// those with which the term was laid out.
std::optional<Hit> HitTestTerm(Term term, BoxPoint point);
// What a drag from one point to another selects; nothing when that is no part of one statement.
std::optional<Hit> HitTestTerm(Term term, BoxPoint point, BoxPoint pressed);

// Terms as boxes, for other programs, pictures and labels. The result reads like the statement
// view; nothing turns it back into a term.
#pragma once

#include "boxes/expr.h"
#include "engine/terms/term.h"

class WinUfo;

// Set by exporters around a conversion. Brackets that a formula needs are shown in either state.
inline bool gBracketForExport = false;

// A row, or a document for a comment or a theory; null for no term. Raises CannotTypeset for
// graphs, tables and the like.
ExprPtr ConvertTermToExpr(Term term);

// The selected part as a new picture; null when that fails for any reason.
WinUfo* TermToPicture(Term term, int selectionCode);

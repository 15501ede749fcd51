// Laying out and drawing statements, and the bodies of the statements that hold others.
#pragma once

#include <span>

#include "engine/terms/term.h"
#include "view/layout/icons.h"
#include "view/view_calls.h"

// The width of text that no window limits.
inline constexpr int kDefaultWidthPoints = 480;

// Where a statement's content begins, right of its icon.
int ContentLeft();
// How far one level of the outline moves a statement.
int IndentStep();

// False also when the statement has gained or lost a mark that takes room.
bool IsStatementLayoutCurrent(Term statement);
void LayoutStatement(Term statement);
// The one at `gTermRect`.
void DrawStatement(Term statement);
// `axis` counts from the statement's top.
void DrawStatementIcon(Term statement, StatementIcon icon, int axis);
void DrawCollapsedMarker(Term statement);

// Places the statements that show below one another from the corner on; returns their extent.
BoxRect LayoutStatementBody(Term container, BoxPoint corner);
void DrawStatementBody(Term container);
// The statements of a laid-out body that may reach between two heights in the container.
std::span<const Term> StatementsBetween(Term container, int top, int bottom);

// Where a comment's text stands in its statement.
BoxPoint CommentTextOrigin(Term comment);
// Null for the kinds that the view shows itself.
const StatementHandlers* HandlersOf(Term statement);

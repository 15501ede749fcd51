// Documents: the text of a comment, a column of paragraphs.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "boxes/expr.h"

// A paragraph for each line.
ExprPtr NewTextDocument(std::string_view text);
// The expression's own document, or a new one that holds it: a header among a row's children starts
// a further paragraph. The background is taken over. There is always at least one paragraph.
ExprPtr DocumentFromExpr(ExprPtr expression);
// Turns the expression into its document in place; a document stays the object that it is.
eMatrix& MakeDocument(ExprPtr& expression);
// The texts of the words, in order.
std::vector<std::string> TextRuns(const eExpr& document);

ParagraphSettings SettingsOfParagraph(const eExpr& paragraph);
void SetParagraphSettings(eExpr& paragraph, const ParagraphSettings& settings);

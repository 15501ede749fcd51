// Copy and Paste: formulas and statements travel as notebook text.
#pragma once

#include <string>
#include <string_view>

#include "engine/terms/term.h"

void CopySelectionAsNotebookText();
// Copy and Cut inside a comment: plain text for other programs, and expression code for Paste.
void CopyCommentSelection();
void PasteClipboard();

// What Copy would put on the clipboard; empty when that is nothing.
std::string SelectionAsNotebookText();
std::string NotebookTextOfTerm(Term term);
std::string NotebookTextOfSelectedStatements();

// Types plain text into the comment being edited.
void TypeTextAtCarets(std::string_view text);

// Copy and Paste: formulas and statements travel as notebook text.
#pragma once

#include <string>
#include <string_view>

#include "engine/terms/term.h"

// Whether the clipboard took anything.
bool CopySelectionAsNotebookText();
void PasteClipboard();
// Unless a comment is being edited, begins a new one for what is about to be pasted.
void BeginCommentForPaste();

// What Copy would put on the clipboard; empty when that is nothing.
std::string SelectionAsNotebookText();
std::string NotebookTextOfTerm(Term term);
std::string NotebookTextOfSelectedStatements();

// Types plain text into the comment being edited.
void TypeTextAtCarets(std::string_view utf8);  // not called yet

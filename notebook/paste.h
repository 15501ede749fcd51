// Copy and Paste: formulas and statements travel as notebook text.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/terms/term.h"

// Whether the clipboard took anything.
bool CopySelectionAsNotebookText();
// `type` gets the command of a single sign such as "²" or "π", which is typed like a key.
void PasteClipboard(const std::function<void(int command)>& type = {});
// Unless a comment is being edited, begins a new one for what is about to be pasted.
void BeginCommentForPaste();

// Deletes the selection, which is on the clipboard. While nothing else changes and nothing is
// selected, Paste brings statements back to where they stood.
void CutSelection(const std::function<void()>& remove);

// Whether Paste makes a formula of a text that comes from a comment or another program.
bool ReadsAsFormula(std::string_view utf8);

// What Copy would put on the clipboard; empty when that is nothing.
std::string SelectionAsNotebookText();
std::string NotebookTextOfTerm(Term term);
std::string NotebookTextOfSelectedStatements();

// Types plain text into the comment being edited.
void TypeTextAtCarets(std::string_view utf8);  // not called yet

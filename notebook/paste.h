// Copy and Paste: formulas and statements travel as notebook text.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "engine/terms/term.h"

// Whether the clipboard took anything.
bool CopySelectionAsNotebookText();
// `type` gets the command of a single sign such as "²" or "π", which is typed like a key.
void PasteClipboard(const std::function<void(int command)>& type = {});
// Those that type the formula on the clipboard, in brackets where it is not a single number or
// name, and `kExponentMark` in those with an exponent. Empty when there is none, or keys cannot
// type it.
std::string KeysOfClipboard();
// Runs what inserts at the carets of the edited comment. Without one it goes into a new comment,
// and the same Undo takes both back.
void PasteAtCarets(const std::function<void()>& insert);

// Deletes the selection, which is on the clipboard. While nothing else changes and nothing is
// selected, Paste brings statements back to where they stood.
void CutSelection(const std::function<void()>& remove);
// From here on it doesn't.
void ForgetCutPlace();

// Whether Paste makes a formula of a text that comes from a comment or another program.
bool ReadsAsFormula(std::string_view utf8);

// Asks whether the commas are decimal signs, where "1,5" alone in each line may be one number or
// two, and makes them points. False on Cancel.
bool SettleCommas(std::string& cells);

// What Copy would put on the clipboard; empty when that is nothing.
std::string SelectionAsNotebookText();
// Of the formula that Copy has put on the clipboard as this text; empty for any other text. It
// tells the typed 2.0 from the result 2.
std::string_view CopiedNotation(std::string_view clipboardText);
// After the statements of the text were pasted: results among them follow the lines that they have
// followed and that were not copied, where those are here. False when some can't.
bool FollowAsCopied(std::string_view text, std::span<const Term> pasted);
std::string NotebookTextOfTerm(Term term);
std::string NotebookTextOfSelectedStatements();

// Types plain text into the comment being edited.
void TypeTextAtCarets(std::string_view utf8);  // not called yet

// The selection list of the current notebook, and the parts of terms that its entries stand for.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/algebra/matrix_ops.h"
#include "engine/terms/owned.h"
#include "engine/terms/selection_code.h"
#include "engine/terms/term.h"

// A matrix with too many rows or columns for a code is selected whole.
int MatrixBlockCode(Term matrix, const MatrixBlock& block);
MatrixBlock UnpackMatrixSelection(Term matrix, int code);

struct SelectionEntry {
  Term term = nullptr;
  int code = kSelectWhole;

  bool operator==(const SelectionEntry&) const = default;
};

// `length` is the term's number of children or characters.
int SelectionRangeStart(const SelectionEntry& entry, int length);
int SelectionRangeEnd(const SelectionEntry& entry, int length);

inline constexpr int kMaxSelections = 250;

// Ended by an entry whose term is null.
using SelectionList = std::array<SelectionEntry, kMaxSelections + 1>;

// The entries of the current notebook without the ending one; empty when none is current.
std::span<SelectionEntry> SelectedEntries();
// The term of the first entry, or null.
Term FirstSelectedTerm();
// The distinct statements that hold the entries, in the order of selecting.
std::vector<Term> SelectedStatements();

// Toggles: an entry that contains the new one or lies inside it is removed instead.
void AddToSelection(Term term, int code = kSelectWhole);
void AddRangeToSelection(Term term, int first, int end);
// As Shift and a press do. A selected group stays selected when another of its statements is
// pressed, and takes the place of what was selected in these.
void ExtendSelection(Term term, int code = kSelectWhole);
// Removes the entries of the term and of all terms inside it.
void RemoveFromSelection(Term term);
void ClearSelection();
void SelectOnly(Term term);
// Hands out the entries, without an ending one, and clears the selection. A table's cell counts as
// left only when its entry doesn't come back.
std::vector<SelectionEntry> CopySelectionList();

Term StatementOfSelection(const SelectionEntry& entry);

// A selected part by its path from the statement, which outlives the part.
struct SelectedPath {
  Term statement = nullptr;
  std::vector<int> path;  // of child numbers; empty for the statement itself
  SelectionEntry entry;
};
std::vector<SelectedPath> PathsOfSelection();
// The term at the end of the path now; null when there is none.
Term TermAtPath(const SelectedPath& selected);

// The code of a statement that is selected for the sake of its formula, not with its group.
inline constexpr int kSelectFormula = kSelectWholeToo;
// The formula that typing over the statement replaces; null when it has none.
Term FormulaOfStatement(Term statement);
// The formula for a statement that is selected for its sake; any other entry itself.
SelectionEntry MeantEntry(const SelectionEntry& entry);
// The equation or inequality of which both sides are selected, as Apply leaves them; else null.
Term RelationOfSides(std::span<const SelectionEntry> entries);
// The term of the copy at the same path; where the copy has another shape, as far as the path goes.
Term MapTermToCopy(Term sourceRoot, Term term, Term copyRoot);

// Scrolls the active view to the first entry or the edited comment.
void ShowSelection();
// The same for all that a command has made and selected, as far as there is room below the first.
void ShowResults();
void ShowTermAndRepaint(Term term, int code = kSelectWhole);

// Null for a caret. `strict` refuses an operator without all that it acts on.
Term CopySelectedPart(Term term, int code, bool strict);
inline Term CopySelectedPart(const SelectionEntry& entry, bool strict) {
  return CopySelectedPart(entry.term, entry.code, strict);
}
// Takes the replacement over, and returns where it now is, which is a range when it was spliced
// into a sum or product.
SelectionEntry ReplaceSelectedPartInPlace(const SelectionEntry& entry, Term replacement);
// The same with what a step has made of the part. Where that is nothing new, the part stays as it
// was typed: 1.50 does not become 1.5.
SelectionEntry ReplaceByResult(const SelectionEntry& entry, OwnedTerm result);

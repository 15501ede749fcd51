/*
 * Keeps the current notebook's list of selected parts, and copies or replaces the parts that its
 * entries stand for. An entry is a term with a code, which means the whole term, a caret beside
 * it, or a range of its children, characters or cells. The list ends at the first null term, and
 * whatever changes it first turns the highlighting off. Copying and replacing read codes through
 * the same two helpers, RangeWithin and UnpackMatrixSelection, so they agree on what is meant. A
 * replacement works on the detached part and returns the new entry; putting that into the list is
 * left to the caller.
 */
#include "notebook/selection.h"

#include <algorithm>
#include <functional>
#include <ranges>

#include "engine/names/differential.h"
#include "engine/names/term_class.h"
#include "engine/numeric/tables/table.h"
#include "engine/terms/build.h"
#include "engine/terms/host.h"
#include "engine/terms/match.h"
#include "engine/terms/owned.h"
#include "engine/terms/questions.h"
#include "engine/terms/term_text.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/notebook.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"

namespace {

constexpr int kByteMask = 0xFF;

struct Range {
  int first;
  int end;
};

// Clamps the end first and then the start to that end, so the range is never reversed and stays
// inside the term even when the term has become shorter. With length 5, a code for 2 to 9 gives 2
// to 5, and one for 7 to 9 gives the empty range 5 to 5.
Range RangeWithin(Term term, int code, int length) {
  const int end = std::clamp(SelectionRangeEnd({term, code}, length), 0, length);
  return {std::clamp(SelectionRangeStart({term, code}, length), 0, end), end};
}

bool IsEditableText(Term term) { return Is(term, Kind::Name) || Is(term, Kind::Numeral); }

bool IsOneCell(const MatrixBlock& block) {
  return block.endRow == block.firstRow + 1 && block.endColumn == block.firstColumn + 1;
}

// Answers whether there were any. What was typed into a table's field counts once it is left.
template <class Test>
bool RemoveEntriesIf(Test test) {
  const std::span<SelectionEntry> entries = SelectedEntries();
  if (std::ranges::none_of(entries, test, &SelectionEntry::term)) return false;
  const ScopedHiliteOff hiliteOff;
  for (const SelectionEntry& entry : entries)
    if (IsTableEditNumeral(entry.term) && test(entry.term)) CommitTableCellEdit(Parent(entry.term));
  const auto isRemoved = [&](const SelectionEntry& entry) { return test(entry.term); };
  // The entries that stay move up in their order, and the places left over become empty, so that
  // the null term which ends the list follows directly behind the last one.
  std::fill(std::remove_if(entries.begin(), entries.end(), isRemoved), entries.end(),
            SelectionEntry{});
  return true;
}

void ScrollTo(const SelectionEntry& entry) {
  if (!gCurrentFileView || !gCurrentFileView->hasWindow() || gReplayingDerivation) return;
  std::optional<BoxRect> box = gNotebookCalls.entryBox(entry);
  if (!box) return;
  // Back from a wide result, the view goes all the way to the icons.
  const BoxRect& shown = gCurrentFileView->bounds;
  // Only when the box would fit into a view that starts at 0. With a view 600 wide and scrolled to
  // 300, a box from 100 to 500 is widened to start at 0, but one that ends at 700 is not.
  if (box->left < shown.left && box->right <= shown.width()) box->left = 0;
  gCurrentFileView->scrollIntoView(*box);
}

// An operator acts on the factors to its right. So a strict copy refuses one in a range that stops
// before the last factor, and allows it when the range reaches the end of the product.
Term CopyRange(Term row, Range range, bool strict) {
  const auto isOperator = [](Term factor) { return TermClass(factor) == NameClass::Operator; };
  if (strict && Is(row, Kind::Product) && range.end < ChildCount(row) &&
      std::ranges::any_of(Children(row).subspan(range.first, range.end - range.first), isOperator))
    oRaiseError(Message::OperatorNeedsOperands);
  return CopyChildRange(row, range.first, range.end);
}

// Null when no character is in the range, as for a caret inside the text.
Term CopyCharacters(Term leaf, int code) {
  const std::string_view text = LeafText(leaf);
  const Range range = RangeWithin(leaf, code, int(text.size()));
  const std::string_view part = text.substr(range.first, range.end - range.first);
  if (part.empty()) return nullptr;
  return Is(leaf, Kind::Name) ? NewNameTerm(part) : NewNumeralTerm(part);
}

// What belongs into the slot, and where the replacement stands in it.
struct Replaced {
  Term term;
  SelectionEntry replacement;
};

// A replacement of the row's own kind is spliced in, so that no sum stands directly in a sum. In a
// row of 5 with range 1 to 3, a replacement with 3 children leaves 3 kept and 3 added, and the new
// part is 1 to 4.
Replaced ReplaceRange(Term row, Range range, OwnedTerm replacement) {
  const bool spliced = Is(replacement, KindOf(row)) && ChildCount(replacement) > 1;
  const int added = spliced ? ChildCount(replacement) : 1;
  const int kept = ChildCount(row) - (range.end - range.first);
  // Checked before anything changes, so that the row is still whole when this raises.
  if (kept + added > kMaxChildren) oRaiseError(Message::TooManyTerms);
  // Nothing of the row is left, so the replacement takes its place instead of becoming the only
  // child of a row.
  if (kept == 0) {
    FreeTerm(row);
    const Term whole = replacement.release();
    return {whole, {whole}};
  }
  RemoveChildRange(row, range.first, range.end);
  for (int i = 0; i < added; ++i)
    InsertTermChild(row, range.first + i,
                    spliced ? DetachChild(replacement, i) : replacement.release());
  if (spliced) return {row, {row, RangeCode(range.first, range.first + added)}};
  return {row, {Child(row, range.first)}};
}

Replaced InsertBeside(Term term, bool after, OwnedTerm replacement) {
  if (Is(term, Kind::Product)) {
    const int place = after ? ChildCount(term) : 0;
    // An empty range removes no factor, so ReplaceRange only inserts, and splices a product as it
    // would elsewhere.
    return ReplaceRange(term, {place, place}, std::move(replacement));
  }
  const Term factor = replacement.release();
  return {after ? MakeProduct(term, factor) : MakeProduct(factor, term), {factor}};
}

Replaced ReplaceBlock(Term matrix, int code, OwnedTerm replacement) {
  const MatrixBlock block = UnpackMatrixSelection(matrix, code);
  if (IsOneCell(block)) {
    // Cells are stored row by row: row 1, column 2 of a matrix with 3 columns is child 1 * 3 + 2 =
    // 5.
    const int index = block.firstRow * GetMatrixDims(matrix).columns + block.firstColumn;
    SetChild(matrix, index, replacement.release());
  } else {
    PasteIntoMatrixRegion(matrix, block, replacement.release());
  }
  return {matrix, {matrix, code}};
}

Replaced ReplaceCharacters(Term leaf, int code, std::string_view characters) {
  // Edits a copy, so the leaf keeps its text when the new one is too long. Putting 9 over the
  // range 1 to 3 of 12345 gives 1945, with 1 to 2 selected.
  std::string text(LeafText(leaf));
  const Range range = RangeWithin(leaf, code, int(text.size()));
  text.replace(range.first, range.end - range.first, characters);
  if (text.size() > kMaxLeafText) oRaiseError(Message::TextTooLong);
  SetLeafText(leaf, text);
  return {leaf, {leaf, RangeCode(range.first, range.first + int(characters.size()))}};
}

// When this raises, the term is unchanged.
Replaced Replace(Term term, int code, OwnedTerm replacement) {
  // Carets come first, since they add to the term and replace none of it. What fits no case below,
  // such as a numeral put over some letters of a name, replaces the whole term.
  if (IsCaretCode(code)) return InsertBeside(term, code == kCaretAfter, std::move(replacement));
  if (!IsWholeCode(code)) {
    if (IsNaryTerm(term))
      return ReplaceRange(term, RangeWithin(term, code, ChildCount(term)), std::move(replacement));
    if (Is(term, Kind::Matrix)) return ReplaceBlock(term, code, std::move(replacement));
    if (IsEditableText(term) && Is(replacement, KindOf(term)))
      return ReplaceCharacters(term, code, LeafText(replacement));
  }
  FreeTerm(term);
  const Term whole = replacement.release();
  return {whole, {whole}};
}

}  // namespace

// Packs one byte each for first row, first column, end row and end column, from the top down. Rows
// 1 to 3 and columns 0 to 2 become 0x01000302.
int MatrixBlockCode(Term matrix, const MatrixBlock& block) {
  const MatrixDims dims = GetMatrixDims(matrix);
  if (dims.rows > kByteMask || dims.columns > kByteMask) return kSelectWhole;
  return block.firstRow << 24 | block.firstColumn << 16 | block.endRow << 8 | block.endColumn;
}

// A caret becomes a block without columns at the left or right edge. Otherwise the ends are cut to
// the matrix and the starts to the ends, so a code from a larger matrix still gives a block inside
// this one: 0x01000302 in a matrix of 2 rows means rows 1 to 2.
MatrixBlock UnpackMatrixSelection(Term matrix, int code) {
  const auto [rows, columns] = GetMatrixDims(matrix);
  if (IsWholeCode(code)) return {0, 0, columns, rows};
  if (code == kCaretBefore) return {0, 0, 0, rows};
  if (code == kCaretAfter) return {columns, 0, columns, rows};
  const int endRow = std::min(code >> 8 & kByteMask, rows);
  const int endColumn = std::min(code & kByteMask, columns);
  return {std::min(code >> 16 & kByteMask, endColumn), std::min(code >> 24 & kByteMask, endRow),
          endColumn, endRow};
}

// Together with SelectionRangeEnd this turns each kind of code into a range: a caret before the
// term is 0 to 0, one after it length to length, and the whole term 0 to length.
int SelectionRangeStart(const SelectionEntry& entry, int length) {
  if (entry.code == kCaretAfter) return length;
  return entry.code < 0 ? 0 : FirstOfRangeCode(entry.code);
}

int SelectionRangeEnd(const SelectionEntry& entry, int length) {
  if (entry.code == kCaretBefore) return 0;
  return entry.code < 0 ? length : EndOfRangeCode(entry.code);
}

// The span looks into the notebook's own array, so writing through it changes the selection, and
// its size is out of date once entries are added or removed.
std::span<SelectionEntry> SelectedEntries() {
  if (!gCurrentNotebook) return {};
  SelectionList& list = gCurrentNotebook->selection;
  return {list.begin(), std::ranges::find(list, nullptr, &SelectionEntry::term)};
}

Term FirstSelectedTerm() { return gCurrentSelection ? gCurrentSelection->term : nullptr; }

std::vector<Term> SelectedStatements() {
  std::vector<Term> statements;
  for (const SelectionEntry& entry : SelectedEntries()) {
    const Term statement = StatementOfSelection(entry);
    if (statement && !std::ranges::count(statements, statement)) statements.push_back(statement);
  }
  return statements;
}

void AddToSelection(Term term, int code) {
  if (!term || !gCurrentNotebook) return;
  if (RemoveEntriesIf([&](Term old) { return IsCoveredBy(term, old) || IsCoveredBy(old, term); }))
    return;
  const std::size_t count = SelectedEntries().size();
  // At most 250 entries leave the last of the 251 places for the one that ends the list.
  if (count == kMaxSelections) oRaiseError(Message::TooManySelections);
  const ScopedHiliteOff hiliteOff;
  gCurrentSelection[count] = {term, code};
  gCurrentSelection[count + 1] = {};
}

void AddRangeToSelection(Term term, int first, int end) {
  AddToSelection(term, RangeCode(first, end));
}

void ExtendSelection(Term term, int code) {
  const auto isInGroupOf = [](Term part, Term head) {
    return IsStatementTerm(head) && EnclosingStatement(part) != head &&
           IsInOutlineGroup(part, head);
  };
  const ScopedHiliteOff hiliteOff;
  // The pressed term is bound as the part, and each selected entry is tried as the head. A head's
  // own statement doesn't count as its group here, so pressing inside it still toggles.
  if (std::ranges::any_of(SelectedEntries(), std::bind_front(isInGroupOf, term),
                          &SelectionEntry::term))
    return;
  // These must go first, or AddToSelection would take the press as a toggle: it would remove them
  // and add nothing.
  RemoveEntriesIf([&](Term old) { return isInGroupOf(old, term); });
  AddToSelection(term, code);
}

void RemoveFromSelection(Term term) {
  RemoveEntriesIf([&](Term selected) { return Encloses(term, selected); });
}

void ClearSelection() {
  EndCommentEdit();
  RemoveEntriesIf([](Term) { return true; });
}

void SelectOnly(Term term) {
  ClearSelection();
  AddToSelection(term);
}

std::vector<SelectionEntry> CopySelectionList() {
  EndCommentEdit();
  const ScopedHiliteOff hiliteOff;
  const std::span<SelectionEntry> entries = SelectedEntries();
  std::vector<SelectionEntry> copy(entries.begin(), entries.end());
  // Emptied directly and not through RemoveEntriesIf, which would commit the edit of a table's
  // cell.
  std::ranges::fill(entries, SelectionEntry{});
  return copy;
}

Term StatementOfSelection(const SelectionEntry& entry) { return EnclosingStatement(entry.term); }

std::vector<SelectedPath> PathsOfSelection() {
  std::vector<SelectedPath> paths;
  for (const SelectionEntry& entry : SelectedEntries()) {
    SelectedPath& selected = paths.emplace_back(StatementOfSelection(entry));
    selected.entry = entry;
    // Climbing meets the innermost number first, so each goes to the front: the third child of the
    // statement's first child has the path 0, 2.
    for (Term term = entry.term; term != selected.statement; term = Parent(term))
      selected.path.insert(selected.path.begin(), IndexInParent(term));
  }
  return paths;
}

// Goes by numbers alone, so after a change another term may be found at the path. Once a number is
// out of range, the result stays null.
Term TermAtPath(const SelectedPath& selected) {
  Term term = selected.statement;
  for (const int index : selected.path)
    term = term && index < ChildCount(term) ? Child(term, index) : nullptr;
  return term;
}

Term FormulaOfStatement(Term statement) {
  const bool hasOne = IsAssumptionOrConclusion(statement) || Is(statement, Kind::Declaration) ||
                      Is(statement, Kind::Independence) || Is(statement, Kind::Rule);
  return hasOne ? Child(statement, 0) : nullptr;
}

SelectionEntry MeantEntry(const SelectionEntry& entry) {
  const Term formula = entry.code == kSelectFormula ? FormulaOfStatement(entry.term) : nullptr;
  return formula ? SelectionEntry{formula} : entry;
}

Term RelationOfSides(std::span<const SelectionEntry> entries) {
  if (entries.size() != 2 || entries[0].term == entries[1].term) return nullptr;
  const Term relation = Parent(entries[0].term);
  const auto isSide = [&](const SelectionEntry& entry) {
    return IsWholeCode(entry.code) && Parent(entry.term) == relation;
  };
  return IsRelationTerm(relation) && std::ranges::all_of(entries, isSide) ? relation : nullptr;
}

// The term must lie in sourceRoot, where the climb ends. The path is gathered from the inside out
// and used up from its back, so the way down the copy starts at the root.
Term MapTermToCopy(Term sourceRoot, Term term, Term copyRoot) {
  std::vector<int> path;
  for (; term != sourceRoot; term = Parent(term)) path.push_back(IndexInParent(term));
  Term image = copyRoot;
  for (; !path.empty() && path.back() < ChildCount(image); path.pop_back())
    image = Child(image, path.back());
  return image;
}

void ShowSelection() {
  if (gEditedComment)
    ScrollTo({gEditedComment});
  else if (FirstSelectedTerm())
    ScrollTo(*gCurrentSelection);
}

void ShowResults() {
  // In reverse, so that the last scrolling is for the first entry, which wins when not all fit.
  for (const SelectionEntry& entry : SelectedEntries() | std::views::reverse) ScrollTo(entry);
}

void ShowTermAndRepaint(Term term, int code) {
  ScrollTo({term, code});
  if (gCurrentNotebook) gNotebookCalls.invalidateNotebookViews(*gCurrentNotebook);
}

Term CopySelectedPart(Term term, int code, bool strict) {
  if (IsCaretCode(code)) return nullptr;
  // A cell being edited is copied as the value that has been typed, not as the numeral that shows
  // it.
  if (IsWholeCode(code) && IsTableEditNumeral(term))
    return NewRealTerm(EditedTableValue(Parent(term)));
  if (IsWholeCode(code)) return CopyTerm(term);
  if (IsNaryTerm(term)) return CopyRange(term, RangeWithin(term, code, ChildCount(term)), strict);
  if (IsEditableText(term)) return CopyCharacters(term, code);
  if (!Is(term, Kind::Matrix)) {
    // The caret that a click has put into a name or number which was typed earlier.
    const bool isCaret = IsPackedCode(code) && FirstOfRangeCode(code) == EndOfRangeCode(code);
    return isCaret ? nullptr : CopyTerm(term);
  }
  const MatrixBlock block = UnpackMatrixSelection(term, code);
  return IsOneCell(block) ? CopyTerm(MatrixElement(term, block.firstRow, block.firstColumn))
                          : CopyMatrixBlock(term, block);
}

SelectionEntry ReplaceSelectedPartInPlace(const SelectionEntry& entry, Term replacement) {
  OwnedTerm fresh(replacement);
  // Both checks come before the part is detached. A caret may put the part itself into a new
  // product, one level deeper, so its own depth is checked as well.
  RequireRoomToNest(entry.term, fresh);
  if (IsCaretCode(entry.code)) RequireRoomToNest(entry.term, entry.term);
  const Term parent = Parent(entry.term);
  const int index = IndexInParent(entry.term);
  const Term term = DetachChild(parent, index);
  // When Replace raises, the unchanged part goes back to its place. After it has succeeded the
  // part may be freed, so this must be dismissed first.
  ScopeExit putBack([&] { SetChild(parent, index, term); });
  const Replaced result = Replace(term, entry.code, std::move(fresh));
  putBack.dismiss();
  SetChild(parent, index, result.term);
  // The caller lays it out, but may be interrupted before.
  gEngineHost.deferLayout(result.term);
  return result.replacement;
}

SelectionEntry ReplaceByResult(const SelectionEntry& entry, OwnedTerm result) {
  // The strict copy raises for an operator without its operands, before anything is changed.
  if (TermsEqual(OwnedTerm(CopySelectedPart(entry, true)), result)) return entry;
  // Reads the part, so it must run before the replacement, which may free it.
  result = WithDifferentialOf(entry.term, entry.code, std::move(result));
  return ReplaceSelectedPartInPlace(entry, result.release());
}

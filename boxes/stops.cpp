/*
 * Translates between stop positions in a row and its child boxes, and edits rows by such
 * positions. LocateStop does the search, and CutAtStop builds on it to make a position fall
 * between two children. TakeStops and InsertStops cut first and then move whole children. Cutting
 * leaves neighbouring words of equal style apart until JoinWords merges them.
 */
#include "boxes/stops.h"

#include <algorithm>
#include <utility>

#include "boxes/document.h"

namespace {

// A copy of characters [from, to) of a word.
ExprPtr PartOfWord(const eText& word, int from, int to) {
  // The clone keeps class and style. Characters become bytes through the step: with two bytes
  // each, [1, 3) takes 4 bytes from byte 2.
  ExprPtr part = word.clone();
  const int step = word.bytesPerCharacter();
  static_cast<eText&>(*part).text = word.text.substr(from * step, (to - from) * step);
  return part;
}

// The limit counts bytes, not characters.
bool CanJoin(const eText* first, const eText* second) {
  return first && second && first->boxClass == second->boxClass && first->style == second->style &&
         first->text.size() + second->text.size() <= kMaxWordLength;
}

}  // namespace

int StopsOfBox(const eExpr& box) {
  if (box.isWord() || box.boxClass == BoxClass::Asian)
    return static_cast<const eText&>(box).characterCount();
  return box.boxClass == BoxClass::Header ? 0 : 1;
}

int StopsBefore(const eExpr& row, int childIndex) {
  int stops = 0;
  for (int i = 0; i < childIndex; ++i) stops += StopsOfBox(*row.child(i));
  return stops;
}

int StopCount(const eExpr& row) { return StopsBefore(row, row.childCount()); }

// For "ab", a fraction and "cd", position 3 loses 2 and then 1 and gives {2, 0}. A place between
// two boxes thus belongs to the later one, and a box without stops is passed over. Negative
// positions count as 0.
StopPlace LocateStop(const eExpr& row, int position) {
  position = std::max(position, 0);
  for (int i = 0; i < row.childCount(); ++i) {
    const int stops = StopsOfBox(*row.child(i));
    if (position < stops) return {i, position};
    position -= stops;
  }
  return {row.childCount(), 0};
}

// Negative positions must be turned away here, because LocateStop would take them for 0.
eExpr* BoxAtStop(const eExpr& row, int position) {
  return position < 0 ? nullptr : row.child(LocateStop(row, position).child);
}

ExprRange RangeOfBox(const eExpr& box) {
  const int from = StopsBefore(*box.parent, box.parent->indexOf(box));
  return {box.parent, from, from + StopsOfBox(box)};
}

int CutAtStop(eExpr& row, int position) {
  const auto [index, offset] = LocateStop(row, position);
  if (offset == 0) return index;
  auto& word = static_cast<eText&>(*row.child(index));
  // The tail must be copied before the word is shortened, or its text would be lost. Only a word
  // or Asian text can give an offset above 0, so the cast holds.
  ReplaceRowRange(row, index + 1, index + 1, PartOfWord(word, offset, word.characterCount()));
  word.replaceText(offset * word.bytesPerCharacter(), static_cast<int>(word.text.size()), "");
  return index + 1;
}

// Needs from <= to. The earlier place is cut first: the second cut then adds a child only behind
// it, and `first` stays right.
ExprPtr TakeStops(eExpr& row, int from, int to) {
  const int first = CutAtStop(row, from);
  const int end = CutAtStop(row, to);
  ExprPtr taken = NewRowBox();
  taken->spliceChildren(0, 0, row.spliceChildren(first, end));
  return taken;
}

int InsertStops(eExpr& row, int position, ExprPtr source) {
  // Counted before the source is moved away.
  const int stops = source->isString() ? StopCount(*source) : StopsOfBox(*source);
  const int index = CutAtStop(row, position);
  ReplaceRowRange(row, index, index, std::move(source));
  return position + stops;
}

// Going backwards keeps the lower indices valid after a removal and merges whole runs: "a", "b",
// "c" become "a", "bc" and then "abc", while the length limit allows it.
void JoinWords(eExpr& row) {
  for (int i = row.childCount() - 1; i > 0; --i) {
    if (row.child(i)->boxClass != row.child(i - 1)->boxClass) continue;
    auto* first = BoxAs<eText>(row.child(i - 1));
    const auto* second = BoxAs<eText>(row.child(i));
    if (!CanJoin(first, second)) continue;
    first->replaceText(kMaxWordLength, kMaxWordLength, second->text);
    row.detachChild(i);
  }
}

void AppendJoined(eExpr& row, ExprPtr box) {
  auto* last = BoxAs<eText>(row.child(row.childCount() - 1));
  const auto* text = BoxAs<eText>(box.get());
  if (CanJoin(last, text))
    last->replaceText(kMaxWordLength, kMaxWordLength, text->text);
  else
    row.append(std::move(box));
}

ExprPtr CopySelectedRange(const ExprRange& range) {
  ExprPtr copy = NewRowBox();
  if (!range.box) return copy;
  const eExpr& row = *range.box;
  for (int i = 0, start = 0; i < row.childCount(); ++i) {
    const eExpr& box = *row.child(i);
    const int stops = StopsOfBox(box);
    // Clips the range to this box: for "abcd" starting at stop 2, the range [3, 10) gives 1 to 4,
    // that is "bcd". Boxes without stops come out empty and are skipped.
    const int from = std::max(range.from - start, 0), to = std::min(range.to - start, stops);
    start += stops;
    if (from >= to) continue;
    const auto* word = BoxAs<eText>(&box);
    copy->append(word ? PartOfWord(*word, from, to) : box.clone());
  }
  if (range.joined && row.parent)
    if (const eExpr* next = row.parent->child(row.parent->indexOf(row) + 1))
      copy->append(NewHeaderBox(SettingsOfParagraph(*next)));
  return copy;
}

#include "commands/solving/term_drag.h"

#include "commands/driver.h"
#include "commands/solving/apply_mode.h"
#include "commands/solving/drop_targets.h"
#include "notebook/file_view.h"
#include "notebook/undo.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "view/executor.h"
#include "view/highlight.h"
#include "view/outline.h"
#include "view/refresh.h"

namespace {

// Drawn over the finished view, and taken off by painting that again, which leaves no remnants.
class DragMarks {
 public:
  DragMarks(FileView& view, BoxPoint pressed) : view_(view), pressed_(pressed) {
    for (const SelectionEntry& entry : SelectedEntries())
      if (const std::optional<BoxRect> box = EntryBox(entry)) outline_.push_back(*box);
  }
  DragMarks(const DragMarks&) = delete;
  ~DragMarks() { invalidate(); }

  void show(BoxPoint point) {
    const DropFeedback feedback = FindDropTarget(point).value_or(DropTarget{}).feedback;
    hide();
    const ScopedClip clip(view_, view_.bounds);
    for (const BoxRect& box : feedback.tints) view_.tintAsSelected(covering(box));
    for (const BoxRect& box : feedback.bars) view_.fillRect(covering(box), kProgramBlue);
    for (const BoxRect& box : feedback.frames) frame(box, kProgramBlue);
    for (BoxRect box : outline_) {
      OffsetBoxRect(box, point.x - pressed_.x, point.y - pressed_.y);
      frame(box, kDragOutlineColour);
    }
  }

  void hide() {
    invalidate();
    UpdateNotebookViews(view_.notebook);
  }

  bool isShown() const { return !covered_.empty(); }

 private:
  const BoxRect& covering(const BoxRect& box) { return covered_.emplace_back(box); }

  void frame(BoxRect box, const PortColor& colour) {
    InsetBoxRect(box, -1, -1);
    view_.frameRect(covering(box), 1, colour);
  }

  void invalidate() {
    for (const BoxRect& box : std::exchange(covered_, {}))
      InvalidateNotebookBox(view_.notebook, box);
  }

  FileView& view_;
  BoxPoint pressed_;
  std::vector<BoxRect> outline_;
  std::vector<BoxRect> covered_;
};

// Returns where the button was released; where it was pressed, when the drag was given up.
BoxPoint TrackTermDrag(FileView& view, BoxPoint pressed) {
  DragMarks marks(view, pressed);
  const auto aroundScroll = [&](BoxPoint) {
    if (marks.isShown())
      marks.hide();
    else
      marks.show(view.mousePosition());
  };
  const bool isDropped = view.trackMouse([&](BoxPoint point) { marks.show(point); }, aroundScroll);
  return isDropped ? view.mousePosition() : pressed;
}

}  // namespace

void BeginTermDrag(FileView& view, BoxPoint pressed, bool isDoubleClick) {
  if (isDoubleClick && !IsStatementTerm(FirstSelectedTerm()))
    return ExecuteCommand(Command::Simplify);
  EndApplyMode();
  EndTypingRun();
  if (isDoubleClick) return ToggleSelectionMarks();

  if (const Term relation = RelationOfSides(SelectedEntries())) SelectOnly(relation);
  ResolveNamesUnasked();
  const BoxPoint released = TrackTermDrag(view, pressed);
  ReadModifierKeys();
  if (released == pressed) return;
  const ScopedSet before(gSelectedForCommand, PathsOfSelection());
  if (const std::optional<DropTarget> target = FindDropTarget(released)) target->drop();
}

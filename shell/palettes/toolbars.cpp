/*
 * Draws the strip of toolbars and turns the pointer's moves and clicks on it into cell commands,
 * drags and menus. One pane, reached through gStrip, holds the list of toolbars, and a toolbar's
 * index there is its number in the menus and in the public functions. Drawing and hit testing
 * share the same boxes, so a change of visibility or a drag ends in layOut, which fits the window
 * and repaints it. CreateToolbars comes first: without a pane, the functions that need one do
 * nothing or answer null.
 */
#include "shell/palettes/toolbars.h"

#include <optional>
#include <utility>

#include "interchange/embedding/server_object.h"
#include "platform/windows/window.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/ports/sketch.h"
#include "portable/ui/window.h"
#include "shell/palettes/cell_drawing.h"
#include "shell/palettes/cell_table.h"
#include "shell/palettes/layouts.h"
#include "shell/palettes/palette_window.h"
#include "shell/palettes/toolbar_menus.h"

namespace {

constexpr int kMostToolbars = 64;
constexpr int kBorderHeight = 4;
constexpr int kHoverCheckMilliseconds = 50;

struct Button {
  int code;
  BoxRect box;

  // The box counts too, so a code that stands on two toolbars is hot on one of them only.
  bool operator==(const Button&) const = default;
};

class StripPane : public oPane {
 public:
  ~StripPane() override;

  void draw() override;
  PointDescription describePoint(BoxPoint point) override;
  void mouseDown(BoxPoint point, bool isDoubleClick) override;
  void rightMouseDown(BoxPoint point) override;

  void layOut();

  // The index is the toolbar's number, from which the ids of the toggling commands are counted.
  std::vector<ToolbarSlot> toolbars;

 private:
  std::optional<int> toolbarAt(BoxPoint point) const;
  std::optional<Button> buttonAt(BoxPoint point) const;
  void drawToolbar(const ToolbarSlot& toolbar);
  void drawButton(const Button& button);
  void setHot(const std::optional<Button>& button);
  void checkHover();
  bool trackButton(const Button& button);
  void dragToolbar(int n, BoxPoint start);

  // Kept with its box, so that the old place can still be repainted when the highlight moves on.
  std::optional<Button> hot_;
  bool held_ = false;  // the hot button
  // Set while the mouse is followed with a button down; describePoint then leaves the highlight
  // alone.
  bool tracking_ = false;
  // A pane is not told when the pointer leaves it.
  platform::Timer hoverTimer_{[this] { checkHover(); }};
};

StripPane* gStrip = nullptr;

// The global does not own the pane, so it is cleared here and the functions below can test it.
StripPane::~StripPane() { gStrip = nullptr; }

void StripPane::layOut() {
  // The hot button remembers a box of the old layout, so it is dropped before the boxes change.
  setHot(std::nullopt);
  nativeWindow()->setDockedSize({0, LayoutToolbars(toolbars) + kBorderHeight});
  window()->fitToClient();
  invalidateBox();
  const oWindow* document = gApplication.activeDocument;
  // Inside another program's window a new height has to be asked for, as the strip takes its room
  // from the host.
  if (nativeWindow()->parent() && document && document->embeddedObject)
    document->embeddedObject->RequestToolbarSpace();
}

std::optional<int> StripPane::toolbarAt(BoxPoint point) const {
  for (int n = 0; n < std::ssize(toolbars); ++n)
    if (toolbars[n].visible && BoxRectContainsPoint(toolbars[n].box, point)) return n;
  return std::nullopt;
}

std::optional<Button> StripPane::buttonAt(BoxPoint point) const {
  // With no toolbar at the point the loop below ends at once, since its condition tests n first.
  const std::optional<int> n = toolbarAt(point);
  for (int i = 0; n && i < std::ssize(toolbars[*n].buttons); ++i)
    if (const BoxRect place = ToolbarButtonBox(toolbars[*n], i); BoxRectContainsPoint(place, point))
      return Button{toolbars[*n].buttons[i].code, place};
  return std::nullopt;
}

void StripPane::draw() {
  fillRect(bounds, oSystemColor(SysColor::ButtonFace));
  fillRect({bounds.left, bounds.bottom - 1, bounds.right, bounds.bottom}, sketch::kBorder);
  for (const ToolbarSlot& toolbar : toolbars)
    if (toolbar.visible) drawToolbar(toolbar);
}

void StripPane::drawToolbar(const ToolbarSlot& toolbar) {
  constexpr int kDot = 2;
  const auto& [left, top, right, bottom, ascent, descent] = toolbar.box;
  fillRect(toolbar.box, sketch::kPaper);
  frameRect(toolbar.box, 1, sketch::kBorder);
  // Eight dots, 4 units apart, mark the left end, where a toolbar can be grasped without hitting a
  // button.
  for (const int y : {7, 11, 15, 19})
    for (const int x : {3, 7})
      fillRect({left + x, top + y, left + x + kDot, top + y + kDot}, sketch::kFaint);
  for (int i = 0; const PaletteCell& cell : toolbar.buttons)
    drawButton({cell.code, ToolbarButtonBox(toolbar, i++)});
}

void StripPane::drawButton(const Button& button) {
  constexpr PortColor kHotEdge{170, 199, 228};
  constexpr double kRounding = 2.5;
  if (!needsRedraw(&button.box)) return;
  if (button == hot_)
    sketch::Sketch(*this, {button.box.left, button.box.top})
        .box({.5, .5}, {kCellSide + .5, kCellSide + .5}, kHotEdge,
             held_ ? kSelectionColour : sketch::kTint, kRounding);
  DrawCellFace(*this, CellOfCode(button.code), button.box, 1);
}

void StripPane::setHot(const std::optional<Button>& button) {
  if (button == hot_) return;
  // The exchange stores the new button and yields the old one, so both places are repainted and
  // the lines below already see the new state. An empty side is skipped.
  for (const std::optional<Button>& changed : {std::exchange(hot_, button), button}) {
    if (!changed) continue;
    // The highlight's far edge lies half a unit beyond kCellSide, so the cell's box alone would
    // leave traces of it.
    const BoxRect withEdge = ToBoxRect(ToRect(changed->box).grown(1));
    invalidateBox(&withEdge);
  }
  if (const char* help = hot_ ? oLoadResString(TipOfCode(hot_->code)) : nullptr)
    SetStatusText(help);
  else
    ShowDefaultStatusText();
  if (hot_) hoverTimer_.start(kHoverCheckMilliseconds);
}

void StripPane::checkHover() {
  if (gPointerInfo.window != window()) setHot(std::nullopt);
  // The check renews itself only while a button is hot. Once the highlight is gone, one last call
  // at most finds nothing and the polling ends.
  if (hot_) hoverTimer_.start(kHoverCheckMilliseconds);
}

PointDescription StripPane::describePoint(BoxPoint point) {
  const std::optional<Button> button = buttonAt(point);
  // Being asked about a point is also what moves the highlight, and a point off the buttons clears
  // it.
  if (!tracking_) setHot(button);
  if (button) return {.helpId = TipOfCode(button->code), .box = button->box};
  return {.cursor = toolbarAt(point) ? CursorKind::MovingHand : CursorKind::Arrow,
          .box = {point.x, point.y, point.x + 1, point.y + 1}};
}

void StripPane::mouseDown(BoxPoint point, bool) {
  const std::optional<Button> button = buttonAt(point);
  // A cell with a sub-palette runs what is chosen there, not its own code.
  if (button && trackButton(*button))
    RunCellCommand(FindSubPalette(button->code) ? ShowToolbarPopup(button->code) : button->code);
  else if (const std::optional<int> n = button ? std::nullopt : toolbarAt(point))
    dragToolbar(*n, point);
}

bool StripPane::trackButton(const Button& button) {
  const ScopedSet tracking(tracking_, true);
  const auto showHeld = [&](bool held) {
    // Repaints only when the pointer crosses the button's edge, not at each move within it.
    if (std::exchange(held_, held) != held) invalidateBox(&button.box);
    window()->updateNow();
  };
  setHot(button);
  const bool isReleased =
      trackMouse([&](BoxPoint point) { showHeld(BoxRectContainsPoint(button.box, point)); });
  showHeld(false);
  // Sliding off the button before letting go cancels the command.
  return isReleased && BoxRectContainsPoint(button.box, mousePosition());
}

void StripPane::dragToolbar(int n, BoxPoint start) {
  const ScopedSet tracking(tracking_, true);
  const auto outlineAt = [&](BoxPoint point) {
    // Moved from the toolbar's unchanged box by the whole way since the press, so no error adds
    // up: from a start at x 10, a pointer at x 50 puts the outline 40 to the right.
    return ToBoxRect(ToRect(toolbars[n].box).moved(point.x - start.x, point.y - start.y));
  };
  const bool isDropped = trackMouse([&](BoxPoint point) {
    // The outline is drawn straight onto the window, outside draw, so the strip is repainted first
    // to wipe the previous one.
    invalidateBox();
    window()->updateNow();
    frameRect(outlineAt(point), 1, sketch::kAccent);
  });
  if (isDropped) DropToolbar(toolbars, n, outlineAt(mousePosition()));
  // Needed after an abandoned drag as well, to remove the last outline.
  layOut();
}

void RunToolbarCommand(int id) {
  if (id == ToolbarCommand::HideAll) return HideAllToolbars();
  if (id == ToolbarCommand::ShowAll) return ShowAllToolbars();
  // An id of 0xAF07 toggles toolbar 2. A menu left without a choice gives 0, thus a negative
  // number, which ToggleToolbar ignores.
  ToggleToolbar(id - ToolbarCommand::FirstToggle);
}

void StripPane::rightMouseDown(BoxPoint point) {
  const std::optional<int> n = toolbarAt(point);
  const int choice = n ? RunToolbarMenu(toolbars, *n) : RunToolbarListMenu(toolbars);
  // Hide and Rename concern the toolbar under the pointer, so they count only when there is one.
  if (n && choice == ToolbarCommand::Hide) {
    ToggleToolbar(*n);
  } else if (n && choice == ToolbarCommand::Rename) {
    std::string name = GetToolbarName(toolbars, *n);
    // The dialog edits a copy, and the toolbar takes the name only if the dialog is confirmed.
    if (RunToolbarRenameDialog(name)) toolbars[*n].name = name;
  } else {
    RunToolbarCommand(choice);
  }
}

void SetAllVisible(bool visible) {
  if (!gStrip) return;
  for (ToolbarSlot& toolbar : gStrip->toolbars) toolbar.visible = visible;
  gStrip->layOut();
}

// The two rows of the palette's section of graphs.
std::vector<GridUnit> GraphButtons() {
  constexpr int kColumns = 9;
  std::vector<GridUnit> units;
  // Rows are counted in grid units and a cell is several of them high, so the second row starts
  // kRowsOfCell further down. Two rows of nine give 18 buttons.
  for (const int row : {1, 1 + kRowsOfCell})
    for (int column = 0; column < kColumns; ++column) units.push_back({row, column});
  return units;
}

}  // namespace

void CreateToolbars() {
  const BoxRect border{0, 0, 0, kBorderHeight};
  gStrip = new StripPane;
  gStrip->createWindow({}, &border, WindowFlags::kFloating | WindowFlags::kStrip);
  // Has to follow the setting of gStrip, without which AddToolbar returns at once.
  AddToolbar(GraphButtons());
  gStrip->showWindow();
}

oWindow* ToolbarStrip() { return gStrip ? gStrip->window() : nullptr; }

void AddToolbar(std::span<const GridUnit> definition) {
  // The limit matches the range of ids in ToolbarMenuActions; a toolbar beyond it would have no
  // command to toggle it.
  if (!gStrip || gStrip->toolbars.size() == kMostToolbars) return;
  ToolbarSlot toolbar;
  for (const GridUnit unit : definition) toolbar.buttons.push_back(FullPaletteLayout().at(unit));
  for (const ToolbarSlot& other : gStrip->toolbars)
    toolbar.row = std::max(toolbar.row, other.row + 1);
  gStrip->toolbars.push_back(std::move(toolbar));
}

void ToggleToolbar(int n) {
  if (!gStrip || n < 0 || n >= std::ssize(gStrip->toolbars)) return;
  gStrip->toolbars[n].visible = !gStrip->toolbars[n].visible;
  gStrip->layOut();
}

void HideAllToolbars() { SetAllVisible(false); }
void ShowAllToolbars() { SetAllVisible(true); }

void UpdateVisibleToolbars() {
  if (!gStrip) return;
  for (const ToolbarSlot& toolbar : gStrip->toolbars)
    if (toolbar.visible) gStrip->invalidateBox(&toolbar.box);
}

MenuActions ToolbarMenuActions() {
  MenuActions actions;
  // Runs from 0xAF01 to 0xAF44, the toggle of toolbar 63. Ids without a toolbar are harmless, as
  // their numbers are ignored.
  for (int id = ToolbarCommand::HideAll; id < ToolbarCommand::FirstToggle + kMostToolbars; ++id)
    actions.push_back(WithoutNotebook({id, [id] { RunToolbarCommand(id); }}));
  return actions;
}

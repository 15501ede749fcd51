/*
 * Shows the chosen palette in one floating window and turns presses on its cells into commands.
 * The pane keeps a picture of the whole palette until a toggle, the layout or the screen's density
 * changes, and paints an open popup over it. A press is tracked until the button is released, and
 * the code that comes of it goes to RunCellCommand. Choosing a palette writes the preference of
 * the current notebook, and RefreshPaletteWindow brings the window in line with that preference.
 * The pane's destructor clears the globals that OpenPaletteWindow sets.
 */
#include "shell/palettes/palette_window.h"

#include <memory>
#include <utility>

#include "boxes/box_calls.h"
#include "boxes/editor/editor.h"
#include "notebook/notebook.h"
#include "notebook/notebook_calls.h"
#include "platform/windows/window.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/sketch.h"
#include "portable/ui/window.h"
#include "shell/palettes/cell_drawing.h"
#include "shell/palettes/cell_table.h"
#include "shell/palettes/toolbars.h"
#include "view/executor.h"
#include "view/menu_commands.h"

namespace {

// None gets the full layout too, so a caller that must tell them apart has to test the kind first.
const PaletteGrid& LayoutOf(PaletteKind kind) {
  return kind == PaletteKind::Small ? SmallPaletteLayout() : FullPaletteLayout();
}

// Without the hairline.
BoxRect InsideOf(const BoxRect& cell) {
  return {cell.left + 1, cell.top + 1, cell.right, cell.bottom};
}

// The box is in the port's coordinates and is turned into device ones here. Without a drawing
// context the shade is simply left out.
void Shade(oNativePort& port, const BoxRect& box, const PortColor& colour, float opacity) {
  if (const PortDc dc{port}) dc->tintRect(port.toDevice(box), colour.rgb(), opacity);
}

// Shows one cell at a time as pressed, and keeps the pixels that were under the tint.
class PressedCell {
 public:
  explicit PressedCell(oNativePort& port) : port_(port) {}
  PressedCell(const PressedCell&) = delete;
  // An empty box puts the last pixels back, so the tint goes however the tracking ends.
  ~PressedCell() { show({}); }

  void show(const BoxRect& box) {
    // Moves within one cell end here, so that its pixels are not put back and tinted afresh each
    // time.
    if (box == box_) return;
    // This has to come before box_ changes, since the kept pixels belong at the old corner.
    if (under_) port_.drawPixMapAt(box_.left, box_.top, *under_);
    box_ = box;
    // Without memory for the pixels the cell gets no tint, because nothing could take it away
    // again.
    under_ = box.empty() ? nullptr : TryNewScreenPixMap({0, 0, box.width(), box.height()});
    if (!under_) return;
    port_.copyPort(box.left, box.top, *under_);
    port_.tintAsSelected(InsideOf(box));
  }

 private:
  oNativePort& port_;
  BoxRect box_;
  std::unique_ptr<oPixMap> under_;
};

class PalettePane : public oPane {
 public:
  ~PalettePane() override;

  void draw() override;
  PointDescription describePoint(BoxPoint point) override;
  void mouseDown(BoxPoint point, bool isDoubleClick) override;
  void rightMouseDown(BoxPoint point) override { mouseDown(point, false); }
  bool canClose() override;

  void redraw();
  void redrawToggleCells();

 private:
  struct OpenPopup {
    PaletteGrid grid;
    // Where the popup grid's own origin falls in the pane.
    BoxPoint corner;
  };

  // In the popup, while one is open.
  std::optional<CellHit> hitAt(BoxPoint point) const;
  // Each answers the code to run, or 0.
  int trackCell(const CellHit& cell);
  int trackPopup(const CellHit& cell);
  void drawPopup(const BoxRect& anchor);

  // Null means that the next draw has to make it.
  std::unique_ptr<oPixMap> picture_;
  // The toggle states at the last check, in the order of PaletteToggles; empty in a new pane.
  std::vector<bool> shownToggles_;
  std::optional<OpenPopup> popup_;
};

// Null while no palette window exists.
PalettePane* gPalettePane = nullptr;

// RefreshPaletteWindow counts on the kind being None once it has destroyed the window; with the
// old kind left here it would go on to open another.
PalettePane::~PalettePane() {
  gPalettePane = nullptr;
  gPaletteWindow = nullptr;
  gPaletteKind = PaletteKind::None;
}

// An open popup is no part of this drawing; drawPopup paints it on top. If no picture can be made,
// the cells are drawn straight into the window each time.
void PalettePane::draw() {
  const PaletteGrid& grid = LayoutOf(gPaletteKind);
  // The window may have moved to a screen of another density.
  if (!picture_ || picture_->bitmap().ratio() != nativeWindow()->pixels().ratio()) {
    picture_ = TryNewScreenPixMap(GridBox(grid));
    if (picture_) DrawPaletteGrid(*picture_, grid);
  }
  if (picture_)
    drawPixMapAt(0, 0, *picture_);
  else
    DrawPaletteGrid(*this, grid);
}

void PalettePane::redraw() {
  picture_.reset();
  invalidateBox();
}

void PalettePane::redrawToggleCells() {
  std::vector<bool> states;
  for (const PaletteToggle& toggle : PaletteToggles()) states.push_back(toggle.isOn());
  // The exchange stores the new states and hands back the old ones for the comparison. Going from
  // {on, off} to {on, on} redraws the palette, while equal states cost nothing.
  if (std::exchange(shownToggles_, states) != states) redraw();
}

std::optional<CellHit> PalettePane::hitAt(BoxPoint point) const {
  return popup_ ? HitTestCell(point, popup_->grid, popup_->corner)
                : HitTestCell(point, LayoutOf(gPaletteKind));
}

PointDescription PalettePane::describePoint(BoxPoint point) {
  constexpr int kReach = 2;
  if (const std::optional<CellHit> hit = hitAt(point))
    return {.helpId = hit->code != Command::None ? TipOfCode(hit->code) : 0, .box = hit->box};
  // Off the cells a small box round the point is answered: {50, 80} gives {48, 78, 52, 82}.
  return {.box = {point.x - kReach, point.y - kReach, point.x + kReach, point.y + kReach}};
}

void PalettePane::mouseDown(BoxPoint point, bool) {
  const std::optional<CellHit> hit = hitAt(point);
  if (!hit || hit->code == Command::None) return;
  // Drawing that is still due must be done now: PressedCell copies pixels from the window, and
  // late drawing would cover the tint or the popup.
  window()->updateNow();
  // Last of all, since the command may close this window.
  RunCellCommand(FindSubPalette(hit->code) ? trackPopup(*hit) : trackCell(*hit));
}

int PalettePane::trackCell(const CellHit& cell) {
  PressedCell pressed(*this);
  pressed.show(cell.box);
  const bool isReleased = trackMouse([&](BoxPoint point) {
    pressed.show(BoxRectContainsPoint(cell.box, point) ? cell.box : BoxRect{});
  });
  // The position is read once more after the release, so sliding off the cell gives up the command
  // and sliding back on restores it.
  return isReleased && BoxRectContainsPoint(cell.box, mousePosition()) ? cell.code : Command::None;
}

int PalettePane::trackPopup(const CellHit& cell) {
  CollectTypingStyle();
  PaletteGrid grid = OpenSubPalette(cell.code);
  // The popup is placed so that its anchor cell covers the pressed one: a cell at {50, 80} and an
  // anchor at {20, 0} put the corner at {30, 80}. The grid must therefore have an anchor.
  const BoxRect anchor = CellBox(grid, *grid.anchor);
  popup_ = {std::move(grid), {cell.box.left - anchor.left, cell.box.top - anchor.top}};
  // Declared before the PressedCell below, so it runs after that one's destructor: first the
  // tinted item gets its pixels back, then the popup is wiped from the window.
  const ScopeExit close([this] {
    popup_.reset();
    invalidateBox();
    window()->updateNow();
  });
  drawPopup(cell.box);

  const auto itemAt = [this](BoxPoint point) {
    const std::optional<CellHit> hit = hitAt(point);
    // A blank cell counts as no hit, and its empty box makes PressedCell drop the tint.
    return hit && hit->code != Command::None ? *hit : CellHit{};
  };
  PressedCell pressed(*this);
  const bool isReleased = trackMouse([&](BoxPoint point) { pressed.show(itemAt(point).box); });
  const int code = isReleased ? itemAt(mousePosition()).code : Command::None;
  // A click chooses nothing: the tip says what to do.
  if (isReleased && code == Command::None) SetStatusText(oLoadResString(TipOfCode(cell.code)));
  return code;
}

void PalettePane::drawPopup(const BoxRect& anchor) {
  constexpr PortColor kShadow{30, 45, 70};
  constexpr int kShadowRings = 4;
  constexpr int kShadowDrop = 2;
  constexpr float kRingOpacity = 0.06f;
  constexpr float kAnchorOpacity = 0.12f;
  const platform::Rect whole =
      ToRect(GridBox(popup_->grid)).moved(popup_->corner.x, popup_->corner.y);
  // The rings lie over one another, so the shadow is densest beside the popup, where all four
  // overlap, and fades to a single layer at the outermost. It must be drawn before the grid, which
  // covers its middle.
  for (int ring = 1; ring <= kShadowRings; ++ring)
    Shade(*this, ToBoxRect(whole.grown(ring).moved(0, kShadowDrop)), kShadow, kRingOpacity);
  DrawPaletteGrid(*this, popup_->grid, popup_->corner);
  Shade(*this, InsideOf(anchor), sketch::kInk, kAnchorOpacity);
  frameRect(ToBoxRect(whole), 1, sketch::kAccent);
}

// Only the close box comes here while a notebook is open.
bool PalettePane::canClose() {
  oActivateFrontDocument();
  // The exchange answers the old value, so the notebook becomes dirty only if it did name a
  // palette.
  if (gCurrentPrefs && std::exchange(gCurrentPrefs->paletteKind, 0) != 0) SetNotebookDirty();
  for (const int item : {MenuCommand::FullPalette, MenuCommand::SmallPalette})
    oCheckMenuItem(item, false);
  return true;
}

// One window serves both palettes, so that it stays where the user has put it.
void OpenPaletteWindow(PaletteKind kind) {
  // Set before anything is drawn, because draw and hitAt pick their layout by it.
  gPaletteKind = kind;
  const BoxRect box = GridBox(LayoutOf(kind));
  if (gPalettePane) {
    gPaletteWindow->nativeWindow()->setDockedSize({box.width(), box.height()});
    return gPalettePane->redraw();
  }
  gPalettePane = new PalettePane;
  gPalettePane->createWindow(
      oFormat("%s %s", oLoadResString(ProductString::Name), oLoadResString(ProductString::Version)),
      &box, WindowFlags::kFloating | WindowFlags::kBand);
  gPaletteWindow = gPalettePane->window();
  gPalettePane->showWindow();
}

void RedrawPalettesAndToolbars() {
  if (gPalettePane) gPalettePane->redrawToggleCells();
  UpdateVisibleToolbars();
}

MenuAction PaletteAction(int id, PaletteKind kind) {
  return {.id = id,
          .run = [kind] { SelectPaletteKind(kind); },
          .isChecked = [kind] { return gPaletteKind == kind; }};
}

}  // namespace

MenuActions PaletteMenuActions() {
  return {PaletteAction(MenuCommand::FullPalette, PaletteKind::Full),
          PaletteAction(MenuCommand::SmallPalette, PaletteKind::Small)};
}

void InitPalettes() {
  RegisterPaletteImages();
  gNotebookCalls.redrawPalettes = RedrawPalettesAndToolbars;
  gBoxCalls.updateVisibleToolbars = UpdateVisibleToolbars;
  gShellCalls.documentActivated = UpdateVisibleToolbars;
  gShellCalls.refreshPalette = [] {
    if (gPaletteWindow) gPaletteWindow->updateNow();
  };
}

void RunCellCommand(int code) {
  // Where the desktop keeps Alt+click for itself, Alt can still join a press that has begun.
  if (!gOptionDown) ReadModifierKeys();
  // Who works by mouse has no Backspace, so at a caret the eraser stands in for it.
  if (code == Command::Clear) code = Command::DeleteBack;
  if (code != Command::None) ExecuteCommand(code);
}

void SelectPaletteKind(PaletteKind kind) {
  const int chosen = static_cast<int>(kind);
  // With Small (2) stored, choosing Small writes 0 and choosing Full writes 1. A current notebook
  // is required here.
  gCurrentPrefs->paletteKind = gCurrentPrefs->paletteKind == chosen ? 0 : chosen;
  ApplyNotebookPreferences();
}

void RefreshPaletteWindow() {
  if (!gCurrentPrefs) return;
  const auto wanted = static_cast<PaletteKind>(gCurrentPrefs->paletteKind);
  if (wanted == PaletteKind::None && gPaletteWindow) gPaletteWindow->destroy();
  // After the destruction above both kinds are None, so nothing is opened.
  if (wanted != gPaletteKind) OpenPaletteWindow(wanted);
  if (gPalettePane) gPalettePane->redrawToggleCells();
}

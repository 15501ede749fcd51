// Palettes, tips and toolbars. What their cells type and compute is in palette.script.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "engine/terms/build.h"
#include "notebook/notebook.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/window.h"
#include "shell/idle.h"
#include "shell/palettes/cell_drawing.h"
#include "shell/palettes/cell_ids.h"
#include "shell/palettes/cell_table.h"
#include "shell/palettes/hover_tips.h"
#include "shell/palettes/palette_window.h"
#include "shell/palettes/toolbar_menus.h"
#include "shell/palettes/toolbars.h"
#include "tests/driver/program.h"
#include "view/cells.h"

using platform::Bitmap;
using platform::EventKind;
using platform::Point;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

// Places within the full palette at its normal size, used for pressing and for resting the
// pointer.
constexpr Point kSimplifyCell{30, 70};
constexpr Point kExpandCell{55, 70};
constexpr Point kAutoSimplifyCell{10, 100};

platform::Window& Palette() { return *gPaletteWindow->nativeWindow(); }
bool IsChecked(int item) { return gMainMenu->findItem(item)->checked; }

// The blank picture is taken before drawing, so any changed pixel counts as a face.
bool DrawsSomething(const PaletteCell& cell, const BoxRect& size) {
  const auto picture = TryNewScreenPixMap({0, 0, size.width(), size.height()});
  const Bitmap blank = picture->bitmap();
  DrawCellFace(*picture, cell, picture->bounds);
  return picture->bitmap() != blank;
}

// Checks each button of a grid and goes on into the popups, down to cells that open none. The
// palette's box is passed along unchanged, since popups at every depth must fit into it.
void CheckCells(const PaletteGrid& grid, const BoxRect& palette) {
  for (const GridSpan& button : ButtonsOf(grid)) {
    const PaletteCell& cell = grid.at(button.first);
    if (cell.code == Command::None) continue;
    SCOPED_TRACE(testing::Message() << std::hex << cell.code);
    const BoxRect box = SpanBox(button);
    EXPECT_TRUE(DrawsSomething(cell, box));
    // A cell with image 0 has no picture, and its size is then expected to be 0. Any other picture
    // is exactly as high as its button, also when that spans several rows.
    EXPECT_EQ(ResourceImageSize(cell.image).height, cell.image != 0 ? box.height() : 0);
    // The top left corner belongs to the button. What a press there gives needs a tip, unless it
    // is no command.
    const int pressed = HitTestCell({box.left, box.top}, grid)->code;
    EXPECT_TRUE(pressed == Command::None || oLoadResString(TipOfCode(pressed)));
    if (!FindSubPalette(cell.code)) continue;

    const PaletteGrid popup = OpenSubPalette(cell.code);
    // A popup opens with its anchor cell over the cell that was pressed. With the anchor at (25,
    // 0) and the button at (75, 50), the whole popup moves by (50, 50).
    const BoxRect anchor = CellBox(popup, *popup.anchor);
    const platform::Rect opened =
        ToRect(GridBox(popup)).moved(box.left - anchor.left, box.top - anchor.top);
    // Cutting with the palette leaves the popup's box as it is only if it lies wholly inside.
    EXPECT_EQ(opened.intersected(ToRect(palette)), opened);
    CheckCells(popup, palette);
  }
}

TEST(Palette, EveryCellHasAFaceAndATipAndEveryPopupFits) {
  const Program program;
  for (const int size : {0, 3}) {
    const ScopedSet larger(gPaletteSize, size);
    // Each step of size moves the cell 5 to the right and 12 down, so at size 3 the point is (45,
    // 106), and it must still hit the same cell.
    EXPECT_EQ(HitTestCell({30 + 5 * size, 70 + 12 * size}, FullPaletteLayout())->code,
              Command::Simplify);
  }
  for (const PaletteGrid* grid : {&FullPaletteLayout(), &SmallPaletteLayout()})
    CheckCells(*grid, GridBox(*grid));
}

TEST(Palette, EveryCodeWithAnImageHasItsPicture) {
  const Program program;
  std::set<int> images{CellImage::Blank};
  // Tries all 65536 codes; the set drops pictures that several codes share.
  for (int code = 0; code <= 0xFFFF; ++code)
    if (const int image = CellOfCode(code).image) images.insert(image);
  // The picture of a toggle that is off is added from the table of toggles.
  for (const PaletteToggle& toggle : PaletteToggles()) images.insert(toggle.offImage);
  for (const int image : images) EXPECT_EQ(ResourceImageSize(image).width, kCellSide) << image;
  // Adding or removing a picture changes this number.
  EXPECT_EQ(images.size(), 138u);
}

TEST(Palette, EveryItemOfAPopupThatTypesArrivesInTheFormula) {
  Program program;
  const PaletteGrid& full = FullPaletteLayout();
  for (const GridSpan& opener : ButtonsOf(full)) {
    const PaletteGrid popup = OpenSubPalette(full.at(opener.first).code);
    for (const GridSpan& item : ButtonsOf(popup)) {
      const int code = popup.at(item.first).code;
      const bool types = Command::Types(code) || Command::FamilyOf(code) == Command::Key;
      // Items that type nothing are passed over, and so is the anchor, which lies under the
      // pointer when the popup opens.
      if (!types || item.first == popup.anchor) continue;
      program.code(Command::NewAssumption);
      const Point press = ToRect(SpanBox(opener)).topLeft();
      // The release is the press moved by the way from the anchor to the item. For a press at (30,
      // 70), an anchor at (25, 0) and an item at (50, 0), that is (55, 70).
      program.palette(press, press + ToRect(SpanBox(item)).topLeft() -
                                 ToRect(CellBox(popup, *popup.anchor)).topLeft());
      // A new assumption holds only the placeholder, so an unchanged line means that nothing was
      // typed.
      EXPECT_NE(NotebookLines().back(), "A: ?") << std::hex << code;
    }
  }
}

TEST(Palette, EqualNeighboursAreCutIntoButtons) {
  const PaletteGrid& full = FullPaletteLayout();
  // A span is the first cell, then rows and columns. Asking from the middle of a button finds its
  // beginning: row 9 belongs to the button that starts in row 8 and is three high.
  EXPECT_EQ(CellSpan(full, {9, 1}), (GridSpan{{8, 1}, 3, 1}));
  EXPECT_EQ(CellSpan(full, {0, 4}), (GridSpan{{0, 0}, 1, 9}));
  EXPECT_EQ(CellSpan(full, {5, 16}), (GridSpan{{4, 16}, 2, 1}));
  PaletteGrid column = NewPaletteGrid(4, 1);
  std::ranges::fill(column.cells, CellOfCode(Command::Add));
  // Four equal cells in a column do not become one button but one of three and one of one.
  EXPECT_THAT(ButtonsOf(column), ElementsAre(GridSpan{{0, 0}, 3, 1}, GridSpan{{3, 0}, 1, 1}));
}

TEST(Palette, TheNamePopupsHoldAllNamesOfANewNotebook) {
  const Program program;
  std::set<int> names;
  // The codes of the name popups follow each other from constants to functions, so the loop covers
  // those between as well.
  for (int code = PopupCell(Sub::Constants); code <= PopupCell(Sub::Functions); ++code)
    for (const PaletteCell& cell : OpenSubPalette(code).cells)
      if (Command::FamilyOf(cell.code) == Command::DeclaredName) names.insert(cell.code);
  EXPECT_EQ(names.size(), NumberedDeclarations().size());
}

TEST(Palette, APictureCellShowsAndInsertsItsFormula) {
  Program program;
  const PaletteCell cell{Command::PaletteItem + 1};
  const BoxRect box{0, 0, kCellSide, kCellSide};
  // Without a formula the cell stays empty.
  EXPECT_FALSE(DrawsSomething(cell, box));
  // The items are global and would reach later tests. Declared after the program, this clears them
  // while the program still exists.
  const ScopeExit forget([] { gPaletteItems.clear(); });
  gPaletteItems[cell.code].formula = OwnedTerm(MakeQuotient(NewOneTerm(), NewPlaceholderTerm()));
  EXPECT_TRUE(DrawsSomething(cell, box));
  program.type("x+y");
  program.key("Ctrl+A");
  program.code(cell.code);
  // The selected x+y moves into the placeholder of the inserted quotient.
  EXPECT_EQ(NotebookLines().back(), "A: 1/(x + y)");
}

TEST(Palette, APressLeavesNoTraceButASwitchShowsTheNotebooksState) {
  Program program;
  const Bitmap atRest = Palette().pixels();
  // Pressing one cell and releasing on another runs neither, and no cell may stay drawn as
  // pressed.
  program.palette(kSimplifyCell, kExpandCell);
  program.palette({365, 15}, {0, 0});
  EXPECT_TRUE(Palette().pixels() == atRest);

  // With the right button, too, the command waits for the release.
  for (const Point release : {kSimplifyCell, kAutoSimplifyCell}) {
    program.driver.mouse(Palette(), EventKind::RightDown, kAutoSimplifyCell);
    program.driver.mouse(Palette(), EventKind::LeftUp, release);
    program.driver.runUntilIdle();
    // Auto-simplifying is on at first. A release over another cell leaves it on, and one over the
    // cell itself turns it off.
    EXPECT_EQ(gCurrentPrefs->autoSimplify, release != kAutoSimplifyCell);
  }
  EXPECT_FALSE(Palette().pixels() == atRest);
  program.menu(MenuCommand::NewNotebook);
  // The switch belongs to the notebook, so a new one shows the palette as it was at first.
  EXPECT_TRUE(Palette().pixels() == atRest);
}

TEST(Palette, EachNotebookHasItsOwnAndIsNotChangedByALook) {
  Program program;
  Notebook& first = *gCurrentNotebook;
  oWindow& firstWindow = *gActiveWindow;
  program.menu(MenuCommand::NewNotebook);
  program.menu(MenuCommand::SmallPalette);
  EXPECT_EQ(Palette().clientSize(), (platform::Size{505, 65}));
  // Choosing a palette is a change to the notebook that can be saved. Choosing the same one again
  // closes it.
  EXPECT_TRUE(gCurrentNotebook->dirty && IsChecked(MenuCommand::SmallPalette));
  program.menu(MenuCommand::SmallPalette);
  EXPECT_FALSE(gPaletteWindow || IsChecked(MenuCommand::SmallPalette));

  firstWindow.activateWindow();
  ASSERT_TRUE(gPaletteWindow);
  EXPECT_EQ(Palette().clientSize(), (platform::Size{505, 113}));
  // Coming to the front brings back the first notebook's full palette, which must not count as a
  // change.
  EXPECT_TRUE(!first.dirty && IsChecked(MenuCommand::FullPalette));
  OnActivateApp(false);
  EXPECT_TRUE(Palette().visible());
  OnActivateApp(true);

  program.driver.close(Palette());
  program.driver.runUntilIdle();
  EXPECT_FALSE(gPaletteWindow || IsChecked(MenuCommand::FullPalette));
  // Closing the window is a choice as well: kind 0 stands for no palette and is kept with the
  // notebook.
  EXPECT_TRUE(first.dirty && first.prefs.paletteKind == 0);
}

class HoverTip : public testing::Test {
 protected:
  // The text that shows after so long there.
  std::string rest(platform::Window& window, Point point, int milliseconds) {
    program.driver.mouse(window, EventKind::MouseMove, point);
    program.driver.runUntilIdle();
    // The first idle pass sees the pointer in its new place before the clock moves; the second
    // sees how long it has rested.
    RunIdleWork();
    now += milliseconds;
    RunIdleWork();
    return HoverTipWindow() ? HoverTipWindow()->title() : "";
  }

  // Static, because gTickSource is a plain function pointer and its lambda can capture nothing.
  // The time runs on from one test to the next.
  static inline std::uint32_t now = 0;
  // Declared before the program, so the program starts and ends with this clock.
  const ScopedSet<std::uint32_t (*)()> clock{gTickSource, [] { return now; }};
  Program program;
};

TEST_F(HoverTip, TheFirstTakesASecondTheNextComesAtOnceAndAKeyHidesIt) {
  // 900 and 150 milliseconds in the same place add up to 1050, just over the second that the first
  // tip takes. After that, 200 are enough for the next cell.
  EXPECT_EQ(rest(Palette(), kSimplifyCell, 900), "");
  ASSERT_THAT(rest(Palette(), kSimplifyCell, 150), StartsWith("Simplify:"));
  EXPECT_LE(HoverTipWindow()->clientSize().width, Palette().clientSize().width / 2);
  EXPECT_EQ(HoverTipWindow()->toScreen({}).x, Palette().toScreen({}).x);
  EXPECT_THAT(rest(Palette(), kExpandCell, 200), StartsWith("Expand:"));

  program.type("x");
  // After a key the wait is longer than at first: 1400 milliseconds show nothing, and 200 more
  // bring the tip back.
  EXPECT_EQ(rest(Palette(), kExpandCell, 1400), "");
  EXPECT_THAT(rest(Palette(), kExpandCell, 200), StartsWith("Expand:"));
  EXPECT_EQ(rest(Palette(), {100, 3}, 5000), "");
  EXPECT_EQ(rest(*gActiveWindow->nativeWindow(), {28, 28}, 5000), "");
  // The notebook's window shows no tip, but the part under the pointer is still known with its
  // help id.
  EXPECT_NE(gPointerInfo.part.helpId, 0);
}

TEST(Toolbar, ItsMenusShowRenameAndHideItAndItsButtonsRunTheirCells) {
  Program program;
  platform::Window& strip = *ToolbarStrip()->nativeWindow();
  // The popup's answer has to wait before the right press that opens it.
  const auto choose = [&](int command) {
    program.driver.answerPopup(command);
    program.driver.mouse(strip, EventKind::RightDown, {20, 2});
    program.driver.runUntilIdle();
  };
  const int roomAtFirst = oMainFrame().documentArea().height();
  AddToolbar(std::vector<GridUnit>{{1, 9}, {1, 15}});
  choose(ToolbarCommand::FirstToggle + 1);
  EXPECT_EQ(oMainFrame().documentArea().height(), roomAtFirst - kToolbarHeight);

  program.type("x");
  // A press dragged away types nothing, while the click after it puts the 2 into an exponent. The
  // second button opens a popup, whose answer gives the equals sign, so the line reads x^2 = y.
  program.driver.drag(strip, {{20, 10}, {200, 10}});
  program.driver.click(strip, {20, 10});
  program.type("2");
  program.driver.answerPopup(Command::Equal);
  program.driver.click(strip, {44, 10});
  program.type("y");
  EXPECT_THAT(NotebookLines(), ElementsAre("Q: Declarations", "A: x^2 = y"));

  constexpr int kNameField = 360;
  // The name expected at each opening shows what the round before did: Cancel kept the old name,
  // OK took the new one, which also outlasts the change of palette in between.
  for (const auto& [shown, button] :
       {std::pair{"Toolbar 2", kCancelButton}, {"Toolbar 2", kOkButton}, {"Mine", kOkButton}}) {
    program.driver.answerDialog(static_cast<int>(DialogId::RenameToolbar),
                                [shown = shown, button = button](platform::Dialog& dialog) {
                                  EXPECT_EQ(dialog.text(kNameField), shown);
                                  dialog.setText(kNameField, "Mine");
                                  platform::testing::Driver::press(dialog, button);
                                });
    choose(ToolbarCommand::Rename);
    program.menu(MenuCommand::SmallPalette);
  }
  // All three dialogs must really have opened, since the checks inside them would otherwise be
  // skipped without notice.
  EXPECT_EQ(program.driver.unusedAnswers(), 0);

  const int withOne = strip.clientSize().height;
  program.menu(ToolbarCommand::ShowAll);
  EXPECT_EQ(strip.clientSize().height, withOne + kToolbarHeight);
  choose(ToolbarCommand::Hide);
  EXPECT_EQ(strip.clientSize().height, withOne);
}

TEST(Toolbar, ADropJoinsARowInItsMiddleAndOpensOneNearItsEdge) {
  // The width of a toolbar that has no cells.
  constexpr int kWide = kToolbarGripWidth + 2;
  constexpr int kHigh = kToolbarHeight;
  const struct {
    BoxPoint dropped, first, second;
  } kCases[] = {
      {{0, -10}, {0, kHigh}, {0, 0}},
      {{0, 0}, {kWide, 0}, {0, 0}},
      {{200, 3}, {0, 0}, {kWide, 0}},
      {{200, 500}, {0, 0}, {0, kHigh}},
  };
  for (const auto& [dropped, first, second] : kCases) {
    ToolbarSlot toolbars[] = {{.row = 0, .visible = true}, {.row = 1, .visible = true}};
    // The drop is judged by the boxes of the toolbars, so they are laid out before it, and once
    // more afterwards to give the places compared below.
    LayoutToolbars(toolbars);
    DropToolbar(toolbars, 1, {dropped.x, dropped.y, dropped.x + kWide, dropped.y + kHigh});
    LayoutToolbars(toolbars);
    EXPECT_EQ((BoxPoint{toolbars[0].box.left, toolbars[0].box.top}), first);
    EXPECT_EQ((BoxPoint{toolbars[1].box.left, toolbars[1].box.top}), second);
  }
}

}  // namespace

// Shows the library's windows, menus and dialogs for a person to try; it prints what it receives.
#include <cstdio>

#include "platform/windows/window.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/menus.h"
#include "portable/ui/scroll_pane.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"

namespace {

// These values must match the ids in kMenus. Each id is 256 times its menu's number plus a place
// in it, as in 2 * 256 + 1 = 513. The ids of the third and fourth menus have no name here because
// they are only reported.
enum Item { New = 257, Open, Quit = 260, Controls = 513, Tools, Colour, Compute, Fail };

// In a raw string the \t stays a backslash and a letter, so it is the menu parser that has to read
// it.
constexpr char kMenus[] = R"(
menu 1 "&File"
  257 "&New\tCtrl+N" "Opens another window."
  258 "&Open..." "Asks for a notebook."
  -
  260 "&Quit"
menu 2 "&Try"
  513 "&Controls..." "Opens a dialog with each kind of control."
  514 "&Tool Window"
  515 "C&olour..."
  516 "&Long Computation" "Runs until Esc is pressed."
  517 "&Error"
menu 3 "&Drawn"
  769 "&Checked\tCtrl+1" checked
  770 "&Plain\tCtrl+2"
  771 "Greyed" disabled
  -
  menu 4 "&Nested"
    1025 "Inside"
)";

// Counts up from 10 and must keep step with the ids in kControls, where Sample is 18. Labels and
// the group share id 0, since no code asks for them.
enum Control { Name = 10, Secret, Notes, Italics, Small, Large, Pen, Faces, Sample };

constexpr char kControls[] = R"(
dialog 1 "Controls" 250 166
label    0   8  10  40   8  "&Name:"
edit    10  50   8  70  12
label    0   8  26  40   8  "&Password:"
edit    11  50  24  70  12  password
edit    12   8  40 112  28  "Two\nlines" multiline
group    0   8  72 112  46  "Style"
check   13  14  82  80  10  "Use &Italics"
radio   14  14  93  80  10  "Small"
radio   15  14 104  80  10  "Large"
label    0   8 126  28   8  "&Colour:"
combo   16  38 124  40  12
arrow   19 110 124  10  12
list    17 130   8 112  86
drawing 18 130 100 112  36
button   1 146 146  46  13  "OK" default
button   2 196 146  46  13  "Cancel"
)";

// Flushes after each line, so that the report is seen at once even when the output goes to a pipe
// or a file.
void Report(const std::string& line) {
  std::puts(line.c_str());
  std::fflush(stdout);
}

// A drag on it draws a frame by exclusive-or.
class Tile : public oPane {
 public:
  explicit Tile(int number) : number_(number) {
    InitMenuButtonByValue(button_, PopupMenu::Color, 0x00FF00);
    // Gives only the place; the button is measured in draw(), before it is drawn.
    button_.box = {12, 44};
  }

  void draw() override {
    constexpr PortColor kPaper{240, 244, 250};
    PortColor edge;
    SetPortColorRGB(edge, button_.value);
    fillRect(bounds, kPaper);
    frameRect(bounds, 2, edge);
    drawString(oFormat("Pane %d", number_), kDefaultFont, 12, 28);
    SizeMenuButton(button_, *this, kDefaultFont);
    DrawMenuButton(button_, *this, kDefaultFont, 0, 0);
  }

  PointDescription describePoint(BoxPoint) override {
    constexpr int kCursorKinds = 9;
    // Tiles go through the nine cursor kinds in turn, so tile 10 shows kind 1. The cursor is the
    // same everywhere in the pane.
    return {.cursor = CursorKind(number_ % kCursorKinds), .box = bounds};
  }

  void mouseDown(BoxPoint start, bool) override {
    // The button gets the press first. A choice changes the value from which draw() takes the edge
    // colour, so the pane is repainted; only a press that brings no choice goes on to become a
    // drag.
    if (TrackMenuButton(button_, start, *this, 0, 0) != MenuChoice::None) return invalidateBox();
    BoxRect frame{start.x, start.y, start.x, start.y};
    trackMouse([&](BoxPoint point) {
      // Exclusive-or drawn twice restores what was there, so the old frame is repeated before the
      // box changes. The new box spans the start and the present point, not the old frame, so it
      // can shrink again: from (40, 30) to (25, 60) it is 15 x 30.
      xorFrameBox(frame, 2);
      UnionBoxRect(frame, {start.x, start.y, start.x, start.y},
                   {point.x, point.y, point.x, point.y});
      xorFrameBox(frame, 2);
    });
    // Takes the last frame off the screen; without this it would stay after the button is
    // released.
    xorFrameBox(frame, 2);
    Report(oFormat("pane %d: dragged %d x %d", number_, frame.width(), frame.height()));
  }

 private:
  int number_;
  MenuButton button_;
};

void OpenDocument() {
  constexpr int kColumns = 6, kRows = 12, kWidth = 200, kHeight = 110, kGap = 12;
  auto* sheet = new oScrollPane;
  sheet->createWindow(oFormat("Sheet %d", gDocumentWindowCount + 1), nullptr);
  // Fills the grid row by row: number 7 falls in column 1 and row 1, at x 200 and y 110, and its
  // tile covers {212, 122, 400, 220}.
  for (int number = 0; number < kColumns * kRows; ++number) {
    const int x = number % kColumns * kWidth, y = number / kColumns * kHeight;
    auto* tile = new Tile(number);
    tile->attach(*sheet, {x + kGap, y + kGap, x + kWidth, y + kHeight});
    tile->layoutFlags = 0;
  }
  // Each tile leaves its gap on the left and above only, so one more gap closes the right and
  // lower edges: 6 * 200 + 12 = 1212 wide.
  sheet->setContentSize(kColumns * kWidth + kGap, kRows * kHeight + kGap);
  sheet->showWindow();
}

// Here a Tile is a window of its own, whereas in OpenDocument it is attached to a scroll pane.
void OpenTools() {
  const BoxRect place{700, 400, 900, 500};
  auto* tools = new Tile(0);
  tools->createWindow("Tools", &place, WindowFlags::kFloating | WindowFlags::kResizable);
  tools->showWindow();
}

void ShowControls() {
  // Both pointers stay null until init has run, and drawSample follows faces without a check. So
  // init makes the font list before the sample that draws from it. The locals are captured by
  // reference and must outlive the modal dialog.
  oListBox* faces = nullptr;
  oDlgWidget* sample = nullptr;
  const auto drawSample = [&](oDlgWidget& port) {
    const FontSpec spec{.face = GetFontFaceName(faces->selectedItem()),
                        .size = oGetDlgCheck(Large) ? 24 : 12,
                        .italic = oGetDlgCheck(Italics)};
    port.frameRect(port.bounds, 1, kPortBlack);
    port.drawString(oGetDlgText(Name), FindFontForSpec(spec), 8, port.height * 2 / 3);
  };
  const auto init = [&] {
    oSetDlgText(Name, "Sample");
    oSetDlgRadio(Small, Large, 1);
    oFillComboFromMenu(Pen, PopupMenu::Color, 0);
    faces = &NewFontListBox(Faces, "Times New Roman");
    sample = &NewDlgWidget(Sample, drawSample);
  };
  const auto accept = [](int) {
    Report("accepted " + oGetDlgText(Name) +
           oFormat(" %06X", oGetComboValue(Pen, PopupMenu::Color)));
  };
  // A notice from any control repaints the sample, because drawSample reads the name, face, size
  // and slant afresh each time.
  oRunModalDialog(oParseDialog(kControls),
                  {init, [&](int, Notify) { sample->invalidate(); }, accept});
}

// Reports first, so a command that fails or runs long has already been printed. Ids without a case
// are just reported.
void RunItem(int id) {
  Report(oFormat("menu %d%s", id, gOptionDown ? " with Alt" : ""));
  switch (id) {
    case New: return OpenDocument();
    case Open: return Report(oAskOpenFileName("Open", "nN").value_or("no file"));
    case Quit: return gShellCalls.closeFrame();
    case Controls: return ShowControls();
    case Tools: return OpenTools();
    case Colour: return Report(oFormat("colour %06X", oChooseColor().value_or(0)));
    case Compute:
      // The loop has no exit of its own: only the error that oPollUserBreak raises for a user
      // break gets out of it.
      for (;;) oPollUserBreak();
    case Fail: oRaiseError(Message::FileNotFound, "/no/such/file.vdn");
  }
}

void OnKey(const platform::KeyPress& press) {
  Report(oFormat("key %s%s%s%s character %02X accent %02X", gControlDown ? "Ctrl+" : "",
                 gOptionDown ? "Alt+" : "", gShiftDown ? "Shift+" : "",
                 platform::KeyName(press.key).c_str(), press.character, press.accent));
  if (press == platform::ParseKeyName("Ctrl+n")) OpenDocument();
}

}  // namespace

int main() {
  gShellCalls.menuCommand = RunItem;
  gShellCalls.keyDown = OnKey;
  gShellCalls.claimsKey = [](const platform::KeyPress& press) {
    return press.character == 'f' || press.character == 'w';
  };
  gMainMenu = oParseMenus(kMenus);
  // Relies on the order in kMenus: the last top-level menu, "&Drawn", is the one that gets the
  // painter.
  gMainMenu->items.back().popup->painter = &kOwnerDrawnMenu;
  oMainFrame().setMenuBar(gMainMenu);
  OpenDocument();

  // The first document must be open by now, or a count of zero would end the loop at once. Waiting
  // events are handled one at a time, and the program sleeps only when there are none.
  while (!gQuitRequested && gDocumentWindowCount > 0) {
    if (const auto event = platform::TakeEvent())
      platform::Dispatch(*event);
    else
      platform::WaitForEvents();
  }
  oShutdownLibrary();
}

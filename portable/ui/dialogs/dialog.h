// Modal dialogs: their templates, their course, and their controls by id.
//
// resources/dialogs/ID-any-name.txt holds one dialog. Places are x y width height in dialog units
// (2 pixels each; a line of text needs 8); texts stand in double quotes as in the string tables;
// a control that nobody addresses has the id 0. The order is that of the Tab key.
//
//   dialog 4121 "Notebook Font" 217 139           flag: sudden, for one that comes unasked
//   label   6250  12  52  58   8  "Main Size:"       wraps; flags: centred right bold
//   group      0   6   8 200 100  "Sizes"
//   edit    6251  72  50  20  12                     flags: password multiline readonly
//   check   6256  12 100  86  10  "Use &Italics"     follows clicks by itself; flag: insistent
//   radio   6257  12 110  86  10  "Always"           so do these; a set has consecutive ids
//   combo   6258 110  36  57  12                     a drop-down list; the height is the closed one
//   list    6249 106  60 102  58
//   drawing 6260  12  20  80  30                     for NewDlgWidget
//   arrow   6261  94  20   8  12                     a button with a drop-down arrow
//   picture 13872 10   6  12  12                     the picture of that id
//   button     1 108 122  44  12  "OK"  default
//   button  6262  58 122  44  12  "Later"  ends=3    ends the dialog with that code
//
// Button 1 ends it with 1 and button 2 (also Esc) with 0, unless they say otherwise.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/dialogs/dialog.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/dialog_ids.h"
#include "portable/ui/menu_ids.h"

using platform::kCancelButton;
using platform::kOkButton;
using platform::Notify;

inline constexpr int kDialogRunning = -1;
inline constexpr int kDialogCancelled = 0;
inline constexpr int kDialogAccepted = 1;

// The dialog that the operations on controls address.
inline platform::Dialog* gCurrentDialog = nullptr;
// The end code. A click on an ending button stores it before the procedure hears of the click, so
// the procedure may change it, or put kDialogRunning back to refuse.
inline int gDialogResult = kDialogCancelled;
// Whether the command being handled is a double click on a list or a drawing.
inline bool gListBoxDoubleClicked = false;

// Whether a dialog, a message box or another question is up.
bool oDialogIsUp();

// Around any question to the user: windows refuse input and the user-break poll is quiet.
class [[nodiscard]] ModalScope {
 public:
  ModalScope();
  ModalScope(const ModalScope&) = delete;
  ~ModalScope();

 private:
  ScopedSet<bool> pollingOff_;
};

// Each part may be left out. An error raised in one closes the dialog and travels on.
struct DialogProcedure {
  std::function<void()> init;                   // fills the controls
  std::function<void(int id, Notify)> command;  // only for what the user does
  std::function<void(int code)> accept;         // reads the controls, when the code is positive
};

// Answers the end code, or -1 when there is no such dialog. It opens where it was last closed, the
// first time in the middle of the screen.
int oRunModalDialog(DialogId id, const DialogProcedure& procedure);

struct DialogResource {
  platform::DialogTemplate layout;
  std::map<int, int> endCodes;  // by button
  std::map<int, int> pictures;  // by control
  std::vector<int> arrows;
};
// Throws std::invalid_argument at a bad line.
DialogResource oParseDialog(std::string_view text);
std::optional<DialogResource> oLoadDialog(DialogId id);
int oRunModalDialog(const DialogResource& resource, const DialogProcedure& procedure);

class DialogSession;

// A dialog that stays up, as the current one, while the program works on.
class oModelessDialog {
 public:
  oModelessDialog(DialogId id, DialogProcedure procedure);
  oModelessDialog(const oModelessDialog&) = delete;
  ~oModelessDialog();

  // Handles what the user has done to it; answers the end code, or kDialogRunning.
  int serve();

 private:
  std::unique_ptr<DialogSession> session_;
};

inline constexpr platform::Point kNeverPlaced{-1, -1};
// kNeverPlaced becomes the place that centres it; the place is then kept on the screen.
void oPlaceDialog(platform::Dialog& dialog, platform::Point& place);
platform::Point DialogUnitsToPixels(platform::Point units);

// Controls of the current dialog. An id that it lacks does nothing and answers nothing.

void oSetDlgText(int id, std::string_view text);
std::string oGetDlgText(int id);
// Of an edit field, in UTF-8: with Greek letters and signs.
std::string oGetDlgUtf8(int id);
// Puts the text in place of the "%s" in the control's own.
void oFormatDlgText(int id, std::string_view insert);
void oSetDlgInt(int id, int value);
void oSetDlgReal(int id, double value);
// Nothing unless the text is wholly a finite number.
std::optional<double> oGetDlgNumber(int id);
// 0 for any other text.
int oGetDlgInt(int id);
double oGetDlgReal(int id);
void oSetDlgCheck(int id, bool checked);
bool oGetDlgCheck(int id);
void oToggleDlgCheck(int id);
void oSetDlgRadio(int first, int last, int position);
int oGetDlgRadio(int first, int last);  // the position, or -1
void oCheckDlgRadioIfInRange(int first, int last, int id);
void oEnableDlgItem(int id, bool enabled);
void oSetDlgDefault(int button);  // the one that Return presses
// Also gives it the keyboard.
void oSetDlgEditSel(int id, int start, int end);

// One entry for each item of the menu, that of the value selected; answers its position or -1.
int oFillComboFromMenu(int id, PopupMenu menu, int value);
int oGetComboSelection(int id);  // among the entries; -1 for none
// The value of the selected entry, or `otherwise`.
int oGetComboValue(int id, PopupMenu menu, int otherwise = 0);

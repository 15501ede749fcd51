/*
 * Runs dialogs from resources and gives their procedures access to the controls. A DialogSession
 * builds the platform dialog, places it, adds its widgets and calls init; after that each event
 * passes through command(), and endIfDecided() closes the dialog once gDialogResult is no longer
 * kDialogRunning. Modal dialogs run inside a ModalScope, while the owner of a modeless one must
 * keep calling serve(). The oGetDlg and oSetDlg functions work on gCurrentDialog; without one,
 * setters do nothing and getters give an empty result.
 */
#include "portable/ui/dialogs/dialog.h"

#include <charconv>
#include <cmath>
#include <limits>
#include <optional>

#include "platform/desktop/system.h"
#include "platform/windows/window.h"
#include "portable/runtime/floats.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog_session.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/menus.h"
#include "portable/ui/window.h"

namespace {

// Counts nested ModalScopes; the outermost alone disables the windows and enables them again.
int gModalDepth = 0;
// The last top left corner of each dialog, by its id.
std::map<int, platform::Point> gDialogPlaces;

void EnableWindows(bool enabled) {
  for (oWindow* window : gPaneList.objects()) window->nativeWindow()->enable(enabled);
}

// The control's text without blanks around it or a plus sign before it.
std::string NumberText(int id) {
  std::string text = oGetDlgText(id);
  // For a text of blanks alone, npos + 1 is 0 and the whole text goes.
  text.erase(text.find_last_not_of(' ') + 1);
  text.erase(0, text.find_first_not_of(' '));
  // std::from_chars accepts a minus sign but no plus.
  if (text.starts_with('+')) text.erase(0, 1);
  return text;
}

// The positions of a menu's items, which a combo box shows without the separators.
std::vector<int> EntryPositions(PopupMenu menu) {
  // With a separator at position 1 of three, the result is 0 and 2, so entry 1 of the combo box is
  // position 2 of the menu.
  std::vector<int> positions;
  for (int position = 0; position < MenuValueCount(menu); ++position)
    if (MenuValuesOf(menu)[position] != kMenuSeparatorValue) positions.push_back(position);
  return positions;
}

}  // namespace

std::optional<DialogResource> oLoadDialog(DialogId id) {
  const auto files = oResourceFilesIn(oFormat("dialogs/%d-", static_cast<int>(id)));
  if (files.empty()) return std::nullopt;
  return oParseDialog(files.front().bytes);
}

bool oDialogIsUp() { return gModalDepth > 0 || gCurrentDialog; }

ModalScope::ModalScope() : pollingOff_(gPollingOff, true) {
  // This ends a busy period as well, so the dialog does not open under the wait cursor.
  gCursorState.setKind(CursorKind::Arrow);
  if (gModalDepth++ == 0) EnableWindows(false);
}

ModalScope::~ModalScope() {
  if (--gModalDepth == 0) EnableWindows(true);
  gPollCount = 0;  // the time that the user took is no busy time
}

DialogSession::DialogSession(const DialogResource& resource, DialogProcedure procedure)
    : endCodes_(resource.endCodes),
      procedure_(std::move(procedure)),
      dialog_(resource.layout,
              [this](const platform::Event& event) { command(event.id, Notify(event.value)); }) {
  oInitLibrary();
  gListBoxDoubleClicked = false;
  // A dialog seen for the first time gets kNeverPlaced, which oPlaceDialog() replaces by the
  // centre through the reference.
  oPlaceDialog(dialog_, gDialogPlaces.try_emplace(dialog_.id(), kNeverPlaced).first->second);
  for (const auto& [id, picture] : resource.pictures)
    add<oDlgWidget>(id, [picture = picture](oWidget& port) { PaintPictureControl(port, picture); });
  for (const int id : resource.arrows) add<oDlgWidget>(id, PaintArrowButton);
  // Runs after the widgets are added. It may already set gDialogResult, in which case the next
  // line ends the dialog at once.
  if (procedure_.init) procedure_.init();
  endIfDecided();
}

DialogSession::~DialogSession() {
  // Remembers where the user left the dialog, for its next opening.
  gDialogPlaces[dialog_.id()] = dialog_.outerBox().topLeft();
  gListBoxDoubleClicked = false;
}

void DialogSession::command(int id, Notify what) {
  // Events that still arrive after the end are ignored.
  if (result_ != kDialogRunning) return;
  ReadModifierKeys();
  gListBoxDoubleClicked = what == Notify::DoubleClicked;
  // The end code is set before the procedure runs, so the procedure sees it and can still put back
  // kDialogRunning.
  if (const auto ending = endCodes_.find(id); ending != endCodes_.end())
    gDialogResult = ending->second;
  if (procedure_.command) procedure_.command(id, what);
  endIfDecided();
}

void DialogSession::endIfDecided() {
  // accept runs before result_ is taken, so it too can change gDialogResult and keep the dialog
  // open.
  if (gDialogResult > kDialogCancelled && procedure_.accept) procedure_.accept(gDialogResult);
  result_ = gDialogResult;
  if (result_ != kDialogRunning) dialog_.end(result_);
}

int oRunModalDialog(DialogId id, const DialogProcedure& procedure) {
  const std::optional<DialogResource> resource = oLoadDialog(id);
  // -1 stands for a dialog without a resource.
  return resource ? oRunModalDialog(*resource, procedure) : -1;
}

int oRunModalDialog(const DialogResource& resource, const DialogProcedure& procedure) {
  const ModalScope modal;
  // The session is a temporary and is gone before modal, so the windows are enabled only after the
  // dialog has been destroyed.
  return DialogSession(resource, procedure).dialog().run();
}

oModelessDialog::oModelessDialog(DialogId id, DialogProcedure procedure) {
  if (const std::optional<DialogResource> resource = oLoadDialog(id)) {
    session_ = std::make_unique<DialogSession>(*resource, std::move(procedure));
    session_->dialog().show();
  }
}

oModelessDialog::~oModelessDialog() {
  // The work behind it may have kept them from painting.
  for (oWindow* window : gPaneList.objects()) window->invalidateBox();
}

int oModelessDialog::serve() {
  // Without a resource there is no session, and the dialog counts as running for as long as it is
  // served.
  if (!session_) return kDialogRunning;
  session_->dialog().serve();
  return session_->result();
}

void oPlaceDialog(platform::Dialog& dialog, platform::Point& place) {
  const platform::Size size = dialog.outerBox().size();
  if (place == kNeverPlaced) {
    const platform::Rect area = platform::WorkArea();
    // Centred: a dialog 400 wide in an area 1000 wide that starts at 0 goes to 300.
    place = {area.left + (area.width() - size.width) / 2,
             area.top + (area.height() - size.height) / 2};
  }
  const platform::Rect screen = platform::ScreenBox();
  // A remembered place left of or above the screen comes one pixel inside, and the caller's copy
  // is corrected too.
  if (place.x < screen.left) place.x = screen.left + 1;
  if (place.y < screen.top) place.y = screen.top + 1;
  dialog.moveTo(place);
}

platform::Point DialogUnitsToPixels(platform::Point units) {
  return {units.x * platform::kPixelsPerDialogUnit, units.y * platform::kPixelsPerDialogUnit};
}

void oSetDlgText(int id, std::string_view text) {
  if (gCurrentDialog) gCurrentDialog->setText(id, text);
}

std::string oGetDlgText(int id) { return gCurrentDialog ? gCurrentDialog->text(id) : ""; }
std::string oGetDlgUtf8(int id) { return gCurrentDialog ? gCurrentDialog->typedUtf8(id) : ""; }

// Replaces the first mark only, so a text with two marks takes two calls. The insert goes in as it
// is, without being read as a format.
void oFormatDlgText(int id, std::string_view insert) {
  constexpr std::string_view kMark = "%s";
  std::string text = oGetDlgText(id);
  if (const std::size_t at = text.find(kMark); at != text.npos)
    oSetDlgText(id, text.replace(at, kMark.size(), insert));
}

void oSetDlgInt(int id, int value) { oSetDlgText(id, std::to_string(value)); }

// Six significant digits: 1234567 appears as 1.23457e+06.
void oSetDlgReal(int id, double value) { oSetDlgText(id, oFormat("%lg", value)); }

std::optional<double> oGetDlgNumber(int id) {
  const std::string text = NumberText(id);
  double value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // The whole text must be used up, so 12a is no number, nor is an empty text. Words such as inf
  // do parse, and the next line turns them away.
  const bool isNumber = error == std::errc{} && end == text.data() + text.size();
  return isNumber && !IsNonFinite(value) ? std::optional(value) : std::nullopt;
}

// 1e3 gives 1000, but 2.5 and 3000000000 give 0, like a text that is no number. Use
// oGetDlgNumber() where that difference matters.
int oGetDlgInt(int id) {
  const double value = oGetDlgReal(id);
  const bool fits =
      std::trunc(value) == value && std::abs(value) <= std::numeric_limits<int>::max();
  return fits ? static_cast<int>(value) : 0;
}

double oGetDlgReal(int id) { return oGetDlgNumber(id).value_or(0); }

void oSetDlgCheck(int id, bool checked) {
  if (gCurrentDialog) gCurrentDialog->setChecked(id, checked);
}

bool oGetDlgCheck(int id) { return gCurrentDialog && gCurrentDialog->checked(id); }
void oToggleDlgCheck(int id) { oSetDlgCheck(id, !oGetDlgCheck(id)); }

// Positions count from 0 and the ids must be consecutive: with ids 10 to 12, position 2 checks 12
// and position 3 does nothing.
void oSetDlgRadio(int first, int last, int position) {
  oCheckDlgRadioIfInRange(first, last, first + position);
}

int oGetDlgRadio(int first, int last) {
  for (int id = first; id <= last; ++id)
    if (oGetDlgCheck(id)) return id - first;
  return -1;
}

void oCheckDlgRadioIfInRange(int first, int last, int id) {
  if (first <= id && id <= last) oSetDlgCheck(id, true);
}

void oEnableDlgItem(int id, bool enabled) {
  if (gCurrentDialog) gCurrentDialog->enable(id, enabled);
}

void oSetDlgDefault(int button) {
  if (gCurrentDialog) gCurrentDialog->makeDefault(button);
}

void oSetDlgEditSel(int id, int start, int end) {
  if (!gCurrentDialog || start < 0 || end < 0) return;
  gCurrentDialog->focus(id);
  gCurrentDialog->selectText(id, start, end);
}

// Selects by entry but returns the menu position: for the values 5, separator, 7 and the value 7,
// it selects entry 1 and returns 2. Both are -1 when the value is missing; of equal values the
// last wins.
int oFillComboFromMenu(int id, PopupMenu menu, int value) {
  if (!gCurrentDialog) return -1;
  std::vector<std::string> texts;
  int selectedEntry = -1;
  int selectedPosition = -1;
  for (const int position : EntryPositions(menu)) {
    if (MenuValuesOf(menu)[position] == value) {
      selectedEntry = static_cast<int>(texts.size());
      selectedPosition = position;
    }
    texts.push_back(oGetMenuItemText(oMenuCodeOfPosition(menu, position)));
  }
  gCurrentDialog->setItems(id, texts);
  gCurrentDialog->setSelection(id, selectedEntry);
  return selectedPosition;
}

int oGetComboSelection(int id) { return gCurrentDialog ? gCurrentDialog->selection(id) : -1; }

// The way back from entry to value, which needs the same menu, unchanged since the filling. In the
// example above, entry 1 gives 7.
int oGetComboValue(int id, PopupMenu menu, int otherwise) {
  const std::vector<int> positions = EntryPositions(menu);
  const int entry = oGetComboSelection(id);
  // Also covers no selection and no dialog, both -1.
  if (entry < 0 || entry >= std::ssize(positions)) return otherwise;
  return MenuValuesOf(menu)[positions[entry]];
}

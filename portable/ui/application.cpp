/*
 * Starts and ends the library, owns the main frame and carries its events to the shell.
 * MainFrameWndProc sends a close or a menu choice to the rows of gShellCalls, wrapped so that an
 * error ends in a message box. The frame is made on first use by oMainFrame(), which brings the
 * library up first, and the status text lives in that frame, so even reading the text creates it.
 */
#include "portable/ui/application.h"

#include <utility>

#include "platform/windows/window.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/display.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"

namespace {

bool gLibraryUp = false;
// Owned here: made by oMainFrame(), deleted by oShutdownLibrary().
platform::Frame* gFrame = nullptr;

// Esc also works from behind keys that were typed ahead.
WaitingKey TakeEscape() {
  platform::FetchInput();
  // Escape goes first: when it is found, the close request is not even asked about.
  if (platform::RemoveKey(platform::Key::Escape)) return WaitingKey::Escape;
  if (platform::CloseWaiting()) return WaitingKey::Close;
  return platform::InputWaiting() ? WaitingKey::Other : WaitingKey::None;
}

// Takes the first window afresh each time, as the list changes underneath. The loop ends only if
// destroy() takes its window off gPaneList.
void DestroyAllWindows() {
  while (oWindow* window = gPaneList.first()) window->destroy();
}

void ShowMenuHelp(int id, const std::string& ownHelp) {
  if (!ownHelp.empty()) return SetStatusText(ownHelp);
  const platform::MenuItem* item = gMainMenu && id != 0 ? gMainMenu->findItem(id) : nullptr;
  if (item && !item->help.empty())
    SetStatusText(item->help);
  else
    ShowDefaultStatusText();
}

void RunMenuCommand(int id) {
  oActivateFrontDocument();
  ReadModifierKeys();
  oRunUserCommand([id] { gShellCalls.menuCommand(id); });
}

void MainFrameWndProc(const platform::Event& event) {
  using enum platform::EventKind;
  switch (event.kind) {
    // Closing shows its errors but, unlike a menu command, starts no busy period.
    case Close: oRunShowingErrors(gShellCalls.closeFrame); break;
    case Command: RunMenuCommand(event.id); break;
    case MenuHover: ShowMenuHelp(event.id, event.text); break;
    case ActivateApp: OnActivateApp(event.value != 0); break;
    case OpenFile:
      gFrame->raise();
      oOpenHandedOverFile(event.text);
      break;
    default: break;
  }
}

void SendKeyToActiveWindow(const platform::KeyPress& press) {
  gActiveWindow->keyChar(press.character != 0 ? press.character : static_cast<int>(press.key));
}

// Asks before anything is destroyed, so a refusal leaves all windows as they were. The frame is
// just hidden; oShutdownLibrary() deletes it.
void CloseFrameIfAllAgree() {
  if (!oCanCloseDocuments()) return;
  DestroyAllWindows();
  oMainFrame().hide();
  gQuitRequested = true;
}

}  // namespace

ShellCalls gShellCalls;

ShellCalls::ShellCalls()
    : keyDown(SendKeyToActiveWindow),
      menuCommand(oRunMenuCommandCallback),
      closeFrame(CloseFrameIfAllAgree) {}

// Control counts as the command key too. The combinations do not exclude a third key: with Shift,
// Ctrl and Alt down, all three of them are true.
void ReadModifierKeys() {
  const auto [shift, control, alt] = platform::Input().modifiers;
  gShiftDown = shift;
  gOptionDown = alt;
  gCommandDown = gControlDown = control;
  gOptionCommandDown = alt && control;
  gOptionShiftDown = alt && shift;
  gShiftOptionCommandDown = shift && alt && control;
}

void oInitLibrary() {
  if (std::exchange(gLibraryUp, true)) return;
  oInitDrawing();
  gPollCalls = {
      .dialogIsUp = oDialogIsUp, .showBusyCursor = oBeginBusyCursor, .takeEscape = TakeEscape};
}

void oShutdownLibrary() {
  // Windows go before the frame, and drawing ends last.
  DestroyAllWindows();
  delete std::exchange(gFrame, nullptr);
  gPollCalls = {};
  if (std::exchange(gLibraryUp, false)) oShutdownDrawing();
}

platform::Frame& oMainFrame() {
  if (!gFrame) {
    oInitLibrary();
    gFrame = new platform::Frame(oLoadResString(ProductString::Name), MainFrameWndProc);
    // The row is looked up at each key, so a shell may fill it after the frame exists.
    gFrame->claimKeys([](const platform::KeyPress& press) { return gShellCalls.claimsKey(press); });
    // This calls oMainFrame() again, which works because gFrame is already set.
    ShowDefaultStatusText();
  }
  return *gFrame;
}

void SetStatusText(std::string_view text) { oMainFrame().setStatusText(text); }

std::string ShownStatusText() { return oMainFrame().statusText(); }

void ShowDefaultStatusText() {
  SetStatusText(oFormat("%s %s", oLoadResString(ProductString::Name),
                        oLoadResString(ProductString::Version)));
}

void LetStatusTextGo() {
  constexpr int kCommands = 3;
  static std::string text;
  static int count = 0;
  const std::string shown = ShownStatusText();
  // The first call that finds a new text sets the count to 0; three more with the same text bring
  // it to 3 and the default back.
  count = shown == std::exchange(text, shown) ? count + 1 : 0;
  if (count == kCommands || shown.find("Ctrl+Z") != shown.npos) ShowDefaultStatusText();
}

void oRunShowingErrors(const std::function<void()>& work) {
  if (const Message error = oCatchError(work); error != Message::None) oShowErrorMessage(error);
}

// The error is caught inside, so the busy cursor and a noted user break are cleared after a failed
// command too.
void oRunUserCommand(const std::function<void()>& work) {
  gPollCount = 0;
  oRunShowingErrors(work);
  oEndBusyCursor();
}

#include "shell/frame.h"

#include <optional>

#include "platform/window.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/window.h"
#include "shell/app.h"

namespace {

constexpr int kSplashMilliseconds = 7000;

std::optional<oModelessDialog> gSplashWindow;
std::uint32_t gSplashDeadline = 0;

bool IsUserInput(platform::EventKind kind) {
  using enum platform::EventKind;
  return kind == KeyDown || kind == MouseMove || kind == LeftDown || kind == RightDown;
}

}  // namespace

void CreateMainFrame() {
  gShellCalls.closeFrame = CloseMainFrame;
  oMainFrame().show();
}

bool CloseMainFrame() {
  if (!oCanCloseDocuments()) return false;
  while (oWindow* document = oFirstDocumentWindow()) document->destroy();
  return RequestQuit(false);
}

void ShowSplash(DialogId dialog) {
  if (oResourceFilesIn(oFormat("dialogs/%d-", static_cast<int>(dialog))).empty())
    gShowSplash = false;
  if (!gShowSplash) return;
  gSplashDeadline = oTickCount() + kSplashMilliseconds;
  gSplashWindow.emplace(dialog, DialogProcedure{});
}

void WaitAndCloseSplash() {
  while (gSplashWindow && gSplashWindow->serve() == kDialogRunning) {
    const int timeLeft = static_cast<int>(gSplashDeadline - oTickCount());
    const std::optional<platform::Event> event = platform::TakeEvent();
    if (timeLeft <= 0 || (event && IsUserInput(event->kind))) break;
    if (event)
      platform::Dispatch(*event);
    else
      platform::WaitForEvents(timeLeft);
  }
  gSplashWindow.reset();
}

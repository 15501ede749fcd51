#include "shell/frame.h"

#include <optional>

#include "platform/window.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/dialog.h"
#include "portable/ui/pixmap.h"
#include "portable/ui/window.h"
#include "shell/app.h"

namespace {

constexpr int kSplashMilliseconds = 7000;
constexpr int kProgramIcon = 4096;

std::optional<oModelessDialog> gSplashWindow;
std::uint32_t gSplashDeadline = 0;

// Nothing closes unless all documents agree.
void CloseMainFrame() {
  if (!oCanCloseDocuments()) return;
  while (oWindow* document = oFirstDocumentWindow()) document->destroy();
  RequestQuit(false);
}

void DrawProgramIcon(oGraphPort& port) {
  port.fillRect(port.bounds, {40, 90, 170});
  port.drawStringColored("x", FindFontForSpec({"Times New Roman", 46, false, true}), 10, 50,
                         kPortWhite);
  port.drawStringColored("2", FindFontForSpec({"Times New Roman", 25}), 40, 29, kPortWhite);
}

bool IsUserInput(platform::EventKind kind) {
  using enum platform::EventKind;
  return kind == KeyDown || kind == MouseMove || kind == LeftDown || kind == RightDown;
}

}  // namespace

void CreateMainFrame() {
  RegisterResourceImage(kProgramIcon, {{64, 64}, DrawProgramIcon});
  gShellCalls.closeFrame = CloseMainFrame;
  platform::Frame& frame = oMainFrame();
  frame.setTitle(oLoadResString(ProductString::Name));
  frame.setIcon(RenderResourceImage(kProgramIcon, PixelKind::Screen)->bitmap());
  ShowDefaultStatusText();
  frame.show();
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

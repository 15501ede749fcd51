#include "shell/idle.h"

#include <algorithm>
#include <map>
#include <memory>
#include <utility>

#include "engine/terms/handle.h"
#include "graphs/handling/graph_animation.h"
#include "platform/windows/queue.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"
#include "shell/app.h"
#include "shell/keyboard.h"
#include "shell/palettes/hover_tips.h"

namespace {

constexpr int kTickMilliseconds = 100;
constexpr int kShortestTick = 5;
// After so many ticks without input or work, every hover tip is out and only the caret is left.
constexpr int kTicksBeforeRest = 25;

std::unique_ptr<platform::Timer> gTickTimer;
int gTickTimerUsers = 0;
int gTicksUntilRest = kTicksBeforeRest;
// An error that lasts would otherwise open its box again with every tick.
std::map<const oWindow*, Message> gLastTickErrors;

void TickTimerProc() {
  if (gTicksUntilRest > 0) --gTicksUntilRest;
  TickAnimatedObjects();
  // A timer may be a twentieth early, and the caret would then miss its turn.
  const int resting = oCaretBlinkTime() + oCaretBlinkTime() / 10;
  const int usual = gTicksUntilRest > 0 ? kTickMilliseconds : resting;
  const int next = std::min(MillisecondsToGraphMotion().value_or(usual), usual);
  if (gTickTimer) gTickTimer->start(std::max(next, kShortestTick));
}

void TickShowingNewErrors(oWindow& window) {
  const Message error = oCatchError([&] {
    if (TickPane(window)) QuickenTicks();
  });
  const Message last = std::exchange(gLastTickErrors[&window], error);
  if (error != Message::None && (error != last || error == Message::UserBreak))
    oShowErrorMessage(error);
}

}  // namespace

void RunIdleWork() {
  gPollCount = 0;
  oEndBusyCursor();
  UpdateInputMethod();
  ReleaseUnusedHandleMemory();
  if (gActiveWindow) oRunShowingErrors([] { gActiveWindow->throttledPeriodicUpdate(); });
  oRunShowingErrors(TrackHoverTip);
}

void StartTickTimer() {
  if (gTickTimerUsers++ > 0) return;
  gTickTimer = std::make_unique<platform::Timer>(TickTimerProc);
  gTickTimer->start(kTickMilliseconds);
}

void StopTickTimer() {
  if (gTickTimerUsers > 0 && --gTickTimerUsers == 0) gTickTimer.reset();
}

void QuickenTicks() {
  if (std::exchange(gTicksUntilRest, kTicksBeforeRest) == 0 && gTickTimer)
    gTickTimer->start(kTickMilliseconds);
}

void TickAnimatedObjects() {
  if (oDialogIsUp() || gPainting || gTicking || CloseAppWhenNoDocuments()) return;
  const ScopedSet ticking(gTicking, true);
  std::erase_if(gLastTickErrors, [](const auto& entry) { return !gPaneList.find(entry.first); });
  // A tick may close windows.
  for (oWindow* window : std::vector(gPaneList.objects()))
    if (gPaneList.find(window) && window->shown && window->wantsTicks())
      TickShowingNewErrors(*window);
}

bool TickPane(oWindow& window) {
  if (oEnoughMemoryLeft()) return window.idleStep();
  oShowErrorMessage(Message::FatalOutOfMemory);
  RequestQuit(true);
  return true;
}

bool CloseAppWhenNoDocuments() {
  if (gStartingUp || gApplication.embedding || gDocumentWindowCount != 0) return false;
  RequestQuit(false);
  return true;
}

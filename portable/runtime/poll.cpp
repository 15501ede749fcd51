#include "portable/runtime/poll.h"

#include <time.h>
#include <utility>

#include "portable/runtime/error.h"

PollCalls gPollCalls;
std::uint32_t gPollStartTick = 0;
int gBusyCursorDelay = 350;
bool gUserBreakSeen = false;

namespace {

constexpr int kPatience = 200;  // milliseconds

// Asking the window system costs microseconds. After the first few looks of a busy period the
// poll therefore looks only when the clock has moved on.
bool TimeToLook(std::uint32_t now) {
  constexpr std::uint32_t kEagerCalls = 128;
  static std::uint32_t lastLook = 0;
  if (gPollCount > kEagerCalls && now == lastLook) return false;
  lastLook = now;
  return true;
}

}  // namespace

std::uint32_t oTickCount() {
  if (gTickSource) return gTickSource();
  timespec now;
  clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
  return static_cast<std::uint32_t>(now.tv_sec * 1000 + now.tv_nsec / 1'000'000);
}

void oPollUserBreakNow() {
  if (gPollCount > gLastPoll) oRaiseError(Message::UserBreak);
  const std::uint32_t now = oTickCount();
  if (gPollCount == 1) {
    gPollStartTick = now;
    gUserBreakSeen = gMemoryCeilingHit = false;
    return;
  }
  if (std::exchange(gMemoryCeilingHit, false)) oRaiseError(Message::OutOfMemory);
  if (!TimeToLook(now) || gPollCalls.dialogIsUp()) return;
  if (static_cast<int>(now - gPollStartTick) > gBusyCursorDelay) gPollCalls.showBusyCursor();
  const WaitingKey waiting = gPollCalls.takeEscape();
  if (waiting == WaitingKey::None) return;
  gUserBreakSeen = waiting != WaitingKey::Escape;
  if (gUserBreakSeen) {
    const bool mayGoOn = waiting == WaitingKey::Other && !gInputEndsWork;
    if (mayGoOn || static_cast<int>(now - gPollStartTick) <= kPatience) return;
    gPollStartTick = now;  // it stays in the queue, and what comes before it has its time, too
  }
  oRaiseError(Message::UserBreak);
}

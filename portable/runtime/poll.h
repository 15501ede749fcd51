// The poll that every long loop calls, so that Esc can end it and the busy cursor appears.
#pragma once

#include <algorithm>
#include <cstdint>

#include "portable/runtime/scoped.h"
#include "portable/runtime/upcall.h"

enum class WaitingKey { None, Escape, Close, Other };  // Other may be a click, too

// What the poll needs of the windows. Without them no key ever waits.
struct PollCalls {
  Upcall<bool()> dialogIsUp;
  Upcall<void()> showBusyCursor;
  // Looks at the keys and clicks in the queue, and at a wish to close; takes only Esc out.
  Upcall<WaitingKey()> takeEscape;
};
extern PollCalls gPollCalls;

inline std::uint32_t gPollCount = 0;  // calls in this busy period; idle work sets it back to 0
inline bool gPollingOff = false;
extern std::uint32_t gPollStartTick;
extern int gBusyCursorDelay;  // milliseconds
extern bool gUserBreakSeen;   // a key or click was waiting, and no Esc

// While set, any key or click ends what takes long. That must begin anew once they are done with.
inline bool gInputEndsWork = false;

// Set where memory is taken and raising would not be safe; the next look raises OutOfMemory.
inline bool gMemoryCeilingHit = false;

// The count at which the poll ends the work as if by Esc.
inline std::uint32_t gLastPoll = UINT32_MAX;

// Gives the work in it so many calls of the poll: a bound in time that is the same everywhere.
class [[nodiscard]] PollAllowance {
 public:
  explicit PollAllowance(std::uint32_t calls)
      : last_(gLastPoll, std::min(gLastPoll, gPollCount + calls)) {}

  bool isUsedUp() const { return gPollCount > gLastPoll; }

 private:
  const ScopedSet<std::uint32_t> last_;
};

// Milliseconds of a steady clock.
std::uint32_t oTickCount();
// When set it takes the clock's place, so that a run goes the same way on every machine.
inline std::uint32_t (*gTickSource)() = nullptr;

void oPollUserBreakNow();

// Raises UserBreak when Esc or a wish to close is waiting. All but every 32nd call only count.
inline void oPollUserBreak() {
  if (gPollingOff) return;
  const std::uint32_t count = ++gPollCount;
  if (count % 32 == 31 || count == 1) [[unlikely]]
    oPollUserBreakNow();
}

// The same where a millisecond or so may have passed since the last call: each one looks.
inline void oPollUserBreakAfterMuchWork() {
  if (gPollingOff) return;
  ++gPollCount;
  oPollUserBreakNow();
}

// Whatever a computation does with terms, it can be stopped and cannot take all memory.
#include <gtest/gtest.h>

#include "engine/terms/build.h"
#include "engine/terms/owned.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"

namespace {

// Nothing but copying, to a size of some hundred megabytes.
Message DoubleOverAndOver() {
  constexpr int kDoublings = 21;
  return oCatchError([] {
    OwnedTerm term(NewPlaceholderTerm());
    for (int i = 0; i < kDoublings; ++i) {
      const Term copy = CopyTerm(term);
      term = OwnedTerm(MakeEquation(term.release(), copy));
    }
  });
}

TEST(Limits, TheCeilingOnMemoryEndsAComputationAndLeavesNothingBehind) {
  const std::size_t before = LiveHandleCount();
  const ScopedSet ceiling(gHandleCeiling, 48 << 20);
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(DoubleOverAndOver(), Message::OutOfMemory);
    EXPECT_EQ(LiveHandleCount(), before);
    ReleaseUnusedHandleMemory();
  }
}

TEST(Limits, EscIsHeardWhileALargeTermIsCopied) {
  const std::size_t before = LiveHandleCount();
  const ScopedSet calls(gPollCalls, {.takeEscape = [] { return WaitingKey::Escape; }});
  EXPECT_EQ(DoubleOverAndOver(), Message::UserBreak);
  EXPECT_EQ(LiveHandleCount(), before);
}

}  // namespace

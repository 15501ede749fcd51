// Whatever a computation does with terms, it can be stopped and cannot take all memory.
#include <gtest/gtest.h>

#include "engine/terms/build.h"
#include "engine/terms/match.h"
#include "engine/terms/owned.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"

namespace {

// The copy is made while term still owns the original, so both the ceiling and Esc can strike
// there without a leak. Each call doubles the leaves: 21 calls would make 2^21, or 2097152.
OwnedTerm WithCopy(OwnedTerm term) {
  const Term copy = CopyTerm(term);
  return OwnedTerm(MakeEquation(term.release(), copy));
}

OwnedTerm WithEachLeafDoubled(OwnedTerm term) {
  // Each 1 becomes 1 = 1, so the growth comes from substitution instead of from copying a whole
  // term.
  const OwnedTerm leaf(NewIntegerTerm(1)), two = WithCopy(OwnedTerm(NewIntegerTerm(1)));
  return OwnedTerm(SubstituteSubterm(term.release(), leaf, two));
}

// To a size of some hundred megabytes.
Message DoubleOverAndOver(OwnedTerm (*doubled)(OwnedTerm)) {
  constexpr int kDoublings = 21;
  const ScopedSet command(gPollCount, {});
  return oCatchError([=] {
    OwnedTerm term(NewIntegerTerm(1));
    for (int i = 0; i < kDoublings; ++i) term = doubled(std::move(term));
  });
}

TEST(Limits, TheCeilingOnMemoryEndsAComputationAndLeavesNothingBehind) {
  const std::size_t before = LiveHandleCount();
  // 48 << 20 is 48 MiB, which the doublings outgrow before they are done.
  const ScopedSet ceiling(gHandleCeiling, 48 << 20);
  for (const auto doubled : {WithCopy, WithEachLeafDoubled}) {
    EXPECT_EQ(DoubleOverAndOver(doubled), Message::OutOfMemory);
    EXPECT_EQ(LiveHandleCount(), before);
    // Lets the second way of growing start without the blocks that the first one left unused.
    ReleaseUnusedHandleMemory();
  }
}

TEST(Limits, EscIsHeardWhileALargeTermIsCopied) {
  const std::size_t before = LiveHandleCount();
  const ScopedSet calls(gPollCalls, {.takeEscape = [] { return WaitingKey::Escape; }});
  EXPECT_EQ(DoubleOverAndOver(WithCopy), Message::UserBreak);
  EXPECT_EQ(LiveHandleCount(), before);
}

}  // namespace

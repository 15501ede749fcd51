/*
 * Checks the runtime's basic parts: error frames and texts, resource strings, memory blocks and
 * lists, stepping of doubles, polling for a break and box arithmetic. Expected failures are caught
 * with oCatchError and compared by their Message. Several tests touch program-wide state such as
 * the error detail, the display hook and the poll calls, so each sets what it depends on.
 */
#include <gtest/gtest.h>

#include <set>

#include "portable/runtime/box_rect.h"
#include "portable/runtime/error.h"
#include "portable/runtime/floats.h"
#include "portable/runtime/memory.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/scoped.h"

namespace {

// Each call opens one more error frame. The refused 33rd frame raises an error that frame 32
// catches; by then the depth is back to 31, so that call returns 32 and the outer ones pass it on.
int NestFramesUntilRefused() {
  int deepest = 0;
  const Message error = oCatchError([&] { deepest = NestFramesUntilRefused(); });
  return error == Message::RunawayRecursion ? gErrorContext.depth + 1 : deepest;
}

TEST(Errors, OneFrameTooManyArrivesAtTheInnermost) {
  EXPECT_EQ(NestFramesUntilRefused(), 32);
  EXPECT_EQ(gErrorContext.depth, 0);
}

TEST(Errors, TextCarriesTheDetailUntilAnotherHookReplacesIt) {
  SetErrorDetail("a.vdn");
  EXPECT_EQ(oBuildErrorText(Message::FileAccessDenied), "File access denied.\na.vdn");
  EXPECT_TRUE(oBuildErrorText(static_cast<Message>(31999)).starts_with("Oooops!"));
  EXPECT_STREQ(ErrorDetail(), "a.vdn");
  // The detail belongs to the hook in place when it was set, so setting another hook is enough to
  // drop it.
  gErrorDisplayHook = [](oGraphPort&, const BoxRect&) {};
  EXPECT_EQ(ErrorDetail(), nullptr);
}

TEST(Strings, AreDecodedToProgramText) {
  // The quotes keep the outer spaces. UTF-8 characters become single bytes, ± giving B1 and €
  // giving 80, and the escapes are resolved in the same pass.
  EXPECT_EQ(oDecodeResourceText(R"(" ±€\n\xB9\\ ")"), " \xB1\x80\n\xB9\\ ");
}

TEST(Strings, NoIdIsGivenTwice) {
  std::set<int> ids;
  for (const ResourceFile& file : oResourceFilesIn("strings/"))
    for (const std::string_view line : oResourceLines(file.bytes))
      EXPECT_TRUE(ids.insert(std::stoi(std::string(line))).second) << file.path << ": " << line;
  EXPECT_TRUE(ids.contains(ProductString::Name));
}

TEST(Memory, BlocksKnowTheirSizeAndAbsurdOnesAreRefused) {
  void* block = oAllocWithTail(16, 8, 3);
  // The 16 bytes already hold the first tail element, so three elements of 8 need 16 + 2 * 8 = 32.
  // In the refused case the product does not fit in size_t.
  EXPECT_EQ(oBlockSize(block), 32u);
  oFree(block);
  EXPECT_EQ(oCatchError([] { oAllocWithTail(16, SIZE_MAX / 2, 4); }), Message::AllocationTooLarge);
}

TEST(Memory, AWalkSurvivesRemovals) {
  int a, b, c;
  oObjectList<int> list;
  for (int* object : {&a, &b, &a, &c}) list.append(object);
  // The number picks the occurrence: the second a goes and the list is a, b, c. The walk then
  // removes each object it stands on, and next() must still find the following one.
  EXPECT_TRUE(list.remove(&a, 2));
  EXPECT_FALSE(list.find(&a, 2));
  std::vector<int*> walked;
  for (int* object = list.first(); object; object = list.next()) {
    walked.push_back(object);
    list.remove(object);
  }
  EXPECT_EQ(walked, (std::vector{&a, &b, &c}));
}

// No inlining, a volatile local and work after the call keep a real stack frame for each level.
[[gnu::noinline]] int DescendUntilExhausted() {
  volatile int depth = 1;
  if (!oStackExhausted()) depth = DescendUntilExhausted() + 1;
  return depth;
}

TEST(Memory, TheRecursionGuardStopsBeforeTheStackEnds) { EXPECT_GT(DescendUntilExhausted(), 1000); }

TEST(Floats, StepToTheNeighbour) {
  // The last two differ from what nextafter gives: 2^60 stays as it is, and infinity becomes the
  // smallest normal double.
  const std::pair<double, double> kCases[] = {{1, 1.0000000000000002},
                                              {-0.0, 0x1p-1074},
                                              {0x1p60, 0x1p60},
                                              {gPosInfinity, 2.2250738585072014e-308}};
  for (auto [x, expected] : kCases) {
    oStepDoubleUp(x);
    EXPECT_EQ(x, expected);
  }
}

TEST(Floats, StepBackAndTellWhatIsNoNumber) {
  double x = 1;
  oStepDoubleDown(x);
  EXPECT_EQ(x, 0.99999999999999989);
  EXPECT_TRUE(IsQuietNaN(gQuietNaN) && IsQuietNaN(-gQuietNaN) && IsInfinity(-gPosInfinity));
  EXPECT_FALSE(IsQuietNaN(gPosInfinity) || IsInfinity(gQuietNaN));
}

TEST(Poll, LooksAtTheKeyboardOnCall31UnlessItIsQuiet) {
  static WaitingKey waiting;
  // Puts the poll calls back when the test ends, so the fakes do not reach other tests.
  const ScopedSet calls(gPollCalls);
  gPollCalls.takeEscape = [] { return waiting; };
  const auto poll = [](int times) {
    // Starting from zero makes the look fall on the 31st call: 30 calls miss a waiting Escape, 31
    // raise the break. Another key is only noted, and a dialog on screen keeps even 100 calls
    // quiet.
    gPollCount = 0;
    return oCatchError([&] {
      while (times-- > 0) oPollUserBreak();
    });
  };

  waiting = WaitingKey::Other;
  EXPECT_EQ(poll(31), Message::None);
  EXPECT_TRUE(gUserBreakSeen);
  waiting = WaitingKey::Escape;
  EXPECT_EQ(poll(30), Message::None);
  EXPECT_EQ(poll(31), Message::UserBreak);
  gPollCalls.dialogIsUp = [] { return true; };
  EXPECT_EQ(poll(100), Message::None);
}

TEST(Boxes, KeepTheirBaseline) {
  // The last two numbers are the heights above and below the baseline, here at 14. The inset takes
  // 3 from both, and 3 + 11 is still 14.
  BoxRect box{0, 0, 20, 20, 14, 6};
  InsetBoxRect(box, 2, 3);
  EXPECT_EQ(box, (BoxRect{2, 3, 18, 17, 11, 3}));
  MoveBoxRectToBaseline(box, 5, 100);
  EXPECT_EQ(box, (BoxRect{5, 89, 21, 103, 11, 3}));
  // The boxes only touch at 21, which counts as no overlap. The result is still written, as a box
  // of no width, and may be the same object as the input.
  EXPECT_FALSE(IntersectBoxRect(box, {21, 0, 30, 200}, box));
  EXPECT_EQ(box, (BoxRect{21, 89, 21, 103, 11, 3}));
}

TEST(Boxes, AreTrimmedAndTurned) {
  BoxRect box{0, 0, 100, 100};
  TrimBoxRectByBox(box, {50, 50, 60, 60}, {0, 80, 20, 90});
  EXPECT_EQ(box, (BoxRect{20, 0, 100, 80}));
  // A quarter turn takes (x, y) to (y, -x), so x from 20 to 100 becomes y from -100 to -20. The
  // second turn has to undo it.
  RotateBox(kQuarterTurn, box);
  EXPECT_EQ(box, (BoxRect{0, -100, 80, -20}));
  RotateBox(NormalizeAngle(kQuarterTurn, kHalfTurn), box);
  EXPECT_EQ(box, (BoxRect{20, 0, 100, 80}));

  BoxPoint outside{0, 999};
  ClampPointToBoxRect(box, outside);
  EXPECT_EQ(outside, (BoxPoint{20, 80}));
}

}  // namespace

#include <random>
#include <sstream>

#include "engine/terms/options.h"
#include "fixture.h"
#include "notebook/format/record_text.h"
#include "notebook/format/text_format.h"
#include "notebook/paste.h"
#include "portable/runtime/error.h"
#include "view/command_actions.h"
#include "view/highlight.h"
#include "view/refresh.h"
#include "view/typing/entry_commands.h"

namespace {

constexpr std::string_view kCharacters = "xyzab12.'?+-*/^_!=<:,;()|\\ o";
constexpr int kCodes[] = {
    0x4001, 0x4004, 0x4303, 0x4600, 0x4601, 0x4608, 0x4800, 0x4801, 0x4805, 0x4808, 0x4809, 0x480A,
    0x480B, 0x480C, 0x4810, 0x4811, 0x5222, 0x5330, 0x5401, 0x5561, 0x5600, 0x5601, 0x6111, 0x6113,
    0x6114, 0x6115, 0x6116, 0x6203, 0x6300, 0x6300, 0x6301, 0x6301, 0x6302, 0x6303, 0x6304, 0x6305,
    0x6306, 0x6310, 0x6310, 0x6311, 0x6312, 0x6313, 0x6602, 0x6602, 0x6602, 0x6602, 0x6603, 0x6631,
    0x6632, 0x6641, 0x6642, 0x6643, 0x6644, 0x6645, 0x7502, 0x7505, 0x750A, 0x750B, 0x750D, 0x750E};

class RandomTest : public ViewTest, public testing::WithParamInterface<int> {
 protected:
  std::string step() {
    const auto below = [&](int limit) {
      return std::uniform_int_distribution(0, limit - 1)(random_);
    };
    const BoxRect view = gCurrentFileView->bounds;
    const BoxPoint point{view.left + below(160), view.top + below(300)};
    const int what = below(10);
    if (what == 0) {
      driver_->answerPopup(0);
      Click(point, {.shift = below(3) == 0});
      return "click";
    }
    if (what == 1) {
      driver_->answerPopup(0);
      Drag(point, {point.x + below(60), point.y + below(20)});
      return "drag";
    }
    const int code =
        what < 6 ? kCharacters[below(kCharacters.size())] : kCodes[below(std::size(kCodes))];
    ExecuteCommand(code);
    return (std::ostringstream() << std::hex << code).str();
  }

  // A line for each term, so that a difference can be read.
  static std::string Boxes() {
    std::ostringstream lines;
    WalkTermTree(gCurrentNotebookRoot, [&](Term term) {
      const BoxRect box = BoxOf(term);
      lines << char(KindOf(term)) << ' ' << box.left << ' ' << box.top << ' ' << box.right << ' '
            << box.bottom << ' ' << box.ascent << '\n';
    });
    return lines.str();
  }

  // --gtest_random_seed gives other runs.
  std::mt19937 random_ = std::mt19937(GetParam() + 100 * GTEST_FLAG_GET(random_seed));
};

// Whatever is typed and clicked, what was brought up to date piece by piece equals what is made
// anew, and the notebook can be read back.
TEST_P(RandomTest, LayoutAndPixelsFollowEveryChange) {
  RegisterCommands(WorksOn::Notebook, {{Command::Copy, CopySelectionAsNotebookText},
                                       {Command::InsertIndex, [] { InsertIndex({}); }}});
  Open("~V (2 0) : x\n~V (5 0) : a\n~Aw : x = 2.5\n~C1 <3> : x^2 = [1, 2; 3, 4]\n%d\n^ _\n");
  std::string history;
  for (int i = 0; i < 300; ++i) {
    history += ' ' + step();
    const std::string boxes = Boxes();
    const std::vector<std::uint8_t> pixels = WindowPixels();
    RelayoutNotebook(gCurrentNotebook);
    ASSERT_EQ(boxes, Boxes()) << history;
    ASSERT_TRUE(pixels == WindowPixels()) << history;
  }
  StringStream out;
  WriteNotebookText(out, gCurrentFileView, *gCurrentNotebook, "");
  EXPECT_EQ(oCatchError([&] { ReadNotebook(out.text); }), Message::None) << out.text;
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomTest, testing::Range(0, 2));

}  // namespace

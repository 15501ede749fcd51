#include "boxes/style.h"

#include <gtest/gtest.h>

#include "boxes/box_calls.h"
#include "boxes/editor/font_rule.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/streams.h"

TEST(Style, SizesStepAlongTheLadder) {
  const struct {
    int size, steps, expected;
  } cases[] = {{12, 1, 14},
               {12, -1, 11},
               {13, 1, 14},
               {13, -1, 12},
               {12, 2, 16},
               {127, 1, 127},
               {7, -5, 6},
               {4, -1, 4},
               {kOpenSize, 2, kOpenSize + 2},
               {kOpenSize + 19, 5, kOpenSize + 20}};
  for (const auto& [size, steps, expected] : cases)
    EXPECT_EQ(ResolveStyle({.size = kOpenSize + steps}, {.size = size}).size, expected)
        << size << " by " << steps;
}

TEST(Style, OpenAttributesLeaveTheBaseAlone) {
  ExprStyle red{.font = "Arial", .size = 18, .colour = 0xE0, .colourUse = ColourUse::Own, .ink = 1};
  const ExprStyle bold = ResolveStyle(StyleOf(StandardStyle::Bold), red);
  EXPECT_EQ(CommonStyle(bold, red), red);
  red.bold = StyleSwitch::On;
  EXPECT_EQ(bold, red);
}

TEST(Style, ReadsItsStoredFormAndOpensWhatIsOutOfRange) {
  const std::string text = R"( "    " """""bP8Symbol)"
                           "\n"
                           R"(_%(   #%_####b"H)" +
                           std::string(40, 'n');
  oIMemoryStream in(text);
  EXPECT_EQ(ReadStyle(in), StyleOf(StandardStyle::UprightSymbol));
  EXPECT_EQ(ReadStyle(in), ExprStyle{.font = std::string(31, 'n')});
}

TEST(Style, TheFontRuleTakesOverTheDialogWithinLimits) {
  using Mode = FontRuleDialogRecord::SizeMode;
  static struct Case {
    Mode mode;
    const char* text;
    bool relative;
    int expected;
  } current;
  const ScopedSet rule(gFontRule);
  const ScopedSet dialog(gBoxCalls.runFontSizeStyleDialog, [](FontRuleDialogRecord& record) {
    record = {
        .family = "Arial", .keepFamily = false, .sizeMode = current.mode, .sizeText = current.text};
    return true;
  });
  for (const Case& each : {Case{Mode::Points, "99999999999", true, 127},
                           {Mode::Points, "1", false, 4},
                           {Mode::Points, "big", true, kOpenSize},
                           {Mode::StepsSmaller, "30", true, kOpenSize - 20},
                           {Mode::StepsLarger, "2", false, kOpenSize}}) {
    current = each;
    ASSERT_TRUE(AskFontChangeRule(each.relative, ""));
    EXPECT_EQ(gFontRule, (ExprStyle{.font = "Arial", .size = each.expected})) << each.text;
  }
}

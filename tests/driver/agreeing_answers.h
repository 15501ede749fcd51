// A person who says Continue, OK or Yes to everything, and chooses nothing.
#pragma once

#include "platform/testing/testing.h"

class AgreeingAnswers : public platform::testing::Answerer {
 public:
  platform::Answer button(const platform::MessageBox& box) override {
    using enum platform::BoxButtons;
    return box.buttons == Ok || box.buttons == OkCancel ? platform::Answer::Ok
                                                        : platform::Answer::Yes;
  }
  std::optional<std::string> file() override { refuse("a file"); }
  std::optional<std::string> pdfFile() override { refuse("a file"); }
  std::optional<platform::Rgb> color() override { refuse("a colour"); }
  int popup(const platform::Menu&) override { refuse("a popup"); }

  // OK, or else what Return presses, or else the first button.
  void actIn(platform::Dialog& dialog) override {
    using platform::testing::Driver;
    const std::vector<int> buttons = Driver::controlsOf(dialog, platform::ControlKind::Button);
    rounds_ = dialog.id() == lastDialog_ ? rounds_ + 1 : 0;
    lastDialog_ = dialog.id();
    if (buttons.empty() || rounds_ > kMostRounds) refuse("dialog " + std::to_string(dialog.id()));
    const int byReturn = dialog.defaultButton() ? dialog.defaultButton() : buttons[0];
    Driver::press(dialog, dialog.enabled(platform::kOkButton) ? platform::kOkButton : byReturn);
  }

 private:
  // A dialog that comes back so often refuses its answer.
  static constexpr int kMostRounds = 100;

  [[noreturn]] static void refuse(const std::string& question) {
    throw platform::testing::Unanswered("agreeing is no answer to " + question);
  }

  int lastDialog_ = 0;
  int rounds_ = 0;
};

#include "boxes/editor/font_rule.h"

#include <algorithm>
#include <cstdlib>

#include "boxes/box_calls.h"
#include "portable/ui/dialogs/dialog.h"

ExprStyle gFontRule;

namespace {

using SizeMode = FontRuleDialogRecord::SizeMode;

constexpr int kHeadingLabel = 1639;
constexpr int kSizeField = 1646;

std::string gHeading;

FontRuleDialogRecord RecordOfRule(const ExprStyle& rule) {
  const bool keepFamily = rule.font == kOpenFont;
  const int steps = rule.size - kOpenSize;
  return {.family = keepFamily ? "" : rule.font,
          .keepFamily = keepFamily,
          .sizeMode = rule.hasAbsoluteSize() ? SizeMode::Points
                      : steps < 0            ? SizeMode::StepsSmaller
                                             : SizeMode::StepsLarger,
          .sizeText = std::to_string(rule.hasAbsoluteSize() ? rule.size : std::abs(steps)),
          .bold = rule.bold,
          .italic = rule.italic,
          .underline = rule.underline,
          .squeeze = rule.squeeze};
}

int SizeInRecord(const FontRuleDialogRecord& record, bool relativeSizes) {
  char* end = nullptr;
  const long number = std::strtol(record.sizeText.c_str(), &end, 10);
  const auto within = [&](int least, int most) {
    return static_cast<int>(std::clamp<long>(number, least, most));
  };
  if (end == record.sizeText.c_str()) return kOpenSize;
  if (record.sizeMode == SizeMode::Points) return within(kMinPoints, kMaxPoints);
  const int steps = relativeSizes ? within(0, kMaxSizeSteps) : 0;
  return record.sizeMode == SizeMode::StepsLarger ? kOpenSize + steps : kOpenSize - steps;
}

}  // namespace

bool AskFontChangeRule(bool relativeSizes, const std::string& heading) {
  gHeading = heading;
  FontRuleDialogRecord record = RecordOfRule(gFontRule);
  if (!gBoxCalls.runFontSizeStyleDialog(record)) return false;
  const bool keepFamily = record.keepFamily || record.family.empty();
  gFontRule.font = keepFamily ? kOpenFont : record.family.substr(0, kMaxFontNameLength);
  gFontRule.size = SizeInRecord(record, relativeSizes);
  gFontRule.bold = record.bold;
  gFontRule.italic = record.italic;
  gFontRule.underline = record.underline;
  gFontRule.squeeze = record.squeeze;
  return true;
}

void ClearStyleDialogSize() {
  oSetDlgEditSel(kSizeField, 0, static_cast<int>(oGetDlgText(kSizeField).size()));
  oSetDlgText(kHeadingLabel, gHeading);
}

// The font change rule: a mostly open style that the user sets in a dialog.
#pragma once

#include <string>

#include "boxes/style.h"

extern ExprStyle gFontRule;

// The rule as the dialog shows and edits it.
struct FontRuleDialogRecord {
  enum class SizeMode { Points, StepsSmaller, StepsLarger };

  std::string family;  // empty when none is chosen
  bool keepFamily = true;
  SizeMode sizeMode = SizeMode::StepsLarger;
  std::string sizeText;
  StyleSwitch bold = StyleSwitch::Inherit;
  StyleSlant italic = StyleSlant::Inherit;
  StyleSwitch underline = StyleSwitch::Inherit;
  StyleSwitch squeeze = StyleSwitch::Inherit;
};

// Lets the user edit gFontRule; false on Cancel. Steps of size count only with `relativeSizes`.
bool AskFontChangeRule(bool relativeSizes, const std::string& heading);
// For the dialog as it opens: selects the size field and shows the heading.
void ClearStyleDialogSize();

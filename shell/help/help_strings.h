// The texts of resources/strings/help.txt.
#pragma once

// Names the help texts by resource id, counting up from 940, so order matters.
enum class HelpString {
  Motto = 940,
  StarterLibrary,
  Thanks,
  ThanksToolkit,
  ThanksMathFont,
  ThanksTextFonts,
  ThanksToAll,
  PlugIn,
  ExpressionEditor,
  QuickReference,
  QuickReferenceNote,
};

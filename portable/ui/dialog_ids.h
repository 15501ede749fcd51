// The dialogs of resources/dialogs/.
#pragma once

// The numbers find the resources: oLoadDialog() looks for ChooseName under names that begin with
// dialogs/4110- and takes the first.
enum class DialogId : int {
  RenameToolbar = 4098,
  Printing = 4099,
  SurfTheWeb = 4101,
  FontChangeRule = 4103,
  DeclareName = 4105,
  DeclareNameOneMeaning = 4106,
  DeclareNameTwoMeanings = 4107,
  DeclareNameThreeMeanings = 4108,
  MustIntroduceName = 4109,
  ChooseName = 4110,
  NotebookFont = 4121,
  KeystrokePrefs = 4134,
  Welcome = 4306,
};

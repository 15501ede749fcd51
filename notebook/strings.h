// The texts of this room that are no messages.
#pragma once

#include "portable/runtime/resources.h"

// Gives the resource numbers by which code such as CutLinksTo loads its texts through
// oLoadResString, so each value must match the text stored under it.
enum class NotebookString {
  AreCommasDecimal = 136,
  WasResult = 365,
  ChooseNotebook = 555,
  Line = 910,
  Untitled = 911,
  SaveAs = 912,
  OldestReader = 913,
  LockCaption = 914,
  ChangePasswordCaption = 915,
  UnlockCaption = 916,
  NotAutoSaved = 917,
  CountsInGraph = 919,
  NoLongerFollows = 920,
  CalculatedElsewhere = 921,
  PastedNoLongerFollows = 922,
  CountsInSolved = 924,
  CountsInCase = 933,
};

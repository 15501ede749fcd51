// The shell's own items of resources/menus/main.txt, and the menus that the program addresses.
#pragma once

namespace MenuNumber {
// An id divided by 256 gives one of these numbers: Undo is 513, which is menu 2, place 1.
enum : int { Edit = 2, Compute = 16 };
}

// An item's id is its menu's number times 256 plus its place there.
namespace MenuCommand {
enum : int {
  // Menu 1, place 3: 1 * 256 + 3 = 259. Because an id holds its item's place, an item that moves
  // in the menu needs a new number here. Places without a name still count, so 261 is followed by
  // 263.
  NewNotebook = 259,
  OpenNotebook = 260,
  CloseNotebook = 261,
  Save = 263,
  SaveAs = 264,
  AutoSave = 266,
  Revert = 267,
  PrinterSetup = 269,
  Print = 270,
  PrintingPrefs = 271,
  Exit = 273,

  Undo = 513,
  Cut = 515,
  Copy = 516,
  Paste = 520,
  Clear = 521,
  CommentFont = 525,
  SelectIn = 769,
  SelectOut = 770,
  SelectNext = 771,
  SelectExpression = 772,
  SelectProposition = 773,
  Plain = 1025,
  Bold = 1027,
  Italic = 1028,
  Underline = 1029,
  // Menu 5 from place 1 to place 18: 5 * 256 + 1 = 1281 and 5 * 256 + 18 = 1298. The back colours
  // are spaced alike in menu 6.
  FirstTextColour = 1281,
  OtherTextColour = 1298,
  FirstBackColour = 1537,
  OtherBackColour = 1554,
  Fortranish = 1793,
  Keystrokes = 1794,
  RippleChanges = 1795,
  CopyNumbersRounded = 1796,
  UseGlyfon = 1797,

  Clarify = 2049,
  ShowRulers = 2058,
  NotebookInfo = 2062,
  FirstPrecision = 2817,
  PageBreak = 3073,
  MathsFont = 3075,
  CommentPrefs = 3076,
  IndentLeft = 3078,
  IndentRight = 3079,
  Expose = 3080,
  ExposeAll = 3081,
  Collapse = 3082,
  CollapseAll = 3083,
  NewAssumption = 3329,
  NewComment = 3330,
  NewDeclaration = 3331,
  CaseTheory = 3332,
  NewRule = 3333,
  NewIndependence = 3334,
  RandomNumber = 3338,
  FirstIconMode = 3585,
  LockProposition = 3841,
  LockNotebook = 3842,
  ChangePassword = 3843,
  UnlockNotebook = 3844,
};
}  // namespace MenuCommand

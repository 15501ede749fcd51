// The places of the strings in a catalog's table of templates.
#pragma once

namespace TemplateCode {
enum : int {
  BarFraction = 0,
  OneLineFraction = 1,
  SmallFraction = 2,
  FractionWithoutBar = 3,
  SlantedFraction = 4,
  SquareRoot = 5,
  Root = 6,

  WithOperand = 8,
  UnderAndOver = 9,
  LeftScripts = 10,
  Superscript = 11,
  BothScripts = 12,
  Subscript = 13,

  IntegralWithLowerLimit = 21,
  StackedIntegralWithoutLimits = 22,
  IntegralWithoutLimits = 23,
  StackedIntegral = 24,  // then the closed one
  Integral = 26,         // open and closed, for one, two and three signs

  ThinSpace = 32,
  DotsRising = 33,
  DotsFalling = 34,
  DotsAcross = 35,
  DotsDown = 36,
  ScriptEll = 37,
  HBar = 38,

  MarkAbove = 63,  // and its kind
  MarkBelow = 79,

  OtherFont = 96,
  FirstFont = 98,
  SecondFont = 99,
  MoreBold = 104,  // each followed by its opposite
  MoreItalic = 106,
  MoreUnderline = 108,

  RowStart = 112,
  RowEnd = 113,
  ParagraphStart = 114,
  ParagraphEnd = 115,
  CodeLineBreak = 119,
  MatrixStart = 120,
  BetweenCells = 121,
  BetweenRows = 122,
  MatrixEnd = 123,
  WholeText = 127,

  LeftDelimiter = 128,  // and its kind
  RightDelimiter = 144,
  FixedHeightOffset = 32,  // from those two
};
}

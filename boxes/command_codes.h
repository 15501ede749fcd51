#pragma once

// The internal command codes: what keys, menu items and palette cells hand to `ExecuteCommand`.
// They are plain ints, since a character is a code too and several families carry an argument in
// their low byte. Notebook files and derivation steps store them, so the values are fixed.
namespace Command {

enum : int {
  None = 0,

  // Families: the low byte is the argument.
  Key = 0x0F00,              // the character, as the key table sends it
  StyledCharacter = 0x1000,  // up to 0x3FFF: + 0x100 x style
  SymbolCharacter = 0x1200,  // a byte of the symbol font
  OperatorKey = 0x4700,      // the operator character
  KeypadCell = 0x4900,
  Raised = 0x4A00,  // the digit, sign or letter of a superscript character
  PaletteItem = 0x5000,
  Matrix = 0x5200,        // rows x 16 + columns
  Wildcard = 0x5500,      // its letter
  DeclaredName = 0x5600,  // its number among the notebook's declarations
  Style = 0x6000,
  Colour = 0x6700,  // 3-3-2
  Popup = 0x6800,
  Label = 0x6900,
  PopupTitle = 0x6A00,
  Compute = 0x7000,  // the derivation code

  // Templates.
  Parentheses = 0x4001,
  AbsoluteValue = 0x4004,
  Power = 0x4202,
  Subscript = 0x4203,
  Root = 0x4303,
  SquareRoot = 0x4304,
  DefiniteIntegral = 0x4600,
  DoubleIntegral = 0x4601,
  TripleIntegral = 0x4602,
  EvaluateAt = 0x4608,
  Factorial = 0x4721,
  Multiply = 0x472A,
  Add = 0x472B,
  Divide = 0x472F,
  Less = 0x473C,
  Equal = 0x473D,
  Greater = 0x473E,
  Integral = 0x4800,
  Piecewise = 0x4801,
  GreaterOrEqual = 0x4802,
  NotEqual = 0x4803,
  LessOrEqual = 0x4804,
  CrossProduct = 0x4805,
  DotProduct = 0x4806,
  Transpose = 0x4808,
  PartialDerivative = 0x4809,
  Summation = 0x480A,
  IteratedProduct = 0x480B,
  Negate = 0x480C,
  Subtract = 0x480D,
  Limit = 0x480E,
  Range = 0x4810,
  LimitFromAbove = 0x4811,
  LimitFromBelow = 0x4812,
  Derivative = 0x4814,
  BareIntegral = 0x4815,
  BareDefiniteIntegral = 0x4816,
  HBar = 0x5321,
  ScriptL = 0x5322,
  EmptySet = 0x5323,
  CircledPlus = 0x5324,
  Perpendicular = 0x5325,
  CircledTimes = 0x5326,
  Therefore = 0x5327,
  ExponentMark = 0x5330,
  InsertIndex = 0x5401,

  // Editing.
  StylePlain = 0x6003,
  StyleBold = 0x6004,
  StyleItalic = 0x6005,
  StyleUnderline = 0x600C,
  DeleteKey = 0x6106,
  Undo = 0x6111,
  Cut = 0x6113,
  Copy = 0x6114,
  Paste = 0x6115,
  Clear = 0x6116,
  CopyAsPicture = 0x6124,
  CopyAsExpressionCode = 0x6125,
  ToggleRulers = 0x6203,
  ToggleAutoSimplify = 0x6208,
  ToggleAutoCasing = 0x6209,
  CommentFont = 0x6400,
  DeleteBack = 0x6602,
  NewMatrixRow = 0x6603,

  // Selecting.
  SelectIn = 0x6300,
  SelectOut = 0x6301,
  SelectProposition = 0x6302,
  SelectFirst = 0x6303,
  SelectNext = 0x6304,
  SelectLast = 0x6305,
  SelectExpression = 0x6306,
  CaretLeft = 0x6310,
  CaretRight = 0x6311,
  CaretUp = 0x6312,
  CaretDown = 0x6313,
  CaretHome = 0x6314,
  CaretEnd = 0x6315,

  // Statements.
  IndentLeft = 0x6631,
  IndentRight = 0x6632,
  NewAssumption = 0x6641,
  NewComment = 0x6642,
  NewIndependence = 0x6643,
  NewRule = 0x6644,
  NewDeclaration = 0x6645,
  Clarify = 0x7502,
  CaseTheory = 0x7505,
  GetInfo = 0x7507,
  Expose = 0x750A,
  Collapse = 0x750B,
  MakeWorking = 0x750D,
  LockProposition = 0x750E,
  GenerateTable = 0x7520,
  RecomputeNow = 0x7522,

  // The Compute menu.
  Simplify = 0x7001,
  Expand = 0x7002,
  Transform = 0x7003,
  Calculate = 0x7004,
  MiniExpand = 0x7005,
  Collect = 0x7006,
  Factor = 0x7007,
  Isolate = 0x7009,
  MoveOver = 0x700A,
  Commute = 0x700B,
  Taylor = 0x700C,
  Apply = 0x700D,
  UnCalculate = 0x700E,
  IntegrateByParts = 0x700F,
  Substitute = 0x7010,
  IntegrateByPartsAlias = 0x7011,
  IntegrateBySubstitution = 0x702E,
  RandomNumber = 0x8000,
  Round = 0x8001,
  RoundUp = 0x8002,
  RoundDown = 0x8003,
  RealPart = 0x8004,
  ImaginaryPart = 0x8005,
  Conjugate = 0x8006,
  NewtonSeed = 0x8007,

  // Graphs.
  GraphCurve = 0x7400,
  GraphSurface = 0x7401,
  GraphScatter = 0x7402,
  GraphContour = 0x7403,
  GraphSpherical = 0x7406,
  GraphCylindrical = 0x7407,
  GraphParametric = 0x7408,
  GraphSpaceCurve = 0x7409,
  GraphImplicit = 0x740A,
  GraphVectorField = 0x740B,
  GraphPolar = 0x740D,
  GraphScatter3D = 0x740E,
  GraphVectorField3D = 0x740F,
  GraphScatterPolar = 0x7410,
  AddCurve = 0x7441,
  AddSurface = 0x7442,
  AddContour = 0x7443,
  AddImplicit = 0x7444,
  AddScatter = 0x7445,
  AddVectorField = 0x7446,
  AddAxes = 0x7447,
  AddGrid = 0x7448,
  AddTitle = 0x7449,
  StartAnimating = 0x7461,
  StopAnimating = 0x7462,
  RedrawNow = 0x7481,

  // Files.
  NewNotebook = 0x7560,
  OpenNotebook = 0x7561,
  CloseNotebook = 0x7562,
  Save = 0x7563,
  Print = 0x7564,
  Exit = 0x7565,
  StarterLibrary = 0x7566,
  Revert = 0x7567,
  SaveAs = 0x7568,
  SaveAsPlugIn = 0x7569,
};

constexpr int FamilyOf(int code) { return code & 0xFF00; }
constexpr int ArgumentOf(int code) { return code & 0xFF; }

// True for a plain character and for one that carries a style.
constexpr bool IsCharacter(int code) {
  return (code >= ' ' && code <= 0xFF) || (code >= StyledCharacter && code < 4 * StyledCharacter);
}

// True for the codes that put something into a formula.
constexpr bool Types(int code) {
  const bool isTemplate = code >= Parentheses && FamilyOf(code) <= DeclaredName;
  return IsCharacter(code) || code == RandomNumber || (isTemplate && code != InsertIndex);
}

}  // namespace Command

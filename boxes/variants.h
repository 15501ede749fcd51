// The meanings of a template's variant number and of a pseudo character. All values are stored in
// files.
#pragma once

enum class PseudoKind : char {
  Space = 's',
  ThinSpace = 't',
  Tab = 'T',
  ScriptEll = 'l',
  HBar = 'h',
  DotsAcross = '-',
  DotsDown = '|',
  DotsRising = '/',
  DotsFalling = '\\'
};

enum class Delimiter {
  None = 0,
  Round = 1,
  Curly = 2,
  Bar = 3,
  DoubleBar = 4,
  Floor = 5,
  Ceiling = 6,
  Square = 7,
  ReversedSquare = 9,
  DoubleSquare = 10
};

struct FenceVariant {
  static constexpr int kKinds = 16;
  static constexpr int kFixedHeight = 256;

  static constexpr int Of(Delimiter left, Delimiter right) {
    return static_cast<int>(left) * kKinds + static_cast<int>(right);
  }
  static constexpr int Of(Delimiter both) { return Of(both, both); }
  static constexpr Delimiter Left(int variant) { return Delimiter(variant / kKinds % kKinds); }
  static constexpr Delimiter Right(int variant) { return Delimiter(variant % kKinds); }
};

struct FractionVariant {
  static constexpr int kBar = 1;
  static constexpr int kSmall = 2;
  static constexpr int kSlanted = 5;
  static constexpr int kOneLine = 6;
  static constexpr int kNoBar = 7;
};

enum class MarkKind {
  None,
  Dot,
  TwoDots,
  Tilde,
  ArrowRight,
  ArrowBoth,
  Bar,
  Hat,
  Arc,
  ThreeDots,
  ArrowLeft,
  DoubleBar
};

struct MarkVariant {
  static constexpr int kFirst = 16;
  static constexpr int kBelow = 32;

  static constexpr int Of(MarkKind kind) { return kFirst + static_cast<int>(kind); }
  static constexpr MarkKind KindOf(int variant) { return MarkKind(variant % kFirst); }
};

struct IntegralVariant {
  static constexpr int kFurtherSigns = 3;  // a mask; 0 to 2
  static constexpr int kLowerOnly = 8;
  static constexpr int kStackedLimits = 16;
  static constexpr int kClosed = 32;
  static constexpr int kNoLimits = 128;
};

struct ScriptVariant {
  static constexpr int kLeft = 1;
  static constexpr int kUnderOver = 2;
  static constexpr int kOperand = 4;
  static constexpr int kNoRight = 8;

  static constexpr int kOperator = kUnderOver | kNoRight;
  static constexpr int kOperatorWithOperand = kOperator | kOperand;
};

// Where the parts of a scripts box stand among its slots; -1 for those that it lacks.
struct ScriptSlots {
  ScriptSlots(int variant, int slotCount);

  int operand = -1, base = -1;
  int subscript = -1, superscript = -1;
  int lower = -1, upper = -1;
  int leftSubscript = -1, leftSuperscript = -1;
  int count = 0;
};

// Characters of the symbol font.
enum class SymbolChar : unsigned char {
  Plus = '+',
  Minus = '-',
  Less = '<',
  Equal = '=',
  Greater = '>',
  Therefore = 0x5C,
  Perpendicular = 0x5E,
  LessOrEqual = 0xA3,
  Infinity = 0xA5,
  Arrow = 0xAE,
  GreaterOrEqual = 0xB3,
  Cross = 0xB4,
  RoundD = 0xB6,
  NotEqual = 0xB9,
  Ellipsis = 0xBC,
  CircledTimes = 0xC4,
  CircledPlus = 0xC5,
  EmptySet = 0xC6,
  Product = 0xD5,
  Dot = 0xD7,
  Sum = 0xE5
};

// The kinds of term nodes, what is known of each kind, and tables that dispatch by kind.
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <string_view>

// Upper-case letters are the statements of a notebook; all else is mathematics.
enum class Kind : char {
  Integer = 'i',  // never negative
  Real = 'r',     // never negative
  Numeral = 'n',  // a number's text, as typed
  Name = '\'',    // a name not yet bound to a declaration
  DeclaredName = 'v',
  Wildcard = '`',
  Placeholder = '?',

  Sum = '+',
  Product = '*',
  Negation = '-',
  Quotient = '/',
  Power = '^',
  SquareRoot = '%',
  Root = '$',  // radicand, index
  Factorial = '!',
  AbsoluteValue = '|',
  Parentheses = '(',
  Subscript = '_',
  Application = ';',  // function, argument
  Range = ':',
  List = ',',
  Matrix = 'm',       // elements row by row
  Conditional = '{',  // over a matrix whose rows are value, condition
  Adjoint = 'a',
  CrossProduct = 'c',
  DotProduct = 'd',

  Equal = '=',
  Less = '<',
  Greater = '>',
  LessOrEqual = '[',
  GreaterOrEqual = ']',
  NotEqual = '\\',

  Derivative = 'p',       // variable [, operand]; as a factor it acts on the factors after it
  Summation = 's',        // variable, lower, upper; acts on the factors after it
  IteratedProduct = 'x',  // body, variable, lower, upper
  Integral = 'j',         // integrand with its differential [, lower, upper]
  Limit = 'l',            // variable, value approached, expression
  EvaluateAt = ')',       // expression, variable = lower [, variable = upper]

  Assumption = 'A',
  PageBreak = 'B',
  Conclusion = 'C',
  SurfacePlot = 'D',
  VectorFieldPlot = 'F',
  Graph2D = 'G',
  Rule = 'H',
  Independence = 'I',
  CurvePlot = 'L',
  MainTheory = 'M',
  Table = 'N',
  ContourPlot = 'O',
  Picture = 'P',
  Comment = 'Q',
  GridPlot = 'R',
  ScatterPlot = 'S',
  CaseTheory = 'T',
  Declaration = 'V',
  AxisPlot = 'X',
  TagPlot = 'Y',
  Graph3D = 'Z',
};

// Families of kinds, for KindTable::with.
inline constexpr std::string_view kLeafKinds = "'?`inrv";
inline constexpr std::string_view kNumberKinds = "inr";
inline constexpr std::string_view kRelationKinds = "=<>[]\\";
inline constexpr std::string_view kPlotKinds = "DFLORSXY";
inline constexpr std::string_view kGraphKinds = "GZ";
inline constexpr std::string_view kTheoryKinds = "GMTZ";
inline constexpr std::string_view kStatementKinds = "ABCDFGHILMNOPQRSTVXYZ";

// One entry for each kind:
//   constexpr auto kTable = KindTable<Term (*)(Term)>(Unchanged)
//                               .with(Kind::Power, OfPower)
//                               .with({Kind::Sum, Kind::Product}, OfRow)
//                               .with(kRelationKinds, OfRelation);
//   kTable[KindOf(term)](term);
template <class Entry>
class KindTable {
 public:
  constexpr explicit KindTable(Entry rest) { entries_.fill(rest); }

  constexpr KindTable with(Kind kind, Entry entry) const { return with({kind}, entry); }
  constexpr KindTable with(std::initializer_list<Kind> kinds, Entry entry) const {
    KindTable table = *this;
    for (Kind kind : kinds) table.entries_[placeOf(kind)] = entry;
    return table;
  }
  constexpr KindTable with(std::string_view characters, Entry entry) const {
    KindTable table = *this;
    for (char character : characters) table.entries_[placeOf(Kind{character})] = entry;
    return table;
  }

  constexpr const Entry& operator[](Kind kind) const { return entries_[placeOf(kind)]; }

 private:
  static constexpr std::size_t placeOf(Kind kind) { return static_cast<char>(kind) - ' '; }

  std::array<Entry, '~' - ' ' + 1> entries_{};
};

enum class KindShape : std::uint8_t { None, Leaf, Unary, Binary, ThreeOperand, Nary };

inline constexpr auto kKindClassTable = KindTable<KindShape>(KindShape::None)
                                            .with(kLeafKinds, KindShape::Leaf)
                                            .with("!%(-ajp{|", KindShape::Unary)
                                            .with("/:;^_cd", KindShape::Binary)
                                            .with(kRelationKinds, KindShape::Binary)
                                            .with(")lsx", KindShape::ThreeOperand)
                                            .with("+*", KindShape::Nary);

struct KindFlag {
  enum : std::uint8_t {
    Number = 0x01,
    Relation = 0x02,
    Text = 0x08,
    Row = 0x10,  // the children stand side by side
    PictureCached = 0x40,
  };
};

inline constexpr auto kKindFlagTable =
    KindTable<std::uint8_t>(0)
        .with("ir", KindFlag::Number)
        .with("n", KindFlag::Number | KindFlag::Text)
        .with("'`", KindFlag::Text)
        .with("*+,:;_", KindFlag::Row)
        .with(kRelationKinds, KindFlag::Relation | KindFlag::Row)
        .with("ACHINPV", KindFlag::Row | KindFlag::PictureCached)
        .with(kPlotKinds, KindFlag::Row | KindFlag::PictureCached)
        .with(kGraphKinds, KindFlag::PictureCached);

// The first slot that holds a term; the slots before it are payload.
inline constexpr auto kFirstBodyChildTable = KindTable<std::uint8_t>(0)
                                                 .with(kPlotKinds, 1)
                                                 .with(Kind::CaseTheory, 1)
                                                 .with(Kind::MainTheory, 2)
                                                 .with(Kind::Graph2D, 71)
                                                 .with(Kind::Graph3D, 96);

constexpr bool IsUnaryKind(Kind kind) { return kKindClassTable[kind] == KindShape::Unary; }
// Whether a character from outside names a kind.
bool IsKindCharacter(char character);

// How many operands typing gives a new operator of the kind; -1 when it is no operator.
int KindOperandCount(Kind kind);

// How strongly the kind binds its operands.
int KindPrecedence(Kind kind);
inline constexpr int kLeafPrecedence = 100;
inline constexpr int kNeverBracketed = 255;
// Set, with ScopedSet, while a file is read in which dot and cross products bind above quotients.
inline bool gOldPrecedence = false;

// The string that names the kind to a person; 0 when it has none.
int KindNameId(Kind kind);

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

// Kinds are printable characters, and each has its place in a set or a table.
inline constexpr std::size_t kKindPlaces = '~' - ' ' + 1;
constexpr std::size_t PlaceOfKind(Kind kind) { return static_cast<char>(kind) - ' '; }

class KindSet {
 public:
  constexpr KindSet(std::initializer_list<Kind> kinds) {
    for (Kind kind : kinds) members_[PlaceOfKind(kind)] = true;
  }

  constexpr bool contains(Kind kind) const { return members_[PlaceOfKind(kind)]; }
  constexpr KindSet operator|(KindSet other) const {
    for (std::size_t place = 0; place < kKindPlaces; ++place)
      other.members_[place] |= members_[place];
    return other;
  }

 private:
  template <class Entry>
  friend class KindTable;

  std::array<bool, kKindPlaces> members_{};
};

inline constexpr KindSet kArithmeticKinds = {
    Kind::Sum,        Kind::Product, Kind::Negation,  Kind::Quotient,      Kind::Power,
    Kind::SquareRoot, Kind::Root,    Kind::Factorial, Kind::AbsoluteValue, Kind::Parentheses};
inline constexpr KindSet kLeafKinds = {Kind::Integer,    Kind::Real,         Kind::Numeral,
                                       Kind::Name,       Kind::DeclaredName, Kind::Wildcard,
                                       Kind::Placeholder};
inline constexpr KindSet kNumberKinds = {Kind::Integer, Kind::Real, Kind::Numeral};
inline constexpr KindSet kRelationKinds = {Kind::Equal,       Kind::Less,           Kind::Greater,
                                           Kind::LessOrEqual, Kind::GreaterOrEqual, Kind::NotEqual};
inline constexpr KindSet kPlotKinds = {Kind::SurfacePlot, Kind::VectorFieldPlot, Kind::CurvePlot,
                                       Kind::ContourPlot, Kind::GridPlot,        Kind::ScatterPlot,
                                       Kind::AxisPlot,    Kind::TagPlot};
inline constexpr KindSet kGraphKinds = {Kind::Graph2D, Kind::Graph3D};
inline constexpr KindSet kTheoryKinds = {Kind::Graph2D, Kind::MainTheory, Kind::CaseTheory,
                                         Kind::Graph3D};
inline constexpr KindSet kStatementKinds =
    kPlotKinds | kTheoryKinds | KindSet{Kind::Assumption, Kind::PageBreak,    Kind::Conclusion,
                                        Kind::Rule,       Kind::Independence, Kind::Table,
                                        Kind::Picture,    Kind::Comment,      Kind::Declaration};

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

  constexpr KindTable with(Kind kind, Entry entry) const { return with(KindSet{kind}, entry); }
  constexpr KindTable with(const KindSet& kinds, Entry entry) const {
    KindTable table = *this;
    for (std::size_t place = 0; place < kKindPlaces; ++place)
      if (kinds.members_[place]) table.entries_[place] = entry;
    return table;
  }

  constexpr const Entry& operator[](Kind kind) const { return entries_[PlaceOfKind(kind)]; }

 private:
  std::array<Entry, kKindPlaces> entries_{};
};

enum class KindShape : std::uint8_t { None, Leaf, Unary, Binary, ThreeOperand, Nary };

inline constexpr auto kKindClassTable =
    KindTable<KindShape>(KindShape::None)
        .with(kLeafKinds, KindShape::Leaf)
        .with(
            {Kind::Negation, Kind::SquareRoot, Kind::Factorial, Kind::AbsoluteValue,
             Kind::Parentheses, Kind::Conditional, Kind::Adjoint, Kind::Derivative, Kind::Integral},
            KindShape::Unary)
        .with({Kind::Quotient, Kind::Power, Kind::Subscript, Kind::Application, Kind::Range,
               Kind::CrossProduct, Kind::DotProduct},
              KindShape::Binary)
        .with(kRelationKinds, KindShape::Binary)
        .with({Kind::Summation, Kind::IteratedProduct, Kind::Limit, Kind::EvaluateAt},
              KindShape::ThreeOperand)
        .with({Kind::Sum, Kind::Product}, KindShape::Nary);

struct KindFlag {
  enum : std::uint8_t {
    Number = 0x01,
    Relation = 0x02,
    Text = 0x08,
    PictureCached = 0x40,
  };
};

inline constexpr auto kKindFlagTable =
    KindTable<std::uint8_t>(0)
        .with({Kind::Integer, Kind::Real}, KindFlag::Number)
        .with(Kind::Numeral, KindFlag::Number | KindFlag::Text)
        .with({Kind::Name, Kind::Wildcard}, KindFlag::Text)
        .with(kRelationKinds, KindFlag::Relation)
        .with({Kind::Assumption, Kind::Conclusion, Kind::Rule, Kind::Independence, Kind::Table,
               Kind::Picture, Kind::Declaration},
              KindFlag::PictureCached)
        .with(kPlotKinds, KindFlag::PictureCached)
        .with(kGraphKinds, KindFlag::PictureCached);

// The first slot that holds a term; the slots before it are payload.
inline constexpr auto kFirstBodyChildTable = KindTable<std::uint8_t>(0)
                                                 .with(kPlotKinds, 1)
                                                 .with(Kind::CaseTheory, 1)
                                                 .with(Kind::MainTheory, 2)
                                                 .with(Kind::Graph2D, 71)
                                                 .with(Kind::Graph3D, 96);

// Whether a character from outside names a kind.
bool IsKindCharacter(char character);

// How many operands typing gives a new operator of the kind; -1 when it is no operator.
int KindOperandCount(Kind kind);  // not called yet

// How strongly the kind binds its operands.
int KindPrecedence(Kind kind);
inline constexpr int kLeafPrecedence = 100;
inline constexpr int kNeverBracketed = 255;
// Set, with ScopedSet, while a file is read in which dot and cross products bind above quotients.
inline bool gOldPrecedence = false;

// The string that names the kind to a person; 0 when it has none.
int KindNameId(Kind kind);

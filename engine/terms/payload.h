// What a node holds besides its children. Only this header knows which slot holds what; the
// references that it returns are good until the node grows.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

#include "engine/terms/predefined.h"
#include "engine/terms/term.h"
#include "portable/runtime/message.h"

class Notebook;
class ExprPicture;
struct CommentRecord;
struct DerivationChain;
struct VarTable;

// The bytes from a slot on, seen as a T. For the accessors below and for records that another
// room keeps in a node.
template <class T>
T& PayloadAt(Term term, int slot) {
  static_assert(std::is_trivially_copyable_v<T> && alignof(T) <= alignof(Slot));
  return *reinterpret_cast<T*>(Slots(term) + slot);
}

// ---- Leaves

inline std::int32_t& IntegerValue(Term integer) { return PayloadAt<std::int32_t>(integer, 0); }
inline double& RealValue(Term real) { return PayloadAt<double>(real, 0); }
inline char& WildcardLetter(Term wildcard) { return PayloadAt<char>(wildcard, 0); }
inline Term& DeclarationOf(Term declaredName) { return PayloadAt<Term>(declaredName, 0); }

inline constexpr std::size_t kMaxLeafText = 31;
// Of a Name, Numeral or Wildcard; ends in a NUL.
inline std::string_view LeafText(Term leaf) { return &PayloadAt<char>(leaf, 0); }
// Of a Name or Numeral; a longer text is cut.
void SetLeafText(Term leaf, std::string_view text);
// Turns a leaf, in place, into a Name or Numeral with the text.
void RetypeTermAsText(Kind kind, Term leaf, std::string_view text);

// Of an Integer or Real: how it was typed, where its value doesn't tell, as in 1.50.
std::string_view TypedText(Term number);
void SetTypedText(Term number, std::string_view text);

// ---- Operators with a word after their children

struct MatrixDims {
  int rows;
  int columns;
  bool operator==(const MatrixDims&) const = default;
};
inline MatrixDims GetMatrixDims(Term matrix) {
  return PayloadAt<MatrixDims>(matrix, ChildCount(matrix));
}
// For a change of shape that keeps the number of elements.
inline void SetMatrixDims(Term matrix, MatrixDims dims) {
  PayloadAt<MatrixDims>(matrix, ChildCount(matrix)) = dims;
}
inline Term MatrixElement(Term matrix, int row, int column) {
  return Child(matrix, row * GetMatrixDims(matrix).columns + column);
}

// A node from a general builder, which has no such word, reads as the first value.
enum class LimitDirection : char { TwoSided = ' ', FromAbove = '+', FromBelow = '-' };
LimitDirection DirectionOfLimit(Term limit);
void SetLimitDirection(Term limit, LimitDirection direction);

enum class DerivativeStyle : char { Partial = 'p', Total = 'd', DOverDx = 'u', POverPx = 'v' };
DerivativeStyle StyleOfDerivative(Term derivative);
void SetDerivativeStyle(Term derivative, DerivativeStyle style);

// ---- Statements

// A statement of any kind but a table or a graph, with empty children and room for its payload.
// Plots need the number of their terms. declarations.h builds complete statements.
Term NewStatementNode(Kind kind, int plotTerms = 0);

// ---- Assumptions and conclusions. Their nodes are alike, so one can become the other in place.

inline Term StatementBody(Term statement) { return Child(statement, 0); }
inline DerivationChain*& DerivationChainOf(Term conclusion) {
  return PayloadAt<DerivationChain*>(conclusion, 2);
}
// Why the last derivation failed; Message{} when it did not.
inline Message& ConclusionError(Term conclusion) { return PayloadAt<Message>(conclusion, 3); }
inline bool HasFailed(Term statement) {
  return Is(statement, Kind::Conclusion) && ConclusionError(statement) != Message{};
}
// Others may follow x = -1, which its steps have led to, also where it solves nothing.
inline bool HasNoResult(Term statement) {
  return HasFailed(statement) && ConclusionError(statement) != Message::NotASolution;
}

// In the bits of assumptions, conclusions and tables.
struct DefinitionBit {
  enum : std::uint8_t {
    Working = 0x01,
    // Neither is in files: stopped by the user, who keeps computations from making it working, or a
    // copy that was pasted where another was working.
    Stopped = 0x10,
    Yielded = 0x20,
  };
};

struct StatementBit {
  enum : std::uint8_t {
    Stale = 0x02,
    GraphGenerated = 0x04,
    Retyped = 0x80,  // the condition of a case, which its results no longer rewrite
  };
};
inline std::uint8_t& StatementBits(Term statement) { return PayloadAt<std::uint8_t>(statement, 4); }
inline bool HasStatementBit(Term statement, std::uint8_t bit) {
  return StatementBits(statement) & bit;
}
inline void SetStatementBit(Term statement, std::uint8_t bit, bool on = true) {
  std::uint8_t& bits = StatementBits(statement);
  bits = on ? bits | bit : bits & ~bit;
}
// Whether it is still to be made again.
inline bool IsStale(Term statement) {
  return Is(statement, Kind::Conclusion) && HasStatementBit(statement, StatementBit::Stale);
}

// For statements of every kind; only assumptions, conclusions and tables can be working.
bool IsWorkingStatement(Term statement);
void SetWorkingBit(Term statement, bool on);
// Until it is made working again.
void SetStoppedBit(Term statement);
bool IsStopped(Term statement);
void YieldWorkingBit(Term copy);
bool HasYielded(Term copy);

// ---- The statements that a conclusion or a graph was made from. They are not owned. Each link is
// known at both ends, so that nobody goes on following what is freed.

inline Handle& SourceListOf(Term statement) { return PayloadAt<Handle>(statement, 1); }
// Empty for a statement that has no list.
std::span<const Term> Sources(Term statement);
// All that have it among their sources, in no order; also what is kept for Undo.
std::vector<Term> FollowersOf(Term source);
// The position of a source, or the number of sources when it is none of them.
int SourceIndex(Term statement, Term source);
inline bool HasSource(Term statement, Term source) {
  return SourceIndex(statement, source) < std::ssize(Sources(statement));
}
void AppendSource(Term statement, Term source);
void SetSource(Term statement, int index, Term source);
void RemoveSource(Term statement, Term source);
// Frees the list; the next AppendSource makes a new one.
void ClearDependencies(Term statement);
// For those who copy or exchange whole bodies, which brings a statement another list.
void LinkSources(Term statement);
void UnlinkSources(Term statement) noexcept;

// ---- Declarations

inline Term DeclaredNameOf(Term declaration) { return Child(declaration, 0); }
inline constexpr int kNoVarRecord = -1;
inline constexpr int kIntermediateVarRecord = -9999;
inline std::int32_t& RecordIndexOf(Term declaration) {
  return PayloadAt<std::int32_t>(declaration, 1);
}
// The class of a name. A function from a file, as the template's f is, has an open class: for a
// page that never calls it, it is a variable. To assign a class settles it.
struct ClassOnPage {
  NameClass nameClass = NameClass::None;
  bool isOpen = false;
  bool isAlsoValue = false;  // a function that stands alone, too, and is a variable there
  // What a computation takes the name for meanwhile. The page goes on showing the class above.
  NameClass assumed = NameClass::None;

  constexpr ClassOnPage(NameClass settled) : nameClass(settled) {}
  constexpr operator NameClass() const { return nameClass; }
  // What a file says.
  constexpr NameClass written() const { return isOpen ? NameClass::Function : nameClass; }
};
// The values of the buttons Class and Behaviour.
inline ClassOnPage& ClassOfDeclaration(Term declaration) {
  return PayloadAt<ClassOnPage>(declaration, 2);
}
inline Predefined& NumberOfDeclaration(Term declaration) {
  return PayloadAt<Predefined>(declaration, 3);
}
// Ends in a NUL.
using NameBuffer = char[kMaxLeafText + 1];
inline constexpr int kLastNameSlot = 4;
inline NameBuffer& LastDeclaredText(Term declaration) {
  return PayloadAt<NameBuffer>(declaration, kLastNameSlot);
}

// ---- Independence declarations and rules. The values are those of their buttons.

enum class IndependenceScope : std::int32_t { EachOther = 1, AllVariables = 2 };
inline IndependenceScope& ScopeOfIndependence(Term statement) {
  return PayloadAt<IndependenceScope>(statement, 2);
}

enum class RuleChoice : std::int32_t { Simplify = 1, Expand = 2, Transform = 3 };
inline Term RulePattern(Term rule) { return Child(rule, 0); }
inline Term RuleResult(Term rule) { return Child(rule, 1); }
inline RuleChoice& ChoiceOfRule(Term rule) { return PayloadAt<RuleChoice>(rule, 2); }

// ---- Containers

inline VarTable*& VarTableOf(Term theory) { return PayloadAt<VarTable*>(theory, 0); }
inline Notebook*& NotebookOfRoot(Term mainTheory) { return PayloadAt<Notebook*>(mainTheory, 1); }
// Null unless the root above the term is a main theory.
Notebook* NotebookOfTerm(Term term);

// Between a graph's first child and its statements stand its ranges.
inline constexpr int kGraph2DFirstStatement = 76;
inline constexpr int kGraph3DFirstStatement = 102;
inline int FirstBodyStatementIndex(Term container) {
  if (Is(container, Kind::Graph2D)) return kGraph2DFirstStatement;
  if (Is(container, Kind::Graph3D)) return kGraph3DFirstStatement;
  return IsTheoryTerm(container) ? FirstBodyChild(container) : 0;
}
inline std::span<const Term> BodyStatements(Term container) {
  return {Slots(container) + FirstBodyStatementIndex(container),
          Slots(container) + ChildCount(container)};
}

// ---- Comments and pictures: owned by the node, copied and freed through the EngineHost

inline CommentRecord*& CommentRecordOf(Term comment) {
  return PayloadAt<CommentRecord*>(comment, 0);
}
inline ExprPicture*& PictureOf(Term picture) { return PayloadAt<ExprPicture*>(picture, 0); }

// ---- Tables: a label, the numeral being edited, these bits, then the numeric room's record

struct TableBit {
  enum : std::uint8_t { Expanded = 0x02, Complex = 0x04, EditPending = 0x08 };
};
inline Term TableLabel(Term table) { return Child(table, 0); }
inline Term TableEditNumeral(Term table) { return Child(table, 1); }
inline bool IsTableEditNumeral(Term term) {
  return Is(Parent(term), Kind::Table) && term == TableEditNumeral(Parent(term));
}
inline std::uint8_t& TableBits(Term table) { return PayloadAt<std::uint8_t>(table, 2); }
inline constexpr int kTableRecordSlot = 3;

// ---- Graphs

struct GraphBit {
  enum : std::uint8_t {
    ShowDetails = 0x01,
    KnifeMode = 0x02,
    RedrawRequested = 0x04,
    KnifeRepeat = 0x08,
    Animated = 0x10,
    DrawsFast = 0x20,
  };
};
struct GraphState {
  std::uint8_t bits;  // GraphBit
  std::uint8_t resolution;
};
// Each button has ten slots from this one on; its code stands in the first.
enum class GraphButton { Speed = 9, Mode = 19, Aspect = 39, Cropping = 49, Perspective = 59 };

// A graph with all its slots, empty.
Term NewGraphNode(Kind kind);
inline BoxRect& GraphFrame(Term graph) { return PayloadAt<BoxRect>(graph, 2); }
inline GraphState& StateOfGraph(Term graph) { return PayloadAt<GraphState>(graph, 8); }
inline std::int32_t& GraphButtonCode(Term graph, GraphButton button) {
  return PayloadAt<std::int32_t>(graph, static_cast<int>(button));
}
using ViewMatrix = std::array<float, 9>;
inline ViewMatrix& ViewMatrixOf(Term graph3D) { return PayloadAt<ViewMatrix>(graph3D, 69); }

// ---- Plots: a buffer, their terms, then their settings

// May be null. That of a grid plot holds one more handle, or null, for each line: see GridLines.
inline Handle& SampleBufferOf(Term plot) { return PayloadAt<Handle>(plot, 0); }
std::span<Handle> GridLines(Term gridPlot);
void EnsureGridLineSlots(Term gridPlot, int count);

struct PlotSettings {
  std::array<std::int32_t, 5> buttonCodes;  // in the order of the plot's buttons, then zeros
  std::array<std::uint32_t, 2> colours;     // 0xRRGGBB
};
inline PlotSettings& SettingsOfPlot(Term plot) {
  return PayloadAt<PlotSettings>(plot, ChildCount(plot));
}

/*
 * Builds graph statements, fills them with the declarations and definitions that their plots need,
 * and finds the graph or the plots that a command is about. The builders set the leading children
 * in the order that RangeSlot and AnimationSlot count on. A definition goes in at the top, then
 * the variables it uses above it, and ResolveNewBlocks binds the names afterwards. Lookups depend
 * on gNameContextTheory, which is set through ScopedSet and so restored on leaving. The search for
 * a graph widens from the selection to its surroundings and then to the whole notebook.
 */
#include "graphs/graph_node.h"

#include <algorithm>
#include <ranges>
#include <string>
#include <utility>

#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "engine/terms/host.h"
#include "engine/terms/special_names.h"
#include "graphs/graph_strings.h"
#include "notebook/cascade/cascade.h"
#include "notebook/comments.h"
#include "notebook/notebook.h"
#include "notebook/plot_settings.h"
#include "notebook/tree.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"

namespace {

// It is bound when names are next resolved.
Term NewUnboundName(Predefined number) { return NewNameTerm(PredefinedNameText(number)); }

// The ranges come first, then the range, step and count of the animation. In a 2D graph whose
// first slot is s, they take s and s+1, then s+2 to s+4. The number of ranges must fit the kind,
// since AnimationSlot counts with AxisCount.
Term NewGraphOver(Kind kind, std::initializer_list<Term> ranges) {
  constexpr int kFrameCount = 10;
  const Term graph = NewDefaultGraphNode(kind);
  int slot = FirstBodyChild(graph);
  for (const Term range : ranges) SetChild(graph, slot++, range);
  for (const Term setting :
       {NewDefaultAnimationRange(), NewDefaultAnimationStep(), NewIntegerTerm(kFrameCount)})
    SetChild(graph, slot++, setting);
  return graph;
}

// Unless it is there already, as for the second implicit plot of a graph.
void DeclareVariable(Term graph, GraphString name) {
  if (FindDeclaration(graph, oLoadResString(name))) return;
  InsertStatementAtTop(
      NewDeclarationStatement(NewNameTerm(oLoadResString(name)), NameClass::Variable), graph);
}

void ResolveNewBlocks(Term graph) {
  const ScopedSet context(gNameContextTheory);
  ResolveNames(graph);
  MarkDeclarationsChanged();
}

// Within the smallest group or case that the line shares with one: the graph with the fewest lines
// between them, and the upper of two.
Term FindGraphNearTerm(Term term, const GraphTest& isMeant) {
  // If no graph among these siblings passes the test, the search moves out to the siblings of the
  // parent, and ends at the root, which has no parent.
  for (Term line = EnclosingStatement(term); Parent(line); line = Parent(line)) {
    // Pairs compare by level first, so a deeper shared level beats a shorter distance. Take graphs
    // at 2 and 4, a line of level 1 at 3, and the selected line at 5, where 4 and 5 have level 2:
    // the graph at 4 gives (-2, 1), the one at 2 gives (-1, 3), and the first is smaller.
    const auto remoteness = [&](Term graph) {
      const auto [above, below] = std::minmax({IndexInParent(line), IndexInParent(graph)});
      int sharedLevel = kHiddenLevel;
      // The upper of the two is left out, so a line of level 2 right under a graph of level 1
      // shares level 2 with it.
      for (int i = above + 1; i <= below; ++i)
        sharedLevel = std::min<int>(sharedLevel, Node(Child(Parent(line), i)).level);
      return std::pair(-sharedLevel, below - above);
    };
    auto graphs = BodyStatements(Parent(line)) | std::views::filter([&](Term statement) {
                    return IsGraphTerm(statement) && isMeant(statement);
                  });
    const auto nearest = std::ranges::min_element(graphs, {}, remoteness);
    if (nearest != graphs.end()) return *nearest;
  }
  return nullptr;
}

}  // namespace

bool HasTrueProportions(Term graph) {
  return GraphButtonValue(graph, GraphButton::Aspect) == kTrueProportions;
}

void SetTrueProportions(Term graph, bool on) {
  SetGraphButtonValue(graph, GraphButton::Aspect, on ? kTrueProportions : kStretchToFit);
}

int GetGraphResolution(Term term) {
  constexpr int kOutsideGraphs = 8;
  const Term graph = EnclosingGraph(term);
  return graph ? StateOfGraph(graph).resolution : kOutsideGraphs;
}

Term NewGraphTerm(Term xRange, Term yRange) {
  return NewGraphOver(Kind::Graph2D, {xRange, yRange});
}

Term NewGraph3DTerm(Term xRange, Term yRange, Term zRange) {
  return NewGraphOver(Kind::Graph3D, {xRange, yRange, zRange});
}

Term NewDefaultAnimationRange() {
  const Term fullTurn = MakeProduct(NewTwoTerm(), NewUnboundName(Predefined::Pi));
  return MakeEquation(NewPlaceholderTerm(), MakeRange(NewZeroTerm(), fullTurn));
}

// Ten steps of pi/5 make the full turn of the default range, which fits the frame count in
// NewGraphOver.
Term NewDefaultAnimationStep() {
  return MakeQuotient(NewUnboundName(Predefined::Pi), NewIntegerTerm(5));
}

void DeclareGraphBound(Term graph, Predefined bound) {
  const ScopedSet context(gNameContextTheory, graph);
  if (FindPredefinedDeclaration(bound)) return;
  std::string name(PredefinedNameText(bound));
  // A name taken for something else is left alone: where "radius" is in use, the bound is declared
  // as "radiusBound".
  if (FindDeclaration(graph, name)) name += "Bound";
  InsertDeclarationWithBehaviour(name, bound, graph);
}

void AddGraphBuildingBlocks(Term graph, const GraphBlocks& blocks) {
  using enum Predefined;
  constexpr int kWidthInEms = 16;
  const Term comment = NewCommentFromText(oLoadResString(GraphString::BuildingBlocks),
                                          kWidthInEms * gCurrentPrefs->mainSize);
  SetFlag(comment, TermFlag::Collapsed);
  InsertStatementAtTop(comment, graph);

  if (blocks.polar) DeclareGraphBound(graph, Radius);
  if (blocks.complex.whole) AddComplexPlotBlocks(graph, blocks.complex);
  if (blocks.implicit) AddImplicitPlotBlocks(graph, blocks.equation, 0);
  for (const Predefined bound : {Top, Bottom}) DeclareGraphBound(graph, bound);
  if (Is(graph, Kind::Graph2D))
    for (const Predefined bound : {Right, Left}) DeclareGraphBound(graph, bound);
  else
    for (const Predefined bound : {North, South, East, West}) DeclareGraphBound(graph, bound);
}

void AddComplexPlotBlocks(Term graph, const ComplexPlotNames& names) {
  const Term imaginary =
      MakeProduct(CopyTerm(names.imaginaryPart), NewUnboundName(Predefined::ImaginaryUnit));
  const Term definition = NewAssumption(
      MakeEquation(CopyTerm(names.whole), MakeSum(CopyTerm(names.realPart), imaginary)));
  SetWorkingBit(definition, true);
  // Inserted before the two variables, so that their declarations end up above the definition that
  // uses them.
  InsertStatementAtTop(definition, graph);
  DeclareVariable(graph, GraphString::Imaginary);
  DeclareVariable(graph, GraphString::Real);
  ResolveNewBlocks(graph);

  const ScopedSet context(gNameContextTheory, graph);
  // These are the caller's own terms, not the copies in the definition; they come last because the
  // variables must be declared by then.
  for (const Term part : {names.realPart, names.imaginaryPart}) NormalizeNameOrNumeral(part);
}

void AddImplicitPlotBlocks(Term graph, Term equation, int number) {
  // Raised before this function inserts anything.
  if (!equation) oRaiseError(Message::ImplicitNeedsEquation);
  const Term name = MakeSubscript(NewNameTerm(oLoadResString(GraphString::ImplicitDifference)),
                                  NewIntegerTerm(number));
  // The equation stays in its own statement, so its sides are copied. For x^2 + y^2 = 1 and number
  // 0, the difference with subscript 0 is defined as x^2 + y^2 - 1.
  const Term definition = NewAssumption(MakeEquation(
      name, MakeDifference(CopyTerm(Child(equation, 0)), CopyTerm(Child(equation, 1)))));
  MakeConclusion(definition, EnclosingStatement(equation));
  MarkRecipeAsEquationGraph(definition);
  SetWorkingBit(definition, true);
  InsertStatementAtTop(definition, graph);
  DeclareVariable(graph, GraphString::ImplicitDifference);
  ResolveNewBlocks(graph);
}

Term EnclosingGraph(Term term) {
  while (term && !IsGraphTerm(term)) term = Parent(term);
  return term;
}

Term FindFirstGraph(Term theory) {
  for (const Term statement : BodyStatements(theory)) {
    if (IsGraphTerm(statement)) return statement;
    if (!Is(statement, Kind::CaseTheory)) continue;
    if (const Term graph = FindFirstGraph(statement)) return graph;
  }
  return nullptr;
}

// The test counts in the second pass alone: a graph that is selected or holds the selection is
// returned even if the test would reject it. The first pass goes through the whole selection
// before nearness is considered.
Term FindSelectedGraph(const GraphTest& isMeant) {
  for (const SelectionEntry& entry : SelectedEntries())
    if (const Term graph = EnclosingGraph(entry.term)) return graph;
  for (const SelectionEntry& entry : SelectedEntries())
    if (const Term graph = FindGraphNearTerm(entry.term, isMeant)) return graph;
  return nullptr;
}

Term FindNearbyGraph() {
  if (const Term graph = FindSelectedGraph()) return graph;
  return gCurrentNotebookRoot ? FindFirstGraph(gCurrentNotebookRoot) : nullptr;
}

void ForEachPlot(Term container, const std::function<void(Term)>& visit) {
  const ScopedSet context(gNameContextTheory, container);
  // Children are reached by index and the count is read again at each step, so a visitor that
  // inserts or removes statements above the present one would make the walk repeat or skip some.
  for (int i = FirstBodyStatementIndex(container); i < ChildCount(container); ++i) {
    const Term statement = Child(container, i);
    if (Is(statement, Kind::CaseTheory)) ForEachPlot(statement, visit);
    if (IsPlotStatement(statement)) visit(statement);
  }
}

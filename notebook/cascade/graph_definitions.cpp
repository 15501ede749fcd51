#include "notebook/cascade/graph_definitions.h"

#include <algorithm>
#include <utility>

#include "engine/calculus/variables.h"
#include "engine/names/declarations.h"
#include "engine/names/name_use.h"
#include "engine/names/names.h"
#include "engine/names/own_of_graph.h"
#include "engine/numeric/tables/table.h"
#include "engine/terms/build.h"
#include "engine/terms/match.h"
#include "engine/terms/owned.h"
#include "engine/terms/sources.h"
#include "notebook/cascade/cascade.h"
#include "notebook/cascade/definitions.h"
#include "notebook/notebook.h"
#include "notebook/notebook_calls.h"
#include "notebook/selection.h"
#include "notebook/tree.h"
#include "notebook/undo.h"

namespace {

// What shows names in a graph, and not what it defines. That of a table y(t) stands in a case.
std::vector<Term> PlotsOf(Term graph) {
  std::vector<Term> plots;
  ForEachStatement(graph, [&](Term statement) {
    if (!IsAssumptionOrConclusion(statement) && !Is(statement, Kind::Declaration) &&
        !IsTheoryTerm(statement))
      plots.push_back(statement);
  });
  return plots;
}

bool Shows(Term plot, Term name) {
  return std::ranges::any_of(FormulasOf(plot),
                             [&](Term formula) { return formula && Occurs(name, formula); });
}

// What was selected in the old name is now the new one.
void Rename(Term old, Term name) {
  const Term fresh = CopyTerm(name);
  for (SelectionEntry& entry : SelectedEntries())
    if (entry.term && Encloses(old, entry.term)) entry = {fresh};
  ReplaceTermInParent(old, fresh);
}

void RenameIn(Term term, Term old, Term name) {
  // The text of a label, and the y of y_1.
  if (IsStatementTerm(term) || IsPartOfName(term, name)) return;
  if (TermsEqual(term, old)) return Rename(term, name);
  const auto parts = Children(term);
  for (Term part : std::vector(parts.begin(), parts.end()))
    if (part) RenameIn(part, old, name);
}

void RenameInPlots(std::span<const Term> plots, Term old, Term name) {
  for (Term plot : plots) {
    const auto formulas = FormulasOf(plot);
    for (Term formula : std::vector(formulas.begin(), formulas.end()))
      if (formula) RenameIn(formula, old, name);
  }
}

}  // namespace

void NoteNameInGraph(Term conclusion, Term before) {
  constexpr KindSet kNames{Kind::Name, Kind::DeclaredName, Kind::Subscript};
  const bool isTable = TableBehind(conclusion);
  if (!isTable && !(Is(before, Kind::Equal) && Is(StatementBody(conclusion), Kind::Equal))) return;
  const Term old = isTable ? before : WithoutArguments(Child(before, 0));
  const Term defined = DefinedName(conclusion);
  if (!kNames.contains(KindOf(old)) || !kNames.contains(KindOf(defined)) ||
      TermsEqual(old, defined))
    return;
  const Term graph = Parent(conclusion);
  const std::vector<Term> plots = PlotsOf(graph);
  if (std::ranges::any_of(plots, [&](Term plot) { return Shows(plot, defined); }))
    return Rename(defined, old);
  RenameInPlots(plots, old, defined);
  gNotebookCalls.relayoutTerm(graph);
}

bool IsReadByGraph(Term definition, Term graph) {
  // One that waits to be drawn has no sources yet.
  if (Sources(graph).empty()) return Occurs(DefinedName(definition), graph);
  // What was made of y = 3(x - 1) is read by way of that.
  return HasSource(graph, definition) || HasSource(graph, FormulaBehind(definition));
}

bool IsOwnCurve(Term conclusion) {
  const Term graph = Parent(conclusion);
  return Is(conclusion, Kind::Conclusion) && IsGraphTerm(graph) && !TableBehind(conclusion) &&
         !Sources(conclusion).empty() && !Encloses(graph, Sources(conclusion).front());
}

void DefineInGraph(Term graph, Term statement, Term name) {
  const bool isTable = Is(statement, Kind::Table);
  OwnedTerm definition(
      NewAssumption(CopyTerm(isTable ? TableName(statement) : StatementBody(statement))));
  if (name) {
    const Term body = StatementBody(definition);
    ReplaceTermInParent(isTable ? body : WithoutArguments(Child(body, 0)), CopyTerm(name));
  }
  MakeConclusion(definition, statement);
  SetWorkingBit(definition, true);
  InsertStatementIntoContainer(definition.release(), graph);
}

namespace {

// y_101, or the next that nothing has. Of y_1 the page may speak later.
OwnedTerm FreeNameFor(Term definition) {
  const Term name = BaseName(DefinedName(definition));
  for (int number = 101;; ++number) {
    OwnedTerm indexed(MakeSubscript(CopyTerm(name), NewIntegerTerm(number)));
    if (!Occurs(indexed, gCurrentNotebookRoot)) return indexed;
  }
}

}  // namespace

void AddDefinedPlots(Term graph, std::span<const Term> statements,
                     const std::function<void()>& add) {
  const std::vector<Term> before = PlotsOf(graph);
  std::vector<std::pair<OwnedTerm, OwnedTerm>> renamed;
  for (Term statement : statements) {
    const auto body = BodyStatements(graph);
    const auto own = std::ranges::find_if(
        body, [&](Term plot) { return Is(plot, Kind::Conclusion) && HasSource(plot, statement); });
    const Term name = DefinedName(statement);
    OwnedTerm other;
    if (own != body.end())
      other.reset(CopyTerm(DefinedName(*own)));
    else if (std::ranges::any_of(before, [&](Term plot) { return Shows(plot, name); }))
      other = FreeNameFor(statement);
    if (own == body.end()) DefineInGraph(graph, statement, other);
    if (other && !TermsEqual(other, name)) renamed.emplace_back(CopyTerm(name), std::move(other));
  }
  add();
  std::vector<Term> added = PlotsOf(graph);
  std::erase_if(added, [&](Term plot) { return std::ranges::count(before, plot) > 0; });
  for (const auto& [old, name] : renamed) RenameInPlots(added, old, name);
}

namespace {

// The definition, and those through which the graph reads it: of z = y + 1 and y = x^2, both.
std::vector<Term> WithReadersFor(Term graph, Term definition) {
  std::vector<Term> found{definition};
  for (std::size_t i = 0; i < found.size(); ++i)
    for (Term other : BodyStatements(Parent(definition)))
      if (IsWorkingStatement(other) && IsAssumptionOrConclusion(other) && NameToDefine(other) &&
          !std::ranges::count(found, other) &&
          Occurs(DefinedName(found[i]), Child(StatementBody(other), 1)) &&
          IsReadByGraph(other, graph))
        found.push_back(other);
  return found;
}

// Whether the graph draws it, and not what it has for its own, which need not count for a moment.
bool DrawsFromPage(Term graph, Term definition) {
  return IsGraphTerm(graph) && Encloses(Parent(definition), Parent(graph)) &&
         IsReadByGraph(definition, graph) && !FindRival(graph, definition) &&
         std::ranges::none_of(DependentsOf(definition),
                              [=](Term dependent) { return Parent(dependent) == graph; });
}

// In all graphs with plots of it, which go on drawing it.
void KeepWhereShown(Term definition) {
  std::vector<Term> graphs;
  ForEachStatement(gCurrentNotebookRoot, [&](Term graph) {
    if (DrawsFromPage(graph, definition)) graphs.push_back(graph);
  });
  for (Term graph : graphs) {
    std::vector<Term> plots = PlotsOf(graph);
    std::erase_if(plots, [&](Term plot) { return !Shows(plot, DefinedName(definition)); });
    if (plots.empty()) continue;
    for (Term plot : plots) RecordUndoReplace(plot);
    DefineInGraph(graph, definition);
    RecordUndoInsert(LastChild(graph));
  }
}

}  // namespace

std::vector<Term> GroupOfCurve(Term definition) {
  const Term origin = FirstOrigin(definition);
  return OutlineGroup(Parent(origin) && IsInOutlineGroup(definition, origin) ? origin : definition);
}

void KeepForOwnGraphs(Term definition) {
  // The graph of several stands under one of them.
  if (Is(definition, Kind::Table)) return KeepWhereShown(definition);
  for (Term graph : GroupOfCurve(definition)) {
    if (!DrawsFromPage(graph, definition)) continue;
    for (Term read : WithReadersFor(graph, definition)) {
      DefineInGraph(graph, read);
      RecordUndoInsert(LastChild(graph));
    }
  }
}

void KeepWhileRenamed(Term part) {
  const Term edited = EnclosingStatement(part);
  const Term name = DefinedPart(edited);
  if (!name || !(Encloses(name, part) || Encloses(part, name))) return;
  // Also what was made of it, as y = 3 x - 1 of y = 3(x - 1) + 2. In a graph, more may be added.
  const std::span<const Term> body = BodyStatements(Parent(edited));
  for (Term definition : std::vector(body.begin(), body.end()))
    if (IsWorkingStatement(definition) && NameToDefine(definition) &&
        (definition == edited ||
         (AreRivals(definition, edited) && FirstOrigin(definition) == FirstOrigin(edited))))
      KeepWhereShown(definition);
}

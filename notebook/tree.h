// The statements of a notebook: outline groups, insertion and deletion. The level of each
// statement alone gives the outline; a group is a statement and the deeper ones that follow it.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "engine/terms/term.h"

inline constexpr int kDeepestOutlineLevel = 254;
// Of theories inside each other; files with more are refused.
inline constexpr int kDeepestNesting = 50;

// The first index after the group that begins at `index`.
int OutlineGroupEnd(Term container, int index);
// The statement and the rest of its group.
std::vector<Term> OutlineGroup(Term head);
// The first index after `index` whose statement is not of the level that is never shown.
int NextVisibleIndex(Term container, int index);
bool IsStatementShown(Term statement);
// The one that encloses or is the other, else null.
Term OuterOfNestedTerms(Term a, Term b);
// Whether `term` lies in the outline group of `head`.
bool IsInOutlineGroup(Term term, Term head);
// The same for any term as `outer`: only a statement reaches beyond itself.
bool IsCoveredBy(Term term, Term outer);
bool ComesBeforeInNotebook(Term a, Term b);
// The children that a person types: no statements, and not the cell that a table is editing.
std::span<const Term> FormulasOf(Term statement);
// Visits the statement and those nested in it, in notebook order.
void ForEachStatement(Term statement, const std::function<void(Term)>& visit);
// Whether something of the statement is still to be typed.
bool HasPlaceholder(Term statement);

// Folds or unfolds the group; the caller lays the container out again.
void SetGroupCollapsed(Term statement, bool collapsed);
// A change of the outline may bring statements into a folded group; that is unfolded then.
void KeepStatementsShown(const std::function<void()>& change);
// Unfolds whatever hides the statement and selects it.
Term RevealTerm(Term statement);

// Raises unless the statement fits into the container with so many new theories between them.
void RequireNestingRoom(Term container, Term statement, int between = 0);

// All insertions take the statement over, lay it out and mark the notebook changed; none of them
// is recorded for undo.
void PlaceStatement(Term statement, Term container, int index, int level);
void InsertAtSelectionPlace(Term statement, Term anchor = nullptr);
void InsertAtSelectionPlaceIndented(Term statement, Term anchor = nullptr);
void InsertStatementAtTop(Term statement, Term container);
void InsertStatementIntoContainer(Term statement, Term container);

enum class Depth { Same, Deeper };
// As a command of its own, at the selection: begins a new undo list, leaves nothing selected and
// returns the statement.
Term InsertNewStatement(Term statement, Depth depth = Depth::Same);

struct StatementPlace {
  Term container = nullptr;
  int index = 0;
  int level = 0;
};
// While nothing is selected, what is new comes behind this statement, until another command has
// changed the notebook; behind null, at its end.
void BeginNextBehind(Term statement);
void BeginNextAt(const StatementPlace& place);  // likewise
// Where `InsertAtSelectionPlace` would put a statement.
StatementPlace SelectionPlace(Term anchor = nullptr);
// The same for something new that a person begins: behind the last of several selected statements.
// After a result, that is after all that was made from the same statement, and at that one's level.
StatementPlace NewStatementPlace();

// Takes the statement out of the tree and hands it to the caller; nothing of the notebook points
// into it afterwards but source lists and names. The lists lose it when it is freed.
Term LiftStatement(Term statement);

// Most steps can be done again without a definition: b = 5 a follows the next value of a. What was
// made with its very formula keeps that.
bool CanBeMadeWithout(Term dependent, Term definition);

// Before a statement leaves for good: nothing else in its notebook refers to it afterwards.
void CutLinksTo(Term statement);
// After a change of place or formula: names that do not see their declaration lose it.
void UnbindNamesOutOfSight(Term root);
// The tables point to statements; they are built again when names are next resolved.
void DropNameTables(Term root);

// The one way in which the editor removes a statement. It adds to the undo list, which the caller
// has emptied, and lays the container out again. The statement must not be touched afterwards.
void DeleteStatement(Term statement);

void InsertCaseTheory();
void InsertPageBreak();

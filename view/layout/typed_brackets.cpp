/*
 * Hides typed brackets whose slot already sets their content apart, and shows them again around
 * the selection. ShowBracketsAroundSelection collects such brackets above every selected entry and
 * stores them in gEntered before any layout, because AreBracketsHidden reads that list. Then only
 * brackets that entered or left it are laid out again.
 */
#include "view/layout/typed_brackets.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "notebook/comments.h"
#include "notebook/notebook.h"
#include "view/print.h"
#include "view/refresh.h"

namespace {

// Some of them may have been freed since, so they are only ever compared.
std::vector<Term> gEntered;
Term gTypedNumber = nullptr;

// In x^(a+b) the brackets are child 1 of the power and can go; in (a+b)^2 they are child 0 and
// must stay.
bool FillsItsSlot(Term term) {
  // A matrix always shows its brackets.
  if (!Is(term, Kind::Parentheses) || Is(Child(term, 0), Kind::Matrix)) return false;
  const Term parent = Parent(term);
  return Is(parent, Kind::Quotient) || Is(parent, Kind::SquareRoot) ||
         (Is(parent, Kind::Root) && IndexInParent(term) == 0) ||
         (Is(parent, Kind::Power) && IndexInParent(term) == 1);
}

bool Holds(const std::vector<Term>& terms, Term term) {
  return std::ranges::count(terms, term) > 0;
}

void AddBracketsAround(Term part, std::vector<Term>& brackets) {
  for (Term outer = Parent(part); outer; outer = Parent(outer))
    if (FillsItsSlot(outer) && !Holds(brackets, outer)) brackets.push_back(outer);
}

// The term may have been freed.
void LayOutAgain(Term changed) {
  // The pointer is only compared with the terms met in the open trees, so a freed one is never
  // read and nothing is laid out for it.
  Term found = nullptr;
  for (const Notebook* notebook : OpenNotebooks())
    WalkTermTree(notebook->root, [&](Term term) {
      if (term == changed) found = term;
    });
  if (found) RelayoutTerm(found);
}

void MoveRuler() {
  if (!gCurrentNotebook || gCurrentNotebook->ruledComment == gEditedComment) return;
  const Term before = std::exchange(gCurrentNotebook->ruledComment, gEditedComment);
  if (!gCurrentPrefs->showRulers) return;
  LayOutAgain(before);
  RelayoutTerm(gEditedComment);
}

}  // namespace

bool AreBracketsHidden(Term parentheses) {
  // Printing ignores gEntered, so the selection leaves no brackets on paper.
  return FillsItsSlot(parentheses) && (gRootBeingPrinted || !Holds(gEntered, parentheses));
}

void ShowAllDigitsOf(Term number) {
  const Term before = std::exchange(gTypedNumber, number);
  if (before == number) return;
  if (before) LayOutAgain(before);
  RelayoutTerm(number);
}

bool ShowsAllDigits(Term number) { return number && number == gTypedNumber; }

void ShowBracketsAroundSelection() {
  MoveRuler();
  // The exchange clears gTypedNumber before LayOutAgain runs, so the layout already treats the
  // number as an ordinary one.
  if (gTypedNumber &&
      std::ranges::count(SelectedEntries(), gTypedNumber, &SelectionEntry::term) == 0)
    LayOutAgain(std::exchange(gTypedNumber, nullptr));
  std::vector<Term> entered;
  for (const SelectionEntry& entry : SelectedEntries()) AddBracketsAround(entry.term, entered);
  const std::vector<Term> before = std::exchange(gEntered, entered);
  for (const Term left : before)
    if (!Holds(entered, left)) LayOutAgain(left);
  for (const Term found : entered)
    if (!Holds(before, found)) RelayoutTerm(found);
}

ScopedSet<std::vector<Term>> ShowBracketsAround(Term part) {
  std::vector<Term> entered;
  if (part) AddBracketsAround(part, entered);
  return {gEntered, entered};
}

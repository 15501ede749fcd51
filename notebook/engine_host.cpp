// What the engine needs of the notebook that it computes in.
#include <algorithm>

#include "engine/terms/host.h"
#include "engine/terms/sources.h"
#include "notebook/cascade/cascade.h"
#include "notebook/cascade/definitions.h"
#include "notebook/comments.h"
#include "notebook/declaring.h"
#include "notebook/notebook_calls.h"
#include "notebook/rules.h"
#include "notebook/tree.h"
#include "notebook/undo.h"

namespace {

void InsertDeclaration(Term declaration, Term container) {
  InsertStatementAtTop(declaration, container);
  NoteArrivalForUndo(declaration);
}

void MoveSelectionTo(Term old, Term replacement) {
  for (SelectionEntry& entry : SelectedEntries())
    if (entry.term == old)
      entry = {replacement, IsCaretCode(entry.code) ? entry.code : kSelectWhole};
}

// Steps count the other sources by their places, which stay.
void LoseSource(Term follower, Term source) {
  if (!Is(follower, Kind::Conclusion))
    RemoveSource(follower, source);
  else if (Sources(follower).front() == source)
    ConclusionToAssumption(follower);
  else
    ForgetSource(follower, source);
}

// A freed statement leaves all that may hold it. `LiftStatement` does as much as one that may come
// back needs.
void ForgetStatement(Term statement) {
  for (Term follower : FollowersOf(statement))
    if (HasSource(follower, statement)) LoseSource(follower, statement);
  if (Is(statement, Kind::Declaration)) ForgetUserDefinedNames();
  for (Notebook* notebook : OpenNotebooks()) {
    notebook->dequeue(statement);
    if (notebook->halfTyped == statement) notebook->halfTyped = nullptr;
    if (notebook->retyped.statement == statement) notebook->retyped = {};
    if (Is(statement, Kind::Rule)) notebook->ruleCache.valid = false;
  }
  if (IsGraphTerm(statement)) gNotebookCalls.releaseGraphCaches(statement);
  ForgetUndoOf(statement);
}

}  // namespace

void ConnectNotebooksToEngine() {
  EngineHost& host = gEngineHost;
  host.applyNotebookRules = ApplyNotebookRules;
  host.chooseResultOfTwo = ChooseResultOfTwo;
  host.offerDeclaration = [](Term name, bool show) { AutoDeclareName(name, true, show); };
  host.insertDeclaration = InsertDeclaration;
  host.readingChanges = RecordUndoOfReading;
  host.termReplaced = MoveSelectionTo;
  host.revealStatement = [](Term statement) { RevealTerm(statement); };
  host.notifyDependents = [](Term container, Term changed) {
    NotifyDependents(container, changed);
    // What has given way to another definition says nothing new that would bring it back.
    const bool gaveWay = Is(changed, Kind::Assumption) && !IsWorkingStatement(changed);
    if (!gaveWay || !FindRival(container, changed)) NoteDefinition(changed);
  };
  host.forgetStatement = ForgetStatement;
  host.copyComment = CopyCommentRecord;
  host.freeComment = FreeCommentRecord;
  host.copyPicture = [](const ExprPicture* picture) { return picture->clone().release(); };
  host.freePicture = [](ExprPicture* picture) { delete picture; };
}

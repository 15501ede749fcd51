#include "commands/tables/fourier_commands.h"

#include "engine/numeric/tables/fourier.h"
#include "engine/numeric/tables/table.h"
#include "engine/terms/error_term.h"
#include "notebook/notebook_calls.h"
#include "notebook/selection.h"
#include "notebook/tree.h"
#include "notebook/undo.h"

namespace {

void InsertTransformTable(Term transform, Term source) {
  if (HasFlag(source, TermFlag::Collapsed)) SetGroupCollapsed(source, false);
  InsertAtSelectionPlaceIndented(transform, source);
  RecordUndoInsert(transform);
  AddToSelection(TableLabel(transform));
}

void TransformSelectedTables(FourierDirection direction) {
  const std::vector<Term> tables = SelectedStatements();
  const ScopedHiliteOff pause;
  for (const Term table : tables) {
    if (!Is(table, Kind::Table)) RaiseErrorAtTerm(Message::FourierNeedsTable, table);
    CommitTableCellEdit(table);
    const Term transform = NewFourierTransformTable(table, direction);
    if (table == tables.front()) {
      ClearSelection();
      ResetUndoList();
    }
    InsertTransformTable(transform, table);
  }
  ShowSelection();
}

}  // namespace

void DoFourierTransformCommand() { TransformSelectedTables(FourierDirection::Forward); }
void DoInverseFourierTransformCommand() { TransformSelectedTables(FourierDirection::Inverse); }

#include "tables/table_data.h"

#include <algorithm>
#include <cmath>

#include "engine/numeric/tables/table.h"
#include "engine/numeric/tables/table_text.h"
#include "engine/terms/numbers.h"
#include "engine/terms/owned.h"
#include "engine/terms/predefined.h"
#include "notebook/format/record_text.h"
#include "notebook/format/unicode_math.h"
#include "notebook/notebook_calls.h"
#include "notebook/paste.h"
#include "notebook/undo.h"
#include "platform/text_encoding.h"
#include "portable/runtime/floats.h"
#include "portable/runtime/resources.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/file_kinds.h"
#include "view/refresh.h"

namespace {

enum class Text {
  UnclearCommas = 137,
  DataFileName = 139,
  SavePrompt = 140,
  NoNumbers = 150,
  LoadPrompt = 151
};

// With the domain, if the data had one. Nothing that the table held before comes back when it
// grows.
void TakeValues(Term table, Term data) {
  SelectTableCell(table, TableCell::None);
  FillTableNaN(table, 0, TableOf(table).capacity);
  SetTableCount(table, TableOf(data).count, true);
  std::ranges::copy(TableCells(data), TableCells(table).begin());
  if (std::isnan(TableOf(data).start)) return;
  TableOf(table).start = TableOf(data).start;
  TableOf(table).step = TableOf(data).step;
}

// The whole text is read before the table changes.
void ReplaceValues(Term table, std::string_view utf8) {
  std::string given = CellTextOf(utf8);
  if (!SettleCommas(given)) return;
  const std::string text = ReadableCells(given);
  if (!HoldsNumber(text)) {
    oMessageBox(oLoadResString(HoldsNumber(given) ? Text::UnclearCommas : Text::NoNumbers));
    return;
  }
  const OwnedTerm data(IsComplexTable(table) ? NewComplexTable(gQuietNaN, 1, 0)
                                             : NewRealTable(gQuietNaN, 1, 0));
  oIMemoryStream in(text);
  ReadTableValues(data, in);
  const ScopedHiliteOff hiliteOff;
  ClearSelection();
  StartUndoForReplace(table);
  TakeValues(table, data);
  TermChanged(table);
}

}  // namespace

void SaveTableData(Term table) {
  const std::string proposed =
      oBuildPath(gProgramPaths.currentFolder, oLoadResString(Text::DataFileName),
                 oFileExtensionOfKind(FileKind::Text));
  if (const auto path = oAskSaveFileName(oLoadResString(Text::SavePrompt), proposed))
    SaveTableValues(table, *path);
}

void LoadTableData(Term table) {
  if (const auto path =
          oAskOpenFileName(oLoadResString(Text::LoadPrompt), std::string{FileKind::Text}))
    ReplaceValues(table, NewIFileStream(*path)->readAll());
}

void CopyTableData(Term table) {
  ClipboardStream out;
  WriteTableValuesText(table, out);
  gNotebookCalls.setClipboardText(platform::ToUtf8(out.text));
}

void PasteIntoTable(Term table) {
  if (const std::optional<std::string> text = gNotebookCalls.clipboardText())
    ReplaceValues(table, *text);
}

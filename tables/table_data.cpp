#include "tables/table_data.h"

#include "engine/numeric/table_text.h"
#include "engine/terms/owned.h"
#include "notebook/format/record_text.h"
#include "notebook/notebook_calls.h"
#include "notebook/undo.h"
#include "platform/text_encoding.h"
#include "portable/runtime/error.h"
#include "portable/runtime/resources.h"
#include "portable/ui/file_kinds.h"
#include "view/refresh.h"

namespace {

enum class Text { DataFileName = 139, SavePrompt = 140, LoadPrompt = 151 };

// What was read before an error stays, and Undo brings the old values back.
void ReplaceValues(Term table, oIStream& in) {
  const ScopedHiliteOff hiliteOff;
  ClearSelection();
  StartUndoForReplace(table);
  const Message error = oCatchError([&] { ReadTableValues(table, in); });
  TermChanged(table);
  RaiseIfError(error);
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
    ReplaceValues(table, *NewIFileStream(*path));
}

void CopyTableData(Term table) {
  ClipboardStream out;
  WriteTableValuesText(table, out);
  gNotebookCalls.setClipboardText(platform::ToUtf8(out.text));
}

void PasteIntoTable(Term table) {
  const std::optional<std::string> pasted = gNotebookCalls.clipboardText();
  if (!pasted) return;
  const std::string text = platform::FromUtf8(*pasted);
  oIMemoryStream in(text);
  ReplaceValues(table, in);
}

#include "interchange/clipboard/copy_commands.h"

#include "boxes/code.h"
#include "boxes/command_codes.h"
#include "boxes/document.h"
#include "boxes/editor.h"
#include "engine/terms/owned.h"
#include "interchange/catalogs/catalog.h"
#include "interchange/catalogs/catalog_writer.h"
#include "interchange/clipboard/clipboard.h"
#include "interchange/clipboard/reading.h"
#include "notebook/files.h"
#include "notebook/notebook_calls.h"
#include "notebook/selection.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "view/convert.h"
#include "view/view_calls.h"

namespace {

enum MenuItem { CopyAsPictureItem = 517, CopyForFormixItem = 518 };

enum class CommentCopy { Cut, Copy, Picture, ForFormix };

constexpr std::string_view kLineBreak = "\n";

// ---- In a comment

void AddTextRenderings(ExprPtr row, CommentCopy purpose) {
  const PortColor background = gExprEditor->background;
  const std::string code = ExprCodeText(*row, {kLineBreak, background, {.png = true}});
  LoadCatalogFile("VeriText.cat");
  // Only a document tells its paragraphs apart.
  const std::string text = WriteCatalogText(*DocumentFromExpr(std::move(row)), background);
  if (purpose == CommentCopy::Copy) AddClipboardTextRendering(code);
  AddClipboardTextRendering(text);
  if (purpose != CommentCopy::ForFormix) AddClipboardTextRendering(code, cfExpression);
}

// Whether the clipboard took it.
bool CopySelectionAsCatalogText(CommentCopy purpose) {
  ExprPtr row = CopyExprSelection();
  if (!row || row->childCount() == 0) return false;
  RequireUnlockedNotebook();
  CreateClipboardDataObject();
  const ScopeExit unfinished(DropClipboardDataObject);
  AddTextRenderings(std::move(row), purpose);
  return PutDataObjectOnClipboard();
}

// ---- Among statements

std::optional<SelectionEntry> SoleEntryToCopy() {
  if (SelectedEntries().empty()) return std::nullopt;
  RequireUnlockedNotebook();
  if (SelectedEntries().size() > 1) oRaiseError(Message::CopyOfMultipleSelection);
  return MeantEntry(SelectedEntries().front());
}

void CopySelectionAsExpressionCode() {
  if (gExprEditor) return void(CopySelectionAsCatalogText(CommentCopy::ForFormix));
  const std::optional<SelectionEntry> entry = SoleEntryToCopy();
  if (!entry) return;
  const OwnedTerm part(CopySelectedPart(*entry, false));
  const ScopedSet brackets(gBracketForExport, true);
  if (const ExprPtr boxes = ConvertTermToExpr(part))
    CopyTextToClipboard(ExprCodeText(*boxes, {kLineBreak, kNoBackground, {.data = false}}));
}

}  // namespace

MenuActions ClipboardMenuActions() {
  return {CodeAction(CopyForFormixItem, Command::CopyAsExpressionCode)};
}

void InstallClipboard() {
  gCatalog = NewCatalog();
  gNotebookCalls.clipboardText = TextToPaste;
  gNotebookCalls.setClipboardText = CopyUtf8ToClipboard;
  gViewCalls.copyCommentSelection = [](bool cut) {
    return CopySelectionAsCatalogText(cut ? CommentCopy::Cut : CommentCopy::Copy);
  };
  gViewCalls.copySelectionAsExpressionCode = CopySelectionAsExpressionCode;
}

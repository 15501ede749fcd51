#include "interchange/clipboard/copy_commands.h"

#include "boxes/code/code.h"
#include "boxes/command_codes.h"
#include "boxes/document.h"
#include "boxes/editor/editor.h"
#include "boxes/layout/layout.h"
#include "engine/terms/owned.h"
#include "engine/terms/payload.h"
#include "interchange/catalogs/catalog.h"
#include "interchange/catalogs/catalog_writer.h"
#include "interchange/clipboard/clipboard.h"
#include "interchange/clipboard/picture_transfer.h"
#include "interchange/clipboard/reading.h"
#include "interchange/pictures/expressions.h"
#include "interchange/pictures/graph_picture.h"
#include "notebook/comments.h"
#include "notebook/files/files.h"
#include "notebook/notebook_calls.h"
#include "notebook/paste.h"
#include "notebook/selection.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "view/command_actions.h"
#include "view/convert.h"
#include "view/executor.h"
#include "view/menu_commands.h"

namespace {

enum class CommentCopy { Cut, Copy, Picture, ForFormix };

constexpr std::string_view kLineBreak = "\n";

// ---- In a comment

// Other programs get pixels; what we paste ourselves keeps its lines and its size.
void AddLonePicture(const eUFO& box, CommentCopy purpose) {
  const auto* picture = dynamic_cast<const WinUfo*>(box.picture.get());
  AddWinUfoToClipboard(picture);
  const bool isForPaste = purpose == CommentCopy::Cut || purpose == CommentCopy::Copy;
  if (isForPaste && !(picture && picture->bitmap()))
    AddClipboardTextRendering(ExprCodeText(box), cfExpression);
}

// No wider than it needs to be, nor than the comment is.
OwnedPicture PictureOfText(ExprPtr text, int width, PortColor background) {
  LayoutComment(text, ScreenMeasurePort(), 0);
  if (text->width() > UnitsInPoints(width, ScreenMeasurePort().scale))
    LayoutComment(text, ScreenMeasurePort(), width);
  oPollUserBreak();
  OwnedPicture picture = NewWinUfoFromExpr(*text, *text, background, !background.set);
  oPollUserBreak();
  return picture;
}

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
  if (row->childCount() == 1 && row->child(0)->isPicture())
    AddLonePicture(*BoxAs<eUFO>(row->child(0)), purpose);
  else if (purpose == CommentCopy::Picture)
    AddWinUfoToClipboard(
        PictureOfText(std::move(row), gExprEditor->document->wrap, gExprEditor->background).get());
  else
    AddTextRenderings(std::move(row), purpose);
  return PutDataObjectOnClipboard();
}

// A picture that carries an expression is pasted as that.
bool PastePictureIntoComment() {
  OwnedPicture picture = NewWinUfoFromClipboard();
  if (picture->isEmpty()) {
    // Words beside it take its place.
    const ClipboardContents offered = QueryClipboardContents();
    if (offered.picture && offered.textLength == 0) oRaiseError(Message::PictureNotPasted);
    return false;
  }
  ExprPtr pasted = ExprOfWinUfo(picture.get());
  if (pasted->childCount() == 0) pasted = NewPictureBox(std::move(picture));
  PasteAtCarets([&] { InsertExprAtCarets(*pasted); });
  return true;
}

// ---- Among statements

std::optional<SelectionEntry> SoleEntryToCopy() {
  if (SelectedEntries().empty()) return std::nullopt;
  RequireUnlockedNotebook();
  if (SelectedEntries().size() > 1) oRaiseError(Message::CopyOfMultipleSelection);
  return MeantEntry(SelectedEntries().front());
}

// One that holds nothing but a picture gives that, pixel for pixel.
OwnedPicture PictureOfComment(const CommentRecord& comment) {
  const auto soleChild = [](const eExpr* box) {
    return box && box->childCount() == 1 ? box->child(0) : nullptr;
  };
  if (const auto* box = BoxAs<eUFO>(soleChild(soleChild(comment.text.get()))))
    if (const auto* picture = dynamic_cast<const WinUfo*>(box->picture.get()))
      return std::make_unique<WinUfo>(*picture);
  return PictureOfText(comment.text->clone(), comment.width, comment.text->background);
}

OwnedPicture PictureOfEntry(const SelectionEntry& entry) {
  if (IsGraphTerm(entry.term)) return RenderGraphToPicture(entry.term);
  if (Is(entry.term, Kind::Comment)) return PictureOfComment(*CommentRecordOf(entry.term));
  return OwnedPicture(TermToPicture(entry.term, entry.code));
}

// Whether the clipboard took anything.
bool CopySelection(CommentCopy purpose) {
  return gExprEditor ? CopySelectionAsCatalogText(purpose) : CopySelectionAsNotebookText();
}

void CopyAndCut() {
  if (CopySelection(CommentCopy::Cut)) CutSelection([] { RunCommandCode(Command::Clear); });
}

void CopySelectionAsPicture() {
  if (gExprEditor) return void(CopySelectionAsCatalogText(CommentCopy::Picture));
  const std::optional<SelectionEntry> entry = SoleEntryToCopy();
  if (!entry) return;
  const OwnedPicture picture = PictureOfEntry(*entry);
  if (!picture) {
    // A caret copies nothing, as with Copy.
    if (const OwnedTerm part(CopySelectedPart(*entry, false)); part)
      oRaiseError(Message::CannotTypeset);
    return;
  }
  CreateClipboardDataObject();
  AddWinUfoToClipboard(picture.get());
  PutDataObjectOnClipboard();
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
  return {CodeAction(MenuCommand::CopyAsPicture, Command::CopyAsPicture),
          CodeAction(MenuCommand::CopyForFormix, Command::CopyAsExpressionCode)};
}

void InstallClipboard() {
  gCatalog = NewCatalog();
  gNotebookCalls.clipboardText = TextToPaste;
  gNotebookCalls.setClipboardText = CopyUtf8ToClipboard;
  gNotebookCalls.pastePictureIntoComment = PastePictureIntoComment;
  RegisterCommands(WorksOn::Notebook,
                   {
                       {Command::Copy, [] { CopySelection(CommentCopy::Copy); }},
                       {Command::Cut, CopyAndCut},
                       {Command::CopyAsPicture, CopySelectionAsPicture},
                       {Command::CopyAsExpressionCode, CopySelectionAsExpressionCode},
                   });
}

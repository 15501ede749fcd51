#include "notebook/comments.h"

#include <algorithm>

#include "boxes/command_codes.h"
#include "boxes/document.h"
#include "boxes/editor/editor.h"
#include "engine/terms/host.h"
#include "engine/terms/owned.h"
#include "engine/terms/payload.h"
#include "notebook/cascade/cascade.h"
#include "notebook/notebook_calls.h"
#include "notebook/undo.h"

Term gEditedComment = nullptr;

namespace {

class CommentVisit : public ExprHost {
 public:
  void changed() override {
    if (before) StartUndoWithSavedCopy(gEditedComment, before.release());
    NoteStatementEdited(gEditedComment);
    gNotebookCalls.relayoutTerm(gEditedComment);
    marksChanged();
  }
  void marksChanged() override { gEngineHost.invalidateTermDisplay(gEditedComment); }
  void setWidth(int points) override {
    CommentRecordOf(gEditedComment)->width =
        std::clamp(points, kLeastCommentWidth, kGreatestCommentWidth);
    changed();
  }

  OwnedTerm before;  // the comment as it was, until the first change
};

// Never destroyed: the engine may be gone when the program ends.
CommentVisit& gVisit = *new CommentVisit;

Term NewComment(ExprPtr document, int style, int width) {
  if (width == 0) width = (gCurrentPrefs ? *gCurrentPrefs : NotebookPrefs()).commentWidth;
  const Term comment = NewStatementNode(Kind::Comment);
  CommentRecordOf(comment) = new CommentRecord{std::move(document), style, width};
  return comment;
}

// The ruler stands above the comment that is being edited.
void ShowVisit(Term comment) {
  if (gCurrentPrefs && gCurrentPrefs->showRulers) gNotebookCalls.relayoutTerm(comment);
  gEngineHost.invalidateTermDisplay(comment);
}

void TypeIntoComment(int code) {
  if (!gEditedComment) return;
  const ScopedHiliteOff hiliteOff;
  TypeKeyAtCarets(code);
}

PortColor ColourOf(int red, int green, int blue) {
  return PortColor::of(platform::MakeRgb(red, green, blue));
}

void ChooseColour(platform::Rgb initial, void (*set)(int red, int green, int blue)) {
  if (!gEditedComment) return;
  if (const std::optional<platform::Rgb> rgb = gNotebookCalls.chooseColour(initial))
    set(platform::RedOf(*rgb), platform::GreenOf(*rgb), platform::BlueOf(*rgb));
}

}  // namespace

Term NewCommentFromText(std::string_view text, int width, int style) {
  return NewComment(NewTextDocument(text), style, width);
}

Term NewCommentFromExpr(ExprPtr box, int style) {
  return NewComment(DocumentFromExpr(std::move(box)), style, 0);
}

Term NewPictureStatement(PicturePtr picture) {
  const Term statement = NewStatementNode(Kind::Picture);
  PictureOf(statement) = picture.release();
  return statement;
}

CommentRecord* CopyCommentRecord(const CommentRecord* record) {
  return new CommentRecord{record->text->clone(), record->style, record->width};
}

void FreeCommentRecord(CommentRecord* record) {
  if (gEditedComment && CommentRecordOf(gEditedComment) == record) {
    gEditedComment = nullptr;
    EndExprEdit();
    gVisit.before.reset();
  }
  delete record;
}

void BeginCommentEdit(Term comment) {
  if (comment == gEditedComment) return;
  const ScopedHiliteOff hiliteOff;
  ClearSelection();
  gVisit.before.reset(CopyTerm(comment));
  gEditedComment = comment;
  BeginExprEdit(CommentRecordOf(comment)->text, gVisit);
  ShowVisit(comment);
}

void EndCommentEdit() {
  if (!gEditedComment) return;
  const ScopedHiliteOff hiliteOff;
  EndExprEdit();
  const Term comment = std::exchange(gEditedComment, nullptr);
  gVisit.before.reset();
  ShowVisit(comment);
  RemoveFromSelection(comment);
  AddToSelection(comment);
}

void SetCommentStyle(int style) { TypeIntoComment(Command::Style + style); }

void SetCommentTextColour(int red, int green, int blue) {
  TypeIntoComment(Command::Colour + RGBToColor332(ColourOf(red, green, blue)));
}

void SetCommentBackColour(int red, int green, int blue) {
  if (!gEditedComment) return;
  const ScopedHiliteOff hiliteOff;
  SetExprBackground(ColourOf(red, green, blue));
}

void ChooseCommentTextColour() { ChooseColour(platform::kBlack, SetCommentTextColour); }

void ChooseCommentBackColour() { ChooseColour(platform::kWhite, SetCommentBackColour); }

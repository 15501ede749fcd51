#include "view/executor.h"

#include "boxes/editor/editor.h"
#include "engine/numeric/tables/table.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/questions.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "notebook/paste.h"
#include "notebook/undo.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "view/command_actions.h"
#include "view/highlight.h"
#include "view/typing/entry_commands.h"
#include "view/typing/run.h"
#include "view/typing/select.h"

namespace {

// Control characters stand for the special keys that send them: Tab, Backspace, Return, the arrows.
constexpr int kSpecialKeys = 0x100;

int PlainCode(int code) {
  if (code > 0 && code < ' ') code = KeystrokeCommandOf(kSpecialKeys + code);
  if (Command::FamilyOf(code) == Command::Key && Command::ArgumentOf(code) >= ' ')
    return Command::ArgumentOf(code);
  return code == Command::DeleteKey ? Command::DeleteBack : code;
}

// As the Return key would, for what is typed with nothing selected. When that is what a deletion
// has just left, the new statement replaces the old one, and Undo takes both back.
void BeginStatement() {
  ForgetCutPlace();
  TypingRun& run = TypingRun::current();
  run.resumeAt({});
  const ScopedSet joined(gJoinsUndoList, gJoinsUndoList || run.isUndoStepOpen);
  const bool comment = gCurrentPrefs->returnCommand == Command::NewComment;
  RunRegisteredCommand(comment ? Command::NewComment : Command::NewAssumption);
  run.pause();
}

bool IsInTableCell() {
  return SelectedEntries().size() == 1 && IsTableEditNumeral(FirstSelectedTerm());
}

// In a table Tab enters the value as a semicolon does, and belongs to the same step of Undo.
bool EntersTableCell(int code) {
  return (code == Command::SelectNext || code == Command::NewMatrixRow) && IsInTableCell();
}

// An arrow that finds no other place in the text leads out of it.
void TypeIntoText(int code) {
  const ExprRange before = *gExprSelectionList;
  TypeKeyAtCarets(code);
  if (IsArrow(code) && !gShiftDown && *gExprSelectionList == before) LeaveText(code);
}

bool EndsLine(int code) {
  return code == Command::NewAssumption || code == Command::NewComment ||
         code == Command::SelectExpression;
}

void ShowError(Message error) {
  if (error == Message::None) return;
  gEngineHost.showError(error);
  ClearErrorTerm();
}

}  // namespace

void RunCommandCode(int given) {
  const int code = EntersTableCell(PlainCode(given)) ? ';' : PlainCode(given);
  // Recorded codes come from files, so they may only type and select, whatever their key does.
  if (gReplayingDerivation && !Command::Types(code) && !IsSelectionCommand(code)) return;
  const bool beginsStatement = code == Command::NewAssumption || code == Command::NewComment;
  // Return confirms a table's field, so that Undo takes both back.
  const bool confirmsField =
      beginsStatement && IsInTableCell() && CommitTableCellEdit(Parent(FirstSelectedTerm()));
  const ScopedSet joined(gJoinsUndoList, gJoinsUndoList || confirmsField);
  if (RunRegisteredCommand(code)) return;
  if (IsSelectionCommand(code) && !gExprEditor && FirstSelectedTerm())
    return KeepFencesOpen([code] {
      EndTypingRun();
      RunOnSelection(code);
      if (!gReplayingDerivation) ShowSelection();
    });
  if (!Command::Types(code) && code != Command::DeleteBack && code != Command::NewMatrixRow)
    EndTypingRun();

  // Nothing can be typed into a page break.
  const Term selected = gExprEditor ? nullptr : FirstSelectedTerm();
  const bool atPageBreak = Is(selected, Kind::PageBreak) && Command::Types(code);
  const bool needsStatement = !gExprEditor && (!selected || atPageBreak);
  if (needsStatement) {
    if (!Command::Types(code) || gReplayingDerivation) return;
    BeginStatement();
  }
  // Undo takes back all that a template or a random number has made, but only what was typed.
  const ScopedSet oneStep(gJoinsUndoList,
                          gJoinsUndoList || (needsStatement && !Command::IsCharacter(code)));
  if (gExprEditor)
    TypeIntoText(code);
  else
    RunOnSelection(code);
  if (!gReplayingDerivation) ShowSelection();
}

void ExecuteCommand(int code) {
  if (EditsNotebook(PlainCode(code)) && !MayEditNotebook()) return;
  if (EndsLine(PlainCode(code))) DropLastBlank();
  if (StaysBehindBlank(PlainCode(code))) return;
  ForgetRefusal();
  gPressedAt.reset();
  const ScopedHiliteOff off;
  const ScopedSet before(gSelectedForCommand, PathsOfSelection());
  const Message error = oCatchError([&] {
    if (!gViewCalls.applyModeKeyHook(PlainCode(code))) RunCommandCode(code);
  });
  ShowError(error);
  if (error != Message::None) ShowError(oCatchError(gNotebookCalls.endApplyMode));
}

int KeystrokeCommandOf(int keyCode) {
  const int command = gViewCalls.keystrokeEntry(keyCode);
  return command == Command::DeleteKey ? Command::DeleteBack : command;
}

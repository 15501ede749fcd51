#include "shell/dialogs/dialogs.h"

#include "boxes/box_calls.h"
#include "notebook/notebook_calls.h"
#include "portable/ui/dialogs/form.h"
#include "view/view_calls.h"

namespace {

bool RunInsertIndexDialog(InsertIndexParams& params) {
  enum Control { FirstPattern = 1895, LastPattern = 1899, Depth = 1901, Offset = 1903 };
  return Form()
      .radio(FirstPattern, LastPattern, params.pattern)
      .combo(Depth, PopupMenu::Depth, params.depth)
      .text(Offset, params.offsetText)
      .run(DialogId::InsertIndex);
}

}  // namespace

bool RunPrinterResolutionDialog(std::string& dotsPerInch) {
  constexpr int kResolutionEdit = 873;
  return oRunModalDialog(DialogId::PrinterResolution,
                         {.init = [&] { oSetDlgText(kResolutionEdit, dotsPerInch); },
                          .accept = [&](int) { dotsPerInch = oGetDlgText(kResolutionEdit); }}) ==
         kDialogAccepted;
}

void InstallShellDialogs() {
  gViewCalls.runInsertIndexDialog = RunInsertIndexDialog;
  gBoxCalls.runFontSizeStyleDialog = RunFontSizeStyleDialog;
  gNotebookCalls.runNotebookFontDialog = RunNotebookFontDialog;
  gNotebookCalls.runKeystrokePrefsDialog = RunKeystrokePrefsDialog;
  gNotebookCalls.runPreferenceDialog = RunPreferenceDialog;
}

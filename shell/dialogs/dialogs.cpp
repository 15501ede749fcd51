/*
 * Hands the shell's dialogs to the box and notebook code as function pointers, and runs the small
 * dialog for a printer's resolution.
 */
#include "shell/dialogs/dialogs.h"

#include "boxes/box_calls.h"
#include "notebook/notebook_calls.h"
#include "portable/ui/dialogs/dialog.h"

// The text is taken as typed, with no check that it is a number; a cancelled dialog leaves it
// unchanged.
bool RunPrinterResolutionDialog(std::string& dotsPerInch) {
  constexpr int kResolutionEdit = 873;
  return oRunModalDialog(DialogId::PrinterResolution,
                         {.init = [&] { oSetDlgText(kResolutionEdit, dotsPerInch); },
                          .accept = [&](int) { dotsPerInch = oGetDlgText(kResolutionEdit); }}) ==
         kDialogAccepted;
}

void InstallShellDialogs() {
  gBoxCalls.runFontSizeStyleDialog = RunFontSizeStyleDialog;
  gNotebookCalls.runNotebookFontDialog = RunNotebookFontDialog;
  gNotebookCalls.runKeystrokePrefsDialog = RunKeystrokePrefsDialog;
  gNotebookCalls.runPreferenceDialog = RunPreferenceDialog;
}

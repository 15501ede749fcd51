// The dialogs of the shell. Each reads its record before it opens and writes it back on OK, which
// is what it answers.
#pragma once

#include <string>

#include "boxes/editor/font_rule.h"
#include "notebook/prefs.h"

bool RunNotebookFontDialog(NotebookFontDialogRecord& record);
bool RunFontSizeStyleDialog(FontRuleDialogRecord& record);
bool RunKeystrokePrefsDialog(KeystrokePrefsRecord& record);
bool RunPreferenceDialog(PrefGroup group, NotebookPrefs& prefs);
bool RunPrinterResolutionDialog(std::string& dotsPerInch);  // not called yet

void ShowAboutBox();
void ShowNotebookInfo();

// Hands the dialogs to the rooms that open them.
void InstallShellDialogs();

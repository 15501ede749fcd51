// The main frame, and the splash that may stand before it at the start.
#pragma once

#include "portable/ui/dialogs/dialog_ids.h"

void CreateMainFrame();
// Nothing closes unless all documents agree.
bool CloseMainFrame();

inline bool gShowSplash = true;

// Clears gShowSplash when the program has no such dialog.
void ShowSplash(DialogId dialog = DialogId::Welcome);
// Until the user does anything or the splash has had its time.
void WaitAndCloseSplash();

// The dialogs by which the user steers a computation while it runs.
#pragma once

#include "engine/terms/questions.h"

class oDlgWidget;

// In a "drawing" control of the current dialog; null leaves the frame empty.
oDlgWidget& ShowFramedTerm(int control, Term term);

BigExpandReply RunBigExpandDialog(Term term, bool allowsNumeric);

// Nothing asks this so far, since the table of integrals loads in a few milliseconds.
bool RunLoadIntegrationTablesDialog(bool again);

// Both show the candidates of notebook/rules.h under the term, and end with one of its codes.
int RunPleaseChooseDialog(Term shown);
int RunPleaseChooseMoreDialog(Term label);

void InstallChoiceDialogs();

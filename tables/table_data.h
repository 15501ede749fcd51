// The four buttons of an open table, which move its values as plain text.
#pragma once

#include "engine/terms/term.h"

void SaveTableData(Term table);
void LoadTableData(Term table);
void CopyTableData(Term table);
void PasteIntoTable(Term table);

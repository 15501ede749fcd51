// Cutting a notebook into pages, and printing them.
#pragma once

#include <vector>

#include "engine/terms/term.h"

class FileView;

// The tops of the pages of a root that has been laid out; the first is 0.
std::vector<int> PaginateNotebook(Term root, int pageHeight);
// In exclusive-or mode: a second call takes them away.
void DrawPageBreakLines(FileView& view);

void PrintNotebook();
void RunPrinterSetup();

// What a notebook's windows hand on to the statement view.
#pragma once

#include "portable/runtime/box_rect.h"
#include "view/view_calls.h"

class FileView;

// Fills the view's rows of `NotebookCalls` and `EngineHost` and loads the default metrics. Once,
// after the library has been started and the notebook's own rows are installed.
void InstallStatementView();

void PaintNotebookView(FileView& view, const BoxRect& box);
// Width and height.
BoxPoint NotebookViewExtent(FileView& view);
PartDescription DescribeNotebookPart(FileView& view, BoxPoint point);
void PressInNotebookView(FileView& view, BoxPoint point);
void RightPressInNotebookView(FileView& view, BoxPoint point);
// False for a key that has no command.
bool TypeKeyInNotebookView(int keyCode);

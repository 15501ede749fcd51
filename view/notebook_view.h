// What a notebook's windows hand on to the statement view.
#pragma once

#include "engine/terms/host.h"
#include "platform/types.h"
#include "portable/ui/cursor.h"

class FileView;
class Notebook;
class oNativePort;

// Fills the view's rows of `NotebookCalls` and `EngineHost` and loads the default metrics. Once,
// after the library has been started and the notebook's own rows are installed.
void InstallStatementView();

// A part of the notebook, with the highlight if it is the current one, on a port of the screen.
void PaintNotebook(Notebook& notebook, oNativePort& port, const BoxRect& box);
void PaintNotebookView(FileView& view, const BoxRect& box);
platform::Size NotebookViewExtent(FileView& view);
PointDescription DescribeNotebookPart(FileView& view, BoxPoint point);
void PressInNotebookView(FileView& view, BoxPoint point);
void RightPressInNotebookView(FileView& view, BoxPoint point);
// False for a key that has no command.
bool TypeKeyInNotebookView(int keyCode);

// The pane in a notebook's window: it paints the statements and takes the keys and presses.
#pragma once

#include "notebook/file_view.h"

class oNativePort;

class NotebookView : public FileView {
 public:
  using FileView::FileView;
  ~NotebookView() override;

  platform::Size contentExtent() override;
  void drawContent(const BoxRect& area) override;
  void showHighlight(bool shown) override;
  void periodicUpdate() override;
  PointDescription describePoint(BoxPoint point) override;
  void mouseDown(BoxPoint point, bool isDoubleClick) override;
  void rightMouseDown(BoxPoint point) override;
  // False for a key that has no command.
  bool keyChar(int keyCode) override;
  bool doubleByteChar(int character) override;
};

// Fills the view's rows of `NotebookCalls` and `EngineHost` and loads the default metrics. Once,
// after the library has been started and the notebook's own rows are installed.
void InstallStatementView();

// A part of the notebook, with the highlight if it is the current one, on a port of the screen.
void PaintNotebook(Notebook& notebook, oNativePort& port, const BoxRect& box);

// One view of a notebook: a scrolling pane that hands its events on. It also works without a
// window, and then only remembers where one would be.
#pragma once

#include "notebook/notebook.h"
#include "portable/ui/scroll_pane.h"

class FileView : public oScrollPane {
 public:
  FileView(Notebook& shown, const WindowLayout& layout);
  ~FileView() override;

  // From then on the view belongs to its window.
  void openWindow();
  bool hasWindow() const { return parent != nullptr; }
  // Closes without a question; the view is gone afterwards.
  void discard();
  // Leaves its notebook for another one.
  void show(Notebook& other, const WindowLayout& layout);

  WindowLayout windowLayout() const;
  void updateTitle();
  // Whenever the size of the notebook's root has changed.
  void fitContent();
  bool queryClose();

  void drawContent(const BoxRect& area) override;
  PointDescription describePoint(BoxPoint point) override;
  void mouseDown(BoxPoint point) override;
  void rightMouseDown(BoxPoint point) override;
  bool keyChar(int code) override;
  bool doubleByteChar(int character) override;
  void showHighlight(bool shown) override;
  void periodicUpdate() override;
  bool idleStep() override;
  bool canClose() override { return queryClose(); }
  void becomeActive() override;

  Notebook* notebook;
  int wrappedWidth = 0;  // for which the texts of failed conclusions are broken into lines

 private:
  void restoreScrolling();

  WindowLayout layout_;
  std::optional<std::string> listedName_;  // in the menu of open notebooks
};

// One view of a notebook: its window, title and scrolling. What it shows and what keys and presses
// do in it is `NotebookView`'s. Without a window it only remembers where one would be.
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
  virtual platform::Size contentExtent() { return {}; }
  bool queryClose();

  bool idleStep() override;
  bool canClose() override { return queryClose(); }
  void becomeActive() override;

  Notebook* notebook;

 private:
  void restoreScrolling();

  WindowLayout layout_;
  std::optional<std::string> listedName_;  // in the menu of open notebooks
};

// Not while it is minimised: what is not seen must not be edited.
bool MayEditNotebook();

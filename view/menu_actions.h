// What the items of the menu bar do. Each room offers a list of its own, which the shell joins.
#pragma once

#include <functional>
#include <vector>

#include "notebook/prefs.h"

struct MenuAction {
  int id;  // a `MenuCommand`
  std::function<void()> run;
  // Both may be empty. They are asked whenever the menus follow the current notebook.
  std::function<bool()> isChecked;
  std::function<bool()> isEnabled;
  // Without a notebook, such an item does nothing and keeps its marks.
  bool needsNotebook = true;
  // Apply mode judges a command code itself; every other item ends it.
  bool sendsCode = false;
};
using MenuActions = std::vector<MenuAction>;

// Hands a command code to the executor, as the item's key does.
MenuAction CodeAction(int id, int code);
// Flips a preference of the notebook, and is checked while it is on.
MenuAction ToggleAction(int id, bool NotebookPrefs::*option);
MenuAction PreferenceDialogAction(int id, PrefGroup group);
MenuAction WithoutNotebook(MenuAction action);

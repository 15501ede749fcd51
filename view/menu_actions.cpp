/*
 * Builds menu items whose callbacks keep just a code, an option or a group.
 */
#include "view/menu_actions.h"

#include "notebook/notebook.h"
#include "view/executor.h"

MenuAction CodeAction(int id, int code) {
  return {.id = id, .run = [code] { ExecuteCommand(code); }, .sendsCode = true};
}

MenuAction ToggleAction(int id, bool NotebookPrefs::*option) {
  // The mark is read from gCurrentNotebook at each call, so it follows a change of notebook.
  return {id, [option] { TogglePreference(option); },
          [option] { return gCurrentNotebook->prefs.*option; }};
}

MenuAction PreferenceDialogAction(int id, PrefGroup group) {
  return {id, [group] { EditPreferenceGroup(group); }};
}

MenuAction WithoutNotebook(MenuAction action) {
  action.needsNotebook = false;
  return action;
}

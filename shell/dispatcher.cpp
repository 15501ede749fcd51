/*
 * Gathers the menu actions of the different rooms into one table by id, and uses that table both
 * to run a chosen item and to set its check mark and enabled state. InstallDispatcher hangs the
 * functions into the shell, notebook and view calls. A choice from a context menu ends in the same
 * DispatchMenuCommand as one from the frame.
 */
#include "shell/dispatcher.h"

#include <map>

#include "commands/command_table.h"
#include "commands/solving/apply_mode.h"
#include "engine/terms/error_term.h"
#include "examples/examples.h"
#include "graphs/graph_menu.h"
#include "interchange/interchange.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "notebook/undo.h"
#include "platform/windows/queue.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/cursor.h"
#include "portable/ui/menus.h"
#include "shell/help/help_menu.h"
#include "shell/keyboard.h"
#include "shell/main_menu.h"
#include "shell/palettes/palette_window.h"
#include "shell/palettes/toolbars.h"
#include "tables/table_commands.h"
#include "view/menu_commands.h"
#include "view/view_calls.h"

namespace {

constexpr MenuActions (*kActionLists[])() = {
    ShellMenuActions, PaletteMenuActions,     ToolbarMenuActions,
    TableMenuActions, ComputeMenuActions,     GraphMenuActions,
    HelpMenuActions,  InterchangeMenuActions, ExampleMenuActions,
};

// Built at the first call and kept. emplace leaves an existing entry alone, so when two lists
// share an id the one earlier in kActionLists wins.
const std::map<int, MenuAction>& Actions() {
  static const auto kById = [] {
    std::map<int, MenuAction> byId;
    for (const auto list : kActionLists)
      for (const MenuAction& action : list()) byId.emplace(action.id, action);
    return byId;
  }();
  return kById;
}

// The executor judges a command code itself.
bool CanAct(const MenuAction& action) {
  return action.sendsCode || !action.needsNotebook || MayEditNotebook();
}

void UpdateMenus() {
  LoadReturnKeyCommands();
  RefreshPaletteWindow();
  for (const auto& [id, action] : Actions()) {
    // A skipped item keeps the marks it had.
    if (!CanAct(action)) continue;
    if (action.isChecked) oCheckMenuItem(id, action.isChecked());
    if (action.isEnabled) oEnableMenuItem(id, action.isEnabled());
  }
}

void ShowContextMenu(ContextMenu which) {
  const platform::Menu* menu =
      gMainMenu->findMenu(which == ContextMenu::Compute ? MenuNumber::Compute : MenuNumber::Edit);
  const int id = platform::RunPopupMenu(*menu, platform::Input().pointer);
  // The keys may have changed while the popup was open, so they are read before the command runs.
  ReadModifierKeys();
  DispatchMenuCommand(id);
}

}  // namespace

bool IsMenuCommand(int id) { return Actions().contains(id); }

// A known action that CanAct turns down still gives true; false can come just from the callback
// for ids outside the table.
bool DispatchMenuCommand(int id) {
  bool known = true;
  const MenuAction* const action = IsMenuCommand(id) ? &Actions().at(id) : nullptr;
  const auto run = [&] {
    const ScopedSet before(gSelectedForCommand, PathsOfSelection());
    if (!action)
      known = oRunMenuCommandCallback(id);
    else if (CanAct(*action))
      action->run();
  };
  // The clean-up below stands outside this call, so it also follows a command whose error was
  // shown.
  oRunShowingErrors([&] { action && action->sendsCode ? run() : RunBetweenKeys(run); });
  ClearErrorTerm();
  oEndBusyCursor();
  return known;
}

void InstallDispatcher() {
  gShellCalls.menuCommand = DispatchMenuCommand;
  gNotebookCalls.updateMenus = UpdateMenus;
  gViewCalls.showContextMenu = ShowContextMenu;
}

// What the command codes do that keys, menu items and palette cells send. Each room registers those
// that run in it, when it fills its upcalls at start-up. Codes that type, delete or select are no
// such actions: the executor runs them on each selected item.
#pragma once

#include <functional>
#include <vector>

struct CommandAction {
  int code;  // of boxes/command_codes.h
  std::function<void()> run;
};

enum class WorksOn {
  Program,     // without a notebook, too, or on one as a whole, also while it is minimised
  Notebook,    // a comment that is being edited stays so
  Statements,  // such a comment is the selection meanwhile, and then gets its caret back
};

// A code that is registered again gets the new action.
void RegisterCommands(WorksOn worksOn, const std::vector<CommandAction>& actions);

// Not so what works on the program. All that is not registered types or selects.
bool EditsNotebook(int code);
// Answers whether the code has an action.
bool RunRegisteredCommand(int code);

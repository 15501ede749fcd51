#include "view/command_actions.h"

#include <optional>
#include <unordered_map>

#include "notebook/comments.h"
#include "notebook/notebook.h"

namespace {

struct Registered {
  WorksOn worksOn;
  std::function<void()> run;
};

std::unordered_map<int, Registered>& Commands() {
  static std::unordered_map<int, Registered> byCode;
  return byCode;
}

}  // namespace

void RegisterCommands(WorksOn worksOn, const std::vector<CommandAction>& actions) {
  for (const auto& [code, run] : actions)
    Commands().insert_or_assign(code, Registered{worksOn, run});
}

bool EditsNotebook(int code) {
  const auto found = Commands().find(code);
  return found == Commands().end() || found->second.worksOn != WorksOn::Program;
}

bool RunRegisteredCommand(int code) {
  const auto found = Commands().find(code);
  if (found == Commands().end()) return false;
  const auto& [worksOn, run] = found->second;
  std::optional<ScopedCommentPause> pause;
  if (worksOn == WorksOn::Statements) pause.emplace();
  run();
  return true;
}

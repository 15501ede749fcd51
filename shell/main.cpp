#include <cstdlib>

#include "platform/application.h"
#include "platform/clipboard.h"
#include "shell/app.h"

namespace {

int Run(const std::vector<std::string>& arguments) {
  CQVApp app;
  if (!app.fInitApplication(arguments)) return EXIT_FAILURE;
  app.Run();
  return EXIT_SUCCESS;
}

}  // namespace

int main(int argc, char** argv) {
  if (!platform::HasDisplay() && !std::getenv("QT_QPA_PLATFORM")) {
    ReportOnTerminal(StartFailure::NoDisplay);
    return EXIT_FAILURE;
  }
  platform::ExitKeepingClipboard(Run({argv + 1, argv + argc}));
}

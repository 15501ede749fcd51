#include <cstdlib>

#include "platform/application.h"
#include "shell/app.h"

int main(int argc, char** argv) {
  if (!platform::HasDisplay() && !std::getenv("QT_QPA_PLATFORM")) {
    ReportOnTerminal(StartFailure::NoDisplay);
    return EXIT_FAILURE;
  }
  CQVApp app;
  if (!app.fInitApplication(std::vector<std::string>(argv + 1, argv + argc))) return EXIT_FAILURE;
  app.Run();
  return EXIT_SUCCESS;
}

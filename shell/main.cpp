#include <cstdlib>

#include "interchange/desktop/crash_reporter.h"
#include "interchange/desktop/registration.h"
#include "platform/desktop/application.h"
#include "platform/desktop/clipboard.h"
#include "platform/desktop/system.h"
#include "shell/app.h"

namespace {

int Run(const std::vector<std::string>& arguments) {
  // These two reach beyond the process, so they stand where no test comes by.
  CrashReporter::InstallFilter(CrashReporter::UsualPlaces(), RescueNotebooks);
  CQVApp app;
  const bool started = app.fInitApplication(arguments);
  RegisterWithDesktop(platform::ProgramFile(), app.wantsSetup);
  if (!started) return EXIT_FAILURE;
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

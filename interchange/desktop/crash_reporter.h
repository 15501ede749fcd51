// When the program crashes, it writes a report, tries to rescue what is not saved, shows the report
// on a page in the browser and ends with 1.
#pragma once

#include <string>
#include <string_view>

#include "interchange/desktop/crash_report.h"

using PageText = FixedText<256 * 1024>;

// All that needs memory or a lock is found out beforehand.
class CrashReporter {
 public:
  struct Places {
    std::string program;         // the report goes beside it,
    std::string fallbackFolder;  // or else here
    std::string pageTemplate;
    std::string temporaryFolder;  // for the page
  };
  static Places UsualPlaces();

  // From here on, to the end of the process. It would hide crashes from tests and sanitizers.
  // `rescue` runs in a copy of the crashed process, which may crash or hang in turn.
  static void InstallFilter(Places places, void (*rescue)());

  explicit CrashReporter(Places places);
  // False when there is no template.
  bool BuildCrashPage(PageText& page, std::string_view report) const;

 private:
  static void TopLevelExceptionFilter(int, siginfo_t* signal, void* context);
  void saveReport(const Crash& crash, std::string_view report) const;
  void OpenCrashPage(std::string_view page) const;

  Places places_;
  std::string productVersion_, platform_, baseElement_;
  std::chrono::seconds aheadOfUtc_;
};

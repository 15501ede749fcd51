/*
 * Catches fatal signals and turns them into a saved report, a rescue attempt and a page in the
 * browser. InstallFilter prepares what the handler will need, such as texts, places, a spare stack
 * and shared memory, and then sets TopLevelExceptionFilter for each signal in kCrashSignals. The
 * handler saves the report first, runs the rescue in a forked child, and then builds and opens the
 * page, so a failure in a later step leaves the earlier results in place. It works in static
 * buffers and ends the process itself.
 */
#include "interchange/desktop/crash_reporter.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <climits>
#include <cstdlib>
#include <ctime>
#include <filesystem>

#include "interchange/desktop/platform_text.h"
#include "interchange/html.h"
#include "platform/desktop/system.h"
#include "portable/runtime/files.h"
#include "portable/runtime/resources.h"
#include "portable/ui/file_kinds.h"

namespace {

using PathText = FixedText<PATH_MAX>;
constexpr int kCrashSignals[] = {SIGSEGV, SIGILL, SIGFPE, SIGTRAP, SIGBUS, SIGABRT};
constexpr mode_t kPrivateFile = S_IRUSR | S_IWUSR;

const CrashReporter* gCrashReporter = nullptr;
void (*gRescue)() = nullptr;
char* gRescueFile = nullptr;  // shared with the child that writes it

void WriteAndClose(int file, std::string_view text) {
  // write may take less than it was given, so the rest is offered again. An error or a count of 0
  // ends the loop, and what is left is dropped.
  for (ssize_t count; !text.empty() && (count = write(file, text.data(), text.size())) > 0;)
    text.remove_prefix(count);
  close(file);
}

// False means that the file could not be opened. The text is emptied in either case, and whatever
// exceeds its capacity is cut off.
bool ReadTextFileInto(const char* path, PageText& text) {
  text.clear();
  const int file = open(path, O_RDONLY | O_CLOEXEC);
  if (file < 0) return false;
  char piece[4096];
  for (ssize_t count; (count = read(file, piece, sizeof piece)) > 0;)
    text << std::string_view(piece, count);
  close(file);
  return true;
}

// Valid until the next call.
std::string_view HtmlEscape(std::string_view text) {
  static PageText escaped;
  escaped.clear();
  // A lone ampersand shows as itself.
  for (const char& c : text)
    escaped << (c == '&' || HtmlEntityOf(c).empty() ? std::string_view(&c, 1) : HtmlEntityOf(c));
  return escaped.view();
}

std::string PathToFileUrl(std::string_view path) {
  // Each byte can grow to three, as '#' does when it becomes %23, hence three times the longest
  // path.
  FixedText<3 * PATH_MAX> url;
  url << "file://";
  for (const char& c : path)
    if (std::string_view("\"#%?").find(c) == path.npos)
      url << std::string_view(&c, 1);
    else
      url << "%" << Hex(c, 2);
  return url.c_str();
}

void MakeFolders(std::string_view folder) {
  // Starting at 1 skips the root. "/home/a/b/" makes /home, /home/a and /home/a/b, while a last
  // part without a slash after it would not be made. Folders that exist already make mkdir fail,
  // which does no harm.
  for (auto end = folder.find('/', 1); end != folder.npos; end = folder.find('/', end + 1))
    mkdir((PathText() << folder.substr(0, end)).c_str(), S_IRWXU);
}

// Others can guess the name and write to the folder, so only a new file will do.
int MakeTempPagePath(std::string_view folder, PathText& path) {
  constexpr int kMaxTries = 2000;
  using namespace std::chrono;
  const std::uint64_t ticks = steady_clock::now().time_since_epoch() / 1ms;
  for (int tries = 0; tries < kMaxTries; ++tries) {
    path.clear();
    path << folder << "QVKCrashReport_" << Digits{ticks + tries} << ".html";
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, kPrivateFile);
    // Just a name already taken is worth another try, with the next number. Any other error would
    // come back each time, so it is returned at once as a negative file.
    if (file >= 0 || errno != EEXIST) return file;
  }
  return -1;
}

// What the child leaves half written goes with it.
void RescueInChild() {
  constexpr int kPatienceSeconds = 5;
  constexpr int kLooksPerSecond = 100;
  // The plain fork would wait for the allocator.
  const pid_t child = _Fork();
  if (child < 0) return;
  if (child == 0) {
    // A crash in the rescue should end the child, not start a second report from within it.
    for (const int number : kCrashSignals) signal(number, SIG_DFL);
    // A forked child does not inherit the parent's alarm, so it needs one of its own in case the
    // rescue hangs.
    alarm(kPatienceSeconds);
    gPrivateFileNote = gRescueFile;
    gRescue();
    _exit(EXIT_SUCCESS);
  }
  int status = EXIT_FAILURE;
  // 6 times 100 looks, 10 ms apart, make about 6 seconds, one more than the child's alarm allows
  // it. waitpid gives 0 while the child still runs. If it never finishes, status keeps its
  // starting value and the file is removed as after a failure.
  for (int looks = (kPatienceSeconds + 1) * kLooksPerSecond;
       looks > 0 && waitpid(child, &status, WNOHANG) == 0; --looks)
    usleep(1'000'000 / kLooksPerSecond);
  if (status != EXIT_SUCCESS) unlink(gRescueFile);
}

std::chrono::seconds AheadOfUtc() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  return std::chrono::seconds(local.tm_gmtoff);
}

}  // namespace

CrashReporter::Places CrashReporter::UsualPlaces() {
  std::error_code none;
  const std::filesystem::path temporary = std::filesystem::temp_directory_path(none);
  // The name of the page is put straight after this folder, so it must end in a slash; appending
  // an empty part adds one.
  return {platform::ProgramFile(), platform::UserDataFolder(),
          oFindProgramFile("CrashPage/crash.html"), none ? "/tmp/" : temporary / ""};
}

// places_ is declared first in the class and so is filled first, which baseElement_ relies on. The
// page is opened from the temporary folder, and the base element leads its relative links back to
// where the template is.
CrashReporter::CrashReporter(Places places)
    : places_(std::move(places)),
      productVersion_(oLoadResString(ProductString::Version)),
      platform_(DescribePlatform(ThisSystemVersion())),
      baseElement_("<base href=\"" + PathToFileUrl(oBuildPath(places_.pageTemplate, "")) + "\"/>"),
      aheadOfUtc_(AheadOfUtc()) {}

void CrashReporter::InstallFilter(Places places, void (*rescue)()) {
  // Never deleted, as the handler may need it up to the last moment. All three globals are set
  // before the first sigaction, since a signal can come right after it.
  gCrashReporter = new CrashReporter(std::move(places));
  gRescue = rescue;
  // A shared mapping stays common to both sides of a fork, so the parent can read the path that
  // the child leaves here. Ordinary memory would show it the state from before the fork.
  gRescueFile = static_cast<char*>(
      mmap(nullptr, PATH_MAX, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  // The program's own stack may be what has run out. The rescue needs as much.
  static char spareStack[8 << 20];
  const stack_t stack{.ss_sp = spareStack, .ss_size = sizeof spareStack};
  sigaltstack(&stack, nullptr);
  struct sigaction action {};
  action.sa_sigaction = TopLevelExceptionFilter;
  // SA_NODEFER lets the same signal in again while the handler runs. Without it, a fault during
  // the stack walk would end the process before AbandonStackWalk could be called.
  action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
  for (const int number : kCrashSignals) sigaction(number, &action, nullptr);
}

void CrashReporter::TopLevelExceptionFilter(int, siginfo_t* signal, void* context) {
  constexpr int kPatienceSeconds = 20;
  static std::atomic_flag entered;
  static ReportText report;
  static PageText page;

  AbandonStackWalk();
  // A second crash, in the report itself or on another thread, ends the process here, as the
  // static buffers can serve just one report.
  if (entered.test_and_set()) _exit(EXIT_FAILURE);
  // Another thread may hold the loader's lock for ever.
  alarm(kPatienceSeconds);
  const CrashReporter& self = *gCrashReporter;
  const Crash crash{
      *signal, *static_cast<const ucontext_t*>(context),
      std::chrono::local_seconds(std::chrono::seconds(std::time(nullptr)) + self.aheadOfUtc_),
      self.places_.program};
  WriteCrashReport(report, crash);
  self.saveReport(crash, report.view());
  RescueInChild();
  if (self.BuildCrashPage(page, report.view())) self.OpenCrashPage(page.view());
  _exit(EXIT_FAILURE);
}

void CrashReporter::saveReport(const Crash& crash, std::string_view report) const {
  const std::size_t nameStart = crash.program.rfind('/') + 1;
  const std::string_view name = crash.program.substr(nameStart);
  const CrashTime at(crash.time);
  const auto openIn = [&](std::string_view folder) {
    PathText path;
    // For /opt/qv/app.bin at 07:08:09 on 5 March 2024 this gives
    // /opt/qv/app.03-05-2024-070809.rpt. A name without a dot is kept whole.
    path << folder << name.substr(0, name.rfind('.')) << "." << at.month << "-" << at.day << "-"
         << at.year << "-" << at.hour << at.minute << at.second << ".rpt";
    // A second report within the same second is added to the first. O_NOFOLLOW refuses a symbolic
    // link under that name.
    return open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_NOFOLLOW | O_CLOEXEC, kPrivateFile);
  };
  int file = openIn(crash.program.substr(0, nameStart));
  if (file < 0) {
    MakeFolders(places_.fallbackFolder);
    file = openIn(places_.fallbackFolder);
  }
  if (file >= 0) WriteAndClose(file, report);
}

bool CrashReporter::BuildCrashPage(PageText& page, std::string_view report) const {
  if (!ReadTextFileInto(places_.pageTemplate.c_str(), page)) return false;
  ReplaceAllInString(page, "$productVersion$", HtmlEscape(productVersion_));
  ReplaceAllInString(page, "$platformInfo$", HtmlEscape(platform_));
  // The report goes in after the version and the platform, so text in it that looks like their
  // tokens stays as it is.
  ReplaceAllInString(page, "$crashReport$", HtmlEscape(report));
  ReplaceAllInString(page, "<!-- BASE -->", baseElement_);
  return true;
}

void CrashReporter::OpenCrashPage(std::string_view page) const {
  PathText path;
  const int file = MakeTempPagePath(places_.temporaryFolder, path);
  if (file < 0) return;
  WriteAndClose(file, page);
  // The crashed process returns here to end, and also when the fork fails. The child gets a
  // session of its own, so that the browser does not go down with the program's terminal.
  if (_Fork() != 0) return;
  setsid();
  execlp("xdg-open", "xdg-open", path.c_str(), nullptr);
  // Reached when xdg-open could not be started; without it the child would go on as a second copy
  // of the handler.
  _exit(EXIT_FAILURE);
}

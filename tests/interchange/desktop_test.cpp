/*
 * Checks what the program leaves on the desktop around it: registry entries, the system's name in
 * a crash page, a report set into that page, and the remains of a real crash. The first three
 * tests call the code directly and compare text. The last crashes a child process that has a
 * rescue hook and a script named `xdg-open` on its path, and the parent then reads the report, the
 * rescued copy and the page.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <cstdlib>
#include <fstream>
#include <memory>

#include "interchange/desktop/crash_reporter.h"
#include "interchange/desktop/platform_text.h"
#include "interchange/desktop/registry.h"
#include "portable/runtime/files.h"
#include "portable/runtime/streams.h"
#include "tests/driver/temporary_folder.h"

using testing::ExitedWithCode;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

TEST(Registry, EachStartRenewsTheTypeAndKeepsWhatOthersAddedToTheClass) {
  constexpr char kProgram[] = "/opt/my \"tools\"/quorvane";
  constexpr char kClass[] = R"(clsid\{7E31A9C4-2D58-4B0F-8E67-C5D9104A3B82})";
  Registry first;
  RegisterNotebookFileTypes(first, kProgram);
  RegisterOleServer(first, kProgram);
  // Starting from the first registry's text stands for the next start of the program, at which
  // registering again must change nothing.
  Registry second(first.text());
  RegisterOleServer(second, kProgram);
  EXPECT_EQ(second.text(), first.text());
  EXPECT_EQ(second.value("quorvane"), "Quorvane Forge Notebook");
  EXPECT_EQ(second.value(".vdp", "Content Type"), "plugin/x-veridane");
  EXPECT_EQ(second.value(R"(quorvane\shell\open\command)"), kProgram + std::string(" %1"));

  // Someone else's entry goes under three keys. Registering again clears the one under `quorvane`,
  // while those under `quorvane2` and the class survive.
  for (const char* key : {"quorvane", "quorvane2", kClass})
    second.SetClassesRootValue(key, "mine", "1");
  RegisterOleServer(second, kProgram);
  EXPECT_FALSE(second.value(R"(quorvane\mine)"));
  EXPECT_TRUE(second.value(R"(quorvane2\mine)"));
  EXPECT_TRUE(second.value(kClass + std::string(R"(\mine)")));
}

TEST(CrashPage, NamesTheSystem) {
  using enum SystemVersion::Family;
  // A build is cut to its low 16 bits: 0x10ECE becomes 0x0ECE, which prints as 3790, while 1381
  // stays as it is.
  const std::pair<SystemVersion, const char*> kCases[] = {
      {{.osRelease = "NAME=x\nPRETTY_NAME=\"Some OS 12\"\n", .kernel = "K 6"}, "Some OS 12, K 6\n"},
      {{.kernel = "K 6"}, "K 6\n"},
      {{.family = Windows9x, .major = 4, .minor = 10, .servicePack = " A"},
       "Microsoft Windows 98 SE "},
      {{.family = WindowsNt, .major = 5, .minor = 2, .build = 0x10ECE, .suites = 0x400},
       "Microsoft Windows Server 2003, Web Edition  (Build 0.0-3790)\n"},
      {{.family = WindowsNt,
        .major = 4,
        .build = 1381,
        .servicePack = "service pack 6",
        .productType = "WinNT",
        .hasServicePack6a = true},
       "Microsoft Windows NT Workstation 4.0 Service Pack 6a (Build 1381)\n"},
  };
  for (const auto& [version, text] : kCases) EXPECT_EQ(DescribePlatform(version), text);
}

TEST(CrashPage, EscapesTheReportAndNeverOverflows) {
  const TemporaryFolder folder;
  const CrashReporter reporter({.pageTemplate = folder / "crash.html"});
  const auto page = std::make_unique<PageText>();
  // The template does not exist yet, so building must fail.
  EXPECT_FALSE(reporter.BuildCrashPage(*page, "report"));

  std::ofstream(folder / "crash.html") << "<!-- BASE -->[$crashReport$]";
  // The report contains the placeholder itself, which must come out as text and not be filled in
  // again.
  ASSERT_TRUE(reporter.BuildCrashPage(*page, R"(<b> & "$crashReport$")"));
  EXPECT_EQ(page->view(),
            "<base href=\"file://" + folder / "" + "\"/>[&lt;b&gt; & &quot;$crashReport$&quot;]");
  // Each quote becomes the six characters of `&quot;`, so 100,000 of them need 600,000. The page
  // stops at 262,144 and still counts as built.
  ASSERT_TRUE(reporter.BuildCrashPage(*page, std::string(100'000, '"')));
  EXPECT_EQ(page->view().size(), 256u * 1024);
}

// Unless exactly one file matches, the answer is a text that no report starts with, so the
// caller's check fails.
std::string OnlyFileIn(const std::string& folder, std::string_view extension) {
  std::vector<std::string> found;
  for (const auto& entry : std::filesystem::directory_iterator(folder))
    if (entry.path().extension() == extension) found.push_back(entry.path());
  return found.size() == 1 ? oReadFile(found[0]) : "not one file";
}

volatile bool gGoesOn = true;

// The addition after the call prevents a tail call, and the volatile flag hides that the recursion
// has no end, so each level takes stack until none is left.
[[gnu::noinline]] int Recurse() { return gGoesOn ? Recurse() + gGoesOn : 0; }

void JumpIntoNothing() {
  void (*volatile nowhere)() = reinterpret_cast<void (*)()>(0x1000);
  nowhere();
}

// The hooks take no arguments, so the path of the copy reaches them through this global, set
// before each crash.
std::string gCopy;

void Rescue() { oOFileStream(gCopy, oOFileStream::Private()).write("work").close(); }

// Overflows the stack inside the hook, with the copy begun but not closed. No part of it may
// remain, and the report must still name the first failure.
void RescueHalf() {
  oOFileStream copy(gCopy, oOFileStream::Private());
  copy.writeRaw("wo");
  Recurse();
}

TEST(CrashDeathTest, LeavesAReportAndAWholeCopyOrNoneAndOpensThePage) {
  struct Case {
    void (*crash)();
    const char *firstLine, *stack;
    void (*rescue)();
    const char* rescued;
  };
  const Case kCases[] = {
      {[] { Recurse(); }, "Exception code: C0000005 ACCESS_VIOLATION\n", "Module list", Rescue,
       "work"},
      {JumpIntoNothing, "Exception code: C0000005 ACCESS_VIOLATION\n", "Logical addr", Rescue,
       "work"},
      {std::abort, "Exception code: 00000006 SIGABRT\n", "abort+", RescueHalf, ""},
  };
  for (const auto& [crash, firstLine, stack, rescue, rescued] : kCases) {
    const TemporaryFolder folder;
    std::filesystem::create_directory(folder / "copies");
    gCopy = folder / "copies/a.rec";
    const auto run = [&, crash = crash, rescue = rescue] {
      // Runs in the child alone, so the parent's path is untouched.
      setenv("PATH", (folder / "").c_str(), true);
      CrashReporter::InstallFilter({folder / "no.such/quorvane", folder / "data/own/",
                                    TESTS_FOLDER "/../share/CrashPage/crash.html", folder / ""},
                                   rescue);
      crash();
    };
    // The stand-in for the browser speaks through a pipe, for which reading waits.
    mkfifo((folder / "opened").c_str(), S_IRWXU);
    std::ofstream(folder / "xdg-open") << "#!/bin/sh\necho \"$1\" >" << folder / "opened\n";
    chmod((folder / "xdg-open").c_str(), S_IRWXU);
    // Opened for reading and writing, a pipe on Linux does not wait for its other end, and it
    // keeps the script's line after the script has gone. It must therefore be open before the
    // crash.
    std::fstream opened(folder / "opened");
    ASSERT_EXIT(run(), ExitedWithCode(1), "");

    const std::string report = OnlyFileIn(folder / "data/own", ".rpt");
    ASSERT_THAT(report, StartsWith(firstLine));
    EXPECT_THAT(report, HasSubstr(stack));
    if (*rescued)
      EXPECT_EQ(oReadFile(gCopy), rescued);
    else
      EXPECT_TRUE(std::filesystem::is_empty(folder / "copies"));
    std::string page;
    std::getline(opened, page);
    EXPECT_THAT(oReadFile(page), HasSubstr(firstLine));
  }
}

}  // namespace

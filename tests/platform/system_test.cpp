/*
 * Exercises the services taken from the desktop: digests and random bytes, the clipboard, passing
 * files to a running instance, and opening addresses with an external program. Where a result
 * arrives later, the tests pump the event queue until a Frame's procedure has stored it.
 * Environment variables are pointed at temporary folders for the duration of a test. The last test
 * checks that prompts nobody has answered throw instead of blocking.
 */
#include "platform/desktop/system.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/desktop/clipboard.h"
#include "platform/testing/testing.h"

namespace platform {
namespace {

TEST(Secrets, DigestMatchesThePublishedVector) {
  EXPECT_EQ(PasswordDigest("password", "salt", 4096),
            "\xc5\xe4\x78\xd5\x92\x88\xc8\x41\xaa\x53\x0d\xb6\x84\x5c\x4c\x8d"
            "\x96\x28\x93\xa0\x01\xce\x4e\x11\xa4\x96\x38\x73\xaa\x98\x13\x4a");
  EXPECT_EQ(RandomBytes(16).size(), 16u);
  // Two draws of 16 bytes agree by chance once in 2^128 runs.
  EXPECT_NE(RandomBytes(16), RandomBytes(16));
}

TEST(Clipboard, KeepsTextAndNamedFormatsUntilReplaced) {
  // The length is given because a literal alone would end at the zero byte.
  const std::string bytes("\0\xFF", 2);
  SetClipboard("caf\xE9\r\nx\ry", {{"Some Format", bytes}});
  // Both a carriage return with line feed and a lone carriage return come back as a line feed.
  EXPECT_EQ(ClipboardText(), "caf\xE9\nx\ny");
  EXPECT_EQ(ClipboardBytes("Some Format"), bytes);

  // Setting the clipboard replaces everything on it, so giving no text also removes the earlier
  // text.
  SetClipboard(std::nullopt, {{"image/png", "x"}});
  EXPECT_FALSE(ClipboardText());
  EXPECT_FALSE(ClipboardHas("Some Format"));
}

TEST(HandOver, PathsArriveWholeAndAbsolute) {
  std::vector<std::string> received;
  Frame frame("Frame", [&received](const Event& event) { received.push_back(event.text); });
  // A folder of its own for the socket, so that no running instance is met.
  std::string folder = std::filesystem::temp_directory_path() / "hand-over-XXXXXX";
  setenv("XDG_RUNTIME_DIR", mkdtemp(folder.data()), true);
  const std::string longPath = "/" + std::string(3000, 'x') + "/é b.vdn";

  // Nobody accepts files yet. The next two lines let this same process play both the receiving and
  // the sending instance.
  EXPECT_FALSE(HandOverFiles({longPath}));
  AcceptHandedOverFiles();
  EXPECT_TRUE(HandOverFiles({longPath, "near.vdn"}));
  unsetenv("XDG_RUNTIME_DIR");
  std::filesystem::remove_all(folder);
  // The outer loop may end after the first path, but the inner one empties the queue each time
  // round.
  while (received.empty()) {
    WaitForEvents();
    while (const auto event = TakeEvent()) Dispatch(*event);
  }

  // The long path appears once, so nothing of the refused first attempt was kept.
  EXPECT_THAT(received, ::testing::ElementsAre(
                            longPath, (std::filesystem::current_path() / "near.vdn").string()));
}

TEST(Desktop, AnOpenerIsNotWaitedForButItsFailureArrives) {
  std::vector<std::string> failed;
  Frame frame("Frame", [&failed](const Event& event) {
    if (event.kind == EventKind::OpenFile) failed.push_back(event.text);
  });
  std::string folder = std::filesystem::temp_directory_path() / "opener-XXXXXX";
  const std::string path = getenv("PATH");
  // mkdtemp fills in the folder's name in place, so this has to come before the opener's path is
  // built. Standing first in PATH, the folder's script is found before an installed one.
  setenv("PATH", (mkdtemp(folder.data()) + (":" + path)).c_str(), true);
  const std::string opener = folder + "/xdg-open";
  // It fails only once it may, which is after the call has returned.
  std::ofstream(opener) << "#!/bin/sh\n[ \"$1\" = https://host/a%20b ] && exit\nuntil [ -e "
                        << folder << "/go ]; do sleep 0.01; done\nexit 3\n";
  std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
  EXPECT_TRUE(OpenWithDesktop("https://host/a%20b"));
  // The script waits on this path until the file go exists, which is created only after both
  // calls. A call that waited for its opener would hang here.
  EXPECT_TRUE(OpenWithDesktop("/no one's.page"));
  std::ofstream(folder + "/go");
  while (failed.empty()) {
    WaitForEvents();
    while (const auto event = TakeEvent()) Dispatch(*event);
  }
  // The space is escaped and the path becomes a file address. The web address is missing because
  // it reached the script unchanged, where escaping its %20 again would have made it fail as well.
  EXPECT_THAT(failed, ::testing::ElementsAre("file:///no%20one's.page"));
  setenv("PATH", path.c_str(), true);
  std::filesystem::remove_all(folder);
}

TEST(Driver, NothingWaitsForAPerson) {
  testing::Driver driver;
  EXPECT_THROW(ShowMessageBox({.text = "Sure?", .buttons = BoxButtons::YesNo}),
               testing::Unanswered);
  EXPECT_THROW(AskFileToSave({}), testing::Unanswered);
  EXPECT_THROW(RunPopupMenu({}, {}), testing::Unanswered);
  EXPECT_THROW(TakeDragEvent(1), testing::Unanswered);

  Dialog dialog({.id = 7, .size = {50, 50}}, {});
  EXPECT_THROW(dialog.run(), testing::Unanswered);
  // An answer that leaves the dialog open counts as none.
  driver.answerDialog(7, [](Dialog&) {});
  EXPECT_THROW(dialog.run(), testing::Unanswered);
}

}  // namespace
}  // namespace platform

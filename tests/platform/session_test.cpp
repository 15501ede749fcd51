/*
 * Raises signals in a child process before it fetches input, and expects it to die of that signal
 * with the rescue callback's word on stderr.
 */
#include "platform/desktop/session.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdio>

#include "platform/windows/queue.h"

namespace {

void ReceiveWhileBusy(int signal) {
  std::signal(signal, SIG_DFL);
  platform::WatchSession({.rescue = [] { std::fputs("rescued", stderr); }});
  // Has to be survived, as death by this signal would not match the expected one.
  std::raise(SIGXFSZ);
  std::raise(signal);
  std::raise(signal);
  platform::FetchInput();
}

TEST(SessionDeathTest, ASignalEndsTheProcessOnlyAfterTheRescueAndAFileTooLargeDoesNot) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  for (const int signal : {SIGTERM, SIGHUP, SIGQUIT})
    EXPECT_EXIT(ReceiveWhileBusy(signal), testing::KilledBySignal(signal), "rescued");
}

}  // namespace

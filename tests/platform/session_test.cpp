#include "platform/desktop/session.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdio>

#include "platform/windows/queue.h"

namespace {

void ReceiveWhileBusy(int signal) {
  std::signal(signal, SIG_DFL);
  platform::WatchSession({.rescue = [] { std::fputs("rescued", stderr); }});
  std::raise(signal);
  platform::FetchInput();
}

TEST(SessionDeathTest, ASignalEndsTheProcessOnlyAfterTheRescue) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(ReceiveWhileBusy(SIGTERM), testing::KilledBySignal(SIGTERM), "rescued");
  EXPECT_EXIT(ReceiveWhileBusy(SIGHUP), testing::KilledBySignal(SIGHUP), "rescued");
}

}  // namespace

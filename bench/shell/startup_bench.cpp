// From exec to the first painted notebook and back out, in a process of its own. The script runner
// stands in for the program, which would wait for a user; it starts and paints the same way.
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>

#include "platform/desktop/system.h"

namespace {

void StartUp(benchmark::State& state) {
  constexpr double kKilobytesInMegabyte = 1024;
  const std::string self = platform::ProgramFile();
  std::string runner = self.substr(0, self.rfind('/')) + "/notebook_script";
  std::string emptyScript = "/dev/null";
  char* const arguments[] = {runner.data(), emptyScript.data(), nullptr};

  posix_spawn_file_actions_t quiet;
  posix_spawn_file_actions_init(&quiet);
  posix_spawn_file_actions_addopen(&quiet, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
  rusage usage{};
  for (auto _ : state) {
    pid_t child = 0;
    int status = 0;
    if (posix_spawn(&child, runner.c_str(), &quiet, nullptr, arguments, environ) != 0 ||
        wait4(child, &status, 0, &usage) != child || status != 0) {
      state.SkipWithError("notebook_script did not run");
      break;
    }
  }
  posix_spawn_file_actions_destroy(&quiet);
  state.counters["peak_MB"] = usage.ru_maxrss / kKilobytesInMegabyte;
}
BENCHMARK(StartUp)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

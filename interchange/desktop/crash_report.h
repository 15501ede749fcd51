// The text that tells where a crash happened: its kind, the registers, the stack, the libraries.
// All of this may run in a signal handler.
#pragma once

#include <signal.h>
#include <ucontext.h>

#include <chrono>

#include "interchange/desktop/fixed_text.h"

using ReportText = FixedText<64 * 1024>;

struct Crash {
  const siginfo_t& signal;
  const ucontext_t& context;
  std::chrono::local_seconds time;
  std::string_view program;  // its path
};

struct CrashTime {
  explicit CrashTime(std::chrono::local_seconds time);
  Digits month, day, year, hour, minute, second;
};

void WriteCrashReport(ReportText& out, const Crash& crash);
// For the handler to call first: when the signal came from following a damaged stack, the report
// goes on without that, and this does not return.
void AbandonStackWalk();

// Empty for a code without a name.
std::string_view ExceptionCodeName(std::uint32_t code);

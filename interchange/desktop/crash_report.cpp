/*
 * Composes a crash report from the signal and machine state that a handler received: code, time,
 * faulting place, registers and call stack. WriteCrashReport puts the parts in order and tries the
 * stack by unwinding tables first; when WalkStack comes back empty, it follows saved frame
 * pointers instead. A fault during the unwinding raises a new signal, whose handler gets back into
 * WalkStack through AbandonStackWalk. The frames, the jump buffer and the flag that links these
 * two are globals, so one walk at a time may run.
 */
#include "interchange/desktop/crash_report.h"

#include <dlfcn.h>
#include <link.h>
#include <setjmp.h>
#include <sys/uio.h>
#include <unistd.h>
#include <unwind.h>

#include <span>
#include <utility>

namespace {

using Address = std::uintptr_t;
// Two hex digits for each byte, so 16 on a 64-bit processor.
constexpr int kAddressDigits = 2 * sizeof(Address);
constexpr int kMaxFrames = 128;

enum Code : std::uint32_t {
  kMisalignment = 0x80000002,
  kBreakpoint = 0x80000003,
  kAccessViolation = 0xC0000005,
  kIllegalInstruction = 0xC000001D,
  kFloatDivideByZero = 0xC000008E,
  kIntegerDivideByZero = 0xC0000094,
};

// These are Windows exception codes, more of them than CodeOf returns, since ExceptionCodeName
// takes any number. SIGABRT stands under its own number because CodeOf passes it through
// unchanged.
constexpr std::pair<std::uint32_t, std::string_view> kCodeNames[] = {
    {0x80000001, "GUARD_PAGE"},
    {kMisalignment, "DATATYPE_MISALIGNMENT"},
    {kBreakpoint, "BREAKPOINT"},
    {0x80000004, "SINGLE_STEP"},
    {kAccessViolation, "ACCESS_VIOLATION"},
    {0xC0000006, "IN_PAGE_ERROR"},
    {0xC0000008, "INVALID_HANDLE"},
    {kIllegalInstruction, "ILLEGAL_INSTRUCTION"},
    {0xC0000025, "NONCONTINUABLE_EXCEPTION"},
    {0xC0000026, "INVALID_DISPOSITION"},
    {0xC000008C, "ARRAY_BOUNDS_EXCEEDED"},
    {0xC000008D, "FLT_DENORMAL_OPERAND"},
    {kFloatDivideByZero, "FLT_DIVIDE_BY_ZERO"},
    {0xC000008F, "FLT_INEXACT_RESULT"},
    {0xC0000090, "FLT_INVALID_OPERATION"},
    {0xC0000091, "FLT_OVERFLOW"},
    {0xC0000092, "FLT_STACK_CHECK"},
    {0xC0000093, "FLT_UNDERFLOW"},
    {kIntegerDivideByZero, "INT_DIVIDE_BY_ZERO"},
    {0xC0000095, "INT_OVERFLOW"},
    {0xC0000096, "PRIV_INSTRUCTION"},
    {0xC00000FD, "STACK_OVERFLOW"},
    {SIGABRT, "SIGABRT"},
};

std::uint32_t CodeOf(const siginfo_t& signal) {
  switch (signal.si_signo) {
    case SIGSEGV: return kAccessViolation;
    case SIGILL: return kIllegalInstruction;
    case SIGFPE: return signal.si_code == FPE_INTDIV ? kIntegerDivideByZero : kFloatDivideByZero;
    case SIGTRAP: return kBreakpoint;
    case SIGBUS: return kMisalignment;
    default: return signal.si_signo;
  }
}

struct StackFrame {
  Address counter = 0;
  Address frame = 0;
};

#ifdef __x86_64__
StackFrame FaultingFrame(const mcontext_t& machine) {
  return {Address(machine.gregs[REG_RIP]), Address(machine.gregs[REG_RBP])};
}

void WriteRegisters(ReportText& out, const mcontext_t& machine) {
  constexpr std::pair<const char*, int> kRegisters[] = {
      {"RAX", REG_RAX}, {"RBX", REG_RBX}, {"RCX", REG_RCX}, {"RDX", REG_RDX}, {"RSI", REG_RSI},
      {"RDI", REG_RDI}, {"R8", REG_R8},   {"R9", REG_R9},   {"R10", REG_R10}, {"R11", REG_R11},
      {"R12", REG_R12}, {"R13", REG_R13}, {"R14", REG_R14}, {"R15", REG_R15}, {"RIP", REG_RIP},
      {"RSP", REG_RSP}, {"RBP", REG_RBP}};
  for (const auto& [name, place] : kRegisters)
    out << name << ":" << Hex(machine.gregs[place], kAddressDigits) << "\n";
  out << "Flags:" << Hex(machine.gregs[REG_EFL]) << "\n";
}
#else
// With a zero frame, WriteFramePointerStack prints one row and stops, as nothing can be read at
// address 0.
StackFrame FaultingFrame(const mcontext_t&) { return {}; }
void WriteRegisters(ReportText& out, const mcontext_t&) { out << "not known on this processor\n"; }
#endif

template <class Visit>
void ForEachModule(std::string_view program, Visit visit) {
  auto withPath = [&](const dl_phdr_info& module) {
    // The loader reports the main program with an empty name, so its path is put in here.
    visit(module, *module.dlpi_name ? module.dlpi_name : program);
  };
  // dl_iterate_phdr takes a plain function pointer, which a lambda without captures can become, so
  // the visitor itself travels through the void pointer. It may live on this stack because the
  // iteration is over before ForEachModule returns.
  const auto call = [](dl_phdr_info* module, std::size_t, void* function) {
    (*static_cast<decltype(withPath)*>(function))(*module);
    // Anything but 0 would end the iteration at this module.
    return 0;
  };
  dl_iterate_phdr(call, &withPath);
}

// Sections are the module's loaded segments, from 1.
struct ModulePlace {
  std::uint64_t section = 0;
  Address offset = 0;
  std::string_view path;
};

ModulePlace FindModuleSection(Address address, std::string_view program) {
  ModulePlace place;
  ForEachModule(program, [&](const dl_phdr_info& module, std::string_view path) {
    std::uint64_t section = 0;
    for (const auto& segment : std::span(module.dlpi_phdr, module.dlpi_phnum)) {
      if (segment.p_type != PT_LOAD) continue;
      ++section;
      // The subtraction is unsigned, so one comparison checks both ends. With the module at 0x7000
      // and a segment at 0x1000 of size 0x500, address 0x8200 gives offset 0x200 and matches,
      // while 0x7F00 wraps round to a huge number and does not.
      const Address offset = address - module.dlpi_addr - segment.p_vaddr;
      if (offset < segment.p_memsz) place = {section, offset, path};
    }
  });
  return place;
}

// An address in no module prints section 0, offset 0 and an empty path.
void WritePlace(ReportText& out, Address address, int sectionDigits, std::string_view program) {
  const auto [section, offset, path] = FindModuleSection(address, program);
  out << Hex(section, sectionDigits) << ":" << Hex(offset) << " " << path << "\n";
}

void WriteFrame(ReportText& out, StackFrame frame) {
  out << Hex(frame.counter, kAddressDigits) << "  " << Hex(frame.frame, kAddressDigits) << "  ";
}

StackFrame gFrames[kMaxFrames];
sigjmp_buf gAfterStackWalk;
volatile sig_atomic_t gWalkingStack = false;

// By the compiler's unwinding tables, from the fault outward; empty when they lead nowhere.
std::span<const StackFrame> WalkStack() {
  const auto note = [](_Unwind_Context* context, void* counted) {
    std::size_t& count = *static_cast<std::size_t*>(counted);
    int isInterrupted = 0;
    const Address counter = _Unwind_GetIPInfo(context, &isInterrupted);
    // The walk starts in the handler's own frames, which are of no interest. Nothing is noted
    // until the first frame stopped by a signal rather than by a call; from there on a count above
    // 0 lets the callers through. If no such frame turns up, the count stays 0 and the result is
    // empty.
    if (counter && (count > 0 || isInterrupted))
      gFrames[count++] = {counter, _Unwind_GetCFA(context)};
    return count < kMaxFrames ? _URC_NO_REASON : _URC_END_OF_STACK;
  };
  std::size_t count = 0;
  // The first pass returns 0 and goes on. After AbandonStackWalk it returns a second time with a
  // nonzero value, and the frames noted so far are given up. The buffer must be filled before the
  // flag is set, or a handler could jump to nowhere. Saving the signal mask lets the jump restore
  // it.
  if (sigsetjmp(gAfterStackWalk, true)) return {};
  gWalkingStack = true;
  _Unwind_Backtrace(note, &count);
  gWalkingStack = false;
  return {gFrames, count};
}

void WriteImagehlpStack(ReportText& out, std::span<const StackFrame> frames,
                        std::string_view program) {
  constexpr std::size_t kMaxSymbolLength = 256;
  out << "Address           Frame\n";
  for (const StackFrame& frame : frames) {
    WriteFrame(out, frame);
    // dladdr can find the module and still have no symbol for the address, so the name is checked
    // too; without one, the row shows section and offset.
    if (Dl_info symbol; dladdr(reinterpret_cast<void*>(frame.counter), &symbol) && symbol.dli_sname)
      out << std::string_view(symbol.dli_sname).substr(0, kMaxSymbolLength) << "+"
          << Hex(frame.counter - Address(symbol.dli_saddr), 1) << "\n";
    else
      WritePlace(out, frame.counter, 4, program);
  }
  out << "\nModule list : \n";
  ForEachModule(program, [&](const dl_phdr_info&, std::string_view path) {
    // Without a slash rfind gives npos, and adding 1 makes that 0, so the whole path is kept.
    out << path.substr(path.rfind('/') + 1) << " \n";
  });
  out << "\n";
}

void WriteFramePointerStack(ReportText& out, StackFrame frame, std::string_view program) {
  out << "Address           Frame             Logical addr  Module\n";
  for (int count = 0; count < kMaxFrames; ++count) {
    WriteFrame(out, frame);
    WritePlace(out, frame.counter, 4, program);
    // The system reads for us, since the address may be anything.
    Address saved[2];
    const iovec to{saved, sizeof saved}, from{reinterpret_cast<void*>(frame.frame), sizeof saved};
    // An unreadable address gives -1 or a short count instead of a fault, and the walk ends there.
    if (process_vm_readv(getpid(), &to, 1, &from, 1, 0) != sizeof saved) return;
    // The stack grows downwards, so a caller's frame must lie higher. Insisting on that also keeps
    // a damaged chain from going round in circles.
    if (saved[0] % sizeof(Address) != 0 || saved[0] <= frame.frame) return;
    // A frame pointer points at the caller's saved frame pointer, with the return address in the
    // word above it.
    frame = {saved[1], saved[0]};
  }
}

}  // namespace

CrashTime::CrashTime(std::chrono::local_seconds time) {
  // The time is local already, so flooring it to days gives local midnight, and the rest is the
  // time of day. 07:08:09 on 5 March becomes 03, 05, 07, 08 and 09.
  const auto midnight = std::chrono::floor<std::chrono::days>(time);
  const std::chrono::year_month_day date(midnight);
  const std::chrono::hh_mm_ss clock(time - midnight);
  const auto twoDigits = [](std::uint64_t value) { return Digits{value, 2}; };
  month = twoDigits(unsigned(date.month()));
  day = twoDigits(unsigned(date.day()));
  year = {std::uint64_t(int(date.year())), 4};
  hour = twoDigits(clock.hours().count());
  minute = twoDigits(clock.minutes().count());
  second = twoDigits(clock.seconds().count());
}

void WriteCrashReport(ReportText& out, const Crash& crash) {
  const std::uint32_t code = CodeOf(crash.signal);
  const CrashTime at(crash.time);
  const StackFrame fault = FaultingFrame(crash.context.uc_mcontext);
  out << "Exception code: " << Hex(code) << " " << ExceptionCodeName(code) << "\n";
  out << "Date:  " << at.month << "-" << at.day << "-" << at.year << ", " << at.hour << ":"
      << at.minute << ":" << at.second << "\n";
  out << "Fault address:  " << Hex(fault.counter, kAddressDigits) << " ";
  WritePlace(out, fault.counter, 2, crash.program);
  out << "\nRegisters:\n";
  WriteRegisters(out, crash.context.uc_mcontext);
  out << "\nCall stack:\n";
  if (const auto frames = WalkStack(); !frames.empty())
    WriteImagehlpStack(out, frames, crash.program);
  else
    WriteFramePointerStack(out, fault, crash.program);
}

void AbandonStackWalk() {
  if (!gWalkingStack) return;
  // Cleared before the jump, so that a later crash in the same report is not taken for one in the
  // walk. WalkStack will have returned by then, and its jump buffer must not be used again.
  gWalkingStack = false;
  siglongjmp(gAfterStackWalk, true);
}

std::string_view ExceptionCodeName(std::uint32_t code) {
  for (const auto& [each, name] : kCodeNames)
    if (each == code) return name;
  return {};
}

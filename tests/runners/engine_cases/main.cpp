// engine_cases [--time] FILE...
// Runs lines "operation | input | expected" of mathematics without a window.
#include <chrono>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "engine/calculus/integrate.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/questions.h"
#include "operations.h"
#include "portable/runtime/floats.h"
#include "portable/runtime/streams.h"
#include "tests/support/compare.h"
#include "tests/support/test_root.h"

namespace {

// Applies where the expected number brings no tolerance of its own after a tilde.
constexpr double kDefaultTolerance = 1e-9;

// Set once in main. Besides printing times, it lets lines without an expected result pass.
bool gTiming = false;
// Changed by "answer" lines and read by the host callback that RunFile installs, which also resets
// it for each file.
BigExpandAnswer gAnswer = BigExpandAnswer::No;

struct Case {
  std::string operation;
  std::string input;
  std::string expected;
};

// Carriage return counts as a blank, so files with Windows line ends read the same. Text of
// nothing but blanks gives an empty string.
std::string Trimmed(const std::string& text) {
  constexpr std::string_view kBlanks = " \t\r";
  const std::size_t first = text.find_first_not_of(kBlanks);
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

// A bar directly before a parenthesis is the absolute value, unless it ends the operation.
Case SplitLine(const std::string& line) {
  std::vector<std::string> fields(1);
  for (std::size_t i = 0; i < line.size() && line[i] != '#'; ++i) {
    // In "a | |(x) | 2" the first bar ends the operation, the second stays because a parenthesis
    // follows it, and the third splits again. For a bar at the very end, line[i + 1] is the
    // string's terminating zero, which may be read.
    if (line[i] == '|' && (fields.size() == 1 || line[i + 1] != '('))
      fields.emplace_back();
    else
      fields.back() += line[i];
  }
  if (fields.size() > 3) throw std::invalid_argument("more than three fields");
  // Fields left out become empty strings, so that three can be read below.
  fields.resize(3);
  return {Trimmed(fields[0]), Trimmed(fields[1]), Trimmed(fields[2])};
}

// ---- Judging. Each returns what is wrong, or nothing.

double ReadNumber(const std::string& word) {
  char* end = nullptr;
  const double x = std::strtod(word.c_str(), &end);
  // The whole word has to be used up. An empty word needs its own test, since strtod would stop at
  // its end as if all were well.
  if (word.empty() || *end) throw std::invalid_argument("bad number \"" + word + '"');
  return x;
}

// The tolerance is relative above 1 and absolute below: at 1e-9, an expected 1000 allows 1e-6 and
// an expected 0.001 allows 1e-9. NaN and infinity are settled first because their differences are
// NaN, which fails any comparison.
bool Agrees(double actual, double expected, double tolerance) {
  if (std::isnan(expected)) return std::isnan(actual);
  if (std::isinf(expected)) return actual == expected;
  return std::abs(actual - expected) <= tolerance * std::max(1.0, std::abs(expected));
}

// "re [im] [~tolerance]"
std::string JudgeNumber(std::complex<double> actual, const std::string& expected) {
  const std::size_t tilde = expected.find('~');
  const double tolerance =
      tilde == expected.npos ? kDefaultTolerance : ReadNumber(Trimmed(expected.substr(tilde + 1)));
  std::string re, im;
  std::istringstream(expected.substr(0, tilde)) >> re >> im;
  // A lone nan accepts any imaginary part. Otherwise a missing imaginary part means 0.
  const bool undefined = im.empty() && std::isnan(ReadNumber(re));
  if (Agrees(actual.real(), ReadNumber(re), tolerance) &&
      (undefined || Agrees(actual.imag(), im.empty() ? 0 : ReadNumber(im), tolerance)))
    return {};
  return oFormat("wrong: got %.15g %.15g", actual.real(), actual.imag());
}

// Antiderivatives differ in form and by constants, so the result is judged by its derivative,
// which has to match the integrand. A result that still contains an integral is turned down first,
// since its derivative would match without anything having been solved.
std::string JudgeIntegral(Term result, const std::string& integrand) {
  bool unevaluated = false;
  WalkTermTree(result, [&](Term part) { unevaluated |= Is(part, Kind::Integral); });
  if (unevaluated) return "unevaluated: got " + CaseText(result);
  const std::string difference =
      DifferenceInDerivative(result, ReadCaseTerm(integrand), ReadCaseTerm("x"));
  return difference.empty() ? "" : "wrong: " + difference + " from " + CaseText(result);
}

std::string JudgeTerm(Term result, const Case& line) {
  if (line.operation == "~I") return JudgeIntegral(result, line.input);
  const OwnedTerm expected = ReadCaseTerm(line.expected);
  // Without the tilde the result must have the same tree as the expected term. With it, equal
  // values are enough.
  if (!line.operation.starts_with('~'))
    return SameTree(result, expected) ? "" : "wrong: got " + CaseText(result);
  const std::string difference = DifferenceInValue(result, expected);
  return difference.empty() ? "" : "wrong: " + difference + " from " + CaseText(result);
}

std::string JudgeOutcome(const Outcome& outcome, const Case& line) {
  // "~I" is exempt, as it is judged from its input.
  if (line.expected.empty() && line.operation != "~I") return gTiming ? "" : "nothing is expected";
  if (const auto* term = std::get_if<OwnedTerm>(&outcome)) return JudgeTerm(*term, line);
  if (const auto* text = std::get_if<std::string>(&outcome))
    return *text == line.expected ? "" : "wrong: got " + *text;
  return JudgeNumber(std::get<std::complex<double>>(outcome), line.expected);
}

// "!712", unlike the factorial "!(x)".
Message ExpectedMessage(const std::string& expected) {
  // If the text is only "!", index 1 reads the terminating zero, which is no digit.
  const bool isMessage = expected.starts_with('!') && std::isdigit(expected[1]);
  return isMessage ? static_cast<Message>(std::stoi(expected.substr(1))) : Message::None;
}

std::string JudgeMessage(Message actual, Message expected) {
  if (actual == expected) return {};
  return actual == Message::None ? "wrong: no message"
                                 : oFormat("wrong: message %d", static_cast<int>(actual));
}

// ---- Running

std::string RunOperation(const Case& line, double& milliseconds) {
  // The tilde affects only the judging and is cut off for the lookup: "~I" runs the operation I.
  const Operation operation =
      FindOperation(std::string_view(line.operation).substr(line.operation.starts_with('~')));
  if (!operation) throw std::invalid_argument("unknown operation");
  // Read before the clock starts and outside oCatchError, so that an error in the input is not
  // timed or mistaken for the message expected from the operation.
  OwnedTerm input = ReadCaseTerm(line.input);

  Outcome outcome;
  const auto start = std::chrono::steady_clock::now();
  const Message raised = oCatchError([&] { outcome = operation(std::move(input)); });
  milliseconds =
      std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();

  const Message expected = ExpectedMessage(line.expected);
  // Has to come before the outcome is looked at, which is still the default value if the operation
  // was broken off.
  if (raised != Message::None) return JudgeMessage(raised, expected);
  // The operation ended normally, but it may have shown the expected message without raising it.
  if (expected != Message::None) return JudgeMessage(gLastShownMessage, expected);
  return JudgeOutcome(outcome, line);
}

// An empty input clears the statements. Others stay in force for the following lines, because the
// root belongs to the whole file.
std::string RunLet(TestRoot& root, const Case& line) {
  const Message raised = oCatchError([&] {
    if (line.input.empty())
      root.clearStatements();
    else
      root.let(line.input);
  });
  return JudgeMessage(raised != Message::None ? raised : gLastShownMessage,
                      ExpectedMessage(line.expected));
}

std::string RunAnswer(const std::string& word) {
  if (word != "yes" && word != "no" && word != "numerically") return "unknown answer";
  gAnswer = word == "yes"  ? BigExpandAnswer::Yes
            : word == "no" ? BigExpandAnswer::No
                           : BigExpandAnswer::Numerically;
  return {};
}

struct Tally {
  int passed = 0;
  int failed = 0;
};

void RunLine(TestRoot& root, const std::string& text, const char* path, int number, Tally& tally) {
  // Clears what the line before may have left in the globals, so that its message is not taken for
  // this one's.
  gLastShownMessage = Message::None;
  gToldOfOpenIntegral = false;
  gDialogAnswers = kNoDialogAnswers;
  std::string complaint;
  double milliseconds = 0;
  try {
    const Case line = SplitLine(text);
    // Blank lines and pure comments leave here and are neither counted nor timed.
    if (line.operation.empty() && line.input.empty()) return;
    const bool setsUp = line.operation == "let" || line.operation == "answer";
    complaint = line.operation == "let" ? RunLet(root, line)
                : setsUp                ? RunAnswer(line.input)
                                        : RunOperation(line, milliseconds);
    // A setup line counts as passed only if it states an expected result, but its failure always
    // counts.
    if (complaint.empty() && (!setsUp || !line.expected.empty())) ++tally.passed;
  } catch (const std::invalid_argument& error) {
    complaint = error.what();
  } catch (const oError& error) {
    // Errors of the operation itself are caught further down. This one comes from reading or
    // comparing terms, where no message is ever expected.
    complaint = JudgeMessage(error.id, Message::None);
  }
  ClearErrorTerm();

  // Printed for failed lines too. Setup lines show 0.000, since only operations are timed.
  if (gTiming) std::printf("time %d %.3f\n", number, milliseconds);
  if (complaint.empty()) return;
  ++tally.failed;
  // An int, as the precision in %.*s requires. The complaint is cut at 600 characters and the
  // quoted line at 300.
  constexpr int kLongestQuote = 300;
  std::printf("%s:%d: %.*s  in  %.*s\n", path, number, 2 * kLongestQuote, complaint.c_str(),
              kLongestQuote, Trimmed(text).c_str());
  // Gets the complaint out even if a later line crashes the process.
  std::fflush(stdout);
}

void RunFile(const char* path, Tally& tally) {
  std::ifstream file(path);
  if (!file) {
    std::printf("%s:0: cannot be read\n", path);
    // Counted as a failure, so that a mistyped path shows in the exit status.
    ++tally.failed;
    return;
  }
  // A new root for each file keeps the statements of one from reaching the next.
  TestRoot root;
  gAnswer = BigExpandAnswer::No;
  // Reads the global at the time of the question, so an "answer" line takes effect without
  // installing the callback again.
  gEngineHost.askBigExpand = [](Term, bool) { return BigExpandReply{gAnswer}; };
  std::string text;
  // Blank and comment lines are numbered too, so the number printed is the line's place in the
  // file.
  for (int number = 1; std::getline(file, text); ++number) RunLine(root, text, path, number, tally);
}

}  // namespace

int main(int argc, char** argv) {
  oInitFloatEnvironment();
  std::vector<const char*> paths(argv + 1, argv + argc);
  // The option may stand anywhere among the paths and is removed from them.
  gTiming = std::erase_if(paths, [](std::string_view word) { return word == "--time"; }) > 0;
  if (paths.empty()) {
    std::fputs("usage: engine_cases [--time] FILE...\n", stderr);
    return 2;
  }
  Tally tally;
  for (const char* path : paths) RunFile(path, tally);
  std::printf("%d passed, %d failed\n", tally.passed, tally.failed);
  // Exits with 0 if nothing failed and 1 otherwise, while 2 is kept for wrong usage.
  return tally.failed > 0;
}

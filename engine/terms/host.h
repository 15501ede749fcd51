// The engine's surroundings: the options it obeys, the term that an error concerns, the questions
// it asks, and the calls by which it reaches the rooms above. All of it works without a window.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/terms/payload.h"
#include "engine/terms/term.h"
#include "portable/runtime/error.h"
#include "portable/runtime/memory.h"
#include "portable/runtime/modifiers.h"
#include "portable/runtime/poll.h"

// ---- Options

// The part of a notebook's preferences that the engine reads; it writes only the counter.
struct EngineOptions {
  int displayDigits = 15;
  bool guessWorkingStatements = true;
  bool autoCasing = false;  // the preference itself; gAutoCasing is the value in force

  // Numeric integration: depths of subdivision; tolerances of single, double and deeper integrals.
  int maxDepth = 43;
  int minDepth = 1;
  double tolerance1 = 1e-8;
  double tolerance2 = 1e-4;
  double tolerance3 = 1e-2;

  // Generated names: their bases, and the last subscript given out.
  std::string realName = "C";
  std::string integerName = "k";
  std::string variableName = "n";
  int subscriptCounter = 0;
};
inline EngineOptions gDefaultEngineOptions;
// The current notebook's options, or the default ones; never null.
inline EngineOptions* gEngineOptions = &gDefaultEngineOptions;

inline Term gCurrentNotebookRoot = nullptr;
inline bool gRepeatSimplify = true;  // "Auto Simplify"
inline bool gAutoCasing = false;

// ---- Calls upward

enum class BigExpandAnswer : std::uint8_t { No, Yes, Numerically };
struct BigExpandReply {
  BigExpandAnswer answer = BigExpandAnswer::No;
  bool dontAskAgain = false;
};

// Where the headless defaults leave the message that a person would have seen.
inline Message gLastShownMessage = Message::None;

struct EngineHost {
  // Boxes after which the computation goes on. An error box also shows gErrorTerm.
  void (*showError)(Message id) = [](Message id) { gLastShownMessage = id; };
  void (*showInformation)(Message id) = [](Message id) { gLastShownMessage = id; };
  // Draws gErrorTerm below an error's text.
  ErrorDisplayHook drawErrorTerm = nullptr;

  // The result of the notebook's Simplify (1) or Expand (2) rules, or null when none applies; a
  // negative code never asks. With a result the term is freed, unless it has a parent.
  Term (*applyNotebookRules)(Term term, int code) = [](Term, int) { return Term{}; };

  // Beeps and asks "Big Expand?".
  BigExpandReply (*askBigExpand)(Term term, bool allowsNumeric) = [](Term, bool) {
    return BigExpandReply{};
  };
  // Asks under which name a predefined name is to be declared; nothing for Cancel. The proposal is
  // empty when the usual name is taken; `again` is set after a name was refused.
  std::optional<std::string> (*introduceName)(Predefined number, const std::string& proposal,
                                              bool again) =
      [](Predefined, const std::string& proposal, bool again) {
        return proposal.empty() || again ? std::nullopt : std::optional(proposal);
      };
  bool (*isNameCharacter)(char c) = [](char c) {
    return c < 0 || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
  };
  // A full resolution has met a name without a declaration: the user may give it one.
  void (*offerDeclaration)(Term name, bool show) = [](Term, bool) {};
  // Takes over a declaration that the engine has made and puts it at the top of the container.
  // When null, the engine makes it the container's first statement.
  void (*insertDeclaration)(Term declaration, Term container) = nullptr;

  // A resolution is about to free a term, or has changed its children (then both are the same):
  // what is selected in the old one is from now on the whole of the replacement.
  void (*termReplaced)(Term old, Term replacement) = [](Term, Term) {};
  void (*relayoutTerm)(Term term) = [](Term) {};
  void (*relayoutNotebook)() = [] {};
  void (*invalidateTermDisplay)(Term term) = [](Term) {};
  // Returns the previous state.
  bool (*setSelectionHilite)(bool on) = [](bool) { return false; };
  // Makes the statement visible and the only selection.
  void (*revealStatement)(Term statement) = [](Term) {};
  // What was computed from the statement goes stale.
  void (*notifyDependents)(Term container, Term changed) = [](Term, Term) {};

  // A statement is about to be freed: queues, cached pictures and animations must forget it. These
  // and the freeing functions must not raise.
  void (*forgetStatement)(Term statement) = [](Term) {};
  CommentRecord* (*copyComment)(const CommentRecord* record) = nullptr;
  void (*freeComment)(CommentRecord* record) = nullptr;
  WinUfo* (*copyPicture)(const WinUfo* picture) = nullptr;
  void (*freePicture)(WinUfo* picture) = nullptr;
};
inline EngineHost gEngineHost;

// ---- The term that an error concerns

// Never dangles: freeing the term clears it, but a term freed by the unwinding of an error is kept
// until ClearErrorTerm, so that the message can show it.
inline Term gErrorTerm = nullptr;

inline void SetErrorTerm(Term term) {
  gErrorTerm = term;
  gErrorDisplayHook = gEngineHost.drawErrorTerm;
}
void ClearErrorTerm();
[[noreturn]] void RaiseErrorAtTerm(Message id, Term term);
// Shows the message and goes on.
void ReportErrorAtTerm(Message id, Term term);

// For every recursion over terms: raises when the stack is nearly used up, or Esc was pressed.
inline void CheckRecursionDepth(Term term) {
  if (oStackExhausted()) [[unlikely]]
    RaiseErrorAtTerm(Message::CircularDefinition, term);
  oPollUserBreak();
}

// ---- Dependencies

// The statement on which every definition and rule that is used now gets recorded; may be null.
inline Term gComputingStatement = nullptr;
inline void SetComputingStatement(Term statement) { gComputingStatement = statement; }

// Makes the statement that holds the term a source of the dependent (null: the computing
// statement).
void RecordDependency(Term dependent, Term term);

// ---- Questions, whose answers are recorded so that a recompute need not ask again

inline constexpr std::int32_t kNoDialogAnswers = 0x4000;
// Two bits an answer, shifted in from above behind a marker bit; in a replay, the step's answers.
inline std::int32_t gDialogAnswers = kNoDialogAnswers;
inline bool gReplayingDerivation = false;

// An answer is 0 to 3. Those after the seventh are not recorded.
void RecordDialogAnswer(int answer);
// The next answer of a replay; the last one repeats.
int NextRecordedAnswer();

// `standing` is the calling place's memory of "Don't Ask Again".
BigExpandAnswer AskBigExpand(Term term, BigExpandAnswer& standing, bool allowsNumeric);
inline bool WouldAskBigExpand(BigExpandAnswer standing) {
  return !gReplayingDerivation && standing == BigExpandAnswer::No;
}

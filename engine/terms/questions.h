// The engine's questions, whose answers are recorded so that a recompute need not ask again.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "engine/terms/owned.h"
#include "portable/runtime/transient.h"

enum class BigExpandAnswer : std::uint8_t { No, Yes, Numerically };
struct BigExpandReply {
  BigExpandAnswer answer = BigExpandAnswer::No;
  bool dontAskAgain = false;
};

inline constexpr std::int32_t kNoDialogAnswers = 0x4000;
// Two bits an answer, shifted in from above behind a marker bit; in a replay, the step's answers.
inline std::int32_t& gDialogAnswers = Transient(kNoDialogAnswers);
inline bool gReplayingDerivation = false;
// While false, nobody is asked and nothing recorded: the answer is No.
inline bool& gMayAsk = Transient(true);

// An answer is 0 to 3. Those after the seventh are not recorded.
void RecordDialogAnswer(int answer);
// The next answer of a replay; the last one repeats.
int NextRecordedAnswer();

// What was answered about which term. A command keeps it, to ask nothing twice.
using GivenReplies = std::vector<std::pair<OwnedTerm, BigExpandReply>>;
inline GivenReplies*& gGivenReplies = Transient<GivenReplies*>(nullptr);

// `standing` is the calling place's memory of "Don't Ask Again".
BigExpandAnswer AskBigExpand(Term term, BigExpandAnswer& standing, bool allowsNumeric);

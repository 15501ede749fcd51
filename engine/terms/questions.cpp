#include "engine/terms/questions.h"

#include <algorithm>

#include "engine/terms/host.h"
#include "engine/terms/match.h"

namespace {

constexpr int kAnswerBits = 2;
constexpr int kAnswerMask = 3;
constexpr int kNewestAnswerShift = 13;

BigExpandReply AskOnce(Term term, bool allowsNumeric) {
  if (!gGivenReplies) return gEngineHost.askBigExpand(term, allowsNumeric);
  const auto isAboutTerm = [&](const auto& given) { return TermsEqual(given.first, term); };
  const auto given = std::ranges::find_if(*gGivenReplies, isAboutTerm);
  if (given != gGivenReplies->end()) return given->second;
  const BigExpandReply reply = gEngineHost.askBigExpand(term, allowsNumeric);
  gGivenReplies->emplace_back(CopyTerm(term), reply);
  return reply;
}

}  // namespace

void RecordDialogAnswer(int answer) {
  const bool full = gDialogAnswers & 1;
  if (!full) gDialogAnswers = gDialogAnswers >> kAnswerBits | answer << kNewestAnswerShift;
}

int NextRecordedAnswer() {
  const int answer = gDialogAnswers & kAnswerMask;
  if (gDialogAnswers >> kAnswerBits != 0) gDialogAnswers >>= kAnswerBits;
  return answer;
}

BigExpandAnswer AskBigExpand(Term term, BigExpandAnswer& standing, bool allowsNumeric) {
  if (!gMayAsk) return BigExpandAnswer::No;
  if (gReplayingDerivation) {
    const int answer = NextRecordedAnswer();
    // A damaged file may hold the fourth value.
    return answer == kAnswerMask ? BigExpandAnswer::No : static_cast<BigExpandAnswer>(answer);
  }
  // A standing answer is recorded too, or the recompute would answer No and lose the result.
  const BigExpandReply reply =
      standing == BigExpandAnswer::No ? AskOnce(term, allowsNumeric) : BigExpandReply{standing};
  if (reply.dontAskAgain) standing = reply.answer;
  RecordDialogAnswer(static_cast<int>(reply.answer));
  return reply.answer;
}

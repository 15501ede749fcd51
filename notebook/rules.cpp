/*
 * Turns a term into what the notebook's own rules make of it, and settles which result counts when
 * there are several. RuleResults collects the candidates, and each way in hands out one by index
 * through Take, which records its rule as a dependency. The index comes from a dialog, a recorded
 * answer or a step's words, so they all rely on the same order of candidates. AskAmong passes the
 * candidates to the dialog through gChoiceCandidates and gChoicePage.
 */
#include "notebook/rules.h"

#include <algorithm>

#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "engine/terms/owned.h"
#include "engine/terms/questions.h"
#include "engine/terms/sources.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"

std::vector<Term> gChoiceCandidates;
int gChoicePage = 0;

namespace {

constexpr int kNoCandidate = -1;

struct Candidate {
  Term rule;
  OwnedTerm result;
};

// One walk files the rules of all choices; choices count from 1, the lists from 0. The lists last
// until NoteTreeChanged clears the flag because a rule comes or goes.
const std::vector<Term>& RulesOf(Notebook& notebook, RuleChoice choice) {
  RuleCache& cache = notebook.ruleCache;
  if (!cache.valid) {
    cache = {true};
    ForEachStatement(notebook.root, [&](Term statement) {
      if (Is(statement, Kind::Rule))
        cache.byChoice[int(ChoiceOfRule(statement)) - 1].push_back(statement);
    });
  }
  return cache.byChoice[int(choice) - 1];
}

// What each rule in sight makes of the term, the nearest theory first; equal results count once.
std::vector<Candidate> RuleResults(Term term, RuleChoice choice) {
  std::vector<Candidate> candidates;
  if (!gCurrentNotebook || RulesOf(*gCurrentNotebook, choice).empty()) return candidates;
  // A copy, so that a rebuilt cache can't change the list under the loop.
  const std::vector<Term> rules = RulesOf(*gCurrentNotebook, choice);
  for (Term theory = gNameContextTheory ? gNameContextTheory : gCurrentNotebookRoot; theory;
       theory = Parent(theory)) {
    for (Term rule : rules) {
      if (Parent(rule) != theory) continue;
      const auto match = MatchPattern(term, RulePattern(rule));
      if (!match) continue;
      OwnedTerm result(InstantiatePattern(CopyTerm(RuleResult(rule)), *match));
      if (std::ranges::none_of(candidates, [&](const Candidate& known) {
            return TermsEqualNumerically(known.result, result);
          }))
        candidates.push_back({rule, std::move(result)});
    }
  }
  return candidates;
}

int AskAmong(Term term, std::span<const Candidate> candidates) {
  const ScopedSet shown(gChoiceCandidates, {});
  for (const Candidate& candidate : candidates) gChoiceCandidates.push_back(candidate.result);
  return ChooseTransformCandidate(term);
}

// A recorded index may come from a time when there were more results; then this raises instead of
// taking another. The caller owns what it gets.
Term Take(std::vector<Candidate>& candidates, int index) {
  if (index < 0 || index >= std::ssize(candidates)) oRaiseError(Message::SelectionGone);
  RecordDependency(nullptr, candidates[index].rule);
  return candidates[index].result.release();
}

}  // namespace

Term ApplyNotebookRules(Term term, RuleSet rules) {
  std::vector<Candidate> candidates =
      RuleResults(term, rules == RuleSet::Simplify ? RuleChoice::Simplify : RuleChoice::Expand);
  if (candidates.empty()) return nullptr;
  // Without a question the first candidate counts, which comes from the nearest theory that has
  // one.
  const bool mustChoose = candidates.size() > 1 && rules != RuleSet::ExpandQuietly && gMayAsk;
  int index = 0;
  if (mustChoose && gReplayingDerivation) {
    index = NextRecordedAnswer();
  } else if (mustChoose) {
    // A recorded answer has two bits, so only the first four candidates are offered.
    index = AskAmong(term,
                     std::span(candidates).first(std::min<int>(candidates.size(), kChoicesOnPage)));
    if (index == kNoCandidate) return nullptr;
    RecordDialogAnswer(index);
  }
  const Term result = Take(candidates, index);
  FreeTermIfOrphan(term);
  return result;
}

Term TransformStep(Term term) {
  // Frees the term on each way out, also when something raises, except where no rule applies and
  // it is handed back.
  OwnedTerm part(term);
  std::vector<Candidate> candidates = RuleResults(part, RuleChoice::Transform);
  if (candidates.empty()) return part.release();
  // A single candidate leaves no path word, which ReapplyTransform reads as index 0.
  if (candidates.size() == 1) return Take(candidates, 0);
  const int index = AskAmong(part, candidates);
  if (index == kNoCandidate) oRaiseError(Message::UserBreak);
  AppendPathWord(index);
  return Take(candidates, index);
}

Term ReapplyTransform(Term term, StepWords words) {
  const OwnedTerm part(term);
  std::vector<Candidate> candidates = RuleResults(part, RuleChoice::Transform);
  return Take(candidates, words.empty() ? 0 : words.front());
}

int ChooseTransformCandidate(Term term) {
  // With the offset at 4, code 2 gives 4 + 2 - 1 = 5. A code for an empty slot, or Back on the
  // first page, counts as cancelling.
  for (gChoicePage = 0;;) {
    const int code = gNotebookCalls.runPleaseChooseDialog(term);
    if (code == kChoiceMore && ChoiceCandidateExists(kChoicesOnPage))
      gChoicePage += kChoicesOnPage;
    else if (code == kChoiceBack && gChoicePage > 0)
      gChoicePage -= kChoicesOnPage;
    else if (code >= 1 && code <= kChoicesOnPage && ChoiceCandidateExists(code - 1))
      return gChoicePage + code - 1;
    else
      return kNoCandidate;
  }
}

int ChooseResultOfTwo(Term first, Term second, std::string_view label) {
  const ScopedSet shown(gChoiceCandidates, {first, second});
  gChoicePage = 0;
  return gNotebookCalls.runPleaseChooseMoreDialog(OwnedTerm(NewNameTerm(label)));
}

// Slot 4 asks for the first candidate of the next page: at offset 0 it exists when there are at
// least five.
bool ChoiceCandidateExists(int slot) { return gChoicePage + slot < std::ssize(gChoiceCandidates); }

// Isolate and Move Over: a relation is rearranged operator by operator and may split into cases,
// each in a case theory of its own under its condition.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "engine/steps/isolate_steps.h"
#include "engine/steps/selected_part.h"
#include "engine/terms/derivation.h"
#include "engine/terms/options.h"
#include "portable/runtime/message.h"

// As many as a derivation step has room for. Fewer are followed by the pair "first of one".
inline constexpr std::size_t kMostNestedSplits = 5;

class StepProof;

enum class IsolateGoal { Isolate, MoveOver };

// A step records the path of the first selected part, this word, for the two special forms one more
// path (of the second part; of the first again), then the choices of its case. The special forms
// are for Isolate only, and split whatever Auto Casing says.
enum class IsolateForm : std::int32_t { Single = 1, Quadratic = 2, Absolute = 3 };

struct IsolateSelection {
  IsolateForm form = IsolateForm::Single;
  SelectedPart anchor;  // the selected part; the sum of a quadratic; the bars of an absolute value
  Term variable = nullptr;      // of a quadratic
  bool takesBothSides = false;  // both sides are to be multiplied out; the anchor is the left one
};

// Nothing when the parts are no selection for these commands.
std::optional<IsolateSelection> AnalyseIsolateSelection(std::span<const SelectedPart> parts);

// The nearest equation or inequality of the term's statement that holds it; null when there is
// none.
Term FindRelationAbove(Term term);

// How a run changes the statement tree when it makes case theories. As they stand these work on a
// bare tree; a notebook adds its undo records and layout.
class TheoryServices {
 public:
  virtual ~TheoryServices() = default;

  // Takes over a case theory, a condition or a conclusion.
  virtual void insertStatement(Term container, int index, Term statement);
  // The statement is inserted again at once, into its case theory.
  virtual void detachStatement(Term statement);
  virtual Term copyStatement(Term statement);
};

struct IsolatedCase {
  Term relation;      // as it now stands in its statement
  PathWords choices;  // the last words of its derivation step
};

// One use of either command. It obeys Auto Casing and Auto Simplify, and works on a copy: an error
// or Esc leaves the statement as it was. The selected terms are gone once it has succeeded.
class IsolateRun {
 public:
  // Raises when no relation holds the selection, or that is only a caret.
  IsolateRun(const IsolateSelection& selection, IsolateGoal goal);

  // The first case is the one in the statement itself; the others are in copies of it.
  std::vector<IsolatedCase> run(TheoryServices& theories);
  // Follows the one case that the recorded choices name, and returns the new relation.
  Term replay(std::span<const std::int32_t> choices);
  // After a replay: what the case now has for a condition, or null, at each recorded split. The
  // outermost comes first.
  std::vector<OwnedTerm> takeFollowedConditions();

  // What is to be shown after a run: that there were too many cases, or nothing.
  Message pendingError() const { return pendingError_; }
  // Whether the selection does not stand alone, yet nothing around it could be undone.
  bool isStuck() const { return isStuck_; }

 private:
  struct Choice {
    int taken;
    int count;
  };
  struct Branch {
    OwnedTerm relation;
    std::vector<Choice> choices;  // the outermost split first
    bool isFinal = false;
    bool isConditional = false;  // only there may u be infinite: 6/u = c where c = 0
  };
  // The branch goes on as the first case; the others are the next new branches.
  struct Split {
    int branch;
    std::vector<OwnedTerm> conditions;
  };
  using Step = std::function<IsolateCases(Term relation)>;

  Term theoryOfSplits() const;
  void solve();
  void requireAll(const StepProof& proof) const;
  void isolate();
  void takeKnownSolution(Term unknown);
  void moveOver();
  void peel(Term part);
  void stepAllBranches(const Step& step);
  IsolateCases casesWithinRange(IsolateCases cases) const;
  void split(int branch, IsolateCases cases);
  void followRecord(Branch& branch, IsolateCases cases);
  std::vector<Term> makeCaseTheories(TheoryServices& theories);

  IsolateSelection selection_;
  IsolateGoal goal_;
  Term relation_;
  Term statement_;
  OwnedTerm start_;  // the relation with the target on its left
  Term target_;      // in start_
  bool exchanged_;
  bool isAutoCasing_ = gAutoCasing;  // the special forms set it for a while

  std::vector<Branch> branches_;
  std::vector<Split> splits_;
  std::optional<std::vector<Choice>> record_;  // in a replay
  std::vector<OwnedTerm> followed_;
  Message pendingError_ = Message::None;
  bool isStuck_ = false;
};

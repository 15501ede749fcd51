#include "examples/tour.h"

#include "engine/terms/options.h"
#include "notebook/cascade/cascade.h"
#include "notebook/forced_options.h"
#include "notebook/notebook.h"
#include "notebook/notebook_calls.h"
#include "platform/windows/queue.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"
#include "view/executor.h"

namespace {

constexpr int kPollMilliseconds = 20;

// What idle time would do, but for animations and AutoSave.
bool StepPendingWork(Notebook& notebook) {
  // An Apply that is being typed has no step yet, so a recompute would lose it.
  if (!gNotebookCalls.isApplyModeArmed() && StepRecompute()) return true;
  return !notebook.pendingGraphs.isEmpty() && notebook.updatePendingGraphs();
}

void PaintWindows() {
  for (oWindow* window : gPaneList.objects()) window->updateNow();
}

// A tour never returns to the main loop, which would recompute and paint.
void ShowWhatHappened() {
  PaintWindows();
  while (gCurrentNotebook && StepPendingWork(*gCurrentNotebook)) oPollUserBreak();
  PaintWindows();
  platform::Pump();
}

// The request stays in the queue, for the main loop to carry out.
void EndTourIfClosing() {
  if (platform::CloseWaiting()) throw TourCancelled{};
}

void WaitForUser(int milliseconds) {
  const std::uint32_t start = oTickCount();
  oPollUserBreak();  // the first poll after a dialog does not look for Esc
  for (;;) {
    oPollUserBreakAfterMuchWork();
    EndTourIfClosing();
    if (oUserInputPending() || int(oTickCount() - start) >= milliseconds) return;
    oWaitMilliseconds(kPollMilliseconds);
  }
}

// At a typist's pace. Nothing is recomputed from a formula that is half typed.
void ShowKeystroke() {
  constexpr int kKeysInPause = 12;
  PaintWindows();
  platform::Pump();
  WaitForUser(gExamplePauseMilliseconds / kKeysInPause);
}

std::vector<platform::KeyPress> TakeUserInput() {
  gUserBreakSeen = false;
  return platform::TakeWaitingInput();
}

// Return and Esc that were pressed too early for a dialog still answer it.
std::optional<int> EarlyAnswer() {
  std::optional<int> answer;
  for (const platform::KeyPress& press : TakeUserInput()) {
    if (press.key == platform::Key::Escape) return kDialogCancelled;
    if (press.key == platform::Key::Return || press.key == platform::Key::Enter)
      answer = kDialogAccepted;
  }
  return answer;
}

// A letter that comes too late for the last dialog must not replace what the tour has selected.
void SettleAfterTour() {
  gUserBreakSeen = false;
  platform::DropLateTyping();
  if (!gCurrentNotebook) return;
  const ScopedHiliteOff hiliteOff;
  EndTypingRun();
  ClearSelection();
}

}  // namespace

void ExamplePause() {
  ShowWhatHappened();
  WaitForUser(gExamplePauseMilliseconds);
}

void FeedExampleCommand(int code) { ExecuteCommand(code); }

void PlayExample(void (*driver)()) {
  const ScopeExit settle(SettleAfterTour);
  try {
    driver();
  } catch (const TourCancelled&) {
    // What the tour has entered stays.
  }
}

class Tour::OptionFrame {
 public:
  explicit OptionFrame(const TourOptions& options)
      : simplify_(gRepeatSimplify, options.autoSimplify.value_or(gRepeatSimplify)),
        casing_(gAutoCasing, options.autoCasing.value_or(gAutoCasing)),
        forced_(gForcedOptions, {options.autoSimplify, options.autoCasing}),
        fortranish_(gFortranish),
        forceFortranish_(gForceFortranish, gForceFortranish + options.fortranish) {
    if (!options.ripple || !gCurrentPrefs) return;
    ripple_.emplace(gCurrentPrefs->rippleChangesImmediately, true);
    ApplyNotebookPreferences();
  }

  // The menu's check mark has followed the preference.
  ~OptionFrame() {
    if (!ripple_) return;
    ripple_.reset();
    UpdateNotebookMenus();
  }

 private:
  ScopedSet<bool> simplify_, casing_;
  ScopedSet<ForcedOptions> forced_;
  ScopedSet<bool> fortranish_;
  ScopedSet<int> forceFortranish_;
  std::optional<ScopedSet<bool>> ripple_;
};

Tour::Tour(std::string_view name, const TourOptions& options)
    : steps_(LoadStepDialogs(name)), options_(std::make_unique<OptionFrame>(options)) {}

Tour::~Tour() { SetPaintTerm({}); }

Tour& Tour::step() {
  ShowWhatHappened();
  EndTourIfClosing();
  const StepDialog& dialog = steps_.at(nextStep_++);
  const std::optional<int> early = EarlyAnswer();
  if ((early ? *early : RunStepDialog(dialog)) == kDialogCancelled) throw TourCancelled{};
  return *this;
}

Tour& Tour::pause() {
  ExamplePause();
  return *this;
}

Tour& Tour::feed(int code) {
  FeedExampleCommand(code);
  return *this;
}

Tour& Tour::feed(std::initializer_list<int> codes) {
  for (const int code : codes) feed(code);
  return *this;
}

Tour& Tour::type(std::string_view keys) {
  for (const char key : keys) {
    feed(key);
    ShowKeystroke();
  }
  return *this;
}

Tour& Tour::enter(std::string_view keys) {
  return pause().feed(Command::NewAssumption).pause().type(keys);
}

Tour& Tour::typeSlowly(std::string_view keys) {
  for (const char key : keys) feed(key).pause();
  return *this;
}

Tour& Tour::run(int code) {
  return run([code] { RunCommandCode(code); });
}

Tour& Tour::run(const std::function<void()>& work) {
  if (!gCurrentNotebook) return *this;
  const ScopedHiliteOff hiliteOff;
  EndTypingRun();
  work();
  return *this;
}

Tour& Tour::selectFormula() { return feed({Command::SelectProposition, Command::SelectIn}); }

Tour& Tour::select(Term term) { return deselect().selectToo(term); }

Tour& Tour::selectToo(Term term) {
  return run([term] {
    if (term) AddToSelection(term);
  });
}

Tour& Tour::deselect() { return run(ClearSelection); }

Term Tour::selected() const { return FirstSelectedTerm(); }

Tour& Tour::restoreOptions() {
  options_.reset();
  return *this;
}

Tour& Tour::finish() { return restoreOptions().run(RedrawNotebook).pause(); }

/*
 * Plays one graph at a time as a film, giving the animation's variable the values of a schedule
 * and showing the graph's picture for each. The state is in `gFilm`, which outlives the playing,
 * so that a stopped film can go on with the pictures it has. Steps arrive through `animationStep`,
 * keep to the film's own clock, and either take a stored picture or draw a new one; painting comes
 * separately and copies the picture that the film holds. `BeginFilmOf` must come before
 * `MarkRunning`, and a schedule with count 0 is read before it is used.
 */
#include "graphs/handling/graph_animation.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <memory>

#include "boxes/command_codes.h"
#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/declarations.h"
#include "engine/names/term_class.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/range.h"
#include "graphs/graph_display.h"
#include "graphs/graph_strings.h"
#include "graphs/handling/animation_settings.h"
#include "graphs/handling/frame_controls.h"
#include "graphs/handling/gesture.h"
#include "graphs/handling/graph_rotation.h"
#include "notebook/cascade/cascade.h"
#include "notebook/name_questions.h"
#include "notebook/notebook_calls.h"
#include "notebook/plot_settings.h"
#include "notebook/undo.h"
#include "platform/windows/queue.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/streams.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/sketch.h"
#include "view/command_actions.h"
#include "view/layout/metrics.h"
#include "view/refresh.h"
#include "view/view_calls.h"

namespace {

// For all the frames that are kept; the others are drawn each time.
constexpr std::int64_t kFrameBudget = std::int64_t{256} << 20;
// A graph's speed is the time of a frame in sixtieths of a second.
constexpr int kSixtieths = 60;
constexpr int kSecond = 1000;
// A graph that draws fast tells only of its first frames, and of none that would flash by.
constexpr int kFramesNoted = 6;
constexpr std::uint32_t kFlash = 100;

struct Schedule {
  // Computed from the index instead of by repeated addition, so rounding errors do not pile up:
  // from 0 by 0.25, frame 3 is 0.75.
  double valueAt(int index) const { return from + index * step; }

  double from = 0;
  double step = 0;
  int count = 0;  // 0 while the settings must be read again
  int digits = 0;
};

struct Film {
  Term graph = nullptr;
  bool isRunning = false;
  Schedule schedule;
  std::map<int, std::shared_ptr<oPixMap>> frames;
  std::shared_ptr<oPixMap> shown;
  int index = 0;
  bool isNoted = false;              // that the next frame is under way
  bool wasGenerated = false;         // the frame that is shown
  std::uint32_t generatingTime = 0;  // of the last new frame

  // The time since frame 0, in milliseconds, as of the tick count.
  std::int64_t elapsed = 0;
  std::uint32_t tick = 0;
  std::int64_t nextFrameTime = 0;
};
Film gFilm;

// `PlaceGraphFrame` writes to `gGraphView`; the scoped copies put that and `gTermRect` back, so a
// caller that is painting keeps its own view.
BoxRect FrameOnScreen(Term graph) {
  const DrawScope scope(ScreenLayoutPort(), NotebookShowing(graph));
  const ScopedSet place(gTermRect);
  const ScopedSet view(gGraphView);
  return PlaceGraphFrame(graph);
}

std::int64_t FramesThatFit(Term graph) {
  const BoxRect frame = FrameOnScreen(graph);
  const int ratio = platform::Bitmap({1, 1}).ratio();
  // The ratio counts twice, for width and for height: at ratio 2 and 4 bytes a pixel, a frame of
  // 400 by 300 would take 1,920,000 bytes, and 139 of them would fit.
  const std::int64_t bytes =
      std::int64_t{oPixMap::kPixelBytes} * ratio * ratio * frame.width() * frame.height();
  return kFrameBudget / std::max<std::int64_t>(bytes, 1);
}

Schedule ReadSchedule(Term graph) {
  using enum AnimationSetting;
  const ScopedSet context(gNameContextTheory, graph);
  EnsureVarTable(graph);
  const Term stepTerm = AnimationTerm(graph, Step);
  const double step = EvaluateToReal(stepTerm);
  if (!std::isfinite(step)) RaiseErrorAtTerm(Message::ValueNotFinite, stepTerm);
  RangeSpec range;
  range.initFromTerm(AnimationTerm(graph, Range), 0, StepMode::Unbounded);
  if (range.from == range.to)
    RaiseErrorAtTerm(Message::AnimationBoundsTooClose, AnimationTerm(graph, Range));
  range.setStep(step, StepMode::Increment);
  if (range.lastIndex <= 0) RaiseErrorAtTerm(Message::BadFrameCount, AnimationTerm(graph, Count));
  const bool showsEnd = GraphButtonValue(graph, GraphButton::Mode) == kAnimateOneWay;
  // The end is a frame of its own only in the one-way mode. With a `lastIndex` of 4 that makes 5
  // frames, 0 to 4; otherwise there are 4, and frame 0 follows directly on frame 3.
  return {range.from, step, range.lastIndex + showsEnd,
          DigitsForRange(step, range.to, range.from) + 3};
}

// Rounded up, so that frame k is due at its time.
std::int64_t TimeOfFrame(std::int64_t k) {
  // At a speed of 5, frame 1 is due after 83.3 ms, which becomes 84. `AdvanceAnimation` divides
  // the other way and rounds down, so 84 gives frame 1 again where 83 would still give frame 0.
  return (k * GraphButtonValue(gFilm.graph, GraphButton::Speed) * kSecond + kSixtieths - 1) /
         kSixtieths;
}

// Moves the clock on as well as reading it: the time since the last call is added once. The
// unsigned difference stays right when the tick count wraps past zero.
std::int64_t Elapsed() {
  const std::uint32_t now = oTickCount();
  return gFilm.elapsed += now - std::exchange(gFilm.tick, now);
}

void SetClockToFrame(int index) {
  gFilm.tick = oTickCount();
  gFilm.elapsed = TimeOfFrame(index);
  gFilm.nextFrameTime = TimeOfFrame(index + 1);
}

void Repaint(Term graph) {
  if (Notebook* notebook = NotebookShowing(graph))
    InvalidateNotebookBox(notebook, FrameOnScreen(graph));
}

// Does nothing when no animation runs, so callers need not ask. The pictures of a film with a
// schedule stay for a later `RunAnimation`.
void FinishAnimation() {
  if (!std::exchange(gFilm.isRunning, false)) return;
  SetGraphBit(gFilm.graph, kAnimationRunningBit, false);
  InvalidateTermDisplay(gFilm.graph);
  // A film whose settings must be read again has nothing to go on with, and is dropped whole.
  if (gFilm.schedule.count == 0) gFilm = {};
}

// The graph that had the film gets an ordinary picture again.
void BeginFilmOf(Term graph) {
  FinishAnimation();
  if (NotebookShowing(gFilm.graph)) RebuildGraphDisplay(gFilm.graph, true);
  gFilm = {.graph = graph, .tick = oTickCount()};
}

void MarkRunning() {
  gFilm.isRunning = true;
  SetGraphBit(gFilm.graph, kAnimationRunningBit);
  InvalidateTermDisplay(gFilm.graph);
}

// An error stops the animation, and stays in the frame. Answers false when the drawing has made way
// for a key or click.
bool GenerateFrame(Term graph, int index) {
  // Slow graphs get the note at each new frame. A fast one gets it only for frames 0 to 5, and
  // only if the last new frame took over 100 ms; in a fresh film that time is 0, so its first
  // frame comes without.
  const ScopedSet note(gFilm.isNoted, !HasGraphBit(graph, GraphBit::DrawsFast) ||
                                          (index < kFramesNoted && gFilm.generatingTime > kFlash));
  if (gFilm.isNoted) {
    Repaint(graph);
    UpdateNotebookViews(NotebookShowing(graph));
    platform::Pump();
  }
  // A click stops the animation, and under the busy cursor none would be heard.
  const ScopedSet withoutBusyCursor(gBusyCursorDelay, std::numeric_limits<int>::max());
  const std::uint32_t start = oTickCount();
  const std::shared_ptr<oPixMap> picture = NewGraphPicture(graph);
  // The film may have gone to another graph, or been dropped, by the time the drawing returns;
  // this picture is then of no use to it.
  if (gFilm.graph != graph) return true;
  // The film itself takes it up again.
  if (TermStack& pending = NotebookShowing(graph)->pendingGraphs; pending.contains(graph)) {
    pending.remove(graph);
    return false;
  }
  gFilm.generatingTime = oTickCount() - start;
  gFilm.shown = picture;
  // Nothing is stored once the animation has been stopped or the budget is used up; such a picture
  // is still shown.
  if (picture && gFilm.isRunning && std::ssize(gFilm.frames) < FramesThatFit(graph))
    gFilm.frames[index] = picture;
  return true;
}

void ShowAnimationFrame(int index) {
  const Term graph = gFilm.graph;
  // Kept for a drawing that gives way: the index then returns to it, and the next step goes on
  // with the frame after it.
  const int last = std::exchange(gFilm.index, index);
  SetAnimationValue(graph, gFilm.schedule.valueAt(index));
  gFilm.wasGenerated = !gFilm.frames.contains(index);
  if (!gFilm.wasGenerated)
    gFilm.shown = gFilm.frames[index];
  else if (!GenerateFrame(graph, index))
    gFilm.index = last;
  Repaint(graph);
}

// Stored frames keep to the clock, and some may be skipped; new ones come one after the other.
void AdvanceAnimation() {
  const Term graph = gFilm.graph;
  if (gFilm.schedule.count == 0) {
    const ScopedSet root(gCurrentNotebookRoot, NotebookShowing(graph)->root);
    if (NotebookShowing(graph) == gCurrentNotebook)
      RunAsideFromTyping([&] { gFilm.schedule = ReadSchedule(graph); });
    else
      gFilm.schedule = ReadSchedule(graph);
  }
  // The inverse of `TimeOfFrame`: at a speed of 5, 250 ms give frame 3. It counts on past the last
  // frame, so it is reduced by the count below.
  const std::int64_t due =
      Elapsed() * kSixtieths / (GraphButtonValue(graph, GraphButton::Speed) * kSecond);
  // After a new frame the next in line follows, even if the drawing took so long that the clock is
  // further on: with 10 frames, 3 just drawn and 9 due, 4 is shown.
  const int index = (gFilm.wasGenerated ? gFilm.index + 1 : due) % gFilm.schedule.count;
  gFilm.nextFrameTime = TimeOfFrame(due + 1);
  // The clock is set to the frame that is really shown. Otherwise the delay would be made up by a
  // jump as soon as stored frames come.
  if (index != due % gFilm.schedule.count) SetClockToFrame(index);
  ShowAnimationFrame(index);
}

// The error is told once, not at every step.
template <class Step>
void FinishOnError(Step step) {
  const Message error = oCatchError(step);
  if (error == Message::None) return;
  FinishAnimation();
  oRaiseError(error);
}

void MoveGraphsOf(Notebook& notebook) {
  // Checked whichever notebook is asking, so an animation ends when its graph is no longer shown
  // or no longer animated.
  if (gFilm.isRunning &&
      !(NotebookShowing(gFilm.graph) && HasGraphBit(gFilm.graph, GraphBit::Animated)))
    FinishAnimation();
  if (!NotebookShowing(SpinningGraph())) StopSpin();
  if (gFilm.isRunning && NotebookShowing(gFilm.graph) == &notebook) {
    if (Elapsed() >= gFilm.nextFrameTime) FinishOnError(AdvanceAnimation);
  } else if (NotebookShowing(SpinningGraph()) == &notebook) {
    SpinStep();
  }
}

void StopAnimationOf(Notebook& notebook) {
  if (NotebookShowing(SpinningGraph()) == &notebook) StopSpin();
  if (NotebookShowing(gFilm.graph) == &notebook) FinishAnimation();
}

// A press that stops an animation in its own frame does nothing else.
bool StopAnimationForClick(BoxPoint point) {
  // Asked before stopping, since `FinishAnimation` clears `isRunning` and may drop the film.
  const bool isInFrame = gFilm.isRunning && gCurrentNotebook &&
                         NotebookShowing(gFilm.graph) == gCurrentNotebook &&
                         BoxRectContainsPoint(FrameOnScreen(gFilm.graph), point);
  StopSpin();
  FinishAnimation();
  return isInFrame;
}

void SetAnimated(Term graph, bool on) {
  const ScopedHiliteOff hiliteOff;
  SetGraphBit(graph, GraphBit::Animated, on);
  if (on) {
    AddAnimationValueStatement(graph);
  } else {
    using enum AnimationSetting;
    for (const AnimationSetting hidden : {Range, Step, Count})
      RemoveFromSelection(AnimationTerm(graph, hidden));
    RemoveAnimationValueStatement(graph);
  }
  RelayoutTerm(graph);
  UpdateGraph(graph);
  SetNotebookDirty();
}

Term FilmGraphOrNearby() {
  return gCurrentNotebook && NotebookShowing(gFilm.graph) == gCurrentNotebook ? gFilm.graph
                                                                              : FindNearbyGraph();
}

// Takes two passes, so a variable selected by itself wins over one inside an earlier expression.
// Selected graphs are not searched for variables, and nothing after the fifth entry counts. Null
// when none is found.
Term SelectedVariable() {
  constexpr std::size_t kEntriesSearched = 5;
  const auto entries =
      SelectedEntries().first(std::min(SelectedEntries().size(), kEntriesSearched));
  for (const SelectionEntry& entry : entries)
    if (IsVariableTerm(entry.term) && TermClass(entry.term) <= NameClass::Variable)
      return entry.term;
  for (const SelectionEntry& entry : entries)
    if (const Term inside = IsGraphTerm(entry.term) ? nullptr : FindVariableInTerm(entry.term))
      return inside;
  return nullptr;
}

// Of the graphs around, one that the selected variable changes.
Term GraphToAnimate() {
  const Term variable = SelectedVariable();
  const auto isChanged = [&](Term graph) {
    bool found = false;
    ForEachPlot(graph, [&](Term plot) { found = found || SpeaksOf(plot, variable); });
    return found;
  };
  const Term changed = variable ? FindSelectedGraph(isChanged) : nullptr;
  const Term graph = changed ? changed : FindSelectedGraph();
  return graph ? graph : FilmGraphOrNearby();
}

void DrawFrameLabels(const NotebookPrefs& prefs) {
  const BoxRect& frame = gGraphView.frame;
  const FontId font = StyleFont(NotebookStyle::Caption);
  const int baseline = frame.top + gLevel1TextSize + gQuarterLineUnit;
  const int margin = gIconSize + gHalfLineUnit;
  const ScopedClip clip(*gDrawPort, frame);
  const auto write = [&](const std::string& text, int left) {
    gDrawPort->eraseRect({left, frame.top + gLineWeight, left + gDrawPort->stringWidth(text, font),
                          baseline + gLineWeight});
    gDrawPort->drawString(text, font, left, baseline);
  };
  if (prefs.animationParameter) {
    // The `#` keeps trailing zeros, so the label does not change its length between 0.5 and 0.25:
    // with 4 digits they read 0.5000 and 0.2500.
    const std::string value =
        oFormat("%#1.*g", gFilm.schedule.digits, gFilm.schedule.valueAt(gFilm.index));
    write(value, frame.right - margin - gDrawPort->stringWidth(value, font));
  }
  if (prefs.animationFrameNumber) write(std::to_string(gFilm.index + 1), frame.left + margin);
  if (prefs.animationBorder) gDrawPort->frameRect(frame, gHalfLineWeight, sketch::kBorder);
}

}  // namespace

void StartAnimatingCommand() {
  {
    const ScopedHiliteOff hiliteOff;
    const NameQuestions questions(SelectedStatements());
    ResolvePendingNames();
  }
  const Term graph = GraphToAnimate();
  if (!graph) oRaiseError(Message::NothingToAnimate);
  RequireAnimationRange(graph);
  const ScopedSet context(gNameContextTheory, graph);
  EnsureVarTable(graph);
  const Term selected = SelectedVariable();
  // The graph must see the name, or it would lose its declaration there.
  const bool isSeen = selected && FindVarRecord(selected);
  if (!isSeen && !Is(AnimationVariable(graph), Kind::DeclaredName))
    RaiseErrorAtTerm(Message::NothingToAnimate, FirstSelectedTerm());
  // A copy, because the original may be the very term that `Put` replaces below.
  OwnedTerm variable = formula::Copy(isSeen ? selected : AnimationVariable(graph));

  StartUndoForReplace(graph);
  // Drops even this graph's own film, whose pictures belong to the old variable. `RunAnimation`
  // then begins a new one.
  BeginFilmOf(nullptr);
  if (HasGraphBit(graph, GraphBit::Animated)) SetAnimated(graph, false);
  RemoveFromSelection(AnimationVariable(graph));
  formula::Put(AnimationTerm(graph, AnimationSetting::Range), 0, std::move(variable));
  SetAnimated(graph, true);
  ShowTermAndRepaint(graph);
  RunAnimation(graph);
}

void StopAnimatingCommand() {
  const Term graph = gFilm.isRunning ? FilmGraphOrNearby() : FindNearbyGraph();
  if (!graph) return gNotebookCalls.beep();
  const bool isAnimated = HasGraphBit(graph, GraphBit::Animated);
  if (isAnimated) StartUndoForReplace(graph);
  FinishAnimation();
  ClearSelection();
  if (isAnimated) SetAnimated(graph, false);
}

void SaveAnimation() {
  const Term graph = FilmGraphOrNearby();
  if (!graph || !HasGraphBit(graph, GraphBit::Animated)) oRaiseError(Message::NothingToAnimate);
  RunAnimation(graph);
  gEngineHost.showInformation(Message::AnimationNotSaved);
}

void RunAnimation(Term graph) {
  StopSpin();
  FinishAnimation();
  if (gFilm.graph != graph) BeginFilmOf(graph);
  // Comes before the first frame, since `GenerateFrame` stores pictures only while the film runs.
  MarkRunning();
  FinishOnError([&] {
    gFilm.schedule = ReadSchedule(graph);
    if (gFilm.frames.empty() && gFilm.schedule.count > FramesThatFit(graph))
      gEngineHost.showError(Message::AnimationLowOnMemory);
    // The schedule may have become shorter: stopped at index 9 and with only 5 frames now, the
    // film goes on at 4.
    const int index = std::min(gFilm.index, gFilm.schedule.count - 1);
    SetClockToFrame(index);
    ShowAnimationFrame(index);
  });
}

bool IsAnimationRunning(Term graph) { return gFilm.graph == graph && gFilm.isRunning; }

bool HasAnimationFrame(Term graph) { return gFilm.graph == graph && gFilm.shown; }

bool DrawAnimationFrame(Term graph) {
  const BoxRect frame = gGraphView.frame;
  const bool fits = HasAnimationFrame(graph) && gFilm.shown->width == frame.width() &&
                    gFilm.shown->height == frame.height();
  // A running animation answers true even without a fitting picture, and then draws only the
  // labels and the note.
  if (!fits && !IsAnimationRunning(graph)) return false;
  if (fits) gDrawPort->drawPixMapAt(frame.left, frame.top, *gFilm.shown);
  DrawFrameLabels(NotebookOfTerm(graph)->prefs);
  DrawFrameProgressNote();
  return true;
}

void DrawFrameProgressNote() {
  using enum GraphString;
  if (!gFilm.isNoted) return;
  const bool isFull = std::ssize(gFilm.frames) >= FramesThatFit(gFilm.graph);
  const BoxRect& frame = gGraphView.frame;
  const ScopedClip clip(*gDrawPort, frame);
  const int side = 16 * gLineWeight;
  const int bottom = frame.bottom - gQuarterLineUnit;
  int left = frame.left + gQuarterLineUnit;
  DrawHourglass({left, bottom - side, left + side, bottom});
  left += side + gQuarterLineUnit;

  const FontId font = StyleFont(NotebookStyle::Caption);
  const char* const lines[] = {oLoadResString(isFull ? LowOnMemory : AnimationStartsSoon),
                               oLoadResString(isFull ? RegeneratingFrame : GeneratingFrame)};
  const int width =
      std::max(gDrawPort->stringWidth(lines[0], font), gDrawPort->stringWidth(lines[1], font));
  const int height = gLevel1TextSize + gLevel1TextSize / 4;
  BoxRect text{left, bottom - 2 * height, left + width, bottom};
  InsetBoxRect(text, -gLineWeight, -gLineWeight);
  gDrawPort->eraseRect(text);
  // A text size of 12 gives lines of 15, with baselines 3 and 18 above the bottom. They are drawn
  // from the bottom up, so `lines[1]` comes first.
  int baseline = bottom - height / 4;
  for (const char* line : {lines[1], lines[0]}) {
    gDrawPort->drawStringColored(line, font, left, baseline, sketch::kInk);
    baseline -= height;
  }
}

// A running film keeps its graph and the picture on show, and reads its settings again at the next
// step; a stopped one is dropped.
void DiscardAnimationFrames(Term graph) {
  if (gFilm.graph != graph) return;
  gFilm.frames.clear();
  gFilm.schedule.count = 0;
  if (!gFilm.isRunning) gFilm = {};
}

void ForgetGraphMotion(Term graph) {
  // Cleared without `FinishAnimation`, which would still change a bit and the display of a graph
  // that is about to be freed.
  if (gFilm.graph == graph) gFilm = {};
  if (SpinningGraph() == graph) StopSpin();
}

std::optional<int> MillisecondsToGraphMotion() {
  if (!gFilm.isRunning) return MillisecondsToSpinStep();
  return std::max<std::int64_t>(gFilm.nextFrameTime - Elapsed(), 0);
}

void InstallGraphAnimation() {
  RegisterCommands(WorksOn::Notebook, {{Command::StartAnimating, StartAnimatingCommand},
                                       {Command::StopAnimating, StopAnimatingCommand}});
  gViewCalls.stopAnimationForClick = StopAnimationForClick;
  // This comes from a paint, so the settings are read, and errors told, by the first step.
  gViewCalls.runAnimation = [](Term graph) {
    if (!HasGraphBit(graph, GraphBit::Animated)) return;
    // Leaves the count and `nextFrameTime` at 0, so the first step is due at once.
    BeginFilmOf(graph);
    MarkRunning();
  };
  gNotebookCalls.syncAnimationSettings = [](Term graph, Term edited) {
    if (gFilm.graph == graph) FinishAnimation();
    SyncAnimationSettings(graph, edited);
  };
  gNotebookCalls.stopAnimationOf = StopAnimationOf;
  // Motion never ends, so it does not count as work that keeps the automatic save waiting.
  gNotebookCalls.animationStep = [](Notebook& notebook) {
    MoveGraphsOf(notebook);
    return false;
  };
}

/*
 * Keeps the list of open notebooks and switches the globals through which the rest of the program
 * reaches the current one. A notebook lives on its views: removing the last one deletes it, and
 * the destructor then detaches it from the globals, undo and the list before its terms are freed.
 * Loaded data becomes a notebook that is made current first, then has its names resolved, and only
 * then is shown. Afterwards `idle` works off the pending sets in small steps.
 */
#include "notebook/notebook.h"

#include <algorithm>
#include <chrono>
#include <limits>

#include "boxes/layout/layout.h"
#include "engine/names/declarations.h"
#include "engine/names/name_use.h"
#include "engine/names/names.h"
#include "engine/terms/host.h"
#include "engine/terms/options.h"
#include "engine/terms/questions.h"
#include "notebook/cascade/cascade.h"
#include "notebook/cascade/definitions.h"
#include "notebook/cascade/judging.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/files/files.h"
#include "notebook/forced_options.h"
#include "notebook/format/text_format.h"
#include "notebook/notebook_calls.h"
#include "notebook/plot_settings.h"
#include "notebook/strings.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "platform/text_encoding.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/ports/fonts.h"

NotebookCalls gNotebookCalls;
Notebook* gCurrentNotebook = nullptr;
SelectionEntry* gCurrentSelection = nullptr;
NotebookPrefs* gCurrentPrefs = nullptr;
FileView* gCurrentFileView = nullptr;

namespace {

// Ticks come every 100 ms; half of that goes to recomputing.
constexpr int kRecomputeMilliseconds = 50;
constexpr int kAutoSaveMilliseconds = 60'000;

// Never destroyed: freeing a statement looks into it, also while the program ends.
std::vector<Notebook*>& gNotebooks = *new std::vector<Notebook*>;

}  // namespace

// The steady clock ignores changes of the system time, so these neither hasten nor delay an
// automatic save. Its zero is arbitrary: values are only good for comparing within one run.
std::int64_t NotebookClock() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

NotebookStyles BuildNotebookStyles(const NotebookPrefs& prefs) {
  const auto upright = [&](int size) { return FindFontForSpec({prefs.face, size}); };
  return {upright(prefs.mainSize), upright(prefs.smallerSize), upright(prefs.smallestSize),
          FindOrAddFontEntry({StandardFamily(FamilySlot::Sans), prefs.smallerSize})};
}

// The stack must not be empty; callers ask `isEmpty` first.
Term TermStack::pop() {
  const Term term = terms_.back();
  terms_.pop_back();
  return term;
}

bool TermStack::contains(Term term) const { return std::ranges::count(terms_, term) > 0; }

// `styles` is built from the member `prefs`, as the parameter has been moved from by then. This
// relies on the class declaring `prefs` before `styles`.
Notebook::Notebook(Term mainTheory, NotebookPrefs preferences)
    : root(mainTheory ? mainTheory : NewMainTheory()),
      prefs(std::move(preferences)),
      styles(BuildNotebookStyles(prefs)),
      title(platform::ToUtf8(oLoadResString(NotebookString::Untitled))) {
  NotebookOfRoot(root) = this;
  gNotebooks.push_back(this);
}

Notebook::~Notebook() {
  gNotebookCalls.stopAnimationOf(*this);
  if (gCurrentNotebook == this) {
    // Must come while the members and the root are intact, since leaving a notebook may still
    // store a paused comment edit in it.
    MakeNotebookCurrent(nullptr);
    UpdateNotebookMenus();
  }
  ForgetUndoOf(*this);
  // Freeing a statement looks into this list, so the notebook leaves it, and the root loses its
  // link back, before the terms go.
  std::erase(gNotebooks, this);
  NotebookOfRoot(root) = nullptr;
  FreeTerm(root);
}

void Notebook::addView(FileView* view) { views.push_back(view); }

void Notebook::removeView(FileView* view) {
  std::erase(views, view);
  if (gCurrentFileView == view) gCurrentFileView = views.empty() ? nullptr : views.front();
  // Nothing may touch a member after this, and the caller must not use the notebook again unless
  // it knows of another view.
  if (views.empty()) delete this;
}

bool Notebook::idle() {
  if (gReplayingDerivation || gNotebookCalls.isUserBusy()) return false;
  // A click under it would be lost, though what is typed next would not.
  const ScopedSet withoutBusyCursor(gBusyCursorDelay, std::numeric_limits<int>::max());
  // An Apply that is being typed has no step yet: neither a recompute nor a file would keep it.
  const bool isCurrent = gCurrentNotebook == this;
  if (isCurrent && gNotebookCalls.isApplyModeArmed()) return updatePendingGraphs(true);
  // Each part runs only if those before it found nothing to do, so an automatic save waits until
  // recomputing, graphs and animation are at rest. Only the current notebook recomputes.
  return (isCurrent && StepRecompute(kRecomputeMilliseconds)) || updatePendingGraphs(true) ||
         AutoSaveWhenDue(*this);
}

bool Notebook::updatePendingGraphs(bool isIdleWork) {
  const ScopedSet idly(isDrawingIdly, isIdleWork);
  // Animation gets its turn only when no graph is waiting.
  if (pendingGraphs.isEmpty()) return gNotebookCalls.animationStep(*this);
  // One graph per call. A popped term that is not a graph is dropped, but still counts as work, so
  // that the caller comes back for the rest.
  if (const Term graph = pendingGraphs.pop(); IsGraphTerm(graph)) gNotebookCalls.redrawGraph(graph);
  return true;
}

// The pending collections hold bare terms and do not notice when one is freed, so a statement has
// to leave them before it goes.
void Notebook::dequeue(Term statement) {
  pendingRecompute.erase(statement);
  recomputedInWave.erase(statement);
  judgedValues.unjudged.erase(statement);
  pendingGraphs.remove(statement);
  std::erase(runAtFirstDraw, statement);
}

// The first change sets the time for saving and later ones leave it: changes at 5000 and 50000 ms
// are both due at 65000, so steady typing cannot put it off. Becoming clean cancels the time, but
// leaves `mayAwaitNames` and `judgedValues.mayDiffer` as they are.
void Notebook::setDirty(bool changed) {
  mayAwaitNames |= changed;
  judgedValues.mayDiffer |= changed;
  if (!changed)
    autoSaveTick = 0;
  else if (autoSaveTick == 0)
    autoSaveTick = NotebookClock() + kAutoSaveMilliseconds;
  // A further change to a dirty notebook leaves the titles as they are. A call with false
  // refreshes them even if it was clean.
  if (std::exchange(dirty, changed) && changed) return;
  for (FileView* view : views) view->updateTitle();
}

std::string Notebook::displayName() const { return path.empty() ? title : CopyFileNamePart(path); }

std::string Notebook::windowTitle() const { return (dirty ? "*" : "") + displayName(); }

const std::vector<Notebook*>& OpenNotebooks() { return gNotebooks; }

Notebook* NewNotebook() { return new Notebook; }

FileView* OpenNotebookWindow(Notebook* notebook, const WindowLayout& layout) {
  FileView* view = gNotebookCalls.newView(*notebook, layout);
  // The default call returns null, which is how a notebook without windows gets its plain view.
  if (!view) view = new FileView(*notebook, layout);
  MakeNotebookCurrent(notebook, view);
  gNotebookCalls.openWindow(*view);
  UpdateNotebookMenus();
  return view;
}

void DiscardNotebook(Notebook* notebook) {
  if (notebook->views.empty()) return delete notebook;
  // Loops over a copy, because discarding views changes `views` and the last one destroys the
  // notebook itself.
  for (FileView* view : std::vector(notebook->views)) view->discard();
}

Notebook* InstallNotebook(NotebookData data, const std::string& path, FileView* view) {
  auto* notebook = new Notebook(data.root.release(), std::move(data.prefs));
  // A forced notebook gets no path, so it goes by its title, and it is marked dirty at the end.
  notebook->path = data.forced ? "" : path;
  notebook->fileHash = data.fileHash;
  notebook->lock = std::move(data.lock);
  if (!data.title.empty()) notebook->title = std::move(data.title);
  MakeNotebookCurrent(notebook);

  // An error skips the remaining steps in here but does not stop the opening; it is shown at the
  // very end, when the notebook has its window.
  const Message error = oCatchError([&] {
    const ScopedSet pollingOff(gPollingOff, true);
    RebuildVarTables(notebook->root);
    SettleFunctions(notebook->root);
    ResolveNamesWalk(notebook->root, false);
  });
  NoteDefinitionsOfFile(*notebook);
  MarkDeclarationsChanged();
  ForEachStatement(notebook->root, [&](Term statement) {
    if (IsPlaying(statement)) notebook->runAtFirstDraw.push_back(statement);
    // Of two declarations of one name, its results may have used the one that is passed over now.
    if (Is(statement, Kind::Declaration) &&
        FindDeclaration(Parent(statement), LastDeclaredText(statement)) != statement)
      NoteDefinition(statement);
  });

  if (view) {
    view->show(*notebook, data.window);
    // The notebook is current already, but without a view, so this only sets the view and reloads
    // the preferences.
    MakeNotebookCurrent(notebook, view);
    UpdateNotebookMenus();
  } else {
    OpenNotebookWindow(notebook, data.window);
  }
  if (notebook->prefs.alwaysRecompute) QueueStaleConclusionsNow();
  // Comes after all the loading, so that this alone decides whether the notebook starts out dirty.
  notebook->setDirty(data.forced);
  if (error != Message::None) gEngineHost.showError(error);
  return notebook;
}

void MakeNotebookCurrent(Notebook* notebook, FileView* activeView) {
  if (notebook == gCurrentNotebook) {
    if (activeView) gCurrentFileView = activeView;
    return LoadWorkingPreferences();
  }
  // Lasts until the function returns: the highlight goes while the old selection is still in place
  // and comes back for the new one.
  const ScopedHiliteOff hiliteOff;
  gNotebookCalls.endApplyMode();
  // An edit under way is kept in the notebook being left, so this has to precede the change of
  // `gCurrentNotebook`.
  if (gCurrentNotebook && gEditedComment)
    gCurrentNotebook->pausedComment = std::make_shared<CommentPause>(PauseCommentEdit());
  if (notebook) ShowDefaultStatusText();  // what stands there is about the other one
  ClearNameContext();
  // The engine has one set of "changed" marks for all notebooks, so it must check this one anew.
  MarkDeclarationsChanged();

  gCurrentNotebook = notebook;
  // These globals point into the notebook itself, so they must be switched before it is destroyed.
  gCurrentSelection = notebook ? notebook->selection.data() : nullptr;
  gCurrentNotebookRoot = notebook ? notebook->root : nullptr;
  gCurrentPrefs = notebook ? &notebook->prefs : nullptr;
  // Unlike the other globals this one is never set to null here: without a notebook the engine
  // reads the default options.
  gEngineOptions = notebook ? gCurrentPrefs : &gDefaultEngineOptions;
  const bool takeFirst = !activeView && notebook && !notebook->views.empty();
  gCurrentFileView = takeFirst ? notebook->views.front() : activeView;
  LoadWorkingPreferences();
  // The exchange empties the member first, so a pause is resumed only once; the temporary pointer
  // keeps it alive during the call.
  if (notebook && notebook->pausedComment)
    ResumeCommentEdit(*std::exchange(notebook->pausedComment, nullptr));
}

void LoadWorkingPreferences() {
  if (!gCurrentNotebook) return;
  // A forced option wins over the preference, which itself stays unchanged.
  gRepeatSimplify = gForcedOptions.autoSimplify.value_or(gCurrentPrefs->autoSimplify);
  gAutoCasing = gForcedOptions.autoCasing.value_or(gCurrentPrefs->autoCasing);
  gUseOwnSymbolFont = gCurrentPrefs->useGlyfonFont;
  ExprDrawOptions options = GetExprDrawOptions();
  options.rulerMode = gCurrentPrefs->showRulers;
  SetExprDrawOptions(options);
  gNotebookCalls.useNotebookStyles(gCurrentNotebook->styles);
}

void SetNotebookDirty() {
  if (gCurrentNotebook) gCurrentNotebook->setDirty(true);
}

void RedrawNotebook() {
  if (!gCurrentNotebook) return;
  {
    // The inner block ends before `ShowSelection`, so the highlight is restored only once names,
    // layout and graphs are renewed, in that order.
    const ScopedHiliteOff hiliteOff;
    ResolveNames(gCurrentNotebookRoot);
    gNotebookCalls.relayoutNotebook(*gCurrentNotebook);
    gNotebookCalls.updateGraphsIn(gCurrentNotebookRoot);
  }
  ShowSelection();
  ResetUndoList();
}

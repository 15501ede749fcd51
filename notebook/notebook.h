// A notebook is one document: its statements, preferences, selection and pending work. Exactly one
// notebook, or none, is current, and the commands reach it through the globals below.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "engine/terms/term.h"
#include "notebook/prefs.h"
#include "notebook/selection.h"
#include "platform/types.h"
#include "portable/runtime/box_rect.h"

class FileView;
struct CommentPause;

struct NotebookLock {
  static constexpr std::size_t kSaltBytes = 16;
  static constexpr std::size_t kDigestBytes = 32;

  int key = 0;  // seeds the scrambling; 0 when unlocked
  std::string salt;
  std::string digest;  // of the password, which is not kept
};

// The face upright at the three sizes and the caption font, as font indexes.
using NotebookStyles = std::array<int, 4>;
NotebookStyles BuildNotebookStyles(const NotebookPrefs& prefs);

// Where a window stands and what it shows; all zero for one that is to be placed anew.
struct WindowLayout {
  platform::Point corner;
  platform::Size size;
  platform::Size content;
  platform::Point scroll;
};

// Terms that wait for something, the newest first out.
class TermStack {
 public:
  void push(Term term) { terms_.push_back(term); }
  void pushUnderAll(Term term) { terms_.insert(terms_.begin(), term); }
  Term pop();
  void remove(Term term) { std::erase(terms_, term); }
  bool contains(Term term) const;
  bool isEmpty() const { return terms_.empty(); }

 private:
  std::vector<Term> terms_;
};

// The transformation rules of a notebook by their choice, in notebook order.
struct RuleCache {
  bool valid = false;
  std::array<std::vector<Term>, 3> byChoice;
};

// Steps are tried in the values that names have, which are no sources of the conclusion.
struct JudgedValues {
  bool mayDiffer = true;
  // By name, a hash of all that defines it.
  std::unordered_map<std::string, std::size_t> definitions;
  std::unordered_set<std::size_t> lines;  // a hash of each definition
  // Conclusions that hold a name whose value has changed since, or come from what may have changed.
  std::unordered_set<Term> unjudged;
};

// a = 7, which has counted and is "a" for a moment, on its way to a = 9.
struct RetypedDefinition {
  Term statement = nullptr;
  std::string name;
};

class Notebook {
 public:
  // Takes the root over; without one it gets an empty root.
  explicit Notebook(Term mainTheory = nullptr, NotebookPrefs preferences = {});
  ~Notebook();
  Notebook(const Notebook&) = delete;
  Notebook& operator=(const Notebook&) = delete;

  void addView(FileView* view);
  // Removing the last view destroys the notebook.
  void removeView(FileView* view);

  // One step of background work; answers whether there was any.
  bool idle();
  // The same for graphs alone; other callers than idle time wait for them.
  bool updatePendingGraphs(bool isIdleWork = false);

  // Takes the statement out of all pending work.
  void dequeue(Term statement);
  void setDirty(bool changed);
  bool isLocked() const { return lock.key != 0; }
  // The file's name, else the title; in UTF-8.
  std::string displayName() const;
  // The same, after a "*" while there are unsaved changes.
  std::string windowTitle() const;

  Term root = nullptr;
  std::vector<FileView*> views;  // the first is the main view
  NotebookPrefs prefs;
  NotebookStyles styles{};
  SelectionList selection{};
  // Where the caret stood in a comment when another notebook became current.
  std::shared_ptr<const CommentPause> pausedComment;
  // The one with room for its ruler, which comes and goes only after a click, and not while another
  // notebook is in front. It may have been freed, so it is only ever compared.
  Term ruledComment = nullptr;
  // That of the main view as it was last painted, for which the texts of errors are broken into
  // lines; 0 before.
  int paintedWidth = 0;
  bool dirty = false;
  std::string path;  // UTF-8, like the title; empty when untitled
  std::string title;
  std::optional<std::size_t> fileHash;  // of the bytes last read from or written to `path`
  NotebookLock lock;

  // Names that the user knows to have no use for their values (commands/unused_values.h).
  std::unordered_set<std::string> unusedValues;
  // Words that the user has taken for signs, such as "pi".
  std::unordered_set<std::string> signsInWords;
  bool mayAwaitNames = false;  // it has changed since DeclareAwaitedNames looked
  // A half-typed declaration would catch other names on its way, and y = 2 may become y = 2 x. What
  // such a line does to others, it does once it is left.
  Term halfTyped = nullptr;
  std::string nameBeforeTyping;  // of a half-typed declaration; empty for a new one
  RetypedDefinition retyped;
  std::unordered_set<Term> pendingRecompute;
  std::unordered_map<Term, int> recomputedInWave;
  JudgedValues judgedValues;
  TermStack pendingGraphs;
  bool isDrawingIdly = false;  // so that a graph makes way for any key or click
  std::vector<Term> runAtFirstDraw;
  RuleCache ruleCache;
  std::int64_t autoSaveTick = 0;  // when automatic saving is due; 0 when it is not
};

// The milliseconds in which `autoSaveTick` counts.
std::int64_t NotebookClock();

extern Notebook* gCurrentNotebook;
extern SelectionEntry* gCurrentSelection;
extern NotebookPrefs* gCurrentPrefs;
extern FileView* gCurrentFileView;

// All notebooks, the oldest first.
const std::vector<Notebook*>& OpenNotebooks();

// An empty notebook. It lives as long as it has views, so give it one.
Notebook* NewNotebook();  // for tests
FileView* OpenNotebookWindow(Notebook* notebook, const WindowLayout& layout = {});
// Closes all views without a question, which destroys the notebook.
void DiscardNotebook(Notebook* notebook);  // for tests

void MakeNotebookCurrent(Notebook* notebook, FileView* activeView = nullptr);
// Copies the current notebook's options and fonts to where the engine and the view read them.
void LoadWorkingPreferences();
void SetNotebookDirty();
// "Clarify": resolves all names, asking for the undeclared ones, and draws everything anew.
void RedrawNotebook();

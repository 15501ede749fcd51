// All that notebooks ask of the rooms above them and of the user. The owners fill their rows at
// start-up; the defaults do nothing and answer Cancel, so notebooks work without any window.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/terms/derivation.h"
#include "engine/terms/host.h"
#include "engine/terms/predefined.h"
#include "engine/terms/term.h"
#include "notebook/notebook.h"
#include "platform/types.h"
#include "portable/runtime/message.h"
#include "portable/runtime/upcall.h"

class oWidget;

// A predefined meaning, or without one a name of the user's own of that class. What is proposed has
// the class also beside a meaning.
struct DeclareAnswer {
  Predefined number = Predefined::None;
  NameClass nameClass = NameClass::Variable;
};

enum class SaveAnswer { Cancel, Yes, No };
enum class PasswordRequest { Lock, Change, Unlock };
struct Passwords {
  std::string old;
  std::string fresh;
  std::string repeated;
};

struct NotebookCalls {
  // The view: its panes. Without this row a notebook gets a plain `FileView`, which shows nothing.
  Upcall<FileView*(Notebook&, const WindowLayout&)> newView;
  Upcall<void(oWidget&, Term)> drawTermCentered;

  // The view: highlight and layout. What the engine needs too stands in `gEngineHost` alone.
  // Where an entry, or for a comment being edited its caret, stands in the notebook's views.
  Upcall<std::optional<BoxRect>(const SelectionEntry&)> entryBox;
  Upcall<bool(bool on)> setSelectionHilite;  // returns the previous state
  Upcall<void(const NotebookStyles&)> useNotebookStyles;
  Upcall<void(Notebook&)> relayoutNotebook;
  Upcall<void(Term)> relayoutTerm;
  // Statements of the container came, went, moved or were folded, from this index on.
  Upcall<void(Term container, int index)> relayoutBody;
  Upcall<void(Notebook&)> invalidateNotebookViews;

  // The commands.
  // Runs the step function of a derivation code on a part, which it takes over; null, with the part
  // untouched, for a code without one. Transform and UnCalculate never arrive here.
  Upcall<Term(DerivationCode, Term part, std::span<const std::int32_t> words, Term conclusion)>
      runStep;
  // Replays a step that has a re-apply of its own; false for all others.
  Upcall<bool(DerivationCode, std::span<const std::int32_t> words, Term conclusion)>
      reapplySpecialStep;
  Upcall<void()> endApplyMode;
  Upcall<bool()> isApplyModeArmed;

  // Dialogs of the commands and the shell.
  Upcall<std::optional<DeclareAnswer>(Term name, std::span<const Predefined> meanings,
                                      const DeclareAnswer& proposed)>
      askDeclareName;
  // Both show `gChoiceCandidates` under the given term and end with a code of rules.h.
  Upcall<int(Term shown)> runPleaseChooseDialog;
  Upcall<int(Term label)> runPleaseChooseMoreDialog;
  Upcall<bool(NotebookFontDialogRecord&)> runNotebookFontDialog;
  Upcall<bool(KeystrokePrefsRecord&)> runKeystrokePrefsDialog;
  Upcall<bool(PrefGroup, NotebookPrefs&)> runPreferenceDialog;
  Upcall<int()> runChooseStarterDialog;

  // The shell.
  // Check marks, key commands and palette follow `gCurrentPrefs`, which may be null.
  Upcall<void()> updateMenus;
  Upcall<void()> redrawPalettes;

  // Graphs and interchange.
  Upcall<void(Term graph, bool now)> updateGraph;
  Upcall<void(Term root)> updateGraphsIn;
  Upcall<void(Term graph)> redrawGraph;
  Upcall<void(Term graph, Term edited)> syncAnimationSettings;
  Upcall<bool(Notebook&)> animationStep;
  Upcall<void(Notebook&)> stopAnimationOf;
  Upcall<void(Term root)> releaseGraphCaches;
  // UTF-8; expression code, when the clipboard has some beside its text.
  Upcall<std::optional<std::string>()> clipboardText;
  Upcall<bool(std::string_view utf8)> setClipboardText;  // whether the clipboard took it
  Upcall<bool()> pastePictureIntoComment;                // false when there is none
  Upcall<void(Notebook&)> copyPluginObjectTag;
  Upcall<std::string(Notebook&, const std::string& notebookFile)> webPageHtml;

  // The desktop; `ConnectNotebooksToDesktop` fills these.
  Upcall<void(FileView&)> openWindow;
  Upcall<bool()> isUserBusy;  // in a dialog or dragging
  Upcall<void()> beep;
  Upcall<bool(Message question)> confirm;
  Upcall<SaveAnswer(const std::string& name)> askSaveChanges;
  Upcall<std::optional<std::string>()> askOpenFileName;
  Upcall<std::optional<std::string>(const std::string& proposed)> askSaveFileName;
  Upcall<std::optional<Passwords>(PasswordRequest)> askPasswords;
  Upcall<std::optional<platform::Rgb>(platform::Rgb initial)> chooseColour;
  Upcall<void(const std::string& path)> openInShell;
};

extern NotebookCalls gNotebookCalls;

// At start-up, with or without windows: fills the notebook's rows of the engine's host.
void ConnectNotebooksToEngine();
// At start-up of the program: notebooks get windows, message boxes and file dialogs.
void ConnectNotebooksToDesktop();

// The highlight is drawn by inverting, so it is off while the selection or its terms change.
class ScopedHiliteOff {
 public:
  ScopedHiliteOff() : wasOn_(gNotebookCalls.setSelectionHilite(false)) {}
  ~ScopedHiliteOff() { gNotebookCalls.setSelectionHilite(wasOn_); }
  ScopedHiliteOff(const ScopedHiliteOff&) = delete;
  ScopedHiliteOff& operator=(const ScopedHiliteOff&) = delete;

 private:
  bool wasOn_;
};

/*
 * Starts the program, runs its event loop and shuts it down. fInitApplication reads settings and
 * arguments, builds the library, the editor state and the frame, and opens the first documents.
 * Run then takes events, or does idle work when there are none, until gQuitRequested is set, and
 * the destructor undoes the start. The Exit command and the destructor both go through
 * RequestQuit, which sets that flag only after the windows have agreed to close. File names are
 * queued from the command line and go either to an instance already running or to
 * OpenPendingFiles.
 */
#include "shell/app.h"

#include <algorithm>
#include <cstdio>

#include "boxes/box_calls.h"
#include "boxes/command_codes.h"
#include "commands/command_table.h"
#include "engine/terms/host.h"
#include "examples/examples.h"
#include "graphs/graphs.h"
#include "interchange/com/tables.h"
#include "interchange/embedding/server.h"
#include "interchange/interchange.h"
#include "notebook/files/files.h"
#include "notebook/notebook_calls.h"
#include "notebook/undo.h"
#include "platform/desktop/application.h"
#include "platform/desktop/session.h"
#include "platform/desktop/system.h"
#include "platform/windows/window.h"
#include "portable/runtime/error.h"
#include "portable/runtime/files.h"
#include "portable/runtime/floats.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/menus.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"
#include "shell/dialogs/dialogs.h"
#include "shell/dispatcher.h"
#include "shell/frame.h"
#include "shell/help/help_menu.h"
#include "shell/help/splash.h"
#include "shell/idle.h"
#include "shell/keyboard.h"
#include "shell/palettes/hover_tips.h"
#include "shell/palettes/palette_window.h"
#include "shell/palettes/toolbars.h"
#include "shell/testing/test_mode.h"
#include "tables/table_commands.h"
#include "view/command_actions.h"
#include "view/notebook_view.h"
#include "view/view_calls.h"

namespace {

// An empty name means a new notebook, which is how OpenPendingFiles asks for one; `kind` then
// plays no part.
void OpenNotebookOrNew(const std::string& name, char kind) {
  if (name.empty())
    OpenNewNotebook();
  else
    OpenNotebookByName(name,
                       kind == FileKind::Stationery ? OpenMode::AsUntitledCopy : OpenMode::AsFile);
}

void CloseActiveDocument() {
  if (gApplication.activeDocument) gApplication.activeDocument->close();
}

// Each room fills its rows in the calls of the rooms below it.
void InitEngineAndEditorState() {
  InitExprState();
  ConnectNotebooksToEngine();
  ConnectNotebooksToDesktop();
  InstallStatementView();
  InstallCommands();
  InstallGraphs();
  InstallTables();
  InstallInterchange();
  InstallShellDialogs();
  InstallDispatcher();
  InitKeyboardTables();
  InitPalettes();
  InitHoverTips();
  InstallHelp();
  RegisterExamplePictures();
  gShellCalls.openFile = OpenNotebookOrNew;
  gViewCalls.feedTestModeKey = FeedTestModeKey;
  // Exit ignores the answer of RequestQuit: after a refusal the program simply runs on.
  RegisterCommands(WorksOn::Program, {{Command::CloseNotebook, CloseActiveDocument},
                                      {Command::Exit, [] { RequestQuit(false); }}});
  ResetUndoList();
}

// A path may begin with '/' too, so after that only the known words are switches.
bool IsSwitch(std::string_view argument) {
  constexpr std::string_view kWords[] = {"nosplash", "embedding", "setup", "uninstaller"};
  const auto matches = [&](std::string_view word) {
    return oSameTextNoCase(argument.substr(1), word);
  };
  // The prefix is tested first, so substr(1) is never taken of an empty argument, which would
  // throw. "/SETUP" is a switch, in any case of letters, while "/home/notes" is a path.
  return argument.starts_with('-') ||
         (argument.starts_with('/') && std::ranges::any_of(kWords, matches));
}

}  // namespace

void CQVApp::ParseCommandLine(std::span<const std::string> arguments) {
  // A path with blanks that nobody has put in quotes.
  std::string line;
  // The arguments "my" and "notes" become "my notes". If a file has that name, it alone is queued
  // and no switch is looked for.
  for (const std::string& argument : arguments) line += (line.empty() ? "" : " ") + argument;
  if (oFileExists(line)) return QueueFileToOpen(line);

  for (const std::string& argument : arguments) {
    if (!IsSwitch(argument))
      QueueFileToOpen(argument);
    else if (oSameTextNoCase(argument.substr(1), "nosplash"))
      gShowSplash = false;
    else if (oSameTextNoCase(argument.substr(1), "embedding"))
      gApplication.embedding = true;
    else if (oSameTextNoCase(argument.substr(1), "setup"))
      wantsSetup = true;
  }
}

void CQVApp::QueueFileToOpen(const std::string& name) {
  if (!name.empty()) filesToOpen.push_back(name);
}

bool CQVApp::FindRunningInstance() {
  if (!platform::HasDisplay()) return false;
  // Only when no other instance has taken the files does this one begin to accept files from later
  // ones.
  if (platform::HandOverFiles(filesToOpen)) return true;
  platform::AcceptHandedOverFiles();
  return false;
}

bool CQVApp::OpenDocumentFile(const std::string& name) {
  // Errors are shown and end inside the call below, so success is judged by whether there are more
  // document windows than before.
  const int documentsBefore = gDocumentWindowCount;
  oRunShowingErrors([&] { OpenNotebookOrNew(name, FileKindOfExtension(FileExtensionOf(name))); });
  return gDocumentWindowCount > documentsBefore;
}

void CQVApp::OpenPendingFiles() {
  bool opened = false;
  {
    // The frame is up, so Esc can end the reading of a long file.
    const ScopedSet polling(gPollingOff, false);
    // The exchange empties the queue before the first file opens, so a name queued while one is
    // being read stays for later and does not disturb the loop.
    for (const std::string& name : std::exchange(filesToOpen, {})) {
      gPollCount = 0;
      opened |= OpenDocumentFile(name);
    }
    oEndBusyCursor();
  }
  if (!opened) OpenDocumentFile({});
}

bool CQVApp::fInitApplication(std::span<const std::string> arguments) {
  oTrace("CQVApp::fInitApplication");
  // Polling is off for the whole start, except while OpenPendingFiles reads its files.
  const ScopedSet noPolling(gPollingOff, true);
  gStartingUp = true;
  gQuitRequested = false;
  gApplication.embedding = false;
  ReadIniSettings();
  // The arguments come after the settings, so that nothing read from the settings overwrites what
  // a switch has set.
  ParseCommandLine(arguments);
  if (gApplication.embedding && !containerInProcess) {
    ReportOnTerminal(StartFailure::NoEmbedding);
    return false;
  }
  // This return and the one above come before started_ is set, so the destructor has nothing to
  // undo.
  if (!gApplication.embedding && FindRunningInstance()) return false;

  const Message error = oCatchError([&] {
    oInitLibrary();
    // Set as soon as the library is up, so that a failure in a later step still gets the full
    // shutdown from the destructor.
    started_ = true;
    StartTickTimer();
    oInitFloatEnvironment();
    oLoadMainMenu();
    InitEngineAndEditorState();
    CreateMainFrame();
    CreateToolbars();
    if (gApplication.embedding) {
      // An embedded start opens no notebook and shows no splash; it only registers the class.
      classRegistration_ = RegisterNotebookClass();
      return;
    }
    OpenPendingFiles();
    if (platform::HasDisplay()) ShowSplash();
  });
  if (error != Message::None) oShowErrorMessage(error);
  gStartingUp = false;
  // A quit requested while the first files were opening also answers false, and the loop need not
  // start.
  return error == Message::None && !gQuitRequested;
}

// A dialog or a computation is using the notebooks, so they cannot be closed under it.
bool CQVApp::AgreeToEndSession() const {
  // waiting_ holds only inside the wait in Run, so no command is under way. In the other case
  // nothing is closed, and the answer is yes only if no notebook has unsaved changes.
  if (waiting_ && !oDialogIsUp()) return CloseMainFrame();
  return std::ranges::none_of(OpenNotebooks(), &Notebook::dirty);
}

void CQVApp::Run() {
  platform::WatchSession({[this] { return AgreeToEndSession(); }, RescueNotebooks});
  while (!gQuitRequested) {
    if (const std::optional<platform::Event> event = platform::TakeEvent()) {
      DispatchPastSplash(*event);
      // Timer and paint events are no sign of a user at work, so they do not quicken the ticks.
      if (event->kind != platform::EventKind::Timer && event->kind != platform::EventKind::Paint)
        QuickenTicks();
    } else {
      RunIdleWork();
      const ScopedSet waiting(waiting_, true);
      platform::WaitForEvents();
    }
  }
}

void RescueNotebooks() {
  const ScopedSet restoreBox(gEngineHost.showError);
  gEngineHost.showError = [](Message id) {
    std::fprintf(stderr, "%s\n", oBuildErrorText(id).c_str());
  };
  for (Notebook* notebook : OpenNotebooks())
    if (notebook->dirty) WriteRecoveryCopy(*notebook);
}

CQVApp::~CQVApp() {
  if (!started_) return;
  CoRevokeClassObject(classRegistration_);
  CloseSplash();
  // The first call lets each notebook ask about its changes. If one refuses, or a file is waiting
  // to be opened, the second call closes without asking and leaves recovery copies.
  if (!RequestQuit(false)) RequestQuit(true);
  // The windows are closed before the state they work with is freed, and the library, which was
  // started first, goes last.
  StopTickTimer();
  FreeHoverTips();
  FreeExprState();
  oFreeMenus();
  oShutdownLibrary();
}

bool RequestQuit(bool saving) {
  const ScopedSet quitSaving(gQuitSaving, saving);
  // The first window is looked up afresh each time, since a closed one is no longer in the list. A
  // refusal stops the loop at once, but the windows closed before it stay closed.
  const auto closeAll = [](oWindow* (*next)()) {
    while (oWindow* window = next())
      if (!window->close()) return false;
    return true;
  };
  oWindow* const front = oFrontDocument();
  if (!closeAll(oFirstDocumentWindow)) {
    oBringBackToFront(front);
    return false;
  }
  // What somebody has opened while the notebooks were asked about comes up all the same.
  if (!saving) platform::FetchInput();
  // The documents are closed by now, but the floating windows stay and the main loop goes on.
  if (!saving && platform::FileWaiting()) return false;
  if (!closeAll(oFirstFloatingWindow)) return false;
  SetQuitRequested();
  return true;
}

void ReportOnTerminal(StartFailure failure) {
  std::fprintf(stderr, "%s\n", oLoadResString(failure));
}

void SetQuitRequested() { gQuitRequested = true; }

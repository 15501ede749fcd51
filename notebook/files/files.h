// Notebooks on the disk: new, open, save, revert, recovery and locking.
#pragma once

#include <string>

class Notebook;

enum class OpenMode {
  AsFile,
  AsUntitledCopy,  // Save asks for a name
};

// Set by a quit that cannot ask: closing then writes recovery copies.
extern bool gQuitSaving;

Notebook* NewNotebookFromTemplate();
inline Notebook* OpenNewNotebook() { return NewNotebookFromTemplate(); }

// Raises what is wrong with the file, and then opens nothing. With Alt held, damaged records
// become comments. Null for a file that is no notebook's kind.
Notebook* OpenNotebookByName(const std::string& path, OpenMode mode = OpenMode::AsFile);
// Asks for the file first.
void AskAndOpenNotebook();

// Each answers whether the notebook was saved; a failure has been shown by then.
bool SaveNotebookTo(Notebook& notebook, const std::string& path);
bool SaveNotebook();
bool SaveNotebookAs();
bool SaveNotebookAsPlugIn();
bool SaveWebPage(const std::string& basePath);  // not called yet
bool WriteRecoveryCopy(Notebook& notebook);
void RevertNotebook();

// Whether the notebook may be closed now; offers to save its changes.
bool AgreeToCloseNotebook(Notebook& notebook);
// Saves when automatic saving is due; answers whether it tried.
bool AutoSaveWhenDue(Notebook& notebook);

void LockNotebook();
void ChangeNotebookPassword();
void UnlockNotebook();
// Raises for a locked notebook; null stands for the current one.
void RequireUnlockedNotebook(const Notebook* notebook = nullptr);

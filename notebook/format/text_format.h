// The text in which notebooks are stored and statements are copied: one record for each statement,
// in lines that a person can read, compare and repair. FORMAT.md describes it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/terms/owned.h"
#include "notebook/notebook.h"
#include "portable/runtime/streams.h"

struct WriteSettings {
  bool statementData = true;  // sources and steps; without them conclusions become assumptions
  bool roundedNumbers = false;
  bool webImages = false;
  bool graphCaches = false;  // the samples of plots
};

// The whole file. `path` is where it is going; the view gives the window record.
void WriteNotebookText(oOStream& out, const FileView* view, Notebook& notebook,
                       const std::string& path);
// A statement as its records, any other term in linear notation.
void WriteNotebookTerm(oOStream& out, Term term, bool brackets, const WriteSettings& settings);

// As major x 100 + minor x 10 + revision: this program, and the oldest one that reads the notebook.
int ProgramVersionNumber();
int NotebookFormatNumber(const Notebook& notebook);

// A file that has been read completely.
struct NotebookData {
  std::string fileName;
  std::string title;
  WindowLayout window;
  NotebookPrefs prefs;
  NotebookLock lock;
  OwnedTerm root;
  bool forced = false;
  std::optional<std::size_t> fileHash;  // as in the notebook
};

// Raises for damaged text, with the line as the detail; nothing global has changed then. With
// `force`, damaged records become comments that hold their lines.
NotebookData ReadNotebook(std::string_view text, bool force = false);
// The root of copied statements.
OwnedTerm ReadTheoryText(std::string_view text);
// Makes the notebook and its window, or shows it in the given view; it becomes current.
Notebook* InstallNotebook(NotebookData data, const std::string& path, FileView* view = nullptr);

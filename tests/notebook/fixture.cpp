/*
 * Lets tests work on notebooks without a window. SetUp points the program's global paths, engine
 * host and notebook calls at a temporary folder and at the fixture's own members, and connects the
 * notebooks to the engine last. Open wraps a few records into a complete file and installs it, and
 * Records writes the current notebook back and strips the wrapping, so tests compare short
 * strings. Edit and Compute change statements as commands would, and Idle then lets the cascade
 * finish. TearDown closes the notebooks and compares the count of live handles with the one taken
 * at the start.
 */
#include "fixture.h"

#include <cstdlib>
#include <filesystem>
#include <sstream>

#include "engine/algebra/expand.h"
#include "engine/algebra/simplify.h"
#include "engine/names/names.h"
#include "engine/numeric/calculate.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/cascade.h"
#include "notebook/files/files.h"
#include "notebook/format/record_text.h"
#include "notebook/format/text_format.h"
#include "notebook/rules.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "platform/text_encoding.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/file_kinds.h"

namespace {

// Records drops each output line found here, so a test that wants to see a declaration must use
// another name, such as `p`. The newline after each entry is part of that search.
const std::string kNames =
    "~V (2 0) : x\n~V (2 0) : y\n~V (2 0) : z\n~V (1 0) : a\n~V (1 0) : b\n~V (1 0) : c\n"
    "~V (4 16) : d\n~V (5 256) : sin\n~V (5 257) : cos\n";

Term RunStep(DerivationCode code, Term part) {
  switch (code) {
    case DerivationCode::Expand: return ExpandTerm(part);
    case DerivationCode::Calculate: return CalculateStep(part);
    case DerivationCode::Transform: return TransformStep(part);
    default: return SimplifyForCommand(part);
  }
}

}  // namespace

void NotebookTest::SetUp() {
  // Taken before the test makes a term, as TearDown expects the same count again.
  handlesBefore_ = LiveHandleCount();
  // mkdtemp writes the folder's name over the six X's, so it needs a buffer of its own that can be
  // changed.
  std::string pattern = testing::TempDir() + "notebook-XXXXXX";
  folder_ = std::string(mkdtemp(pattern.data())) + '/';
  gProgramPaths = {.currentFolder = folder_,
                   .sharedFolder = TESTS_FOLDER "/../share/",
                   .programFolder = folder_,
                   .preferencesFolder = PathOf("user/")};
  gQuitSaving = gOptionDown = false;
  // The calls set below capture this fixture, and each test gets a new one, so what an earlier
  // test has set is cleared first.
  gPollCalls = {};
  gEngineHost = {};
  gNotebookCalls = {};
  gEngineHost.showError = [this](Message id) { shown_.push_back(id); };
  gNotebookCalls.beep = [this] { ++beeps_; };
  gNotebookCalls.clipboardText = [this] { return platform::ToUtf8(clipboard_); };
  gNotebookCalls.setClipboardText = [this](std::string_view text) {
    clipboard_ = text;
    return true;
  };
  // Compute calls RunStep directly, so stepsRun_ counts only the steps that are asked for through
  // this call.
  gNotebookCalls.runStep = [this](DerivationCode code, Term part, StepWords, Term) {
    ++stepsRun_;
    return RunStep(code, part);
  };
  ConnectNotebooksToEngine();
}

void NotebookTest::TearDown() {
  while (!OpenNotebooks().empty()) DiscardNotebook(OpenNotebooks().back());
  ClearErrorTerm();
  std::filesystem::remove_all(folder_);
  EXPECT_EQ(LiveHandleCount(), handlesBefore_);
}

std::string NotebookTest::FileOf(const std::string& records) {
  return "Quorvane ~v 300 200 \"\" \"Test\"\n~w 0 0 0 0 0 0 0 0\n~f\n~M\n" + records + kNames +
         "~@\n";
}

Notebook& NotebookTest::Open(const std::string& records) {
  return *InstallNotebook(ReadNotebook(FileOf(records)), "");
}

std::string NotebookTest::Records() {
  StringStream out;
  WriteNotebookTerm(out, gCurrentNotebookRoot, false, {});
  std::istringstream lines(WithoutContinuations(out.text));
  std::string records;
  for (std::string line; std::getline(lines, line);)
    if (line.starts_with('~') && kNames.find(line + '\n') == kNames.npos) records += line + '\n';
  // What remains begins with `~M` and ends with `~@`, three characters each with the newline. An
  // empty notebook leaves just these six, and the result is empty.
  return records.substr(3, records.size() - 6);
}

std::string NotebookTest::FileText() {
  StringStream out;
  WriteNotebookText(out, gCurrentFileView, *gCurrentNotebook, gCurrentNotebook->path);
  return out.text;
}

Term NotebookTest::At(int index, const std::vector<int>& path) {
  Term term = BodyStatements(gCurrentNotebookRoot)[index];
  for (int step : path) term = Child(term, step);
  return term;
}

Term NotebookTest::Parse(const std::string& text) { return ParseTermText(text).term; }

void NotebookTest::Select(Term term, int code) {
  ClearSelection();
  AddToSelection(term, code);
}

// The undo entry is started while the old formula is still in place. A conclusion becomes an
// assumption, since its new formula no longer comes from a step.
void NotebookTest::Edit(Term statement, const std::string& formula) {
  ClearSelection();
  StartUndoForReplace(statement);
  ConclusionToAssumption(statement);
  SetChild(statement, 0, Parse(formula));
  NoteStatementEdited(statement);
}

Term NotebookTest::Compute(Term statement, DerivationCode code, const std::vector<int>& path) {
  ResolvePendingNames();
  ResetUndoList();
  const Term body = StatementBody(statement);
  const bool asIs = IsRelationTerm(body);
  const Term conclusion = CopyTerm(statement);
  SetWorkingBit(conclusion, false);
  // A relation is copied as it stands. Any other formula becomes an equation with itself: `2 + 3`
  // turns into `2 + 3 = 2 + 3`, and the step on the right side makes it `2 + 3 = 5`.
  if (!asIs) SetChild(conclusion, 0, MakeEquation(CopyTerm(body), CopyTerm(body)));
  MakeConclusion(conclusion, statement);
  InsertAtSelectionPlaceIndented(conclusion, statement);
  RecordUndoInsert(conclusion);

  Term part = asIs ? StatementBody(conclusion) : Child(StatementBody(conclusion), 1);
  for (int step : path) part = Child(part, step);
  const ScopedSet computing(gComputingStatement, conclusion);
  const ScopedSet context(gNameContextTheory, Parent(conclusion));
  // Recorded while the part is still in the conclusion, because its result takes its place below.
  RecordSelectionPath(conclusion, part, kSelectWhole);
  const Term result = RunStep(code, CopyTerm(part));
  AttachDerivationStep(code, conclusion);
  ReplaceTermInParent(part, result);
  return conclusion;
}

void NotebookTest::Idle() {
  // A cascade that never settles fails the test here instead of hanging it.
  int steps = 0;
  while (gCurrentNotebook->idle()) ASSERT_LT(++steps, 100);
}

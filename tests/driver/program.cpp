/*
 * Starts the application inside the test, feeds it input through the driver or by direct calls,
 * and reads back what the current notebook shows. After each input the event queue runs until it
 * is idle, so the next call finds the work done. Statements go by their place in a list that is
 * made anew from the tree at each call, so a number holds only until something changes what is
 * shown.
 */
#include "tests/driver/program.h"

#include <stdexcept>
#include <utility>

#include "boxes/document.h"
#include "engine/terms/payload.h"
#include "engine/terms/term_text.h"
#include "examples/tour.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/notebook.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "portable/ui/application.h"
#include "portable/ui/window.h"
#include "shell/idle.h"
#include "shell/palettes/palette_window.h"
#include "view/executor.h"

namespace {

// Lists parents before their children. A hidden statement is skipped with all that it holds, and
// only case theories and graphs that show their details are entered.
void ListShown(Term container, int depth, std::vector<ShownStatement>& shown) {
  for (Term statement : BodyStatements(container)) {
    if (!IsStatementShown(statement)) continue;
    shown.push_back({statement, depth + Node(statement).level});
    // shown.back() is still the statement itself when its depth is read. A graph at depth 1 thus
    // puts a child of level 0 at depth 2.
    if (Is(statement, Kind::CaseTheory) ||
        (IsGraphTerm(statement) && StateOfGraph(statement).bits & GraphBit::ShowDetails))
      ListShown(statement, shown.back().depth + 1, shown);
  }
}

}  // namespace

Program::Program(const std::vector<std::string>& arguments) {
  app.containerInProcess = true;
  if (!app.fInitApplication(arguments)) throw std::runtime_error("the program did not start");
  StopTickTimer();
  gExamplePauseMilliseconds = 0;
  driver.runUntilIdle();
}

// The list is read anew in each round, so the loop ends only because a discarded notebook leaves
// it.
Program::~Program() {
  while (!OpenNotebooks().empty()) DiscardNotebook(OpenNotebooks().back());
}

// Each char is handled before the next is sent, so one may change how the following is taken.
void Program::type(std::string_view text) {
  for (const char& character : text) {
    driver.type({&character, 1});
    driver.runUntilIdle();
  }
}

void Program::key(std::string_view name) {
  const std::optional<platform::KeyPress> press = platform::ParseKeyName(name);
  if (!press) throw std::invalid_argument("there is no key " + std::string(name));
  driver.key(*press);
  driver.runUntilIdle();
}

void Program::code(int command) {
  // The command is called directly, without an event that tells of modifier keys, so a value left
  // by an earlier input would still stand.
  gOptionDown = false;
  ExecuteCommand(command);
  driver.runUntilIdle();
}

void Program::menu(int id, bool alt) {
  driver.menu(id, {.alt = alt});
  driver.runUntilIdle();
}

void Program::palette(platform::Point press, platform::Point release, bool alt) {
  if (!gPaletteWindow) throw std::runtime_error("no palette is open");
  driver.drag(*gPaletteWindow->nativeWindow(), {press, release}, {.alt = alt});
  driver.runUntilIdle();
}

void Program::select(int number, const std::vector<int>& path, bool add) {
  gNotebookCalls.endApplyMode();
  // Looked up before the selection is cleared, so that a wrong number or path throws while the old
  // selection still stands.
  const Term term = ShownPartAt(number, path);
  {
    // The block ends this pause before the queue runs and paints.
    const ScopedHiliteOff pause;
    EndTypingRun();
    if (!add) ClearSelection();
    ExtendSelection(term);
  }
  driver.runUntilIdle();
}

void Program::dragSelection(BoxPoint to, bool alt) {
  // The test for a selected term comes first, since front() of an empty list is undefined. A
  // selected item without a box ends in the same exception as no selection.
  const std::optional<BoxRect> box =
      FirstSelectedTerm() ? gNotebookCalls.entryBox(SelectedEntries().front()) : std::nullopt;
  if (!box) throw std::out_of_range("nothing is selected that could be dragged");
  FileView& view = *gCurrentFileView;
  // The middle is found in notebook coordinates and then converted: a box from (10, 4) to (30, 8)
  // is pressed at (20, 6).
  const platform::Point from =
      view.toDevice((box->left + box->right) / 2, (box->top + box->bottom) / 2);
  driver.drag(*view.nativeWindow(), {from, view.toDevice(to.x, to.y)},
              {.control = true, .alt = alt});
  driver.runUntilIdle();
}

void Program::idle() {
  for (bool worked = true; worked;) {
    worked = false;
    oRunShowingErrors([&] {
      // With |= every pane gets its tick, even after an earlier one has reported work. One pane
      // that worked is enough for another round, as its work may have made some for the others.
      for (oWindow* window : gPaneList.objects()) worked |= TickPane(*window);
    });
    driver.runUntilIdle();
  }
}

std::vector<int> Program::takeMessages() {
  std::vector<int> ids;
  // Boxes with other buttons are taken from the driver as well, but not reported.
  for (const platform::MessageBox& box : driver.takeMessages())
    if (box.buttons == platform::BoxButtons::Ok) ids.push_back(box.id);
  return ids;
}

std::vector<ShownStatement> ShownStatements() {
  std::vector<ShownStatement> shown;
  if (gCurrentNotebook) ListShown(gCurrentNotebook->root, 0, shown);
  return shown;
}

Term ShownStatementAt(int number) {
  const std::vector<ShownStatement> shown = ShownStatements();
  if (number < 1 || number > std::ssize(shown))
    throw std::out_of_range("the notebook shows no statement " + std::to_string(number));
  return shown[number - 1].statement;
}

Term ShownPartAt(int number, const std::vector<int>& path) {
  Term term = ShownStatementAt(number);
  for (const int index : path) {
    // The parts of a theory end where its body statements begin, so a path does not lead into the
    // body; those statements have numbers of their own when they are shown. Indexes count from 0,
    // and an empty path means the statement itself.
    const int end = IsTheoryTerm(term) ? FirstBodyStatementIndex(term) : ChildCount(term);
    if (index < 0 || index >= end - FirstBodyChild(term))
      throw std::out_of_range("the statement has no such part");
    term = Children(term)[index];
  }
  return term;
}

std::string StatementText(Term statement) {
  std::string text{static_cast<char>(KindOf(statement)), ':'};
  if (Is(statement, Kind::Comment)) {
    for (const std::string& run : TextRuns(*CommentRecordOf(statement)->text)) text += ' ' + run;
  } else if (Is(statement, Kind::Table)) {
    text += ' ' + TermText(TableLabel(statement));
  } else if (!IsTheoryTerm(statement)) {
    // The first child gets a blank before it and the later ones " ; ", so x and y become " x ; y".
    // A theory gives only its kind and the colon.
    for (const char* between = " "; Term child : Children(statement))
      text += std::exchange(between, " ; ") + TermText(child);
  }
  return text;
}

std::vector<std::string> NotebookLines() {
  std::vector<std::string> lines;
  for (const auto& [statement, depth] : ShownStatements())
    lines.push_back(std::string(2 * depth, ' ') + StatementText(statement));
  return lines;
}

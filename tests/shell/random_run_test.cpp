// A user who does anything at all. QUORVANE_SEED chooses another run, and QUORVANE_TRACE prints
// each step with the notebook that it leaves.
#include <gtest/gtest.h>

#include <climits>
#include <cstdlib>
#include <random>
#include <ranges>

#include "engine/numeric/tables/table.h"
#include "engine/terms/payload.h"
#include "engine/terms/term_text.h"
#include "graphs/graph_node.h"
#include "notebook/cascade/cascade.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/files/files.h"
#include "notebook/format/record_text.h"
#include "notebook/format/text_format.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "platform/desktop/clipboard.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/menus.h"
#include "portable/ui/window.h"
#include "shell/idle.h"
#include "shell/keyboard.h"
#include "shell/palettes/palette_window.h"
#include "tests/driver/invariants.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"
#include "tests/driver/undo_check.h"
#include "view/executor.h"
#include "view/highlight.h"
#include "view/layout/metrics.h"
#include "view/layout/statements.h"
#include "view/refresh.h"

using platform::Answer;
using platform::ControlKind;
using platform::Dialog;
using platform::EventKind;
using platform::Point;
using platform::testing::Driver;

namespace {

// A full run starts a notebook at steps 1, 151, 301 and so on, 900 / 150 = 6 times, besides those
// needed when none is left open.
constexpr int kSteps = 900;
constexpr int kStepsInOneNotebook = 150;
constexpr int kStepsBetweenLongChecks = 4;
// Counts the commands that pass through RandomUser::run, not the steps.
constexpr int kCommandsBetweenUndoChecks = 5;
// RunAtRandom reports Escape once gPollCount is above this, so that a long computation ends
// without anyone at the keyboard.
constexpr std::uint32_t kPollsBeforeEscape = 20'000;
// Above this number step() discards the notebook at the front of the list, one in a step.
constexpr std::size_t kMostNotebooks = 3;
// IsHuge compares with both limits, and passing either one is enough for step() to discard the
// notebook.
constexpr std::size_t kMostCells = 20'000;
constexpr std::size_t kMostStatements = 1'000;
// It scrolls sooner and paints faster.
constexpr platform::Rect kSmallWindow{0, 0, 480, 320};

// clang-format off
constexpr std::string_view kAtoms[] = {
    "x", "y", "x", "a", "b", "t", "p", "A", "e", "i", "'p", "?q", "x_1", "f(x)", "h(x)",
    "0", "1", "2", "3", "12", "0.5", "2147483647", "99999999999999999999"};
// Each entry must end with an open bracket, because Dice::formula adds one closing bracket
// whenever it took an entry from here.
constexpr std::string_view kFunctions[] = {
    "sin(", "cos(", "ln(", "exp(", "abs(", "f(", "max(", "arctan(", "floor(", "\\(", "(", "("};
// Dice::pick gives every entry the same chance, so a repeated one weighs more: Backspace and
// Ctrl+z come up 2 times in 24, the others once.
constexpr std::string_view kKeys[] = {
    "Left", "Right", "Up", "Down", "Backspace", "Backspace", "Delete", "Tab", "Home", "End",
    "PageUp", "PageDown", "Return", "Enter", "Shift+Return", "Ctrl+a", "Ctrl+z", "Ctrl+z",
    "Ctrl+[", "Ctrl+]", "Ctrl+c", "Ctrl+x", "Ctrl+v", "Ctrl+d"};
// For the edit fields of dialogs: plain numbers, a number too large for 32 bits, no text at all,
// and words where a number may be wanted.
constexpr std::string_view kEntries[] = {
    "", "0", "1", "3", "9", "14", "-1", "200", "99999999999", "1e-12", "nan", "x", "k", "'a", "a b"};
constexpr std::string_view kGraphed[] = {
    "y=x^2", "y=a*sin(x)", "y=1/x", "y=\\x", "z=x*y", "z=x^y", "w=z^2", "x*x+y*y=1", "A=(y,-x)",
    "A=(t,t*t,1)", "A=(1,2;3,4)", "x*x<y"};
constexpr std::string_view kEquations[] = {
    "x^2-3x=4", "2x+a=7", "x^3-3x^2-9x+5=0", "a*x^2=b", "sin(x)=0.5", "e^x=5", "y=a/(x-1)", "x*y<3"};
constexpr int kSolving[] = {MenuCommand::Isolate, MenuCommand::Isolate, MenuCommand::MoveOver,
                            MenuCommand::SolveByFactoring, MenuCommand::SolveByFactoring,
                            MenuCommand::SolveByNewton, MenuCommand::CompleteTheSquare,
                            MenuCommand::Factor, MenuCommand::Calculate};
// What spoilSlot types into a slot of a graph, plot, table or rule: ranges, assignments, bare
// names and a point, whether or not they suit the slot.
constexpr std::string_view kSpoiled[] = {
    "5", "x", "?", "f", "y(x)", "1:2", "x=3", "x=1:2", "left:right", "x=left:right", "(1,2)"};
constexpr std::string_view kClipboards[] = {
    "1\t2\n3\t4\n", "1\n2\n3\n", "1e999\t?\n", "Dear reader,\r\nit is so.", "((((((", "x^", "~M\n",
    "~M\n~@\n", "~M\n~C <1> : x\n%d\n\n~@\n", "[1, 2; 3, 4]", "]|Expr|[", "\xFF\x90\x01", "y = x^2"};
// clang-format on

// Each look moves it a little, and a rest by enough for a frame of an animation.
std::uint32_t gClock = 0;

// Only whether the variable is set counts, not its value, so QUORVANE_TRACE=0 traces too.
const bool kTraces = std::getenv("QUORVANE_TRACE");

// At once, so that the last words tell where a run hangs.
void Trace(const std::string& text) {
  if (!kTraces) return;
  // The text goes through %s because it quotes typed text and clipboards, which hold percent signs
  // of their own.
  std::printf("%s", text.c_str());
  std::fflush(stdout);
}

// Appends the ids of the enabled items, submenus included, and leaves what ids already holds. The
// result depends on the state of the menus at this moment, so callers collect again before each
// choice.
void CollectItems(const platform::Menu& menu, std::vector<int>& ids) {
  for (const platform::MenuItem& item : menu.items) {
    if (item.popup)
      CollectItems(*item.popup, ids);
    else if (!item.isSeparator() && item.enabled)
      ids.push_back(item.id);
  }
}

// These bring the notebook up to date, replace it, or run through many commands.
bool CanBeUndone(int menuItem) {
  // The entries of the Examples menu are read from the menu itself at each call, so the list needs
  // no change when an example is added.
  std::vector<int> others;
  CollectItems(*gMainMenu->findMenu(MenuNumber::Examples), others);
  others.insert(others.end(), {MenuCommand::Undo, MenuCommand::Revert, MenuCommand::Clarify,
                               MenuCommand::CloseNotebook, MenuCommand::RecomputeNow,
                               MenuCommand::AlwaysRecompute});
  return std::ranges::find(others, menuItem) == others.end();
}

// An equation may fill a table until Escape ends that, and what is copied with its copies doubles
// the page. Then each check takes seconds.
bool IsHuge(const Notebook* notebook) {
  // Counts over the whole tree of the notebook. A table adds its cells to one sum, so several
  // middling tables can pass the limit together.
  std::size_t cells = 0, statements = 0;
  ForEachStatement(notebook->root, [&](Term statement) {
    ++statements;
    if (Is(statement, Kind::Table)) cells += TableCells(statement).size();
  });
  return cells > kMostCells || statements > kMostStatements;
}

// Searches the whole statement around the first selected term, not just the selection. With
// nothing selected the answer is false, so a caller that gets true may rely on
// FirstSelectedTerm().
bool HasPlaceholderAtSelection() {
  bool found = false;
  if (const Term selected = FirstSelectedTerm())
    WalkTermTree(EnclosingStatement(selected), [&](Term t) { found |= IsPlaceholderTerm(t); });
  return found;
}

// The standard's distributions differ from library to library; its engines do not.
class Dice {
 public:
  explicit Dice(unsigned seed) : engine_(seed) {}

  // Gives 0 to bound - 1. A bound of 0 counts as 1 and gives 0, which lets callers pass the width
  // of an empty box. A negative bound would turn into a huge one.
  int below(std::size_t bound) { return int(engine_() % std::max<std::size_t>(bound, 1)); }
  bool oneIn(int chances) { return below(chances) == 0; }
  // Returns a copy of one element. The items must not be empty, since below(0) is 0 and would
  // still be used as an index.
  auto pick(const auto& items) { return std::data(items)[below(std::size(items))]; }

  // Joins two shorter formulas with an operator, so a formula of depth 3 has at most 8 atoms. At
  // depth 1, the draws "sin(", "x", '+' and "2" give "sin(x+2)". One call in five stops at an atom
  // before the depth is used up.
  std::string formula(int depth) {
    if (depth == 0 || oneIn(5)) return std::string(pick(kAtoms));
    std::string text(oneIn(3) ? pick(kFunctions) : "");
    const bool bracketed = !text.empty();
    text += formula(depth - 1);
    // A string_view leaves out the terminating zero, which std::size would count in a bare literal
    // and which could then be picked. Of the 17 characters four are plus signs and one is a comma.
    text += pick(std::string_view("++++---***///^^^,"));
    text += formula(depth - 1);
    return bracketed ? text + ')' : text;
  }

  // Makes one to three small changes and stops early if the text becomes empty; an empty text
  // comes back as it is. With "abcdef", place 2 and other "de", the cases give "abddef" by
  // replacing, "abef" by erasing and "abdecdef" by inserting. The last case changes the next digit
  // from place on, and does nothing if there is none.
  std::string damaged(std::string text) {
    for (int wounds = 1 + below(3); wounds > 0 && !text.empty(); --wounds) {
      const int place = below(text.size());
      // The start lies inside the text and the length is at least 1, so other is never empty and
      // other[0] exists; substr cuts the length at the end of the text.
      const std::string other = text.substr(below(text.size()), 1 + below(12));
      switch (below(4)) {
        case 0: text[place] = oneIn(4) ? char(below(256)) : other[0]; break;
        case 1: text.erase(place, other.size()); break;
        case 2: text.insert(place, other); break;
        default:
          if (const auto digit = text.find_first_of("0123456789", place); digit != text.npos)
            text[digit] = char('0' + below(10));
      }
    }
    return text;
  }

 private:
  std::mt19937 engine_;
};

// Answers whatever dialogs, boxes and menus come up during a step. It draws from the same Dice as
// RandomUser, so its answers belong to the sequence that the seed fixes.
class RandomAnswers : public platform::testing::Answerer {
 public:
  RandomAnswers(Dice& dice, Driver& driver) : dice_(dice), driver_(driver) {
    driver.answerTheRest(this);
  }
  // The driver holds a plain pointer to this object, which must be taken back before the object is
  // gone.
  ~RandomAnswers() override { driver_.answerTheRest(nullptr); }

  Answer button(const platform::MessageBox& box) override {
    using enum platform::BoxButtons;
    // A box that has only Yes and No is never cancelled, as it offers no such answer.
    if (box.buttons != YesNo && dice_.oneIn(4)) return Answer::Cancel;
    return box.buttons == OkCancel ? Answer::Ok : dice_.oneIn(2) ? Answer::Yes : Answer::No;
  }

  std::optional<std::string> file() override {
    if (dice_.oneIn(8)) return std::nullopt;
    // "a.vdn" is also the name under which RandomUser::reopen saves, so this choice can meet a
    // real notebook.
    return folder / (dice_.oneIn(8) ? "missing/c.vdn" : dice_.oneIn(2) ? "a.vdn" : "b.vdn");
  }

  std::optional<std::string> pdfFile() override {
    return dice_.oneIn(2) ? std::optional(folder / "print.pdf") : std::nullopt;
  }

  std::optional<platform::Rgb> color() override {
    // A number below 1 << 24 fills the three bytes of a colour, from 0 to 0xFFFFFF.
    return dice_.oneIn(4) ? std::nullopt : std::optional<platform::Rgb>(dice_.below(1 << 24));
  }

  int popup(const platform::Menu& menu) override {
    // The 0 keeps the list from being empty when the menu has no enabled item, as pick requires.
    std::vector<int> ids{0};
    CollectItems(menu, ids);
    return dice_.pick(ids);
  }

  void actIn(Dialog& dialog) override {
    using enum ControlKind;
    // The kind is drawn first and the control second, so a dialog with many buttons still has its
    // single edit field used. If the dialog has no control of that kind, nothing is done this
    // time.
    const ControlKind kind =
        dice_.pick(std::array{Button, Check, Radio, Edit, Combo, List, Drawing});
    const std::vector<int> ids = Driver::controlsOf(dialog, kind);
    if (ids.empty()) return;
    const int id = dice_.pick(ids);
    // Three button presses in four go to the first button listed, the rest to any of them. Lists
    // and combos get the index of an item as text, and only if they have items.
    if (kind == Edit)
      Driver::enter(dialog, id, dice_.pick(kEntries));
    else if (kind != Combo && kind != List)
      Driver::press(dialog, kind == Button && !dice_.oneIn(4) ? ids.front() : id);
    else if (dialog.itemCount(id) > 0)
      Driver::enter(dialog, id, std::to_string(dice_.below(dialog.itemCount(id))));
  }

  // Public because RandomUser puts its own files here, beside those that the dialogs name.
  const TemporaryFolder folder;

 private:
  Dice& dice_;
  Driver& driver_;
};

// Each call of step() tidies the open notebooks, draws one habit and carries it out through the
// Program, noting what it does. The habits share one Dice, so an extra draw anywhere changes
// everything that follows under the same seed.
class RandomUser {
 public:
  RandomUser(Program& program, unsigned seed) : program_(program), dice_(seed) {}

  void step() {
    struct Habit {
      // Chances in the first and the second half of a notebook's steps. 0 keeps a habit out of
      // that half.
      int carefulPercent, wildPercent;
      void (RandomUser::*act)();
    };
    // Both columns must add up to 100, because step() takes them from a number between 0 and 99.
    // With a smaller sum some steps would do nothing, and with a larger one the last habits would
    // lose part of their share.
    static constexpr Habit kHabits[] = {{11, 4, &RandomUser::typeFormula},
                                        {0, 9, &RandomUser::typeCharacters},
                                        {6, 11, &RandomUser::pressKey},
                                        {0, 6, &RandomUser::pressAnyKey},
                                        {0, 6, &RandomUser::sendCode},
                                        {0, 2, &RandomUser::writeComment},
                                        {2, 7, &RandomUser::useMouse},
                                        {10, 4, &RandomUser::compute},
                                        {7, 2, &RandomUser::dragSelection},
                                        {5, 2, &RandomUser::apply},
                                        {4, 8, &RandomUser::chooseAnyItem},
                                        {0, 4, &RandomUser::paste},
                                        {10, 8, &RandomUser::rest},
                                        {1, 1, &RandomUser::reopen},
                                        {1, 1, &RandomUser::openDamagedCopy},
                                        {8, 2, &RandomUser::retypePart},
                                        {8, 1, &RandomUser::fillTemplate},
                                        {2, 7, &RandomUser::usePalette},
                                        {5, 2, &RandomUser::makeGraph},
                                        {5, 6, &RandomUser::handleGraph},
                                        {4, 2, &RandomUser::useTable},
                                        {4, 4, &RandomUser::spoilSlot},
                                        {7, 1, &RandomUser::solve}};
    // Each notebook first grows some mathematics, so that the wild steps have something to break.
    const int age = steps_++ % kStepsInOneNotebook;
    // Ages 0 to 74 are careful, 75 to 149 wild.
    const bool careful = age < kStepsInOneNotebook / 2;
    // done() thus tells of the current step alone.
    done_.clear();
    // A list of its own, so that discarding notebooks does not disturb the loop over it.
    const std::vector<Notebook*> notebooks = OpenNotebooks();
    std::ranges::for_each(notebooks | std::views::filter(IsHuge), DiscardNotebook);
    if (OpenNotebooks().size() > kMostNotebooks) DiscardNotebook(OpenNotebooks().front());
    if (OpenNotebooks().empty() || age == 0) {
      choose(MenuCommand::NewNotebook);
      window().setOuterBox(kSmallWindow);
    }
    // Lets the events of the new notebook or of the discarded ones finish before the habit looks
    // at the screen.
    program_.driver.runUntilIdle();
    // Some faults take many steps of one kind.
    if (age == 0) favourite_ = dice_.pick(kHabits).act;
    int share = dice_.below(100);
    for (const Habit& habit : kHabits) {
      // The first habit that brings share below 0 is taken. In a careful step a share of 15
      // becomes 4 after typeFormula, stays 4 at the habits with 0, and falls to -2 at pressKey,
      // which is carried out.
      share -= careful ? habit.carefulPercent : habit.wildPercent;
      if (share >= 0) continue;
      (this->*(!careful && dice_.oneIn(3) ? favourite_ : habit.act))();
      break;
    }
    program_.driver.runUntilIdle();
    // Taking the messages also clears them, so each is noted in the step that caused it.
    for (const int id : program_.takeMessages()) note(oFormat("-> message %d", id));
  }

  const std::string& done() const { return done_; }

 private:
  void note(const std::string& what) {
    done_ += what + "; ";
    Trace(what + "; ");
  }
  // Needs an open view, as gCurrentFileView is followed without a test.
  platform::Window& window() { return *gCurrentFileView->nativeWindow(); }

  void type(const std::string& text) {
    note("type " + text);
    program_.type(text);
  }

  void choose(int id, bool alt = false) {
    note(oFormat("menu %d%s", id, alt ? " alt" : ""));
    // Captures id and alt by value, so the command can be given more than once by the undo check.
    const auto choose = [=, this] { program_.menu(id, alt); };
    // Commands that Undo cannot take back go straight to the program and are not counted for the
    // undo check either.
    CanBeUndone(id) ? run(choose) : choose();
  }

  // Now and then the command is taken back, and made again.
  void run(const std::function<void()>& command) {
    // Commands 5, 10, 15 and so on go through CheckUndoOf, the others are simply given. The
    // command must therefore bear being called again.
    if (++commands_ % kCommandsBetweenUndoChecks != 0) return command();
    note("and Undo twice");
    CheckUndoOf(program_, command);
  }

  void key(std::string_view name) {
    note("key " + std::string(name));
    program_.key(name);
  }

  void code(int command) {
    note(oFormat("code 0x%X", command));
    program_.code(command);
  }

  void typeFormula() {
    // One time in eight no new line is begun, and the formula lands wherever the selection is.
    if (!dice_.oneIn(8)) key(dice_.oneIn(10) ? "Ctrl+y" : "Return");
    if (dice_.oneIn(3)) type(std::string(dice_.pick(kAtoms)) + '=');
    type(dice_.formula(1 + dice_.below(3)));
    fillPlaceholders();
  }

  void fillPlaceholders() {
    // At most six rounds, because a formula typed into one placeholder may bring others, and Tab
    // need not reach one.
    for (int left = 6; left > 0 && HasPlaceholderAtSelection(); --left) {
      // HasPlaceholderAtSelection looks at the whole statement, so the selection may be beside the
      // placeholder; Tab then moves on before anything is typed.
      if (!IsPlaceholderTerm(FirstSelectedTerm())) key("Tab");
      type(dice_.oneIn(2) ? "x" : dice_.formula(dice_.below(2)));
    }
  }

  void fillTemplate() {
    selectPart();
    code(dice_.oneIn(4) ? Command::DefiniteIntegral : Command::Integral + dice_.below(24));
    fillPlaceholders();
  }

  void writeComment() {
    // The loop below ends early when a key or a code leaves the comment, since the rest would go
    // into the notebook instead.
    if (!gEditedComment) key("Enter");
    static constexpr void (RandomUser::*kWays[])() = {&RandomUser::typeCharacters,
                                                      &RandomUser::sendCode, &RandomUser::sendCode,
                                                      &RandomUser::pressKey};
    for (int count = 0; count < 6 && gEditedComment; ++count) (this->*dice_.pick(kWays))();
  }

  void retypePart() {
    selectPart();
    type(dice_.formula(dice_.below(2)));
  }

  void typeCharacters() {
    std::string text;
    // One to three characters. One in six is any byte from 32 to 255, which includes bytes that
    // are no ASCII; the others come from the signs a formula uses.
    for (int count = 1 + dice_.below(3); count > 0; --count)
      text += dice_.oneIn(6) ? char(' ' + dice_.below(224))
                             : dice_.pick(std::string_view("xyad12.+-*/^_=<:,;!|\\?'() "));
    type(text);
  }

  void pressKey() { key(dice_.pick(kKeys)); }

  void pressAnyKey() {
    int code = 0;
    // Starting at 0 forces a first draw. Draws go on until the code is above UCHAR_MAX and the
    // table has a command for it, so every press here is one the program reacts to.
    while (code <= UCHAR_MAX || gKeystrokeTable[code] == Command::None)
      code = dice_.below(gKeystrokeTable.size());
    platform::KeyPress press{.modifiers = {.control = bool(code & KeyCodeBit::Control),
                                           .alt = bool(code & KeyCodeBit::Alt)}};
    // Splits the code again: a base above UCHAR_MAX is a named key, a smaller one a character that
    // is pressed with the modifiers.
    if (const int base = code & KeyCodeBit::Base; base > UCHAR_MAX)
      press.key = platform::Key(base);
    else
      press.character = base;
    note(oFormat("key code 0x%X", code));
    program_.driver.key(press);
  }

  // What a palette sends, and the neighbouring codes that mean nothing.
  void sendCode() {
    // Each pair is a first code and how many follow from it. {Command::Power - 2, 6} covers Power
    // - 2 to Power + 3, so it starts below the real command. Integral stands twice to come up more
    // often.
    static constexpr std::pair<int, int> kRanges[] = {
        {Command::Integral, 24},         {Command::Integral, 24},
        {Command::DefiniteIntegral, 9},  {Command::Parentheses, 6},
        {Command::Power - 2, 6},         {Command::Root - 3, 6},
        {Command::Matrix + 0x10, 36},    {Command::HBar, 16},
        {Command::Wildcard + 'a', 26},   {Command::DeclaredName, 80},
        {Command::SymbolCharacter, 256}, {Command::Style, 16},
        {Command::NewAssumption, 5},     {Command::RandomNumber, 8},
        {Command::InsertIndex, 1}};
    const auto [first, count] = dice_.pick(kRanges);
    code(first + dice_.below(count));
  }

  // The number of a statement that is shown, seldom one of the many declarations; 0 for none.
  int anyStatement() {
    std::vector<int> numbers;
    // The number goes up for skipped statements too, because it must stay the position in
    // ShownStatements(), counted from 1.
    for (int number = 1; const ShownStatement& shown : ShownStatements()) {
      if (!Is(shown.statement, Kind::Declaration) || dice_.oneIn(20)) numbers.push_back(number);
      ++number;
    }
    return numbers.empty() ? 0 : dice_.pick(numbers);
  }

  void selectPart() { selectPartOf(anyStatement()); }

  void selectPartOf(int number) {
    gNotebookCalls.endApplyMode();  // as the selection will, which may change the statement
    // Tested only now, since ending the apply mode may have left fewer statements than when the
    // number was drawn.
    if (number == 0 || number > std::ssize(ShownStatements())) return;
    // Walks down from the statement, noting the index of the child at each level. It stops at a
    // theory term, a term with handlers or a leaf, and otherwise one time in three. "select 3
    // 0.1." in the notes means child 1 of child 0 of statement 3.
    std::vector<int> path;
    std::string line = oFormat("select %d ", number);
    for (Term term = ShownStatementAt(number);
         !IsTheoryTerm(term) && !HandlersOf(term) && !Children(term).empty() && !dice_.oneIn(3);
         term = Children(term)[path.back()])
      line += oFormat("%d.", path.emplace_back(dice_.below(Children(term).size())));
    const bool adds = dice_.oneIn(8);
    note(adds ? line + " too" : line);
    program_.select(number, path, adds);
  }

  // On a statement or on any part of it, which is scrolled into view.
  Point pointOnSomething() {
    const int number = anyStatement();
    // With no statement to aim at, and now and then anyway, any point of a 400 by 400 square will
    // do, even one beyond the small window.
    if (number == 0 || dice_.oneIn(12)) return {dice_.below(400), dice_.below(400)};
    Term term = ShownStatementAt(number);
    while (!Children(term).empty() && !dice_.oneIn(4)) term = dice_.pick(Children(term));
    // A term without a place on the page gets an empty box, and the draws below then give its
    // corner.
    const BoxRect box = PlacedBox(term).value_or(BoxRect{});
    // Must come before toDevice, whose result holds only for the current scroll position.
    gCurrentFileView->scrollIntoView(box);
    // Half of the points on a whole statement fall within gIconSize of its left edge, which a draw
    // over the full width would seldom hit.
    const int reach = IsStatementTerm(term) && dice_.oneIn(2) ? gIconSize : box.width();
    const int x = box.left + dice_.below(reach);
    return gCurrentFileView->toDevice(x, box.top + dice_.below(box.height()));
  }

  void useMouse() {
    Driver& driver = program_.driver;
    const Point point = pointOnSomething();
    const platform::Modifiers held{dice_.oneIn(4), dice_.oneIn(12), dice_.oneIn(12)};
    // 0 turns the wheel, 1 presses the right button, 2 and 3 drag, 4 double-clicks and 5 to 7
    // click.
    const int way = dice_.below(8);
    note(oFormat("mouse %d at %d %d%s", way, point.x, point.y, held.shift ? " shift" : ""));
    driver.mouse(window(), EventKind::MouseMove, point);
    if (way == 0) return driver.wheel(window(), dice_.below(21) - 10);
    if (way == 1) return driver.mouse(window(), EventKind::RightDown, point, held);
    if (way <= 3) {
      const Point end{point.x + dice_.below(121) - 60, point.y + dice_.below(25) - 12};
      // The drag goes sideways first and then up or down, so it passes through a point between its
      // ends.
      return run([&] { driver.drag(window(), {point, {end.x, point.y}, end}, held); });
    }
    if (way > 4) return run([&] { driver.click(window(), point, held); });
    // A double click is a whole click followed by a second press that arrives as LeftDouble, and
    // its release.
    driver.click(window(), point, held);
    driver.mouse(window(), EventKind::LeftDouble, point, held);
    driver.mouse(window(), EventKind::LeftUp, point, held);
  }

  // Presses a cell or drags through its sub-palette, in whichever palette the notebook has.
  void usePalette() {
    if (!gPaletteWindow || dice_.oneIn(8))
      choose(dice_.oneIn(2) ? MenuCommand::FullPalette : MenuCommand::SmallPalette);
    // Brings any open notebook to the front while the palette is up, so that the palette has to
    // serve another one.
    if (dice_.oneIn(6)) dice_.pick(OpenNotebooks())->views.front()->activateWindow();
    // Tested again, because the menu command above need not leave a palette open.
    if (!gPaletteWindow) return;
    if (dice_.oneIn(2)) selectPart();
    const Point press{dice_.below(gPaletteWindow->width), dice_.below(gPaletteWindow->height)};
    // Half the time press and release are the same point, a plain click. Otherwise the release
    // lies from 100 to the left to 60 to the right, and from 30 above to 50 below.
    const Point release =
        dice_.oneIn(2) ? press : press + Point{dice_.below(161) - 100, dice_.below(81) - 30};
    const bool alt = dice_.oneIn(6);
    note(oFormat("palette %d,%d %d,%d%s", press.x, press.y, release.x, release.y,
                 alt ? " alt" : ""));
    program_.palette(press, release, alt);
  }

  void compute() {
    if (!dice_.oneIn(4)) selectPart();
    // The three commands are there even when the menu is not collected, so the list is never empty
    // and they weigh more than the other items.
    std::vector<int> ids{MenuCommand::Calculate, MenuCommand::Simplify, MenuCommand::Expand};
    if (dice_.oneIn(2)) CollectItems(*gMainMenu->findMenu(MenuNumber::Compute), ids);
    const int id = dice_.pick(ids);
    choose(id, dice_.oneIn(5));
  }

  void typeExercise() {
    key("Return");
    if (dice_.oneIn(2)) return type(std::string(dice_.pick(kEquations)));
    // The extremes of a curve.
    type(dice_.oneIn(2) ? "y=x^3-3x^2-9x+5" : "y=" + dice_.formula(1));
    // The second line sets the derivative of y by x to zero. For y=x^3-3x^2-9x+5 that is
    // 3x^2-6x-9=0, with the whole solutions x=-1 and x=3.
    key("Return");
    key("Alt+^");
    type("x");
    key("Tab");
    type("y");
    key("Right");
    type("=0");
    key("Ctrl+a");
    choose(MenuCommand::Calculate);
  }

  // Step by step, mostly going on with a result.
  void solve() {
    if (dice_.oneIn(3)) typeExercise();
    for (int steps = 1 + dice_.below(3); steps > 0; --steps) {
      // Collected again at each step, because the command before may have added results or removed
      // statements.
      std::vector<int> numbers;
      for (int number = 1; const ShownStatement& shown : ShownStatements()) {
        if (IsAssumptionOrConclusion(shown.statement) &&
            IsRelationTerm(StatementBody(shown.statement)))
          numbers.push_back(number);
        ++number;
      }
      if (numbers.empty()) return typeExercise();
      // Two times in three the last relation on the page is taken, where the newest result tends
      // to be, so the steps build on one another.
      selectPartOf(dice_.oneIn(3) ? dice_.pick(numbers) : numbers.back());
      if (dice_.oneIn(2)) key("Ctrl+a");
      choose(dice_.pick(kSolving));
    }
  }

  static bool isSelectionShown() {
    // The first test also guards front(), which must not be called on an empty selection.
    return FirstSelectedTerm() && EntryBox(SelectedEntries().front());
  }

  void dragSelection() {
    selectPart();
    if (!isSelectionShown()) return;
    // anyStatement() may give 0, while statements count from 1. There is at least one here, since
    // the selection is shown.
    const Term near = dice_.oneIn(3) ? ShownStatementAt(std::max(1, anyStatement()))
                                     : EnclosingStatement(FirstSelectedTerm());
    const BoxRect box = PlacedBox(near).value_or(BoxRect{});
    // The target may lie beyond the right end of the statement by nearly two icons, so that things
    // are also dropped after it.
    const BoxPoint to{box.left + dice_.below(box.width() + 2 * gIconSize),
                      (box.top + box.bottom) / 2};
    note(oFormat("drag to %d %d", to.x, to.y));
    const bool alt = dice_.oneIn(5);
    run([&] {
      // Asked again inside the command, because the undo check gives it a second time, when the
      // selection may no longer be on the page.
      if (isSelectionShown()) program_.dragSelection(to, alt);
    });
  }

  // Mostly it leaves the mode on, for whatever comes next.
  void apply() {
    selectPart();
    if (!dice_.oneIn(4)) key("Ctrl+a");
    key(dice_.oneIn(5) ? "Ctrl+Alt+7" : "Ctrl+7");
    // An operator and a short formula, such as "*2", for the mode that the key has just begun.
    // selectPartOf ends the mode when a later step selects something.
    type(dice_.pick(std::string_view("+-*/^")) + dice_.formula(dice_.below(2)));
    if (dice_.oneIn(2)) pressKey();
  }

  void makeGraph() {
    key("Return");
    // One curve in four is made up, the others come from the list, which also has surfaces,
    // parametric curves, matrices and an inequality.
    type(dice_.oneIn(4) ? "y=" + dice_.formula(2) : std::string(dice_.pick(kGraphed)));
    if (dice_.oneIn(3)) return key("Ctrl+g");
    std::vector<int> ids;
    CollectItems(*gMainMenu->findMenu(dice_.oneIn(5) ? MenuNumber::GraphMacros : MenuNumber::Graph),
                 ids);
    key("Ctrl+a");
    choose(dice_.pick(ids));
  }

  void handleGraph() {
    std::vector<int> numbers;
    for (int number = 1; number <= std::ssize(ShownStatements()); ++number)
      if (IsGraphTerm(ShownStatementAt(number))) numbers.push_back(number);
    // With no graph on the page one is made now, and a later step can handle it.
    if (numbers.empty()) return makeGraph();
    const int number = dice_.pick(numbers);
    note(oFormat("graph %d", number));
    program_.idle();
    if (!dice_.oneIn(3)) return dragIn(ShownStatementAt(number));
    program_.select(number);
    if (dice_.oneIn(3)) return key("Delete");
    // Adds a name to the selected graph, so that the animation command finds both in the
    // selection.
    selectName();
    code(dice_.oneIn(4) ? Command::StopAnimating : Command::StartAnimating);
  }

  // Half the presses go to the right edge, where the buttons and the handle are.
  void dragIn(Term graph) {
    BoxRect box = PlacedBox(graph).value_or(BoxRect{});
    // The statement's box can be wider than the picture, so the right edge is drawn in to the
    // frame. Otherwise the presses meant for the buttons would land in the empty space beside it.
    box.right = std::min(box.right, box.left + PointsAsUnits(GraphFrame(graph).right));
    // The 1 keeps x inside the box: with a right edge of 500 and a draw of 0, x is 499.
    const int x = box.right - 1 - dice_.below(dice_.oneIn(2) ? gIconSize : box.width());
    const int y = box.top + dice_.below(box.height());
    // Only the pressed point is brought into view, since a whole graph may not fit into the small
    // window.
    gCurrentFileView->scrollIntoView({x, y, x + 1, y + 1});
    const Point start = gCurrentFileView->toDevice(x, y);
    const Point end{start.x + dice_.below(161) - 80, start.y + dice_.below(161) - 80};
    const bool both = dice_.oneIn(6);
    // Control and Alt are held together or not at all.
    const platform::Modifiers held{.control = both, .alt = both};
    note(oFormat("press at %d %d", start.x, start.y));
    if (dice_.oneIn(2))
      run([&] { program_.driver.click(window(), start, held); });
    else
      run([&] { program_.driver.drag(window(), {start, {end.x, start.y}, end}, held); });
  }

  void makeTable() {
    key("Return");
    const bool solves = dice_.oneIn(3);
    // Types a derivative of y by t as the left side, so that the line becomes a differential
    // equation for IntegrateOde. Without it the line is a plain y=... for GenerateTable.
    if (solves) {
      key("Alt+^");
      type("t");
      key("Tab");
      type("y");
      key("PageUp");
      key("Ctrl+a");
    }
    type((solves ? "=" : "y=") + dice_.formula(1));
    key("Ctrl+a");
    solves ? choose(MenuCommand::IntegrateOde) : code(Command::GenerateTable);
  }

  // The clicks find the buttons and the cells.
  void useTable() {
    std::vector<int> numbers;
    for (int number = 1; number <= std::ssize(ShownStatements()); ++number)
      if (Is(ShownStatementAt(number), Kind::Table)) numbers.push_back(number);
    if (numbers.empty() || dice_.oneIn(4)) return makeTable();
    const int number = dice_.pick(numbers);
    note(oFormat("table %d", number));
    // One time in four a command of the Tabular menu acts on the selected table; otherwise a click
    // lands anywhere in its box.
    if (dice_.oneIn(4)) {
      std::vector<int> ids;
      CollectItems(*gMainMenu->findMenu(MenuNumber::Tabular), ids);
      program_.select(number);
      return choose(dice_.pick(ids));
    }
    const BoxRect box = PlacedBox(ShownStatementAt(number)).value_or(BoxRect{});
    const int x = box.left + dice_.below(box.width());
    const int y = box.top + dice_.below(box.height());
    gCurrentFileView->scrollIntoView({x, y, x + 1, y + 1});
    run([&] { program_.driver.click(window(), gCurrentFileView->toDevice(x, y)); });
    // After the click, so that the characters go to whatever it has selected.
    if (dice_.oneIn(2)) typeCharacters();
  }

  // Of a graph, plot, table or rule: those that can be seen and typed into.
  static int slotsOf(Term statement) {
    constexpr int kAnimationSettings = 3;
    if (IsGraphTerm(statement))
      return AxisCount(statement) +
             (HasGraphBit(statement, GraphBit::Animated) ? kAnimationSettings : 0);
    if (Is(statement, Kind::Table)) return 1;
    const bool hasSlots = IsPlotStatement(statement) || Is(statement, Kind::Rule);
    return hasSlots ? int(Children(statement).size()) : 0;
  }

  // Deletes what such a slot holds, or types something else, and goes on using the statement.
  void spoilSlot() {
    std::vector<int> numbers;
    for (int number = 1; number <= std::ssize(ShownStatements()); ++number)
      if (slotsOf(ShownStatementAt(number)) > 0) numbers.push_back(number);
    if (numbers.empty()) return dice_.oneIn(3) ? code(Command::NewRule) : makeGraph();
    const int number = dice_.pick(numbers);
    const Term statement = ShownStatementAt(number);
    // The slots of a graph are on the page only while its details are shown. The bit is set
    // directly, without a command, so the layout must be renewed by hand before anything is
    // selected.
    if (IsGraphTerm(statement) && !HasGraphBit(statement, GraphBit::ShowDetails)) {
      SetGraphBit(statement, GraphBit::ShowDetails);
      RelayoutTerm(statement);
    }

    // The first index names a slot. If the slot holds a compound term, half the time a second
    // index goes one level down, so that only a part of it is spoiled.
    std::vector<int> path{dice_.below(slotsOf(statement))};
    const std::span<const Term> parts = Children(ShownPartAt(number, path));
    if (!parts.empty() && dice_.oneIn(2)) path.push_back(dice_.below(parts.size()));
    program_.select(number, path);
    note(oFormat("spoil %d %d", number, path.front()));
    if (dice_.oneIn(2))
      key("Delete");
    else
      type(dice_.oneIn(2) ? dice_.formula(1) : std::string(dice_.pick(kSpoiled)));
    useStatement(number);
  }

  void useStatement(int number) {
    for (int uses = 1 + dice_.below(3); uses > 0; --uses) {
      // Asked before each use, because the last command may have removed statements. The number
      // may by now belong to another statement, which is used all the same.
      if (number > std::ssize(ShownStatements())) return;
      if (dice_.oneIn(2)) program_.idle();
      if (const Term graph = ShownStatementAt(number); IsGraphTerm(graph) && dice_.oneIn(2)) {
        dragIn(graph);
        continue;
      }
      std::vector<int> ids;
      CollectItems(*gMainMenu->findMenu(dice_.oneIn(2) ? MenuNumber::Graph : MenuNumber::Compute),
                   ids);
      program_.select(number);
      choose(dice_.pick(ids), dice_.oneIn(5));
    }
  }

  // Adds any name of a formula to the selection.
  void selectName() {
    std::vector<Term> names;
    for (const ShownStatement& shown : ShownStatements())
      if (IsAssumptionOrConclusion(shown.statement))
        WalkTermTree(shown.statement, [&](Term term) {
          if (Is(term, Kind::DeclaredName)) names.push_back(term);
        });
    // Holds the highlighting off until the function returns, when the selection has already
    // changed.
    const ScopedHiliteOff pause;
    if (!names.empty()) AddToSelection(dice_.pick(names));
  }

  void chooseAnyItem() {
    std::vector<int> ids;
    CollectItems(*gMainMenu, ids);
    // Drawn evenly over all enabled items, so a long menu gets more of the choices than a short
    // one.
    const int id = dice_.pick(ids);
    choose(id, dice_.oneIn(4));
  }

  void paste() {
    if (dice_.oneIn(2)) {
      // Either a prepared text or the present clipboard with some damage, which may be what an
      // earlier step copied.
      const std::string text = dice_.oneIn(2)
                                   ? std::string(dice_.pick(kClipboards))
                                   : dice_.damaged(platform::ClipboardText().value_or(""));
      note("clipboard " + text);
      platform::SetClipboard(text);
    } else {
      choose(MenuCommand::Copy);
      // The click moves the selection away from what was copied, so that Paste acts in another
      // place.
      const Point point = pointOnSomething();
      program_.driver.click(window(), point);
    }
    choose(MenuCommand::Paste);
  }

  void rest() {
    note("idle");
    // Every reading of the clock adds 1 by itself; this adds up to 399 at once.
    gClock += dice_.below(400);
    RunIdleWork();
    program_.idle();
  }

  void open(const std::string& path) {
    // The answer must be waiting before the command is given, since the command asks for the file
    // while it runs.
    program_.driver.answerFile(path);
    choose(MenuCommand::OpenNotebook, dice_.oneIn(2));
  }

  void reopen() {
    const std::string path = answers_.folder / "a.vdn";
    // A failed ASSERT leaves only this function. RunAtRandom sees the failure after the step and
    // ends the run.
    ASSERT_TRUE(SaveNotebookTo(*gCurrentNotebook, path));
    choose(MenuCommand::CloseNotebook);
    // Without this the Escape of RunAtRandom could cut the reading short, and the file would seem
    // not to have survived saving.
    const ScopedSet uninterrupted(gPollingOff, true);
    open(path);
    ASSERT_TRUE(gCurrentNotebook && gCurrentNotebook->path == path);
  }

  // Mostly the head and the many declarations are spared, which would else take all the damage.
  void openDamagedCopy() {
    // The habit is carried out at most once in a step, so the step number gives every copy a file
    // of its own.
    const std::string path = answers_.folder / oFormat("damaged-%d.vdn", steps_);
    StringStream out;
    {
      // Only the writing is protected from Escape. The block ends before open(), so the damaged
      // file is read with polling on as usual.
      const ScopedSet uninterrupted(gPollingOff, true);
      WriteNotebookText(out, gCurrentFileView, *gCurrentNotebook, path);
    }
    // If the mark is not found, find gives npos and the minimum is half the length. The damage
    // therefore never starts later than the middle.
    const std::size_t start =
        dice_.oneIn(6) ? 0 : std::min(out.text.find("\n~A"), out.text.size() / 2);
    oOFileStream(path, true)
        .write(out.text.substr(0, start))
        .write(dice_.damaged(out.text.substr(start)))
        .close();
    // Kept for the comparison below: if the damaged file was not opened, the notebook from before
    // is still current and must not be discarded.
    const Notebook* const sound = gCurrentNotebook;
    open(path);
    // Has every conclusion worked out again during the rest that follows, so that the damaged
    // terms are really used and not only read.
    ForEachStatement(gCurrentNotebook->root, MarkConclusionStale);
    rest();
    CheckLinks(*gCurrentNotebook);
    if (gCurrentNotebook != sound && dice_.oneIn(2)) DiscardNotebook(gCurrentNotebook);
  }

  Program& program_;
  Dice dice_;
  // Declared after program_ and dice_, because members are set up in this order and this one takes
  // both. It is also destroyed before them.
  RandomAnswers answers_{dice_, program_.driver};
  std::string done_;
  int steps_ = 0;
  int commands_ = 0;
  void (RandomUser::*favourite_)() = nullptr;
};

// Lists the notebook and then the selected terms, each cut to 200 bytes so that a huge formula
// does not bury the trace.
void TraceNotebook() {
  if (!kTraces) return;
  std::printf("\n");
  for (const std::string& line : NotebookLines()) std::printf("      %.200s\n", line.c_str());
  for (const auto& [term, code] : SelectedEntries()) {
    const std::string text = IsStatementTerm(term) ? StatementText(term) : TermText(term);
    std::printf("    selected %X of %.200s\n", code, text.c_str());
  }
}

// What looks false may only wait for idle work to see it, and that for the end of a line on which
// another result hangs.
void CheckClaimsWhenSettled(Program& program) {
  // CheckClaims reports a false claim by throwing. The first throw is swallowed and the idle work
  // is done; a throw from the second check goes on to RunAtRandom and fails the test.
  try {
    return CheckClaims(*gCurrentNotebook);
  } catch (const std::runtime_error&) {
    RunIdleWork();
    program.idle();
  }
  // Skipped while results still wait to be recomputed, as they may be out of date without being
  // false.
  if (gCurrentNotebook->pendingRecompute.empty()) CheckClaims(*gCurrentNotebook);
}

// One complete run. The Program is made first and so destroyed last, after the user and the scoped
// settings, which all work on it or beneath it.
void RunAtRandom(unsigned seed) {
  Program program;
  // Time moves by the number of readings and not with the machine, so that a seed can lead to the
  // same run again.
  const ScopedSet clock(gTickSource, [] { return ++gClock; });
  const ScopedSet escape(gPollCalls.takeEscape, [] {
    return gPollCount > kPollsBeforeEscape ? WaitingKey::Escape : WaitingKey::None;
  });
  // The program draws random numbers too, so it gets the seed as well as the user.
  SeedRandomNumbers(seed);
  // The clipboard outlasts a Program, and what an earlier one left there would change the run.
  platform::SetClipboard("");
  RandomUser user(program, seed);
  for (int step = 1; step <= kSteps && !testing::Test::HasFailure(); ++step) {
    try {
      Trace(oFormat("%d: ", step));
      user.step();
      // The links are checked in every open notebook, as a step may reach one that is not current.
      // The checks below see only the current one.
      for (const Notebook* notebook : OpenNotebooks()) CheckLinks(*notebook);
      TraceNotebook();
      if (!gCurrentNotebook) continue;
      CheckScreen(*gCurrentNotebook);
      // Steps 4, 8, 12 and so on, at most 225 times in a run, because these checks go through the
      // whole notebook.
      if (step % kStepsBetweenLongChecks != 0) continue;
      CheckRoundTrip(*gCurrentNotebook);
      CheckClaimsWhenSettled(program);
    } catch (const oError& error) {
      // FAIL returns from the function. The notes of the step end with what was being done when
      // the error came.
      FAIL() << "step " << step << ": " << user.done() << "\nerror " << int(error.id);
    } catch (const std::exception& error) {
      FAIL() << "step " << step << ": " << user.done() << '\n' << error.what();
    }
  }
}

TEST(RandomRun, KeepsTheNotebookWholeAndLeaksNoTerm) {
  {
    // The first integral that is looked up loads the table of rules, which lasts.
    Program first;
    first.code(Command::Integral);
    first.type("x*tan(x)");
    first.key("Tab");
    first.type("x");
    first.select(2);
    first.menu(MenuCommand::Simplify);
  }
  // Counted after the first Program is gone, so that only what outlasts a Program is in the
  // number.
  const std::size_t handles = LiveHandleCount();
  const char* seed = std::getenv("QUORVANE_SEED");
  // The seed is 1 unless the variable is set, so a run without it repeats the same seed. Text that
  // is no number gives 0.
  RunAtRandom(seed ? std::atoi(seed) : 1);
  // RunAtRandom has destroyed its Program by now. More handles mean a term that was never
  // released, fewer mean one released too often.
  EXPECT_EQ(LiveHandleCount(), handles);
}

}  // namespace

// notebook_script [--time] FILE...: drives the whole program without a display, a line at a time.
// tests/README.md describes the lines.
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <optional>
#include <sstream>

#include "engine/terms/payload.h"
#include "expect.h"
#include "graph_lines.h"
#include "graphs/graph_display.h"
#include "notebook/notebook.h"
#include "platform/text_encoding.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/menus.h"
#include "portable/ui/window.h"
#include "shell/dispatcher.h"
#include "shell/palettes/palette_window.h"
#include "tests/driver/agreeing_answers.h"
#include "tests/driver/invariants.h"
#include "tests/driver/names.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"
#include "view/highlight.h"

namespace fs = std::filesystem;

namespace {

using Words = std::vector<std::string>;

constexpr std::string_view kBlanks = " \t";
// Questions are known by their messages, whose numbers lie below those of the dialogs.
constexpr int kFirstDialog = 4096;

// The clock moves only when a script waits.
std::uint32_t gScriptClock = 0;

// The text is built before the check is made, so its expression has to be valid even when the
// condition holds.
void Require(bool holds, const std::string& otherwise) {
  if (!holds) throw std::runtime_error(otherwise);
}

// Double quotes keep blanks inside a word. A word that begins with "#" begins a comment.
Words SplitWords(std::string_view text) {
  // For example, a "b c" d#e # f gives the three words a, b c and d#e.
  Words words;
  bool inWord = false, quoted = false;
  for (const char c : text) {
    const bool separates = kBlanks.find(c) != kBlanks.npos && !quoted;
    if (c == '#' && !inWord) break;
    // A quote also opens a word, so "" yields an empty one. The quotes themselves are dropped,
    // wherever in the word they stand.
    if (!separates && !inWord) words.emplace_back();
    inWord = !separates;
    if (c == '"')
      quoted = !quoted;
    else if (inWord)
      words.back() += c;
  }
  return words;
}

// The whole word has to be read as a number, so 12a gives nothing. The base is 10 unless the word
// begins with 0x, which makes 010 ten and not eight. The empty word needs its own test, because
// strtol stops at its end at once, as after a proper number.
std::optional<int> NumberIn(const std::string& word) {
  char* end = nullptr;
  const long value = std::strtol(word.c_str(), &end, word.starts_with("0x") ? 16 : 10);
  if (word.empty() || *end != '\0') return {};
  return static_cast<int>(value);
}

int Number(const std::string& word) {
  const std::optional<int> number = NumberIn(word);
  Require(number.has_value(), "\"" + word + "\" is no number");
  return *number;
}

// A number, or what the function knows by that name.
template <class Named>
int NumberOr(Named named, const std::string& word) {
  const std::optional<int> number = NumberIn(word);
  return number ? *number : named(word);
}

platform::Point PointOf(const std::string& word) {
  const std::size_t comma = word.find(',');
  Require(comma != word.npos, "\"" + word + "\" is not X,Y");
  return {Number(word.substr(0, comma)), Number(word.substr(comma + 1))};
}

// "2.0.1" gives 2, 0, 1, and an empty word gives an empty path, which select and drag use when no
// path is written.
std::vector<int> PathOf(const std::string& word) {
  std::vector<int> path;
  std::istringstream steps(word);
  for (std::string step; std::getline(steps, step, '.');) path.push_back(Number(step));
  return path;
}

int ControlIn(int dialog, const std::string& word) {
  return NumberOr([&](const std::string& name) { return ControlNamed(dialog, name); }, word);
}

// "control=text" enters the text; "control==text" checks that the control shows it.
std::function<void(platform::Dialog&)> EntryOf(int dialog, const std::string& entry) {
  // The first equals sign divides the entry, so the text after it may contain more of them. The
  // control is looked up now, which reports a wrong name on the line that wrote it, while the
  // returned function runs later and keeps copies of all it needs.
  const std::size_t equals = entry.find('=');
  Require(equals != std::string::npos, "\"" + entry + "\" is not control=text");
  const std::string name = entry.substr(0, equals);
  const int control = ControlIn(dialog, name);
  const std::string text = entry.substr(equals + 1);
  if (!text.starts_with('='))
    return [=](platform::Dialog& open) { platform::testing::Driver::enter(open, control, text); };
  return [=](platform::Dialog& open) {
    const std::string shown = open.text(control);
    Require(shown == platform::FromUtf8(text.substr(1)), '"' + name + "\" shows \"" + shown + '"');
  };
}

// Runs the lines of one file against one program. The constructor reads all lines, runNextLine
// sends each to the method of its verb, and a failed check travels as an exception to
// runToFailure, which reports it. Messages that a line brings up wait in boxes_ until a message
// line names them. The constructor also sets global hooks, one of which points back to this
// object.
class Script {
 public:
  // lineNumber refers to storage of the caller, who can thus still read it after this process has
  // crashed.
  Script(const std::string& path, bool timed, std::size_t& lineNumber)
      : path_(path), timed_(timed), lineNumber_(lineNumber) {
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);)
      lines_.push_back(line.ends_with('\r') ? line.substr(0, line.size() - 1) : line);
    // Reading to the end sets eof, while a file that could not be opened never gets that far.
    readable_ = file.eof();
    // The script clock starts from the tick count of the moment, read before the tick source is
    // replaced.
    gScriptClock = oTickCount();
    gTickSource = [] { return gScriptClock; };
    gGraphAlertListener = [this](Message alert) { boxes_.push_back(static_cast<int>(alert)); };
  }

  // Reports each line that fails, and goes on with the next new notebook.
  bool run() {
    bool passed = true;
    for (; !runToFailure(); passed = false) {
      next_ = lineNumber_;
      while (next_ < lines_.size() && !lines_[next_].starts_with("new")) ++next_;
      // Messages and answers left from the failed stretch would otherwise fail the next one as
      // well.
      boxes_.clear();
      program_.driver.forgetAnswers();
    }
    return passed;
  }

 private:
  bool runToFailure() {
    try {
      // The flag is set while it is tested, so an unreadable file is reported once and the second
      // attempt ends the loop in run.
      Require(std::exchange(readable_, true), "the file cannot be read");
      while (next_ < lines_.size()) runNextLine();
      // No further line follows to notice what the last one left behind, so the end of the file
      // checks for it.
      requireNoBoxes();
      Require(program_.driver.unusedAnswers() == 0, "an answer was never asked for");
      return true;
    } catch (const oError& error) {
      report("message " + MessageText(static_cast<int>(error.id)) + " was raised");
    } catch (const std::exception& error) {
      report(error.what());
    }
    return false;
  }

  void runNextLine() {
    // "add" shares its method with "select", which tells them apart by verb_.
    static const std::map<std::string, void (Script::*)()> kVerbs = {
        {"new", &Script::newNotebook}, {"open", &Script::open},     {"save", &Script::save},
        {"close", &Script::close},     {"type", &Script::type},     {"key", &Script::key},
        {"code", &Script::code},       {"menu", &Script::menu},     {"select", &Script::select},
        {"add", &Script::select},      {"answer", &Script::answer}, {"idle", &Script::idle},
        {"message", &Script::message}, {"expect", &Script::expect}, {"value", &Script::value},
        {"drag", &Script::drag},       {"failed", &Script::failed}, {"palette", &Script::palette},
        {"bounds", &Script::bounds},   {"shows", &Script::shows},   {"picture", &Script::picture},
        {"press", &Script::press},     {"ink", &Script::ink},       {"wait", &Script::wait},
        {"status", &Script::status}};
    const std::string& line = lines_[next_++];
    const std::size_t start = line.find_first_not_of(kBlanks);
    if (start == std::string::npos || line[start] == '#') return;
    const std::size_t end = std::min(line.find_first_of(kBlanks, start), line.size());
    verb_ = line.substr(start, end - start);
    // Drops the verb and exactly one blank, so that further blanks still reach the verbs that use
    // rest_ as it stands.
    rest_ = line.substr(std::min(end + 1, line.size()));
    words_ = SplitWords(rest_);

    // Comes before lineNumber_ moves on, so that an unexpected message is reported for the line
    // that caused it and not for this one.
    if (verb_ != "message") requireNoBoxes();
    lineNumber_ = next_;
    Require(kVerbs.contains(verb_), "there is no line \"" + verb_ + '"');
    const auto began = std::chrono::steady_clock::now();
    (this->*kVerbs.at(verb_))();
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - began;
    if (timed_) std::printf("time %zu %.3f\n", lineNumber_, took.count());
    // Questions can be named only by the message lines that directly follow. The old ones go
    // before this line's are collected, or the new ones would be lost too.
    if (verb_ != "message") questions_.clear();
    // A box with nothing but an OK button has to be named by a message line; one that offers a
    // choice already got its answer.
    for (const platform::MessageBox& box : program_.driver.takeMessages())
      (box.buttons == platform::BoxButtons::Ok ? boxes_ : questions_).push_back(box.id);
  }

  const std::string& word(std::size_t index) const {
    Require(index < words_.size(), '"' + verb_ + "\" needs more after it");
    return words_[index];
  }

  // Joins the words with single blanks, so a file or menu name with a blank in it needs no quotes.
  // Throws through word when there is none.
  std::string allWords() const {
    std::string all = word(0);
    for (const std::string& more : std::span(words_).subspan(1)) all += ' ' + more;
    return all;
  }

  void requireNoBoxes() const {
    if (!boxes_.empty()) throw std::runtime_error("unexpected message " + MessageText(boxes_[0]));
  }

  void report(const std::string& what) const {
    std::printf("%s:%zu: %s\n", path_.c_str(), lineNumber_, what.c_str());
  }

  void newNotebook() { program_.menu(MenuCommand::NewNotebook); }
  void close() { program_.menu(MenuCommand::CloseNotebook); }
  // Takes the rest of the line untouched, so quotes and "#" are typed like other characters.
  void type() { program_.type(platform::FromUtf8(rest_)); }
  // A comment starts at a blank followed by "#". The search begins at 1, so the first character is
  // kept as part of the key even if it is a blank.
  void key() { program_.key(rest_.substr(0, rest_.find(" #", 1))); }
  void idle() { program_.idle(); }

  // What the script has saved, else a file beside the script.
  void open() {
    const std::string name = allWords();
    const fs::path saved = saved_ / name;
    const fs::path file = fs::exists(saved) ? saved : path_.parent_path() / name;
    Require(fs::exists(file), "there is no file " + name);
    // The answer must be waiting before the menu command runs, because the command asks for the
    // file.
    program_.driver.answerFile(fs::absolute(file));
    program_.menu(MenuCommand::OpenNotebook);
  }

  void save() {
    // With a name the notebook goes into the temporary folder, where open looks first; without one
    // it is saved where it already belongs.
    if (!words_.empty()) program_.driver.answerFile(saved_ / allWords());
    program_.menu(words_.empty() ? MenuCommand::Save : MenuCommand::SaveAs);
  }

  void code() {
    for (const std::string& command : words_) {
      const std::size_t plus = command.find('+');
      const int argument = plus == command.npos ? 0 : Number(command.substr(plus + 1));
      // A number after the plus is added to the command, so 100+3 sends 103.
      program_.code(NumberOr(CommandNamed, command.substr(0, plus)) + argument);
    }
  }

  void menu() {
    // A last word "alt" is the held key, unless it is the only word. It is removed before the
    // others are joined into the item's name.
    const bool alt = words_.size() > 1 && oSameTextNoCase(words_.back(), "alt");
    if (alt) words_.pop_back();
    const int id = NumberOr(MenuItemNamed, allWords());
    // Checked because a plain number gets here without any lookup by name.
    Require(IsMenuCommand(id) || gMainMenu->findItem(id), "there is no menu item " + word(0));
    program_.menu(id, alt);
  }

  void palette() {
    const bool alt = !words_.empty() && oSameTextNoCase(words_.back(), "alt");
    const std::size_t points = words_.size() - alt;
    Require(points == 1 || points == 2, "the line must read: palette X,Y [X,Y] [alt]");
    // With one point the first and the last are the same, so the press ends where it began.
    program_.palette(PointOf(word(0)), PointOf(word(points - 1)), alt);
  }

  void select() {
    program_.select(Number(word(0)), PathOf(words_.size() > 1 ? word(1) : ""), verb_ == "add");
  }

  void drag() {
    constexpr int kInside = 2;
    // Both flags may stand anywhere and are taken out first, which leaves the statement number and
    // the path at fixed positions.
    const bool alt = std::erase(words_, "alt") > 0, atLeft = std::erase(words_, "left") > 0;
    const std::optional<BoxRect> box =
        PlacedBox(ShownPartAt(Number(word(0)), PathOf(words_.size() > 1 ? word(1) : "")));
    Require(box.has_value(), "that part is not shown");
    // A part from 10 to 30 is aimed at in its middle, 20, or with "left" at 12, just inside its
    // edge.
    const int x = atLeft ? box->left + kInside : (box->left + box->right) / 2;
    program_.dragSelection({x, (box->top + box->bottom) / 2}, alt);
  }

  void failed() {
    const Term statement = ShownStatementAt(Number(word(0)));
    // A statement that has not failed counts as Message::None, so naming any other error for it
    // fails.
    const Message error = HasFailed(statement) ? ConclusionError(statement) : Message::None;
    const int number = static_cast<int>(error);
    Require(number == NumberOr(MessageNamed, word(1)), "its error is " + MessageText(number));
  }

  // Prepares answers for what later lines will ask, so this line has to stand before the one that
  // raises the question or dialog.
  void answer() {
    if (word(0) == "rest") return program_.driver.answerTheRest(&agreeing_);
    // A path that exists is used as it is, and any other name is placed in the temporary folder.
    if (word(0) == "file")
      return program_.driver.answerFile(fs::exists(word(1)) ? fs::absolute(word(1)).string()
                                                            : saved_ / word(1));

    using platform::Answer;
    static const std::map<std::string, Answer> kButtons = {
        {"ok", Answer::Ok}, {"cancel", Answer::Cancel}, {"yes", Answer::Yes}, {"no", Answer::No}};
    const auto named = std::ranges::find_if(
        kButtons, [&](const auto& button) { return oSameTextNoCase(button.first, word(1)); });
    // "box" becomes 0, which lies below kFirstDialog and so takes the branch for questions. There
    // the number serves only to choose the branch, and the driver is given just the button.
    const int dialog = word(0) == "box" ? 0 : NumberOr(DialogNamed, word(0));
    if (dialog < kFirstDialog) {
      Require(named != kButtons.end(), "a question is answered with yes, no, ok or cancel");
      return program_.driver.answer(named->second);
    }
    const bool byReturn = oSameTextNoCase(word(1), "return");
    // For "return" this value is only a placeholder, as the default button is not known until the
    // dialog is open.
    const int button = byReturn || oSameTextNoCase(word(1), "ok") ? kOkButton
                       : oSameTextNoCase(word(1), "cancel")       ? kCancelButton
                                                                  : ControlIn(dialog, word(1));

    std::vector<std::function<void(platform::Dialog&)>> entries;
    // word(1) above has made sure of two words, so the span may start after them. Entries keep the
    // order of the line.
    for (const std::string& entry : std::span(words_).subspan(2))
      entries.push_back(EntryOf(dialog, entry));
    // Runs when the dialog opens, during a later line that has replaced words_. Everything is
    // therefore captured by copy.
    program_.driver.answerDialog(dialog, [=](platform::Dialog& open) {
      for (const auto& enter : entries) enter(open);
      platform::testing::Driver::press(open, byReturn ? open.defaultButton() : button);
    });
  }

  void message() {
    const int expected = NumberOr(MessageNamed, word(0));
    // Naming a question is optional, and one that is named does not touch the boxes.
    if (std::erase(questions_, expected) > 0) return;
    Require(!boxes_.empty(), "no message was shown");
    // Boxes have to be named in the order in which they were shown, one for each message line.
    Require(boxes_[0] == expected, "the message was " + MessageText(boxes_[0]));
    boxes_.erase(boxes_.begin());
  }

  void status() {
    const std::string text = oMainFrame().statusText();
    Require(text.find(rest_) != text.npos, "the status bar says \"" + text + '"');
  }

  void expect() {
    std::vector<std::string> block;
    // The block ends at the first blank line or at the end of the file. An empty block expects a
    // notebook without statements.
    for (; next_ < lines_.size(); ++next_) {
      std::string line = platform::FromUtf8(lines_[next_]);
      // A tab counts as one blank, so levels are measured in characters.
      std::ranges::replace(line, '\t', ' ');
      const std::size_t start = line.find_first_not_of(' ');
      if (start == line.npos) break;
      if (line[start] != '#') block.push_back(line);
    }
    ExpectStatements(block);
    checkWhole();
  }

  void checkWhole() {
    // After the last notebook is closed an empty block can still be expected, and then there is
    // nothing further to check.
    if (!gCurrentNotebook) return;
    // Pending work is finished first, so that the checks see the notebook and its screen at rest.
    program_.driver.runUntilIdle();
    CheckLinks(*gCurrentNotebook);
    CheckScreen(*gCurrentNotebook);
    CheckRoundTrip(*gCurrentNotebook);
    CheckClaims(*gCurrentNotebook);
  }

  void value() {
    int statement = 0;
    double expected = 0, tolerance = kDefaultTolerance;
    // Two fields are enough, and the tolerance then keeps its default. "3 = 0.5 ~1e-6" fills all
    // three: statement 3, value 0.5, tolerance 1e-6.
    Require(std::sscanf(rest_.c_str(), "%d = %lf ~ %lf", &statement, &expected, &tolerance) >= 2,
            "the line must read: value N = NUMBER [~tolerance]");
    ExpectValue(statement, expected, tolerance);
  }

  void bounds() {
    Require(word(1) == "=", "the line must read: bounds N = X0 X1 Y0 Y1 [Z0 Z1] [~tolerance]");
    std::vector<double> expected;
    double tolerance = kDefaultTolerance;
    // The tolerance is known by its "~" and may stand anywhere after the equals sign. A word that
    // is no number makes stod throw, which is reported like any other failure.
    for (const std::string& number : std::span(words_).subspan(2))
      if (number.starts_with('~'))
        tolerance = std::stod(number.substr(1));
      else
        expected.push_back(std::stod(number));
    ExpectBounds(Number(word(0)), expected, tolerance);
  }

  void shows() {
    Require(words_.size() > 1, "the line must read: shows N ITEM...");
    ExpectButtons(Number(word(0)), {words_.begin() + 1, words_.end()});
  }

  void press() {
    // "ctrl+alt" sets both keys, and "ctrl" sets one. Whatever is left after the flags is the
    // statement number and the places.
    const bool both = std::erase(words_, "ctrl+alt") > 0, twice = std::erase(words_, "double") > 0;
    const bool control = std::erase(words_, "ctrl") > 0 || both;
    Require(words_.size() > 1, "the line must read: press N PLACE... [ctrl] [ctrl+alt] [double]");
    PressInGraph(program_, Number(word(0)), std::span(words_).subspan(1),
                 {.control = control, .alt = both}, twice);
  }

  void ink() {
    Require(words_.size() > 1, "the line must read: ink N PLACE...");
    ExpectInk(Number(word(0)), std::span(words_).subspan(1));
  }

  void wait() {
    // The clock moves before the idle run, so that work waiting for that time is due when the
    // program looks.
    gScriptClock += Number(word(0));
    program_.idle();
  }

  void picture() {
    // Digits followed by another word ask for the picture of a graph. A single word is always a
    // file name, even if it is all digits or "palette".
    if (words_.size() > 1 && word(0).find_first_not_of("0123456789") == std::string::npos)
      return SaveGraphPicture(Number(word(0)), word(1));
    const bool ofPalette = words_.size() > 1 && word(0) == "palette";
    if (ofPalette) words_.erase(words_.begin());
    const oWindow* window = ofPalette ? gPaletteWindow : gApplication.activeDocument;
    Require(window, ofPalette ? "no palette is open" : "no notebook is open");
    Require(platform::testing::SaveSnapshot(*window->nativeWindow(), allWords()),
            "the picture could not be written");
  }

  const fs::path path_;
  const bool timed_;
  std::size_t& lineNumber_;
  bool readable_ = false;
  std::vector<std::string> lines_;
  std::size_t next_ = 0;
  std::string verb_, rest_;
  Words words_;
  // Numbers of the messages not yet named, oldest first, including alerts of graphs.
  std::vector<int> boxes_;
  std::vector<int> questions_;  // these have had their answer, and need not be named
  // This and agreeing_ stand before program_ so that they are destroyed after it. The driver holds
  // a pointer to agreeing_ once "answer rest" was used.
  const TemporaryFolder saved_;
  AgreeingAnswers agreeing_;
  Program program_;
};

// In a process of its own, so that neither a standing answer nor a crash reaches the next script.
bool RunApart(const std::string& file, bool timed) {
  // Shared memory lets the parent see the line number that the child wrote, even if the child
  // crashed. It is mapped once and used again for each script.
  static auto& line = *static_cast<std::size_t*>(mmap(
      nullptr, sizeof(std::size_t), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  // Differs from EXIT_FAILURE, so that a failure already reported is not confused with a program
  // that ended itself.
  constexpr int kReportedFailure = 3;
  line = 0;
  const pid_t child = fork();
  if (child == 0) {
    // The Script is a temporary and is destroyed at the end of this statement, which clears its
    // folder away. A local variable would be skipped by std::exit.
    const bool passed = Script(file, timed, line).run();
    // The child must end here; returning would let it go on with the parent's remaining files.
    std::exit(passed ? EXIT_SUCCESS : kReportedFailure);
  }
  int status = 0;
  // A fork that failed gives -1 and is treated as a script that broke off.
  const bool ran = child > 0 && waitpid(child, &status, 0) == child;
  if (ran && WIFEXITED(status)) {
    if (WEXITSTATUS(status) == EXIT_SUCCESS) return true;
    if (WEXITSTATUS(status) == kReportedFailure) return false;
  }
  // Reached after a signal, an exit code that is not one of the two above, or a failed fork. The
  // number is that of the last line begun.
  std::printf("%s:%zu: the program broke off%s%s\n", file.c_str(), line,
              WIFSIGNALED(status) ? ": " : "",
              WIFSIGNALED(status) ? strsignal(WTERMSIG(status)) : "");
  return false;
}

}  // namespace

int main(int argc, char** argv) {
  // Set before any child starts, so all of them inherit it and Qt draws without a display. An
  // existing value is replaced.
  setenv("QT_QPA_PLATFORM", "offscreen", true);
  // With line buffering, nothing is left in the buffer at a fork to be printed twice, and the
  // lines a child has written survive its crash even when the output goes to a pipe.
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  Words files(argv + 1, argv + argc);
  // The flag may stand anywhere among the files.
  const bool timed = std::erase(files, "--time") > 0;
  if (files.empty()) {
    std::fputs("usage: notebook_script [--time] FILE...\n", stderr);
    return EXIT_FAILURE;
  }
  // The scripts run one after another, and a failed one does not stop the rest.
  const auto passed =
      std::ranges::count_if(files, [&](const std::string& file) { return RunApart(file, timed); });
  std::printf("%td passed, %td failed\n", passed, std::ssize(files) - passed);
  return passed == std::ssize(files) ? EXIT_SUCCESS : EXIT_FAILURE;
}

// Drives the program as a person would, without one.
#pragma once

#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "platform/dialogs/dialog.h"
#include "platform/dialogs/prompts.h"
#include "platform/windows/window.h"

namespace platform::testing {

// Thrown where the program would wait for a person: a question without a prepared answer, a dialog
// that its answer leaves open, a drag without a release.
struct Unanswered : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Stands in for the person wherever no answer is prepared.
class Answerer {
 public:
  virtual ~Answerer() = default;

  virtual Answer button(const MessageBox& box) = 0;
  virtual std::optional<std::string> file() = 0;
  virtual std::optional<std::string> pdfFile() = 0;
  virtual std::optional<Rgb> color() = 0;
  virtual int popup(const Menu& menu) = 0;
  // Called again as long as the dialog stays open.
  virtual void actIn(Dialog& dialog) = 0;
};

// While one lives, questions get the answers prepared here, and nothing is opened on the desktop.
// A box with OK alone needs no answer: it is noted, and the test looks at takeMessages().
class Driver {
 public:
  Driver();
  ~Driver();

  // Input only joins the queue, so a whole drag can be laid out before runUntilIdle().
  void mouse(Window& window, EventKind kind, Point point, Modifiers modifiers = {});
  void click(Window& window, Point point, Modifiers modifiers = {});
  void drag(Window& window, const std::vector<Point>& path, Modifiers modifiers = {});
  void wheel(Window& window, int lines);
  // Keys go to the document that is active when their turn comes.
  void key(const KeyPress& press);
  void type(std::string_view text);
  void menu(int id, Modifiers modifiers = {});
  void close(Receiver& window);
  void minimise(Window& window);
  // Dispatches until the queue is empty.
  void runUntilIdle();

  // Answers are used once each, in order. A dialog that refuses its answer gets the next one.
  void answer(Answer button);
  void answerFile(std::optional<std::string> path);  // also the PDF file of a print dialog
  void answerColor(std::optional<Rgb> color);
  void answerPopup(int id);
  void answerDialog(int dialog, std::function<void(Dialog&)> act);
  // Fills in the controls as enter() does, then presses the button.
  void answerDialog(int dialog, int button, std::vector<std::pair<int, std::string>> entries = {});
  int unusedAnswers() const;
  void forgetAnswers();
  // Not owned; null makes an unprepared question throw again.
  void answerTheRest(Answerer* answerer);

  // For the act of answerDialog; each returns when the dialog has handled it.
  static void press(Dialog& dialog, int id, Notify how = Notify::Clicked);
  // The text of an edit; 0 or 1 for a check box or radio button; the text or else the index of an
  // entry of a combo box or list.
  static void enter(Dialog& dialog, int id, std::string_view text);
  // The enabled controls of a kind.
  static std::vector<int> controlsOf(const Dialog& dialog, ControlKind kind);

  // All boxes shown and all that was opened on the desktop since the last call.
  std::vector<MessageBox> takeMessages();
  std::vector<std::string> takeOpened();

  struct Script;
};

// As the user sees them, with bars and controls.
bool SaveSnapshot(const Frame& frame, const std::string& pngPath);
bool SaveSnapshot(const Dialog& dialog, const std::string& pngPath);
// The client area alone.
bool SaveSnapshot(Window& window, const std::string& pngPath);

}  // namespace platform::testing

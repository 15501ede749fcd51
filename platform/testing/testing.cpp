/*
 * Plays the person at the screen: input is posted to the program's event queue, and questions are
 * answered from a script prepared beforehand. The script is one global object that lives as long
 * as the driver, which is how code asking a question finds it. Input to windows waits until
 * runUntilIdle() dispatches it, whereas input to a dialog is served before the call returns, since
 * it comes from an answer running while the dialog is open. What cannot be done, such as using a
 * disabled control, throws Unanswered.
 */
#include "platform/testing/testing.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QListWidget>
#include <QPixmap>
#include <utility>

#include "platform/desktop/application.h"
#include "platform/dialogs/native_dialog.h"
#include "platform/testing/script.h"
#include "platform/windows/native_window.h"
#include "platform/windows/toolkit.h"

namespace platform::testing {
namespace {

// There is one script for the whole process, so only one driver may live at a time: a second would
// replace the answers of the first, and its end would remove them.
std::optional<Driver::Script> gScript;

void RequireControl(const Dialog& dialog, int id) {
  if (!dialog.enabled(id))
    throw Unanswered("dialog " + std::to_string(dialog.id()) + " has no enabled control " +
                     std::to_string(id));
}

// Serves the dialog at once, so the next step of an answer already sees the effect.
void Notice(Dialog& dialog, int id, Notify how) {
  Post({EventKind::Command, &dialog, id, int(how)});
  dialog.serve();
}

// Text wins over position, and only a combo box is searched by text; a list takes an index. In a
// combo box with the entries 10 and 20, "20" gives 1 by its text and "0" gives 0 as an index.
int EntryIndex(const Dialog& dialog, int id, std::string_view text) {
  const auto* combo = dialog.native().find<QComboBox>(id);
  if (const int index = combo ? combo->findText(ShownText(text)) : -1; index >= 0) return index;
  bool isNumber = false;
  const int index = ShownText(text).toInt(&isNumber);
  if (!isNumber || index < 0 || index >= dialog.itemCount(id))
    throw Unanswered("control " + std::to_string(id) + " has no entry " + std::string(text));
  return index;
}

bool Save(QWidget& widget, const std::string& path) {
  Pump();
  return widget.grab().save(QString::fromStdString(path), "PNG");
}

}  // namespace

Driver::Script* CurrentScript() { return gScript ? &*gScript : nullptr; }

// Null tells the caller that there is a display and no driver, so the question can go to a person.
Driver::Script* ScriptFor(const std::string& question) {
  if (!gScript && !HasDisplay()) throw Unanswered("there is no screen for " + question);
  return CurrentScript();
}

Driver::Driver() { gScript.emplace(); }
Driver::~Driver() { gScript.reset(); }

void Driver::mouse(Window& window, EventKind kind, Point point, Modifiers modifiers) {
  Post({.kind = kind, .to = &window, .point = point, .modifiers = modifiers});
}

void Driver::click(Window& window, Point point, Modifiers modifiers) {
  drag(window, {point}, modifiers);
}

// The path must not be empty. Points a, b, c give a press at a, moves to b and c, and a release at
// c; a single point makes a click. Addresses are compared, not values, so a path that returns to
// its start does not press twice.
void Driver::drag(Window& window, const std::vector<Point>& path, Modifiers modifiers) {
  for (const Point& point : path)
    mouse(window, &point == &path.front() ? EventKind::LeftDown : EventKind::MouseMove, point,
          modifiers);
  mouse(window, EventKind::LeftUp, path.back(), modifiers);
}

void Driver::wheel(Window& window, int lines) {
  Post({EventKind::Wheel, &window, int(Axis::Vertical), lines});
}

void Driver::key(const KeyPress& press) {
  Post({.kind = EventKind::KeyDown, .modifiers = press.modifiers, .key = press});
}

// Characters without a key are skipped silently. Shift is asked for only with upper-case letters.
void Driver::type(std::string_view text) {
  for (const QChar character : ShownText(text))
    if (const auto press = KeyPressOf(character, {.shift = character.isUpper()})) key(*press);
}

// The frame is looked up when the command is posted, not when its turn comes.
void Driver::menu(int id, Modifiers modifiers) {
  Post({.kind = EventKind::Command, .to = CurrentFrame(), .id = id, .modifiers = modifiers});
}

void Driver::close(Receiver& window) { Post({EventKind::Close, &window}); }
// Takes effect at once, ahead of any input still in the queue.
void Driver::minimise(Window& window) { window.native().outer->showMinimized(); }

// Also dispatches what the handlers post meanwhile.
void Driver::runUntilIdle() {
  while (const auto event = TakeEvent()) Dispatch(*event);
}

void Driver::answer(Answer button) { gScript->buttons.push_back(button); }
void Driver::answerFile(std::optional<std::string> path) { gScript->files.push_back(path); }
void Driver::answerColor(std::optional<Rgb> color) { gScript->colors.push_back(color); }
void Driver::answerPopup(int id) { gScript->popups.push_back(id); }

void Driver::answerDialog(int dialog, std::function<void(Dialog&)> act) {
  gScript->dialogs.push_back({dialog, std::move(act)});
}

void Driver::answerDialog(int dialog, int button,
                          std::vector<std::pair<int, std::string>> entries) {
  // The entries are made in the given order, so one that enables a control must stand before the
  // entry for that control.
  answerDialog(dialog, [button, entries = std::move(entries)](Dialog& open) {
    for (const auto& [id, text] : entries) enter(open, id, text);
    press(open, button);
  });
}

int Driver::unusedAnswers() const {
  return int(gScript->buttons.size() + gScript->files.size() + gScript->colors.size() +
             gScript->popups.size() + gScript->dialogs.size());
}

// Replaces the whole script except for the answerer, so noted messages and opened items go too.
void Driver::forgetAnswers() { *gScript = {.rest = gScript->rest}; }

void Driver::answerTheRest(Answerer* answerer) { gScript->rest = answerer; }

void Driver::press(Dialog& dialog, int id, Notify how) {
  RequireControl(dialog, id);
  // A control that draws itself is a window of its own and gets a real press and release near its
  // corner; the kind of notice plays no part there.
  if (Window* drawing = dialog.drawing(id)) {
    for (const EventKind kind : {EventKind::LeftDown, EventKind::LeftUp})
      Post({.kind = kind, .to = drawing, .point = {1, 1}});
    return dialog.serve();
  }
  auto* button = dialog.native().find<QAbstractButton>(id);
  if (!button) return Notice(dialog, id, how);
  // Goes through Qt, so a check box changes its state as well. Other controls get just the notice.
  button->click();
  dialog.serve();
}

void Driver::enter(Dialog& dialog, int id, std::string_view text) {
  RequireControl(dialog, id);
  const Dialog::Native& native = dialog.native();
  if (native.find<QAbstractButton>(id)) {
    // Pressing toggles a check box, so it is pressed only if its state differs. Any text but "0"
    // means checked.
    if (dialog.checked(id) != (text != "0")) press(dialog, id);
  } else if (native.find<QComboBox>(id) || native.find<QListWidget>(id)) {
    dialog.setSelection(id, EntryIndex(dialog, id, text));
    Notice(dialog, id, Notify::SelectionChanged);
  } else {
    dialog.setText(id, text);
    Notice(dialog, id, Notify::TextChanged);
  }
}

std::vector<int> Driver::controlsOf(const Dialog& dialog, ControlKind kind) {
  std::vector<int> ids;
  // Asks isHidden() rather than isVisible(), which would also be false for each control of a
  // dialog not yet shown.
  for (const auto& control : dialog.native().controls)
    if (control.kind == kind && control.widget->isEnabled() && !control.widget->isHidden())
      ids.push_back(control.id);
  return ids;
}

std::vector<MessageBox> Driver::takeMessages() { return std::exchange(gScript->messages, {}); }
std::vector<std::string> Driver::takeOpened() { return std::exchange(gScript->opened, {}); }

bool SaveSnapshot(const Frame& frame, const std::string& pngPath) {
  return Save(*frame.native().main, pngPath);
}

bool SaveSnapshot(const Dialog& dialog, const std::string& pngPath) {
  return Save(*dialog.native().box, pngPath);
}

bool SaveSnapshot(Window& window, const std::string& pngPath) {
  // Brings the pixels up to date first, as they are saved without a grab from the screen.
  window.updateNow();
  return window.pixels().savePng(pngPath);
}

}  // namespace platform::testing

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QMdiArea>
#include <QPainter>
#include <QWheelEvent>
#include <cstring>
#include <deque>
#include <limits>

#include "platform/windows/native_window.h"
#include "platform/windows/toolkit.h"

namespace platform {
namespace {

// Knows when the key was pressed that the toolkit reads now: composed characters don't tell.
class KeyClock : public QAbstractNativeEventFilter {
 public:
  static KeyClock& instance() {
    static auto* const clock = new KeyClock;
    return *clock;
  }
  std::uint32_t time = 0;  // 0 except under X11

 private:
  KeyClock() { qApp->installNativeEventFilter(this); }
  bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
    constexpr int kKindBits = 0x7F, kKeyPress = 2, kTimeOffset = 4;
    const auto* bytes = static_cast<const char*>(message);
    if (type == "xcb_generic_event_t" && (bytes[0] & kKindBits) == kKeyPress)
      std::memcpy(&time, bytes + kTimeOffset, sizeof time);
    return false;
  }
};

// The toolkit delivers a composed character at once, but the keys before it only when it has read
// all that the display has sent. So the character waits for them.
struct Composed {
  std::uint32_t time;
  Event event;
};
std::deque<Composed> gComposed;

void PostComposedBefore(std::uint64_t time) {
  for (; !gComposed.empty() && gComposed.front().time < time; gComposed.pop_front())
    Post(std::move(gComposed.front().event));
}

class ClientWidget : public QWidget {
 public:
  ClientWidget(Window::Native& native, QWidget* parent) : QWidget(parent), native_(native) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setCursor(NativeCursor(CurrentCursor()));
    setContextMenuPolicy(Qt::PreventContextMenu);
    if (native.kind == WindowKind::Document) setFocusPolicy(Qt::StrongFocus);
    KeyClock::instance();
  }

 protected:
  bool event(QEvent* event) override {
    if (event->isInputEvent())
      PostComposedBefore(static_cast<const QInputEvent*>(event)->timestamp());
    if (event->type() == QEvent::ShortcutOverride && isClaimed(*static_cast<QKeyEvent*>(event))) {
      event->accept();
      return true;
    }
    return QWidget::event(event);
  }

  // Tab belongs to the document.
  bool focusNextPrevChild(bool) override { return false; }

  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setTransform(native_.zoom);
    PaintBitmap(painter, {}, native_.pixels);
  }

  void keyPressEvent(QKeyEvent* event) override {
    if (postModifier(*event, true) || followsLostClick(*event)) return;
    if (!native_.enabled || handleWindowKey(*event)) return;
    if (const auto press = KeyPressOf(*event)) Post(keyDown(*press));
  }
  void keyReleaseEvent(QKeyEvent* event) override { postModifier(*event, false); }

  void inputMethodEvent(QInputMethodEvent* event) override {
    for (const QChar character : event->commitString().normalized(QString::NormalizationForm_C))
      if (const auto press = KeyPressOf(character, {}); press && native_.enabled)
        gComposed.push_back({KeyClock::instance().time, keyDown(*press)});
  }
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override {
    if (query == Qt::ImCursorRectangle) return native_.zoom.mapRect(AsQRect(native_.caret));
    return QWidget::inputMethodQuery(query);
  }

  void mousePressEvent(QMouseEvent* event) override { press(*event, EventKind::LeftDown); }
  void mouseDoubleClickEvent(QMouseEvent* event) override { press(*event, EventKind::LeftDouble); }
  void mouseReleaseEvent(QMouseEvent* event) override {
    if (event->button() == Qt::LeftButton || event->button() == held_) release(*event);
  }
  void mouseMoveEvent(QMouseEvent* event) override {
    // A release that went elsewhere must still end the drag.
    if (held_ && !event->buttons().testFlag(held_)) release(*event);
    if (native_.enabled) PostLatest(mouseEvent(EventKind::MouseMove, *event));
  }
  void leaveEvent(QEvent*) override { Post({EventKind::MouseLeave, &native_.window}); }

  void wheelEvent(QWheelEvent* event) override {
    const bool sideways = event->modifiers().testFlag(Qt::ShiftModifier);
    const QPoint turn = sideways ? event->angleDelta().transposed() : event->angleDelta();
    turnWheel(Axis::Horizontal, turn.x());
    turnWheel(Axis::Vertical, turn.y());
  }

 private:
  bool isClaimed(const QKeyEvent& event) const {
    const auto press = KeyPressOf(event);
    const auto& claim = CurrentFrame()->native().claim;
    bool claimed = false;
    if (press && claim) CallFromToolkit([&] { claimed = claim(*press); });
    return claimed;
  }

  // Ctrl+W and Ctrl+F4 close the document, Ctrl+F6 goes to the next one and with Shift to the
  // previous. Most window managers keep Alt+F4 to themselves, and ask the frame to close.
  bool handleWindowKey(const QKeyEvent& event) {
    const Modifiers held = ModifiersOf(event.modifiers());
    const bool isF4 = event.key() == Qt::Key_F4;
    if (isF4 && held.alt && !held.control) {
      Post({EventKind::Close, CurrentFrame()});
      return true;
    }
    const auto press = KeyPressOf(event);
    const bool closes = isF4 || (press && press->character == 'w');
    if (!held.control || held.alt || (!closes && event.key() != Qt::Key_F6)) return false;
    QMdiArea& area = *CurrentFrame()->native().area;
    if (closes)
      Post({EventKind::Close});
    else if (held.shift)
      area.activatePreviousSubWindow();
    else
      area.activateNextSubWindow();
    return true;
  }

  // What is typed right after such a click is meant for what it aimed at, and for nothing else.
  bool followsLostClick(const QKeyEvent& event) {
    constexpr quint64 kPause = 1000;  // milliseconds
    if (lostClick_ == 0 || event.key() == Qt::Key_Escape) return false;
    const bool follows = event.timestamp() < lostClick_ + kPause;
    lostClick_ = follows ? event.timestamp() : 0;
    return follows;
  }

  static Event keyDown(const KeyPress& press) {
    return {.kind = EventKind::KeyDown, .modifiers = press.modifiers, .key = press};
  }

  bool postModifier(const QKeyEvent& event, bool down) {
    Modifiers held = ModifiersOf(event.modifiers());
    switch (event.key()) {
      case Qt::Key_Shift: held.shift = down; break;
      case Qt::Key_Control: held.control = down; break;
      case Qt::Key_Alt: held.alt = down; break;
      default: return false;
    }
    Post({.kind = EventKind::Modifier, .modifiers = held});
    return true;
  }

  Event mouseEvent(EventKind kind, const QMouseEvent& event) const {
    return {.kind = kind,
            .to = &native_.window,
            .point = native_.pixelAt(event.position().toPoint()),
            .modifiers = ModifiersOf(event.modifiers())};
  }

  void press(const QMouseEvent& event, EventKind leftKind) {
    // What a click under the busy cursor aims at may be gone when its turn comes.
    const bool isLost = CurrentCursor() == Cursor::Wait;
    lostClick_ = isLost ? event.timestamp() : 0;
    if (!native_.enabled || isLost) return;
    const bool left = event.button() == Qt::LeftButton;
    if (!left && event.button() != Qt::RightButton) return;
    if (left || native_.kind == WindowKind::Band) held_ = event.button();
    Post(mouseEvent(left ? leftKind : EventKind::RightDown, event));
  }

  void release(const QMouseEvent& event) {
    held_ = Qt::NoButton;
    Post(mouseEvent(EventKind::LeftUp, event));
  }

  // Touchpads send fractions of a notch, which add up to lines.
  void turnWheel(Axis axis, int angle) {
    int& rest = wheelRest_[int(axis)];
    rest -= angle * QApplication::wheelScrollLines();
    const int lines = rest / QWheelEvent::DefaultDeltasPerStep;
    rest %= QWheelEvent::DefaultDeltasPerStep;
    if (lines != 0 && native_.enabled) Post({EventKind::Wheel, &native_.window, int(axis), lines});
  }

  Window::Native& native_;
  Qt::MouseButton held_ = Qt::NoButton;
  quint64 lostClick_ = 0;  // when it came, or the last key after it
  std::array<int, 2> wheelRest_{};
};

}  // namespace

void PostComposed() { PostComposedBefore(std::numeric_limits<std::uint64_t>::max()); }

QWidget* NewClientWidget(Window::Native& native, QWidget* parent) {
  return new ClientWidget(native, parent);
}

}  // namespace platform

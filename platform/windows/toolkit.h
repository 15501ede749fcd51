// What the files of windows, menus and dialogs share. Nothing outside this layer includes it.
#pragma once

#include <QRect>
#include <QString>
#include <functional>
#include <optional>
#include <string_view>

#include "platform/desktop/system.h"
#include "platform/types.h"
#include "platform/windows/keys.h"
#include "platform/windows/menu.h"
#include "platform/windows/queue.h"

class QCursor;
class QImage;
class QKeyEvent;
class QMenu;
class QMenuBar;
class QPainter;
class QWidget;

namespace platform {

class Frame;

// Starts the toolkit and gives it the program's style.
void EnsureWidgets();

// A root sign on a blue tile.
QImage ProgramIcon();

// UTF-8 where the text is that, else Windows-1252.
QString ShownText(std::string_view text);
std::string ProgramText(const QString& text);

inline QPoint AsQPoint(Point point) { return {point.x, point.y}; }
inline Point AsPoint(QPoint point) { return {point.x(), point.y()}; }
inline QRect AsQRect(Rect box) { return {box.left, box.top, box.width(), box.height()}; }
inline Rect AsRect(QRect box) {
  return Rect::at(AsPoint(box.topLeft()), {box.width(), box.height()});
}

void PaintBitmap(QPainter& painter, QPoint corner, const Bitmap& bitmap);

Modifiers ModifiersOf(Qt::KeyboardModifiers modifiers);
std::optional<KeyPress> KeyPressOf(const QKeyEvent& event);
std::optional<KeyPress> KeyPressOf(QChar character, Modifiers modifiers);
QCursor NativeCursor(Cursor cursor);

Frame* CurrentFrame();
// What a new dialog or question belongs to: the topmost dialog, else the frame, else nothing.
QWidget* QuestionParent();
// Asks the toolkit to show what has been drawn since the last time.
void FlushWindows();
void ApplyCursorToWindows();

// Fills the menu anew; `chosen` and `hovered` get ids.
struct MenuListener {
  std::function<void(int)> chosen;
  std::function<void(int)> hovered;
};
void FillMenu(QMenu& native, const Menu& menu, const MenuListener& listener);
// Choices go to the receiver, with the place of their popup in the bar as value.
void FillMenuBar(QMenuBar& native, const Menu* bar, Receiver& receiver);

// Like Post, but takes the place of a last event that differs only in its values.
void PostLatest(Event event);
void DropEvents(const Receiver& receiver, EventKind kind);
// Posts the composed characters that waited for keys pressed before them.
void PostComposed();

// Runs program code that the toolkit needs at once. What it throws comes out of the next Pump.
void CallFromToolkit(const std::function<void()>& work) noexcept;

// Dispatch the events of the dialog, if there is one, and those that keep the other windows
// painted. Input for other windows stays in the queue.
void DispatchModalEvents(const Receiver* dialog);
void RunModalLoop(const Receiver* dialog, const std::function<bool()>& done);
// The release of the button went to a menu or a dialog.
void ForgetMouseButton();

}  // namespace platform

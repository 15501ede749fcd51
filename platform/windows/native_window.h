// The toolkit's side of the frame and of a window.
#pragma once

#include <QMainWindow>
#include <QPointer>
#include <QTransform>
#include <array>
#include <cmath>

#include "platform/drawing/bitmap.h"
#include "platform/drawing/region.h"
#include "platform/windows/window.h"

class QLabel;
class QMdiArea;
class QMdiSubWindow;
class QScrollBar;

namespace platform {

struct Frame::Native {
  std::unique_ptr<QMainWindow> main;
  QMdiArea* area = nullptr;
  QLabel* status = nullptr;
  std::function<bool(const KeyPress&)> claim;
  Window* active = nullptr;
  QPointer<QMainWindow> bandHost;  // when they are not in the frame
};

struct Window::Native {
  Native(Window& window, WindowKind kind, QWidget* parent);

  // Places the client area and the bars; a new size brings a Size event.
  void layOut();
  // Brings the toolkit's sizes up to date, which for a hidden window it would put off.
  void settle();
  void requestPaint();
  // The pixel that the client area shows there.
  Point pixelAt(QPoint place) const {
    return {int(std::floor(place.x() / zoom.m11())), int(std::floor(place.y() / zoom.m22()))};
  }

  Window& window;
  const WindowKind kind;
  QPointer<QWidget> outer;  // with caption and border; for a tool, the view itself
  QWidget* view;            // holds the client area and the bars
  QWidget* client;
  std::array<QScrollBar*, 2> bars;  // by Axis

  Window* parent = nullptr;
  Rect homeBox;  // of a document with a parent: its place in the frame

  std::string title;
  bool enabled = true;
  Bitmap pixels;
  QTransform zoom;  // from the pixels' places to the toolkit's
  Rect unshown;     // drawn, but not yet given to the toolkit
  Region invalid;
  bool paintPosted = false;
  const Region* painting = nullptr;
  Rect caret;
};

// All windows that exist.
std::vector<Window*>& LiveWindows();
// Gives the view of a band or strip its place in the frame.
void DockInFrame(Window::Native& native, QMainWindow& main);
// Makes the view that of a document in the area.
void MakeDocument(Window::Native& native, QMdiArea& area, std::optional<Rect> clientBox);
void MakeHost(Window::Native& native, std::optional<Rect> clientBox);
// Keeps the strips in this window as wide as it is.
void FitChildStrips(const Window& parent);
// Sends its children, and the bands that dock in it, back into the frame.
void DismissGuests(Window& window);
// The widget that shows the window's pixels and turns its input into events.
QWidget* NewClientWidget(Window::Native& native, QWidget* parent);

}  // namespace platform

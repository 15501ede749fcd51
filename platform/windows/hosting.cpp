// Windows that leave the frame for a while and stand inside another window.
#include <QCloseEvent>
#include <QDockWidget>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QToolBar>

#include "platform/windows/native_window.h"
#include "platform/windows/toolkit.h"

namespace platform {
namespace {

// A top-level window around a single view. Its close box posts an event for the window it holds
// and leaves the widget open.
class HostWidget : public QMainWindow {
 public:
  explicit HostWidget(Window& window) : window_(window) { setContextMenuPolicy(Qt::NoContextMenu); }

 private:
  void closeEvent(QCloseEvent* event) override {
    event->ignore();
    Post({EventKind::Close, &window_});
  }

  Window& window_;
};

// What is left of it is the bare view.
void TakeOutOfFrame(Window::Native& native, Frame::Native& frame) {
  if (native.kind == WindowKind::Strip)
    frame.main->removeToolBar(static_cast<QToolBar*>(native.outer.get()));
  // Strips and bands keep their outer widget when they move. A document loses its subwindow and is
  // left with the view.
  if (native.kind != WindowKind::Document) return;

  // The box has to be read while the subwindow still exists. PutIntoFrame hands it to MakeDocument
  // on the way back.
  native.homeBox = native.window.innerBox();
  auto* sub = static_cast<QMdiSubWindow*>(native.outer.get());
  sub->disconnect(native.view);
  // The view must be let go before the subwindow is deleted, or it would be deleted with it as its
  // child.
  sub->setWidget(nullptr);
  native.outer = native.view;
  native.view->setMinimumSize(0, 0);
  delete sub;
}

void PutIntoFrame(Window::Native& native, Frame::Native& frame) {
  native.outer->setParent(frame.main.get());
  if (native.kind == WindowKind::Strip)
    frame.main->addToolBar(static_cast<QToolBar*>(native.outer.get()));
  if (native.kind == WindowKind::Document) MakeDocument(native, *frame.area, native.homeBox);
}

}  // namespace

void MakeHost(Window::Native& native, std::optional<Rect> clientBox) {
  auto* host = new HostWidget(native.window);
  host->setCentralWidget(native.view);
  // The box leaves out the title bar and borders. Without one the toolkit chooses the place and
  // size.
  if (clientBox) host->setGeometry(AsQRect(*clientBox));
  native.outer = host;
}

// Strips go to the top left corner at the parent's present width and keep their height. The width
// is set once, so a parent that changes its width needs another call.
void FitChildStrips(const Window& parent) {
  for (Window* window : LiveWindows()) {
    if (window->parent() != &parent || window->kind() != WindowKind::Strip) continue;
    QWidget& strip = *window->native().outer;
    strip.setGeometry(0, 0, parent.native().client->width(), strip.height());
  }
}

// Sends guests, and bands docked here, back to the frame, so that they don't go down with the
// window that holds them.
void DismissGuests(Window& window) {
  Frame* frame = CurrentFrame();
  if (!frame) return;
  for (Window* guest : LiveWindows())
    if (guest->parent() == &window) guest->setParent(nullptr);
  if (frame->native().bandHost == window.native().outer) frame->dockBandsAt(nullptr);
}

void Frame::dockBandsAt(Window* window) {
  // Null stands for the frame itself, and so does a window whose top level is no QMainWindow.
  auto* host = qobject_cast<QMainWindow*>(window ? window->native().outer->window() : nullptr);
  if (host == native_->bandHost) return;
  QMainWindow* from = native_->bandHost ? native_->bandHost.get() : native_->main.get();
  QMainWindow* to = host ? host : native_->main.get();
  native_->bandHost = host;
  for (Window* band : LiveWindows()) {
    if (band->kind() != WindowKind::Band) continue;
    auto* dock = static_cast<QDockWidget*>(band->native().outer.get());
    // Removing a dock widget hides it, so its visibility is noted first and restored after the
    // move.
    const bool shown = band->visible();
    dock->setFloating(false);
    from->removeDockWidget(dock);
    to->addDockWidget(Qt::TopDockWidgetArea, dock);
    if (shown) band->show(Show::Normal);
  }
}

void Window::setParent(Window* parent) {
  if (parent == native_->parent) return;
  Frame::Native& frame = CurrentFrame()->native();
  // A window that moves from one parent straight to another has already left the frame.
  if (!native_->parent) TakeOutOfFrame(*native_, frame);
  native_->parent = parent;
  if (parent) {
    native_->outer->setParent(parent->native_->client);
    FitChildStrips(*parent);
  } else {
    PutIntoFrame(*native_, frame);
  }
  // The window ends up hidden whichever way it went, and the caller has to show it again.
  hide();
  // The outer widget may be a new one that has no title yet.
  setTitle(std::string(title()));
  native_->settle();
}

Window* Window::parent() const { return native_->parent; }

void Window::setMenuBar(std::shared_ptr<Menu> bar) {
  // Does nothing for a window whose outer widget is no QMainWindow, such as a document in the
  // frame.
  if (auto* host = qobject_cast<QMainWindow*>(native_->outer))
    FillMenuBar(*host->menuBar(), bar.get(), *this);
}

}  // namespace platform

/*
 * Builds the program's main window, with its menu bar, workspace of documents and status line, and
 * turns what the toolkit reports about it into posted events. Closing, stray keys and changes of
 * the active document or program are posted, not acted on here. The constructor registers the
 * frame as the current one and the destructor clears that, so code that asks for the current frame
 * must expect null outside that span.
 */
#include <QApplication>
#include <QCloseEvent>
#include <QLabel>
#include <QLayout>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QPainter>
#include <QShortcut>
#include <QStatusBar>
#include <utility>

#include "platform/desktop/application.h"
#include "platform/windows/native_window.h"
#include "platform/windows/toolkit.h"

namespace platform {
namespace {

Frame* gFrame = nullptr;

class MainWindow : public QMainWindow {
 public:
  explicit MainWindow(Frame& frame) : frame_(frame) {}

 protected:
  void closeEvent(QCloseEvent* event) override {
    // An accepted close would hide the window at once. Ignoring it leaves the decision to whoever
    // handles the posted event.
    event->ignore();
    PostLatest({EventKind::Close, &frame_});
  }
  // Only keys that no document has taken come here, as when the only one is minimised. Esc may end
  // the opening of the first.
  void keyPressEvent(QKeyEvent* event) override {
    const std::optional<KeyPress> press = KeyPressOf(*event);
    if (press && (press->modifiers.control || press->key == Key::F1 || press->key == Key::Escape))
      Post({.kind = EventKind::KeyDown, .modifiers = press->modifiers, .key = *press});
  }

 private:
  Frame& frame_;
};

// Roomy, but leaving some of a small screen free; the same everywhere without a screen.
QSize DefaultFrameSize() {
  constexpr QSize kPreferred(1040, 760);
  constexpr double kLargestShare = 0.9;
  if (!HasDisplay()) return kPreferred;
  // A work area of 1000 by 700 gives 900 by 630, while one of 1920 by 1080 leaves the preferred
  // size as it is.
  return kPreferred.boundedTo(AsQRect(WorkArea()).size() * kLargestShare);
}

// The exchange runs just for the window whose outer widget is the subwindow, and a repeated signal
// for the same document posts nothing. With no active subwindow the toolkit passes null, and the
// last document stays recorded.
void NoteActiveDocument(Frame::Native& frame, const QMdiSubWindow* sub) {
  for (Window* window : LiveWindows())
    if (sub && window->native().outer == sub && std::exchange(frame.active, window) != window)
      Post({EventKind::Activate, window});
}

}  // namespace

Frame* CurrentFrame() { return gFrame; }

// A question asked from within a dialog must belong to that dialog, or it could open behind it. A
// hidden frame is no parent either.
QWidget* QuestionParent() {
  EnsureWidgets();
  if (QWidget* dialog = QApplication::activeModalWidget()) return dialog;
  return gFrame && gFrame->visible() ? gFrame->native().main.get() : nullptr;
}

Frame::Frame(std::string_view title, Procedure procedure)
    : Receiver(std::move(procedure)), native_(std::make_unique<Native>()) {
  constexpr int kStatusIndent = 6;
  constexpr int kWorkspaceDarkness = 125;
  EnsureWidgets();
  gFrame = this;
  QApplication::setWindowIcon(QPixmap::fromImage(ProgramIcon()));
  QApplication::setDesktopFileName("quorvane");
  native_->main = std::make_unique<MainWindow>(*this);
  QMainWindow& main = *native_->main;
  main.setContextMenuPolicy(Qt::NoContextMenu);
  main.resize(DefaultFrameSize());
  setTitle(title);

  // With an empty menu bar value(0) gives null, where indexing would go out of range.
  new QShortcut(Qt::Key_F10, &main,
                [&main] { main.menuBar()->setActiveAction(main.menuBar()->actions().value(0)); });

  QMdiArea* area = native_->area = new QMdiArea;
  area->setBackground(main.palette().window().color().darker(kWorkspaceDarkness));
  area->setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  area->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  main.setCentralWidget(area);
  QObject::connect(area, &QMdiArea::subWindowActivated,
                   [this](QMdiSubWindow* sub) { NoteActiveDocument(*native_, sub); });

  QLabel* status = native_->status = new QLabel;
  status->setTextFormat(Qt::PlainText);
  status->setIndent(kStatusIndent);
  // The label's own width is ignored, so that a long status text can't force the frame to grow
  // wider.
  status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  main.statusBar()->addWidget(status, 1);
  // Lays out the parts now and not at the first show, for the sake of sizes that are read before
  // it, as by documentArea().
  main.layout()->activate();

  // Without a screen there are no other programs to lose the keyboard to.
  if (HasDisplay())
    QObject::connect(
        qApp, &QApplication::applicationStateChanged, &main, [this](Qt::ApplicationState state) {
          // The last value is 1 when the program becomes active and 0 for each other state, hidden
          // or suspended included.
          PostLatest({EventKind::ActivateApp, this, 0, state == Qt::ApplicationActive});
        });
}

Frame::~Frame() {
  gFrame = nullptr;
  // The workspace is destroyed later, along with native_. Its signals must be cut first, or a
  // subwindow going away could call back into a frame that is half gone.
  native_->area->disconnect();
}

void Frame::show() { native_->main->show(); }
void Frame::hide() { native_->main->hide(); }
bool Frame::visible() const { return native_->main->isVisible(); }

void Frame::raise() {
  QMainWindow& main = *native_->main;
  // Clears the minimised flag alone, so a maximised frame comes back maximised.
  main.setWindowState(main.windowState() & ~Qt::WindowMinimized);
  main.raise();
  main.activateWindow();
}

void Frame::setTitle(std::string_view title) { native_->main->setWindowTitle(ShownText(title)); }

void Frame::setStatusText(std::string_view text) { native_->status->setText(ShownText(text)); }
std::string Frame::statusText() const { return ProgramText(native_->status->text()); }

void Frame::setMenuBar(std::shared_ptr<Menu> bar) {
  FillMenuBar(*native_->main->menuBar(), bar.get(), *this);
}

// Client widgets ask this before a shortcut takes a key. On true the key reaches the document as
// an ordinary press.
void Frame::claimKeys(std::function<bool(const KeyPress&)> claim) {
  native_->claim = std::move(claim);
}

Rect Frame::documentArea() const {
  const QMdiArea& area = *native_->area;
  return AsRect(QRect(area.mapToGlobal(QPoint()), area.size()));
}

Window* Frame::activeDocument() const { return native_->active; }

}  // namespace platform

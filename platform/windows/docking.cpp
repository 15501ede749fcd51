// The windows that have their place between the menu bar and the document area.
#include <qdrawutil.h>

#include <QApplication>
#include <QBoxLayout>
#include <QCloseEvent>
#include <QDockWidget>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QToolBar>
#include <QToolButton>
#include <QWindow>

#include "platform/windows/native_window.h"
#include "platform/windows/toolkit.h"

namespace platform {
namespace {

// In place of a caption, whose text would not fit: a close box, and dots to drag by.
class Grip : public QWidget {
 public:
  explicit Grip(QWidget& band) {
    auto* closeBox = new QToolButton(this);
    closeBox->setAutoRaise(true);
    closeBox->setFocusPolicy(Qt::NoFocus);
    closeBox->setText(QStringLiteral(u"×"));
    closeBox->setCursor(Qt::ArrowCursor);
    closeBox->setGeometry(0, 0, kWidth, kWidth);
    connect(closeBox, &QToolButton::clicked, &band, &QWidget::close);
    setCursor(Qt::SizeAllCursor);
  }

  QSize sizeHint() const override { return {kWidth, kWidth}; }
  QSize minimumSizeHint() const override { return sizeHint(); }

 private:
  static constexpr int kWidth = 16;

  void paintEvent(QPaintEvent*) override {
    constexpr int kDot = 2;
    constexpr int kStep = 2 * kDot;
    QPainter painter(this);
    for (int y = kWidth + kStep; y + kStep < height(); y += kStep)
      for (const int x : {kWidth / 2 - kDot - 1, kWidth / 2 + 1})
        painter.fillRect(x, y, kDot, kDot, palette().mid());
  }
};

class BandWidget : public QDockWidget {
 public:
  explicit BandWidget(Window::Native& native) : native_(native) {
    constexpr int kMargin = 3;
    setAllowedAreas(Qt::TopDockWidgetArea);
    setFeatures(features() | DockWidgetVerticalTitleBar);
    setAttribute(Qt::WA_ShowWithoutActivating);
    auto* grip = new Grip(*this);
    setTitleBarWidget(grip);
    // Wayland would give the keyboard to a band on its own, and not tell where it is dragged.
    if (QGuiApplication::platformName().startsWith("wayland")) {
      setFeatures(features() & ~(DockWidgetMovable | DockWidgetFloatable));
      grip->setCursor(Qt::ArrowCursor);
      grip->setToolTip("Under Wayland the palette keeps its place.");
    }
    setWidget(new QWidget);
    widget()->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto* row = new QHBoxLayout(widget());
    row->setContentsMargins(0, kMargin, kMargin, kMargin);
    row->addWidget(native.view, 0, Qt::AlignLeft);
    // In the frame it was as wide as that.
    connect(this, &QDockWidget::topLevelChanged, [this](bool floats) {
      if (floats) resize(minimumSizeHint());
    });
  }

 private:
  struct Place {
    bool floats;
    QPoint corner;
  };

  bool event(QEvent* event) override {
    if (event->type() == QEvent::MouseButtonPress) {
      dragged_ = {isFloating(), pos()};
      qApp->installEventFilter(this);
    } else if (event->type() == QEvent::MouseButtonRelease) {
      qApp->removeEventFilter(this);
    }
    return QDockWidget::event(event);
  }

  // Esc takes back a drag, which the toolkit would only end with the release.
  bool eventFilter(QObject*, QEvent* event) override {
    const bool isKey =
        event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    if (!isKey || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape ||
        QApplication::mouseButtons() == Qt::NoButton)
      return false;
    const QPointF pointer = QCursor::pos();
    QMouseEvent release(QEvent::MouseButtonRelease, mapFromGlobal(pointer), pointer, Qt::LeftButton,
                        Qt::NoButton, Qt::NoModifier);
    QApplication::sendEvent(this, &release);
    setFloating(dragged_.floats);
    if (dragged_.floats) move(dragged_.corner);
    return true;
  }

  void closeEvent(QCloseEvent* event) override {
    event->ignore();
    if (native_.enabled) Post({EventKind::Close, &native_.window});
  }

  // The keyboard stays with the notebook. The toolkit sets the flags anew for each stage of a drag.
  void showEvent(QShowEvent*) override {
    if (isFloating()) windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus);
  }

  void paintEvent(QPaintEvent*) override {
    if (!isFloating()) return;
    QPainter painter(this);
    qDrawPlainRect(&painter, rect(), palette().mid().color());
  }

  Window::Native& native_;
  Place dragged_{};  // where it was when the button went down
};

QToolBar* NewStripWidget(QWidget& view) {
  auto* strip = new QToolBar;
  strip->setMovable(false);
  strip->layout()->setContentsMargins({});
  view.setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  strip->addWidget(&view);
  return strip;
}

}  // namespace

void DockInFrame(Window::Native& native, QMainWindow& main) {
  if (native.kind == WindowKind::Band) {
    auto* band = new BandWidget(native);
    main.addDockWidget(Qt::TopDockWidgetArea, band);
    native.outer = band;
  } else {
    QToolBar* strip = NewStripWidget(*native.view);
    main.addToolBar(strip);
    native.outer = strip;
  }
  native.outer->hide();
}

}  // namespace platform

#include "platform/windows/window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QLayout>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QScrollBar>
#include <QStyle>
#include <QStyleOptionSlider>
#include <algorithm>
#include <utility>

#include "platform/desktop/application.h"
#include "platform/windows/native_window.h"
#include "platform/windows/toolkit.h"

namespace platform {
namespace {

class ViewWidget : public QWidget {
 public:
  ViewWidget(Window::Native& native, QWidget* parent) : QWidget(parent), native_(native) {
    setAutoFillBackground(true);
  }

 protected:
  void resizeEvent(QResizeEvent*) override { native_.layOut(); }
  void closeEvent(QCloseEvent* event) override {
    event->ignore();
    if (native_.enabled) Post({EventKind::Close, &native_.window});
  }

 private:
  Window::Native& native_;
};

// The toolkit does not tell where a maximised or minimised document will be once it is restored.
class DocumentWindow : public QMdiSubWindow {
 public:
  void noteBox() {
    if (!isMaximized() && !isMinimized())
      restoredBox = geometry().marginsRemoved(contentsMargins());
  }

  QRect restoredBox;  // the client area with the scroll bars

 protected:
  void moveEvent(QMoveEvent* event) override {
    QMdiSubWindow::moveEvent(event);
    noteBox();
  }
  void resizeEvent(QResizeEvent* event) override {
    QMdiSubWindow::resizeEvent(event);
    noteBox();
  }
};

// Painting a bar costs more than a page of mathematics, and in a long document a line more or less
// seldom moves its thumb.
class ScrollBar : public QScrollBar {
 public:
  using QScrollBar::QScrollBar;

 private:
  QRect thumb() const {
    QStyleOptionSlider option;
    initStyleOption(&option);
    return style()->subControlRect(QStyle::CC_ScrollBar, &option, QStyle::SC_ScrollBarSlider, this);
  }
  void sliderChange(SliderChange change) override {
    if (thumb() != shownThumb_) QScrollBar::sliderChange(change);
  }
  void paintEvent(QPaintEvent* event) override {
    shownThumb_ = thumb();
    QScrollBar::paintEvent(event);
  }

  QRect shownThumb_;
};

QScrollBar* NewBar(Window::Native& native, Axis axis) {
  auto* bar = new ScrollBar(axis == Axis::Vertical ? Qt::Vertical : Qt::Horizontal, native.view);
  bar->hide();
  QObject::connect(bar, &QScrollBar::valueChanged, [&native, axis](int position) {
    PostLatest({EventKind::Scroll, &native.window, int(axis), position});
  });
  return bar;
}

void LayOutNow(QWidget& widget) {
  if (QLayout* layout = widget.layout()) {
    layout->invalidate();
    layout->activate();
  }
}

constexpr int kStep = 28;

// Many notebooks are saved at the same place, where one would hide the others.
QRect BesideOtherDocuments(QRect clientBox, const QMdiArea& area) {
  const auto isThere = [&clientBox](const QMdiSubWindow* other) {
    const QRect& box = static_cast<const DocumentWindow*>(other)->restoredBox;
    return box.isValid() && box.topLeft() == clientBox.topLeft();
  };
  while (std::ranges::any_of(area.subWindowList(), isThere)) clientBox.translate(kStep, kStep);
  return clientBox;
}

// Each new document stands a step further down and right, and leaves room for a few more.
Rect DefaultDocumentBox(const QMdiArea& area) {
  constexpr int kSteps = 5;
  constexpr Size kLeast{320, 200};
  const int offset = kStep * int((area.subWindowList().size() - 1) % kSteps);
  return Rect::at({offset, offset}, {std::max(kLeast.width, area.width() - kSteps * kStep),
                                     std::max(kLeast.height, area.height() - kSteps * kStep)});
}

void MakeTool(Window::Native& native, std::optional<Rect> clientBox) {
  native.view->setWindowFlags(Qt::Tool | Qt::WindowDoesNotAcceptFocus);
  native.view->setAttribute(Qt::WA_ShowWithoutActivating);
  if (clientBox) native.view->setGeometry(AsQRect(*clientBox));
  if (native.kind == WindowKind::Tool) native.view->setFixedSize(native.view->size());
}

void MakeTip(Window::Native& native, Rect box) {
  native.view->setWindowFlags(Qt::ToolTip | Qt::WindowTransparentForInput);
  native.view->setGeometry(AsQRect(box));
}

void MakeChild(Window::Native& native, Rect box) {
  native.view->setGeometry(AsQRect(box));
  native.view->hide();
}

// The document that was in use before this one; a minimised one only when there is no other.
Window* PreviousDocument(const QMdiArea& area, const Window& leaving) {
  Window* previous = nullptr;
  for (const QMdiSubWindow* sub : area.subWindowList(QMdiArea::ActivationHistoryOrder))
    for (Window* window : LiveWindows())
      if (window != &leaving && window->native().outer == sub && window->visible() &&
          (!previous || previous->minimised() || !window->minimised()))
        previous = window;
  return previous;
}

// What is not seen must not be edited.
void PassOnActivity(const Window& minimised) {
  const Frame* frame = CurrentFrame();
  if (!frame || frame->activeDocument() != &minimised) return;
  Window* previous = PreviousDocument(*frame->native().area, minimised);
  if (previous && !previous->minimised()) previous->activate();
}

}  // namespace

void MakeDocument(Window::Native& native, QMdiArea& area, std::optional<Rect> clientBox) {
  constexpr QSize kLeastView(120, 60);
  native.view->setMinimumSize(kLeastView);
  native.view->setFocusProxy(native.client);
  auto* sub = new DocumentWindow;
  sub->setWidget(native.view);
  native.outer = area.addSubWindow(sub);
  sub->setWindowIcon(QApplication::windowIcon());
  sub->hide();
  sub->ensurePolished();
  sub->setGeometry(
      clientBox
          ? BesideOtherDocuments(AsQRect(*clientBox), area).marginsAdded(sub->contentsMargins())
          : AsQRect(DefaultDocumentBox(area)));
  QObject::connect(sub, &QMdiSubWindow::windowStateChanged, native.view,
                   [&native](Qt::WindowStates before, Qt::WindowStates now) {
                     if (!(before ^ now).testFlag(Qt::WindowMinimized)) return;
                     PostLatest({EventKind::Size, &native.window});
                     if (now.testFlag(Qt::WindowMinimized)) PassOnActivity(native.window);
                   });
}

std::vector<Window*>& LiveWindows() {
  static auto* const windows = new std::vector<Window*>;
  return *windows;
}

void FlushWindows() {
  for (Window* window : LiveWindows()) {
    Window::Native& native = window->native();
    // One pixel more, for the smoothing on screens of a fractional ratio.
    if (!native.unshown.empty())
      native.client->update(
          native.zoom.mapRect(QRectF(AsQRect(std::exchange(native.unshown, {}).grown(1))))
              .toAlignedRect());
  }
}

void ApplyCursorToWindows() {
  for (Window* window : LiveWindows())
    window->native().client->setCursor(NativeCursor(CurrentCursor()));
}

Window::Native::Native(Window& window, WindowKind kind, QWidget* parent)
    : window(window), kind(kind) {
  outer = view = new ViewWidget(*this, parent);
  client = NewClientWidget(*this, view);
  bars = {NewBar(*this, Axis::Horizontal), NewBar(*this, Axis::Vertical)};
  pixels.setObserver([this](const Rect& touched) { unshown = unshown.united(touched); });
  LiveWindows().push_back(&window);
}

void Window::Native::layOut() {
  const auto [horizontal, vertical] = bars;
  const int thickness = view->style()->pixelMetric(QStyle::PM_ScrollBarExtent);
  const Size size{std::max(0, view->width() - (vertical->isHidden() ? 0 : thickness)),
                  std::max(0, view->height() - (horizontal->isHidden() ? 0 : thickness))};
  client->setGeometry(0, 0, size.width, size.height);
  horizontal->setGeometry(0, size.height, size.width, thickness);
  vertical->setGeometry(size.width, 0, thickness, size.height);
  if (kind == WindowKind::Host) FitChildStrips(window);

  const Size room{int(std::lround(size.width / zoom.m11())),
                  int(std::lround(size.height / zoom.m22()))};
  const int ratio = PixelRatio() * int(std::ceil(std::max(1.0, std::min(zoom.m11(), zoom.m22()))));
  if (room == pixels.size() && ratio == pixels.ratio()) return;
  pixels.resize(room, ratio);
  invalid.add(pixels.bounds());
  requestPaint();
  PostLatest({EventKind::Size, &window});
}

void Window::Native::settle() {
  if (kind == WindowKind::Band) LayOutNow(*view->parentWidget());
  LayOutNow(*outer);
  if (window.docked()) LayOutNow(*outer->parentWidget());
  // A hidden widget gets no events for its moves.
  if (kind == WindowKind::Document && !parent) static_cast<DocumentWindow&>(*outer).noteBox();
  layOut();
}

void Window::Native::requestPaint() {
  if (!invalid.empty() && !std::exchange(paintPosted, true)) Post({EventKind::Paint, &window});
}

Window::Window(Frame& frame, WindowKind kind, std::string_view title, std::optional<Rect> clientBox,
               Procedure procedure)
    : Receiver(std::move(procedure)),
      native_(std::make_unique<Native>(*this, kind, frame.native().main.get())) {
  if (kind == WindowKind::Document)
    MakeDocument(*native_, *frame.native().area, clientBox);
  else if (kind == WindowKind::Band && frame.native().bandHost)
    DockInFrame(*native_, *frame.native().bandHost);
  else if (kind == WindowKind::Band || kind == WindowKind::Strip)
    DockInFrame(*native_, *frame.native().main);
  else if (kind == WindowKind::Tip)
    MakeTip(*native_, clientBox.value());
  else if (kind == WindowKind::Host)
    MakeHost(*native_, clientBox);
  else if (kind == WindowKind::Child)
    MakeChild(*native_, clientBox.value());
  else
    MakeTool(*native_, clientBox);
  if (docked()) setDockedSize(clientBox.value().size());
  setTitle(title);
  native_->settle();
}

Window::Window(QWidget& dialog, Rect box)
    : Receiver({}), native_(std::make_unique<Native>(*this, WindowKind::Control, &dialog)) {
  native_->view->setGeometry(AsQRect(box));
  native_->settle();
}

Window::~Window() {
  DismissGuests(*this);
  std::erase(LiveWindows(), this);
  Frame* frame = CurrentFrame();
  const bool wasActive = frame && frame->activeDocument() == this;
  const bool wasMaximised = wasActive && maximised();
  // The toolkit chooses for itself as soon as the window is gone.
  Window* const previous = wasActive ? PreviousDocument(*frame->native().area, *this) : nullptr;
  if (wasActive) frame->native().active = nullptr;
  const bool tookRoom = frame && docked();
  delete native_->outer;
  if (tookRoom) LayOutNow(*frame->native().main);
  if (!previous) return;
  if (wasMaximised) previous->show(Show::Maximised);
  previous->activate();
}

void Window::deliver(const Event& event) {
  if (event.kind == EventKind::Paint) {
    native_->paintPosted = false;
    updateNow();
    return;
  }
  const bool overtaken = event.kind == EventKind::Activate && kind() == WindowKind::Document &&
                         CurrentFrame()->activeDocument() != this;
  if (!overtaken) Receiver::deliver(event);
}

WindowKind Window::kind() const { return native_->kind; }

// A floating tool that was hidden while the frame was minimised is still minimised itself.
void Window::show(Show how) {
  if (how == Show::Maximised)
    native_->outer->showMaximized();
  else
    native_->outer->showNormal();
  native_->settle();
}

void Window::hide() { native_->outer->hide(); }

void Window::activate() {
  native_->outer->raise();
  if (kind() != WindowKind::Document) return;
  Frame::Native& frame = CurrentFrame()->native();
  frame.area->setActiveSubWindow(qobject_cast<QMdiSubWindow*>(native_->outer));
  native_->client->setFocus();
  if (std::exchange(frame.active, this) != this) Post({EventKind::Activate, this});
}

bool Window::visible() const { return !native_->outer->isHidden(); }
bool Window::minimised() const { return native_->outer->isMinimized(); }
bool Window::maximised() const { return native_->outer->isMaximized(); }

void Window::setTitle(std::string_view title) {
  native_->title = title;
  native_->outer->setWindowTitle(ShownText(title));
}

const std::string& Window::title() const { return native_->title; }
void Window::enable(bool on) { native_->enabled = on; }
bool Window::enabled() const { return native_->enabled; }

bool Window::docked() const {
  return (kind() == WindowKind::Band || kind() == WindowKind::Strip) && !native_->outer->isWindow();
}

void Window::setDockedSize(Size size) {
  native_->view->setFixedHeight(size.height);
  if (kind() == WindowKind::Band)
    native_->view->setFixedWidth(size.width);
  else
    native_->outer->setFixedHeight(size.height);
  native_->settle();
  if (!docked()) native_->outer->adjustSize();
}

void Window::setZoom(double across, double down) {
  native_->zoom = QTransform::fromScale(across, down);
}

Size Window::clientSize() const { return native_->pixels.size(); }

Point Window::toScreen(Point inClient) const {
  return AsPoint(native_->client->mapToGlobal(native_->zoom.map(AsQPoint(inClient))));
}

Point Window::toClient(Point onScreen) const {
  return native_->pixelAt(native_->client->mapFromGlobal(AsQPoint(onScreen)));
}

Rect Window::outerBox() const { return AsRect(native_->outer->frameGeometry()); }

void Window::setOuterBox(Rect box) {
  QWidget& outer = *native_->outer;
  outer.resize(AsQRect(box).size() - (outer.frameSize() - outer.size()));
  outer.move(AsQPoint(box.topLeft()));
  native_->settle();
}

Rect Window::innerBox() const {
  if (kind() == WindowKind::Document && parent()) return native_->homeBox;
  const QWidget& outer = *native_->outer;
  return AsRect(kind() == WindowKind::Document
                    ? static_cast<const DocumentWindow&>(outer).restoredBox
                    : outer.geometry());
}

Window* Window::at(Point onScreen) {
  const QWidget* widget = QApplication::widgetAt(AsQPoint(onScreen));
  for (Window* window : LiveWindows())
    if (window->native_->client == widget) return window;
  return nullptr;
}

Bitmap& Window::pixels() { return native_->pixels; }

void Window::invalidate(Rect box) {
  box = box.intersected(native_->pixels.bounds());
  if (!box.empty()) native_->invalid.add(box);
  native_->requestPaint();
}

void Window::invalidate() { invalidate(native_->pixels.bounds()); }
void Window::validate(Rect box) { native_->invalid.subtract(box); }
bool Window::isInvalid(Rect box) const { return native_->invalid.meets(box); }
const Region* Window::paintRegion() const { return native_->painting; }

void Window::updateNow() {
  Native& native = *native_;
  if (native.invalid.empty() || native.painting) return;

  const Region region = std::exchange(native.invalid, {});
  native.painting = &region;
  native.pixels.limitDrawing(region);
  const auto finish = [](Native* painted) {
    painted->painting = nullptr;
    painted->pixels.limitDrawing(std::nullopt);
    painted->requestPaint();
  };
  const std::unique_ptr<Native, decltype(finish)> finisher(&native);
  Receiver::deliver({EventKind::Paint, this});
}

void Window::scroll(Rect box, int dx, int dy) {
  Native& native = *native_;
  box = box.intersected(native.pixels.bounds());
  if (box.empty()) return;
  native.pixels.scroll(box, dx, dy);

  // Valid is only what was valid inside the box before it moved.
  Region valid(box);
  valid.subtract(native.invalid);
  valid.offset(dx, dy);
  valid.intersect(box);
  native.invalid.add(box);
  native.invalid.subtract(valid);
  native.requestPaint();
}

void Window::setScrollBar(Axis axis, int position, int page, int total) {
  QScrollBar& bar = *native_->bars[int(axis)];
  const QSignalBlocker quiet(bar);
  bar.setRange(0, std::max(0, total - page));
  bar.setPageStep(page);
  bar.setValue(position);
  if (const bool needed = total > page; needed == bar.isHidden()) {
    bar.setVisible(needed);
    native_->layOut();
  }
}

void Window::setComposing(bool on) {
  if (native_->client->testAttribute(Qt::WA_InputMethodEnabled) != on)
    native_->client->setAttribute(Qt::WA_InputMethodEnabled, on);
}

void Window::setCaretPlace(Rect box) {
  if (std::exchange(native_->caret, box) != box)
    QGuiApplication::inputMethod()->update(Qt::ImCursorRectangle);
}

}  // namespace platform

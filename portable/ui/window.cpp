/*
 * Keeps the list of open windows and decides which one is active and which floating windows show.
 * A window enters gPaneList in its constructor and leaves it in its destructor, and the lookups
 * search that list. Activating a document leads through oOnDocumentActivate to becomeActive, which
 * makes the previous window resign first, so one window at most is active. Closing asks canClose;
 * destroy then resigns, deletes the object and turns to the next document.
 */
#include "portable/ui/window.h"

#include <optional>
#include <utility>

#include "platform/desktop/system.h"
#include "platform/drawing/region.h"
#include "platform/windows/window.h"
#include "portable/runtime/poll.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/services.h"

namespace {

using platform::Show;

// The tests run in order of rank: without kFloating the other flags do not count, and a band wins
// over a strip, a strip over a resizable tool.
platform::WindowKind KindOf(int flags) {
  if (!(flags & WindowFlags::kFloating)) return platform::WindowKind::Document;
  if (flags & WindowFlags::kBand) return platform::WindowKind::Band;
  if (flags & WindowFlags::kStrip) return platform::WindowKind::Strip;
  return flags & WindowFlags::kResizable ? platform::WindowKind::ResizableTool
                                         : platform::WindowKind::Tool;
}

std::optional<platform::Rect> WithoutNegativeCorner(const BoxRect* box) {
  if (!box) return std::nullopt;
  return ToRect(*box).moved(std::max(0, -box->left), std::max(0, -box->top));
}

template <class Test>
oWindow* FirstWindow(Test test) {
  const auto found = std::ranges::find_if(gPaneList.objects(), test);
  return found == gPaneList.objects().end() ? nullptr : *found;
}

// Moves the span between the ends, and shortens it when it is the longer one.
void FitSpan(int& low, int& high, int lowEnd, int highEnd, int least, int most) {
  // An end that sticks out pulls the span back, the low end having the last word: 50 to 150
  // between 0 and 120 shifts by -30 to 20 to 120, while 10 to 200 shifts only by -10 and is then
  // cut to 0 to 120.
  const int shift = std::max(lowEnd - low, std::min(0, highEnd - high));
  low += shift;
  // The least length is applied last, so in too small a room the span runs past highEnd.
  high = low + std::max(least, std::min({high + shift - low, highEnd - low, most}));
}

// Into the frame's document area, clear of the floating window.
void oPlaceNewWindow(platform::Window& native) {
  constexpr platform::Size kLargest{1600, 1200};
  const platform::Rect onScreen = oMainFrame().documentArea();
  const BoxRect area{0, 0, onScreen.width(), onScreen.height()};
  // Not a box: left and top hold the least width and height, right and bottom the largest. An area
  // of 1200 by 800 gives at least 400 by 200.
  const BoxRect limits{area.width() / 3, area.height() / 4, kLargest.width, kLargest.height};
  const BoxRect preferred = ToBoxRect(native.outerBox());

  std::optional<BoxRect> obstacle;
  if (gFloatingWindow && !gFloatingWindow->nativeWindow()->docked())
    obstacle =
        ToBoxRect(gFloatingWindow->nativeWindow()->outerBox().moved(-onScreen.left, -onScreen.top));
  native.setOuterBox(
      ToRect(FitBoxBesideObstacle(area, obstacle ? &*obstacle : nullptr, &preferred, limits)));
}

void HideFrameUnlessServing() {
  const auto isShown = [](const oWindow* window) {
    return window->embeddedObject && gShellCalls.embeddedIsShown(*window);
  };
  if (!FirstWindow(isShown)) oMainFrame().hide();
}

}  // namespace

oPane& oRootPane() {
  static auto* const root = new oPane;
  return *root;
}

// KindOf(flags) reads the member, so flags has to be declared before native_. The event callback
// keeps this, so the object has to stay at its address.
oWindow::oWindow(std::string_view title, const BoxRect* clientBox, int windowFlags)
    : flags(windowFlags),
      native_(std::make_unique<platform::Window>(
          oMainFrame(), KindOf(flags), title, WithoutNegativeCorner(clientBox),
          [this](const platform::Event& event) { PaneWndProc(*this, event); })) {
  // Placing comes first, since it can change the client size that attach then takes.
  if (!isFloating()) oPlaceNewWindow(*native_);
  attach(oRootPane(), ToBoxRect(platform::Rect::at({}, native_->clientSize())));
  gPaneList.append(this);
  if (isDocument()) ++gDocumentWindowCount;
}

// Clears the global pointers to this window before the panes go. Each child has to take itself out
// of children as it is deleted, or the loop would delete it again.
oWindow::~oWindow() {
  gPaneList.remove(this);
  for (oWindow** remembered :
       {&gActiveWindow, &gLastActivatedWindow, &gFloatingWindow, &gApplication.activeDocument})
    if (*remembered == this) *remembered = nullptr;
  if (gPointerInfo.window == this) oResetPointerInfo();
  if (isDocument()) --gDocumentWindowCount;
  // While they can still reach their window.
  while (!children.empty()) delete children.back();
}

void oWindow::showWindow() {
  shown = true;
  hiddenForNow = false;
  if (!gApplication.embedding) oMainFrame().show();
  if (isFloating()) {
    if (!(flags & WindowFlags::kStrip)) gFloatingWindow = this;
    native_->show(Show::Normal);
  } else {
    // Maximised unless another document is in front and is not maximised itself.
    const platform::Window* front = oMainFrame().activeDocument();
    const bool fillsFrame = !front || front == native_.get() || front->maximised();
    native_->show(fillsFrame ? Show::Maximised : Show::Normal);
  }
  // Showing may have changed the client size, so the panes are fitted before the repaint.
  fitToClient();
  invalidateBox();
  if (!isFloating()) activateWindow();
}

void oWindow::activateWindow() {
  if (native_->minimised()) native_->show(Show::Normal);
  native_->activate();
  if (!isFloating()) oOnDocumentActivate(*this);
}

BoxRect oWindow::windowBox() const { return ToBoxRect(native_->innerBox()); }
void oWindow::setTitle(std::string_view title) { native_->setTitle(title); }
std::string oWindow::getTitle() const { return native_->title(); }

void oWindow::invalidateBox(const BoxRect* area) {
  if (area)
    native_->invalidate(ToRect(*area));
  else
    native_->invalidate();
}

bool oWindow::needsRedraw(const BoxRect* area) const {
  const platform::Rect wanted = ToRect(area ? *area : clip);
  // During a paint the region being painted answers, outside of one the native window's own
  // invalid area.
  const platform::Region* painted = native_->paintRegion();
  return painted ? painted->meets(wanted) : native_->isInvalid(wanted);
}

bool oWindow::close() {
  if (!canClose()) return false;
  destroy();
  return true;
}

// Deletes the object, so callers may not touch it afterwards. What the later steps need is copied
// first, and resignActive runs while the content pane can still answer.
void oWindow::destroy() {
  const bool wasDocument = isDocument();
  CQVObj* const object = embeddedObject;
  resignActive();
  delete this;
  if (object) gShellCalls.embeddedWindowClosed(*object);
  if (!wasDocument) return;

  oActivateFrontDocument();
  if (!oAnyDocumentWindowVisible()) oShowFloatingWindows(false);
  if (gDocumentWindowCount > 0 && gApplication.embedding) HideFrameUnlessServing();
}

bool oWindow::deadKey(int accent, bool pending) {
  return contentPane && contentPane->deadKey(accent, pending);
}

bool oWindow::keyChar(int code) { return contentPane && contentPane->keyChar(code); }

bool oWindow::doubleByteChar(int character) {
  return contentPane && contentPane->doubleByteChar(character);
}

void oWindow::becomeActive() {
  if (gActiveWindow == this) return;
  // The old window resigns while it is still gActiveWindow, as its resignActive would otherwise
  // return at once.
  if (gActiveWindow) gActiveWindow->resignActive();
  gActiveWindow = this;
  showActive();
  if (contentPane) contentPane->becomeActive();
}

void oWindow::resignActive() {
  if (gActiveWindow != this) return;
  if (contentPane) contentPane->resignActive();
  showInactive();
  gActiveWindow = nullptr;
}

void oWindow::periodicUpdate() {
  if (contentPane) contentPane->periodicUpdate();
}

bool oWindow::idleStep() { return contentPane && contentPane->idleStep(); }

void oWindow::throttledPeriodicUpdate() {
  static std::uint32_t next = oTickCount();
  const std::uint32_t now = oTickCount();
  // The signed difference survives the wrap of the counter: with next at 5 past the wrap and now
  // at 4294967290 it is -11, so not yet due. next is shared by all windows.
  if (static_cast<int>(now - next) < 0) return;
  next = now + oCaretBlinkTime();
  periodicUpdate();
}

void oWindow::updateNow() { native_->updateNow(); }

void oWindow::fitToClient() {
  const platform::Size size = native_->clientSize();
  const BoxPoint delta{size.width - width, size.height - height};
  // A zero delta has to stop here: oScrollPane::layOut calls fitToClient, and a resize of that
  // pane lays it out again. A minimised window leaves its panes at their size.
  if (delta != BoxPoint{} && !native_->minimised()) resizeBy(delta);
}

void oWindow::setCaretPlace(const BoxRect& caret) { native_->setCaretPlace(ToRect(caret)); }

oWindow* oWindowFromHandle(const platform::Window* native) {
  return FirstWindow([native](const oWindow* window) { return window->nativeWindow() == native; });
}

oWindow* oFirstDocumentWindow() { return FirstWindow(std::not_fn(&oWindow::isFloating)); }
oWindow* oFirstFloatingWindow() { return FirstWindow(&oWindow::isFloating); }

bool oAnyDocumentWindowVisible() {
  return FirstWindow([](const oWindow* window) {
    const platform::Window& native = *window->nativeWindow();
    return window->isDocument() && native.visible() && !native.minimised();
  });
}

void oCloseAllWindows() {
  // Asks for the first window afresh each time, as closing deletes it; one that refuses is
  // destroyed all the same, so the list runs empty.
  while (oWindow* window = gPaneList.first())
    if (!window->close()) window->destroy();
}

bool oCanCloseDocuments() {
  // A copy, as canClose may close other windows; those gone from gPaneList are passed over before
  // their pointer is used.
  const std::vector<oWindow*> windows = gPaneList.objects();
  oWindow* const front = oFrontDocument();
  const bool agreed = std::ranges::all_of(windows, [](oWindow* window) {
    return !gPaneList.find(window) || !window->isDocument() || window->canClose();
  });
  if (!agreed) oBringBackToFront(front);
  return agreed;
}

oWindow* oFrontDocument() { return oWindowFromHandle(oMainFrame().activeDocument()); }

void oBringBackToFront(oWindow* document) {
  if (document && gPaneList.find(document)) document->activateWindow();
}

void oShowFloatingWindows(bool visible) {
  for (oWindow* window : gPaneList.objects()) {
    if (!window->isFloating()) continue;
    if (visible && window->hiddenForNow) oShowFloatingWindow(window);
    if (!visible && window->nativeWindow()->visible()) oHideFloatingWindow(window);
  }
}

void oShowPanesWithFlags(int flags, bool having, bool visible) {
  for (oWindow* window : gPaneList.objects()) {
    if (((window->flags & flags) != 0) != having) continue;
    window->hiddenForNow = !visible;
    if (visible)
      window->nativeWindow()->show(Show::Normal);
    else
      window->nativeWindow()->hide();
  }
}

void oHideFloatingWindow(oWindow* window) {
  constexpr int kTipRest = 1500;
  gShellCalls.hideTip(kTipRest);
  // The documents would jump into the room that it leaves.
  if (!window || window->nativeWindow()->docked()) return;
  window->hiddenForNow = true;
  window->nativeWindow()->hide();
}

void oShowFloatingWindow(oWindow* window) {
  if (!window) return;
  window->hiddenForNow = false;
  window->nativeWindow()->show(Show::Normal);
}

void oOnDocumentActivate(oWindow& window) {
  if (oDialogIsUp()) return;
  if (gActiveWindow != &window) {
    gApplication.activeDocument = gLastActivatedWindow = &window;
    window.becomeActive();
    gShellCalls.documentActivated();
  }
  if (gAppActive && !window.nativeWindow()->minimised()) oShowFloatingWindows(true);
}

void oActivateFrontDocument() {
  if (oWindow* front = oFrontDocument()) oOnDocumentActivate(*front);
}

void OnActivateApp(bool active) {
  if (std::exchange(gAppActive, active) == active) return;
  if (active) return oActivateFrontDocument();
  oShowFloatingWindows(false);
  // resignActive clears gActiveWindow, so when the program comes back the front document passes
  // the test in oOnDocumentActivate and becomes active again.
  if (gActiveWindow && !oDialogIsUp() && !gTicking) gActiveWindow->resignActive();
}

BoxRect oScreenBox() { return ToBoxRect(platform::ScreenBox()); }

BoxRect FitBoxBesideObstacle(const BoxRect& area, const BoxRect* obstacle, const BoxRect* preferred,
                             const BoxRect& limits) {
  BoxRect free = area;
  if (obstacle && obstacle->width() > obstacle->height()) {
    // The sums compare middles without halving: an obstacle from 10 to 60 in an area from 0 to 800
    // gives 70 against 800, so it lies in the upper half and the free part begins at 60.
    if (obstacle->top + obstacle->bottom < area.top + area.bottom)
      free.top = std::max(free.top, obstacle->bottom);
    else
      free.bottom = std::min(free.bottom, obstacle->top);
  } else if (obstacle) {
    if (obstacle->left + obstacle->right < area.left + area.right)
      free.left = std::max(free.left, obstacle->right);
    else
      free.right = std::min(free.right, obstacle->left);
  }

  BoxRect fitted = preferred ? *preferred : area;
  FitSpan(fitted.top, fitted.bottom, free.top, free.bottom, limits.top, limits.bottom);
  FitSpan(fitted.left, fitted.right, free.left, free.right, limits.left, limits.right);
  return fitted;
}

/*
 * Turns platform events into calls on a window's panes and on the shell. PaneWndProc is the way
 * in: a paint event goes to PaintPane, which catches its own errors, and the other kinds go
 * through Route inside a wrapper that shows them. Key and mouse-press handlers settle which
 * document is active before they read the modifier keys and run the action as a user command. A
 * command may close the very window it came from, so the window is looked up again before it is
 * used afterwards.
 */
#include "platform/windows/window.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/ports/printing.h"
#include "portable/ui/scroll_pane.h"
#include "portable/ui/window.h"

namespace {

using platform::Event;
using platform::EventKind;

// Set while a press is being handled, so that another press arriving meanwhile, as during a drag,
// is dropped.
bool gMouseDownBusy = false;

void OnSize(oWindow& window) {
  window.fitToClient();
  if (window.isDocument() && window.shown)
    oShowFloatingWindows(gAppActive && oAnyDocumentWindowVisible());
}

void OnActivate(oWindow& window) {
  if (window.isFloating())
    gFloatingWindow = &window;
  else
    oOnDocumentActivate(window);
}

void OnKeyDown(const platform::KeyPress& press) {
  oActivateFrontDocument();
  if (oDialogIsUp() || !gActiveWindow) return;
  ReadModifierKeys();
  oRunUserCommand([&press] { gShellCalls.keyDown(press); });
}

void OnPaneMouseDown(oWindow& window, const Event& event) {
  if (gMouseDownBusy || oDialogIsUp()) return;
  // A floating window works on the document in front, so that document is made active instead of
  // the window clicked.
  if (window.isFloating())
    oActivateFrontDocument();
  else if (gActiveWindow != &window)
    window.activateWindow();
  if (!gActiveWindow) return;

  ReadModifierKeys();
  const BoxPoint point = window.toLocal(event.point);
  gShellCalls.paneClick(window, true);
  oRunUserCommand([&] {
    const ScopedSet busy(gMouseDownBusy, true);
    if (event.kind == EventKind::RightDown)
      window.rightMouseDown(point);
    else
      window.mouseDown(point, event.kind == EventKind::LeftDouble);
  });
  // The click may have closed the window, and a drag has taken the release for itself.
  if (!gPaneList.find(&window)) return;
  // Reached only while the window is still listed, so a window that its own click destroyed gets
  // no second call.
  gShellCalls.paneClick(window, false);
  // With the button still down, the LeftUp event does this later.
  if (!platform::Input().leftDown) TrackPointerOverPane();
}

void OnScroll(oWindow& window, const Event& event) {
  auto* pane = dynamic_cast<oScrollPane*>(window.contentPane);
  if (!pane) return;
  const bool vertical = event.id == static_cast<int>(platform::Axis::Vertical);
  const int position = (vertical ? pane->verticalBar : pane->horizontalBar).position;
  // scrollBy takes a distance. The wheel gives one already, but a scroll bar gives its new
  // position: from 40 to 100 is a scroll by 60.
  pane->scrollBy(event.kind == EventKind::Wheel ? event.value : event.value - position, vertical);
  TrackPointerOverPane();
}

// A choice from the program's popups in a container's menu bar. Notices of children have a value.
void OnCommand(oWindow& window, const Event& event) {
  if (event.value != 0) return;
  window.activateWindow();
  oMainFrame().deliver(event);
}

void Route(oWindow& window, const Event& event) {
  using enum EventKind;
  switch (event.kind) {
    case Size: return OnSize(window);
    case Close: window.close(); return;
    case Activate: return OnActivate(window);
    case Command: return OnCommand(window, event);
    case KeyDown: return OnKeyDown(event.key);
    case Modifier: ReadModifierKeys(); return TrackPointerOverPane();
    case MouseMove: return HandleMouseMove(&window, {event.point.x, event.point.y});
    case MouseLeave: return HandleMouseMove(nullptr, {});
    case LeftDown:
    case LeftDouble:
    case RightDown: return OnPaneMouseDown(window, event);
    case LeftUp: return TrackPointerOverPane();
    case Wheel:
    case Scroll: return OnScroll(window, event);
    default: return;
  }
}

}  // namespace

void PaneWndProc(oWindow& window, const Event& event) {
  if (event.kind == EventKind::Paint)
    PaintPane(window);
  else
    oRunShowingErrors([&] { Route(window, event); });
}

void PaintPane(oWindow& window) {
  if (gPrinting) return;
  const ScopedSet painting(gPainting, true);
  // An error box would only bring on the next painting, and the same error.
  const ScopedSet detail(gErrorDetail);
  // Given one argument, ScopedSet only puts the old value back at the end, so what happens to the
  // hook during painting does not outlast it.
  const ScopedSet hook(gErrorDisplayHook);
  oCatchError([&window] {
    window.showHighlight(false);
    // Without its highlight put back, the next taking away would draw it.
    oCatchError([&window] { window.draw(); });
    // Runs after a failed draw too, because the inner catch has ended that error.
    window.showHighlight(true);
  });
}

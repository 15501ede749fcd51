/*
 * Keeps the pointer's shape in step with what lies under it. HandleMouseMove() records window,
 * point and part in gPointerInfo, asking the window for a description when the point leaves the
 * last box; the part's cursor then goes through gCursorState to the platform, unless a busy period
 * hides it.
 */
#include "portable/ui/cursor.h"

#include "platform/desktop/system.h"
#include "platform/windows/queue.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"

namespace {

// How long the hover tips rest after the pointer has done this, in milliseconds.
constexpr int kRestAfterLeaving = 1500;
constexpr int kRestAfterNewWindow = 2000;
constexpr int kRestAfterNewPart = 150;
constexpr int kRestAfterRefresh = 1000;

platform::Cursor ShapeOf(CursorKind kind) {
  using enum platform::Cursor;
  // Indexed by the value of CursorKind, so both must keep the same order. A negative kind becomes
  // a huge index and also gives the arrow.
  constexpr platform::Cursor kShapes[] = {Arrow,        IBeam,      PointingHand, Cross,    Sizing,
                                          GrabbingHand, MovingHand, Knife,        KnifePlus};
  const auto index = static_cast<std::size_t>(kind);
  return index < std::size(kShapes) ? kShapes[index] : Arrow;
}

void ShowCursorOfPart() {
  // setKind() would end the busy period, hence the test.
  if (!gCursorState.isBusy()) gCursorState.setKind(gPointerInfo.part.cursor);
}

void TrackPointerMove(oWindow& window, BoxPoint client) {
  if (gPointerInfo.window != &window) {
    gShellCalls.hideTip(kRestAfterNewWindow);
    gPointerInfo = {.window = &window};
  }
  // Otherwise no part is asked for; just after a change of window that leaves the default arrow.
  if (window.shown && gActiveWindow) {
    gPointerInfo.point = window.toLocal({client.x, client.y});
    if (!BoxRectContainsPoint(gPointerInfo.part.box, gPointerInfo.point)) {
      gPointerInfo.enteredAt = oTickCount();
      gShellCalls.hideTip(kRestAfterNewPart);
      gPointerInfo.part = window.describePoint(gPointerInfo.point);
    }
  }
  ShowCursorOfPart();
}

}  // namespace

void CursorState::setKind(CursorKind kind) {
  kind_ = kind;
  // Also shows the new kind, since endBusy() reasserts the cursor.
  endBusy();
}

void CursorState::setArrow() {
  kind_ = CursorKind::Arrow;
  reassert();
}

void CursorState::beginBusy() {
  busy_ = true;
  reassert();
}

void CursorState::endBusy() {
  busy_ = false;
  reassert();
}

void CursorState::reassert() const {
  platform::SetCursor(busy_ ? platform::Cursor::Wait : ShapeOf(kind_));
}

void oBeginBusyCursor() { gCursorState.beginBusy(); }

void oEndBusyCursor() {
  gCursorState.endBusy();
  gUserBreakSeen = false;
}

void oResetPointerInfo() { gPointerInfo = {}; }

void HandleMouseMove(oWindow* window, BoxPoint client) {
  static bool running = false;
  // A call made from within the tracking is dropped, so gPointerInfo is not changed halfway
  // through.
  if (running) return oTrace("Re-entrant HandleMouseMove!!!");
  const ScopedSet guard(running, true);
  if (window) return TrackPointerMove(*window, client);
  gShellCalls.hideTip(kRestAfterLeaving);
  oResetPointerInfo();
}

void TrackPointerOverPane() {
  oWindow* window = gPointerInfo.window;
  // While the left button is down, the cursor and the part stay as they are.
  if (!window || !gActiveWindow || platform::Input().leftDown) return;
  gShellCalls.setTipRest(kRestAfterRefresh);
  gPointerInfo.point = window->mousePosition();
  if (!BoxRectContainsPoint(window->bounds, gPointerInfo.point)) return;
  // Asked even inside the old box, whose description may have changed; enteredAt stays.
  gPointerInfo.part = window->describePoint(gPointerInfo.point);
  ShowCursorOfPart();
}

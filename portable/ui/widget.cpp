/*
 * Ties a port to the native window it lies in, turning client coordinates into its own by way of
 * origin, and runs the loop that follows a drag. followDrag holds that loop and keeps control
 * until the button is up or the drag is given up; trackMouse adds tips and mouse moves for
 * floating windows through the sample callback. Without a native window there is no canvas, boxes
 * count as hidden and a drag ends at once as completed.
 */
#include "portable/ui/widget.h"

#include <optional>

#include "platform/windows/window.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/cursor.h"
#include "portable/ui/window.h"

namespace {

bool Encloses(const platform::Rect& outer, const platform::Rect& inner) {
  return outer.intersected(inner) == inner;
}

}  // namespace

platform::Canvas* oWidget::canvas() {
  platform::Window* native = nativeWindow();
  return native ? &native->pixels().canvas() : nullptr;
}

void oWidget::setBounds(const BoxRect& box) {
  setArea(box);
  setColors(nullptr, nullptr);
  setScale(gDisplayMetrics.physScale);
}

// The window keeps its pixels under whatever covers it, so only its own edges can hide a box.
bool oWidget::isBoxVisible(int x, int y, platform::Size size) const {
  const platform::Window* native = nativeWindow();
  const platform::Rect box = platform::Rect::at({x, y}, size);
  if (!native || !native->visible() || !Encloses(ToRect(bounds), box)) return false;
  const platform::Rect inClient = box.moved(origin.x, origin.y);
  return Encloses(platform::Rect::at({}, native->clientSize()), inClient) &&
         !native->isInvalid(inClient);
}

bool oWidget::followDrag(const TrackCallback& onMove,
                         const std::function<void(platform::Point, bool)>& sample) {
  constexpr int kRestSampleTime = 50;
  const platform::Window* native = nativeWindow();
  if (!native) return true;
  const BoxPoint pressed = mousePosition();
  // Held for the whole drag and put back when the method is left, by whichever return.
  const ScopedSet pollingOff(gPollingOff, true);
  oEndBusyCursor();

  // Empty at first, so the first pass counts as a move and onMove hears of the starting place even
  // when the pointer rests.
  std::optional<platform::Point> last;
  while (platform::Input().leftDown) {
    if (platform::GiveUpDrag()) {
      if (onMove) onMove(pressed);
      return false;
    }
    const platform::Point client = native->toClient(platform::Input().pointer);
    const bool moved = client != last;
    if (moved && onMove) onMove(toLocal(client));
    sample(client, moved);
    last = client;
    // Asked again because the callbacks may have taken in the release; waiting then would hold up
    // the end of the drag.
    if (platform::Input().leftDown) platform::TakeDragEvent(kRestSampleTime);
  }
  return true;
}

bool oWidget::trackMouse(const TrackCallback& onMove, const TrackCallback&) {
  gShellCalls.tipTrackStart();
  const ScopeExit endTips([] { gShellCalls.tipTrackEnd(); });
  return followDrag(onMove, [&](platform::Point client, bool moved) {
    gShellCalls.tipTrackMove({client.x, client.y});
    if (oWindow* window = oWindowFromHandle(nativeWindow());
        moved && window && window->isFloating())
      HandleMouseMove(window, {client.x, client.y});
  });
}

BoxPoint oWidget::mousePosition() const {
  const platform::Window* native = nativeWindow();
  return native ? toLocal(native->toClient(platform::Input().pointer)) : BoxPoint{};
}

void oWidget::beginXorLine(int lineWidth) {
  beginLine(lineWidth, kPortWhite, Dash::Solid, DrawMode::Xor);
}

void oWidget::drawXorString(std::string_view text, FontId font, int x, int y) {
  // XOR with 192 flips the upper two bits of each channel, so white turns to 63, and a second XOR
  // restores it.
  constexpr PortColor kGrey{192, 192, 192};
  drawStringColored(text, font, x, y, kGrey, DrawMode::Xor);
}

void oWidget::scrollBox(const BoxRect& box, int dx, int dy) {
  if (platform::Window* native = nativeWindow()) native->scroll(toDevice(box), dx, dy);
}

/*
 * Turns the sizes of content and pane into bars counted in lines and columns, and keeps the
 * bounds, the native bars and the drawn pixels in step with them. A new size goes through layOut,
 * which works out both bars afresh and repaints the whole pane. A scroll goes through scrollBy,
 * which shifts the pixels already there; dragging past an edge and scrollIntoView end there too,
 * so its limits hold for them.
 */
#include "portable/ui/scroll_pane.h"

#include "platform/windows/window.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/window.h"

namespace {

int UnitsToCover(int pixels, int unit) { return pixels / unit + (pixels % unit > 0 ? 1 : 0); }

pScrollBar BarFor(int content, int extent, int unit, int wanted) {
  // The page is rounded down and the maximum up, so the last, partial line can be brought wholly
  // into view: 200 pixels in a view of 100 at 16 a line give page 6, maximum 13 and last position
  // 7.
  pScrollBar bar{.page = extent / unit, .maximum = UnitsToCover(std::max(content, 0), unit)};
  // Content of 100 in a view of 100 would otherwise get maximum 7 over page 6, and a bar with
  // nothing to scroll to.
  if (content <= extent) bar.maximum = std::min(bar.maximum, bar.page);
  bar.position = std::clamp(wanted / unit, 0, bar.lastPosition());
  return bar;
}

// The first coordinate of the content that shows; below 0 when it stands in the middle.
int ViewStart(const pScrollBar& bar, int content, int extent, int unit, bool centred) {
  // Content 60 wide in a view of 100 starts at -20, which leaves 20 pixels free on either side.
  return centred && content <= extent ? -(extent - content) / 2 : bar.position * unit;
}

// Of a span too long for the view, the start is brought in.
int StepsToShow(int low, int high, int viewLow, int viewHigh, int unit) {
  if (low < viewLow) return -UnitsToCover(viewLow - low, unit);
  if (high <= viewHigh) return 0;
  // The second term keeps low in view: for 20 to 200 in a view of 0 to 100 at 16, 7 steps would
  // show the end, but 1 is taken.
  return std::min(UnitsToCover(high - viewHigh, unit), (low - viewLow) / unit);
}

}  // namespace

void oScrollPane::setContentSize(int newWidth, int newHeight, std::optional<BoxPoint> position,
                                 bool centre) {
  if (sizing_) return;
  contentWidth = newWidth;
  contentHeight = newHeight;
  centred = centre;
  if (oWindow* host = window(); host && host->embeddedObject) {
    // A call that comes back here while embeddedResized runs is dropped by the check at the top.
    const ScopedSet sizing(sizing_, true);
    if (gShellCalls.embeddedResized(*host)) position = BoxPoint{};
  }
  layOut(position.value_or(scrollPosition()));
}

void oScrollPane::layOut(BoxPoint position) {
  horizontalBar = BarFor(contentWidth, width, kColumnWidth, position.x);
  verticalBar = BarFor(contentHeight, height, kLineHeight, position.y);
  moveView({ViewStart(horizontalBar, contentWidth, width, kColumnWidth, centred),
            ViewStart(verticalBar, contentHeight, height, kLineHeight, centred)});
  setScrollInfo(false);
  setScrollInfo(true);
  invalidateBox();

  // A bar that came or went has changed the room, and with it how far the view can go.
  const BoxRect before = box;
  if (oWindow* host = window()) host->fitToClient();
  // The wish is passed on unclamped, to be measured against the new size; the recursion ends when
  // a pass leaves box as it was.
  if (box != before) layOut(position);
}

void oScrollPane::setScrollInfo(bool vertical) {
  const oWindow* host = window();
  if (!host) return;
  const bool hidden = host->embeddedObject && gShellCalls.embeddedIsActive(*host);
  const pScrollBar bar = hidden ? pScrollBar{} : vertical ? verticalBar : horizontalBar;
  host->nativeWindow()->setScrollBar(
      vertical ? platform::Axis::Vertical : platform::Axis::Horizontal, bar.position, bar.page,
      bar.maximum);
}

void oScrollPane::moveView(BoxPoint corner) {
  setArea(ToBoxRect(platform::Rect::at({corner.x, corner.y}, {width, height})));
  placeOrigin();
}

void oScrollPane::scrollBy(int count, bool vertical) {
  pScrollBar& bar = vertical ? verticalBar : horizontalBar;
  count = std::clamp(count, -bar.position, bar.lastPosition() - bar.position);
  if (count == 0) return;
  bar.position += count;
  setScrollInfo(vertical);

  const int dx = vertical ? 0 : count * kColumnWidth;
  const int dy = vertical ? count * kLineHeight : 0;
  showHighlight(false);
  // Needs the old bounds, so it comes before moveView. Pixels go against the scroll: one line down
  // moves them by -16.
  scrollBox(bounds, -dx, -dy);
  moveView({bounds.left + dx, bounds.top + dy});
  showHighlight(true);
}

void oScrollPane::scrollIntoView(const BoxRect& area) {
  scrollBy(StepsToShow(area.top, area.bottom, bounds.top, bounds.bottom, kLineHeight), true);
  scrollBy(StepsToShow(area.left, area.right, bounds.left, bounds.right, kColumnWidth), false);
}

bool oScrollPane::trackMouse(const TrackCallback& onMove, const TrackCallback& onScroll) {
  return followDrag(onMove, [&](platform::Point client, bool moved) {
    if (moved) scrollTowards(toLocal(client), onScroll);
  });
}

void oScrollPane::scrollTowards(BoxPoint point, const TrackCallback& onScroll) {
  const auto stepOf = [](const pScrollBar& bar, int at, int low, int high) {
    if (at > high && bar.position < bar.lastPosition()) return 1;
    return at < low && bar.position > 0 ? -1 : 0;
  };
  const int lines = stepOf(verticalBar, point.y, bounds.top, bounds.bottom);
  const int columns = stepOf(horizontalBar, point.x, bounds.left, bounds.right);
  if (lines == 0 && columns == 0) return;

  if (onScroll) onScroll(point);
  scrollBy(lines != 0 ? lines : columns, lines != 0);
  window()->updateNow();
  if (onScroll) onScroll(point);
}

PointDescription oScrollPane::describePoint(BoxPoint point) {
  gShellCalls.refreshPalette();
  return oPane::describePoint(point);
}

void oScrollPane::resizeBy(BoxPoint delta) {
  oPane::resizeBy(delta);
  layOut(scrollPosition());
}

void oScrollPane::draw() {
  BoxRect content{0, 0, contentWidth, contentHeight};
  if (!IntersectBoxRect(bounds, content, content)) return eraseRect(bounds);
  // The upper and lower margins take the full width, the side ones only the height of the content,
  // so no two overlap.
  const BoxRect margins[] = {{bounds.left, bounds.top, bounds.right, content.top},
                             {bounds.left, content.bottom, bounds.right, bounds.bottom},
                             {bounds.left, content.top, content.left, content.bottom},
                             {content.right, content.top, bounds.right, content.bottom}};
  drawContent(content);
  for (const BoxRect& margin : margins)
    if (!margin.empty()) eraseRect(margin);
}

void oScrollPane::drawContent(const BoxRect& area) {
  eraseRect(area);
  oPane::draw();
}

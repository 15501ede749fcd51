/*
 * Keeps a thin hatched window around a child window and draws its border. Both ways of sizing it
 * end in place, which sets the outer box first and then fits the child inside the border. Events
 * of the window come to HatchWndProc, which paints, passes a click on to the child as activation
 * and reports a double click to the notify window.
 */
#include "interchange/embedding/hatch_window.h"

#include "platform/drawing/bitmap.h"
#include "portable/ui/application.h"
#include "portable/ui/window.h"

namespace {

using platform::Rect;

constexpr Rect kFirstBox{0, 0, 100, 100};
constexpr platform::Pattern8 kDiagonals{0x11, 0x22, 0x44, 0x88, 0x11, 0x22, 0x44, 0x88};

void Hatch(platform::Canvas& canvas, const Rect& area) {
  const auto [left, top, right, bottom] = area;
  const platform::Point corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
  canvas.fillPolygon(corners, {platform::kBlack, kDiagonals});
}

}  // namespace

void DrawHatchBorder(Rect rect, platform::Canvas& canvas, HatchMode mode, int width) {
  if (mode == HatchMode::Whole) return Hatch(canvas, rect);
  // With width 3, a rectangle starting at 10 grows to start at 8, and its band covers 8, 9 and 10,
  // so one pixel still lies on the rectangle.
  const auto [left, top, right, bottom] = mode == HatchMode::Outside ? rect.grown(width - 1) : rect;
  Hatch(canvas, {left, top, right, top + width});
  Hatch(canvas, {left, top, left + width, bottom});
  Hatch(canvas, {right - width, top, right, bottom});
  Hatch(canvas, {left, bottom - width, right, bottom});
}

HatchWindow::HatchWindow()
    : window_(oMainFrame(), platform::WindowKind::Child, "QVHatchWindowClass", kFirstBox,
              [this](const platform::Event& event) { HatchWndProc(event); }) {}

void HatchWindow::setChild(oWindow* child) {
  child_ = child;
  if (child) child->nativeWindow()->setParent(&window_);
}

void HatchWindow::setRects(const Rect& position, const Rect& clip) {
  const Rect outer = position.grown(kBorderWidth).intersected(clip);
  // The child gets its full size even where the clip cuts the border, so clipping doesn't change
  // its layout.
  place(outer.empty() ? Rect{} : outer, position.size());
}

void HatchWindow::setSize(platform::Size inner) {
  // An inner size of 100 by 50 gives an outer one of 102 by 52; the top left corner stays.
  const platform::Size outer = Rect::at({}, inner).grown(kBorderWidth).size();
  place(Rect::at(window_.outerBox().topLeft(), outer), inner);
}

void HatchWindow::place(const Rect& outer, platform::Size inner) {
  window_.setOuterBox(outer);
  if (!child_) return;
  child_->nativeWindow()->setOuterBox(Rect::at({kBorderWidth, kBorderWidth}, inner));
  child_->fitToClient();
}

void HatchWindow::HatchWndProc(const platform::Event& event) {
  using enum platform::EventKind;
  if (event.kind == Paint) {
    platform::Bitmap& pixels = window_.pixels();
    // The hatch only darkens, so without the white ground earlier pixels would show through.
    pixels.canvas().fillRect(pixels.bounds(), platform::kWhite);
    DrawHatchBorder(pixels.bounds(), pixels.canvas(), HatchMode::Inside, kBorderWidth);
  } else if (event.kind == LeftDown && child_) {
    child_->activateWindow();
  } else if (event.kind == LeftDouble && notify_) {
    notify_->deliver({Command, notify_, kControlId, kDoubleClicked});
  }
}

/*
 * Lets the program paint drawing controls and list items of a dialog through a port, and draws
 * picture resources and arrow buttons. oDlgWidget hooks the procedure of the control's window,
 * while oListBox gives the dialog a callback that paints one item into a bitmap. The New functions
 * hand both kinds to the current DialogSession, which owns them, so they need a dialog that is up.
 */
#include "portable/ui/dialogs/dialog_widgets.h"

#include "platform/windows/window.h"
#include "portable/runtime/error.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog_session.h"
#include "portable/ui/ports/pixmap.h"

namespace {

constexpr int kItemPadding = 1;

DialogSession& CurrentSession() {
  if (!DialogSession::current) oRaiseError(Message::Crash);
  return *DialogSession::current;
}

// Where a coordinate of the source lands in the destination.
int Stretched(int offset, int fromLength, int toStart, int toLength) {
  // Multiplying before dividing keeps the fraction: 3 pixels stretched to 10 have their edges at
  // 0, 3, 6 and 10. The end of one pixel is the start of the next, so no gaps arise.
  return toStart + offset * toLength / fromLength;
}

}  // namespace

// Without such a drawing control the widget stays inert, with no window and no bounds. Otherwise
// the window's procedure holds `this`, so the widget must keep its address; the session keeps it
// behind a unique_ptr for that. A press goes to the dialog as a command with the control's id.
oDlgWidget::oDlgWidget(platform::Dialog& dialog, int id, Painter painter)
    : window_(dialog.drawing(id)), painter_(std::move(painter)) {
  if (!window_) return;
  setBounds(ToBoxRect(window_->pixels().bounds()));
  window_->procedure = [this, &dialog, id](const platform::Event& event) {
    using enum platform::EventKind;
    if (event.kind == Paint) paint();
    if (event.kind != LeftDown && event.kind != LeftDouble) return;
    const Notify what = event.kind == LeftDown ? Notify::Clicked : Notify::DoubleClicked;
    dialog.deliver({Command, &dialog, id, static_cast<int>(what)});
  };
  invalidate();
}

void oDlgWidget::invalidate() {
  if (window_) window_->invalidate();
}

void oDlgWidget::paint() {
  const ScopedSet painting(gPainting, true);
  eraseRect(bounds);
  if (painter_) painter_(*this);
}

oDlgWidget& NewDlgWidget(int id, oDlgWidget::Painter painter) {
  return CurrentSession().add<oDlgWidget>(id, std::move(painter));
}

oListBox::oListBox(platform::Dialog& dialog, int id, int minimumItemHeight, Painter painter)
    : dialog_(dialog), id_(id), painter_(std::move(painter)) {
  const int textHeight = FontMetricsInto(oGuiFont(), scale).height;
  // The minimum counts only when it exceeds the text with its padding: a text height of 16 gives
  // 18, unless the minimum is larger.
  itemHeight_ = std::max(textHeight + 2 * kItemPadding, minimumItemHeight);
  setBounds({0, 0, dialog.controlBox(id).width(), itemHeight_});
}

void oListBox::setItemCount(int count) {
  // The selection is read before the items are replaced, because selectedItem() asks the control.
  // It survives if it still fits: item 4 is forgotten when the count becomes 3. Without a painter
  // the control gets no items, so drawItem never calls an empty function.
  current_ = selectedItem() < count ? selectedItem() : -1;
  dialog_.setDrawnItems(
      id_, painter_ ? count : 0, itemHeight_,
      [this](int index, auto state, auto& bitmap) { drawItem(index, state, bitmap); });
}

int oListBox::itemCount() const { return dialog_.itemCount(id_); }
void oListBox::invalidate() { dialog_.repaint(id_); }

int oListBox::selectedItem() const {
  // The mark in the control wins; current_ only answers while nothing is marked.
  const int marked = dialog_.selection(id_);
  return marked >= 0 ? marked : current_;
}

void oListBox::selectItem(int index) {
  // This must come before the mark is cleared. With item 3 marked, an index of -1 first saves 3 in
  // current_, so selectedItem() still answers 3 afterwards.
  current_ = index >= 0 ? index : selectedItem();
  dialog_.setSelection(id_, index);
}

void oListBox::drawItem(int index, platform::ItemState state, platform::Bitmap& bitmap) {
  // canvas() answers the item's bitmap only during this call, so the port can draw on a list box
  // only from within its painter.
  const ScopedSet target(item_, &bitmap);
  const ScopedSet paper(background,
                        oSystemColor(state.selected ? SysColor::Highlight : SysColor::Window));
  // Disabled goes before selected, so an item that is both has grey text on the highlight colour.
  const ScopedSet ink(foreground, oSystemColor(state.disabled   ? SysColor::GrayText
                                               : state.selected ? SysColor::HighlightText
                                                                : SysColor::WindowText));
  setArea(ToBoxRect(bitmap.bounds()));
  eraseRect(bounds);
  painter_(*this, index);
}

oListBox& NewDlgListBox(int id, int count, int current, int minimumItemHeight,
                        oListBox::Painter painter) {
  oListBox& list = CurrentSession().add<oListBox>(id, minimumItemHeight, std::move(painter));
  // The items must be there before one of them can be marked. A position past the end marks none.
  list.setItemCount(count);
  list.selectItem(current < count ? current : -1);
  return list;
}

FontId oGuiFont() { return FindFontForSpec({.face = "Arial", .size = 10}); }

void DrawBitmapResource(oNativePort& port, int picture, platform::Point units, int flags) {
  const PortColor paper = flags & PictureFlags::kOnBackground ? port.background : kPortWhite;
  const auto image = RenderResourceImage(picture, PixelKind::Screen, paper);
  if (!image) return;
  // Only the corner is in dialog units; the size is that of the rendered bitmap, in pixels.
  const BoxRect box =
      ToBoxRect(platform::Rect::at(DialogUnitsToPixels(units), image->bitmap().size()));
  port.drawPixMapAt(box.left, box.top, *image);
  if (flags & PictureFlags::kFramed) port.frameRect(box, 1, kPortBlack);
}

void oCopyTransparent(platform::Canvas& destination, const platform::Rect& to,
                      const platform::Bitmap& source, const platform::Rect& from,
                      platform::Rgb key) {
  const auto across = [&](int x) {
    return Stretched(x - from.left, from.width(), to.left, to.width());
  };
  const auto down = [&](int y) {
    return Stretched(y - from.top, from.height(), to.top, to.height());
  };
  for (int y = from.top; y < from.bottom; ++y) {
    for (int x = from.left; x < from.right; ++x) {
      // Copies each run of pixels without the key colour in one piece. In a row K A A K B, with K
      // the key, x stops at 3 and columns 1 to 2 are copied; the loop's own step then skips the K
      // at 3, and B follows as a second run. An empty source never enters the loops, so Stretched
      // does not divide by zero.
      const int start = x;
      while (x < from.right && source.pixel({x, y}) != key) ++x;
      if (x > start)
        destination.stretch({across(start), down(y), across(x), down(y + 1)}, source,
                            {start, y, x, y + 1});
    }
  }
}

void PaintPictureControl(oWidget& control, int picture) {
  const PortColor face = oSystemColor(SysColor::ButtonFace);
  control.fillRect(control.bounds, face);
  if (const auto image = RenderResourceImage(picture, PixelKind::Screen, face))
    control.drawPixMapAt(0, 0, *image);
}

void PaintArrowButton(oWidget& control) {
  constexpr int kReach = 4;
  const BoxPoint middle{control.width / 2, control.height / 2};
  const PortColor ink = oSystemColor(SysColor::ButtonText);
  // In a control of 16 by 24 pixels the middle is (8, 12) and the corners are (4, 10), (12, 10)
  // and (8, 14), so the arrow points down.
  BoxPoint arrow[] = {{middle.x - kReach, middle.y - kReach / 2},
                      {middle.x + kReach, middle.y - kReach / 2},
                      {middle.x, middle.y + kReach / 2}};
  control.fillRect(control.bounds, oSystemColor(SysColor::ButtonFace));
  control.frameRect(control.bounds, 1, oSystemColor(SysColor::ButtonShadow));
  control.fillPolygon(arrow, &ink);
}

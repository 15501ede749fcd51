/*
 * Offers an expression to other programs as a picture and follows the pointer until the drag ends.
 * StartDragDrop fills a new data object with the picture's renderings, and DoDragDrop hands its
 * offer to the desktop. Each question put to the drop source also updates the caller's point.
 */
#include "interchange/clipboard/drag.h"

#include "interchange/clipboard/clipboard_object.h"
#include "interchange/clipboard/desktop_formats.h"
#include "interchange/clipboard/picture_transfer.h"
#include "platform/windows/window.h"
#include "portable/ui/application.h"

namespace {

// The desktop itself watches for Esc and for the release, and shows its own cursors.
bool DoDragDrop(IDataObject& data, IDropSource& source) {
  const bool dropped = platform::DragOffer(OfferOf(data), [&](bool buttonDown) {
    return source.QueryContinueDrag(false, buttonDown ? uint32_t{MK_LBUTTON} : 0) !=
           DRAGDROP_S_CANCEL;
  });
  // Asked once more for its side effect alone, which stores where the pointer ended; the answer is
  // ignored.
  source.QueryContinueDrag(!dropped, 0);
  return dropped;
}

}  // namespace

HRESULT CQVDropSource::QueryContinueDrag(bool escapePressed, uint32_t keyState) {
  const platform::Point pointer = platform::PointerInDrag();
  const platform::Rect area = oMainFrame().documentArea();
  pointOut_ = {pointer.x - area.left, pointer.y - area.top};
  // The point is already stored by now, so a cancelled drag reports its end too.
  if (escapePressed) return DRAGDROP_S_CANCEL;
  return keyState & (MK_LBUTTON | MK_RBUTTON) ? S_OK : DRAGDROP_S_DROP;
}

bool StartDragDrop(eExpr& box, BoxPoint& point) {
  const Counted<IDataObject> data = NewClipboardObject();
  const Counted<IDropSource> source = new CQVDropSource(point);
  NewPictureOnEditorsGround(box)->addRenderings(*data, {});
  return DoDragDrop(*data, *source);
}

#include "interchange/pictures/install.h"

#include "boxes/box_calls.h"
#include "interchange/pictures/codec.h"
#include "interchange/pictures/expressions.h"
#include "portable/runtime/error.h"
#include "view/view_calls.h"

namespace {

// One line in the middle of the box.
void DrawErrorDetailText(oGraphPort& port, const BoxRect& box) {
  const FontId font = FontIndexForStyleLetter('d');
  const FontMetrics metrics = FontMetricsForSize(font, port.scale);
  port.drawString(gErrorDetail, font,
                  box.left + (box.width() - port.stringWidth(gErrorDetail, font)) / 2,
                  box.top + (box.height() + metrics.ascent - metrics.descent) / 2);
}

}  // namespace

void InstallPictures() {
  gScreenPictureDpi = gDisplayMetrics.physDpi * platform::PixelRatio();
  gErrorDetailDrawer = DrawErrorDetailText;
  gBoxCalls.readPictureRecords = [](oIStream& in) -> PicturePtr { return ReadPictureRecords(in); };
  gBoxCalls.pictureDpi = [] { return gPictureDpi; };
  gViewCalls.newPictureOfExpr = [](eExpr& box) {
    return NewWinUfoFromExpr(box, box, kPortWhite, true).release();
  };
}

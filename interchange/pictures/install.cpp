#include "interchange/pictures/install.h"

#include "boxes/box_calls.h"
#include "boxes/expr.h"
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

// The tail of a slanted f reaches out of its box, so a formula gets a little room on both sides.
ExprPtr WithMargins(const eExpr& box) {
  constexpr int kThinSpaces = 2;
  if (box.boxClass != BoxClass::Row) return box.clone();
  ExprPtr row = NewRowBox();
  const auto addMargin = [&] {
    for (int i = 0; i < kThinSpaces; ++i) row->append(NewPseudoBox(PseudoKind::ThinSpace));
  };
  addMargin();
  AppendToRow(*row, box.clone());
  addMargin();
  return row;
}

}  // namespace

void InstallPictures() {
  gScreenPictureDpi = gDisplayMetrics.physDpi * platform::PixelRatio();
  gErrorDetailDrawer = DrawErrorDetailText;
  gBoxCalls.readPictureRecords = [](oIStream& in) -> PicturePtr { return ReadPictureRecords(in); };
  gBoxCalls.pictureDpi = [] { return gPictureDpi; };
  gViewCalls.newPictureOfExpr = [](eExpr& box) {
    return NewWinUfoFromExpr(box, *WithMargins(box), kPortWhite, true).release();
  };
}

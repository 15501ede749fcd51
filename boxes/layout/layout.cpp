#include "boxes/layout/layout.h"

#include <cmath>

#include "boxes/box_calls.h"
#include "boxes/document.h"
#include "boxes/layout/arrangement.h"
#include "boxes/layout/characters.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/ports/port.h"

oMeasurePort* gExprMeasurePort = nullptr;

namespace {

ExprDrawOptions gDrawOptions;

void LayOutPicture(eUFO& box) {
  const PictureSize size = box.picture->sizeAt(box.setting.scale, box.setting.doubled);
  SetMeasures(box, size.width, size.baseline, size.height);
}

void LayOutRoot(eExpr& root, const oMeasurePort& port) {
  const ExprStyle base = ResolveStyle(gExprBaseStyle, StyleOf(StandardStyle::Default));
  LayOutBox(root,
            {.scale = port.scale,
             .base = PackStyle(base),
             .doubled = gDrawOptions.doubleSize,
             .ownSymbolFont = gUseOwnSymbolFont},
            port);
}

const oMeasurePort& MeasurePort() {
  return gExprMeasurePort ? *gExprMeasurePort : ScreenMeasurePort();
}

}  // namespace

void LayOutBox(eExpr& box, const LayoutSetting& setting, const oMeasurePort& port) {
  if (box.laidOut && box.setting == setting) return;
  box.setting = setting;
  box.size = EmOfPoints(UnpackStyle(setting.base).size, setting);
  box.shapes.clear();
  switch (box.boxClass) {
    case BoxClass::Word:
    case BoxClass::Asian:
    case BoxClass::Pseudo: LayOutCharacters(static_cast<eChar&>(box), port); break;
    case BoxClass::Picture: LayOutPicture(static_cast<eUFO&>(box)); break;
    case BoxClass::Row: LayOutRow(box, port); break;
    case BoxClass::Paragraph: LayOutParagraph(static_cast<eDxString&>(box), port); break;
    default: LayOutTemplate(box, port); break;
  }
  box.laidOut = true;
}

void SetExprDrawOptions(const ExprDrawOptions& options) { gDrawOptions = options; }
ExprDrawOptions GetExprDrawOptions() { return gDrawOptions; }

void LayoutExpr(eExpr& box) {
  if (!box.laidOut || box.setting.scale != MeasurePort().scale) LayOutRoot(box, MeasurePort());
}

void RelayoutExpr(eExpr& box, oMeasurePort& port) {
  InvalidateExprTree(box);
  LayOutRoot(box, port);
}

void LayoutComment(ExprPtr& text, oMeasurePort& port, int width, const ExprStyle* style) {
  eMatrix& document = MakeDocument(text);
  if (std::exchange(document.wrap, width) != width) document.touch();
  const ScopedSet base(gExprBaseStyle, style ? *style : StyleOf(StandardStyle::Default));
  LayOutRoot(document, port);
}

void RefreshLayout(eExpr& root) {
  if (root.setting.scale == 0) return LayoutExpr(root);
  LayOutBox(root, LayoutSetting(root.setting), oMeasurePort(root.setting.scale));
}

int UnitsInPoints(int points, int scale) {
  return static_cast<int>(std::int64_t{Bounded(points)} * scale / kPointScale);
}

void eExpr::rescale() {
  if (setting.scale == 0) return;
  const double factor = 2. * gBoxCalls.pictureDpi() / (9 * setting.scale);
  const auto scale = [factor](auto&... values) {
    ((values = static_cast<int>(std::lround(values * factor))), ...);
  };
  const auto scaleBox = [&](BoxRect& r) {
    scale(r.left, r.top, r.right, r.bottom, r.ascent, r.descent);
  };
  ForEachBox(*this, [&](eExpr& each) {
    scale(each.at.x, each.at.y, each.size);
    scaleBox(each.box);
    for (PlacedShape& shape : each.shapes) scaleBox(shape.box);
    if (auto* mark = BoxAs<eMark>(&each)) scaleBox(mark->markBox);
    if (auto* paragraph = BoxAs<eDxString>(&each))
      for (eDxString::Line& line : paragraph->lines) scale(line.left, line.top, line.bottom);
    each.setting.scale = ScaleOfResolution(gBoxCalls.pictureDpi());
  });
}

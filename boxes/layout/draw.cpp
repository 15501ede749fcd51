#include "boxes/layout/draw.h"

#include "boxes/layout/characters.h"
#include "boxes/layout/layout.h"
#include "boxes/layout/marks.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/ports/port.h"

bool gDrawingForExport = false;
bool gPaletteDrawing = false;

namespace {

class BoxPainter {
 public:
  BoxPainter(oGraphPort& port, bool showInvisibles, bool isPage)
      : port_(port),
        shown_(port.clip),
        isPage_(isPage),
        showAids_(!gDrawingForExport && !port.postScript),
        showInvisibles_(showAids_ && showInvisibles) {}

  void draw(const eExpr& box, BoxPoint origin) const {
    if (!mayShow(box, origin)) return;
    drawOwn(box, origin);
    for (int i = 0; i < box.childCount(); ++i) {
      const eExpr& child = *box.child(i);
      draw(child, {origin.x + child.at.x, origin.y + child.at.y});
    }
  }

 private:
  // Ink may pass a box a little, and a word too long for its paragraph a lot.
  bool mayShow(const eExpr& box, BoxPoint origin) const {
    BoxRect area{origin.x, origin.y, origin.x + box.width(), origin.y + box.height()};
    InsetBoxRect(area, -box.size, isPage_ ? 0 : -box.size);
    if (box.isDxString() || box.boxClass == BoxClass::Document) area.right = shown_.right;
    return BoxRectsMeet(area, shown_);
  }

  void drawOwn(const eExpr& box, BoxPoint origin) const {
    switch (box.boxClass) {
      case BoxClass::Word:
      case BoxClass::Asian:
      case BoxClass::Pseudo:
        return DrawCharacters(static_cast<const eChar&>(box), port_, origin, showInvisibles_);
      case BoxClass::Picture:
        return static_cast<const eUFO&>(box).picture->draw(port_, origin.x, origin.y);
      case BoxClass::Row:
        if (showAids_ && box.childCount() == 0 && box.width() > 0) drawSquare(box, origin);
        return;
      case BoxClass::Paragraph:
        if (showInvisibles_) drawParagraphEnd(static_cast<const eDxString&>(box), origin);
        return;
      case BoxClass::Mark: {
        BoxRect place = static_cast<const eMark&>(box).markBox;
        OffsetBoxRect(place, origin.x, origin.y);
        return DrawMark(port_, box.variant, place, box.size, port_.foreground);
      }
      default: return DrawShapesOf(box, port_, origin, port_.foreground);
    }
  }

  void drawSquare(const eExpr& slot, BoxPoint origin) const {
    const int rule = RuleThickness(slot.size), high = slot.size / 2;
    const int top = origin.y + slot.box.ascent - high / 2;
    const BoxRect square{origin.x + rule, top, origin.x + slot.width() - rule, top + high};
    if (gPaletteDrawing)
      port_.fillRect(square, port_.foreground);
    else
      port_.frameRect(square, rule, port_.foreground);
  }

  void drawParagraphEnd(const eDxString& paragraph, BoxPoint origin) const {
    const eExpr* last = paragraph.child(paragraph.childCount() - 1);
    const int rule = RuleThickness(paragraph.size), side = paragraph.size / 3;
    const int x = origin.x + rule + (last ? last->at.x + last->width() : paragraph.lines[0].left);
    const int y = origin.y + (last ? last->at.y + last->up() : paragraph.up());
    port_.fillRect({x, y - rule, x + side, y}, kInvisiblesGrey);
    port_.fillRect({x + side - rule, y - side, x + side, y}, kInvisiblesGrey);
  }

  oGraphPort& port_;
  BoxRect shown_;
  bool isPage_;
  bool showAids_;
  bool showInvisibles_;
};

}  // namespace

void DrawShapesOf(const eExpr& box, oGraphPort& port, BoxPoint origin, const PortColor& colour) {
  for (auto [shape, place] : box.shapes) {
    OffsetBoxRect(place, origin.x, origin.y);
    DrawShape(port, shape, place, box.size, colour);
  }
}

void DrawExprAt(eExpr& box, oGraphPort& port, bool showInvisibles, int x, int y, bool isPage) {
  if (!box.laidOut && box.setting.scale == port.scale) RefreshLayout(box);
  if (!box.laidOut) RelayoutExpr(box, port);
  const BoxPainter painter(port, showInvisibles || GetExprDrawOptions().showInvisibles, isPage);
  BoxRect reach = port.clip;
  if (isPage) InsetBoxRect(reach, 0, -box.size);
  const ScopedSet clip(port.clip, reach);
  painter.draw(box, {x, y});
}

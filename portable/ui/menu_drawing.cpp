#include <algorithm>
#include <optional>
#include <vector>

#include "platform/windows/window.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/sketch.h"

namespace {

using platform::Menu;
using platform::MenuItem;

constexpr int kItemHeight = 22;
constexpr int kItemMargin = 5;

// A tab parts the item's name from that of its key.
std::pair<std::string, std::string> PartsOf(const MenuItem& item) {
  const std::string text = oWithoutMnemonics(item.text);
  const std::size_t tab = text.find('\t');
  return {text.substr(0, tab), tab == text.npos ? "" : text.substr(tab + 1)};
}

// The arrows of nested menus get a column of their own.
int RightMargin(const Menu& menu) {
  const bool hasPopups =
      std::ranges::any_of(menu.items, [](const MenuItem& item) { return item.popup != nullptr; });
  return hasPopups ? kItemHeight : kItemMargin;
}

void DrawLines(oGraphPort& port, std::span<const BoxPoint> points, const PortColor& color,
               int lineWidth = 1) {
  port.beginLine(lineWidth, color);
  port.moveTo(points.front().x, points.front().y);
  for (const BoxPoint& point : points.subspan(1)) port.lineTo(point.x, point.y);
  port.endLine();
}

void DrawTick(oGraphPort& port) {
  constexpr int kStroke = 2;
  constexpr BoxPoint kTick[] = {{6, 10}, {9, 13}, {15, 7}};
  DrawLines(port, kTick, port.foreground, kStroke);
}

void DrawPopupArrow(oGraphPort& port) {
  constexpr int kReach = 4;
  const BoxPoint tip{port.bounds.right - kItemHeight / 3, kItemHeight / 2};
  BoxPoint corners[] = {tip, {tip.x - kReach, tip.y - kReach}, {tip.x - kReach, tip.y + kReach}};
  port.fillPolygon(corners, &port.foreground);
}

// Each corner is a cubic segment with both control points in the corner; each side has its own ends
// for control points.
void FillRounded(oGraphPort& port, const BoxRect& box, int radius, const PortColor& color) {
  const int l = box.left * kOutlineUnit, t = box.top * kOutlineUnit;
  const int r = box.right * kOutlineUnit, b = box.bottom * kOutlineUnit;
  const int reach = radius * kOutlineUnit;
  const BoxPoint corners[][3] = {{{r - reach, t}, {r, t}, {r, t + reach}},
                                 {{r, b - reach}, {r, b}, {r - reach, b}},
                                 {{l + reach, b}, {l, b}, {l, b - reach}},
                                 {{l, t + reach}, {l, t}, {l + reach, t}}};
  std::vector<BoxPoint> path{{l + reach, t}};
  for (const auto& [from, corner, to] : corners)
    path.insert(path.end(), {path.back(), from, from, corner, corner, to});
  port.fillOutline(path, color);
}

void DrawButtonFace(oGraphPort& port, BoxRect box) {
  const int unit = port.unitsPerPoint;
  const int hairline = std::max(1, unit / 2);
  const int radius = 5 * unit;
  InsetBoxRect(box, unit, unit);
  FillRounded(port, box, radius, sketch::kBorder);
  InsetBoxRect(box, hairline, hairline);
  FillRounded(port, box, radius - hairline, sketch::kTint);
}

// Of a popup button, in points: from its edges to its text.
constexpr int kButtonSide = 5;
constexpr int kButtonTop = 3;

}  // namespace

const platform::MenuPainter kOwnerDrawnMenu{MeasureMenuItem, DrawMenuItem};

platform::Size MeasureMenuItem(const Menu& menu, const MenuItem& item) {
  const auto [name, key] = PartsOf(item);
  const oMeasurePort& port = ScreenMeasurePort();
  const int keyWidth = key.empty() ? 0 : kItemHeight + port.stringWidth(key, oGuiFont());
  return {
      kItemHeight + port.stringWidth(name, oGuiFont()) + keyWidth + kItemMargin + RightMargin(menu),
      kItemHeight};
}

void DrawMenuItem(const Menu& menu, const MenuItem& item, bool selected, platform::Bitmap& bitmap) {
  oCanvasPort port(bitmap.canvas(), ToBoxRect(bitmap.bounds()));
  port.background = oSystemColor(selected ? SysColor::Highlight : SysColor::Menu);
  port.foreground = oSystemColor(!item.enabled ? SysColor::GrayText
                                 : selected    ? SysColor::HighlightText
                                               : SysColor::MenuText);
  port.eraseRect(port.bounds);
  if (item.checked) DrawTick(port);
  if (item.popup) DrawPopupArrow(port);

  const FontId font = oGuiFont();
  const FontMetrics metrics = FontMetricsInto(font, port.scale);
  const int baseline = (kItemHeight - metrics.height) / 2 + metrics.ascent;
  const auto [name, key] = PartsOf(item);
  port.drawString(name, font, kItemHeight, baseline);
  port.drawString(key, font, port.bounds.right - RightMargin(menu) - port.stringWidth(key, font),
                  baseline);
}

void SizeMenuButton(MenuButton& button, oMeasurePort& port, int font) {
  const int unit = port.unitsPerPoint;
  const FontMetrics metrics = FontMetricsInto(font, port.scale);
  const int textWidth = port.stringWidth(oGetMenuItemText(button.code), font);
  const int textHeight = metrics.ascent + metrics.descent;

  BoxRect& box = button.box;
  box.right = box.left + textWidth + 2 * (kButtonSide * unit + 1);
  box.bottom = box.top + textHeight + 2 * kButtonTop * unit;
  box.descent = metrics.ascent + kButtonTop * unit;
  box.ascent = box.descent - textHeight / 4 + unit;
}

void DrawMenuButton(const MenuButton& button, oGraphPort& port, int font, int dx, int dy) {
  BoxRect box = button.box;
  OffsetBoxRect(box, dx, dy);
  DrawButtonFace(port, box);
  port.drawString(oGetMenuItemText(button.code), font,
                  box.left + kButtonSide * port.unitsPerPoint + 1, box.top + box.descent);
}

MenuChoice TrackMenuButton(MenuButton& button, BoxPoint point, oWidget& widget, int dx, int dy) {
  constexpr int kSlackAbove = 3;
  BoxRect box = button.box;
  OffsetBoxRect(box, dx, dy);
  box.top -= kSlackAbove;
  Menu* menu = oLoadPopupMenu(button.menu);
  const platform::Window* native = widget.nativeWindow();
  if (!menu || !native || !BoxRectContainsPoint(box, point)) return MenuChoice::None;

  std::optional<ScopedSet<bool>> marked;
  if (MenuItem* current = menu->findItem(button.code)) marked.emplace(current->checked, true);
  const ModalScope modal;
  const int code =
      platform::RunPopupMenu(*menu, native->toScreen(widget.toDevice(box.left, box.top)));
  if (code == 0) return MenuChoice::None;
  if (code == button.code && button.value != kMenuOtherValue) return MenuChoice::Same;
  button.code = code;
  button.value = MenuValueOfCode(button.menu, code);
  return MenuChoice::Changed;
}

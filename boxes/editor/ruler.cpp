// The strip above the edited comment that sets its width, tab stops and centring.
#include <algorithm>
#include <array>

#include "boxes/document.h"
#include "boxes/editor/edit_session.h"
#include "boxes/layout/characters.h"
#include "boxes/layout/layout.h"
#include "portable/ui/ports/port.h"

namespace {

using Align = ParagraphSettings::Align;

constexpr int kTabGrid = 9;
constexpr int kNarrowest = 36, kWidest = 2000;
constexpr int kGripPoints = 6;
constexpr PortColor kStripColour{236, 238, 242};
constexpr PortColor kRulerInk{70, 76, 88};

// The parts of the strip, for a document whose top left corner is at (x, y).
struct Ruler {
  explicit Ruler(eMatrix& document, int x = 0, int y = 0) {
    RefreshLayout(document);
    scale = document.setting.scale;
    const int high = PointsToUnits(kExprRulerPoints, scale);
    strip = {x, y - high, x + std::max(document.width(), units(kNarrowest)), y};
    square = {x, strip.top, x + high, y};
    grip = {strip.right - units(kGripPoints), strip.top, strip.right, y};
  }

  int units(int points) const { return UnitsInPoints(points, scale); }
  int points(int x) const { return (x * kPointScale + scale / 2) / scale; }

  int scale;
  BoxRect strip, square, grip;
};

EditSession* SessionWithRuler() {
  return GetExprDrawOptions().rulerMode ? CurrentEditSession() : nullptr;
}

ParagraphSettings ShownSettings(const EditSession& session) {
  return SettingsOfParagraph(ParagraphOf(*session.start().row));
}

void ChangeSettings(EditSession& session, const std::function<void(ParagraphSettings&)>& edit) {
  session.change(EditSession::Step::Other, [&] {
    for (const ExprRange& range : session.ranges()) {
      eExpr& paragraph = ParagraphOf(*range.box);
      ParagraphSettings settings = SettingsOfParagraph(paragraph);
      edit(settings);
      SetParagraphSettings(paragraph, settings);
    }
  });
}

void ToggleAlignment(EditSession& session) {
  const Align align = ShownSettings(session).align == Align::Left ? Align::Centre : Align::Left;
  ChangeSettings(session, [&](ParagraphSettings& settings) { settings.align = align; });
}

void ToggleTab(EditSession& session, int points) {
  const int tab = std::min((points + kTabGrid / 2) / kTabGrid * kTabGrid, kMaxTabPlace);
  const bool remove = std::ranges::binary_search(ShownSettings(session).tabs, tab);
  ChangeSettings(session, [&](ParagraphSettings& settings) {
    std::vector<int>& tabs = settings.tabs;
    std::erase(tabs, tab);
    if (!remove && tabs.size() < kMaxTabStops)
      tabs.insert(std::ranges::upper_bound(tabs, tab), tab);
  });
}

// Three lines of text in small.
void DrawAlignment(oGraphPort& port, const BoxRect& square, Align align, int rule) {
  const int step = square.height() / 5, wide = square.width() - 2 * step;
  port.fillRect(square, kPortWhite);
  port.frameRect(square, rule, kInvisiblesGrey);
  for (int i = 0; i < 3; ++i) {
    const int length = i == 1 ? wide - 2 * (wide / 4) : wide;
    const int left = square.left + step + (align == Align::Centre ? (wide - length) / 2 : 0);
    const int top = square.top + square.height() / 2 + (i - 1) * step - rule;
    port.fillRect({left, top, left + length, top + rule}, kRulerInk);
  }
}

}  // namespace

void DrawExprRuler(oGraphPort& port, int x, int y) {
  const EditSession* session = SessionWithRuler();
  if (!session) return;
  const Ruler ruler(*session->document, x, y);
  const ParagraphSettings settings = ShownSettings(*session);
  const int rule = port.unitsPerPoint, third = ruler.strip.height() / 3;

  port.fillRect(ruler.strip, kStripColour);
  port.frameRect(ruler.strip, rule, kInvisiblesGrey);
  for (int tick = kDefaultTabSpacing; x + ruler.units(tick) < ruler.grip.left;
       tick += kDefaultTabSpacing) {
    const int at = x + ruler.units(tick);
    port.fillRect({at, ruler.strip.top + rule, at + rule, ruler.strip.top + third}, kRulerInk);
  }
  for (const int tab : settings.tabs) {
    const int at = x + ruler.units(tab);
    std::array<BoxPoint, 3> triangle{
        {{at - third, y - rule - third}, {at + third, y - rule - third}, {at, y - rule}}};
    if (at + third < ruler.strip.right) port.fillPolygon(triangle, &kRulerInk);
  }
  DrawAlignment(port, ruler.square, settings.align, rule);
  port.fillRect(ruler.grip, kRulerInk);
}

bool ExprRulerMouse(int x, int y, bool pressed) {
  EditSession* session = SessionWithRuler();
  if (!session) return false;
  const Ruler ruler(*session->document);
  std::optional<int>& grip = session->gripOffset;
  if (!pressed) {
    if (grip) session->host->setWidth(std::clamp(ruler.points(x + *grip), kNarrowest, kWidest));
    return grip.has_value();
  }
  grip.reset();
  if (BoxRectContainsPoint(ruler.grip, {x, y})) grip = ruler.strip.right - x;
  if (!BoxRectContainsPoint(ruler.strip, {x, y})) return false;
  if (BoxRectContainsPoint(ruler.square, {x, y}))
    ToggleAlignment(*session);
  else if (!grip)
    ToggleTab(*session, ruler.points(x));
  return true;
}

// The pictures of the tours that solve by dragging: selected, under way, and about to be dropped.
#include <algorithm>

#include "commands/solving/term_drag.h"
#include "examples/drivers.h"
#include "examples/scene.h"
#include "portable/ui/ports/pixmap.h"

namespace {

// The order counts, since the value is multiplied by kIdStep to give the number of the picture.
enum class Moment { Selected, UnderWay, Dropping };

// The hand holds the first selected part. A whole statement as the target stands for its icon.
struct Drag {
  // The picture for Selected; the other two follow at 32 and 64. The first drag takes 21040, 21072
  // and 21104, and the next one starts at 21136, so no numbers clash.
  int firstId;
  platform::Size size;
  std::string_view statements;
  // Paths into the statements, with a blank between them when several parts are selected.
  std::string_view selection;
  std::string_view target;
};

constexpr int kIdStep = 32;
constexpr Drag kDrags[] = {
    {21040, {100, 40}, "A: 3*x + 5 = 9", "0.0.1", "0.1"},
    {21136, {100, 40}, "C: 3*x = 4", "0.0.0", "0.1"},
    {21232, {126, 46}, "A: x^2 - 5*x + 3 = 0", "0.0.0.0 0.0.1.0.1", "*"},
    {21328, {114, 46}, "A: log_x(4) = 16", "0.0.0.1", "*"},
    {21424, {114, 62}, "A: log_x(4) = 16\n  C: 4 = x^16", "2:0.1.0", "2:*"},
};

int MiddleX(const BoxRect& box) { return (box.left + box.right) / 2; }
int MiddleY(const BoxRect& box) { return (box.top + box.bottom) / 2; }

// The box comes by value, so growing it by one pixel on each side leaves the caller's box as it
// was.
void Frame(oGraphPort& port, BoxRect box, const PortColor& colour) {
  InsetBoxRect(box, -1, -1);
  port.frameRect(box, 1, colour);
}

void DrawDrag(const Drag& drag, Moment moment, oGraphPort& port) {
  constexpr int kIconSide = 12, kSag = 7, kFingerInside = 3;
  // The view draws the statements and the selection as it is built; the outline and the hand go on
  // top. The room below leaves space for an outline that sags.
  const SceneView view(
      port, {.statements = drag.statements, .selection = drag.selection, .roomBelow = 2 * kSag});
  // With a single path there is no blank to find, and substr then takes the whole string.
  BoxRect held = view.boxOf(drag.selection.substr(0, drag.selection.find(' ')));
  BoxRect target = view.boxOf(drag.target);
  if (drag.target.ends_with('*')) target.right = target.left + kIconSide;

  const BoxPoint way{MiddleX(target) - MiddleX(held), MiddleY(target) - MiddleY(held)};
  if (moment == Moment::UnderWay) {
    // Half the way from middle to middle, and 7 pixels lower: for a way of (40, 0) the outline
    // moves by (20, 7).
    OffsetBoxRect(held, way.x / 2, way.y / 2 + kSag);
    Frame(port, held, kDragOutlineColour);
  } else if (moment == Moment::Dropping) {
    // The assignment also moves `held`, so the hand below is drawn at the target. For Selected
    // neither branch runs and the hand stays at the part itself.
    Frame(port, held = target, kProgramBlue);
  }
  DrawHand(port, {MiddleX(held), held.bottom - kFingerInside});
}

}  // namespace

void RegisterDragPictures() {
  using enum Moment;
  for (const Drag& drag : kDrags)
    for (const Moment moment : {Selected, UnderWay, Dropping})
      RegisterResourceImage(drag.firstId + kIdStep * int(moment),
                            {drag.size, std::bind_front(DrawDrag, drag, moment)});
}

/*
 * Draws small pictures of notebook statements from a line or two of text. PictureTheory parses the
 * lines into a theory, and SceneView finds the largest size at which it fits, centres it, and
 * draws it with its selection, caret and hand, all in the constructor. Afterwards the view can
 * still be asked for the box of any part, so that a caller can draw on top. Parts are named by
 * paths, which partAt follows through the tree.
 */
#include "examples/scene.h"

#include <algorithm>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/payload.h"
#include "engine/terms/term_text.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/sketch.h"
#include "view/cells.h"
#include "view/highlight.h"
#include "view/layout/term_layout.h"
#include "view/layout/typed_brackets.h"

namespace {

// Sizes are tried from the largest down, one point at a time.
constexpr int kLargestPoints = 12, kSmallestPoints = 6;
constexpr platform::Size kMargin{3, 1};
// How far the hand hangs below what it points at.
constexpr int kHandRoom = 12;

// An empty text gives no pieces at all, and a separator at the very end adds no empty piece.
std::vector<std::string> Split(std::string_view text, char between) {
  std::vector<std::string> pieces;
  std::istringstream stream{std::string(text)};
  for (std::string piece; std::getline(stream, piece, between);) pieces.push_back(piece);
  return pieces;
}

// A line is made of blanks for the level, a label and the formula. "  C: 4 = x^16" has two blanks
// and so level 1, becomes a conclusion, and has 4 = x^16 parsed. The line must hold something
// besides blanks.
void AppendStatement(Term theory, std::string_view line) {
  const std::size_t blanks = line.find_first_not_of(' ');
  line.remove_prefix(blanks);
  const Term formula = ParseTermText(line.substr(line.find(' ') + 1)).term;
  if (!formula) throw std::invalid_argument("bad statement in a scene: " + std::string(line));
  const Term statement = NewAssumption(formula);
  // The index just behind the last statement, so the lines keep their order.
  InsertTermChild(theory, FirstBodyStatementIndex(theory) + int(BodyStatements(theory).size()),
                  statement);
  Node(statement).level = blanks / 2;
  if (line.starts_with("C:")) SetKind(statement, Kind::Conclusion);
  SetWorkingBit(statement, line.starts_with("W:"));
}

}  // namespace

OwnedTerm PictureTheory(std::initializer_list<std::string_view> statements) {
  OwnedTerm theory(NewMainTheory());
  for (const std::string_view lines : statements)
    for (const std::string& line : Split(lines, '\n')) AppendStatement(theory, line);
  return theory;
}

SceneView::SceneView(oGraphPort& port, const Scene& scene)
    : SceneView(port, scene, PictureTheory({scene.statements})) {}

SceneView::SceneView(oGraphPort& port, const Scene& scene, OwnedTerm theory)
    : theory_(std::move(theory)) {
  const std::vector<std::string> paths = Split(scene.selection, ' ');
  // Needed before the first layout and held until the constructor ends, so that measuring and
  // drawing see the same brackets.
  const auto brackets = ShowBracketsAround(paths.empty() ? nullptr : partAt(paths.front()));
  const platform::Size room{
      port.width, port.height - scene.roomAbove - scene.roomBelow - (scene.hand ? kHandRoom : 0)};
  const auto fitsAt = [&](int points) {
    // The trial style lasts only as long as this scope, and its layout is overwritten by the next
    // one.
    const DrawScope scope = UsePaletteStyles(port, points);
    const BoxRect extent = layOut();
    return extent.width() + 2 * kMargin.width <= room.width &&
           extent.height() + 2 * kMargin.height <= room.height;
  };
  // The smallest size is taken without a trial, so a scene that is too large even then is still
  // drawn.
  int points = kLargestPoints;
  while (points > kSmallestPoints && !fitsAt(points)) --points;

  const DrawScope scope = UsePaletteStyles(port, points);
  // Laid out again at the chosen size: when the loop ends at 6, the last trial was made at 7.
  const BoxRect extent = layOut();
  // Centres the statements and not the theory's own box. With a room of 100 and an extent of 60
  // that starts at 4, the shift is 20 - 4 = 16.
  OffsetBoxRect(Node(theory_).box, (room.width - extent.width()) / 2 - extent.left,
                scene.roomAbove + (room.height - extent.height()) / 2 - extent.top);
  // Filled before the terms are drawn, or the colour would cover them. A caret takes the place of
  // this highlight.
  if (!scene.caret)
    for (const std::string& path : paths) port.fillRect(boxOf(path), kSelectionColour);
  gTermClipBox = port.bounds;
  DrawTerm(theory_);

  if (paths.empty()) return;
  const BoxRect first = boxOf(paths.front());
  if (scene.caret)
    port.fillRect({first.right, first.top, first.right + 1, first.bottom}, kPortBlack);
  // The hand reaches 16.5 below its tip, and the tip is 5 above the lower edge, which leaves 11.5
  // to fit into kHandRoom.
  if (scene.hand) DrawHand(port, {(first.left + first.right) / 2, first.bottom - 5});
}

// Raises when the part has no box.
BoxRect SceneView::boxOf(std::string_view path) const { return PlacedBox(partAt(path)).value(); }

// In "2:0.1.0" the 2 is the second statement, counted from 1; the steps after it count children
// from 0. Without a colon the first statement is meant, and "*" stands for the statement itself.
Term SceneView::partAt(std::string_view path) const {
  const std::vector<std::string> halves = Split(path, ':');
  Term part = BodyStatements(theory_)[halves.size() > 1 ? std::stoi(halves.front()) - 1 : 0];
  if (halves.back() == "*") return part;
  for (const std::string& step : Split(halves.back(), '.')) {
    if (std::stoi(step) >= std::ssize(Children(part)))
      throw std::invalid_argument("bad path in a scene: " + std::string(path));
    part = Children(part)[std::stoi(step)];
  }
  return part;
}

// Answers the extent of the statements, without the margin that a theory keeps around them.
BoxRect SceneView::layOut() const {
  // The term may still carry the layout of another size, which must not be used again.
  ClearTermLayouts(theory_);
  LayoutTermNode(theory_);
  // Starts from a real box, so the theory needs at least one statement.
  BoxRect extent = *PlacedBox(BodyStatements(theory_).front());
  for (const Term statement : BodyStatements(theory_))
    UnionBoxRect(extent, extent, *PlacedBox(statement));
  return extent;
}

void RegisterScene(int id, platform::Size size, const Scene& scene) {
  // The scene is copied into the lambda, but its texts are only views, so they must live as long
  // as the registration.
  RegisterResourceImage(id, {size, [scene](oGraphPort& port) { SceneView(port, scene); }});
}

void DrawHand(oGraphPort& port, BoxPoint tip) {
  using namespace sketch;
  Sketch s(port, tip);
  // All points are measured from the fingertip at (0, 0), with y growing downwards.
  s.shape({{-1.5, 1},
           {0, 0},
           {1.5, 1},
           {1.5, 5},
           {4, 5.3},
           {6.5, 6},
           {8.5, 7.3},
           {8.5, 12},
           {7, 16.5},
           {0, 16.5},
           {-4.7, 10},
           {-4.3, 8.3},
           {-3, 8.3},
           {-1.5, 10}},
          kText, kPaper, kRule);
  for (const double x : {1.5, 4.0, 6.3}) s.rule({{x, 6}, {x, 9}}, kText);
}

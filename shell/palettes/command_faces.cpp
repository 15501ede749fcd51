// Statements show the notebook's own icons, a little larger. In the faces of computations the
// accent is what the command does or gives, and pale blue is what is selected.
#include "shell/palettes/cell_table.h"
#include "shell/palettes/face_art.h"

namespace {

using namespace sketch;

// ---- Statements

void Assumption(Sketch& s) { s.box({6.5, 6.5}, {18.5, 18.5}, kInk, kTint, 0); }
// Strokes run through the middle of pixels, hence the halves in the coordinates here; bars are
// given by their corner and size and use whole numbers.
void Declaration(Sketch& s) { s.shape({{kMid, 5.5}, {19.5, kMid}, {kMid, 19.5}, {5.5, kMid}}); }
void CaseTheory(Sketch& s) { s.oval({kMid, kMid}, 6.2, 6.2, kInk, kTint, kSlanted); }

// One outline for bubble and tail: the bottom edge is interrupted between 12.5 and 8.5 to run down
// to the tip at 19.5.
void Comment(Sketch& s) {
  s.shape(
      {{5.5, 6.5}, {19.5, 6.5}, {19.5, 15.5}, {kMid, 15.5}, {8.5, 19.5}, {8.5, 15.5}, {5.5, 15.5}});
}

// The dot goes on after the square, whose fill would hide it.
void Working(Sketch& s) {
  Assumption(s);
  s.dots({{kMid, kMid}}, kWorking, 2.7);
}

void Independence(Sketch& s) {
  s.rule({{5.5, 18.5}, {19.5, 18.5}});
  for (const double x : {10.5, 14.5}) s.rule({{x, 6.5}, {x, 18.5}});
}

// Both colours are parameters because the same arrow stands for a new rule and, in accent and
// selection colour, for Transform.
void RuleArrow(Sketch& s, const PortColor& edge, const PortColor& inside) {
  s.shape({{5.5, 9.5}, {kMid, 9.5}, {kMid, 6}, {19.5, kMid}, {kMid, 19}, {kMid, 15.5}, {5.5, 15.5}},
          edge, inside);
}

// Fills come first and lines last. The frame has no inside colour, as that would wipe out the
// header. The bars are 13 wide from 6, which fills exactly the pixels between the frame's edges at
// 5.5 and 19.5.
void Table(Sketch& s) {
  s.bar(6, 7, 13, 3, kTint);
  s.bar(6, 14, 13, 1, kFaint);
  s.box({5.5, 6.5}, {19.5, 18.5}, kInk, kNone);
  s.bar(6, 10, 13, 1, kInk);
  s.bar(10, 7, 1, 11, kInk);
}

// The shackle's legs end at 11.5, the top edge of the body, which is drawn afterwards and covers
// their ends.
void Padlock(Sketch& s) {
  s.rule(Spots{{9.5, 11.5}} + Arc({kMid, 8.5}, 3, 3, 180, 0) + Spots{{15.5, 11.5}});
  s.box({7.5, 11.5}, {17.5, 19.5});
  s.bar(12, 14, 1, 3, kInk);
}

void Info(Sketch& s) {
  s.oval({kMid, kMid}, 7.1, 7.1, kInk, kTint, kSlanted);
  s.dots({{kMid, 9}}, kInk, 1);
  s.bar(12, 11, 1, 6, kInk);
}

void CommentStyles(Sketch& s) {
  s.set({{u"A", Type::Bold, 13}, Letter(u"a", 13, 0, -.4)}, kMid, 15);
  s.bar(5, 17, 12, 2, kAccent);
}

// ---- Computing

void Selected(Sketch& s, Spot topLeft, Spot bottomRight) {
  // A filled patch without an edge. Callers draw it first so that letters and arrows lie on top.
  s.box(topLeft, bottomRight, kNone, kSelectionColour);
}

// Serves as the result of Simplify and as the face of the auto-simplify switch, which need
// different colours and baselines.
void Doubled(Sketch& s, const PortColor& colour, double baseline) {
  s.set({In(colour, Upright(u"2", 13)), In(colour, Letter(u"x", 13, 0, -.4))}, kMid, baseline);
}

void Calculator(Sketch& s) {
  s.box({6.5, 4.5}, {18.5, 20.5}, kInk, kPaper, 1.5);
  s.bar(9, 7, 7, 3, kAccent);
  for (const double y : {12.5, 15.1, 17.7}) s.dots({{9.5, y}, {kMid, y}, {15.5, y}}, kInk, .85);
}

// Shows x + x above and 2x, the result, below. The 7 before the second x makes room for the plus,
// whose two bars cross in pixel (12, 7).
void Simplify(Sketch& s) {
  s.set({In(kInk, Letter(u"x", 11)), In(kInk, Letter(u"x", 11, 0, 7))}, kMid, 10);
  s.bar(10, 7, 5, 1, kInk);
  s.bar(12, 5, 1, 5, kInk);
  Doubled(s, kAccent, 21);
}

void Expand(Sketch& s) {
  Parens(s, 7.5, 10, 9.5);
  // Both arrows start in the middle, so they point away from each other.
  for (const double end : {4, 21}) s.arrow({{kMid, 18.5}, {end, 18.5}});
}

void MiniExpand(Sketch& s) {
  Parens(s, 4.5, 7, 11);
  // The same arrows as for Expand but shorter, 5.5 pixels to a side instead of 8.5, with smaller
  // heads to match.
  for (const double end : {7, 18}) s.arrow({{kMid, 18.5}, {end, 18.5}}, kAccent, 3);
}

void Collect(Sketch& s) {
  Parens(s, 4.5, 10, 9.5);
  // The reverse of Expand: the arrows come from the sides, and their tips stop 1.4 pixels apart so
  // that they don't run together.
  s.arrow({{4.5, 18.5}, {11.8, 18.5}});
  s.arrow({{20.5, 18.5}, {13.2, 18.5}});
}

// The example is 6 = 2 · 3: branches lead from the 6 to its factors, and the 5 before the 3 leaves
// room for the dot.
void Factor(Sketch& s) {
  s.set({In(kInk, Upright(u"6", 11))}, kMid, 11);
  s.rule({{9.4, 10.6}, {7.8, 12.2}});
  s.rule({{15.6, 10.6}, {17.2, 12.2}});
  s.set({In(kAccent, Upright(u"2", 12)), In(kAccent, Upright(u"3", 12, 0, 5))}, kMid, 21);
  s.dots({{kMid, 17.5}}, kAccent, .9);
}

void Isolate(Sketch& s) {
  Selected(s, {4, 7}, {14, 18});
  s.set({Taken(14)}, 9, 16);
  for (const int y : {11, 14}) s.bar(15, y, 6, 1);
}

void Balance(Sketch& s) {
  s.rule({{kMid, 5.5}, {kMid, 19.5}});
  s.rule({{9.5, 19.5}, {15.5, 19.5}});
  s.rule({{7.5, 7.5}, {17.5, 7.5}});
  // 7.2 and 17.8 lie equally far from the middle, 12.5. The angles 180 to 360 give the lower half
  // of an oval, which makes the filled pan.
  for (const double x : {7.2, 17.8}) {
    s.rule({{x - 2.6, 14}, {x, 7.8}, {x + 2.6, 14}}, kFaint);
    s.fill(Arc({x, 14}, 3.3, 2.6, 180, 360), kAccent);
  }
}

void Clarify(Sketch& s) {
  s.bar(5, 6, 14, 1, kInk);
  s.bar(5, 10, 10, 1, kInk);
  s.bar(5, 14, 4, 1, kInk);
  s.line({{10.5, 16}, {13.5, 19}, {19.8, 11.5}}, kAccent, 1.6);
}

// A decimal becomes a fraction: .5 on the left, then 1 over 2 in the accent, since that is what
// the command gives.
void UnCalculate(Sketch& s) {
  s.set({In(kInk, Upright(u".5", 11))}, 7.4, 12);
  s.arrow({{5.5, 17.5}, {12, 17.5}}, kInk, 3);
  s.set({In(kAccent, Upright(u"1", 11))}, 17.5, 11);
  s.bar(15, 12, 5, 1, kAccent);
  s.set({In(kAccent, Upright(u"2", 11))}, 17.5, 21);
}

void Substitute(Sketch& s) {
  Selected(s, {12, 12}, {21, 21});
  s.set({Letter(u"x", 11)}, 16.5, 19);
  s.set({Taken(13, u"a")}, 7, 11);
  // The arc starts near its top, beside the letter, and ends at angle 0, at about (16.7, 12): the
  // head lands on the upper edge of the selected x.
  s.arrow(Arc({11.4, 12}, 5.3, 5.5, 85, 0), kAccent, 3.4);
}

void MoveOver(Sketch& s) {
  s.set({Letter(u"x", 12)}, 6.4, 20);
  for (const int y : {16, 18}) s.bar(11, y, 5, 1);
  // From 158 down to -14 degrees the arc passes over the equals sign, from the x on the left to
  // the other side.
  s.arrow(Arc({13, 13.5}, 6.6, 7.5, 158, -14));
}

void Commute(Sketch& s) {
  s.set({Letter(u"a", 12), Letter(u"b", 12, 0, 4)}, kMid, 21);
  // Both arcs start at the top, 90 degrees, and run down to opposite sides, so a head points at
  // each of the two letters.
  for (const int end : {10, 170}) s.arrow(Arc({kMid, 12}, 6.6, 6.5, 90, end), kAccent, 3.6);
}

void ByParts(Sketch& s) {
  s.glyph(u'∫', {3, 4}, 7, 17);
  s.set({Taken(11, u"u")}, 15.5, 10);
  s.set({Letter(u"d", 11), Letter(u"v", 11, 0, -.6)}, 15.4, 20);
}

// ---- Selecting

void SelectFirst(Sketch& s) {
  Selected(s, {4, 7}, {10, 18});
  s.bar(4, 7, 1, 11, kAccent);
  s.arrow({{20.5, kMid}, {11, kMid}});
}

void SelectNext(Sketch& s) {
  Selected(s, {15, 7}, {21, 18});
  s.arrow({{4.5, kMid}, {14, kMid}});
}

void SelectIn(Sketch& s) {
  Selected(s, {8, 8}, {17, 17});
  // The tips end inside the patch of 8 to 17. SelectOut has a larger patch and arrows that start
  // near the middle and point to its corners.
  s.arrow({{5.5, 5.5}, {11.4, 11.4}});
  s.arrow({{19.5, 19.5}, {13.6, 13.6}});
}

void SelectOut(Sketch& s) {
  Selected(s, {5, 5}, {20, 20});
  s.arrow({{11.2, 11.2}, {6.3, 6.3}});
  s.arrow({{13.8, 13.8}, {18.7, 18.7}});
}

void SelectAll(Sketch& s) {
  Selected(s, {3, 7}, {22, 19});
  s.set({Letter(u"x", 11)}, 6.8, 15);
  s.set({Letter(u"y", 11)}, 18.4, 15);
  for (const int y : {11, 13}) s.bar(11, y, 4, 1);
}

// ---- Editing

void Undo(Sketch& s) {
  // Angles count upwards from the right, so -90 is the bottom and 90 the top. The arc thus joins
  // the lower line at y = 14 + 4.5 = 18.5 and the upper one at 9.5.
  s.line(Spots{{8.5, 18.5}} + Arc({14.5, 14}, 4.8, 4.5, -90, 90) + Spots{{6, 9.5}}, kInk, kSlanted);
  s.line({{9.2, 6}, {5.7, 9.5}, {9.2, 13}}, kInk, kSlanted);
}

void Scissors(Sketch& s) {
  // The two sides mirror each other. A blade starts 4 pixels on one side of the middle and ends
  // 2.5 on the other, so the blades cross above the handles.
  for (const int side : {-1, 1}) {
    s.line({{kMid - 4 * side, 5}, {kMid + 2.5 * side, 15.3}}, kInk, kSlanted);
    s.oval({kMid + 4 * side, 17.4}, 2.5, 2.5, kInk, kTint, kSlanted);
  }
}

// The front sheet comes second and hides the corner of the one behind it.
void TwoSheets(Sketch& s) {
  s.box({6.5, 5.5}, {15.5, 16.5}, kInk, kPaper);
  s.box({9.5, 8.5}, {18.5, 19.5});
}

void Clipboard(Sketch& s) {
  s.box({5.5, 6.5}, {16.5, 18.5}, kInk, kPaper);
  s.box({8.5, 4.5}, {13.5, 7.5});
  s.box({11.5, 11.5}, {19.5, 20.5});
}

void Eraser(Sketch& s) {
  s.shape({{4.5, kMid}, {9, 7.5}, {19.5, 7.5}, {19.5, 17.5}, {9, 17.5}});
  s.rule({{11.5, 10.5}, {15.5, 14.5}});
  s.rule({{15.5, 10.5}, {11.5, 14.5}});
}

// ---- Switches

void Cases(Sketch& s, const PortColor& colour) {
  s.rule({{7.5, 13.5}, {7.5, 9.5}, {17.5, 9.5}, {17.5, 13.5}}, colour);
  s.bar(12, 4, 1, 5, colour);
  s.dots({{7.5, kMid}, {17.5, kMid}, {kMid, 5}}, colour, 1.7);
}

void Ruler(Sketch& s, const PortColor& colour) {
  s.box({4.5, 6.5}, {20.5, kMid}, colour);
  // The middle mark is longer, 3 pixels against 2.
  for (const int x : {8, 12, 16}) s.bar(x, 7, 1, x == 12 ? 3 : 2, colour);
}

// The order here is free, since faces are found by code, but a code also needs an image in the
// cell table. The switches are not in this list because they have two faces; DrawSwitchFace draws
// them.
constexpr Face kFaces[] = {
    {Command::NewAssumption, Assumption},
    {Command::NewComment, Comment},
    {Command::NewIndependence, Independence},
    {Command::NewDeclaration, Declaration},
    {Command::CaseTheory, CaseTheory},
    {Command::NewRule, [](Sketch& s) { RuleArrow(s, kInk, kTint); }},
    {Command::GenerateTable, Table},
    {Command::MakeWorking, Working},
    {Command::LockProposition, Padlock},
    {Command::GetInfo, Info},
    {Title::Comments, CommentStyles},

    {Command::Calculate, Calculator},
    {Command::Simplify, Simplify},
    {Command::Expand, Expand},
    {Command::MiniExpand, MiniExpand},
    {Command::Collect, Collect},
    {Command::Factor, Factor},
    {Command::Isolate, Isolate},
    {Command::Apply, Balance},
    {Command::Transform, [](Sketch& s) { RuleArrow(s, kAccent, kSelectionColour); }},
    {Command::Clarify, Clarify},
    {Command::UnCalculate, UnCalculate},
    {Command::Substitute, Substitute},
    {Command::MoveOver, MoveOver},
    {Command::Commute, Commute},
    {Command::IntegrateByParts, ByParts},

    {Command::SelectFirst, SelectFirst},
    {Command::SelectNext, SelectNext},
    {Command::SelectIn, SelectIn},
    {Command::SelectOut, SelectOut},
    {Command::SelectExpression, SelectAll},

    {Command::Undo, Undo},
    {Command::Cut, Scissors},
    {Command::Copy, TwoSheets},
    {Command::Paste, Clipboard},
    {Command::Clear, Eraser},
};

}  // namespace

std::span<const Face> CommandFaces() { return kFaces; }

// The symbol at the top depends on the code, while the slider below is common to all switches. A
// code that is none of the three gets the slider alone.
void DrawSwitchFace(Sketch& s, int code, bool on) {
  const PortColor& colour = on ? kAccent : kInk;
  // Baseline 13 keeps the symbol clear of the slider, which starts at 16.
  if (code == Command::ToggleAutoSimplify) Doubled(s, colour, 13);
  if (code == Command::ToggleAutoCasing) Cases(s, colour);
  if (code == Command::ToggleRulers) Ruler(s, colour);
  s.box({7, 16}, {18, 21}, kNone, on ? kAccent : kFaint, 2.5);
  // The knob moves 3 pixels from the middle, 12.5: to the right for on, to the left for off. It is
  // drawn last, on the slider's fill.
  s.dots({{on ? 15.5 : 9.5, 18.5}}, kPaper, 1.6);
}

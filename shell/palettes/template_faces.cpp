// What goes into a formula. The letter in the accent is where the selection goes.
#include <string>

#include "shell/palettes/cell_table.h"
#include "shell/palettes/face_art.h"

namespace {

using namespace sketch;

// The third number lifts the letter, and a negative one lowers it, as in Subscript.
void Power(Sketch& s) { s.set({Taken(), Letter(u"y", 10, 6)}, kMid, 17); }
void Subscript(Sketch& s) { s.set({Taken(), Letter(u"y", 10, -3, -.5)}, kMid, 16); }
void Factorial(Sketch& s) { s.set({Taken(13), Upright(u"!", 13, 0, .5)}, kMid, 16); }
void Transpose(Sketch& s) { s.set({Taken(14, u"A"), Upright(u"T", 9, 5, -.5)}, kMid, 17); }
void Taylor(Sketch& s) { s.set({Letter(u"T"), Letter(u"n", 10, -2, -3)}, kMid, 17); }

// The sign is made of three strokes that meet at {5.8, 13.3} and {8.2, 18.5}. Each of these points
// stands in two strokes, so both have to be changed together or the sign comes apart.
void SquareRoot(Sketch& s) {
  s.rule({{4, 14.3}, {5.8, 13.3}}, kText);
  s.line({{5.8, 13.3}, {8.2, 18.5}}, kText, kCurve);
  s.rule({{8.2, 18.5}, {11.5, 7.5}, {19.5, 7.5}}, kText);
  s.set({Taken(14)}, 15.4, 17);
}

void Root(Sketch& s) {
  // The index is fitted to the tick of this sign, so moving the sign means moving the index as
  // well.
  SquareRoot(s);
  s.set({Letter(u"n", 9)}, 6.2, 10);
}

void Parentheses(Sketch& s) {
  Parens(s, 7.5, 14);
  s.set({Taken()}, kMid, 16);
}

void Negation(Sketch& s) {
  s.bar(5, 12, 7, 1);
  s.set({Taken()}, 16.5, 16);
}

void AbsoluteValue(Sketch& s) {
  for (const int x : {6, 18}) s.bar(x, 6, 1, 13);
  s.set({Taken()}, kMid, 16);
}

// The sign is ruled on whole pixels, since it alone tells these cells apart.
template <char16_t kSign>
void Between(Sketch& s) {
  // As a template argument the sign leaves a function of the sketch alone, which is the form that
  // kFaces lists. Each sign is put together from the parts below: ≠ takes the strokes at 11 and 13
  // and the slash, ≤ the stroke at 15 and the angle.
  const auto isOneOf = [](std::u16string_view signs) { return signs.find(kSign) != signs.npos; };
  const auto stroke = [&s](int y) { s.bar(10, y, 5, 1); };
  s.set({Taken(11)}, 6.2, 15);
  s.set({Letter(u"y", 11)}, 18.9, 15);
  if (isOneOf(u"+-")) stroke(12);
  if (isOneOf(u"=≠±")) stroke(11);
  if (isOneOf(u"=≠")) stroke(13);
  if (isOneOf(u"±≤≥")) stroke(15);
  // The upright is centred on its cross stroke: for + it covers 10 to 14 round the stroke at 12,
  // for ± it covers 9 to 13 round the one at 11.
  if (isOneOf(u"+±")) s.bar(12, kSign == u'+' ? 10 : 9, 1, 5);
  if (kSign == u'≠') s.rule({{13.8, 9}, {11.2, 16}}, kText);
  if (kSign == u'•') s.dots({{kMid, kMid}}, kText, 1.5);
  if (kSign == u'×')
    for (const double x : {-2.1, 2.1})
      s.line({{kMid - x, 10.4}, {kMid + x, 14.6}}, kText, kSlanted);
  if (isOneOf(u"<>≤≥")) {
    // This is how far the tip lies to the right of the middle, so -2 turns the angle to the left
    // for < and ≤.
    const double point = isOneOf(u">≥") ? 2 : -2;
    // Over a stroke the angle moves up: for ≤ it reaches from 8.7 to 13.3 and stays clear of the
    // stroke at 15.
    const double y = isOneOf(u"≤≥") ? 11 : kMid;
    s.rule({{kMid - point, y - 2.3}, {kMid + point, y}, {kMid - point, y + 2.3}}, kText);
  }
}

void Product(Sketch& s) {
  s.set({Taken(11), Letter(u"y", 11, 0, 3)}, kMid, 15);
  s.bar(12, 12, 1, 1);
}

void Quotient(Sketch& s) {
  s.set({Taken(12)}, kMid, 10);
  s.bar(8, 12, 9, 1);
  s.set({Letter(u"y", 12)}, kMid, 20);
}

// The gap of 7 before the second letter makes room for the three dots.
void Range(Sketch& s) {
  s.set({Letter(u"a", 11), Letter(u"b", 11, 0, 7)}, kMid, 15);
  for (const int x : {10, 12, 14}) s.bar(x, 14, 1, 1);
}

// The extra parameter is why kFaces wraps this in lambdas, one for each kind of d.
void Derivative(Sketch& s, std::u16string_view d) {
  s.set({Letter(d, 11)}, kMid, 11);
  s.bar(7, 12, 11, 1);
  s.set({Letter(d, 11), Letter(u"x", 11, 0, -.6)}, 12, 22);
}

template <bool kBounds, bool kDifferential>
void Integral(Sketch& s) {
  // The more stands to the right of the sign, the further left it starts: 3 with a differential, 6
  // with bounds alone, 9 when bare. The bounds are placed from x, so they move along with it.
  const double x = kDifferential ? 3 : kBounds ? 6 : 9;
  s.glyph(u'∫', {x, 4}, 7, 17);
  if (kBounds) {
    s.set({Letter(u"b", 8)}, x + 9.6, 8);
    s.set({Letter(u"a", 8)}, x + 6.8, 22);
  }
  if (kDifferential)
    s.set({Letter(u"d", 11), Letter(u"x", 11, 0, -.7)}, kBounds ? 16.4 : 15.6, kBounds ? 17 : 16);
}

void EvaluateAt(Sketch& s) {
  s.set({Taken(14)}, 7.8, 16);
  s.bar(13, 5, 1, 15);
  s.set({Letter(u"b", 9)}, 17.6, 11);
  s.set({Letter(u"a", 9)}, 17.6, 20);
}

void Piecewise(Sketch& s) {
  s.glyph(u'{', {4.5, 4.5}, 4.5, 16);
  s.set({Taken(11)}, 12.6, 11);
  s.set({Letter(u"y", 11)}, 12.2, 18);
  // Each faint stroke lies 3 above the baseline of its letter, 11 and 18.
  for (const int y : {8, 15}) s.bar(17, y, 3, 1, kFaint);
}

template <int kSide>
void Limit(Sketch& s) {
  // Zero is the plain limit, a negative side comes from below and a positive one from above. The
  // arrow is 10 long in each case; a sided one starts 3 further left, to end at 14.5 before the
  // mark at 16.
  const double x = kSide == 0 ? 7.5 : 4.5;
  s.set({Upright(u"lim", 12)}, kMid, 13);
  s.arrow({{x, 17.5}, {x + 10, 17.5}}, kText, 3.4);
  if (kSide != 0) s.bar(16, 17, 5, 1, kAccent);
  // Crosses the stroke above at its middle, which turns the minus into a plus.
  if (kSide > 0) s.bar(18, 15, 1, 5, kAccent);
}

template <char16_t kSign>
void Sign(Sketch& s) {
  // A template argument has no address, so the one-character view needs this local copy, which
  // lives until the sign is drawn.
  const char16_t sign = kSign;
  s.set({Upright({&sign, 1}, 16)}, kMid, 17);
}

// The popups of declared names are two rows high.
void Constants(Sketch& s) { s.set({Letter(u"π", 12), Letter(u"e", 12, 0, 1)}, 11.5, 11); }
void Variables(Sketch& s) { s.set({Letter(u"x", 12), Letter(u"y", 12, 0, 1)}, 11.5, 11); }
void MatrixNames(Sketch& s) { s.set({Letter(u"M", 12)}, 12, 12); }
void LinearOperators(Sketch& s) { s.set({Letter(u"D", 12)}, 12, 12); }
void Functions(Sketch& s) {
  // The negative gaps draw the four pieces together, so that they fit the width.
  s.set({Letter(u"f", 11), Upright(u"(", 11, 0, -1.5), Letter(u"x", 11, 0, -.9),
         Upright(u")", 11, 0, -.7)},
        11, 11);
}

// clang-format off
constexpr Face kFaces[] = {
    {Command::Power, Power},
    {Command::Subscript, Subscript},
    {Command::SquareRoot, SquareRoot},
    {Command::Root, Root},
    {Command::Parentheses, Parentheses},
    {Command::Negate, Negation},
    {Command::AbsoluteValue, AbsoluteValue},
    {Command::Factorial, Factorial},
    {Title::Operators, Between<u'±'>},
    {Command::Equal, Between<u'='>},
    {Command::NotEqual, Between<u'≠'>},
    {Command::Add, Between<u'+'>},
    {Command::Subtract, Between<u'-'>},
    {Command::Less, Between<u'<'>},
    {Command::Greater, Between<u'>'>},
    {Command::LessOrEqual, Between<u'≤'>},
    {Command::GreaterOrEqual, Between<u'≥'>},
    {Command::DotProduct, Between<u'•'>},
    {Command::CrossProduct, Between<u'×'>},
    {Command::Multiply, Product},
    {Command::Divide, Quotient},
    {Command::Transpose, Transpose},
    {Command::Range, Range},
    {Command::Derivative, [](Sketch& s) { Derivative(s, u"d"); }},
    {Command::PartialDerivative, [](Sketch& s) { Derivative(s, u"∂"); }},
    {Command::DefiniteIntegral, Integral<true, true>},
    {Command::BareDefiniteIntegral, Integral<true, false>},
    {Command::Integral, Integral<false, true>},
    {Command::BareIntegral, Integral<false, false>},
    {Command::EvaluateAt, EvaluateAt},
    {Command::Piecewise, Piecewise},
    {Command::Summation, [](Sketch& s) { s.glyph(u'∑', {7, 6}, 11, 13); }},
    {Command::IteratedProduct, [](Sketch& s) { s.glyph(u'∏', {6.5, 6}, 12, 13); }},
    {Command::Limit, Limit<0>},
    {Command::LimitFromBelow, Limit<-1>},
    {Command::LimitFromAbove, Limit<1>},
    {Command::Taylor, Taylor},
    {Command::HBar, Sign<u'ℏ'>},
    {Command::ScriptL, Sign<u'ℓ'>},
    {Command::EmptySet, Sign<u'∅'>},
    {Command::CircledPlus, Sign<u'⊕'>},
    {Command::Perpendicular, Sign<u'⊥'>},
    {Command::CircledTimes, Sign<u'⊗'>},
    {Command::Therefore, Sign<u'∴'>},
    {Title::Constants, Constants},
    {Title::Variables, Variables},
    {Title::MatrixNames, MatrixNames},
    {Title::LinearOperators, LinearOperators},
    {Title::Functions, Functions},
};
// clang-format on

}  // namespace

std::span<const Face> TemplateFaces() { return kFaces; }

void DrawMatrixFace(Sketch& s, int rows, int columns) {
  // Three or more dots in a line stand closer, so that the matrix still fits the cell.
  const int stepX = columns > 2 ? 4 : 6;
  const int stepY = rows > 2 ? 4 : 6;
  // Centres the dots: three columns lie at kMid - 4, kMid and kMid + 4, two at kMid - 3 and kMid +
  // 3.
  const double left = kMid - stepX * (columns - 1) / 2.0;
  const double top = kMid - stepY * (rows - 1) / 2.0;
  // The distance from the middle to a bracket: 4 for one column, 6 for two and 8 for three.
  const double reach = kMid - left + (columns % 2 == 0 ? 3 : 4);
  const double rise = kMid - top + 3;
  for (const int side : {-1, 1}) {
    // The inner end is one nearer the middle, which turns the ticks of both brackets inwards.
    const double outer = kMid + side * reach, inner = outer - side;
    s.rule({{inner, kMid - rise}, {outer, kMid - rise}, {outer, kMid + rise}, {inner, kMid + rise}},
           kText);
  }
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < columns; ++column)
      s.dots({{left + stepX * column, top + stepY * row}}, row + column > 0 ? kInk : kAccent, 1.25);
}

// One row high, and all but the exponent mark in two halves.
void DrawKeyFace(Sketch& s, int code) {
  constexpr int kHalf = kCellSide / 2;
  const auto write = [&s](std::string_view text, double x) {
    s.caption(text, Type::Sans, x, 7, kText);
  };
  s.bar(1, 0, kCellSide - 1, kRowHeight, kTint);
  // The text is split in two because the digits right after \xD7 would be read as part of the
  // escape. This key returns before the dividing line is drawn.
  if (code == Command::ExponentMark)
    return write(
        "\xD7"
        "10",
        kMid);
  s.bar(kHalf, 0, 1, kRowHeight, kPaper);
  if (code == kInfinityAndPointKey) {
    // The two ovals touch at 6.5, where 4.6 + 1.9 meets 8.4 - 1.9, and so form the infinity sign.
    for (const double x : {4.6, 8.4}) s.oval({x, 4.5}, 1.9, 1.7, kText, kNone, .9);
    return s.bar(18, 5, 2, 2);
  }
  // The code carries the left digit and the right one follows it: an argument of 4 shows 4 and 5.
  for (const int half : {0, 1})
    write(std::to_string(Command::ArgumentOf(code) + half), kHalf * half + 6.5);
}

// Fractions, roots, fences, marks, integrals, scripts, matrices and documents.

#include "boxes/layout/arrangement.h"
#include "boxes/layout/characters.h"
#include "boxes/layout/marks.h"

namespace {

constexpr int kSmallestLevel = 2;

// The template being laid out, and its measures.
struct Frame : Arrangement {
  Frame(eExpr& box, const oMeasurePort& port)
      : Arrangement(box), box(box), port(port), e(box.size), rule(RuleThickness(e)) {}

  // A slot, laid out so many levels smaller; null when the template lacks it.
  eExpr* slot(int index, int smaller = 0, bool bigOperator = false) const {
    LayoutSetting setting = box.setting;
    setting.level = std::min(setting.level + smaller, kSmallestLevel);
    setting.bigOperator = bigOperator;
    eExpr* row = box.child(index);
    if (row) LayOutBox(*row, setting, port);
    return row;
  }

  // Centres two rows under and over a sign that stands from x = 0 to `wide`.
  void stack(eExpr* lower, eExpr* upper, int wide, int top, int bottom) {
    if (lower) withTop(lower, (wide - lower->width()) / 2, bottom + e / 8);
    if (upper) withBottom(upper, (wide - upper->width()) / 2, top - e / 8);
  }

  eExpr& box;
  const oMeasurePort& port;
  const int e;  // the em
  const int rule;
};

void LayOutStackedFraction(Frame& f, eExpr& top, eExpr& bottom) {
  const bool hasBar = f.box.variant != FractionVariant::kNoBar;
  const int wide = std::max(top.width(), bottom.width()) + 2 * (f.e / 8);
  const int gap = !hasBar ? f.e / 8 : f.box.setting.level > 0 ? f.rule : std::max(f.rule, f.e / 8);
  const int bar = hasBar ? f.rule : 0;
  const int barTop = f.axis() - (bar + 1) / 2;

  f.withBottom(&top, (wide - top.width()) / 2, barTop - gap);
  f.withTop(&bottom, (wide - bottom.width()) / 2, barTop + bar + gap);
  f.cover({0, barTop, wide, barTop});
  if (hasBar) f.addShape(Shape::FractionBar, {0, barTop, wide, barTop + bar});
}

void LayOutOneLineFraction(Frame& f, eExpr& top, eExpr& bottom) {
  const int up = std::max(top.up(), bottom.up());
  const int down = std::max(top.down(), bottom.down());
  f.onBaseline(&top, 0);
  f.onBaseline(&bottom, f.addShape(Shape::Slash, top.width(), -up, up + down));
}

void LayOutSlantedFraction(Frame& f, eExpr& top, eExpr& bottom) {
  const int drop = 2 * top.height() / 3;
  const int high = std::max(top.height(), drop + bottom.height());
  const int y = f.axis() - high / 2;
  f.withTop(&top, 0, y);
  f.withTop(&bottom, f.addShape(Shape::Slash, top.width(), y, high), y + drop);
}

void LayOutFraction(Frame& f) {
  const int variant = f.box.variant;
  const int smaller = variant == FractionVariant::kSmall || variant == FractionVariant::kSlanted;
  eExpr& top = *f.slot(0, smaller);
  eExpr& bottom = *f.slot(1, smaller);
  if (variant == FractionVariant::kOneLine) return LayOutOneLineFraction(f, top, bottom);
  if (variant == FractionVariant::kSlanted) return LayOutSlantedFraction(f, top, bottom);
  LayOutStackedFraction(f, top, bottom);
}

void LayOutRadical(Frame& f) {
  eExpr& radicand = *f.slot(0);
  eExpr& index = *f.slot(1, 2);
  const int clearance = std::max(f.rule, f.e / 8);
  const int high = radicand.height() + clearance + f.rule;
  const int top = radicand.down() - high;
  const int side = f.e / 16;
  const int under = radicand.width() + TrailingCorrection(radicand) + 2 * side;

  const int sign = f.addShape(Shape::Radical, 0, top, high);
  f.addShape(Shape::FractionBar, {sign, top, sign + under, top + f.rule});
  f.onBaseline(&radicand, sign + side);
  f.withBottom(&index, 5 * sign / 8 - index.width(), radicand.down() - high / 2);
}

struct DelimiterShapes {
  Delimiter kind;
  Shape left, right;
};

constexpr DelimiterShapes kDelimiters[] = {
    {Delimiter::Round, Shape::ParenLeft, Shape::ParenRight},
    {Delimiter::Curly, Shape::BraceLeft, Shape::BraceRight},
    {Delimiter::Bar, Shape::Bar, Shape::Bar},
    {Delimiter::DoubleBar, Shape::DoubleBar, Shape::DoubleBar},
    {Delimiter::Floor, Shape::FloorLeft, Shape::FloorRight},
    {Delimiter::Ceiling, Shape::CeilingLeft, Shape::CeilingRight},
    {Delimiter::Square, Shape::SquareLeft, Shape::SquareRight},
    {Delimiter::ReversedSquare, Shape::SquareRight, Shape::SquareLeft},
    {Delimiter::DoubleSquare, Shape::DoubleSquareLeft, Shape::DoubleSquareRight}};

void LayOutFence(Frame& f) {
  eExpr& content = *f.slot(0);
  const int half = std::max(content.box.ascent, content.box.descent);
  const int high = f.box.variant & FenceVariant::kFixedHeight ? f.e : 2 * half;
  const auto addDelimiter = [&](Delimiter kind, Shape DelimiterShapes::*side, int x) {
    const auto* shapes = std::ranges::find(kDelimiters, kind, &DelimiterShapes::kind);
    if (shapes == std::end(kDelimiters)) return x;
    return f.addShape(shapes->*side, x, f.axis() - high / 2, high);
  };

  const int x = addDelimiter(FenceVariant::Left(f.box.variant), &DelimiterShapes::left, 0);
  f.onBaseline(&content, x);
  addDelimiter(FenceVariant::Right(f.box.variant), &DelimiterShapes::right,
               x + content.width() + TrailingCorrection(content));
  f.cover({0, f.axis() - half, 0, f.axis() + half});
}

void LayOutMark(Frame& f) {
  eExpr& content = *f.slot(0);
  const auto* word = content.childCount() == 1 ? BoxAs<eWord>(content.child(0)) : nullptr;
  const InkHeight ink = word ? InkOfWord(*word, f.port) : InkHeight{content.up(), content.down()};
  const int high = MarkHeight(MarkVariant::KindOf(f.box.variant), f.e);
  const int wide = std::max(content.width(), f.e / 2);
  const int top = f.box.variant & MarkVariant::kBelow
                      ? std::min(ink.below, content.down()) + f.e / 16
                      : -std::min(ink.above, content.up()) - f.e / 16 - high;
  BoxRect place{0, top, wide, top + high};

  f.onBaseline(&content, (wide - content.width()) / 2);
  f.cover(place);
  OffsetBoxRect(place, 0, std::max(content.up(), -top));
  static_cast<eMark&>(f.box).markBox = place;
}

void LayOutIntegral(Frame& f) {
  eExpr& integrand = *f.slot(0);
  eExpr* lower = f.slot(1, 1);
  eExpr* upper = f.slot(2, 1);
  const bool isStacked = f.box.variant & IntegralVariant::kStackedLimits;
  const bool areOneAboveOther = !isStacked && TakesRoom(lower) && TakesRoom(upper);
  const int ofLimits = areOneAboveOther ? lower->height() + upper->height() + f.e / 8 : 0;
  const int high = std::max({9 * f.e / 4, integrand.height() + f.e / 4, ofLimits});
  const int top = f.axis() - high / 2, bottom = top + high;
  const int step = 3 * f.e / 8;

  int wide = 0;
  for (int i = 0; i <= (f.box.variant & IntegralVariant::kFurtherSigns); ++i)
    wide = f.addShape(Shape::Integral, i * step, top, high);
  if (f.box.variant & IntegralVariant::kClosed) f.addShape(Shape::Ring, {0, top, wide, bottom});
  if (isStacked) {
    f.stack(lower, upper, wide, top, bottom);
  } else {
    f.withTop(upper, wide + f.e / 16, top);
    f.withBottom(lower, wide - step, bottom);
  }
  f.onBaseline(&integrand, f.right() + f.e / 8);
}

bool IsBigOperator(const eExpr* base) {
  const auto* word = base && base->childCount() == 1 ? BoxAs<eWord>(base->child(0)) : nullptr;
  if (!word || word->text.size() != 1 || !UnpackStyle(word->style).hasSymbolFont()) return false;
  const auto sign = static_cast<SymbolChar>(word->text[0]);
  return sign == SymbolChar::Sum || sign == SymbolChar::Product;
}

struct ScriptShifts {
  int raise, lower;
};

// Two scripts that would touch move apart.
ScriptShifts KeepApart(ScriptShifts shifts, const eExpr* sub, const eExpr* super, int leastGap) {
  if (!TakesRoom(sub) || !TakesRoom(super)) return shifts;
  const int gap = (shifts.raise - super->down()) - (sub->up() - shifts.lower);
  const int lack = std::max(leastGap - gap, 0);
  return {shifts.raise + (lack + 1) / 2, shifts.lower + lack / 2};
}

void LayOutScripts(Frame& f) {
  const ScriptSlots at(f.box.variant, f.box.childCount());
  eExpr* base = f.slot(at.base, 0, at.lower >= 0 && IsBigOperator(f.box.child(at.base)));
  if (!base) return;
  eExpr *sub = f.slot(at.subscript, 1), *super = f.slot(at.superscript, 1);
  eExpr *leftSub = f.slot(at.leftSubscript, 1), *leftSuper = f.slot(at.leftSuperscript, 1);
  ScriptShifts shifts{std::max(base->up() - 3 * f.e / 8, 3 * f.e / 8),
                      std::max(base->down(), f.e / 4)};
  shifts = KeepApart(KeepApart(shifts, sub, super, f.rule), leftSub, leftSuper, f.rule);

  f.onBaseline(base, 0);
  f.onBaseline(super, base->width() + f.e / 16 + TrailingCorrection(*base), -shifts.raise);
  f.onBaseline(sub, base->width(), shifts.lower);
  if (leftSuper) f.onBaseline(leftSuper, -leftSuper->width(), -shifts.raise);
  if (leftSub) f.onBaseline(leftSub, -leftSub->width(), shifts.lower);
  f.stack(f.slot(at.lower, 1), f.slot(at.upper, 1), base->width(), -base->up(), base->down());
  f.onBaseline(f.slot(at.operand), f.right() + f.e / 6);
}

// The places at which pieces of these sizes begin, and one gap past the last.
std::vector<int> Starts(const std::vector<int>& sizes, int gap) {
  std::vector<int> starts{0};
  for (const int size : sizes) starts.push_back(Bounded(starts.back() + size + gap));
  return starts;
}

void LayOutMatrix(Frame& f) {
  const auto& matrix = static_cast<const eMatrix&>(f.box);
  const int rows = matrix.rows(), columns = matrix.columns;
  if (rows == 0) return f.cover({0, -(3 * f.e / 4), f.e / 2, f.e - 3 * f.e / 4});
  const int columnGap = 3 * f.e / 4, rowGap = f.e / 4, side = f.e / 6;

  std::vector<int> widths(columns), ups(rows), heights(rows);
  for (int i = 0; i < rows * columns; ++i) {
    const eExpr& cell = *f.slot(i, 1);
    widths[i % columns] = std::max(widths[i % columns], cell.width());
    ups[i / columns] = std::max(ups[i / columns], cell.up());
  }
  for (int i = 0; i < rows * columns; ++i)
    heights[i / columns] =
        std::max(heights[i / columns], ups[i / columns] + matrix.child(i)->down());

  const std::vector<int> xs = Starts(widths, columnGap), ys = Starts(heights, rowGap);
  const int top = f.axis() - (ys.back() - rowGap) / 2;
  for (int i = 0; i < rows * columns; ++i) {
    const int row = i / columns, column = i % columns;
    eExpr* cell = matrix.child(i);
    f.onBaseline(cell, xs[column] + (widths[column] - cell->width()) / 2, top + ys[row] + ups[row]);
  }
  f.cover({-side, top, xs.back() - columnGap + side, top});
}

void LayOutDocument(Frame& f) {
  LayoutSetting setting = f.box.setting;
  setting.wrap = static_cast<const eMatrix&>(f.box).wrap;
  int y = 0;
  for (int i = 0; i < f.box.childCount(); ++i) {
    eExpr& paragraph = *f.box.child(i);
    LayOutBox(paragraph, setting, f.port);
    if (i == 0) y = -paragraph.up();
    f.withTop(&paragraph, 0, y);
    y = Bounded(y + paragraph.height() + f.e / 8);
  }
}

}  // namespace

void LayOutTemplate(eExpr& box, const oMeasurePort& port) {
  Frame frame(box, port);
  switch (box.boxClass) {
    case BoxClass::Fence: LayOutFence(frame); break;
    case BoxClass::Fraction: LayOutFraction(frame); break;
    case BoxClass::Root: LayOutRadical(frame); break;
    case BoxClass::Mark: LayOutMark(frame); break;
    case BoxClass::Integral: LayOutIntegral(frame); break;
    case BoxClass::Scripts: LayOutScripts(frame); break;
    case BoxClass::Matrix: LayOutMatrix(frame); break;
    case BoxClass::Document: LayOutDocument(frame); break;
    default: break;
  }
  frame.finish();
}

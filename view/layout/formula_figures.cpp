// How each kind of formula is set.
#include <algorithm>
#include <array>

#include "engine/terms/payload.h"
#include "view/layout/leaf_runs.h"
#include "view/layout/metrics.h"
#include "view/layout/notation.h"
#include "view/layout/term_layout.h"
#include "view/layout/typed_brackets.h"

namespace {

// A setting with the measures that follow from it.
struct Style : Setting {
  // Measures come from the text size of the level. At size 18 thin is 3, med 4 and thick 5; in
  // tight settings med and thick vanish while thin stays.
  explicit Style(const Setting& setting)
      : Setting(setting),
        size(TextSizeAt(level)),
        rule(RuleThickness(size)),
        drop(BaselineDrop(size)),
        thin(std::max(1, size / 6)),
        med(tight ? 0 : std::max(1, 2 * size / 9)),
        thick(tight ? 0 : std::max(2, 5 * size / 18)) {}

  Style as(Guise newGuise) const { return changed(&Setting::guise, newGuise); }
  // The level stops at kSmallestLevel, so scripts of scripts may nest to any depth without leaving
  // the table of sizes.
  Style atLevel(int newLevel) const {
    return changed(&Setting::level, std::min(newLevel, kSmallestLevel));
  }
  Style smaller() const { return atLevel(level + 1); }
  // Tightness is inherited by whatever is set inside the script, since nothing here turns it off
  // again.
  Style script() const { return smaller().changed(&Setting::tight, true); }
  Style lowered() const { return changed(&Setting::low, true); }
  // The 3 must stay the length of kBracketCycle, which is indexed by this count.
  Style inBrackets() const { return changed(&Setting::brackets, (brackets + 1) % 3); }

  // From the baseline.
  int up(const Figure& figure) const { return figure.ascent + drop; }
  // The baseline lies `drop` below the axis, so a depth from the axis shrinks by that much: 6
  // below the axis with a drop of 3 is 3 below the baseline.
  int down(const Figure& figure) const { return figure.descent - drop; }

  Figure text(std::string characters, FontRole font = FontRole::Text) const {
    return Figure::ofText(std::move(characters), TermFont(font, level), size);
  }
  Figure sign(SymbolChar symbol, FontRole font = FontRole::Symbol) const {
    return text({static_cast<char>(symbol)}, font);
  }
  Figure spaced(SymbolChar symbol, int gap) const {
    return Row(Space(gap), sign(symbol), Space(gap));
  }

  // Members are initialised in this order, not in that of the constructor's list, so size has to
  // stay first: the others are computed from it.
  int size, rule, drop, thin, med, thick;

 private:
  // Copies just the Setting part and builds a new Style, so that a change of level or tightness
  // recomputes all the measures.
  template <class T>
  Style changed(T Setting::*field, T value) const {
    Setting setting = *this;
    setting.*field = value;
    return Style(setting);
  }
};

struct Pair {
  Shape left, right;
};
constexpr Pair kRound{Shape::ParenLeft, Shape::ParenRight};
constexpr Pair kBars{Shape::Bar, Shape::Bar};
constexpr std::array<Pair, 3> kBracketCycle{
    kRound, {Shape::SquareLeft, Shape::SquareRight}, {Shape::BraceLeft, Shape::BraceRight}};

// Tall signs are centred on the axis, but overshoot a lopsided content by no more than this;
// otherwise each level of a continued fraction would double its height.
int Overshoot(const Style& s) { return 2 * s.size; }

// Takes its two extents as given, unlike the ofShape that centres a height on the axis.
Figure Tall(Shape shape, int ascent, int descent, const Style& s) {
  return Figure::ofShape(shape, ShapeWidth(shape, ascent + descent, s.size), ascent, descent,
                         s.size);
}

// At size 12 the overshoot is 24. Content reaching 10 up and 60 down has half = 60, so the sign
// goes min(60, 34) = 34 up and 60 down. For content of equal extents it matches them exactly.
Figure Delimiter(Shape shape, const Figure& content, const Style& s) {
  const int half = std::max(content.ascent, content.descent);
  return Tall(shape, std::min(half, content.ascent + Overshoot(s)),
              std::min(half, content.descent + Overshoot(s)), s);
}

// Both signs are measured before the content is moved into the row; afterwards it could no longer
// be relied on.
Figure Fenced(Figure content, Pair pair, const Style& s) {
  Figure left = Delimiter(pair.left, content, s);
  Figure right = Delimiter(pair.right, content, s);
  return Row(std::move(left), std::move(content), std::move(right));
}

// The pair is chosen by the present count while the child is set with the next one, so nesting
// runs round, square, brace and then round again.
Figure InNextBrackets(Term child, const Style& s) {
  return Fenced(ChildFigure(child, s.inBrackets()), kBracketCycle[s.brackets], s);
}

// A child, in brackets where it needs them.
Figure Operand(Term term, int index, const Style& s, Guise guise = Guise::Plain) {
  // The child may be null, for an empty place. Where brackets are added the requested guise is
  // dropped for Plain, because it describes a child standing directly in its parent. A child whose
  // own brackets are hidden becomes Bare whatever the caller asked.
  const Term child = ChildOrNull(term, index);
  if (NeedsBrackets(term, index, child)) return InNextBrackets(child, s.as(Guise::Plain));
  if (child && AreBracketsHidden(child)) guise = Guise::Bare;
  return ChildFigure(child, s.as(guise));
}

// ---- Rows

Figure OfLeaf(Term leaf, const Style& s) { return FigureOfRuns(LeafRuns(leaf, s.level), s.size); }

// A negation after the first place supplies its own sign: the children a, -b, c read a - b + c.
// The space before its minus is added here and the space after it by OfNegation, through the
// Subtracted guise. A collapsed negation does not show its minus, so it is joined with a plus like
// other terms.
Figure OfSum(Term sum, const Style& s) {
  Figure row = Operand(sum, 0, s);
  for (int i = 1; i < ChildCount(sum); ++i) {
    const Term term = Child(sum, i);
    if (Is(term, Kind::Negation) && !HasFlag(term, TermFlag::Collapsed))
      row.skip(s.med).add(Operand(sum, i, s, Guise::Subtracted));
    else
      row.add(s.spaced(SymbolChar::Plus, s.med)).add(Operand(sum, i, s));
  }
  return row;
}

Figure OfNegation(Term negation, const Style& s) {
  // A leading minus hugs its operand; one that serves as subtraction is spaced like a plus.
  const int gap = s.guise == Guise::Subtracted ? s.med : 0;
  return Row(s.sign(SymbolChar::Minus), Space(gap), Operand(negation, 0, s));
}

// The gap depends on both neighbours, so it is asked for anew at each joint. Values other than
// Thin and Dot leave the factors touching.
Figure OfProduct(Term product, const Style& s) {
  Figure row = Operand(product, 0, s);
  for (int i = 1; i < ChildCount(product); ++i) {
    const Gap gap = FactorGap(Child(product, i - 1), Child(product, i));
    if (gap == Gap::Thin) row.skip(s.thin);
    if (gap == Gap::Dot) row.add(s.spaced(SymbolChar::Dot, s.thin));
    row.add(Operand(product, i, s));
  }
  return row;
}

Figure OfInfix(Term term, const Style& s) {
  // Relations get more room than the cross and dot products that share this function; in scripts
  // both gaps are zero.
  const int gap = IsRelationTerm(term) ? s.thick : s.med;
  return Row(Operand(term, 0, s), s.spaced(SignOfKind(KindOf(term)), gap), Operand(term, 1, s));
}

Figure OfRange(Term range, const Style& s) {
  return Row(Operand(range, 0, s), s.text("..."), Operand(range, 1, s));
}

Figure OfFactorial(Term term, const Style& s) { return Row(Operand(term, 0, s), s.text("!")); }

// Also sets row matrices, for OfMatrix, and is the fallback of the table below. An empty list
// still shows one operand, that of a null child.
Figure OfList(Term list, const Style& s) {
  Figure row = Operand(list, 0, s);
  for (int i = 1; i < ChildCount(list); ++i)
    row.add(s.text(",")).skip(s.med).add(Operand(list, i, s));
  return row;
}

// ---- Fractions and roots

Style FractionPart(const Style& s) { return s.level == 0 ? s : s.smaller(); }

// Sets two parts about a bar that lies on the axis. The bar and the gaps follow the surrounding
// size, not that of the parts.
Figure Stacked(Figure top, Figure bottom, const Style& s) {
  const int gap = s.level == 0 ? std::max(s.rule, s.size / 8) : s.rule;
  // With size 24 at level 0 and a rule of 1, gap is 3 and a plain character's ascent 12. A
  // denominator with ascent 14 has an excess of 2, so its gap shrinks to 1 and its axis still lies
  // 15 below the bar, as 3 + 12 does. Once the gap is down to the rule, a taller denominator moves
  // down.
  const int excess = std::max(0, bottom.ascent - Figure::strut(FractionPart(s).size).ascent);
  const int gapBelow = std::max(s.rule, gap - excess);  // so that denominators share a baseline
  const int barWidth = std::max(top.width, bottom.width) + 2 * (s.size / 8);
  // A rule of 1 gives -1, a bar just above the axis; a rule of 2 also gives -1 and straddles it.
  const int barTop = -(s.rule + 1) / 2;
  const int margin = s.size / 12;
  const int topLeft = margin + (barWidth - top.width) / 2;
  const int bottomLeft = margin + (barWidth - bottom.width) / 2;

  Figure fraction;
  // With no ascent of its own, the bar has its top exactly at barTop.
  fraction.put(Figure::ofShape(Shape::FractionBar, barWidth, 0, s.rule, s.size), margin, barTop);
  fraction.putByBottom(std::move(top), topLeft, barTop - gap);
  fraction.putByTop(std::move(bottom), bottomLeft, barTop + s.rule + gapBelow);
  // The margin on the right matches the left one, keeping the bars of adjacent fractions apart.
  // skip returns a reference, hence the move to spare a copy.
  return std::move(fraction.skip(margin));
}

// At level 0 the parts keep the full size, and deeper down they go one level smaller. Only the
// denominator is lowered, which brings its exponents closer to the baseline.
Figure OfQuotient(Term quotient, const Style& s) {
  const Style part = FractionPart(s);
  return Stacked(Operand(quotient, 0, part), Operand(quotient, 1, part.lowered()), s);
}

// OfRoot uses this too, so it must touch child 0 alone; child 1 of a root is its index.
Figure OfSquareRoot(Term root, const Style& s) {
  Figure radicand = Row(Space(s.size / 16), Operand(root, 0, s.lowered()), Space(s.size / 16));
  // Room above the radicand is a clearance, no thinner than the rule, and then the bar itself.
  const int ascent = radicand.ascent + std::max(s.rule, s.size / 8) + s.rule;
  const int signWidth = ShapeWidth(Shape::Radical, ascent + radicand.descent, s.size);

  Figure figure = Figure::ofShape(Shape::Radical, signWidth, ascent, radicand.descent, s.size);
  // The bar starts where the sign ends and shares its top, so the two join into one stroke.
  figure.put(Figure::ofShape(Shape::FractionBar, radicand.width, 0, s.rule, s.size), signWidth,
             -ascent);
  return std::move(figure.put(std::move(radicand), signWidth, 0));
}

// The index ends five eighths into the radical sign and rests on its middle height. With a sign 16
// wide that end is at 10: an index 6 wide starts at 4, while one 14 wide starts at 0 and pushes
// the sign right by 4.
Figure OfRoot(Term root, const Style& s) {
  Figure radical = OfSquareRoot(root, s);
  // The index takes the smallest size however shallow the root is.
  Figure index = Operand(root, 1, s.script().atLevel(kSmallestLevel));
  const int indexEnd = 5 * ShapeWidth(Shape::Radical, radical.height(), s.size) / 8;
  const int indexLeft = std::max(0, indexEnd - index.width);
  const int signLeft = std::max(0, index.width - indexEnd);

  Figure figure;
  figure.putByBottom(std::move(index), indexLeft, radical.descent - radical.height() / 2);
  return std::move(figure.put(std::move(radical), signLeft, 0));
}

// ---- Scripts

// How far above the baseline that of an exponent lies, over a base that reaches so far up.
int RiseOf(const Figure& exponent, int baseUp, const Style& s) {
  // The first bound hangs the exponent from the top of the base, the second keeps its foot size /
  // 16 above the base's baseline. At size 20, over a base reaching 15 up, the rise is 15 - 8 = 7,
  // or 5 when low; an exponent reaching 9 below its own baseline forces 10.
  const int hang = s.low ? s.size / 2 : 2 * s.size / 5;
  return std::max(baseUp - hang, s.script().down(exponent) + s.size / 16);
}

// Rise runs from baseline to baseline, but put wants an axis. With drops of 5 and 3 and a rise of
// 7, y is -5: the script's baseline falls at -2, which is 7 above the base's at 5. A negative rise
// makes an index.
Figure WithScript(Figure base, Figure script, int x, int rise, const Style& s) {
  return std::move(base.put(std::move(script), x, s.drop - rise - s.script().drop));
}

// The place is worked out from the base before it is moved away.
Figure Raised(Figure base, Figure exponent, int gap, const Style& s) {
  const int x = base.width + gap;
  const int rise = RiseOf(exponent, s.up(base), s);
  return WithScript(std::move(base), std::move(exponent), x, rise, s);
}

// A letter may lean into its exponent; a closing bracket brings its own margin.
Figure RaisedOperand(Term term, Figure exponent, const Style& s) {
  const Term base = Child(term, 0);
  const bool endsInBracket = NeedsBrackets(term, 0, base) || Is(base, Kind::Parentheses) ||
                             Is(base, Kind::Application) || Is(base, Kind::Matrix);
  return Raised(Operand(term, 0, s), std::move(exponent), endsInBracket ? 0 : s.size / 16, s);
}

// How far an index may move in under the slant of the child that is its base.
int CorrectionOf(Term base, const Style& s) {
  // Only an atom is known to end in a slanted letter; an empty place or a compound base gives 0.
  return base && IsAtomTerm(base) ? LeafRuns(base, s.level).correction : 0;
}

int SinkOf(const Figure& index, const Style& s) {
  // Keeps the top of the index at most half a size above the baseline. At size 24 an index
  // reaching 20 up sinks by 20 - 12 = 8, and a low one by the minimum of 4.
  return std::max(s.size / 6, s.script().up(index) - s.size / 2);
}

// The deepest of three demands wins: the index's own height, the depth of a base that is not an
// atom, and extra room when OfPower will put an exponent above.
Figure OfSubscript(Term term, const Style& s) {
  const Term baseTerm = Child(term, 0);
  Figure base = Operand(term, 0, s);
  Figure index =
      Operand(term, 1, s.script(), IsRowMatrix(Child(term, 1)) ? Guise::Bare : Guise::Plain);
  const int belowBase = baseTerm && IsAtomTerm(baseTerm) ? 0 : s.down(base);
  const int belowExponent = s.guise == Guise::BelowExponent ? s.size / 4 : 0;
  const int sink = std::max({SinkOf(index, s), belowBase, belowExponent});
  const int x = base.width - CorrectionOf(baseTerm, s);
  return WithScript(std::move(base), std::move(index), x, -sink, s);
}

// Tells whether an exponent can stand above the index instead of after it. Both children must
// exist, for OfPower reads their boxes, and a collapsed subscript does not show them.
bool SharesItsBase(Term base) {
  return Is(base, Kind::Subscript) && !HasFlag(base, TermFlag::Collapsed) && Child(base, 0) &&
         Child(base, 1);
}

// Over a subscript the exponent is set against the inner base, so that index and exponent stand
// one above the other.
Figure OfPower(Term power, const Style& s) {
  const Term inner = Child(power, 0);
  Figure exponent = Operand(power, 1, s.script());
  if (!SharesItsBase(inner)) return RaisedOperand(power, std::move(exponent), s);

  // Comes before the boxes are read, as they must be those of this setting with its deeper index.
  Figure subscripted = Operand(power, 0, s, Guise::BelowExponent);
  const BoxRect& base = Node(Child(inner, 0)).box;
  const BoxRect& index = Node(Child(inner, 1)).box;
  // The index was moved left by the correction; adding it back finds the true right edge of the
  // inner base.
  const int x = index.left + CorrectionOf(Child(inner, 0), s) + s.size / 16;
  // Boxes count from the top, so up(subscripted) - index.top is the height of the index's top
  // above the baseline. With 18 - 12 = 6 and an exponent reaching 2 below its baseline, the rise
  // must be at least 8 for the two not to overlap.
  const int clearOfIndex = s.up(subscripted) - index.top + s.script().down(exponent);
  const int rise = std::max(RiseOf(exponent, base.ascent + s.drop, s), clearOfIndex);
  return WithScript(std::move(subscripted), std::move(exponent), x, rise, s);
}

Figure OfAdjoint(Term term, const Style& s) { return RaisedOperand(term, s.script().text("T"), s); }

// ---- Brackets and matrices

Figure OfParentheses(Term term, const Style& s) {
  // A matrix draws its own brackets, and Bare means that these are hidden or replaced; a second
  // pair would be wrong in both cases.
  if (Is(Child(term, 0), Kind::Matrix) || s.guise == Guise::Bare) return Operand(term, 0, s);
  return InNextBrackets(Child(term, 0), s.as(Guise::Plain));
}

Figure OfAbsoluteValue(Term term, const Style& s) {
  // Bars take the place of a matrix's brackets. They are outside the bracket cycle, so brackets
  // within do not advance on their account.
  const Guise guise = Is(Child(term, 0), Kind::Matrix) ? Guise::Bare : Guise::Plain;
  return Fenced(Operand(term, 0, s, guise), kBars, s);
}

Figure OfApplication(Term term, const Style& s) {
  Figure argument = Operand(term, 1, s);
  // A row matrix already comes fenced from OfMatrix, giving f(x, y). Other arguments get round
  // brackets at any depth.
  if (!IsRowMatrix(Child(term, 1))) argument = Fenced(std::move(argument), kRound, s);
  return Row(Operand(term, 0, s), std::move(argument));
}

// Measures all cells first, since a column's width is known only after its last row. Cases keep
// the full size and align left; a matrix is one level smaller with centred cells.
Figure Grid(Term matrix, const Style& s) {
  const auto [rows, columns] = GetMatrixDims(matrix);
  const bool isCases = s.guise == Guise::Cases;
  const int columnGap = isCases ? s.size : 3 * s.size / 4;
  const int rowGap = s.size / 3;

  std::vector<Figure> cells;
  std::vector<int> widths(columns);
  for (int i = 0; i < rows * columns; ++i) {
    cells.push_back(Operand(matrix, i, isCases ? s : s.smaller()));
    widths[i % columns] = std::max(widths[i % columns], cells.back().width);
  }

  Figure stack;
  for (int row = 0; row < rows; ++row) {
    Figure line;
    // x moves on by the width of the column just placed, and column is incremented within the same
    // step.
    for (int column = 0, x = 0; column < columns; x += widths[column++] + columnGap) {
      Figure& cell = cells[row * columns + column];
      const int indent = isCases ? 0 : (widths[column] - cell.width) / 2;
      line.put(std::move(cell), x + indent, 0);
    }
    // The first row starts at 0, so the stack has no ascent and its descent is the bottom of the
    // last row.
    stack.putByTop(std::move(line), 0, row == 0 ? 0 : stack.descent + rowGap);
  }
  // Shifts the stack to be centred on the axis: a height of 31 gives 16 above and 15 below.
  const int middle = (stack.height() + 1) / 2;
  return std::move(Figure().putByTop(std::move(stack), 0, -middle));
}

// Bare and Cases leave out the round brackets because the caller draws its own sign or wants none.
// One row is set as a list with commas, not as a grid.
Figure OfMatrix(Term matrix, const Style& s) {
  if (s.guise == Guise::Cases) return Grid(matrix, s);
  Figure content =
      IsRowMatrix(matrix) ? OfList(matrix, s) : Row(Space(s.thin), Grid(matrix, s), Space(s.thin));
  return s.guise == Guise::Bare ? content : Fenced(std::move(content), kRound, s);
}

Figure OfConditional(Term term, const Style& s) {
  Figure cases =
      Operand(term, 0, s, Is(Child(term, 0), Kind::Matrix) ? Guise::Cases : Guise::Plain);
  // The brace is measured while the cases are still here, and has no partner on the right.
  Figure brace = Delimiter(Shape::BraceLeft, cases, s);
  return Row(std::move(brace), Space(s.thin), std::move(cases));
}

// ---- Calculus

Figure OfIntegral(Term integral, const Style& s) {
  Figure integrand = Operand(integral, 0, s);
  Figure lower = ChildCount(integral) > 1 ? Operand(integral, 1, s.script()) : Figure();
  Figure upper = ChildCount(integral) > 2 ? Operand(integral, 2, s.script()) : Figure();
  // The sign must be tall enough for three things: a minimum look, the integrand and both bounds
  // stacked. At size 16 these ask for 36, the integrand plus 4, and the bounds plus 2.
  const int height = std::max({9 * s.size / 4, integrand.height() + s.size / 4,
                               lower.height() + upper.height() + s.size / 8});
  // Normally half the height is above the axis. At size 16 an integrand 10 up and 90 down makes
  // the height 104, and the clamp cuts the ascent from 52 to 10 + 32 = 42.
  const int ascent = std::clamp((height + 1) / 2, integrand.ascent - Overshoot(s),
                                integrand.ascent + Overshoot(s));
  Figure sign = Tall(Shape::Integral, ascent, height - ascent, s);
  // Taken before the bounds are put, since each put may widen or heighten the sign.
  const int right = sign.width;
  const int top = -sign.ascent;
  const int bottom = sign.descent;

  // The lower bound tucks in under the slanted foot, the upper stands just clear of the head.
  if (ChildCount(integral) > 1) sign.putByBottom(std::move(lower), right - 3 * s.size / 8, bottom);
  if (ChildCount(integral) > 2) sign.putByTop(std::move(upper), right + s.size / 16, top);
  return Row(std::move(sign), Space(s.thin), std::move(integrand));
}

// `belowTop` and `aboveBottom` count from the sign's axis.
Figure WithLimits(Figure sign, Figure below, int belowTop, Figure above = {}, int aboveBottom = 0) {
  // The widest of the three sets the width and the others are centred on it.
  const int width = std::max({sign.width, below.width, above.width});
  const int signLeft = (width - sign.width) / 2;
  const int belowLeft = (width - below.width) / 2;
  const int aboveLeft = (width - above.width) / 2;

  Figure figure;
  figure.put(std::move(sign), signLeft, 0).putByTop(std::move(below), belowLeft, belowTop);
  // An empty figure put here would still raise the ascent to the gap above the sign.
  if (above.width > 0) figure.putByBottom(std::move(above), aboveLeft, aboveBottom);
  return figure;
}

// The children from `index` on are the index, or a whole range, then the bounds.
Figure IteratedSign(Shape shape, Term term, int index, const Style& s) {
  // From `index` on, one child is a whole range, two are an index and its lower bound joined by an
  // equals sign, and a third goes above.
  const Style script = s.script();
  const int gap = s.size / 8;
  Figure sign = Figure::ofShape(shape, 4 * s.size / 3, s.size);
  const int top = -sign.ascent;
  const int bottom = sign.descent;

  Figure below = Operand(term, index, script);
  if (index + 1 < ChildCount(term))
    below.add(script.sign(SymbolChar::Equal)).add(Operand(term, index + 1, script));
  Figure above = index + 2 < ChildCount(term) ? Operand(term, index + 2, script) : Figure();
  return WithLimits(std::move(sign), std::move(below), bottom + gap, std::move(above), top - gap);
}

// Sets the sign and its limits alone. A summation's children start with the index, whereas an
// iterated product has its body at 0 and its index at 1.
Figure OfSummation(Term term, const Style& s) { return IteratedSign(Shape::Sum, term, 0, s); }

Figure OfIteratedProduct(Term term, const Style& s) {
  return Row(IteratedSign(Shape::Product, term, 1, s), Space(s.thin), Operand(term, 0, s));
}

Figure OfLimit(Term limit, const Style& s) {
  const Style script = s.script();
  Figure value = Operand(limit, 1, script);
  // A one-sided limit shows its side as a small plus or minus raised on the value, one script
  // level further down.
  if (const LimitDirection from = DirectionOfLimit(limit); from != LimitDirection::TwoSided) {
    const SymbolChar side =
        from == LimitDirection::FromAbove ? SymbolChar::Plus : SymbolChar::Minus;
    value = Raised(std::move(value), script.script().sign(side), script.size / 16, script);
  }
  Figure below = Row(Operand(limit, 0, script), script.sign(SymbolChar::Arrow), std::move(value));
  // Limits start size / 8 under the baseline of "lim", which lies s.drop below the axis.
  return Row(WithLimits(s.text("lim"), std::move(below), s.drop + s.size / 8), Space(s.thin),
             Operand(limit, 2, s));
}

Figure OfEvaluateAt(Term term, const Style& s) {
  Figure row = Operand(term, 0, s);
  const int above = row.ascent + s.size / 8;
  const int below = row.descent + s.size / 8;
  const int barWidth = ShapeWidth(Shape::Bar, above + below, s.size);
  // add returns the row itself, so x is its width with the bar, and both bounds start there.
  const int x = row.add(Figure::ofShape(Shape::Bar, barWidth, above, below, s.size)).width;

  if (ChildCount(term) > 1) {
    Figure lower = Operand(term, 1, s.script());
    // Puts the baseline of the lower bound level with the foot of the bar, unless its top would
    // then rise over the axis. The upper bound is likewise kept from reaching below the axis, so
    // the two cannot collide.
    const int axis = std::max(below - s.script().drop, lower.ascent);
    row.put(std::move(lower), x, axis);
  }
  if (ChildCount(term) > 2) {
    Figure upper = Operand(term, 2, s.script());
    const int axis = std::max(above - s.script().drop, upper.descent);
    row.put(std::move(upper), x, -axis);
  }
  return row;
}

Figure DerivativeSign(DerivativeStyle style, const Style& s) {
  if (style == DerivativeStyle::DOverDx) return s.text("d", FontRole::Italic);
  if (style == DerivativeStyle::Total) return s.text("D", FontRole::Italic);
  return Row(s.sign(SymbolChar::RoundD, FontRole::ItalicSymbol), Space(s.size / 16));
}

// The fraction styles repeat the sign above and below the bar, with the variable below. Other
// styles hang the variable on the sign as an index.
Figure DerivativeOperator(Term term, const Style& s) {
  const DerivativeStyle style = StyleOfDerivative(term);
  if (style == DerivativeStyle::DOverDx || style == DerivativeStyle::POverPx) {
    const Style part = FractionPart(s);
    const Figure sign = DerivativeSign(style, part);
    return Stacked(sign, Row(sign, Operand(term, 0, part.lowered())), s);
  }
  const Figure sign = DerivativeSign(style, s);
  const Figure variable = Operand(term, 0, s.script());
  return WithScript(sign, variable, sign.width, -SinkOf(variable, s), s);
}

Figure OfDerivative(Term term, const Style& s) {
  Figure row = DerivativeOperator(term, s);
  // With a single child the operator stands alone.
  if (ChildCount(term) > 1) row.skip(s.thin).add(Operand(term, 1, s));
  return row;
}

// A kind not named here is set as a list with commas, so a new kind needs its own entry to look
// otherwise.
constexpr auto kLayoutKindTable = KindTable<Figure (*)(Term, const Style&)>(OfList)
                                      .with(kLeafKinds, OfLeaf)
                                      .with(Kind::Sum, OfSum)
                                      .with(Kind::Negation, OfNegation)
                                      .with(Kind::Product, OfProduct)
                                      .with(kRelationKinds, OfInfix)
                                      .with({Kind::CrossProduct, Kind::DotProduct}, OfInfix)
                                      .with(Kind::Range, OfRange)
                                      .with(Kind::Factorial, OfFactorial)
                                      .with(Kind::Quotient, OfQuotient)
                                      .with(Kind::SquareRoot, OfSquareRoot)
                                      .with(Kind::Root, OfRoot)
                                      .with(Kind::Subscript, OfSubscript)
                                      .with(Kind::Power, OfPower)
                                      .with(Kind::Adjoint, OfAdjoint)
                                      .with(Kind::Parentheses, OfParentheses)
                                      .with(Kind::AbsoluteValue, OfAbsoluteValue)
                                      .with(Kind::Application, OfApplication)
                                      .with(Kind::Matrix, OfMatrix)
                                      .with(Kind::Conditional, OfConditional)
                                      .with(Kind::Integral, OfIntegral)
                                      .with(Kind::Summation, OfSummation)
                                      .with(Kind::IteratedProduct, OfIteratedProduct)
                                      .with(Kind::Limit, OfLimit)
                                      .with(Kind::EvaluateAt, OfEvaluateAt)
                                      .with(Kind::Derivative, OfDerivative);

}  // namespace

// The way in for other code. It sets one level; nested terms come in as finished figures through
// ChildFigure.
Figure DescribeFormula(Term term, const Setting& setting) {
  return kLayoutKindTable[KindOf(term)](term, Style(setting));
}

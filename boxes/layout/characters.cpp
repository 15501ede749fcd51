/*
 * Turns the style of a word or pseudo character into fonts and measures, draws it, and converts
 * between caret places and widths. LayOutCharacters must run first, because everything else reads
 * the resolved style, points and em it stores in the box. Fonts are looked up on first use and
 * kept in the box. Measuring and drawing both split text into runs of one font through ForEachRun,
 * so that drawn pieces land where they were measured.
 */
#include "boxes/layout/characters.h"

#include <algorithm>

#include "boxes/layout/arrangement.h"
#include "boxes/layout/draw.h"
#include "boxes/layout/marks.h"
#include "boxes/layout/smooth_shapes.h"
#include "portable/ui/ports/port.h"

namespace {

// 12 points become 9 at level 1 and 7 at deeper levels. The minimum applies before doubling, so
// doubled text never falls below twice kMinPoints.
int PointsAtLevel(int points, const LayoutSetting& setting) {
  if (setting.level > 0) points = setting.level == 1 ? 3 * points / 4 : 7 * points / 12;
  return std::max(points, kMinPoints) * (setting.doubled ? 2 : 1);
}

bool IsItalicLetter(const eChar& box) {
  const auto* pseudo = BoxAs<ePseudo>(&box);
  return pseudo && (pseudo->kind == PseudoKind::ScriptEll || pseudo->kind == PseudoKind::HBar);
}

std::string_view LetterOf(const ePseudo& box) { return box.kind == PseudoKind::HBar ? "h" : "l"; }

// Letters and other characters get separate fonts only for slants from StyleSlant::Letters
// upwards, so the order of that enum matters. A known function name turns upright as a whole.
eChar::Fonts FindFonts(const eChar& box) {
  ExprStyle style = UnpackStyle(box.resolvedStyle);
  const auto* word = BoxAs<eWord>(&box);
  if (IsItalicLetter(box)) {
    style.italic = StyleSlant::Italic;
    // These boxes draw a plain "h" or "l", which the symbol font would show as some other sign.
    if (style.hasSymbolFont()) style.font = StyleOf(StandardStyle::Default).font;
  }
  if (style.italic == StyleSlant::LettersButFunctions && word && IsKnownFunctionName(word->text))
    style.italic = StyleSlant::Upright;

  const int letters = FontOfStyle(style, box.points);
  if (style.italic < StyleSlant::Letters) return {letters, letters};
  style.italic = StyleSlant::Upright;
  return {letters, FontOfStyle(style, box.points)};
}

eChar::Fonts FontsOf(const eChar& box) {
  // The entry depends on resolvedStyle and points, so whoever changes those must reset it.
  if (!box.fonts) box.fonts = FindFonts(box);
  return *box.fonts;
}

// Calls `use` with each piece of the text that has one font.
template <class Use>
void ForEachRun(std::string_view text, eChar::Fonts fonts, Use use) {
  const auto fontOf = [&](char c) {
    return oCharClass(c) == CharClass::Letter ? fonts.letters : fonts.others;
  };
  while (!text.empty()) {
    const int font = fontOf(text[0]);
    // The first character always matches its own font, so a run has at least one character and the
    // loop ends.
    const std::size_t length =
        std::ranges::find_if(text, [&](char c) { return fontOf(c) != font; }) - text.begin();
    use(text.substr(0, length), font);
    text.remove_prefix(length);
  }
}

int WidthOfText(std::string_view text, const eChar& box, const oMeasurePort& port) {
  int width = 0;
  ForEachRun(text, FontsOf(box),
             [&](std::string_view run, int font) { width += port.stringWidth(run, font); });
  return Bounded(width);
}

int ItalicCorrection(std::string_view text, const eChar& box, const oMeasurePort& port) {
  int correction = 0;
  ForEachRun(text, FontsOf(box), [&](std::string_view run, int font) {
    // Each run overwrites the last, so only the final one counts: ink reaching 13 with an advance
    // of 11 gives 2. Ink that stays inside its advance gives 0.
    correction = port.stringBox(run, font).right - port.stringWidth(run, font);
  });
  return std::max(correction, 0);
}

int WidthOfPseudo(const ePseudo& box, const oMeasurePort& port) {
  const int e = box.size;
  switch (box.kind) {
    case PseudoKind::Space: return e / 4;
    case PseudoKind::ThinSpace: return e / 6;
    case PseudoKind::Tab: return 2 * e;
    case PseudoKind::DotsDown: return e / 3;
    case PseudoKind::ScriptEll:
    case PseudoKind::HBar: return WidthOfText(LetterOf(box), box, port);
    default: return e;
  }
}

// Centres the sign on the axis: with an em of 24 it is 32 high and runs from -22 to 10 around the
// baseline. The word must not be empty.
void LayOutBigOperator(eWord& word) {
  const Shape sign =
      word.text[0] == static_cast<char>(SymbolChar::Sum) ? Shape::Sum : Shape::Product;
  const int high = 4 * word.size / 3;
  Arrangement parts(word);
  parts.addShape(sign, 0, parts.axis() - high / 2, high);
  parts.finish();
}

PortColor ColourOf(const eChar& box, const oGraphPort& port) {
  const ExprStyle& style = UnpackStyle(box.resolvedStyle);
  // In palette drawing, foreground ink in either the resolved or the box's own style overrides an
  // own colour.
  const bool plainInk = gPaletteDrawing && (style.ink == kForegroundInk ||
                                            UnpackStyle(box.style).ink == kForegroundInk);
  return style.colourUse == ColourUse::Own && !plainInk ? Color332ToRGB(style.colour)
                                                        : port.foreground;
}

void DrawText(std::string_view text, const eChar& box, oGraphPort& port, BoxPoint origin) {
  int x = origin.x;
  ForEachRun(text, FontsOf(box), [&](std::string_view run, int font) {
    port.drawStringColored(run, font, x, origin.y + box.up(), ColourOf(box, port));
    // The advance after the last run is not needed, which saves a measurement.
    if (run.end() != text.end()) x += port.stringWidth(run, font);
  });
}

// dx and dy give the direction from dot to dot, with y growing downwards, so a dy of -1 rises to
// the right. The middle dot sits on the axis; an em of 24 and a width of 24 put the centres at x
// 4, 12 and 20.
void DrawThreeDots(const ePseudo& box, oGraphPort& port, BoxPoint origin, int dx, int dy) {
  const double radius = std::max(2, box.size / 10) / 2.;
  const int step = box.size / 3;
  for (const int i : {-1, 0, 1}) {
    const Vertex centre{box.width() / 2. + i * dx * step, 1. * box.box.ascent + i * dy * step};
    Outline::Ellipse(centre, radius, radius).fill(port, origin, ColourOf(box, port));
  }
}

void DrawBlank(const ePseudo& box, oGraphPort& port, BoxPoint origin, bool showInvisibles) {
  // A blank carries the underline across the gap between two words.
  if (box.kind == PseudoKind::Space && UnpackStyle(box.resolvedStyle).underline == StyleSwitch::On)
    DrawText(" ", box, port, origin);
  if (!showInvisibles || box.kind == PseudoKind::ThinSpace) return;

  const MarkKind kind = box.kind == PseudoKind::Tab ? MarkKind::ArrowRight : MarkKind::Dot;
  const int high = MarkHeight(kind, box.size), top = origin.y + box.box.ascent - high / 2;
  const int margin = kind == MarkKind::Dot ? 0 : box.size / 8;
  DrawMark(port, MarkVariant::Of(kind),
           {origin.x + margin, top, origin.x + box.width() - margin, top + high}, box.size,
           kInvisiblesGrey);
}

void DrawPseudo(const ePseudo& box, oGraphPort& port, BoxPoint origin, bool showInvisibles) {
  switch (box.kind) {
    case PseudoKind::DotsAcross: return DrawThreeDots(box, port, origin, 1, 0);
    case PseudoKind::DotsDown: return DrawThreeDots(box, port, origin, 0, 1);
    case PseudoKind::DotsRising: return DrawThreeDots(box, port, origin, 1, -1);
    case PseudoKind::DotsFalling: return DrawThreeDots(box, port, origin, 1, 1);
    case PseudoKind::HBar: {
      // The bar spans the middle half of the letter, 15 units above the baseline for an em of 24;
      // the letter itself follows by falling through.
      const int left = origin.x + box.width() / 4, top = origin.y + box.up() - 5 * box.size / 8;
      port.fillRect({left, top, left + box.width() / 2, top + RuleThickness(box.size)},
                    ColourOf(box, port));
      [[fallthrough]];
    }
    case PseudoKind::ScriptEll: return DrawText(LetterOf(box), box, port, origin);
    default: return DrawBlank(box, port, origin, showInvisibles);
  }
}

}  // namespace

int EmOfPoints(int points, const LayoutSetting& setting) {
  return PointsToUnits(PointsAtLevel(points, setting), setting.scale);
}

// Style, points and em come first because the measuring below reads them, and the fonts of an
// earlier layout must be dropped before it.
void LayOutCharacters(eChar& box, const oMeasurePort& port) {
  const ExprStyle style = ResolveStyle(UnpackStyle(box.style), UnpackStyle(box.setting.base));
  box.resolvedStyle = PackStyle(style);
  box.points = PointsAtLevel(style.size, box.setting);
  // Takes style.size, not box.points, since EmOfPoints applies the level itself: at level 1, 12
  // points would otherwise shrink to 9 and then to 6.
  box.size = EmOfPoints(style.size, box.setting);
  box.italicCorrection = 0;
  box.fonts.reset();
  // The cast is unchecked, so bigOperator may be set only for an eWord.
  if (box.setting.bigOperator) return LayOutBigOperator(static_cast<eWord&>(box));

  const auto* word = BoxAs<eText>(&box);
  const int e = box.size;
  const int wide = word ? WidthOfText(word->text, box, port)
                        : WidthOfPseudo(static_cast<const ePseudo&>(box), port);
  if (word) box.italicCorrection = ItalicCorrection(word->text, box, port);
  // Squeezing takes a quarter off the height and the part above the baseline: for an em of 24, 18
  // and 13 instead of 24 and 18.
  if (style.squeeze == StyleSwitch::On)
    SetMeasures(box, wide, 9 * e / 16, 3 * e / 4);
  else
    SetMeasures(box, wide, 3 * e / 4, e);
}

void DrawCharacters(const eChar& box, oGraphPort& port, BoxPoint origin, bool showInvisibles) {
  if (box.setting.bigOperator) return DrawShapesOf(box, port, origin, ColourOf(box, port));
  if (const auto* word = BoxAs<eText>(&box)) return DrawText(word->text, box, port, origin);
  DrawPseudo(static_cast<const ePseudo&>(box), port, origin, showInvisibles);
}

// Counts characters, not bytes: 2 characters of an eAsian are 4 bytes. The port uses the scale of
// the layout, so that the result compares with width().
int WidthOfCharacters(const eText& word, int count) {
  if (count >= word.characterCount()) return word.width();
  return WidthOfText(std::string_view(word.text).substr(0, count * word.bytesPerCharacter()), word,
                     oMeasurePort(word.setting.scale));
}

// A binary search that relies on prefix widths not shrinking. A character is passed once x reaches
// its middle: with widths 0, 10 and 20, x 14 answers 1 and x 15 answers 2. An empty word answers
// 0.
int CharactersLeftOf(const eText& word, int x) {
  const auto isPassed = [&](int k) {
    return x >= (WidthOfCharacters(word, k) + WidthOfCharacters(word, k + 1)) / 2;
  };
  int passed = 0;
  for (int end = word.characterCount(); passed < end;) {
    const int middle = (passed + end) / 2;
    isPassed(middle) ? passed = middle + 1 : end = middle;
  }
  return passed;
}

InkHeight InkOfWord(const eText& word, const oMeasurePort& port) {
  // Measures the whole word in its letters font, without splitting it into runs.
  const BoxRect ink = port.stringBox(word.text, FontsOf(word).letters);
  return {ink.descent, ink.height() - ink.descent};
}

#include "view/layout/leaf_runs.h"

#include <algorithm>

#include "engine/terms/payload.h"
#include "view/layout/metrics.h"
#include "view/layout/notation.h"
#include "view/layout/term_layout.h"

namespace {

void Append(LeafRunList& list, LeafRun run) {
  run.x = list.width;
  list.width += gDrawPort->stringWidth(run.text, run.font);
  list.runs.push_back(std::move(run));
}

LeafRun SpecialRun(char code, const RunFonts& fonts) {
  if (code == kHBar) return {.text = "h", .font = fonts.italic, .count = 1, .barred = true};
  if (code == kScriptL) return {.text = "l", .font = fonts.italic, .count = 1};
  return {.text = {SpecialCharSymbolByte(code)}, .font = fonts.symbol, .count = 1};
}

// `like` gives the runs their rise and the place of the text in the leaf.
void AppendText(LeafRunList& list, std::string_view text, const RunFonts& fonts,
                const LeafRun& like = {}) {
  const auto isSign = [&](char c) { return IsSpecialChar(c) || (c == '-' && like.rise != 0); };
  for (auto start = text.begin(); start != text.end();) {
    const auto end = isSign(*start) ? start + 1 : std::find_if(start, text.end(), isSign);
    LeafRun run{.text = {start, end}, .font = fonts.text, .count = static_cast<int>(end - start)};
    if (IsSpecialChar(*start))
      run = SpecialRun(*start, fonts);
    else if (isSign(*start))
      run.font = fonts.symbol;
    run.rise = like.rise;
    run.size = like.size;
    run.first = like.first + static_cast<int>(start - text.begin());
    Append(list, std::move(run));
    start = end;
  }
}

RunFonts UprightFonts(int level) {
  return {TermFont(FontRole::Text, level), TermFont(FontRole::Symbol, level),
          TermFont(FontRole::Italic, level)};
}

LeafRun Raised(int level) {
  return {.rise = 2 * TextSizeAt(level) / 5, .size = TextSizeAt(level + 1)};
}

// Makes room for the ink by which a slanted letter, such as f or j, leaves its advance.
void AppendItalic(LeafRunList& list, char letter, int level) {
  const FontId italic = TermFont(FontRole::Italic, level);
  AppendText(list, {&letter, 1}, {italic, TermFont(FontRole::ItalicSymbol, level), italic});
  LeafRun& run = list.runs.back();
  const BoxRect ink = gDrawPort->stringBox(run.text, run.font);
  const int before = std::max(0, -ink.left - TextSizeAt(level) / 16);
  list.correction = std::max(0, run.x + ink.right - list.width);
  run.x += before;
  list.width += before + list.correction;
}

LeafRunList NameRuns(Term name, std::string_view text, int level) {
  if (!IsItalicName(name)) return TextRunsOf(text, UprightFonts(level));
  LeafRunList list;
  AppendItalic(list, text[0], level);
  AppendText(list, text.substr(1), UprightFonts(level), {.first = 1});
  if (text.size() > 1) list.correction = 0;
  return list;
}

LeafRunList NumberRuns(std::string_view text, int level) {
  const RunFonts fonts = UprightFonts(level);
  const std::size_t mark = text.find(kExponentMark);
  LeafRunList list;
  // Only the edited cell of a table has its sign in its text.
  const int signs = text.starts_with('-');
  if (signs) Append(list, {.text = "-", .font = fonts.symbol, .count = 1});
  AppendText(list, text.substr(0, mark).substr(signs), fonts, {.first = signs});
  if (mark == std::string_view::npos) return list;

  const int position = static_cast<int>(mark);
  const std::string cross{static_cast<char>(SymbolChar::Cross)};
  Append(list, {.text = cross, .font = fonts.symbol, .first = position, .count = 1});
  Append(list, {.text = "10", .font = fonts.text});
  LeafRun exponent = Raised(level);
  exponent.first = position + 1;
  AppendText(list, text.substr(mark + 1), UprightFonts(level + 1), exponent);
  return list;
}

LeafRunList WildcardRuns(char letter, int level) {
  LeafRunList list;
  AppendText(list, "?", UprightFonts(level + 1), Raised(level));
  AppendItalic(list, letter, level);
  return list;
}

int XOfPosition(const LeafRunList& list, int position) {
  if (position <= 0) return 0;
  for (const LeafRun& run : list.runs) {
    const int before = position - run.first;
    if (before >= 0 && before < run.count)
      return run.x + gDrawPort->stringWidth(std::string_view(run.text).substr(0, before), run.font);
  }
  return list.width;
}

}  // namespace

LeafRunList TextRunsOf(std::string_view text, const RunFonts& fonts) {
  LeafRunList list;
  AppendText(list, text, fonts);
  return list;
}

LeafRunList LeafRuns(Term leaf, int level) {
  const std::string text = ShownText(leaf);
  if (Is(leaf, Kind::Wildcard)) return WildcardRuns(WildcardLetter(leaf), level);
  return IsAnyName(leaf) ? NameRuns(leaf, text, level) : NumberRuns(text, level);
}

Figure FigureOfRuns(const LeafRunList& list, int size) {
  Figure figure = Figure::strut(size);
  for (const LeafRun& run : list.runs) {
    const int runSize = run.rise ? run.size : size;
    const int baseline = BaselineDrop(size) - run.rise;
    Figure text = Figure::ofText(run.text, run.font, runSize);
    if (run.barred) {
      Figure bar = Figure::ofShape(Shape::FractionBar, 3 * text.width / 4, RuleThickness(runSize),
                                   0, runSize);
      figure.put(std::move(bar), run.x + text.width / 8, baseline - runSize / 2);
    }
    figure.put(std::move(text), run.x, baseline - BaselineDrop(runSize));
  }
  figure.width = list.width;
  return figure;
}

int CaretX(Term leaf, int position) {
  return XOfPosition(LeafRuns(leaf, SettingOf(leaf).level), position);
}

int CaretPositionAt(Term leaf, int x) {
  const LeafRunList list = LeafRuns(leaf, SettingOf(leaf).level);
  const int length = static_cast<int>(ShownText(leaf).size());
  int position = 0;
  while (position < length &&
         2 * x >= XOfPosition(list, position) + XOfPosition(list, position + 1))
    ++position;
  return position;
}

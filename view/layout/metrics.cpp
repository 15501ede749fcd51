#include "view/layout/metrics.h"

#include <algorithm>
#include <array>
#include <bit>

#include "portable/runtime/scoped.h"
#include "view/layout/leaf_runs.h"

namespace {

constexpr int kLeastTextSize = 4;
constexpr int kSmallestIcon = 8;
constexpr int kHighestIconLevel = 5;

struct LevelFonts {
  int points = 0;
  std::array<FontId, 4> byRole{};
};

Looks gLooks;
std::array<LevelFonts, kSmallestLevel + 1> gFonts;

FontId Variant(FontId font, FamilyId family, bool italic) {
  FontKey key = FontKeyOf(font);
  key.family = family;
  key.italic = italic;
  return FindOrAddFontEntry(key);
}

void FindFonts() {
  for (int level = 0; level <= kSmallestLevel; ++level) {
    const FontId text = gLooks.styles[level];
    const FontKey key = FontKeyOf(text);
    gFonts[level] = {
        key.size,
        {text, Variant(text, key.family, gLooks.italics), Variant(text, SymbolFamily(), false),
         Variant(text, SymbolFamily(), gLooks.italics)}};
  }
  gTextFontId = gLooks.styles[0];
}

Figure StyledText(NotebookStyle style, std::string_view text) {
  const FontId font = StyleFont(style);
  const FontKey key = FontKeyOf(font);
  const FontId symbol = Variant(font, SymbolFamily(), false);
  const RunFonts fonts{font, symbol, Variant(font, key.family, true)};
  return FigureOfRuns(TextRunsOf(text, fonts), PointsAsUnits(key.size));
}

}  // namespace

Looks LooksOf(const NotebookStyles& styles, const NotebookPrefs& prefs) {
  return {styles,           prefs.italics,  prefs.looseSpacing, prefs.autoCollapsar,
          prefs.showRulers, prefs.showIcons};
}

const Looks& CurrentLooks() { return gLooks; }

oGraphPort& ScreenLayoutPort() {
  static oGraphPort port;
  return port;
}

void LoadEditorMetrics() {
  const NotebookPrefs prefs;
  gDrawPort = &ScreenLayoutPort();
  gLooks = LooksOf(BuildNotebookStyles(prefs), prefs);
  FindFonts();
  ComputeLayoutMetrics(*gDrawPort);
}

void ComputeLayoutMetrics(const oMeasurePort& port) {
  const auto sizeAt = [&](int level) {
    return std::max(kLeastTextSize, PointsToUnits(gFonts[level].points, port.scale));
  };
  gLineUnit = port.scale;
  gHalfLineUnit = gLineUnit / 2;
  gQuarterLineUnit = gLineUnit / 4;
  gLineWeight = port.unitsPerPoint;
  gHalfLineWeight = std::max(1, gLineWeight / 2);
  gQuarterLineWeight = std::max(1, gHalfLineWeight / 2);
  gVectorLineWeight = 2 * gLineWeight;
  gTextSize = sizeAt(0);
  gLevel1TextSize = sizeAt(1);
  gLevel2TextSize = sizeAt(2);

  const unsigned lineInIcons = (gTextSize + gTextSize / 4) / (2 * kSmallestIcon);
  gIconLevel = std::min<int>(kHighestIconLevel, std::bit_width(lineInIcons));
  gIconSize = kSmallestIcon << gIconLevel;
}

void SetDrawPort(oGraphPort& port) {
  gDrawPort = &port;
  if (port.scale != gLineUnit) ComputeLayoutMetrics(port);
}

void UseLooks(const Looks& looks) {
  if (looks == gLooks) return;
  gLooks = looks;
  FindFonts();
  ComputeLayoutMetrics(*gDrawPort);
}

void UseNotebookStyles(const NotebookStyles& styles) {
  UseLooks(LooksOf(styles, gCurrentPrefs ? *gCurrentPrefs : NotebookPrefs{}));
}

DrawScope::DrawScope(oGraphPort& port, const Notebook* notebook)
    : DrawScope(port, notebook ? LooksOf(notebook->styles, notebook->prefs) : gLooks) {
  if (!notebook || notebook == gCurrentNotebook) return;
  lentOptions_ = notebook->prefs;
  gEngineOptions = &lentOptions_;
}

DrawScope::DrawScope(oGraphPort& port, const Looks& looks)
    : port_(gDrawPort), looks_(gLooks), clipBox_(gTermClipBox) {
  SetDrawPort(port);
  UseLooks(looks);
}

DrawScope::~DrawScope() {
  if (gEngineOptions == &lentOptions_) gEngineOptions = options_;
  SetDrawPort(*port_);
  UseLooks(looks_);
  gTermClipBox = clipBox_;
}

BoxRect WithInkMargin(BoxRect box) {
  const int margin = std::max(gQuarterLineUnit, 2 * box.height() / 3);
  InsetBoxRect(box, -margin, -margin);
  return box;
}

int TextSizeAt(int level) {
  if (level == 0) return gTextSize;
  return level == 1 ? gLevel1TextSize : gLevel2TextSize;
}

FontId TermFont(FontRole role, int level) {
  return gFonts[std::min(level, kSmallestLevel)].byRole[static_cast<int>(role)];
}

FontId StyleFont(NotebookStyle style) { return gLooks.styles[static_cast<int>(style)]; }

int DrawStyledText(NotebookStyle style, std::string_view text, const BoxRect& box) {
  const Figure figure = StyledText(style, text);
  // Outside the drawing of terms the clip box is stale, and would hide the text.
  const ScopedSet unclipped(gTermClipBox, gDrawPort->bounds);
  figure.drawMarks(box.left, box.baseline(), gDrawPort->foreground);
  return figure.width;
}

int MeasureStyledText(NotebookStyle style, std::string_view text) {
  return StyledText(style, text).width;
}

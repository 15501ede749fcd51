// The port, fonts and measures with which statements are laid out and drawn.
#pragma once

#include <string_view>

#include "notebook/notebook.h"
#include "portable/ui/ports/port.h"

inline constexpr int kSmallestLevel = 2;

// Never null once the metrics are loaded. Between drawings it measures for the screen.
inline oGraphPort* gDrawPort = nullptr;
// The box of the term being drawn, in the port's coordinates.
inline BoxRect gTermRect;
// Terms that miss this box are not drawn.
inline BoxRect gTermClipBox;

// All in units of the port.
inline int gLineUnit = 0;  // 16 points
inline int gHalfLineUnit = 0;
inline int gQuarterLineUnit = 0;
inline int gLineWeight = 0;  // one point
inline int gHalfLineWeight = 0;
inline int gQuarterLineWeight = 0;
inline int gVectorLineWeight = 0;
inline const int& gStatementLineWidth = gHalfLineWeight;
inline int gTextSize = 0;
inline int gLevel1TextSize = 0;
inline int gLevel2TextSize = 0;
inline int gIconLevel = 0;
inline int gIconSize = 0;
inline const int& gSpacingUnit = gIconSize;
inline FontId gTextFontId = kDefaultFont;

// The fonts of a notebook, and those of its preferences that show.
struct Looks {
  NotebookStyles styles{};
  bool italics = true;
  bool looseSpacing = false;
  bool autoCollapsar = false;
  bool showRulers = false;
  int showIcons = kIconsAlways;

  bool operator==(const Looks&) const = default;
};
Looks LooksOf(const NotebookStyles& styles, const NotebookPrefs& prefs);
const Looks& CurrentLooks();

// The screen, and the fonts of a new notebook.
void LoadEditorMetrics();
void ComputeLayoutMetrics(const oMeasurePort& port);
void SetDrawPort(oGraphPort& port);
void UseLooks(const Looks& looks);
// With the other preferences of the current notebook.
void UseNotebookStyles(const NotebookStyles& styles);
// Measures for the screen and draws nothing.
oGraphPort& ScreenLayoutPort();

// Lends the metrics to a port, and to a notebook's looks when one is given. Numbers then show the
// digits of that notebook, also while another is current.
class [[nodiscard]] DrawScope {
 public:
  explicit DrawScope(oGraphPort& port, const Notebook* notebook = nullptr);
  DrawScope(oGraphPort& port, const Looks& looks);
  DrawScope(const DrawScope&) = delete;
  ~DrawScope();

 private:
  oGraphPort* port_;
  Looks looks_;
  BoxRect clipBox_;
  EngineOptions lentOptions_;
  EngineOptions* options_ = gEngineOptions;
};

// Accents, brackets and carets reach beyond their box, the farther the larger their font is: by up
// to half an em, where a line is squeezed to 3/4.
BoxRect WithInkMargin(BoxRect box);

int TextSizeAt(int level);
inline int PointsAsUnits(int points) { return PointsToUnits(points, gDrawPort->scale); }

// The italic roles are upright in a notebook without italics.
enum class FontRole { Text, Italic, Symbol, ItalicSymbol };
FontId TermFont(FontRole role, int level);

// The places of `NotebookStyles`.
enum class NotebookStyle { Main, Smaller, Smallest, Caption };
FontId StyleFont(NotebookStyle style);
// Special characters come from the symbol font. The text starts at the left of the box, with its
// alignment line on the box's. Both return the advance.
int DrawStyledText(NotebookStyle style, std::string_view text, const BoxRect& box);
int MeasureStyledText(NotebookStyle style, std::string_view text);

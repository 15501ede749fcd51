// Character styles. Any attribute may be left open, so that text takes the looks of the place
// where it stands; a style is applied by laying it on another.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

class oIStream;
class oOStream;

// The values of these three are stored in files.
enum class StyleSwitch : std::uint8_t { Off, On, Inherit };
enum class StyleSlant : std::uint8_t { Upright, Italic, Inherit, Letters, LettersButFunctions };
enum class ColourUse : std::uint8_t { Foreground, Own, Inherit };

inline constexpr char kOpenFont[] = "*";
inline constexpr std::size_t kMaxFontNameLength = 31;
inline constexpr int kOpenSize = -1000;  // kOpenSize + n is n steps larger
inline constexpr int kMaxSizeSteps = 20;
inline constexpr int kMinPoints = 4;
inline constexpr int kMaxPoints = 127;
inline constexpr std::uint8_t kForegroundInk = 1;
inline constexpr std::uint8_t kNameInk = 2;

struct ExprStyle {
  std::string font = kOpenFont;
  int size = kOpenSize;
  std::uint8_t colour = 0;  // 3-3-2 bits of red, green and blue
  ColourUse colourUse = ColourUse::Inherit;
  // kForegroundInk: palettes ignore the colour. kNameInk: each letter is a name of a formula, so
  // that the x y in it can be told from a word.
  std::uint8_t ink = 0;
  StyleSwitch bold = StyleSwitch::Inherit;
  StyleSlant italic = StyleSlant::Inherit;
  StyleSwitch underline = StyleSwitch::Inherit;
  StyleSwitch squeeze = StyleSwitch::Inherit;  // a line box 3/4 as high
  // Without effect; kept for the files that hold them.
  std::array<StyleSwitch, 3> extra = {StyleSwitch::Inherit, StyleSwitch::Inherit,
                                      StyleSwitch::Inherit};

  bool hasAbsoluteSize() const { return size > 0; }
  bool hasSymbolFont() const;
  auto operator<=>(const ExprStyle&) const = default;
};

inline const ExprStyle kInheritStyle;

// The places of the standard styles in their table.
enum class StandardStyle {
  Default,
  Symbol,
  UprightSymbol,
  Plain,
  Bold,
  Italic,
  Larger,
  Smaller,
  NotBold,
  Upright,
  Squeezed,
  Times,
  Underlined,
  ItalicSymbol
};

struct CharacterStyle {
  char sampleLetter;
  ExprStyle style;
};

// Not constant: palettes set the ink of the first entries.
extern std::array<CharacterStyle, 16> kCharacterStyles;
// Numbers beyond the table are the open style.
const ExprStyle& StyleOf(StandardStyle which);

// What open attributes fall back to at layout.
extern ExprStyle gExprBaseStyle;

// A style's place in the program-wide table of distinct styles, which only grows.
enum class StyleId : std::uint32_t { Inherit };
StyleId PackStyle(const ExprStyle& style);
const ExprStyle& UnpackStyle(StyleId id);

// Lays `over` on `style`: what `over` leaves open stays, a relative size steps along the ladder.
void InheritStyle(ExprStyle& style, const ExprStyle& over);
ExprStyle ResolveStyle(const ExprStyle& style, const ExprStyle& base);
// What the two have in common; open where they differ.
ExprStyle CommonStyle(const ExprStyle& a, const ExprStyle& b);
void BuildSizeLadder();

// A style's stored form, without its font name. Values out of range read as open.
using StyleNumbers = std::array<int, 14>;
ExprStyle StyleFromNumbers(const StyleNumbers& numbers, std::string_view font);
void WriteStyleNumbers(oOStream& out, const ExprStyle& style);
// The numbers, then the font name up to the end of the line.
ExprStyle ReadStyle(oIStream& in);

// The font entry for a resolved style; italic unless the style is upright.
int FontOfStyle(const ExprStyle& style, int points);

// Names such as sin and log, which stay upright among italic letters. The index is -1 for others.
int KnownFunctionIndex(std::string_view text);
bool IsKnownFunctionName(std::string_view text);

/*
 * Stores, combines and reads or writes text styles in which any attribute may be left open.
 * ResolveStyle copies a base and lays a style over it through InheritStyle; CommonStyle goes the
 * other way and opens attributes in which two styles differ. PackStyle gives equal styles one id,
 * and UnpackStyle finds the style again in the same table. That table only grows, so ids stay
 * valid while the program runs.
 */
#include "boxes/style.h"

#include <algorithm>
#include <map>
#include <vector>

#include "portable/runtime/streams.h"
#include "portable/ui/ports/fonts.h"

namespace {

// Must stay in rising order, since StepSize uses binary search on it.
constexpr std::array kSizeLadder = {6,  7,  8,  9,  10, 11, 12, 14, 16, 18, 20,  24,
                                    28, 32, 36, 42, 48, 56, 64, 72, 84, 96, 112, kMaxPoints};

constexpr auto kKnownFunctions = std::to_array<std::string_view>(
    {"lim",    "ln",      "log",     "exp",     "sin",     "cos",     "tan",
     "sec",    "csc",     "cot",     "sinh",    "cosh",    "tanh",    "sech",
     "csch",   "coth",    "arcsin",  "arccos",  "arctan",  "arcsec",  "arccsc",
     "arccot", "arcsinh", "arccosh", "arctanh", "arcsech", "arccsch", "arccoth"});

constexpr int kMaxInk = 7;
constexpr StyleSwitch kOff = StyleSwitch::Off;
constexpr StyleSwitch kOn = StyleSwitch::On;

ExprStyle DefaultStyle() {
  return {.font = "Times",
          .size = 12,
          .colourUse = ColourUse::Foreground,
          .bold = kOff,
          .italic = StyleSlant::Upright,
          .underline = kOff,
          .squeeze = kOff,
          .extra = {kOff, kOff, kOff}};
}

// The vector is indexed by id and points at the map's keys, which stay where they are as the map
// grows. `ids` must be declared before `styles`, whose first entry is taken from it.
struct StyleTable {
  std::map<ExprStyle, StyleId> ids{{ExprStyle{}, StyleId::Inherit}};
  std::vector<const ExprStyle*> styles{&ids.begin()->first};
};

// Made at the first call, so styles can be packed even while other globals are being set up.
StyleTable& Styles() {
  static StyleTable table;
  return table;
}

// A negative size is relative and just adds up its steps, held within kMaxSizeSteps of kOpenSize.
// Other sizes walk the ladder and stop at its ends. A size between two rungs goes to the nearest
// one in that direction: 13 goes up to 14 or down to 12.
int StepSize(int size, int steps) {
  if (size < 0)
    return kOpenSize + std::clamp(size - kOpenSize + steps, -kMaxSizeSteps, kMaxSizeSteps);
  for (; steps > 0 && size < kSizeLadder.back(); --steps)
    size = *std::ranges::upper_bound(kSizeLadder, size);
  // As the size is above the first rung, lower_bound never returns the beginning, and the entry
  // before it exists.
  for (; steps < 0 && size > kSizeLadder.front(); ++steps)
    size = *(std::ranges::lower_bound(kSizeLadder, size) - 1);
  return size;
}

// Calls `merge` with each pair of the attributes that are on, off or open.
template <class Merge>
void MergeAttributes(ExprStyle& style, const ExprStyle& other, Merge merge) {
  merge(style.bold, other.bold);
  merge(style.italic, other.italic);
  merge(style.underline, other.underline);
  merge(style.squeeze, other.squeeze);
  for (std::size_t i = 0; i < style.extra.size(); ++i) merge(style.extra[i], other.extra[i]);
}

// The range is checked before the cast, so a colour of 300 becomes the open value instead of
// wrapping to 44.
template <class Value>
Value ValueOr(int number, Value last, Value open) {
  return number >= 0 && number <= static_cast<int>(last) ? static_cast<Value>(number) : open;
}

}  // namespace

// StyleOf indexes this table by the number of a StandardStyle, so the order matters and the
// letters may repeat. Attributes that an entry does not name keep the defaults of ExprStyle.
std::array<CharacterStyle, 16> kCharacterStyles = {{
    {'D', DefaultStyle()},
    {'W', {.font = std::string(kSymbolFace)}},
    {'w', {.font = std::string(kSymbolFace), .italic = StyleSlant::Upright}},
    {'P', {.bold = kOff, .italic = StyleSlant::Upright, .underline = kOff, .squeeze = kOff}},
    {'B', {.bold = kOn}},
    {'I', {.italic = StyleSlant::Italic}},
    {'+', {.size = kOpenSize + 1}},
    {'-', {.size = kOpenSize - 1}},
    {'b', {.bold = kOff}},
    {'i', {.italic = StyleSlant::Upright}},
    {'v', {.squeeze = kOn}},
    {'T', {.font = "Times"}},
    {'U', {.underline = kOn}},
    {'W', {.font = std::string(kSymbolFace), .italic = StyleSlant::Italic}},
    {' ', {}},
    {' ', {}},
}};

ExprStyle gExprBaseStyle = DefaultStyle();

bool ExprStyle::hasSymbolFont() const { return font == kSymbolFace || font == kOwnSymbolFace; }

const ExprStyle& StyleOf(StandardStyle which) {
  // A negative number becomes huge as size_t and so fails the range check too.
  const auto index = static_cast<std::size_t>(which);
  return index < kCharacterStyles.size() ? kCharacterStyles[index].style : kInheritStyle;
}

StyleId PackStyle(const ExprStyle& style) {
  StyleTable& table = Styles();
  // The next free index is offered as the id. If the style is already there, its old id is
  // returned and the offer is dropped; if not, the push below puts the style at exactly that
  // index.
  const auto [entry, isNew] = table.ids.try_emplace(style, StyleId(table.styles.size()));
  if (isNew) table.styles.push_back(&entry->first);
  return entry->second;
}

const ExprStyle& UnpackStyle(StyleId id) {
  // at() throws for an id that was never given out.
  return *Styles().styles.at(static_cast<std::size_t>(id));
}

void InheritStyle(ExprStyle& style, const ExprStyle& over) {
  if (over.font != kOpenFont) style.font = over.font;
  // A relative size counts as steps from the size below: one step up over 12 gives 14. If both are
  // relative, the steps add up, and an open size adds none.
  style.size = over.hasAbsoluteSize() ? over.size : StepSize(style.size, over.size - kOpenSize);
  // The colour moves only together with its use, so the two always come from the same style.
  if (over.colourUse != ColourUse::Inherit) {
    style.colourUse = over.colourUse;
    style.colour = over.colour;
  }
  MergeAttributes(style, over, []<class Value>(Value& own, Value laid) {
    if (laid != Value::Inherit) own = laid;
  });
}

// The order of the arguments matters: `style` wins wherever it is not open.
ExprStyle ResolveStyle(const ExprStyle& style, const ExprStyle& base) {
  ExprStyle resolved = base;
  InheritStyle(resolved, style);
  return resolved;
}

// Sizes 12 and 14 give an open size, and bold on and off give Inherit. An ink has no open value
// here and falls back to 0.
ExprStyle CommonStyle(const ExprStyle& a, const ExprStyle& b) {
  ExprStyle common = a;
  if (a.font != b.font) common.font = kOpenFont;
  if (a.size != b.size) common.size = kOpenSize;
  if (a.ink != b.ink) common.ink = 0;
  if (a.colourUse != b.colourUse || a.colour != b.colour) {
    common.colourUse = ColourUse::Inherit;
    common.colour = 0;
  }
  MergeAttributes(common, b, []<class Value>(Value& own, Value other) {
    if (own != other) own = Value::Inherit;
  });
  return common;
}

// The ladder is a constant table, so there is nothing left to do at run time.
void BuildSizeLadder() {}

// Takes numbers as they come from a stream: one out of range turns open, or 0 for colour and ink,
// and the rest of the style is kept. A size counts if it is in points or within kMaxSizeSteps of
// kOpenSize.
ExprStyle StyleFromNumbers(const StyleNumbers& numbers, std::string_view font) {
  const auto [colour, colourUse, ink, unused1, unused2, unused3, bold, italic, underline, squeeze,
              extra1, extra2, extra3, size] = numbers;
  const auto toSwitch = [](int number) { return ValueOr(number, kOn, StyleSwitch::Inherit); };
  const bool isSize = (size >= 1 && size <= kMaxPoints) ||
                      (size >= kOpenSize - kMaxSizeSteps && size <= kOpenSize + kMaxSizeSteps);
  return {.font = font.empty() ? kOpenFont : std::string(font.substr(0, kMaxFontNameLength)),
          .size = isSize ? size : kOpenSize,
          .colour = ValueOr<std::uint8_t>(colour, UINT8_MAX, 0),
          .colourUse = ValueOr(colourUse, ColourUse::Own, ColourUse::Inherit),
          .ink = ValueOr<std::uint8_t>(ink, kMaxInk, 0),
          .bold = toSwitch(bold),
          .italic = ValueOr(italic, StyleSlant::LettersButFunctions, StyleSlant::Inherit),
          .underline = toSwitch(underline),
          .squeeze = toSwitch(squeeze),
          .extra = {toSwitch(extra1), toSwitch(extra2), toSwitch(extra3)}};
}

// The order must match the one StyleFromNumbers unpacks, with zeros in the three unused places.
// The font is not written here, yet ReadStyle expects it after the numbers, up to a line break.
void WriteStyleNumbers(oOStream& out, const ExprStyle& style) {
  const auto write = [&](auto... values) { (out.writeCompactInt(static_cast<int>(values)), ...); };
  write(style.colour, style.colourUse, style.ink, 0, 0, 0, style.bold, style.italic,
        style.underline, style.squeeze, style.extra[0], style.extra[1], style.extra[2], style.size);
}

ExprStyle ReadStyle(oIStream& in) {
  StyleNumbers numbers;
  for (int& number : numbers) number = in.readCompactInt();
  return StyleFromNumbers(numbers, in.readUntil('\n'));
}

// The size comes from `points` alone, so a relative size must be worked out before the call. Both
// symbol faces lead to the one that gUseOwnSymbolFont selects. LettersButFunctions counts as
// italic here, so telling functions from letters is up to the caller.
int FontOfStyle(const ExprStyle& style, int points) {
  const std::string_view symbolFace = gUseOwnSymbolFont ? kOwnSymbolFace : kSymbolFace;
  return FindFontForSpec(
      {.face = style.hasSymbolFont() ? std::string(symbolFace) : style.font,
       .size = points,
       .bold = style.bold == kOn,
       .italic = style.italic != StyleSlant::Upright && style.italic != StyleSlant::Inherit,
       .underline = style.underline == kOn});
}

int KnownFunctionIndex(std::string_view text) {
  static const auto positions = [] {
    std::map<std::string_view, int> sorted;
    // The number is the count of names entered so far, that is the place in kKnownFunctions and
    // not in the alphabet: "lim" is 0 and "ln" is 1. Reordering that list changes the results.
    for (const std::string_view name : kKnownFunctions) sorted.emplace(name, sorted.size());
    return sorted;
  }();
  // Only an exact match counts, so "Sin" gives -1.
  const auto found = positions.find(text);
  return found == positions.end() ? -1 : found->second;
}

bool IsKnownFunctionName(std::string_view text) { return KnownFunctionIndex(text) >= 0; }

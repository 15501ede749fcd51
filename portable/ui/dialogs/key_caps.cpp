/*
 * Draws pictures of keyboard keys and finds them by label or picture id. Caps() holds the single
 * table of ids, labels and sizes, from which RegisterKeyCaps registers the images and the two
 * lookups answer. Whole keyboards are laid out from kKeyRows instead, small in DrawKeyboard and in
 * full size in DrawKeyboardAround, which shares DrawKeyCap with the registered images.
 */
#include "portable/ui/dialogs/key_caps.h"

#include <algorithm>
#include <map>
#include <vector>

#include "portable/ui/file_kinds.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/sketch.h"

namespace {

using namespace sketch;

constexpr int kFirstCap = 18160;
constexpr int kCapStep = 32;
constexpr int kKeyboardPicture = 21584;
constexpr std::string_view kCapsInOrder = "1234567890abcdefghijklmnopqrstuvwxyz";
constexpr std::string_view kReturn = "Return";

struct KeyCap {
  std::string label;
  platform::Size size{26, 27};
};

std::map<int, KeyCap> CollectCaps() {
  std::map<int, KeyCap> caps{
      {19472, {"^"}},
      {19536, {"*"}},
      {19568, {"("}},
      {19600, {")"}},
      {19632, {"-"}},
      {19664, {"_"}},
      {19696, {"="}},
      {19728, {"+"}},
      {19824, {"'"}},
      {19888, {"/"}},
      {19920, {"?"}},
      {19952, {","}},
      {19984, {"<"}},
      {20016, {"."}},
      {20048, {">"}},
      {20080, {"\\"}},
      {20112, {"|"}},
      {20144, {"Shift", {37, 28}}},
      {20208, {"Alt", {33, 28}}},
      {20240, {"Ctrl", {42, 28}}},
      {20272, {"Tab", {44, 28}}},
      {20304, {std::string(kReturn), {31, 57}}},
      {20336, {"Esc"}},
      {20368, {"Ctrl"}},
      {20400, {"Enter"}},
      {20432, {"Space", {44, 27}}},
  };
  // The ids follow from the position in the string: "1" is 18160, "2" is 18192 and "a", the
  // eleventh, is 18160 + 10 * 32 = 18480. Inserting a sign would shift all after it.
  for (int id = kFirstCap; const char sign : kCapsInOrder) {
    caps[id].label = sign;
    id += kCapStep;
  }
  return caps;
}

// Built at the first call and never changed, so references to its entries stay valid while the
// program runs.
const std::map<int, KeyCap>& Caps() {
  static const std::map<int, KeyCap> kCaps = CollectCaps();
  return kCaps;
}

void DrawKeyCap(Sketch s, const KeyCap& cap, bool marked = false) {
  constexpr PortColor kSide{223, 229, 236};
  const double width = cap.size.width, height = cap.size.height;
  s.box({.5, .5}, {width - .5, height - .5}, kFaint, kSide, 4);
  // The top face ends higher than the body below it, which leaves a strip of the side colour as
  // the front of the key.
  s.box({1, 1}, {width - 1, height - 3}, kNone, marked ? kSelectionColour : kPaper, 3.5);
  if (marked)
    for (const double inset : {-.5, .5})
      s.box({inset, inset}, {width - inset, height - inset}, kWorking, kNone, 4.5 - inset);
  // Only the upright Return cap of 31 by 57 gets the arrow; the flat one of 48 by 27 in the
  // keyboard shows the word.
  if (cap.label == kReturn && height > width)
    return s.arrow({{22.5, 20.5}, {22.5, 30.5}, {15, 30.5}, {7, 30.5}}, kText, 4.5);

  // A plain stroke could be taken for the bar or for a capital i.
  if (cap.label == "l") return s.set({{u"l", Type::Italic, 16}}, width / 2, 17);

  // A hyphen is too short to be read as a key's sign.
  const std::u16string label =
      cap.label == "-" ? u"−" : std::u16string(cap.label.begin(), cap.label.end());
  // Signs are set larger than words, and "Enter" smallest, as it has to fit a cap of the ordinary
  // width. The label was widened char by char, which holds for ASCII only.
  const bool isSign = label.size() == 1;
  const double size = isSign ? 13 : cap.label == "Enter" ? 9 : 10;
  s.set({{label, Type::Sans, size}}, width / 2, isSign ? 17 : 16);
}

// Each row begins a little further right than the one above it.
constexpr std::string_view kKeyRows[] = {"1234567890-=", "qwertyuiop[]", "asdfghjkl;'",
                                         "zxcvbnm,./"};

void DrawKeyboard(oGraphPort& port) {
  // A key is 26 * 0.54, or about 14 pixels wide, so a pitch of 15 leaves a gap of one. The second
  // row reaches furthest, to 5 + 5 + 11 * 15 + 14 = 189 of the picture's 197.
  constexpr int kPitch = 15, kStagger = 5;
  constexpr BoxPoint kMargin{5, 3};
  constexpr double kZoom = 0.54;
  port.fillRect(port.bounds, kTint);
  port.frameRect(port.bounds, 1, kBorder);
  for (int row = 0; const std::string_view signs : kKeyRows) {
    BoxPoint corner{kMargin.x + row * kStagger, kMargin.y + row * kPitch};
    for (const char sign : signs) {
      Sketch s(port, corner);
      const char16_t label = sign;
      s.box({.5, .5}, {26 * kZoom - .5, 26 * kZoom - .5}, kFaint, kPaper, 2);
      s.set({{{&label, 1}, Type::Sans, 9}}, 13 * kZoom, 10);
      corner.x += kPitch;
    }
    ++row;
  }
}

struct PlacedCap {
  KeyCap cap;
  BoxPoint corner;
};

// In full size. The 6 shows its upper sign when that is the one asked for.
std::vector<PlacedCap> KeyboardCaps(std::string_view wanted) {
  // Keys of 26 by 27 at steps of 29 and 30 stand 3 pixels apart both ways.
  constexpr int kPitch = 29, kStagger = 11, kReturnRow = 2;
  std::vector<PlacedCap> caps;
  for (int row = 0; const std::string_view signs : kKeyRows) {
    BoxPoint corner{row * kStagger, row * (kPitch + 1)};
    for (const char sign : signs) {
      caps.push_back({{{sign == '6' && wanted == "^" ? '^' : sign}}, corner});
      corner.x += kPitch;
    }
    // The corner has already moved past the last key of the row, so Return takes the next place,
    // from 341 to 389, and is the rightmost cap.
    if (row++ == kReturnRow) caps.push_back({{std::string(kReturn), {48, 27}}, corner});
  }
  return caps;
}

}  // namespace

void RegisterKeyCaps() {
  // The painter keeps a reference to the cap, which is sound because the table in Caps() is
  // static.
  for (const auto& [id, cap] : Caps())
    RegisterResourceImage(
        id, {cap.size, [&cap = cap](oGraphPort& port) { DrawKeyCap(Sketch(port), cap); }});
  RegisterResourceImage(kKeyboardPicture, {{197, 66}, DrawKeyboard});
}

std::string KeyCapLabel(int picture) {
  const auto found = Caps().find(picture);
  return found == Caps().end() ? "" : found->second.label;
}

int KeyCapPicture(std::string_view label) {
  // Of two caps with one label, the later is the usual one.
  const auto found = std::find_if(Caps().rbegin(), Caps().rend(), [&](const auto& entry) {
    // Case does not matter here. "Ctrl" stands at 20240 and 20368, and the search from the back
    // answers 20368.
    return oSameTextNoCase(entry.second.label, label);
  });
  return found == Caps().rend() ? 0 : found->first;
}

void DrawKeyboardAround(std::string_view label, oGraphPort& port) {
  constexpr int kMargin = 6;
  const std::vector<PlacedCap> caps = KeyboardCaps(label);
  int middle = 0, right = 0;
  for (const auto& [cap, corner] : caps) {
    // This comparison is exact, so "G" finds no key. The middle then stays 0 and the left end of
    // the keyboard is shown, with nothing marked.
    if (cap.label == label) middle = corner.x + cap.size.width / 2;
    right = std::max(right, corner.x + cap.size.width);
  }
  // Centres the wanted key but stops 6 pixels beyond either end. In a port 200 wide, "g" has its
  // middle at 151, so left is 51 and the key lands at 100. std::clamp needs its bounds in order,
  // so the port may be at most 389 + 12 = 401 wide.
  const int left = std::clamp(middle - port.width / 2, -kMargin, right + kMargin - port.width);
  port.fillRect(port.bounds, kTint);
  for (const auto& [cap, corner] : caps) {
    const int x = corner.x - left;
    // A cap that the edge of the port would cut is left out whole.
    if (x > 1 && x + cap.size.width < port.width - 1)
      DrawKeyCap(Sketch(port, {x, corner.y + kMargin}), cap, cap.label == label);
  }
}

/*
 * Draws single key caps and a small keyboard, and registers them under their picture ids. One
 * table of labels and sizes, collected at first use, serves both RegisterKeyCaps and KeyCapLabel,
 * so a picture and its label come from the same entry.
 */
#include "shell/help/key_caps.h"

#include <map>
#include <string_view>

#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/sketch.h"

namespace {

using namespace sketch;

constexpr int kFirstCap = 18160;
constexpr int kCapStep = 32;
constexpr int kKeyboardPicture = 21584;
// A small l could be taken for the bar or for a capital i.
constexpr std::string_view kCapsInOrder = "1234567890abcdefghijkLmnopqrstuvwxyz";
constexpr std::string_view kReturn = "Return";

struct KeyCap {
  std::string label;
  platform::Size size{26, 27};
};

std::map<int, KeyCap> CollectCaps() {
  std::map<int, KeyCap> caps{
      {19472, {"^"}},
      {19568, {"("}},
      {19664, {"_"}},
      {19824, {"'"}},
      {19920, {"?"}},
      {19984, {"<"}},
      {20016, {"."}},
      {20048, {">"}},
      {20080, {"\\"}},
      {20112, {"|"}},
      {20144, {"Shift", {37, 28}}},
      {20208, {"Alt", {33, 28}}},
      {20272, {"Tab", {44, 28}}},
      {20304, {std::string(kReturn), {31, 57}}},
      {20336, {"Esc"}},
      {20368, {"Ctrl"}},
      {20400, {"Enter"}},
      {20432, {"Space", {44, 27}}},
  };
  // The signs take every 32nd id: 1 has 18160, a has 18480 and z 19280, which stays below the ids
  // listed above. They keep the default size.
  for (int id = kFirstCap; const char sign : kCapsInOrder) {
    caps[id].label = sign;
    id += kCapStep;
  }
  return caps;
}

// The map lasts and does not change once built, so the registered pictures may hold references to
// its entries.
const std::map<int, KeyCap>& Caps() {
  static const std::map<int, KeyCap> kCaps = CollectCaps();
  return kCaps;
}

void DrawKeyCap(Sketch s, const KeyCap& cap) {
  constexpr PortColor kSide{223, 229, 236};
  const double width = cap.size.width, height = cap.size.height;
  s.box({.5, .5}, {width - .5, height - .5}, kFaint, kSide, 4);
  // The white face ends 3 pixels above the foot, and the side colour below it makes the key look
  // raised.
  s.box({1, 1}, {width - 1, height - 3}, kNone, kPaper, 3.5);
  // Return is drawn as a bent arrow, yet its label stays a word for KeyCapLabel.
  if (cap.label == kReturn)
    return s.arrow({{22.5, 20.5}, {22.5, 30.5}, {15, 30.5}, {7, 30.5}}, kText, 4.5);

  // Widens char by char, which is right just for ASCII labels.
  const std::u16string label(cap.label.begin(), cap.label.end());
  const bool isSign = label.size() == 1;
  // Enter gets smaller type because its five letters share the default width of 26.
  const double size = isSign ? 13 : cap.label == "Enter" ? 9 : 10;
  s.set({{label, Type::Sans, size}}, width / 2, isSign ? 17 : 16);
}

void DrawKeyboard(oGraphPort& port) {
  constexpr std::string_view kRows[] = {"1234567890", "qwertyuiop", "asdfghjkl", "zxcvbnm"};
  constexpr int kPitch = 21, kStagger = 7, kMargin = 5;
  constexpr double kZoom = 0.72;
  Sketch(port).box({.5, .5}, {port.width - .5, port.height - .5}, kBorder, kTint, 4);
  for (int row = 0; const std::string_view signs : kRows) {
    // Each row starts 7 pixels further right and 21 lower. At this zoom a cap is about 19 wide, so
    // the pitch leaves a gap of 2.
    BoxPoint corner{kMargin + row * kStagger, kMargin + row * kPitch};
    for (const char sign : signs) {
      DrawKeyCap(Sketch(port, corner, kZoom), {{sign}});
      corner.x += kPitch;
    }
    ++row;
  }
}

}  // namespace

void RegisterKeyCaps() {
  for (const auto& [id, cap] : Caps())
    RegisterResourceImage(
        id, {cap.size, [&cap = cap](oGraphPort& port) { DrawKeyCap(Sketch(port), cap); }});
  RegisterResourceImage(kKeyboardPicture, {{226, 92}, DrawKeyboard});
}

std::string KeyCapLabel(int picture) {
  const auto found = Caps().find(picture);
  return found == Caps().end() ? "" : found->second.label;
}

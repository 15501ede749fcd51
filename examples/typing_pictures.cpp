// The pictures of the tours that teach typing: keyboards, the mouse, and what each step leaves.
#include <functional>

#include "examples/drivers.h"
#include "examples/scene.h"
#include "portable/ui/dialogs/key_caps.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/sketch.h"

namespace {

constexpr int kMousePicture = 21552;
constexpr platform::Size kKeyboardSize{222, 128};

constexpr std::pair<int, std::string_view> kMarkedKeys[] = {
    {20496, "Return"}, {20592, "y"}, {20688, "="}, {20784, "x"}, {20880, "^"}, {20976, "2"},
};

struct ScenePicture {
  int id;
  platform::Size size;
  Scene scene;
};

constexpr Scene Typed(std::string_view statement, std::string_view last) {
  return {.statements = statement, .selection = last, .caret = true};
}

constexpr ScenePicture kScenes[] = {
    {20528, {33, 22}, {"A: ?", "0"}},
    {20624, {33, 22}, Typed("A: y", "0")},
    {20720, {58, 23}, {"A: y = ?", "0.1"}},
    {20816, {58, 23}, Typed("A: y = x", "0.1")},
    {20912, {71, 28}, {"A: y = x^?", "0.1.1"}},
    {21008, {71, 28}, Typed("A: y = x^2", "0.1.1")},

    {21712, {70, 22}, {"A: sin(Sqrt[?])", "0.1.0"}},
    {21776, {81, 25}, {"A: sin(Sqrt[Group[?]])", "0.1.0.0"}},
    {21808, {101, 25}, Typed("A: sin(Sqrt[Group[x - 1]])", "0.1.0.0")},
    {21840, {103, 34}, {.statements = "A: sin(Sqrt[x - 1])", .selection = "0", .hand = true}},
    {21872, {129, 24}, {"A: sin(Sqrt[x - 1]) = ?", "0.1"}},
    {21904, {136, 23}, Typed("A: sin(Sqrt[x - 1]) = e^2", "0.1.1")},

    {21968, {61, 25}, Typed("A: 5 - x", "0")},
    {22000, {62, 37}, {.statements = "A: 5 - x", .selection = "0", .hand = true}},
    {22032, {62, 41}, {"A: (5 - x)/?", "0.1"}},
    {22064, {62, 41}, {"A: (5 - x)/Group[?]", "0.1.0"}},
    {22096, {78, 41}, Typed("A: (5 - x)/Group[2 + x]", "0.1.0")},
    {22128, {62, 41}, {"A: (5 - x)/(2 + x)", "0"}},
    {22160, {89, 42}, {"A: (5 - x)/(2 + x) = ?", "0.1"}},
    {22192, {110, 42}, Typed("A: (5 - x)/(2 + x) = ln(3)", "0.1.1")},

    // The linear notation writes pi as \B9 and the degree sign as \A1.
    {22224, {37, 22}, Typed("A: \\B9", "0")},
    {22288, {81, 22}, {"A: \\B9 - e + ?", "0.2"}},
    {22320, {87, 22}, Typed("A: \\B9 - e + 30", "0")},
    {22352, {97, 22}, Typed("A: \\B9 - e + 30*\\A1", "0")},

    {22544, {66, 43}, {"A: Integral[?*d*?, ?, ?]", "0.0.0"}},
    {22576, {116, 43}, Typed("A: Integral[Group[x*sin(x)]*d*?, ?, ?]", "0.0.0.0.1.1")},
    {22608, {116, 43}, Typed("A: Integral[Group[x*sin(x)]*d*x, ?, ?]", "0.0.2")},
    {22640, {116, 43}, Typed("A: Integral[Group[x*sin(x)]*d*x, 1, 3]", "0.2")},
    {22672, {129, 44}, {"A: Integral[Group[x*sin(x)]*d*x, 1, 3]", "0"}},
    {22704, {77, 22}, {"A: sin(30*\\A1)", "0"}},
};

// Seen from above, with its left button pressed.
void DrawMouse(oGraphPort& port) {
  using namespace sketch;
  Sketch s(port);
  s.box({7.5, 2.5}, {24.5, 28.5}, kNone, kTint, 8.5);
  s.fill(Arc({16, 11}, 8.5, 8.5, 90, 180) + Spots{{7.5, 13.5}, {16, 13.5}}, kSelectionColour);
  s.box({7.5, 2.5}, {24.5, 28.5}, kInk, kNone, 8.5);
  s.rule({{7.5, 13.5}, {24.5, 13.5}});
  s.rule({{16, 2.5}, {16, 13.5}});
  s.line({{6.5, 4}, {4, 1.5}}, kAccent);
  s.line({{5, 8}, {1.5, 7}}, kAccent);
}

}  // namespace

void RegisterTypingPictures() {
  RegisterResourceImage(kMousePicture, {{32, 30}, DrawMouse});
  for (const auto& [id, key] : kMarkedKeys)
    RegisterResourceImage(id, {kKeyboardSize, std::bind_front(DrawKeyboardAround, key)});
  for (const auto& [id, size, scene] : kScenes) RegisterScene(id, size, scene);
}

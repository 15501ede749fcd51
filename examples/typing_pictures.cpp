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
    {20528, {33, 22}, {"A: ?", "0"}},           {20624, {33, 22}, Typed("A: y", "0")},
    {20720, {58, 23}, {"A: y = ?", "0.1"}},     {20816, {58, 23}, Typed("A: y = x", "0.1")},
    {20912, {71, 28}, {"A: y = x^?", "0.1.1"}}, {21008, {71, 28}, Typed("A: y = x^2", "0.1.1")},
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

// Pictures of a notebook, drawn by the view from statements in the linear notation. They belong to
// no notebook and need none.
#pragma once

#include <initializer_list>
#include <string_view>

#include "engine/terms/owned.h"
#include "platform/types.h"
#include "portable/runtime/box_rect.h"

class oGraphPort;

// A theory of lines such as "A: y = 4"; "C:" begins a conclusion, and "W:" a working assumption.
// Two blanks before a line indent it by a level.
OwnedTerm PictureTheory(std::initializer_list<std::string_view> statements);

// A path names a part by child numbers: "0" is the formula and "0.1" its second operand; "*" is the
// statement. With "2:" before it, it leads into the second statement.
struct Scene {
  std::string_view statements;  // one a line
  std::string_view selection;   // paths, with blanks between them
  bool hand = false;            // points at the first of them
  bool caret = false;           // stands after the first of them, and nothing is highlighted
  int roomAbove = 0;            // pixels that stay free for marks of the caller's own
  int roomBelow = 0;
};

// Draws the scene into the middle of a port, in type as small as it takes to fit.
class SceneView {
 public:
  SceneView(oGraphPort& port, const Scene& scene);
  // With a theory in the place of the scene's statements.
  SceneView(oGraphPort& port, const Scene& scene, OwnedTerm theory);

  // Where that part was drawn.
  BoxRect boxOf(std::string_view path) const;

 private:
  Term partAt(std::string_view path) const;
  BoxRect layOut() const;

  OwnedTerm theory_;
};

void RegisterScene(int id, platform::Size size, const Scene& scene);

// The pointer over a formula. It reaches 5 pixels to the left of its fingertip, 9 to the right and
// 17 down.
void DrawHand(oGraphPort& port, BoxPoint tip);

// The pictures of declarations, of working statements, and of a graph's tools.
#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "examples/drivers.h"
#include "examples/scene.h"
#include "graphs/handling/frame_controls.h"
#include "notebook/comments.h"
#include "portable/runtime/resources.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/sketch.h"

namespace {

enum class PictureString { Declarations = 2950, DoubleClickIcon };

struct Declared {
  std::string_view name;
  NameClass nameClass;
  Predefined number;
};

constexpr Declared kPi{{&kPiSign, 1}, NameClass::Constant, Predefined::Pi},
    kE{"e", NameClass::Constant, Predefined::E},
    kDegree{{&kDegreeSign, 1}, NameClass::Constant, Predefined::Degree},
    kSin{"sin", NameClass::Function, Predefined::Sin};

// The open group "Declarations" with only these in it.
OwnedTerm DeclarationsOf(std::initializer_list<Declared> names) {
  constexpr int kHeadingPoints = 100;
  OwnedTerm theory(NewMainTheory());
  AppendChild(theory,
              NewCommentFromText(oLoadResString(PictureString::Declarations), kHeadingPoints));
  for (const auto& [name, nameClass, number] : names) {
    const Term declaration = NewDeclarationStatement(NewNameTerm(name), nameClass);
    NumberOfDeclaration(declaration) = number;
    Node(declaration).level = 1;
    AppendChild(theory, declaration);
  }
  return theory;
}

void DrawConstants(oGraphPort& port) { SceneView(port, {}, DeclarationsOf({kPi, kE, kDegree})); }

void DrawHowToOpenDeclarations(oGraphPort& port) {
  using namespace sketch;
  constexpr int kHintRoom = 18;
  const SceneView view(port, {.roomAbove = kHintRoom}, DeclarationsOf({kE, kSin}));
  const BoxRect head = view.boxOf("*");
  Sketch s(port, {head.left + 6, head.top});
  s.arrow({{14, -10.5}, {0.5, -10.5}, {0.5, 1}}, kWorking);
  port.drawStringColored(oLoadResString(PictureString::DoubleClickIcon),
                         FindFontForSpec({"Arial", 9}), head.left + 24, head.top - 6, kWorking);
}

}  // namespace

void RegisterStatementPictures() {
  RegisterResourceImage(21936, {{365, 129}, DrawHowToOpenDeclarations});
  RegisterResourceImage(22416, {{415, 106}, DrawConstants});

  constexpr std::string_view kEntered = "A: x = 2\nA: x = 3\nA: x + 9",
                             kCalculated = "W: x = 2\nA: x = 3\nA: x + 9\n  C: x + 9 = 11";
  RegisterScene(22736, {72, 72}, {kEntered});
  RegisterScene(22768, {72, 84}, {kEntered, "3:0", true});
  RegisterScene(22800, {128, 92}, {kCalculated});
  RegisterScene(22832, {128, 92}, {kCalculated, "2:0"});

  using enum GraphControl;
  for (const auto& [id, tool] : {std::pair{14240, Knife}, {14256, Zoom}, {14288, Details}})
    RegisterResourceImage(id, {{16, 25}, std::bind_front(DrawGraphTool, tool)});
}

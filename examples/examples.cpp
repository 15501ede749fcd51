#include "examples/examples.h"

#include "examples/drivers.h"
#include "examples/tour.h"

namespace {

struct Example {
  int menuId;
  void (*driver)();
};

// clang-format off
constexpr Example kExamples[] = {
    {9217, RunExampleA1},
    {9218, RunExampleA2},
    {9219, RunExampleA3},
    {9220, RunExampleA4},
    {9473, RunExampleB1},
    {9474, RunExampleB2},
    {9475, RunExampleB3},
    {9729, RunExampleC1},
    {9730, RunExampleC2},
    {9731, RunExampleC3},
    {9985, RunExampleD1},
    {9986, RunExampleD2},
    {9987, RunExampleD3},
    {10241, RunExampleE1},
    {10242, RunExampleE2},
    {10243, RunExampleE3},
    {10497, RunExampleF1},
    {10498, RunExampleF2},
    {10499, RunExampleF3},
    {10500, RunExampleF4},
    {10753, RunExampleG1},
    {10754, RunExampleG2},
    {10755, RunExampleG3},
    {10756, RunExampleG4},
    {10757, RunExampleG5},
};
// clang-format on

}  // namespace

MenuActions ExampleMenuActions() {
  MenuActions actions;
  for (const auto& [id, driver] : kExamples)
    actions.push_back(WithoutNotebook({id, std::bind_front(PlayExample, driver)}));
  return actions;
}

void RegisterExamplePictures() {
  RegisterDragPictures();
  RegisterStatementPictures();
  RegisterTypingPictures();
}

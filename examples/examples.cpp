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
};
// clang-format on

}  // namespace

MenuActions ExampleMenuActions() {
  MenuActions actions;
  for (const auto& [id, driver] : kExamples)
    actions.push_back(WithoutNotebook({id, std::bind_front(PlayExample, driver)}));
  return actions;
}

void RegisterExamplePictures() { RegisterTypingPictures(); }

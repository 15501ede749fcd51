/*
 * Joins the menu items of the tours to the functions that play them, and gathers the registration
 * of their pictures. A table pairs each menu number with a driver, and ExampleMenuActions turns
 * every row into an action that hands the driver to PlayExample. A new tour therefore needs a row
 * here as well as its declaration among the drivers.
 */
#include "examples/examples.h"

#include "examples/drivers.h"
#include "examples/tour.h"
#include "view/menu_commands.h"

namespace {

struct Example {
  int menuId;
  // It takes no arguments, so a tour's options have to be chosen inside the driver.
  void (*driver)();
};

// clang-format off
constexpr Example kExamples[] = {
    {MenuCommand::ExampleA1, RunExampleA1},
    {MenuCommand::ExampleA2, RunExampleA2},
    {MenuCommand::ExampleA3, RunExampleA3},
    {MenuCommand::ExampleA4, RunExampleA4},
    {MenuCommand::ExampleB1, RunExampleB1},
    {MenuCommand::ExampleB2, RunExampleB2},
    {MenuCommand::ExampleB3, RunExampleB3},
    {MenuCommand::ExampleC1, RunExampleC1},
    {MenuCommand::ExampleC2, RunExampleC2},
    {MenuCommand::ExampleC3, RunExampleC3},
    {MenuCommand::ExampleD1, RunExampleD1},
    {MenuCommand::ExampleD2, RunExampleD2},
    {MenuCommand::ExampleD3, RunExampleD3},
    {MenuCommand::ExampleE1, RunExampleE1},
    {MenuCommand::ExampleE2, RunExampleE2},
    {MenuCommand::ExampleE3, RunExampleE3},
    {MenuCommand::ExampleF1, RunExampleF1},
    {MenuCommand::ExampleF2, RunExampleF2},
    {MenuCommand::ExampleF3, RunExampleF3},
    {MenuCommand::ExampleF4, RunExampleF4},
    {MenuCommand::ExampleG1, RunExampleG1},
    {MenuCommand::ExampleG2, RunExampleG2},
    {MenuCommand::ExampleG3, RunExampleG3},
    {MenuCommand::ExampleG4, RunExampleG4},
    {MenuCommand::ExampleG5, RunExampleG5},
};
// clang-format on

}  // namespace

MenuActions ExampleMenuActions() {
  MenuActions actions;
  // bind_front keeps a copy of the driver's pointer, so no tour starts while the list is being
  // built.
  for (const auto& [id, driver] : kExamples)
    actions.push_back(WithoutNotebook({id, std::bind_front(PlayExample, driver)}));
  return actions;
}

void RegisterExamplePictures() {
  RegisterDragPictures();
  RegisterStatementPictures();
  RegisterTypingPictures();
}

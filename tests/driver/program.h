// The whole program without a display, driven through its event queue as a person would.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/terms/term.h"
#include "platform/testing/testing.h"
#include "shell/app.h"
#include "view/menu_commands.h"

class Program {
 public:
  // Time stands still in it: there is no tick but idle(), and a tour does not pause.
  explicit Program(const std::vector<std::string>& arguments = {});
  // Drops all notebooks without a question.
  ~Program();

  // Each returns when the program has handled it and painted.
  void type(std::string_view text);
  void key(std::string_view name);
  void code(int command);
  void menu(int id, bool alt = false);
  // A press at a pixel of the palette, and the release at the same or another.
  void palette(platform::Point press, platform::Point release, bool alt = false);
  // Statement `number` of those shown, from 1, or the part of it at a path of child numbers.
  void select(int number, const std::vector<int>& path = {}, bool add = false);
  // With Ctrl held, from the middle of the first selected item to a point of the notebook.
  void dragSelection(BoxPoint to, bool alt = false);
  // Background work until none is pending.
  void idle();

  // The ids of the boxes that have only told something since the last call.
  std::vector<int> takeMessages();

  platform::testing::Driver driver;
  CQVApp app;
};

// A statement of the current notebook, and how deep it is indented on the screen.
struct ShownStatement {
  Term statement;
  int depth;
};
std::vector<ShownStatement> ShownStatements();
// Throws std::out_of_range when there is no such statement.
Term ShownStatementAt(int number);
Term ShownPartAt(int number, const std::vector<int>& path);

// Its kind and its content in the linear notation, such as "A: y = x^2".
std::string StatementText(Term statement);
// One line for each statement shown, indented by two blanks a level.
std::vector<std::string> NotebookLines();

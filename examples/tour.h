// A tour works in the current notebook in front of the user: a step dialog says what comes next,
// and after Continue the tour does it. A driver is a list of such steps:
//
//   Tour tour("C1", {.autoSimplify = false});
//   tour.step().enter("z^3-4*z+1").pause();
//   tour.step().pause().selectFormula().pause();
//
// Cancel and errors leave the driver as exceptions, so it tests nothing.
#pragma once

#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "boxes/command_codes.h"
#include "engine/terms/term.h"
#include "examples/step_dialog.h"

inline int gExamplePauseMilliseconds = 2100;

// Shows what has happened, and waits. A key or a click cuts it short; Esc raises UserBreak.
void ExamplePause();
// As if its key had been pressed: an error is shown, and the tour goes on.
void FeedExampleCommand(int code);
// Runs a driver. However that ends, nothing is selected, and of what the user has pressed meanwhile
// only commands reach the notebook.
void PlayExample(void (*driver)());

// What holds while a tour runs, whatever the notebook's preferences say.
struct TourOptions {
  std::optional<bool> autoSimplify;
  std::optional<bool> autoCasing;
  bool fortranish = false;
  bool ripple = false;
};

struct TourCancelled {};

class Tour {
 public:
  // The step dialogs are those of resources/tours/NAME.txt.
  explicit Tour(std::string_view name, const TourOptions& options = {});
  Tour(const Tour&) = delete;
  ~Tour();

  // Shows the next dialog; throws TourCancelled.
  Tour& step();
  Tour& pause();

  Tour& feed(int code);
  Tour& feed(std::initializer_list<int> codes);
  // The keys appear one by one, but quickly.
  Tour& type(std::string_view keys);
  // Types them into a new assumption, with a pause before and after beginning that.
  Tour& enter(std::string_view keys);
  // With a pause after each key.
  Tour& typeSlowly(std::string_view keys);
  // Unlike a code that is fed, these end the tour with their errors. Both need a notebook.
  Tour& run(int code);
  Tour& run(const std::function<void()>& work);

  // The whole formula of the statement that holds the selection.
  Tour& selectFormula();
  Tour& select(Term term);
  Tour& selectToo(Term term);
  Tour& deselect();
  Term selected() const;

  Tour& restoreOptions();
  // Restores the options, redraws the notebook and pauses.
  Tour& finish();

 private:
  class OptionFrame;

  std::vector<StepDialog> steps_;
  std::size_t nextStep_ = 0;
  std::unique_ptr<OptionFrame> options_;
};

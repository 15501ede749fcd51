// The dialogs that explain the steps of a tour.
//
// resources/tours/NAME.txt holds those of one tour, in their order. Places are in dialog units.
//
//   tour "Factor z^3-4z+1 - Example C1"       the captions, which get " - Step N"
//   size 179 117                              this and the next hold until they are given again
//   buttons 134 100 "Continue..."  4 100 124  Continue's corner and text; Cancel's corner and width
//   step 4193                                 its id, and perhaps a caption of its own
//   step 4194 like 4147                       begins with the contents of that dialog
//   picture 14752 56 26                       framed; with the flag `clear` its white is
//   transparent keys 6 8 19 "z ^ 3 Tab"                   key caps from a corner on, so far apart
//   label 4 44 172 54 "Text."                 flags: fixed bold centred
//     "More of it."
//   view 12 12 162 52                         shows the term of `SetPaintTerm` in a frame
//
// Pictures are drawn in their order, under the labels.
#pragma once

#include <string_view>
#include <vector>

#include "engine/terms/owned.h"
#include "portable/ui/dialogs/dialog.h"

struct StepPicture {
  int id;
  platform::Point corner;
  int flags;  // PictureFlags
};

struct StepDialog {
  int id = 0;
  std::string caption;
  platform::Size size;
  std::vector<platform::ControlTemplate> buttons;
  std::vector<platform::ControlTemplate> contents;  // labels, and views as drawings
  std::vector<StepPicture> pictures;
};

// Throws std::invalid_argument at a bad line.
std::vector<StepDialog> LoadStepDialogs(std::string_view tour);

// Answers kDialogAccepted for Continue. It opens where it was last closed, at first in the middle
// of the screen, but makes way for the palette and for the statements that the current notebook
// shows.
int RunStepDialog(const StepDialog& step);

// What the views show from now on. The term that they showed before is freed.
void SetPaintTerm(OwnedTerm term);

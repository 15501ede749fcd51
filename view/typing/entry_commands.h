// The commands that act on each selected item: typing, deleting and moving the selection.
#pragma once

#include <functional>
#include <string>

// Does nothing for a code that is none of them. After an error the selection is still there.
void RunOnSelection(int code);

// From the text that is being edited to what stands beside it, if anything does.
void LeaveText(int arrow);

// A command that only moves on or pastes closes no bar, root or bracket around the selection, so
// that sqrt(a^2+b^2) can be typed with the arrow key that leaves the exponent.
void KeepFencesOpen(const std::function<void()>& command);

// What is typed next goes on behind what was pasted, also where that is selected.
void PasteIntoRun();

// A blank multiplies, but before one of these it was only spacing, as in "2 + 3".
bool TakesBlankBack(int code);
// Before Return: the blank behind 3 + 4 was only spacing. Answers whether there was one.
bool DropLastBlank();
// Before Right or End, which leaves the exponent of "5 ^ 2 ". Where there is nothing to go to, the
// blank and what may follow it stay as they are.
bool StaysBehindBlank(int code);

// How Insert Index numbers the elements of a matrix.
struct InsertIndexParams {
  int pattern = 0;  // row, column, row + column, row - column, column - row
  int depth = 0;    // how many matrices to go outward
  std::string offsetText = "1";
};
// Numbers the selected elements, or all of a selected matrix.
void InsertIndex(const InsertIndexParams& params);

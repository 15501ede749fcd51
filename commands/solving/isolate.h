// Isolate and Move Over in a notebook: the copy, its case theories and their recorded steps.
#pragma once

#include <optional>

#include "engine/steps/isolate_core.h"

struct IsolateRequest {
  IsolateGoal goal = IsolateGoal::Isolate;
  bool dragged = false;
  bool toTheRight = false;  // where the isolated term ends
};

// Does nothing for a selection that lies in no relation, or that the goal has no use for.
void IsolateOrMoveOver(const IsolateRequest& request);
inline void DoIsolateCommand() { IsolateOrMoveOver({IsolateGoal::Isolate}); }
inline void DoMoveOverCommand() { IsolateOrMoveOver({IsolateGoal::MoveOver}); }
// A person's command, which also says that it can't isolate the two x of x + ln(x) = 3.
void DoIsolateSelectionCommand();

// What these commands make of the current selection; nothing when it lies in no relation.
std::optional<IsolateSelection> SelectionToIsolate();

void ReapplyIsolate(Term conclusion, StepWords words);
void ReapplyMoveOver(Term conclusion, StepWords words);

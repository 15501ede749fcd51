// Holds one command to what Undo promises, whichever command it is.
#pragma once

#include <functional>

class Program;

// Runs the command. Undo must then bring back the statements and the working ones among them, and a
// second Undo what the command has made; else this throws std::runtime_error. Clarify comes first,
// so that what names the notebook has is settled, and no earlier command can be undone instead.
void CheckUndoOf(Program& program, const std::function<void()>& command);

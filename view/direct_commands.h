// The commands that act on the program or the notebook as a whole, not on each selected item.
#pragma once

// Those that need no notebook. Both answer whether the code was theirs and is done with.
bool RunProgramCommand(int code);
bool RunNotebookCommand(int code);

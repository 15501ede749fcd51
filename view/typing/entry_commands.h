// The commands that act on each selected item: typing, deleting and moving the selection.
#pragma once

// Does nothing for a code that is none of them. After an error the selection is still there.
void RunOnSelection(int code);

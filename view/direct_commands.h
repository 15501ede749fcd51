// The commands that act on notebooks and statements as a whole, not on each selected item.
#pragma once

// At start-up.
void RegisterDirectCommands();

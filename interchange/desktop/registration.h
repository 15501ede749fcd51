// Tells the desktop of the program, so that notebooks have its icon and open by a double click.
#pragma once

#include <string>

// At every start. It writes only what has changed, under the user's data folder, and fails in
// silence. With `setup` the program also enters the applications menu, for good; without, a desktop
// entry whose program is there stays as the user has it.
void RegisterWithDesktop(const std::string& program, bool setup);

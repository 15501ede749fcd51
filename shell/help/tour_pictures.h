// The pictures of the guided examples that show the shell's own things: its palette and its menu.
#pragma once

void RegisterTourPictures();

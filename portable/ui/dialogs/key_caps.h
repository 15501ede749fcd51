// Pictures of keys, for the pages that tell what to press.
#pragma once

#include <string>
#include <string_view>

class oGraphPort;

// Every key cap under its id, and the keyboard.
void RegisterKeyCaps();
// What is written on the key, such as "Ctrl" or "a"; empty when the picture is no key cap.
std::string KeyCapLabel(int picture);  // for tests
// The other way round; 0 when no cap has that label.
int KeyCapPicture(std::string_view label);
// Fills the port with the part of a keyboard where that key lies, and marks the key.
void DrawKeyboardAround(std::string_view label, oGraphPort& port);

// Pictures of keys, for the pages that tell what to press.
#pragma once

#include <string>

// Every key cap under its id, and the keyboard.
void RegisterKeyCaps();
// What is written on the key, such as "Ctrl" or "a"; empty when the picture is no key cap.
std::string KeyCapLabel(int picture);

// Keys become key codes, and the keystroke table gives each code its command.
#pragma once

#include <array>
#include <string>

#include "platform/windows/keys.h"

// A key code is a character or a platform::Key, with these bits.
struct KeyCodeBit {
  enum : int {
    ShiftedReturn = 0x40,  // only Return and Enter tell Shift this way
    Base = 0x1FF,
    Alt = 0x200,
    Control = 0x400,
  };
};

// Command::None for a key that does nothing.
inline std::array<int, 2 * KeyCodeBit::Control> gKeystrokeTable;

// Loads the table and has the windows hand their keys here.
void InitKeyboardTables();
// Return and Enter do what the current notebook's preferences say.
void LoadReturnKeyCommands();

int KeyCodeForKey(const platform::KeyPress& press);
// Such as "Ctrl Shift A"; empty when no key has the code.
std::string KeyCodeName(int keyCode);

// Gives the stroke to the active window; false when nobody has a use for it.
bool PreTranslateKeyMessage(const platform::KeyPress& press);
// The desktop's input method serves comments only: in a formula it would hold back `^`.
void UpdateInputMethod();

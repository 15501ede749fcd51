// The keyboard as the program sees it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The keys that stand for no character. The values are the bases of the program's key codes.
enum class Key : uint16_t {
  None = 0,
  Delete = 0x7F,
  Clear = 0x100,
  Home = 0x101,
  Enter = 0x103,  // on the keypad
  End = 0x104,
  Insert = 0x105,
  Backspace = 0x108,
  Tab = 0x109,
  PageUp = 0x10B,
  PageDown = 0x10C,
  Return = 0x10D,
  Escape = 0x11B,
  Left = 0x11C,
  Right = 0x11D,
  Up = 0x11E,
  Down = 0x11F,
  KeypadMultiply = 0x12A,
  KeypadAdd = 0x12B,
  KeypadSeparator = 0x12C,
  KeypadSubtract = 0x12D,
  KeypadDecimal = 0x12E,
  KeypadDivide = 0x12F,
  Keypad0 = 0x160,  // the other digits follow
  Keypad9 = 0x169,
  F1 = 0x180,  // the other function keys follow
  F24 = 0x197,
};

// AltGr is neither Alt nor Control: it only chooses a character.
struct Modifiers {
  bool shift = false;
  bool control = false;
  bool alt = false;

  friend constexpr bool operator==(Modifiers, Modifiers) = default;
};

// One stroke: a special key or a character, never both and never a lone modifier.
struct KeyPress {
  Key key = Key::None;
  // In Windows-1252, with Shift applied. Under Control it is what the key would type without
  // Control ('a', 'A', '+'), on a non-Latin layout the Latin letter of the same key.
  unsigned char character = 0;
  Modifiers modifiers;
  // An accented letter also comes taken apart, as a dead key (` ´ ^ ~ ¨) and a plain letter.
  unsigned char accent = 0;
  unsigned char plainLetter = 0;
  // A dead key by itself; the character is the sign that it stands for.
  bool dead = false;
  // In place of the character, one that Windows-1252 lacks.
  char16_t foreign = 0;

  friend constexpr bool operator==(const KeyPress&, const KeyPress&) = default;
};

// The letter with the accent of a dead key; 0 when Windows-1252 has no such letter.
unsigned char AccentedLetter(unsigned char deadKey, unsigned char letter);

// As menus name keys, in any case: "Ctrl+Z", "Ctrl+Shift+A", "Shift+Return", "Ctrl++", "Page Up",
// "Keypad5", "Space", "F4".
std::optional<KeyPress> ParseKeyName(std::string_view name);  // for tests
// The name of a special key as ParseKeyName reads it.
std::string KeyName(Key key);

}  // namespace platform

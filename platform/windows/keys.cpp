/*
 * Turns the toolkit's key events into the program's key presses, and key names into presses and
 * back. An event is tried as a special key first, then as a dead accent, then as a shortcut
 * character if Ctrl or Alt is down, and last as typed text. The tables of special keys and accents
 * serve both the reading of events and the other conversions, so a change to a row affects each of
 * them. Nothing is remembered between calls: joining a dead key with the letter after it is up to
 * the caller.
 */
#include "platform/windows/keys.h"

#include <QKeyEvent>
#include <cctype>

#include "platform/windows/toolkit.h"

namespace platform {
namespace {

struct SpecialKey {
  Key key;
  std::string_view name;
  Qt::Key native;
  bool onKeypad = false;  // the toolkit's key means this one only there
};

// Several toolkit keys may lead to one key, as Tab and Backtab do. KeyName takes the first row
// that matches, so rows for the same key should share a name.
constexpr SpecialKey kSpecialKeys[] = {
    {Key::Delete, "Delete", Qt::Key_Delete},
    {Key::Clear, "Clear", Qt::Key_Clear},
    {Key::Home, "Home", Qt::Key_Home},
    {Key::Enter, "Enter", Qt::Key_Enter},
    {Key::End, "End", Qt::Key_End},
    {Key::Insert, "Insert", Qt::Key_Insert},
    {Key::Backspace, "Backspace", Qt::Key_Backspace},
    {Key::Tab, "Tab", Qt::Key_Tab},
    {Key::Tab, "Tab", Qt::Key_Backtab},
    {Key::PageUp, "PageUp", Qt::Key_PageUp},
    {Key::PageDown, "PageDown", Qt::Key_PageDown},
    {Key::Return, "Return", Qt::Key_Return},
    {Key::Escape, "Esc", Qt::Key_Escape},
    {Key::Left, "Left", Qt::Key_Left},
    {Key::Right, "Right", Qt::Key_Right},
    {Key::Up, "Up", Qt::Key_Up},
    {Key::Down, "Down", Qt::Key_Down},
    {Key::KeypadMultiply, "Keypad*", Qt::Key_Asterisk, true},
    {Key::KeypadAdd, "Keypad+", Qt::Key_Plus, true},
    {Key::KeypadSubtract, "Keypad-", Qt::Key_Minus, true},
    {Key::KeypadDivide, "Keypad/", Qt::Key_Slash, true},
    // Whichever sign the layout prints on it, this key begins the decimals of a number.
    {Key::KeypadDecimal, "Keypad.", Qt::Key_Period, true},
    {Key::KeypadDecimal, "Keypad.", Qt::Key_Comma, true},
    {Key::KeypadSeparator, "Keypad,", Qt::Key_unknown, true},
};

// One accent in its different forms. The combining one takes letters apart and joins them, the
// spacing one is the byte reported in KeyPress::accent.
struct Accent {
  char16_t combining;
  unsigned char spacing;
  Qt::Key deadKey;
  char sign;  // what the dead key stands for by itself
};
constexpr Accent kAccents[] = {{u'\u0300', '`', Qt::Key_Dead_Grave, '`'},
                               {u'\u0301', 0xB4, Qt::Key_Dead_Acute, '\''},
                               {u'\u0302', '^', Qt::Key_Dead_Circumflex, '^'},
                               {u'\u0303', '~', Qt::Key_Dead_Tilde, '~'},
                               {u'\u0308', 0xA8, Qt::Key_Dead_Diaeresis, '"'}};

// The rows of letters of the usual keyboard, by the scan code of their first key.
struct KeyRow {
  unsigned firstCode;
  std::string_view characters;
};
constexpr KeyRow kKeyRows[] = {{24, "qwertyuiop[]"}, {38, "asdfghjkl;'"}, {52, "zxcvbnm,./"}};

// On the usual keyboard.
unsigned char Shifted(unsigned char character) {
  // The two strings pair up by position, so they must stay equally long: ';' is at place 16, and
  // so is ':'. Anything not found, such as a letter, goes through toupper.
  constexpr std::string_view kLower = "`1234567890-=[]\\;',./";
  constexpr std::string_view kUpper = "~!@#$%^&*()_+{}|:\"<>?";
  const std::size_t place = kLower.find(character);
  return place == kLower.npos ? std::toupper(character) : kUpper[place];
}

// Counts on the keys of a run having consecutive values, F1 to F24 and Keypad0 to Keypad9 among
// them.
Key KeyAfter(Key first, int steps) { return Key(int(first) + steps); }

Key SpecialKeyOf(const QKeyEvent& event) {
  const int key = event.key();
  const bool onKeypad = event.modifiers().testFlag(Qt::KeypadModifier);
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return KeyAfter(Key::F1, key - Qt::Key_F1);
  // With Num Lock off the toolkit reports Home, Left and the like instead of digits, and the table
  // below deals with those.
  if (onKeypad && key >= Qt::Key_0 && key <= Qt::Key_9)
    return KeyAfter(Key::Keypad0, key - Qt::Key_0);
  // A '*' from the main part of the keyboard skips the keypad rows and goes on as a character.
  for (const SpecialKey& special : kSpecialKeys)
    if (special.native == key && (onKeypad || !special.onKeypad)) return special.key;
  return Key::None;
}

// What a key stands for in a shortcut, where the toolkit's text is a control character or of
// another script. Caps Lock does not count.
QChar ShortcutCharacter(const QKeyEvent& event, bool shift) {
  QChar character;
  // In this range the toolkit's key codes equal the Latin-1 characters. A Cyrillic letter lies
  // outside it and is found by its position on the keyboard.
  if (event.key() >= Qt::Key_Space && event.key() <= Qt::Key_ydiaeresis) {
    character = QChar(event.key());
  } else {
    // The subtraction is unsigned, so a code before the row wraps to a huge number and one
    // comparison checks both ends. Code 25 is place 1 of the first row, 'w'. If no row matches,
    // the character stays null, and KeyPressOf then returns nothing for it.
    for (const KeyRow& row : kKeyRows)
      if (const unsigned place = event.nativeScanCode() - row.firstCode;
          place < row.characters.size())
        character = QLatin1Char(row.characters[place]);
  }
  // Ctrl+W gives 'w' even under Caps Lock, and Ctrl+Shift+W gives 'W'.
  return shift ? character.toUpper() : character.toLower();
}

}  // namespace

Modifiers ModifiersOf(Qt::KeyboardModifiers modifiers) {
  return {.shift = modifiers.testFlag(Qt::ShiftModifier),
          .control = modifiers.testFlag(Qt::ControlModifier),
          .alt = modifiers.testFlag(Qt::AltModifier)};
}

std::optional<KeyPress> KeyPressOf(QChar character, Modifiers modifiers) {
  if (!character.isPrint()) return std::nullopt;
  const std::string byte = ProgramText(character);
  // More than one byte, or a question mark that nobody typed, means that the program's encoding
  // has no such character. It is then passed on as its UTF-16 unit in foreign.
  if (byte.size() != 1 || (byte == "?" && character != u'?'))
    return KeyPress{.modifiers = modifiers, .foreign = character.unicode()};

  KeyPress press{.character = static_cast<unsigned char>(byte[0]), .modifiers = modifiers};
  // Decomposed, 'é' is 'e' and U+0301, which sets the accent and the plain letter 'e'. For 'ç',
  // whose cedilla is not in the table, both stay unset.
  const QString parts = QString(character).normalized(QString::NormalizationForm_D);
  for (const Accent& accent : kAccents) {
    if (parts.size() != 2 || parts[1] != accent.combining) continue;
    press.accent = accent.spacing;
    press.plainLetter = parts[0].toLatin1();
  }
  return press;
}

std::optional<KeyPress> KeyPressOf(const QKeyEvent& event) {
  if (event.modifiers().testFlag(Qt::MetaModifier)) return std::nullopt;
  const Modifiers modifiers = ModifiersOf(event.modifiers());
  // Special keys must come before the text, since Return, Tab and others carry a control character
  // as theirs.
  if (const Key key = SpecialKeyOf(event); key != Key::None)
    return KeyPress{.key = key, .modifiers = modifiers};
  // A dead key gives its sign as the character. With Ctrl or Alt it is not marked dead, so that it
  // works as a shortcut and doesn't wait for a letter.
  for (const Accent& accent : kAccents)
    if (accent.deadKey == event.key())
      return KeyPress{.character = static_cast<unsigned char>(accent.sign),
                      .modifiers = modifiers,
                      .dead = !modifiers.control && !modifiers.alt};
  if (modifiers.control || modifiers.alt)
    return KeyPressOf(ShortcutCharacter(event, modifiers.shift), modifiers);
  // Keys without text, and characters that take two UTF-16 units, give no press.
  if (event.text().size() != 1) return std::nullopt;
  return KeyPressOf(event.text().front(), modifiers);
}

// Expects the sign that KeyPressOf gave as the character, not the spacing accent: an apostrophe
// for the acute. The letter and combining accent are converted together, and the result counts if
// it is a single byte other than '?'. Otherwise the answer is 0.
unsigned char AccentedLetter(unsigned char deadKey, unsigned char letter) {
  for (const Accent& accent : kAccents) {
    if (accent.sign != deadKey) continue;
    const std::string joined = ProgramText(QString(QChar(letter)) + QChar(accent.combining));
    if (joined.size() == 1 && joined != "?") return joined.front();
  }
  return 0;
}

// F12 is 11 steps after F1, hence the added 1. A key without a name gives an empty string.
std::string KeyName(Key key) {
  if (key >= Key::F1 && key <= Key::F24) return "F" + std::to_string(int(key) - int(Key::F1) + 1);
  if (key >= Key::Keypad0 && key <= Key::Keypad9)
    return "Keypad" + std::to_string(int(key) - int(Key::Keypad0));
  for (const SpecialKey& special : kSpecialKeys)
    if (special.key == key) return std::string(special.name);
  return {};
}

// Case and spaces don't matter, and prefixes may come in any order. "ctrl + shift + a" gives 'A'
// with both modifiers held.
std::optional<KeyPress> ParseKeyName(std::string_view name) {
  KeyPress press;
  QString rest = ShownText(name).remove(' ');
  const auto takePrefix = [&rest](const QString& prefix, bool& held) {
    if (!rest.startsWith(prefix, Qt::CaseInsensitive)) return false;
    rest.remove(0, prefix.size());
    return held = true;
  };
  const auto is = [&rest](std::string_view word) {
    return rest.compare(ShownText(word), Qt::CaseInsensitive) == 0;
  };
  Modifiers& held = press.modifiers;
  // Prefixes are taken off until none fits, so "Ctrl++" leaves "+" as the key.
  while (takePrefix("Ctrl+", held.control) || takePrefix("Control+", held.control) ||
         takePrefix("Alt+", held.alt) || takePrefix("Shift+", held.shift)) {
  }

  // Has to follow the removal of spaces above, which would take this one away as well.
  if (is("Space")) rest = " ";
  if (is("Escape")) rest = "Esc";
  if (rest.size() == 1) {
    const unsigned char character = rest.front().toLatin1();
    // A lone "A" means Shift and the letter, but in "Ctrl+A" the capital is just the usual
    // spelling and the press becomes Ctrl with 'a'.
    if (!held.control && !held.alt) held.shift |= std::isupper(character) != 0;
    press.character = held.shift ? Shifted(character) : std::tolower(character);
    return press;
  }
  // Tries the name of each key from Delete to F24, so a new key must lie between them to be found.
  // For "Ctrl+" nothing is left of the name, and the test for that keeps it from matching a
  // nameless key.
  for (press.key = Key::Delete; press.key <= Key::F24; press.key = KeyAfter(press.key, 1))
    if (!rest.isEmpty() && is(KeyName(press.key))) return press;
  return std::nullopt;
}

}  // namespace platform

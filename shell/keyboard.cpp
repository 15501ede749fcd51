#include "shell/keyboard.h"

#include <cctype>
#include <climits>
#include <cstdio>

#include "notebook/notebook.h"
#include "portable/runtime/resources.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"
#include "shell/palettes/hover_tips.h"
#include "view/view_calls.h"

using platform::Key;
using platform::KeyPress;

namespace {

bool IsReturnKey(int base) {
  return base == static_cast<int>(Key::Return) || base == static_cast<int>(Key::Enter);
}

// Makes every printable character type itself.
void ResetCharacterMap() {
  for (int character = ' '; character <= UCHAR_MAX; ++character)
    gKeystrokeTable[character] = Command::Key + character;
}

void LoadKeystrokeTable() {
  gKeystrokeTable.fill(Command::None);
  ResetCharacterMap();
  for (const auto line : oResourceLines(ResourceBlock::load("tables/keystrokes.txt").text())) {
    unsigned keyCode = 0, command = 0;
    if (std::sscanf(std::string(line).c_str(), "%x %x", &keyCode, &command) == 2)
      gKeystrokeTable.at(keyCode) = static_cast<int>(command);
  }
}

int KeystrokeEntry(int keyCode) {
  return keyCode >= 0 && keyCode < std::ssize(gKeystrokeTable) ? gKeystrokeTable[keyCode]
                                                               : Command::None;
}

bool HasCommand(const KeyPress& press) {
  return KeystrokeEntry(KeyCodeForKey(press)) != Command::None;
}

bool IsHelpKey(const KeyPress& press) {
  return press.key == Key::F1 && !press.modifiers.control && !press.modifiers.alt;
}

void ShowHelpTopicWithoutVersion(std::string_view topic) {
  const std::string address = oWebTopicAddress(topic);
  oShellExecuteOpen(address.substr(0, address.find("&ver=")));
}

void SetImeCompositionPosition(int x, int y) {
  if (gActiveWindow) gActiveWindow->setCaretPlace({x, y, x + 1, y + 1});
}

}  // namespace

void InitKeyboardTables() {
  LoadKeystrokeTable();
  gShellCalls.keyDown = PreTranslateKeyMessage;
  gShellCalls.claimsKey = HasCommand;
  gViewCalls.keystrokeEntry = KeystrokeEntry;
  gViewCalls.setImeCompositionPosition = SetImeCompositionPosition;
}

void LoadReturnKeyCommands() {
  if (!gCurrentPrefs) return;
  const auto entry = [](Key key, bool shift) -> int& {
    return gKeystrokeTable[KeyCodeForKey({.key = key, .modifiers = {.shift = shift}})];
  };
  entry(Key::Return, false) = gCurrentPrefs->returnCommand;
  entry(Key::Enter, false) = gCurrentPrefs->enterCommand;
  entry(Key::Return, true) = gCurrentPrefs->shiftReturnCommand;
  entry(Key::Enter, true) = gCurrentPrefs->shiftEnterCommand;
}

int KeyCodeForKey(const KeyPress& press) {
  int code = press.key == Key::None ? press.character : static_cast<int>(press.key);
  if (code == 0) return 0;
  if (press.modifiers.shift && IsReturnKey(code)) code |= KeyCodeBit::ShiftedReturn;
  if (press.modifiers.alt) code |= KeyCodeBit::Alt;
  if (press.modifiers.control) code |= KeyCodeBit::Control;
  return code;
}

std::string KeyCodeName(int keyCode) {
  int base = keyCode & KeyCodeBit::Base;
  bool shift = base >= 'A' && base <= 'Z';
  if (IsReturnKey(base ^ KeyCodeBit::ShiftedReturn)) {
    base ^= KeyCodeBit::ShiftedReturn;
    shift = true;
  }
  std::string name = platform::KeyName(IsReturnKey(base) ? Key::Return : static_cast<Key>(base));
  if (name.empty() && base >= ' ' && base <= UCHAR_MAX)
    name = base == ' ' ? "Space" : std::string{static_cast<char>(std::toupper(base))};
  if (name.empty()) return name;
  return std::string(keyCode & KeyCodeBit::Control ? "Ctrl " : "") +
         (keyCode & KeyCodeBit::Alt ? "Alt " : "") + (shift ? "Shift " : "") + name;
}

bool PreTranslateKeyMessage(const KeyPress& press) {
  DismissHoverTip();
  if (oDialogIsUp() || !gActiveWindow) return false;
  if (IsHelpKey(press)) {
    ShowHelpTopicWithoutVersion(press.modifiers.shift ? "userslib" : "faq");
    return true;
  }
  if (press.accent && gActiveWindow->deadKey(press.accent, true))
    return gActiveWindow->keyChar(press.plainLetter);
  return HasCommand(press) && gActiveWindow->keyChar(KeyCodeForKey(press));
}

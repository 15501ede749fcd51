// Small services of the desktop: time, cursors, settings, other programs and secrets.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

namespace platform {

int CaretBlinkMilliseconds();
// The longest time from one press to the next in a double click.
int DoubleClickMilliseconds();
void Beep();

Rect ScreenBox();
Rect WorkArea();  // the screen without its panels

enum class Cursor {
  Arrow,
  IBeam,
  PointingHand,
  Cross,
  Sizing,
  GrabbingHand,
  MovingHand,
  Knife,
  KnifePlus,
  Wait,
};
// The cursor over all windows that the program draws in.
void SetCursor(Cursor cursor);
Cursor CurrentCursor();

// Paths are UTF-8; those of folders end in '/'.
std::string ProgramFile();
std::string UserDataFolder();  // may not exist yet

// The user's settings, kept from run to run; '/' in a key makes groups.
std::optional<std::string> ReadSetting(std::string_view key);
std::optional<std::string> ReadIniValue(const std::string& path, std::string_view section,
                                        std::string_view key);

// Opens a file or web address and doesn't wait; the frame gets OpenFile with what no program opens.
bool OpenWithDesktop(const std::string& pathOrAddress);

// Starts a program of the search path and does not wait for it; false when there is none.
bool StartTool(const std::string& name, const std::vector<std::string>& arguments);
// The icon of the windows, 128 pixels square.
std::string ProgramIconPng();

// Gives the paths, made absolute, to this user's running instance; false when there is none.
bool HandOverFiles(const std::vector<std::string>& paths);
// Makes this the running instance: the frame gets an OpenFile event for each path handed over,
// and one without a path from an instance that had none.
void AcceptHandedOverFiles();

// PBKDF2-HMAC-SHA256, 32 bytes. Neither needs a display.
std::string PasswordDigest(std::string_view password, std::string_view salt, int rounds);
std::string RandomBytes(int count);

}  // namespace platform

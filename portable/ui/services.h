// Small services of the system: the desktop, the language, waiting, the date and the colour
// chooser.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/types.h"

namespace LanguageGroup {
enum : char { PlainLatin = 'r', AccentedLatin = 'w', Japanese = 'j', Asian = 'a', Other = 'x' };
}
std::string oLanguageCode();
char oLanguageGroup();  // not called yet
char DetectLanguageGroup(std::string_view code);

// The web site's page on a topic, such as "faq", for this version and language.
std::string oWebTopicAddress(std::string_view topic);
// The local page when the help folder is installed, else the web site's. When no browser opens,
// the user gets the address to copy.
void oShowHelpTopic(std::string_view topic);
// The same, if the user agrees to it after reading the text.
void oAskAndShowHelpTopic(std::string_view text, std::string_view topic);  // not called yet
bool oShellExecuteOpen(const std::string& pathOrAddress);
// False for a file that does not exist. When no program opens it, the user gets its address.
bool oShellOpen(const std::string& path);
// Passes over missing files and those without extension; shows errors, and addresses to copy.
void oOpenHandedOverFile(const std::string& path);

// Whether a key or a click waits, so that background work should pause.
bool oUserInputPending();
void oWaitMilliseconds(int milliseconds);
int oCaretBlinkTime();
void oBeep();
// "Sat Jan 01 12:00:00 2000", in English whatever the user's language.
std::string oDateTimeText(char beforeOneDigitDay = '0');
std::optional<platform::Rgb> oChooseColor(platform::Rgb current = platform::kWhite);

// The plain letter of an accented vowel; any other character as it is.
unsigned char oStripAccent(unsigned char character);  // not called yet
// Written to the standard error stream when QUORVANE_TRACE is set.
void oTrace(std::string_view line);

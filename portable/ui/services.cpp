/*
 * Connects the program with the desktop around it: help pages, opening files and addresses,
 * waiting input, dates and colours. Opening ends in oShellExecuteOpen, and where that fails the
 * address is shown in a dialog to be copied. Help topics resolve to a page in the local folder or
 * to a web address made of the version and language strings. Some answers, such as the caret's
 * blink time and the language group, are worked out once and kept until the program ends.
 */
#include "portable/ui/services.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <thread>
#include <utility>

#include "platform/desktop/system.h"
#include "platform/dialogs/prompts.h"
#include "platform/text_encoding.h"
#include "platform/windows/queue.h"
#include "portable/runtime/files.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/library_strings.h"
#include "portable/ui/window.h"

namespace {

constexpr std::size_t kLanguageCodeLength = 2;

// The list holds two-letter codes run together and must have an even length, as remove_prefix may
// not go past the end. Stepping by pairs keeps "ne" from matching across "cn" and "en". An empty
// code matches nothing.
bool LanguageCodeInList(std::string_view code, std::string_view list) {
  for (; !list.empty(); list.remove_prefix(kLanguageCodeLength))
    if (code.starts_with(list.substr(0, kLanguageCodeLength))) return true;
  return false;
}

// A topic without a page of its own gets the folder's front page.
std::string LocalHelpPage(const std::string& folder, std::string_view topic) {
  const std::string own = folder + '/' + std::string(topic) + "/index.html";
  return oFileExists(own) ? own : folder + "/index.html";
}

void ShowAddressToCopy(const std::string& address) {
  constexpr int kAddressEdit = 1383;
  const auto init = [&] {
    oSetDlgText(kAddressEdit, platform::FromUtf8(address));
    oSetDlgEditSel(kAddressEdit, 0, static_cast<int>(address.size()));
  };
  oRunModalDialog(DialogId::TryItYourself, {.init = init});
}

}  // namespace

std::string oLanguageCode() {
  return std::string(oLoadResString(LibraryString::LanguageCode)).substr(0, kLanguageCodeLength);
}

char oLanguageGroup() {
  static const char group = DetectLanguageGroup(oLanguageCode());
  return group;
}

char DetectLanguageGroup(std::string_view code) {
  if (LanguageCodeInList(code, "cnengbidms")) return LanguageGroup::PlainLatin;
  if (LanguageCodeInList(code, "ja")) return LanguageGroup::Japanese;
  if (LanguageCodeInList(code, "chkozhth")) return LanguageGroup::Asian;
  if (LanguageCodeInList(code, "elruhusl")) return LanguageGroup::Other;
  return LanguageGroup::AccentedLatin;
}

std::string oWebTopicAddress(std::string_view topic) {
  constexpr std::size_t kReleaseLength = 3;
  const std::string root =
      platform::ReadSetting("Web/Root").value_or("https://www.quorvane.example/");
  std::string version = oLoadResString(ProductString::Version);
  // Copied before the replacement below: "1.2 [beta]" gives release "1.2" and version
  // "1.2__beta_".
  const std::string release = version.substr(0, kReleaseLength);
  std::ranges::replace_if(
      version, [](char c) { return c == ' ' || c == '[' || c == ']'; }, '_');
  return root + release + "/?type=" + std::string(topic) + "&lang=" + oLanguageCode() +
         "&ver=" + version;
}

void oShowHelpTopic(std::string_view topic) {
  const std::string folder = oFindProgramFile("faqtower");
  const bool isLocal = oFileTypeOfPath(folder) == FileKind::Folder;
  const std::string page = isLocal ? LocalHelpPage(folder, topic) : oWebTopicAddress(topic);
  // LocalHelpPage hands back the front page unchecked, so a folder without one is caught here.
  if (isLocal && !oFileExists(page))
    oShowErrorMessage(Message::FileNotFound);
  else if (!oShellExecuteOpen(page))
    ShowAddressToCopy(isLocal ? "file://" + page : page);
}

void oAskAndShowHelpTopic(std::string_view text, std::string_view topic) {
  constexpr int kTextLabel = 1127;
  const auto init = [text] { oSetDlgText(kTextLabel, text); };
  if (oRunModalDialog(DialogId::SurfTheWeb, {.init = init}) == kDialogAccepted)
    oShowHelpTopic(topic);
}

bool oShellExecuteOpen(const std::string& pathOrAddress) {
  return platform::OpenWithDesktop(pathOrAddress);
}

bool oShellOpen(const std::string& path) {
  if (!oFileExists(path)) return false;
  if (!oShellExecuteOpen(path)) ShowAddressToCopy("file://" + path);
  return true;
}

void oOpenHandedOverFile(const std::string& path) {
  // An address comes back from the desktop when no program opens it.
  const bool isAddress = path.find("://") < path.find('/');
  if (isAddress) return oRunUserCommand([&] { ShowAddressToCopy(path); });
  // The program was started again while its last notebook closed.
  if (path.empty() && gDocumentWindowCount == 0)
    return oRunUserCommand([] { gShellCalls.openFile({}, 0); });
  const std::string_view extension = FileExtensionOf(path);
  if (extension.empty() || !oFileExists(path)) return;
  oRunUserCommand([&] { gShellCalls.openFile(path, FileKindOfExtension(extension)); });
}

bool oUserInputPending() {
  if (!gActiveWindow) return false;
  // Reading the flag clears it, so one break is reported once; without an active window it stays
  // set for a later call.
  if (std::exchange(gUserBreakSeen, false)) return true;
  platform::FetchInput();
  return platform::InputWaiting();
}

void oWaitMilliseconds(int milliseconds) {
  // Events are handled before the sleep and not during it, so a long wait leaves the windows of
  // this thread without answers.
  platform::Pump();
  std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

int oCaretBlinkTime() {
  static const int time = platform::CaretBlinkMilliseconds();
  return time;
}

void oBeep() { platform::Beep(); }

std::string oDateTimeText(char beforeOneDigitDay) {
  constexpr std::size_t kLength = 24;
  constexpr std::size_t kDayPlace = 8;
  const std::time_t now = std::time(nullptr);
  char text[2 * kLength] = {};
  ctime_r(&now, text);
  // ctime_r pads a one-digit day with a blank, so a day 1 comes out as "01" by default. It also
  // ends the text with a line feed at place 24, which the cut at kLength drops.
  if (text[kDayPlace] == ' ') text[kDayPlace] = beforeOneDigitDay;
  return std::string(text).substr(0, kLength);
}

std::optional<platform::Rgb> oChooseColor(platform::Rgb current) {
  const ModalScope modal;
  return platform::AskColor(oLoadResString(LibraryString::ChooseColour), current);
}

unsigned char oStripAccent(unsigned char character) {
  struct Range {
    unsigned char first, last, plain;
  };
  constexpr Range kAccented[] = {{0xC0, 0xC5, 'A'}, {0xE0, 0xE5, 'a'}, {0xC8, 0xCB, 'E'},
                                 {0xE8, 0xEB, 'e'}, {0xCC, 0xCF, 'I'}, {0xEC, 0xEF, 'i'},
                                 {0xD2, 0xD6, 'O'}, {0xF2, 0xF6, 'o'}, {0xD9, 0xDC, 'U'},
                                 {0xF9, 0xFC, 'u'}, {0xDD, 0xDD, 'Y'}};
  // Both ends belong to a range: 0xC9 lies within 0xC8 to 0xCB and gives 'E', while 0xC6 lies in
  // none and comes back as it is.
  for (const Range& range : kAccented)
    if (range.first <= character && character <= range.last) return range.plain;
  return character;
}

void oTrace(std::string_view line) {
  static const bool wanted = std::getenv("QUORVANE_TRACE") != nullptr;
  // A view need not end in a null character, so its length goes along as the precision.
  if (wanted) std::fprintf(stderr, "%.*s\n", static_cast<int>(line.size()), line.data());
}

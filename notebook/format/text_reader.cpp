#include <algorithm>
#include <cmath>

#include "engine/terms/host.h"
#include "engine/terms/kind.h"
#include "notebook/format/record_reader.h"
#include "notebook/format/record_text.h"
#include "notebook/format/text_format.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/scramble.h"

namespace {

constexpr int kLastOldPrecedenceVersion = 150;
constexpr int kFarthestPlace = 100'000'000;
constexpr char kOtherRecordMark = '\xFF';

// What follows the mark of the version record.
std::string_view AfterVersionMark(std::string_view text) {
  if (text.empty()) oRaiseError(Message::EmptyFile);
  if (text.starts_with('x')) text.remove_prefix(1);
  const std::size_t at = text.starts_with(kOtherRecordMark) ? 0 : text.find("~v");
  if (at == text.npos || !text.substr(at + 1).starts_with('v'))
    RaiseAtLine(Message::DamagedNotebook, 1);
  return text.substr(at + 2);
}

// Returns the version of the program that wrote the file.
int CheckNotebookVersion(LineScanner& line) {
  const int writer = line.integer();
  const int leastReader = line.integer();
  if (leastReader > ProgramVersionNumber()) gEngineHost.showError(Message::NotebookTooNew);
  if (leastReader < kPlainFormat) gEngineHost.showError(Message::NotebookTooOld);
  return writer;
}

WindowLayout ReadWindowLayout(LineScanner& line) {
  WindowLayout w;
  for (int* number : {&w.corner.x, &w.corner.y, &w.size.width, &w.size.height, &w.content.width,
                      &w.content.height, &w.scroll.x, &w.scroll.y})
    *number = std::clamp(line.integer(), -kFarthestPlace, kFarthestPlace);
  line.expectEnd();
  return w;
}

void ReadValue(LineScanner& line, std::string& value) { value = line.string(); }
void ReadValue(LineScanner& line, double& value) { value = line.real(); }
void ReadValue(LineScanner& line, bool& value) { value = line.number() != 0; }
void ReadValue(LineScanner& line, int& value) {
  const double number = line.number();
  if (!std::isnan(number)) value = int(std::clamp(number, -1e9, 1e9));
}

void ReadPreferences(LineScanner& line, NotebookPrefs& prefs) {
  while (!line.atEnd()) {
    const auto field = std::ranges::find(kPrefFields, line.word('='), &PrefField::key);
    line.expect("=");
    if (field != kPrefFields.end())
      std::visit([&](auto member) { ReadValue(line, prefs.*member); }, field->member);
    else if (line.atString())
      line.string();
    else
      line.word();
  }
}

NotebookLock ReadLock(LineScanner& line) {
  const int key = line.integer();
  const std::string secret = line.string();
  line.expectEnd();
  const std::size_t colon = std::min(secret.find(':'), secret.size());
  const NotebookLock lock{
      key, BytesOfHex(secret.substr(0, colon)).value_or(""),
      BytesOfHex(secret.substr(std::min(colon + 1, secret.size()))).value_or("")};
  if (key < 1 || key > kGreatestLockKey || lock.salt.size() != lock.kSaltBytes ||
      lock.digest.size() != lock.kDigestBytes)
    RaiseDamaged();
  return lock;
}

std::string Unscrambled(std::string_view text, int key) {
  oIMemoryStream scrambled(text);
  return DekryptStream(scrambled, key).read(text.size());
}

class HeaderReader {
 public:
  HeaderReader(std::string_view text, int firstLine) : rest_(text), line_(firstLine) {}

  std::string_view rest() const { return rest_; }
  int line() const { return line_; }

  // Hands the line that begins with the mark to `read`. A lenient reader passes over damage.
  template <class Read>
  void readLine(std::string_view mark, bool lenient, Read read) {
    const int line = line_;
    const Message error = oCatchError([&] {
      if (!rest_.starts_with(mark)) RaiseDamaged();
      const std::size_t end = std::min(rest_.find('\n'), rest_.size());
      LineScanner scanner(rest_.substr(0, end).substr(mark.size()));
      rest_.remove_prefix(std::min(end + 1, rest_.size()));
      ++line_;
      read(scanner);
    });
    if (error != Message::None && !lenient) RaiseAtLine(error, line);
  }

 private:
  std::string_view rest_;
  int line_;
};

}  // namespace

NotebookData ReadNotebook(std::string_view bytes, bool force) {
  const std::string text = WithLineFeeds(bytes);
  const std::string_view start = AfterVersionMark(text);
  HeaderReader header(start, 1 + int(std::count(text.data(), start.data(), '\n')));
  NotebookData data{.forced = force};
  int version = ProgramVersionNumber();

  header.readLine("", force, [&](LineScanner& line) {
    version = CheckNotebookVersion(line);
    data.fileName = line.string();
    data.title = line.string();
    line.expectEnd();
  });
  header.readLine("~w", force, [&](LineScanner& line) { data.window = ReadWindowLayout(line); });
  header.readLine("~f", force, [&](LineScanner& line) { ReadPreferences(line, data.prefs); });
  CheckNotebookPrefs(data.prefs);
  data.prefs.blankSlots = false;
  if (header.rest().starts_with("~k"))
    header.readLine("~k", false, [&](LineScanner& line) { data.lock = ReadLock(line); });

  const ScopedSet precedence(gOldPrecedence, version <= kLastOldPrecedenceVersion);
  const ReadSettings settings{version, header.line(), force};
  data.root = data.lock.key ? ReadRecords(Unscrambled(header.rest(), data.lock.key), settings)
                            : ReadRecords(header.rest(), settings);
  return data;
}

OwnedTerm ReadTheoryText(std::string_view text) {
  return ReadRecords(WithLineFeeds(text), {.fileVersion = ProgramVersionNumber()});
}

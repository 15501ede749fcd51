/*
 * Makes the program known to the desktop by keeping a registry file, an icon, a file type and a
 * menu entry up to date. RegisterWithDesktop can run again and again: Renew writes a file when its
 * contents differ, and the desktop's tools are started after a change or when their cache is
 * missing. With setup it also registers the notebook file types and replaces a working menu entry.
 */
#include "interchange/desktop/registration.h"

#include <filesystem>

#include "interchange/desktop/registry.h"
#include "platform/desktop/system.h"
#include "portable/runtime/error.h"
#include "portable/runtime/files.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"

namespace {

using Path = std::filesystem::path;

constexpr char kHidden[] = "NoDisplay=true\n";

// A file that cannot be read counts as empty, so callers treat it like one that is not there.
std::string ContentsOf(const Path& file) {
  std::string contents;
  oCatchError([&] { contents = oReadFile(file); });
  return contents;
}

// Whether the file had to be written, and was.
bool Renew(const Path& file, std::string_view contents) {
  if (ContentsOf(file) == contents) return false;
  std::error_code ignored;
  std::filesystem::create_directories(file.parent_path(), ignored);
  return Message::None == oCatchError([&] {
           oOFileStream out(file, true);
           out.writeRaw(contents);
           // Closed inside the guarded part, so that an error while closing counts as a failed
           // write as well.
           out.close();
         });
}

std::string ValueOfKey(std::string_view text) {
  std::string value;
  for (const char c : text) {
    switch (c) {
      case '\\': value += R"(\\)"; break;
      case '\n': value += R"(\n)"; break;
      case '\r': value += R"(\r)"; break;
      default: value += c;
    }
  }
  return value;
}

// Percent signs are doubled because a single one starts a field code such as %F. The word /a$b/5%
// becomes "/a\$b/5%%", and ValueOfKey then doubles the backslash for the file.
std::string QuotedForExec(std::string_view word) {
  constexpr std::string_view kQuoted = "\\\"`$";
  std::string quoted = "\"";
  for (const char c : word) {
    if (kQuoted.find(c) != kQuoted.npos) quoted += '\\';
    if (c == '%') quoted += '%';
    quoted += c;
  }
  return quoted + '"';
}

// The first word that an entry runs, without its quotes; empty when it runs nothing.
std::string ProgramOf(std::string_view entry) {
  constexpr std::string_view kKey = "\nExec=";
  const size_t at = entry.find(kKey);
  if (at == entry.npos) return {};
  entry.remove_prefix(at + kKey.size());
  std::string value;
  // Undoes the two layers in the reverse order of writing: first the escapes of ValueOfKey here,
  // then the quoting of QuotedForExec below.
  for (size_t i = 0; i < entry.size() && entry[i] != '\n'; ++i) {
    const bool isEscaped = entry[i] == '\\' && ++i < entry.size();
    if (i < entry.size())
      value += !isEscaped ? entry[i] : entry[i] == 'n' ? '\n' : entry[i] == 'r' ? '\r' : entry[i];
  }
  std::string program;
  const bool isQuoted = value.starts_with('"');
  // Starts after the opening quote if there is one, and ends at the closing quote or, without
  // quotes, at the first space.
  for (size_t i = isQuoted; i < value.size() && value[i] != (isQuoted ? '"' : ' '); ++i) {
    // The character after a backslash or a percent sign is taken as it stands, so an escaped quote
    // does not end the word and %% gives one percent sign.
    if (value[i] == '\\' || value[i] == '%') ++i;
    if (i < value.size()) program += value[i];
  }
  return program;
}

// A name without a folder is looked for by the desktop.
bool RunsSomething(std::string_view entry) {
  const std::string program = ProgramOf(entry);
  return !program.empty() && (program.find('/') == program.npos || oFileExists(program));
}

// An entry that works may have been changed by the user, and only `setup` replaces it.
bool CreateProgramShortcut(const Path& entry, const std::string& program, bool setup) {
  const std::string before = ContentsOf(entry);
  if (!setup && RunsSomething(before)) return false;
  // Without setup a new entry starts out hidden, and one that no longer runs keeps the visibility
  // it had.
  const bool inMenu = setup || (!before.empty() && before.find(kHidden) == before.npos);
  std::string text(ResourceBlock::load("desktop/entry.txt").text());
  text += "Exec=" + ValueOfKey(QuotedForExec(program) + " %F") + '\n';
  text += "Path=" + ValueOfKey(Path(program).parent_path().string()) + '\n';
  if (!inMenu) text += kHidden;
  return Renew(entry, text);
}

void RenewRegistry(const Path& file, const std::string& program, bool setup) {
  // Starts from what the file already holds, so that entries of others are carried over into the
  // new text.
  Registry registry(ContentsOf(file));
  if (setup) RegisterNotebookFileTypes(registry, program);
  RegisterOleServer(registry, program);
  Renew(file, registry.text());
}

}  // namespace

void RegisterWithDesktop(const std::string& program, bool setup) {
  // With a data folder of /home/u/share/qv/ the first parent_path takes off just the last slash,
  // and the next one gives /home/u/share, where mime and applications belong.
  const Path own = Path(platform::UserDataFolder()).parent_path();
  const Path types = own.parent_path() / "mime";
  const Path applications = own.parent_path() / "applications";

  RenewRegistry(own / "classes.txt", program, setup);
  Renew(own.parent_path() / "icons/hicolor/128x128/apps/quorvane.png", platform::ProgramIconPng());
  // The desktop reads only the caches that these tools make.
  if (Renew(types / "packages/quorvane.xml", ResourceBlock::load("desktop/type.xml").text()) ||
      !oFileExists(types / "mime.cache"))
    platform::StartTool("update-mime-database", {types});
  // The entry comes first in the condition, so it is brought up to date even when the cache is
  // missing.
  if (CreateProgramShortcut(applications / "quorvane.desktop", program, setup) ||
      !oFileExists(applications / "mimeinfo.cache"))
    platform::StartTool("update-desktop-database", {applications});
  ClearErrorDetail();
}

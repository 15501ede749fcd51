// The files of resources/, which are compiled into the program, and the string tables among them.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

struct ResourceFile {
  std::string_view path;  // within resources/, such as "dialogs/4111-big-expand.txt"
  std::string_view bytes;
};

// All of them, sorted by path.
std::span<const ResourceFile> oResourceFiles();

// Those under a folder, such as "dialogs/".
std::span<const ResourceFile> oResourceFilesIn(std::string_view folder);

// One data resource; `data` is null when there is no such file.
struct ResourceBlock {
  const char* data = nullptr;
  std::size_t size = 0;

  static ResourceBlock load(std::string_view path);
  std::string_view text() const { return {data, size}; }
};

// The lines of a resource, without empty ones and comments (lines that begin with '#').
std::vector<std::string_view> oResourceLines(std::string_view text);

// Text as it stands in a resource, as program text: UTF-8 becomes Windows-1252; \n, \t, \\ and
// \xHH are escapes; double quotes around the whole protect blanks at its ends.
std::string oDecodeResourceText(std::string_view text);

// The text of a line "ID text" in resources/strings/, or null. It stays valid for the whole run.
const char* oLoadResString(int id);

// The same for an id that has a name in some enumeration.
template <class Id>
requires std::is_enum_v<Id>
const char* oLoadResString(Id id) { return oLoadResString(static_cast<int>(id)); }

namespace ProductString {
enum : int { Version = 587, Name = 589 };
}

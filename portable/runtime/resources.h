// The files of resources/, which are compiled into the program, and the string tables among them.
#pragma once

#include <span>
#include <string_view>

struct ResourceFile {
  std::string_view path;  // within resources/, such as "dialogs/4111-big-expand.txt"
  std::string_view bytes;
};

// All of them, sorted by path.
std::span<const ResourceFile> oResourceFiles();

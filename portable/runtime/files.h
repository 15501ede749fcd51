// Files by name (UTF-8). Errors carry the path as their detail.
#pragma once

#include <string>

#include "portable/runtime/message.h"

bool oFileExists(const std::string& path);
// The whole file; raises FileNotFound, FileAccessDenied or CannotReadFile.
std::string oReadFile(const std::string& path);
// False when there was no such file; raises FileAccessDenied.
bool oDeleteFile(const std::string& path);  // not called yet
// A name beside the target that no file has.
std::string oTempPathForReplace(const std::string& target);
// Where the opened name of a private file is noted, in PATH_MAX bytes, when another process shall
// remove what this one leaves half written.
inline char* gPrivateFileNote = nullptr;
// Renames in one step. On failure both files stay and CannotWriteFile is raised.
void oReplaceFile(const std::string& target, const std::string& opened);
// Raises the message that fits the system's last error, else `otherwise`.
[[noreturn]] void oRaiseFileError(const std::string& path, Message otherwise);

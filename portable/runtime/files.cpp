/*
 * Reads whole files into memory and writes new ones under a temporary name beside the target. An
 * output stream collects bytes in a buffer; close writes them out, syncs and renames, so until
 * then the target keeps its old content, while abandon removes the temporary file. Failures turn
 * into messages, many of them chosen by errno. An input stream is a memory stream over content
 * read at once.
 */
#include "portable/runtime/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <utility>

#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/streams.h"

namespace {

constexpr std::size_t kChunkBytes = 64 << 10;

// Saving through a link changes the file that it names, not the link.
std::string FollowLinks(const std::string& path) {
  // This fails for a file that does not exist yet, and the path is then used as given.
  std::error_code failed;
  const std::filesystem::path real = std::filesystem::canonical(path, failed);
  return failed ? path : real.string();
}

// Such as "No space left on device: /home/me/sum.vdn". The reason stands first, since a long detail
// is cut. Whoever raises the error still finds errno as it was.
std::string WithReason(const std::string& path) {
  const int reason = errno;
  std::string detail = std::strerror(reason) + (": " + path);
  errno = reason;
  return detail;
}

}  // namespace

// Depends on errno, so nothing that may change it can stand between the failed call and this one.
void oRaiseFileError(const std::string& path, Message otherwise) {
  switch (errno) {
    case ENOENT:
    case ENOTDIR: oRaiseError(Message::FileNotFound, path);
    case EACCES:
    case EPERM:
    case EROFS: oRaiseError(Message::FileAccessDenied, path);
    default: oRaiseError(otherwise, path);
  }
}

bool oFileExists(const std::string& path) { return access(path.c_str(), F_OK) == 0; }

std::string oReadFile(const std::string& path) {
  // O_NONBLOCK keeps the open from waiting on a pipe without a writer, and O_NOCTTY keeps a
  // terminal from becoming the controlling one.
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY);
  if (file < 0) oRaiseFileError(path, Message::CannotReadFile);
  const ScopeExit closer([file] { close(file); });
  // A device or a pipe may never end.
  struct stat status;
  if (fstat(file, &status) != 0 || !S_ISREG(status.st_mode))
    oRaiseError(Message::CannotReadFile, path);
  std::string contents;
  // The size is only a hint; the loop reads until read answers 0, so a file that changes its
  // length meanwhile does no harm.
  contents.reserve(status.st_size);
  std::string chunk(kChunkBytes, '\0');
  while (const ssize_t count = read(file, chunk.data(), chunk.size())) {
    if (count > 0)
      contents.append(chunk, 0, count);
    else if (errno != EINTR)
      oRaiseFileError(path, Message::CannotReadFile);
  }
  return contents;
}

bool oDeleteFile(const std::string& path) {
  if (unlink(path.c_str()) == 0) return true;
  if (errno == EACCES || errno == EPERM) oRaiseError(Message::FileAccessDenied, path);
  return false;
}

std::string oTempPathForReplace(const std::string& target) {
  // Looks for the dot after the last slash only; without a slash, npos + 1 wraps to 0. For
  // "/a.b/sum.vdn" the stem is "/a.b/sum." and the first candidate "/a.b/sum.0".
  const std::size_t dot = target.find('.', target.rfind('/') + 1);
  const std::string stem = dot == std::string::npos ? target : target.substr(0, dot + 1);
  for (int number = 0;; ++number) {
    const std::string candidate = stem + std::to_string(number);
    struct stat status;
    // The target may not exist yet and still have the candidate's name. lstat also sees a link
    // that points nowhere.
    if (candidate != target && lstat(candidate.c_str(), &status) != 0) return candidate;
  }
}

void oReplaceFile(const std::string& target, const std::string& opened) {
  if (!oFileExists(opened)) oRaiseError(Message::FileNotFound, opened);
  if (std::rename(opened.c_str(), target.c_str()) != 0)
    oRaiseError(Message::CannotWriteFile, WithReason(target));
}

oOFileStream::oOFileStream(std::string path, bool binary)
    : target_(FollowLinks(path)), opened_(oTempPathForReplace(target_)), binary_(binary) {
  struct stat old;
  const bool replacing = stat(target_.c_str(), &old) == 0;
  // The final rename would put a plain file in the place of a device or pipe.
  if (replacing && !S_ISREG(old.st_mode)) oRaiseError(Message::CannotWriteFile, path);
  // Renaming over a file needs no write permission on it, so a write-protected target has to be
  // refused here.
  if (replacing && access(target_.c_str(), W_OK) != 0)
    oRaiseFileError(WithReason(path), Message::CannotWriteFile);
  // With O_EXCL the open fails if somebody has taken the name since it was chosen.
  file_ = open(opened_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, DEFFILEMODE);
  if (file_ < 0) oRaiseFileError(WithReason(path), Message::CannotWriteFile);
  if (replacing) fchmod(file_, old.st_mode & ACCESSPERMS);
}

// Only the owner may read or write this file from the moment it exists. Links in the path are not
// resolved.
oOFileStream::oOFileStream(std::string path, Private)
    : target_(std::move(path)), opened_(oTempPathForReplace(target_)), binary_(true) {
  file_ = open(opened_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
  if (file_ < 0) oRaiseFileError(WithReason(target_), Message::CannotWriteFile);
  if (gPrivateFileNote) std::strcpy(gPrivateFileNote, opened_.c_str());
}

// Carriage returns count as line ends: "a\rb" is written as "a\r\nb" in text mode and as "a\nb" in
// binary mode.
void oOFileStream::store(std::string_view bytes) {
  std::string text(bytes);
  std::ranges::replace(text, '\r', '\n');
  storeString(text);
}

void oOFileStream::storeString(std::string_view text) {
  for (const char c : text) {
    if (c == '\n' && !binary_) buffer_ += '\r';
    buffer_ += c;
  }
  if (buffer_.size() >= kChunkBytes) flush();
}

// Appends to the buffer before writing, so that bytes stored earlier still come first. Line ends
// stay as they are.
void oOFileStream::writeRaw(std::string_view bytes) {
  buffer_ += bytes;
  flush();
}

void oOFileStream::flush() {
  while (!buffer_.empty()) {
    // write may take only part of the buffer; what it took is cut off and the rest goes into the
    // next round.
    const ssize_t count = ::write(file_, buffer_.data(), buffer_.size());
    if (count >= 0)
      buffer_.erase(0, count);
    else if (errno != EINTR)
      fail();
  }
}

// The order matters: the data must be on disk before the rename makes it the target. EINVAL means
// that this kind of file cannot be synced, which is no failure.
void oOFileStream::close() {
  flush();
  if (fsync(file_) != 0 && errno != EINVAL) fail();
  // file_ is reset before the result is known, so a later abandon does not close the descriptor
  // again.
  if (::close(std::exchange(file_, -1)) != 0) fail();
  // opened_ is emptied before the rename, so if that fails, abandon leaves the finished temporary
  // file in place.
  oReplaceFile(target_, std::exchange(opened_, {}));
}

// May be called repeatedly, and does nothing after a completed close.
void oOFileStream::abandon() {
  if (file_ >= 0) ::close(std::exchange(file_, -1));
  if (!opened_.empty()) unlink(std::exchange(opened_, {}).c_str());
}

void oOFileStream::fail() { oRaiseError(Message::CannotWriteFile, WithReason(target_)); }

oIFileStream::oIFileStream(const std::string& path)
    : oIMemoryStream({}), contents_(oReadFile(path)) {
  // The base is constructed before contents_, so it starts empty and gets its bytes only here.
  bytes_ = contents_;
}

std::string oIFileStream::readAll() {
  std::string rest(bytesLeft(), '\0');
  readBlock(rest.data(), rest.size());
  return rest;
}

std::unique_ptr<oIFileStream> NewIFileStream(const std::string& path) {
  return std::make_unique<oIFileStream>(path);
}

// The filters that keep a locked notebook from being read in a text editor. They shift the
// printable characters by a sequence that starts at the notebook's key; this is no encryption.
#pragma once

#include "portable/runtime/streams.h"

class EnkryptStream : public oOStream {
 public:
  EnkryptStream(oOStream& target, std::uint32_t seed) : target_(target), state_(seed) {}

 private:
  void store(std::string_view bytes) override;

  oOStream& target_;
  std::uint32_t state_;
};

class DekryptStream : public oIStream {
 public:
  DekryptStream(oIStream& source, std::uint32_t seed) : source_(source), state_(seed) {}

  int readChar() override;
  void unreadChar(int c) override { pending_ = c; }
  int tell() const override { return source_.tell(); }
  void seek(int position) override { source_.seek(position); }

 private:
  oIStream& source_;
  std::uint32_t state_;
  int pending_ = kEnd;
};

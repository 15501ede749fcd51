// Text that a crashed process can still compose: it takes no memory and no lock. What does not fit
// is dropped.
#pragma once

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <cstring>
#include <string_view>

// A number, filled up with zeros to so many digits.
struct Digits {
  std::uint64_t value;
  int width = 1;
  int base = 10;
};
constexpr Digits Hex(std::uint64_t value, int width = 8) { return {value, width, 16}; }

template <std::size_t kCapacity>
class FixedText {
 public:
  std::string_view view() const { return {bytes_, size_}; }
  const char* c_str() const { return bytes_; }
  void clear() { replace(0, size_, {}); }

  FixedText& operator<<(std::string_view text) {
    replace(size_, 0, text);
    return *this;
  }

  FixedText& operator<<(Digits number) {
    char digits[24];
    char* end = std::to_chars(digits, std::end(digits), number.value, number.base).ptr;
    std::transform(digits, end, digits, [](char c) { return c >= 'a' ? c - 'a' + 'A' : c; });
    for (auto length = end - digits; length < number.width; ++length) *this << "0";
    return *this << std::string_view(digits, end);
  }

  void replace(std::size_t at, std::size_t length, std::string_view text) {
    text = text.substr(0, kCapacity - at);
    const std::size_t tail = std::min(size_ - at - length, kCapacity - at - text.size());
    std::memmove(bytes_ + at + text.size(), bytes_ + at + length, tail);
    text.copy(bytes_ + at, text.size());
    size_ = at + text.size() + tail;
    bytes_[size_] = '\0';
  }

 private:
  std::size_t size_ = 0;
  char bytes_[kCapacity + 1] = {};
};

// A value that contains the token is not searched again.
template <std::size_t kCapacity>
void ReplaceAllInString(FixedText<kCapacity>& text, std::string_view token,
                        std::string_view value) {
  for (auto at = text.view().find(token); at != token.npos;
       at = text.view().find(token, at + value.size()))
    text.replace(at, token.size(), value);
}

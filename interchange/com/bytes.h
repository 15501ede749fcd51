// Numbers as other programs store them: the low byte first.
#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

template <std::integral Number>
std::string LowFirst(Number number) {
  std::string bytes;
  for (size_t i = 0; i < sizeof number; ++i) bytes += char(uint64_t(number) >> 8 * i);
  return bytes;
}

// Takes the number off the front. Bytes that are missing count as 0.
template <std::integral Number>
Number TakeLowFirst(std::string_view& bytes) {
  uint64_t number = 0;
  for (size_t i = 0; i < sizeof(Number) && !bytes.empty(); ++i, bytes.remove_prefix(1))
    number |= uint64_t(uint8_t(bytes.front())) << 8 * i;
  return Number(number);
}

// The text in a block that may or may not have a terminator.
inline std::string_view UpToTerminator(std::string_view block) {
  return block.substr(0, block.find('\0'));
}

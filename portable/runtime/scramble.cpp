#include "portable/runtime/scramble.h"

#include <utility>

namespace {

constexpr int kFirst = '!';
constexpr int kLast = '~';
constexpr int kCount = kLast - kFirst + 1;

// The sequence is part of the file format.
constexpr std::uint32_t kMultiplier = 616'141;
constexpr std::uint32_t kIncrement = 221'587;
constexpr std::uint32_t kStateMask = 0xFFFFF;

// Moves a printable character round the alphabet by the state, which then takes one step.
int Shift(int c, int direction, std::uint32_t& state) {
  if (c < kFirst || c > kLast) return c;
  const int distance = static_cast<int>(state % kCount);
  state = (state * kMultiplier + kIncrement) & kStateMask;
  return kFirst + (c - kFirst + kCount + direction * distance) % kCount;
}

}  // namespace

void EnkryptStream::store(std::string_view bytes) {
  std::string scrambled(bytes);
  for (char& c : scrambled) c = static_cast<char>(Shift(c, -1, state_));
  target_.write(scrambled);
}

int DekryptStream::readChar() {
  if (pending_ != kEnd) return std::exchange(pending_, kEnd);
  return Shift(source_.readChar(), +1, state_);
}

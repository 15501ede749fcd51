// Memory beside the handles, such as a picture's pixels, that counts against the same ceiling.
#pragma once

#include <cstddef>

// Counts the bytes for as long as it lives. Made before they are taken, it raises OutOfMemory when
// there is no room for them.
class HeldMemory {
 public:
  explicit HeldMemory(std::size_t bytes);
  HeldMemory(const HeldMemory&) = delete;
  HeldMemory& operator=(const HeldMemory&) = delete;
  ~HeldMemory();

 private:
  std::size_t bytes_;
};

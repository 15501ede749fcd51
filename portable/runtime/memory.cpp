#include "portable/runtime/memory.h"

#include <pthread.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "portable/runtime/error.h"

namespace {

struct alignas(std::max_align_t) BlockHeader {
  std::size_t size;
};

// Recursion may use half of the stack. The other half is for the walks that cannot refuse, such
// as freeing and drawing what the recursion has built, and for a dialog opened at the deepest
// point.
const char* FindStackFloor() {
  constexpr std::size_t kLargestStack = 64 << 20;
  void* lowest = nullptr;
  std::size_t size = 0;
  pthread_attr_t attributes;
  if (pthread_getattr_np(pthread_self(), &attributes) != 0) return nullptr;
  pthread_attr_getstack(&attributes, &lowest, &size);
  pthread_attr_destroy(&attributes);
  return static_cast<const char*>(lowest) + size - std::min(size, kLargestStack) / 2;
}

}  // namespace

const char* const gStackFloor = FindStackFloor();

void* oAllocZeroed(std::size_t bytes) {
  if (bytes == 0) return nullptr;
  if (bytes > PTRDIFF_MAX / 2) oRaiseError(Message::AllocationTooLarge);
  auto* header = static_cast<BlockHeader*>(std::calloc(1, sizeof(BlockHeader) + bytes));
  if (!header) oRaiseError(Message::OutOfMemory);
  header->size = bytes;
  return header + 1;
}

void* oAllocWithTail(std::size_t headBytes, std::size_t elementBytes, std::size_t count) {
  std::size_t bytes = 0;
  if (__builtin_mul_overflow(elementBytes, count == 0 ? 0 : count - 1, &bytes) ||
      __builtin_add_overflow(bytes, headBytes, &bytes))
    oRaiseError(Message::AllocationTooLarge);
  return oAllocZeroed(bytes);
}

void oFree(void* block) {
  if (block) std::free(static_cast<BlockHeader*>(block) - 1);
}

std::size_t oBlockSize(const void* block) {
  return block ? static_cast<const BlockHeader*>(block)[-1].size : 0;
}

bool oEnoughMemoryLeft() {
  constexpr std::size_t kOnePage = 4096;
  void* volatile probe = std::malloc(kOnePage);
  const bool enough = probe != nullptr;
  std::free(probe);
  return enough;
}

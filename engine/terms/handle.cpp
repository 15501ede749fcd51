#include "engine/terms/handle.h"

#include <array>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

#include "portable/runtime/error.h"

namespace {

// Under the address sanitizer every block comes from the heap, where each fault is seen.
#ifdef __SANITIZE_ADDRESS__
constexpr std::size_t kLargestPooled = 0;
#else
constexpr std::size_t kLargestPooled = 256;
#endif
constexpr std::size_t kGrain = 16;
constexpr std::size_t kBlocksInChunk = 200;

struct FreeBlock {
  FreeBlock* next;
};

// The free blocks of each multiple of the grain. Chunks are never given back.
std::array<FreeBlock*, kLargestPooled / kGrain + 1> gFreeBlocks;
std::size_t gLiveHandles = 0;

std::size_t GrainsOf(std::size_t size) { return (size + kGrain - 1) / kGrain; }

void* FromHeap(std::size_t size) {
  void* block = std::malloc(size);
  if (!block) oRaiseError(Message::OutOfMemory);
  return block;
}

[[gnu::noinline]] void RefillPool(std::size_t grains) {
  const std::size_t size = grains * kGrain;
  char* chunk = static_cast<char*>(FromHeap(size * kBlocksInChunk));
  for (std::size_t i = kBlocksInChunk; i-- > 0;)
    gFreeBlocks[grains] = new (chunk + i * size) FreeBlock{gFreeBlocks[grains]};
}

void* Allocate(std::size_t size) {
  if (size == 0) return nullptr;
  if (size > kLargestPooled) return FromHeap(size);
  const std::size_t grains = GrainsOf(size);
  if (!gFreeBlocks[grains]) RefillPool(grains);
  return std::exchange(gFreeBlocks[grains], gFreeBlocks[grains]->next);
}

void Release(void* block, std::size_t size) {
  if (!block) return;
  if (size > kLargestPooled) return std::free(block);
  FreeBlock*& head = gFreeBlocks[GrainsOf(size)];
  head = new (block) FreeBlock{head};
}

Handle NewUnfilledHandle(std::size_t size) {
  void* body = Allocate(size);
  Handle handle = new (Allocate(sizeof(MasterPointer))) MasterPointer{body, size};
  ++gLiveHandles;
  return handle;
}

}  // namespace

Handle NewHandle(std::size_t size) {
  Handle handle = NewUnfilledHandle(size);
  if (size > 0) std::memset(handle->body, 0, size);
  return handle;
}

Handle DuplicateHandle(Handle handle) {
  if (!handle) return nullptr;
  Handle copy = NewUnfilledHandle(handle->size);
  if (handle->size > 0) std::memcpy(copy->body, handle->body, handle->size);
  return copy;
}

void FreeHandle(Handle handle) noexcept {
  if (!handle) return;
  Release(handle->body, handle->size);
  Release(handle, sizeof(MasterPointer));
  --gLiveHandles;
}

void EnsureHandleSize(Handle handle, std::size_t size, std::size_t slack) {
  const auto [oldBody, oldSize] = *handle;
  if (oldSize >= size) return;
  char* body = static_cast<char*>(Allocate(size + slack));
  if (oldSize > 0) std::memcpy(body, oldBody, oldSize);
  std::memset(body + oldSize, 0, size + slack - oldSize);
  Release(oldBody, oldSize);
  *handle = {body, size + slack};
}

void SwapHandleBodies(Handle a, Handle b) noexcept { std::swap(*a, *b); }

std::size_t LiveHandleCount() { return gLiveHandles; }

#include "engine/terms/handle.h"

#include <array>
#include <cstdint>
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
constexpr std::size_t kChunkBytes = 4096;
constexpr std::size_t kChunksAtOnce = 64;

struct FreeBlock {
  FreeBlock* next;
};

// Blocks of one size, at an address that is a multiple of the chunk's size. Each chunk lists its
// own free blocks, so the nodes of a new term lie together however scattered the last frees were.
struct alignas(kGrain) Chunk {
  FreeBlock* free;
  Chunk* nextWithRoom;
};

// For each multiple of the grain. Chunks are never given back.
std::array<Chunk*, kLargestPooled / kGrain + 1> gChunksWithRoom;
std::size_t gLiveHandles = 0;

std::size_t GrainsOf(std::size_t size) { return (size + kGrain - 1) / kGrain; }

void* FromHeap(std::size_t size) {
  void* block = std::malloc(size);
  if (!block) oRaiseError(Message::OutOfMemory);
  return block;
}

char* UnusedChunk() {
  static char* next = nullptr;
  static char* end = nullptr;
  if (next == end) {
    char* stock = static_cast<char*>(std::aligned_alloc(kChunkBytes, kChunksAtOnce * kChunkBytes));
    if (!stock) oRaiseError(Message::OutOfMemory);
    next = stock;
    end = stock + kChunksAtOnce * kChunkBytes;
  }
  return std::exchange(next, next + kChunkBytes);
}

[[gnu::noinline]] Chunk* NewChunk(std::size_t blockSize) {
  char* bytes = UnusedChunk();
  Chunk* chunk = new (bytes) Chunk{};
  for (std::size_t end = kChunkBytes; end >= sizeof(Chunk) + blockSize; end -= blockSize)
    chunk->free = new (bytes + end - blockSize) FreeBlock{chunk->free};
  return chunk;
}

void* Allocate(std::size_t size) {
  if (size == 0) return nullptr;
  if (size > kLargestPooled) return FromHeap(size);
  Chunk*& chunk = gChunksWithRoom[GrainsOf(size)];
  if (!chunk) chunk = NewChunk(GrainsOf(size) * kGrain);
  FreeBlock* block = std::exchange(chunk->free, chunk->free->next);
  if (!chunk->free) chunk = chunk->nextWithRoom;
  return block;
}

void Release(void* block, std::size_t size) {
  if (!block) return;
  if (size > kLargestPooled) return std::free(block);
  auto* chunk = reinterpret_cast<Chunk*>(reinterpret_cast<std::uintptr_t>(block) & -kChunkBytes);
  if (!chunk->free) chunk->nextWithRoom = std::exchange(gChunksWithRoom[GrainsOf(size)], chunk);
  chunk->free = new (block) FreeBlock{chunk->free};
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

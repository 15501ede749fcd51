/*
 * Serves handles from two sources: blocks of up to 256 bytes come from 4096-byte chunks that each
 * hold one block size, larger ones straight from malloc. Bodies and MasterPointers alike pass
 * through Allocate and Release, and Release must be told the allocated size, which selects the
 * source and the list. One count of live bytes, shared with HeldMemory, is held against the
 * ceiling. Emptied chunks stay in their lists until ReleaseUnusedHandleMemory discards their pages
 * and keeps their addresses for blocks of whatever pooled size.
 */
#include "engine/terms/handle.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>
#include <vector>

#include "engine/terms/held_memory.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"

namespace {

// Under the address sanitizer every block comes from the heap, where each fault is seen.
#ifdef __SANITIZE_ADDRESS__
constexpr std::size_t kLargestPooled = 0;
#else
constexpr std::size_t kLargestPooled = 256;
#endif
constexpr std::size_t kGrain = 16;
// Must be a power of two: Release finds a block's chunk by clearing the low bits of its address.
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
  std::size_t blocksInUse;
};

// For each multiple of the grain.
std::array<Chunk*, kLargestPooled / kGrain + 1> gChunksWithRoom;
// Empty, and without memory behind them. Never destroyed, since terms are freed to the very end.
std::vector<char*>& gSpareChunks = *new std::vector<char*>;
std::size_t gLiveHandles = 0;
// Heap blocks at their requested size, whole chunks with at least one block in use, and what
// HeldMemory counts.
std::size_t gLiveBytes = 0;
std::size_t gPeakBytes = 0;  // since memory was last given back

std::size_t DefaultCeiling() {
  constexpr std::size_t kMost = std::size_t{2} << 30;
  return std::min(kMost, std::size_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) / 4);
}

// Work that never polls gets a little more, and is then ended here.
void NoteGrowth(std::size_t size) {
  const std::size_t bytes = gLiveBytes + size;
  // With a ceiling of 1000 bytes, 1001 sets the flag, 1250 still passes and 1251 raises, before
  // anything is counted.
  if (bytes > gHandleCeiling + gHandleCeiling / 4) oRaiseError(Message::OutOfMemory);
  if (bytes > gHandleCeiling) gMemoryCeilingHit = true;
  gPeakBytes = std::max(gPeakBytes, bytes);
}

std::size_t GrainsOf(std::size_t size) { return (size + kGrain - 1) / kGrain; }

void* FromHeap(std::size_t size) {
  NoteGrowth(size);
  void* block = std::malloc(size);
  if (!block) oRaiseError(Message::OutOfMemory);
  gLiveBytes += size;
  return block;
}

char* UnusedChunk() {
  static char* next = nullptr;
  static char* end = nullptr;
  NoteGrowth(kChunkBytes);
  if (!gSpareChunks.empty()) {
    char* spare = gSpareChunks.back();
    gSpareChunks.pop_back();
    return spare;
  }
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
  // Cut from the end down to the header, so that the list starts with the lowest address and new
  // blocks follow one another upwards.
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
  if (chunk->blocksInUse++ == 0) gLiveBytes += kChunkBytes;
  // A full chunk leaves its list; Release finds it again by address.
  if (!chunk->free) chunk = chunk->nextWithRoom;
  return block;
}

void Release(void* block, std::size_t size) {
  if (!block) return;
  if (size > kLargestPooled) {
    gLiveBytes -= size;
    return std::free(block);
  }
  auto* chunk = reinterpret_cast<Chunk*>(reinterpret_cast<std::uintptr_t>(block) & -kChunkBytes);
  // Without a free block the chunk was full and in no list, so it must be put back before it gets
  // one.
  if (!chunk->free) chunk->nextWithRoom = std::exchange(gChunksWithRoom[GrainsOf(size)], chunk);
  chunk->free = new (block) FreeBlock{chunk->free};
  if (--chunk->blocksInUse == 0) gLiveBytes -= kChunkBytes;
}

// Takes them out of their lists; in the order of their addresses.
std::vector<char*> TakeEmptyChunks() {
  std::vector<char*> empty;
  for (Chunk*& first : gChunksWithRoom) {
    // An empty chunk has free blocks and so is sure to be in a list. After a removal the link
    // stays, since it already points to the next chunk.
    for (Chunk** link = &first; *link;) {
      if ((*link)->blocksInUse > 0)
        link = &(*link)->nextWithRoom;
      else
        empty.push_back(reinterpret_cast<char*>(std::exchange(*link, (*link)->nextWithRoom)));
    }
  }
  std::ranges::sort(empty);
  return empty;
}

// Only the pages that lie wholly between the two.
void DiscardPages(char* from, char* to) {
  const std::uintptr_t page = sysconf(_SC_PAGESIZE);
  // With pages of 16384 bytes, 4096 to 40960 shrinks to 16384 to 32768, since chunks in use may
  // share the pages at the edges.
  const std::uintptr_t first = (reinterpret_cast<std::uintptr_t>(from) + page - 1) & -page;
  const std::uintptr_t end = reinterpret_cast<std::uintptr_t>(to) & -page;
  if (first < end) madvise(reinterpret_cast<void*>(first), end - first, MADV_DONTNEED);
}

Handle NewUnfilledHandle(std::size_t size) {
  void* body = Allocate(size);
  Handle handle = new (Allocate(sizeof(MasterPointer))) MasterPointer{body, size};
  ++gLiveHandles;
  return handle;
}

}  // namespace

std::size_t gHandleCeiling = DefaultCeiling();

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
  // The old body is released only after the new one is filled, so a raise here leaves the handle
  // as it was. From 100 bytes, a request for 120 with slack 30 gives 150, the last 50 zero; a
  // later request for 140 returns at once.
  char* body = static_cast<char*>(Allocate(size + slack));
  if (oldSize > 0) std::memcpy(body, oldBody, oldSize);
  std::memset(body + oldSize, 0, size + slack - oldSize);
  Release(oldBody, oldSize);
  *handle = {body, size + slack};
}

void SwapHandleBodies(Handle a, Handle b) noexcept { std::swap(*a, *b); }

HeldMemory::HeldMemory(std::size_t bytes) : bytes_(bytes) {
  // The first test keeps the subtraction from wrapping below zero. Unlike NoteGrowth, this grants
  // nothing above the ceiling.
  if (bytes > gHandleCeiling || gLiveBytes > gHandleCeiling - bytes)
    oRaiseError(Message::OutOfMemory);
  gLiveBytes += bytes;
  gPeakBytes = std::max(gPeakBytes, gLiveBytes);
}

HeldMemory::~HeldMemory() { gLiveBytes -= bytes_; }

std::size_t LiveHandleCount() { return gLiveHandles; }

void ReleaseUnusedHandleMemory() {
  constexpr std::size_t kWorthWhile = 32 << 20;
  if (gPeakBytes < gLiveBytes + kWorthWhile) return;
  gPeakBytes = gLiveBytes;
  const std::vector<char*> empty = TakeEmptyChunks();
  // Joins adjacent chunks into runs, for which they must be sorted: 0x1000, 0x2000 and 0x4000 give
  // 0x1000 to 0x3000 and 0x4000 to 0x5000. Where a page is larger than a chunk, only a run can
  // cover it.
  for (std::size_t first = 0, end = 0; first < empty.size(); first = end) {
    do ++end;
    while (end < empty.size() && empty[end] == empty[end - 1] + kChunkBytes);
    DiscardPages(empty[first], empty[end - 1] + kChunkBytes);
  }
  gSpareChunks.insert(gSpareChunks.end(), empty.begin(), empty.end());
  malloc_trim(0);
}

// Movable blocks of memory. A handle stays the same while its body grows and moves, so a pointer
// into the body is good only until the next operation that can grow it.
#pragma once

#include <cstddef>

struct MasterPointer {
  void* body;        // null for a body of no bytes
  std::size_t size;  // as last requested, slack included
};
using Handle = MasterPointer*;

// The body starts as zeros.
Handle NewHandle(std::size_t size);
// A new handle with a copy of every byte; null for null.
Handle DuplicateHandle(Handle handle);
// Null is ignored.
void FreeHandle(Handle handle) noexcept;
// Grows a smaller body to size + slack, the new bytes being zero. A body never shrinks.
void EnsureHandleSize(Handle handle, std::size_t size, std::size_t slack = 0);
// Each handle gets the other's body.
void SwapHandleBodies(Handle a, Handle b) noexcept;

inline std::size_t HandleSize(Handle handle) { return handle->size; }

template <class T>
T& HandleBody(Handle handle) {
  return *static_cast<T*>(handle->body);
}

// How many handles exist now: equal before and after whatever leaks nothing.
std::size_t LiveHandleCount();  // for tests

// The bytes that handles may take together: a quarter of the machine's memory, at most 2 GB. Beyond
// that the next poll raises OutOfMemory, and a quarter further on the allocation itself.
extern std::size_t gHandleCeiling;
// Gives the system back what a large computation has freed. Costs nothing when there was none.
void ReleaseUnusedHandleMemory();

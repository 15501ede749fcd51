// Zeroed blocks that know their size, the root class, the registry list and the recursion guard.
#pragma once

#include <cstddef>
#include <vector>

// Null for 0 bytes; raises OutOfMemory when the heap has no such block.
void* oAllocZeroed(std::size_t bytes);
// A record whose head already holds the first of `count` elements. Not called yet.
void* oAllocWithTail(std::size_t headBytes, std::size_t elementBytes, std::size_t count);
void oFree(void* block);  // not called yet
// The size that was asked for; 0 for null.
std::size_t oBlockSize(const void* block);  // not called yet
bool oEnoughMemoryLeft();

// The root of the library's classes and of the expression boxes. A class whose objects are copied
// declares its own typed clone().
class oObject {
 public:
  virtual ~oObject() = default;
};

// A list of objects that it does not own, with a cursor that survives removals.
template <class T>
class oObjectList {
 public:
  void append(T* object) { objects_.push_back(object); }
  // Whether the object is listed at least n times.
  bool find(const T* object, int n = 1) const { return indexOf(object, n) < objects_.size(); }
  // Removes the n-th entry that holds the object.
  bool remove(const T* object, int n = 1) {
    const std::size_t index = indexOf(object, n);
    if (index == objects_.size()) return false;
    objects_.erase(objects_.begin() + index);
    if (index < cursor_) --cursor_;
    return true;
  }
  T* first() {
    cursor_ = 0;
    return next();
  }
  T* next() { return cursor_ < objects_.size() ? objects_[cursor_++] : nullptr; }
  void clear() { objects_.clear(); }
  int count() const { return static_cast<int>(objects_.size()); }
  const std::vector<T*>& objects() const { return objects_; }

 private:
  std::size_t indexOf(const T* object, int n) const {
    std::size_t index = 0;
    while (index < objects_.size() && !(objects_[index] == object && --n <= 0)) ++index;
    return index;
  }

  std::vector<T*> objects_;
  std::size_t cursor_ = 0;
};

// The lowest address down to which recursion may go: the real end of the stack, less a reserve.
extern const char* const gStackFloor;

inline bool oStackExhausted() {
  return static_cast<const char*>(__builtin_frame_address(0)) < gStackFloor;
}

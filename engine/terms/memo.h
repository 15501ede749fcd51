// What one computation remembers about the nodes it has seen, so that asking again at every level
// of a deep term costs nothing. A change of a node's children forgets it (NoteNodeChanged).
#pragma once

#include <cstdint>
#include <utility>

#include "engine/terms/term.h"

// The number of the running computation; 0 between computations, when nothing is remembered.
inline std::uint32_t gMemoSession = 0;

// A stretch in which declarations and working statements stay as they are. Inner ones join the
// outermost.
class MemoSession {
 public:
  MemoSession() : MemoSession(gMemoSession == 0) {}
  ~MemoSession() { gMemoSession = outer_; }
  MemoSession(const MemoSession&) = delete;
  MemoSession& operator=(const MemoSession&) = delete;

 protected:
  explicit MemoSession(bool isNew) : outer_(gMemoSession) {
    if (isNew) gMemoSession = ++sessions_ ? sessions_ : ++sessions_;
  }

 private:
  static inline std::uint32_t sessions_ = 0;
  std::uint32_t outer_;
};

// A stretch of a computation in which a name means something else than before and after, or
// Simplify may do more or less.
class SeparateMemory : MemoSession {
 public:
  SeparateMemory() : MemoSession(gMemoSession != 0) {}
};

// A value that starts afresh in each computation, and at every use between computations.
template <class T>
class PerComputation {
 public:
  T& operator*() {
    if (std::exchange(session_, gMemoSession) != gMemoSession || !gMemoSession) value_ = {};
    return value_;
  }

 private:
  T value_{};
  std::uint32_t session_ = 0;
};

inline bool HasMemo(Term term) { return gMemoSession && Node(term).memo.session == gMemoSession; }

// compute(), asked once only of a node that has a memo.
template <class Compute>
auto Remembered(Term term, std::uint8_t TermMemo::*fact, Compute compute) {
  using Answer = decltype(compute());
  if (!HasMemo(term)) return compute();
  if (const std::uint8_t known = Node(term).memo.*fact) return static_cast<Answer>(known - 1);
  const Answer answer = compute();
  Node(term).memo.*fact = static_cast<std::uint8_t>(answer) + 1;
  return answer;
}

// A hash of the whole tree, equal for identical trees. Gives every inner node a memo; binds names
// and resolves numerals on its way.
std::uint64_t Fingerprint(Term term);

// Whether a pass of Simplify has left a tree with this fingerprint unchanged in this session. The
// memory is of fixed size, so it may have been forgotten.
bool IsSettled(std::uint64_t fingerprint);
void NoteSettled(std::uint64_t fingerprint);

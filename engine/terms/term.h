// Terms: the trees of which all mathematics and all statements of a notebook are made. A term
// belongs to the slot that holds it; a root belongs to whoever holds its handle.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "engine/terms/handle.h"
#include "engine/terms/kind.h"
#include "portable/runtime/box_rect.h"

// The handle of a TermNode; null is "no term".
struct TermHandle;
using Term = TermHandle*;

// One machine word: a child, or payload (payload.h).
using Slot = Term;

struct TermFlag {
  enum : std::uint8_t {
    Collapsed = 0x01,
    FreshResult = 0x02,      // may be collapsed at its first layout if it is large
    Locked = 0x04,           // of a statement
    TypedInBrackets = 0x04,  // a function before it takes all of it: the 3 of v(3)^2
    Hidden = 0x08,
    LayoutValid = 0x10,
    Drawn = 0x20,
    BracketShape = 0xC0,  // a field of two bits
  };
};
inline constexpr int kBracketShapeShift = 6;
// The outline level of a statement that is hidden in the group before it.
inline constexpr std::uint8_t kHiddenLevel = 255;

// What the running computation knows of a node (memo.h). An answer is stored plus one.
struct TermMemo {
  std::uint64_t fingerprint;
  std::uint32_t session;  // 0: nothing is known
  std::uint8_t termClass;
  std::uint8_t freeOfVariables;
  std::uint8_t needsUserName;
};

// The slots follow the node in the same block.
struct TermNode {
  Kind kind;
  std::uint8_t level;      // a statement's outline level; the child shown by a collapsed row
  std::uint8_t flags;      // TermFlag
  std::uint8_t sizeLevel;  // at which the box was laid out
  BoxRect box;
  std::int32_t count;  // of slots up to the last child, leading payload included
  Term parent;
  std::int32_t index;  // the parent's slot; stale while there is no parent
  TermMemo memo;
};

inline Handle HandleOf(Term term) { return reinterpret_cast<Handle>(term); }
// References and spans into a node are good until the node grows.
inline TermNode& Node(Term term) { return HandleBody<TermNode>(HandleOf(term)); }
inline Slot* Slots(Term term) { return reinterpret_cast<Slot*>(&Node(term) + 1); }

inline Kind KindOf(Term term) { return Node(term).kind; }
// False for null.
inline bool Is(Term term, Kind kind) { return term && KindOf(term) == kind; }
inline Term Parent(Term term) { return Node(term).parent; }
inline int IndexInParent(Term term) { return Node(term).index; }
inline int ChildCount(Term term) { return Node(term).count; }
inline Term Child(Term term, int index) { return Slots(term)[index]; }
inline Term ChildOrNull(Term term, int index) {
  return index < ChildCount(term) ? Child(term, index) : nullptr;
}
inline Term LastChild(Term term) { return Child(term, ChildCount(term) - 1); }
inline int FirstBodyChild(Term term) { return kFirstBodyChildTable[KindOf(term)]; }
// The slots that hold terms.
inline std::span<const Term> Children(Term term) {
  return {Slots(term) + FirstBodyChild(term), Slots(term) + ChildCount(term)};
}

inline bool HasFlag(Term term, std::uint8_t flag) { return Node(term).flags & flag; }
inline void SetFlag(Term term, std::uint8_t flag, bool on = true) {
  std::uint8_t& flags = Node(term).flags;
  flags = on ? flags | flag : flags & ~flag;
}

inline KindShape ShapeOf(Term term) { return kKindClassTable[KindOf(term)]; }
inline bool IsAtomTerm(Term term) { return ShapeOf(term) == KindShape::Leaf; }
inline bool IsUnaryTerm(Term term) { return ShapeOf(term) == KindShape::Unary; }
inline bool IsBinaryTerm(Term term) { return ShapeOf(term) == KindShape::Binary; }
inline bool IsNaryTerm(Term term) { return ShapeOf(term) == KindShape::Nary; }

inline bool HasKindFlag(Term term, std::uint8_t flag) {
  return kKindFlagTable[KindOf(term)] & flag;
}
inline bool IsNumberTerm(Term term) { return HasKindFlag(term, KindFlag::Number); }
inline bool IsRelationTerm(Term term) { return HasKindFlag(term, KindFlag::Relation); }
inline bool HasTextPayload(Term term) { return HasKindFlag(term, KindFlag::Text); }
inline bool IsPictureCachedKind(Term term) { return HasKindFlag(term, KindFlag::PictureCached); }

inline bool IsPlaceholderTerm(Term term) { return Is(term, Kind::Placeholder); }
inline bool IsStatementTerm(Term term) {
  return KindOf(term) >= Kind::Assumption && KindOf(term) <= Kind::Graph3D;
}
inline bool IsAssumptionOrConclusion(Term term) {
  return Is(term, Kind::Assumption) || Is(term, Kind::Conclusion);
}
inline bool IsGraphTerm(Term term) { return Is(term, Kind::Graph2D) || Is(term, Kind::Graph3D); }
// The containers, each of which has a name table.
inline bool IsTheoryTerm(Term term) {
  return Is(term, Kind::MainTheory) || Is(term, Kind::CaseTheory) || IsGraphTerm(term);
}
inline bool HasSourceList(Term term) { return Is(term, Kind::Conclusion) || IsGraphTerm(term); }
inline bool IsPlotStatement(Term term) { return term && kPlotKinds.contains(KindOf(term)); }

// Where a node has no memo, its ancestors have none either.
inline void ForgetMemo(Term term) {
  for (; term && Node(term).memo.session; term = Parent(term)) Node(term).memo.session = 0;
}

// For whoever changes a node's children: what is known of it, and the layout of the formula around
// it, are out of date. Where a node has no layout, its ancestors don't show it.
inline void NoteNodeChanged(Term term) {
  ForgetMemo(term);
  for (; term && HasFlag(term, TermFlag::LayoutValid) && !IsStatementTerm(term);
       term = Parent(term))
    SetFlag(term, TermFlag::LayoutValid, false);
}

// The caller sees to it that children and payload suit the new kind. A name that is bound anew
// looks as before.
inline void SetKind(Term term, Kind kind) {
  ForgetMemo(term);
  Node(term).kind = kind;
}

// What typed parentheses enclose; any other term itself.
inline Term SkipParentheses(Term term) {
  while (Is(term, Kind::Parentheses)) term = Child(term, 0);
  return term;
}

// A name without its subscripts.
inline Term BaseName(Term name) {
  while (Is(name, Kind::Subscript)) name = Child(name, 0);
  return name;
}

// A node without children or parent, with room for so many bytes of slots, all zero.
Term NewTermNode(Kind kind, std::size_t slotBytes);

// A large copy may raise, at Esc or when memory ends, so what was made before it needs an owner.
// Freeing raises nothing. All three accept null.
Term CopyTerm(Term term);
void FreeTerm(Term term) noexcept;  // of a term that is in no slot
void FreeTermIfOrphan(Term term) noexcept;

// Kind, flags, payload and children change places; parent, index and level stay.
void SwapTermBodies(Term a, Term b);

// Either function may be empty.
void WalkTermTree(Term term, const std::function<void(Term)>& before,
                  const std::function<void(Term)>& after = {});

// Whether inner is outer or lies below it.
bool Encloses(Term outer, Term inner);
// The term itself or its nearest ancestor that is a statement; null when there is none.
Term EnclosingStatement(Term term);
// The container of that statement; for a term in no statement, the name context or else the
// current notebook's root.
Term EnclosingTheory(Term term);

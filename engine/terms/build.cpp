/*
 * Makes the nodes of terms and changes their rows of children in place. A child belongs to the
 * node whose slot holds it, and its own index must agree with that slot, so all shifting goes
 * through MoveChild. The makers take over the terms passed to them, while the functions that
 * detach a child hand it to the caller. Numbers are stored as magnitudes, with a negation around
 * those below zero.
 */
#include "engine/terms/build.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/algebra/simplify.h"
#include "engine/terms/numbers.h"
#include "engine/terms/owned.h"
#include "engine/terms/special_names.h"
#include "portable/runtime/error.h"

namespace {

Term NewNodeWithSlots(Kind kind, int count, std::size_t trailingBytes = 0) {
  Term term = NewTermNode(kind, count * sizeof(Slot) + trailingBytes);
  Node(term).count = count;
  return term;
}

Term FillSlots(Term term, std::span<const Term> children) {
  for (int i = 0; Term child : children) SetChild(term, i++, child);
  return term;
}

// The target slot must be empty, for its content is overwritten, and must differ from the source,
// which is cleared last. The child's index has to follow, or it would be looked for in its old
// place.
void MoveChild(Term term, int from, int to) {
  Term child = Slots(term)[to] = Slots(term)[from];
  Slots(term)[from] = nullptr;
  if (child) Node(child).index = to;
}

// Theories grow by many single statements; sums and products seldom by much.
int SlackInSlots(Term term) {
  // A main theory of 100 statements asks for 50 spare slots, a case theory of that size for 25, a
  // sum for 12.
  const int share = Is(term, Kind::MainTheory) ? 2 : Is(term, Kind::CaseTheory) ? 4 : 8;
  return ChildCount(term) / share;
}

Term NewTextLeaf(Kind kind, std::string_view text) {
  Term leaf = NewTermNode(kind, kMaxLeafText + 1);
  SetLeafText(leaf, text);
  return leaf;
}

Term NegateIf(bool negative, Term magnitude) {
  return negative ? MakeNegation(magnitude) : magnitude;
}

}  // namespace

// The old term must have a parent. It is detached before its place is filled and comes back whole,
// now owned by the caller.
Term SwapIntoParent(Term old, Term replacement) {
  Term parent = Parent(old);
  const int index = IndexInParent(old);
  DetachChild(parent, index);
  SetChild(parent, index, replacement);
  return old;
}

// The old term is freed with all it contains, so a replacement taken out of it must be detached
// beforehand.
void ReplaceTermInParent(Term old, Term replacement) { FreeTerm(SwapIntoParent(old, replacement)); }

Term KeepOnlyChild(Term term, int index) {
  // Detached first, the child survives the freeing of its parent.
  Term child = DetachChild(term, index);
  FreeTerm(term);
  return child;
}

void InsertTermChild(Term term, int index, Term child) {
  const int count = ChildCount(term);
  EnsureHandleSize(HandleOf(term), sizeof(TermNode) + (count + 1) * sizeof(Slot),
                   SlackInSlots(term) * sizeof(Slot));
  Node(term).count = count + 1;
  Slots(term)[count] = nullptr;
  // From the back, so that no child is overwritten: inserting at 1 into a, b, c moves c to slot 3,
  // then b to slot 2, and slot 1 is free.
  for (int i = count; i > index; --i) MoveChild(term, i - 1, i);
  SetChild(term, index, child);
}

Term RemoveChild(Term term, int index) {
  Term child = DetachChild(term, index);
  // The slot is already empty, so this only closes the gap and leaves the child to the caller.
  RemoveChildRange(term, index, index + 1);
  return child;
}

void RemoveChildRange(Term term, int first, int end) {
  const int count = ChildCount(term);
  first = std::clamp(first, 0, count);
  end = std::clamp(end, first, count);
  // Needed for more than speed: with nothing to remove, MoveChild would move each later child onto
  // itself and clear its slot.
  if (first == end) return;
  // Children still in the range go with it; one that is to be kept must be detached before the
  // call.
  for (int i = first; i < end; ++i) SetChild(term, i, nullptr);
  // From the front: removing 1 and 2 of five children moves 3 to 1 and 4 to 2, and the count
  // becomes 3.
  for (int i = end; i < count; ++i) MoveChild(term, i, i - (end - first));
  Node(term).count = count - (end - first);
}

// An empty range gives null and a single child is copied alone, so no sum of one summand arises:
// from a + b + c, the range 1 to 2 gives b, 1 to 3 gives b + c.
Term CopyChildRange(Term term, int first, int end) {
  first = std::clamp(first, 0, ChildCount(term));
  end = std::clamp(end, first, ChildCount(term));
  if (first == end) return nullptr;
  if (first + 1 == end) return CopyTerm(Child(term, first));
  Term copy = NewNaryTerm(KindOf(term), end - first);
  for (int i = first; i < end; ++i) SetChild(copy, i - first, CopyTerm(Child(term, i)));
  return copy;
}

Term NewUnaryTerm(Kind kind, Term child) { return SetChild(NewNodeWithSlots(kind, 1), 0, child); }

Term NewBinaryTerm(Kind kind, Term first, Term second) {
  return SetChild(SetChild(NewNodeWithSlots(kind, 2), 0, first), 1, second);
}

Term NewNaryTerm(Kind kind, int count) {
  if (count > kMaxChildren) oRaiseError(Message::TooManyTerms);
  return NewNodeWithSlots(kind, count);
}

Term NewTermOf(Kind kind, std::span<const Term> children) {
  if (children.size() > kMaxChildren) {
    // The children were handed over, so they are freed here before the error leaves; otherwise
    // nobody would own them.
    for (Term child : children) FreeTerm(child);
    oRaiseError(Message::TooManyTerms);
  }
  return FillSlots(NewNodeWithSlots(kind, static_cast<int>(children.size())), children);
}

Term NewMatrixTerm(int rows, int columns) {
  Term matrix = NewNodeWithSlots(Kind::Matrix, rows * columns, sizeof(MatrixDims));
  SetMatrixDims(matrix, {rows, columns});
  return matrix;
}

Term NewMatrixTerm(int rows, int columns, std::initializer_list<Term> elements) {
  return FillSlots(NewMatrixTerm(rows, columns), {elements.begin(), elements.size()});
}

Term MakeSquare(Term x) { return MakePower(x, NewTwoTerm()); }
Term MakeCubeRoot(Term x) { return MakePower(x, MakeReciprocal(NewThreeTerm())); }
Term MakeReciprocal(Term x) { return MakeQuotient(NewOneTerm(), x); }

Term MakeConditional2(Term x1, Term when1, Term x2, Term when2) {
  return NewUnaryTerm(Kind::Conditional, NewMatrixTerm(2, 2, {x1, when1, x2, when2}));
}

Term MakeLimit(Term variable, Term value, Term expression, LimitDirection direction) {
  Term limit = NewTermOf(Kind::Limit, {variable, value, expression});
  SetLimitDirection(limit, direction);
  return limit;
}

Term MakePredefinedCall(Predefined function, Term argument) {
  // Held while the name is made, so that the argument is freed if that raises. It is released only
  // once the name exists.
  OwnedTerm held(argument);
  Term name = PredefinedNameTerm(function);
  return MakeFunctionReference(name, held.release());
}

Term NewPlaceholderTerm() { return NewTermNode(Kind::Placeholder, 0); }

Term NewWildcardTerm(char letter) {
  Term wildcard = NewTermNode(Kind::Wildcard, sizeof(Slot));
  WildcardLetter(wildcard) = letter;
  return wildcard;
}

Term NewNameTerm(std::string_view text) { return NewTextLeaf(Kind::Name, text); }
Term NewNumeralTerm(std::string_view text) { return NewTextLeaf(Kind::Numeral, text); }

Term NewIntegerTerm(std::int32_t n) {
  // The magnitude 2147483648 does not fit into 32 bits, so this one number becomes a negated real.
  if (n == std::numeric_limits<std::int32_t>::min()) return MakeNegation(NewRealLeaf(-1.0 * n));
  Term magnitude = NewTermNode(Kind::Integer, sizeof(Slot));
  IntegerValue(magnitude) = std::abs(n);
  return NegateIf(n < 0, magnitude);
}

// For magnitudes only; a sign is put around the leaf by the caller, as NewRealTerm does.
Term NewRealLeaf(double magnitude) {
  Term real = NewTermNode(Kind::Real, sizeof(Slot));
  RealValue(real) = magnitude;
  return real;
}

Term NewRealTerm(double x) {
  if (std::isinf(x)) return NegateIf(x < 0, NewInfinityTerm());
  if (std::isnan(x)) return NewPlaceholderTerm();
  // Must come before the quotient below, which would be 0/0 here.
  if (x == 0) return NewZeroTerm();
  const double whole = std::floor(x + 0.5);
  const bool fits = std::abs(whole) <= std::numeric_limits<std::int32_t>::max();
  // The deviation is measured against the size of the number: 2.5 gives 0.5/5.5 and stays real, as
  // does 0.3, where the nearest whole number 0 gives 1. Checking the range first keeps the
  // conversion from overflowing.
  if (fits && std::abs((whole - x) / (whole + x)) < 0.01 * gNumericTolerance)
    return NewIntegerTerm(static_cast<std::int32_t>(whole));
  return NegateIf(x < 0, NewRealLeaf(std::abs(x)));
}

Term NewComplexTerm(double re, double im) {
  // A part that is negligible beside the other is dropped. For re = 0 the first quotient is
  // infinite and the second 0, which leaves the imaginary part alone.
  if (std::abs(im / re) < gNumericTolerance) return NewRealTerm(re);
  OwnedTerm imaginary(MakeProduct(nullptr, PredefinedNameTerm(Predefined::ImaginaryUnit)));
  SetChild(imaginary, 0, NewRealTerm(im));
  if (std::abs(re / im) < gNumericTolerance) return imaginary.release();
  // Made in a statement of its own, so that the imaginary part is still held if this raises.
  Term real = NewRealTerm(re);
  return MakeSum(real, imaginary.release());
}

Term NewInfinityTerm() { return PredefinedNameTerm(Predefined::Infinity); }

// Goes on until nothing trivial is left on top: ((--a)) becomes a, an empty sum 0, an empty
// product 1. Deeper terms stay as they are. The term passed in may be freed on the way, so only
// the result can be used.
Term UnwrapTrivialTerm(Term term) {
  for (;;) {
    if (IsNaryTerm(term) && ChildCount(term) == 0) {
      const int neutral = Is(term, Kind::Sum) ? 0 : 1;
      FreeTerm(term);
      return NewIntegerTerm(neutral);
    }
    if (Is(term, Kind::Parentheses) || (IsNaryTerm(term) && ChildCount(term) == 1))
      term = KeepOnlyChild(term, 0);
    else if (IsNegationOf(term, Kind::Negation))
      term = KeepOnlyChild(KeepOnlyChild(term, 0), 0);
    else
      return term;
  }
}

Term UnwrapTrivialTermSimplified(Term term) {
  term = UnwrapTrivialTerm(term);
  if (Is(term, Kind::Sum)) return SimplifyTermOnce(term);
  // Goes on under the root, so that sqrt((a + b)) loses its parentheses and the sum inside is
  // simplified once.
  if (Is(term, Kind::SquareRoot))
    return MakeSquareRoot(UnwrapTrivialTermSimplified(KeepOnlyChild(term, 0)));
  return term;
}

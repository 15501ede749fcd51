// Making and rearranging terms. A builder takes over the terms given to it, which must be in no
// slot; null leaves a slot empty.
#pragma once

#include <initializer_list>
#include <span>
#include <string_view>

#include "engine/terms/payload.h"
#include "engine/terms/term.h"

// ---- Children. No index is checked.

// Empties the slot and returns what it held.
inline Term DetachChild(Term term, int index) {
  Term child = Child(term, index);
  Slots(term)[index] = nullptr;
  NoteNodeChanged(term);
  if (child) Node(child).parent = nullptr;
  return child;
}
inline Term DetachFromParent(Term term) { return DetachChild(Parent(term), IndexInParent(term)); }

// Frees what the slot held. Returns the term.
inline Term SetChild(Term term, int index, Term child) {
  if (Term old = DetachChild(term, index); old && old != child) FreeTerm(old);
  Slots(term)[index] = child;
  if (child) {
    Node(child).parent = term;
    Node(child).index = index;
  }
  return term;
}

// Puts the replacement into the slot of the old term, which is returned, detached.
Term SwapIntoParent(Term old, Term replacement);
// The same, but the old term is freed.
void ReplaceTermInParent(Term old, Term replacement);
// Returns one child and frees the rest of the term, which must be in no slot.
Term KeepOnlyChild(Term term, int index);

// These change the number of children, so they are not for matrices and plots.
void InsertTermChild(Term term, int index, Term child);
inline void AppendChild(Term term, Term child) { InsertTermChild(term, ChildCount(term), child); }
// Closes the gap and returns the child.
Term RemoveChild(Term term, int index);
// Frees the children first to end - 1 and closes the gap. The range is clamped.
void RemoveChildRange(Term term, int first, int end);
// The copy of a single child; of several, a node of the term's kind; of none, null.
Term CopyChildRange(Term term, int first, int end);

// Replaces each child by change(child), which takes the child over. Returns the term. When change
// raises, the term has an empty slot and is still the caller's to free.
template <class Change>
Term MapChildren(Term term, Change change) {
  for (int i = FirstBodyChild(term); i < ChildCount(term); ++i)
    SetChild(term, i, change(DetachChild(term, i)));
  return term;
}

// ---- Nodes

inline constexpr int kMaxChildren = 32000;

Term NewUnaryTerm(Kind kind, Term child);
Term NewBinaryTerm(Kind kind, Term first, Term second);
// With empty slots. Raises when there are more than kMaxChildren.
Term NewNaryTerm(Kind kind, int count);
// Over the given children, which are freed when there are too many.
Term NewTermOf(Kind kind, std::span<const Term> children);
inline Term NewTermOf(Kind kind, std::initializer_list<Term> children) {
  return NewTermOf(kind, std::span(children.begin(), children.size()));
}
// With empty slots, or over the given elements, row by row.
Term NewMatrixTerm(int rows, int columns);
Term NewMatrixTerm(int rows, int columns, std::initializer_list<Term> elements);

inline Term MakeSum(Term a, Term b) { return NewBinaryTerm(Kind::Sum, a, b); }
inline Term MakeSum3(Term a, Term b, Term c) { return NewTermOf(Kind::Sum, {a, b, c}); }
inline Term MakeProduct(Term a, Term b) { return NewBinaryTerm(Kind::Product, a, b); }
inline Term MakeProduct3(Term a, Term b, Term c) { return NewTermOf(Kind::Product, {a, b, c}); }
inline Term MakeNegation(Term x) { return NewUnaryTerm(Kind::Negation, x); }
inline Term MakeDifference(Term a, Term b) { return MakeSum(a, MakeNegation(b)); }
inline Term MakeQuotient(Term a, Term b) { return NewBinaryTerm(Kind::Quotient, a, b); }
inline Term MakePower(Term base, Term power) { return NewBinaryTerm(Kind::Power, base, power); }
inline Term MakeSquareRoot(Term x) { return NewUnaryTerm(Kind::SquareRoot, x); }
inline Term MakeRoot(Term x, Term index) { return NewBinaryTerm(Kind::Root, x, index); }
inline Term MakeSubscript(Term x, Term index) { return NewBinaryTerm(Kind::Subscript, x, index); }
inline Term MakeRange(Term from, Term to) { return NewBinaryTerm(Kind::Range, from, to); }
inline Term MakeEquation(Term left, Term right) { return NewBinaryTerm(Kind::Equal, left, right); }
inline Term MakeFunctionReference(Term function, Term argument) {
  return NewBinaryTerm(Kind::Application, function, argument);
}
inline Term MakeRowVector1(Term a) { return NewMatrixTerm(1, 1, {a}); }
inline Term MakeRowVector2(Term a, Term b) { return NewMatrixTerm(1, 2, {a, b}); }
inline Term MakeRowVector3(Term a, Term b, Term c) { return NewMatrixTerm(1, 3, {a, b, c}); }
Term MakeSquare(Term x);
Term MakeCubeRoot(Term x);  // x^(1/3)
Term MakeReciprocal(Term x);
Term MakeConditional2(Term x1, Term when1, Term x2, Term when2);
Term MakeLimit(Term variable, Term value, Term expression, LimitDirection direction);
// May ask the user to introduce the function; on Cancel it frees the argument and raises.
Term MakePredefinedCall(Predefined function, Term argument);

// ---- Leaves. A negative number is the negation of its magnitude.

Term NewPlaceholderTerm();
Term NewWildcardTerm(char letter);
Term NewNameTerm(std::string_view text);
Term NewNumeralTerm(std::string_view text);
Term NewIntegerTerm(std::int32_t n);
// An integer when x is whole and fits one; the infinity name; a placeholder for NaN.
Term NewRealTerm(double x);
// A Real leaf whatever the value, which must be finite and not negative.
Term NewRealLeaf(double magnitude);
Term NewComplexTerm(double re, double im);
Term NewInfinityTerm();
inline Term NewZeroTerm() { return NewIntegerTerm(0); }
inline Term NewOneTerm() { return NewIntegerTerm(1); }
inline Term NewMinusOneTerm() { return NewIntegerTerm(-1); }
inline Term NewTwoTerm() { return NewIntegerTerm(2); }
inline Term NewThreeTerm() { return NewIntegerTerm(3); }

// ---- Clean-up

// Removes, at the top, sums and products of fewer than two children, double negations and
// parentheses. Takes the term over.
Term UnwrapTrivialTerm(Term term);
// The same, also under a square root; a sum that remains gets one pass of Simplify.
Term UnwrapTrivialTermSimplified(Term term);  // not called yet

#include "view/layout/notation.h"

#include <algorithm>
#include <array>

#include "engine/names/declarations.h"
#include "engine/names/undeclared_functions.h"
#include "engine/terms/numbers.h"
#include "engine/terms/owned.h"
#include "engine/terms/payload.h"
#include "view/layout/typed_brackets.h"

namespace {

// The kinds that reach to the right as far as they can.
bool IsOpenEnded(Term term) {
  constexpr std::string_view kOpenEnded = "jlx){";
  return kOpenEnded.find(static_cast<char>(KindOf(term))) != std::string_view::npos;
}

// Without brackets, the square of a root would look almost like the root of a square.
bool IsRadical(Term term) { return Is(term, Kind::SquareRoot) || Is(term, Kind::Root); }

// sin^2 and sin^-1, as in sin^2(x)
bool IsPowerOfName(Term term) {
  if (!Is(term, Kind::Power) || !IsAnyName(Child(term, 0))) return false;
  const Term exponent = Child(term, 1);
  return IsIntegerTerm(Is(exponent, Kind::Negation) ? Child(exponent, 0) : exponent);
}

// What the eye meets at one end of a factor. Wide things want some air beside them.
enum class Edge { Digit, Name, LongName, Bracket, Wide, Other };

Edge EdgeOfLeaf(Term leaf) {
  if (IsNumberTerm(leaf)) return Edge::Digit;
  if (IsPlaceholderTerm(leaf)) return Edge::Other;
  const std::string text = ShownText(leaf);
  return std::ssize(text) - std::ranges::count(text, kPrimeSign) > 1 ? Edge::LongName : Edge::Name;
}

enum class Side { Left, Right };

Edge EdgeOf(Term term, Side side) {
  if (!term) return Edge::Other;
  if (IsBracketed(term)) return Edge::Bracket;
  if (IsAtomTerm(term)) return EdgeOfLeaf(term);
  if (ChildCount(term) == 0) return Edge::Other;
  const bool left = side == Side::Left;
  switch (KindOf(term)) {
    case Kind::Parentheses:
    case Kind::Matrix: return Edge::Bracket;
    case Kind::AbsoluteValue: return Edge::Other;
    case Kind::Negation: return left ? Edge::Other : EdgeOf(Child(term, 0), side);
    case Kind::Factorial:
    case Kind::Adjoint: return left ? EdgeOf(Child(term, 0), side) : Edge::Other;
    case Kind::Application:
    case Kind::Quotient:
    case Kind::SquareRoot:
    case Kind::Root:
    case Kind::Derivative:
    case Kind::Summation: return Edge::Wide;
    default:
      if (IsOpenEnded(term)) return Edge::Wide;
      return EdgeOf(left ? Child(term, 0) : LastChild(term), side);
  }
}

// A sum sign or d/dx works on what follows, and does not multiply it.
bool IsOperatorSign(Term term) {
  return Is(term, Kind::Summation) || (Is(term, Kind::Derivative) && ChildCount(term) == 1);
}

}  // namespace

bool IsRomanLetter(char character) {
  return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z');
}

bool IsNameCharacter(char character) {
  return IsRomanLetter(character) || IsSpecialChar(character);
}

SymbolChar SignOfKind(Kind kind) {
  switch (kind) {
    case Kind::Less: return SymbolChar::Less;
    case Kind::Greater: return SymbolChar::Greater;
    case Kind::LessOrEqual: return SymbolChar::LessOrEqual;
    case Kind::GreaterOrEqual: return SymbolChar::GreaterOrEqual;
    case Kind::NotEqual: return SymbolChar::NotEqual;
    case Kind::CrossProduct: return SymbolChar::Cross;
    case Kind::DotProduct: return SymbolChar::Dot;
    default: return SymbolChar::Equal;
  }
}

std::string ShownText(Term leaf) {
  if (Is(leaf, Kind::Real) && ShowsAllDigits(leaf)) {
    const OwnedTerm copy(CopyTerm(leaf));
    RealTermToNumeral(copy);
    return std::string(LeafText(copy));
  }
  if (Is(leaf, Kind::Integer) || Is(leaf, Kind::Real)) return ShownNumberText(leaf);
  if (IsAnyName(leaf)) return NameText(leaf).empty() ? "?" : std::string(NameText(leaf));
  return leaf && HasTextPayload(leaf) ? std::string(LeafText(leaf)) : "?";
}

bool IsAnyName(Term term) { return Is(term, Kind::Name) || Is(term, Kind::DeclaredName); }

bool HoldsText(Term term) { return IsAnyName(term) || (term && IsNumberTerm(term)); }

bool IsFunctionName(Term term) {
  const Term declaration = Is(term, Kind::DeclaredName) ? DeclarationOf(term) : Parent(term);
  return Is(declaration, Kind::Declaration) &&
         ClassOfDeclaration(declaration) == NameClass::Function;
}

bool IsItalicName(Term name) {
  if (EdgeOfLeaf(name) != Edge::Name) return false;
  const char first = ShownText(name)[0];
  return IsRomanLetter(first) || IsSmallGreekLetter(first);
}

bool IsDifferentialName(Term term) {
  if (Is(term, Kind::DeclaredName))
    return NumberOfDeclaration(DeclarationOf(term)) == Predefined::Differential;
  return Is(term, Kind::Name) && LeafText(term) == "d";
}

// 2x10^3
bool ShowsPowerOfTen(Term term) {
  return IsNumberTerm(term) && ShownText(term).find(kExponentMark) != std::string::npos;
}

bool IsRowMatrix(Term term) { return Is(term, Kind::Matrix) && GetMatrixDims(term).rows == 1; }

bool NeedsBrackets(Term parent, int index, Term child) {
  if (!child || Is(child, Kind::Parentheses) || Is(child, Kind::Matrix)) return false;
  const int binding = KindPrecedence(KindOf(child));
  const auto isNoStrongerThan = [&](Kind kind) { return binding <= KindPrecedence(kind); };
  const auto isWeakerThan = [&](Kind kind) { return binding < KindPrecedence(kind); };
  const bool endsOpen = IsOpenEnded(child) && index == ChildCount(parent) - 1;
  if (IsRelationTerm(parent)) return isNoStrongerThan(Kind::Equal);

  switch (KindOf(parent)) {
    case Kind::Sum: return isNoStrongerThan(Kind::Sum) && !endsOpen;
    case Kind::Negation: return isWeakerThan(Kind::Product);
    case Kind::Product:
      return isNoStrongerThan(Kind::Product) && !endsOpen &&
             !(index == 0 && Is(child, Kind::Negation));
    case Kind::Power:
    case Kind::Factorial:
    case Kind::Adjoint:
      return index == 0 &&
             (isNoStrongerThan(Kind::Power) || IsRadical(child) || ShowsPowerOfTen(child)) &&
             !MayBeProduct(child);
    case Kind::Subscript:
      return index == 0 && isWeakerThan(Kind::Subscript) && !MayBeProduct(child);
    case Kind::Application:
      return index == 0 && isWeakerThan(Kind::Subscript) && !IsPowerOfName(child);
    case Kind::CrossProduct:
    case Kind::DotProduct: return isNoStrongerThan(Kind::CrossProduct);
    case Kind::Range: return isNoStrongerThan(Kind::Range);
    case Kind::IteratedProduct:
    case Kind::EvaluateAt: return index == 0 && isNoStrongerThan(Kind::Sum);
    case Kind::Derivative: return index == 1 && isNoStrongerThan(Kind::Sum);
    case Kind::Limit: return index == 2 && isNoStrongerThan(Kind::Sum);
    default: return false;
  }
}

bool IsBracketed(Term term) {
  return Parent(term) && NeedsBrackets(Parent(term), IndexInParent(term), term);
}

// The sin of "sin 30" and the sqrt of "sqrt (9)", which get their arguments once the line is left.
bool IsKnownFunction(Term factor) {
  if (FenceOfWord(factor)) return true;
  const Term name = Is(factor, Kind::Power) ? Child(factor, 0) : factor;
  return Is(name, Kind::Name) && IsWordForFunction(name);
}

Gap FactorGap(Term left, Term right) {
  const bool isDegree = IsAnyName(right) && ShownText(right) == std::string(1, kDegreeSign);
  if (IsDifferentialName(left) || isDegree) return Gap::None;
  if (IsOperatorSign(left) || IsKnownFunction(left)) return Gap::Thin;

  const Edge end = EdgeOf(left, Side::Right);
  const Edge start = EdgeOf(right, Side::Left);
  const bool likeMixedNumber = left && IsNumberTerm(left) && Is(right, Kind::Quotient);
  const bool likeApplication =
      (end == Edge::Name || end == Edge::LongName) && start == Edge::Bracket;
  if (start == Edge::Digit || likeMixedNumber || likeApplication) return Gap::Dot;

  const auto wantsAir = [](Edge edge) { return edge == Edge::LongName || edge == Edge::Wide; };
  return IsDifferentialName(right) || wantsAir(end) || wantsAir(start) ? Gap::Thin : Gap::None;
}

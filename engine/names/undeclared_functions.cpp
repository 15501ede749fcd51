#include "engine/names/undeclared_functions.h"

#include <algorithm>

#include "engine/names/name_use.h"
#include "engine/terms/payload.h"
#include "engine/terms/special_names.h"

namespace {

// f of f(x), f_1(x) and f^2(x)
Term FunctionName(Term application) {
  Term function = Child(application, 0);
  while (Is(function, Kind::Subscript) || Is(function, Kind::Power)) function = Child(function, 0);
  return function;
}

bool NamesPredefinedFunction(Term name) {
  return std::ranges::any_of(PredefinedNumbersOfText(LeafText(name)), [](Predefined number) {
    return FindSpecialName(number)->nameClass == NameClass::Function;
  });
}

}  // namespace

bool HasUndeclaredFunction(Term application) {
  return Is(application, Kind::Application) && Is(FunctionName(application), Kind::Name);
}

bool IsOfOpenMeaning(Term application) {
  return HasUndeclaredFunction(application) && !NamesPredefinedFunction(FunctionName(application));
}

bool TakesNearestFactor(Term operation, int index, Kind operand) {
  // Around a weaker operand there must have been brackets.
  const int binding = KindPrecedence(KindOf(operation));
  const bool isBare = operand == Kind::Application || KindPrecedence(operand) >= binding;
  switch (KindOf(operation)) {
    case Kind::Power: return index == 1 || (isBare && operand != Kind::Power);
    case Kind::Quotient: return index == 1 || isBare;
    case Kind::Subscript: return index == 0 && isBare;
    case Kind::Factorial:
    case Kind::Adjoint: return isBare;
    case Kind::SquareRoot: return true;
    // A sign that begins an exponent or a denominator.
    case Kind::Negation:
      return IndexInParent(operation) == 1 &&
             (Is(Parent(operation), Kind::Power) || Is(Parent(operation), Kind::Quotient));
    default: return false;
  }
}

bool MayComeApart(Term term) {
  if (HasUndeclaredFunction(term)) return IsOfOpenMeaning(term);
  for (const Term child : Children(term))
    if (child && TakesNearestFactor(term, IndexInParent(child), KindOf(child)) &&
        MayComeApart(child))
      return true;
  return false;
}

std::optional<Kind> FenceOfWord(Term word) {
  if (!Is(word, Kind::Name) || !Parent(word)) return std::nullopt;
  const Term next = ChildOrNull(Parent(word), IndexInParent(word) + 1);
  const bool isCalled = Is(Parent(word), Kind::Product)
                            ? StartInBrackets(next) != nullptr
                            : next && Is(Parent(word), Kind::Application);
  if (isCalled && LeafText(word) == "sqrt") return Kind::SquareRoot;
  if (isCalled && LeafText(word) == "abs") return Kind::AbsoluteValue;
  return std::nullopt;
}

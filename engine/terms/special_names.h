// The predefined names, and what the engine knows of the predefined functions.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/terms/payload.h"
#include "engine/terms/term.h"

struct SpecialNameEntry {
  Predefined number;
  std::string_view text;
  NameClass nameClass;
  int command;  // its item in the Behaviour menu
};

std::span<const SpecialNameEntry> SpecialNames();  // for tests
// Null when the number is no predefined name.
const SpecialNameEntry* FindSpecialName(Predefined number);

// The meanings that a name of this text may have: three at most.
std::vector<Predefined> PredefinedNumbersOfText(std::string_view text);
// "normal" for a user's name.
std::string_view PredefinedNameText(Predefined number);

// Gives the declaration of a predefined name the class that belongs to it.
void SyncDeclarationClassPopup(Term declaration);
void SetDeclarationBehaviour(Term declaration, Predefined number);
Term DeclarePredefinedName(Term theory, Predefined number);

// The declaration that the name context sees; null when there is none.
Term FindPredefinedDeclaration(Predefined number);
// A new reference to it. A missing one is introduced by asking the user; Cancel raises.
Term PredefinedNameTerm(Predefined number);

// None for whatever is no predefined name.
inline Predefined PredefinedNumberOfTerm(Term term) {
  return Is(term, Kind::DeclaredName) ? NumberOfDeclaration(DeclarationOf(term)) : Predefined::None;
}
// The same, looking through a subscript.
inline Predefined PredefinedNumberOfFunction(Term term) {
  return PredefinedNumberOfTerm(Is(term, Kind::Subscript) ? Child(term, 0) : term);
}
inline bool Is(Term term, Predefined name) { return PredefinedNumberOfTerm(term) == name; }
inline bool IsInfinityTerm(Term term) { return Is(term, Predefined::Infinity); }
inline bool IsImaginaryUnit(Term term) { return Is(term, Predefined::ImaginaryUnit); }
// But d_1 and v_d are names.
inline bool IsDifferentialOperator(Term term) {
  return Is(term, Predefined::Differential) && !Is(Parent(term), Kind::Subscript);
}
inline bool IsDerivativeOperator(Term term) {
  return Is(term, Kind::Derivative) || IsDifferentialOperator(term);
}
inline bool IsLogarithm(Predefined number) {
  return number == Predefined::Log || number == Predefined::Ln;
}

// ---- Inverse functions

// The other solutions of f(x) = y, besides the one that the inverse gives.
struct SolutionBit {
  enum : int {
    Periodic = 0x01,         // + 2 pi n
    ImaginaryPeriod = 0x02,  // + 2 pi i n
    HalfPeriod = 0x04,       // + pi n
    SecondBranch = 0x08,     // the negated value, or with the next bit:
    PiMinusValue = 0x10,
    InSecondOfTwo = 0x20,  // the period stands in one element of a vector
    InSecondOfThree = 0x40,
    InThirdOfThree = 0x80,
  };
};
struct InverseInfo {
  Predefined inverse;
  int solutions;  // SolutionBit
};

// None when there is no inverse.
Predefined InverseFunctionNumber(Predefined function);
InverseInfo InverseFunctionInfo(Predefined function);
// The inverse applied to a copy of the term; null when there is none or the user declines it.
Term ApplyInverseFunction(Predefined function, Term term);
// sin^2(x), but not sin^-1(x), which is the inverse.
bool IsPowerOfFunctionCall(Term term);
// sin^2(x) -> sin(x)^2, sin^-1(x) -> arcsin(x)    f^-1(x) is the inverse, too, and stays
// The call and its argument stay the same terms.
void WriteOutPowerOfFunction(Term call);
// The same wherever such a call stands in the term.
void WriteOutPowersOfFunctions(Term term);
// f(g(x)) -> x when g is the inverse of f. Takes the application over.
Term CancelInverseFunction(Term application, Predefined function);

// ---- Calculus of the predefined functions

// The formula at copies of the argument, which stays the caller's; null when there is none.
Term PredefinedDerivative(Predefined function, Term argument);
Term PredefinedAntiderivative(Predefined function, Term argument);

// The following take the application over, and the operator too.
// The chain rule; for a function without a formula, the product of both.
Term DifferentiatePredefinedCall(Term derivativeOperator, Term application, Predefined function);
// log_b(u) -> u log_b(u/e), its antiderivative by u; null when b depends on the variable, which
// stays the caller's. Raises when the variable is null.
Term IntegrateSubscriptedLog(Term variable, Term application);

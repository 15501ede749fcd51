// Inverses, derivatives and antiderivatives of the predefined functions.
#include "engine/algebra/formula.h"
#include "engine/algebra/known_places.h"
#include "engine/calculus/derivative.h"
#include "engine/names/dependence.h"
#include "engine/terms/error_term.h"
#include "engine/terms/special_names.h"

namespace {

using enum Predefined;
using namespace formula;

using formula::Call;
// Copies the argument, so one lent u can stand at several places of a formula and still belong to
// the caller.
OwnedTerm Call(Predefined f, Term x) { return Call(f, Copy(x)); }
OwnedTerm Square(OwnedTerm x) { return Pow(std::move(x), 2); }
OwnedTerm Square(Term x) { return Square(Copy(x)); }

// Gives f'(u) for u itself; the factor D u of the chain rule comes from
// DifferentiatePredefinedCall. A function without a formula here yields null, which that caller
// takes as a sign to leave the product unevaluated.
OwnedTerm DerivativeFormula(Predefined f, Term u) {
  switch (f) {
    // Log has base 10, so log(u) = log(e) ln(u), and log(e) stays behind as a factor.
    case Log: return Call(Log, Named(E)) / Copy(u);
    case Ln: return Int(1) / Copy(u);
    case Exp: return Call(Exp, u);

    case Sin: return Call(Cos, u);
    case Cos: return -Call(Sin, u);
    case Tan: return Square(Call(Sec, u));
    case Csc: return -(Call(Csc, u) * Call(Cot, u));
    case Sec: return Call(Sec, u) * Call(Tan, u);
    case Cot: return -Square(Call(Csc, u));

    case Arcsin: return Int(1) / Sqrt(Int(1) - Square(u));
    case Arccos: return -(Int(1) / Sqrt(Int(1) - Square(u)));
    case Arctan: return Int(1) / (Int(1) + Square(u));
    // The absolute value keeps the slope negative on both branches: -1/(2 sqrt(3)) at u = 2 and at
    // u = -2.
    case Arccsc: return -(Int(1) / (Abs(Copy(u)) * Sqrt(Square(u) - Int(1))));
    case Arcsec: return Int(1) / (Abs(Copy(u)) * Sqrt(Square(u) - Int(1)));
    case Arccot: return -(Int(1) / (Int(1) + Square(u)));

    case Sinh: return Call(Cosh, u);
    case Cosh: return Call(Sinh, u);
    case Tanh: return Square(Call(Sech, u));
    case Csch: return -(Call(Csch, u) * Call(Coth, u));
    case Sech: return -(Call(Sech, u) * Call(Tanh, u));
    case Coth: return -Square(Call(Csch, u));

    case Arcsinh: return Int(1) / Sqrt(Square(u) + Int(1));
    case Arccosh: return Int(1) / Sqrt(Square(u) - Int(1));
    case Arctanh:
    case Arccoth: return Int(1) / (Int(1) - Square(u));
    case Arccsch: return -(Int(1) / (Abs(Copy(u)) * Sqrt(Int(1) + Square(u))));
    case Arcsech: return -(Int(1) / (Copy(u) * Sqrt(Int(1) - Square(u))));
    default: return {};
  }
}

// Integrates with respect to u itself, without a constant of integration; a linear argument such
// as 2 x + 1 needs its factor 1/2 from elsewhere. Null when there is no formula.
OwnedTerm AntiderivativeFormula(Predefined f, Term u) {
  // First half of u f(u) - the integral of u f'(u); each case that uses it adds the second half.
  // For arctan that is the integral of u/(1 + u^2), or ln(1 + u^2)/2.
  const auto byParts = [&] { return Copy(u) * Call(f, u); };
  switch (f) {
    // Equals u log(u) - u log(e), whose derivative is log(u) + log(e) - log(e).
    case Log: return Copy(u) * Call(Log, Copy(u) / Named(E));
    case Ln: return byParts() - Copy(u);
    case Exp: return Call(Exp, u);

    case Sin: return -Call(Cos, u);
    case Cos: return Call(Sin, u);
    case Tan: return -Call(Ln, Abs(Call(Cos, u)));
    case Csc: return Call(Ln, Call(Csc, u) - Call(Cot, u));
    case Sec: return Call(Ln, Call(Sec, u) + Call(Tan, u));
    case Cot: return Call(Ln, Abs(Call(Sin, u)));

    case Arcsin: return byParts() + Sqrt(Int(1) - Square(u));
    case Arccos: return byParts() - Sqrt(Int(1) - Square(u));
    case Arctan: return byParts() - Rational({1, 2}) * Call(Ln, Int(1) + Square(u));
    case Arccsc: return byParts() + Call(Ln, Abs(Copy(u)) + Sqrt(Square(u) - Int(1)));
    case Arcsec: return byParts() - Call(Ln, Abs(Copy(u)) + Sqrt(Square(u) - Int(1)));
    case Arccot: return byParts() + Rational({1, 2}) * Call(Ln, Int(1) + Square(u));

    case Sinh: return Call(Cosh, u);
    case Cosh: return Call(Sinh, u);
    case Tanh: return Call(Ln, Call(Cosh, u));
    case Csch: return Call(Ln, Call(Tanh, Copy(u) / Int(2)));
    case Sech: return Call(Arctan, Call(Sinh, u));
    case Coth: return Call(Ln, Abs(Call(Sinh, u)));

    case Arcsinh: return byParts() - Sqrt(Int(1) + Square(u));
    case Arccosh: return byParts() - Sqrt(Square(u) - Int(1));
    // Arctanh is real for |u| < 1 and arccoth for |u| > 1, so the logarithms take 1 - u^2 here and
    // u^2 - 1 there, each positive on its own domain.
    case Arctanh: return byParts() + Rational({1, 2}) * Call(Ln, Int(1) - Square(u));
    case Arccsch: return byParts() + Call(Arcsinh, Abs(Copy(u)));
    case Arcsech: return byParts() + Call(Arcsin, u);
    case Arccoth: return byParts() + Rational({1, 2}) * Call(Ln, Square(u) - Int(1));
    default: return {};
  }
}

// Flags for the solutions of f(x) = y that the inverse function alone does not give. For sin(x) =
// 1/2, arcsin gives pi/6; pi - pi/6 = 5 pi/6 is another, and both recur every 2 pi. Tangent and
// cotangent already repeat after pi, hence HalfPeriod.
int OtherSolutions(Predefined function) {
  using Bit = SolutionBit;
  switch (function) {
    case Sin:
    case Csc: return Bit::Periodic | Bit::SecondBranch | Bit::PiMinusValue;
    case Cos:
    case Sec: return Bit::Periodic | Bit::SecondBranch;
    case Tan:
    case Cot: return Bit::Periodic | Bit::HalfPeriod;
    case Cosh:
    case Sech: return Bit::SecondBranch;
    case Exp: return Bit::Periodic | Bit::ImaginaryPeriod;
    case FromPolar: return Bit::Periodic | Bit::HalfPeriod | Bit::InSecondOfTwo;
    case FromCylindrical: return Bit::Periodic | Bit::HalfPeriod | Bit::InSecondOfThree;
    case FromSpherical: return Bit::Periodic | Bit::InThirdOfThree;
    default: return 0;
  }
}

// sin^-1(x) -> arcsin(x), log^-1(x) -> 10^x
void WriteOutInverse(Term call) {
  const Predefined function = PredefinedNumberOfTerm(Child(Child(call, 0), 0));
  const OwnedTerm inverse(ApplyInverseFunction(function, Child(call, 1)));
  if (!inverse) return;
  // The inverse has the same two children as the call, with an equal argument second, so only the
  // first child and the kind change: arcsin with an Application, or 10 with a Power.
  Put(call, 0, Take(inverse, 0));
  SetKind(call, KindOf(inverse));
}

// g^k(x) -> g(x)^k
void WriteOutPower(Term call) {
  // Swaps the roles of the two nodes in place: Application(Power(g, k), x) becomes
  // Power(Application(g, x), k). The outer node stays the same, so whatever holds it need not be
  // updated.
  Term power = Child(call, 0);
  OwnedTerm argument = Take(call, 1);
  Put(call, 1, Take(power, 1));
  Put(power, 1, std::move(argument));
  SetKind(call, Kind::Power);
  SetKind(power, Kind::Application);
}

bool IsCallOfPower(Term term) {
  return Is(term, Kind::Application) && Is(Child(term, 0), Kind::Power);
}

}  // namespace

// An exponent of -1 means the inverse function, not a reciprocal: true for sin^2(x), false for
// sin^-1(x).
bool IsPowerOfFunctionCall(Term term) {
  return IsCallOfPower(term) && !IsMinusOneTerm(Child(Child(term, 0), 1));
}

// The term must be a call whose function is a power, since both branches read the children of that
// power unchecked.
void WriteOutPowerOfFunction(Term call) {
  IsPowerOfFunctionCall(call) ? WriteOutPower(call) : WriteOutInverse(call);
}

void WriteOutPowersOfFunctions(Term term) {
  WalkTermTree(term, [](Term part) {
    if (IsCallOfPower(part)) WriteOutPowerOfFunction(part);
  });
}

// The numbers of a function and of its inverse differ in one bit.
Predefined InverseFunctionNumber(Predefined function) {
  // Flipping the bit works in both directions, Sin to Arcsin and back. This ties the code to the
  // numbering of Predefined: a function moved or inserted there must keep its distance from its
  // inverse, and each pair of coordinate conversions must begin at an even number.
  const int number = static_cast<int>(function);
  if (function >= Sin) return static_cast<Predefined>(number ^ (int(Sin) ^ int(Arcsin)));
  if (function >= FromPolar && function <= ToSpherical) return static_cast<Predefined>(number ^ 1);
  return None;
}

InverseInfo InverseFunctionInfo(Predefined function) {
  return {InverseFunctionNumber(function), OtherSolutions(function)};
}

Term ApplyInverseFunction(Predefined function, Term term) {
  // The inverse of Log is a power and no predefined function, so it has to be handled before the
  // lookup by number.
  if (function == Log) return MakePower(NewIntegerTerm(10), CopyTerm(term));
  const Predefined inverse = InverseFunctionNumber(function);
  Term result = nullptr;
  // Stays null when there is no inverse or when building the call raises an error. The caller
  // keeps its term, as only a copy goes in.
  if (inverse != None) oCatchError([&] { result = MakePredefinedCall(inverse, CopyTerm(term)); });
  return result;
}

Term CancelInverseFunction(Term application, Predefined function) {
  const Predefined inverse = InverseFunctionNumber(function);
  Term inner = Child(application, 1);
  if (inverse == None || !Is(inner, Kind::Application) || !Is(Child(inner, 0), inverse))
    return application;
  // An inverse undoes its function on one branch only: arcsin(sin(3)) is pi - 3, not 3. Where such
  // a difference is found, the call stays as it is.
  if (DifferAtKnownPlace(application, Child(inner, 1))) return application;
  return KeepOnlyChild(KeepOnlyChild(application, 1), 1);
}

Term PredefinedDerivative(Predefined function, Term argument) {
  return DerivativeFormula(function, argument).release();
}

Term PredefinedAntiderivative(Predefined function, Term argument) {
  return AntiderivativeFormula(function, argument).release();
}

// Takes over the operator and the call. The argument is simplified first, so that the copies of it
// in f'(u) are already in simpler form.
Term DifferentiatePredefinedCall(Term derivativeOperator, Term application, Predefined function) {
  OwnedTerm d(derivativeOperator), call(application);
  SetChild(call, 1, SimplifyTermOnce(DetachChild(call, 1)));
  // Has to be built before the argument is detached below, because the formula copies u out of the
  // call.
  OwnedTerm outer(PredefinedDerivative(function, Child(call, 1)));
  if (!outer) return MakeProduct(d.release(), call.release());

  // D f(u) -> f'(u) D u
  Term inner = Differentiate(d, DetachChild(call, 1));
  return MakeProduct(outer.release(), inner);
}

// Log to a base b, held as the subscript: the antiderivative is u log_b(u/e), as for Log. The
// application is consumed even when null comes back, which happens when b depends on the variable.
// That the argument is the variable itself is for the caller to ensure.
Term IntegrateSubscriptedLog(Term variable, Term application) {
  OwnedTerm call(application);
  if (!variable) RaiseErrorAtTerm(Message::NoDifferential, call);
  if (!IsFreeOf(Child(Child(call, 0), 1), variable)) return nullptr;

  OwnedTerm u = Take(call, 1);
  Put(call, 1, Copy(u) / Named(E));
  return (std::move(u) * std::move(call)).release();
}

// Inverses, derivatives and antiderivatives of the predefined functions.
#include <algorithm>

#include "engine/calculus/dependence.h"
#include "engine/calculus/derivative.h"
#include "engine/terms/build.h"
#include "engine/terms/host.h"
#include "engine/terms/owned.h"
#include "engine/terms/simplify.h"
#include "engine/terms/special_names.h"
#include "engine/terms/term_class.h"

namespace {

using enum Predefined;

// A term under construction, so that a formula can be written as one; it is freed when the user
// declines to introduce a function half-way.
struct Formula {
  Formula(int n) : term(NewIntegerTerm(n)) {}
  explicit Formula(Term built) : term(built) {}
  Formula(const Formula& other) : term(CopyTerm(other.term)) {}
  Term take() { return term.release(); }

  OwnedTerm term;
};

Formula operator+(Formula a, Formula b) { return Formula(MakeSum(a.take(), b.take())); }
Formula operator-(Formula a, Formula b) { return Formula(MakeDifference(a.take(), b.take())); }
Formula operator*(Formula a, Formula b) { return Formula(MakeProduct(a.take(), b.take())); }
Formula operator/(Formula a, Formula b) { return Formula(MakeQuotient(a.take(), b.take())); }
Formula operator-(Formula a) { return Formula(MakeNegation(a.take())); }
Formula Square(Formula a) { return Formula(MakeSquare(a.take())); }
Formula Sqrt(Formula a) { return Formula(MakeSquareRoot(a.take())); }
Formula Abs(Formula a) { return Formula(MakeAbsoluteValue(a.take())); }
Formula Call(Predefined f, Formula a) { return Formula(MakePredefinedCall(f, a.take())); }
Formula Half() { return Formula(1) / 2; }
Formula EulersNumber() { return Formula(PredefinedNameTerm(E)); }

Formula DerivativeFormula(Predefined f, const Formula& u) {
  switch (f) {
    case Log: return Call(Log, EulersNumber()) / u;
    case Ln: return 1 / u;
    case Exp: return Call(Exp, u);

    case Sin: return Call(Cos, u);
    case Cos: return -Call(Sin, u);
    case Tan: return Square(Call(Sec, u));
    case Csc: return -(Call(Csc, u) * Call(Cot, u));
    case Sec: return Call(Sec, u) * Call(Tan, u);
    case Cot: return -Square(Call(Csc, u));

    case Arcsin: return 1 / Sqrt(1 - Square(u));
    case Arccos: return -(1 / Sqrt(1 - Square(u)));
    case Arctan: return 1 / (1 + Square(u));
    case Arccsc: return -(1 / (u * Sqrt(Square(u) - 1)));
    case Arcsec: return 1 / (u * Sqrt(Square(u) - 1));
    case Arccot: return -(1 / (1 + Square(u)));

    case Sinh: return Call(Cosh, u);
    case Cosh: return Call(Sinh, u);
    case Tanh: return Square(Call(Sech, u));
    case Csch: return -(Call(Csch, u) * Call(Coth, u));
    case Sech: return -(Call(Sech, u) * Call(Tanh, u));
    case Coth: return -Square(Call(Csch, u));

    case Arcsinh: return 1 / Sqrt(Square(u) + 1);
    case Arccosh: return 1 / Sqrt(Square(u) - 1);
    case Arctanh:
    case Arccoth: return 1 / (1 - Square(u));
    case Arccsch: return -(1 / (Abs(u) * Sqrt(1 + Square(u))));
    case Arcsech: return -(1 / (u * Sqrt(1 - Square(u))));
    default: return Formula(Term{});
  }
}

Formula AntiderivativeFormula(Predefined f, const Formula& u) {
  const auto byParts = [&] { return u * Call(f, u); };
  switch (f) {
    case Log: return u * Call(Log, u / EulersNumber());
    case Ln: return byParts() - u;
    case Exp: return Call(Exp, u);

    case Sin: return -Call(Cos, u);
    case Cos: return Call(Sin, u);
    case Tan: return -Call(Ln, Abs(Call(Cos, u)));
    case Csc: return Call(Ln, Call(Csc, u) - Call(Cot, u));
    case Sec: return Call(Ln, Call(Sec, u) + Call(Tan, u));
    case Cot: return Call(Ln, Abs(Call(Sin, u)));

    case Arcsin: return byParts() + Sqrt(1 - Square(u));
    case Arccos: return byParts() - Sqrt(1 - Square(u));
    case Arctan: return byParts() - Half() * Call(Ln, 1 + Square(u));
    case Arccsc: return byParts() + Call(Ln, u + Sqrt(Square(u) - 1));
    case Arcsec: return byParts() - Call(Ln, u + Sqrt(Square(u) - 1));
    case Arccot: return byParts() + Half() * Call(Ln, 1 + Square(u));

    case Sinh: return Call(Cosh, u);
    case Cosh: return Call(Sinh, u);
    case Tanh: return Call(Ln, Call(Cosh, u));
    case Csch: return Call(Ln, Call(Tanh, u / 2));
    case Sech: return Call(Arctan, Call(Sinh, u));
    case Coth: return Call(Ln, Abs(Call(Sinh, u)));

    case Arcsinh: return byParts() - Sqrt(1 + Square(u));
    case Arccosh: return byParts() - Sqrt(Square(u) - 1);
    case Arctanh: return byParts() + Half() * Call(Ln, 1 - Square(u));
    case Arccsch: return byParts() + Call(Arcsinh, u);
    case Arcsech: return byParts() + Call(Arcsin, u);
    case Arccoth: return byParts() + Half() * Call(Ln, Square(u) - 1);
    default: return Formula(Term{});
  }
}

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

}  // namespace

// The numbers of a function and of its inverse differ in one bit.
Predefined InverseFunctionNumber(Predefined function) {
  const int number = static_cast<int>(function);
  if (function >= Sin) return static_cast<Predefined>(number ^ (int(Sin) ^ int(Arcsin)));
  if (function >= FromPolar && function <= ToSpherical) return static_cast<Predefined>(number ^ 1);
  return None;
}

InverseInfo InverseFunctionInfo(Predefined function) {
  return {InverseFunctionNumber(function), OtherSolutions(function)};
}

Term ApplyInverseFunction(Predefined function, Term term) {
  if (function == Log) return MakePower(NewIntegerTerm(10), CopyTerm(term));
  const Predefined inverse = InverseFunctionNumber(function);
  Term result = nullptr;
  if (inverse != None) oCatchError([&] { result = MakePredefinedCall(inverse, CopyTerm(term)); });
  return result;
}

Term CancelInverseFunction(Term application, Predefined function) {
  const Predefined inverse = InverseFunctionNumber(function);
  Term inner = Child(application, 1);
  if (inverse == None || !Is(inner, Kind::Application) || !Is(Child(inner, 0), inverse))
    return application;
  return KeepOnlyChild(KeepOnlyChild(application, 1), 1);
}

Term PredefinedDerivative(Predefined function, Term argument) {
  return DerivativeFormula(function, Formula(CopyTerm(argument))).take();
}

Term PredefinedAntiderivative(Predefined function, Term argument) {
  return AntiderivativeFormula(function, Formula(CopyTerm(argument))).take();
}

Term DifferentiatePredefinedCall(Term derivativeOperator, Term application, Predefined function) {
  OwnedTerm d(derivativeOperator), call(application);
  SetChild(call, 1, SimplifyTermOnce(DetachChild(call, 1)));
  OwnedTerm outer(PredefinedDerivative(function, Child(call, 1)));
  if (!outer) return MakeProduct(d.release(), call.release());

  // D f(u) -> f'(u) D u
  Term inner = Differentiate(d, DetachChild(call, 1));
  return MakeProduct(outer.release(), inner);
}

Term IntegrateSubscriptedLog(Term variable, Term application) {
  OwnedTerm call(application);
  if (!variable) RaiseErrorAtTerm(Message::NoDifferential, call);
  if (!IsFreeOf(Child(Child(call, 0), 1), variable)) return nullptr;

  const Formula u(DetachChild(call, 1));
  SetChild(call, 1, (u / EulersNumber()).take());
  return (u * Formula(call.release())).take();
}

Term ExpandLogOfProduct(Term application) {
  Term function = Child(application, 0);
  Term product = Child(application, 1);
  if (!IsLogarithm(PredefinedNumberOfFunction(function)) || !Is(product, Kind::Product) ||
      ChildCount(product) == 0)
    return application;
  const auto isScalar = [](Term factor) { return TermClass(factor) <= NameClass::Variable; };
  if (!std::ranges::all_of(Children(product).first(ChildCount(product) - 1), isScalar))
    return application;

  MapChildren(product, [&](Term f) { return MakeFunctionReference(CopyTerm(function), f); });
  SetKind(product, Kind::Sum);
  return KeepOnlyChild(application, 1);
}

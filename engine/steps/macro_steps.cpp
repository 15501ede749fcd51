#include "engine/steps/macro_steps.h"

#include <algorithm>
#include <array>
#include <numbers>

#include "engine/algebra/common_factors.h"
#include "engine/algebra/expand.h"
#include "engine/algebra/factor.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/polynomial.h"
#include "engine/algebra/sign_class.h"
#include "engine/calculus/singular_points.h"
#include "engine/calculus/unknowns.h"
#include "engine/calculus/variables.h"
#include "engine/names/arbitrary_names.h"
#include "engine/names/binding.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/numeric/analysis/newton.h"
#include "engine/numeric/tables/table.h"
#include "engine/steps/isolate_steps.h"
#include "engine/steps/proof.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"

using namespace formula;

namespace {

// ---- Numbers and lists

std::int32_t PositiveInteger(Term term) {
  if (!IsIntegerTerm(term) || TermToInteger(term) <= 0)
    RaiseErrorAtTerm(Message::FactorPairsNeedsInteger, term);
  return TermToInteger(term);
}

// The next divisor of n up to its square root; 0 when there is none.
std::int32_t NextSmallDivisor(std::int32_t n, std::int32_t after) {
  for (std::int32_t q = after + 1; q <= n / q; ++q)
    if (n % q == 0) return q;
  return 0;
}

template <class Test>
bool IsRowOf(Term term, Test test) {
  return Is(term, Kind::Matrix) && GetMatrixDims(term).rows == 1 &&
         std::ranges::all_of(Children(term), test);
}

Term RowOf(Terms elements) {
  Term row = NewMatrixTerm(1, static_cast<int>(elements.size()));
  for (int i = 0; OwnedTerm & element : elements) Put(row, i++, std::move(element));
  return row;
}

// a = (5, 2, 8) -> a = (2, 5, 8)
Term ChangeRightSide(OwnedTerm equation, Term (*step)(Term)) {
  Put(equation, 1, Own(step(DetachChild(equation, 1))));
  return equation.release();
}

// ---- Equations

constexpr int kMostDefinitionsInARow = 8;

// Names without a value are numbers to an equation that is solved for x: x^2 + k x is a polynomial,
// but none with k = x^2.
OwnedTerm WithOthersAsNumbers(OwnedTerm term, Term x,
                              int definitionsLeft = kMostDefinitionsInARow) {
  if (TermsEqual(term, x)) return term;
  if (!FindVarRecord(term)) {
    ChangeChildren(term, [&](OwnedTerm part) {
      return WithOthersAsNumbers(std::move(part), x, definitionsLeft);
    });
  } else if (DefinitionInSight(term)) {
    LookupNameValue(term);
    Term value = definitionsLeft > 0 && !IsDefinedThrough(term, x) ? ValueInSight(term) : nullptr;
    if (value) return WithOthersAsNumbers(Copy(value), x, definitionsLeft - 1);
  } else if (TermClass(term) == NameClass::Variable) {
    return Named(Predefined::Pi);
  }
  return term;
}

bool IsLinearFor(Term x, Term term) { return IsLinearIn(WithOthersAsNumbers(Copy(term), x), x); }

// Also true where nothing is unknown.
bool IsLinearInUnknown(Term factor, Term variable) {
  Term x = UnknownOfFactor(factor, variable);
  return !x || IsLinearFor(x, factor);
}

// A variable without a value, or defined by such: with y = 2 x, y - 4 may be 0.
bool IsUnknown(Term name, int definitionsLeft = kMostDefinitionsInARow) {
  if (!FindVariableInTerm(name)) return false;
  if (!DefinitionInSight(name)) return true;
  std::vector<Term> names;
  if (Term value = definitionsLeft > 0 ? ValueInSight(name) : nullptr) CollectNames(value, names);
  return std::ranges::any_of(names, [&](Term x) { return IsUnknown(x, definitionsLeft - 1); });
}

// The word after the path of such a Factor.
constexpr std::int32_t kFactorsThroughout = 1;

// In x, or in (x + 1), or in whatever else stands squared, best beside its first power.
std::optional<Polynomial> AsQuadratic(Term side) {
  std::optional<Polynomial> found;
  if (TermClass(side) == NameClass::Matrix) return found;
  for (Term summand : Is(side, Kind::Sum) ? Children(side) : std::span<const Term>(&side, 1)) {
    if (!FindMainVariable(summand)) continue;
    Polynomial polynomial = Polynomial::of(SimplifyTerm(CopyTerm(side)));
    if (polynomial.degree() != 2 || !HasConstantCoefficients(polynomial)) continue;
    const bool isBest = !IsZeroTerm(polynomial.coefficient(1));
    if (isBest || !found) found = std::move(polynomial);
    if (isBest) break;
  }
  return found;
}

// e^(-x), 2^x, exp(x)
bool IsNeverZero(Term part) {
  if (Is(part, Kind::Application)) return Is(Child(part, 0), Predefined::Exp);
  return Is(part, Kind::Power) && !IsIntegerTerm(Child(part, 1)) &&
         SignOfReal(Child(part, 0)) == Sign::Positive;
}

// With m > 0 in sight, m is not 0.
bool MayBeZero(Term part) { return SignClass(part) & Sign::Zero; }

void CollectFactors(Term part, Term variable, std::vector<Term>& factors) {
  part = SkipParentheses(part);
  const bool isDivisor = Is(part, Kind::Power) && IsNegationOf(Child(part, 1), Kind::Integer);
  if (isDivisor || (variable && IsNeverZero(part))) return;
  const bool isWholePower = Is(part, Kind::Power) && IsIntegerTerm(Child(part, 1));
  // A sum over k, with all that it acts on, is one factor.
  if (IsPlainProduct(part)) {
    for (Term factor : Children(part)) CollectFactors(factor, variable, factors);
  } else if (isWholePower || Is(part, Kind::Quotient) || Is(part, Kind::Negation)) {
    CollectFactors(Child(part, 0), variable, factors);
  } else {
    factors.push_back(part);
  }
}

// The side can be 0 only where one of them is. For a variable, what is never 0 is passed over.
std::vector<Term> FactorsOf(Term side, Term variable = nullptr) {
  std::vector<Term> factors;
  CollectFactors(side, variable, factors);
  return factors;
}

// In x, or in the variable that stands first.
bool IsLinear(Term sum, Term x) {
  const MainVariableScope scope;
  return !FindMainVariable(sum) || IsLinearIn(sum, x && Occurs(x, sum) ? x : MainVariable());
}

// False for 4 (x + 2) - x (x + 2), as a common denominator leaves it.
bool IsMultipliedOut(Term sum) {
  const MainVariableScope scope;
  if (!FindMainVariable(sum)) return true;
  return std::ranges::none_of(Children(sum), [](Term summand) {
    return std::ranges::any_of(FactorsOf(summand), [](Term factor) {
      return Is(factor, Kind::Sum) && Occurs(MainVariable(), factor);
    });
  });
}

// r^2 h -> h r^2
void PutLast(Term x, Term summand) {
  const Term product = WithoutSign(summand);
  if (!IsPlainProduct(product)) return;
  const auto isPowerOfX = [x](Term factor) {
    return TermsEqual(Is(factor, Kind::Power) ? Child(factor, 0) : factor, x);
  };
  const auto factor = std::ranges::find_if(Children(product), isPowerOfX);
  if (factor != Children(product).end())
    AppendChild(product, RemoveChild(product, IndexInParent(*factor)));
}

// Factor takes the last name of the first summand for the variable: -k + x^2 -> x^2 - k
OwnedTerm WithVariableInFront(OwnedTerm sum, Term x) {
  const MainVariableScope scope;
  const auto isLedByX = [&](Term term) {
    return FindMainVariable(term) && TermsEqual(MainVariable(), x);
  };
  if (!x || !Is(sum, Kind::Sum) || isLedByX(sum)) return sum;
  const auto summands = Children(sum);
  if (std::ranges::none_of(summands, isLedByX))
    for (Term summand : summands) PutLast(x, summand);
  const auto leader = std::ranges::find_if(summands, isLedByX);
  if (leader == summands.end()) return sum;
  OwnedTerm first(RemoveChild(sum, static_cast<int>(leader - summands.begin())));
  InsertTermChild(sum, 0, first.release());
  return sum;
}

// 2/(x - 1) - x -> (-x^2 + x + 2)/(x - 1). Unless it is multiplied out, Simplify divides a part of
// the numerator again.
OwnedTerm OverCommonDenominator(OwnedTerm side, Term x) {
  if (!x || !Is(side, Kind::Sum) || DivisorsWith(x, side).empty()) return side;
  auto [common, rest] = ExtractCommonFactors(side.release());
  return std::move(common) * Expanded(std::move(rest));
}

// Without those of the real part: x + 1 + 2 i has none.
std::vector<double> RealSolutionsOf(Term factor, Term x) {
  std::vector<double> roots = ZerosOf(factor, x);
  std::erase_if(roots, [&](double root) { return !IsZeroAt(root, factor, x); });
  return roots;
}

bool IsFactorOf(Term side, Term factor, Term x) {
  const OwnedTerm factored(FactorTerm(WithVariableInFront(Copy(side), x).release()));
  return std::ranges::any_of(FactorsOf(factored),
                             [&](Term one) { return TermsEqual(one, factor); });
}

// Whether the side is 0 where the factor is: not g (h - v^2/g), where g is 0.
bool VanishesWith(Term factor, Term side, Term x) {
  constexpr double kBeside = 1e-4, kFurther = 1e-2;
  const std::vector<double> roots = RealSolutionsOf(factor, x);
  const auto isDividedBy = [&](Term divisor) { return IsFactorOf(divisor, factor, x); };
  if (roots.empty())
    return FindVarRecord(factor) || std::ranges::none_of(DivisorsWith(x, side), isDividedBy);
  const SampledTerm curve(side, {x, OpenNames::Arbitrary});
  const auto staysAway = [&](double root) {
    return std::abs(curve(root + kBeside)) >= std::abs(curve(root + kFurther)) / 2;
  };
  return !std::ranges::all_of(roots, staysAway);
}

// x^2 y (y - 1/x) -> x y (x y - 1), where x = 0 is a solution, too
OwnedTerm WithSolutionsInSight(OwnedTerm side) {
  const auto isHidden = [&](Term factor) {
    return FindVarRecord(factor) && !DivisorsWith(factor, side).empty() &&
           VanishesWith(factor, side, factor);
  };
  const std::vector<Term> factors = FactorsOf(side);
  if (std::ranges::none_of(factors, isHidden)) return side;
  for (Term factor : factors) {
    if (!Is(factor, Kind::Sum)) continue;
    auto [common, rest] = ExtractCommonFactors(CopyTerm(factor));
    ReplaceTermInParent(factor, (std::move(common) * Expanded(std::move(rest))).release());
  }
  return Stabilized(std::move(side));
}

// For x, or for whatever variable stands first: 2 (x^2 - 1) -> 2 (x + 1) (x - 1)
OwnedTerm FactoredThroughout(OwnedTerm side, Term x) {
  const auto factored = [x](OwnedTerm term) {
    return FactorTerm(WithVariableInFront(std::move(term), x).release());
  };
  side = Own(factored(OverCommonDenominator(std::move(side), x)));
  bool isSplit = false;
  for (Term factor : FactorsOf(side)) {
    const bool isOpen = IsMultipliedOut(factor);
    if (factor == side || !Is(factor, Kind::Sum) || (isOpen && IsLinear(factor, x))) continue;
    ReplaceTermInParent(factor, factored(isOpen ? Copy(factor) : Expanded(Copy(factor))));
    isSplit = true;
  }
  return WithSolutionsInSight(isSplit ? Stabilized(std::move(side)) : std::move(side));
}

void RequireZeroEquation(Term equation) {
  if (!Is(equation, Kind::Equal) || !IsZeroTerm(Child(equation, 1)))
    RaiseErrorAtTerm(Message::SolveByFactoringNeedsZero, equation);
}

// Old records have only the left side, and the factor's place among all of its factors.
Term PickFactorOfSide(OwnedTerm side, int index) {
  if (gComputingStatement) RequireZeroEquation(StatementBody(gComputingStatement));
  const std::vector<Term> factors = FactorsOf(side);
  if (index < 0 || index >= std::ssize(factors) || !HasName(factors[index]))
    RaiseErrorAtTerm(Message::CaseGone, side);
  return CopyTerm(factors[index]);
}

// Those of the names that the declaration is of: x where it stands beside x_0, else x_1 and x_2.
std::vector<Term> NamesOf(Term declaration, std::vector<Term> names) {
  std::erase_if(names, [&](Term name) { return DeclarationOf(BaseName(name)) != declaration; });
  const auto isBare = [](Term name) { return !Is(name, Kind::Subscript); };
  if (std::ranges::any_of(names, isBare)) std::erase_if(names, std::not_fn(isBare));
  return names;
}

// The variable as it stands in the term, where it may have subscripts.
Term FindVariableOf(Term declaration, Term term) {
  std::vector<Term> names;
  CollectNames(term, names);
  names = NamesOf(declaration, std::move(names));
  return names.empty() ? nullptr : names.front();
}

// x + r = 0 -> x = -r
OwnedTerm SolvedFor(Term x, OwnedTerm equation) {
  while (!TermsEqual(Child(equation, 0), x)) {
    const auto parts = Children(Child(equation, 0));
    const auto part = std::ranges::find_if(parts, [&](Term one) { return Occurs(x, one); });
    IsolateCases cases = IsolateStep(equation, static_cast<int>(part - parts.begin()));
    if (cases.empty()) RaiseErrorAtTerm(Message::CannotIsolateFurther, equation);
    equation = std::move(cases.front().relation);
  }
  return FullySimplified(std::move(equation));
}

// Of the equation that is picked. A solved one is x = r, which no Isolate follows.
enum class FactorForm : std::int32_t { Linear, Solved, Other };

FactorForm FormOf(Term factor, Term x) {
  if (TermsEqual(factor, x)) return FactorForm::Solved;
  return IsLinearFor(x, factor) ? FactorForm::Linear : FactorForm::Other;
}

// The names that have no value now will be open again: h = v^2/(2 g) and m = 0 stay when h = 5 is
// said elsewhere. But with g = 0, the equation has other solutions.
void RecordOpenNames(Term side, Term variable) {
  std::vector<Term> names;
  CollectNames(side, names);
  for (Term name : names) {
    const bool mayBeZero = TermsEqual(name, variable) || DivisorsWith(name, side).empty();
    if (mayBeZero && FindVariableInTerm(name) && !DefinitionInSight(name))
      RecordSourceIndex(gComputingStatement, DeclarationOf(BaseName(name)));
  }
}

void OpenRecordedNames(Term side, StepWords words, BoundNames& open) {
  const auto sources = Sources(gComputingStatement);
  std::vector<Term> names;
  CollectNames(side, names);
  for (const std::size_t index : words) {
    if (index >= sources.size()) continue;
    RecordDependency(gComputingStatement, sources[index]);  // keeps its place
    for (Term name : NamesOf(sources[index], names)) open.withhold(name);
  }
}

// f g = 0 -> f = 0. The equation may have got more solutions since, or fewer.
Term RepickFactor(OwnedTerm equation, StepWords words) {
  const int place = TakeWord(words), count = TakeWord(words);
  const FactorForm form{TakeWord(words)};
  const auto sources = Sources(gComputingStatement);
  const std::size_t declaration = TakeWord(words);
  if (declaration < sources.size()) RecordDependency(gComputingStatement, sources[declaration]);
  RequireZeroEquation(equation);

  const Unsolved unsolved(equation);
  Term left = Child(equation, 0);
  BoundNames open;
  OpenRecordedNames(left, words, open);
  Term known = declaration < sources.size() ? FindVariableOf(sources[declaration], left) : nullptr;
  const OwnedTerm variable(
      CopyTerm(known ? known : FindVariableInTerm(left, {.withoutValue = true})));
  if (!variable) RaiseErrorAtTerm(Message::CaseGone, equation);
  const auto isLinear = [&](Term factor) { return IsLinearInUnknown(factor, variable); };
  // What needed no factoring once, as 7 x, may need it now.
  if (!std::ranges::all_of(FactorsOf(left, variable), isLinear))
    Put(equation, 0, Simplified(FactoredThroughout(Take(equation, 0), variable)));

  const std::vector<Term> factors = FactorsOf(Child(equation, 0), variable);
  const std::vector<int> solutions = FactorsToSolve(Child(equation, 0), variable);
  if (std::ssize(solutions) > count) RaiseErrorAtTerm(Message::MoreSolutions, equation);
  if (place < 0 || place >= std::ssize(solutions)) RaiseErrorAtTerm(Message::CaseGone, equation);
  Term factor = factors[solutions[place]];
  if (form != FactorForm::Other && !isLinear(factor))
    RaiseErrorAtTerm(Message::MoreSolutions, equation);
  const OwnedTerm x(CopyTerm(UnknownOfFactor(factor, variable)));
  OwnedTerm picked = Binary(Kind::Equal, Copy(factor), Int(0));
  if (form == FactorForm::Other) return picked.release();
  return (form == FactorForm::Solved ? SolvedFor(x, std::move(picked)) : std::move(picked))
      .release();
}

// Whether the side has no value where the factor is 0: in (x - 1)/(sqrt(x) - 1), x - 1 is no
// solution.
bool IsPole(Term side, Term factor, Term x) {
  const std::vector<Term> divisors = DivisorsWith(x, side);
  if (divisors.empty()) return false;
  const std::vector<double> roots = RealSolutionsOf(factor, x);
  return !roots.empty() && std::ranges::all_of(roots, [&](double root) {
    return std::ranges::any_of(divisors, [&](Term divisor) { return IsZeroAt(root, divisor, x); });
  });
}

// ---- Naming relations

bool NamesSide(DerivationCode code) {
  return code == DerivationCode::GrabLeftSide || code == DerivationCode::GrabRightSide;
}

// What the step adds to the macro's n.
int SubscriptOffset(DerivationCode code) {
  return code == DerivationCode::GrabRightSide || code == DerivationCode::GrabNextExpression;
}

Term Grab(DerivationCode code, OwnedTerm part, int n) {
  if (n < 0 || n > kMaxSubscript) oRaiseError(Message::CorruptDerivation);
  const int offset = SubscriptOffset(code);
  if (NamesSide(code)) {
    if (!Is(part, Kind::Equal)) RaiseErrorAtTerm(Message::MacroNeedsEquation, part);
    part = Take(part, offset);
  } else if (Is(part, Kind::Equal) || !IsIsolatableRelation(part)) {
    RaiseErrorAtTerm(Message::MacroNeedsInequality, part);
  }
  OwnedTerm name = VariableNamed(NamesSide(code) ? "y" : "GrabExp");
  return MakeEquation(MakeSubscript(name.release(), NewIntegerTerm(n + offset)), part.release());
}

Term GrabAndRecord(DerivationCode code, Term part, int n) {
  Term result = Grab(code, Own(part), n);
  AppendPathWord(n);
  return result;
}

// The n of a body "name_n = ...".
int ShownSubscript(DerivationCode code, Term shown) {
  constexpr int kFirstSubscript = 1;
  Term name = Is(shown, Kind::Equal) ? Child(shown, 0) : nullptr;
  if (!Is(name, Kind::Subscript) || !IsIntegerTerm(Child(name, 1))) return kFirstSubscript;
  return TermToInteger(Child(name, 1)) - SubscriptOffset(code);
}

// ---- Newton's method

constexpr std::string_view kNewtonSeed = "NewtonSeed";

}  // namespace

Term SeedDefinedBy(Term statement) {
  if (!Is(statement, Kind::Assumption) || !Is(StatementBody(statement), Kind::Equal))
    return nullptr;
  Term left = Child(StatementBody(statement), 0);
  const bool isSeed =
      Is(BaseName(left), Kind::DeclaredName) && NameText(BaseName(left)) == kNewtonSeed;
  return isSeed ? left : nullptr;
}

namespace {

// The seed stands under an equation that is solved in place, and else before the conclusion.
OwnedTerm NewtonSeedFor(Term statement) {
  Term theory = statement ? Parent(statement) : nullptr;
  if (!theory) return VariableNamed(kNewtonSeed);
  Term next = ChildOrNull(theory, IndexInParent(statement) + 1);
  if (SeedDefinedBy(next) && Node(next).level > Node(statement).level)
    return Copy(SeedDefinedBy(next));
  for (int i = IndexInParent(statement); i >= FirstBodyStatementIndex(theory); --i)
    if (Term other = Child(theory, i); Node(other).level <= Node(statement).level)
      if (Term seed = SeedDefinedBy(other)) return Copy(seed);
  return VariableNamed(kNewtonSeed);
}

// x_0, or the first after it that is no name yet. A root that is found again keeps its name, also
// when the equation was about another one meanwhile.
OwnedTerm RootName(Term x, Term shown) {
  if (Term solved = NameOfRoot(shown); solved && TermsEqual(solved, x))
    return Copy(Child(shown, 0));
  for (const std::string& earlier : NotedNames(gComputingStatement)) {
    const OwnedTerm root(ParseTermText(earlier).term);
    if (Is(root, Kind::Subscript) && IsIntegerTerm(Child(root, 1)) &&
        TermText(Child(root, 0)) == TermText(x))
      return Binary(Kind::Subscript, Copy(x), Take(root, 1));
  }
  return Binary(Kind::Subscript, Copy(x), Int(UnusedSubscript(x, 0)));
}

Term RootByNewton(Term part, Term shown) {
  OwnedTerm equation(part);
  if (!Is(part, Kind::Equal) || !IsZeroTerm(Child(part, 1)))
    RaiseErrorAtTerm(Message::MacroNeedsZeroEquation, part);
  // The solution for x stays one, should x get a value, or a lose its own.
  const Term solved = SolvedUnknown(shown, Child(part, 0));
  const OwnedTerm x = solved ? Copy(solved) : NewtonUnknown(Child(part, 0));
  if (!x) return equation.release();

  OwnedTerm root = RootName(x, shown);
  OwnedTerm seed = NewtonSeedFor(gComputingStatement);
  Term call = MakePredefinedCall(
      Predefined::SolveNewton,
      MakeRowVector3(DetachChild(part, 0), seed.release(), NewIntegerTerm(kNewtonStepsToSolve)));
  return MakeEquation(root.release(), call);
}

}  // namespace

int FactorPairCount(Term number) {
  const std::int32_t n = PositiveInteger(number);
  int count = 0;
  for (std::int32_t q = 1; q != 0; q = NextSmallDivisor(n, q)) ++count;
  return count;
}

// n -> n 1, and a pair of factors -> the next one
Term FactorPairStep(Term part) {
  const OwnedTerm number(part);
  if (!Is(part, Kind::Product) || ChildCount(part) != 2)
    return (Int(PositiveInteger(part)) * Int(1)).release();

  const std::int32_t large = PositiveInteger(Child(part, 0));
  const std::int32_t small = PositiveInteger(Child(part, 1));
  const std::int64_t product = std::int64_t{large} * small;
  if (!std::in_range<std::int32_t>(product))
    RaiseErrorAtTerm(Message::FactorPairsNeedsInteger, part);
  const auto n = static_cast<std::int32_t>(product);
  const std::int32_t next = NextSmallDivisor(n, std::min(large, small));
  if (!next) RaiseErrorAtTerm(Message::CaseGone, part);
  return (Int(n / next) * Int(next)).release();
}

Term UnionListStep(Term part) {
  OwnedTerm list(part);
  if (Is(list, Kind::Equal)) return ChangeRightSide(std::move(list), UnionListStep);
  if (!IsRowOf(list, std::not_fn(IsPlaceholderTerm))) return NewPlaceholderTerm();
  Terms kept;
  for (OwnedTerm& element : TakeChildren(list)) {
    oPollUserBreak();
    const auto isSame = [&](Term earlier) { return TermsEqualNumerically(earlier, element); };
    if (std::ranges::none_of(kept, isSame)) kept.push_back(std::move(element));
  }
  return RowOf(std::move(kept));
}

Term SortListStep(Term part) {
  OwnedTerm list(part);
  if (Is(list, Kind::Equal)) return ChangeRightSide(std::move(list), SortListStep);
  if (!IsRowOf(list, [](Term element) { return IsNumberTerm(WithoutSign(element)); }))
    return NewPlaceholderTerm();
  Terms elements = TakeChildren(list);
  std::ranges::stable_sort(elements, {}, TermToDouble);
  return RowOf(std::move(elements));
}

Term TableToListStatement(Term table) {
  if (!Is(table, Kind::Table) || TableOf(table).count == 0) return NewPlaceholderTerm();
  OwnedTerm row(NewMatrixTerm(1, TableOf(table).count));
  for (int i = 0; i < ChildCount(row); ++i) {
    const auto [re, im] = TableEntry(table, i);
    SetChild(row, i, IsComplexTable(table) ? NewComplexTerm(re, im) : NewRealTerm(re));
  }
  // y = (...)    for the label y(x): the list is not the value at one x
  const Term label = TableLabel(table);
  const Term name = Is(label, Kind::Application) ? Child(label, 0) : label;
  return NewAssumption(MakeEquation(CopyTerm(name), row.release()));
}

int QuadraticSide(Term equation) {
  const MainVariableScope scope;
  // There is more to complete in x^2 + 6 x than in the other side's c^2.
  for (const bool withLinearTerm : {true, false})
    for (const int side : {1, 0}) {
      const auto quadratic =
          Is(equation, Kind::Equal) ? AsQuadratic(Child(equation, side)) : std::nullopt;
      if (quadratic && !(withLinearTerm && IsZeroTerm(quadratic->coefficient(1)))) return side;
    }
  RaiseErrorAtTerm(Message::CompleteSquareNeedsQuadratic, equation);
}

// y = a x^2 + b x + c -> (y - c) + k = (a x^2 + b x) + k,  k = (b/(2 a))^2 a
Term CompleteSquareStep(Term part) {
  OwnedTerm equation(part);
  const int side = QuadraticSide(equation);
  const MainVariableScope scope;
  const Polynomial quadratic = *AsQuadratic(Child(equation, side));
  const auto coefficient = [&](int degree) { return Copy(quadratic.coefficient(degree)); };
  const OwnedTerm k = FullySimplified(Expanded(Pow(coefficient(1), 2) / (Int(4) * coefficient(2))));
  for (int i : {0, 1}) {
    OwnedTerm shifted = Take(equation, i) - coefficient(0);
    Put(equation, i, (i == side ? Simplified(std::move(shifted)) : std::move(shifted)) + Copy(k));
  }
  return equation.release();
}

namespace {

// With f(?x) = ?x^3 - 3 ?x, d/dx f(x) -> 3 x^2 - 3
OwnedTerm WithCallsWorkedOut(Term side) {
  OwnedTerm opened = WithCallsOpened(Copy(side));
  OwnedTerm x;
  WalkTermTree(opened, [&](Term part) {
    if (!x && Is(part, Kind::Derivative)) x = Copy(Child(part, 0));
  });
  return x ? FullySimplified(WithDefinitionsOpened(std::move(opened), x)) : std::move(opened);
}

// With y = 3 x, x^2 - y^2 -> -8 x^2
OwnedTerm WrittenInUnknown(OwnedTerm side, Term x) {
  const OwnedTerm opened =
      Unary(Kind::Parentheses, WithDefinitionsOpened(WithCallsWorkedOut(side), x));
  if (TermsEqual(Child(opened, 0), side)) return side;
  const auto isOperator = [](Term part) { return BoundVariableOf(part) != nullptr; };
  for (Term factor : FactorsOf(opened))
    if (Is(factor, Kind::Sum) || Contains(factor, isOperator))
      ReplaceTermInParent(factor, Expanded(Copy(factor)).release());
  return Take(opened, 0);
}

// A side may be solved for x as it stands, multiplied out, as 3 (x + 1) - 6, factored, as
// x e^x + e^x, or both, as the sum over k of 1/x^k.
using Rewriting = OwnedTerm (*)(OwnedTerm side, Term x);
OwnedTerm AsItStands(OwnedTerm side, Term) { return side; }
OwnedTerm MultipliedOut(OwnedTerm side, Term) { return Expanded(std::move(side)); }
OwnedTerm MultipliedOutAndFactored(OwnedTerm side, Term x) {
  return FactoredThroughout(Expanded(std::move(side)), x);
}
constexpr Rewriting kRewritings[] = {AsItStands, MultipliedOut, FactoredThroughout,
                                     MultipliedOutAndFactored};

// The value that another equation has given to x may be a pole here.
BoundNames WithoutValueOf(Term x) {
  BoundNames open;
  if (FindVarRecord(x)) open.withhold(x);
  return open;
}

// Whether each factor, once the side is rewritten, is a polynomial in x.
bool HasPolynomialFactors(Term side, Term x, Rewriting rewritten) {
  if (Is(SkipParentheses(x), Kind::Sum)) return false;
  const BoundNames open = WithoutValueOf(x);
  OwnedTerm written = rewritten(WrittenInUnknown(Copy(side), x), x);
  // A sum over k may hide more factors.
  const auto isProduct = [](Term factor) { return Is(factor, Kind::Product); };
  if (std::ranges::any_of(FactorsOf(written, x), isProduct)) return false;
  const OwnedTerm inUnknown = WithOthersAsNumbers(std::move(written), x);
  const MainVariableScope scope;
  FindMainVariable(x);
  std::vector<Term> factors = FactorsOf(inUnknown, x);
  std::erase_if(factors, [&](Term factor) { return !Occurs(x, factor); });
  return std::ranges::all_of(factors, IsPolynomialInMainVariable);
}

// How the side is solved, and for which variable: each factor is a polynomial in it then.
struct Solving {
  OwnedTerm variable;
  Rewriting rewriting = nullptr;
};

Solving SolvingOf(Term side) {
  const OwnedTerm opened = WithCallsWorkedOut(side);
  // dy/dx = 0 does not make y 0.
  const auto isDerivative = [](Term part) { return Is(part, Kind::Derivative); };
  const auto isOperator = [](Term factor) { return TermClass(factor) == NameClass::Operator; };
  std::vector<Term> factors = FactorsOf(opened);
  if (Contains(opened, isDerivative) || std::ranges::any_of(factors, isOperator)) return {};
  std::erase_if(factors, IsNeverZero);
  std::ranges::stable_partition(factors, MayBeZero);
  Terms unknowns = UnknownsOf(factors, EnclosingStatement(side));
  std::ranges::stable_partition(unknowns, [&](Term x) {
    return std::ranges::all_of(factors, [x](Term factor) { return HasShortSolution(x, factor); });
  });
  for (OwnedTerm& x : unknowns)
    for (const Rewriting rewritten : kRewritings)
      if (HasPolynomialFactors(opened, x, rewritten)) return {std::move(x), rewritten};
  return {};
}

// With a = 0, a x^2 - 8 x -> 0 - 8 x, and a (x - 2) -> 0
OwnedTerm WithZerosGone(OwnedTerm term, Term x, bool mayVanish = true) {
  if (mayVanish && SampledTerm(term, {x, OpenNames::Arbitrary})(std::numbers::egamma) == 0.0) {
    UseValuesIn(term, x);
    return Int(0);
  }
  const bool isSum = Is(term, Kind::Sum);
  ChangeChildren(term, [&](OwnedTerm part) { return WithZerosGone(std::move(part), x, isSum); });
  return term;
}

// With k = x^2, k x - 8 x -> x (x^2 - 8)
OwnedTerm FactoredFor(OwnedTerm side, Term x) {
  const BoundNames open = WithoutValueOf(x);
  if (x) side = WithZerosGone(WrittenInUnknown(std::move(side), x), x);
  return FactoredThroughout(std::move(side), x);
}

// While it lives, neither what has been concluded from "side = 0" nor what another exercise was
// solved for gives its names a value.
class ZeroEquation {
 public:
  explicit ZeroEquation(Term side)
      : equation_(Binary(Kind::Equal, Copy(side), Int(0))), unsolved_(equation_), own_(equation_) {
    // With x = 3 from another exercise, k x^2 - 4 k = 0 is still about x.
    std::vector<OwnedTerm> solved;
    CollectSolvedNames(side, solved);
    const auto isLikeliest = [&](Term x) {
      const BoundNames open = WithoutValueOf(x);
      const Terms unknowns = UnknownsOf(FactorsOf(side), EnclosingStatement(side));
      return !unknowns.empty() && TermsEqual(unknowns.front(), x);
    };
    for (const OwnedTerm& x : solved)
      if (isLikeliest(x)) names_.withhold(x);
  }

 private:
  OwnedTerm equation_;
  Unsolved unsolved_;
  OwnUnknowns own_;
  BoundNames names_;
};

// For the same variable as before, also when it has got a value since. Old records name none.
OwnedTerm RefactoredForUnknown(OwnedTerm side, StepWords words) {
  const ZeroEquation equation(side);
  BoundNames open;
  OpenRecordedNames(side, words.subspan(1), open);
  const OwnedTerm x = SolvingOf(side).variable;
  return FactoredFor(std::move(side), x);
}

}  // namespace

bool MustBeMultipliedOut(Term side) {
  const Rewriting rewriting = SolvingOf(side).rewriting;
  return rewriting == MultipliedOut || rewriting == MultipliedOutAndFactored;
}

Term VariableOfZeroEquation(Term equation) {
  RequireZeroEquation(equation);
  const ZeroEquation open(Child(equation, 0));
  OwnedTerm variable = SolvingOf(Child(equation, 0)).variable;
  if (!variable) RaiseErrorAtTerm(Message::SolveByFactoringNeedsZero, equation);
  return variable.release();
}

Term UnknownOfFactor(Term factor, Term variable) {
  if (Occurs(variable, factor)) return variable;
  std::vector<Term> names;
  CollectNames(factor, names);
  std::erase_if(names, [](Term x) { return !IsUnknown(x); });
  std::ranges::stable_partition(names, std::not_fn(DefinitionInSight));
  // Of v^2 - 2 g h = 0, the g has one solution.
  const auto linear = std::ranges::find_if(names, [&](Term x) { return IsLinearFor(x, factor); });
  if (linear != names.end()) return *linear;
  return names.empty() ? nullptr : names.front();
}

std::vector<int> FactorsToSolve(Term side, Term variable, Term source) {
  UseValuesIn(side, variable);  // a = 0 leaves no solutions of a (x - 2) = 0
  const std::vector<Term> factors = FactorsOf(side, variable);
  const OwnedTerm written =
      WithDefinitionsOpened(WithCallsWorkedOut(source ? source : side), variable);
  std::vector<int> indices;
  for (int i = 0; i < std::ssize(factors); ++i) {
    Term x = UnknownOfFactor(factors[i], variable);
    if (!x || IsPole(written, factors[i], x)) continue;
    const bool isOwn = x != variable;
    if (isOwn && !MayBeZero(factors[i])) continue;
    const bool mayBeTakenOut = isOwn || !DivisorsWith(x, side).empty();
    if (!mayBeTakenOut || VanishesWith(factors[i], side, x)) indices.push_back(i);
  }
  return indices;
}

Term FactorSideStep(Term part) {
  AppendPathWord(kFactorsThroughout);
  OwnedTerm side(part);
  const ZeroEquation equation(side);
  const OwnedTerm x = SolvingOf(side).variable;
  OwnedTerm factored = FactoredFor(std::move(side), x);
  if (x) RecordOpenNames(factored, x);
  return factored.release();
}

Term PickFactorStep(Term part, int index, Term variable) {
  OwnedTerm equation(part);
  const ZeroEquation open(Child(equation, 0));
  const std::vector<int> solutions = FactorsToSolve(Child(equation, 0), variable);
  const auto place = std::ranges::find(solutions, index) - solutions.begin();
  OwnedTerm factor = Copy(FactorsOf(Child(equation, 0), variable)[index]);
  const OwnedTerm x(CopyTerm(UnknownOfFactor(factor, variable)));
  FactorForm form = FormOf(factor, x);
  // To pick the only factor would be no step.
  const bool isWhole = form == FactorForm::Linear && TermsEqual(factor, Child(equation, 0));
  if (isWhole) form = FactorForm::Solved;
  AppendPathWords(std::array{static_cast<std::int32_t>(place),
                             static_cast<std::int32_t>(solutions.size()),
                             static_cast<std::int32_t>(form)});
  RecordSourceIndex(gComputingStatement, DeclarationOf(BaseName(variable)));
  RecordOpenNames(Child(equation, 0), variable);
  Put(equation, 0, std::move(factor));
  return (isWhole ? SolvedFor(x, std::move(equation)) : std::move(equation)).release();
}

Term NewtonSolveStep(Term part) { return RootByNewton(part, nullptr); }

int TakeGraphSubscript(GraphMacro macro) {
  int& counter = gEngineOptions->subscriptCounter;
  if (counter < 0 || counter + 2 >= kMaxSubscript) counter = 0;
  if (macro == GraphMacro::EquationSolutions)
    counter = UnusedSubscript(VariableNamed("y"), counter + 1, 2) - 1;
  // One inequality uses the counter as it finds it, so no GrabExp may be left standing there.
  const int n = macro == GraphMacro::OneInequality ? counter : counter + 1;
  counter = macro == GraphMacro::InequalitySystem ? n + 2 : n + 1;
  return n;
}

Term GrabLeftSideStep(Term part, int n) {
  return GrabAndRecord(DerivationCode::GrabLeftSide, part, n);
}
Term GrabRightSideStep(Term part, int n) {
  return GrabAndRecord(DerivationCode::GrabRightSide, part, n);
}
Term GrabExpStep(Term part, int n) {
  return GrabAndRecord(DerivationCode::GrabExpression, part, n);
}
Term GrabNextExpStep(Term part, int n) {
  return GrabAndRecord(DerivationCode::GrabNextExpression, part, n);
}

Term ReapplyMacroStep(DerivationCode code, Term part, std::span<const std::int32_t> words,
                      Term shown) {
  using enum DerivationCode;
  switch (code) {
    case Factor: return words.empty() ? nullptr : RefactoredForUnknown(Own(part), words).release();
    case CompleteSquare: return CompleteSquareStep(part);
    case IsolateEachFactor:
      if (Is(part, Kind::Equal)) return RepickFactor(Own(part), words);
      return PickFactorOfSide(Own(part), words.empty() ? 0 : words.front());
    case SolveByNewton: return RootByNewton(part, shown);
    case LimitViaSubstitution: return LimitSubstituteStep(part);
    case LimitViaLHopital: return LHopitalStep(part);
    case GrabLeftSide:
    case GrabRightSide:
    case GrabExpression:
    case GrabNextExpression:
      return Grab(code, Own(part), words.empty() ? ShownSubscript(code, shown) : words.front());
    case FactorPair: return FactorPairStep(part);
    case UnionList: return UnionListStep(part);
    case SortList: return SortListStep(part);
    case TableToList: return TableToListStatement(Own(part));
    default: return nullptr;
  }
}

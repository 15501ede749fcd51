/*
 * Rewrites a term into a simpler equal one by looking up a rule for the kind of its top node.
 * SimplifyTerm makes one pass: the rule from kSimplifyKindTable, which calls back into the
 * simplifier for the children it needs, and then the Simplify rule set. SimplifyUntilStable
 * repeats such passes until the fingerprint stays the same or its budgets run out. Adjoints go
 * through a second table, chosen by the kind of the simplified operand. Rules own what they are
 * given: they take children out, put results back, and may return a quite different node.
 * RationalizeDenominator works beside this and uses the simplifier as a tool.
 */
#include "engine/algebra/simplify.h"

#include <algorithm>
#include <cmath>

#include "engine/algebra/common_factors.h"
#include "engine/algebra/factor.h"
#include "engine/algebra/known_places.h"
#include "engine/algebra/like_terms.h"
#include "engine/algebra/rule_conditions.h"
#include "engine/algebra/simplify_powers.h"
#include "engine/calculus/derivative.h"
#include "engine/calculus/integrate.h"
#include "engine/calculus/variables.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/names/differential.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/rounding.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/memo.h"
#include "engine/terms/options.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

// Ends the loop for terms that keep changing, such as one that two rules turn back and forth.
constexpr int kMaxPasses = 10;
// Passes that leave an integral in the term use this budget first and the other one afterwards, so
// a call makes at most 20 + 10 = 30 passes.
constexpr int kMaxExtraPasses = 20;

OwnedTerm SimplifyLeaf(OwnedTerm leaf) {
  NormalizeNameOrNumeral(leaf);
  return leaf;
}

OwnedTerm SimplifyChildren(OwnedTerm term) {
  ChangeChildren(term, Simplified);
  return term;
}

// The node itself is dropped, so that the rule above it sees the kind of the content and not a
// pair of parentheses.
OwnedTerm SimplifyParentheses(OwnedTerm term) { return Simplified(Take(term, 0)); }

OwnedTerm SimplifyIntegral(OwnedTerm term) { return Own(IntegrateIntegral(term.release())); }

// u v - integral of v d u, as by parts leaves it: the open integral v would get another constant in
// each of its two places, so it is worked out without any.
OwnedTerm WithSharedIntegralWorkedOut(OwnedTerm sum) {
  for (Term summand : Children(sum)) {
    Term outer = WithoutSign(summand);
    if (!Is(outer, Kind::Integral) || !Is(Child(outer, 0), Kind::Product)) continue;
    for (Term v : Children(Child(outer, 0))) {
      // An integral v inside the outer integral counts only if another summand holds it too; one
      // that stands in a single place can be worked out in the usual way.
      const auto sharesIt = [&](Term other) { return other != summand && Occurs(v, other); };
      if (!Is(v, Kind::Integral) || std::ranges::none_of(Children(sum), sharesIt)) continue;
      // The flag is restored on leaving the scope. While it is off, sums met inside v skip this
      // search as well, because SimplifyAnySum asks the same flag.
      const ScopedSet noConstant(gAutoCasing, false);
      // Both places get the same antiderivative in one substitution. The loop must end here, since
      // the summands it walks over belong to the sum that was just replaced.
      return Substituted(sum, v, Simplified(Copy(v)));
    }
  }
  return sum;
}

OwnedTerm SimplifyAnySum(OwnedTerm sum) {
  return SimplifySum(gAutoCasing ? WithSharedIntegralWorkedOut(std::move(sum)) : std::move(sum));
}

// ---- Derivatives written as fractions

bool IsEmptyFractionOperator(Term term) {
  return Is(term, Kind::Derivative) && ChildCount(term) == 2 && IsPlaceholderTerm(Child(term, 1));
}

// a (d?/dx) u v -> a d(u v)/dx, throughout the term
OwnedTerm PullDerivativeOperatorOut(OwnedTerm term) {
  CheckRecursionDepth(term);
  // The last factor is left out of the loop, as an operator there has nothing behind it to take
  // in.
  for (int i = 0; Is(term, Kind::Product) && i < ChildCount(term) - 1; ++i) {
    if (!IsEmptyFractionOperator(Child(term, i))) continue;
    // The operator takes everything behind it, and what stands before it stays a factor in front.
    // Further operators among the taken factors are reached by the recursion below, so one match
    // per product is enough.
    Put(Child(term, i), 1, Simplified(Joined(Kind::Product, TakeChildren(term, i + 1))));
    RemoveChildRange(term, i + 1, ChildCount(term));
    // If the operator was the first factor, it is now the only one, and the product around it
    // goes.
    term = Unwrapped(std::move(term));
    break;
  }
  ChangeChildren(term, PullDerivativeOperatorOut);
  return term;
}

// du/dx -> the derivative of u; what is left undone is written as a fraction again
OwnedTerm SimplifyDerivative(OwnedTerm term) {
  const DerivativeStyle style = StyleOfDerivative(term);
  const bool isFraction = style == DerivativeStyle::DOverDx || style == DerivativeStyle::POverPx;
  // Other notations, and an operator still waiting for its operand, only get their children
  // simplified; nothing is differentiated.
  if (!isFraction || AwaitsOperand(term)) return SimplifyChildren(std::move(term));
  OwnedTerm operand = Take(term, 1);
  // Differentiate gets the operator and the operand separately, so the slot must hold a
  // placeholder meanwhile. The same empty form is what PullDerivativeOperatorOut looks for in the
  // result and fills again.
  SetChild(term, 1, NewPlaceholderTerm());
  return PullDerivativeOperatorOut(Own(Differentiate(term, operand.release())));
}

// ---- Adjoints

OwnedTerm Adjoint(OwnedTerm x) { return Unary(Kind::Adjoint, std::move(x)); }

// (a + b)' -> a' + b', and so for most operators
OwnedTerm AdjointOfChildren(OwnedTerm x) {
  // Each new adjoint is simplified at once, so it moves down level by level until a rule absorbs
  // it or leaves it standing.
  ChangeChildren(x, [](OwnedTerm child) { return Simplified(Adjoint(std::move(child))); });
  return x;
}

// (A B)' -> B' A'    without a summation, which must stay in front
OwnedTerm AdjointOfProduct(OwnedTerm product) {
  if (TermClass(product) != NameClass::Matrix) return AdjointOfChildren(std::move(product));
  if (Contains(product, ContainsSummation)) return Adjoint(std::move(product));
  // Matrix factors do not commute: (A B C)' is C' B' A', so the order is turned round before the
  // adjoints are spread. Products of another class keep their order.
  Terms factors = TakeChildren(product);
  std::ranges::reverse(factors);
  return AdjointOfChildren(NodeOf(Kind::Product, std::move(factors)));
}

// Product(f)' -> Product(f')    f a scalar; the index is no operand
OwnedTerm AdjointOfIteratedProduct(OwnedTerm product) {
  // For factors beyond the scalar classes the order of multiplication would have to be reversed,
  // which an index running upwards cannot express, so the adjoint stays outside.
  if (TermClass(Child(product, 0)) > NameClass::Variable) return Adjoint(std::move(product));
  Put(product, 0, Simplified(Adjoint(Take(product, 0))));
  return product;
}

// Roots and logarithms of negative numbers lie on a branch cut, where f(x)' is not f(x').
bool IsOnBranchCut(Term term) {
  // A part without a finite value counts as real, so an unknown value does not hold back the
  // rules. sqrt(-4) is caught: its operand is real and its value is 2i, whose conjugate -2i is not
  // sqrt(-4).
  const auto isReal = [](Term part) {
    const auto value = FiniteValueOf(part);
    return !value || value->im == 0;
  };
  return TermClass(term) == NameClass::Constant && ChildCount(term) > 0 && !isReal(term) &&
         std::ranges::all_of(Children(term), isReal);
}

// f(x)' -> f(x')    f predefined; Im(x) is real
OwnedTerm AdjointOfApplication(OwnedTerm call) {
  // Nothing is known of how a function of the user's treats conjugation, so the adjoint stays
  // around the call.
  if (Is(Child(call, 0), Predefined::None)) return Adjoint(std::move(call));
  if (Is(Child(call, 0), Predefined::Im)) return call;
  Put(call, 1, Adjoint(Take(call, 1)));
  return call;
}

// i' -> -i; the other predefined names are real
OwnedTerm AdjointOfName(OwnedTerm name) {
  if (Is(name, Predefined::None)) return Adjoint(std::move(name));
  const bool imaginary = IsImaginaryUnit(name);
  return NegatedIf(imaginary, std::move(name));
}

// x'' -> x
OwnedTerm AdjointOfAdjoint(OwnedTerm adjoint) { return Take(adjoint, 0); }

// Kinds not listed keep the adjoint around them. Those listed with Unchanged lose it, as they
// count as their own adjoint.
constexpr auto kAdjointKindTable =
    KindTable<Rule>(Adjoint)
        .with({Kind::Name, Kind::Sum, Kind::Negation, Kind::Quotient, Kind::Power, Kind::SquareRoot,
               Kind::Root, Kind::Range, Kind::CrossProduct, Kind::DotProduct, Kind::Equal,
               Kind::Less, Kind::Greater, Kind::LessOrEqual, Kind::GreaterOrEqual, Kind::Derivative,
               Kind::Integral},
              AdjointOfChildren)
        .with(Kind::IteratedProduct, AdjointOfIteratedProduct)
        .with({Kind::Integer, Kind::Real, Kind::Placeholder, Kind::Factorial, Kind::AbsoluteValue,
               Kind::Summation},
              Unchanged)
        .with(Kind::Product, AdjointOfProduct)
        .with(Kind::Application, AdjointOfApplication)
        .with(Kind::DeclaredName, AdjointOfName)
        .with(Kind::Adjoint, AdjointOfAdjoint);

OwnedTerm SimplifyAdjoint(OwnedTerm term) {
  if (ChildCount(term) == 0 || !Child(term, 0)) return term;
  // The operand is simplified first because both the test for a branch cut and the table go by its
  // final form.
  OwnedTerm operand = Simplified(Take(term, 0));
  const Rule rule = IsOnBranchCut(operand) ? Adjoint : kAdjointKindTable[KindOf(operand)];
  return rule(std::move(operand));
}

// ---- Functions

// Whether the term is 2 n pi, with a whole n.
bool IsWholeTurns(Term term) {
  // The sign is ignored because n may be negative: 4 pi and -2 pi pass, 3 pi does not. Only the
  // plain form of an integer times pi is recognized.
  term = WithoutSign(term);
  return Is(term, Kind::Product) && ChildCount(term) == 2 && Is(Child(term, 0), Kind::Integer) &&
         !IsOdd(IntegerValue(Child(term, 0))) && Is(Child(term, 1), Predefined::Pi);
}

// sin(u + 2 n pi) -> sin(u)    n whole
void DropWholeTurns(Term call) {
  const Predefined function = PredefinedNumberOfTerm(Child(call, 0));
  Term angle = Child(call, 1);
  // The range test relies on the circular functions standing together, from Sin to Cot, in
  // Predefined. An angle that is no sum is left alone.
  if (function < Predefined::Sin || function > Predefined::Cot || !Is(angle, Kind::Sum) ||
      std::ranges::none_of(Children(angle), IsWholeTurns))
    return;
  Terms summands = TakeChildren(angle);
  std::erase_if(summands, IsWholeTurns);
  Put(call, 1, Joined(Kind::Sum, std::move(summands)));
}

OwnedTerm SimplifyFunctionReference(OwnedTerm call) {
  call = SimplifyChildren(std::move(call));
  // For a call such as sin^2(x) the power stands in the place of the function. Once it is written
  // out, the node is no longer known to be a call, so the steps below must not read its children
  // as function and argument.
  if (Is(Child(call, 0), Kind::Power)) {
    WriteOutPowerOfFunction(call);
    return call;
  }
  // The laws come before evaluation: ln(e^1000) becomes 1000 by a law, although e^1000 is too
  // large for a double.
  if (OwnedTerm result = ApplyLogarithmLaws(call)) return result;

  DropWholeTurns(call);
  Fingerprint(call);
  if (IsFreeOfVariables(call)) return RecognizeConstantValue(std::move(call));

  // sin(arcsin(y)) -> y
  const Predefined function = PredefinedNumberOfTerm(Child(call, 0));
  if (function == Predefined::None) return call;
  return Own(CancelInverseFunction(call.release(), function));
}

// ---- Subscripts

// Counted from 0, the end excluded.
struct IndexRange {
  int first;
  int end;
  int size() const { return end - first; }
};

// Subscripts count from 1 and slots from 0: with a dimension of 3, the values 1 to 3 give 0 to 2,
// while 0 and 4 raise.
int SubscriptIndex(Term index, int dimension) {
  const int value = EvaluateToInteger(index);
  if (value < 1) RaiseErrorAtTerm(Message::SubscriptTooLow, index);
  if (value > dimension) RaiseErrorAtTerm(Message::SubscriptTooHigh, index);
  return value - 1;
}

// 2 to 3 gives {1, 3} and a single 2 gives {1, 2}. Both ends are checked against the dimension,
// and a range that runs backwards raises, so the size is at least 1.
IndexRange SubscriptIndexRange(Term index, int dimension) {
  const bool isRange = Is(index, Kind::Range);
  const int first = SubscriptIndex(isRange ? Child(index, 0) : index, dimension);
  const int last = isRange ? SubscriptIndex(Child(index, 1), dimension) : first;
  if (last < first) RaiseErrorAtTerm(Message::BadMatrixSubscript, index);
  return {first, last + 1};
}

// A row and a column; raises unless the subscript is a list of two.
std::pair<Term, Term> IndexPair(Term subscripted) {
  Term list = Child(subscripted, 1);
  if (ChildCount(list) != 2) RaiseErrorAtTerm(Message::BadMatrixSubscript, subscripted);
  return {Child(list, 0), Child(list, 1)};
}

// Moves the chosen elements out of the matrix and leaves gaps there, so the subscripted term is of
// no use afterwards; the caller returns the result directly.
OwnedTerm SelectElements(Term subscripted) {
  Term matrix = Child(subscripted, 0);
  Term index = Child(subscripted, 1);
  const MatrixDims dims = GetMatrixDims(matrix);
  IndexRange rows{0, 1};
  IndexRange columns{0, dims.columns};
  if (Is(index, Kind::Matrix)) {
    const auto [row, column] = IndexPair(subscripted);
    rows = SubscriptIndexRange(row, dims.rows);
    columns = SubscriptIndexRange(column, dims.columns);
  } else if (dims.rows == 1 || dims.columns == 1) {
    // A vector takes one subscript along its length, whether it is a row or a column. The row
    // stays 0, so the slot computed below is the subscript itself.
    columns = SubscriptIndexRange(index, ChildCount(matrix));
  } else {
    // One subscript on a full matrix selects a whole row: A_2 of a 3 by 3 matrix has rows {1, 2}
    // and columns {0, 3}, which are slots 3, 4 and 5.
    rows = SubscriptIndexRange(index, dims.rows);
  }

  OwnedTerm part(NewMatrixTerm(rows.size(), columns.size()));
  int slot = 0;
  for (int row = rows.first; row < rows.end; ++row)
    for (int column = columns.first; column < columns.end; ++column)
      Put(part, slot++, Take(matrix, row * dims.columns + column));
  // A single element is returned bare, not as a matrix of one by one.
  return slot == 1 ? Take(part, 0) : std::move(part);
}

OwnedTerm SimplifySubscript(OwnedTerm term) {
  term = SimplifyChildren(std::move(term));
  Term base = Child(term, 0);
  Term index = Child(term, 1);
  if (Is(base, Kind::Matrix) && IsFreeOfVariables(index)) return SelectElements(term);

  // c_(j,k) -> c or 0    a number counts as that multiple of the identity
  if (IsPlainNumber(base) && Is(index, Kind::Matrix) && IsFreeOfVariables(index)) {
    const auto [row, column] = IndexPair(term);
    return EvaluateToInteger(row) == EvaluateToInteger(column) ? Take(term, 0) : Int(0);
  }
  return term;
}

// ---- Conditionals

constexpr int kNoRow = -1;

// Raises when a condition before it cannot be decided.
int FirstTrueRow(Term cases) {
  for (int row = 0; row < GetMatrixDims(cases).rows; ++row) {
    const EvalScope scope(EvalMode::Constants);
    // Column 1 holds the condition and column 0 the value. Rows are tried in order, and an
    // undecided one must stop the search even if a later one is true, because it might turn out
    // true itself and would then come first.
    EvaluateTerm(MatrixElement(cases, row, 1));
    const double truth = PopReal();
    if (std::isnan(truth)) oRaiseError(Message::ValueNotFinite);
    if (truth != 0) return row;
  }
  return kNoRow;
}

OwnedTerm SimplifyConditional(OwnedTerm term) {
  Term cases = Child(term, 0);
  if (!Is(cases, Kind::Matrix) || GetMatrixDims(cases).columns != 2)
    oRaiseError(Message::BadConditional);
  // Attempt turns the error of an undecided condition into an empty result, which is different
  // from kNoRow, where each condition was decided and none held. The first keeps the conditional,
  // the second gives a placeholder.
  const auto row = Attempt([&] { return FirstTrueRow(cases); });
  if (!row) return SimplifyChildren(std::move(term));
  if (*row == kNoRow) return Own(NewPlaceholderTerm());
  // Only the chosen value is simplified; the other rows are dropped without being worked out.
  return Simplified(Own(DetachFromParent(MatrixElement(cases, *row, 0))));
}

// ---- Evaluate At

// Whether no derivative or integral in the term is taken by something that the variable affects.
bool IsFreeForEvaluateAt(Term term, Term variable) {
  // In d(x^2)/dx at x = 3, putting 3 in first would also replace the x that the derivative is
  // taken by, so such a term has to wait until the derivative is worked out.
  if (Is(term, Kind::Derivative)) return AreIndependent(Child(term, 0), variable);
  if (Is(term, Kind::Integral)) {
    Term bound = FindDifferentialVariable(Child(term, 0));
    return bound && AreIndependent(bound, variable);
  }
  return std::ranges::all_of(Children(term),
                             [&](Term child) { return IsFreeForEvaluateAt(child, variable); });
}

bool AcceptsValues(Term term, Term variable) {
  Term f = Child(term, 0);
  // A value must not contain a name that f binds: the integral of x t dt at x = t would mix the
  // outer t with the variable of integration. Where the variable does not occur in f, nothing is
  // inserted and there is no harm.
  const auto isCaptured = [&](Term equation) {
    return BindsNameOf(f, Child(equation, 1)) && Occurs(variable, f);
  };
  return IsFreeForEvaluateAt(f, variable) && !BindsVariable(f, variable) &&
         std::ranges::none_of(Children(term).subspan(1), isCaptured);
}

// sqrt(x^2) -> x and arcsin(sin(x)) -> x hold only for some x.
bool HasSeveralBranches(Term term) {
  if (Is(term, Kind::Application)) return Is(SkipParentheses(Child(term, 1)), Kind::Application);
  return IsRootKind(term) || (Is(term, Kind::Power) && !IsSignedIntegerTerm(Child(term, 1)));
}

// u + v of c (u + v), with x nowhere else; null for other terms.
Term SumBesideConstants(Term f, Term x) {
  // Descends through factors and signs to the one part that contains x. 2 (x^2 + x)/3 yields x^2 +
  // x, but x (x + 1) has two moving parts and 1/(x + 1) has x below the bar, so both yield null.
  if (Is(f, Kind::Sum)) return f;
  if (!Is(f, Kind::Product) && !Is(f, Kind::Quotient) && !Is(f, Kind::Negation)) return nullptr;
  Term moving = nullptr;
  for (Term part : Children(f)) {
    if (!Occurs(x, part)) continue;
    if (moving || (Is(f, Kind::Quotient) && part == Child(f, 1))) return nullptr;
    moving = part;
  }
  return moving ? SumBesideConstants(moving, x) : nullptr;
}

// f(b) - f(a)
OwnedTerm DifferenceBetween(OwnedTerm f, Term x, Term a, Term b) {
  // c (u + v) -> c (u(b) + v(b) - u(a) - v(a)), where equal summands cancel
  if (Term sum = SumBesideConstants(f, x); sum && sum != f) {
    ReplaceTermInParent(sum, DifferenceBetween(Copy(sum), x, a, b).release());
    return f;
  }
  // x e^-x from 0 to infinity, and x ln(x) from 0 on
  if (OwnedTerm limits = Own(DifferenceAtOpenEnds(f, x, a, b))) return limits;
  const auto at = [&](Term place) { return Own(SubstituteSubterm(CopyTerm(f), x, place)); };
  return at(b) - at(a);
}

OwnedTerm SimplifyEvaluateAt(OwnedTerm term) {
  for (int i = 1; i < ChildCount(term); ++i) Put(term, i, Simplified(Take(term, i)));
  Term variable = EvaluateAtVariable(term);
  if (variable) Put(term, 0, WithDefinitionsOpened(Take(term, 0), variable));
  // sqrt(x^2) at x = -3 is sqrt(9) = 3, but simplified first it would be x and give -3. Where such
  // a form occurs, the values go in before f is simplified, if they may.
  const bool valuesFirst =
      variable && Contains(Child(term, 0), HasSeveralBranches) && AcceptsValues(term, variable);
  if (!valuesFirst) Put(term, 0, Simplified(Take(term, 0)));
  if (!variable) return term;
  // Asked again because simplifying may have removed the obstacle: d(x^2)/dx has become 2 x, which
  // accepts x = 3.
  const bool acceptsValues = valuesFirst || AcceptsValues(term, variable);
  OwnedTerm f = Take(term, 0);

  // f | x=a -> f(a),  f | x=a, x=b -> f(b) - f(a)
  if (acceptsValues) {
    const auto place = [&](int equation) { return Child(Child(term, equation), 1); };
    if (ChildCount(term) == 2) return Own(SubstituteSubterm(f.release(), variable, place(1)));
    return DifferenceBetween(std::move(f), variable, place(1), place(2));
  }

  // (f + g) | x=a -> f | x=a + g | x=a
  const auto evaluated = [&](OwnedTerm part) {
    // With f taken out, the term is a shell that holds only the equations. Each part of f gets its
    // own copy of it.
    return Own(SetChild(CopyTerm(term), 0, part.release()));
  };
  // Evaluation may be split only over sums and signs, since the value of a product at two limits
  // is no product of such differences.
  if (!Is(f, Kind::Sum) && !Is(f, Kind::Negation)) return evaluated(std::move(f));
  ChangeChildren(f, evaluated);
  return f;
}

constexpr auto kSimplifyKindTable =
    KindTable<Rule>(Unchanged)
        .with({Kind::Sum, Kind::Negation}, SimplifyAnySum)
        .with(Kind::Product, SimplifyProduct)
        .with(Kind::Quotient, SimplifyQuotient)
        .with(Kind::Power, SimplifyPower)
        .with({Kind::SquareRoot, Kind::Root}, SimplifyRoot)
        .with(Kind::AbsoluteValue, SimplifyAbsoluteValue)
        .with(Kind::Adjoint, SimplifyAdjoint)
        .with(Kind::Parentheses, SimplifyParentheses)
        .with(Kind::Application, SimplifyFunctionReference)
        .with(Kind::Factorial, SimplifyFactorial)
        .with(Kind::Subscript, SimplifySubscript)
        .with(Kind::Conditional, SimplifyConditional)
        .with(Kind::EvaluateAt, SimplifyEvaluateAt)
        .with(Kind::Integral, SimplifyIntegral)
        .with(Kind::Derivative, SimplifyDerivative)
        .with({Kind::Numeral, Kind::Name}, SimplifyLeaf)
        .with(kRelationKinds, SimplifyChildren)
        .with({Kind::Range, Kind::Matrix, Kind::CrossProduct, Kind::DotProduct, Kind::Summation,
               Kind::IteratedProduct, Kind::Limit},
              SimplifyChildren);

void RunOnePass(OwnedTerm& term) {
  // Built from the term before the rule takes it apart, and kept until the end of the pass.
  const KnownPlaces places(term);
  const Rule rule = kSimplifyKindTable[KindOf(term)];
  term = rule(std::move(term));
  ApplyRules(term, RuleSet::Simplify);
}

// A long sum seen for the first time is taken to change: it would have to be fetched from memory
// twice to learn that it does not.
bool IsLongAndNew(Term term) {
  constexpr int kLongSum = 256;
  return ChildCount(term) > kLongSum && !HasMemo(term);
}

// ---- Rationalize Denominator

// So is i, of -1.
bool IsSquareRoot(Term term) { return Is(term, Kind::SquareRoot) || IsImaginaryUnit(term); }

constexpr KindSet kOfFactors{Kind::Product, Kind::Quotient, Kind::Negation};

// Looks through products, quotients and signs but not into sums: 2 sqrt(3)/5 has such a factor, 2
// (sqrt(3) + 1) does not.
bool HasSquareRootFactor(Term summand) {
  return IsSquareRoot(summand) || (kOfFactors.contains(KindOf(summand)) &&
                                   std::ranges::any_of(Children(summand), HasSquareRootFactor));
}

// a + sqrt(b) -> a - sqrt(b),  sqrt(a) + sqrt(b) -> sqrt(a) - sqrt(b)
OwnedTerm ConjugateOfSum(Term sum) {
  if (std::ranges::none_of(Children(sum), HasSquareRootFactor)) return {};
  OwnedTerm conjugate = Copy(sum);
  // If each summand has a root, the first keeps its sign, as turning all of them would only negate
  // the sum and clear nothing. With three roots one step is not enough: sqrt(2) + sqrt(3) +
  // sqrt(5) times its conjugate is 2 - (8 + 2 sqrt(15)), which has one root left.
  const bool allRoots = std::ranges::all_of(Children(conjugate), HasSquareRootFactor);
  for (int i = allRoots ? 1 : 0; i < ChildCount(conjugate); ++i)
    if (HasSquareRootFactor(Child(conjugate, i))) Put(conjugate, i, -Take(conjugate, i));
  return conjugate;
}

// Null for a denominator without roots.
OwnedTerm UncheckedConjugateOf(Term denominator) {
  // A root, with or without a sign, is its own conjugate here: -sqrt(a) times itself is a, and i
  // times i is -1.
  if (IsSquareRoot(WithoutSign(denominator))) return Copy(denominator);
  if (Is(denominator, Kind::Sum)) return ConjugateOfSum(denominator);
  if (!Is(denominator, Kind::Product)) return {};
  // 2 sqrt(a) -> sqrt(a),  (sqrt(a) + 1) (sqrt(b) - 1) -> (sqrt(a) - 1) (sqrt(b) + 1)
  Terms conjugates;
  // Factors without roots contribute nothing, so the fraction is not extended by more than it
  // needs.
  for (Term factor : Children(denominator))
    if (OwnedTerm conjugate = UncheckedConjugateOf(factor))
      conjugates.push_back(std::move(conjugate));
  // A single sum is multiplied out with the rest, and (sqrt(a) + 1) (sqrt(a) - 1) is a - 1.
  const bool hasRoots = conjugates.size() > 1
                            ? Contains(SimplifiedTwice(Expanded(Copy(denominator))), IsSquareRoot)
                            : !conjugates.empty() && !Is(conjugates.front(), Kind::Sum);
  return hasRoots ? Joined(Kind::Product, std::move(conjugates)) : OwnedTerm();
}

// What clears the denominator of its roots; null for none.
OwnedTerm ConjugateOf(Term denominator) {
  OwnedTerm conjugate = UncheckedConjugateOf(denominator);
  // sqrt(4) - 2 is 0, by which no fraction may be extended.
  const bool vanishes =
      conjugate && (VanishesWithinRounding(conjugate) || ExpandsToZero(conjugate));
  return vanishes ? OwnedTerm() : std::move(conjugate);
}

// 2 x sqrt(x) -> 2 x
OwnedTerm WithoutRoots(OwnedTerm summand) {
  // The result is not equal to the summand. It serves only to find common factors, so
  // InLowestTerms applies it to copies.
  if (IsSquareRoot(summand)) return Int(1);
  if (kOfFactors.contains(KindOf(summand))) ChangeChildren(summand, WithoutRoots);
  return summand;
}

// (2 sqrt(5) + 6)/(-4) -> (-sqrt(5) - 3)/2,  (x sqrt(x) - sqrt(x))/(x - 1) -> sqrt(x)
OwnedTerm InLowestTerms(OwnedTerm quotient) {
  Terms summands = Operands(Kind::Sum, Copy(Child(quotient, 1)));
  // In (2 sqrt(5) + 6)/(-4) the sign is set aside and the summands compared are 4, 2 and 6, with 2
  // in common. Negating both sides and dividing them by 2 gives (-sqrt(5) - 3)/2, with the minus
  // sign gone from the denominator.
  const bool isNegative = Is(summands.front(), Kind::Negation);
  if (isNegative) summands.front() = Take(summands.front(), 0);
  for (OwnedTerm& summand : Operands(Kind::Sum, Copy(Child(quotient, 0))))
    summands.push_back(WithoutRoots(std::move(summand)));
  const OwnedTerm common =
      Unwrapped(ExtractCommonFactors(NodeOf(Kind::Sum, std::move(summands)).release()).common);
  ChangeChildren(quotient, [&](OwnedTerm side) {
    return SimplifiedTwice(Expanded(NegatedIf(isNegative, std::move(side)) / Copy(common)));
  });
  if (IsOneTerm(Child(quotient, 1))) return Take(quotient, 0);
  // Without roots, Simplify has cancelled what there is.
  if (IsNumberTerm(Child(quotient, 1)) || !Contains(Child(quotient, 0), IsSquareRoot))
    return quotient;
  OwnedTerm factored = Copy(quotient);
  ChangeChildren(factored, [](OwnedTerm side) { return Own(FactorTerm(side.release())); });
  factored = Own(FactorThroughout(factored.release()));
  // The factored form is kept only if it has fewer nodes and brings no root back into a
  // denominator; otherwise the multiplied-out one stays.
  const bool isSmaller =
      NodeCount(factored) < NodeCount(quotient) && !Contains(factored, HasRootsBelow);
  return isSmaller ? std::move(factored) : std::move(quotient);
}

}  // namespace

Term SimplifyTerm(Term term) {
  // Ownership is taken before the depth check, so that the term is freed also when that raises.
  OwnedTerm owned(term);
  CheckRecursionDepth(term);
  const MemoSession session;
  if (IsAtomTerm(term) || IsLongAndNew(term)) {
    RunOnePass(owned);
  } else if (const auto before = Fingerprint(term); !IsSettled(before)) {
    RunOnePass(owned);
    // An unchanged fingerprint marks the term as settled, and a later call on an equal term skips
    // the pass. The old fingerprint is kept in a variable because the pass consumes the term it
    // came from.
    if (Fingerprint(owned) == before) NoteSettled(before);
  }
  SetFlag(owned, TermFlag::FreshResult);
  return owned.release();
}

Term SimplifyUntilStable(Term term) {
  if (!gRepeatSimplify) return term;
  OwnedTerm owned(term);
  const MemoSession session;
  // A pass lowers the power in an integral by one or two. Such passes are extra ones.
  const auto isIntegral = [](Term part) { return Is(part, Kind::Integral); };
  int extra = kMaxExtraPasses;
  for (int pass = 0; pass < kMaxPasses;) {
    const auto before = IsLongAndNew(owned) ? 0 : Fingerprint(owned);
    owned = Simplified(std::move(owned));
    if (Fingerprint(owned) == before) break;
    if (extra > 0 && Contains(owned, isIntegral))
      --extra;
    else
      ++pass;
  }
  return owned.release();
}

Term SimplifyForCommand(Term term) {
  return gRepeatSimplify ? SimplifyUntilStable(term) : SimplifyTerm(term);
}

bool HasRootsBelow(Term term) {
  return Is(term, Kind::Quotient) && Contains(Child(term, 1), IsSquareRoot);
}

Term RationalizeDenominator(Term term) {
  OwnedTerm quotient(term);
  if (!Is(term, Kind::Quotient)) return quotient.release();
  OwnedTerm conjugate = ConjugateOf(Child(term, 1));
  if (!conjugate) {  // sqrt(2) + sqrt(2) has one as 2 sqrt(2)
    // As written, the conjugate of sqrt(2) + sqrt(2) is sqrt(2) - sqrt(2), which is 0 and was
    // refused. After simplifying, 2 sqrt(2) has sqrt(2).
    ChangeChildren(term, SimplifiedTwice);
    conjugate = ConjugateOf(Child(term, 1));
  }
  if (!conjugate) {
    quotient = InLowestTerms(std::move(quotient));
    // (sqrt(12) - 2)/4 has become (2 sqrt(3) - 2)/4.
    if (Is(quotient, Kind::Quotient)) quotient = InLowestTerms(std::move(quotient));
    return quotient.release();
  }
  // Both sides get the same factor, which ConjugateOf has tested against 0. 1/(sqrt(3) + 1) is
  // extended by 1 - sqrt(3), and its denominator, multiplied out, is 1 - 3 = -2.
  ChangeChildren(term, [&](OwnedTerm side) { return std::move(side) * Copy(conjugate); });
  return quotient.release();
}

bool ContainsSummation(Term term) {
  // Looks at the term and its direct factors, no deeper. AdjointOfProduct searches further down by
  // passing this function to Contains.
  const auto isSummation = [](Term factor) { return Is(factor, Kind::Summation); };
  return isSummation(term) ||
         (Is(term, Kind::Product) && std::ranges::any_of(Children(term), isSummation));
}

Term EvaluateAtVariable(Term term) {
  const auto equations = Children(term).subspan(1);
  const auto isEquation = [](Term child) { return Is(child, Kind::Equal); };
  if (equations.empty() || !std::ranges::all_of(equations, isEquation))
    oRaiseError(Message::BadEvaluateAt);
  Term variable = Child(equations.front(), 0);
  // With a single equation the first and the last are the same, so the comparison holds by itself.
  return IsVariableTerm(variable) && TermsEqual(variable, Child(equations.back(), 0)) ? variable
                                                                                      : nullptr;
}

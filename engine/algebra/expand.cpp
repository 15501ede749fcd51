/*
 * Expands a term by sending a node to the rule for its kind. ExpandStep counts the step, lets the
 * Expand rule set rewrite the node, then picks a function from kExpandKindTable. Rules reach their
 * operands through Stepped or ExpandedAsChild, which lead back into ExpandStep, so the descent is
 * a mutual recursion. Two shared variables steer it, the mode (all levels or the outermost) and
 * the count of steps; ExpandTerm and MiniExpandTerm set them for one run and simplify the result
 * until stable. Rules own the term they get and return it or its replacement.
 */
#include "engine/algebra/expand.h"

#include <algorithm>

#include "engine/algebra/expand_rules.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/known_places.h"
#include "engine/algebra/matrix_ops.h"
#include "engine/algebra/rule_conditions.h"
#include "engine/algebra/sign_class.h"
#include "engine/calculus/integrate.h"
#include "engine/calculus/integrate_private.h"
#include "engine/calculus/variables.h"
#include "engine/names/dependence.h"
#include "engine/names/differential.h"
#include "engine/names/term_class.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/range.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/memo.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

// One Expand descends into so many nodes; the rest of a large term stays as it is.
constexpr int kMaxExpandSteps = 100;

// When false, ExpandChildren and ExpandedAsChild hand operands back untouched, so a rule works on
// its own node alone.
bool gExpandAllLevels = true;
// Counts nodes visited, siblings as well as levels, so the allowance is for the whole term and not
// for its depth.
int gExpandStepCount = 0;

// Goes down without asking for mode or allowance; callers that must respect them test first or use
// ExpandedAsChild.
OwnedTerm Stepped(OwnedTerm term) { return Own(ExpandStep(term.release())); }

// The allowance is tested once, before the first child. A sum that is reached within the limit
// therefore has all its summands stepped, even if the count passes the limit on the way.
OwnedTerm ExpandChildren(OwnedTerm term) {
  if (gExpandAllLevels && gExpandStepCount <= kMaxExpandSteps) ChangeChildren(term, Stepped);
  return term;
}

// Unlike ExpandChildren, this asks for the allowance anew at each child, so the first operands may
// be expanded and later ones left as they are.
OwnedTerm ExpandOperands(OwnedTerm term) {
  ChangeChildren(term, ExpandedAsChild);
  return term;
}

OwnedTerm ExpandNumeral(OwnedTerm numeral) {
  ResolveNumeralTerm(numeral);
  return numeral;
}

// ---- Matrices

bool IsMatrix(Term term) { return Is(term, Kind::Matrix); }

// The common shape of the matrices in a sum that can be added element by element.
std::optional<MatrixDims> ShapeOfMatrixSum(Term sum) {
  // The first matrix sets the shape that the others must have. Without a matrix there is no shape,
  // and ExpandSum leaves an ordinary sum alone.
  const auto first = std::ranges::find_if(Children(sum), IsMatrix);
  if (first == Children(sum).end()) return std::nullopt;
  const MatrixDims dims = GetMatrixDims(*first);
  const auto fits = [&](Term summand) {
    if (IsMatrix(summand)) return GetMatrixDims(summand) == dims;
    // A scalar c counts as c times the identity matrix, which exists for square shapes only. So (2
    // by 2) + c fits and (2 by 3) + c does not.
    return dims.rows == dims.columns && TermClass(summand) <= NameClass::Variable;
  };
  return std::ranges::all_of(Children(sum), fits) ? std::optional(dims) : std::nullopt;
}

// (A + B + c)_jk -> A_jk + B_jk, with c on the diagonal;  (-A)_jk -> -A_jk
OwnedTerm ExpandSum(OwnedTerm sum) {
  // The children come first, because a summand such as a product of matrices may turn into a
  // matrix only now.
  sum = ExpandChildren(std::move(sum));
  const auto dims = ShapeOfMatrixSum(sum);
  if (!dims) return sum;
  OwnedTerm matrix(NewMatrixTerm(dims->rows, dims->columns));
  for (int slot = 0; slot < ChildCount(matrix); ++slot) {
    // Slots run row by row. With 2 columns, slot 3 is row 3 / 2 = 1 and column 3 % 2 = 1, on the
    // diagonal; slot 1 is row 0, column 1, off it.
    const bool onDiagonal = slot / dims->columns == slot % dims->columns;
    Terms parts;
    // A matrix gives its element away, as each slot is visited once; a scalar is copied, as each
    // place on the diagonal needs one of its own.
    for (Term summand : Children(sum))
      parts.push_back(IsMatrix(summand) ? Take(summand, slot)
                      : onDiagonal      ? Copy(summand)
                                        : Int(0));
    // The kind is taken from the node, so the same loop builds sums for A + B and negations for
    // -A.
    Put(matrix, slot, NodeOf(KindOf(sum), std::move(parts)));
  }
  return matrix;
}

// A 1 by 1 matrix counts as a vector too, so callers that treat square matrices differently must
// test for them first.
bool IsVector(Term matrix) {
  const MatrixDims dims = GetMatrixDims(matrix);
  return dims.rows == 1 || dims.columns == 1;
}

// The common length of two vectors; 0 when an operand is no matrix. Raises when they do not fit.
int LengthOfVectorOperands(Term product, Message misfit) {
  Term a = Child(product, 0);
  Term b = Child(product, 1);
  if (!IsMatrix(a) || !IsMatrix(b)) return 0;
  // Lengths are compared, not shapes: a row of three and a column of three fit together.
  if (!IsVector(a) || !IsVector(b) || ChildCount(a) != ChildCount(b)) oRaiseError(misfit);
  return ChildCount(a);
}

// Copies both elements, since a cross product of length 3 uses each of them twice.
OwnedTerm ElementProduct(Term product, int j, int k) {
  return Copy(Child(Child(product, 0), j)) * Copy(Child(Child(product, 1), k));
}

// a . b -> a1 b1 + a2 b2 + ...
OwnedTerm ExpandDotProduct(OwnedTerm product) {
  product = ExpandOperands(std::move(product));
  const int length = LengthOfVectorOperands(product, Message::BadDotProduct);
  if (length == 0) return product;
  Terms summands;
  // The elements are multiplied as they stand, without conjugation: (i, 0) . (i, 0) starts with i
  // i, which is -1.
  for (int k = 0; k < length; ++k) summands.push_back(ElementProduct(product, k, k));
  return Joined(Kind::Sum, std::move(summands));
}

// a x b -> (a2 b3 - a3 b2, a3 b1 - a1 b3, a1 b2 - a2 b1); in the plane, the last of these
OwnedTerm ExpandCrossProduct(OwnedTerm product) {
  product = ExpandOperands(std::move(product));
  // Indices count from 0, so minor(1, 2) is a2 b3 - a3 b2 in the numbering above. The second
  // component is minor(2, 0) and not minor(0, 2), which would have the wrong sign.
  const auto minor = [&](int j, int k) {
    return (ElementProduct(product, j, k) - ElementProduct(product, k, j)).release();
  };
  const int length = LengthOfVectorOperands(product, Message::BadCrossProduct);
  if (length == 0) return product;
  // The result is a row or a column as the second operand is; the first operand's direction is
  // lost.
  const auto [rows, columns] = GetMatrixDims(Child(product, 1));
  switch (length) {
    case 2: return Own(minor(0, 1));
    case 3: return Own(NewMatrixTerm(rows, columns, {minor(1, 2), minor(2, 0), minor(0, 1)}));
    default: oRaiseError(Message::BadCrossProduct);
  }
}

// (A')_kj -> (A_jk)'
OwnedTerm ExpandAdjoint(OwnedTerm adjoint) {
  adjoint = ExpandOperands(std::move(adjoint));
  Term matrix = Child(adjoint, 0);
  if (!IsMatrix(matrix)) return adjoint;
  const auto [rows, columns] = GetMatrixDims(matrix);
  // The new matrix has `rows` columns, hence the slot k * rows + j. In a 2 by 3 matrix the element
  // in row 0, column 2 moves from slot 2 to slot 2 * 2 + 0 = 4.
  OwnedTerm transposed(NewMatrixTerm(columns, rows));
  for (int j = 0; j < rows; ++j)
    for (int k = 0; k < columns; ++k)
      Put(transposed, k * rows + j, Unary(Kind::Adjoint, Take(matrix, j * columns + k)));
  // Each element now stands under an adjoint of its own, which is expanded in turn; this also
  // reaches elements that are matrices themselves.
  return ExpandOperands(std::move(transposed));
}

// ---- Roots and absolute values

void AppendNestedFactors(Terms& factors, OwnedTerm term, int levels) {
  // Opens products within products, `levels` deep. One that lies deeper goes into the list whole,
  // as a single factor.
  if (levels == 0 || !Is(term, Kind::Product)) return factors.push_back(std::move(term));
  // An operator stays together with what it acts on.
  while (ChildCount(term) > 0 && TermClass(Child(term, 0)) < NameClass::Operator)
    AppendNestedFactors(factors, Own(RemoveChild(term, 0)), levels - 1);
  // The loop stops at the first operator, so a b D f gives the factors a, b and D f.
  if (ChildCount(term) > 0) factors.push_back(Unwrapped(std::move(term)));
}

// root(a b, n) -> root(a, n) root(b, n)
OwnedTerm ExpandRootOverFactors(OwnedTerm root) {
  constexpr int kNestingOpened = 3;
  OwnedTerm q = Take(root, 0);
  // The radicand has been taken out before, so a copy brings along the kind of root and, for an
  // n-th root, its index. That lets one function serve both kinds.
  const auto rootOf = [&](OwnedTerm x) { return Own(SetChild(CopyTerm(root), 0, x.release())); };
  // The sign becomes a factor -1 and so gets a root of its own, like the other factors.
  if (Is(q, Kind::Negation)) q = Int(-1) * Take(q, 0);
  // (a b)^m is first turned into a^m b^m, which can be split below. Stepped does this in
  // MiniExpand too, where ExpandedAsChild would do nothing.
  if (Is(q, Kind::Power) && Is(Child(q, 0), Kind::Product)) q = Stepped(std::move(q));
  if (Is(q, Kind::Power)) return Simplified(rootOf(std::move(q)));

  Terms factors;
  AppendNestedFactors(factors, std::move(q), kNestingOpened);
  for (OwnedTerm& factor : factors) factor = rootOf(std::move(factor));
  return Joined(Kind::Product, std::move(factors));
}

OwnedTerm ExpandRoot(OwnedTerm root) {
  Term radicand = Child(root, 0);
  const bool isPower = Is(radicand, Kind::Power);
  const bool hasFactors = isPower || Is(WithoutSign(radicand), Kind::Product);
  // Roots do not split over arbitrary factors: sqrt((-1) (-1)) is 1, but sqrt(-1) sqrt(-1) is -1.
  // Hence the question to SplitsUnderRoot before the factors are separated.
  if (hasFactors && TermClass(radicand) <= NameClass::Variable && SplitsUnderRoot(radicand))
    return ExpandRootOverFactors(std::move(root));
  return isPower ? Simplified(std::move(root)) : std::move(root);
}

// |a b D f| -> |a| |b| |D f|
OwnedTerm AbsoluteValueOfFactors(OwnedTerm product) {
  Terms factors;
  while (ChildCount(product) > 0 && TermClass(Child(product, 0)) < NameClass::Operator)
    factors.push_back(Abs(Own(RemoveChild(product, 0))));
  // Noted before the rest is added. If no factor came off, the result is the same |D f| again, and
  // expanding it would lead straight back here until the steps run out.
  const bool split = !factors.empty();
  if (ChildCount(product) > 0) factors.push_back(Abs(Unwrapped(std::move(product))));
  OwnedTerm result = Joined(Kind::Product, std::move(factors));
  return split ? ExpandedAsChild(std::move(result)) : std::move(result);
}

// |A| -> the determinant of a square matrix, the length of a vector
OwnedTerm AbsoluteValueOfMatrix(OwnedTerm term) {
  const MatrixDims dims = GetMatrixDims(Child(term, 0));
  // Square comes before vector, so a 1 by 1 matrix gives its determinant and not its length.
  if (dims.rows == dims.columns) return Own(MatrixDeterminant(DetachChild(term, 0)));
  if (IsVector(Child(term, 0))) return Own(VectorLength(DetachChild(term, 0)));
  RaiseErrorAtTerm(Message::MatrixNotSquare, term);
}

OwnedTerm ExpandAbsoluteValue(OwnedTerm term) {
  Term operand = Child(term, 0);
  if (Is(operand, Kind::Product) && SplitsBetweenBars(operand))
    return AbsoluteValueOfFactors(Take(term, 0));

  // |a/b| -> |a|/|b|,  |sqrt(a)| -> sqrt(|a|)
  const bool isQuotient = Is(operand, Kind::Quotient) && SplitsBetweenBars(operand);
  // The bars move to the operands, the outer pair is dropped with the node around it, and what
  // remains is expanded by the rule for its own kind.
  if (isQuotient || Is(operand, Kind::SquareRoot)) {
    ChangeChildren(operand, Abs);
    return ExpandedAsChild(Take(term, 0));
  }
  // |a^n| -> |a|^n    n not imaginary
  if (Is(operand, Kind::Power) && !MayBeNonReal(Child(operand, 1))) {
    // An imaginary exponent would give a wrong value: (-1)^i is e^-pi in its principal value,
    // while |-1|^i is 1.
    Put(operand, 0, Abs(Take(operand, 0)));
    return ExpandedAsChild(Take(term, 0));
  }
  // The rules above have seen the operand as it was before this expansion. One that becomes a
  // product only here keeps its single pair of bars in this step.
  if (gExpandAllLevels) ChangeChildren(term, Stepped);
  return IsMatrix(Child(term, 0)) ? AbsoluteValueOfMatrix(std::move(term)) : std::move(term);
}

// ---- Logarithms

// The summands of log(u), which its laws make before u is multiplied out: of (x + 1)^2/x, the
// factors tell more than x + 2 + 1/x.
Terms PartsOfLogarithm(Term log, OwnedTerm u, bool isExpanded = false) {
  // Takes operand i out of u and passes the flag on, so that parts of an expanded u are not
  // expanded again.
  const auto partsOf = [&](int i) { return PartsOfLogarithm(log, Take(u, i), isExpanded); };
  const auto isScalar = [](Term term) { return TermClass(term) <= NameClass::Variable; };

  // log(u^v) -> v log(u)    u positive, v real
  if (Is(u, Kind::Power) && OpensUnderLogarithm(u)) {
    // The base may fall into several parts, and each gets the exponent: log((a b)^2) gives 2
    // log(a) and 2 log(b).
    Terms parts = partsOf(0);
    for (OwnedTerm& part : parts) part = Copy(Child(u, 1)) * std::move(part);
    return parts;
  }
  // log(root(u, n)) -> log(u)/n    u positive
  if (isScalar(u) && IsRootKind(u) && CountsAsPositive(Child(u, 0))) {
    // A square root has no index child, so its 2 is supplied here.
    const OwnedTerm n = Is(u, Kind::Root) ? Take(u, 1) : Int(2);
    Terms parts = partsOf(0);
    for (OwnedTerm& part : parts) part = std::move(part) / Copy(n);
    return parts;
  }
  // log(a/b) -> log(a) - log(b)    b scalar
  if (Is(u, Kind::Quotient) && isScalar(Child(u, 1)) && SplitsUnderRoot(u)) {
    Terms parts = partsOf(0);
    // Every part of the denominator's logarithm is negated: log(a/(b c)) gives log(a), -log(b) and
    // -log(c).
    for (OwnedTerm& part : partsOf(1)) parts.push_back(-std::move(part));
    return parts;
  }
  // log(a b) -> log(a) + log(b)    a scalar
  if (Is(u, Kind::Product) && ChildCount(u) > 0 && SplitsUnderRoot(u) &&
      std::ranges::all_of(Children(u).first(ChildCount(u) - 1), isScalar)) {
    Terms parts;
    // The last factor need not be scalar, since the test leaves it out; the scalars before it
    // still come off.
    for (int i = 0; i < ChildCount(u); ++i) Append(parts, partsOf(i));
    return parts;
  }
  // No law fitted u as it was written. It is expanded and the laws get a second try; the flag then
  // ends the recursion.
  if (!isExpanded) return PartsOfLogarithm(log, ExpandedAsChild(std::move(u)), true);
  Terms whole;
  whole.push_back(Binary(Kind::Application, Copy(log), std::move(u)));
  return whole;
}

// ---- Functions, integrals and iterated products

bool IsStepFunction(Predefined function) {
  using enum Predefined;
  constexpr Predefined kSteps[] = {Floor, Ceiling, Round, Mod, UnitStep, UnitImpulse};
  return std::ranges::count(kSteps, function) > 0;
}

OwnedTerm ExpandFunctionReference(OwnedTerm call) {
  // In decimals, the argument of floor(1 - 1/10^20) would be 1.
  if (IsStepFunction(PredefinedNumberOfTerm(Child(call, 0))) && IsFreeOfVariables(call))
    return call;
  // Functions other than logarithms merely have their children expanded.
  if (!IsLogarithm(PredefinedNumberOfFunction(Child(call, 0))))
    return ExpandChildren(std::move(call));
  const OwnedTerm log = ExpandedAsChild(Take(call, 0));
  // The argument is passed on unexpanded, as PartsOfLogarithm must see its factors before they are
  // multiplied out.
  return Joined(Kind::Sum, PartsOfLogarithm(log, SimplifiedIfAuto(Take(call, 1))));
}

bool IsIntegral(Term term) { return Is(term, Kind::Integral); }

OwnedTerm ExpandScalarIntegral(OwnedTerm integral) {
  // Once the inner integral is R^4/4, nothing tells any more that R stands still.
  if (Contains(Child(integral, 0), IsIntegral))
    if (OwnedTerm found = Simplified(Copy(integral)); !Contains(found, IsIntegral))
      return ExpandedAsChild(std::move(found));
  // Works on a copy, because the integral may have to be returned as it was.
  OwnedTerm expanded = ExpandChildren(Copy(integral));
  Term x = ChildCount(integral) == 3 ? FindDifferentialVariable(Child(integral, 0)) : nullptr;
  // When the expanded integrand is turned down for this variable, the expanded copy is dropped and
  // the original kept.
  if (x && !MaySimplifyIntegrand(integral, Child(expanded, 0), x)) return integral;
  return Own(IntegrateRationalIntegral(expanded.release()));
}

// The integral of a matrix is the matrix of its elements' integrals.
OwnedTerm ExpandIntegral(OwnedTerm integral) {
  // (f, g) d x -> (f d x, g d x)
  if (TermClass(Child(integral, 0)) == NameClass::Matrix)
    Put(integral, 0, ExpandedAsChild(Take(integral, 0)));
  // Being of class Matrix is not enough: unless expansion has left an actual matrix node, there
  // are no elements to integrate one by one.
  if (!IsMatrix(Child(integral, 0))) return ExpandScalarIntegral(std::move(integral));
  OwnedTerm matrix = ExpandOperands(Take(integral, 0));
  // The integrand was taken out above, so each copy holds the rest of the integral and receives
  // one element. These integrals are not worked out in this step.
  MapChildren(matrix, [&](Term element) { return SetChild(CopyTerm(integral), 0, element); });
  return matrix;
}

// The node is body and iterator in one; ExpandOverIndex skips the body when it reads the bounds. A
// null result leaves the product as written.
OwnedTerm ExpandPiProduct(OwnedTerm term) {
  OwnedTerm written = ExpandOverIndex(Child(term, 0), term);
  return written ? std::move(written) : std::move(term);
}

OwnedTerm WithIndex(Term body, Term index, Term value) {
  return Own(SubstituteSubterm(CopyTerm(body), index, value));
}

OwnedTerm WriteOut(Term body, RangeSpec& range, Kind operation) {
  // Asked before the first copy is made, so a huge range fails at once instead of filling the
  // memory.
  if (range.pointCount() > kMaxChildren) oRaiseError(Message::TooManyTerms);
  Terms operands;
  for (; !range.isDone(); range.next()) {
    oPollUserBreak();
    operands.push_back(WithIndex(body, range.variable, Own(range.valueTerm())));
  }
  return Joined(operation, std::move(operands));
}

// sum of c from a to b -> c (b - a + 1),  product of c from a to b -> c^(b - a + 1)
OwnedTerm RepeatConstantBody(Term body, std::span<const Term> bounds, Kind operation) {
  // A body that depends on the index has no such short form, and the null result leaves the
  // iterator standing.
  if (!IsFreeOf(body, bounds[0])) return {};
  // The sum of c for k from 3 to n has n - 3 + 1 summands, hence c (n - 3 + 1).
  OwnedTerm count(MakeSum3(CopyTerm(bounds[2]), MakeNegation(CopyTerm(bounds[1])), NewOneTerm()));
  return Binary(operation == Kind::Sum ? Kind::Product : Kind::Power, Copy(body), std::move(count));
}

// These errors mean that a bound has no number to count with, which is no reason to fail: the
// iterator just stays. Other errors go on to the caller.
bool LeavesIteratorStanding(Message error) {
  using enum Message;
  constexpr Message kUnusable[] = {ArgumentWithoutMark, NoValue, UndefinedFunction, NotAScalar,
                                   TooAbstract,         NotReal, NumberOutOfRange};
  return std::ranges::find(kUnusable, error) != std::end(kUnusable);
}

// `bounds` is the index, its first and its last value.
OwnedTerm ExpandBetweenBounds(Term body, std::span<const Term> bounds, Kind operation) {
  RangeSpec range;
  Message failure = Message::None;
  try {
    const double lower = EvaluateToFirstIndex(bounds[1]);
    const double upper = EvaluateToLastIndex(bounds[2]);
    // From 3 to 2 there is nothing to run through, so the result is a sum or product without
    // operands.
    if (upper < lower) return Joined(operation, {});
    range.initFromBounds(bounds[0], lower, upper, 1, StepMode::Increment,
                         RangeEnds::ClippedToWhole);
  } catch (const oError& error) {
    if (!LeavesIteratorStanding(error.id)) throw;
    failure = error.id;
  }
  // Stands outside the try block, so an error raised while writing out is not mistaken for an
  // unusable bound.
  if (failure == Message::None) return WriteOut(body, range, operation);
  ClearErrorTerm();
  // A bound without a value, such as n, still allows the rule for a constant body; the other
  // failures do not.
  return failure == Message::NoValue ? RepeatConstantBody(body, bounds, operation) : OwnedTerm();
}

// Kinds not listed stay unchanged. A summation by itself has only its children expanded here,
// since its body is the factor after it; ExpandProduct and MultiplyExpand write it out.
constexpr auto kExpandKindTable =
    KindTable<Rule>(Unchanged)
        .with({Kind::Sum, Kind::Negation}, ExpandSum)
        .with(Kind::Product, ExpandProduct)
        .with(Kind::Quotient, ExpandQuotient)
        .with(Kind::Power, ExpandPower)
        .with({Kind::SquareRoot, Kind::Root}, ExpandRoot)
        .with(Kind::AbsoluteValue, ExpandAbsoluteValue)
        .with(Kind::Application, ExpandFunctionReference)
        .with(Kind::Subscript, ExpandOperands)
        .with(Kind::DotProduct, ExpandDotProduct)
        .with(Kind::CrossProduct, ExpandCrossProduct)
        .with(Kind::Adjoint, ExpandAdjoint)
        .with(Kind::IteratedProduct, ExpandPiProduct)
        .with(Kind::Integral, ExpandIntegral)
        .with(Kind::Numeral, ExpandNumeral)
        .with(kRelationKinds, ExpandChildren)
        .with({Kind::Factorial, Kind::Parentheses, Kind::Range, Kind::List, Kind::Matrix,
               Kind::Conditional, Kind::Derivative, Kind::Summation, Kind::Limit, Kind::EvaluateAt},
              ExpandChildren);

}  // namespace

// Returns the term untouched in MiniExpand's mode or once the allowance is used up, so callers
// must cope with an operand that is not expanded.
OwnedTerm ExpandedAsChild(OwnedTerm term) {
  const bool descends = gExpandAllLevels && gExpandStepCount < kMaxExpandSteps;
  return descends ? Stepped(std::move(term)) : std::move(term);
}

OwnedTerm ExpandOverIndex(Term body, Term iterator) {
  const bool isProduct = Is(iterator, Kind::IteratedProduct);
  const Kind operation = isProduct ? Kind::Product : Kind::Sum;
  // An iterated product has its body as child 0 and its bounds after it; a summation holds bounds
  // alone.
  const auto bounds = Children(iterator).subspan(isProduct ? 1 : 0);
  if (bounds.empty()) RaiseErrorAtTerm(Message::BadRangeSpec, iterator);
  // The lower bound may be written as an equation: from k = 1 the index is k.
  Term index = Is(bounds[0], Kind::Equal) ? Child(bounds[0], 0) : bounds[0];
  // If the body binds the same variable itself, replacing the index would strike that inner
  // variable too.
  if (BindsVariable(body, index)) return {};
  // A name whose definition contains the index must show it before the replacement, or it would
  // not change from one operand to the next.
  const OwnedTerm opened = WithDefinitionsOpened(Copy(body), index);
  // Two bounds mean no repetition: the body is taken once, with the second in place of the index.
  if (bounds.size() == 2) return WithIndex(opened, index, bounds[1]);
  if (bounds.size() == 3) return ExpandBetweenBounds(opened, bounds, operation);
  RangeSpec range;
  range.initFromTerm(bounds[0], 1, StepMode::Increment);
  return WriteOut(opened, range, operation);
}

Term ExpandStep(Term term) {
  // Ownership is taken before anything can raise an error, so the term is released on that way out
  // too.
  OwnedTerm owned(term);
  CheckRecursionDepth(term);
  ++gExpandStepCount;
  if (ChildCount(term) >= 2) ApplyRules(owned, RuleSet::Expand);
  const KnownPlaces places(owned);
  // The kind is read from `owned` and not from `term`, because the rule set may have replaced the
  // node.
  const Rule rule = kExpandKindTable[KindOf(owned)];
  return rule(std::move(owned)).release();
}

Term ExpandTerm(Term term) {
  const MemoSession session;
  // The scoped values are put back at the end, also after an error, so an expansion started within
  // another does not disturb its mode or count.
  const ScopedSet allLevels(gExpandAllLevels, true);
  const ScopedSet steps(gExpandStepCount, 0);
  return SimplifyUntilStable(ExpandStep(term));
}

Term MiniExpandTerm(Term term) {
  const MemoSession session;
  const ScopedSet allLevels(gExpandAllLevels, false);
  const ScopedSet steps(gExpandStepCount);
  // One node is worked on, so simplifying first can decide which rule that node gets.
  return SimplifyUntilStable(ExpandStep(SimplifyUntilStable(term)));
}

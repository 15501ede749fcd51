// n / (f^2 g) = a/f + b/f^2 + c/g, found by comparing coefficients.
#include <algorithm>
#include <cmath>
#include <complex>
#include <map>
#include <numbers>

#include "engine/algebra/formula.h"
#include "engine/algebra/matrix_ops.h"
#include "engine/algebra/polynomial.h"
#include "engine/names/dependence.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/questions.h"

using namespace formula;

namespace {

constexpr int kFactorsWithoutQuestion = 3;
constexpr int kFactorsWhenUnasked = 4;  // where no question may come up
constexpr int kMaxFactors = 50;
constexpr int kMaxUnknowns = 128;
// Up to this many unknowns are solved with terms even if all coefficients are numbers, so no
// floating point comes in.
constexpr int kUnknownsSolvedExactly = 3;
// With names in its coefficients, the work on a system grows as the factorial of its size.
constexpr int kUnknownsAlwaysTried = 6;
constexpr std::size_t kLargestSystem = 800;  // in nodes
constexpr double kMostProducts = 10000;
constexpr int kMaxExpandPasses = 10;
BigExpandAnswer gPartialFractionAnswer = BigExpandAnswer::No;

// The base is borrowed from the denominator, which must outlive the list. The polynomial stays
// empty until ReadPolynomials fills it.
struct DenominatorFactor {
  Term base;
  int multiplicity;
  Polynomial polynomial;
};
using DenominatorFactors = std::vector<DenominatorFactor>;

// x (x + 1)^2 gives x with multiplicity 1 and x + 1 with multiplicity 2. A power whose exponent is
// not an integer numeral stays whole as a base.
DenominatorFactors FactorsOf(Term denominator) {
  DenominatorFactors factors;
  const bool isProduct = Is(denominator, Kind::Product);
  for (Term f : isProduct ? Children(denominator) : std::span<const Term>(&denominator, 1)) {
    const bool raised = Is(f, Kind::Power) && Is(Child(f, 1), Kind::Integer);
    factors.push_back({raised ? Child(f, 0) : f, raised ? IntegerValue(Child(f, 1)) : 1});
  }
  return factors;
}

// One partial fraction, s x^degree / base^power, whose s is sought.
struct Unknown {
  Term base;
  int power;
  int degree;
  Polynomial timesDenominator;  // without the s
};
using Unknowns = std::vector<Unknown>;

Polynomial PowerOfVariable(int degree) {
  Polynomial power;
  power.addTerm(NewOneTerm(), degree);
  return power;
}

// The denominator with `power` of the factors `left out` missing.
Polynomial Cofactor(const DenominatorFactors& factors, const DenominatorFactor& leftOut,
                    int power) {
  Polynomial product = PowerOfVariable(0);
  for (const DenominatorFactor& factor : factors) {
    // The factor left out is recognized by its address, so the caller must pass an element of
    // `factors` itself, not a copy.
    const int count = factor.multiplicity - (&factor == &leftOut ? power : 0);
    for (int i = 0; i < count; ++i) product = product.times(factor.polynomial);
  }
  return product;
}

// A factor of degree d and multiplicity m contributes d m unknowns, so their number equals the
// denominator's degree and the system is square. For x (x + 1)^2 the rows are (x + 1)^2, x (x + 1)
// and x. Factors without the main variable get no unknown but stay in the cofactors.
Unknowns UnknownsOf(const DenominatorFactors& factors) {
  Unknowns unknowns;
  for (const DenominatorFactor& factor : factors) {
    for (int power = 1; factor.polynomial.degree() > 0 && power <= factor.multiplicity; ++power) {
      const Polynomial cofactor = Cofactor(factors, factor, power);
      for (int degree = 0; degree < factor.polynomial.degree(); ++degree)
        unknowns.push_back({factor.base, power, degree, cofactor.times(PowerOfVariable(degree))});
    }
  }
  return unknowns;
}

// Column k stands for x^k, and powers the polynomial lacks are filled with 0. Powers from `size`
// on would be dropped, so the numerator's degree must be checked beforehand.
void PutCoefficients(Term matrix, int row, const Polynomial& polynomial) {
  const int size = GetMatrixDims(matrix).columns;
  for (int k = 0; k < size; ++k)
    Put(matrix, row * size + k,
        k <= polynomial.degree() ? Copy(polynomial.coefficient(k)) : Int(0));
}

// ---- Solving s A = b. An empty answer means that the factors depend on each other.

using Number = std::complex<double>;
using Equations = std::vector<std::vector<Number>>;  // each with its right side last

std::optional<Equations> NumericEquations(Term a, Term b) {
  const int size = ChildCount(b);
  Equations equations(size);
  for (int k = 0; k < size; ++k) {
    for (int u = 0; u <= size; ++u) {
      // Unknown u is a row of the matrix but a column here: equation k gathers the coefficients of
      // x^k. One entry without a finite value ends the whole attempt.
      const auto value = FiniteValueOf(u < size ? MatrixElement(a, u, k) : Child(b, k));
      if (!value) return std::nullopt;
      equations[k].emplace_back(value->re, value->im);
    }
  }
  return equations;
}

// A difference that is all rounding error is zero: that is how a singular system shows.
Number CleanDifference(Number a, Number b) {
  constexpr double kRoundingShare = 1e-11;
  // The share is taken of the entry before the subtraction: 1 - (1 - 1e-12) becomes 0, while with
  // a = 0 a nonzero b survives.
  return std::abs(a - b) <= kRoundingShare * std::abs(a) ? 0 : a - b;
}

std::vector<Number> SolveNumerically(Equations rows) {
  const std::size_t size = rows.size();
  for (std::size_t u = 0; u < size; ++u) {
    oPollUserBreak();
    const auto magnitude = [&](const std::vector<Number>& row) { return std::abs(row[u]); };
    // The largest entry of the column becomes the pivot, which limits rounding errors. If even
    // that is zero, subnormal or not finite, the system counts as singular.
    std::swap(rows[u], *std::ranges::max_element(rows.begin() + u, rows.end(), {}, magnitude));
    if (!std::isnormal(magnitude(rows[u]))) return {};
    // Rows above the pivot are cleared as well as those below, so the matrix ends up diagonal and
    // each unknown needs just one division.
    for (std::size_t k = 0; k < size; ++k) {
      if (k == u) continue;
      const Number share = rows[k][u] / rows[u][u];
      for (std::size_t j = u; j <= size; ++j)
        rows[k][j] = CleanDifference(rows[k][j], share * rows[u][j]);
    }
  }
  std::vector<Number> solution;
  for (std::size_t u = 0; u < size; ++u) solution.push_back(rows[u][size] / rows[u][u]);
  const auto isFinite = [](Number s) { return std::isfinite(std::abs(s)); };
  return std::ranges::all_of(solution, isFinite) ? solution : std::vector<Number>();
}

// Gives each name a value at which no relation between the names holds by chance.
OwnedTerm AtArbitraryPoint(OwnedTerm term, std::map<Term, double>& values) {
  if (Is(term, Kind::DeclaredName) && Is(term, Predefined::None)) {
    // Used only if the name is new to the map; a known name keeps its value and so means the same
    // in both matrices. The first name gets sin(1) + 1.577, about 2.42.
    const double unused = std::sin(values.size() + 1.0) + std::numbers::egamma + 1;
    return Real(values.emplace(DeclarationOf(term), unused).first->second);
  }
  ChangeChildren(term, [&](OwnedTerm child) { return AtArbitraryPoint(std::move(child), values); });
  return term;
}

// A large determinant is beyond what one Expand reduces to 0, so numbers are tried first.
bool IsSingular(Term a, Term b) {
  std::map<Term, double> values;
  auto equations =
      NumericEquations(AtArbitraryPoint(Copy(a), values), AtArbitraryPoint(Copy(b), values));
  return equations ? SolveNumerically(std::move(*equations)).empty()
                   : ExpandsToZero(Own(MatrixDeterminant(CopyTerm(a))));
}

// At most so many products make up the determinant.
double ProductsInDeterminant(Term a) {
  const int size = GetMatrixDims(a).rows;
  double products = 1;
  for (int row = 0; row < size; ++row) {
    const int zeros = std::ranges::count_if(Children(a).subspan(row * size, size), IsZeroTerm);
    // Row r has at most size - r unused columns left, and no more choices than nonzero entries. A
    // full 3 by 3 matrix gives 3 * 2 * 1 = 6; two zeros in its first row make that 1 * 2 * 1 = 2.
    products *= size - std::max(zeros, row);
  }
  return products;
}

Terms SolveSymbolically(OwnedTerm a, OwnedTerm b) {
  const bool isTooLarge =
      ChildCount(b) > kUnknownsAlwaysTried &&
      (NodeCount(a) > kLargestSystem || ProductsInDeterminant(a) > kMostProducts);
  if (isTooLarge || IsSingular(a, b)) return {};
  // The unknowns form a row, so s = b A^-1 and b has to go in front of the inverse. The passes
  // below expand this until a single matrix is left, whose elements are the unknowns.
  OwnedTerm solution(MatrixInverse(a.release()));
  InsertTermChild(solution, 0, b.release());
  for (int pass = 0; pass < kMaxExpandPasses; ++pass) {
    solution = Own(ExpandStep(solution.release()));
    if (Is(solution, Kind::Matrix)) return TakeChildren(solution);
  }
  RaiseErrorAtTerm(Message::CannotExpandFraction, solution);
}

Terms Solve(const Unknowns& unknowns, const Polynomial& numerator) {
  const int size = static_cast<int>(unknowns.size());
  OwnedTerm a(NewMatrixTerm(size, size));
  OwnedTerm b(NewMatrixTerm(1, size));
  // For 1/(x (x + 1)) the rows are (1, 1) and (0, 1), and b is (1, 0). Comparing x^0 gives s0 = 1,
  // comparing x^1 gives s0 + s1 = 0, hence 1/x - 1/(x + 1).
  for (int u = 0; u < size; ++u) PutCoefficients(a, u, unknowns[u].timesDenominator);
  PutCoefficients(b, 0, numerator);
  const bool numeric =
      size > kUnknownsSolvedExactly && IsFreeOfVariables(a) && IsFreeOfVariables(b);
  auto equations = numeric ? NumericEquations(a, b) : std::nullopt;
  if (!equations) return SolveSymbolically(std::move(a), std::move(b));
  Terms solution;
  for (const Number s : SolveNumerically(std::move(*equations)))
    solution.push_back(ExactOrDecimal({s.real(), s.imag()}));
  return solution;
}

bool UserDeclines(Term numerator, Term denominator) {
  if (!gMayAsk) return ChildCount(denominator) > kFactorsWhenUnasked;
  if (ChildCount(denominator) <= kFactorsWithoutQuestion) return false;
  const OwnedTerm shown = Simplified(Copy(numerator) / Copy(denominator));
  return AskBigExpand(shown, gPartialFractionAnswer, false) == BigExpandAnswer::No;
}

// The degree of the whole denominator; 0 when it is zero or beyond reach.
int ReadPolynomials(DenominatorFactors& factors) {
  int total = 0;
  for (DenominatorFactor& factor : factors) {
    factor.polynomial = Polynomial::of(CopyTerm(factor.base));
    // A leading coefficient that cancels to zero would overstate the degree and with it the number
    // of unknowns.
    factor.polynomial.trim();
    if (factor.polynomial.empty() || factor.multiplicity > kMaxUnknowns) return 0;
    total += factor.polynomial.degree() * factor.multiplicity;
  }
  return total <= kMaxUnknowns ? total : 0;
}

}  // namespace

// Returns a sum that the caller owns, or nullptr when the fraction is not split. Both arguments
// remain the caller's.
Term PartialFractions(Term numerator, Term denominator) {
  if (UserDeclines(numerator, denominator)) return nullptr;
  DenominatorFactors factors = FactorsOf(denominator);
  if (factors.size() > kMaxFactors) RaiseErrorAtTerm(Message::DenominatorTooLarge, denominator);
  if (std::max(TermClass(numerator), TermClass(denominator)) > NameClass::Variable) return nullptr;

  const MainVariableScope scope;
  // The numerator is searched first, then the bases in turn until one yields a variable. All
  // factors must be read in that same variable, so this comes before ReadPolynomials.
  if (!FindMainVariable(numerator) &&
      std::ranges::none_of(factors, FindMainVariable, &DenominatorFactor::base))
    return nullptr;
  const int degree = ReadPolynomials(factors);
  const Polynomial top = Polynomial::of(CopyTerm(numerator));
  // A degree of 0 also reports a failed reading. A numerator of equal or higher degree would leave
  // a polynomial part, which the unknowns cannot express.
  if (degree <= 1 || top.degree() >= degree) return nullptr;

  const auto isRootOfName = [](Term part) { return IsRootKind(part) && !FiniteValueOf(part); };
  if (degree > kUnknownsAlwaysTried && Contains(denominator, isRootOfName)) return nullptr;

  const Unknowns unknowns = UnknownsOf(factors);
  Terms fractions = Solve(unknowns, top);
  if (fractions.empty()) return nullptr;
  for (std::size_t u = 0; u < fractions.size(); ++u) {
    const Unknown& unknown = unknowns[u];
    OwnedTerm s = std::move(fractions[u]);
    // Solutions come in the order of the unknowns. Over x^2 + 1 they are s0 and s1, giving s0/(x^2
    // + 1) and s1 x/(x^2 + 1).
    if (unknown.degree > 0) s = Pow(Copy(MainVariable()), unknown.degree) * std::move(s);
    fractions[u] = std::move(s) / Pow(Copy(unknown.base), unknown.power);
  }
  return NodeOf(Kind::Sum, std::move(fractions)).release();
}

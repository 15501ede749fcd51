/*
 * Turns a term into a list of coefficients in one main variable, calculates with such lists and
 * writes them back as terms. The main variable is state shared by the whole file: Polynomial::of
 * chooses one only if none is set, so polynomials can be combined only while the same variable
 * stays in place. Reading flattens the term into summands, takes a power out of each and adds up
 * what is left, degree by degree. The arithmetic builds its results through addTerm, which
 * simplifies each sum; a leading coefficient can still be a hidden zero until trim has run.
 */
#include "engine/algebra/polynomial.h"

#include <algorithm>
#include <cmath>

#include "engine/algebra/collect.h"
#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"

using namespace formula;

namespace {

Term gMainVariable = nullptr;

// From this exponent on, a power of the main variable counts as a coefficient.
constexpr int kDegreeLimit = 1000;
// A leading real this small, relative to what was added, is the noise of a cancellation.
constexpr double kCancellationNoise = 1e-14;

bool IsOperatorOrFunction(Term term) { return TermClass(term) > NameClass::Matrix; }

// How many factors stand before the first operator or function.
int PlainFactorCount(Term product) {
  const auto factors = Children(product);
  return std::ranges::find_if(factors, IsOperatorOrFunction) - factors.begin();
}

// x^3 gives x, while a power with a constant base is taken whole, as 2^x. A variable raised to
// another variable gives nothing.
Term AsCandidate(Term term) {
  term = WithoutSign(term);
  if (Is(term, Kind::Power)) {
    NormalizeNameOrNumeral(Child(term, 1));
    if (Is(Child(term, 1), Kind::Integer)) return AsCandidate(Child(term, 0));
    const bool isExponential = IsFreeOfVariables(Child(term, 0)) && !IsFreeOfVariables(term);
    return isExponential && TermClass(term) <= NameClass::Variable ? term : nullptr;
  }
  const bool refused = TermClass(term) > NameClass::Variable || IsNumberTerm(term) ||
                       IsPlaceholderTerm(term) || !Is(term, Predefined::None);
  return refused ? nullptr : term;
}

Term CandidateInSummand(Term summand) {
  summand = WithoutSign(summand);
  if (Is(summand, Kind::Quotient)) return CandidateInSummand(Child(summand, 0));
  if (!Is(summand, Kind::Product)) return AsCandidate(summand);
  // Searched backwards, because the order of factors puts constants before variables: a x gives x.
  // Factors from the first operator on are left out.
  for (int i = PlainFactorCount(summand) - 1; i >= 0; --i)
    if (Term found = CandidateInSummand(Child(summand, i))) return found;
  return nullptr;
}

// A bracket that is added is only more summands, here and below: (x + 1) + (x + 2)
Term CandidateInSum(Term sum) {
  sum = WithoutSign(sum);
  if (!Is(sum, Kind::Sum)) return CandidateInSummand(sum);
  for (Term summand : Children(sum))
    if (Term found = CandidateInSum(summand)) return found;
  return nullptr;
}

// a - (b + c) -> a, -b, -c
void AppendSummands(Terms& summands, OwnedTerm term, bool isNegated = false) {
  // Each negation flips the sign that is handed down, so -(b - c) ends up as -b and c.
  if (Is(term, Kind::Negation)) return AppendSummands(summands, Take(term, 0), !isNegated);
  if (!Is(term, Kind::Sum)) return summands.push_back(NegatedIf(isNegated, std::move(term)));
  for (OwnedTerm& part : TakeChildren(term)) AppendSummands(summands, std::move(part), isNegated);
}

// The n of x^n, or 1 for x itself; nothing for any other term.
std::optional<int> ExponentOfMainVariable(Term term) {
  // The whole variable is compared: if it is 2^x, then 2^x has the exponent 1 and (2^x)^3 has 3.
  const bool raised = Is(term, Kind::Power) && IsIntegerTerm(Child(term, 1));
  if (!gMainVariable || !TermsEqual(raised ? Child(term, 0) : term, gMainVariable))
    return std::nullopt;
  return raised ? TermToInteger(Child(term, 1)) : 1;
}

// Ordered, so that a product is the greatest of its factors.
enum class MonomialKind { Coefficient, WithVariable, None };

MonomialKind ClassifyMonomial(Term term) {
  if (IsFreeOf(term, gMainVariable)) return MonomialKind::Coefficient;
  // Must come before the next test, which judges a quotient by its numerator alone. With x as the
  // variable, a x^2 / 3 is WithVariable, but 1/x is None.
  if (Is(term, Kind::Quotient) && !IsFreeOf(Child(term, 1), gMainVariable))
    return MonomialKind::None;
  if (Is(term, Kind::Quotient) || Is(term, Kind::Negation)) return ClassifyMonomial(Child(term, 0));
  if (!Is(term, Kind::Product)) {
    const bool isPower = ExponentOfMainVariable(term) && IsVariableTerm(gMainVariable);
    return isPower ? MonomialKind::WithVariable : MonomialKind::None;
  }
  MonomialKind kind = MonomialKind::Coefficient;
  for (Term factor : Children(term)) kind = std::max(kind, ClassifyMonomial(factor));
  return kind;
}

// Takes one power of the main variable out of the term, which becomes its coefficient.
int MonomialDegree(OwnedTerm& term) {
  CheckRecursionDepth(term);
  if (const auto degree = ExponentOfMainVariable(term); degree && *degree < kDegreeLimit) {
    term = Int(1);
    return *degree;
  }
  const bool isWrapper = Is(term, Kind::Negation) || Is(term, Kind::Quotient);
  const int searched = Is(term, Kind::Product) ? PlainFactorCount(term) : isWrapper ? 1 : 0;
  int degree = 0;
  // Stops at the first power found: 3 x^2 a gives 2 and leaves 3 * 1 * a. A power such as x^1000
  // does not match and stays in the coefficient.
  for (int i = 0; i < searched && degree == 0; ++i) {
    OwnedTerm part = Take(term, i);
    degree = MonomialDegree(part);
    Put(term, i, std::move(part));
  }
  return degree;
}

// Without a main variable 1 takes its place, so c * 1^k still has the value c.
OwnedTerm CopyOfMainVariable() { return gMainVariable ? Copy(gMainVariable) : Int(1); }

// c x^k, the power standing before any operator in c
OwnedTerm Monomial(OwnedTerm coefficient, OwnedTerm variable, int degree) {
  if (degree == 0) return coefficient;
  OwnedTerm product = NodeOf(Kind::Product, Operands(Kind::Product, std::move(coefficient)));
  InsertTermChild(product, PlainFactorCount(product), Pow(std::move(variable), degree).release());
  return product;
}

OwnedTerm Descending(Terms monomials) {
  std::ranges::reverse(monomials);
  return Joined(Kind::Sum, std::move(monomials));
}

// Whether a name of that class stands in both.
bool ShareName(Term a, Term b, NameClass ofClass) {
  if (FindVarRecord(a)) return TermClass(a) == ofClass && Occurs(a, b);
  return std::ranges::any_of(Children(a), [&](Term part) { return ShareName(part, b, ofClass); });
}

double MagnitudeOfNumber(Term term) {
  return IsPlainNumber(term) ? std::abs(TermToDouble(term)) : 0;
}

}  // namespace

MainVariableScope::MainVariableScope() : saved_(std::exchange(gMainVariable, nullptr)) {}
// Frees the variable chosen inside the scope and restores the one found at its start, so scopes
// must end in the reverse order of their creation.
MainVariableScope::~MainVariableScope() { FreeTerm(std::exchange(gMainVariable, saved_)); }

Term MainVariable() { return gMainVariable; }
void ClearMainVariable() { FreeTerm(std::exchange(gMainVariable, nullptr)); }

bool FindMainVariable(Term term) {
  // The old variable is freed before the search, so the term must not be MainVariable() itself.
  // The old choice is lost even if nothing new is found.
  ClearMainVariable();
  gMainVariable = CopyTerm(CandidateInSum(term));
  return gMainVariable != nullptr;
}

bool IsMonomialInMainVariable(Term term) { return ClassifyMonomial(term) != MonomialKind::None; }

bool IsPolynomialInMainVariable(Term term) {
  // A sum passes even if no summand has the variable, a single term only if it has: a + 5 is
  // accepted, 5 is not.
  if (Is(term, Kind::Sum)) return std::ranges::all_of(Children(term), IsMonomialInMainVariable);
  return ClassifyMonomial(term) == MonomialKind::WithVariable;
}

Polynomial Polynomial::of(Term term) {
  OwnedTerm owned(term);
  if (!gMainVariable) FindMainVariable(term);
  Terms summands;
  AppendSummands(summands, std::move(owned));
  // 3 x^2 + a x^2 + 5 is gathered as 5 for x^0, nothing for x^1, and 3 and a for x^2. One slot
  // exists from the start, so even a zero term yields a coefficient.
  std::vector<Terms> summandsByDegree(1);
  for (OwnedTerm& summand : summands) {
    const std::size_t degree = MonomialDegree(summand);
    if (degree >= summandsByDegree.size()) summandsByDegree.resize(degree + 1);
    summandsByDegree[degree].push_back(std::move(summand));
  }
  Polynomial polynomial;
  for (Terms& summands : summandsByDegree)
    polynomial.coefficients_.push_back(SimplifiedTwice(Joined(Kind::Sum, std::move(summands))));
  return polynomial;
}

Polynomial Polynomial::copy() const {
  Polynomial twin;
  for (Term c : coefficients_) twin.coefficients_.push_back(Copy(c));
  return twin;
}

void Polynomial::addTerm(Term coefficient, int power) {
  OwnedTerm added(coefficient);
  while (degree() < power) coefficients_.push_back(Int(0));
  // The list has already been lengthened here, so adding 0 at a high power still raises the
  // degree.
  if (IsZeroTerm(added)) return;
  OwnedTerm& sum = coefficients_[power];
  sum = SimplifiedTwice(IsZeroTerm(sum) ? std::move(added) : std::move(sum) + std::move(added));
}

void Polynomial::add(const Polynomial& other) {
  double noise = 0;
  for (int k = 0; k <= other.degree(); ++k) {
    // The bound grows with the numbers added: 2 and 3 give 5e-14, and a leading real up to that
    // size is dropped below. Coefficients that are not plain numbers add nothing to it.
    noise += kCancellationNoise * MagnitudeOfNumber(other.coefficient(k));
    addTerm(CopyTerm(other.coefficient(k)), k);
  }
  const auto isNegligible = [&](Term c) {
    return IsZeroTerm(c) || (IsSignedRealTerm(c) && MagnitudeOfNumber(c) <= noise);
  };
  while (!empty() && isNegligible(leadingCoefficient())) dropLeadingTerm();
}

void Polynomial::negate() {
  for (OwnedTerm& c : coefficients_) c = Simplified(-std::move(c));
}

// Tests by expanding, so (a + 1)^2 - a^2 - 2 a - 1 counts as zero too. Until this has run,
// degree() may be too high; a zero polynomial ends up empty.
void Polynomial::trim() {
  while (!empty() && ExpandsToZero(leadingCoefficient())) dropLeadingTerm();
}

Polynomial Polynomial::times(const Polynomial& other) const {
  Polynomial product;
  for (int i = 0; i <= degree(); ++i) {
    if (IsZeroTerm(coefficient(i))) continue;
    for (int j = 0; j <= other.degree(); ++j)
      if (!IsZeroTerm(other.coefficient(j)))
        product.addTerm((Copy(coefficient(i)) * Copy(other.coefficient(j))).release(), i + j);
  }
  return product;
}

// 5 + 3 x + 2 x^2 gives 3 + 4 x, and a constant gives the empty polynomial.
Polynomial Polynomial::derivative() const {
  Polynomial slope;
  for (int k = 1; k <= degree(); ++k)
    slope.addTerm((Int(k) * Copy(coefficient(k))).release(), k - 1);
  return slope;
}

Polynomial Polynomial::monic() const {
  // (2 a + 6)/(a + 3) -> 2, which Simplify does not see
  const auto divided = [&](Term c) {
    OwnedTerm quotient = Copy(c) / Copy(leadingCoefficient());
    if (!Is(leadingCoefficient(), Kind::Sum) || !Is(c, Kind::Sum)) return quotient;
    OwnedTerm whole = SimplifiedTwice(Own(CollectStep(CopyTerm(c))) / Copy(leadingCoefficient()));
    // The collected form is kept only if it has fewer nodes than the coefficient had; otherwise
    // the plain quotient stands.
    return NodeCount(whole) < NodeCount(c) ? std::move(whole) : std::move(quotient);
  };
  Polynomial scaled;
  // The leading 1 is set rather than computed, so no division can leave it unsimplified. The
  // polynomial must not be empty, and its leading coefficient must not be zero.
  scaled.addTerm(NewOneTerm(), degree());
  for (int k = 0; k < degree(); ++k) scaled.addTerm(divided(coefficient(k)).release(), k);
  return scaled;
}

Term Polynomial::coefficientList() const {
  Terms entries;
  // Zero coefficients and x^0 are kept and nothing is simplified: PolynomialFromCoefficients takes
  // the power from an entry's position and expects a product with a power in each.
  for (int k = 0; k <= degree(); ++k)
    entries.push_back(Copy(coefficient(k)) * Pow(CopyOfMainVariable(), Int(k)));
  return NodeOf(Kind::Sum, std::move(entries)).release();
}

Term Polynomial::descendingSum() const {
  Terms monomials;
  for (int k = 0; k <= degree(); ++k)
    if (!IsZeroTerm(coefficient(k)))
      monomials.push_back(Monomial(Copy(coefficient(k)), CopyOfMainVariable(), k));
  return Descending(std::move(monomials)).release();
}

bool HasConstantCoefficients(const Polynomial& polynomial) {
  Term x = MainVariable();
  // Without a main variable the loop does not run and the answer is true. With x as the variable,
  // a coefficient such as sin(x) makes it false.
  for (int k = 0; x && k <= polynomial.degree(); ++k)
    if (ShareName(x, polynomial.coefficient(k), TermClass(x))) return false;
  return true;
}

PolynomialDivision PolynomialDivide(const Polynomial& numerator, const Polynomial& denominator) {
  PolynomialDivision result{.remainder = numerator.copy()};
  Polynomial& rest = result.remainder;
  Polynomial divisor = denominator.copy();
  divisor.trim();
  // Dividing by zero leaves the quotient empty and the whole numerator as the remainder.
  if (divisor.empty()) return result;

  // The leading terms cancel by construction, so only the divisor's lower terms are subtracted.
  const int divisorDegree = divisor.degree();
  const OwnedTerm leading = Copy(divisor.leadingCoefficient());
  divisor.dropLeadingTerm();
  divisor.negate();
  // Each round removes the leading term, so the degree falls and the loop ends. For x^2 + 3 x + 5
  // by x + 1 the first step is x and leaves 2 x + 5, the second is 2 and leaves 3: quotient x + 2,
  // remainder 3.
  for (rest.trim(); rest.degree() >= divisorDegree; rest.trim()) {
    oPollUserBreak();
    const int shift = rest.degree() - divisorDegree;
    Polynomial step;
    step.addTerm((Copy(rest.leadingCoefficient()) / Copy(leading)).release(), shift);
    result.quotient.addTerm(CopyTerm(step.leadingCoefficient()), shift);
    rest.dropLeadingTerm();
    rest.add(step.times(divisor));
  }
  return result;
}

Term PolynomialCoefficients(Term term) { return Polynomial::of(term).coefficientList(); }

Term PolynomialFromCoefficients(Term list) {
  const OwnedTerm owned(list);
  Terms monomials;
  for (int k = 0; k < ChildCount(list); ++k) {
    Term entry = Child(list, k);
    // Coefficient and variable are moved out of the list, whose remains are freed on return. The
    // exponent written in the entry is not read; k replaces it.
    monomials.push_back(Monomial(Take(entry, 0), Take(Child(entry, 1), 0), k));
  }
  return Descending(std::move(monomials)).release();
}

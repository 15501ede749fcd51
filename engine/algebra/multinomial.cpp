// (a + b + ...)^n = the sum of n!/(j! k! ...) a^j b^k ... over all j + k + ... = n
#include <algorithm>
#include <cmath>

#include "engine/algebra/expand_rules.h"
#include "engine/algebra/like_terms.h"
#include "engine/names/term_class.h"
#include "engine/terms/match.h"

using namespace formula;

namespace {

// Keeps the exponents of the result far inside an integer.
constexpr int kMaxDegree = 1000;

// A number times a whole power of each name.
struct Monomial {
  Coefficient number{Fraction{1, 1}};
  std::vector<std::pair<int, int>> powers;  // the name's position, its exponent
};

class Multinomial {
 public:
  // False when a summand is no monomial.
  bool read(Term sum) {
    return std::ranges::all_of(
        Children(sum), [&](Term summand) { return readFactor(summand, summands_.emplace_back()); });
  }

  // Before like terms are collected.
  double termCount(int n) const {
    double count = 1;
    for (int k = 1; k <= n; ++k) count = count * (summands_.size() - 1 + k) / k;
    return count;
  }

  // Null when a coefficient leaves the range of the reals.
  OwnedTerm raise(int n) {
    exponents_.assign(names_.size(), 0);
    if (!distribute(0, n, Coefficient(Fraction{1, 1}))) return {};
    return Joined(Kind::Sum, std::move(result_));
  }

 private:
  bool readFactor(Term term, Monomial& monomial) {
    if (Is(term, Kind::Negation))
      return monomial.number.multiply(Coefficient(Fraction{-1, 1})) &&
             readFactor(Child(term, 0), monomial);
    if (Is(term, Kind::Product))
      return std::ranges::all_of(Children(term), [&](Term f) { return readFactor(f, monomial); });
    if (const auto fraction = AsFraction(term))
      return monomial.number.multiply(Coefficient(*fraction));
    if (Is(term, Kind::Real)) return monomial.number.multiply(Coefficient(RealValue(term)));

    const bool raised = Is(term, Kind::Power) && Is(Child(term, 1), Kind::Integer);
    const int exponent = raised ? IntegerValue(Child(term, 1)) : 1;
    Term name = raised ? Child(term, 0) : term;
    if (!Is(name, Kind::DeclaredName) || !Is(name, Predefined::None) || exponent > kMaxDegree ||
        TermClass(name) > NameClass::Variable)
      return false;
    monomial.powers.emplace_back(positionOf(name), exponent);
    return true;
  }

  int positionOf(Term name) {
    const auto known = std::ranges::find_if(names_, [&](Term n) { return TermsEqual(n, name); });
    if (known != names_.end()) return known - names_.begin();
    names_.push_back(name);
    return names_.size() - 1;
  }

  // Shares out the remaining n factors among the summands from `first` on.
  bool distribute(std::size_t first, int n, const Coefficient& number) {
    if (n == 0) emit(number);
    for (std::size_t i = first; n > 0 && i < summands_.size(); ++i)
      if (!takeSummand(i, n, number)) return false;
    return true;
  }

  // The cases in which this is the next summand to be taken: k times, in (n over k) ways.
  bool takeSummand(std::size_t index, int n, Coefficient number) {
    const Monomial& summand = summands_[index];
    double ways = 1;
    for (int k = 1; k <= n; ++k) {
      ways = std::round(ways * (n - k + 1) / k);
      addExponents(summand, 1);
      if (!number.multiply(summand.number)) return false;
      Coefficient counted = number;
      if (!counted.multiply(wholeNumber(ways)) || !distribute(index + 1, n - k, counted))
        return false;
    }
    addExponents(summand, -n);
    return true;
  }

  static Coefficient wholeNumber(double n) {
    return n < INT32_MAX ? Coefficient(Fraction{static_cast<std::int32_t>(n), 1}) : Coefficient(n);
  }

  void addExponents(const Monomial& summand, int times) {
    for (const auto& [name, exponent] : summand.powers) exponents_[name] += times * exponent;
  }

  void emit(const Coefficient& number) {
    oPollUserBreak();
    Terms factors;
    factors.reserve(names_.size() + 1);
    OwnedTerm signedNumber = number.term();
    const bool negative = Is(signedNumber, Kind::Negation);
    if (!IsOneTerm(WithoutSign(signedNumber)))
      factors.push_back(negative ? Take(signedNumber, 0) : std::move(signedNumber));
    for (std::size_t i = 0; i < names_.size(); ++i)
      if (exponents_[i] > 0) factors.push_back(Pow(Copy(names_[i]), exponents_[i]));
    result_.push_back(NegatedIf(negative, Joined(Kind::Product, std::move(factors))));
  }

  std::vector<Term> names_;
  std::vector<Monomial> summands_;
  std::vector<int> exponents_;  // of the term being put together
  Terms result_;
};

}  // namespace

OwnedTerm MultinomialExpansion(Term sum, int n) {
  Multinomial multinomial;
  // With too many terms to hold, multiplying step by step may still collect them in time.
  if (!multinomial.read(sum) || multinomial.termCount(n) > kMaxChildren) return {};
  return multinomial.raise(n);
}

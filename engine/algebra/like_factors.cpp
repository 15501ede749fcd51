// Simplify's rules for products and quotients: flatten, sort, merge like factors, rebuild.
#include <algorithm>
#include <cmath>

#include "engine/algebra/like_terms.h"
#include "engine/algebra/rule_conditions.h"
#include "engine/calculus/derivative.h"
#include "engine/calculus/singular_points.h"
#include "engine/names/binding.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/memo.h"
#include "portable/runtime/floats.h"

using namespace formula;

namespace {

// ---- Two neighbouring factors

// Of a power or root.
OwnedTerm OuterExponent(Term term) {
  // Expects a power or a root, because whatever is neither Power nor Root is answered with 1/2.
  // Root(x, 3) gives 1/3.
  return Is(term, Kind::Power)  ? Copy(Child(term, 1))
         : Is(term, Kind::Root) ? Simplified(Int(1) / Copy(Child(term, 1)))
                                : Rational({1, 2});
}

// What is left of a factor when the powers and roots are taken off that hide no sign.
Term InnermostBase(const CollectEntry& entry) {
  // Here e is the exponent gathered so far, and it becomes empty once a layer has a symbolic
  // exponent. For sqrt(x) with weight 3 one step gives e = 3/2 and base x, provided
  // HidesSignOfDifference does not object. A power comes off only if its base counts as positive,
  // since sqrt(x^2) is not x for negative x. The answer points into entry.term and is valid only
  // while the entry holds that term.
  Term base = entry.term;
  std::optional<Fraction> e = entry.weight;
  while (IsPowerOrRoot(base) && (IsRootKind(base) || CountsAsPositive(Child(base, 0))) &&
         !HidesSignOfDifference(base, e)) {
    const auto own = AsFraction(OuterExponent(base));
    e = e && own ? MultiplyFractions(*e, *own) : std::nullopt;
    base = Child(base, 0);
  }
  return base;
}

// The exponent that the entry gives to its innermost base.
OwnedTerm WholeExponent(const CollectEntry& entry, Term base) {
  // The base must come from InnermostBase of the same entry, for the walk stops at that very node
  // and not at an equal one. For sqrt(x) with weight 3 the result is the product of 1/2 and 3, not
  // yet simplified. A bare factor of weight 1 collects nothing, and Joined makes 1 of that.
  Terms factors;
  for (Term layer = entry.term; layer != base; layer = Child(layer, 0))
    factors.push_back(OuterExponent(layer));
  if (entry.weight != Fraction{1, 1}) factors.push_back(Rational(entry.weight));
  return Joined(Kind::Product, std::move(factors));
}

// Walks down both towers of powers and roots in step. Every layer must agree in kind and exponent,
// and both must reach their base together, so sqrt(x) and root(y, 2) do not match although the
// exponents have the same value.
bool HaveEqualExponents(const CollectEntry& first, const CollectEntry& second, Term u, Term w) {
  if (first.weight != second.weight) return false;
  Term a = first.term;
  Term b = second.term;
  for (; a != u && b != w; a = Child(a, 0), b = Child(b, 0)) {
    if (KindOf(a) != KindOf(b)) return false;
    if (!Is(a, Kind::SquareRoot) && !TermsEqual(Child(a, 1), Child(b, 1))) return false;
  }
  return a == u && b == w;
}

// x^a y^a stays, and so does the sign that the rule for (-u)^a has split off.
bool KeepsOwnExponent(Term base) {
  // A subscripted name such as x_1 counts like the name that carries the subscript.
  return IsMinusOneTerm(base) ||
         Is(Is(base, Kind::Subscript) ? Child(base, 0) : base, Kind::DeclaredName);
}

bool AreRootsOfOneDegree(Term a, Term b) {
  return KindOf(a) == KindOf(b) &&
         (Is(a, Kind::SquareRoot) || (Is(a, Kind::Root) && TermsEqual(Child(a, 1), Child(b, 1))));
}

bool GatherUnderOneExponent(CollectEntry& previous, CollectEntry& current, Term u, Term w) {
  // Bare sums are left alone: (a + b)^2 (c + d)^2 keeps its two factors.
  if (Is(previous.term, Kind::Sum) || Is(current.term, Kind::Sum)) return false;
  if (!HaveEqualExponents(previous, current, u, w)) return false;
  // Roots may not be joined blindly: sqrt(-1) sqrt(-1) is -1, but sqrt((-1) (-1)) is 1. Whole
  // exponents on bare factors do not have this trouble and skip the test.
  if (IsPowerOrRoot(current.term) || current.weight.denominator != 1)
    if (!SplitsUnderRoot(Copy(u) * Copy(w))) return false;

  // root(u, n) root(w, n) -> root(u w, n)
  if (IsRootKind(current.term)) {
    if (!AreRootsOfOneDegree(previous.term, current.term) || !TermsCommute(u, w)) return false;
    // The radicand is moved out of the previous entry, which is incomplete from here on. Returning
    // true makes MergePowerFactors drop it.
    Put(current.term, 0, Take(previous.term, 0) * Take(current.term, 0));
    current.replace(current.weight, std::move(current.term));
    return true;
  }

  // u^a w^a -> (u w)^a
  if (KeepsOwnExponent(u) || KeepsOwnExponent(w)) return false;
  // The exponent of one entry stands for both, since HaveEqualExponents has compared them. With
  // exponent 1 or -1 there is nothing to gather, and the factors stay apart.
  OwnedTerm exponent = Simplified(WholeExponent(current, w));
  if (IsOneTerm(WithoutSign(exponent)) || !TermsCommute(u, w)) return false;
  if (!ExponentCommutes(exponent, u) || !ExponentCommutes(exponent, w)) return false;
  current.replace({1, 1}, Pow(Copy(u) * Copy(w), std::move(exponent)));
  return true;
}

// x sqrt(x) is the form that the rule for sqrt(x^3) gives; merging would undo it.
bool IsWholePartOfRoot(const CollectEntry& whole, const CollectEntry& root) {
  // Both must lie on the same side of the fraction bar. In x / sqrt(x) the weights are 1 and -1,
  // so the pair is not kept, and AddExponents may turn it into x^(1 + (1/2) (-1)).
  return !IsPowerOrRoot(whole.term) && whole.weight.denominator == 1 && IsRootKind(root.term) &&
         (whole.weight.numerator > 0) == (root.weight.numerator > 0);
}

// u^a u^b -> u^(a + b), written as a root when both are roots
bool AddExponents(CollectEntry& previous, CollectEntry& current, Term u, Term w) {
  if (IsWholePartOfRoot(previous, current) || IsWholePartOfRoot(current, previous)) return false;
  OwnedTerm a = WholeExponent(previous, u), b = WholeExponent(current, w);
  // e^A e^B is e^(A + B) only if A and B commute, and the exponents must commute with the base as
  // well.
  if (!ExponentCommutes(a, b) || !ExponentCommutes(a, u) || !ExponentCommutes(b, u)) return false;
  OwnedTerm exponent = std::move(a) + std::move(b);
  const bool bothRoots = Is(previous.term, Kind::Root) && Is(current.term, Kind::Root);
  // The zero test and the reciprocal below need a simplified sum. For root(x, 3) root(x, 4) it is
  // 7/12, which gives root(x, 12/7). A sum of 0 has no reciprocal and is therefore written as a
  // power.
  if (bothRoots) exponent = SimplifiedTwice(std::move(exponent));
  current.replace({1, 1}, bothRoots && !IsZeroTerm(exponent)
                              ? Root(Copy(u), Simplified(Int(1) / std::move(exponent)))
                              : Pow(Copy(u), std::move(exponent)));
  return true;
}

// A merged pair ends up in the current entry, so that the walk in mergeNeighbours can go on to
// merge it with the next one. The previous entry is dropped last, because u points into its term.
void MergePowerFactors(CollectEntry& previous, CollectEntry& current) {
  Term u = InnermostBase(previous);
  Term w = InnermostBase(current);
  const bool merged = TermsEqual(u, w) ? AddExponents(previous, current, u, w)
                                       : GatherUnderOneExponent(previous, current, u, w);
  if (merged) previous.drop();
}

void MergeNeighbours(CollectEntry& previous, CollectEntry& current) {
  if (Is(current.term, Kind::Summation)) return;
  // Read before MergeWeights works on the entries, for the previous one is then used again to hold
  // the sign. With weights 3 and 2, (x - y)^3 (y - x)^2 becomes (-1)^3 (y - x)^5.
  const Fraction exponent = previous.weight;
  if (TermsEqual(previous.term, current.term)) {
    MergeWeights(previous, current, Kind::Power);
  } else if (exponent.denominator == 1 && SumsEqualTermwise(previous.term, current.term)) {
    // (x - y)^n (y - x)^a -> (-1)^n (y - x)^(n + a)    n integer
    MergeWeights(previous, current, Kind::Power);
    previous.replace(exponent, Int(-1));
  } else {
    MergePowerFactors(previous, current);
  }
}

// ---- The table of a product

Order CompareFactors(const CollectEntry& a, const CollectEntry& b) {
  if (a.termClass != b.termClass) return a.termClass < b.termClass ? Order::Before : Order::After;
  return CompareFactorsOfOneClass(a.term, b.term);
}

// Offers each entry to all those before it in the run, so equal factors need not be neighbours to
// be gathered.
void GatherIdenticalEntries(std::span<CollectEntry> run) {
  TwinFinder twins;
  for (std::size_t i = 1; i < run.size(); ++i) twins.absorb(run.first(i), run[i]);
}

// Depends on the order of NameClass: constants and variables come up to Variable, then Matrix, and
// what is above Matrix is treated as an operator.
bool IsScalar(const CollectEntry& entry) { return entry.termClass <= NameClass::Variable; }

// term^|weight|
OwnedTerm RaisedToMagnitude(CollectEntry& entry) {
  // The sign of the weight is lost here, so the caller has to put the result on the right side of
  // the bar. The term leaves the entry, which can be written out only once.
  return Own(MakeRationalPower(entry.term.release(), std::abs(entry.weight.numerator),
                               entry.weight.denominator));
}

// Scalars that stand side by side share one fraction bar.
void AppendFactorRun(Terms& factors, std::span<CollectEntry> run) {
  // Numerators go straight to the end of the list and are taken back from this position only if a
  // denominator turns up. With A already listed, the run a, b^-2, c gives A, a, c first and then
  // A, (a c)/b^2. A run of b^-2 alone gives 1/b^2, since Joined makes 1 of no factors.
  const std::size_t start = factors.size();
  Terms below;
  for (CollectEntry& entry : run)
    (entry.weight.numerator > 0 ? factors : below).push_back(RaisedToMagnitude(entry));
  if (below.empty()) return;
  Terms above(std::move_iterator(factors.begin() + start), std::move_iterator(factors.end()));
  factors.resize(start);
  factors.push_back(Joined(Kind::Product, std::move(above)) /
                    Joined(Kind::Product, std::move(below)));
}

// A factor that keeps its place: a matrix, an operator, or a product that was left closed.
OwnedTerm StandingFactor(CollectEntry& entry) {
  // A scalar goes below a bar of its own, while a matrix keeps its negative exponent, as in A^-1.
  const auto [numerator, denominator] = entry.weight;
  if (IsScalar(entry) && numerator < 0) return Int(1) / RaisedToMagnitude(entry);
  return Own(MakeRationalPower(entry.term.release(), numerator, denominator));
}

// A sum may need another pass to show that it is 0.
bool IsHiddenZero(Term factor) { return LooksLikeZero(factor) && ExpandsToZero(factor); }

// infinity + a, or a - a below a fraction bar: 0 times that is not 0.
bool IsUnbounded(const CollectEntry& entry) {
  // What counts depends on the side of the bar: above it an infinite value, below it a zero. Where
  // only the numeric value is tiny, expansion has to confirm the zero.
  if (entry.isDropped()) return false;
  const auto size = [&] { return std::abs(ArbitraryValueOf(entry.term)); };
  if (entry.weight.numerator > 0) return Contains(entry.term, IsInfinityTerm) && std::isinf(size());
  return LooksLikeZero(entry.term) || (size() < gNumericTolerance && ExpandsToZero(entry.term));
}

bool IsCallOfExp(const CollectEntry& entry) {
  return IsScalar(entry) && Is(entry.term, Kind::Application) &&
         Is(Child(entry.term, 0), Predefined::Exp);
}

bool IsPowerOfE(const CollectEntry& entry) {
  return IsScalar(entry) && Is(entry.term, Kind::Power) && Is(Child(entry.term, 0), Predefined::E);
}

// Holds a product as constant_ times the entries in their order, each standing for term^weight.
// The constructor opens and simplifies the factors, mergeLikeEntries may then combine them, and
// build comes last, because it moves the terms out.
class ProductTable {
 public:
  explicit ProductTable(OwnedTerm term) {
    entries_.reserve(ChildCount(term));
    // The factors of the outermost product are entered one by one, whereas addFactors keeps a
    // nested product closed from its first operator on.
    if (!Is(term, Kind::Product)) {
      add(std::move(term), 1);
      return;
    }
    for (int i = 0; i < ChildCount(term); ++i) add(Take(term, i), 1);
  }

  void mergeLikeEntries() {
    // The detour through powers of e is taken only if a call of exp has a partner. exp(u) e^v
    // counts 1 + 1 and goes that way; a lone exp(u) does not, nor do e^u e^v without any call.
    const auto calls = std::ranges::count_if(entries_, IsCallOfExp);
    if (calls > 0 && calls + std::ranges::count_if(entries_, IsPowerOfE) > 1)
      return mergeExponentials();
    mergeNeighbours();
  }

  OwnedTerm build() {
    // A constant 0 swallows the entries unless one of them is unbounded, and 0 times infinity
    // becomes NaN. This is settled before any entry is written out.
    const double constant = constant_.value();
    const bool isOpen = constant == 0 && std::ranges::any_of(entries_, IsUnbounded);
    if (constant == 0 || std::isnan(constant)) return Real(isOpen ? gQuietNaN : constant);
    Terms factors;
    factors.reserve(entries_.size() + 1);
    // A constant of 1 or -1 is not written as a factor. A negative one gives up its negation here,
    // and the sign goes around the whole product: -3 x becomes -(3 x).
    if (std::abs(constant) != 1) {
      OwnedTerm number = constant_.term();
      factors.push_back(constant < 0 ? Take(number, 0) : std::move(number));
    }
    appendEntries(factors);
    return NegatedIf(constant < 0, Joined(Kind::Product, std::move(factors)));
  }

 private:
  void mergeNeighbours() {
    sort();
    // Dropped entries stay in the vector, so the indices hold during the walk. They must not be
    // paired with their right neighbour.
    for (std::size_t i = 1; i < entries_.size(); ++i) {
      oPollUserBreak();
      if (!entries_[i - 1].isDropped()) MergeNeighbours(entries_[i - 1], entries_[i]);
    }
  }

  // exp(u) exp(v) -> e^u e^v -> e^(u + v) -> exp(u + v)
  void mergeExponentials() {
    for (CollectEntry& entry : entries_)
      if (IsCallOfExp(entry))
        entry.replace(entry.weight, Pow(Named(Predefined::E), Take(entry.term, 1)));
    mergeNeighbours();
    for (CollectEntry& entry : entries_)
      if (IsPowerOfE(entry))
        entry.replace(entry.weight, Call(Predefined::Exp, Take(entry.term, 1)));
  }

  // The sign is that of the exponent: -1 below a fraction bar.
  void add(OwnedTerm term, int sign) {
    // Nested products, quotients and signs come back to this method, so the depth is checked on
    // each entry.
    CheckRecursionDepth(term);
    if (Is(term, Kind::Product)) return addFactors(std::move(term), sign);
    if (Is(term, Kind::Quotient)) {
      // A / B is B^-1 A, and its reciprocal A^-1 B
      add(Take(term, sign > 0 ? 1 : 0), -1);
      return add(Take(term, sign > 0 ? 0 : 1), 1);
    }
    // Products and quotients were opened above. If simplifying another term yields a product, that
    // product remains one entry, which appendEntries sets apart.
    term = Simplified(std::move(term));
    if (IsHiddenZero(term)) term = Int(0);
    if (Is(term, Kind::Negation)) {
      // The -1 is entered above the bar even when the term lies below it, because 1/(-x) is
      // -(1/x).
      multiply(Int(-1), Coefficient(Fraction{-1, 1}), 1);
      return add(Take(term, 0), sign);
    }
    if (const auto number = Coefficient::of(term)) return multiply(std::move(term), *number, sign);
    addItem(std::move(term), sign);
  }

  // An operator stays together with what it acts on.
  void addFactors(OwnedTerm product, int sign) {
    // Factors left of the first operator are entered singly; the rest goes in as one closed entry.
    // Of x D u, x becomes an entry and D u another.
    const auto factors = Children(product);
    const auto isOperator = [](Term factor) { return TermClass(factor) > NameClass::Matrix; };
    const int loose = std::ranges::find_if(factors, isOperator) - factors.begin();
    // 1/(A B) -> B^-1 A^-1
    const bool reversed = sign < 0 && TermClass(product) == NameClass::Matrix;
    for (int i = 0; i < loose; ++i) add(Take(product, reversed ? loose - 1 - i : i), sign);
    if (loose == ChildCount(product)) return;
    // The slots emptied by the loop have to go before the rest can be simplified as a product.
    RemoveChildRange(product, 0, loose);
    addItem(Simplified(std::move(product)), sign);
  }

  void multiply(OwnedTerm number, const Coefficient& value, int sign) {
    // A number that the constant does not accept becomes an entry of its own, so no factor is
    // lost.
    if (!constant_.multiply(value, sign))
      entries_.emplace_back(Fraction{sign, 1}, std::move(number));
  }
  void multiply(std::int32_t n, int sign) { multiply(Int(n), Coefficient(Fraction{n, 1}), sign); }

  void addItem(OwnedTerm term, int sign) {
    // A rational exponent moves into the weight: x^(2/3) below the bar is entered as x with weight
    // -2/3. A symbolic one stays in the term, which then has weight 1 or -1.
    if (const auto exponent = Is(term, Kind::Power) ? AsFraction(Child(term, 1)) : std::nullopt)
      return addPower(Take(term, 0), {sign * exponent->numerator, exponent->denominator});
    if (Is(term, Kind::SquareRoot) && Is(Child(term, 0), Kind::Integer))
      return addRootOfInteger(IntegerValue(Child(term, 0)), sign);
    // 1/i -> -i
    if (sign < 0 && IsImaginaryUnit(term)) return add(-std::move(term), 1);
    entries_.emplace_back(Fraction{sign, 1}, std::move(term));
  }

  void addPower(OwnedTerm base, Fraction exponent) {
    // n^(-p/q) -> n^(k - p/q) / n^k    with the least k that makes the exponent positive
    if (Is(base, Kind::Integer) && exponent.numerator < 0 && exponent.denominator != 1) {
      const std::int32_t n = IntegerValue(base);
      // For 2^(-3/2), k is 3/2 + 1 = 2 in whole numbers, so the constant is divided by 2 twice.
      // The remainder of -3 by 2 is -1, and adding 2 leaves exponent 1/2: the result is 2^(1/2)/4.
      const std::int32_t k = -exponent.numerator / exponent.denominator + 1;
      // Demanding a finite power also bounds the loop, as even 2^k overflows a double beyond k =
      // 1023. Otherwise the exponent is entered with its negative sign.
      if (n > 1 && std::isfinite(std::pow(n, k))) {
        for (int i = 0; i < k; ++i) multiply(n, -1);
        exponent.numerator = exponent.numerator % exponent.denominator + exponent.denominator;
      }
    }
    entries_.emplace_back(exponent, std::move(base));
  }

  // Only the squares of 2 and 3 are drawn out: sqrt(72) passes through 2 sqrt(18) to 6 sqrt(2),
  // but sqrt(50) stays. A radicand of 0 has to be kept from the loop, which it would not leave,
  // since 0 divides evenly every time.
  void addRootOfInteger(std::int32_t radicand, int sign) {
    // 1/sqrt(n) -> sqrt(n)/n
    if (sign < 0) {
      multiply(radicand, -1);
      entries_.emplace_back(Fraction{1, 2}, Int(radicand));
      return;
    }
    // sqrt(4 n) -> 2 sqrt(n), sqrt(9 n) -> 3 sqrt(n)
    for (const int root : {2, 3})
      for (; radicand != 0 && radicand % (root * root) == 0; radicand /= root * root)
        multiply(root, 1);
    entries_.emplace_back(Fraction{1, 1}, Sqrt(Int(radicand)));
  }

  // Constants go to the front, unless an operator works on them; matrices and operators stay, and
  // the scalars between them are sorted. Like scalars meet across a matrix.
  void sort() {
    std::vector<Term> operators;
    for (const CollectEntry& entry : entries_)
      if (IsOperatorFactor(entry.term)) operators.push_back(entry.term);
    const auto isLoose = [&](const CollectEntry& e) {
      const auto commutes = [&](Term op) { return TermsCommute(op, e.term); };
      return e.termClass == NameClass::Constant && std::ranges::all_of(operators, commutes);
    };
    // The partition has to be stable, because matrices and operators must not change places among
    // themselves.
    if (!std::ranges::is_partitioned(entries_, isLoose))
      std::stable_partition(entries_.begin(), entries_.end(), isLoose);
    // Like scalars are brought into one run first, as identical entries are sought only within a
    // run. The dropped ones are erased before the sort, so that like factors become true
    // neighbours for the merge that follows.
    joinScalarsAcrossMatrices();
    forEachScalarRun(GatherIdenticalEntries);
    std::erase_if(entries_, std::mem_fn(&CollectEntry::isDropped));
    forEachScalarRun([](std::span<CollectEntry> run) { SortCollectEntries(run, CompareFactors); });
  }

  // x A x^a -> x x^a A
  void joinScalarsAcrossMatrices() {
    // Starts anew behind each operator, so no scalar is carried to the left across one.
    auto first = entries_.begin();  // of those that no operator parts
    for (auto it = std::ranges::find_if_not(entries_, IsScalar); it != entries_.end(); ++it) {
      if (it->termClass > NameClass::Matrix) first = it + 1;
      if (!IsScalar(*it)) continue;
      const auto isLike = [base = InnermostBase(*it)](const CollectEntry& e) {
        return IsScalar(e) && TermsEqual(InnermostBase(e), base);
      };
      // The rotation puts the entry right behind its like and shifts those between by one. The
      // iterator then stands on an entry already visited, so none is skipped. In x A x^a the last
      // moves to second place and A to third.
      if (const auto like = std::find_if(first, it, isLike); like != it)
        std::rotate(like + 1, it, it + 1);
    }
  }

  // The first run is empty when a matrix or operator comes first, so work must accept an empty
  // span. It may mark entries as dropped but must not change the size of the vector.
  void forEachScalarRun(void (*work)(std::span<CollectEntry>)) {
    for (auto first = entries_.begin(); first != entries_.end();) {
      const auto end = std::find_if_not(first, entries_.end(), IsScalar);
      work({first, end});
      first = std::find_if(end, entries_.end(), IsScalar);
    }
  }

  void appendEntries(Terms& factors) {
    std::erase_if(entries_, std::mem_fn(&CollectEntry::isDropped));
    const auto standsAlone = [](const CollectEntry& entry) {
      return !IsScalar(entry) || Is(entry.term, Kind::Product);
    };
    // Alternates between a run that shares a bar and one entry that stands alone. Two of the
    // latter in a row have an empty run between them, which adds nothing.
    for (auto first = entries_.begin(); first != entries_.end();) {
      const auto end = std::find_if(first, entries_.end(), standsAlone);
      AppendFactorRun(factors, {first, end});
      if (end == entries_.end()) break;
      factors.push_back(StandingFactor(*end));
      first = end + 1;
    }
    // Only the last factor is opened into the list. A closed product may begin with an operator,
    // and further left it would then act on the factors behind it, too.
    if (factors.empty() || !Is(factors.back(), Kind::Product)) return;
    const OwnedTerm last = std::move(factors.back());
    factors.pop_back();
    Append(factors, TakeChildren(last));
  }

  Coefficient constant_{Fraction{1, 1}};
  CollectEntries entries_;
};

OwnedTerm WithLikeFactorsMerged(OwnedTerm term) {
  ProductTable table(std::move(term));
  table.mergeLikeEntries();
  return table.build();
}

// a D u v -> a D(u v), from the rightmost operator to the leftmost
OwnedTerm ApplyDerivativeOperators(OwnedTerm product) {
  // Starts at the last factor but one, since the last has nothing to act on. In D E u, with two
  // operators, E takes u first, the product shrinks to D and that result, and then D takes it.
  for (int i = ChildCount(product) - 2; i >= 0; --i) {
    if (!AwaitsOperand(Child(product, i))) continue;
    OwnedTerm operand = Simplified(Joined(Kind::Product, TakeChildren(product, i + 1)));
    RemoveChildRange(product, i + 1, ChildCount(product));
    OwnedTerm derivative =
        Own(DifferentiateApplication((Copy(Child(product, i)) * std::move(operand)).release()));
    // The leftmost operator has taken in all that remained, so its result replaces the product.
    if (i == 0) return derivative;
    Put(product, i, std::move(derivative));
  }
  return product;
}

// D 1 keeps its 1, or it would act on whatever comes next.
OwnedTerm WithFactorOne(OwnedTerm term) {
  // The 1 goes inside the sign, where it is next to the operator.
  if (Is(term, Kind::Negation)) return -WithFactorOne(Take(term, 0));
  if (!Is(term, Kind::Product)) return std::move(term) * Int(1);
  AppendChild(term, NewOneTerm());
  return term;
}

// (a/b) (c/d) -> (a c)/(b d)
OwnedTerm OverOneBar(OwnedTerm product) {
  const auto isQuotient = [](Term factor) { return Is(factor, Kind::Quotient); };
  // One factor without a bar is enough to leave the product as it is: a (b/c) is not changed.
  if (!Is(product, Kind::Product) || !std::ranges::all_of(Children(product), isQuotient))
    return product;
  // Each call empties one side of the quotients, so a side can be asked for only once.
  const auto side = [&](int which) {
    Terms factors;
    for (Term quotient : Children(product)) factors.push_back(Take(quotient, which));
    return Simplified(NodeOf(Kind::Product, std::move(factors)));
  };
  OwnedTerm numerator = side(0);
  return std::move(numerator) / side(1);
}

// Plain integers pass as well, at any depth of products and quotients, which is why the caller
// also asks for at least one factorial.
bool IsMadeOfFactorials(Term term) {
  if (Is(term, Kind::Product) || Is(term, Kind::Quotient))
    return std::ranges::all_of(Children(term), IsMadeOfFactorials);
  return Is(Is(term, Kind::Factorial) ? Child(term, 0) : term, Kind::Integer);
}

// 52!/(5! 47!) is a small whole number, though its parts are too large to be folded. Else null.
OwnedTerm WholeRatioOfFactorials(Term quotient) {
  constexpr double kLargest = 1e12, kRoundingShare = 2e-15;
  const auto isFactorial = [](Term part) { return Is(part, Kind::Factorial); };
  if (!IsMadeOfFactorials(quotient) || !Contains(quotient, isFactorial)) return {};
  // Without a finite value this is 0. Its reciprocal is then infinite, and the size test below
  // turns it away.
  const double value = FiniteValueOf(quotient).value_or(0).re;
  // Works with the larger of the ratio and its reciprocal, so 3!/4! = 0.25 is tested as 4 and
  // comes back as 1/4. A negative value fails the rounding test, whose bound is then negative.
  const double size = std::max(value, 1 / value), whole = std::round(size);
  if (!(size < kLargest) || std::abs(size - whole) > kRoundingShare * size) return {};
  return value < 1 && whole > 1 ? Int(1) / Real(whole) : Real(whole);
}

// The quotient of two complex numbers with whole or fractional parts as one such number. Else null.
OwnedTerm RatioOfComplexNumbers(Term quotient) {
  // One name or decimal number anywhere in the quotient rules it out, since the sum, product and
  // quotient of its parts must be computed exactly.
  const auto isOther = [](Term part) {
    constexpr KindSet kParts{Kind::Integer, Kind::Sum,      Kind::Negation,
                             Kind::Product, Kind::Quotient, Kind::Parentheses};
    return !kParts.contains(KindOf(part)) && !IsImaginaryUnit(part);
  };
  Term below = SkipParentheses(Child(quotient, 1));
  // The search for a name ends soon, that for an i may not.
  if (!Is(below, Kind::Sum) || Contains(quotient, isOther) || !Contains(below, IsImaginaryUnit))
    return {};
  // n/d -> n d'/(d d')
  const OwnedTerm conjugate = Simplified(Unary(Kind::Adjoint, Copy(below)));
  // For 1/(1 + 2 i) the conjugate is 1 - 2 i and the product 5, so the result is (1 - 2 i)/5.
  // Copies are used because the caller goes on with the quotient when the answer is null.
  const auto square = AsFraction(Expanded(Copy(below) * Copy(conjugate)));
  // The product is the squared magnitude of the denominator, so 0 here would mean dividing by
  // zero.
  if (!square || square->numerator == 0) return {};
  return Expanded(Rational(ReciprocalFraction(*square)) * Copy(Child(quotient, 0)) *
                  Copy(conjugate));
}

}  // namespace

// Tells a bare operator, which takes the factors to its right as operand, from one whose operand
// is already filled in and which is a factor like others.
bool AwaitsOperand(Term term) {
  return IsDerivativeOperator(term) && (ChildCount(term) < 2 || IsPlaceholderTerm(Child(term, 1)));
}

OwnedTerm SimplifyProduct(OwnedTerm term) {
  // Read before the term is consumed. If the class has risen afterwards, a factor that an operator
  // acted on has vanished, as the 1 in D 1 does, and WithFactorOne restores it.
  const NameClass classBefore = TermClass(term);
  term = WithLikeFactorsMerged(ApplyDerivativeOperators(std::move(term)));
  if (TermClass(term) > classBefore) term = WithFactorOne(std::move(term));
  return OverOneBar(std::move(term));
}

OwnedTerm SimplifyQuotient(OwnedTerm term) {
  // Both special cases only borrow the quotient and come first, because the table takes its
  // factors apart.
  if (OwnedTerm ratio = WholeRatioOfFactorials(term)) return ratio;
  if (OwnedTerm ratio = RatioOfComplexNumbers(term)) return ratio;
  term = WithLikeFactorsMerged(std::move(term));
  // Once no bar is left on the outside, the rules for products have their turn, among them the
  // application of derivative operators.
  return Is(term, Kind::Product) ? Simplified(std::move(term)) : std::move(term);
}

Term CollectLikeFactors(Term term) {
  // Ownership is taken before the poll, so that a break by the user still frees the term.
  OwnedTerm owned(term);
  const MemoSession session;
  oPollUserBreak();
  return ProductTable(std::move(owned)).build().release();
}

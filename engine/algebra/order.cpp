#include "engine/algebra/order.h"

#include <algorithm>

#include "engine/algebra/formula.h"
#include "engine/calculus/integrate.h"
#include "engine/names/declarations.h"
#include "engine/names/differential.h"
#include "engine/names/term_class.h"

using namespace formula;

namespace {

using Rank = std::uint8_t;
constexpr Rank kUnranked = 255;

// The kinds from first to last; those in one set rank alike.
constexpr KindTable<Rank> Ranked(std::initializer_list<KindSet> groups) {
  KindTable<Rank> table(kUnranked);
  Rank rank = 0;
  for (const KindSet& kinds : groups) table = table.with(kinds, rank++);
  return table;
}

constexpr auto kSumOrderRank = Ranked({{Kind::Power},
                                       {Kind::Factorial},
                                       {Kind::Subscript},
                                       {Kind::Sum},
                                       {Kind::Negation},
                                       {Kind::Range},
                                       {Kind::AbsoluteValue, Kind::Parentheses},
                                       {Kind::List},
                                       {Kind::Quotient},
                                       {Kind::Placeholder},
                                       {Kind::SquareRoot, Kind::Root},
                                       {Kind::Application},
                                       {Kind::Product},
                                       {Kind::Integer, Kind::Real, Kind::Numeral},
                                       {Kind::DeclaredName},
                                       {Kind::Name},
                                       {Kind::Wildcard},
                                       {Kind::GreaterOrEqual},
                                       {Kind::NotEqual},
                                       {Kind::LessOrEqual},
                                       {Kind::Greater},
                                       {Kind::Equal},
                                       {Kind::Less},
                                       {Kind::Derivative}});

constexpr auto kProductOrderRank = Ranked({{Kind::Integer},
                                           {Kind::Numeral},
                                           {Kind::Real},
                                           {Kind::Power},
                                           {Kind::Factorial},
                                           {Kind::Subscript},
                                           {Kind::DeclaredName},
                                           {Kind::Sum},
                                           {Kind::Negation},
                                           {Kind::Range},
                                           {Kind::SquareRoot},
                                           {Kind::Root, Kind::AbsoluteValue, Kind::Parentheses},
                                           {Kind::List},
                                           {Kind::Quotient},
                                           {Kind::Placeholder},
                                           {Kind::Name},
                                           {Kind::Wildcard},
                                           {Kind::DotProduct},
                                           {Kind::CrossProduct},
                                           {Kind::Adjoint},
                                           {Kind::GreaterOrEqual},
                                           {Kind::NotEqual},
                                           {Kind::LessOrEqual},
                                           {Kind::Greater},
                                           {Kind::Equal},
                                           {Kind::Less},
                                           {Kind::Matrix},
                                           {Kind::Integral},
                                           {Kind::Limit},
                                           {Kind::Application},
                                           {Kind::IteratedProduct},
                                           {Kind::Summation},
                                           {Kind::Derivative},
                                           {Kind::Product}});

template <class T>
Order Ascending(const T& a, const T& b) {
  return a < b ? Order::Before : b < a ? Order::After : Order::Equal;
}
template <class T>
Order Descending(const T& a, const T& b) {
  return Ascending(b, a);
}
Order OrElse(Order order, Order onTie) { return order == Order::Equal ? onTie : order; }

using Comparator = Order (*)(Term, Term);

// The first difference among the children that both terms have, from the last backwards.
Order CompareFromLastChild(Term a, Term b, Comparator compare) {
  for (int i = ChildCount(a) - 1, j = ChildCount(b) - 1; i >= 0 && j >= 0; --i, --j)
    if (Order order = compare(Child(a, i), Child(b, j)); order != Order::Equal) return order;
  return Order::Equal;
}

// ---- Tie-breaks between terms of one kind

Order Undecided(Term, Term) { return Order::Equal; }

Order ByFirstChild(Term a, Term b) { return CompareProductFactors(Child(a, 0), Child(b, 0)); }

Order ByChildren(Term a, Term b) {
  for (int i = 0; i < ChildCount(a); ++i)
    if (Order order = CompareProductFactors(Child(a, i), Child(b, i)); order != Order::Equal)
      return order;
  return Order::Equal;
}

Order ByChildrenBackwards(Term a, Term b) {
  return OrElse(CompareFromLastChild(a, b, CompareProductFactors),
                Ascending(ChildCount(a), ChildCount(b)));
}

// x + 1 before x - 1
Order BySummands(Term a, Term b) {
  for (int i = 0; i < std::min(ChildCount(a), ChildCount(b)); ++i) {
    Term p = Child(a, i);
    Term q = Child(b, i);
    const Order order = OrElse(CompareProductFactors(WithoutSign(p), WithoutSign(q)),
                               Ascending(Is(p, Kind::Negation), Is(q, Kind::Negation)));
    if (order != Order::Equal) return order;
  }
  return Ascending(ChildCount(a), ChildCount(b));
}

// As signed characters, so that the symbol font comes before the letters.
Order CompareTexts(std::string_view a, std::string_view b) {
  const auto [p, q] = std::ranges::mismatch(a, b);
  if (p == a.end() || q == b.end()) return Ascending(a.size(), b.size());
  return Ascending(static_cast<signed char>(*p), static_cast<signed char>(*q));
}

Order ByText(Term a, Term b) { return CompareTexts(LeafText(a), LeafText(b)); }
Order LargerIntegerFirst(Term a, Term b) { return Descending(IntegerValue(a), IntegerValue(b)); }
Order SmallerRealFirst(Term a, Term b) { return Ascending(RealValue(a), RealValue(b)); }

Order ByDeclaredName(Term a, Term b) {
  if (DeclarationOf(a) == DeclarationOf(b)) return Order::Equal;
  if (IsImaginaryUnit(a) != IsImaginaryUnit(b))
    return IsImaginaryUnit(a) ? Order::After : Order::Before;
  return CompareTexts(NameText(a), NameText(b));
}

constexpr auto kOrderKindTable =
    KindTable<Comparator>(Undecided)
        .with({Kind::Product, Kind::Matrix, Kind::Summation, Kind::IteratedProduct, Kind::Integral,
               Kind::EvaluateAt},
              ByChildrenBackwards)
        .with(Kind::Sum, BySummands)
        .with({Kind::Negation, Kind::SquareRoot, Kind::Root, Kind::Factorial, Kind::AbsoluteValue,
               Kind::Parentheses, Kind::Conditional, Kind::Adjoint, Kind::Derivative},
              ByFirstChild)
        .with({Kind::Quotient, Kind::Power, Kind::Subscript, Kind::Application, Kind::Range,
               Kind::CrossProduct, Kind::DotProduct, Kind::Limit},
              ByChildren)
        .with(kRelationKinds, ByChildren)
        .with({Kind::Numeral, Kind::Name, Kind::Wildcard}, ByText)
        .with(Kind::Integer, LargerIntegerFirst)
        .with(Kind::Real, SmallerRealFirst)
        .with(Kind::DeclaredName, ByDeclaredName);

Order CompareKindsOfEqualRank(Term a, Term b) {
  Order order = Order::Equal;
  if (IsNumberTerm(a) && IsNumberTerm(b))
    order = Descending(TermToDouble(a), TermToDouble(b));
  else if (!IsStatementTerm(a) && !IsStatementTerm(b) && ChildCount(a) > 0 && ChildCount(b) > 0)
    order = ByFirstChild(a, b);
  return OrElse(order, Ascending(KindOf(a), KindOf(b)));
}

Order CompareByRank(const KindTable<Rank>& ranks, Term a, Term b) {
  if (KindOf(a) == KindOf(b)) return kOrderKindTable[KindOf(a)](a, b);
  const Order order = Ascending(ranks[KindOf(a)], ranks[KindOf(b)]);
  return order == Order::Equal ? CompareKindsOfEqualRank(a, b) : order;
}

// ---- Factors

// A factor seen as a base under layers of powers, roots and subscripts.
struct Layered {
  Term term;
  int layers;

  Layered inner() const { return {Child(term, 0), layers - 1}; }
};

Layered LayersOf(Term factor) {
  int layers = 0;
  for (Term t = factor; IsPowerOrRoot(t) || Is(t, Kind::Subscript); t = Child(t, 0)) ++layers;
  return {factor, layers};
}

// By the base, then layer by layer from within: x before x^a before sqrt(x) before y
Order CompareLayers(Layered a, Layered b) {
  if (a.layers > b.layers) return OrElse(CompareLayers(a.inner(), b), Order::After);
  if (a.layers < b.layers) return OrElse(CompareLayers(a, b.inner()), Order::Before);
  if (a.layers == 0) return CompareInProductOrder(a.term, b.term);
  const Order order =
      OrElse(CompareLayers(a.inner(), b.inner()), Descending(KindOf(a.term), KindOf(b.term)));
  if (order != Order::Equal || Is(a.term, Kind::SquareRoot)) return order;
  return CompareInProductOrder(Child(a.term, 1), Child(b.term, 1));
}

Term ExponentOrSelf(Term term) { return Is(term, Kind::Power) ? Child(term, 1) : term; }

}  // namespace

Order CompareInSumOrder(Term a, Term b) {
  // All numbers share a rank here, so they must all run the same way.
  if (IsNumberTerm(a) && IsNumberTerm(b)) return CompareKindsOfEqualRank(a, b);
  return CompareByRank(kSumOrderRank, a, b);
}

Order CompareInProductOrder(Term a, Term b) {
  if (Is(a, Kind::Product) && Is(b, Kind::Product)) {
    const Order differentialLast = Ascending(IsDifferentialProduct(a), IsDifferentialProduct(b));
    if (differentialLast != Order::Equal) return differentialLast;
  }
  return CompareByRank(kProductOrderRank, a, b);
}

Order CompareProductFactors(Term a, Term b) {
  const Order byClass = Ascending(TermClass(a), TermClass(b));
  return byClass == Order::Equal ? CompareFactorsOfOneClass(a, b) : byClass;
}

Order CompareFactorsOfOneClass(Term a, Term b) { return CompareLayers(LayersOf(a), LayersOf(b)); }

Order CompareSumTermParts(Term a, Term b) {
  const bool aRaised = IsPowerOrRoot(a);
  const bool bRaised = IsPowerOrRoot(b);
  const Order bases = CompareInSumOrder(aRaised ? Child(a, 0) : a, bRaised ? Child(b, 0) : b);
  if (bases != Order::Equal) return bases;
  if (aRaised && bRaised) return CompareInSumOrder(ExponentOrSelf(a), ExponentOrSelf(b));
  return Descending(aRaised, bRaised);
}

Order CompareSumTerms(Term a, Term b) {
  const Order byClass = Descending(TermClass(a), TermClass(b));
  return byClass == Order::Equal ? CompareSumTermsOfOneClass(a, b) : byClass;
}

Order CompareSumTermsOfOneClass(Term a, Term b) {
  const bool aHasFactors = Is(a, Kind::Product) && ChildCount(a) > 0;
  const bool bHasFactors = Is(b, Kind::Product) && ChildCount(b) > 0;
  Order order = Order::Equal;
  if (aHasFactors && bHasFactors)
    order = CompareFromLastChild(a, b, CompareSumTermParts);
  else if (aHasFactors || bHasFactors)
    order = CompareSumTermParts(aHasFactors ? LastChild(a) : a, bHasFactors ? LastChild(b) : b);
  return order == Order::Equal ? CompareSumTermParts(a, b) : order;
}

Term MakeRationalPower(Term term, int32_t numerator, int32_t denominator) {
  if (denominator == 1) return Pow(Own(term), numerator).release();
  if (numerator == 1 && denominator == 2) return MakeSquareRoot(term);
  return Pow(Own(term), Rational({numerator, denominator})).release();
}

Term MakeScaledTerm(Term term, int32_t numerator, int32_t denominator) {
  const bool isProduct = Is(term, Kind::Product);
  if (numerator == 1 && denominator == 1)
    return isProduct && ChildCount(term) == 1 ? KeepOnlyChild(term, 0) : term;
  OwnedTerm coefficient = Rational({numerator, denominator});
  if (!isProduct) return MakeProduct(coefficient.release(), term);
  InsertTermChild(term, 0, coefficient.release());
  return term;
}

/*
 * An inequality between a and b is carried over to f(a) and f(b) by walking from the wildcard in f
 * up to the root of f. At each operation SlopeAround tells from the signs of the operand whether
 * the result rises or falls with it: falling turns the relation, a slope that may be 0 makes it
 * allow equality, and an undecided one ends the walk without an answer. Signs are sets of bits, so
 * Positive | Zero means either. StatedBounds lends the names in f their bounds during the walk.
 * SettleByValues works differently, by trying relations on constant values.
 */
#include "engine/steps/apply_direction.h"

#include <algorithm>
#include <vector>

#include "engine/algebra/rule_conditions.h"
#include "engine/names/names.h"
#include "engine/numeric/evaluator.h"
#include "engine/steps/isolate_rules.h"
#include "engine/terms/match.h"
#include "engine/terms/payload.h"
#include "engine/terms/sources.h"

using namespace formula;

namespace {

// A kind that comes back unchanged is not strict; comparing kind == OrEqual(kind) is how the code
// below asks whether equality is allowed.
Kind OrEqual(Kind relation) {
  if (relation == Kind::Less) return Kind::LessOrEqual;
  return relation == Kind::Greater ? Kind::GreaterOrEqual : relation;
}

// ---- The sign of a slope, as far as known

bool IsKnown(int sign) { return sign == Sign::Positive || sign == Sign::Negative; }

// 1/0 is infinite, and so belongs to the positive ones.
int SignsBelowBar(int signs) { return signs & Sign::Negative ? signs : int{Sign::Positive}; }

// Of u^n, where u has one of the signs.
int SlopeOfPower(int signs, Term exponent) {
  const int n = ConstantValueOf(exponent) ? SignOfReal(exponent) : int{Sign::Unknown};
  if (n == Sign::Negative) signs = SignsBelowBar(signs);
  // With a negative exponent, u must keep to one side of 0: 1/u falls on either side but jumps up
  // from one to the other.
  if (!IsKnown(n) || (n == Sign::Negative && !IsKnown(signs))) return Sign::Unknown;
  if (!(signs & Sign::Negative) || ParityOf(exponent) == Parity::Odd) return n;
  // The exponent is not known to be odd here, and u may be negative. From -3 to -2 a square falls
  // from 9 to 4, but from -3 to 4 it falls and then rises.
  return signs & Sign::Positive ? int{Sign::Unknown} : OppositeSign(n);
}

int SignOf(Slope slope) {
  return slope == Slope::Rising    ? Sign::Positive
         : slope == Slope::Falling ? Sign::Negative
                                   : Sign::Unknown;
}

Slope SlopeOfFunction(Term f) {
  const Predefined function = PredefinedNumberOfFunction(f);
  return Is(f, Kind::Subscript) && IsLogarithm(function) ? SlopeForBase(Child(f, 1))
                                                         : SlopeOf(PredefinedNumberOfTerm(f));
}

// Of the operator around u, where u has one of the signs.
int SlopeAround(Term u, int signs) {
  Term operation = Parent(u);
  const int index = IndexInParent(u);
  switch (KindOf(operation)) {
    case Kind::Parentheses:
    case Kind::Sum:
    case Kind::SquareRoot: return Sign::Positive;
    case Kind::Negation: return Sign::Negative;
    case Kind::Limit: return Sign::Positive | Sign::Zero;  // 1/x > 0, but not at infinity
    case Kind::Product: {
      const OwnedTerm others = Copy(operation);
      RemoveChildRange(others, index, index + 1);
      // A factor that may be 0 leaves Zero among the signs, by which a < b becomes a c <= b c for
      // c >= 0.
      return SignOfReal(others);
    }
    case Kind::Quotient:
      // A divisor can't be 0, so Zero is dropped and a strict relation stays strict.
      if (index == 0) return SignOfReal(Child(operation, 1)) & ~Sign::Zero;
      return IsKnown(SignsBelowBar(signs)) ? OppositeSign(SignOfReal(Child(operation, 0)))
                                           : int{Sign::Unknown};
    case Kind::Power:
      return index == 0 ? SlopeOfPower(signs, Child(operation, 1))
                        : SignOf(SlopeForBase(Child(operation, 0)));
    case Kind::Application:
      return index == 1 ? SignOf(SlopeOfFunction(Child(operation, 0))) : int{Sign::Unknown};
    default: return Sign::Unknown;
  }
}

// ---- What is stated of a name

bool IsBoundOf(Term name, Term statement) {
  if (!IsAssumptionOrConclusion(statement) || statement == gComputingStatement) return false;
  Term body = StatementBody(statement);
  // One side has to be the bare name: x < 3 counts, 2 x < 6 does not.
  return IsIsolatableRelation(body) && !Is(body, Kind::Equal) &&
         std::ranges::any_of(Children(body), [&](Term side) { return TermsEqual(side, name); });
}

// What the typing starts from tells most, then the nearest theory that has any. Several there may
// belong to different problems.
Term FindBound(Term name, Bounds wanted = Bounds::All) {
  const std::span<const Term> sources = Sources(gComputingStatement);
  const Term own = sources.empty() ? nullptr : sources.front();
  if (own && wanted == Bounds::All && IsBoundOf(name, own)) return own;
  for (Term theory = gNameContextTheory; theory; theory = Parent(theory)) {
    const auto statements = BodyStatements(theory);
    const auto isBound = [&](Term statement) {
      // The computing statement's own source is skipped here too, so Bounds::FromOthers does not
      // meet it again as a statement of a theory.
      return Is(statement, Kind::Assumption) && statement != own && IsBoundOf(name, statement);
    };
    const auto count = std::ranges::count_if(statements, isBound);
    if (count > 0) return count == 1 ? *std::ranges::find_if(statements, isBound) : nullptr;
  }
  return nullptr;
}

// While it lives, the names in a term are bounded by what the notebook says of them, whether or not
// that is a working statement.
class StatedBounds {
 public:
  explicit StatedBounds(Term term) { bindNamesIn(term); }
  StatedBounds(const StatedBounds&) = delete;
  ~StatedBounds() {
    for (RoleBinding* binding : bound_) binding->statement = nullptr;
  }

 private:
  void bindNamesIn(Term term) {
    if (VarRecord* record = FindVarRecord(term)) return bind(term, *record);
    for (Term part : Children(term)) bindNamesIn(part);
  }

  void bind(Term name, VarRecord& record) {
    // Bounds that are already there stay, and a name that occurs twice is bound once, so the
    // destructor clears only what was set here.
    if (record.lowerBound.statement || record.upperBound.statement) return;
    Term statement = FindBound(name);
    // The name has to be on the left, for then the direction tells which bound it is: x < 3 gives
    // an upper one, x >= 0 a lower one.
    if (!statement || !TermsEqual(Child(StatementBody(statement), 0), name)) return;
    const RelationSides s(StatementBody(statement));
    RoleBinding& binding = s.isLess() ? record.upperBound : record.lowerBound;
    binding = {statement, binding.searched, s.kind == OrEqual(s.kind)};
    bound_.push_back(&binding);
  }

  std::vector<RoleBinding*> bound_;
};

// ---- Relations

// The only wildcard, or null.
Term FindUnknown(Term f) {
  if (Is(f, Kind::Wildcard)) return f;
  Term found = nullptr;
  for (Term part : Children(f)) {
    Term inPart = FindUnknown(part);
    if (inPart && found) return nullptr;
    if (inPart) found = inPart;
  }
  return found;
}

// What a and b can be, where a is the lesser.
int SignsBetween(Term a, Term b, bool mayBeEqual, OpenSigns open) {
  const int equal = mayBeEqual ? Sign::Zero : 0;
  int lesser = SignOfReal(a), greater = SignOfReal(b);
  // One side narrows the other: 0 < x leaves only Positive for x, and 0 <= x leaves Positive or
  // Zero. The next line is the mirror image, by which x < 0 makes x negative.
  if (!(lesser & Sign::Negative)) greater &= Sign::Positive | (lesser & equal);
  if (!(greater & Sign::Positive)) lesser &= Sign::Negative | (greater & equal);
  const auto settled = [=](Term side, int signs) {
    const bool isOpen = (signs & Sign::Positive) && (signs & Sign::Negative);
    if (!isOpen || open != OpenSigns::Positive) return signs;
    if (CountsAsPositive(side)) return int{Sign::Positive};
    return CountsAsPositive(Simplified(-Copy(side))) ? int{Sign::Negative} : signs;  // -2 x
  };
  return settled(a, lesser) | settled(b, greater);
}

std::optional<bool> HoldsForValues(Term relation) {
  const RelationSides s(relation);
  const auto left = ConstantValueOf(s.side), right = ConstantValueOf(s.other);
  if (!left || !right || HasNaN(*left) || HasNaN(*right) || left->im != 0 || right->im != 0)
    return std::nullopt;
  // Values that differ only by rounding count as equal, so 2 <= 2 holds and 2 < 2 does not,
  // whatever their last digits.
  if (RealsNearlyEqual(left->re, right->re)) return s.kind == OrEqual(s.kind);
  return s.isLess() == (left->re < right->re);
}

}  // namespace

std::optional<Kind> RelationBetweenImages(Term relation, Term f, OpenSigns open) {
  const RelationSides s(relation);
  // What has taken the place of both sides is the same.
  if (!Contains(f, [](Term part) { return Is(part, Kind::Wildcard); })) return OrEqual(s.kind);
  Term unknown = FindUnknown(f);
  if (!unknown) return std::nullopt;
  UseValuesIn(relation);
  UseValuesIn(f);
  const StatedBounds bounds(f);
  Term lesser = s.isLess() ? s.side : s.other, greater = s.isLess() ? s.other : s.side;
  Kind kind = s.kind;
  // With 2 < 3 and 1/(? + 1), the sum rises and keeps the relation; its values 3 and 4 are both
  // positive, so the quotient falls, and the result is 1/3 > 1/4.
  for (Term u = unknown; u != f; u = Parent(u)) {
    const auto valueAt = [&](Term side) {
      return Own(SubstituteSubterm(CopyTerm(u), unknown, side));
    };
    const int slope = SlopeAround(
        u, SignsBetween(valueAt(lesser), valueAt(greater), kind == OrEqual(kind), open));
    const bool rises = slope & Sign::Positive, falls = slope & Sign::Negative;
    if (slope == 0 || (rises && falls)) return std::nullopt;
    if (slope & Sign::Zero) kind = OrEqual(kind);
    if (!falls) continue;
    kind = ReversedRelationKind(kind);
    // After a falling step the images have traded places, and SignsBetween needs the lesser one
    // first at the next level.
    std::swap(lesser, greater);
  }
  return kind;
}

void CollectBounds(Term term, std::vector<Term>& found, Bounds wanted) {
  if (!FindVarRecord(term)) {
    for (Term part : Children(term)) CollectBounds(part, found, wanted);
  } else if (Term statement = FindBound(term, wanted)) {
    found.push_back(StatementBody(statement));
  }
}

void SettleByValues(Term relation, Term before) {
  // A relation that is false or can't be decided says nothing about the new one, which then stays
  // as it is.
  if (HoldsForValues(before) != true) return;
  const Kind kind = KindOf(relation);
  // The first kind not known to be false is kept. When 1 < 2 is multiplied by -1, -1 < -2 fails
  // and -1 > -2 is taken; multiplied by 0, both strict kinds fail and 0 <= 0 is left.
  for (const Kind candidate : {kind, ReversedRelationKind(kind), OrEqual(kind)}) {
    SetKind(relation, candidate);
    if (HoldsForValues(relation) != false) return;
  }
  SetKind(relation, kind);
}

#include "engine/steps/by_parts.h"

#include <algorithm>

#include "engine/algebra/factor.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/known_places.h"
#include "engine/calculus/integrate.h"
#include "engine/calculus/integrate_private.h"
#include "engine/calculus/slope.h"
#include "engine/calculus/variables.h"
#include "engine/names/dependence.h"
#include "engine/names/differential.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/questions.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

constexpr std::size_t kMostRecordedParts = 251;
constexpr std::string_view kSubstitutionNames[] = {"u", "v", "w", "r", "s"};

// The nearest integral that has the term in its integrand, and has no limits or both.
Term IntegralAbove(Term term) {
  for (; Parent(term) && !IsStatementTerm(term); term = Parent(term))
    if (Is(Parent(term), Kind::Integral))
      return IndexInParent(term) == 0 && ChildCount(Parent(term)) != 2 ? Parent(term) : nullptr;
  return nullptr;
}

// f, or f from x = a to x = b when the integral has these limits
OwnedTerm BetweenLimits(OwnedTerm f, Term integral, Term x) {
  if (!MayEvaluateAtLimits(f, integral, x)) RaiseErrorAtTerm(Message::IntegralNotReached, integral);
  return ChildCount(integral) == 1 ? std::move(f) : EvaluatedAtLimits(std::move(f), integral, x);
}

Term PutInPlaceOf(Term integral, OwnedTerm result) {
  Term placed = result.release();
  ReplaceTermInParent(integral, placed);
  return placed;
}

// ---- By parts

struct Parts {
  OwnedTerm u;
  OwnedTerm dv;
};

// Each part as a run of terms in a copy of the integral; nothing when parts overlap.
std::vector<std::vector<Term>> RunsInCopy(Term integral, Term copy,
                                          std::span<const SelectedPart> parts) {
  std::vector<std::vector<Term>> runs;
  std::vector<Term> seen;
  for (const auto [term, code] : parts) {
    std::vector<Term> run = SelectedTerms({PartAt(copy, PathTo(integral, term)), code});
    for (Term one : run) {
      const auto overlaps = [&](Term other) {
        return Encloses(one, other) || Encloses(other, one);
      };
      if (std::ranges::any_of(seen, overlaps)) return {};
      seen.push_back(one);
    }
    if (!run.empty()) runs.push_back(std::move(run));
  }
  return runs;
}

// u is the product of the parts, dv the integrand with 1 in their places.
std::optional<Parts> SplitByPartsIntegrand(Term integral, std::span<const SelectedPart> parts) {
  const OwnedTerm copy = Copy(integral);
  Terms factors;
  for (const std::vector<Term>& run : RunsInCopy(integral, copy, parts))
    factors.insert(factors.begin(), Own(SwapIntoParent(GroupTerms(run), NewOneTerm())));
  if (factors.empty()) return std::nullopt;
  Parts split{Joined(Kind::Product, std::move(factors)), Take(copy, 0)};

  const bool splits = FindDifferentialVariable(split.dv) && TermsCommute(split.u, split.dv) &&
                      TermsEqualNumerically(FullySimplified(Copy(split.u) * Copy(split.dv)),
                                            FullySimplified(Copy(Child(integral, 0))));
  return splits ? std::optional(std::move(split)) : std::nullopt;
}

// d y, where y is not x
bool HasOtherDifferential(Term term, Term x) {
  if (EndsInDifferential(term)) return !TermsEqual(LastChild(term), x);
  return std::ranges::any_of(Children(term),
                             [x](Term part) { return HasOtherDifferential(part, x); });
}

// Between its limits only x moves.
OwnedTerm DifferentialOf(Term u, Term integral, Term x) {
  const auto d = [] { return Named(Predefined::Differential); };
  OwnedTerm du = Stabilized(d() * Copy(u));
  if (ChildCount(integral) == 1 || !HasOtherDifferential(du, x)) return du;
  return FullySimplified(Unary(Kind::Derivative, Copy(x)) * Copy(u)) * (d() * Copy(x));
}

// integral of u dv -> u v - integral of v du
OwnedTerm BuildByPartsResult(Term integral, Parts parts, Term x) {
  OwnedTerm du = DifferentialOf(parts.u, integral, x);
  parts = {Stabilized(std::move(parts.u)), Stabilized(std::move(parts.dv))};
  if (ChildCount(integral) > 1 &&
      !MaySimplifyIntegrand(integral, OwnedTerm(Copy(parts.u) * Copy(parts.dv)), x))
    RaiseErrorAtTerm(Message::IntegralNotReached, integral);
  OwnedTerm v = Unary(Kind::Integral, std::move(parts.dv));
  // Left open, v would later get another constant in each of its two places.
  if (gAutoCasing) {
    const ScopedSet noConstant(gAutoCasing, false);
    v = FullySimplified(std::move(v));
  }
  OwnedTerm uv = BetweenLimits(std::move(parts.u) * Copy(v), integral, x);
  if (IsZeroTerm(du)) return uv;  // an integral of 0 would have no variable
  OwnedTerm rest = Copy(integral);
  Put(rest, 0, std::move(v) * std::move(du));
  return std::move(uv) - std::move(rest);
}

// ---- By substitution

// A name that has a value, or is of another class, cannot be integrated by.
OwnedTerm ChooseSubstitutionName(Term integral) {
  for (std::string_view text : kSubstitutionNames) {
    OwnedTerm name = VariableNamed(text);
    if (TermClass(name) == NameClass::Variable && FindVarRecord(name) && !IsFreeOfVariables(name) &&
        !LookupNameValue(name, /*guess=*/false).statement && !SpeaksOf(Child(integral, 0), name))
      return name;
  }
  RaiseErrorAtTerm(Message::BadSubstitutionSelection, integral);
}

// f d x -> f (d name)/u'
OwnedTerm WithDifferentialOf(Term name, OwnedTerm slope, Term integrand) {
  OwnedTerm result = Copy(integrand);
  Term product = Parent(FindDifferentialVariable(result));
  RemoveChildRange(product, ChildCount(product) - 2, ChildCount(product));
  AppendChild(product, (Named(Predefined::Differential) * Copy(name) / std::move(slope)).release());
  return result;
}

// With the slope 2 x + 2, x + 1 -> 1/2 (2 x + 2)
OwnedTerm InMultiplesOf(Term slope, OwnedTerm f, Term x) {
  if (!Is(f, Kind::Sum) || !Occurs(x, f)) {
    ChangeChildren(f, [&](OwnedTerm part) { return InMultiplesOf(slope, std::move(part), x); });
    return f;
  }
  const ScopedSet unasked(gMayAsk, false);
  const auto factored = [](Term sum) { return Own(FactorNiceTerm(CopyTerm(sum))); };
  auto ratio = Attempt([&] { return Simplified(factored(f) / factored(slope)); });
  return !ratio || Occurs(x, *ratio) ? std::move(f) : std::move(*ratio) * Copy(slope);
}

// With x^2 = u - 4, x^4 -> (u - 4)^2
OwnedTerm WithPowerPutIn(OwnedTerm term, Term power, Term value) {
  const int n = TermToInteger(Child(power, 1));
  if (Is(term, Kind::Power) && TermsEqual(Child(term, 0), Child(power, 0)) &&
      IsIntegerTerm(Child(term, 1)) && TermToInteger(Child(term, 1)) % n == 0)
    return Pow(Copy(value), TermToInteger(Child(term, 1)) / n);
  ChangeChildren(term,
                 [&](OwnedTerm part) { return WithPowerPutIn(std::move(part), power, value); });
  return term;
}

// f where part = value, and so are the parts inside: with 1 + sqrt(x) = u, sqrt(x) is u - 1, and x
// its square. It goes on for as long as there is just one solution for each value.
OwnedTerm WithSolvedPutIn(OwnedTerm f, Term part, Term x, OwnedTerm value) {
  if (Is(part, Kind::Power) && TermsEqual(Child(part, 0), x) && IsIntegerTerm(Child(part, 1)) &&
      TermToInteger(Child(part, 1)) > 1)
    return WithPowerPutIn(std::move(f), part, value);
  f = Substituted(f, part, value);
  const auto parts = Children(part);
  const auto holdsX = [&](Term one) { return Occurs(x, one); };
  if (TermsEqual(part, x) || std::ranges::count_if(parts, holdsX) != 1) return f;
  const int place = std::ranges::find_if(parts, holdsX) - parts.begin();
  const auto rest = [&] {
    OwnedTerm others = Copy(part);
    Put(others, place, Int(Is(part, Kind::Sum) ? 0 : 1));
    return Simplified(std::move(others));
  };
  switch (KindOf(part)) {
    case Kind::Parentheses: break;
    case Kind::Negation: value = -std::move(value); break;
    case Kind::Sum: value = std::move(value) - rest(); break;
    case Kind::SquareRoot: value = Pow(std::move(value), 2); break;
    case Kind::Product:
      if (!IsPlainProduct(part)) return f;
      value = std::move(value) / rest();
      break;
    case Kind::Quotient:
      value = place == 0 ? std::move(value) * Copy(Child(part, 1))
                         : Copy(Child(part, 0)) / std::move(value);
      break;
    case Kind::Power:
      if (place == 0) return f;
      value = Call(Predefined::Ln, std::move(value)) / Call(Predefined::Ln, Copy(Child(part, 0)));
      break;
    case Kind::Application: {
      const bool isLn = Is(Child(part, 0), Predefined::Ln);
      if (!isLn && !Is(Child(part, 0), Predefined::Exp)) return f;
      value = Call(isLn ? Predefined::Exp : Predefined::Ln, std::move(value));
      break;
    }
    default: return f;
  }
  return WithSolvedPutIn(std::move(f), Child(part, place), x, Simplified(std::move(value)));
}

}  // namespace

Term FindSelectedIntegral(std::span<const SelectedPart> parts) {
  Term integral = parts.empty() ? nullptr : IntegralAbove(parts.front().term);
  if (!integral) oRaiseError(Message::ByPartsNothingSelected);
  for (const SelectedPart& part : parts) {
    if (IntegralAbove(part.term) != integral)
      RaiseErrorAtTerm(Message::ByPartsNothingSelected, part.term);
    for (Term above = Parent(part.term); above != integral; above = Parent(above))
      if (!Is(above, Kind::Product) && !Is(above, Kind::Quotient) && !Is(above, Kind::Negation))
        RaiseErrorAtTerm(Message::ByPartsBadSelection, above);
  }
  return integral;
}

Term IntegrateByPartsStep(std::span<const SelectedPart> parts) {
  Term integral = FindSelectedIntegral(parts);
  const ScopedSet context(gNameContextTheory, EnclosingTheory(integral));
  const KnownPlaces outside(KnownPlaces::Around{integral}), inside(integral);
  Term x = FindDifferentialVariable(Child(integral, 0));
  std::optional<Parts> split = x ? SplitByPartsIntegrand(integral, parts) : std::nullopt;
  if (split) return PutInPlaceOf(integral, BuildByPartsResult(integral, std::move(*split), x));
  ReportErrorAtTerm(x ? Message::ByPartsBadSelection : Message::ByPartsNothingSelected, integral);
  return integral;
}

USubstitution PrepareUSubstitution(SelectedPart part) {
  Term integral = IntegralAbove(part.term);
  Term x = integral ? FindDifferentialVariable(Child(integral, 0)) : nullptr;
  OwnedTerm selected = x ? Copy(part.term) : OwnedTerm();
  // In sin^2(x) there is no sin(x) to select.
  if (IsPowerOfFunctionCall(selected)) {
    WriteOutPowerOfFunction(selected);
    selected = Take(selected, 0);
  }
  const std::vector<Term> run = x ? SelectedTerms({selected, part.code}) : std::vector<Term>();
  const auto holdsDifferential = [](Term term) { return Contains(term, IsDifferentialOperator); };
  if (run.empty() || std::ranges::any_of(run, holdsDifferential))
    RaiseErrorAtTerm(Message::BadSubstitutionSelection, part.term);

  const ScopedSet context(gNameContextTheory, EnclosingTheory(integral));
  const KnownPlaces outside(KnownPlaces::Around{integral}), inside(integral);
  Term u = GroupTerms(run);
  const OwnedTerm name = ChooseSubstitutionName(integral);
  OwnedTerm equation = Binary(Kind::Equal, Copy(name), Copy(u));
  // With y = x^2, the y of x y d x moves with x, too.
  const OwnedTerm inX = WithDefinitionsOpened(Copy(Child(integral, 0)), x);
  const OwnedTerm uInX = WithDefinitionsOpened(Copy(u), x);
  const OwnedTerm slope = WithParametersStill(Copy(uInX), x, [&](OwnedTerm still) {
    return FullySimplified(Unary(Kind::Derivative, Copy(x)) * std::move(still));
  });
  if (IsZeroTerm(slope)) RaiseErrorAtTerm(Message::BadSubstitutionSelection, equation);

  const auto withName = [&](Term f) { return Substituted(f, uInX, name); };
  const auto over = [&](OwnedTerm divisor, Term f) {
    return withName(Simplified(WithDifferentialOf(name, std::move(divisor), f)));
  };
  // Simplify may write u in its own way, but it may also cancel the slope: sqrt(x^2)/(2 x)
  OwnedTerm integrand = over(withName(slope), InMultiplesOf(slope, withName(inX), x));
  if (Occurs(x, integrand)) integrand = over(Copy(slope), inX);
  if (Occurs(x, integrand)) integrand = Substituted(integrand, Simplified(Copy(uInX)), name);
  // With u = x + 1, the x before sqrt(x + 1) is u - 1.
  if (Occurs(x, integrand))
    integrand = FullySimplified(WithSolvedPutIn(std::move(integrand), uInX, x, Copy(name)));
  if (Occurs(x, integrand)) RaiseErrorAtTerm(Message::BadSubstitutionSelection, equation);
  return {integral, std::move(equation), std::move(integrand)};
}

// integral of f(u) u' d x -> (integral of f(name) d name) at name = u
Term IntegrateByUSubStep(SelectedPart u) {
  auto [integral, equation, integrand] = PrepareUSubstitution(u);
  const ScopedSet context(gNameContextTheory, EnclosingTheory(integral));
  const KnownPlaces outside(KnownPlaces::Around{integral}), inside(integral);
  OwnedTerm atU =
      Binary(Kind::EvaluateAt, Unary(Kind::Integral, std::move(integrand)), std::move(equation));
  Term x = FindDifferentialVariable(Child(integral, 0));
  OwnedTerm confirmed =
      ChildCount(integral) > 1 ? ConfirmedDifference(atU, integral, x) : OwnedTerm();
  if (!confirmed && ChildCount(integral) > 1)
    RaiseErrorAtTerm(Message::IntegralNotReached, integral);
  OwnedTerm value = BetweenLimits(std::move(atU), integral, x);
  // Without Auto Simplify the steps are to be seen.
  if (confirmed && gRepeatSimplify) value = std::move(confirmed);
  return PutInPlaceOf(integral, Stabilized(std::move(value)));
}

std::vector<SelectedPart> FindRecordedParts(
    RecordedWords words,
    const std::function<RecordedWords(RecordedWords, SelectedPart&)>& findPart) {
  std::vector<SelectedPart> parts;
  while (!words.empty() && words.front() != kEndOfSelections && parts.size() < kMostRecordedParts)
    words = findPart(words, parts.emplace_back());
  if (parts.empty() || words.empty() || words.front() != kEndOfSelections)
    oRaiseError(Message::CorruptDerivation);
  return parts;
}

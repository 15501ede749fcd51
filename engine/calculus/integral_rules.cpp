/*
 * Answers an indefinite integral from a table of numbered rules. The rules are indexed by the key
 * of their integrand's shape, so an integrand meets just the rules that share its key. Each match
 * yields values for the rule's letters; these decide the proviso and are put into the answer,
 * which is then searched for divisions by zero, non-real values and reductions that would not end.
 * The first answer to pass wins, so the order of fits and rule numbers matters. Null stands for
 * "no answer" throughout.
 */
#include "engine/calculus/integral_rules.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "engine/algebra/formula.h"
#include "engine/calculus/integrate_private.h"
#include "engine/integrals/blocks.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/names/differential.h"
#include "engine/names/names.h"
#include "engine/numeric/evaluator.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"

using namespace formula;

namespace {

using namespace integral_table;

// The order counts: LoadIntegralRuleTable numbers the rules straight through, and hands each
// builder the running number rather than the place within its block.
constexpr Entry (*kBlockBuilders[])(int) = {
    BuildIntegralRulesBlock1,  BuildIntegralRulesBlock2,  BuildIntegralRulesBlock3,
    BuildIntegralRulesBlock4,  BuildIntegralRulesBlock5,  BuildIntegralRulesBlock6,
    BuildIntegralRulesBlock7,  BuildIntegralRulesBlock8,  BuildIntegralRulesBlock9,
    BuildIntegralRulesBlock10, BuildIntegralRulesBlock11, BuildIntegralRulesBlock12,
    BuildIntegralRulesBlock13, BuildIntegralRulesBlock14};

// By the key of their shape; each list by ascending number.
using RuleIndex = std::unordered_map<std::uint64_t, std::vector<IntegralRule>>;

RuleIndex IndexRules() {
  RuleIndex index;
  for (IntegralRule& rule : LoadIntegralRuleTable())
    index[rule.shape.key()].push_back(std::move(rule));
  return index;
}

// ---- Deciding conditions

// Nothing when the constant has a name without a value, and does not cancel.
std::optional<Complex> ValueOf(Term constant) {
  // Where a has no value, a - a cannot be evaluated but still expands to zero, and so gets the
  // value 0.
  if (const auto value = Attempt([&] { return EvaluateToComplex(constant); })) return value;
  return ExpandsToZero(constant) ? std::optional(Complex{0, 0}) : std::nullopt;
}

// Nothing when the condition cannot be decided.
std::optional<bool> Decide(Term condition) {
  // A condition that could not be instantiated is false, not undecided, so its row or rule drops
  // out.
  if (!condition || Contains(condition, IsPlaceholderTerm)) return false;
  if (const auto truth = Attempt([&] { return EvaluateToReal(condition); })) return *truth == 1;
  // Without values, a relation is decided only if its sides cancel: a <= a is then true and a < a
  // false.
  if (!ExpandsToZero(Copy(Child(condition, 0)) - Copy(Child(condition, 1)))) return std::nullopt;
  return Is(condition, Kind::Equal) || Is(condition, Kind::LessOrEqual) ||
         Is(condition, Kind::GreaterOrEqual);
}

// ---- Instantiation

// A missing name is declared without a question. Null when its text is taken.
OwnedTerm NameInNotebook(Predefined number) {
  if (Term declaration = FindPredefinedDeclaration(number))
    return Own(NewVariableReference(declaration));
  Term theory = gNameContextTheory ? gNameContextTheory : gCurrentNotebookRoot;
  // The text is already declared as something else. Null then spreads upward and the whole formula
  // is given up.
  if (!theory || FindDeclaration(theory, PredefinedNameText(number))) return {};
  while (Parent(theory)) theory = Parent(theory);
  return Own(NewVariableReference(DeclarePredefinedName(theory, number)));
}

// Rebuilds a formula of the table as a new term with the matched values in place of the wildcards.
// Both fields are borrowed and must outlive it. A child that comes out null makes its parent null,
// except for a condition, which then counts as false.
struct Instantiation {
  OwnedTerm of(Term formula) const {
    if (const Predefined name = NameOf(formula); name != Predefined::None)
      return NameInNotebook(name);
    if (Is(formula, Kind::Wildcard)) {
      const char letter = WildcardLetter(formula);
      return letter == integral_table::x.letter ? Copy(variable) : letters[letter].newTerm();
    }
    if (IsAtomTerm(formula)) return Copy(formula);
    return Is(formula, Kind::Conditional) ? ofConditional(formula) : ofChildren(formula);
  }

  OwnedTerm ofChildren(Term formula) const {
    // A matrix is copied whole because a new n-ary node is told only its kind and child count, not
    // its rows and columns. Its elements are replaced below like other children.
    OwnedTerm term(Is(formula, Kind::Matrix) ? CopyTerm(formula)
                                             : NewNaryTerm(KindOf(formula), ChildCount(formula)));
    for (int i = 0; i < ChildCount(formula); ++i) {
      OwnedTerm child = of(Child(formula, i));
      if (!child) return {};
      Put(term, i, std::move(child));
    }
    return term;
  }

  // The first true row; all rows when one before it cannot be decided.
  OwnedTerm ofConditional(Term conditional) const {
    // Column 0 holds the values, column 1 the conditions. False, true, undecided gives the second
    // value; false, undecided, true keeps the whole conditional, since the second row might hold.
    // If all are false there is no answer.
    Term rows = Child(conditional, 0);
    for (int row = 0; row < GetMatrixDims(rows).rows; ++row) {
      const auto truth = Decide(of(MatrixElement(rows, row, 1)));
      if (!truth) return ofChildren(conditional);
      if (*truth) return of(MatrixElement(rows, row, 0));
    }
    return {};
  }

  const LetterValues& letters;
  Term variable;
};

// ---- Whether an answer is sound

bool IsNonReal(Term constant) {
  // A constant without a finite value is not called non-real.
  const auto value = FiniteValueOf(constant);
  return value && value->im != 0;
}

// A sum that is all rounding error counts too.
bool IsZeroConstant(Term constant) {
  const auto value = ValueOf(constant);
  if (!value) return false;
  // The tolerance is scaled by the first summand: 0.1 + 0.2 - 0.3 leaves about 5.6e-17, which is
  // measured against 0.1. Anything but a sum must be exactly zero.
  const auto first = Is(constant, Kind::Sum) ? FiniteValueOf(Child(constant, 0)) : std::nullopt;
  const double noise = first ? gNumericTolerance * std::hypot(first->re, first->im) : 0;
  return std::hypot(value->re, value->im) <= noise;
}

// Simplify writes sqrt(-c) as i sqrt(c), so a Constant under a root is taken for positive.
bool IsRootOfNegation(Term term) {
  // An exponent such as 1/2 or 3/4 makes an even root, 1/3 does not.
  const auto exponent = Is(term, Kind::Power) ? AsFraction(Child(term, 1)) : std::nullopt;
  const bool isEvenRoot = exponent ? !IsOdd(exponent->denominator) : Is(term, Kind::SquareRoot);
  return isEvenRoot && Is(SimplifiedTwice(Copy(Child(term, 0))), Kind::Negation);
}

struct AnswerCheck {
  bool accepts(Term term) const {
    return std::ranges::all_of(Children(term), [&](Term child) { return accepts(child); }) &&
           !dividesByZero(term) && !leavesTheReals(term) &&
           !(Is(term, Kind::Integral) && runsAway(term));
  }

  // Goes through factors and bases first, so that (x (a - a))^2 is found to vanish although it
  // contains the variable. What is left must be free of the variable to be tested as a constant.
  bool vanishes(Term term) const {
    if (Is(term, Kind::Product) || Is(term, Kind::Negation))
      return std::ranges::any_of(Children(term), [&](Term factor) { return vanishes(factor); });
    if (IsPowerOrRoot(term)) return vanishes(Child(term, 0));
    return IsFreeOf(term, variable) && IsZeroConstant(term);
  }

  bool dividesByZero(Term term) const {
    return Is(term, Kind::Quotient) && vanishes(Child(term, 1));
  }

  bool leavesTheReals(Term term) const {
    // ln |u| is an antiderivative of u'/u only while u is real.
    if (hasComplexLetter) return Is(term, Kind::AbsoluteValue);
    // Only constant powers, roots and calls are evaluated: ln(-2) has an imaginary part and is
    // refused. One without a value is judged by its form, unless the rule distinguishes the signs
    // itself.
    if (!(IsPowerOrRoot(term) || Is(term, Kind::Application)) || !IsFreeOf(term, variable))
      return false;
    const auto value = Attempt([&] { return EvaluateToComplex(term); });
    if (value && (!std::isfinite(value->re) || value->im != 0)) return true;
    return !signsAreCases && IsRootOfNegation(term);
  }

  // A reduction formula that has counted an exponent down past zero would never stop.
  bool runsAway(Term term) const {
    // The instantiated exponent is not simplified yet, so a counted-down one is still a sum. For n
    // - 2, n = 1 gives -1 and is refused, while n = 2 gives 0 and passes. An exponent without a
    // value passes too.
    if (Is(term, Kind::Power) && Is(Child(term, 1), Kind::Sum)) {
      const auto exponent = FiniteValueOf(Child(term, 1));
      if (exponent && exponent->re < 0) return true;
    }
    return std::ranges::any_of(Children(term), [&](Term child) { return runsAway(child); });
  }

  Term variable;
  bool hasComplexLetter;
  bool signsAreCases;  // the rule itself asks for the signs of its letters
};

bool HasComplexLetter(const LetterValues& letters) {
  // The search for the imaginary unit catches a value such as i k, where k has no value and
  // IsNonReal cannot tell.
  return std::ranges::any_of(std::initializer_list<Letter>{a, b, c, d, p, q}, [&](Letter wildcard) {
    Term magnitude = letters[wildcard.letter].magnitude;
    return magnitude && (IsNonReal(magnitude) || Contains(magnitude, IsImaginaryUnit));
  });
}

OwnedTerm IntegrandOf(Term open) { return FactorsBeforeDifferential(Child(open, 0)); }

// 1/(b + b sin x) -> 1/(1 + sin x) goes round in a circle when b is 1.
bool LeadsBackTo(Term answer, Term integrand) {
  // The integrand in the answer still has the letters' values just filled in, so it is simplified
  // before the comparison.
  if (Is(answer, Kind::Integral))
    return TermsEqualNumerically(SimplifiedTwice(IntegrandOf(answer)), integrand);
  return std::ranges::any_of(Children(answer),
                             [&](Term child) { return LeadsBackTo(child, integrand); });
}

OwnedTerm FirstAnswer(const IntegrandShape& shape, std::initializer_list<Fit> fits, Term integrand,
                      Term variable) {
  // Built on the first lookup and kept from then on.
  static const RuleIndex index = IndexRules();
  const auto candidates = index.find(shape.key());
  if (candidates == index.end()) return {};
  // The fit is the outer loop: a literal fit of a late rule beats a loose fit of an early one. A
  // rejected answer just moves the search on to the next match.
  for (const Fit fit : fits)
    for (const IntegralRule& rule : candidates->second)
      for (const LetterValues& letters : MatchShape(rule.shape, shape, fit))
        if (OwnedTerm answer = AnswerOfRule(rule, letters, variable);
            answer && !LeadsBackTo(answer, integrand))
          return answer;
  return {};
}

// A reduction formula may end in an integral times zero.
bool LeavesAnIntegral(Term answer) {
  if (Is(answer, Kind::Integral)) return true;
  // With n = 1, (n - 1) times an integral leaves none, as the factor is zero. Factors that hold an
  // integral themselves are not evaluated.
  const auto isZero = [](Term factor) {
    return !LeavesAnIntegral(factor) && IsZeroConstant(factor);
  };
  return std::ranges::any_of(Children(answer), LeavesAnIntegral) &&
         !(Is(answer, Kind::Product) && std::ranges::any_of(Children(answer), isZero));
}

// The integral of 0 becomes the arbitrary constant. A reduction formula gets it at its last step.
OwnedTerm WithIntegralOfZero(OwnedTerm answer) {
  if (LeavesAnIntegral(answer)) return answer;
  return std::move(answer) + Unary(Kind::Integral, Int(0));
}

}  // namespace

std::vector<IntegralRule> LoadIntegralRuleTable() {
  std::vector<IntegralRule> rules;
  int number = 0;
  for (const auto build : kBlockBuilders) {
    for (int i = 0; i < kBlockSize; ++i) {
      const auto [integrand, answer, proviso] = build(++number);
      // An empty entry still uses up its number, so the numbers after it do not shift.
      if (!integrand.term) continue;
      rules.push_back({number, Own(integrand.term), Own(answer.term), Own(proviso.term)});
      // The rule owns the integrand by now, but the term itself has not moved, so the plain
      // pointer is still good.
      rules.back().shape = IntegrandShape::of(integrand.term, nullptr);
    }
  }
  return rules;
}

OwnedTerm InstantiateFormula(Term formula, const LetterValues& letters, Term variable) {
  return Instantiation{letters, variable}.of(formula);
}

OwnedTerm AnswerOfRule(const IntegralRule& rule, const LetterValues& letters, Term variable) {
  const bool isComplex = HasComplexLetter(letters);
  // An undecided proviso lets the rule through, since an empty optional does not equal false. With
  // a complex letter, any rule that has a proviso is refused.
  if (rule.proviso &&
      (isComplex || Decide(InstantiateFormula(rule.proviso, letters, variable)) == false))
    return {};
  OwnedTerm answer = InstantiateFormula(rule.answer, letters, variable);
  const AnswerCheck check{variable, isComplex, Is(rule.answer, Kind::Conditional)};
  return answer && check.accepts(answer) ? std::move(answer) : OwnedTerm{};
}

OwnedTerm LookUpIntegralRule(Term open) {
  // An integral with limits has more children and is not looked up here.
  const OwnedTerm integrand = ChildCount(open) == 1 ? IntegrandOf(open) : OwnedTerm{};
  if (!integrand) return {};
  // Borrowed from the open integral, which must stay alive during the lookup.
  Term variable = LastChild(Child(open, 0));
  const IntegrandShape shape = IntegrandShape::of(integrand, variable);

  // The closer the fit, the tidier the answer.
  OwnedTerm answer = FirstAnswer(shape, {Fit::Literal, Fit::Loose}, integrand, variable);
  // Lifting changes a shape in place, so it is done on a second one. The degenerate fit below
  // still needs the first, and is tried only when all closer fits have failed.
  if (!answer)
    if (auto lifted = IntegrandShape::of(integrand, variable); lifted.liftReciprocalFunctions())
      answer = FirstAnswer(lifted, {Fit::Literal, Fit::Loose}, integrand, variable);
  if (!answer) answer = FirstAnswer(shape, {Fit::Degenerate}, integrand, variable);
  return answer ? WithIntegralOfZero(std::move(answer)) : OwnedTerm{};
}

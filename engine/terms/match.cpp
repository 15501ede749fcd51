/*
 * Compares terms node by node and, with patterns, binds wildcards to the parts they meet.
 * Matcher::match normalizes both sides, treats the special cases and hands equal kinds to a
 * function from kMatchKindTable, which may call match again for the children. TermsEqual,
 * TermsEqualNumerically and MatchPattern each start a Matcher in a mode of their own. Bindings
 * gather in a PatternMatch, from which InstantiatePattern fills a replacement. Substitution finds
 * its places with TermsEqual and inserts copies.
 */
#include "engine/terms/match.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/names/binding.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/build.h"
#include "engine/terms/matcher.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "engine/terms/owned.h"
#include "engine/terms/special_names.h"

namespace {

using Mode = Matcher::Mode;

// ---- Mathematics

bool NeverEqual(Matcher&, Term, Term) { return false; }

// Stops at the first pair that differs. Wildcards bound before that stay bound, so a caller that
// tries another way must undo them.
bool MatchChildren(Matcher& m, Term a, Term b) {
  if (ChildCount(a) != ChildCount(b)) return false;
  for (int i = 0; i < ChildCount(a); ++i)
    if (!m.match(Child(a, i), Child(b, i))) return false;
  return true;
}

bool MatchSumOrProduct(Matcher& m, Term a, Term b) {
  if (!m.isPattern()) return MatchChildren(m, a, b);
  // Against ?x + 1, the sum 1 + y first binds ?x to 1 and then fails on y. That binding must go
  // before the reordered attempt.
  const std::size_t mark = m.mark();
  if (MatchChildren(m, a, b)) return true;
  m.undo(mark);
  return m.matchReordered(a, b);
}

// With Auto Casing, each integral of 0 stands for a constant of its own.
bool MatchIntegrals(Matcher& m, Term a, Term b) {
  if (!MatchChildren(m, a, b)) return false;
  // One child means an integral without limits; with limits, integrals of 0 are compared like
  // others.
  return m.mode == Mode::Numeric || !gEngineOptions->autoCasing || ChildCount(a) != 1 ||
         !IsZeroTerm(Child(a, 0));
}

// The limits from above and from below may differ, so one must not cancel the other.
bool MatchLimits(Matcher& m, Term a, Term b) {
  return DirectionOfLimit(a) == DirectionOfLimit(b) && MatchChildren(m, a, b);
}

bool MatchMatrices(Matcher& m, Term a, Term b) {
  // A 2 by 3 and a 3 by 2 matrix have six elements each, so the child count alone cannot tell them
  // apart.
  return GetMatrixDims(a) == GetMatrixDims(b) && MatchChildren(m, a, b);
}

// Outside numeric mode a placeholder equals nothing, not even itself.
bool MatchPlaceholders(Matcher& m, Term, Term) { return m.mode == Mode::Numeric; }
bool MatchIntegers(Matcher&, Term a, Term b) { return IntegerValue(a) == IntegerValue(b); }
bool MatchTexts(Matcher&, Term a, Term b) { return LeafText(a) == LeafText(b); }

bool MatchReals(Matcher&, Term a, Term b) {
  // Halved, so that the sum of two huge numbers stays finite.
  const double x = RealValue(a) / 2, y = RealValue(b) / 2;
  // The first test is needed for two zeros, where 0 < 0 is false, and for equal infinities, whose
  // difference is not a number. Otherwise the difference counts in proportion: 100 and 102 become
  // 50 and 51, and 1 is compared with the tolerance times 101.
  return x == y || std::abs(x - y) < gNumericTolerance * std::abs(x + y);
}

bool MatchDeclarations(Matcher&, Term a, Term b) {
  return NameText(a) == NameText(b) &&
         ClassOfDeclaration(a).written() == ClassOfDeclaration(b).written() &&
         NumberOfDeclaration(a) == NumberOfDeclaration(b);
}

// Like declarations in different theories, as in a copy of a notebook, declare the same name.
bool MatchDeclaredNames(Matcher& m, Term a, Term b) {
  // Two declarations under the same parent stay different names however alike they are.
  Term first = DeclarationOf(a), second = DeclarationOf(b);
  return first == second ||
         (Parent(first) != Parent(second) && MatchDeclarations(m, first, second));
}

// ---- Statements

bool MatchStatements(Matcher& m, Term a, Term b) {
  if (ChildCount(a) != ChildCount(b)) return false;
  for (int i = FirstBodyChild(a); i < ChildCount(a); ++i)
    if (!m.match(Child(a, i), Child(b, i))) return false;
  return true;
}

bool MatchPlots(Matcher& m, Term a, Term b) {
  return MatchStatements(m, a, b) && SettingsOfPlot(a).buttonCodes == SettingsOfPlot(b).buttonCodes;
}

bool MatchGraphs(Matcher& m, Term a, Term b) {
  using enum GraphButton;
  constexpr int kComparedBits = GraphBit::ShowDetails | GraphBit::KnifeMode | GraphBit::Animated;
  for (GraphButton button : {Speed, Mode, Aspect, Cropping})
    if (GraphButtonCode(a, button) != GraphButtonCode(b, button)) return false;
  // The exclusive or leaves the bits that differ, of which only those in the mask count.
  return ((StateOfGraph(a).bits ^ StateOfGraph(b).bits) & kComparedBits) == 0 &&
         StateOfGraph(a).resolution == StateOfGraph(b).resolution &&
         GraphFrame(a).right == GraphFrame(b).right &&
         GraphFrame(a).bottom == GraphFrame(b).bottom && MatchStatements(m, a, b);
}

bool MatchGraphs3D(Matcher& m, Term a, Term b) {
  constexpr float kViewTolerance = 0.0001f;
  const auto near = [](float x, float y) { return std::abs(x - y) <= kViewTolerance; };
  return GraphButtonCode(a, GraphButton::Perspective) ==
             GraphButtonCode(b, GraphButton::Perspective) &&
         std::ranges::equal(ViewMatrixOf(a), ViewMatrixOf(b), near) && MatchGraphs(m, a, b);
}

// Later entries replace earlier ones, so declarations, plots and graphs must follow
// kStatementKinds. Parentheses and Numeral have no entry and match nothing as they stand;
// Normalized works on both before the lookup.
constexpr auto kMatchKindTable =
    KindTable<bool (*)(Matcher&, Term, Term)>(NeverEqual)
        .with(
            {Kind::Negation, Kind::Quotient, Kind::Power, Kind::SquareRoot, Kind::Root,
             Kind::Factorial, Kind::AbsoluteValue, Kind::Subscript, Kind::Application, Kind::Range,
             Kind::List, Kind::Conditional, Kind::Adjoint, Kind::CrossProduct, Kind::DotProduct,
             Kind::Derivative, Kind::Summation, Kind::IteratedProduct, Kind::EvaluateAt},
            MatchChildren)
        .with(kRelationKinds, MatchChildren)
        .with({Kind::Sum, Kind::Product}, MatchSumOrProduct)
        .with(Kind::Integral, MatchIntegrals)
        .with(Kind::Limit, MatchLimits)
        .with(Kind::Matrix, MatchMatrices)
        .with(Kind::Placeholder, MatchPlaceholders)
        .with(Kind::Integer, MatchIntegers)
        .with(Kind::Real, MatchReals)
        .with({Kind::Name, Kind::Wildcard}, MatchTexts)
        .with(Kind::DeclaredName, MatchDeclaredNames)
        .with(kStatementKinds, MatchStatements)
        .with(Kind::Declaration, MatchDeclarations)
        .with(kPlotKinds, MatchPlots)
        .with(Kind::Graph2D, MatchGraphs)
        .with(Kind::Graph3D, MatchGraphs3D);

Term Normalized(Term term) {
  term = SkipParentheses(term);
  if (term && HasTextPayload(term)) NormalizeNameOrNumeral(term);
  return term;
}

bool IsIntegerEqualToReal(Term integer, Term real) {
  return Is(integer, Kind::Integer) && IsNumberEqualTo(real, IntegerValue(integer));
}

// Puts a copy of the rest beside the term. A term of another kind first gets a node of that kind
// around it: with Sum, r and a rest p before it become p + r.
Term JoinRest(Term term, Kind kind, Term rest, bool before) {
  if (!rest) return term;
  if (!Is(term, kind)) term = NewUnaryTerm(kind, term);
  InsertTermChild(term, before ? 0 : ChildCount(term), CopyTerm(rest));
  return term;
}

// The k of "f(?k) = ?k^2", where the letter means nothing: f(1/2) is a call, too.
bool IsArgumentOfDefinition(Term wildcard) {
  const Term arguments = Parent(wildcard);
  // In f(?a, ?b) a matrix of arguments stands between the wildcard and the call.
  const Term call = Is(arguments, Kind::Matrix) ? Parent(arguments) : arguments;
  return Is(call, Kind::Application) && Is(Parent(call), Kind::Equal) && IndexInParent(call) == 0 &&
         PredefinedNumberOfTerm(BaseName(Child(call, 0))) == Predefined::None;
}

void SubstituteBelow(Term tree, Term old, Term replacement) {
  if (!tree) return;
  for (int i = FirstBodyChild(tree); i < ChildCount(tree); ++i) {
    // What has been inserted is not searched again, so replacing x by x + 1 comes to an end.
    if (TermsEqual(Child(tree, i), old) && !IsPartOfName(Child(tree, i), replacement))
      SetChild(tree, i, CopyTerm(replacement));
    else
      SubstituteBelow(Child(tree, i), old, replacement);
  }
}

}  // namespace

Term PatternMatch::find(char letter) const {
  const auto binding = std::ranges::find(bindings, letter, &WildcardBinding::letter);
  return binding == bindings.end() ? nullptr : binding->term.get();
}

bool Matcher::match(Term term, Term pattern) {
  term = Normalized(term);
  pattern = Normalized(pattern);
  if (!term || !pattern) return term == pattern;
  // Comes before the kinds are compared, since a wildcard may stand for a term of another kind.
  if (isPattern() && Is(pattern, Kind::Wildcard)) return bindWildcard(term, pattern);
  if (isPattern() && IsPowerOfFunctionCall(term) != IsPowerOfFunctionCall(pattern)) {
    const bool isRaised = IsPowerOfFunctionCall(term);
    // Written out on a copy, so the caller's term stays as it is. Bindings outlive this copy
    // because bindWildcard stores copies of its own.
    const OwnedTerm plain(CopyTerm(isRaised ? term : pattern));
    WriteOutPowerOfFunction(plain);
    return isRaised ? match(plain, pattern) : match(term, plain);
  }
  if (KindOf(term) != KindOf(pattern)) {
    return mode == Mode::Numeric &&
           (IsIntegerEqualToReal(term, pattern) || IsIntegerEqualToReal(pattern, term));
  }
  ++depth;
  const bool equal = kMatchKindTable[KindOf(term)](*this, term, pattern);
  --depth;
  return equal;
}

bool Matcher::bindWildcard(Term term, Term wildcard) {
  // The first binding decides: ?a + ?a accepts 2 + 2 but not 2 + 3, where ?a is already 2.
  if (Term binding = result->find(WildcardLetter(wildcard))) return TermsEqual(term, binding);
  if (!IsArgumentOfDefinition(wildcard) && !WildcardAccepts(term, wildcard)) return false;
  if (mode == Mode::Pattern)
    result->bindings.push_back({WildcardLetter(wildcard), OwnedTerm(CopyTerm(term))});
  return true;
}

bool TermsEqual(Term a, Term b) { return Matcher{Mode::Exact}.match(a, b); }
bool TermsEqualNumerically(Term a, Term b) { return Matcher{Mode::Numeric}.match(a, b); }

// True when each term of one sum is the negation of the term at the same place in the other: x - y
// and -x + y pass, x - y and x - y do not. The order and the count must agree.
bool SumsEqualTermwise(Term a, Term b) {
  const auto areOpposite = [](Term x, Term y) {
    if (Is(x, Kind::Negation) == Is(y, Kind::Negation)) return false;
    return Is(x, Kind::Negation) ? TermsEqual(Child(x, 0), y) : TermsEqual(x, Child(y, 0));
  };
  return Is(a, Kind::Sum) && Is(b, Kind::Sum) &&
         std::ranges::equal(Children(a), Children(b), areOpposite);
}

std::optional<PatternMatch> MatchPattern(Term term, Term pattern) {
  // A term equal to the pattern as it stands matches without bindings, and the result then names
  // no pattern.
  if (TermsEqual(term, pattern)) return PatternMatch{};
  PatternMatch match{pattern};
  if (!Matcher{Mode::Pattern, &match}.match(term, pattern)) return std::nullopt;
  return match;
}

Term InstantiatePattern(Term replacement, const PatternMatch& match) {
  const auto binding = [&](Term wildcard) { return match.find(WildcardLetter(wildcard)); };
  // Uses up the replacement. With the kind Sum, p before and q after, a filled replacement r
  // becomes p + r + q.
  const Term result = JoinRest(FillWildcards(replacement, match.pattern, binding), match.restKind,
                               match.restBefore, true);
  return JoinRest(result, match.restKind, match.restAfter, false);
}

Term FillWildcards(Term term, Term pattern, const std::function<Term(Term)>& termFor) {
  OwnedTerm owned(term);  // copying a large term can be interrupted
  // Collected before anything is replaced, so the tree does not change during the walk and
  // wildcards inside inserted terms are left alone.
  std::vector<Term> wildcards;
  WalkTermTree(term, [&](Term part) {
    if (Is(part, Kind::Wildcard) && termFor(part)) wildcards.push_back(part);
  });
  for (Term wildcard : wildcards) MakeRoomFor(termFor(wildcard), wildcard, pattern);
  for (Term wildcard : wildcards) {
    // When the whole term is the wildcard, there is no slot within it to set; owned then frees the
    // old term.
    if (wildcard == term) return CopyTerm(termFor(wildcard));
    SetChild(Parent(wildcard), IndexInParent(wildcard), CopyTerm(termFor(wildcard)));
  }
  return owned.release();
}

bool WildcardAccepts(Term term, Term wildcard) {
  // Unsigned, so that a character beyond 127 falls into the last group and not, as a negative
  // number, into the first. By these ranges ?n takes 3 but not 1/2, and ?p takes any term.
  const unsigned char letter = WildcardLetter(wildcard);
  if (letter <= 'h') return IsFreeOfVariables(term);
  if (letter <= 'n') return Is(term, Kind::Integer);
  if (letter <= 'r') return true;
  return TermClass(term) == NameClass::Variable || IsFreeOfVariables(term);
}

Term SubstituteSubterm(Term tree, Term old, Term replacement) {
  OwnedTerm owned(tree);  // copying a large term can be interrupted
  // SubstituteBelow looks only at children, so the root is compared here. The tree is used up
  // either way; the other two terms stay the caller's.
  if (TermsEqual(tree, old)) return CopyTerm(replacement);
  SubstituteBelow(tree, old, replacement);
  return owned.release();
}

bool IsPartOfName(Term term, Term replacement) {
  // Guards the x of a variable x_1: when x and its replacement are both of a class below Matrix,
  // replacing x by 5 leaves x_1 alone. With a matrix or a higher class on either side, x_1 may be
  // an element and is replaced too, unless it has a definition of its own in sight.
  Term subscripted = Parent(term);
  if (!Is(subscripted, Kind::Subscript) || Child(subscripted, 0) != term ||
      !IsVariableTerm(subscripted))
    return false;
  // Beside the force F_1 = (3, 4), F_1 is no element of F.
  return (TermClass(term) < NameClass::Matrix && TermClass(replacement) < NameClass::Matrix) ||
         (FindVarRecord(subscripted) && DefinitionInSight(subscripted));
}

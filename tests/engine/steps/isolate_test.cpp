/*
 * Checks the step that isolates the selected part of a relation or moves a number to its other
 * side. A run yields cases, each with a relation, the conditions above it and the choices that
 * lead there. Random relations are solved and then compared numerically: input and cases must be
 * true for the same values of x, y, a and b, and replaying the choices on a fresh copy must give
 * the same text. Fixed examples cover the nesting of case theories, outdated choices and an empty
 * selection. In the texts, @ stands before the selected term.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "engine/names/declarations.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/name_values.h"
#include "engine/steps/isolate_core.h"
#include "engine/terms/build.h"
#include "engine/terms/options.h"
#include "tests/support/scratch_theory.h"
#include "tests/support/test_root.h"

namespace {

using Words = std::vector<std::int32_t>;

IsolateRun RunOn(const ScratchTheory& scratch, IsolateGoal goal = IsolateGoal::Isolate) {
  return IsolateRun(AnalyseIsolateSelection(scratch.parts()).value(), goal);
}

// Works on a theory of its own, so the result depends on nothing but the text and the choices. An
// error comes back as ! and its number, which lets a table of expected texts hold both.
std::string Replayed(std::string_view relation, const Words& choices,
                     IsolateGoal goal = IsolateGoal::Isolate) {
  const ScratchTheory scratch(ReadCaseTerm(relation));
  std::string text;
  const Message error = oCatchError([&] { text = CaseText(RunOn(scratch, goal).replay(choices)); });
  return error == Message::None ? text : '!' + std::to_string(static_cast<int>(error));
}

// ---- Random relations

// Operators around #, N being a number. These take every real value once;
constexpr std::string_view kOneToOne[] = {"+(#,N)", "+(N,#,N)", "-(#)",   "*(N,#)", "*(N,#,N)",
                                          "/(#,N)", "((#)",     "^(#,3)", "$(#,3)", ";(sinh,#)"};
// these take their values twice;
constexpr std::string_view kEven[] = {"^(#,2)", "^(#,4)"};
// and these have a pole, or a domain or range with an end.
constexpr std::string_view kPartial[] = {"/(N,#)",      "^(#,-(1))",   "%(#)",    "^(#,/(1,2))",
                                         "^(2,#)",      "^(/(1,3),#)", ";(ln,#)", ";(_(log,0.5),#)",
                                         ";(arctan,#)", ";(arccos,#)"};
// The letters a and b have no known sign, so dividing an inequality by them needs a case for each
// sign.
constexpr std::string_view kNumbers[] = {"2", "3", "-(2)", "/(1,2)", "-(0.75)", "a", "b"};

struct Dice {
  std::mt19937 engine{20240607};

  // The C++ standard fixes the output of mt19937 but not that of its distributions, so plain
  // remainders give the same relations with any library. A count of 0 is not allowed.
  std::size_t below(std::size_t n) { return engine() % n; }
  std::string_view among(std::span<const std::string_view> texts) {
    return texts[below(texts.size())];
  }
  // Lies between -3.00005 and 2.99995. The half keeps it from being 0 or any other whole number.
  double number() { return (engine() % 60001 - 30000.5) / 10000; }
};

struct Side {
  std::string text;
  // Set as soon as one partial operator is used, since the cases are then compared only near the
  // boundary.
  bool isPartial = false;
};

// Isolate gets x selected, Move Over a number. The second root of an even power could lie outside
// the range of a partial operator, so none stands inside one.
Side RandomSide(Dice& dice, IsolateGoal goal) {
  Side side{goal == IsolateGoal::Isolate ? "@x" : "x"};
  std::string& text = side.text;
  // Builds from the inside out, with the text so far taking the place of # in the next operator: x
  // may become +(x,N) and then *(N,+(x,N)).
  for (int layers = 1 + dice.below(4); layers > 0; --layers) {
    // One in five layers is partial and one in five even, but an even one gives way to a
    // one-to-one operator once a partial one is inside.
    const std::size_t family = dice.below(5);
    side.isPartial |= family == 0;
    std::string layer(family == 0                      ? dice.among(kPartial)
                      : family == 1 && !side.isPartial ? dice.among(kEven)
                                                       : dice.among(kOneToOne));
    text = layer.replace(layer.find('#'), 1, text);
  }
  if (goal == IsolateGoal::MoveOver) {
    if (text.find('N') == text.npos) text = "*(N," + text + ")";
    // The mark has to go in while N still shows where the numbers are; the loop below replaces
    // them.
    text.insert(dice.below(2) ? text.find('N') : text.rfind('N'), "@");
  }
  // None of the numbers contains an N, so each pass leaves one fewer and the loop ends.
  for (std::size_t at; (at = text.find('N')) != text.npos;)
    text.replace(at, 1, dice.among(kNumbers));
  return side;
}

std::optional<double> RealValueOf(Term term) {
  constexpr double kLargest = 1e6;
  const auto [re, im] = EvaluateToComplex(term);
  // NaN and infinity fail the comparison too, so they count as having no real value.
  return im == 0 && std::abs(re) < kLargest ? std::optional(re) : std::nullopt;
}

// A real result is not enough: the square of the root of -2 is real although the root is not. The
// function name of an application has no value of its own, so only the argument is followed.
bool IsRealThroughout(Term term) {
  if (Is(term, Kind::Application)) return RealValueOf(term) && IsRealThroughout(Child(term, 1));
  return RealValueOf(term) && std::ranges::all_of(Children(term), IsRealThroughout);
}

bool Holds(Term relation) {
  // A product of relations stands for all of them together.
  if (Is(relation, Kind::Product)) return std::ranges::all_of(Children(relation), Holds);
  if (!Is(relation, Kind::Equal)) return EvaluateToReal(relation) == 1;
  const Complex left = EvaluateToComplex(Child(relation, 0));
  // Equations allow for rounding, relative to large values and absolute near 0. A NaN on either
  // side makes the comparison false, so the equation does not hold.
  return ComplexMagnitude(left - EvaluateToComplex(Child(relation, 1))) <
         1e-7 * (1 + ComplexMagnitude(left));
}

bool Applies(const IsolatedCase& each) {
  return std::ranges::all_of(ConditionsAbove(each.relation), Holds);
}

bool AnyHolds(const std::vector<IsolatedCase>& cases) {
  // A case counts only where the conditions above it are met, so its relation alone says nothing
  // about other values.
  return std::ranges::any_of(cases,
                             [](auto& each) { return Applies(each) && Holds(each.relation); });
}

// Compares a relation between f(x) and y with its cases, for random x, a, b and for y = f(x).
class Comparison {
 public:
  Comparison(Dice& dice, Term input, Term f, const std::vector<IsolatedCase>& cases)
      : dice_(dice), input_(input), f_(f), cases_(cases) {
    a_.set(dice.number());
    b_.set(dice.number());
    const double x = dice.number();
    // First x is moved by a millionth to see how f reacts, then it is set to the point that the
    // checks use.
    x_.set(x * (1 + kNudge));
    const double beside = RealValueOf(f).value_or(0);
    x_.set(x);
    // Leaving here keeps the boundary at 0, which isUsable turns down.
    if (!IsRealThroughout(f)) return;
    boundary_ = *RealValueOf(f);
    // This is the relative change of f for a relative change of x: about 3 for x^3, whatever x is.
    sensitivity_ = std::abs(beside / boundary_ - 1) / kNudge;
  }

  // Where f is flat or steep, rounding decides.
  bool isUsable() const {
    return std::abs(boundary_) > 1e-2 && sensitivity_ > 1e-2 && sensitivity_ < 1e2;
  }

  // That is all that partial operators promise.
  bool agreesNearTheBoundary() {
    y_.set(boundary_);
    if (Is(input_, Kind::Equal)) return AnyHolds(cases_);
    // An inequality is tried a millionth below and above f(x) but not at it, where rounding would
    // decide.
    return std::ranges::all_of(std::array{1 - kNudge, 1 + kNudge}, [&](double factor) {
      y_.set(boundary_ * factor);
      return AnyHolds(cases_) == Holds(input_);
    });
  }

  // For an equation, at each real root that a case names; else at any other x.
  bool agreesElsewhere() {
    y_.set(boundary_);
    x_.set(dice_.number());
    if (!Is(input_, Kind::Equal)) return !RealValueOf(f_) || AnyHolds(cases_) == Holds(input_);
    return std::ranges::all_of(cases_, [&](const IsolatedCase& each) {
      // A random x would hardly ever solve an equation, so the roots named by the cases are put
      // back into the input. This finds false roots, not missing ones.
      const auto root = RealValueOf(Child(each.relation, 1));
      if (!root || CaseText(Child(each.relation, 0)) != "x" || !Applies(each)) return true;
      x_.set(*root);
      return Holds(input_);
    });
  }

 private:
  static constexpr double kNudge = 1e-6;

  Dice& dice_;
  Term input_;
  Term f_;
  const std::vector<IsolatedCase>& cases_;
  // The terms must be declared before the scopes, which refer to its children: members are made in
  // this order and destroyed in reverse.
  OwnedTerm names_ = ReadCaseTerm("m1x4(x,y,a,b)");
  NameValueScope x_{Child(names_, 0)}, y_{Child(names_, 1)};
  NameValueScope a_{Child(names_, 2)}, b_{Child(names_, 3)};
  double boundary_ = 0;
  double sensitivity_ = 0;
};

TEST(Isolate, AnInequalityKeepsItsSolutionsOnBothSidesOfAPole) {
  const TestRoot root;
  Dice dice;
  constexpr std::string_view kPoles[] = {"/(2,#)",    "/(-(3),#)", "/(a,#)",     "^(#,-(1))",
                                         "^(#,-(2))", "^(#,-(3))", "/(1,^(#,2))"};
  constexpr std::string_view kInner[] = {"@x", "+(@x,1)", "*(-(2),@x)"};
  const OwnedTerm names = ReadCaseTerm("m1x2(x,a)");
  for (int round = 0; round < 300; ++round) {
    std::string side(dice.among(kPoles));
    side.replace(side.find('#'), 1, dice.among(kInner));
    const std::string text =
        "<>[]"[dice.below(4)] + ('(' + side + ',').append(dice.among(kNumbers)) + ')';
    // Only x and a get values in this test, so b cannot stand on the right; an a there is passed
    // over as well.
    if (text.ends_with("b)") || text.ends_with("a)")) continue;
    const ScratchTheory scratch(ReadCaseTerm(text));
    // Taken before the run, which rewrites the statement in the theory.
    const OwnedTerm input = scratch.body();
    TheoryServices theories;
    const std::vector<IsolatedCase> cases = RunOn(scratch).run(theories);
    NameValueScope x(Child(names, 0)), a(Child(names, 1));
    for (int trial = 0; trial < 20; ++trial) {
      // These numbers are never whole, so x does not fall on the poles at 0 and -1.
      x.set(dice.number()), a.set(dice.number());
      ASSERT_EQ(AnyHolds(cases), Holds(input)) << text;
    }
  }
}

TEST(Isolate, CasesHaveTheSolutionsOfTheirRelationAndReplayAlike) {
  const TestRoot root;
  gAutoCasing = true;
  gRepeatSimplify = false;
  Dice dice;
  constexpr int kRounds = 3000;
  int compared = 0, rearranged = 0;
  for (int round = 0; round < kRounds; ++round) {
    const IsolateGoal goal = round % 4 == 0 ? IsolateGoal::MoveOver : IsolateGoal::Isolate;
    const Side side = RandomSide(dice, goal);
    const bool onLeft = dice.below(2);
    const std::string text =
        "==<>[]"[dice.below(6)] + (onLeft ? '(' + side.text + ",y)" : "(y," + side.text + ')');
    SCOPED_TRACE(text);

    const ScratchTheory scratch(ReadCaseTerm(text));
    const OwnedTerm input = scratch.body();
    TheoryServices theories;
    IsolateRun run = RunOn(scratch, goal);
    const std::vector<IsolatedCase> cases = run.run(theories);
    if (run.pendingError() != Message::None) continue;
    rearranged += CaseText(cases[0].relation) != CaseText(input);
    for (const IsolatedCase& each : cases)
      EXPECT_EQ(Replayed(text, each.choices, goal), CaseText(each.relation));

    for (int trial = 0; trial < 4; ++trial) {
      Comparison comparison(dice, input, Child(input, onLeft ? 0 : 1), cases);
      if (!comparison.isUsable()) continue;
      ++compared;
      EXPECT_TRUE(comparison.agreesNearTheBoundary());
      EXPECT_TRUE(side.isPartial || comparison.agreesElsewhere());
    }
  }
  // Rounds with an error and unusable points are skipped without a failure. These two bounds make
  // sure that enough is left: over 6000 of at most 12000 comparisons and over 2700 changed
  // relations.
  EXPECT_GT(compared, 2 * kRounds);
  EXPECT_GT(rearranged, kRounds * 9 / 10);
}

// ---- Case theories and records

TEST(Isolate, NestsCaseTheoriesAtTheLevelOfTheStatement) {
  const TestRoot root;
  const ScratchTheory scratch(ReadCaseTerm("<(*(a,*(b,@x)),1)"));
  // The level is set to something other than 0 to show that the new theories take it over, while
  // the statements inside them start again at 0.
  Node(scratch.statement()).level = 2;
  TheoryServices theories;
  const std::vector<IsolatedCase> cases = RunOn(scratch).run(theories);

  const auto outer = BodyStatements(scratch.theory());
  ASSERT_EQ(outer.size(), 2u);
  for (Term theory : outer) {
    EXPECT_EQ(Node(theory).level, 2);
    ASSERT_EQ(BodyStatements(theory).size(), 3u);
    for (Term statement : BodyStatements(theory)) EXPECT_EQ(Node(statement).level, 0);
  }
  ASSERT_EQ(cases.size(), 4u);
  EXPECT_EQ(Parent(cases[0].relation), scratch.statement());
  EXPECT_TRUE(Encloses(LastChild(outer[0]), cases[2].relation));
  // The choices come in pairs, the case taken, counted from 0, and the number of cases: here the
  // second of two, the first of two, then the only one.
  EXPECT_EQ(cases[2].choices, (Words{1, 2, 0, 2, 0, 1}));
}

TEST(Isolate, ReplayNoticesWhenTheCasesHaveChanged) {
  const TestRoot root;
  gAutoCasing = true;
  const struct {
    const char* relation;
    // In the third row {1, 3} takes the second of three cases, which is x = -2. Choices that no
    // longer fit the relation, or are malformed like the last two rows, must raise an error and
    // not give some other case.
    Words choices;
    const char* expected;
  } cases[] = {{"=(^(@x,2),4)", {2, 3, 0, 1}, "!768"},
               {"=(^(@x,3),8)", {1, 2, 0, 1}, "!769"},
               {"=(^(@x,2),4)", {1, 3, 0, 1}, "=(x,-(2))"},
               {"=(*(2,@x),4)", {1, 2, 0, 1}, "!768"},
               {"=(*(2,@x),4)", {0, 2, 0, 1}, "=(x,2)"},
               {"=(*(2,^(@x,2)),8)", {1, 2, 0, 2, 0, 1}, "!768"},
               {"<(*(a,@x),4)", {0, 1}, "!769"},
               {"<(*(a,@x),*(b,@x))", {1, 2, 0, 1}, "<(x,0)"},
               {"<(*(a,@x),*(b,@x))", {2, 3, 0, 1}, "<(0,0)"},
               {"=(*(a,@x),*(b,@x))", {0, 1}, "=(x,0)"},
               {"=(^(@x,2),4)", {0, 1}, "!769"},
               {"=(^(@x,2),4)", {-1, 2}, "!659"},
               {"=(^(@x,2),4)", {0, 2, 0, 2, 0, 2, 0, 2, 0, 2, 0, 2}, "!659"}};
  for (const auto& [relation, choices, expected] : cases)
    EXPECT_EQ(Replayed(relation, choices), expected) << relation;
}

TEST(Isolate, RefusesACaret) {
  const TestRoot root;
  const ScratchTheory scratch(ReadCaseTerm("=(@+(x,1),2)"));
  // Both ends of the range are 1, so it lies between two children and selects neither.
  const IsolateSelection caret{.anchor = {scratch.parts()[0].term, RangeCode(1, 1)}};
  // The constructor itself must refuse this; no run is started.
  EXPECT_EQ(oCatchError([&] { IsolateRun(caret, IsolateGoal::Isolate); }),
            Message::OnlyCaretSelected);
}

}  // namespace

// The tours of group G: working statements, case theories, wildcards and functions.
#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/match.h"
#include "engine/terms/term_text.h"
#include "examples/drivers.h"
#include "examples/noted_statement.h"
#include "examples/scene.h"
#include "examples/tour.h"
#include "graphs/making/graph_command.h"
#include "notebook/notebook.h"
#include "view/refresh.h"

namespace {

constexpr TourOptions kOptions{.autoSimplify = false, .fortranish = true, .ripple = true};

// Types a new assumption, and leaves its formula selected.
NotedStatement Assume(Tour& tour, std::string_view keys) {
  // What is selected at the end is the formula, and NotedStatement climbs from it to the statement
  // around it.
  return NotedStatement(
      tour.feed(Command::NewAssumption).pause().type(keys).selectFormula().selected());
}

// The rule for the sine of a double angle, once for each way of writing the angle.
OwnedTerm DoubleAngleRules(std::initializer_list<std::string> angles) {
  // The angle is pasted into the text before it is parsed: "?x" gives a rule from sin(2*?x) to
  // 2*sin(?x)*cos(?x). The texts must parse, because the resulting terms are used unchecked.
  OwnedTerm theory(NewMainTheory());
  for (const std::string& x : angles)
    AppendChild(theory, NewRuleStatement(ParseTermText("sin(2*" + x + ")").term,
                                         ParseTermText("2*sin(" + x + ")*cos(" + x + ")").term));
  return theory;
}

void MakeWildcardsOfX(Term equation) {
  // Whatever stands in the definition's place by now, only an equation is changed.
  if (!Is(equation, Kind::Equal)) return;
  const OwnedTerm name(NewNameTerm("x")), wildcard(NewWildcardTerm('x'));
  // The result of the call is not used: the equation is changed in place, and the caller redraws
  // the notebook. The two patterns stay owned here and are freed on return.
  SubstituteSubterm(equation, name, wildcard);
}

}  // namespace

void RunExampleG1() {
  Tour tour("G1", kOptions);
  tour.run(RedrawNotebook);
  tour.step().enter("x=2").deselect();
  // Contradicts the x=2 before it. This statement is noted because the last two steps come back to
  // it and make it the working one.
  const NotedStatement three = Assume(tour, "x=3");
  tour.deselect().feed(Command::NewAssumption).pause().type("x+9");
  tour.step().pause().selectFormula().pause().run(Command::Calculate).deselect();
  tour.step().pause();
  tour.step().pause().select(three.formula()).run(RedrawNotebook).pause();
  tour.step().pause().feed(Command::MakeWorking).pause().restoreOptions().pause();
}

void RunExampleG2() {
  Tour tour("G2", kOptions);
  SetPaintTerm(PictureTheory({"A: y = 4", "A: y = 7", "A: y + 13"}));
  // The first and the last assumption are noted, as later steps select them again. Nothing returns
  // to y=7, so the answer for that one is dropped.
  const NotedStatement four = Assume(tour.step().pause(), "y=4");
  Assume(tour.deselect(), "y=7");
  const NotedStatement sum = Assume(tour.deselect(), "y+13");
  tour.deselect().pause();
  tour.step().pause().select(sum.formula()).pause().run(Command::Calculate).pause();
  tour.step().pause().select(four.formula()).pause().feed(Command::CaseTheory).pause();
  tour.run(RedrawNotebook).pause();
  // The same sum is calculated a second time, now that y=4 has been given a case theory, so the
  // two results can be compared.
  tour.step().pause().select(sum.formula()).run(RedrawNotebook).pause().run(Command::Calculate);
  tour.step().pause().select(four.formula()).type("9").pause().finish();
}

void RunExampleG3() {
  Tour tour("G3", kOptions);
  SetPaintTerm(DoubleAngleRules({"x"}));
  tour.step()
      .pause()
      .feed(Command::NewRule)
      .pause()
      .feed({Command::SelectProposition, Command::SelectFirst})
      .pause();
  // SelectFirst has led to the left side of the rule, and SelectNext leads from there to the right
  // side.
  tour.type("sin(2x)").pause().feed(Command::SelectNext).pause().type("2*sin(x)*cos(x)");
  // The whole proposition is selected first, so that the rule itself is noted and not a part of
  // its right side.
  const NotedStatement rule(tour.feed(Command::SelectProposition).selected());
  // The noted statement may be gone or may have become something else; the choice is set only on a
  // rule.
  if (Is(rule.whole(), Kind::Rule)) {
    ChoiceOfRule(rule.whole()) = RuleChoice::Simplify;
    TermChanged(rule.whole());
  }
  tour.feed(Command::SelectIn).run(RedrawNotebook).deselect().pause();

  SetPaintTerm(PictureTheory({"A: sin(2*x)"}));
  Assume(tour.step(), "sin(2x)");
  tour.run(Command::Simplify);

  SetPaintTerm(PictureTheory({"A: sin(2*z)"}));
  // The rule speaks of x itself, so it fits sin(2x) but not sin(2z). This statement is noted to be
  // tried again once the rule has a wildcard.
  const NotedStatement ofZ = Assume(tour.step(), "sin(2z)");
  tour.run(Command::Simplify).deselect();

  SetPaintTerm(DoubleAngleRules({"x", "?x"}));
  // The formula of a rule is its left side, so the keys replace that, and SelectNext then reaches
  // the right side as before.
  tour.step().select(rule.formula()).pause().type("sin(2?x)").pause();
  tour.feed(Command::SelectNext)
      .pause()
      .type("2*sin(?x)*cos(?x)")
      .run(RedrawNotebook)
      .pause()
      .deselect();
  // Now ?x can stand for z, and the rule turns sin(2z) into 2*sin(z)*cos(z).
  tour.step().select(ofZ.formula()).run(Command::Simplify).finish();
}

void RunExampleG4() {
  constexpr std::string_view kPlain = "A: Zorb(x) = x + sin(x)",
                             kWild = "A: Zorb(?x) = ?x + sin(?x)", kCall = "A: Zorb(3)";
  Tour tour("G4", kOptions);
  SetPaintTerm(PictureTheory({kPlain}));
  // Written with a plain x, the definition says nothing about Zorb(3). The tour calculates that
  // call once before and once after the x becomes a wildcard.
  const NotedStatement definition = Assume(tour.step(), "Zorb(x)=x+sin(x)");
  tour.deselect();
  tour.step().pause().run(RedrawNotebook).pause();

  SetPaintTerm(PictureTheory({kCall}));
  tour.step().enter("Zorb(3)").pause().feed(Command::SelectOut);
  const NotedStatement call(tour.selected());
  tour.pause().run(Command::Calculate).pause().deselect();

  SetPaintTerm(PictureTheory({kPlain, kWild}));
  tour.step().pause().select(definition.formula());
  // The formula is looked up when the lambda runs, and the redraw must come after it to show the
  // wildcards.
  tour.run([&] { MakeWildcardsOfX(definition.formula()); }).run(RedrawNotebook).pause().deselect();

  SetPaintTerm(PictureTheory({kCall}));
  // With ?x standing for 3, the definition now gives 3+sin(3).
  tour.step().select(call.formula()).pause().run(Command::Calculate).pause();

  SetPaintTerm(PictureTheory({kWild, "A: y = Zorb(x)"}));
  tour.step().enter("y=Zorb(x)").pause().selectFormula();
  // The answer is not looked at, since no later step needs the graph.
  tour.run([] { GraphSelectedExpressions(GraphMode::NewGraph, GraphType::Linear); });
  tour.step().finish();
}

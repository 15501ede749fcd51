// The tours of group B: calculating expressions.
#include "examples/drivers.h"
#include "examples/tour.h"

// Each step opens with a pause and then does one thing, so the reader sees typing, selecting and
// calculating apart.
void RunExampleB1() {
  Tour tour("B1", {.fortranish = true});
  tour.step().pause().feed(Command::NewAssumption).pause();
  // The keys leave the bracket after sin open. The next step selects the whole formula, so
  // Calculate gets 13^2-5*sin(3) and not just the last number.
  tour.step().pause().typeSlowly("13^2-5*sin(3");
  tour.step().pause().selectFormula().pause();
  tour.step().pause().run(Command::Calculate).pause();
}

void RunExampleB2() {
  Tour tour("B2");
  tour.step().pause().feed(Command::NewAssumption).pause();
  tour.step().pause().feed(Command::DefiniteIntegral).pause();
  tour.step().pause().typeSlowly("(x*").type("sin(").pause().typeSlowly("x");
  // A tab leads on to the next slot of the integral: x*sin(x) is the integrand, x the variable,
  // and 1 and 3 are the bounds.
  tour.step().pause().typeSlowly("\tx");
  tour.step().pause().typeSlowly("\t1\t3");
  tour.step().pause().selectFormula().pause();
  tour.step().pause().run(Command::Calculate).pause();
}

void RunExampleB3() {
  Tour tour("B3");
  tour.step().pause().feed(Command::NewAssumption).pause();
  tour.step().pause().type("sin(").pause();
  tour.step().pause().type("30").pause().type("'o");
  tour.step().pause().selectFormula().pause();
  tour.step().pause().run(Command::Simplify).pause();
}

// The tours of group A: entering expressions.
#include "examples/drivers.h"
#include "examples/tour.h"

void RunExampleA1() {
  Tour tour("A1");
  tour.step().pause().feed(Command::NewAssumption).pause();
  tour.step().pause().typeSlowly("y");
  tour.step().pause().typeSlowly("=");
  tour.step().pause().typeSlowly("x");
  tour.step().pause().typeSlowly("^");
  tour.step().pause().typeSlowly("2");
}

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

void RunExampleA2() {
  Tour tour("A2");
  tour.step().pause().feed(Command::NewAssumption).pause();
  tour.step().pause().typeSlowly("sin(");
  // The literal is one backslash key; the bracket typed in the next step then takes x-1.
  tour.step().pause().typeSlowly("\\");
  tour.step().pause().typeSlowly("(");
  tour.step().pause().typeSlowly("x-1");
  // The keys so far went into nested brackets. With the whole formula selected, the equals sign
  // goes outside the sine, and e^2 becomes the other side.
  tour.step().pause().selectFormula().pause();
  tour.step().pause().typeSlowly("=");
  tour.step().pause().typeSlowly("e^2");
  tour.step().pause();
}

void RunExampleA3() {
  Tour tour("A3");
  tour.step().pause().feed(Command::NewAssumption).pause();
  tour.step().pause().typeSlowly("5-x");
  // Selected as a whole, 5-x becomes the numerator. Typed straight on, 5-x/(2+x) would divide the
  // x alone.
  tour.step().pause().selectFormula().pause();
  tour.step().pause().typeSlowly("/");
  tour.step().pause().typeSlowly("(");
  tour.step().pause().typeSlowly("2+x");
  // This takes the equals sign out of the denominator, so that the end is (5-x)/(2+x)=ln(3).
  tour.step().pause().selectFormula().pause();
  tour.step().pause().typeSlowly("=");
  tour.step().pause().typeSlowly("ln(3");
}

void RunExampleA4() {
  Tour tour("A4");
  tour.step().pause().feed(Command::NewAssumption).pause();
  tour.step().pause().typeSlowly("'p");
  tour.step().pause().typeSlowly("-e+");
  tour.step().pause().typeSlowly("30");
  tour.step().pause().typeSlowly("'o");
  tour.step().pause();
}

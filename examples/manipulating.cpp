// The tours of group C: manipulating expressions.
#include "commands/solving/apply_mode.h"
#include "examples/drivers.h"
#include "examples/scene.h"
#include "examples/tour.h"
#include "notebook/notebook.h"

void RunExampleC1() {
  Tour tour("C1", {.autoSimplify = false, .fortranish = true});
  tour.run(RedrawNotebook);
  tour.step().enter("z^3-4*z+1").pause();
  tour.step().pause().selectFormula().pause();
  // Factor works on the selection, so the step before it has to select the whole formula.
  tour.step().pause().run(Command::Factor);
  tour.step().pause().finish();
}

void RunExampleC2() {
  Tour tour("C2", {.autoSimplify = false, .fortranish = true, .ripple = true});
  // The picture holds the same expression that the reader is about to see typed.
  SetPaintTerm(PictureTheory({"A: x^3 - x^2"}));
  tour.run(RedrawNotebook);
  tour.step().enter("x^3-x^2").pause();
  tour.step().pause().selectFormula().pause();
  tour.step().pause().run(Command::Collect);
  tour.step().pause().finish();
}

void RunExampleC3() {
  Tour tour("C3", {.autoSimplify = false, .fortranish = true});
  tour.run(RedrawNotebook);
  tour.step().enter("x^2-5=3").pause();
  tour.step().pause().selectFormula().pause();
  // Opens the mode in which the next keys are applied to the selected equation.
  tour.step().pause().run(DoApplyCommand).pause();
  tour.step().pause().typeSlowly("+5");
  // The mode has to end before the formula is selected again. Adding 5 to both sides of x^2-5=3
  // leaves x^2=8 once it is simplified.
  tour.step().run(EndApplyMode);
  tour.step().pause().selectFormula().pause().run(Command::Simplify).finish();
}

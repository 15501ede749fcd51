// The tours of group D: solving equations.
#include "examples/drivers.h"
#include "examples/tour.h"
#include "notebook/notebook.h"

using Command::SelectExpression, Command::SelectFirst, Command::SelectNext;

void RunExampleD1() {
  Tour tour("D1", {.autoSimplify = false});
  tour.run(RedrawNotebook);
  tour.step().enter("3*x+5=9");
  tour.step()
      .pause()
      .selectFormula()
      .feed({SelectFirst, SelectFirst, SelectNext})
      .run(Command::MoveOver);
  tour.step().pause().selectFormula().feed({SelectFirst, SelectNext}).run(Command::Simplify);
  tour.step().pause().selectFormula().feed({SelectFirst, SelectFirst}).run(Command::MoveOver);
  tour.step().pause().selectFormula().feed({SelectFirst, SelectNext}).run(Command::Simplify);
  tour.step().pause().finish();
}

void RunExampleD2() {
  Tour tour("D2", {.autoSimplify = true, .fortranish = true});
  tour.run(RedrawNotebook);
  tour.step().enter("x^2-5*x+3=0").feed(SelectExpression);
  tour.step().pause().feed({SelectFirst, SelectFirst, SelectFirst});
  const Term squared = tour.selected();
  tour.feed({SelectExpression, SelectFirst, SelectFirst, SelectNext});  // -5x
  tour.feed({SelectFirst, SelectFirst, SelectNext}).selectToo(squared);
  tour.step().pause().run(Command::Isolate);
  // With both roots selected, the next statement would go between their case theories.
  tour.step().pause().deselect().finish();
}

void RunExampleD3() {
  Tour tour("D3", {.autoSimplify = true, .autoCasing = false, .fortranish = true});
  tour.run(RedrawNotebook);
  tour.step().enter("log_x(4)=16").feed(SelectExpression);
  tour.step().pause().feed({SelectFirst, SelectFirst, SelectFirst, SelectNext});
  tour.step().pause().run(Command::Isolate);
  tour.step().pause().feed({SelectFirst, SelectNext, SelectFirst});
  tour.step().run(Command::Isolate);
  tour.step().finish();
}

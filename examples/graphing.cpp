// The tours of groups E and F, graphs in the plane and in space, and the one on their colours.
#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/term_text.h"
#include "examples/drivers.h"
#include "examples/noted_statement.h"
#include "examples/scene.h"
#include "examples/tour.h"
#include "graphs/graph_node.h"
#include "graphs/making/graph_command.h"
#include "graphs/making/plot_styles.h"
#include "graphs/making/plot_terms.h"
#include "notebook/notebook.h"

namespace {

// Each of these is what its menu item does with the selection. Whoever cancels its question cancels
// the tour: what follows would find another graph.
NotedStatement DrawGraph(Tour& tour, GraphType type) {
  // The lambda writes to this local, which is read right after run returns, so run has to call the
  // lambda before it comes back.
  Term graph = nullptr;
  tour.run([&] {
    graph = GraphSelectedExpressions(GraphMode::NewGraph, type);
    if (!graph) throw TourCancelled{};
  });
  return NotedStatement(graph);
}

// A graph that stayed selected would show its new colours through the highlight.
Tour& AddPlot(Tour& tour, GraphMode mode) {
  return tour
      .run([mode] {
        // Works on the selection, so the caller must have selected both the new expression and the
        // graph that is to take it.
        if (!GraphSelectedExpressions(mode)) throw TourCancelled{};
      })
      .deselect();
}

// Serves a point in the plane and one in space; the number of coordinates in the keys has to suit
// the graph type. It also finishes the tour, so callers add nothing after it.
void GraphPoint(Tour& tour, std::string_view keys, GraphType type) {
  tour.step().enter(keys);
  tour.step().pause().run(RedrawNotebook);
  tour.step().feed(Command::SelectExpression);
  DrawGraph(tour.step().pause(), type);
  tour.finish();
}

// The statements of G5's curves, from the first to be shown to the second.
OwnedTerm CurveStatements(int first) {
  // There are two curves, so 1 as the first gives the statements of y_1 and y_2, and 2 gives that
  // of y_2 alone.
  constexpr int kSecond = 2;
  const auto term = [](const std::string& text) { return OwnedTerm(ParseTermText(text).term); };
  OwnedTerm theory(NewMainTheory());
  for (int number = first; number <= kSecond; ++number) {
    // The curve runs through the points (x, y_1) or (x, y_2), for x from left to right.
    OwnedTerm curve = NewCurvePlotTerm(Vector(term("x"), term("y_" + std::to_string(number))),
                                       Equation(term("x"), Span(term("left"), term("right"))));
    // The style is counted from the curve's own number and not from `first`, so y_2 has index 1
    // even when it is shown alone.
    StyleAddedPlot(curve, number - 1);
    // The theory takes over the curve; without the release it would be freed twice.
    AppendChild(theory, curve.release());
  }
  return theory;
}

}  // namespace

void RunExampleE1() {
  Tour tour("E1");
  tour.step().enter("y=x^2");
  tour.step().pause().feed(Command::SelectExpression).pause();
  DrawGraph(tour.step().pause(), GraphType::Linear);
  tour.pause();
  tour.step().pause().finish();
}

void RunExampleE2() {
  Tour tour("E2");
  tour.step().enter("y=x^2");
  tour.step().pause().feed(Command::SelectExpression);
  // Noted because the second curve is added to this graph two steps later, after other things have
  // been selected.
  const NotedStatement graph = DrawGraph(tour.step().pause(), GraphType::Linear);
  tour.step().enter("y=sin(x)");
  // SelectFirst goes to the y on the left, and the keys make it y_2, so that the second equation
  // does not give y another meaning.
  tour.step().pause().feed({Command::SelectExpression, Command::SelectFirst}).type("_2");
  // Adds the graph to the selection instead of replacing it, since AddPlot needs both.
  tour.step().pause().feed(Command::SelectExpression).selectToo(graph.whole());
  AddPlot(tour.step().pause(), GraphMode::AddLine);
  tour.step().pause();
}

void RunExampleE3() {
  Tour tour("E3");
  GraphPoint(tour, "P=(1,2)", GraphType::Scatter);
}

void RunExampleF1() {
  Tour tour("F1", {.fortranish = true});
  tour.step().enter("z=x^2-y^2").pause();
  tour.step().pause().feed(Command::SelectExpression);
  DrawGraph(tour.step(), GraphType::Illuminated);
  tour.step().pause().finish();
}

void RunExampleF2() {
  Tour tour("F2", {.fortranish = true});
  tour.step().enter("z=x^2+y^2");
  tour.step().pause().feed(Command::SelectExpression);
  const NotedStatement graph = DrawGraph(tour.step().pause(), GraphType::Illuminated);
  tour.step().enter("z=x-y");
  // As with the two curves in the plane, the new left side becomes z_2, which keeps the two
  // surfaces apart.
  tour.step().pause().feed({Command::SelectExpression, Command::SelectFirst}).type("_2");
  tour.step().pause().feed(Command::SelectExpression).selectToo(graph.whole()).pause();
  AddPlot(tour.step().pause(), GraphMode::AddSurface).pause();
  tour.step().finish();
}

void RunExampleF3() {
  Tour tour("F3", {.fortranish = true});
  GraphPoint(tour, "P=(1,2,-3)", GraphType::ScatThreeD);
}

void RunExampleF4() {
  Tour tour("F4", {.fortranish = true});
  // Three coordinates that all depend on t describe a curve in space, hence the parametric graph
  // type below.
  tour.step().enter("F=(t,t^2,t^3)");
  tour.step().pause().run(RedrawNotebook);
  tour.step().pause().feed(Command::SelectExpression).pause();
  DrawGraph(tour.step().pause(), GraphType::ParametricThreeD);
  tour.pause().finish();
}

void RunExampleG5() {
  Tour tour("G5", {.autoSimplify = false, .fortranish = true, .ripple = true});
  SetPaintTerm(PictureTheory({"A: y_1 = x^2 - 3", "A: y_2 = 2*x + 1"}));
  // The names y_1 and y_2 are typed in full here, so no step is needed to add an index afterwards.
  tour.step().feed(Command::NewAssumption).type("y_1=x^2-3").selectFormula();
  const NotedStatement graph = DrawGraph(tour, GraphType::Linear);
  tour.pause()
      .feed(Command::NewAssumption)
      .type("y_2=2*x+1")
      .selectFormula()
      .selectToo(graph.whole());
  AddPlot(tour, GraphMode::AddLine);

  // Replaces the picture of the equations by one of the plot statements, before the step that
  // shows the graph's details.
  SetPaintTerm(CurveStatements(1));
  tour.step().run(RedrawNotebook).pause();
  // Looked up anew, as the graph may have left the current notebook; the details are then not
  // switched on.
  if (graph.whole()) SetGraphBit(graph.whole(), GraphBit::ShowDetails);
  tour.select(graph.whole()).run(RedrawNotebook).pause().deselect();

  SetPaintTerm(CurveStatements(2));
  // The plot that was added last is the curve of y_2, the same one that the picture now shows
  // alone.
  tour.step().select(graph.lastStatement()).run(RedrawNotebook);

  tour.step();
  // Looked up once more after the pause of the step, and coloured only if it is still a curve.
  if (const Term plot = graph.lastStatement(); Is(plot, Kind::CurvePlot))
    SetColourOfPlot(plot, kPlotRed);
  tour.finish();
}

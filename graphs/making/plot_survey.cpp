#include "graphs/making/plot_survey.h"

#include <algorithm>
#include <vector>

#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/terms/match.h"
#include "graphs/graph_node.h"
#include "graphs/making/plot_terms.h"
#include "portable/runtime/scoped.h"

namespace {

bool IsDecoration(Term plot) {
  return Is(plot, Kind::AxisPlot) || Is(plot, Kind::GridPlot) || Is(plot, Kind::TagPlot);
}

// The plots that show data tell more, so they come first.
std::vector<Term> PlotsByWeight(Term graph) {
  std::vector<Term> plots;
  ForEachPlot(graph, [&](Term plot) { plots.push_back(plot); });
  std::stable_partition(plots.begin(), plots.end(), std::not_fn(IsDecoration));
  return plots;
}

// Whether the point of a scatter plot is made of its coordinates, rather than being given outright.
bool ShowsCoordinates(Term point) {
  if (IsFreeOfVariables(point)) return false;
  return !Is(point, Kind::Matrix) || (GetMatrixDims(point).rows == 1 &&
                                      std::ranges::none_of(Children(point), IsFreeOfVariables));
}

void NoteRanges(Term plot, PlotSurvey& survey) {
  const auto note = [](Term& known, Term range) { known = known ? known : range; };
  const auto isAcross = [&](Term range) {
    const Term point = PointOfPlot(plot);
    return Is(point, Kind::Matrix) && Is(range, Kind::Equal) &&
           TermsEqual(Child(range, 0), Child(point, 0));
  };
  switch (KindOf(plot)) {
    case Kind::GridPlot:  // of the lines along y, too, x is the first
      if (isAcross(SecondRangeOfPlot(plot))) {
        note(survey.firstRange, SecondRangeOfPlot(plot));
        return note(survey.secondRange, RangeOfPlot(plot));
      }
      [[fallthrough]];
    case Kind::SurfacePlot:
    case Kind::ContourPlot: note(survey.secondRange, SecondRangeOfPlot(plot)); [[fallthrough]];
    case Kind::CurvePlot: return note(survey.firstRange, RangeOfPlot(plot));
    case Kind::AxisPlot:
      return note(survey.firstRange ? survey.secondRange : survey.firstRange, RangeOfPlot(plot));
    default: return;
  }
}

void NotePoint(Term plot, bool is3D, PlotSurvey& survey) {
  if (survey.point || Is(plot, Kind::AxisPlot) || Is(plot, Kind::TagPlot)) return;
  Term point = PointOfPlot(plot);
  if (Is(plot, Kind::ScatterPlot) && !ShowsCoordinates(point)) return;
  if (Is(point, Kind::Application)) {
    if (!is3D) survey.curvedSystem = CoordinateSystem::Polar;
    if (is3D && Is(Child(point, 0), Predefined::FromCylindrical))
      survey.curvedSystem = CoordinateSystem::Cylindrical;
    if (is3D && Is(Child(point, 0), Predefined::FromSpherical))
      survey.curvedSystem = CoordinateSystem::Spherical;
    point = Child(point, 1);
  }
  if (Is(point, Kind::Matrix)) {
    survey.logX = IsLogCall(Child(point, 0));
    survey.logY = IsLogCall(ChildOrNull(point, 1));
  }
  survey.point = point;
}

// None unless this plot settles the type.
GraphType ScanPlotForGraphType(GraphMode mode, bool is3D, Term plot, PlotSurvey& survey) {
  const ScopedSet context(gNameContextTheory, Parent(plot));
  NoteRanges(plot, survey);
  NotePoint(plot, is3D, survey);
  if (AddsDecoration(mode) && !is3D) {
    if (Is(plot, Kind::SurfacePlot)) return GraphType::Density;
    if (Is(plot, Kind::ContourPlot)) return GraphType::Contour;
  }
  if (mode == GraphMode::AddLine && Is(plot, Kind::CurvePlot) && survey.point &&
      IsVariableTerm(survey.point))
    return is3D ? GraphType::ParametricThreeD : GraphType::Parametric;
  return GraphType::None;
}

GraphType ScatterTypeOf(const PlotSurvey& survey, bool is3D) {
  if (is3D) return GraphType::ScatThreeD;
  if (survey.curvedSystem) return GraphType::ScatPolar;
  if (survey.logY) return survey.logX ? GraphType::ScatLogLog : GraphType::ScatSemilog;
  return survey.logX ? GraphType::ScatSemilogX : GraphType::Scatter;
}

GraphType SpaceTypeOf(const PlotSurvey& survey, GraphMode mode) {
  if (survey.curvedSystem == CoordinateSystem::Spherical) return GraphType::Spherical;
  if (survey.curvedSystem == CoordinateSystem::Cylindrical) return GraphType::Cylindrical;
  return mode == GraphMode::AddField ? GraphType::FieldThreeD : GraphType::Illuminated;
}

GraphType PlaneTypeOf(const PlotSurvey& survey, GraphMode mode) {
  if (mode == GraphMode::AddContour || mode == GraphMode::AddSurface) return GraphType::Contour;
  if (mode == GraphMode::AddField) return GraphType::Field;
  if (survey.curvedSystem) return GraphType::Polar;
  if (survey.logY) return survey.logX ? GraphType::LogLog : GraphType::Semilog;
  return survey.logX ? GraphType::SemilogX : GraphType::Linear;
}

}  // namespace

GraphType InferGraphTypeForMode(Term graph, GraphMode mode, PlotSurvey& survey) {
  const bool is3D = Is(graph, Kind::Graph3D);
  for (Term plot : PlotsByWeight(graph))
    if (const GraphType type = ScanPlotForGraphType(mode, is3D, plot, survey);
        type != GraphType::None)
      return type;
  if (mode == GraphMode::AddImplicit) return GraphType::Implicit;
  if (mode == GraphMode::AddScatter) return ScatterTypeOf(survey, is3D);
  return is3D ? SpaceTypeOf(survey, mode) : PlaneTypeOf(survey, mode);
}

GraphAddition InferGraphTypeAnyMode(Term graph) {
  const bool is3D = Is(graph, Kind::Graph3D);
  PlotSurvey survey;
  // No plot settles the type in any other mode.
  for (Term plot : PlotsByWeight(graph))
    for (const GraphMode mode : {GraphMode::AddLine, GraphMode::AddAxes})
      if (const GraphType type = ScanPlotForGraphType(mode, is3D, plot, survey);
          type != GraphType::None)
        return {mode, type};
  if (CountPlots(graph, Kind::ScatterPlot) > 0)
    return {GraphMode::AddScatter, ScatterTypeOf(survey, is3D)};
  return {is3D ? GraphMode::AddSurface : GraphMode::AddLine, GraphType::None};
}

int CountPlots(Term graph, Kind kind) {
  int count = 0;
  ForEachPlot(graph, [&](Term plot) { count += Is(plot, kind); });
  return count;
}

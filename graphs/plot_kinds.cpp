#include "graphs/plot_kinds.h"

#include "graphs/plots/plots.h"

namespace {

constexpr PlotKind kNoPlot;
constexpr auto kPlotKindTable = KindTable<const PlotKind*>(&kNoPlot)
                                    .with(Kind::AxisPlot, &kAxisPlot)
                                    .with(Kind::ContourPlot, &kContourPlot)
                                    .with(Kind::CurvePlot, &kCurvePlot)
                                    .with(Kind::GridPlot, &kGridLines)
                                    .with(Kind::ScatterPlot, &kScatterPlot)
                                    .with(Kind::SurfacePlot, &kSurfacePlot)
                                    .with(Kind::TagPlot, &kTagPlot)
                                    .with(Kind::VectorFieldPlot, &kVectorField);

}  // namespace

const PlotKind& KindOfPlot(Term plot) { return *kPlotKindTable[KindOf(plot)]; }

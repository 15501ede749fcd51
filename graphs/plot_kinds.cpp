#include "graphs/plot_kinds.h"

namespace {

constexpr auto kPlotKindTable = KindTable<PlotKind>({});

}  // namespace

const PlotKind& KindOfPlot(Term plot) { return kPlotKindTable[KindOf(plot)]; }

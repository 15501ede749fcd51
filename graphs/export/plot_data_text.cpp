// The points of a plot as a table of numbers.
#include "graphs/export/graph_export.h"
#include "graphs/graph_view.h"
#include "graphs/plots/sample_buffer.h"
#include "portable/runtime/streams.h"

namespace {

void WriteNumberText(double value, char separator, oOStream& out) {
  if (std::isfinite(value))
    out.printf("%1.4g", value);
  else
    out.write(std::isnan(value) ? "?" : "\xB0");
  out.printf("%c", separator);
}

void WritePointText(const PlotPoint& point, bool endsRow, bool withXY, oOStream& out) {
  oPollUserBreak();
  const GraphView& v = gGraphView;
  const double y = v.y.world(FixedToDouble(point.y));
  if (withXY) WriteNumberText(v.x.world(FixedToDouble(point.x)), '\t', out);
  if (!v.is3D) return WriteNumberText(y, '\n', out);
  if (withXY) WriteNumberText(y, '\t', out);
  WriteNumberText(v.z.world(FixedToDouble(point.z)), withXY || endsRow ? '\n' : '\t', out);
}

}  // namespace

void WritePlotDataText(Term plot, bool withXY, oOStream& out) {
  if (Is(plot, Kind::CurvePlot)) {
    for (const SampleRecord& record : SampleBuffer(SampleBufferOf(plot)).records())
      WritePointText(record.point, true, withXY, out);
    return;
  }
  const SurfaceGrid grid(plot);
  for (int count = 0; const PlotPoint& point : grid.points())
    WritePointText(point, ++count % grid.columns() == 0, withXY, out);
}

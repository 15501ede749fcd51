// The PostScript port's lines and cells that are placed finer than a unit.
#include "portable/runtime/poll.h"
#include "portable/runtime/streams.h"
#include "portable/ui/postscript/postscript_port.h"

// Uses moveto and lineto rather than Mz and Lz, whose half-width shift would displace these
// points. Plain coordinates stay in port units, which the header's matrix scales.
void oPostScriptPort::writeFinePath(std::span<const FinePoint> points) {
  const double factor = plain() ? 1 : toPoints(1);
  for (const FinePoint& point : points) {
    out_.printf("%.2f %.2f ", point.x * factor, (flipsY() ? height - point.y : point.y) * factor);
    if (&point == points.data())
      writeOperator("moveto", "m");
    else
      writeOperator("lineto", "l");
  }
}

// The other lines find their own pen again: the plain variant restores it, the other writes it
// anew.
void oPostScriptPort::strokeFinePath(std::span<const FinePoint> points,
                                     const platform::Stroke& stroke) {
  setColor(PortColor::of(stroke.color));
  const platform::Stroke pen = stroke.scaled(plain() ? 1 : toPoints(1));
  const std::string dashes =
      pen.gap > 0 ? oFormat("[%.2f %.2f] %.2f", pen.dash, pen.gap, pen.travelled) : "[] 0";
  if (plain()) {
    // Pz takes the dash array and offset from the top of the stack and then the width. Its gsave
    // is closed by the grestore after the stroke, so lineWidth_ still holds; the colour is set
    // outside the pair, so color_ does too.
    defineOnce(Procedure::RoundPen,
               "/Pz {gsave setdash setlinewidth 1 setlinecap 1 setlinejoin} bind def");
    out_.printLine("%.3f %s Pz", pen.width, dashes.c_str());
  } else {
    out_.printLine("1 J\n1 j\n%.3f w\n%s d", pen.width, dashes.c_str());
    lineWidth_ = kNoWidth;
  }
  writeFinePath(points);
  writeOperator("stroke grestore", "S");
}

void oPostScriptPort::strokeSmooth(std::span<const FinePoint> points, const SmoothPen& pen) {
  oPollUserBreak();
  if (platform::ReachOf(points, pen.width).empty()) return;
  platform::Stroke stroke = strokeOf(pen);
  // A line of no length shows as a dot, because the caps are round.
  if (points.size() == 1) return strokeFinePath({{points[0], points[0]}}, stroke);
  while (points.size() > 1) {
    // Parts share an end point: 700 points go out as 0 to 299, 299 to 598 and 598 to 699.
    // travelled carries the length so far into the next part, so that its dashes go on where the
    // last ones stopped.
    const auto part = points.first(std::min<size_t>(points.size(), kMostSegments));
    strokeFinePath(part, stroke);
    for (size_t i = 1; i < part.size(); ++i) stroke.travelled += Length(part[i] - part[i - 1]);
    points = points.subspan(part.size() - 1);
  }
}

void oPostScriptPort::fillSmooth(std::span<const FinePoint> corners, const PortColor& color) {
  oPollUserBreak();
  if (platform::ReachOf(corners, 0).empty()) return;
  setColor(color);
  writeFinePath(corners);
  writeOperator("fill", "f");
}

void oPostScriptPort::fillCell(const CellCorners& c, const PortColor& fill, double meshWidth) {
  if (platform::ReachOf(c, 0).empty()) return;
  fillSmooth(c, fill);
  // Viewers that smooth each cell by itself would show the paper between them.
  constexpr double kSeamPoints = 0.35;
  // Dividing by toPoints(1) turns 0.35 points into port units, the measure that strokeFinePath
  // starts from.
  const platform::Stroke edge = meshWidth > 0
                                    ? platform::Stroke{foreground.rgb(), meshWidth}
                                    : platform::Stroke{fill.rgb(), kSeamPoints / toPoints(1)};
  strokeFinePath({{c[0], c[1], c[2], c[3], c[0]}}, edge);
}

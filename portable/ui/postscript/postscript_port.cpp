// The document's frame, the graphics state, and the straight shapes.
#include "portable/ui/postscript/postscript_port.h"

#include <utility>

#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/services.h"

PSVariant gPSVariant = PSVariant::Plain;
bool gPSIllustratorDocOpen = false;
bool gPSAlwaysDocument = false;

namespace {

constexpr char kTitle[] = "Formix Printing";
constexpr int kFullColor = 255;

}  // namespace

std::unique_ptr<oPostScriptPort> NewPostScriptPort(oOStream& stream, const PostScriptPage& page) {
  return std::make_unique<oPostScriptPort>(stream, page);
}

// document_ is worked out with plain(), which reads variant_; that works because variant_ is
// declared before it. Flipping reverses the sense of the rotation, hence the minus sign. The
// header is written last, since it needs the area and rotation_.
oPostScriptPort::oPostScriptPort(oOStream& stream, const PostScriptPage& page)
    : oGraphPort(page.scale, true),
      out_(stream),
      rotation_(NormalizeAngle(page.flip ? -page.rotation : page.rotation, 0)),
      flip_(page.flip),
      document_(page.document || gPSAlwaysDocument || !plain()) {
  setArea(page.box);
  const auto points = [&](int units) { return (units * kPointScale + scale / 2) / scale; };
  BoxRect pageBox{points(bounds.left), points(bounds.top), points(bounds.right),
                  points(bounds.bottom)};
  RotateBox(rotation_, pageBox);
  if (page.offset) OffsetBoxRect(pageBox, -page.offset->x, -page.offset->y);
  origin = {-pageBox.left, -pageBox.top};
  writeHeader(pageBox, page.translate);
}

oPostScriptPort::~oPostScriptPort() {
  try {
    finish();
  } catch (const oError&) {
    // The stream fails again when its owner closes it.
  }
}

void oPostScriptPort::finish() {
  // The flag is set before anything is written, so if a write throws, the destructor does not try
  // the trailer again.
  if (std::exchange(finished_, true)) return;
  // plain() goes by the port's own variant_, so resetting the global here does not change which
  // trailer is written.
  gPSVariant = PSVariant::Plain;
  gPSIllustratorDocOpen = false;
  if (!plain()) {
    out_.write("U\n%%PageTrailer\ngsave annotatepage grestore showpage\n%%Trailer\n%%EOF\n");
    return;
  }
  out_.writeLine("grestore");
  if (document_) out_.write("%%Trailer\nrestore\n");
}

void oPostScriptPort::writeHeader(const BoxRect& pageBox,
                                  const std::optional<BoxPoint>& translate) {
  if (document_) writeComments(pageBox);
  if (!plain()) {
    out_.write("%%DocumentProcessColors: Black\n%%EndComments\n%%BeginProlog\n");
    writeIllustratorProlog();
    out_.write("%%EndProlog\n%%BeginSetup\n%%EndSetup\nu\n");
    gPSIllustratorDocOpen = true;
    return;
  }
  if (document_) out_.write("%%EndComments\nsave\n");
  out_.writeLine("2 setlinecap 0 setlinejoin  2 setmiterlimit");
  // onepx becomes 2 / (|a| + |b| + |c| + |d|) of the matrix in force: with a = d = 4 and b = c = 0
  // that is 0.25, the size of one device pixel. It has to come before writeTransformation, which
  // changes the matrix.
  out_.writeLine(
      "6 array currentmatrix aload pop pop pop abs exch abs add exch abs add exch abs add "
      "2 exch div /onepx exch def");
  writeTransformation();
  if (document_) out_.writeLine("%%EndProlog");
  if (translate) {
    writeCoord(translate->x);
    writeCoord(translate->y);
    out_.writeLine(" translate");
  }
  // setClip returns to this saved state, so the transformation and the settings above outlast a
  // change of clip.
  out_.writeLine("gsave");
  defineLineProcedures();
}

void oPostScriptPort::writeComments(const BoxRect& pageBox) {
  out_.writeLine(plain() ? "%!PS-Adobe-2.0 EPSF-1.2" : "%!PS-Adobe-3.0");
  out_.printLine("%%%%Creator: %s (R) version %s", oLoadResString(ProductString::Name),
                 oLoadResString(ProductString::Version));
  out_.printLine("%%%%Title:%s", kTitle);
  out_.printLine("%%%%CreationDate:%s", oDateTimeText(' ').c_str());
  out_.writeLine("%%Pages 0");
  for (const char* heading : {"%%DocumentFonts: ", "%%DocumentNeededFonts: "}) {
    out_.write(heading);
    for (const PSUsedFont& font : gPSUsedFonts) out_.writeChar(' ').write(font.name);
    out_.writeChar('\n');
  }
  out_.printLine("%%%%BoundingBox: 0 0 %hd %hd ", short(pageBox.width()), short(pageBox.height()));
}

void oPostScriptPort::writeTransformation() {
  const float s = float(kPointScale) / float(scale);
  // Each row is a b c d tx ty, with x' = a x + c y + tx and y' = b x + d y + ty. For one quarter
  // turn x' is s y and y' is s (width - x), so the added width keeps y' from going below 0 on the
  // page.
  const std::array<float, 6> byQuarterTurns[] = {
      {s, 0, 0, s, 0, 0},
      {0, -s, s, 0, 0, float(width) * s},
      {-s, 0, 0, -s, 0, 0},
      {0, s, -s, 0, float(height) * s, 0},
  };
  out_.write("[ ");
  for (const float term : byQuarterTurns[rotation_ / kQuarterTurn & 3]) out_.printf("%g ", term);
  out_.writeLine("] concat");
}

// Plain coordinates are port units, which the matrix in the header scales; the Illustrator header
// has no such matrix, so points are written. The cast to short limits plain values to -32768 to
// 32767.
void oPostScriptPort::writeCoord(int value) {
  if (plain())
    out_.printf("%hd ", short(value));
  else
    out_.printf("%.6f ", toPoints(value));
}

void oPostScriptPort::writePoint(int x, int y) {
  writeCoord(x);
  writeCoord(flipsY() ? height - y : y);
}

void oPostScriptPort::writeOperator(const char* plainName, const char* illustratorName) {
  out_.writeLine(plain() ? plainName : illustratorName);
}

// True the first time for each procedure. gsave and grestore leave definitions alone, so the flags
// stay right after setClip.
bool oPostScriptPort::firstUse(Procedure procedure) {
  return !std::exchange(defined_[size_t(procedure)], true);
}

bool oPostScriptPort::defineOnce(Procedure procedure, std::string_view definition) {
  if (!firstUse(procedure)) return false;
  out_.writeLine(definition);
  return true;
}

// Mz and Lz move each point by half the line's width, which so lies below and right of it.
void oPostScriptPort::defineLineProcedures() {
  // Mz and Lz read the line width when they run, so it must be set before the first point. With a
  // width of 10, 20 30 Mz moves to 25 35, or to 25 25 if flip_ is set.
  out_.writeLine("/Sz /stroke load def ");
  for (const auto& [name, step] : {std::pair{"Mz", "moveto"}, std::pair{"Lz", "lineto"}})
    out_.printLine(
        "/%s {currentlinewidth .5 mul  %s  exch currentlinewidth .5 mul add exch %s} bind def ",
        name, flip_ ? "sub" : "add", step);
}

void oPostScriptPort::setColor(const PortColor& color) {
  if (!plain()) {
    const int brightest = std::max({color.red, color.green, color.blue});
    // Ink is measured against the brightest part and the rest goes to black: 200 100 0 gives 0,
    // 0.5 and 1 with 55 / 255 of black. For pure black this would divide by zero, so it gets no
    // coloured ink.
    const auto ink = [&](int light) {
      return brightest == 0 ? 0.0 : double(brightest - light) / brightest;
    };
    for (const char strokeOrFill : {'K', 'k'})
      out_.printLine("%f %f %f %f %c", ink(color.red), ink(color.green), ink(color.blue),
                     double(kFullColor - brightest) / kFullColor, strokeOrFill);
  } else if (color.rgb() == color_.rgb()) {
    return;
  } else if (color.red == color.green && color.green == color.blue) {
    defineOnce(Procedure::Gray, "\n/Gz {255 div setgray} bind def");
    out_.printf("%d Gz ", color.green);
  } else {
    defineOnce(Procedure::Color,
               "\n/Cz { 3 2 roll 255 div 3 1 roll 255 div exch 255 div exch setrgbcolor} bind def");
    out_.printf("%d %d %d Cz ", color.red, color.green, color.blue);
  }
  color_ = color;
}

// kNoWidth matches no real width, so the first call writes. The Illustrator form also ends by
// clearing the dash, which is why setDash writes its pattern there even if it has not changed.
void oPostScriptPort::setLineWidth(int lineWidth) {
  if (std::exchange(lineWidth_, lineWidth) == lineWidth) return;
  if (plain())
    defineOnce(Procedure::Width, "/Lw {setlinewidth} bind def");
  else
    out_.write("0 i\n2 J\n0 j\n");
  writeCoord(lineWidth);
  out_.write(plain() ? "Lw " : "w\n[] 0.000 d\n");
}

void oPostScriptPort::setDash(Dash dash) {
  if (std::exchange(dash_, dash) == dash && plain()) return;
  // Half a point, but at least 1, as setdash refuses a pattern of zeros. At a scale of 20 *
  // kPointScale the unit is 10, the gap 30 and the stroke 60.
  const int unit = std::max(scale / (2 * kPointScale), 1);
  const int gap = 3 * unit;
  const int stroke = 6 * unit;
  if (plain() && defineOnce(Procedure::Dashes, "/Ls { [] 0 setdash} bind def"))
    out_.printLine("/Ldt { [%d %d] 0 setdash} bind def /Lds { [%d] 0 setdash} bind def", unit, gap,
                   stroke);
  const auto pattern = [](double on, double off) {
    return oFormat(" [%.3f %.3f] 0 d \n", on, off);
  };
  switch (dash) {
    case Dash::Solid: out_.write(plain() ? " Ls " : " [] 0 d \n"); break;
    case Dash::Dotted: out_.write(plain() ? " Ldt " : pattern(unit, gap)); break;
    case Dash::Dashed: out_.write(plain() ? " Lds " : pattern(stroke, stroke)); break;
    case Dash::Sparse: break;
  }
}

void oPostScriptPort::dropDash() {
  if (dash_ != Dash::Solid) setDash(Dash::Solid);
}

// The width comes before the dash because setLineWidth can clear the pattern, and before the
// points because Mz and Lz use it.
void oPostScriptPort::beginLine(int lineWidth, const PortColor& color, Dash dash, DrawMode) {
  oPollUserBreak();
  setLineWidth(lineWidth);
  setColor(color);
  setDash(dash);
  segmentCount_ = 1;
}

void oPostScriptPort::moveTo(int x, int y) {
  writePoint(x, y);
  writeOperator("Mz", "m");
  pen_ = {x, y};
}

void oPostScriptPort::lineTo(int x, int y) {
  oPollUserBreak();
  writePoint(x, y);
  writeOperator("Lz", "l");
  pen_ = {x, y};
  // The count is one more than the segments in the path, so the 300th lineTo brings it to 301 and
  // strokes. Stroking empties the path, and the new one starts at the same point to leave no gap.
  if (++segmentCount_ <= kMostSegments) return;
  writeOperator("Sz", "S");
  moveTo(x, y);
  segmentCount_ = 1;
}

void oPostScriptPort::dotAt(int x, int y) {
  const int radius = lineWidth_ >> 1;
  if (plain()) out_.writeLine("gsave");
  fillCircle({x - radius, y - radius, x + radius, y + radius});
  if (plain()) out_.writeLine("grestore ");
}

void oPostScriptPort::endLine() {
  writeOperator(" Sz ", "S");
  segmentCount_ = 0;
}

void oPostScriptPort::fillRect(const BoxRect& box, const PortColor& color) {
  oPollUserBreak();
  if (!plain()) out_.write("0 A\n0 O\n0 R\n");
  setColor(color);
  if (!plain()) setLineWidth(1);
  writePoint(box.left, box.top);
  writeOperator("moveto", "m");
  writePoint(box.right, box.top);
  writeOperator("lineto", "l");
  writePoint(box.right, box.bottom);
  writeOperator("lineto", "l");
  writePoint(box.left, box.bottom);
  writeOperator("lineto closepath fill", "l");
  if (plain()) return;
  writePoint(box.left, box.top);
  out_.write("l\nh f\n");
}

void oPostScriptPort::frameRect(const BoxRect& box, int lineWidth, const PortColor& color,
                                Dash dash, DrawMode mode) {
  // In the plain variant the stroke is shifted by half its width: for a box from 0 to 100 and a
  // width of 4, corners at 0 and 96 move to 2 and 98, and the ink covers 0 to 100.
  beginLine(lineWidth, color, dash, mode);
  moveTo(box.left, box.top);
  lineTo(box.right - lineWidth, box.top);
  lineTo(box.right - lineWidth, box.bottom - lineWidth);
  lineTo(box.left, box.bottom - lineWidth);
  lineTo(box.left, box.top);
  endLine();
}

void oPostScriptPort::writePolygonPath(std::span<const BoxPoint> points) {
  // Starting from the last point closes the outline: A, B, C is written as a move to C, then lines
  // to A, B and C. points must not be empty.
  writePoint(points.back().x, points.back().y);
  out_.write(plain() ? "Mz " : "m\n");
  for (const BoxPoint& point : points) {
    writePoint(point.x, point.y);
    out_.write(plain() ? "Lz " : "l\n");
  }
}

void oPostScriptPort::fillPolygon(std::span<BoxPoint> points, const PortColor* fill, DrawMode,
                                  int outline) {
  oPollUserBreak();
  if (points.empty()) return;
  // A path that is neither filled nor stroked would become part of the next shape.
  if (!fill && outline == 0) outline = 1;

  if (fill && !plain()) setColor(*fill);
  writePolygonPath(points);
  if (fill && !plain()) {
    out_.writeLine("f");
  } else if (fill) {
    const PortColor before = color_;
    // fill uses up the path, so it is done between gsave and grestore when an outline is to
    // follow. grestore also brings back the old colour, and color_ has to go back with it.
    if (outline != 0) out_.write("gsave ");
    setColor(*fill);
    out_.writeLine("fill");
    if (outline != 0) {
      out_.write("grestore ");
      color_ = before;
    }
  }
  if (outline == 0) return;
  setLineWidth(outline);
  setColor(foreground);
  dropDash();
  if (!plain()) writePolygonPath(points);
  writeOperator("Sz ", "S");
}

void oPostScriptPort::setClip(const BoxRect* box) {
  if (!plain()) return;
  clipToBounds(box);
  // The corners of a box that misses the page would enclose an area the other way round.
  if (clip.empty()) clip = {clip.left, clip.top, clip.left, clip.top};
  // The clip operator can only make the area smaller, so the previous clip is first undone with
  // grestore. The new gsave keeps the unclipped state for the next call, and for the grestore in
  // finish.
  out_.write(" grestore gsave ");
  writePoint(clip.left, clip.top);
  out_.write(" moveto ");
  writePoint(clip.right, clip.top);
  out_.write(" lineto ");
  writePoint(clip.right, clip.bottom);
  out_.write(" lineto ");
  writePoint(clip.left, clip.bottom);
  out_.writeLine(" lineto clip newpath ");
  // grestore has also brought back the header's dash, width and colour, so the remembered values
  // must be reset, or the next setters would leave out operators that are needed.
  dash_ = Dash::Solid;
  lineWidth_ = kNoWidth;
  color_ = kPortBlack;
}

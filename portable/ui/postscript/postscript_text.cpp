// The PostScript port's text and images.
#include "portable/runtime/poll.h"
#include "portable/runtime/streams.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/postscript/postscript_port.h"

namespace {

// A font's own encoding has other characters than the program's beyond ASCII, so that an é would
// come out as an Ø. Wenc is the program's.
constexpr char kLatinEncoding[] =
    "/Wenc ISOLatin1Encoding 256 array copy def Wenc 45 /hyphen put Wenc 128 [/Euro /.notdef\n"
    "/quotesinglbase /florin /quotedblbase /ellipsis /dagger /daggerdbl /circumflex /perthousand\n"
    "/Scaron /guilsinglleft /OE /.notdef /Zcaron /.notdef /.notdef /quoteleft /quoteright\n"
    "/quotedblleft /quotedblright /bullet /endash /emdash /tilde /trademark /scaron\n"
    "/guilsinglright /oe /.notdef /zcaron /Ydieresis] putinterval";
// Selects the named font in that encoding.
constexpr char kLatinProcedure[] =
    "/Wz {findfont dup length dict begin {1 index /FID ne {def} {pop pop} ifelse} forall\n"
    "/Encoding Wenc def currentdict end /Wfont exch definefont fmat makefont setfont} bind def";

// The drawing program knows its operators and passes over a prolog; a printer or a viewer has to be
// told what they mean. Its font names begin with an underscore.
constexpr char kIllustratorOperators[] = R"(/u {} def /U {} def /annotatepage {} def
/A /pop load def /O /pop load def /R /pop load def /i /pop load def
/J /setlinecap load def /j /setlinejoin load def /w /setlinewidth load def /d /setdash load def
/K /setcmykcolor load def /k /setcmykcolor load def
/m /moveto load def /l /lineto load def /c /curveto load def /y {2 copy curveto} bind def
/h /closepath load def /S /stroke load def /f /fill load def /F /fill load def
/To {pop gsave} bind def /Tp {pop 6 array astore concat 0 0 moveto} bind def /TP {} def
/Tr /pop load def /Tx /show load def /TO /grestore load def
/Tf {dup matrix scale /fmat exch def 256 string cvs dup length 1 sub 1 exch getinterval cvn
dup /Symbol eq {findfont fmat makefont setfont} {Wz} ifelse} bind def)";

// Without the cast a signed char above 0x7F would be negative and the test would fail.
bool IsBeyondAscii(char c) { return uint8_t(c) > '\x7F'; }

}  // namespace

void oPostScriptPort::writeIllustratorProlog() {
  out_.writeLine(kLatinEncoding).writeLine(kLatinProcedure).writeLine(kIllustratorOperators);
}

// Tz is one procedure written in pieces. From the top of the stack it takes the size, the
// underline, italic and bold flags, the name, and at last the point for moveto. Italic is a slant
// of a quarter: at size 12 fital is 3. Unless flip_ is set, y counts downwards, so the letters'
// height is negated to keep them upright.
void oPostScriptPort::defineTextProcedures() {
  if (!defineOnce(Procedure::Text,
                  "/Tz {/fsize exch def /funder exch 0 ne def /fital exch fsize mul 4 div def "
                  "/fbold exch 0 ne def"))
    return;
  out_.write("/fmat [ fsize 0 fital fsize ").write(flip_ ? "" : "neg ");
  out_.writeLine("0 0 ] def findfont fmat makefont setfont moveto} bind def");
  writeShowProcedure("");
}

// currentpoint puts two numbers above the string, so 2 index finds it. At size 24 the underline
// lies 2 units from the baseline and is 1 thick, and bold is the text shown twice, 1 unit apart. A
// later definition of tz replaces the earlier one.
void oPostScriptPort::writeShowProcedure(std::string_view underlineSign) {
  out_.write("/tz {funder {currentpoint 0 fsize 12 div ").write(underlineSign);
  out_.writeLine(
      "rmoveto 2 index stringwidth rlineto fsize 24 div setlinewidth stroke moveto} if\n"
      "fbold {currentpoint fsize 24 div 0 rmoveto 2 index show moveto} if show} bind def");
}

void oPostScriptPort::writeString(std::string_view text) {
  out_.writeChar('(');
  for (const char c : text) {
    if (uint8_t(c) < ' ' || uint8_t(c) > '~') {
      // Three octal digits, so that a digit that follows in the text is not taken as part of the
      // code: 0xE9 becomes \351.
      out_.printf("\\%03o", uint8_t(c));
      continue;
    }
    if (c == '(' || c == ')' || c == '\\') out_.writeChar('\\');
    out_.writeChar(c);
  }
  writeOperator(") tz", ") Tx");
}

void oPostScriptPort::drawStringColored(std::string_view text, FontId font, int x, int y,
                                        const PortColor& color, DrawMode) {
  oPollUserBreak();
  setColor(color);
  const PostScriptFont info = PostScriptFontInfo(font);
  const char* name = info.name.c_str();
  const int size = PointsToUnits(info.size, scale);

  if (!plain()) {
    const double shift = -toPoints(lineWidth_) / 2;
    out_.write("0 To\n1.000 0.000 0.000 1.000\n");
    out_.printf("%.6f %.6f ", toPoints(x) + shift, toPoints(height - y) + shift);
    out_.write("0 Tp\nTP\n0 Tr\n0 O\n");
    setColor(color);
    // Tf cuts the first character, here the underscore, off the name, and selects Symbol without
    // the encoding that Wz gives other fonts.
    out_.printLine("/_%s %hd Tf", name, short(toPoints(size) + 1));
    writeString(text);
    out_.writeLine("TO");
    return;
  }

  defineTextProcedures();
  if (info.underline) {
    // tz strokes the underline with the dash in force and sets a line width of its own, so the
    // dash must be off and the remembered width no longer holds.
    dropDash();
    lineWidth_ = kNoWidth;
    // It lies below the baseline, which on a flipped page is towards smaller y.
    if (flip_ && firstUse(Procedure::Underline)) writeShowProcedure("neg ");
  }
  writePoint(x, y);
  out_.printLine("/%s %d %d %d %hd Tz", name, info.bold, info.italic, info.underline, short(size));
  // Wz selects the font a second time, with the fmat that Tz has just left, so it must follow Tz.
  // Text in plain ASCII does without it, and symbol fonts keep their own encoding.
  if (info.kind == TextKind::Latin && std::ranges::any_of(text, IsBeyondAscii)) {
    if (defineOnce(Procedure::Latin, kLatinEncoding)) out_.writeLine(kLatinProcedure);
    out_.printLine("/%s Wz", name);
  }
  writeString(text);
}

void oPostScriptPort::drawStringAsImage(std::string_view text, FontId font, int x, int y,
                                        const PortColor& color, int angle) {
  BoxRect box = stringBox(text, font);
  const int toBaseline = box.descent;
  auto image = NewPixMap(box, scale, PixelKind::Screen);
  image->drawStringRotatedPlain(text, font, 0, toBaseline, kPortBlack, DrawMode::Normal, 0);
  if (angle != 0) {
    // Picture, box and position are turned by the same angle, so they still belong together when
    // the box is moved to x and y.
    image = RotatePixMap(*image, angle);
    RotateBox(angle, box);
    RotatePoint(angle, x, y);
  }
  OffsetBoxRect(box, x, y - toBaseline);
  drawImage(box, *image, color, background);
}

void oPostScriptPort::drawImage(const BoxRect& box, const oPixMap& pixMap, const PortColor& ink,
                                const PortColor& paper) {
  // The image's matrix could not be inverted.
  if (box.empty() || pixMap.bounds.empty()) return;
  const bool isMask = pixMap.pixelKind() == PixelKind::Mono;
  // imagemask paints the set bits and leaves the others alone, so the paper has to be there first.
  // The ink is set afterwards because fillRect changes the colour too.
  fillRect(box, paper);
  if (isMask) setColor(ink);

  // The image's matrix counts port units, and that variant's page counts points.
  if (!plain()) out_.printLine("gsave %.6f dup scale", toPoints(1));
  const short columns = short(pixMap.width);
  const short rows = short(pixMap.height);
  out_.printLine("%hd %hd", columns, rows).write(isMask ? "true " : "8 ");
  // The inner matrix leads from pixels to port units, and the image operators want the opposite,
  // hence invertmatrix. Ten columns in a box 50 wide give 5 units a pixel. Where y counts upwards
  // the row step is negated, so that the rows run down from the top edge of the box.
  out_.printLine("[%hd %hd div 0 0 %hd %hd div %hd %hd] 6 array invertmatrix", short(box.width()),
                 columns, short(box.height()), short(flipsY() ? -rows : rows), short(box.left),
                 short(flipsY() ? height - box.top : box.top));
  // The pixels stand in the program itself, as a hexadecimal string inside a procedure that the
  // image operator calls for its data.
  out_.writeLine("{<");
  for (const std::string& row : pixMap.hexRows()) {
    oPollUserBreak();
    out_.writeLine(row);
  }
  // false 3 means one data source with three colour components for each pixel. The true written
  // above for a mask stands where a colour image has its 8 bits per component.
  out_.write(">} ").writeLine(isMask ? " imagemask" : " false 3 colorimage");
  if (!plain()) out_.writeLine("grestore");
}

void oPostScriptPort::drawPixMapAt(int x, int y, const oPixMap& pixMap) {
  BoxRect box = pixMap.bounds;
  OffsetBoxRect(box, x, y);
  drawPixMapInBox(box, pixMap);
}

void oPostScriptPort::drawPixMapInBox(const BoxRect& box, const oPixMap& pixMap) {
  drawImage(box, pixMap, foreground, background);
}

void oPostScriptPort::drawMaskedPixMap(int x, int y, const oPixMap& pixMap, const PortColor& ink,
                                       const PortColor& paper) {
  // Each pixel takes unitsPerPoint units: 10 pixels at 20 units a point are 200 wide.
  drawImage({x, y, x + pixMap.width * unitsPerPoint, y + pixMap.height * unitsPerPoint}, pixMap,
            ink, paper);
}

void oPostScriptPort::drawResourceImage(int id, const BoxRect& box, const PortColor& ink,
                                        const PortColor& paper, DrawMode) {
  const PixelKind kind = id >= kFirstColorBitmapId ? PixelKind::Bgr24 : PixelKind::Mono;
  // If there is no picture to draw, the box is left as it was, without even the paper.
  if (const auto image = RenderResourceImage(id, kind)) drawImage(box, *image, ink, paper);
}

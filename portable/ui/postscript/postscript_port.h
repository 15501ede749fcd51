// The port that writes its drawing as PostScript. To use it: PSFreeUsedFonts, PSRecordUsedFont for
// each font of the drawing, NewPostScriptPort, draw, finish, and close the stream.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "portable/ui/ports/port.h"
#include "portable/ui/postscript/postscript_fonts.h"

class oOStream;

enum class PSVariant {
  Plain,        // short procedures of its own, and whole port units
  Illustrator,  // a drawing program's fixed operators, and points
};

// The variant of the next port. It is Plain again when that port is finished.
extern PSVariant gPSVariant;
extern bool gPSIllustratorDocOpen;
// The current notebook's preference that every PostScript output be a whole document.
extern bool gPSAlwaysDocument;

struct PostScriptPage {
  BoxRect box{};  // in port units
  std::optional<BoxPoint> offset;
  std::optional<BoxPoint> translate;
  int scale = kPointScale;
  int rotation = 0;
  bool flip = false;      // y is counted up from the bottom of the box
  bool document = false;  // with the structuring comments of an EPS file
};

class oPostScriptPort : public oGraphPort {
 public:
  oPostScriptPort(oOStream& stream, const PostScriptPage& page);  // writes the header
  ~oPostScriptPort() override;  // finishes if that has not happened, and cannot report a failure

  void finish();  // writes the trailer

  void drawStringColored(std::string_view text, FontId font, int x, int y, const PortColor& color,
                         DrawMode mode = DrawMode::Normal) override;
  // Not called yet.
  void drawStringAsImage(std::string_view text, FontId font, int x, int y, const PortColor& color,
                         int angle);

  void beginLine(int lineWidth, const PortColor& color, Dash dash = Dash::Solid,
                 DrawMode mode = DrawMode::Normal) override;
  void moveTo(int x, int y) override;
  void lineTo(int x, int y) override;
  void dotAt(int x, int y) override;
  void endLine() override;

  void fillRect(const BoxRect& box, const PortColor& color) override;
  void fillPolygon(std::span<BoxPoint> points, const PortColor* fill,
                   DrawMode mode = DrawMode::Normal, int outline = 0) override;
  void frameRect(const BoxRect& box, int lineWidth, const PortColor& color, Dash dash = Dash::Solid,
                 DrawMode mode = DrawMode::Normal) override;
  void fillOval(const BoxRect& box) override;  // always a circle, as wide as the box
  void fillOutline(std::span<const BoxPoint> path, const PortColor& color) override;
  void drawIntegralSigns(const BoxRect& box, int spacing, int count, int flags,
                         int strokeWidth) override;
  void drawBrace(const BoxRect& box, int strokeWidth, int corner, bool horizontal) override;

  void strokeSmooth(std::span<const FinePoint> points, const SmoothPen& pen) override;
  void fillSmooth(std::span<const FinePoint> corners, const PortColor& color) override;
  void fillCell(const CellCorners& corners, const PortColor& fill, double meshWidth) override;

  void drawPixMapAt(int x, int y, const oPixMap& pixMap) override;
  void drawPixMapInBox(const BoxRect& box, const oPixMap& pixMap) override;
  void drawMaskedPixMap(int x, int y, const oPixMap& pixMap, const PortColor& ink,
                        const PortColor& paper) override;
  void drawResourceImage(int id, const BoxRect& box, const PortColor& ink, const PortColor& paper,
                         DrawMode mode = DrawMode::Normal) override;

  void setClip(const BoxRect* box) override;

 private:
  // Each is written into the document when it is first needed.
  enum class Procedure {
    Gray,
    Color,
    Dashes,
    Width,
    Circle,
    Text,
    Underline,
    Latin,
    Brace,
    RoundPen,
    Count
  };
  static constexpr int kNoWidth = -1;
  static constexpr int kMostSegments = 300;  // in one path; old interpreters hold no more

  bool plain() const { return variant_ == PSVariant::Plain; }
  bool flipsY() const { return flip_ || !plain(); }
  double toPoints(double units) const { return units * kPointScale / scale; }

  void writeHeader(const BoxRect& pageBox, const std::optional<BoxPoint>& translate);
  void writeComments(const BoxRect& pageBox);
  void writeTransformation();

  void writeCoord(int value);
  void writePoint(int x, int y);
  void writeOperator(const char* plainName, const char* illustratorName);
  void writeString(std::string_view text);
  void writePolygonPath(std::span<const BoxPoint> points);
  void writeFinePath(std::span<const FinePoint> points);
  void strokeFinePath(std::span<const FinePoint> points, const platform::Stroke& stroke);
  bool firstUse(Procedure procedure);
  bool defineOnce(Procedure procedure, std::string_view definition);
  void defineLineProcedures();
  void defineTextProcedures();
  void writeShowProcedure(std::string_view underlineSign);
  void writeIllustratorProlog();

  void setColor(const PortColor& color);
  void setLineWidth(int lineWidth);
  void setDash(Dash dash);
  void dropDash();  // for strokes that are no part of a line

  void drawImage(const BoxRect& box, const oPixMap& pixMap, const PortColor& ink,
                 const PortColor& paper);
  void fillCircle(const BoxRect& box);
  void paintIntegralSign(const BoxRect& box, int inset);
  void writePlainContour(const BoxRect& first, int right, int spacing, int flags);
  void writeIllustratorContour(const BoxRect& first, int right, int spacing, int flags);
  void writeIllustratorOval(double centreX, double centreY, double radiusX, double radiusY);

  oOStream& out_;
  const PSVariant variant_ = gPSVariant;
  int rotation_;
  bool flip_;
  bool document_;
  bool finished_ = false;
  std::array<bool, int(Procedure::Count)> defined_{};
  int segmentCount_ = 0;
  Dash dash_ = Dash::Solid;
  int lineWidth_ = kNoWidth;
  PortColor color_ = kPortBlack;
};

// Not called yet.
std::unique_ptr<oPostScriptPort> NewPostScriptPort(oOStream& stream, const PostScriptPage& page);

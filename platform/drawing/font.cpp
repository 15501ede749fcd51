/*
 * Measures and draws text given as bytes, which the face's charset turns into Unicode. A Font is
 * one size of a Typeface, which is shared by all sizes of a face and style and keeps its measures
 * in ems; the Font multiplies them by its pixel height. A character is looked for in three sources
 * in turn, and the one that has it also supplies the glyph when it is drawn. Measuring uses
 * unhinted fonts of one large size, drawing uses hinted ones loaded for each ratio. Both kinds are
 * loaded and kept at first use, even by const methods.
 */
#include "platform/drawing/font.h"

#include <QFontDatabase>
#include <QFontInfo>
#include <QGlyphRun>
#include <QPainter>
#include <QPainterPath>
#include <QVarLengthArray>
#include <cmath>
#include <optional>

#include "platform/desktop/application.h"
#include "platform/drawing/font_impl.h"
#include "platform/drawing/glyph_outline.h"
#include "platform/drawing/qt_graphics.h"

namespace platform {
namespace {

// The first that is installed. The newer STIX fonts keep most signs in a face of their own.
constexpr char kBookFace[] = "STIXGeneral,STIX Two Text";
constexpr char kLastResortFace[] = "STIX Two Math,DejaVu Sans";
// The book face's own ascent and descent leave room for huge signs and would spread every line.
constexpr double kBookAscent = 0.89;
constexpr double kBookDescent = 0.22;

// Being equal to kGlyphUnit, this lets outline() take the points of a glyph's path as they come;
// only the advance, kept in ems, has to be scaled.
constexpr int kMeasuringSize = kGlyphUnit;  // pixels to the em
constexpr int kLargestEm = 16000;           // the rasteriser refuses much more
constexpr int kByteValues = 256;

struct Alias {
  std::string_view face;
  const char* servedBy;
  Charset charset = Charset::Ansi;
};

constexpr Alias kAliases[] = {
    {"Arial", "Liberation Sans"},           {"Helvetica", "Liberation Sans"},
    {"Courier New", "Liberation Mono"},     {"Times New Roman", kBookFace},
    {"Symbol", kBookFace, Charset::Symbol}, {"Glyfon", kBookFace, Charset::Symbol},
};

const Alias* FindAlias(std::string_view face) {
  const auto* found = std::ranges::find(kAliases, face, &Alias::face);
  return found == std::end(kAliases) ? nullptr : found;
}

QFont StyledFont(const QString& family, bool bold, bool italic) {
  QFont font(family);
  font.setBold(bold);
  font.setItalic(italic);
  // Without merging, the toolkit does not quietly borrow a missing character from another font,
  // and Typeface::find() can choose the next source itself.
  font.setStyleStrategy(QFont::StyleStrategy(QFont::NoFontMerging | QFont::NoSubpixelAntialias |
                                             QFont::PreferAntialias));
  return font;
}

QRawFont Load(QFont font, int pixelHeight, QFont::HintingPreference hinting) {
  // On a system without any font the toolkit answers with one that crashes when it is asked.
  static const bool anyInstalled = !QFontInfo(font).family().isEmpty();
  // The invalid font returned here yields no glyph indexes, so find() ends with an empty glyph,
  // and text has no width and draws nothing.
  if (!anyInstalled) return {};
  font.setPixelSize(pixelHeight);
  font.setHintingPreference(hinting);
  return QRawFont::fromFont(font);
}

// Fonts of signs put those in the places of the letters. Most claim no language; the printers'
// standard ones do, and are known only by their names.
bool HasLetters(const QString& family) {
  for (const char* part : {"Symbol", "ding", "D050000L"})
    if (family.contains(part, Qt::CaseInsensitive)) return false;
  return QFontDatabase::writingSystems(family).contains(QFontDatabase::Latin);
}

int Round(double value) { return int(std::lround(value)); }

// One path of cubic segments. The way from its start to each contour is gone there and back, and so
// encloses nothing.
std::vector<Point> JoinedContours(const QPainterPath& contours) {
  std::vector<Point> path;
  // A line becomes a cubic whose control points lie on its ends, so the path holds one point and
  // then three for each segment: a start and three lines give 10 points. The elements of a curve
  // already come as two control points and an end and are pushed as they are.
  const auto lineTo = [&path](Point end) { path.insert(path.end(), {path.back(), end, end}); };
  for (int i = 0; i < contours.elementCount(); ++i) {
    const QPainterPath::Element& element = contours.elementAt(i);
    const Point point{Round(element.x), Round(element.y)};
    if (i > 0 && element.isMoveTo()) lineTo(path.front());
    if (i > 0 && (element.isMoveTo() || element.isLineTo()))
      lineTo(point);
    else
      path.push_back(point);
  }
  return path;
}

}  // namespace

// One face in one style, measured in ems and so for all sizes at once.
class Typeface {
 public:
  struct Glyph {
    int source = 0;
    quint32 index = 0;  // 0: nothing to draw
    double advance = 0;
    std::optional<QRectF> ink;
  };

  static Typeface& of(FontRequest request) {
    // Never destroyed, since the toolkit's font engines may be gone by then.
    static auto& all = *new std::map<FontRequest, Typeface>;
    // Size and underline do not change the measures in ems, so they are cleared to let such
    // requests share one entry. References into a map stay good as it grows, which Font::Impl
    // relies on when it keeps one.
    request.pixelHeight = 0;
    request.underline = false;
    return all.try_emplace(request, request).first->second;
  }

  explicit Typeface(const FontRequest& request) {
    EnsureApplication();
    const Alias* alias = FindAlias(request.face);
    const QString family = alias ? QString(alias->servedBy) : graphics::ToQt(request.face);
    if (alias) charset = alias->charset;
    sources = {StyledFont(family, request.bold, request.italic), StyledFont(family, false, false),
               StyledFont(kLastResortFace, request.bold, false)};

    // These three are in ems: an ascent of 0.89 becomes 89 at 100 pixels. A face that could not be
    // loaded takes the book face's values.
    const QRawFont& own = unhinted(0);
    const bool isBookFace = !own.isValid() || own.familyName().startsWith("STIX");
    ascent = isBookFace ? kBookAscent : own.ascent() / kMeasuringSize;
    descent = isBookFace ? kBookDescent : own.descent() / kMeasuringSize;
    leading = isBookFace ? 0 : std::max(0.0, own.leading() / kMeasuringSize);
  }

  Glyph& glyph(uint8_t character) {
    std::optional<Glyph>& known = glyphs_[character];
    // A character found in no source is remembered as well, with index 0, and not searched for
    // again.
    if (!known)
      known = find(charset == Charset::Symbol ? UnicodeOfSymbol(character) : UnicodeOf(character));
    return *known;
  }

  GlyphOutline outline(QChar code) {
    // The code is Unicode already, so neither the charset nor the table of known glyphs comes into
    // it.
    const Glyph found = find(code);
    if (found.index == 0) return {};
    const QPainterPath contours = unhinted(found.source).pathForGlyph(found.index);
    return {JoinedContours(contours), graphics::FromQt(contours.boundingRect().toRect()),
            Round(found.advance * kGlyphUnit)};
  }

  const QRectF& ink(uint8_t character) {
    Glyph& found = glyph(character);
    if (!found.ink) {
      const QRectF box =
          found.index ? unhinted(found.source).pathForGlyph(found.index).boundingRect() : QRectF();
      // The baseline is at 0 and y grows downward, so ink above the baseline has a negative top.
      found.ink = QRectF(box.topLeft() / kMeasuringSize, box.size() / kMeasuringSize);
    }
    return *found.ink;
  }

  const QRawFont& unhinted(int source) {
    QRawFont& font = unhinted_[source];
    if (!font.isValid()) font = Load(sources[source], kMeasuringSize, QFont::PreferNoHinting);
    return font;
  }

  std::array<QFont, Font::Impl::kSources> sources;
  Charset charset = Charset::Ansi;
  double ascent = 0;
  double descent = 0;
  double leading = 0;

 private:
  Glyph find(QChar code) {
    // Control characters, such as a tab or line break, get neither ink nor advance.
    if (code.category() == QChar::Other_Control) return {};
    for (int source = 0; source < Font::Impl::kSources; ++source) {
      const QRawFont& font = unhinted(source);
      const QList<quint32> index = font.glyphIndexesForString(code);
      // Index 0 is the font's sign for a missing character; value(0) also gives 0 for the empty
      // list of an invalid font.
      if (index.value(0) == 0) continue;
      const double advance = font.advancesForGlyphIndexes(index, QRawFont::UseDesignMetrics)[0].x();
      return {source, index[0], advance / kMeasuringSize};
    }
    return {};
  }

  std::array<QRawFont, Font::Impl::kSources> unhinted_;
  std::array<std::optional<Glyph>, kByteValues> glyphs_;
};

GlyphOutline OutlineOfGlyph(const FontRequest& request, char16_t character) {
  return Typeface::of(request).outline(character);
}

const std::vector<Family>& Families() {
  static const std::vector<Family> families = [] {
    EnsureApplication();
    std::vector<Family> found;
    // The aliases come first, so found.back() below has something to refer to from the start.
    for (const Alias& alias : kAliases)
      found.push_back({std::string(alias.face), alias.charset, true});
    for (const QString& listed : QFontDatabase::families()) {
      // A family that is installed in several formats is listed for each, as "Name [foundry]".
      const QString name = listed.section(" [", 0, 0);
      const std::string face = FromUtf8(name.toStdString());
      const bool nameable = graphics::ToQt(face) == name;
      // A face must survive the way to the program's text and back, or no request could name it.
      // An installed family that bears an alias's name is left out, since Typeface would serve the
      // alias instead.
      if (!nameable || FindAlias(face) || QFontDatabase::isPrivateFamily(listed)) continue;
      if (face != found.back().face) found.push_back({face});
      // Formats of one family that are listed in a row share an entry, and one of them without
      // letters is enough to clear the flag.
      found.back().hasLetters &= HasLetters(listed);
    }
    return found;
  }();
  return families;
}

double Font::Impl::advance(uint8_t character) const {
  return typeface.glyph(character).advance * request.pixelHeight;
}

Rect Font::Impl::reach(std::string_view text) const {
  double width = 0;
  for (const uint8_t character : text) width += advance(character);
  const int em = request.pixelHeight;
  // A generous margin takes the place of measuring the ink: at 20 pixels the box reaches from 31
  // above the baseline to 11 below it, and 11 beyond either end.
  return Rect{0, -em, Round(width), 0}.grown(em / 2 + 1);
}

const QRawFont& Font::Impl::sized(int source, int ratio) const {
  QRawFont& font = sizedByRatio[ratio][source];
  // Without any hinting, a minus or equals sign blurs over two rows of pixels.
  if (!font.isValid())
    font =
        Load(typeface.sources[source], request.pixelHeight * ratio, QFont::PreferVerticalHinting);
  return font;
}

void Font::Impl::draw(QPainter& painter, std::string_view text, QPointF start, int ratio) const {
  QVarLengthArray<quint32> indexes;
  QVarLengthArray<QPointF> places;
  int source = 0;
  const auto flush = [&] {
    if (indexes.isEmpty()) return;
    QGlyphRun run;
    run.setRawFont(sized(source, ratio));
    // The run only refers to these arrays and copies nothing, so they are cleared after it has
    // been drawn.
    run.setRawData(indexes.data(), places.data(), int(indexes.size()));
    painter.drawGlyphRun(start, run);
    indexes.clear();
    places.clear();
  };

  double x = 0;
  for (const uint8_t character : text) {
    const Typeface::Glyph& glyph = typeface.glyph(character);
    if (glyph.index == 0) continue;
    // A run has a single font. What has gathered must be drawn with the old source before `source`
    // changes.
    if (glyph.source != source) flush();
    source = glyph.source;
    indexes.append(glyph.index);
    places.append({x * ratio, 0});
    x += advance(character);
  }
  flush();

  if (request.underline) {
    const int em = request.pixelHeight * ratio;
    const int below = std::max(1, em / 12);
    const int thickness = std::max(1, (em + 12) / 24);
    painter.fillRect(QRectF(start.x(), start.y() + below, Round(x) * ratio, thickness),
                     painter.pen().color());
  }
}

Font::Font(const FontRequest& request) : impl_(new Impl{request, {}, Typeface::of(request)}) {
  // The clamped height is stored back, so request() reports 1 for a height of 0, and the metrics
  // match the size that is drawn.
  const int em = impl_->request.pixelHeight = std::clamp(request.pixelHeight, 1, kLargestEm);
  const Typeface& face = impl_->typeface;
  impl_->metrics = {Round(face.ascent * em), Round(face.descent * em), Round(face.leading * em)};
}

Font::Font(Font&&) noexcept = default;
Font& Font::operator=(Font&&) noexcept = default;
Font::~Font() = default;

const FontRequest& Font::request() const { return impl_->request; }
Charset Font::charset() const { return impl_->typeface.charset; }
const FontMetrics& Font::metrics() const { return impl_->metrics; }

int Font::width(std::string_view text) const {
  double sum = 0;
  // Rounding waits for the whole sum: three advances of 5.4 make 16, where rounding them singly
  // would make 15. Widths of parts may thus not add up to that of the whole.
  for (const uint8_t character : text) sum += impl_->advance(character);
  return Round(sum);
}

Rect Font::glyphBox(uint8_t character) const {
  const QRectF& ink = impl_->typeface.ink(character);
  const int em = request().pixelHeight;
  return {Round(ink.left() * em), Round(ink.top() * em), Round(ink.right() * em),
          Round(ink.bottom() * em)};
}

std::string Font::fileTable(std::string_view tag) const {
  return impl_->typeface.unhinted(0).fontTable(std::string(tag).c_str()).toStdString();
}

// The "head" table holds its style as a big-endian 16-bit number at byte 44, so the bold and
// italic bits are in byte 45. Both must match: a bold italic request served by a file marked only
// bold gives false, as does a table that is missing or too short.
bool Font::hasOwnStyle() const {
  // The file's header says which style it holds, whatever the toolkit makes of it.
  constexpr size_t kStyleByte = 45;
  constexpr int kBoldBit = 0x01;
  constexpr int kItalicBit = 0x02;
  const std::string head = fileTable("head");
  if (head.size() <= kStyleByte) return false;
  return bool(head[kStyleByte] & kBoldBit) == request().bold &&
         bool(head[kStyleByte] & kItalicBit) == request().italic;
}

}  // namespace platform

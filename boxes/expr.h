// An expression is a tree of boxes. Rows hold boxes side by side, templates (fraction, root, ...)
// hold rows in their slots, words and pictures are the leaves.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "boxes/layout/glyph_shapes.h"
#include "boxes/picture.h"
#include "boxes/style.h"
#include "boxes/variants.h"
#include "portable/runtime/box_rect.h"
#include "portable/ui/ports/port_color.h"

class eExpr;
using ExprPtr = std::unique_ptr<eExpr>;

inline constexpr int kMaxTemplateDepth = 100;
inline constexpr int kMaxWordLength = 32000;
inline constexpr int kMaxBoxMatrixSide = 10000;
inline constexpr int kMaxTabStops = 16;
inline constexpr int kMaxTabPlace = 32000;  // points
inline constexpr PortColor kNoBackground{255, 255, 255, 0};

enum class BoxClass {
  Word,
  Asian,
  Pseudo,
  Picture,
  Row,
  Paragraph,
  Header,
  Fence,
  Fraction,
  Root,
  Mark,
  Integral,
  Scripts,
  Document,
  Matrix
};

// Everything outside a box that its layout depends on.
struct LayoutSetting {
  int scale = 0;
  int level = 0;  // 0 full size, 1 scripts, 2 scripts of scripts
  int wrap = 0;   // width of paragraphs in points; 0: no wrapping
  StyleId base = StyleId::Inherit;
  bool doubled = false;
  bool ownSymbolFont = false;
  bool bigOperator = false;

  bool operator==(const LayoutSetting&) const = default;
};

// A shape that belongs to a box, in that box's coordinates.
struct PlacedShape {
  Shape shape;
  BoxRect box;
};

class eExpr {
 public:
  virtual ~eExpr() = default;
  eExpr& operator=(const eExpr&) = delete;

  // A deep copy without parent.
  ExprPtr clone() const;

  int childCount() const { return static_cast<int>(children_.size()); }
  // Null outside the range.
  eExpr* child(int index) const;
  int indexOf(const eExpr& child) const;
  // Leaves an empty row in a template; a row closes the gap.
  ExprPtr detachChild(int index);
  // A template wraps other boxes in a row, and takes null for an empty one.
  void setChild(int index, ExprPtr child);
  // Children [from, to) give way to `boxes` and are handed back.
  std::vector<ExprPtr> spliceChildren(int from, int to, std::vector<ExprPtr> boxes = {});
  void append(ExprPtr child);

  bool isWord() const { return boxClass == BoxClass::Word; }
  bool isPicture() const { return boxClass == BoxClass::Picture; }
  bool isDxString() const { return boxClass == BoxClass::Paragraph; }
  bool isString() const { return boxClass == BoxClass::Row || isDxString(); }
  bool isTemplate() const { return boxClass >= BoxClass::Header; }

  // Clears the laid-out marks from here up to the root.
  void touch();
  // From the scale of the layout to the resolution at which pictures are recorded.
  void rescale();  // not called yet

  int width() const { return box.right; }
  int height() const { return box.bottom; }
  // From the top to the baseline, which lies a quarter of the em below the axis, and on down.
  int up() const { return box.ascent + size / 4; }
  int down() const { return height() - up(); }

  const BoxClass boxClass;
  int variant = 0;  // of templates: see variants.h
  eExpr* parent = nullptr;
  PortColor background = kNoBackground;  // of roots

  // The results of layout.
  BoxRect box{};  // left and top are 0; ascent and descent count from the axis
  BoxPoint at{};  // of the top left corner in the parent
  int size = 0;   // the em in device units
  std::vector<PlacedShape> shapes;
  LayoutSetting setting;
  bool laidOut = false;

 protected:
  explicit eExpr(BoxClass boxClass) : boxClass(boxClass) {}
  // Copies neither children nor layout.
  eExpr(const eExpr& other)
      : boxClass(other.boxClass), variant(other.variant), background(other.background) {}

 private:
  virtual ExprPtr cloneAlone() const = 0;
  ExprPtr adopt(ExprPtr child);

  std::vector<ExprPtr> children_;
};

// Makes `Self` the class of the boxes marked `kMark`.
template <class Self, class Base, BoxClass kMark>
class BoxOf : public Base {
 public:
  BoxOf() : Base(kMark) {}

 protected:
  explicit BoxOf(BoxClass derived) : Base(derived) {}

 private:
  ExprPtr cloneAlone() const override {
    return std::make_unique<Self>(static_cast<const Self&>(*this));
  }
};

// The box as a T, or null.
template <class T>
T* BoxAs(eExpr* box) {
  return dynamic_cast<T*>(box);
}
template <class T>
const T* BoxAs(const eExpr* box) {
  return dynamic_cast<const T*>(box);
}

class eChar : public eExpr {
 public:
  struct Fonts {
    int letters;
    int others;
  };

  StyleId style = StyleId::Inherit;

  // The results of layout.
  StyleId resolvedStyle = StyleId::Inherit;
  int points = 0;
  int italicCorrection = 0;
  mutable std::optional<Fonts> fonts;

 protected:
  using eExpr::eExpr;
};

// What words of single and of double bytes share.
class eText : public eChar {
 public:
  int bytesPerCharacter() const { return isWord() ? 1 : 2; }
  int characterCount() const { return static_cast<int>(text.size()) / bytesPerCharacter(); }
  // Positions count bytes and are clamped.
  void replaceText(int from, int to, std::string_view replacement);

  std::string text;

 protected:
  using eChar::eChar;
};

class eWord final : public BoxOf<eWord, eText, BoxClass::Word> {};
class eAsian final : public BoxOf<eAsian, eText, BoxClass::Asian> {};

class ePseudo final : public BoxOf<ePseudo, eChar, BoxClass::Pseudo> {
 public:
  PseudoKind kind = PseudoKind::Space;
};

class eUFO final : public BoxOf<eUFO, eExpr, BoxClass::Picture> {
 public:
  eUFO() = default;
  eUFO(const eUFO& other) : BoxOf(other), picture(other.picture->clone()) {}

  PicturePtr picture;  // never null
};

class eString : public eExpr {
 protected:
  using eExpr::eExpr;
};

class eSimpString final : public BoxOf<eSimpString, eString, BoxClass::Row> {};

// One paragraph of text. Its settings are an eHeader in its first place, if it has any.
class eDxString final : public BoxOf<eDxString, eString, BoxClass::Paragraph> {
 public:
  struct Line {
    int first, end;  // children
    int left, top, bottom;
  };

  std::vector<Line> lines;  // a result of layout
};

class eTemplate : public eExpr {
 protected:
  using eExpr::eExpr;
};

struct ParagraphSettings {
  enum class Align { Left, Centre };

  Align align = Align::Left;
  std::vector<int> tabs;  // in points, ascending

  bool operator==(const ParagraphSettings&) const = default;
};

class eHeader final : public BoxOf<eHeader, eTemplate, BoxClass::Header>,
                      public ParagraphSettings {};

// Slots: content.
class eFence final : public BoxOf<eFence, eTemplate, BoxClass::Fence> {};
// Slots: numerator, denominator.
class eFraction final : public BoxOf<eFraction, eTemplate, BoxClass::Fraction> {};
// Slots: radicand, index.
class eRoot final : public BoxOf<eRoot, eTemplate, BoxClass::Root> {};
// Slots: integrand, lower and upper limit.
class eIntegral final : public BoxOf<eIntegral, eTemplate, BoxClass::Integral> {};
// Slots: see ScriptSlots.
class eSSScript final : public BoxOf<eSSScript, eTemplate, BoxClass::Scripts> {};

// Slots: content.
class eMark final : public BoxOf<eMark, eTemplate, BoxClass::Mark> {
 public:
  BoxRect markBox{};  // a result of layout
};

// A document: one column of paragraphs.
class eMatrix : public BoxOf<eMatrix, eTemplate, BoxClass::Document> {
 public:
  using BoxOf::BoxOf;

  int rows() const { return childCount() / columns; }
  eExpr* cell(int row, int column) const;
  // Rows [at, end) give way to `count` empty ones.
  void spliceRows(int at, int end, int count);

  int columns = 1;
  int wrap = 0;  // in points; not stored
};

// Slots: the cells, row by row.
class eSimpMatrix final : public BoxOf<eSimpMatrix, eMatrix, BoxClass::Matrix> {};

// A row of `count` null children, for setChild to fill.
ExprPtr NewRowBox(int count = 0);
ExprPtr WrapInRow(ExprPtr box);
ExprPtr NewPlaceholder();
ExprPtr NewWordBox(std::string_view text, const ExprStyle& style = kInheritStyle);
// One upright character of the symbol font; otherwise in the style given.
ExprPtr NewSymbolBox(SymbolChar symbol, const ExprStyle& style = kInheritStyle);
ExprPtr NewAsianBox(std::string_view bytePairs, const ExprStyle& style = kInheritStyle);
ExprPtr NewPseudoBox(PseudoKind kind, const ExprStyle& style = kInheritStyle);
ExprPtr NewPictureBox(PicturePtr picture);
ExprPtr NewHeaderBox(const ParagraphSettings& settings);

// A fence, fraction, root, mark, integral or scripts box with empty slots.
ExprPtr NewTemplateBox(BoxClass boxClass, int variant, int slotCount);
// In all of these a null box is an empty slot.
ExprPtr NewFenceBox(ExprPtr content, int variant);
ExprPtr NewRootBox(ExprPtr radicand, ExprPtr index);
ExprPtr NewFractionBox(ExprPtr numerator, ExprPtr denominator);
ExprPtr NewMarkBox(ExprPtr content, int variant);
ExprPtr NewIntegralBox(int slotCount, ExprPtr integrand, ExprPtr lower, ExprPtr upper);
// The boxes fill the first slots; the variant must fit their count.
ExprPtr NewScriptBox(ExprPtr a, ExprPtr b, ExprPtr c, int slotCount = 3, int variant = 0);
std::unique_ptr<eMatrix> NewMatrixBox(int rows, int columns);

// Children [from, to) give way to the source box, or to the children of a source row.
eExpr& ReplaceRowRange(eExpr& row, int from, int to, ExprPtr source);
void AppendToRow(eExpr& row, ExprPtr source);

// Whether a template of this class can have this variant with so many slots.
bool IsValidTemplate(BoxClass boxClass, int variant, int slotCount);
// An optional slot takes no room while it is empty; any other shows a hollow square.
bool IsOptionalSlot(const eExpr& row);
// How deep templates are nested in the box, itself included; a document does not count.
int TemplateDepth(const eExpr& box);

void InvalidateExprTree(eExpr& box);
// Forgets the font entries, which drawing then looks up afresh.
void ReleaseExprResources(eExpr& box);

// Calls `visit` for the box and all boxes in it, in reading order.
template <class Box, class Visit>
void ForEachBox(Box& box, const Visit& visit) {
  visit(box);
  for (int i = 0; i < box.childCount(); ++i)
    if (Box* child = box.child(i)) ForEachBox(*child, visit);
}

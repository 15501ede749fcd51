#include "boxes/expr.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

template <class Box>
std::unique_ptr<Box> NewCharBox(const ExprStyle& style) {
  auto box = std::make_unique<Box>();
  box->style = PackStyle(style);
  return box;
}

template <class Box>
ExprPtr NewTextBox(std::string_view text, const ExprStyle& style) {
  auto box = NewCharBox<Box>(style);
  box->text = text;
  return box;
}

ExprPtr NewBareTemplate(BoxClass boxClass) {
  switch (boxClass) {
    case BoxClass::Fence: return std::make_unique<eFence>();
    case BoxClass::Fraction: return std::make_unique<eFraction>();
    case BoxClass::Root: return std::make_unique<eRoot>();
    case BoxClass::Mark: return std::make_unique<eMark>();
    case BoxClass::Integral: return std::make_unique<eIntegral>();
    default: return std::make_unique<eSSScript>();
  }
}

// The boxes go into the first slots, as far as there are any.
template <class... Boxes>
ExprPtr NewFilledTemplate(BoxClass boxClass, int variant, int slotCount, Boxes... boxes) {
  ExprPtr box = NewTemplateBox(boxClass, variant, slotCount);
  int slot = 0;
  (box->setChild(slot++, std::move(boxes)), ...);
  return box;
}

bool IsValidIntegral(int variant, int slotCount) {
  using V = IntegralVariant;
  constexpr int kAllBits =
      V::kFurtherSigns | V::kLowerOnly | V::kStackedLimits | V::kClosed | V::kNoLimits;
  const int slots = variant & V::kNoLimits ? 1 : variant & V::kLowerOnly ? 2 : 3;
  return !(variant & ~kAllBits) && (variant & V::kFurtherSigns) != V::kFurtherSigns &&
         slotCount == slots;
}

bool IsValidFraction(int variant) {
  using V = FractionVariant;
  return variant == V::kBar || variant == V::kSmall || variant == V::kSlanted ||
         variant == V::kOneLine || variant == V::kNoBar;
}

}  // namespace

ScriptSlots::ScriptSlots(int variant, int slotCount) {
  if (variant & ScriptVariant::kOperand) operand = count++;
  base = count++;
  if (!(variant & ScriptVariant::kNoRight)) {
    subscript = count++;
    superscript = count++;
  }
  if (variant & ScriptVariant::kUnderOver) {
    lower = count++;
    upper = count++;
  }
  if (variant & ScriptVariant::kLeft) {
    if (slotCount > count + 1) leftSubscript = count++;
    leftSuperscript = count++;
  }
}

ExprPtr eExpr::clone() const {
  ExprPtr copy = cloneAlone();
  copy->children_.reserve(children_.size());
  for (const ExprPtr& child : children_) copy->append(child ? child->clone() : nullptr);
  return copy;
}

eExpr* eExpr::child(int index) const {
  return index >= 0 && index < childCount() ? children_[index].get() : nullptr;
}

int eExpr::indexOf(const eExpr& child) const {
  return static_cast<int>(std::ranges::find(children_, &child, &ExprPtr::get) - children_.begin());
}

ExprPtr eExpr::adopt(ExprPtr child) {
  if (isTemplate()) {
    if (!child) child = NewRowBox();
    if (!child->isString()) child = WrapInRow(std::move(child));
    if (boxClass == BoxClass::Document && !child->isDxString()) {
      ExprPtr paragraph = std::make_unique<eDxString>();
      AppendToRow(*paragraph, std::move(child));
      child = std::move(paragraph);
    }
  }
  if (child) {
    child->parent = this;
    child->laidOut = false;
  }
  return child;
}

std::vector<ExprPtr> eExpr::spliceChildren(int from, int to, std::vector<ExprPtr> boxes) {
  from = std::clamp(from, 0, childCount());
  to = std::clamp(to, from, childCount());
  for (ExprPtr& box : boxes) box = adopt(std::move(box));

  std::vector<ExprPtr> removed(std::make_move_iterator(children_.begin() + from),
                               std::make_move_iterator(children_.begin() + to));
  for (const ExprPtr& box : removed)
    if (box) box->parent = nullptr;
  children_.insert(children_.erase(children_.begin() + from, children_.begin() + to),
                   std::make_move_iterator(boxes.begin()), std::make_move_iterator(boxes.end()));
  touch();
  return removed;
}

void eExpr::append(ExprPtr child) {
  children_.push_back(adopt(std::move(child)));
  touch();
}

ExprPtr eExpr::detachChild(int index) {
  if (index < 0 || index >= childCount()) return nullptr;
  return std::move(spliceChildren(index, index + 1, std::vector<ExprPtr>(isTemplate() ? 1 : 0))[0]);
}

void eExpr::setChild(int index, ExprPtr child) {
  if (index < 0 || index >= childCount()) return;
  children_[index] = adopt(std::move(child));
  touch();
}

void eExpr::touch() {
  for (eExpr* box = this; box; box = box->parent) box->laidOut = false;
}

void eText::replaceText(int from, int to, std::string_view replacement) {
  const int length = static_cast<int>(text.size());
  from = std::clamp(from, 0, length);
  text.replace(from, std::clamp(to, from, length) - from, replacement);
  touch();
}

eExpr* eMatrix::cell(int row, int column) const {
  const bool inside = row >= 0 && row < rows() && column >= 0 && column < columns;
  return inside ? child(row * columns + column) : nullptr;
}

void eMatrix::spliceRows(int at, int end, int count) {
  at = std::clamp(at, 0, rows());
  end = std::clamp(end, at, rows());
  count = std::clamp(count, 0, kMaxBoxMatrixSide);
  spliceChildren(at * columns, end * columns, std::vector<ExprPtr>(count * columns));
}

ExprPtr NewRowBox(int count) {
  ExprPtr row = std::make_unique<eSimpString>();
  for (int i = 0; i < count; ++i) row->append(nullptr);
  return row;
}

ExprPtr WrapInRow(ExprPtr box) {
  ExprPtr row = NewRowBox();
  if (box) row->append(std::move(box));
  return row;
}

ExprPtr NewPlaceholder() { return NewRowBox(); }

ExprPtr NewWordBox(std::string_view text, const ExprStyle& style) {
  return NewTextBox<eWord>(text, style);
}

ExprPtr NewSymbolBox(SymbolChar symbol, const ExprStyle& style) {
  return NewWordBox(std::string(1, static_cast<char>(symbol)),
                    ResolveStyle(StyleOf(StandardStyle::UprightSymbol), style));
}

ExprPtr NewAsianBox(std::string_view bytePairs, const ExprStyle& style) {
  return NewTextBox<eAsian>(bytePairs, style);
}

ExprPtr NewPseudoBox(PseudoKind kind, const ExprStyle& style) {
  auto box = NewCharBox<ePseudo>(style);
  box->kind = kind;
  return box;
}

ExprPtr NewPictureBox(PicturePtr picture) {
  auto box = std::make_unique<eUFO>();
  box->picture = std::move(picture);
  return box;
}

ExprPtr NewHeaderBox(const ParagraphSettings& settings) {
  auto header = std::make_unique<eHeader>();
  static_cast<ParagraphSettings&>(*header) = settings;
  return header;
}

ExprPtr NewTemplateBox(BoxClass boxClass, int variant, int slotCount) {
  ExprPtr box = NewBareTemplate(boxClass);
  box->variant = variant;
  for (int i = 0; i < slotCount; ++i) box->append(nullptr);
  return box;
}

ExprPtr NewFenceBox(ExprPtr content, int variant) {
  return NewFilledTemplate(BoxClass::Fence, variant, 1, std::move(content));
}

ExprPtr NewRootBox(ExprPtr radicand, ExprPtr index) {
  return NewFilledTemplate(BoxClass::Root, 0, 2, std::move(radicand), std::move(index));
}

ExprPtr NewFractionBox(ExprPtr numerator, ExprPtr denominator) {
  return NewFilledTemplate(BoxClass::Fraction, FractionVariant::kBar, 2, std::move(numerator),
                           std::move(denominator));
}

ExprPtr NewMarkBox(ExprPtr content, int variant) {
  return NewFilledTemplate(BoxClass::Mark, variant, 1, std::move(content));
}

ExprPtr NewIntegralBox(int slotCount, ExprPtr integrand, ExprPtr lower, ExprPtr upper) {
  constexpr int kVariants[] = {IntegralVariant::kNoLimits, IntegralVariant::kLowerOnly, 0};
  slotCount = std::clamp<int>(slotCount, 1, std::size(kVariants));
  return NewFilledTemplate(BoxClass::Integral, kVariants[slotCount - 1], slotCount,
                           std::move(integrand), std::move(lower), std::move(upper));
}

ExprPtr NewScriptBox(ExprPtr a, ExprPtr b, ExprPtr c, int slotCount, int variant) {
  return NewFilledTemplate(BoxClass::Scripts, variant, slotCount, std::move(a), std::move(b),
                           std::move(c));
}

std::unique_ptr<eMatrix> NewMatrixBox(int rows, int columns) {
  auto matrix = std::make_unique<eSimpMatrix>();
  matrix->columns = std::clamp(columns, 1, kMaxBoxMatrixSide);
  matrix->spliceRows(0, 0, rows);
  return matrix;
}

eExpr& ReplaceRowRange(eExpr& row, int from, int to, ExprPtr source) {
  if (!source || !source->isString()) source = WrapInRow(std::move(source));
  row.spliceChildren(from, to, source->spliceChildren(0, source->childCount()));
  return row;
}

void AppendToRow(eExpr& row, ExprPtr source) {
  ReplaceRowRange(row, row.childCount(), row.childCount(), std::move(source));
}

bool IsValidTemplate(BoxClass boxClass, int variant, int slotCount) {
  if (variant < 0) return false;
  switch (boxClass) {
    case BoxClass::Fence: return variant < 2 * FenceVariant::kFixedHeight && slotCount == 1;
    case BoxClass::Fraction: return IsValidFraction(variant) && slotCount == 2;
    case BoxClass::Root: return variant == 0 && slotCount == 2;
    case BoxClass::Mark: {
      const int above = variant & ~MarkVariant::kBelow;
      return above >= MarkVariant::kFirst && above <= MarkVariant::Of(MarkKind::DoubleBar) &&
             slotCount == 1;
    }
    case BoxClass::Integral: return IsValidIntegral(variant, slotCount);
    case BoxClass::Scripts:
      return variant < 2 * ScriptVariant::kNoRight &&
             ScriptSlots(variant, slotCount).count == slotCount;
    default: return false;
  }
}

bool IsOptionalSlot(const eExpr& row) {
  const eExpr* holder = row.parent;
  if (!holder) return false;
  switch (holder->boxClass) {
    case BoxClass::Root:
    case BoxClass::Integral: return holder->indexOf(row) > 0;
    case BoxClass::Scripts:
      return holder->indexOf(row) > ScriptSlots(holder->variant, holder->childCount()).base;
    default: return false;
  }
}

int TemplateDepth(const eExpr& box) {
  int depth = 0;
  for (int i = 0; i < box.childCount(); ++i)
    if (const eExpr* child = box.child(i)) depth = std::max(depth, TemplateDepth(*child));
  const bool counts =
      box.isTemplate() && box.boxClass != BoxClass::Document && box.boxClass != BoxClass::Header;
  return depth + counts;
}

void InvalidateExprTree(eExpr& box) {
  ForEachBox(box, [](eExpr& each) { each.laidOut = false; });
  box.touch();
}

void ReleaseExprResources(eExpr& box) {
  ForEachBox(box, [](eExpr& each) {
    if (auto* character = BoxAs<eChar>(&each)) character->fonts.reset();
  });
}

// The commands that put a template around the selection.
#include <algorithm>

#include "boxes/command_codes.h"
#include "boxes/editor/edit_session.h"

namespace {

constexpr int kIndexSlot = 1, kSubscriptSlot = 1, kSuperscriptSlot = 2;
constexpr int kNoSlot = -1;
constexpr int kMatrixSides = 16;

struct NewTemplate {
  ExprPtr box;
  eExpr* forSelection;
  int caretSlot = kNoSlot;
};

ExprPtr Sign(SymbolChar symbol) { return NewSymbolBox(symbol, gTypingStyle); }

ExprPtr UprightWord(std::string_view text) {
  return NewWordBox(text, ResolveStyle(StyleOf(StandardStyle::Upright), gTypingStyle));
}

// The selection goes into the first slot.
NewTemplate Plain(ExprPtr box, int caretSlot = kNoSlot) {
  eExpr* first = box->child(0);
  return {std::move(box), first, caretSlot};
}

NewTemplate Fence(Delimiter left, Delimiter right) {
  return Plain(NewFenceBox(nullptr, FenceVariant::Of(left, right)));
}

// The inner template becomes the first slot's content.
NewTemplate Within(ExprPtr outer, NewTemplate inner) {
  outer->setChild(0, std::move(inner.box));
  return {std::move(outer), inner.forSelection};
}

ExprPtr Scripts(ExprPtr superscript = nullptr) {
  return NewScriptBox(nullptr, nullptr, std::move(superscript));
}

NewTemplate Matrix(int rows, int columns, Delimiter left, Delimiter right) {
  return Within(Fence(left, right).box, Plain(NewMatrixBox(std::max(rows, 1), columns)));
}

NewTemplate Integral(int furtherSigns) {
  return Plain(NewTemplateBox(BoxClass::Integral, furtherSigns, 3));
}

NewTemplate Operator(ExprPtr sign, ExprPtr below = nullptr) {
  return Plain(NewScriptBox(nullptr, std::move(sign), std::move(below), 4,
                            ScriptVariant::kOperatorWithOperand));
}

NewTemplate Derivative(ExprPtr sign) {
  ExprPtr copy = sign->clone();
  ExprPtr fraction = NewFractionBox(std::move(sign), std::move(copy));
  eExpr* denominator = fraction->child(1);
  return {std::move(fraction), denominator};
}

// Without a box for codes that make no template.
NewTemplate TemplateOfCode(int code) {
  using enum Delimiter;
  if (const int sides = Command::ArgumentOf(code); code - sides == Command::Matrix)
    return Matrix(sides / kMatrixSides, sides % kMatrixSides, Round, Round);
  switch (code) {
    case Command::Parentheses: return Fence(Round, Round);
    case Command::AbsoluteValue: return Fence(Bar, Bar);
    case Command::Power: return Plain(Scripts(), kSuperscriptSlot);
    case Command::Subscript: return Plain(Scripts(), kSubscriptSlot);
    case Command::Transpose: return Plain(Scripts(UprightWord("T")));
    case Command::EvaluateAt: return Within(Scripts(), Fence(None, Bar));
    case Command::Root: return Plain(NewRootBox(nullptr, nullptr), kIndexSlot);
    case Command::SquareRoot: return Plain(NewRootBox(nullptr, nullptr));
    case Command::Divide: return Plain(NewFractionBox(nullptr, nullptr));
    case Command::DefiniteIntegral:
    case Command::BareDefiniteIntegral: return Integral(0);
    case Command::DoubleIntegral: return Integral(1);
    case Command::TripleIntegral: return Integral(2);
    case Command::Integral:
    case Command::BareIntegral: return Plain(NewIntegralBox(1, nullptr, nullptr, nullptr));
    case Command::Summation: return Operator(Sign(SymbolChar::Sum));
    case Command::IteratedProduct: return Operator(Sign(SymbolChar::Product));
    case Command::Limit: return Operator(UprightWord("lim"));
    case Command::LimitFromAbove:
      return Operator(UprightWord("lim"), Scripts(Sign(SymbolChar::Plus)));
    case Command::LimitFromBelow:
      return Operator(UprightWord("lim"), Scripts(Sign(SymbolChar::Minus)));
    case Command::PartialDerivative: return Derivative(Sign(SymbolChar::RoundD));
    case Command::Derivative: return Derivative(NewWordBox("d", gTypingStyle));
    case Command::Piecewise: return Matrix(2, 2, Curly, None);
    default: return {};
  }
}

bool HasRightScripts(const eExpr* box) {
  return box && box->boxClass == BoxClass::Scripts && !(box->variant & ScriptVariant::kNoRight);
}

// The empty script that a box already has for the wanted slot of a new one, or null.
eExpr* FreeScript(const eExpr* box, int wantedSlot) {
  if (!HasRightScripts(box) || wantedSlot == kNoSlot) return nullptr;
  eExpr* slot = box->child(ScriptSlots(box->variant, box->childCount()).base + wantedSlot);
  return slot->childCount() == 0 ? slot : nullptr;
}

// The first empty slot that must be filled, else the first empty one, else null.
eExpr* FirstSlotToFill(const NewTemplate& made) {
  std::vector<eExpr*> empty;
  ForEachBox(*made.box, [&](eExpr& box) {
    if (box.isString() && box.childCount() == 0 && &box != made.forSelection) empty.push_back(&box);
  });
  const auto needed =
      std::ranges::find_if_not(empty, [](eExpr* row) { return IsOptionalSlot(*row); });
  return needed != empty.end() ? *needed : empty.empty() ? nullptr : empty.front();
}

void InsertTemplate(EditSession& session, NewTemplate made) {
  eExpr* caretRow = made.caretSlot != kNoSlot ? made.box->child(made.caretSlot)
                    : session.hasCaret()      ? made.forSelection
                                              : FirstSlotToFill(made);
  AppendToRow(*made.forSelection, TakeSelection(session));
  JoinWords(*made.forSelection);
  InsertBoxes(session, std::move(made.box));
  if (caretRow) session.setCaret(EndOf(WholeRow(*caretRow)));
}

}  // namespace

bool RunTemplateCode(EditSession& session, int code) {
  NewTemplate made = TemplateOfCode(code);
  if (!made.box) return false;
  const ExprPlace caret = session.start();
  const eExpr* before = session.hasCaret() && HasRightScripts(made.box.get())
                            ? BoxAtStop(*caret.row, caret.position - 1)
                            : nullptr;
  if (eExpr* script = FreeScript(before, made.caretSlot)) {
    session.move([&] { session.setCaret({script, 0}); });
    return true;
  }
  session.change(EditSession::Step::Other, [&] {
    if (before) session.select({caret.row, caret.position - 1}, caret);
    InsertTemplate(session, std::move(made));
  });
  return true;
}

eExpr& AppendScript(eExpr& row, int code) {
  NewTemplate made = TemplateOfCode(code);
  const int end = StopCount(row);
  eExpr* before = BoxAtStop(row, end - 1);
  if (eExpr* script = FreeScript(before, made.caretSlot)) return *script;
  const auto* blank = BoxAs<ePseudo>(before);
  const bool hasBase =
      before && !(blank && (blank->kind == PseudoKind::Space || blank->kind == PseudoKind::Tab));
  // An empty place for the base would show.
  AppendToRow(*made.forSelection,
              hasBase ? TakeStops(row, end - 1, end) : NewPseudoBox(PseudoKind::ThinSpace));
  eExpr& script = *made.box->child(made.caretSlot);
  row.append(std::move(made.box));
  return script;
}

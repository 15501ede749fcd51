#include "view/convert.h"

#include <algorithm>
#include <string>
#include <utility>

#include "boxes/document.h"
#include "engine/terms/error_term.h"
#include "engine/terms/owned.h"
#include "engine/terms/payload.h"
#include "notebook/comments.h"
#include "notebook/selection.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "view/layout/notation.h"
#include "view/layout/typed_brackets.h"
#include "view/view_calls.h"

namespace {

constexpr Delimiter kBracketCycle[] = {Delimiter::Round, Delimiter::Square, Delimiter::Curly};

// How many added brackets stand around the term being converted.
int gBracketDepth = 0;

ExprPtr Convert(Term term);

// ---- Pieces

template <class... Boxes>
ExprPtr Row(Boxes... boxes) {
  ExprPtr row = NewRowBox();
  (AppendToRow(*row, std::move(boxes)), ...);
  return row;
}

ExprPtr Upright(std::string_view text) { return NewWordBox(text, StyleOf(StandardStyle::Upright)); }
ExprPtr Italic(std::string_view text) { return NewWordBox(text, StyleOf(StandardStyle::Italic)); }
ExprPtr Symbol(SymbolChar sign) { return NewSymbolBox(sign); }
ExprPtr Thin() { return NewPseudoBox(PseudoKind::ThinSpace); }
ExprPtr Space() { return NewPseudoBox(PseudoKind::Space); }
ExprPtr ThinlySpaced(SymbolChar sign) { return Row(Thin(), Symbol(sign), Thin()); }

ExprPtr Fenced(ExprPtr content, Delimiter kind = Delimiter::Round) {
  return NewFenceBox(std::move(content), FenceVariant::Of(kind));
}

ExprPtr Raised(ExprPtr base, ExprPtr superscript) {
  return NewScriptBox(std::move(base), nullptr, std::move(superscript));
}

ExprPtr Lowered(ExprPtr base, ExprPtr subscript) {
  return NewScriptBox(std::move(base), std::move(subscript), nullptr);
}

ExprPtr Operator(ExprPtr sign, ExprPtr lower, ExprPtr upper, ExprPtr operand) {
  ExprPtr box = NewScriptBox(std::move(operand), std::move(sign), std::move(lower), 4,
                             ScriptVariant::kOperatorWithOperand);
  box->setChild(3, std::move(upper));
  return box;
}

// A child, in brackets where it needs them.
ExprPtr Sub(Term parent, int index) {
  const Term child = ChildOrNull(parent, index);
  if (!NeedsBrackets(parent, index, child)) return Convert(child);
  const Delimiter kind = kBracketCycle[gBracketDepth % std::size(kBracketCycle)];
  const ScopedSet inside(gBracketDepth, gBracketDepth + 1);
  return Fenced(Convert(child), kind);
}

ExprPtr SubIfPresent(Term parent, int index) {
  return index < ChildCount(parent) ? Sub(parent, index) : nullptr;
}

// `between` gives what stands before each child but the first.
template <class Between>
ExprPtr Joined(Term term, Between between) {
  ExprPtr row = Row(Sub(term, 0));
  for (int i = 1; i < ChildCount(term); ++i) AppendToRow(*row, Row(between(i), Sub(term, i)));
  return row;
}

ExprPtr OfList(Term term) {
  return Joined(term, [](int) { return Row(Upright(","), Space()); });
}

ExprPtr SubOrList(Term parent, int index) {
  const Term child = ChildOrNull(parent, index);
  return IsRowMatrix(child) ? OfList(child) : Sub(parent, index);
}

ExprPtr Cells(Term matrix) {
  const auto [rows, columns] = GetMatrixDims(matrix);
  if (std::max(rows, columns) > kMaxBoxMatrixSide) oRaiseError(Message::CannotTypeset);
  ExprPtr box = NewMatrixBox(rows, columns);
  for (int i = 0; i < ChildCount(matrix); ++i) box->setChild(i, Sub(matrix, i));
  return box;
}

ExprPtr OperandOrCells(Term term) {
  const Term operand = ChildOrNull(term, 0);
  return Is(operand, Kind::Matrix) ? Cells(operand) : Sub(term, 0);
}

// ---- Leaves

ExprPtr SpecialCharacter(char code, bool upright) {
  const char byte = SpecialCharSymbolByte(code);
  if (byte == 0) return NewPseudoBox(code == kHBar ? PseudoKind::HBar : PseudoKind::ScriptEll);
  const bool slants = !upright && IsSmallGreekLetter(code);
  return NewWordBox({&byte, 1},
                    StyleOf(slants ? StandardStyle::ItalicSymbol : StandardStyle::UprightSymbol));
}

ExprPtr TextInRuns(std::string_view text, bool upright) {
  ExprPtr row = NewRowBox();
  while (!text.empty()) {
    const std::string_view run(text.begin(), std::ranges::find_if(text, IsSpecialChar));
    if (run.empty())
      row->append(SpecialCharacter(text[0], upright));
    else
      row->append(!upright && run.size() == 1 && IsRomanLetter(run[0]) ? Italic(run)
                                                                       : Upright(run));
    text.remove_prefix(std::max<std::size_t>(run.size(), 1));
  }
  return row;
}

ExprPtr OfName(Term name) {
  const std::string text = ShownText(name);
  ExprPtr row = TextInRuns(text, IsFunctionName(name) && !IsItalicName(name));
  const bool isOneLetter = text.find_first_not_of(kPrimeSign, 1) == text.npos;
  if (auto* letter = BoxAs<eChar>(row->child(0)); letter && isOneLetter) {
    ExprStyle style = UnpackStyle(letter->style);
    style.ink = kNameInk;
    letter->style = PackStyle(style);
  }
  return row;
}

ExprPtr OfNumber(Term number) {
  const std::string text = ShownText(number);
  const std::size_t mark = text.find(kExponentMark);
  ExprPtr mantissa = TextInRuns(text.substr(0, mark), true);
  if (mark == std::string::npos) return mantissa;

  const bool negative = text[mark + 1] == '-';
  ExprPtr exponent = Row(negative ? Symbol(SymbolChar::Minus) : nullptr,
                         TextInRuns(text.substr(mark + 1 + negative), true));
  return Row(std::move(mantissa), Symbol(SymbolChar::Cross),
             Raised(Upright("10"), std::move(exponent)));
}

ExprPtr OfPlaceholder(Term) { return Upright("?"); }

ExprPtr OfWildcard(Term wildcard) {
  return NewScriptBox(Italic(LeafText(wildcard)), Upright("?"), nullptr, 2,
                      ScriptVariant::kLeft | ScriptVariant::kNoRight);
}

// ---- Operators

ExprPtr OfSum(Term sum) {
  ExprPtr row = Row(Sub(sum, 0));
  for (int i = 1; i < ChildCount(sum); ++i) {
    const Term term = Child(sum, i);
    AppendToRow(*row, Is(term, Kind::Negation) ? Row(ThinlySpaced(SymbolChar::Minus), Sub(term, 0))
                                               : Row(ThinlySpaced(SymbolChar::Plus), Sub(sum, i)));
  }
  return row;
}

ExprPtr OfProduct(Term product) {
  return Joined(product, [&](int i) -> ExprPtr {
    const Gap gap = FactorGap(Child(product, i - 1), Child(product, i));
    return gap == Gap::Dot ? ThinlySpaced(SymbolChar::Dot) : gap == Gap::Thin ? Thin() : nullptr;
  });
}

ExprPtr OfPower(Term power) {
  const Term base = ChildOrNull(power, 0);
  if (Is(base, Kind::Subscript) && !NeedsBrackets(power, 0, base))
    return NewScriptBox(Sub(base, 0), SubOrList(base, 1), Sub(power, 1));
  return Raised(Sub(power, 0), Sub(power, 1));
}

// The sign must not run into a fraction bar.
ExprPtr OfNegation(Term term) {
  const bool meetsBar = Is(ChildOrNull(term, 0), Kind::Quotient);
  return Row(Symbol(SymbolChar::Minus), meetsBar ? Thin() : nullptr, Sub(term, 0));
}

ExprPtr OfQuotient(Term term) { return NewFractionBox(Sub(term, 0), Sub(term, 1)); }
ExprPtr OfSubscript(Term term) { return Lowered(Sub(term, 0), SubOrList(term, 1)); }
ExprPtr OfFactorial(Term term) { return Row(Sub(term, 0), Upright("!")); }
ExprPtr OfAdjoint(Term term) { return Raised(Sub(term, 0), Upright("T")); }
ExprPtr OfSquareRoot(Term term) { return NewRootBox(Sub(term, 0), nullptr); }
ExprPtr OfRoot(Term term) { return NewRootBox(Sub(term, 0), Sub(term, 1)); }
ExprPtr OfAbsoluteValue(Term term) { return Fenced(OperandOrCells(term), Delimiter::Bar); }
ExprPtr OfApplication(Term term) { return Row(Sub(term, 0), Fenced(SubOrList(term, 1))); }
ExprPtr OfMatrix(Term term) { return Fenced(IsRowMatrix(term) ? OfList(term) : Cells(term)); }
ExprPtr OfRange(Term term) { return Row(Sub(term, 0), Upright("..."), Sub(term, 1)); }

ExprPtr OfParentheses(Term term) {
  const bool isBare = Is(ChildOrNull(term, 0), Kind::Matrix) || AreBracketsHidden(term);
  return isBare ? Sub(term, 0) : Fenced(Sub(term, 0));
}

ExprPtr OfConditional(Term term) {
  return NewFenceBox(OperandOrCells(term), FenceVariant::Of(Delimiter::Curly, Delimiter::None));
}

ExprPtr Related(Term term, SymbolChar sign) {
  return Row(Sub(term, 0), Space(), Symbol(sign), Space(), Sub(term, 1));
}

ExprPtr OfRelation(Term term) { return Related(term, SignOfKind(KindOf(term))); }

ExprPtr OfVectorProduct(Term term) {
  return Row(Sub(term, 0), ThinlySpaced(SignOfKind(KindOf(term))), Sub(term, 1));
}

// ---- Calculus

ExprPtr OfIntegral(Term term) {
  if (ChildCount(term) == 1) return NewIntegralBox(1, Sub(term, 0), nullptr, nullptr);
  return NewIntegralBox(3, Sub(term, 0), Sub(term, 1), Sub(term, 2));
}

ExprPtr Starting(Term term, int variable) {
  return Row(Sub(term, variable), Symbol(SymbolChar::Equal), Sub(term, variable + 1));
}

ExprPtr OfSummation(Term term) {
  return NewScriptBox(Symbol(SymbolChar::Sum),
                      ChildCount(term) > 1 ? Starting(term, 0) : Sub(term, 0),
                      SubIfPresent(term, 2), 3, ScriptVariant::kOperator);
}

ExprPtr OfIteratedProduct(Term term) {
  return Operator(Symbol(SymbolChar::Product), Starting(term, 1), Sub(term, 3), Sub(term, 0));
}

ExprPtr OfLimit(Term term) {
  ExprPtr value = Sub(term, 1);
  if (const LimitDirection side = DirectionOfLimit(term); side != LimitDirection::TwoSided)
    value = Raised(std::move(value), Symbol(side == LimitDirection::FromAbove ? SymbolChar::Plus
                                                                              : SymbolChar::Minus));
  return Operator(Upright("lim"), Row(Sub(term, 0), Symbol(SymbolChar::Arrow), std::move(value)),
                  nullptr, Sub(term, 2));
}

ExprPtr OfEvaluateAt(Term term) {
  return NewScriptBox(NewFenceBox(Sub(term, 0), FenceVariant::Of(Delimiter::None, Delimiter::Bar)),
                      Sub(term, 1), SubIfPresent(term, 2));
}

ExprPtr DerivativeSign(DerivativeStyle style) {
  if (style == DerivativeStyle::Total) return Upright("D");
  if (style == DerivativeStyle::DOverDx) return Italic("d");
  return NewWordBox(std::string(1, static_cast<char>(SymbolChar::RoundD)),
                    StyleOf(StandardStyle::ItalicSymbol));
}

ExprPtr OfDerivative(Term term) {
  const DerivativeStyle style = StyleOfDerivative(term);
  ExprPtr box =
      style == DerivativeStyle::DOverDx || style == DerivativeStyle::POverPx
          ? NewFractionBox(DerivativeSign(style), Row(DerivativeSign(style), Sub(term, 0)))
          : Lowered(DerivativeSign(style), Sub(term, 0));
  return ChildCount(term) > 1 ? Row(std::move(box), Thin(), Sub(term, 1)) : std::move(box);
}

// ---- Statements

ExprPtr OfFirstChild(Term statement) { return Sub(statement, 0); }
ExprPtr OfRule(Term rule) { return Related(rule, SymbolChar::Arrow); }
ExprPtr OfComment(Term comment) {
  return DocumentFromExpr(CommentRecordOf(comment)->text->clone());
}

ExprPtr OfPicture(Term statement) { return NewPictureBox(PictureOf(statement)->clone()); }

ExprPtr CannotBeShown(Term) { oRaiseError(Message::CannotTypeset); }

ExprPtr OfTheory(Term theory);

constexpr auto kBoxKindTable =
    KindTable<ExprPtr (*)(Term)>(CannotBeShown)
        .with({Kind::Name, Kind::DeclaredName}, OfName)
        .with(kNumberKinds, OfNumber)
        .with(Kind::Wildcard, OfWildcard)
        .with(Kind::Placeholder, OfPlaceholder)
        .with(Kind::Sum, OfSum)
        .with(Kind::Negation, OfNegation)
        .with(Kind::Product, OfProduct)
        .with(Kind::Quotient, OfQuotient)
        .with(Kind::Power, OfPower)
        .with(Kind::Subscript, OfSubscript)
        .with(Kind::Factorial, OfFactorial)
        .with(Kind::Adjoint, OfAdjoint)
        .with(Kind::SquareRoot, OfSquareRoot)
        .with(Kind::Root, OfRoot)
        .with(Kind::AbsoluteValue, OfAbsoluteValue)
        .with(Kind::Parentheses, OfParentheses)
        .with(Kind::Application, OfApplication)
        .with(Kind::Matrix, OfMatrix)
        .with(Kind::Conditional, OfConditional)
        .with(Kind::List, OfList)
        .with(kRelationKinds, OfRelation)
        .with(Kind::Range, OfRange)
        .with({Kind::CrossProduct, Kind::DotProduct}, OfVectorProduct)
        .with(Kind::Integral, OfIntegral)
        .with(Kind::Summation, OfSummation)
        .with(Kind::IteratedProduct, OfIteratedProduct)
        .with(Kind::Limit, OfLimit)
        .with(Kind::EvaluateAt, OfEvaluateAt)
        .with(Kind::Derivative, OfDerivative)
        .with({Kind::Assumption, Kind::Conclusion, Kind::Declaration, Kind::Independence},
              OfFirstChild)
        .with(Kind::Rule, OfRule)
        .with(Kind::Comment, OfComment)
        .with(Kind::Picture, OfPicture)
        .with({Kind::MainTheory, Kind::CaseTheory}, OfTheory);

ExprPtr OfTheory(Term theory) {
  ExprPtr document = std::make_unique<eMatrix>();
  for (const Term statement : BodyStatements(theory))
    if (statement && kBoxKindTable[KindOf(statement)] != CannotBeShown) {
      const ExprPtr part = DocumentFromExpr(Convert(statement));
      for (ExprPtr& paragraph : part->spliceChildren(0, part->childCount()))
        document->append(std::move(paragraph));
    }
  return DocumentFromExpr(std::move(document));
}

ExprPtr Convert(Term term) {
  if (!term) return OfPlaceholder(term);
  CheckRecursionDepth(term);
  return kBoxKindTable[KindOf(term)](term);
}

}  // namespace

ExprPtr ConvertTermToExpr(Term term) {
  if (!term) return nullptr;
  const auto asIfUnselected = ShowBracketsAround(nullptr);
  ExprPtr box = Convert(term);
  return box->boxClass == BoxClass::Document ? std::move(box) : Row(std::move(box));
}

WinUfo* TermToPicture(Term term, int selectionCode) {
  WinUfo* picture = nullptr;
  oCatchError([&] {
    const OwnedTerm part(CopySelectedPart(term, selectionCode, false));
    if (const ExprPtr boxes = ConvertTermToExpr(part))
      picture = gViewCalls.newPictureOfExpr(*boxes);
  });
  return picture;
}

/*
 * Answers which picture, tip and switch belong to a command code. Pictures of matrices and keypad
 * keys are calculated from the code, and the others are looked up in a constant table. A tip comes
 * from the code's sub-palette, else from that table, else from rules for ranges of codes. Pictures
 * and tips use 0 for none, and the state of a switch is read from the current notebook's
 * preferences when asked. The tables are searched from the front, so the first match counts.
 */
#include "shell/palettes/cell_table.h"

#include <algorithm>

#include "notebook/notebook.h"
#include "shell/palettes/cell_ids.h"
#include "shell/palettes/layouts.h"

namespace {

using namespace Command;
namespace Image = CellImage;
namespace Tip = CellTip;

// A row without a tip keeps 0, and that is final: TipOfCode returns it and does not go on to the
// rules. NewAssumption and the titles are such rows.
struct PaletteCommandEntry {
  int code;
  int image;
  int tip = 0;
};

// Rows need no order, but a code should appear once, as a second row for it would never be found.
// Different codes may share an image: the title Sums shows the picture of Summation. Switches have
// their "on" image here; the drawing code takes the right one from the switch table. A new code
// with a fixed face needs a row here, or its face is dropped when the pictures are collected.
constexpr PaletteCommandEntry kPaletteCommandTable[] = {
    {Parentheses, Image::Parentheses, Tip::Parentheses},
    {AbsoluteValue, Image::AbsoluteValue, Tip::AbsoluteValue},
    {Power, Image::Power, Tip::Power},
    {Subscript, Image::Subscript, Tip::Subscript},
    {Root, Image::Root, Tip::Root},
    {SquareRoot, Image::SquareRoot, Tip::SquareRoot},
    {DefiniteIntegral, Image::DefiniteIntegral, Tip::DefiniteIntegral},
    {EvaluateAt, Image::EvaluateAt, Tip::EvaluateAt},
    {Factorial, Image::Factorial, Tip::Factorial},
    {Multiply, Image::Multiply, Tip::Multiply},
    {Add, Image::Add, Tip::Add},
    {Divide, Image::Divide, Tip::Divide},
    {Less, Image::Less, Tip::Less},
    {Equal, Image::Equal, Tip::Equal},
    {Greater, Image::Greater, Tip::Greater},
    {Integral, Image::Integral, Tip::Integral},
    {Piecewise, Image::Piecewise, Tip::Piecewise},
    {GreaterOrEqual, Image::GreaterOrEqual, Tip::GreaterOrEqual},
    {NotEqual, Image::NotEqual, Tip::NotEqual},
    {LessOrEqual, Image::LessOrEqual, Tip::LessOrEqual},
    {CrossProduct, Image::CrossProduct, Tip::CrossProduct},
    {DotProduct, Image::DotProduct, Tip::DotProduct},
    {Transpose, Image::Transpose, Tip::Transpose},
    {PartialDerivative, Image::PartialDerivative, Tip::PartialDerivative},
    {Summation, Image::Summation, Tip::Summation},
    {IteratedProduct, Image::IteratedProduct, Tip::IteratedProduct},
    {Negate, Image::Negate, Tip::Negate},
    {Subtract, Image::Subtract, Tip::Subtract},
    {Limit, Image::Limit, Tip::Limit},
    {Range, Image::Range, Tip::Range},
    {LimitFromAbove, Image::LimitFromAbove, Tip::LimitFromAbove},
    {LimitFromBelow, Image::LimitFromBelow, Tip::LimitFromBelow},
    {Derivative, Image::Derivative, Tip::Derivative},
    {BareIntegral, Image::BareIntegral, Tip::BareIntegral},
    {BareDefiniteIntegral, Image::BareDefiniteIntegral, Tip::BareDefiniteIntegral},
    {HBar, Image::HBar, Tip::Character},
    {ScriptL, Image::ScriptL, Tip::Character},
    {EmptySet, Image::EmptySet, Tip::Character},
    {CircledPlus, Image::CircledPlus, Tip::Character},
    {Perpendicular, Image::Perpendicular, Tip::Character},
    {CircledTimes, Image::CircledTimes, Tip::Character},
    {Therefore, Image::Therefore, Tip::Character},
    {ExponentMark, Image::ExponentMark, Tip::ExponentMark},
    {Undo, Image::Undo, Tip::Undo},
    {Cut, Image::Cut, Tip::Cut},
    {Copy, Image::Copy, Tip::Copy},
    {Paste, Image::Paste, Tip::Paste},
    {Clear, Image::Clear, Tip::Clear},
    {ToggleRulers, Image::RulersOn, Tip::ToggleRulers},
    {ToggleAutoSimplify, Image::AutoSimplifyOn, Tip::ToggleAutoSimplify},
    {ToggleAutoCasing, Image::AutoCasingOn, Tip::ToggleAutoCasing},
    {SelectIn, Image::SelectIn, Tip::SelectIn},
    {SelectOut, Image::SelectOut, Tip::SelectOut},
    {SelectFirst, Image::SelectFirst, Tip::SelectFirst},
    {SelectNext, Image::SelectNext, Tip::SelectNext},
    {SelectExpression, Image::SelectExpression, Tip::SelectExpression},
    {NewAssumption, Image::NewAssumption},
    {NewComment, Image::NewComment},
    {NewIndependence, Image::NewIndependence, Tip::NewIndependence},
    {NewRule, Image::NewRule, Tip::NewRule},
    {NewDeclaration, Image::NewDeclaration, Tip::NewDeclaration},
    {Simplify, Image::Simplify, Tip::Simplify},
    {Expand, Image::Expand, Tip::Expand},
    {Transform, Image::Transform, Tip::Transform},
    {Calculate, Image::Calculate, Tip::Calculate},
    {MiniExpand, Image::MiniExpand, Tip::MiniExpand},
    {Collect, Image::Collect, Tip::Collect},
    {Factor, Image::Factor, Tip::Factor},
    {Isolate, Image::Isolate, Tip::Isolate},
    {MoveOver, Image::MoveOver, Tip::MoveOver},
    {Commute, Image::Commute, Tip::Commute},
    {Taylor, Image::Taylor, Tip::Taylor},
    {Apply, Image::Apply, Tip::Apply},
    {UnCalculate, Image::UnCalculate, Tip::UnCalculate},
    {IntegrateByParts, Image::IntegrateByParts, Tip::IntegrateByParts},
    {Substitute, Image::Substitute, Tip::Substitute},
    {GraphCurve, Image::GraphCurve, Tip::GraphCurve},
    {GraphSurface, Image::GraphSurface, Tip::GraphSurface},
    {GraphScatter, Image::GraphScatter, Tip::GraphScatter},
    {GraphContour, Image::GraphContour, Tip::GraphContour},
    {GraphSpherical, Image::GraphSpherical, Tip::GraphSpherical},
    {GraphCylindrical, Image::GraphCylindrical, Tip::GraphCylindrical},
    {GraphParametric, Image::GraphParametric, Tip::GraphParametric},
    {GraphSpaceCurve, Image::GraphSpaceCurve, Tip::GraphSpaceCurve},
    {GraphImplicit, Image::GraphImplicit, Tip::GraphImplicit},
    {GraphVectorField, Image::GraphVectorField, Tip::GraphVectorField},
    {GraphPolar, Image::GraphPolar, Tip::GraphPolar},
    {GraphScatter3D, Image::GraphScatter3D, Tip::GraphScatter3D},
    {GraphVectorField3D, Image::GraphVectorField3D, Tip::GraphVectorField3D},
    {GraphScatterPolar, Image::GraphScatterPolar, Tip::GraphScatterPolar},
    {AddCurve, Image::AddCurve, Tip::AddCurve},
    {AddSurface, Image::AddSurface, Tip::AddSurface},
    {AddContour, Image::AddContour, Tip::AddContour},
    {AddImplicit, Image::AddImplicit, Tip::AddImplicit},
    {AddScatter, Image::AddScatter, Tip::AddScatter},
    {AddVectorField, Image::AddVectorField, Tip::AddVectorField},
    {AddAxes, Image::AddAxes, Tip::AddAxes},
    {AddGrid, Image::AddGrid, Tip::AddGrid},
    {AddTitle, Image::AddTitle, Tip::AddTitle},
    {StartAnimating, Image::StartAnimating, Tip::StartAnimating},
    {Clarify, Image::Clarify, Tip::Clarify},
    {CaseTheory, Image::CaseTheory, Tip::CaseTheory},
    {GetInfo, Image::GetInfo, Tip::GetInfo},
    {MakeWorking, Image::MakeWorking, Tip::MakeWorking},
    {LockProposition, Image::LockProposition, Tip::LockProposition},
    {GenerateTable, Image::GenerateTable, Tip::GenerateTable},
    {Title::Comments, Image::Comments},
    {Title::Matrices, Image::Matrix2x2},
    {Title::Operators, Image::Operators},
    {Title::Sums, Image::Summation},
    {Title::Limits, Image::Limit},
    {Title::Roots, Image::Root},
    {Title::Derivatives, Image::Derivative},
    {Title::Constants, Image::Constants},
    {Title::Variables, Image::Variables},
    {Title::MatrixNames, Image::MatrixNames},
    {Title::LinearOperators, Image::LinearOperators},
    {Title::Functions, Image::Functions},
    {Title::PlaneGraphs, Image::GraphParametric},
    {Title::PointGraphs, Image::GraphScatter},
    {Title::PolarGraphs, Image::GraphPolar},
    {Title::SpaceGraphs, Image::GraphCylindrical},
    {Title::GraphParts, Image::AddAxes},
    {Title::DefiniteIntegrals, Image::DefiniteIntegral},
    {Title::Integrals, Image::Integral},
    {Title::Computing, Image::Transform},
    {Title::Selecting, Image::SelectIn},
    {Title::Statements, Image::NewIndependence},
};

// For the codes that the table lacks; the first run that holds a code counts.
struct PaletteTipRule {
  // Both ends belong to the range.
  int first;
  int last;
  int tip;
};

// A family's codes are its base plus an argument of 0 to 255, so base + 0xFF is its last.
constexpr int kLastOfFamily = 0xFF;

// Narrow ranges must stand before the wide ones that contain them. If None or Style alone came
// second, the wider range would answer first and Tip::Nothing and Tip::DefaultStyle would never
// appear. The wildcards are split by letter: 'k' lies between 'i' and 'n' and gets WildcardIToN.
constexpr PaletteTipRule kPaletteTipRules[] = {
    {None, None, Tip::Nothing},
    {None, 2 * StyledCharacter - 1, Tip::Character},
    {Parentheses, PaletteItem - 1, Tip::Operator},
    {Matrix, Matrix + kLastOfFamily, Tip::Matrix},
    {Wildcard + 'a', Wildcard + 'h', Tip::WildcardAToH},
    {Wildcard + 'i', Wildcard + 'n', Tip::WildcardIToN},
    {Wildcard + 'o', Wildcard + 'r', Tip::WildcardOToR},
    {Wildcard + 's', Wildcard + 'z', Tip::WildcardSToZ},
    {DeclaredName, DeclaredName + kLastOfFamily, Tip::DeclaredName},
    {Style, Style, Tip::DefaultStyle},
    {Style, Style + kLastOfFamily, Tip::Style},
    {CommentFont, CommentFont, Tip::CommentFont},
    {Colour, Colour + kLastOfFamily, Tip::Colour},
    {Popup, Popup + kLastOfFamily, Tip::Popup},
};

// The preference is a template argument, so each use makes a plain function without captures,
// which is what the `isOn` pointer can hold.
template <auto kOption>
bool IsSet() {
  // With no current preferences, a switch reads as off.
  return gCurrentPrefs && gCurrentPrefs->*kOption;
}

// The "off" image comes before the "on" image in a row; swapped, a switch would show the opposite
// of its state.
constexpr PaletteToggle kPaletteToggles[] = {
    {ToggleRulers, Image::RulersOff, Image::RulersOn, IsSet<&NotebookPrefs::showRulers>},
    {ToggleAutoSimplify, Image::AutoSimplifyOff, Image::AutoSimplifyOn,
     IsSet<&NotebookPrefs::autoSimplify>},
    {ToggleAutoCasing, Image::AutoCasingOff, Image::AutoCasingOn,
     IsSet<&NotebookPrefs::autoCasing>},
};

// Works for any table whose rows have a `code`. The array is taken by reference so that its length
// is known, and the result points into the table, so it must be a table that outlives the caller's
// use.
template <class Row, std::size_t kCount>
const Row* RowOfCode(const Row (&table)[kCount], int code) {
  const Row* row = std::ranges::find(table, code, &Row::code);
  return row != std::end(table) ? row : nullptr;
}

// The pictures of a family follow each other, this far apart.
constexpr int kImageStep = 32;

// Tries the sizes instead of taking the code apart, so a code that is no size up to 4 by 4 simply
// matches nothing and gives 0.
int ImageOfMatrix(int code) {
  constexpr int kLargestSide = 4;
  // Pictures run down the rows of one column count before the next. For 2 rows and 3 columns the
  // place is (3 - 1) * 4 + 2 - 1 = 9, so the image is FirstMatrix + 288. The 1 by 1 matrix is left
  // out by starting at 2 rows, but its place still counts: 2 by 1 has place 1.
  for (int columns = 1; columns <= kLargestSide; ++columns)
    for (int rows = columns == 1 ? 2 : 1; rows <= kLargestSide; ++rows)
      if (code == MatrixCell(rows, columns))
        return Image::FirstMatrix + kImageStep * ((columns - 1) * kLargestSide + rows - 1);
  return 0;
}

// The calculated families come first. A matrix code that has no picture gives 0 at once and is not
// looked up in the table.
int ImageOfCode(int code) {
  if (FamilyOf(code) == Matrix) return ImageOfMatrix(code);
  // A key covers two arguments, and the whole-number division gives both halves one picture: 4 / 2
  // and 5 / 2 are both 2, hence FirstKey + 64. The last key, 10, has place 5.
  if (code >= KeypadCell && code <= kInfinityAndPointKey)
    return Image::FirstKey + kImageStep * (ArgumentOf(code) / 2);
  const PaletteCommandEntry* row = RowOfCode(kPaletteCommandTable, code);
  return row ? row->image : 0;
}

}  // namespace

// Never fails: a code without a picture gets image 0, which draws nothing by itself, though its
// family may still have a face of its own.
PaletteCell CellOfCode(int code) { return {code, ImageOfCode(code)}; }

// The order matters. A popup with a sub-palette takes that palette's tip, and the Popup rule
// serves just the popup codes for which none is found. Rows of the table come before the rules, so
// HBar and the other drawn characters name their tip themselves.
int TipOfCode(int code) {
  if (const SubPalette* popup = FindSubPalette(code)) return popup->tip;
  if (const PaletteCommandEntry* row = RowOfCode(kPaletteCommandTable, code)) return row->tip;
  // The first range that holds the code decides; a code outside all of them has no tip.
  for (const auto& [first, last, tip] : kPaletteTipRules)
    if (code >= first && code <= last) return tip;
  return 0;
}

// A view of the constant table, so there is nothing to free and it stays valid.
std::span<const PaletteToggle> PaletteToggles() { return kPaletteToggles; }

// The pointer may be kept, but the state has to be asked again through `isOn`, since preferences
// change.
const PaletteToggle* FindToggle(int code) { return RowOfCode(kPaletteToggles, code); }

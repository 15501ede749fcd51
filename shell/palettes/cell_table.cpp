#include "shell/palettes/cell_table.h"

#include <algorithm>

#include "notebook/notebook.h"
#include "shell/palettes/layouts.h"

namespace {

using namespace Command;

// The texts of the tips are in resources/strings/palette.txt.
struct PaletteCommandEntry {
  int code;
  int image;
  int tip = 0;
};

constexpr PaletteCommandEntry kPaletteCommandTable[] = {
    {Parentheses, 12368, 521},
    {AbsoluteValue, 12432, 522},
    {Power, 12496, 523},
    {Subscript, 12528, 524},
    {Root, 12624, 504},
    {SquareRoot, 12592, 503},
    {DefiniteIntegral, 16384, 519},
    {EvaluateAt, 12688, 456},
    {Factorial, 16672, 487},
    {Multiply, 16576, 492},
    {Add, 16512, 490},
    {Divide, 16608, 493},
    {Less, 16768, 494},
    {Equal, 16704, 488},
    {Greater, 16800, 495},
    {Integral, 16320, 516},
    {Piecewise, 16640, 457},
    {GreaterOrEqual, 16864, 497},
    {NotEqual, 16736, 489},
    {LessOrEqual, 16832, 496},
    {CrossProduct, 15104, 513},
    {DotProduct, 15072, 512},
    {Transpose, 15200, 514},
    {PartialDerivative, 15168, 510},
    {Summation, 16416, 500},
    {IteratedProduct, 16448, 501},
    {Negate, 15040, 498},
    {Subtract, 16544, 491},
    {Limit, 15616, 506},
    {Range, 15232, 458},
    {LimitFromAbove, 15648, 508},
    {LimitFromBelow, 15680, 507},
    {Derivative, 15136, 511},
    {BareIntegral, 16352, 517},
    {BareDefiniteIntegral, 12656, 520},
    {HBar, 15904, 80},
    {ScriptL, 15712, 80},
    {EmptySet, 15744, 80},
    {CircledPlus, 15776, 80},
    {Perpendicular, 15840, 80},
    {CircledTimes, 15808, 80},
    {Therefore, 15872, 80},
    {ExponentMark, 17696, 438},
    {Undo, 13360, 93},
    {Cut, 13392, 94},
    {Copy, 13424, 95},
    {Paste, 13456, 96},
    {Clear, 13488, 97},
    {ToggleRulers, 13712, 439},
    {ToggleAutoSimplify, 14752, 484},
    {ToggleAutoCasing, 14816, 485},
    {SelectIn, 13552, 88},
    {SelectOut, 13616, 89},
    {SelectFirst, 13648, 91},
    {SelectNext, 13584, 92},
    {SelectExpression, 13520, 90},
    {NewAssumption, 16192},
    {NewComment, 16224},
    {NewIndependence, 14912, 474},
    {NewRule, 14976, 477},
    {NewDeclaration, 17376, 475},
    {Simplify, 16960, 423},
    {Expand, 17024, 425},
    {Transform, 14720, 433},
    {Calculate, 16896, 428},
    {MiniExpand, 16992, 424},
    {Collect, 17056, 426},
    {Factor, 17088, 427},
    {Isolate, 17120, 430},
    {MoveOver, 17152, 431},
    {Commute, 17248, 436},
    {Taylor, 17344, 437},
    {Apply, 17184, 434},
    {UnCalculate, 16928, 429},
    {IntegrateByParts, 17312, 435},
    {Substitute, 17216, 432},
    {GraphCurve, 17728, 442},
    {GraphSurface, 14432, 443},
    {GraphScatter, 17760, 444},
    {GraphContour, 17952, 446},
    {GraphSpherical, 14496, 480},
    {GraphCylindrical, 14464, 479},
    {GraphParametric, 17824, 448},
    {GraphSpaceCurve, 14528, 481},
    {GraphImplicit, 17856, 449},
    {GraphVectorField, 17792, 447},
    {GraphPolar, 17888, 450},
    {GraphScatter3D, 14560, 451},
    {GraphVectorField3D, 14592, 452},
    {GraphScatterPolar, 17920, 445},
    {AddCurve, 15936, 537},
    {AddSurface, 15968, 538},
    {AddContour, 16000, 539},
    {AddImplicit, 16032, 540},
    {AddScatter, 16064, 541},
    {AddVectorField, 16096, 542},
    {AddAxes, 14624, 453},
    {AddGrid, 14656, 454},
    {AddTitle, 17984, 455},
    {StartAnimating, 14688, 482},
    {Clarify, 17280, 440},
    {CaseTheory, 14944, 476},
    {GetInfo, 17440, 473},
    {MakeWorking, 14880, 478},
    {LockProposition, 17408, 483},
    {GenerateTable, 15008, 441},
    {Title::Comments, 17472},
    {Title::Matrices, 12880},
    {Title::Operators, 16480},
    {Title::Sums, 16416},
    {Title::Limits, 15616},
    {Title::Roots, 12624},
    {Title::Derivatives, 15136},
    {Title::Constants, 15264},
    {Title::Variables, 15296},
    {Title::MatrixNames, 15328},
    {Title::LinearOperators, 15360},
    {Title::Functions, 15392},
    {Title::PlaneGraphs, 17824},
    {Title::PointGraphs, 17760},
    {Title::PolarGraphs, 17888},
    {Title::SpaceGraphs, 14464},
    {Title::GraphParts, 14624},
    {Title::DefiniteIntegrals, 16384},
    {Title::Integrals, 16320},
    {Title::Computing, 14720},
    {Title::Selecting, 13552},
    {Title::Statements, 14912},
};

// For the codes that the table lacks; the first run that holds a code counts.
struct PaletteTipRule {
  int first;
  int last;
  int tip;
};

constexpr int kLastOfFamily = 0xFF;

constexpr PaletteTipRule kPaletteTipRules[] = {
    {None, None, 87},
    {None, 2 * StyledCharacter - 1, 80},
    {Parentheses, PaletteItem - 1, 467},
    {Matrix, Matrix + kLastOfFamily, 85},
    {Wildcard + 'a', Wildcard + 'h', 468},
    {Wildcard + 'i', Wildcard + 'n', 469},
    {Wildcard + 'o', Wildcard + 'r', 470},
    {Wildcard + 's', Wildcard + 'z', 471},
    {DeclaredName, DeclaredName + kLastOfFamily, 472},
    {Style, Style, 82},
    {Style, Style + kLastOfFamily, 81},
    {CommentFont, CommentFont, 83},
    {Colour, Colour + kLastOfFamily, 84},
    {Popup, Popup + kLastOfFamily, 86},
};

template <auto kOption>
bool IsSet() {
  return gCurrentPrefs && gCurrentPrefs->*kOption;
}

constexpr PaletteToggle kPaletteToggles[] = {
    {ToggleRulers, 13744, 13712, IsSet<&NotebookPrefs::showRulers>},
    {ToggleAutoSimplify, 14784, 14752, IsSet<&NotebookPrefs::autoSimplify>},
    {ToggleAutoCasing, 14848, 14816, IsSet<&NotebookPrefs::autoCasing>},
};

template <class Row, std::size_t kCount>
const Row* RowOfCode(const Row (&table)[kCount], int code) {
  const Row* row = std::ranges::find(table, code, &Row::code);
  return row != std::end(table) ? row : nullptr;
}

// The pictures of a family follow each other, this far apart.
constexpr int kImageStep = 32;

int ImageOfMatrix(int code) {
  constexpr int kFirstImage = 12720;
  constexpr int kLargestSide = 4;
  for (int columns = 1; columns <= kLargestSide; ++columns)
    for (int rows = columns == 1 ? 2 : 1; rows <= kLargestSide; ++rows)
      if (code == MatrixCell(rows, columns))
        return kFirstImage + kImageStep * ((columns - 1) * kLargestSide + rows - 1);
  return 0;
}

int ImageOfCode(int code) {
  constexpr int kFirstKeyImage = 17504;
  if (FamilyOf(code) == Matrix) return ImageOfMatrix(code);
  if (code >= KeypadCell && code <= kInfinityAndPointKey)
    return kFirstKeyImage + kImageStep * (ArgumentOf(code) / 2);
  const PaletteCommandEntry* row = RowOfCode(kPaletteCommandTable, code);
  return row ? row->image : 0;
}

}  // namespace

PaletteCell CellOfCode(int code) { return {code, ImageOfCode(code)}; }

int TipOfCode(int code) {
  if (const SubPalette* popup = FindSubPalette(code)) return popup->tip;
  if (const PaletteCommandEntry* row = RowOfCode(kPaletteCommandTable, code)) return row->tip;
  for (const auto& [first, last, tip] : kPaletteTipRules)
    if (code >= first && code <= last) return tip;
  return 0;
}

std::span<const PaletteToggle> PaletteToggles() { return kPaletteToggles; }

const PaletteToggle* FindToggle(int code) { return RowOfCode(kPaletteToggles, code); }

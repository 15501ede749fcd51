/*
 * Defines which commands the two palettes and their sub-palettes hold and where each one lies.
 * Layouts are written as bands of codes, which GridOfBands spreads over a grid of units; rows of
 * equal codes later become single buttons. A popup cell in a main palette carries the number of a
 * Sub, by which FindSubPalette finds a fixed grid and its tip. Five of the popups list declared
 * names instead, and OpenSubPalette builds those afresh each time. The fixed grids are built at
 * their first use and then kept.
 */
#include "shell/palettes/layouts.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string_view>

#include "boxes/style.h"
#include "shell/palettes/cell_ids.h"
#include "shell/palettes/cell_table.h"
#include "view/cells.h"

namespace {

using namespace Command;
using Codes = std::vector<int>;
namespace Tip = CellTip;

// Heading adds the position in this list to Label, so a new section in the middle changes the
// codes of all that follow it.
enum class Section { Graph, Build, Symbols, Compute, Select, Edit, Control };

// Buttons side by side.
struct Band {
  // The top left unit. Each code takes one column and is repeated down all the rows of the band.
  GridUnit first;
  Codes codes;
  int rows = kRowsOfCell;
};

// Takes the first list by value and extends that copy, so chains of + leave the named lists
// unchanged.
Codes operator+(Codes first, const Codes& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

// A blank stands for an empty unit.
Codes Family(int family, std::string_view arguments) {
  Codes codes;
  // Read as unsigned, because a byte such as \xA1 could otherwise be negative: it has to add 161
  // to the family, not take 95 away.
  for (const unsigned char argument : arguments)
    codes.push_back(argument == ' ' ? None : family + argument);
  return codes;
}

Codes Letters(std::string_view letters) { return Family(Key, letters); }
// The bytes are codes of symbol characters, not letters to be read as text: 'W' here gives
// SymbolCharacter + 'W', while Letters would give Key + 'W'.
Codes Symbols(std::string_view bytes) { return Family(SymbolCharacter, bytes); }
Codes Wildcards(std::string_view letters) { return Family(Wildcard, letters); }

// Takes bare colour numbers and turns its own copy into codes.
Codes Colours(Codes colours) {
  for (int& colour : colours) colour += Colour;
  return colours;
}

Codes Styles(std::initializer_list<StandardStyle> styles) {
  Codes codes;
  // The style's number in its enum becomes the argument of the code, so the codes follow the order
  // of StandardStyle.
  for (const StandardStyle style : styles) codes.push_back(Style + static_cast<int>(style));
  return codes;
}

Codes Popups(std::initializer_list<Sub> popups) {
  Codes codes;
  for (const Sub popup : popups) codes.push_back(PopupCell(popup));
  return codes;
}

// The widest first.
Codes Matrices(int rows) {
  // In the last row the title takes the place of a matrix of one by one. It thus ends up at index
  // 3 of Matrices(1), which is where both matrix popups put their anchor.
  return {MatrixCell(rows, 4), MatrixCell(rows, 3), MatrixCell(rows, 2),
          rows > 1 ? MatrixCell(rows, 1) : Title::Matrices};
}

Band Heading(GridUnit first, int columns, Section section) {
  // The same code in every column, one row high. CellSpan joins such a run into one wide label,
  // and a label cannot be pressed.
  return {first, Codes(columns, Label + static_cast<int>(section)), 1};
}

PaletteGrid GridOfBands(const std::vector<Band>& bands) {
  // The first pass finds the smallest grid that holds all bands: one at row 11 with three rows
  // needs 14 rows. Units that no band covers stay empty, and where bands overlap the later one
  // wins.
  int rows = 0, columns = 0;
  for (const Band& band : bands) {
    rows = std::max(rows, band.first.row + band.rows);
    columns = std::max(columns, band.first.column + int(band.codes.size()));
  }
  PaletteGrid grid = NewPaletteGrid(rows, columns);
  for (const Band& band : bands)
    for (int row = band.first.row; row < band.first.row + band.rows; ++row)
      for (int column = band.first.column; const int code : band.codes)
        grid.at({row, column++}).code = code;
  // Has to wait until all codes are set, since it replaces each cell by the table's entry for its
  // code.
  AssignGridImages(grid);
  return grid;
}

// Lines of square buttons; the anchor counts lines and buttons.
PaletteGrid Lines(GridUnit anchor, const std::vector<Codes>& lines) {
  std::vector<Band> bands;
  // The number of bands so far gives the row, so the third line starts at row 2 * 3 = 6. Lines may
  // differ in length; the shorter ones end in empty units.
  for (const Codes& line : lines) bands.push_back({{int(bands.size()) * kRowsOfCell, 0}, line});
  PaletteGrid grid = GridOfBands(bands);
  // Given in buttons, stored in units: {3, 3} becomes row 9, column 3. This is the top unit of the
  // button, as HitTestCell compares the anchor with a button's first unit.
  grid.anchor = {anchor.row * kRowsOfCell, anchor.column};
  return grid;
}

// For the popups of declared names. The single cell supplies the code that ResolvePaletteCode
// looks up, while OpenSubPalette fills the real popup through NamesOfClass.
PaletteGrid TitleAlone(int title) { return Lines({0, 0}, {{title}}); }

// These numbers open the same as the one beside them.
Sub OriginalOf(Sub popup) {
  // The map has no entries for these numbers, so a search without this step would find nothing.
  switch (popup) {
    case Sub::FlatSums: return Sub::Sums;
    case Sub::SpareMatrices: return Sub::Matrices;
    case Sub::SpareComments: return Sub::Comments;
    case Sub::SpareLimits: return Sub::Limits;
    case Sub::SpareRoots: return Sub::Roots;
    case Sub::SpareDerivatives: return Sub::Derivatives;
    case Sub::SpareSelecting: return Sub::Selecting;
    default: return popup;
  }
}

// Each entry pairs a grid with its tip. The code at the anchor also says what the popup's cell
// stands for, and HitTestCell reports the anchor as not pressable. So the anchor holds either a
// title or a code that needs a second place if it is to be picked here: in Greek the z at index 2
// of the first line returns at the end of the last, and in Powers the first two cells are both
// Power. Moving a code in an anchor's line means adjusting the anchor too.
std::map<Sub, SubPalette> BuildSubPalettes() {
  using enum StandardStyle;
  // Six equal codes that CellSpan joins into one button, six columns wide. They fill the first
  // line up to the length of the others: 6 + 4 = 10 in Comments and 6 + 9 = 15 in FlatComments.
  const Codes currentStyle(6, CommentFont);
  // clang-format off
  return {
    {Sub::Greek, {Lines({0, 2}, {Symbols("abzcde"), Symbols("fghjkl"), Symbols("mnpqrs"),
                                 Symbols("tuwxyz")}), Tip::Greek}},
    {Sub::FlatGreek, {Lines({0, 9}, {Symbols("abcdefghjzkl"), Symbols("mnpqrstuwxyz")}),
                      Tip::Greek}},
    {Sub::GreekCapitals, {Lines({0, 1}, {Symbols("GWDL"), Symbols("PJQS"), Symbols("\xA1WXY")}),
                          Tip::GreekCapitals}},
    {Sub::FlatGreekCapitals, {Lines({0, 4}, {Symbols("GDLPWJ"), Symbols("QS\xA1WXY")}),
                              Tip::GreekCapitals}},
    {Sub::Signs, {Lines({0, 7}, {
        Codes{Perpendicular, ScriptL} + Symbols("\xA6%\xE1\xF1\xD1\xA5"),
        Codes{None, EmptySet} + Symbols("\xC3\xD8") + Codes{HBar} + Symbols("\xB0\xA2\xA5"),
        Symbols("  # \xC0\xC1\xC2\xD0")}), Tip::Signs}},
    {Sub::FlatSigns, {Lines({0, 10}, {
        Codes{Perpendicular, ScriptL} + Symbols("\xA6%\xE1\xF1\xD1 ") + Codes{EmptySet} +
            Symbols("\xC3\xA5"),
        Codes{HBar} + Symbols("\xB0\xA2\xA5 ") + Codes{EmptySet} + Symbols("\xC3\xD8") +
            Codes{HBar} + Symbols("\xB0\xA2")}), Tip::Signs}},
    {Sub::Wildcards, {Lines({0, 6}, {Wildcards("abcdefx"), Wildcards("ghijklm"),
                                     Wildcards("nopqrst"), Wildcards("uvwxyz ")}), Tip::Wildcards}},
    {Sub::FlatWildcards, {Lines({0, 13}, {Wildcards("abcdefghijklmx"),
                                          Wildcards("nopqrstuvwxyz ")}), Tip::Wildcards}},
    {Sub::Letters, {Lines({0, 4}, {Letters(" abcxde"), Letters("fghijkl"), Letters("mnopqrs"),
                                   Letters("tuvwxyz")}), Tip::Letters}},
    {Sub::FlatLetters, {Lines({0, 10}, {Letters(" abcdefghixjkl"), Letters("mnopqrstuvwxyz")}),
                        Tip::Letters}},

    {Sub::Constants, {TitleAlone(Title::Constants), Tip::Constants}},
    {Sub::Variables, {TitleAlone(Title::Variables), Tip::Variables}},
    {Sub::MatrixNames, {TitleAlone(Title::MatrixNames), Tip::MatrixNames}},
    {Sub::LinearOperators, {TitleAlone(Title::LinearOperators), Tip::LinearOperators}},
    {Sub::Functions, {TitleAlone(Title::Functions), Tip::Functions}},

    {Sub::Operators, {Lines({0, 1}, {{Factorial, Title::Operators, Equal, NotEqual},
                                     {Add, Subtract, Multiply, Divide},
                                     {Less, Greater, LessOrEqual, GreaterOrEqual}}),
                      Tip::Operators}},
    {Sub::FlatOperators, {Lines({0, 2}, {
        {Add, Subtract, Title::Operators, Multiply, Divide, Factorial},
        {Equal, NotEqual, Less, Greater, LessOrEqual, GreaterOrEqual}}), Tip::Operators}},
    {Sub::Matrices, {Lines({3, 3}, {Matrices(4), Matrices(3), Matrices(2), Matrices(1)}),
                     Tip::Matrices}},
    {Sub::FlatMatrices, {Lines({0, 7}, {Matrices(2) + Matrices(1), Matrices(4) + Matrices(3)}),
                         Tip::Matrices}},
    {Sub::Sums, {Lines({0, 1}, {{IteratedProduct, Title::Sums, Summation}}), Tip::Sums}},
    {Sub::Limits, {Lines({0, 1}, {{Limit, Title::Limits, LimitFromBelow, LimitFromAbove}}),
                   Tip::Limits}},
    {Sub::Roots, {Lines({0, 1}, {{SquareRoot, Title::Roots, Root}}), Tip::Roots}},
    {Sub::Derivatives, {Lines({0, 1}, {{Derivative, Title::Derivatives, PartialDerivative}}),
                        Tip::Derivatives}},
    {Sub::DefiniteIntegrals, {Lines({0, 1}, {
        {DefiniteIntegral, Title::DefiniteIntegrals, BareDefiniteIntegral}}),
                              Tip::DefiniteIntegrals}},
    {Sub::Integrals, {Lines({0, 1}, {{Integral, Title::Integrals, BareIntegral}}), Tip::Integrals}},
    {Sub::Powers, {Lines({0, 1}, {{Power, Power, Subscript, Parentheses},
                                  {SquareRoot, Root, Negate, AbsoluteValue}}), Tip::Powers}},
    {Sub::LimitsAndTables, {Lines({0, 1}, {{GenerateTable, Title::Limits, Piecewise},
                                           {LimitFromBelow, Limit, LimitFromAbove}}),
                            Tip::LimitsAndTables}},
    {Sub::Differentiating, {Lines({0, 1}, {{PartialDerivative, PartialDerivative, Derivative, Taylor},
                                           {Limit, LimitFromBelow, LimitFromAbove}}),
                            Tip::Differentiating}},
    {Sub::Integrating, {Lines({0, 2}, {
        {DefiniteIntegral, BareDefiniteIntegral, Title::DefiniteIntegrals, Integral, BareIntegral},
        {PartialDerivative, Derivative, Taylor, Piecewise, EvaluateAt}}), Tip::Integrating}},
    {Sub::Vectors, {Lines({0, 1}, {{CrossProduct, CrossProduct, DotProduct},
                                   {Transpose, AbsoluteValue}}), Tip::Vectors}},

    {Sub::Comments, {Lines({1, 4}, {
        currentStyle + Colours({0xF5, 0x64, 0x83, 0xE3}),
        Styles({Default, Times, Symbol, Smaller}) + Codes{Title::Comments, ToggleRulers} +
            Colours({0xFC, 0x1C, 0x1F, 0x03}),
        Styles({Plain, Bold, Italic, Larger}) + Colours({0xFF, 0xB6, 0x49, 0x00, 0xE0, 0xEC})}),
                     Tip::Comments}},
    {Sub::FlatComments, {Lines({1, 10}, {
        currentStyle + Colours({0x64, 0x83, 0xE3, 0xFC, 0x1C, 0x1F, 0x03, 0xE0, 0xEC}),
        Styles({Default, Times, Symbol, Plain, Bold, Italic, Larger, Smaller}) +
            Codes{ToggleRulers, Colour + 0xF5, Title::Comments} +
            Colours({0xFF, 0xB6, 0x49, 0x00})}), Tip::Comments}},

    {Sub::PlaneGraphs, {Lines({0, 1}, {{GraphImplicit, Title::PlaneGraphs, GraphScatter},
                                       {GraphScatter, GraphContour, GraphParametric}}),
                        Tip::PlaneGraphs}},
    {Sub::PointGraphs, {Lines({0, 1}, {{GraphScatter, Title::PointGraphs, GraphScatterPolar},
                                       {GraphScatter3D, GraphVectorField, GraphVectorField3D}}),
                        Tip::PointGraphs}},
    {Sub::PolarGraphs, {Lines({0, 1}, {{GraphPolar, Title::PolarGraphs, GraphScatterPolar},
                                       {GraphCylindrical, GraphSpherical}}), Tip::PolarGraphs}},
    {Sub::SpaceGraphs, {Lines({0, 1}, {{GraphCylindrical, GraphSpherical, GraphSpaceCurve},
                                       {GraphScatter3D, GraphVectorField3D, GraphSurface}}),
                        Tip::SpaceGraphs}},
    {Sub::GraphParts, {Lines({0, 1}, {{AddAxes, AddAxes, AddGrid}, {AddTitle, StartAnimating}}),
                       Tip::GraphParts}},
    {Sub::AddedPlots, {Lines({0, 1}, {{AddCurve, AddCurve, AddSurface, AddContour},
                                      {AddImplicit, AddScatter, AddVectorField}}),
                       Tip::AddedPlots}},

    {Sub::Computing, {Lines({1, 1}, {{Transform, MiniExpand, Substitute, IntegrateByParts},
                                     {Substitute, Title::Computing, MoveOver, Commute}}),
                      Tip::Computing}},
    {Sub::Selecting, {Lines({1, 3}, {{SelectFirst, SelectIn, SelectOut, SelectNext},
                                     {SelectExpression, Cut, Clear, Title::Selecting}}),
                      Tip::Selecting}},
    {Sub::Statements, {Lines({1, 1}, {{NewIndependence, NewDeclaration, CaseTheory},
                                      {NewRule, Title::Statements}}), Tip::Statements}},
  };
  // clang-format on
}

// As high as the names need, and as the title reaches.
PaletteGrid NamesOfClass(NameClass nameClass) {
  // Set up before the names are asked for and held until the function returns. The size of the
  // type follows the zoom, as the cells do.
  const DrawScope scope =
      UsePaletteStyles(ScreenLayoutPort(), int(std::lround(kDeclaredNameSize * PaletteZoom())));
  // The second argument is the width of one unit in pixels at the present zoom. The list can
  // therefore change with the palette's size as well as with the names, which is why it is not
  // kept.
  const std::vector<int> codes = DeclaredNamePopup(nameClass, SpanBox({{}, 1, 1}).width());
  PaletteGrid grid = NewPaletteGrid(kNamePopupRows, kNamePopupColumns);
  // The constant is a point, so its y is the row and its x the column.
  grid.anchor = {kNamePopupAnchor.y, kNamePopupAnchor.x};
  // Stays 0 when there are no codes, which leaves a grid of one row.
  int lastUsed = 0;
  for (int i = 0; i < std::ssize(codes); ++i) {
    // Codes come row by row, one for each unit. There must not be more of them than the grid's
    // rows times its columns, since the index is not checked.
    grid.cells[i] = CellOfCode(codes[i]);
    if (codes[i] != None) lastUsed = i;
  }
  // Cuts off the empty rows below the last code. If there were 20 columns, a last index of 45
  // would give 45 / 20 + 1 = 3 rows. The width stays, so the anchor's column remains valid.
  return CopyPaletteGrid(grid, lastUsed / grid.columns + 1, grid.columns);
}

}  // namespace

// Three blocks side by side, of 9, 7 and 5 columns, each filling 14 rows. Headings and the keypad
// are one row high and the cells for declared names two, so a change of height in one block has to
// be made up within it. The keypad's codes go up by two because each key carries two digits, which
// HitTestCell tells apart. The grid is built at the first call, and later calls return the same
// one.
const PaletteGrid& FullPaletteLayout() {
  // clang-format off
  static const PaletteGrid kLayout = GridOfBands({
      Heading({0, 0}, 9, Section::Graph),
      {{1, 0}, {GraphCurve, GraphScatter, GraphVectorField, GraphParametric, GraphImplicit,
                GraphPolar, GraphScatterPolar, GraphContour, AddTitle}},
      {{4, 0}, {GraphSurface, GraphCylindrical, GraphSpherical, GraphSpaceCurve, GraphScatter3D,
                GraphVectorField3D, AddAxes, AddGrid, StartAnimating}},
      Heading({7, 0}, 9, Section::Compute),
      {{8, 0}, {Calculate, Simplify, Expand, Collect, Factor, Isolate, Apply, Transform, MiniExpand}},
      {{11, 0}, {ToggleAutoSimplify, ToggleAutoCasing, Clarify, MakeWorking, UnCalculate, Substitute,
                 MoveOver, Commute, IntegrateByParts}},

      Heading({0, 9}, 7, Section::Build),
      {{1, 9}, {Power, Subscript, PopupCell(Sub::Roots), Parentheses, Negate, AbsoluteValue,
                PopupCell(Sub::Operators)}},
      {{4, 9}, Popups({Sub::Derivatives, Sub::DefiniteIntegrals, Sub::Integrals}) +
               Codes{EvaluateAt, Taylor, Piecewise, GenerateTable}},
      {{7, 9}, Popups({Sub::Sums, Sub::Limits}) +
               Codes{DotProduct, CrossProduct, Transpose, Range, PopupCell(Sub::Comments)}},
      {{10, 9}, {NewIndependence, NewDeclaration, CaseTheory, NewRule, LockProposition, GetInfo,
                 PopupCell(Sub::Matrices)}},
      {{13, 9}, {KeypadCell, KeypadCell + 2, KeypadCell + 4, KeypadCell + 6, KeypadCell + 8,
                 kInfinityAndPointKey, ExponentMark}, 1},

      Heading({0, 16}, 5, Section::Symbols),
      {{1, 16}, Popups({Sub::Letters, Sub::Greek, Sub::GreekCapitals, Sub::Wildcards, Sub::Signs})},
      {{4, 16}, Popups({Sub::Constants, Sub::Variables, Sub::MatrixNames, Sub::LinearOperators,
                        Sub::Functions}), 2},
      Heading({6, 16}, 5, Section::Select),
      {{7, 16}, {SelectFirst, SelectIn, SelectOut, SelectNext, SelectExpression}},
      Heading({10, 16}, 5, Section::Edit),
      {{11, 16}, {Undo, Cut, Copy, Paste, Clear}},
  });
  // clang-format on
  return kLayout;
}

// The same 21 columns in 8 rows instead of 14: two bands, each under its heading. Related commands
// share a popup to save the space, and most of the larger popups come in their Flat form, with
// fewer and longer lines. The blocks again have to end at the same row.
const PaletteGrid& SmallPaletteLayout() {
  // clang-format off
  static const PaletteGrid kLayout = GridOfBands({
      Heading({0, 0}, 9, Section::Graph),
      {{1, 0}, Codes{GraphCurve, GraphSurface} +
               Popups({Sub::PlaneGraphs, Sub::PointGraphs, Sub::PolarGraphs, Sub::SpaceGraphs,
                       Sub::GraphParts, Sub::AddedPlots, Sub::Powers})},
      Heading({4, 0}, 9, Section::Compute),
      {{5, 0}, {Calculate, Simplify, Expand, Collect, Factor, Isolate, Apply, UnCalculate,
                PopupCell(Sub::Computing)}},

      Heading({0, 9}, 7, Section::Build),
      {{1, 9}, Popups({Sub::FlatOperators, Sub::Vectors, Sub::LimitsAndTables, Sub::Differentiating,
                       Sub::FlatSums, Sub::Integrating, Sub::FlatMatrices})},
      Heading({4, 9}, 7, Section::Control),
      {{5, 9}, {Clarify, MakeWorking, ToggleAutoSimplify, ToggleAutoCasing, LockProposition, GetInfo,
                PopupCell(Sub::Statements)}},

      Heading({0, 16}, 5, Section::Symbols),
      {{1, 16}, Popups({Sub::FlatLetters, Sub::FlatGreek, Sub::FlatGreekCapitals, Sub::FlatWildcards,
                        Sub::FlatSigns})},
      Heading({4, 16}, 5, Section::Edit),
      {{5, 16}, {PopupCell(Sub::FlatComments), Undo, Copy, Paste, PopupCell(Sub::Selecting)}},
  });
  // clang-format on
  return kLayout;
}

// The number of the Sub is the argument of the code, and FindSubPalette gets it back with
// ArgumentOf.
int PopupCell(Sub popup) { return Popup + static_cast<int>(popup); }

const SubPalette* FindSubPalette(int code) {
  // Answers null both for codes that are no popup and for popups that the map does not list, so
  // callers have to test the result. A pointer that is found stays valid, because the map is
  // static and is not changed after it is built.
  if (FamilyOf(code) != Popup) return nullptr;
  // Stands after the test of the family, so the map is built only when the first popup code
  // arrives.
  static const std::map<Sub, SubPalette> kSubPalettes = BuildSubPalettes();
  const auto found = kSubPalettes.find(OriginalOf(static_cast<Sub>(ArgumentOf(code))));
  return found != kSubPalettes.end() ? &found->second : nullptr;
}

PaletteGrid OpenSubPalette(int code) {
  // Comes before the search, which would find only the lone title. The five Subs from Constants to
  // Functions and the values from NameClass::Constant on must run in the same order without gaps:
  // the popup two after Constants opens the class two after Constant.
  if (code >= PopupCell(Sub::Constants) && code <= PopupCell(Sub::Functions))
    return NamesOfClass(static_cast<NameClass>(static_cast<int>(NameClass::Constant) + code -
                                               PopupCell(Sub::Constants)));
  const SubPalette* popup = FindSubPalette(code);
  // A copy, so the caller may change it without touching the stored layout. An unknown code gives
  // a grid without rows or columns.
  return popup ? popup->grid : PaletteGrid{};
}

// Gives the code that a popup's cell stands for: PopupCell(Sub::Greek) becomes the symbol z and
// PopupCell(Sub::Roots) becomes Title::Roots, as does SpareRoots. Other codes come back unchanged.
int ResolvePaletteCode(int code) {
  if (FamilyOf(code) != Popup) return code;
  const SubPalette* popup = FindSubPalette(code);
  // Reads the anchor without a test, so every grid in the map needs one. Lines sets it; a
  // sub-palette made with GridOfBands alone would have none.
  return popup ? popup->grid.at(*popup->grid.anchor).code : None;
}

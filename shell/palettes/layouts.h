// Which cell stands where in the two palettes and in their sub-palettes.
#pragma once

#include "shell/palettes/grid.h"

// The values are stored in notebooks.
enum class PaletteKind { None, Full, Small };

const PaletteGrid& FullPaletteLayout();
const PaletteGrid& SmallPaletteLayout();

// A popup cell's code is `Command::Popup` plus one of these. The small palette has flatter ones.
enum class Sub {
  Greek = 0,
  GreekCapitals = 1,
  Signs = 2,
  Wildcards = 3,
  Operators = 4,
  Matrices = 5,
  Letters = 6,
  Comments = 7,
  Constants = 8,
  Variables = 9,
  MatrixNames = 10,
  LinearOperators = 11,
  Functions = 12,
  Sums = 13,
  Limits = 14,
  Roots = 15,
  Derivatives = 16,
  DefiniteIntegrals = 17,
  Integrals = 18,
  FlatGreek = 19,
  FlatGreekCapitals = 20,
  FlatSigns = 21,
  FlatWildcards = 22,
  FlatOperators = 23,
  SpareMatrices = 24,
  FlatLetters = 25,
  SpareComments = 26,
  FlatSums = 32,
  SpareLimits = 33,
  SpareRoots = 34,
  SpareDerivatives = 35,
  PlaneGraphs = 36,
  PointGraphs = 37,
  PolarGraphs = 38,
  SpaceGraphs = 39,
  GraphParts = 40,
  AddedPlots = 41,
  Powers = 42,
  LimitsAndTables = 43,
  Differentiating = 44,
  FlatMatrices = 45,
  Integrating = 46,
  Vectors = 47,
  Computing = 48,
  Selecting = 49,
  Statements = 50,
  FlatComments = 51,
  SpareSelecting = 52,
};
int PopupCell(Sub popup);

struct SubPalette {
  PaletteGrid grid;  // for the popups of declared names, only the title
  int tip;
};
// Null when the code opens none.
const SubPalette* FindSubPalette(int code);
// As it opens now, with the names of the current notebook; empty when the code opens none.
PaletteGrid OpenSubPalette(int code);
// For a popup cell, the code of the item that it shows; any other code as it is.
int ResolvePaletteCode(int code);

// In points: at this size all the functions of a new notebook fit their popup.
inline constexpr int kDeclaredNameSize = 10;

// What the statement view asks of the rooms above it. Their owners fill the struct at start-up;
// with the defaults, commands do nothing and a graph, table or picture shows as one plain line.
#pragma once

#include <optional>
#include <string>

#include "boxes/picture.h"
#include "engine/terms/term.h"

class WinUfo;
class eExpr;
#include "portable/ui/cursor.h"

// How Insert Index numbers the elements of a matrix.
struct InsertIndexParams {
  int pattern = 0;  // row, column, row + column, row - column, column - row
  int depth = 0;    // how many matrices to go outward
  std::string offsetText = "1";
};

enum class ContextMenu { Compute, Edit };

// The layout, drawing and mouse of one kind of statement that another room owns. Boxes and points
// are relative to the statement, which is drawn into `gDrawPort` at `gTermRect`.
struct StatementHandlers {
  // Width, height and ascent of the whole statement; nothing stands for the plain line.
  std::optional<BoxRect> (*measure)(Term) = [](Term) { return std::optional<BoxRect>(); };
  bool (*draw)(Term) = [](Term) { return false; };  // false leaves it to the plain line
  // Whether the press was taken.
  bool (*press)(Term, BoxPoint) = [](Term, BoxPoint) { return false; };
  void (*describe)(Term, BoxPoint, PointDescription&) = [](Term, BoxPoint, PointDescription&) {};
};

struct ViewCalls {
  // The shell.
  int (*keystrokeEntry)(int keyCode) = [](int) { return 0; };  // of the key table
  void (*closeActiveDocument)() = [] {};
  void (*requestQuit)() = [] {};
  void (*showContextMenu)(ContextMenu) = [](ContextMenu) {};  // at the pointer
  void (*setImeCompositionPosition)(int x, int y) = [](int, int) {};

  // The Compute menu. `runComputeCommand` gets the derivation code.
  void (*runComputeCommand)(int code) = [](int) {};
  void (*applyModeKeyHook)(int code) = [](int) {};
  void (*endApplyMode)() = [] {};
  bool (*isApplyModeArmed)() = [] { return false; };
  void (*getInfo)() = [] {};
  void (*generateTable)() = [] {};
  bool (*runInsertIndexDialog)(InsertIndexParams&) = [](InsertIndexParams&) { return false; };

  // Other programs.
  void (*copySelectionAsPicture)() = [] {};
  void (*copySelectionAsExpressionCode)() = [] {};

  // Graphs, tables and pictures.
  StatementHandlers graphs;
  StatementHandlers tags;
  StatementHandlers tables;
  StatementHandlers pictures;
  PicturePtr (*copyPictureOfStatement)(Term) = [](Term) { return PicturePtr(); };
  // On a transparent white ground.
  WinUfo* (*newPictureOfExpr)(eExpr&) = [](eExpr&) -> WinUfo* { return nullptr; };
  void (*graphSelectedExpressions)(int mode, int plotCode) = [](int, int) {};
  void (*startAnimating)() = [] {};
  void (*stopAnimating)() = [] {};
  void (*updateGraph)(Term graph, bool now) = [](Term, bool) {};
  void (*refreshAllGraphs)() = [] {};
};

inline ViewCalls gViewCalls;

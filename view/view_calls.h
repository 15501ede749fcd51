// What the statement view asks of the rooms above it. Their owners fill the struct at start-up;
// with the defaults, commands do nothing and a graph or table shows as one plain line.
#pragma once

#include <optional>
#include <string>

#include "engine/terms/term.h"
#include "portable/runtime/upcall.h"
#include "portable/ui/cursor.h"
#include "view/graph_types.h"

class FileView;
class WinUfo;
class eExpr;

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
  Upcall<std::optional<BoxRect>(Term)> measure;
  Upcall<bool(Term)> draw;  // false leaves it to the plain line
  // Whether the press was taken.
  Upcall<bool(Term, BoxPoint)> press;
  Upcall<void(Term, BoxPoint, PointDescription&)> describe;
};

struct ViewCalls {
  // The shell.
  Upcall<int(int keyCode)> keystrokeEntry;  // of the key table
  Upcall<void()> closeActiveDocument;
  Upcall<void()> requestQuit;
  Upcall<void(ContextMenu)> showContextMenu;  // at the pointer
  Upcall<void(int x, int y)> setImeCompositionPosition;
  Upcall<bool(int keyCode)> feedTestModeKey;  // whether it took the key

  // The Compute menu. `runComputeCommand` gets the derivation code.
  Upcall<void(int code)> runComputeCommand;
  Upcall<bool(int code)> applyModeKeyHook;  // whether it has run the code
  Upcall<void(FileView&, BoxPoint)> beginTermDrag;
  Upcall<void()> getInfo;
  Upcall<void()> generateTable;
  Upcall<bool(InsertIndexParams&)> runInsertIndexDialog;

  // Other programs. The first answers whether the clipboard took anything.
  Upcall<bool(bool cut)> copyCommentSelection;
  Upcall<void()> copySelectionAsPicture;
  Upcall<void()> copySelectionAsExpressionCode;

  // Graphs, tables and pictures.
  StatementHandlers graphs;
  StatementHandlers tags;
  StatementHandlers tables;
  // On a transparent white ground.
  Upcall<WinUfo*(eExpr&)> newPictureOfExpr;
  Upcall<void(GraphMode, GraphType)> graphSelectedExpressions;
  Upcall<void()> startAnimating;
  Upcall<void()> stopAnimating;
  Upcall<void(Term graph)> runAnimation;
  Upcall<bool(BoxPoint)> stopAnimationForClick;  // whether that used the click up
  Upcall<void()> refreshAllGraphs;
};

inline ViewCalls gViewCalls;

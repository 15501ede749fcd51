// What the statement view asks of the rooms above it. Their owners fill the struct at start-up;
// with the defaults, a graph or table shows as one plain line.
#pragma once

#include <optional>

#include "engine/terms/term.h"
#include "portable/runtime/upcall.h"
#include "portable/ui/cursor.h"

class FileView;
class WinUfo;
class eExpr;

enum class ContextMenu { Compute, Edit };

// The layout, drawing and mouse of one kind of statement that another room owns. Boxes and points
// are relative to the statement, which is drawn into `gDrawPort` at `gTermRect`.
struct StatementHandlers {
  // Width, height and ascent of the whole statement; nothing stands for the plain line.
  Upcall<std::optional<BoxRect>(Term)> measure;
  Upcall<bool(Term)> draw;  // false leaves it to the plain line
  // Whether the press was taken.
  Upcall<bool(Term, BoxPoint, bool isDoubleClick)> press;
  Upcall<void(Term, BoxPoint, PointDescription&)> describe;
};

struct ViewCalls {
  // The shell.
  Upcall<int(int keyCode)> keystrokeEntry;    // of the key table
  Upcall<void(ContextMenu)> showContextMenu;  // at the pointer
  Upcall<void(int x, int y)> setImeCompositionPosition;
  Upcall<bool(int keyCode)> feedTestModeKey;  // whether it took the key

  // Apply mode and dragging.
  Upcall<bool(int code)> applyModeKeyHook;  // whether it has run the code
  Upcall<void(FileView&, BoxPoint, bool isDoubleClick)> beginTermDrag;

  // Graphs, tables and pictures.
  StatementHandlers graphs;
  StatementHandlers tags;
  StatementHandlers tables;
  // On a transparent white ground.
  Upcall<WinUfo*(eExpr&)> newPictureOfExpr;
  Upcall<void(Term graph)> runAnimation;
  Upcall<bool(BoxPoint)> stopAnimationForClick;  // whether that used the click up
};

inline ViewCalls gViewCalls;

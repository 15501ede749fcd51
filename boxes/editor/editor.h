// The comment editor. One comment at a time is edited in place; the editor needs neither notebook
// nor window. Without an open editor every operation here is harmless.
#pragma once

#include <span>
#include <vector>

#include "boxes/expr.h"
#include "boxes/stops.h"

class oGraphPort;
class oNativePort;

// Whoever opens the editor. It must outlive the visit.
struct ExprHost {
  virtual ~ExprHost() = default;
  virtual void changed() = 0;             // the comment needs layout and drawing
  virtual void marksChanged() = 0;        // only carets and ranges moved
  virtual void setWidth(int points) = 0;  // the ruler's grip was dragged
};

struct ExprEditor {
  eMatrix* document = nullptr;
  ExprHost* host = nullptr;
  PortColor background = kNoBackground;
  bool noBackground = true;
};

extern ExprEditor* gExprEditor;
// One caret, one range or one chain of paragraphs, then an entry without box. Null without editor.
extern const ExprRange* gExprSelectionList;
// The style of what is typed next.
extern ExprStyle gTypingStyle;

// The text becomes a document and stays the caller's, who ends the editor before freeing it.
ExprEditor* BeginExprEdit(ExprPtr& text, ExprHost& host);
void EndExprEdit();

// A range whose row is named by the child numbers that lead to it, so that it outlives the visit.
struct ExprRangePath {
  std::vector<int> path;
  ExprRange range;
};
std::vector<ExprRangePath> ExprSelectionPaths();
// Leaves the selection alone when the text has no such rows any more.
void SelectExprPaths(const std::vector<ExprRangePath>& paths);

// Runs a character or command code (command_codes.h); false when the editor does not know it.
bool TypeKeyAtCarets(int code);
// What a person could type key by key, as one step; '\n' and '\t' begin a paragraph and a column.
void TypeCharactersAtCarets(std::span<const int> codes);
void TypeDoubleByteChar(int character);
// A copy takes the place of the selection.
void InsertExprAtCarets(const eExpr& expression);
// A row with copies of all selected ranges; null without an editor.
ExprPtr CopyExprSelection();
// Takes back the last step, or the last Undo; false when there is none.
bool UndoExprEdit();
bool CanRedoExprEdit();
void ForgetExprUndo();
// What is typed next is a step of its own.
void EndExprTyping();

// Between the two the host hears nothing, and all changes are one step. They nest.
void BeginSuppressedEdit();  // not called yet
void EndSuppressedEdit();    // not called yet

// Sets gTypingStyle to what the selection has in common. A style just chosen at the caret stays.
void CollectTypingStyle();
void SetExprBackground(const PortColor& colour);

// Points are in the document's coordinates.
void PutExprCaret(int x, int y);
void ExprMouseDown(int x, int y, bool isDouble, bool shift);
void ExprMouseDrag(int x, int y);
// Lays the selection and the caret over a document that has just been drawn at (x, y).
void DrawExprMarks(oNativePort& port, int x, int y, bool caretOn);

// In ruler mode a strip of this many points lies right above the edited document.
inline constexpr int kExprRulerPoints = 12;
// (x, y) is where the document is drawn: the strip ends at y.
void DrawExprRuler(oGraphPort& port, int x, int y);
// In the document's coordinates, so y is negative on the strip. `pressed` is true for the press
// and false for each move until the release. True when the ruler took it.
bool ExprRulerMouse(int x, int y, bool pressed);

// The mouse pointer: its shape, and what lies under it.
#pragma once

#include <cstdint>

#include "portable/runtime/box_rect.h"

class oWindow;

enum class CursorKind : int {
  Arrow = 0,
  IBeam = 1,
  PointingHand = 2,
  Cross = 3,
  Sizing = 4,
  GrabbingHand = 5,
  MovingHand = 6,
  Knife = 7,
  KnifePlus = 8,
};

// What a pane says about a point; it holds for the whole box.
struct PointDescription {
  CursorKind cursor = CursorKind::Arrow;
  int helpId = 0;
  BoxRect box;
};

class CursorState {
 public:
  // Ends a busy period too. A kind without a name is the arrow.
  void setKind(CursorKind kind);
  // While busy, it is the cursor to come back to.
  void setArrow();  // not called yet
  void beginBusy();
  void endBusy();
  bool isBusy() const { return busy_; }
  void reassert() const;

 private:
  CursorKind kind_ = CursorKind::Arrow;
  bool busy_ = false;
};
inline CursorState gCursorState;

void oBeginBusyCursor();
void oEndBusyCursor();

struct PointerInfo {
  oWindow* window = nullptr;
  BoxPoint point;  // local to the window
  PointDescription part;
  std::uint32_t enteredAt = 0;  // the tick count when the pointer came into the part
};
inline PointerInfo gPointerInfo;
void oResetPointerInfo();

// The pointer is at this client point of the window; null when it has left all windows.
void HandleMouseMove(oWindow* window, BoxPoint client);
// Asks again what lies under the resting pointer, as when a modifier or the content has changed.
void TrackPointerOverPane();

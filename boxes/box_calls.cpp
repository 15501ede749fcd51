#include "boxes/box_calls.h"

#include "boxes/editor.h"
#include "boxes/layout.h"
#include "portable/ui/ports/port.h"

void InitExprState() {
  BuildSizeLadder();
  gExprMeasurePort = &ScreenMeasurePort();
}

void FreeExprState() { EndExprEdit(); }

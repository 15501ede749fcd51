/*
 * Sets up sizes and the measuring port for expressions, and ends editing.
 */
#include "boxes/box_calls.h"

#include "boxes/editor/editor.h"
#include "boxes/layout/layout.h"
#include "portable/ui/ports/port.h"

void InitExprState() {
  BuildSizeLadder();
  gExprMeasurePort = &ScreenMeasurePort();
}

void FreeExprState() { EndExprEdit(); }

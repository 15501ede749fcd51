// What boxes need of the rooms above them, and the start and end of this room's state.
#pragma once

#include "boxes/picture.h"
#include "portable/runtime/error.h"
#include "portable/runtime/upcall.h"

struct FontRuleDialogRecord;

struct BoxCalls {
  Upcall<PicturePtr(oIStream& in)> readPictureRecords = [](oIStream&) -> PicturePtr {
    RaiseUnimplementedError();
  };
  // The resolution at which expressions are recorded into pictures.
  Upcall<int()> pictureDpi = [] { return 72; };
  // True for OK.
  Upcall<bool(FontRuleDialogRecord&)> runFontSizeStyleDialog;
  Upcall<void()> updateVisibleToolbars;
};

inline BoxCalls gBoxCalls;

// After the library has started.
void InitExprState();
void FreeExprState();

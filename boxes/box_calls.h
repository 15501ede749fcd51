// What boxes need of the rooms above them, and the start and end of this room's state.
#pragma once

#include "boxes/picture.h"

struct FontRuleDialogRecord;

struct BoxCalls {
  PicturePtr (*readPictureRecords)(oIStream& in) = ReadStoredPicture;
  // The resolution at which expressions are recorded into pictures.
  int (*pictureDpi)() = [] { return 72; };
  // True for OK.
  bool (*runFontSizeStyleDialog)(FontRuleDialogRecord&) = [](FontRuleDialogRecord&) {
    return false;
  };
  void (*updateVisibleToolbars)() = [] {};
  void (*newDefaultCatalog)() = [] {};
};

inline BoxCalls gBoxCalls;

// After the library has started.
void InitExprState();
void FreeExprState();

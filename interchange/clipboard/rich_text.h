// The older form of embedding, in which rich text carries its objects. WinUfo::writeRtf is here
// too.
#pragma once

#include "interchange/com/data_object.h"

// Names the part of a document that a link points to; null when one of the names is.
// Not called yet.
HGLOBAL NewOle1LinkBlock(const char* className, const char* document, const char* item);

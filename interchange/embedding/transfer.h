// The notebook of an embedded object, to and from bytes. Errors neither escape nor are shown: the
// container reports the failure.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "interchange/com/data_object.h"

class CQVObj;

// The notebook's text and a zero byte.
std::optional<std::string> WriteObjectToMemoryBuffer(const CQVObj& object);
// In place of all that the stream held. When the stream has no room, it keeps that.
HRESULT WriteObjectToOleStream(IStream& stream, const CQVObj& object);

// Shows the notebook in the object's window; after a failure the window is as it was.
bool ReadObjectFromMemoryBuffer(std::string_view bytes, CQVObj& object);
bool ReadObjectFromOleStream(IStream& stream, CQVObj& object);

// With the object's own notebook, scale and position.
HRESULT RenderObjectData(CLIPFORMAT format, STGMEDIUM* medium, const CQVObj& object);

// S_OK or S_FALSE. An object without a window is clean and cannot be made otherwise.
HRESULT IsDirty(const CQVObj& object);
HRESULT SetDirtyFlag(bool dirty, CQVObj& object);

// The program keeps no picture of a notebook, so containers must take one of the bitmaps.
inline std::optional<METAFILEPICT> GetObjectPicture(const CQVObj&) { return std::nullopt; }

// A notebook is always drawn on its paper.
inline HRESULT SetTransparency(bool) { return E_FAIL; }
inline HRESULT GetTransparency(bool&) { return E_FAIL; }

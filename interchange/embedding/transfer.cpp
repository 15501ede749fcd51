/*
 * Carries an object's notebook between its window and the bytes that a container stores. Writing
 * makes the text, ends it with a zero byte and passes it to a stream or a rendering; reading takes
 * the bytes up to that zero and installs the result in the view. Both run the notebook code
 * through RunsQuietly, which turns a raised error into a plain failure.
 */
#include "interchange/embedding/transfer.h"

#include "interchange/com/bytes.h"
#include "interchange/embedding/server_object.h"
#include "notebook/file_view.h"
#include "notebook/format/text_format.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"

namespace {

// Neither Esc nor a message box has a place in a call from the container.
template <class Work>
bool RunsQuietly(Work work) {
  // Polling returns to its former setting when this goes out of scope, after success and failure
  // alike.
  const ScopedSet pollingOff(gPollingOff, true);
  if (oCatchError(work) == Message::None) return true;
  ClearErrorDetail();
  return false;
}

}  // namespace

std::optional<std::string> WriteObjectToMemoryBuffer(const CQVObj& object) {
  const FileView* view = object.view();
  oOMemoryStream out;
  // An object whose window has closed has no view and gives nothing, and so does a notebook that
  // fails halfway; partial text is not passed on.
  if (!view || !RunsQuietly([&] { WriteNotebookText(out, view, *view->notebook, {}); }))
    return std::nullopt;
  return out.takeBuffer() + '\0';
}

HRESULT WriteObjectToOleStream(IStream& stream, const CQVObj& object) {
  const std::optional<std::string> bytes = WriteObjectToMemoryBuffer(object);
  return bytes ? ReplaceStreamContents(stream, *bytes) : E_FAIL;
}

bool ReadObjectFromMemoryBuffer(std::string_view bytes, CQVObj& object) {
  FileView* view = object.view();
  // Behind the zero byte may lie the tail of an older, longer notebook.
  return view &&
         RunsQuietly([&] { InstallNotebook(ReadNotebook(UpToTerminator(bytes)), {}, view); });
}

bool ReadObjectFromOleStream(IStream& stream, CQVObj& object) {
  const std::optional<std::string> bytes = ReadWholeStream(stream);
  return bytes && ReadObjectFromMemoryBuffer(*bytes, object);
}

HRESULT RenderObjectData(CLIPFORMAT format, STGMEDIUM* medium, const CQVObj& object) {
  const bool needsNotebook = format == cfEmbedSource || format == cfEmbeddedObject;
  // Other formats get an empty string, which still counts as a value. The test below therefore
  // fails only when a needed notebook could not be written.
  const std::optional<std::string> contents =
      needsNotebook ? WriteObjectToMemoryBuffer(object) : "";
  if (!contents) return E_FAIL;
  const platform::Rect& place = object.m_rcPos;
  return RenderObjectData(
      format, medium,
      ObjectRendering{*contents,
                      object.m_scale,
                      place.topLeft(),
                      {PixelsToHimetric(place.width()), PixelsToHimetric(place.height())}});
}

HRESULT IsDirty(const CQVObj& object) {
  return object.view() && object.view()->notebook->dirty ? S_OK : S_FALSE;
}

HRESULT SetDirtyFlag(bool dirty, CQVObj& object) {
  if (!object.view()) return E_FAIL;
  object.view()->notebook->setDirty(dirty);
  return S_OK;
}

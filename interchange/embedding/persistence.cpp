// The embedded notebook in the container's storage, or in a file that the container names.
#include "interchange/embedding/server_object.h"
#include "interchange/embedding/transfer.h"
#include "notebook/files/files.h"
#include "portable/runtime/error.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"

namespace {

using enum StorageState;

constexpr uint32_t kReadAndWrite = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;
constexpr uint32_t kWriteOnly = STGM_WRITE | STGM_SHARE_EXCLUSIVE;
// Compared with the length in bytes after conversion, which can exceed the number of letters.
constexpr size_t kLongestFileName = 1023;
constexpr char16_t kNoFileName[] = u"*.*";

// With STGM_CREATE the streams are made anew. After a failure `opened` is as it was.
HRESULT OpenStreams(IStorage& storage, uint32_t mode, OpenStorage& opened) {
  // Creating and opening take the same arguments, so one pointer to a method serves both streams.
  const auto open = mode & STGM_CREATE ? &IStorage::CreateStream : &IStorage::OpenStream;
  OpenStorage fresh{&storage};
  HRESULT result = (storage.*open)(kContentsStream, mode, fresh.contents);
  if (Succeeded(result)) result = (storage.*open)(kParamsStream, mode, fresh.params);
  if (Succeeded(result)) opened = std::move(fresh);
  return result;
}

// Both streams must be open. The scale is written only after the text has succeeded, and each
// replaces what its stream held.
HRESULT WriteStreams(const OpenStorage& target, const CQVObj& object) {
  const HRESULT result = WriteObjectToOleStream(*target.contents, object);
  return Failed(result) ? result : ReplaceStreamContents(*target.params, object.m_scale.bytes());
}

HRESULT WriteIntoNewStreams(IStorage& storage, uint32_t mode, const CQVObj& object,
                            OpenStorage& opened) {
  // Creating the streams empties those that are there, so there must be something to write.
  if (!object.view()) return E_FAIL;
  HRESULT result = OpenStreams(storage, mode | STGM_CREATE, opened);
  if (Succeeded(result)) result = WriteFmtUserTypeStg(storage, cfExpression, kFullUserType);
  return Failed(result) ? result : WriteStreams(opened, object);
}

// The storage may have been read-only when it was loaded, or shared with another reader.
HRESULT WriteIntoHeldStorage(CQVObj& object) {
  OpenStorage& held = object.m_held;
  if (!held.storage) return E_UNEXPECTED;
  // Testing one stream is enough, because OpenStreams() sets both or neither, and Load() keeps
  // neither after a fallback.
  const HRESULT result = held.contents ? S_OK : OpenStreams(*held.storage, kReadAndWrite, held);
  return Failed(result) ? result : WriteStreams(held, object);
}

// Holding the storage, being in the Normal state and being unchanged belong together: from here on
// Save() is allowed.
void TakeStorage(CQVObj& object, OpenStorage opened) {
  object.m_held = std::move(opened);
  object.m_nStorageState = Normal;
  SetDirtyFlag(false, object);
}

bool IsBetweenSaveAndCompletion(const CQVObj& object) {
  return object.m_nStorageState == NoScribble || object.m_nStorageState == HandsOff;
}

HRESULT WriteFile(const std::string& path, std::string_view bytes) {
  constexpr bool kBinary = true;
  // The code depends on how far the work got: if the constructor throws, access was denied; once
  // the file is open, any failure is E_FAIL. Closing is inside the guarded part because buffered
  // bytes may fail only then.
  HRESULT failure = STG_E_ACCESSDENIED;
  const Message error = oCatchError([&] {
    oOFileStream file(path, kBinary);
    failure = E_FAIL;
    file.writeRaw(bytes);
    file.close();
  });
  // The error goes to the container as a result code, so its detail must not linger for a later
  // message.
  ClearErrorDetail();
  return error == Message::None ? S_OK : failure;
}

}  // namespace

HRESULT CQVIPersistStorage::GetClassID(GUID& clsid) {
  clsid = kNotebookClass;
  return S_OK;
}

// Without the leading colons the name would be looked up in this class and find this method, not
// the function that takes the object.
HRESULT CQVIPersistStorage::IsDirty() { return ::IsDirty(m_obj); }

HRESULT CQVIPersistStorage::InitNew(IStorage* storage) {
  // An object gets its storage once, from InitNew() or Load(); a second call is refused.
  if (m_obj.m_nStorageState != Uninitialised) return E_UNEXPECTED;
  if (!storage) return E_POINTER;
  OpenStorage opened;
  HRESULT result = WriteClassStg(*storage, kNotebookClass);
  if (Succeeded(result)) result = WriteIntoNewStreams(*storage, kReadAndWrite, m_obj, opened);
  // The storage is taken only when everything is written. After a failure the state is still
  // Uninitialised, so the container may try again.
  if (Succeeded(result)) TakeStorage(m_obj, std::move(opened));
  return result;
}

HRESULT CQVIPersistStorage::Load(IStorage* storage) {
  if (m_obj.m_nStorageState != Uninitialised) return E_UNEXPECTED;
  if (!storage) return E_POINTER;
  bool fellBack = false;
  const OpenStorage opened{storage, OpenStreamAnyhow(*storage, kContentsStream, &fellBack),
                           OpenStreamAnyhow(*storage, kParamsStream, &fellBack)};
  if (!opened.contents || !opened.params || !ReadObjectFromOleStream(*opened.contents, m_obj))
    return STG_E_READFAULT;
  // Read after the text, so a notebook that cannot be read leaves the scale alone. An unreadable
  // stream counts as empty, which also leaves it alone.
  m_obj.m_scale.read(ReadWholeStream(*opened.params).value_or(""));
  // After a fallback the streams are dropped and only the storage is kept, so that
  // WriteIntoHeldStorage() opens them anew for writing.
  TakeStorage(m_obj, fellBack ? OpenStorage{storage} : opened);
  return S_OK;
}

HRESULT CQVIPersistStorage::Save(IStorage* storage, bool sameAsLoad) {
  if (m_obj.m_nStorageState != Normal) return E_UNEXPECTED;
  // A null storage is fine with sameAsLoad, since the held one is written and the argument is not
  // used.
  if (!storage && !sameAsLoad) return E_POINTER;
  OpenStorage other;
  const HRESULT result = sameAsLoad ? WriteIntoHeldStorage(m_obj)
                                    : WriteIntoNewStreams(*storage, kWriteOnly, m_obj, other);
  if (Failed(result)) return result;
  // Until SaveCompleted() is called another Save() is refused, because the container may be about
  // to move the object to a different storage.
  m_obj.m_nStorageState = NoScribble;
  SetDirtyFlag(false, m_obj);
  return S_OK;
}

HRESULT CQVIPersistStorage::SaveCompleted(IStorage* newStorage) {
  if (!IsBetweenSaveAndCompletion(m_obj)) return E_UNEXPECTED;
  // After HandsOffStorage() nothing is held, so a new storage is required. After a plain Save()
  // null means that the held one stays in use.
  if (!newStorage && m_obj.m_nStorageState == HandsOff) return E_UNEXPECTED;
  if (newStorage && newStorage != m_obj.m_held.storage.get()) {
    // If the new streams cannot be opened, both the held storage and the state stay unchanged, and
    // the call can be repeated.
    const HRESULT result = OpenStreams(*newStorage, kReadAndWrite, m_obj.m_held);
    if (Failed(result)) return result;
  }
  m_obj.m_nStorageState = Normal;
  return S_OK;
}

HRESULT CQVIPersistStorage::HandsOffStorage() {
  if (m_obj.m_nStorageState != Normal && m_obj.m_nStorageState != NoScribble) return E_UNEXPECTED;
  // The storage and both streams are released together, as a stream still held could keep the
  // container from replacing its file.
  m_obj.m_held = {};
  m_obj.m_nStorageState = HandsOff;
  return S_OK;
}

HRESULT CQVIPersistFile::GetClassID(GUID& clsid) {
  return m_obj.m_persistStorage.GetClassID(clsid);
}

HRESULT CQVIPersistFile::IsDirty() { return ::IsDirty(m_obj); }

// The file gets an ordinary window, and the program goes on as if the user had started it.
HRESULT CQVIPersistFile::Load(const char16_t* fileName, uint32_t) {
  if (!m_obj.view()) return E_FAIL;
  if (m_obj.m_nStorageState != Uninitialised) return E_UNEXPECTED;
  if (!fileName) return E_POINTER;
  const std::optional<std::string> path = MultiByteText(fileName);
  if (!path) return E_OUTOFMEMORY;
  if (path->size() > kLongestFileName) return E_FAIL;

  bool opened = false;
  // Errors are shown to the user here, and `opened` then stays false, so the container learns of
  // the failure too.
  oRunShowingErrors([&] { opened = OpenNotebookByName(*path); });
  if (!opened) return E_FAIL;
  m_fileName = path;
  // Set only after the file has opened; a failed load leaves the program in the service of the
  // container.
  gApplication.embedding = false;
  oMainFrame().show();
  return S_OK;
}

HRESULT CQVIPersistFile::Save(const char16_t* fileName, bool remember) {
  if (m_obj.m_nStorageState != Normal) return E_UNEXPECTED;
  const std::optional<std::string> path = fileName ? MultiByteText(fileName) : m_fileName;
  // The whole text is made in memory before the file is opened, so a notebook that cannot be
  // written out does not cost the file its old contents.
  const std::optional<std::string> bytes = WriteObjectToMemoryBuffer(m_obj);
  if (!path || !bytes) return E_FAIL;
  if (const HRESULT result = WriteFile(*path, *bytes); Failed(result)) return result;
  m_obj.m_nStorageState = NoScribble;
  // A copy under another name does not count as saving, so the notebook stays changed unless the
  // file is to be remembered or is the current one.
  if (remember || !fileName) SetDirtyFlag(false, m_obj);
  return S_OK;
}

HRESULT CQVIPersistFile::SaveCompleted(const char16_t* fileName) {
  if (!IsBetweenSaveAndCompletion(m_obj)) return E_UNEXPECTED;
  // Null means that the name has not changed. Otherwise the new name is stored here and not in
  // Save(), which cannot know whether the container will keep it.
  if (fileName && !(m_fileName = MultiByteText(fileName))) return E_OUTOFMEMORY;
  m_obj.m_nStorageState = Normal;
  return S_OK;
}

HRESULT CQVIPersistFile::GetCurFile(std::u16string& fileName) {
  fileName = m_fileName ? *WideText(*m_fileName) : kNoFileName;
  // S_FALSE is still a success: it tells the caller that the text is a pattern for a dialog and
  // not the name of a file.
  return m_fileName ? S_OK : S_FALSE;
}

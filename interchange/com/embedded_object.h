// What a container and an object in its document ask of each other, apart from editing in place.
#pragma once

#include <cstdint>
#include <string>

#include "interchange/com/advise.h"
#include "interchange/com/storage.h"
#include "platform/types.h"

// DoVerb takes all of these through one signed int. The negative ones mean the same for every
// object, while numbers from 0 up are verbs the object defines for itself, 0 being its default.
enum : int {
  OLEIVERB_PRIMARY = 0,
  OLEIVERB_SHOW = -1,
  OLEIVERB_OPEN = -2,
  OLEIVERB_HIDE = -3,
  OLEIVERB_UIACTIVATE = -4,
  OLEIVERB_INPLACEACTIVATE = -5,
  OLEIVERB_DISCARDUNDOSTATE = -6,
};
// The order gives the values, 0 to 2, so a new option can go only at the end.
enum : uint32_t { OLECLOSE_SAVEIFDIRTY, OLECLOSE_NOSAVE, OLECLOSE_PROMPTSAVE };
enum : uint32_t { OLEGETMONIKER_ONLYIFTHERE = 1 };
enum : uint32_t { OLEWHICHMK_OBJFULL = 3 };
// Separate bits, so that one call can name both kinds.
enum : uint32_t { EXTCONN_STRONG = 1, EXTCONN_WEAK = 2 };

// The container's side of one object.
class IOleClientSite : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x118);

  // An object that closes with unsaved changes calls this, and the container answers by calling
  // Save on the object's IPersistStorage.
  virtual HRESULT SaveObject() = 0;
  virtual HRESULT GetMoniker(uint32_t assign, uint32_t which, Counted<IMoniker>& name) = 0;
  virtual HRESULT ShowObject() = 0;
  virtual HRESULT OnShowWindow(bool shown) = 0;
};

// Extents count hundredths of a millimetre. OLE_S_USEREG sends the caller to the registry.
class IOleObject : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x112);

  // The container holds the object and the object holds its site, which makes a cycle. Setting a
  // null site breaks it.
  virtual HRESULT SetClientSite(IOleClientSite* site) = 0;
  virtual HRESULT GetClientSite(Counted<IOleClientSite>& site) = 0;
  virtual HRESULT SetHostNames(std::u16string_view program, std::u16string_view document) = 0;
  virtual HRESULT Close(uint32_t option) = 0;
  virtual HRESULT SetMoniker(uint32_t which, IMoniker* name) = 0;
  virtual HRESULT GetMoniker(uint32_t assign, uint32_t which, Counted<IMoniker>& name) = 0;
  // With `creation` the data makes up a new object; without it the data replaces what the object
  // holds, as in a paste.
  virtual HRESULT InitFromData(IDataObject* data, bool creation) = 0;
  virtual HRESULT GetClipboardData(Counted<IDataObject>& data) = 0;
  virtual HRESULT DoVerb(int verb) = 0;
  virtual HRESULT EnumVerbs() = 0;
  virtual HRESULT Update() = 0;
  // S_FALSE, for an object that is out of date, is a success code. Compare with S_OK, since
  // Succeeded lets both through.
  virtual HRESULT IsUpToDate() = 0;
  virtual HRESULT GetUserClassID(GUID& clsid) = 0;
  virtual HRESULT GetUserType(uint32_t form, std::u16string& name) = 0;
  // An inch is 2540 units, so an object of 2 by 1 inches has the extent 5080 by 2540.
  virtual HRESULT SetExtent(uint32_t aspect, platform::Size extent) = 0;
  virtual HRESULT GetExtent(uint32_t aspect, platform::Size& extent) = 0;
  // `connection` receives the number that Unadvise later needs to end this one connection.
  virtual HRESULT Advise(IAdviseSink* sink, uint32_t& connection) = 0;
  virtual HRESULT Unadvise(uint32_t connection) = 0;
  virtual HRESULT EnumAdvise(Counted<IEnumSTATDATA>& connections) = 0;
  virtual HRESULT GetMiscStatus(uint32_t aspect, uint32_t& status) = 0;
  virtual HRESULT SetColorScheme(std::span<const platform::Rgb> colours) = 0;
};

class IPersist : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x10C);

  virtual HRESULT GetClassID(GUID& clsid) = 0;
};

class IPersistStorage : public IPersist {
 public:
  static constexpr GUID kIid = StandardGuid(0x10A);

  virtual HRESULT IsDirty() = 0;  // S_OK or S_FALSE
  // An object gets its storage once, either here when it is new or through Load.
  virtual HRESULT InitNew(IStorage* storage) = 0;
  virtual HRESULT Load(IStorage* storage) = 0;
  // The object then leaves its storage alone until SaveCompleted.
  virtual HRESULT Save(IStorage* storage, bool sameAsLoad) = 0;
  // A null storage means that the object goes on with the one it has. After HandsOffStorage it has
  // none, so a storage must be given then.
  virtual HRESULT SaveCompleted(IStorage* newStorage) = 0;
  // The object lets go of its storage and of all streams open in it, so that the container can
  // rename or replace the file underneath.
  virtual HRESULT HandsOffStorage() = 0;
};

// A null name stands for the current one.
class IPersistFile : public IPersist {
 public:
  static constexpr GUID kIid = StandardGuid(0x10B);

  virtual HRESULT IsDirty() = 0;
  virtual HRESULT Load(const char16_t* fileName, uint32_t mode) = 0;
  // With `remember` the named file becomes the current one, as in Save As; without it the object
  // writes a copy and keeps its current file.
  virtual HRESULT Save(const char16_t* fileName, bool remember) = 0;
  virtual HRESULT SaveCompleted(const char16_t* fileName) = 0;
  virtual HRESULT GetCurFile(std::u16string& fileName) = 0;
};

// Both give the number of strong connections.
class IExternalConnection : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x019);

  virtual int AddConnection(uint32_t kind) = 0;
  // With `lastReleaseCloses` the object closes once its last strong connection is gone.
  virtual int ReleaseConnection(uint32_t kind, bool lastReleaseCloses) = 0;
};

// The interfaces of an embedded notebook. Each is a small part of the CQVObj, which keeps the count
// of references and all that they share.
#pragma once

#include <optional>
#include <string>

#include "interchange/com/embedded_object.h"
#include "interchange/com/in_place.h"

class CQVObj;

// Each interface is a separate subobject, yet COM needs them to behave as one object with one
// identity and one count. This base therefore sends the three IUnknown methods to the controller,
// and a derived class adds only the methods of its own Interface. They are final, so that no part
// can start a count of its own.
template <class Interface>
class ServerInterface : public Interface {
 public:
  // Both references are kept without being counted, so the object and the controller must outlive
  // this part.
  ServerInterface(CQVObj& object, IUnknown& controller) : m_obj(object), m_unkOuter(controller) {}
  ServerInterface(const ServerInterface&) = delete;

  // Asking any part for IUnknown must give the same pointer, which is how COM compares identities;
  // only the controller can answer that for all of them.
  HRESULT QueryInterface(const GUID& iid, void** answer) final {
    return m_unkOuter.QueryInterface(iid, answer);
  }
  // A reference taken on one part is counted by the controller, so it must be given back through
  // some part of the same object.
  int AddRef() final { return m_unkOuter.AddRef(); }
  int Release() final { return m_unkOuter.Release(); }

 protected:
  CQVObj& m_obj;

 private:
  IUnknown& m_unkOuter;
};

class CQVIOleObject final : public ServerInterface<IOleObject> {
 public:
  using ServerInterface::ServerInterface;

  HRESULT SetClientSite(IOleClientSite* site) override;
  HRESULT GetClientSite(Counted<IOleClientSite>& site) override;
  HRESULT SetHostNames(std::u16string_view program, std::u16string_view document) override;
  HRESULT Close(uint32_t option) override;
  HRESULT SetMoniker(uint32_t which, IMoniker* name) override;
  HRESULT GetMoniker(uint32_t assign, uint32_t which, Counted<IMoniker>& name) override;
  // S_FALSE is a success code: a caller has to compare with S_OK to learn that the data was not
  // taken.
  HRESULT InitFromData(IDataObject*, bool) override { return S_FALSE; }
  HRESULT GetClipboardData(Counted<IDataObject>& data) override;
  HRESULT DoVerb(int verb) override;
  // The container is sent to the registry for the list of verbs, so the numbers that DoVerb()
  // handles must agree with those registered there.
  HRESULT EnumVerbs() override { return OLE_S_USEREG; }
  HRESULT Update() override;
  HRESULT IsUpToDate() override { return S_OK; }
  HRESULT GetUserClassID(GUID& clsid) override;
  HRESULT GetUserType(uint32_t, std::u16string&) override { return OLE_S_USEREG; }
  HRESULT SetExtent(uint32_t aspect, platform::Size extent) override;
  HRESULT GetExtent(uint32_t aspect, platform::Size& extent) override;
  HRESULT Advise(IAdviseSink* sink, uint32_t& connection) override;
  HRESULT Unadvise(uint32_t connection) override;
  HRESULT EnumAdvise(Counted<IEnumSTATDATA>& connections) override;
  HRESULT GetMiscStatus(uint32_t aspect, uint32_t& status) override;
  // The colours are accepted and then ignored, so a container need not treat this as a failure.
  HRESULT SetColorScheme(std::span<const platform::Rgb>) override { return S_OK; }

  // Both names are set together by SetHostNames(). A name that cannot be converted becomes empty,
  // so an empty string does not prove that the container gave none.
  std::string m_containerApp;
  std::string m_containerObj;

 private:
  // These three carry out the verbs of DoVerb(). Show() falls back on OpenEdit() when the object
  // cannot be activated in place.
  HRESULT Show();
  HRESULT OpenEdit();
  HRESULT Hide();
};

class CQVIDataObject final : public ServerInterface<IDataObject> {
 public:
  using ServerInterface::ServerInterface;

  HRESULT GetData(const FORMATETC& request, STGMEDIUM& medium) override;
  // A medium supplied by the caller is refused; data leaves through GetData(), which makes the
  // medium itself.
  HRESULT GetDataHere(const FORMATETC&, STGMEDIUM&) override { return DV_E_FORMATETC; }
  HRESULT QueryGetData(const FORMATETC& request) override;
  HRESULT GetCanonicalFormatEtc(const FORMATETC* given, FORMATETC* canonical) override;
  HRESULT SetData(const FORMATETC*, const STGMEDIUM*, bool) override { return DV_E_FORMATETC; }
  HRESULT EnumFormatEtc(uint32_t direction, Counted<IEnumFORMATETC>& formats) override;
  HRESULT DAdvise(const FORMATETC& format, uint32_t flags, IAdviseSink* sink,
                  uint32_t& connection) override;
  HRESULT DUnadvise(uint32_t connection) override;
  HRESULT EnumDAdvise(Counted<IEnumSTATDATA>& connections) override;
};

// The calls must follow an order, kept in the object's m_nStorageState, which CQVIPersistFile
// reads and changes too: InitNew() or Load() once, then Save() and SaveCompleted() in turn. After
// HandsOffStorage() only SaveCompleted() with a storage leads back to saving.
class CQVIPersistStorage final : public ServerInterface<IPersistStorage> {
 public:
  using ServerInterface::ServerInterface;

  HRESULT GetClassID(GUID& clsid) override;
  HRESULT IsDirty() override;
  HRESULT InitNew(IStorage* storage) override;
  HRESULT Load(IStorage* storage) override;
  HRESULT Save(IStorage* storage, bool sameAsLoad) override;
  HRESULT SaveCompleted(IStorage* newStorage) override;
  HRESULT HandsOffStorage() override;
};

class CQVIPersistFile final : public ServerInterface<IPersistFile> {
 public:
  using ServerInterface::ServerInterface;

  HRESULT GetClassID(GUID& clsid) override;
  HRESULT IsDirty() override;
  HRESULT Load(const char16_t* fileName, uint32_t mode) override;
  HRESULT Save(const char16_t* fileName, bool remember) override;
  HRESULT SaveCompleted(const char16_t* fileName) override;
  HRESULT GetCurFile(std::u16string& fileName) override;

 private:
  // Has no value until Load() or SaveCompleted() sets it. Save() uses it when called without a
  // name but does not store a new one.
  std::optional<std::string> m_fileName;
};

class CQVIOleInPlaceActiveObject final : public ServerInterface<IOleInPlaceActiveObject> {
 public:
  using ServerInterface::ServerInterface;

  HRESULT GetWindow(platform::Window*& window) override;
  HRESULT ContextSensitiveHelp(bool) override { return E_NOTIMPL; }
  // S_FALSE says that the key was not used, so the caller goes on handling it.
  HRESULT TranslateAccelerator(const platform::KeyPress&) override { return S_FALSE; }
  HRESULT OnFrameWindowActivate(bool active) override;
  HRESULT OnDocWindowActivate(bool active) override;
  HRESULT ResizeBorder(const platform::Rect& border) override;
  HRESULT EnableModeless(bool) override { return S_OK; }
};

class CQVIOleInPlaceObject final : public ServerInterface<IOleInPlaceObject> {
 public:
  using ServerInterface::ServerInterface;

  HRESULT GetWindow(platform::Window*& window) override;
  HRESULT ContextSensitiveHelp(bool) override { return E_NOTIMPL; }
  HRESULT InPlaceDeactivate() override;
  HRESULT UIDeactivate() override;
  HRESULT SetObjectRects(const platform::Rect& position, const platform::Rect& clip) override;
  // No state for undoing is kept after deactivation, so there is nothing to go back to.
  HRESULT ReactivateAndUndo() override { return INPLACE_E_NOTUNDOABLE; }
};

class CQVIExternalConnection final : public ServerInterface<IExternalConnection> {
 public:
  using ServerInterface::ServerInterface;

  int AddConnection(uint32_t kind) override;
  int ReleaseConnection(uint32_t kind, bool lastReleaseCloses) override;

 private:
  int m_dwStrong = 0;
};

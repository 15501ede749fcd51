// The container's general handle on the object: its site, its verbs, its size and its end.
#include "interchange/com/tables.h"
#include "interchange/embedding/server_object.h"
#include "interchange/embedding/transfer.h"
#include "portable/runtime/resources.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/window.h"

namespace {

constexpr int kOpenVerb = 1;
constexpr int kSaveObjectQuestion = 932;

void ShowInMainFrame(oWindow& document) {
  oMainFrame().show();
  oMainFrame().raise();
  document.showWindow();
  document.updateNow();
}

}  // namespace

HRESULT CQVIOleObject::SetClientSite(IOleClientSite* site) {
  // A null site is accepted and detaches the object; the methods here test the site before they
  // call it.
  m_obj.m_pIClientSite = site;
  return S_OK;
}

HRESULT CQVIOleObject::GetClientSite(Counted<IOleClientSite>& site) {
  site = m_obj.m_pIClientSite;
  return S_OK;
}

HRESULT CQVIOleObject::SetHostNames(std::u16string_view program, std::u16string_view document) {
  m_containerApp = MultiByteText(program).value_or("");
  m_containerObj = MultiByteText(document).value_or("");
  return S_OK;
}

HRESULT CQVIOleObject::Close(uint32_t option) {
  // CQVIPersistFile::Load() turns embedding off when it hands the window to the user, and from
  // then on the container cannot close it.
  if (!gApplication.embedding || !m_obj.view()) return S_OK;
  // Saving and closing call out to the container, which may drop its last reference meanwhile.
  // This one keeps the object alive until the method returns.
  const Counted<CQVObj> alive = &m_obj;
  // The comparison with S_OK matters, since the answer for an unchanged object, S_FALSE, also
  // counts as success.
  const bool dirty = IsDirty(m_obj) == S_OK;
  bool save = dirty && option == OLECLOSE_SAVEIFDIRTY;

  if (dirty && option == OLECLOSE_PROMPTSAVE) {
    m_obj.GetDocWindow()->activateWindow();
    const SaveChanges answer = oAskSaveChanges(oLoadResString(kSaveObjectQuestion));
    if (answer == SaveChanges::Cancel) return OLE_E_PROMPTSAVECANCELLED;
    save = answer == SaveChanges::Yes;
  }

  if (save) {
    // A failed save returns before the window is closed, so the changes are still there to be
    // saved again.
    if (const HRESULT result = m_obj.SendOnSave(); Failed(result)) return result;
  } else if (option == OLECLOSE_PROMPTSAVE || !m_obj.m_fOpen) {
    // Else the window would ask the same again, or have itself saved without asking.
    SetDirtyFlag(false, m_obj);
  }
  m_obj.CloseWindow();
  return S_OK;
}

// The arguments are not used: the full name is asked of the site instead, and without one the old
// registration stays. The old entry is revoked before m_dwRegister is overwritten, as its number
// would otherwise be lost and the entry could not be removed.
HRESULT CQVIOleObject::SetMoniker(uint32_t, IMoniker*) {
  Counted<IMoniker> name;
  if (Failed(GetMoniker(OLEGETMONIKER_ONLYIFTHERE, OLEWHICHMK_OBJFULL, name)) || !name)
    return E_FAIL;
  m_obj.m_oleAdviseHolder.SendOnRename(*name);
  m_obj.RevokeRegistration();
  m_obj.m_dwRegister = GetRunningObjectTable().Register(m_obj, *name);
  return S_OK;
}

HRESULT CQVIOleObject::GetMoniker(uint32_t, uint32_t, Counted<IMoniker>& name) {
  // Cleared first, so that the caller finds null and not an old name when there is no site.
  name = nullptr;
  if (!m_obj.m_pIClientSite) return E_FAIL;
  return m_obj.m_pIClientSite->GetMoniker(OLEGETMONIKER_ONLYIFTHERE, OLEWHICHMK_OBJFULL, name);
}

HRESULT CQVIOleObject::GetClipboardData(Counted<IDataObject>& data) {
  data = nullptr;
  return E_NOTIMPL;
}

HRESULT CQVIOleObject::DoVerb(int verb) {
  switch (verb) {
    case OLEIVERB_PRIMARY:
    case OLEIVERB_SHOW: return Show();
    case kOpenVerb:
    case OLEIVERB_OPEN: return OpenEdit();
    case OLEIVERB_HIDE: return Hide();
    // An object open in its own window is not activated in place as well; the verb then fails
    // without trying.
    case OLEIVERB_UIACTIVATE: return !m_obj.m_fOpen && m_obj.DoInPlaceActivate() ? S_OK : E_FAIL;
    case OLEIVERB_DISCARDUNDOSTATE: return m_obj.m_fInPlaceActive ? S_OK : OLE_E_NOT_INPLACEACTIVE;
    // Negative verbs belong to OLE, and an unknown one is an error. Other unknown verbs succeed
    // without doing anything: -99 gives E_FAIL, 5 gives S_OK.
    default: return verb < 0 ? E_FAIL : S_OK;
  }
}

HRESULT CQVIOleObject::Show() {
  // Editing inside the container is tried first, and a window of its own is the fallback. Once
  // that window is open, it is only brought forward.
  if (!m_obj.m_fOpen) return m_obj.DoInPlaceActivate() ? S_OK : OpenEdit();
  ShowInMainFrame(*m_obj.GetDocWindow());
  return S_OK;
}

HRESULT CQVIOleObject::OpenEdit() {
  // The object must leave its place in the container before it gets a window of its own, as the
  // two states exclude each other.
  m_obj.m_inPlaceObject.InPlaceDeactivate();
  if (!m_obj.GetDocWindow()) return OLE_E_NOTRUNNING;
  // A counted copy, since the container may replace or drop its site during the calls that follow.
  const Counted<IOleClientSite> site = m_obj.m_pIClientSite;
  if (site) site->ShowObject();
  m_obj.m_fOpen = true;
  if (site) site->OnShowWindow(true);
  // The window is asked for again because the calls to the site may have closed it.
  if (oWindow* document = m_obj.GetDocWindow()) ShowInMainFrame(*document);
  return S_OK;
}

HRESULT CQVIOleObject::Hide() {
  // While active in place, the object takes back its tools and hides within the container. The
  // main frame is touched only in the other case, where the notebook has its own window.
  if (m_obj.m_fInPlaceActive) {
    m_obj.DeactivateUI();
    m_obj.DoInPlaceHide();
    return S_OK;
  }
  m_obj.m_fOpen = false;
  oMainFrame().hide();
  if (m_obj.m_pIClientSite) m_obj.m_pIClientSite->OnShowWindow(false);
  return S_OK;
}

HRESULT CQVIOleObject::Update() {
  m_obj.SendOnDataChange();
  return S_OK;
}

HRESULT CQVIOleObject::GetUserClassID(GUID& clsid) {
  return m_obj.m_persistStorage.GetClassID(clsid);
}

HRESULT CQVIOleObject::SetExtent(uint32_t aspect, platform::Size extent) {
  if (aspect != DVASPECT_CONTENT) return E_FAIL;
  // A negative extent becomes 0, for which the factor is 1. At 96 dots to the inch a width of 7938
  // gives 300 pixels; with content 200 wide the factor is then 1.5.
  const platform::Size size{std::max(0, HimetricToPixels(extent.width)),
                            std::max(0, HimetricToPixels(extent.height))};
  m_obj.m_scale = DisplayScale::between(m_obj.m_sizeContent, size);
  m_obj.m_rcPos = platform::Rect::at(m_obj.m_rcPos.topLeft(), size);
  // Only a visible view is zoomed now; otherwise the factor is just kept in m_scale, which is also
  // what gets saved.
  if (m_obj.m_fInPlaceVisible) m_obj.ZoomNotebook(m_obj.m_scale);
  if (m_obj.m_pHatch) m_obj.m_pHatch->setSize(size);
  m_obj.SendOnDataChange();
  return S_OK;
}

HRESULT CQVIOleObject::GetExtent(uint32_t aspect, platform::Size& extent) {
  if (aspect != DVASPECT_CONTENT) return E_FAIL;
  // This is the size of the notebook itself, without m_scale, so it can differ from what
  // SetExtent() was given.
  const platform::Size size = m_obj.GetContentExtent();
  extent = {PixelsToHimetric(size.width), PixelsToHimetric(size.height)};
  return S_OK;
}

HRESULT CQVIOleObject::Advise(IAdviseSink* sink, uint32_t& connection) {
  return m_obj.m_oleAdviseHolder.Advise(sink, connection);
}

HRESULT CQVIOleObject::Unadvise(uint32_t connection) {
  return m_obj.m_oleAdviseHolder.Unadvise(connection);
}

HRESULT CQVIOleObject::EnumAdvise(Counted<IEnumSTATDATA>& connections) {
  return m_obj.m_oleAdviseHolder.EnumAdvise(connections);
}

HRESULT CQVIOleObject::GetMiscStatus(uint32_t, uint32_t& status) {
  status = 0;
  return OLE_S_USEREG;
}

/*
 * Ties the object that a container holds to the window that shows its notebook, and takes the tie
 * apart from either end. If the last reference goes first, Release disconnects the object and
 * leaves the window without it; if the window goes first, OnWindowClosed clears the pointer and
 * the object lives on without a view. Saves and data changes pass from here to the container's
 * site and the sinks.
 */
#include "interchange/embedding/server_object.h"

#include <utility>

#include "interchange/com/tables.h"
#include "interchange/embedding/transfer.h"
#include "notebook/file_view.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/library_strings.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"

// The two pointers between object and window own nothing. Each side must clear the other's pointer
// when it goes.
CQVObj::CQVObj(oWindow& document, void (*destroyed)())
    : m_sizeContent(document.nativeWindow()->outerBox().size()),
      m_pHatch(std::make_unique<HatchWindow>()),
      m_pfnDestroyed(destroyed),
      m_hwndDoc(&document) {
  document.embeddedObject = this;
}

HRESULT CQVObj::QueryInterface(const GUID& iid, void** answer) {
  // The first match stops the chain, and AnswerWith fills the answer. IPersist needs the cast
  // because more than one part can stand for it; the storage part is chosen.
  const auto offer = [&]<class Interface>(Interface* part) {
    return SameGuid(iid, Interface::kIid) && Succeeded(AnswerWith(part, answer));
  };
  const bool found = offer(static_cast<IUnknown*>(this)) || offer(&m_oleObject) ||
                     offer(&m_dataObject) || offer(static_cast<IPersist*>(&m_persistStorage)) ||
                     offer(&m_persistStorage) || offer(&m_persistFile) || offer(&m_inPlaceObject) ||
                     offer(&m_activeObject) || offer(&m_externalConnection);
  return found ? S_OK : NoSuchInterface(answer);
}

int CQVObj::AddRef() {
  oTrace(oFormat("CQVObj::AddRef (m_cRef was %d)\n", m_cRef));
  return ++m_cRef;
}

int CQVObj::Release() {
  oTrace(oFormat("CQVObj::Release (m_cRef was %d)\n", m_cRef));
  if (m_cRef > 1) return --m_cRef;
  // The last reference stays counted, since the container is still called and may call back.
  Disconnect();
  // Called after Disconnect, so that if this ends the program, the window no longer points to the
  // object.
  m_pfnDestroyed();
  delete this;
  return 0;
}

void CQVObj::Disconnect() {
  RevokeRegistration();
  m_oleAdviseHolder.clear();
  m_dataAdviseHolder.clear();
  m_inPlaceObject.InPlaceDeactivate();
  if (m_hwndDoc) std::exchange(m_hwndDoc, nullptr)->embeddedObject = nullptr;
  m_pHatch.reset();
}

FileView* CQVObj::view() const {
  return m_hwndDoc ? dynamic_cast<FileView*>(m_hwndDoc->contentPane) : nullptr;
}

void CQVObj::CloseWindow() {
  if (!m_hwndDoc) return;
  // The question about changes is worded for the active window.
  if (IsDirty(*this) == S_OK) m_hwndDoc->activateWindow();
  m_hwndDoc->close();
}

// The local reference keeps the object whole until the end, even if revoking or a call to the
// container drops the others. The hatch window is unlinked first, then deactivation runs while it
// still exists.
void CQVObj::OnWindowClosed() {
  const Counted<CQVObj> alive = this;
  m_hwndDoc = nullptr;
  m_pHatch->setChild(nullptr);
  m_pHatch->setNotifyWindow(nullptr);
  m_inPlaceObject.InPlaceDeactivate();
  m_pHatch.reset();
  RevokeRegistration();
  if (gApplication.embedding && gDocumentWindowCount == 0) oMainFrame().hide();
  if (std::exchange(m_fOpen, false) && m_pIClientSite) m_pIClientSite->OnShowWindow(false);
}

std::string CQVObj::ContainerName() const {
  if (!m_fOpen) return {};
  const std::string& name = m_oleObject.m_containerObj;
  return name.empty() ? oLoadResString(LibraryString::UnknownContainer) : name;
}

void CQVObj::SendOnDataChange() {
  // The sinks would take an empty medium in place of the last picture.
  if (!view()) return;
  const Counted<CQVObj> alive = this;
  m_dataAdviseHolder.SendOnDataChange(m_dataObject);
  if (m_dwRegister)
    GetRunningObjectTable().NoteChangeTime(m_dwRegister, std::chrono::system_clock::now());
}

// Fails without a site. The sinks hear of a save only after the container has made it.
HRESULT CQVObj::SendOnSave() {
  const HRESULT result = m_pIClientSite ? m_pIClientSite->SaveObject() : E_FAIL;
  if (Failed(result)) return result;
  m_oleAdviseHolder.SendOnSave();
  SendOnDataChange();
  return S_OK;
}

void CQVObj::RevokeRegistration() {
  // The number is set to zero before the table is called, so a call that comes back here finds
  // nothing to revoke.
  if (m_dwRegister) GetRunningObjectTable().Revoke(std::exchange(m_dwRegister, 0));
}

int CQVIExternalConnection::AddConnection(uint32_t kind) {
  return kind & EXTCONN_STRONG ? ++m_dwStrong : 0;
}

// Weak connections are not counted and give 0. With two strong ones, the first release gives 1 and
// the second gives 0, closing the object if asked. The result is kept in a local, so it needs no
// member after Close.
int CQVIExternalConnection::ReleaseConnection(uint32_t kind, bool lastReleaseCloses) {
  if (!(kind & EXTCONN_STRONG) || m_dwStrong == 0) return 0;
  const int left = --m_dwStrong;
  if (left == 0 && lastReleaseCloses) m_obj.m_oleObject.Close(OLECLOSE_SAVEIFDIRTY);
  return left;
}

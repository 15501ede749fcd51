// A notebook in a container's document: the object that the container holds, bound to the window
// that shows the notebook. Either of the two may outlive the other.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "interchange/embedding/hatch_window.h"
#include "interchange/embedding/interfaces.h"
#include "interchange/embedding/object_storage.h"

class FileView;
class oWindow;

enum class StorageState {
  Uninitialised,
  Normal,
  NoScribble,  // between Save and SaveCompleted
  HandsOff,    // nothing is held
};

// A storage and its two streams, which are missing when they could not be had for writing.
struct OpenStorage {
  Counted<IStorage> storage;
  Counted<IStream> contents;
  Counted<IStream> params;
};

class CQVObj final : public IUnknown {
 public:
  CQVObj(oWindow& document, void (*destroyed)());

  HRESULT QueryInterface(const GUID& iid, void** answer) override;
  int AddRef() override;
  int Release() override;

  // Both are null once the window has been closed.
  oWindow* GetDocWindow() const { return m_hwndDoc; }
  FileView* view() const;
  // Asks the window, which may ask the user.
  void CloseWindow();
  void OnWindowClosed();
  // For the question whether to update it; empty unless the object is open in the program's frame.
  std::string ContainerName() const;

  void SendOnDataChange();
  // Has the container save the object, and tells the sinks when it has.
  HRESULT SendOnSave();
  void RevokeRegistration();

  // Measures anew, in pixels, with a margin on every side.
  platform::Size GetContentExtent();
  // Black and white, of the size last measured.
  std::optional<platform::Bitmap> CreateABitmap() const;
  HRESULT RenderBitmap(STGMEDIUM& medium) const;
  HRESULT RenderDIB(STGMEDIUM& medium) const;
  HRESULT RenderMetafilePict(STGMEDIUM& medium) const;
  HRESULT RenderExpressionFormat(STGMEDIUM& medium) const;

  // Each does those of its steps that are still to be done.
  bool DoInPlaceActivate();
  void DeactivateUI();
  void DoInPlaceHide();
  // Fills its place in the container, which leaves the layout as it is.
  void ZoomNotebook(const DisplayScale& scale);
  void AddFrameLevelUI();
  HRESULT RequestToolbarSpace();
  // Asks the container for a place that fits; false when there was no need.
  bool OnContentResized();

  CQVIOleObject m_oleObject{*this, *this};
  CQVIDataObject m_dataObject{*this, *this};
  CQVIPersistStorage m_persistStorage{*this, *this};
  CQVIPersistFile m_persistFile{*this, *this};
  CQVIOleInPlaceActiveObject m_activeObject{*this, *this};
  CQVIOleInPlaceObject m_inPlaceObject{*this, *this};
  CQVIExternalConnection m_externalConnection{*this, *this};

  Counted<IOleClientSite> m_pIClientSite;
  OleAdviseHolder m_oleAdviseHolder;
  DataAdviseHolder m_dataAdviseHolder;
  uint32_t m_dwRegister = 0;  // in the table of running objects

  StorageState m_nStorageState = StorageState::Uninitialised;
  OpenStorage m_held;

  DisplayScale m_scale;
  platform::Size m_sizeContent;
  platform::Rect m_rcPos{0, 0, 100, 100};

  bool m_fOpen = false;  // for editing in the program's own frame
  bool m_fInPlaceActive = false;
  bool m_fInPlaceVisible = false;
  bool m_fUIActive = false;
  Counted<IOleInPlaceSite> m_pIInPlaceSite;  // while active
  Counted<IOleInPlaceFrame> m_pIFrame;       // these two while visible
  Counted<IOleInPlaceUIWindow> m_pIUIWindow;
  std::unique_ptr<HatchWindow> m_pHatch;  // goes with the document window

 private:
  void Disconnect();
  bool EnterSite();
  bool ShowInContainer();
  void TakeTools();
  void AssembleMenus();
  void RemoveMenus();

  // The size changes in the middle of a command, when the notebook is not fit to be rendered.
  platform::Receiver m_laterDataChange{[this](const platform::Event&) { SendOnDataChange(); }};
  int m_cRef = 0;
  void (*const m_pfnDestroyed)();
  oWindow* m_hwndDoc;
  std::shared_ptr<platform::Menu> m_hmenuShared;
  OleMenuDescriptor m_oleMenu;
  std::vector<int> m_menuPositions;  // of the program's popups in the shared bar, rising
};

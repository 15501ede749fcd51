/*
 * Lets containers create notebooks through a class factory, and ends the program once they no
 * longer need it. Each object made is bound to a new template window and counted in
 * gServerObjectCount, and it reports its own end through ServerObjectDestroyed. Locks are counted
 * apart; both counts must be zero before the program may go. InstallEmbedding fills the calls
 * through which window code reaches the object.
 */
#include "interchange/embedding/server.h"

#include "boxes/command_codes.h"
#include "interchange/com/tables.h"
#include "interchange/embedding/server_object.h"
#include "notebook/file_view.h"
#include "notebook/files/files.h"
#include "portable/runtime/error.h"
#include "portable/ui/application.h"
#include "portable/ui/window.h"
#include "view/command_actions.h"

namespace {

oWindow* OpenTemplateWindow() {
  oWindow* window = nullptr;
  // The window stays null when the template cannot be opened, and CreateInstance then makes no
  // object.
  oRunShowingErrors([&] { window = NewNotebookFromTemplate()->views.front()->window(); });
  return window;
}

class CQVIClassFactory final : public CountedObject<IClassFactory> {
 public:
  HRESULT CreateInstance(IUnknown* outer, const GUID& iid, void** answer) override {
    *answer = nullptr;
    oWindow* window = OpenTemplateWindow();
    if (outer) return CLASS_E_NOAGGREGATION;

    // Unless the caller gets a reference, the object goes with this one.
    Counted<CQVObj> object;
    if (window) oCatchError([&] { object = new CQVObj(*window, ServerObjectDestroyed); });
    // Counted before the query, because a refused interface drops the only reference and the
    // object's end lowers the count again. Without an object, the direct call below does the
    // lowering.
    ++gServerObjectCount;
    if (object) return object->QueryInterface(iid, answer);
    ServerObjectDestroyed();
    return E_OUTOFMEMORY;
  }

  HRESULT LockServer(bool lock) override {
    // An unlock without a lock leaves the count at zero.
    if (lock)
      ++gServerLockCount;
    else if (gServerLockCount > 0 && --gServerLockCount == 0 && gServerObjectCount == 0)
      platform::Post({platform::EventKind::Close, &oMainFrame()});
    return S_OK;
  }
};

}  // namespace

void InstallEmbedding() {
  ShellCalls& calls = gShellCalls;
  // These calls follow embeddedObject without a test, so the window passed must have one.
  calls.embeddedIsActive = [](const oWindow& w) { return w.embeddedObject->m_fInPlaceActive; };
  calls.embeddedIsShown = [](const oWindow& w) { return w.embeddedObject->m_fOpen; };
  calls.embeddedResized = [](oWindow& w) { return w.embeddedObject->OnContentResized(); };
  calls.containerName = [](const oWindow& w) { return w.embeddedObject->ContainerName(); };
  calls.updateContainer = [](const oWindow& w) {
    return Succeeded(w.embeddedObject->SendOnSave());
  };
  calls.embeddedWindowClosed = [](CQVObj& object) { object.OnWindowClosed(); };
}

uint32_t RegisterNotebookClass() {
  return CoRegisterClassObject(kNotebookClass, new CQVIClassFactory);
}

bool IsServingContainers() {
  return gApplication.embedding && (gServerObjectCount > 0 || gServerLockCount > 0);
}

void CloseEmbeddedWindows() {
  // Closing may change the pane list, so the loop runs over a copy and looks up each window again
  // before touching it.
  for (oWindow* window : std::vector(gPaneList.objects()))
    if (gPaneList.find(window) && window->embeddedObject) window->embeddedObject->CloseWindow();
}

void ServerObjectDestroyed() {
  --gServerObjectCount;
  if (gApplication.embedding && !IsServingContainers()) RunRegisteredCommand(Command::Exit);
}

// The pane that owns a window of the platform, and the list of all such windows.
#pragma once

#include <memory>

#include "portable/runtime/memory.h"
#include "portable/ui/pane.h"

namespace platform {
struct Event;
}
class CQVObj;

class oWindow : public oPane {
 public:
  oWindow(std::string_view title, const BoxRect* clientBox, int windowFlags);
  ~oWindow() override;

  platform::Window* nativeWindow() const override { return native_.get(); }
  bool isDocument() const { return (flags & WindowFlags::kDocument) != 0; }
  bool isFloating() const { return (flags & WindowFlags::kFloating) != 0; }
  bool wantsTicks() const { return ticks || (contentPane && contentPane->ticks); }

  void showWindow() override;
  void activateWindow() override;
  BoxRect windowBox() const override;
  void setTitle(std::string_view title) override;
  std::string getTitle() const override;
  void invalidateBox(const BoxRect* area = nullptr) override;
  bool needsRedraw(const BoxRect* area = nullptr) const override;
  bool close() override;
  // Closes without asking.
  void destroy();

  bool deadKey(int accent, bool pending) override;
  bool keyChar(int code) override;
  bool doubleByteChar(int character) override;
  void becomeActive() override;
  void resignActive() override;
  void periodicUpdate() override;
  bool idleStep() override;
  // For idle time: periodicUpdate, at most once a caret blink.
  void throttledPeriodicUpdate();

  // Paints what is invalid without waiting for the queue.
  void updateNow();
  // Makes the panes follow the native window's size.
  void fitToClient();
  // Where an input method shows what is being composed, in the window's coordinates.
  void setCaretPlace(const BoxRect& caret);

  oPane* contentPane = nullptr;
  const int flags;
  bool shown = false;
  bool hiddenForNow = false;  // a floating window that will be shown again
  CQVObj* embeddedObject = nullptr;

 private:
  std::unique_ptr<platform::Window> native_;
};

inline oObjectList<oWindow> gPaneList;  // in the order of their making
inline int gDocumentWindowCount = 0;
inline oWindow* gActiveWindow = nullptr;  // gets the keys and the commands
inline oWindow* gLastActivatedWindow = nullptr;
inline oWindow* gFloatingWindow = nullptr;  // the one shown or activated last

// The parent of all windows.
oPane& oRootPane();

oWindow* oWindowFromHandle(const platform::Window* native);
oWindow* oFirstDocumentWindow();
oWindow* oFirstFloatingWindow();
bool oAnyDocumentWindowVisible();
// Asks each; one that refuses is destroyed all the same.
void oCloseAllWindows();  // not called yet
// Whether every document agrees to close; none is closed.
bool oCanCloseDocuments();
// The document that the frame has in front; null for none.
oWindow* oFrontDocument();
// Each question before closing brings its document to the front. Unless it has been closed, this
// one comes back.
void oBringBackToFront(oWindow* document);

// Hidden with the program or its last open document, they come back with the next activation.
void oShowFloatingWindows(bool visible);
// Shows or hides every window that has one of these WindowFlags or, if not `having`, none of them.
void oShowPanesWithFlags(int flags, bool having, bool visible);  // not called yet
void oHideFloatingWindow(oWindow* window);
void oShowFloatingWindow(oWindow* window);

// Makes the document the current window, unless a dialog is up.
void oOnDocumentActivate(oWindow& window);
// The same for the document that the frame has in front, if any.
void oActivateFrontDocument();
void OnActivateApp(bool active);

BoxRect oScreenBox();
// Moves `preferred` into the part of the area that the obstacle leaves free. `limits` holds the
// least size in left and top, the greatest in right and bottom.
BoxRect FitBoxBesideObstacle(const BoxRect& area, const BoxRect* obstacle, const BoxRect* preferred,
                             const BoxRect& limits);

// Turns an event of the platform into calls of the window's panes.
void PaneWndProc(oWindow& window, const platform::Event& event);
// Draws it between taking its highlight away and putting it back; an error only ends the painting.
void PaintPane(oWindow& window);

// Panes form a tree inside a window, whose events they receive in their own coordinates.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "portable/ui/cursor.h"
#include "portable/ui/widget.h"

class oWindow;

// The edges of a pane that move when its parent's bottom or right edge does.
struct PaneLayout {
  static constexpr int kTopFollows = 0x01;
  static constexpr int kLeftFollows = 0x02;
  static constexpr int kBottomFollows = 0x04;
  static constexpr int kRightFollows = 0x08;
  static constexpr int kStretch = kBottomFollows | kRightFollows;
};

struct WindowFlags {
  static constexpr int kDocument = 0x02;
  static constexpr int kResizable = 0x04;
  static constexpr int kFloating = 0x08;
  // With kFloating: where in the frame it is at home.
  static constexpr int kBand = 0x10;
  static constexpr int kStrip = 0x20;
  static constexpr int kDocumentView = kDocument | kResizable;
};

// Make a pane with new: once attached it belongs to its parent, and goes when its window closes.
class oPane : public oWidget {
 public:
  ~oPane() override;

  // `place` is in the parent's coordinates; its top left corner gets the local `contentOrigin`.
  void attach(oPane& newParent, const BoxRect& place, BoxPoint contentOrigin = {});
  // Makes a hidden window that this pane fills. Without a client box the library chooses one.
  void createWindow(std::string_view title, const BoxRect* clientBox,
                    int windowFlags = WindowFlags::kDocumentView);
  oWindow* window() const;
  platform::Window* nativeWindow() const override;

  // Requests that go up to the window.
  virtual void showWindow();
  virtual void activateWindow();
  virtual BoxRect windowBox()
      const;  // the client area with its scroll bars, as createWindow takes it
  virtual void setTitle(std::string_view title);
  virtual std::string getTitle() const;
  virtual void invalidateBox(const BoxRect* area = nullptr);  // null: the whole pane
  virtual bool needsRedraw(const BoxRect* area = nullptr) const;
  // When canClose agrees, the window and its panes, this one included, are deleted.
  virtual bool close();

  // Events that come down from it. Those for keys answer whether they used the key.
  virtual bool deadKey(int accent, bool pending);
  virtual bool keyChar(int code);
  virtual bool doubleByteChar(int character);
  virtual PointDescription describePoint(BoxPoint point);
  virtual void mouseDown(BoxPoint point, bool isDoubleClick);
  virtual void rightMouseDown(BoxPoint point);
  virtual bool canClose();
  virtual void resizeBy(BoxPoint delta);
  virtual void draw();
  // An overlay in exclusive-or, taken away before painting or scrolling and put back after.
  virtual void showHighlight(bool shown);
  virtual void showActive();
  virtual void showInactive();
  virtual void becomeActive() {}
  virtual void resignActive() {}
  virtual void periodicUpdate() {}           // once a caret blink, while the window is active
  virtual bool idleStep() { return false; }  // whether it did some work

  oPane* parent = nullptr;
  std::vector<oPane*> children;  // the first attached is the first asked
  BoxRect box;                   // in the parent's coordinates
  int layoutFlags = PaneLayout::kStretch;
  bool ticks = false;  // asks for idleStep at every tick; on a window or on its content pane

 protected:
  BoxRect toParent(const BoxRect* area) const;
  // Puts the origin of this pane and of all inside it where box and bounds say.
  void placeOrigin();

 private:
  oPane* childAt(BoxPoint point) const;
  BoxPoint fromParent(BoxPoint point) const;
};

// What a container and an object ask of each other while the object is edited in the container's
// window. Rectangles count that window's pixels.
#pragma once

#include <array>
#include <memory>
#include <string_view>

#include "interchange/com/unknown.h"
#include "platform/windows/window.h"

// The shared menu bar has six groups of popups, in turn the container's and the object's.
using OLEMENUGROUPWIDTHS = std::array<int, 6>;

struct OleMenuDescriptor {
  OLEMENUGROUPWIDTHS widths{};

  // For the container's procedure: hands a choice from one of the object's popups on to the
  // object's window. False when the choice is the container's own. Not called yet.
  bool forward(const platform::Event& command, platform::Window& objectWindow) const;
};

// How much of each edge of a container's window the object's tools take.
using BORDERWIDTHS = platform::Rect;

struct OLEINPLACEFRAMEINFO {
  bool fMDIApp = false;
  platform::Window* hwndFrame = nullptr;
};

class IOleWindow : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x114);

  virtual HRESULT GetWindow(platform::Window*& window) = 0;
  virtual HRESULT ContextSensitiveHelp(bool enter) = 0;
};

class IOleInPlaceObject : public IOleWindow {
 public:
  static constexpr GUID kIid = StandardGuid(0x113);

  virtual HRESULT InPlaceDeactivate() = 0;
  virtual HRESULT UIDeactivate() = 0;
  virtual HRESULT SetObjectRects(const platform::Rect& position, const platform::Rect& clip) = 0;
  virtual HRESULT ReactivateAndUndo() = 0;
};

class IOleInPlaceActiveObject : public IOleWindow {
 public:
  static constexpr GUID kIid = StandardGuid(0x117);

  virtual HRESULT TranslateAccelerator(const platform::KeyPress& press) = 0;
  virtual HRESULT OnFrameWindowActivate(bool active) = 0;
  virtual HRESULT OnDocWindowActivate(bool active) = 0;
  virtual HRESULT ResizeBorder(const platform::Rect& border) = 0;
  virtual HRESULT EnableModeless(bool enable) = 0;
};

// The container's document window.
class IOleInPlaceUIWindow : public IOleWindow {
 public:
  static constexpr GUID kIid = StandardGuid(0x115);

  virtual HRESULT RequestBorderSpace(const BORDERWIDTHS& widths) = 0;
  virtual HRESULT SetBorderSpace(const BORDERWIDTHS* widths) = 0;  // null: none is needed
  virtual HRESULT SetActiveObject(IOleInPlaceActiveObject* object, std::u16string_view name) = 0;
};

// The container's main window.
class IOleInPlaceFrame : public IOleInPlaceUIWindow {
 public:
  static constexpr GUID kIid = StandardGuid(0x116);

  virtual HRESULT InsertMenus(platform::Menu& shared, OLEMENUGROUPWIDTHS& widths) = 0;
  virtual HRESULT SetMenu(std::shared_ptr<platform::Menu> shared, const OleMenuDescriptor& groups,
                          platform::Window* objectWindow) = 0;
  virtual HRESULT RemoveMenus(platform::Menu& shared) = 0;
};

struct InPlaceContext {
  Counted<IOleInPlaceFrame> frame;
  Counted<IOleInPlaceUIWindow> document;  // null when the frame is also that
  platform::Rect position;
  platform::Rect clip;
  OLEINPLACEFRAMEINFO frameInfo;
};

class IOleInPlaceSite : public IOleWindow {
 public:
  static constexpr GUID kIid = StandardGuid(0x119);

  virtual HRESULT CanInPlaceActivate() = 0;
  virtual HRESULT OnInPlaceActivate() = 0;
  virtual HRESULT OnUIActivate() = 0;
  virtual HRESULT GetWindowContext(InPlaceContext& context) = 0;
  virtual HRESULT OnUIDeactivate(bool undoable) = 0;
  virtual HRESULT OnInPlaceDeactivate() = 0;
  virtual HRESULT OnPosRectChange(const platform::Rect& position) = 0;
};

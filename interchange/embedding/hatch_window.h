// The hatched border around a notebook that is being edited in a container's window.
#pragma once

#include <utility>

#include "platform/drawing/canvas.h"
#include "platform/windows/window.h"

class oWindow;

enum class HatchMode {
  Whole = 1,
  Inside,   // bands along the edges
  Outside,  // the same, but for their innermost pixel around the rectangle
};

// Only darkens what is there.
void DrawHatchBorder(platform::Rect rect, platform::Canvas& canvas, HatchMode mode, int width);

class HatchWindow {
 public:
  // A double click on the border comes to the notify window as a Command with this id and value.
  static constexpr int kControlId = 2000;
  static constexpr int kDoubleClicked = 1;
  static constexpr int kBorderWidth = 1;

  // Hidden, and in no container.
  HatchWindow();

  platform::Window& window() { return window_; }
  platform::Window* notifyWindow() const { return notify_; }
  // Gives the one before.
  platform::Window* setNotifyWindow(platform::Window* notify) {
    return std::exchange(notify_, notify);
  }
  // Takes the window in. The one before is only forgotten.
  void setChild(oWindow* child);

  // The child covers `position`, and the border lies around it as far as `clip` allows.
  void setRects(const platform::Rect& position, const platform::Rect& clip);
  void setSize(platform::Size inner);

 private:
  void HatchWndProc(const platform::Event& event);
  void place(const platform::Rect& outer, platform::Size inner);

  platform::Window window_;
  oWindow* child_ = nullptr;
  platform::Window* notify_ = nullptr;
};

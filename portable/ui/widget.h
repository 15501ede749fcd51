// A port that draws in a window and can follow the mouse there.
#pragma once

#include <functional>
#include <span>
#include <string_view>

#include "portable/ui/ports/native_port.h"

namespace platform {
class Window;
}

// Gets a point in the widget's own coordinates; may be empty.
using TrackCallback = std::function<void(BoxPoint)>;

class oWidget : public oNativePort {
 public:
  // Null while it is in no window.
  virtual platform::Window* nativeWindow() const = 0;
  platform::Canvas* canvas() override;

  // The port's whole area, with the screen's scale and black on white.
  void setBounds(const BoxRect& box);
  // Whether the window holds valid pixels for the whole box.
  bool isBoxVisible(int x, int y, platform::Size size) const override;

  // Follows a drag until the left button is up: onMove hears of each new place, and a scrolling
  // pane calls onScroll around each step. Esc ends it as well, back where it began: false then.
  virtual bool trackMouse(const TrackCallback& onMove, const TrackCallback& onScroll = {});
  BoxPoint mousePosition() const;
  BoxPoint toLocal(platform::Point client) const {
    return {client.x - origin.x, client.y - origin.y};
  }

  // Drawn twice, each leaves no trace.
  void beginXorLine(int lineWidth);
  void drawXorString(std::string_view text, FontId font, int x, int y);

  // Moves the pixels within the box; what is uncovered will be painted.
  void scrollBox(const BoxRect& box, int dx, int dy);

 protected:
  // The common part: after onMove, `sample` hears of the pointer in client coordinates, also while
  // it rests.
  bool followDrag(const TrackCallback& onMove,
                  const std::function<void(platform::Point client, bool moved)>& sample);
};

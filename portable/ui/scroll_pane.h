// A pane that fills a document window and shows a part of a larger content. Its bounds are the part
// that shows, in the content's coordinates.
#pragma once

#include <optional>

#include "portable/ui/pane.h"

// All in whole lines or columns.
struct pScrollBar {
  int position = 0;
  int page = 0;
  int maximum = 0;

  int lastPosition() const { return maximum > page ? maximum - page : 0; }
};

class oScrollPane : public oPane {
 public:
  static constexpr int kColumnWidth = 8;
  static constexpr int kLineHeight = 16;
  static constexpr int kNoContent = -1;

  // `position` is the point of the content to show at the top left; without one the view stays
  // where it is. The pane is repainted.
  void setContentSize(int newWidth, int newHeight, std::optional<BoxPoint> position = std::nullopt,
                      bool centre = false);
  BoxPoint scrollPosition() const { return {bounds.left, bounds.top}; }
  // By lines or columns, as far as the content reaches; the bar follows.
  void scrollBy(int count, bool vertical);
  // As little as brings the box into view.
  void scrollIntoView(const BoxRect& area);

  bool trackMouse(const TrackCallback& onMove, const TrackCallback& onScroll = {}) override;
  PointDescription describePoint(BoxPoint point) override;
  void resizeBy(BoxPoint delta) override;
  // drawContent for what shows of the content; the margins around it are erased.
  void draw() override;
  virtual void drawContent(const BoxRect& area);  // by default the children

  pScrollBar horizontalBar;
  pScrollBar verticalBar;
  int contentWidth = kNoContent;
  int contentHeight = kNoContent;
  bool centred = false;

 private:
  void layOut(BoxPoint position);
  void setScrollInfo(bool vertical);
  void moveView(BoxPoint corner);
  void scrollTowards(BoxPoint point, const TrackCallback& onScroll);

  bool sizing_ = false;
};

/*
 * Default behaviour of the nodes in a tree of panes. Requests such as invalidating or closing
 * climb from parent to parent, while mouse events, drawing and resizing descend to the children,
 * and areas and points are converted at each step. The conversion rests on two rectangles of equal
 * size: box, in the parent's coordinates, and bounds, in the pane's own. Whoever changes either
 * must call placeOrigin afterwards, as attach and resizeBy do.
 */
#include "portable/ui/pane.h"

#include "portable/ui/application.h"
#include "portable/ui/window.h"

// Each deleted child erases itself from this pane's list, which is what ends the loop. The host is
// looked up while parent is still set, so that it doesn't keep a pointer to a dead content pane.
oPane::~oPane() {
  while (!children.empty()) delete children.back();
  if (!parent) return;
  std::erase(parent->children, this);
  if (oWindow* host = window(); host && host->contentPane == this) host->contentPane = nullptr;
}

void oPane::attach(oPane& newParent, const BoxRect& place, BoxPoint contentOrigin) {
  parent = &newParent;
  parent->children.push_back(this);
  box = place;
  layoutFlags = PaneLayout::kStretch;
  setBounds(ToBoxRect(
      platform::Rect::at({contentOrigin.x, contentOrigin.y}, {place.width(), place.height()})));
  placeOrigin();
}

// Chooses the origin so that origin plus a local point gives the absolute point. With the parent's
// origin at x 100, box.left 20 and bounds.left 5 it becomes 115, and local 5 lands on 120.
// Children build on the result, so they come after.
void oPane::placeOrigin() {
  const BoxPoint base = parent ? parent->origin : BoxPoint{};
  origin = {base.x + box.left - bounds.left, base.y + box.top - bounds.top};
  for (oPane* child : children) child->placeOrigin();
}

void oPane::createWindow(std::string_view title, const BoxRect* clientBox, int windowFlags) {
  auto* host = new oWindow(title, clientBox, windowFlags);
  host->contentPane = this;
  attach(*host, host->bounds);
}

// Climbs to the pane just below the root pane. The answer is null while the pane hangs in no
// window, so callers have to check it.
oWindow* oPane::window() const {
  const oPane* top = this;
  while (top->parent && top->parent != &oRootPane()) top = top->parent;
  return dynamic_cast<oWindow*>(const_cast<oPane*>(top));
}

platform::Window* oPane::nativeWindow() const { return parent ? parent->nativeWindow() : nullptr; }

void oPane::showWindow() {
  if (parent) parent->showWindow();
}

void oPane::activateWindow() {
  if (parent) parent->activateWindow();
}

BoxRect oPane::windowBox() const { return parent ? parent->windowBox() : BoxRect{}; }

void oPane::setTitle(std::string_view title) {
  if (parent) parent->setTitle(title);
}

std::string oPane::getTitle() const { return parent ? parent->getTitle() : std::string(); }

BoxRect oPane::toParent(const BoxRect* area) const {
  BoxRect moved = area ? *area : bounds;
  OffsetBoxRect(moved, box.left - bounds.left, box.top - bounds.top);
  return moved;
}

// The inverse of toParent: with box.left 20 and bounds.left 5, the parent's x 30 is 15 here.
BoxPoint oPane::fromParent(BoxPoint point) const {
  return {point.x - box.left + bounds.left, point.y - box.top + bounds.top};
}

void oPane::invalidateBox(const BoxRect* area) {
  const BoxRect inParent = toParent(area);
  if (parent) parent->invalidateBox(&inParent);
}

bool oPane::needsRedraw(const BoxRect* area) const {
  const BoxRect inParent = toParent(area);
  // A pane without a parent has nobody to ask and counts as needing a redraw.
  return !parent || parent->needsRedraw(&inParent);
}

bool oPane::close() { return parent && parent->close(); }

bool oPane::deadKey(int, bool) { return false; }
bool oPane::keyChar(int) { return false; }
bool oPane::doubleByteChar(int) { return false; }

// Where boxes overlap, the child attached first wins.
oPane* oPane::childAt(BoxPoint point) const {
  for (oPane* child : children)
    if (BoxRectContainsPoint(child->box, point)) return child;
  return nullptr;
}

PointDescription oPane::describePoint(BoxPoint point) {
  oPane* child = childAt(point);
  if (!child) return {.box = bounds};
  PointDescription part = child->describePoint(child->fromParent(point));
  // The child answered in its own coordinates; every level on the way back converts the box once
  // more.
  part.box = child->toParent(&part.box);
  return part;
}

void oPane::mouseDown(BoxPoint point, bool isDoubleClick) {
  if (oPane* child = childAt(point)) child->mouseDown(child->fromParent(point), isDoubleClick);
}

void oPane::rightMouseDown(BoxPoint point) {
  if (oPane* child = childAt(point)) child->rightMouseDown(child->fromParent(point));
}

// Stops at the first child that refuses, so those after it are not asked. A pane without children
// agrees.
bool oPane::canClose() { return std::ranges::all_of(children, &oPane::canClose); }

// With kStretch, a box from x 10 to 110 reaches 140 after a delta of 30; with both horizontal
// flags it moves to 40 to 140.
void oPane::resizeBy(BoxPoint delta) {
  if (layoutFlags & PaneLayout::kTopFollows) box.top += delta.y;
  if (layoutFlags & PaneLayout::kBottomFollows) box.bottom += delta.y;
  if (layoutFlags & PaneLayout::kLeftFollows) box.left += delta.x;
  if (layoutFlags & PaneLayout::kRightFollows) box.right += delta.x;
  setArea(ToBoxRect(platform::Rect::at({bounds.left, bounds.top}, {box.width(), box.height()})));
  // Must come before the children are resized, as their origins are computed from this one.
  placeOrigin();
  for (oPane* child : children) child->resizeBy(delta);
  invalidateBox();
}

void oPane::draw() {
  for (oPane* child : children)
    if (needsRedraw(&child->box)) child->draw();
}

void oPane::showHighlight(bool shown) {
  // Outside a painting, what is invalid may change between hiding and showing.
  for (oPane* child : children)
    if (!gPainting || needsRedraw(&child->box)) child->showHighlight(shown);
}

void oPane::showActive() {
  for (oPane* child : children) child->showActive();
}

void oPane::showInactive() {
  for (oPane* child : children) child->showInactive();
}

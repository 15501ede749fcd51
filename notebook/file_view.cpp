#include "notebook/file_view.h"

#include <utility>

#include "notebook/files/files.h"
#include "platform/windows/window.h"
#include "portable/ui/menus.h"
#include "portable/ui/window.h"

namespace {

constexpr int kLeastWindowSide = 100;

// The client box, unless the window would be useless there.
std::optional<BoxRect> UsableBox(const WindowLayout& layout) {
  const auto [x, y] = layout.corner;
  const BoxRect box{x, y, x + layout.size.width, y + layout.size.height};
  BoxRect seen;
  if (!IntersectBoxRect(box, oScreenBox(), seen) || seen.width() < kLeastWindowSide ||
      seen.height() < kLeastWindowSide)
    return std::nullopt;
  return box;
}

}  // namespace

FileView::FileView(Notebook& shown, const WindowLayout& layout)
    : notebook(&shown), layout_(layout) {
  ticks = true;
  shown.addView(this);
}

FileView::~FileView() {
  if (listedName_) oRemoveMenuCommand(kNotebookListMenu, this);
  notebook->removeView(this);
}

void FileView::openWindow() {
  const std::optional<BoxRect> place = UsableBox(layout_);
  createWindow({}, place ? &*place : nullptr);
  updateTitle();
  showWindow();
  restoreScrolling();
}

void FileView::discard() {
  if (hasWindow())
    window()->destroy();
  else
    delete this;
}

void FileView::show(Notebook& other, const WindowLayout& layout) {
  other.addView(this);
  std::exchange(notebook, &other)->removeView(this);
  layout_ = layout;
  updateTitle();
  restoreScrolling();
}

WindowLayout FileView::windowLayout() const {
  if (!hasWindow()) return layout_;
  const BoxRect place = windowBox();
  return {{place.left, place.top},
          {place.width(), place.height()},
          {contentWidth, contentHeight},
          {scrollPosition().x, scrollPosition().y}};
}

void FileView::updateTitle() {
  if (!hasWindow()) return;
  setTitle(notebook->windowTitle());
  const std::string name = notebook->displayName();
  if (name == listedName_) return;
  if (listedName_) oRemoveMenuCommand(kNotebookListMenu, this);
  listedName_ = name;
  oAddMenuCommand(
      kNotebookListMenu, name, [this] { activateWindow(); }, this);
  oCheckMenuCommand(kNotebookListMenu, this, gCurrentFileView == this);
}

void FileView::fitContent() {
  if (!hasWindow()) return;
  const platform::Size size = contentExtent();
  if (size.width != contentWidth || size.height != contentHeight)
    setContentSize(size.width, size.height);
}

void FileView::restoreScrolling() {
  if (!hasWindow()) return;
  const platform::Size size = contentExtent();
  setContentSize(size.width, size.height, BoxPoint{layout_.scroll.x, layout_.scroll.y});
}

bool FileView::queryClose() {
  return notebook->views.size() > 1 || AgreeToCloseNotebook(*notebook);
}

bool FileView::idleStep() { return notebook->idle(); }

void FileView::becomeActive() {
  MakeNotebookCurrent(notebook, this);
  for (const Notebook* open : OpenNotebooks()) {
    for (const FileView* view : open->views)
      oCheckMenuCommand(kNotebookListMenu, view, view == this);
  }
  UpdateNotebookMenus();
}

bool MayEditNotebook() {
  const FileView* view = gCurrentFileView;
  return gCurrentNotebook &&
         !(view && view->hasWindow() && view->window()->nativeWindow()->minimised());
}

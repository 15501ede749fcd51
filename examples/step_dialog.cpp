#include "examples/step_dialog.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/terms/payload.h"
#include "notebook/file_view.h"
#include "platform/desktop/system.h"
#include "platform/windows/window.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/window.h"
#include "view/cells.h"
#include "view/highlight.h"

namespace {

using platform::Rect;

// One drawing lies under all other controls, and holds the pictures.
constexpr int kPage = 3;
constexpr int kGapAboveButtons = 3;

OwnedTerm gOwnedPaintTerm;

// Each dialog has a block of ids for its texts and views.
int FirstContentId(int dialog) {
  constexpr int kFirstDialog = 4097, kBlock = 256, kOffset = 101;
  return (dialog - kFirstDialog) * kBlock + kOffset;
}

DialogResource ResourceOf(const StepDialog& step) {
  DialogResource resource{
      .layout = {step.id, step.caption, step.size},
      .endCodes = {{kOkButton, kDialogAccepted}, {kCancelButton, kDialogCancelled}}};
  std::vector<platform::ControlTemplate>& controls = resource.layout.controls;
  controls.push_back({platform::ControlKind::Drawing, kPage, Rect::at({}, step.size)});
  for (int id = FirstContentId(step.id); const platform::ControlTemplate& content : step.contents)
    controls.emplace_back(content).id = id++;
  controls.insert(controls.end(), step.buttons.begin(), step.buttons.end());
  return resource;
}

// White like the notebook, down to the band of the buttons.
void PaintPage(const StepDialog& step, oDlgWidget& page) {
  const int band = DialogUnitsToPixels({0, step.buttons.front().box.top - kGapAboveButtons}).y;
  const ScopedSet paper(page.background, oSystemColor(SysColor::Window));
  page.eraseRect(page.bounds);
  page.fillRect({0, band, page.width, page.height}, oSystemColor(SysColor::ButtonFace));
  for (const StepPicture& picture : step.pictures)
    DrawBitmapResource(page, picture.id, picture.corner, picture.flags);
}

void PaintStepExpression(oDlgWidget& view) {
  DrawTermCenteredInPort(view);
  view.frameRect(view.bounds, 1, kPortBlack);
}

Rect OnScreen(const platform::Window& window, const Rect& box) {
  const platform::Point corner = window.toScreen({});
  return box.intersected(Rect::at({}, window.clientSize())).moved(corner.x, corner.y);
}

// What the dialogs talk about: the palette, and the statements that the active view shows.
std::vector<Rect> BoxesToKeepClear() {
  std::vector<Rect> boxes;
  for (const oWindow* window : gPaneList.objects())
    if (window->isFloating() && window->shown)
      boxes.push_back(OnScreen(*window->nativeWindow(), ToRect(window->bounds)));
  if (gCurrentFileView && gCurrentFileView->hasWindow())
    for (const Term statement : BodyStatements(gCurrentNotebook->root))
      if (const std::optional<BoxRect> box = PlacedBox(statement))
        boxes.push_back(
            OnScreen(*gCurrentFileView->nativeWindow(), gCurrentFileView->toDevice(*box)));
  std::erase_if(boxes, std::mem_fn(&Rect::empty));
  return boxes;
}

// Goes to the nearest of the places where it covers least.
void MakeWay(platform::Dialog& dialog) {
  // The desktop adds the title bar only when the dialog shows.
  constexpr int kTitleBar = 32, kMargin = 12, kStride = 16;
  const platform::Size size{dialog.outerBox().width(), dialog.outerBox().height() + kTitleBar};
  const platform::Point here = dialog.outerBox().topLeft();
  const auto cost = [&, boxes = BoxesToKeepClear()](platform::Point corner) {
    int covered = 0;
    for (const Rect& box : boxes)
      if (const Rect both = Rect::at(corner, size).grown(kMargin).intersected(box); !both.empty())
        covered += both.width() * both.height();
    return std::pair(covered, std::hypot(corner.x - here.x, corner.y - here.y));
  };
  const Rect screen = platform::WorkArea();
  std::vector<platform::Point> places{here};
  for (int y = screen.top; y + size.height <= screen.bottom; y += kStride)
    for (int x = screen.left; x + size.width <= screen.right; x += kStride)
      places.push_back({x, y});
  dialog.moveTo(std::ranges::min(places, {}, cost));
}

}  // namespace

int RunStepDialog(const StepDialog& step) {
  const DialogResource resource = ResourceOf(step);
  const auto init = [&] {
    for (const platform::ControlTemplate& control : resource.layout.controls) {
      if (control.id == kPage)
        NewDlgWidget(kPage, [&](oDlgWidget& page) { PaintPage(step, page); });
      else if (control.kind == platform::ControlKind::Drawing)
        NewDlgWidget(control.id, PaintStepExpression);
    }
    MakeWay(*gCurrentDialog);
  };
  return oRunModalDialog(resource, {.init = init});
}

void SetPaintTerm(OwnedTerm term) {
  gOwnedPaintTerm = std::move(term);
  gDialogTerm = gOwnedPaintTerm;
}

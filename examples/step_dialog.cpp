#include "examples/step_dialog.h"

#include <algorithm>

#include "engine/terms/payload.h"
#include "notebook/file_view.h"
#include "platform/system.h"
#include "platform/window.h"
#include "portable/ui/dialogs/dialog_widgets.h"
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
  page.fillRect(page.bounds, oSystemColor(SysColor::Window));
  page.fillRect({0, band, page.width, page.height}, oSystemColor(SysColor::ButtonFace));
  for (const StepPicture& picture : step.pictures)
    DrawBitmapResource(page, picture.id, picture.corner, picture.flags);
}

void PaintStepExpression(oDlgWidget& view) {
  DrawTermCenteredInPort(view);
  view.frameRect(view.bounds, 1, kPortBlack);
}

// What the active view shows of its statements.
std::vector<Rect> StatementsOnScreen() {
  std::vector<Rect> boxes;
  if (!gCurrentFileView || !gCurrentFileView->hasWindow()) return boxes;
  const platform::Window& window = *gCurrentFileView->nativeWindow();
  const platform::Point corner = window.toScreen({});
  for (const Term statement : BodyStatements(gCurrentNotebook->root))
    if (const std::optional<BoxRect> box = PlacedBox(statement))
      boxes.push_back(gCurrentFileView->toDevice(*box)
                          .intersected(Rect::at({}, window.clientSize()))
                          .moved(corner.x, corner.y));
  return boxes;
}

// Stays if it covers nothing; else goes to the place at the screen's edge where it covers least.
void MakeWayForStatements(platform::Dialog& dialog) {
  // The desktop adds the title bar only when the dialog shows.
  constexpr int kTitleBar = 32, kMargin = 12;
  const platform::Size size{dialog.outerBox().width(), dialog.outerBox().height() + kTitleBar};
  const auto covered = [&, statements = StatementsOnScreen()](platform::Point corner) {
    int area = 0;
    for (const Rect& statement : statements)
      if (const Rect both = Rect::at(corner, size).grown(kMargin).intersected(statement);
          !statement.empty() && !both.empty())
        area += both.width() * both.height();
    return area;
  };
  const Rect screen = platform::WorkArea().grown(-kMargin);
  const platform::Point here = dialog.outerBox().topLeft();
  const int right = std::max(screen.left, screen.right - size.width);
  const int bottom = std::max(screen.top, screen.bottom - size.height);
  const platform::Point places[] = {here,
                                    {right, here.y},
                                    {here.x, bottom},
                                    {right, bottom},
                                    {screen.left, bottom},
                                    {right, screen.top}};
  dialog.moveTo(*std::ranges::min_element(places, {}, covered));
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
    MakeWayForStatements(*gCurrentDialog);
  };
  return oRunModalDialog(resource, {.init = init});
}

void SetPaintTerm(OwnedTerm term) {
  gOwnedPaintTerm = std::move(term);
  gDialogTerm = gOwnedPaintTerm;
}

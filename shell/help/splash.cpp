#include "shell/help/splash.h"

#include <memory>

#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/dialog_session.h"
#include "portable/ui/dialogs/dialog_widgets.h"

namespace {

constexpr int kSplashMilliseconds = 7000;

// It is never the current dialog, or the notebook would get no keys.
struct Splash {
  explicit Splash(const DialogResource& resource)
      : dialog(resource.layout, [](const platform::Event&) {}),
        picture(dialog, resource.pictures.begin()->first,
                [id = resource.pictures.begin()->second](oWidget& port) {
                  PaintPictureControl(port, id);
                }) {}

  platform::Dialog dialog;
  oDlgWidget picture;
  platform::Timer timer{CloseSplash};
  // Neither the timer nor the user is heard while a notebook keeps the program busy.
  ScopedSet<Upcall<void()>> busy{gPollCalls.showBusyCursor, CloseSplash};
};

std::unique_ptr<Splash> gSplash;

bool IsUserInput(platform::EventKind kind) {
  using enum platform::EventKind;
  return kind == KeyDown || kind == MouseMove || kind == LeftDown || kind == RightDown ||
         kind == Wheel || kind == Command || kind == MenuHover || kind == Close || kind == OpenFile;
}

}  // namespace

void ShowSplash() {
  const std::optional<DialogResource> resource = oLoadDialog(DialogId::Welcome);
  if (!gShowSplash || !resource) return;
  gSplash = std::make_unique<Splash>(*resource);
  platform::Point place = kNeverPlaced;
  oPlaceDialog(gSplash->dialog, place);
  gSplash->dialog.showAsSplash();
  gSplash->timer.start(kSplashMilliseconds);
}

void CloseSplash() { gSplash.reset(); }
bool SplashIsUp() { return gSplash != nullptr; }

void DispatchPastSplash(const platform::Event& event) {
  if (gSplash && IsUserInput(event.kind)) {
    const platform::Receiver* splash = &gSplash->dialog;
    const bool isItsOwn = event.to && (event.to == splash || event.to->owner == splash);
    CloseSplash();
    if (isItsOwn) return;
  }
  platform::Dispatch(event);
}

/*
 * Opens a small text window near a pointer that has rested on one part of a pane, and closes it
 * when the pointer moves on. Idle time comes in through TrackHoverTip and dragging through
 * TipTrackMove; both end in FollowPointer, which decides whether to hide, to ask the pane again or
 * to show. The part under the pointer and the time it was entered live in gPointerInfo, the window
 * and the current waiting time in gTips. InitHoverTips has to run first, as it reads the settings
 * and hands the shell its callbacks.
 */
#include "shell/palettes/hover_tips.h"

#include <algorithm>
#include <memory>

#include "platform/desktop/system.h"
#include "platform/windows/window.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/ports/sketch.h"
#include "portable/ui/window.h"

namespace {

// In milliseconds. Who has waited for one tip gets those of its neighbours at once.
constexpr int kFirstRest = 1000;
constexpr int kRestAfterTip = 150;
constexpr int kRestAfterDismissal = 1500;

constexpr PortColor kTipPaper{255, 252, 222};
constexpr BoxPoint kPadding{6, 4};
constexpr int kBelowPointer = 16;
constexpr int kToolbarTipWidth = 144;

struct HoverTipState {
  bool notebookTips = false;
  bool paletteTips = true;
  // The wait now in force; showing, hiding and the shell's setTipRest change it.
  int rest = kFirstRest;
  bool pressed = false;  // in a window that has tips
  std::unique_ptr<platform::Window> window;
  // Means something only while `window` is set, since hiding does not clear it.
  int shownTip = 0;
};
HoverTipState gTips;

bool TipsDisabledFor(const oWindow& window) {
  // Strips have tips whatever the settings say.
  if (window.flags & WindowFlags::kStrip) return false;
  return !(window.isFloating() ? gTips.paletteTips : gTips.notebookTips);
}

bool SettingIsOneOf(std::string_view name, std::initializer_list<std::string_view> words) {
  const std::optional<std::string> value = oReadProgramRegistryValue(name);
  // A missing setting matches no word. That is why notebook tips start off and palette tips, whose
  // words mean denial, start on.
  return value && std::ranges::any_of(
                      words, [&](std::string_view word) { return oSameTextNoCase(*value, word); });
}

// Draws nothing, and notes how far the text reaches.
class TextExtent : public oGraphPort {
 public:
  void drawStringColored(std::string_view text, FontId font, int x, int y, const PortColor&,
                         DrawMode) override {
    size.width = std::max(size.width, x + stringWidth(text, font));
    // The last string drawn decides the height, so this counts on lines that come from top to
    // bottom.
    size.height = y + FontMetricsForSize(font, scale).descent;
  }

  platform::Size size;
};

// Under the pointer and within the window's sides; above it where the screen ends.
platform::Point PlaceOfTip(const oWindow& over, platform::Size size) {
  const auto [x, y] = gPointerInfo.point;
  // Centred on the pointer, then pushed inside: in a window 300 wide, a tip of 100 at x = 280
  // starts at 200, not 230. A tip wider than the window starts at 0.
  const int left = std::max(0, std::min(x - size.width / 2, over.width - size.width));
  platform::Point place = over.nativeWindow()->toScreen({left, y + kBelowPointer});
  // Taking off the height and twice the distance puts the tip's lower edge 16 above the pointer.
  if (place.y + size.height > platform::ScreenBox().bottom)
    place.y -= size.height + 2 * kBelowPointer;
  return place;
}

void ShowTipWindow(const oWindow& over, std::string_view text) {
  const FontId font = FindFontForSpec({"Helvetica", 9});
  const int room = over.flags & WindowFlags::kStrip ? kToolbarTipWidth : over.width / 2;
  BoxRect lines{0, 0, room - 2 * kPadding.x, 0};
  TextExtent extent;
  // A trial run that only measures. It uses the same width as the drawing below, so that both
  // break the lines alike.
  DrawWrappedText(extent, text, font, lines);
  const platform::Size size{extent.size.width + 2 * kPadding.x,
                            extent.size.height + 2 * kPadding.y + 2};

  gTips.window = std::make_unique<platform::Window>(
      oMainFrame(), platform::WindowKind::Tip, text,
      platform::Rect::at(PlaceOfTip(over, size), size), platform::Procedure{});
  // The pixels are drawn before the window is shown, so it appears complete.
  oCanvasPort port(gTips.window->pixels().canvas(), {0, 0, size.width, size.height});
  port.setColors(&sketch::kText, &kTipPaper);
  port.eraseRect(port.bounds);
  port.frameRect(port.bounds, 1, sketch::kFaint);
  OffsetBoxRect(lines, kPadding.x, kPadding.y + 1);
  DrawWrappedText(port, text, font, lines);
  gTips.window->show(platform::Show::Normal);
}

void ShowTipForTarget() {
  const int tip = gPointerInfo.part.helpId;
  const char* text = tip != 0 ? oLoadResString(tip) : nullptr;
  // Leaves the state alone, so that a part without text is simply tried again at the next call.
  if (!text || !*text) return;
  ShowTipWindow(*gPointerInfo.window, text);
  gTips.shownTip = tip;
  gTips.rest = kRestAfterTip;
}

// The pointer is at this point of the window that it was last seen in.
void FollowPointer(BoxPoint point) {
  PointerInfo& target = gPointerInfo;
  target.point = point;
  if (!BoxRectContainsPoint(target.window->bounds, point)) return HideHoverTip(kFirstRest);

  // What lies under the pointer also changes while it rests, as when the view scrolls.
  const bool stale = gTips.window && gTips.shownTip != target.part.helpId;
  if (stale || !BoxRectContainsPoint(target.part.box, point)) {
    // Hiding has to come first, because it empties the part's box, which describePoint then fills
    // anew. Passing the current rest on keeps the short wait between neighbours.
    HideHoverTip(gTips.rest);
    target.part = target.window->describePoint(point);
  } else if (!gTips.window && oTickCount() - target.enteredAt > std::uint32_t(gTips.rest)) {
    ShowTipForTarget();
  }
}

void OnPointerLeftPart(int rest) {
  if (gTips.window)
    HideHoverTip(rest);
  else if (rest > kFirstRest)
    gTips.rest = std::max(gTips.rest, kFirstRest);
}

void BeginPaneTipTracking(oWindow& window, bool begins) {
  gTips.pressed = begins && !TipsDisabledFor(window);
  if (TipsDisabledFor(window)) return;
  // TipTrackMove converts its points to this window's coordinates.
  if (begins) gPointerInfo.window = &window;
  DismissHoverTip();
}

void TipTrackMove(BoxPoint client) {
  if (gTips.pressed && gPointerInfo.window && !oDialogIsUp())
    FollowPointer(gPointerInfo.window->toLocal({client.x, client.y}));
}

void TipTrackStartOrEnd() {
  if (gTips.pressed) DismissHoverTip();
}

}  // namespace

void InitHoverTips() {
  // Replaces the whole state, so a tip still open is closed and the wait starts at its first
  // value.
  gTips = {.notebookTips = SettingIsOneOf("NotebookTips", {"on", "yes", "true"}),
           .paletteTips = !SettingIsOneOf("PaletteTips", {"", "off", "no"})};
  gShellCalls.hideTip = OnPointerLeftPart;
  gShellCalls.setTipRest = [](int rest) { gTips.rest = rest; };
  gShellCalls.paneClick = BeginPaneTipTracking;
  gShellCalls.tipTrackStart = TipTrackStartOrEnd;
  gShellCalls.tipTrackMove = TipTrackMove;
  gShellCalls.tipTrackEnd = TipTrackStartOrEnd;
}

// Closes the window and puts the settings back to their defaults; the shell keeps its callbacks.
void FreeHoverTips() { gTips = {}; }

void TrackHoverTip() {
  if (gActiveWindow && gPointerInfo.window && !TipsDisabledFor(*gPointerInfo.window))
    FollowPointer(gPointerInfo.point);
  else
    gTips.window.reset();
}

void HideHoverTip(int rest) {
  gTips.window.reset();
  gTips.rest = rest;
  // With an empty box the next FollowPointer asks the pane again what lies there, and the new time
  // restarts the wait.
  gPointerInfo.part.box = {};
  gPointerInfo.enteredAt = oTickCount();
}

void DismissHoverTip() { HideHoverTip(kRestAfterDismissal); }

platform::Window* HoverTipWindow() { return gTips.window.get(); }

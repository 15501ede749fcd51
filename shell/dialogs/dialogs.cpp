#include "shell/dialogs/dialogs.h"

#include "boxes/box_calls.h"
#include "engine/terms/owned.h"
#include "engine/terms/term_text.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/resources.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/ports/pixmap.h"
#include "view/cells.h"

namespace {

constexpr int kAboutPicture = 24224;

void DrawAboutPicture(oGraphPort& port) {
  constexpr int kBannerHeight = 110;
  const std::string_view name = oLoadResString(ProductString::Name);
  const FontId font = FindFontForSpec({"Times New Roman", 44});
  port.fillRect(port.bounds, {252, 252, 250});
  port.fillRect({0, 0, port.width, kBannerHeight}, kProgramBlue);
  port.drawStringColored(name, font, (port.width - port.stringWidth(name, font)) / 2, 72,
                         kPortWhite);
  const OwnedTerm formula(ParseTermText("x = (-b + Sqrt[b^2 - 4*a*c])/(2*a)").term);
  DrawTermCenteredInBox(port, formula, {0, kBannerHeight, port.width, port.height});
}

}  // namespace

void InstallShellDialogs() {
  RegisterResourceImage(kAboutPicture, {{498, 214}, DrawAboutPicture});
  gBoxCalls.runFontSizeStyleDialog = RunFontSizeStyleDialog;
  gNotebookCalls.runNotebookFontDialog = RunNotebookFontDialog;
  gNotebookCalls.runKeystrokePrefsDialog = RunKeystrokePrefsDialog;
  gNotebookCalls.runPreferenceDialog = RunPreferenceDialog;
}

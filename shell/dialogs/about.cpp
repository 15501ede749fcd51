/*
 * Shows the About box with its acknowledgements, and a message naming the oldest release that can
 * read the current notebook.
 */
#include "notebook/files/files.h"
#include "notebook/format/record_text.h"
#include "notebook/format/text_format.h"
#include "notebook/notebook_calls.h"
#include "notebook/strings.h"
#include "platform/text_encoding.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/dialogs/message_box.h"
#include "shell/dialogs/dialogs.h"

namespace {

// The result with which the About box asks for the acknowledgements.
constexpr int kAcknowledgementsCode = 2;
constexpr int kVersionControl = 53862;

std::string VersionText(int format) {
  // The first release that read the plain format.
  if (format == kPlainFormat) return "2.50";
  // Format 301 gives "3.0.1": 301 / 100 is 3, 301 / 10 % 10 is 0 and 301 % 10 is 1.
  return oFormat("%d.%d.%d", format / 100, format / 10 % 10, format % 10);
}

void ShowAboutVersionText() {
  oSetDlgText(kVersionControl, oLoadResString(ProductString::Version));
}

}  // namespace

void ShowNotebookInfo() {
  if (!gCurrentNotebook) return;
  const std::string version = VersionText(NotebookFormatNumber(*gCurrentNotebook));
  oMessageBox(platform::FromUtf8(gCurrentNotebook->displayName()) + "\n\n" +
              oFormat(oLoadResString(NotebookString::OldestReader), version.c_str()));
}

void ShowAboutBox() {
  // The second box opens only after the first has closed, so they are never up together.
  if (oRunModalDialog(DialogId::About, {ShowAboutVersionText}) == kAcknowledgementsCode)
    oRunModalDialog(DialogId::Acknowledgements, {});
}

// The windows and questions that notebooks have in the running program.
#include <algorithm>

#include "engine/terms/host.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "notebook/strings.h"
#include "portable/runtime/poll.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/services.h"

namespace {

constexpr std::string_view kPasswordDialog = "dialogs/4400-password.txt";
constexpr int kPasswordRowHeight = 18;

struct PasswordRow {
  int label;
  int edit;
};
constexpr PasswordRow kOldRow{11, 21};
constexpr PasswordRow kFreshRow{12, 22};
constexpr PasswordRow kRepeatedRow{13, 23};

void RemoveRow(platform::DialogTemplate& layout, PasswordRow row) {
  using Control = platform::ControlTemplate;
  const int top = std::ranges::find(layout.controls, row.edit, &Control::id)->box.top;
  std::erase_if(layout.controls,
                [&](const Control& c) { return c.id == row.label || c.id == row.edit; });
  for (Control& control : layout.controls)
    if (control.box.top > top) control.box = control.box.moved(0, -kPasswordRowHeight);
  layout.size.height -= kPasswordRowHeight;
}

std::optional<Passwords> AskPasswords(PasswordRequest request) {
  DialogResource dialog = oParseDialog(ResourceBlock::load(kPasswordDialog).text());
  NotebookString caption = NotebookString::ChangePasswordCaption;
  if (request == PasswordRequest::Lock) {
    caption = NotebookString::LockCaption;
    RemoveRow(dialog.layout, kOldRow);
  } else if (request == PasswordRequest::Unlock) {
    caption = NotebookString::UnlockCaption;
    RemoveRow(dialog.layout, kFreshRow);
    RemoveRow(dialog.layout, kRepeatedRow);
  }
  dialog.layout.caption = oLoadResString(caption);

  std::optional<Passwords> typed;
  oRunModalDialog(dialog, {.accept = [&](int) {
                    typed = {oGetDlgText(kOldRow.edit), oGetDlgText(kFreshRow.edit),
                             oGetDlgText(kRepeatedRow.edit)};
                  }});
  return typed;
}

// Alt forces a damaged notebook open, whether it was held for the command or for the file.
std::optional<std::string> AskNotebookToOpen() {
  const bool heldBefore = gOptionDown;
  constexpr char kKinds[] = {FileKind::Notebook, FileKind::Stationery, '\0'};
  std::optional<std::string> path =
      oAskOpenFileName(oLoadResString(NotebookString::ChooseNotebook), kKinds);
  ReadModifierKeys();
  gOptionDown |= heldBefore;
  return path;
}

SaveAnswer AskSaveChanges(const std::string& name) {
  const SaveChanges answer = oAskSaveChanges(name);
  if (answer == SaveChanges::Cancel) return SaveAnswer::Cancel;
  return answer == SaveChanges::Yes ? SaveAnswer::Yes : SaveAnswer::No;
}

}  // namespace

void ConnectNotebooksToDesktop() {
  NotebookCalls& calls = gNotebookCalls;
  calls.openWindow = [](FileView& view) { view.openWindow(); };
  // Polling is off while the mouse is being followed, so that counts as busy too.
  calls.isUserBusy = [] { return oDialogIsUp() || gPollingOff; };
  gEngineHost.showError = oShowErrorMessage;
  calls.beep = oBeep;
  calls.confirm = [](Message question) {
    return oMessageBox(oLoadMessageText(question), {}, BoxIcon::Warning, BoxButtons::OkCancel,
                       question) == Answer::Ok;
  };
  calls.askSaveChanges = AskSaveChanges;
  calls.askOpenFileName = AskNotebookToOpen;
  calls.askSaveFileName = [](const std::string& proposed) {
    return oAskSaveFileName(oLoadResString(NotebookString::SaveAs), proposed);
  };
  calls.askPasswords = AskPasswords;
  calls.chooseColour = oChooseColor;
  calls.openInShell = [](const std::string& path) { oShellOpen(path); };
  gEngineHost.showInformation = [](Message id) { oShowInfoMessage(id); };
}

#include "commands/dialogs/choices.h"

#include <algorithm>

#include "engine/terms/host.h"
#include "engine/terms/questions.h"
#include "notebook/notebook_calls.h"
#include "notebook/rules.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/services.h"
#include "view/cells.h"

namespace {

enum Control {
  ExpandNumerically = 3687,
  ExpandedTerm = 3688,
  DontAskAgain = 3690,
  PagedSource = 3943,
  FirstPagedCandidate = 3945,
  MoreButton = 3949,
  BackButton = 3950,
  PairLabel = 4199,
  FirstOfPair = 4201,
};
constexpr int kArrowPicture = 13920;

void Frame(oGraphPort& port) { port.frameRect(port.bounds, 1, kPortBlack); }

void DrawChoiceCandidate(oGraphPort& port, int slot) {
  if (ChoiceCandidateExists(slot))
    DrawTermCenteredInBox(port, gChoiceCandidates[gChoicePage + slot], port.bounds);
}

void UpdateChoicePagingButtons() {
  oEnableDlgItem(MoreButton, ChoiceCandidateExists(kChoicesOnPage));
  oEnableDlgItem(BackButton, gChoicePage > 0);
}

int RunChoice(DialogId dialog, int sourceControl, Term source, int firstSlot, int slotCount) {
  std::vector<oDlgWidget*> slots;
  const auto init = [&] {
    ShowFramedTerm(sourceControl, source);
    for (int slot = 0; slot < slotCount; ++slot)
      slots.push_back(&NewDlgWidget(firstSlot + slot, [slot](oDlgWidget& port) {
        DrawChoiceCandidate(port, slot);
        Frame(port);
      }));
    UpdateChoicePagingButtons();
  };
  const auto command = [&](int id, Notify) {
    const int slot = id - firstSlot;
    if (slot >= 0 && slot < slotCount) TrackPortButton(ChoiceCandidateExists, *slots[slot], slot);
  };
  return std::max(oRunModalDialog(dialog, {init, command}), kChoiceCancelled);
}

void DrawArrow(oGraphPort& port) {
  BoxPoint outline[] = {{11, 3}, {21, 3}, {21, 16}, {29, 16}, {16, 29}, {3, 16}, {11, 16}};
  port.fillPolygon(outline, &kProgramBlue);
}

}  // namespace

oDlgWidget& ShowFramedTerm(int control, Term term) {
  return NewDlgWidget(control, [term](oDlgWidget& port) {
    if (term) DrawTermCenteredInBox(port, term, port.bounds);
    Frame(port);
  });
}

BigExpandReply RunBigExpandDialog(Term term, bool allowsNumeric) {
  BigExpandReply reply;
  const auto init = [&] {
    ShowFramedTerm(ExpandedTerm, term);
    oEnableDlgItem(ExpandNumerically, allowsNumeric);
  };
  const auto accept = [&](int code) {
    reply = {static_cast<BigExpandAnswer>(code), oGetDlgCheck(DontAskAgain)};
  };
  oRunModalDialog(DialogId::BigExpand, {.init = init, .accept = accept});
  return reply;
}

bool RunLoadIntegrationTablesDialog(bool again) {
  const DialogId id = again ? DialogId::ReloadIntegrationTables : DialogId::LoadIntegrationTables;
  return oRunModalDialog(id, {}) == kDialogAccepted;
}

int RunPleaseChooseDialog(Term shown) {
  return RunChoice(DialogId::PleaseChoose, PagedSource, shown, FirstPagedCandidate, kChoicesOnPage);
}

int RunPleaseChooseMoreDialog(Term label) {
  return RunChoice(DialogId::PleaseChooseOfTwo, PairLabel, label, FirstOfPair, 2);
}

void InstallChoiceDialogs() {
  RegisterResourceImage(kArrowPicture, {{32, 32}, DrawArrow});
  gNotebookCalls.runPleaseChooseDialog = RunPleaseChooseDialog;
  gNotebookCalls.runPleaseChooseMoreDialog = RunPleaseChooseMoreDialog;
  gEngineHost.askBigExpand = [](Term term, bool allowsNumeric) {
    oBeep();
    return RunBigExpandDialog(term, allowsNumeric);
  };
}

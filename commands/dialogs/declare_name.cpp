#include "commands/dialogs/declare_name.h"

#include <algorithm>
#include <array>

#include "engine/terms/build.h"
#include "engine/terms/host.h"
#include "engine/terms/owned.h"
#include "engine/terms/special_names.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/pixmap.h"
#include "view/cells.h"
#include "view/layout/notation.h"

namespace {

// The controls have consecutive ids.
struct DeclareDialog {
  int userDefinedButton() const { return namePicture - 1; }  // where there are meanings
  int classCombo() const { return namePicture + 1; }
  int meaningText(int n) const { return classCombo() + 1 + n; }

  DialogId id;
  int namePicture;
};

// By the number of meanings.
constexpr DeclareDialog kDeclareDialogs[] = {
    {.id = DialogId::DeclareName, .namePicture = 2151},
    {.id = DialogId::DeclareNameOneMeaning, .namePicture = 2408},
    {.id = DialogId::DeclareNameTwoMeanings, .namePicture = 2665},
    {.id = DialogId::DeclareNameThreeMeanings, .namePicture = 2922},
};
// How they end.
constexpr std::array kMeaningCodes = {1, 5, 6};
constexpr int kUserDefinedCode = 2;

enum Control { IntroduceText = 3176, IntroducedName = 3177, ChooseText = 3431, ChosenName = 3434 };
enum Picture { QuestionSign = 13872, GreekLetters = 23696 };

void ShowPredefinedNameInDialog(Predefined number, int control) {
  if (const SpecialNameEntry* entry = FindSpecialName(number))
    oFormatDlgText(control, oGetMenuItemText(entry->command));
}

void ShowTermInDialog(int control, Term term) {
  NewDlgWidget(control,
               [term](oDlgWidget& port) { DrawTermCenteredInBox(port, term, port.bounds); });
}

// In an edit field a special character is an apostrophe and its letter.
std::string TypedForm(std::string_view name) {
  std::string typed;
  for (const char c : name) {
    const char letter = SpecialCharLetter(c);
    typed += letter ? std::string{'\'', letter} : std::string{c};
  }
  return typed;
}

std::string NameOfTypedForm(std::string_view typed) {
  std::string name;
  for (const char c : typed) {
    const char special = name.ends_with('\'') ? SpecialCharForLetter(c) : '\0';
    if (special) name.pop_back();
    name += special ? special : c;
  }
  return name;
}

std::optional<std::string> IntroduceName(Predefined number, const std::string& proposal,
                                         bool again) {
  const IntroduceAnswer answer = again || proposal.empty()
                                     ? IntroduceAnswer::OtherName
                                     : RunMustIntroduceNameDialog(number, proposal);
  if (answer == IntroduceAnswer::Cancel) return std::nullopt;
  return answer == IntroduceAnswer::Accept ? proposal : RunChooseNameDialog(number, proposal);
}

void DrawQuestionSign(oGraphPort& port) {
  const FontId font = FindFontForSpec({"Times New Roman", 22, true});
  port.drawStringColored("?", font, (port.width - port.stringWidth("?", font)) / 2, port.height - 6,
                         kProgramBlue);
}

// Each letter above the special character that it gives after an apostrophe.
void DrawGreekLetters(oGraphPort& port) {
  constexpr int kColumns = 13;
  const FontId plain = FindFontForSpec({"Arial", 9});
  const FontId symbol = FindFontForSpec({std::string(kSymbolFace), 11});
  int cell = 0;
  for (char letter = 'a'; letter <= 'z'; ++letter) {
    const char special = SpecialCharForLetter(letter);
    if (!special) continue;
    const int x = 2 + cell % kColumns * (port.width / kColumns);
    const int y = 13 + cell / kColumns * (port.height / 2);
    port.drawStringColored({&letter, 1}, plain, x, y, {110, 110, 110});
    port.drawString(std::string{SpecialCharSymbolByte(special)}, symbol, x, y + 17);
    ++cell;
  }
}

}  // namespace

std::optional<DeclareAnswer> RunDeclareNameDialog(Term name, std::span<const Predefined> meanings,
                                                  const DeclareAnswer& proposed) {
  meanings = meanings.first(std::min(meanings.size(), kMeaningCodes.size()));
  const DeclareDialog& dialog = kDeclareDialogs[meanings.size()];
  const int proposedClass = static_cast<int>(proposed.nameClass);
  DeclareAnswer answer;
  const auto init = [&] {
    ShowTermInDialog(dialog.namePicture, name);
    oFillComboFromMenu(dialog.classCombo(), PopupMenu::NameClass, proposedClass);
    if (proposed.number == Predefined::None && !meanings.empty())
      oSetDlgDefault(dialog.userDefinedButton());
    for (int i = 0; i < std::ssize(meanings); ++i)
      ShowPredefinedNameInDialog(meanings[i], dialog.meaningText(i));
  };
  const auto accept = [&](int) {
    answer.nameClass = static_cast<NameClass>(
        oGetComboValue(dialog.classCombo(), PopupMenu::NameClass, proposedClass));
  };
  const int code = oRunModalDialog(dialog.id, {.init = init, .accept = accept});

  if (code == kUserDefinedCode) return answer;
  const std::size_t chosen = std::ranges::find(kMeaningCodes, code) - kMeaningCodes.begin();
  if (chosen >= meanings.size()) return std::nullopt;
  answer.number = meanings[chosen];
  return answer;
}

IntroduceAnswer RunMustIntroduceNameDialog(Predefined number, const std::string& proposal) {
  const OwnedTerm name(NewNameTerm(proposal));
  const auto init = [&] {
    ShowPredefinedNameInDialog(number, IntroduceText);
    ShowTermInDialog(IntroducedName, name);
  };
  const auto command = [](int id, Notify) {
    if (id == IntroducedName) gDialogResult = kDialogAccepted;
  };
  const int code = oRunModalDialog(DialogId::MustIntroduceName, {init, command});
  return static_cast<IntroduceAnswer>(std::max(code, kDialogCancelled));
}

std::optional<std::string> RunChooseNameDialog(Predefined number, const std::string& proposal) {
  std::optional<std::string> name;
  const auto init = [&] {
    const std::string typed = TypedForm(proposal);
    ShowPredefinedNameInDialog(number, ChooseText);
    oSetDlgText(ChosenName, typed);
    oSetDlgEditSel(ChosenName, 0, static_cast<int>(typed.size()));
  };
  const auto accept = [&](int) { name = NameOfTypedForm(oGetDlgText(ChosenName)); };
  oRunModalDialog(DialogId::ChooseName, {.init = init, .accept = accept});
  return name;
}

void InstallNameDialogs() {
  RegisterResourceImage(QuestionSign, {{32, 32}, DrawQuestionSign});
  RegisterResourceImage(GreekLetters, {{184, 78}, DrawGreekLetters});
  gNotebookCalls.askDeclareName = RunDeclareNameDialog;
  gEngineHost.introduceName = IntroduceName;
}

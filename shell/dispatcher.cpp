#include "shell/dispatcher.h"

#include <functional>
#include <map>

#include "commands/command_table.h"
#include "engine/terms/error_term.h"
#include "notebook/comments.h"
#include "notebook/declaring.h"
#include "notebook/files.h"
#include "notebook/notebook_calls.h"
#include "notebook/rules.h"
#include "notebook/tree.h"
#include "platform/queue.h"
#include "portable/ui/application.h"
#include "portable/ui/cursor.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/port_color.h"
#include "shell/keyboard.h"
#include "shell/menu_commands.h"
#include "view/executor.h"
#include "view/outline.h"
#include "view/print.h"

namespace {

template <int code>
void Execute() {
  ExecuteCommand(code);
}

template <int code>
void SetStyle() {
  SetCommentStyle(Command::ArgumentOf(code));
}

template <PrefGroup group>
void EditGroup() {
  EditPreferenceGroup(group);
}

struct Action {
  int id;
  void (*run)();
};

constexpr Action kActions[] = {
    {MenuCommand::NewNotebook, Execute<Command::NewNotebook>},
    {MenuCommand::OpenNotebook, Execute<Command::OpenNotebook>},
    {MenuCommand::CloseNotebook, Execute<Command::CloseNotebook>},
    {MenuCommand::Save, Execute<Command::Save>},
    {MenuCommand::SaveAs, Execute<Command::SaveAs>},
    {MenuCommand::Revert, Execute<Command::Revert>},
    {MenuCommand::Print, Execute<Command::Print>},
    {MenuCommand::Exit, Execute<Command::Exit>},
    {MenuCommand::Undo, Execute<Command::Undo>},
    {MenuCommand::Cut, Execute<Command::Cut>},
    {MenuCommand::Copy, Execute<Command::Copy>},
    {MenuCommand::Paste, Execute<Command::Paste>},
    {MenuCommand::Clear, Execute<Command::Clear>},
    {MenuCommand::CommentFont, Execute<Command::CommentFont>},
    {MenuCommand::SelectIn, Execute<Command::SelectIn>},
    {MenuCommand::SelectOut, Execute<Command::SelectOut>},
    {MenuCommand::SelectNext, Execute<Command::SelectNext>},
    {MenuCommand::SelectExpression, Execute<Command::SelectExpression>},
    {MenuCommand::SelectProposition, Execute<Command::SelectProposition>},
    {MenuCommand::Clarify, Execute<Command::Clarify>},
    {MenuCommand::IndentLeft, Execute<Command::IndentLeft>},
    {MenuCommand::IndentRight, Execute<Command::IndentRight>},
    {MenuCommand::Expose, Execute<Command::Expose>},
    {MenuCommand::Collapse, Execute<Command::Collapse>},
    {MenuCommand::NewAssumption, Execute<Command::NewAssumption>},
    {MenuCommand::NewComment, Execute<Command::NewComment>},
    {MenuCommand::NewDeclaration, Execute<Command::NewDeclaration>},
    {MenuCommand::CaseTheory, Execute<Command::CaseTheory>},
    {MenuCommand::NewRule, Execute<Command::NewRule>},
    {MenuCommand::NewIndependence, Execute<Command::NewIndependence>},
    {MenuCommand::RandomNumber, Execute<Command::RandomNumber>},
    {MenuCommand::LockProposition, Execute<Command::LockProposition>},
    {MenuCommand::Round, Execute<Command::Round>},
    {MenuCommand::RoundDown, Execute<Command::RoundDown>},
    {MenuCommand::RoundUp, Execute<Command::RoundUp>},
    {MenuCommand::RealPart, Execute<Command::RealPart>},
    {MenuCommand::ImaginaryPart, Execute<Command::ImaginaryPart>},
    {MenuCommand::Conjugate, Execute<Command::Conjugate>},
    {MenuCommand::RecomputeNow, Execute<Command::RecomputeNow>},
    {MenuCommand::MakeWorking, Execute<Command::MakeWorking>},

    {MenuCommand::PrinterSetup, RunPrinterSetup},
    {MenuCommand::Plain, SetStyle<Command::StylePlain>},
    {MenuCommand::Bold, SetStyle<Command::StyleBold>},
    {MenuCommand::Italic, SetStyle<Command::StyleItalic>},
    {MenuCommand::Underline, SetStyle<Command::StyleUnderline>},
    {MenuCommand::OtherTextColour, ChooseCommentTextColour},
    {MenuCommand::OtherBackColour, ChooseCommentBackColour},
    {MenuCommand::NotebookInfo, ShowNotebookInfo},
    {MenuCommand::PageBreak, InsertPageBreak},
    {MenuCommand::ExposeAll, [] { ExposeOrCollapseAll(false); }},
    {MenuCommand::CollapseAll, [] { ExposeOrCollapseAll(true); }},
    {MenuCommand::LockNotebook, LockNotebook},
    {MenuCommand::ChangePassword, ChangeNotebookPassword},
    {MenuCommand::UnlockNotebook, UnlockNotebook},

    {MenuCommand::Calculate, DoCalculateCommand},
    {MenuCommand::Simplify, DoSimplifyCommand},
    {MenuCommand::Expand, DoExpandCommand},
    {MenuCommand::Collect, DoCollectCommand},
    {MenuCommand::UnCalculate, RunUnCalculateCommand},
    {MenuCommand::Transform, RunTransformCommand},
    {MenuCommand::MiniExpand, DoMiniExpandCommand},
    {MenuCommand::Factor, DoFactorCommand},
    {MenuCommand::FactorNice, DoFactorNiceCommand},
    {MenuCommand::FactorOverReals, DoFactorOverRealsCommand},
    {MenuCommand::RationalizeDenominator, DoMultiplyByOneCommand},
    {MenuCommand::BreakCascadeAbove, BreakCascadeAbove},
    {MenuCommand::BreakCascadeBelow, BreakCascadeBelow},
    {MenuCommand::DivertCascade, DivertCascade},
    {MenuCommand::StopWorking, [] { SetSelectionWorking(false); }},

    {MenuCommand::Keystrokes, EditKeystrokePrefs},
    {MenuCommand::MathsFont, EditMathsFont},
    {MenuCommand::PrintingPrefs, EditGroup<PrefGroup::Printing>},
    {MenuCommand::CommentPrefs, EditGroup<PrefGroup::Comments>},
    {MenuCommand::ArbitraryConstants, EditGroup<PrefGroup::ArbitraryNames>},
    {MenuCommand::NumericIntegration, EditGroup<PrefGroup::NumericIntegration>},
};

struct Toggle {
  int id;
  bool NotebookPrefs::*option;
};

constexpr Toggle kToggles[] = {
    {MenuCommand::AutoSave, &NotebookPrefs::autoSave},
    {MenuCommand::Fortranish, &NotebookPrefs::fortranish},
    {MenuCommand::RippleChanges, &NotebookPrefs::rippleChangesImmediately},
    {MenuCommand::CopyNumbersRounded, &NotebookPrefs::copyNumbersRounded},
    {MenuCommand::UseGlyfon, &NotebookPrefs::useGlyfonFont},
    {MenuCommand::ShowRulers, &NotebookPrefs::showRulers},
    {MenuCommand::AlwaysRecompute, &NotebookPrefs::alwaysRecompute},
    {MenuCommand::GuessWorking, &NotebookPrefs::guessWorkingStatements},
    {MenuCommand::AutoSimplify, &NotebookPrefs::autoSimplify},
    {MenuCommand::AutoCasing, &NotebookPrefs::autoCasing},
    {MenuCommand::AutoCollapsar, &NotebookPrefs::autoCollapsar},
};

// Runs of items of which one is checked.
struct Choice {
  int firstId;
  std::vector<int> values;
  int NotebookPrefs::*option;
  void (*choose)(int value);
};

const Choice kChoices[] = {
    {MenuCommand::FirstPrecision,
     {1, 2, 3, 4, 5, 6, 7, 8, 10, 15},
     &NotebookPrefs::displayDigits,
     SetDisplayDigits},
    {MenuCommand::FirstIconMode,
     {kIconsAlways, kIconsInGraphsOnly, kIconsUnlessPrinting, kIconsNever},
     &NotebookPrefs::showIcons,
     SetShowIconsMode},
};

// By their places in either colour menu.
constexpr std::pair<int, PortColor> kNamedColours[] = {
    {0, {255, 255, 255}}, {1, {182, 182, 182}}, {2, {73, 73, 73}},   {3, {0, 0, 0}},
    {5, {255, 0, 0}},     {6, {255, 109, 0}},   {7, {255, 255, 0}},  {8, {0, 255, 0}},
    {9, {0, 255, 255}},   {10, {0, 0, 255}},    {11, {145, 0, 255}}, {12, {255, 0, 255}},
    {14, {255, 182, 36}}, {15, {109, 36, 0}},
};

void Flip(bool NotebookPrefs::*option) {
  TogglePreference(option);
  if (option == &NotebookPrefs::alwaysRecompute && gCurrentPrefs->alwaysRecompute)
    QueueStaleConclusionsNow();
}

using ActionTable = std::map<int, std::function<void()>>;

ActionTable BuildActionTable() {
  ActionTable table;
  for (const Action& action : kActions) table[action.id] = action.run;
  for (const Toggle& toggle : kToggles) table[toggle.id] = [&toggle] { Flip(toggle.option); };
  for (const Choice& choice : kChoices)
    for (int id = choice.firstId; const int value : choice.values)
      table[id++] = std::bind_front(choice.choose, value);
  for (const auto& [place, c] : kNamedColours) {
    table[MenuCommand::FirstTextColour + place] =
        std::bind_front(SetCommentTextColour, c.red, c.green, c.blue);
    table[MenuCommand::FirstBackColour + place] =
        std::bind_front(SetCommentBackColour, c.red, c.green, c.blue);
  }
  table[kAboutCommand] = ShowAboutBox;
  return table;
}

const ActionTable& Actions() {
  static const ActionTable kTable = BuildActionTable();
  return kTable;
}

bool WorksWithoutNotebook(int id) {
  return id == MenuCommand::NewNotebook || id == MenuCommand::OpenNotebook ||
         id == MenuCommand::Exit || id == kAboutCommand;
}

void UpdateMenus() {
  LoadReturnKeyCommands();
  if (!gCurrentNotebook) return;
  const NotebookPrefs& prefs = gCurrentNotebook->prefs;
  for (const Toggle& toggle : kToggles) oCheckMenuItem(toggle.id, prefs.*toggle.option);
  for (const Choice& choice : kChoices)
    for (int id = choice.firstId; const int value : choice.values)
      oCheckMenuItem(id++, prefs.*choice.option == value);
  const bool locked = gCurrentNotebook->isLocked();
  oEnableMenuItem(MenuCommand::LockNotebook, !locked);
  oEnableMenuItem(MenuCommand::ChangePassword, locked);
  oEnableMenuItem(MenuCommand::UnlockNotebook, locked);
}

void ShowContextMenu(ContextMenu which) {
  const platform::Menu* menu =
      gMainMenu->findMenu(which == ContextMenu::Compute ? MenuNumber::Compute : MenuNumber::Edit);
  const int id = platform::RunPopupMenu(*menu, platform::Input().pointer);
  ReadModifierKeys();
  DispatchMenuCommand(id);
}

}  // namespace

bool IsMenuCommand(int id) { return Actions().contains(id); }

bool DispatchMenuCommand(int id) {
  bool known = true;
  EndTypingRun();
  oRunShowingErrors([&] {
    if (!IsMenuCommand(id))
      known = oRunMenuCommandCallback(id);
    else if (gCurrentNotebook || WorksWithoutNotebook(id))
      Actions().at(id)();
  });
  ClearErrorTerm();
  oEndBusyCursor();
  return known;
}

void InstallDispatcher() {
  gShellCalls.menuCommand = DispatchMenuCommand;
  gNotebookCalls.updateMenus = UpdateMenus;
  gViewCalls.showContextMenu = ShowContextMenu;
}

#include "shell/main_menu.h"

#include "notebook/comments.h"
#include "notebook/files/files.h"
#include "notebook/notebook.h"
#include "notebook/tree.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/port_color.h"
#include "shell/dialogs/dialogs.h"
#include "view/executor.h"
#include "view/layout/typed_brackets.h"
#include "view/menu_commands.h"
#include "view/outline.h"
#include "view/print.h"

namespace {

constexpr std::pair<int, PortColor> kNamedColours[] = {
    {MenuCommand::White, {255, 255, 255}}, {MenuCommand::LightGray, {182, 182, 182}},
    {MenuCommand::DarkGray, {73, 73, 73}}, {MenuCommand::Black, {0, 0, 0}},
    {MenuCommand::Red, {255, 0, 0}},       {MenuCommand::Orange, {255, 109, 0}},
    {MenuCommand::Yellow, {255, 255, 0}},  {MenuCommand::Green, {0, 255, 0}},
    {MenuCommand::Cyan, {0, 255, 255}},    {MenuCommand::Blue, {0, 0, 255}},
    {MenuCommand::Purple, {145, 0, 255}},  {MenuCommand::Magenta, {255, 0, 255}},
    {MenuCommand::Camel, {255, 182, 36}},  {MenuCommand::Brown, {109, 36, 0}},
};

bool IsLocked() { return gCurrentNotebook->isLocked(); }

MenuAction StyleAction(int id, int code) {
  return {id, [code] { SetCommentStyle(Command::ArgumentOf(code)); }};
}

// A run of items of which one is checked.
void AddChoice(MenuActions& actions, int firstId, std::initializer_list<int> values,
               int NotebookPrefs::*option, void (*choose)(int value)) {
  for (int id = firstId; const int value : values)
    actions.push_back(
        {id++, [=] { choose(value); }, [=] { return gCurrentNotebook->prefs.*option == value; }});
}

void AddColours(MenuActions& actions) {
  constexpr int kFromTextToBack = MenuCommand::FirstBackColour - MenuCommand::White;
  for (const auto& [id, c] : kNamedColours) {
    actions.push_back({id, std::bind_front(SetCommentTextColour, c.red, c.green, c.blue)});
    actions.push_back(
        {id + kFromTextToBack, std::bind_front(SetCommentBackColour, c.red, c.green, c.blue)});
  }
}

MenuActions SingleActions() {
  return {
      CodeAction(MenuCommand::NewNotebook, Command::NewNotebook),
      CodeAction(MenuCommand::OpenNotebook, Command::OpenNotebook),
      CodeAction(MenuCommand::CloseNotebook, Command::CloseNotebook),
      CodeAction(MenuCommand::Save, Command::Save),
      CodeAction(MenuCommand::SaveAs, Command::SaveAs),
      CodeAction(MenuCommand::Revert, Command::Revert),
      CodeAction(MenuCommand::Print, Command::Print),
      CodeAction(MenuCommand::Exit, Command::Exit),
      CodeAction(MenuCommand::Undo, Command::Undo),
      CodeAction(MenuCommand::Cut, Command::Cut),
      CodeAction(MenuCommand::Copy, Command::Copy),
      CodeAction(MenuCommand::Paste, Command::Paste),
      CodeAction(MenuCommand::Clear, Command::Clear),
      CodeAction(MenuCommand::CommentFont, Command::CommentFont),
      CodeAction(MenuCommand::SelectIn, Command::SelectIn),
      CodeAction(MenuCommand::SelectOut, Command::SelectOut),
      CodeAction(MenuCommand::SelectNext, Command::SelectNext),
      CodeAction(MenuCommand::SelectExpression, Command::SelectExpression),
      CodeAction(MenuCommand::SelectProposition, Command::SelectProposition),
      CodeAction(MenuCommand::Clarify, Command::Clarify),
      CodeAction(MenuCommand::GetInfo, Command::GetInfo),
      CodeAction(MenuCommand::IndentLeft, Command::IndentLeft),
      CodeAction(MenuCommand::IndentRight, Command::IndentRight),
      CodeAction(MenuCommand::Expose, Command::Expose),
      CodeAction(MenuCommand::Collapse, Command::Collapse),
      CodeAction(MenuCommand::NewAssumption, Command::NewAssumption),
      CodeAction(MenuCommand::NewComment, Command::NewComment),
      CodeAction(MenuCommand::NewDeclaration, Command::NewDeclaration),
      CodeAction(MenuCommand::CaseTheory, Command::CaseTheory),
      CodeAction(MenuCommand::NewRule, Command::NewRule),
      CodeAction(MenuCommand::NewIndependence, Command::NewIndependence),
      CodeAction(MenuCommand::InsertIndex, Command::InsertIndex),
      CodeAction(MenuCommand::RandomNumber, Command::RandomNumber),
      CodeAction(MenuCommand::LockProposition, Command::LockProposition),

      {MenuCommand::PrinterSetup, RunPrinterSetup},
      StyleAction(MenuCommand::Plain, Command::StylePlain),
      StyleAction(MenuCommand::Bold, Command::StyleBold),
      StyleAction(MenuCommand::Italic, Command::StyleItalic),
      StyleAction(MenuCommand::Underline, Command::StyleUnderline),
      {MenuCommand::OtherTextColour, ChooseCommentTextColour},
      {MenuCommand::OtherBackColour, ChooseCommentBackColour},
      {MenuCommand::NotebookInfo, ShowNotebookInfo},
      {MenuCommand::PageBreak, InsertPageBreak},
      {MenuCommand::ExposeAll, [] { ExposeOrCollapseAll(false); }},
      {MenuCommand::CollapseAll, [] { ExposeOrCollapseAll(true); }},
      {.id = MenuCommand::LockNotebook, .run = LockNotebook, .isEnabled = std::not_fn(IsLocked)},
      {.id = MenuCommand::ChangePassword, .run = ChangeNotebookPassword, .isEnabled = IsLocked},
      {.id = MenuCommand::UnlockNotebook, .run = UnlockNotebook, .isEnabled = IsLocked},
      WithoutNotebook({kAboutCommand, ShowAboutBox}),

      {MenuCommand::Keystrokes, EditKeystrokePrefs},
      {MenuCommand::MathsFont, EditMathsFont},
      PreferenceDialogAction(MenuCommand::PrintingPrefs, PrefGroup::Printing),
      PreferenceDialogAction(MenuCommand::CommentPrefs, PrefGroup::Comments),
      ToggleAction(MenuCommand::AutoSave, &NotebookPrefs::autoSave),
      ToggleAction(MenuCommand::Fortranish, &NotebookPrefs::fortranish),
      ToggleAction(MenuCommand::RippleChanges, &NotebookPrefs::rippleChangesImmediately),
      ToggleAction(MenuCommand::CopyNumbersRounded, &NotebookPrefs::copyNumbersRounded),
      ToggleAction(MenuCommand::UseGlyfon, &NotebookPrefs::useGlyfonFont),
      ToggleAction(MenuCommand::ShowRulers, &NotebookPrefs::showRulers),
  };
}

// Also the number that has just been typed.
void RoundAllTo(int digits) {
  ShowAllDigitsOf(nullptr);
  SetDisplayDigits(digits);
}

}  // namespace

MenuActions ShellMenuActions() {
  MenuActions actions = SingleActions();
  AddChoice(actions, MenuCommand::FirstPrecision, {1, 2, 3, 4, 5, 6, 7, 8, 10, 15},
            &NotebookPrefs::displayDigits, RoundAllTo);
  AddChoice(actions, MenuCommand::FirstIconMode,
            {kIconsAlways, kIconsInGraphsOnly, kIconsUnlessPrinting, kIconsNever},
            &NotebookPrefs::showIcons, SetShowIconsMode);
  AddColours(actions);
  return actions;
}

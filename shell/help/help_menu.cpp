/*
 * Builds the Help menu's actions from two tables and a few single entries, and runs the dialogs
 * behind them. An item of kHelpPages opens a run of modal pages, one of kTopics a help topic.
 * InstallHelp must run before the notebooks can ask for the starter dialog, which they reach
 * through gNotebookCalls.
 */
#include "shell/help/help_menu.h"

#include "boxes/command_codes.h"
#include "notebook/files/starters.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/resources.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/services.h"
#include "shell/help/help_pictures.h"
#include "shell/help/quick_reference.h"
#include "view/menu_commands.h"

namespace {

// By menu item. Most have no folder in share/faqtower, and open its front page.
constexpr std::pair<int, std::string_view> kTopics[] = {
    {MenuCommand::Support, "support"},
    {MenuCommand::OnlineGuide, "userslib"},
    {MenuCommand::Training, "training"},
    {MenuCommand::FrequentQuestions, "faq"},
    {MenuCommand::PlugInTestPage, "plugintest"},
    {MenuCommand::TeacherResources, "teacher"},
    {MenuCommand::StudentResources, "students"},
    {MenuCommand::Gallery, "gallery"},
    {MenuCommand::QuickTour, "quicktour"},
    {MenuCommand::DownloadPage, "download"},
    {MenuCommand::Board, "qvboard"},
    {MenuCommand::Storage, "qvstorage"},
    {MenuCommand::OnlineDocumentation, "userslib"},
    {MenuCommand::CheckForUpdate, "checkupdate"},
};

// The pages of one item have consecutive ids.
struct HelpPages {
  int item;
  DialogId first;
  int count = 1;
};

constexpr HelpPages kHelpPages[] = {
    {MenuCommand::CustomizingNewNotebook, DialogId::CustomizingNewNotebook},
    {MenuCommand::CustomizingStarterLibrary, DialogId::CustomizingStarterLibrary},
    {MenuCommand::SecretKeystrokes, DialogId::SecretKeystrokes},
    {MenuCommand::TypingFunctionNames, DialogId::TypingFunctionNames},
    {MenuCommand::ContextMenus, DialogId::ContextMenus},
    {MenuCommand::LocalDocumentation, DialogId::LocalDocumentation},
    {MenuCommand::BuildLegend, DialogId::BuildLegend, 4},
    {MenuCommand::ComputeLegend, DialogId::ComputeLegend, 3},
    {MenuCommand::GraphLegend, DialogId::GraphLegend, 2},
    {MenuCommand::OtherLegend, DialogId::OtherLegend, 2},
    {MenuCommand::AboutExpressionEditor, DialogId::AboutExpressionEditor},
    {MenuCommand::MakeWebpage, DialogId::MakeWebpage},
};

// Cancel on one page skips the rest, while another answer leads to the next. With a count of 4 the
// dialogs are first to first + 3.
void ShowHelpPages(const HelpPages& pages) {
  for (int page = 0; page < pages.count; ++page)
    if (oRunModalDialog(DialogId(int(pages.first) + page), {}) == kDialogCancelled) return;
}

void ShowAboutPlugIn() {
  constexpr int kDownloadPicture = -1;  // the dialog's first picture
  constexpr int kDownloadButton = 52845;
  // The picture works like the button: a click on either opens the download topic, and other
  // notices are ignored.
  const auto command = [](int id, Notify what) {
    if (what == Notify::Clicked && (id == kDownloadButton || id == kDownloadPicture))
      oShowHelpTopic("download");
  };
  oRunModalDialog(DialogId::AboutPlugIn, {.command = command});
}

// The list for a level has the control id kFirstList + level, so level 1 is 54393. The dialog's
// template has to keep these ids consecutive. The dialog's result goes back to the caller as it
// is.
int RunChooseStarterDialog() {
  constexpr int kVersionLabel = 54390;
  constexpr int kFirstList = 54392;
  const auto init = [] {
    for (int level = 0; level < kStarterLevels; ++level)
      MakeStarterTopicList(kFirstList + level, level);
    oSetDlgText(kVersionLabel, oLoadResString(ProductString::Version));
  };
  // The kind of notice is not looked at, so whatever a list reports counts as a change of its
  // topic. Subtracting kFirstList gives the level back.
  const auto command = [](int id, Notify) {
    if (id >= kFirstList && id < kFirstList + kStarterLevels) StarterTopicChanged(id - kFirstList);
  };
  return oRunModalDialog(DialogId::ChooseStarter, {init, command});
}

}  // namespace

MenuActions HelpMenuActions() {
  MenuActions actions{
      CodeAction(MenuCommand::StarterLibrary, Command::StarterLibrary),
      {MenuCommand::EditStarterLibrary, OpenStarterLibraryFolder},
      {MenuCommand::QuickReference, PrintQuickReference},
      {MenuCommand::AboutPlugIn, ShowAboutPlugIn},
  };
  // bind_front stores its own copy of the entry, so the action does not depend on the loop
  // variable. The topics below are views of string literals, which last as long as the program.
  for (const HelpPages& pages : kHelpPages)
    actions.push_back({pages.item, std::bind_front(ShowHelpPages, pages)});
  for (const auto& [item, topic] : kTopics)
    actions.push_back({item, std::bind_front(oShowHelpTopic, topic)});
  // Comes after both loops so that their entries are covered too; an action added below this line
  // would still count as needing a notebook.
  for (MenuAction& action : actions) action = WithoutNotebook(action);
  return actions;
}

void InstallHelp() {
  RegisterHelpPictures();
  gNotebookCalls.runChooseStarterDialog = RunChooseStarterDialog;
}

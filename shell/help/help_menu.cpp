#include "shell/help/help_menu.h"

#include "boxes/command_codes.h"
#include "notebook/files/starters.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/resources.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/services.h"
#include "shell/help/help_pictures.h"
#include "shell/help/quick_reference.h"

namespace {

// By menu item. Most have no folder in share/faqtower, and open its front page.
constexpr std::pair<int, std::string_view> kTopics[] = {
    {11265, "support"},    {11266, "userslib"},    {11267, "training"}, {11268, "faq"},
    {11269, "plugintest"}, {11521, "teacher"},     {11522, "students"}, {11523, "gallery"},
    {11524, "quicktour"},  {11526, "download"},    {11527, "qvboard"},  {11528, "qvstorage"},
    {11777, "userslib"},   {11790, "checkupdate"},
};

// The pages of one item have consecutive ids.
struct HelpPages {
  int item;
  DialogId first;
  int count = 1;
};

constexpr HelpPages kHelpPages[] = {
    {HelpCommand::CustomizingNewNotebook, DialogId::CustomizingNewNotebook},
    {HelpCommand::CustomizingStarterLibrary, DialogId::CustomizingStarterLibrary},
    {HelpCommand::SecretKeystrokes, DialogId::SecretKeystrokes},
    {HelpCommand::TypingFunctionNames, DialogId::TypingFunctionNames},
    {HelpCommand::ContextMenus, DialogId::ContextMenus},
    {HelpCommand::LocalDocumentation, DialogId::LocalDocumentation},
    {HelpCommand::BuildLegend, DialogId::BuildLegend, 4},
    {HelpCommand::ComputeLegend, DialogId::ComputeLegend, 3},
    {HelpCommand::GraphLegend, DialogId::GraphLegend, 2},
    {HelpCommand::OtherLegend, DialogId::OtherLegend, 2},
    {HelpCommand::AboutExpressionEditor, DialogId::AboutExpressionEditor},
    {HelpCommand::MakeWebpage, DialogId::MakeWebpage},
};

void ShowHelpPages(const HelpPages& pages) {
  for (int page = 0; page < pages.count; ++page)
    if (oRunModalDialog(DialogId(int(pages.first) + page), {}) == kDialogCancelled) return;
}

void ShowAboutPlugIn() {
  constexpr int kDownloadPicture = -1;  // the dialog's first picture
  constexpr int kDownloadButton = 52845;
  const auto command = [](int id, Notify what) {
    if (what == Notify::Clicked && (id == kDownloadButton || id == kDownloadPicture))
      oShowHelpTopic("download");
  };
  oRunModalDialog(DialogId::AboutPlugIn, {.command = command});
}

int RunChooseStarterDialog() {
  constexpr int kVersionLabel = 54390;
  constexpr int kFirstList = 54392;
  const auto init = [] {
    for (int level = 0; level < kStarterLevels; ++level)
      MakeStarterTopicList(kFirstList + level, level);
    oSetDlgText(kVersionLabel, oLoadResString(ProductString::Version));
  };
  const auto command = [](int id, Notify) {
    if (id >= kFirstList && id < kFirstList + kStarterLevels) StarterTopicChanged(id - kFirstList);
  };
  return oRunModalDialog(DialogId::ChooseStarter, {init, command});
}

}  // namespace

MenuActions HelpMenuActions() {
  MenuActions actions{
      CodeAction(HelpCommand::StarterLibrary, Command::StarterLibrary),
      {HelpCommand::EditStarterLibrary, OpenStarterLibraryFolder},
      {HelpCommand::QuickReference, PrintQuickReference},
      {HelpCommand::AboutPlugIn, ShowAboutPlugIn},
  };
  for (const HelpPages& pages : kHelpPages)
    actions.push_back({pages.item, std::bind_front(ShowHelpPages, pages)});
  for (const auto& [item, topic] : kTopics)
    actions.push_back({item, std::bind_front(oShowHelpTopic, topic)});
  for (MenuAction& action : actions) action = WithoutNotebook(action);
  return actions;
}

void InstallHelp() {
  RegisterHelpPictures();
  gNotebookCalls.runChooseStarterDialog = RunChooseStarterDialog;
}

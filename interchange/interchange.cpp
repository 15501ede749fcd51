/*
 * Joins the interchange parts into one list of menu actions and one installation call.
 */
#include "interchange/interchange.h"

#include "boxes/command_codes.h"
#include "interchange/clipboard/copy_commands.h"
#include "interchange/desktop/web_page.h"
#include "interchange/embedding/server.h"
#include "interchange/pictures/graph_picture.h"
#include "interchange/pictures/install.h"
#include "view/menu_commands.h"

MenuActions InterchangeMenuActions() {
  // The clipboard's list is the base; the plug-in, tag and metafile actions are added behind it.
  MenuActions actions = ClipboardMenuActions();
  actions.push_back(CodeAction(MenuCommand::SaveAsPlugIn, Command::SaveAsPlugIn));
  actions.push_back({MenuCommand::CopyHtmlTag, CopyPluginObjectTag});
  actions.push_back({MenuCommand::ExportMetafile, ExportGraphMetafile});
  return actions;
}

void InstallInterchange() {
  InstallPictures();
  InstallClipboard();
  InstallWebPages();
  InstallEmbedding();
}

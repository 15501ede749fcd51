#include "interchange/interchange.h"

#include "boxes/command_codes.h"
#include "interchange/clipboard/copy_commands.h"
#include "interchange/desktop/web_page.h"
#include "interchange/embedding/server.h"
#include "interchange/pictures/graph_picture.h"
#include "interchange/pictures/install.h"

MenuActions InterchangeMenuActions() {
  constexpr int kSaveAsPlugIn = 265, kCopyHtmlTag = 519, kExportMetafile = 8452;
  MenuActions actions = ClipboardMenuActions();
  actions.push_back(CodeAction(kSaveAsPlugIn, Command::SaveAsPlugIn));
  actions.push_back({kCopyHtmlTag, CopyPluginObjectTag});
  actions.push_back({kExportMetafile, ExportGraphMetafile});
  return actions;
}

void InstallInterchange() {
  InstallPictures();
  InstallClipboard();
  InstallWebPages();
  InstallEmbedding();
}

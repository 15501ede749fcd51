#include "interchange/interchange.h"

#include "interchange/clipboard/copy_commands.h"
#include "interchange/embedding/server.h"
#include "interchange/pictures/graph_picture.h"
#include "interchange/pictures/install.h"

MenuActions InterchangeMenuActions() {
  MenuActions actions = ClipboardMenuActions();
  actions.push_back({8452, ExportGraphMetafile});
  return actions;
}

void InstallInterchange() {
  InstallPictures();
  InstallClipboard();
  InstallEmbedding();
}

#include "interchange/interchange.h"

#include "interchange/embedding/server.h"
#include "interchange/pictures/graph_picture.h"
#include "interchange/pictures/install.h"

MenuActions InterchangeMenuActions() { return {{8452, ExportGraphMetafile}}; }

void InstallInterchange() {
  InstallPictures();
  InstallEmbedding();
}

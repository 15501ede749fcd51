#include "interchange/interchange.h"

#include "interchange/embedding/server.h"

MenuActions InterchangeMenuActions() { return {}; }

void InstallInterchange() { InstallEmbedding(); }

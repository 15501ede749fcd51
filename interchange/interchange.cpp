#include "interchange/interchange.h"

MenuActions InterchangeMenuActions() { return {}; }

void InstallInterchange() {}

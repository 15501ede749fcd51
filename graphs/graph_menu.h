// The Graph menu, and the items of the Compute menu that work with graphs.
#pragma once

#include "view/menu_actions.h"

MenuActions GraphMenuActions();

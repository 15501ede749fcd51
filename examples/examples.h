// The guided examples: tours in which the program teaches itself.
#pragma once

#include "view/menu_actions.h"

MenuActions ExampleMenuActions();
void RegisterExamplePictures();

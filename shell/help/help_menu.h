// The Help menu, the tips and references of the Examples menu, and the Starter Library.
#pragma once

#include "view/menu_actions.h"

namespace HelpCommand {
enum : int {
  StarterLibrary = 257,
  EditStarterLibrary = 531,
  CustomizingNewNotebook = 11009,
  CustomizingStarterLibrary = 11010,
  SecretKeystrokes = 11012,
  TypingFunctionNames = 11013,
  ContextMenus = 11014,
  LocalDocumentation = 11778,
  BuildLegend = 11780,
  ComputeLegend = 11781,
  GraphLegend = 11782,
  OtherLegend = 11783,
  QuickReference = 11784,
  AboutPlugIn = 11786,
  AboutExpressionEditor = 11787,
  MakeWebpage = 11788,
};
}

// None of them needs a notebook, or changes the one that is open.
MenuActions HelpMenuActions();
// Registers the pictures, and hands the starter dialog to the notebooks.
void InstallHelp();

// The HTML by which a web page asks a browser's plug-in to show a notebook.
#pragma once

#include <string>
#include <string_view>

#include "engine/terms/term.h"

class oOStream;

// For the current notebook, which is saved first if it has no file yet. Advises a new name when the
// plug-in would not know its extension.
void CopyPluginObjectTag();
// The selection in a comment as an equation for the plug-in. No command offers it yet.
void CopyEquationHtmlFragment();

bool IsPluginNotebookName(std::string_view fileName);
// The root must be laid out.
std::string WritePluginObjectTag(std::string_view fileName, Term root);
void WriteWebPageHtml(oOStream& out, std::string_view title, std::string_view baseName, Term root,
                      std::string_view description);

void InstallWebPages();

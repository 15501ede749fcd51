// The questions that making a graph may need answered.
#pragma once

#include <optional>
#include <string>

#include "engine/terms/term.h"

class GraphRoles;

// Lets the user choose each row's variable among the names that the name context sees; the
// statement, which may be null, is shown above them. False after Cancel.
bool AskGraphVariables(Term statement, GraphRoles& roles);

// Nothing after Cancel.
std::optional<std::string> OpenTagTextDialog();

void InstallGraphDialogs();

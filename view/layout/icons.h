// The icons in the margin of statements.
#pragma once

#include "engine/terms/term.h"

class oGraphPort;

// The value is the id of the icon's picture at the middle size.
enum class StatementIcon {
  None = 0,
  Assumption = 8201,
  WorkingAssumption = 8203,
  Conclusion = 8205,
  WorkingConclusion = 8207,
  Table = 8209,
  WorkingTable = 8211,
  Declaration = 8213,
  GraphGenerated = 8215,
  Independence = 8217,
  Rule = 8219,
  Comment = 8221,
  CaseTheory = 8223,
  Graph2D = 8225,
  Graph3D = 8227,
  Curve = 8229,
  Scatter = 8231,
  Surface = 8233,
  Contour = 8235,
  Tag = 8237,
  Field = 8239,
  Axis = 8241,
  GridLines = 8243,
};

StatementIcon IconOfStatement(Term statement);
bool AreIconsShown(bool inGraph);
// Draws into `gDrawPort`, unless the notebook hides the icon of a statement in that place.
void DrawModeIcon(StatementIcon icon, const BoxRect& box, bool inGraph);
void DrawPadlock(const BoxRect& box);
// Makes the icons available as pictures by id, in their three sizes.
void RegisterStatementIcons();

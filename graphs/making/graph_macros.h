// Macros that show an equation's solutions, or the region of an inequality. Each gives the selected
// relation a name in a conclusion, which its graph uses, so that the graph follows the relation.
#pragma once

void DoGraphEquationSolutionsCommand();
void DoGraph1DInequalityCommand();
void DoGraph2DInequalityCommand();
void DoGraphInequalitySystemCommand();

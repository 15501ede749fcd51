// The questions before a table is computed. Each answers false for Cancel. The fields of the domain
// follow each other as they are typed, and the record keeps them even after Cancel.
#pragma once

#include "engine/numeric/tables/ode.h"
#include "engine/terms/owned.h"

struct NewTableDialogRecord {
  TableDomain& domain;
  bool isComplex = false;
  OwnedTerm variable;  // may be null
};

bool RunNewTableDialog(Term expression, NewTableDialogRecord& record);
bool RunOdeSolverDialog(Term equation, OdeSettings& settings);
bool RunInitialValueDialog(Term variable, double& value);

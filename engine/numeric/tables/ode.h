// Initial-value problems dy/dt = f(t, y, ...), integrated with a fixed step into tables.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/terms/owned.h"
#include "portable/runtime/message.h"

enum class OdeMethod { RungeKutta, Euler };

// Equally spaced points, as a person gives them.
struct TableDomain {
  double start = 0;
  double end = 0;
  int points = 0;
  double separation = 0;
};

struct OdeSettings : TableDomain {
  OdeMethod method = OdeMethod::RungeKutta;
};

// Each brings one setting into line with the others; false when they give it no sensible value.
bool UpdateOdeSeparation(TableDomain& settings);
bool UpdateOdePointCount(TableDomain& settings);
// The text of a setting, with the digits that it needs to survive being read back.
std::string FormatOdeField(double x);

// The terms are parts of the statements.
struct OdeEquation {
  Term dependent;
  Term rightSide;
  Term statement;
  double initialValue = 0;
};

struct OdeSystem {
  Term independent = nullptr;
  std::vector<OdeEquation> equations;
};

// Raises unless every statement is an equation with the derivative of a variable on its left.
OdeSystem CollectOdeEquations(std::span<const Term> statements);

struct OdeSolution {
  std::vector<OwnedTerm> tables;  // one for each equation, labelled y(t)
  // What ended the integration early, to be raised once the tables are in place. The rows that
  // were not reached are NaN.
  Message error = Message::None;
};

// An error in the very first step is raised, and leaves no tables.
OdeSolution IntegrateOde(const OdeSystem& system, const OdeSettings& settings);

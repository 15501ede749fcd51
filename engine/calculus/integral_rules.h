// The built-in table of integrals, and looking an integral up in it.
#pragma once

#include <vector>

#include "engine/calculus/integrand_shape.h"
#include "engine/terms/owned.h"

// An entry of the table, in the table's own terms.
struct IntegralRule {
  int number;
  OwnedTerm integrand;
  OwnedTerm answer;
  OwnedTerm proviso;  // may be null
  IntegrandShape shape;
};

// All entries, by ascending number.
std::vector<IntegralRule> LoadIntegralRuleTable();

// A formula of the table in the names of the current notebook, which gets those that it lacks. Null
// when it holds a conditional that has no true row.
OwnedTerm InstantiateFormula(Term formula, const LetterValues& letters, Term x);

// Null when the rule does not hold for these letters.
OwnedTerm AnswerOfRule(const IntegralRule& rule, const LetterValues& letters, Term x);

// The answer of the first rule that holds for the open integral, which is only lent; else null. The
// table is loaded at the first call.
OwnedTerm LookUpIntegralRule(Term integral);

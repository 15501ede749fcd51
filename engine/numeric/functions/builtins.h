// The predefined constants and functions on the value stack.
#pragma once

#include "engine/numeric/operand.h"
#include "engine/terms/predefined.h"
#include "engine/terms/term.h"

// Raises for a name that is no constant. The edges of a graph are NaN outside one.
void PushConstantByCode(Predefined constant);

// The value of a function of one number, a complex one where there is no real one.
Operand ApplyBuiltin(Predefined function, Operand argument);
// Evaluates the argument and applies any predefined function to it.
Operand EvalBuiltinCall(Term application, Predefined function);
// Pushes the same for a logarithm with a base and a Bessel function with an order; false for the
// rest.
bool EvalSubscriptedBuiltinCall(Term application);

void FactorialTopValue();

// The same sequence in every run of the program.
inline double gRandomSeed = 0.45990349068959124;
double RandomBetween(double a, double b);

// The predefined functions of one number.
#pragma once

#include "engine/numeric/complex.h"
#include "engine/terms/predefined.h"

// NaN where the function has no real value. Both raise for a name that is no such function.
double RealBuiltinByCode(Predefined function, double x);
Complex ComplexBuiltinByCode(Predefined function, Complex z);
// Where the function breaks or bends sharply, next to x if there are several; else NaN.
double EdgeOf(Predefined function, double x);

// n! for a whole n; at the poles, +infinity for odd n and -infinity for even n.
double IntegerFactorial(double n);

// Gamma, Bessel and Airy functions. Bessel functions of whole order are good to seven or eight
// digits, those of fractional order, which need x > 0, to about ten. Failure is NaN.
#pragma once

#include "engine/numeric/complex.h"

double GammaReal(double x);
Complex GammaComplex(Complex z);

double BesselJ(double order, double x);
double BesselY(double order, double x);
double BesselI(double order, double x);
double BesselK(double order, double x);

double AiryAi(double x);
double AiryBi(double x);

// J and Y, or I and K, of one order >= 0.
struct BesselPair {
  double first;
  double second;
};
BesselPair BesselJYFractional(double order, double x);
BesselPair BesselIKFractional(double order, double x);

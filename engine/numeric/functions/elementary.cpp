#include "engine/numeric/functions/elementary.h"

#include <cfloat>
#include <cmath>
#include <numbers>

#include "engine/numeric/functions/special_functions.h"
#include "engine/numeric/value_stack.h"

namespace {

using std::numbers::pi;

Complex TimesI(Complex z) { return {-z.im, z.re}; }
Complex OverI(Complex z) { return {z.im, -z.re}; }

double NaNOnOverflow(double y, double x) {
  return std::isinf(y) && std::isfinite(x) ? gQuietNaN : y;
}

// tan(90 degrees) has no value, though rounding gives it one: beyond this, y tells only how x was
// rounded.
template <class Number>
Number OffPole(Number y, Number x) {
  constexpr double kLargest = 0.25 / DBL_EPSILON;
  return ComplexMagnitude(y) * ComplexMagnitude(x) > kLargest ? Number(gQuietNaN) : y;
}

double GammaOfReal(double x) {
  if (x != std::floor(x)) return GammaReal(x);
  if (std::abs(x - 1) >= INT32_MAX) RaiseEvaluationError(Message::NumberOutOfRange);
  return IntegerFactorial(x - 1);
}

// Its range is (0, pi).
double ArccotOfReal(double x) { return std::atan(1 / x) + (std::signbit(x) ? pi : 0); }

Complex SinhOf(Complex z) {
  return {std::sinh(z.re) * std::cos(z.im), std::cosh(z.re) * std::sin(z.im)};
}
Complex CoshOf(Complex z) {
  return {std::cosh(z.re) * std::cos(z.im), std::sinh(z.re) * std::sin(z.im)};
}

Complex TanhOf(Complex z) {
  constexpr double kSaturation = 40;
  if (std::abs(z.re) < kSaturation) return SinhOf(z) / CoshOf(z);
  return {std::copysign(1, z.re), 2 * std::sin(2 * z.im) * std::exp(-2 * std::abs(z.re))};
}

Complex SinOf(Complex z) { return OverI(SinhOf(TimesI(z))); }
Complex CosOf(Complex z) { return CoshOf(TimesI(z)); }
Complex TanOf(Complex z) { return OverI(TanhOf(TimesI(z))); }

// ln(w + u) = -ln(w - u) when w^2 - u^2 = 1; the larger of the two has not cancelled.
Complex LogOfUnitPair(Complex w, Complex u) {
  if (SquaredModulus(w + u) >= SquaredModulus(w - u)) return ComplexLog(w + u);
  const Complex opposite = ComplexLog(w - u);
  return {-opposite.re, opposite.im == pi ? pi : -opposite.im};
}

// -i ln(sqrt(1 - z^2) + i z)
Complex ArcsinOf(Complex z) {
  return OverI(LogOfUnitPair(ComplexSqrtSquareShift(z, SquareShift::OneMinusSquare), TimesI(z)));
}

// -i ln(z + i sqrt(1 - z^2))
Complex ArccosOf(Complex z) {
  return OverI(LogOfUnitPair(z, TimesI(ComplexSqrtSquareShift(z, SquareShift::OneMinusSquare))));
}

// ln(sqrt(z^2 + 1) + z)
Complex ArcsinhOf(Complex z) {
  return LogOfUnitPair(ComplexSqrtSquareShift(z, SquareShift::SquarePlusOne), z);
}

// ln(z + sqrt(z^2 - 1))
Complex ArccoshOf(Complex z) {
  return LogOfUnitPair(z, ComplexSqrtSquareShift(z, SquareShift::SquareMinusOne));
}

// ln((1 + z) / (1 - z)) / 2
Complex ArctanhOf(Complex z) { return ComplexLog((1 + z) / (1 - z)) / 2; }
Complex ArctanOf(Complex z) { return OverI(ArctanhOf(TimesI(z))); }

Complex ArccotOf(Complex z) { return ArctanOf(ComplexReciprocal(z)) + (z.re < 0 ? pi : 0); }

}  // namespace

double IntegerFactorial(double n) {
  if (n < 0) return std::fmod(n, 2) != 0 ? gPosInfinity : gNegInfinity;
  double product = 1;
  for (int k = 2; k <= n && std::isfinite(product); ++k) product *= k;
  return product;
}

double EdgeOf(Predefined function, double x) {
  switch (function) {
    using enum Predefined;
    case Log:
    case Ln:
    case Gamma:
    case BesselY:
    case BesselK:
    case Csc:
    case Cot:
    case Csch:
    case Coth:
    case Arccsch: return 0;

    case Arcsin:
    case Arccos:
    case Arccsc:
    case Arcsec:
    case Arccosh:
    case Arctanh:
    case Arccoth: return std::copysign(1, x);
    case Arcsech: return std::round(x);

    default: return gQuietNaN;
  }
}

double RealBuiltinByCode(Predefined function, double x) {
  switch (function) {
    using enum Predefined;
    case Log: return std::log10(x);
    case Ln: return std::log(x);
    case Exp: return NaNOnOverflow(std::exp(x), x);
    case Re: return x;
    case Im: return std::isnan(x) ? x : 0;
    case Gamma: return GammaOfReal(x);
    case Floor: return std::floor(x);
    case Ceiling: return std::ceil(x);
    case Round: return std::nearbyint(x) + 0;  // halves go to the even neighbour; no -0
    case UnitStep: return x < 0 ? 0 : 1;
    case UnitImpulse: return x == 0 ? gPosInfinity : 0;

    case BesselJ: return ::BesselJ(0, x);
    case BesselY: return ::BesselY(0, x);
    case BesselI: return ::BesselI(0, x);
    case BesselK: return ::BesselK(0, x);
    case AiryAi: return ::AiryAi(x);
    case AiryBi: return ::AiryBi(x);

    case Sin: return std::sin(x);
    case Cos: return std::cos(x);
    case Tan: return OffPole(std::tan(x), x);
    case Csc: return OffPole(1 / std::sin(x), x);
    case Sec: return OffPole(1 / std::cos(x), x);
    case Cot: return OffPole(1 / std::tan(x), x);
    case Arcsin: return std::asin(x);
    case Arccos: return std::acos(x);
    case Arctan: return std::atan(x);
    case Arccsc: return std::asin(1 / x);
    case Arcsec: return std::acos(1 / x);
    case Arccot: return ArccotOfReal(x);

    case Sinh: return NaNOnOverflow(std::sinh(x), x);
    case Cosh: return NaNOnOverflow(std::cosh(x), x);
    case Tanh: return std::tanh(x);
    case Csch: return 1 / std::sinh(x);
    case Sech: return 1 / std::cosh(x);
    case Coth: return 1 / std::tanh(x);
    case Arcsinh: return std::asinh(x);
    case Arccosh: return std::acosh(x);
    case Arctanh: return std::atanh(x);
    case Arccsch: return std::asinh(1 / x);
    case Arcsech: return std::acosh(1 / x);
    case Arccoth: return std::atanh(1 / x);

    default: RaiseEvaluationError(Message::PredefinedMisused);
  }
}

Complex ComplexBuiltinByCode(Predefined function, Complex z) {
  switch (function) {
    using enum Predefined;
    case Log: return std::numbers::log10e * ComplexLog(z);
    case Ln: return ComplexLog(z);
    case Exp: return ComplexExp(z);
    case Re: return HasNaN(z) ? gQuietNaN : z.re;
    case Im: return HasNaN(z) ? gQuietNaN : z.im;
    case Conjugate: return ::Conjugate(z);
    case Gamma: return GammaComplex(z);

    case Floor:
    case Ceiling:
    case Round:
    case BesselJ:
    case BesselY:
    case BesselI:
    case BesselK:
    case AiryAi:
    case AiryBi: return gQuietNaN;

    case Sin: return SinOf(z);
    case Cos: return CosOf(z);
    case Tan: return OffPole(TanOf(z), z);
    case Csc: return OffPole(ComplexReciprocal(SinOf(z)), z);
    case Sec: return OffPole(ComplexReciprocal(CosOf(z)), z);
    case Cot: return OffPole(ComplexReciprocal(TanOf(z)), z);
    case Arcsin: return ArcsinOf(z);
    case Arccos: return ArccosOf(z);
    case Arctan: return ArctanOf(z);
    case Arccsc: return ArcsinOf(ComplexReciprocal(z));
    case Arcsec: return ArccosOf(ComplexReciprocal(z));
    case Arccot: return ArccotOf(z);

    case Sinh: return SinhOf(z);
    case Cosh: return CoshOf(z);
    case Tanh: return TanhOf(z);
    case Csch: return ComplexReciprocal(SinhOf(z));
    case Sech: return ComplexReciprocal(CoshOf(z));
    case Coth: return ComplexReciprocal(TanhOf(z));
    case Arcsinh: return ArcsinhOf(z);
    case Arccosh: return ArccoshOf(z);
    case Arctanh: return ArctanhOf(z);
    case Arccsch: return ArcsinhOf(ComplexReciprocal(z));
    case Arcsech: return ArccoshOf(ComplexReciprocal(z));
    case Arccoth: return ArctanhOf(ComplexReciprocal(z));

    default: RaiseEvaluationError(Message::PredefinedMisused);
  }
}

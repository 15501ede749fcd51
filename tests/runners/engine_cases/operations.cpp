#include "operations.h"

#include "engine/calculus/collect.h"
#include "engine/numeric/calculate.h"
#include "engine/numeric/evaluator.h"
#include "engine/terms/build.h"
#include "engine/terms/expand.h"
#include "engine/terms/factor.h"
#include "engine/terms/host.h"
#include "engine/terms/simplify.h"
#include "engine/terms/term_text.h"
#include "portable/runtime/scoped.h"
#include "tests/support/notation.h"

namespace {

template <Term (*step)(Term)>
Outcome Step(OwnedTerm input) {
  return OwnedTerm(step(input.release()));
}

Term Named(std::string_view name) { return ReadCaseTerm(name).release(); }

Term FactorAsCommand(Term term) {
  const ScopedSet once(gRepeatSimplify, false);
  return FactorTerm(term);
}

Term DerivativeByX(Term term) {
  return SimplifyUntilStable(MakeProduct(NewUnaryTerm(Kind::Derivative, Named("x")), term));
}

Term IntegralByX(Term term) {
  return SimplifyUntilStable(
      NewUnaryTerm(Kind::Integral, MakeProduct3(term, Named("d"), Named("x"))));
}

Outcome NumericValue(OwnedTerm input) {
  const auto [re, im] = EvaluateToComplex(input);
  return std::complex<double>(re, im);
}

Outcome LinearText(OwnedTerm input) { return TermText(input); }

// A new operation is one more row.
constexpr std::pair<std::string_view, Operation> kOperations[] = {
    {"S1", Step<SimplifyTermOnce>},
    {"S", Step<SimplifyUntilStable>},
    {"X", Step<ExpandTerm>},
    {"MX", Step<MiniExpandTerm>},
    {"C", Step<CollectStep>},
    {"F", Step<FactorAsCommand>},
    {"FN", Step<FactorNiceTerm>},
    {"FR", Step<FactorOverRealsTerm>},
    {"V", Step<CalculateStep>},
    {"D", Step<DerivativeByX>},
    {"I", Step<IntegralByX>},
    {"N", NumericValue},
    {"P", LinearText},
};

}  // namespace

Operation FindOperation(std::string_view name) {
  for (const auto& [known, operation] : kOperations)
    if (known == name) return operation;
  return nullptr;
}

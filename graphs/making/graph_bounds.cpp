#include "graphs/making/graph_bounds.h"

#include <algorithm>
#include <cmath>

#include "engine/algebra/formula.h"
#include "engine/names/names.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/range.h"
#include "graphs/graph_node.h"
#include "notebook/cascade/definitions.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/scoped.h"
#include "view/refresh.h"

using namespace formula;

namespace {

double NiceBoundsStep(double a, double b) {
  constexpr double kStepsInSpan = 30;
  constexpr double kSpanOfEqualBounds = 0.02;
  const double span = a == b ? (std::abs(a) + std::abs(b)) * kSpanOfEqualBounds : b - a;
  return RoundDownToNiceStep(span / kStepsInSpan);
}

// Dividing by the whole number of steps in a unit gives 0.3 where 3 x 0.1 does not.
double RoundToStep(double x, double step) {
  const double steps = std::round(x / step);
  const double rounded = step < 1 ? steps / std::round(1 / step) : steps * step;
  return std::isfinite(rounded) ? rounded : x;
}

// pi + 0.2371 -> pi + 0.25
OwnedTerm RoundNumbersToStep(OwnedTerm term, double step) {
  if (IsNumericLiteral(term)) return Real(RoundToStep(EvaluateToReal(term), step));
  if (Is(term, Kind::Sum))
    ChangeChildren(term, [&](OwnedTerm part) { return RoundNumbersToStep(std::move(part), step); });
  return term;
}

OwnedTerm RoundedRange(OwnedTerm low, OwnedTerm high) {
  OwnedTerm range = Binary(Kind::Range, std::move(low), std::move(high));
  ChangeChildren(range,
                 [](OwnedTerm bound) { return Expanded(Own(SimplifyTermOnce(bound.release()))); });
  std::optional<OwnedTerm> rounded = Attempt([&] {
    const double step =
        NiceBoundsStep(EvaluateToReal(Child(range, 0)), EvaluateToReal(Child(range, 1)));
    OwnedTerm copy = Copy(range);
    ChangeChildren(copy,
                   [&](OwnedTerm bound) { return RoundNumbersToStep(std::move(bound), step); });
    return copy;
  });
  return std::move(rounded ? *rounded : range);
}

void SetRangeBoundsRounded(Term graph, GraphAxis axis, OwnedTerm low, OwnedTerm high) {
  const ScopedSet context(gNameContextTheory, graph);
  OwnedTerm range = RoundedRange(std::move(low), std::move(high));
  const ScopedHiliteOff hiliteOff;
  RemoveFromSelection(GraphRange(graph, axis));
  Put(graph, RangeSlot(graph, axis), std::move(range));
  RelayoutTerm(GraphRange(graph, axis));
  SetNotebookDirty();
}

}  // namespace

void WidenToRoundBounds(double& low, double& high) {
  // In steps. So little is too small to be seen.
  constexpr double kOverhang = 0.05;
  // The second round is for a span that the first has made wide enough for a coarser step.
  for (int round = 0; round < 2; ++round) {
    const double step = NiceBoundsStep(low, high);
    const double below = step * std::floor(low / step + kOverhang);
    const double above = step * std::ceil(high / step - kOverhang);
    if (!std::isfinite(above - below)) return;
    low = below;
    high = above;
  }
}

void SetGraphBounds(Term graph, OwnedTerm xLow, OwnedTerm xHigh, OwnedTerm yLow, OwnedTerm yHigh) {
  SetRangeBoundsRounded(graph, GraphAxis::X, std::move(xLow), std::move(xHigh));
  SetRangeBoundsRounded(graph, GraphAxis::Y, std::move(yLow), std::move(yHigh));
  NoteGraphBounds(graph);
}

void SetGraphBounds3D(Term graph, OwnedTerm xLow, OwnedTerm xHigh, OwnedTerm yLow, OwnedTerm yHigh,
                      OwnedTerm zLow, OwnedTerm zHigh) {
  SetGraphBounds(graph, std::move(xLow), std::move(xHigh), std::move(yLow), std::move(yHigh));
  SetRangeBoundsRounded(graph, GraphAxis::Z, std::move(zLow), std::move(zHigh));
}

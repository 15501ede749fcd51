/*
 * Solves systems of first-order differential equations that are given as formulas, and writes one
 * table of values for each equation. CollectOdeEquations reads the statements into an OdeSystem,
 * in which the initial values are 0 until the caller sets them. IntegrateOde then advances all
 * variables together, row by row, through an OdeStepper. The stepper sets the variables to trial
 * values and evaluates the right sides with them; it refers to the equations of the system, which
 * must outlive it.
 */
#include "engine/numeric/tables/ode.h"

#include <cfloat>
#include <cmath>
#include <deque>
#include <optional>
#include <valarray>

#include "engine/algebra/formula.h"
#include "engine/calculus/integrate.h"
#include "engine/names/differential.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/name_values.h"
#include "engine/numeric/tables/table.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/memo.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/streams.h"

namespace {

using State = std::valarray<double>;

struct DerivativeOf {
  Term dependent;
  Term independent;
};

bool IsProductOfTwo(Term term) { return Is(term, Kind::Product) && ChildCount(term) == 2; }

// x of d x
Term VariableOfDifferential(Term term) {
  if (!IsDifferentialProduct(term)) RaiseErrorAtTerm(Message::OdeNeedsDerivative, term);
  return Child(term, 1);
}

DerivativeOf ReadLeftSide(Term left) {
  if (Is(left, Kind::Quotient))
    return {VariableOfDifferential(Child(left, 0)), VariableOfDifferential(Child(left, 1))};

  // The operator stands before the variable, or holds it.
  Term derivative = IsProductOfTwo(left) ? Child(left, 0) : left;
  // In both forms the dependent variable is now Child(left, 1), either of the product or of a
  // derivative that holds it and so has two children.
  if (!Is(derivative, Kind::Derivative) || ChildCount(left) != 2)
    RaiseErrorAtTerm(Message::OdeNeedsDerivative, left);
  if (!IsVariableTerm(Child(derivative, 0)))
    RaiseErrorAtTerm(Message::BadDerivativeVariable, derivative);
  if (!IsVariableTerm(Child(left, 1))) RaiseErrorAtTerm(Message::OdeNeedsDerivative, left);
  return {Child(left, 1), Child(derivative, 0)};
}

// Where several steps have led, and how far each value has moved on the way.
struct Arrival {
  State y;
  State way;
};

bool Agree(const State& a, const Arrival& b, double shareOfWay) {
  constexpr double kRelativeError = 1e-6;
  const State gap = std::abs(a - b.y);
  // The share of the way matters near zero: a value that went up to 1000 and back to 0 carries
  // rounding errors far above a millionth of itself.
  const State allowed = kRelativeError * std::abs(b.y) + shareOfWay * b.way + DBL_MIN;
  for (size_t i = 0; i < gap.size(); ++i)
    if (!std::isfinite(gap[i]) || gap[i] > allowed[i]) return false;
  return true;
}

bool IsRandom(Term term) { return Is(term, Predefined::Random); }

class OdeStepper {
 public:
  explicit OdeStepper(const OdeSystem& system)
      : equations_(system.equations), t_(system.independent) {
    for (const OdeEquation& equation : equations_) {
      y_.emplace_back(equation.dependent);
      isRandom_ |= formula::Contains(equation.rightSide, IsRandom);
    }
  }
  // Last first, in case two equations are for the same variable.
  ~OdeStepper() {
    while (!y_.empty()) y_.pop_back();
  }

  State eulerStep(double t, const State& y, double h) { return y + h * slopes(t, y); }

  // Takes more steps over the same way while two for each still change the result. They always do
  // at a pole; then there is none.
  std::optional<State> rungeKutta(double t, const State& y, double h) {
    constexpr int kMostSteps = 1 << 16;
    constexpr double kAtJumpOfSlope = 1e-3;
    // Starting from half the last count lets the effort fall again after a difficult stretch:
    // after 8, 4 steps are compared with 8.
    count_ = std::max(1, count_ / 2);
    Arrival coarse = arrive(t, y, h, count_);
    // Random values would keep two results apart however fine the steps, so the first one is
    // taken.
    if (isRandom_) return std::move(coarse.y);
    for (;; count_ *= 2) {
      Arrival fine = arrive(t, y, h, 2 * count_);
      // The count is a power of two throughout, so doubling meets kMostSteps exactly. This last
      // try compares 65536 steps with 131072, and allows a thousandth of the way.
      const bool isLast = count_ == kMostSteps;
      if (Agree(coarse.y, fine, isLast ? kAtJumpOfSlope : DBL_EPSILON)) return std::move(coarse.y);
      if (isLast) return std::nullopt;
      coarse = std::move(fine);
    }
  }

 private:
  Arrival arrive(double t, const State& start, double h, int count) {
    Arrival here{start, std::abs(start)};
    for (int i = 0; i < count; ++i) {
      // The time is computed from i instead of being summed up, so that rounding errors do not
      // pile up over many steps.
      const State next = rungeKuttaStep(t + h * i / count, here.y, h / count);
      here.way += std::abs(next - here.y);
      here.y = next;
    }
    return here;
  }

  State rungeKuttaStep(double t, const State& y, double h) {
    const State k1 = slopes(t, y);
    const State k2 = slopes(t + h / 2, y + h / 2 * k1);
    const State k3 = slopes(t + h / 2, y + h / 2 * k2);
    const State k4 = slopes(t + h, y + h * k3);
    // The classic fourth-order rule: the two slopes at the middle count twice, those at the start
    // and the end once.
    return y + h / 6 * (k1 + k4 + 2. * (k2 + k3));
  }

  State slopes(double t, const State& y) {
    t_.set(t);
    // Every variable is set before a right side is evaluated, so that coupled equations see the
    // same moment.
    for (size_t i = 0; i < y.size(); ++i) y_[i].set(y[i]);
    State result(y.size());
    for (size_t i = 0; i < y.size(); ++i) result[i] = EvaluateToReal(equations_[i].rightSide);
    oPollUserBreak();
    return result;
  }

  const std::vector<OdeEquation>& equations_;
  NameValueScope t_;
  // A deque leaves its elements in place while it grows at the end.
  std::deque<NameValueScope> y_;
  int count_ = 1;          // of steps from one row to the next
  bool isRandom_ = false;  // so that no two results agree
};

}  // namespace

bool UpdateOdeSeparation(TableDomain& settings) {
  if (settings.points < 2) return false;
  settings.separation = (settings.end - settings.start) / (settings.points - 1);
  return true;
}

bool UpdateOdePointCount(TableDomain& settings) {
  // From 0 to 1 by 0.3 there are 3.33 steps, rounded to 3, hence 4 points, the last of them at
  // 0.9.
  const double steps = std::abs((settings.end - settings.start) / settings.separation);
  const double points = std::floor(steps + 0.5) + 1;
  // The negated test also refuses NaN, which comes from 0 / 0 when start equals end and the
  // separation is 0.
  if (!(points > 1 && points <= INT32_MAX)) return false;
  settings.points = static_cast<int>(points);
  return true;
}

// Fifteen digits show 0.1 as 0.1, where seventeen would show 0.10000000000000001.
std::string FormatOdeField(double x) { return oFormat("%.15g", x); }

OdeSystem CollectOdeEquations(std::span<const Term> statements) {
  if (statements.empty()) oRaiseError(Message::OdeNothingSelected);
  OdeSystem system;
  for (Term statement : statements) {
    if (!IsAssumptionOrConclusion(statement)) oRaiseError(Message::OdeNeedsEquations);
    Term equation = StatementBody(statement);
    if (!Is(equation, Kind::Equal)) RaiseErrorAtTerm(Message::OdeNeedsEquations, equation);
    const auto [dependent, independent] = ReadLeftSide(Child(equation, 0));
    // The first equation sets the independent variable, and the later ones must share it.
    if (system.independent && !TermsEqual(system.independent, independent))
      RaiseErrorAtTerm(Message::OdeNeedsDerivative, Child(equation, 0));
    system.equations.push_back({dependent, Child(equation, 1), statement});
    system.independent = independent;
  }
  return system;
}

OdeSolution IntegrateOde(const OdeSystem& system, const OdeSettings& settings) {
  if (settings.points < 1) oRaiseError(Message::NumberOutOfRange);
  OdeSolution solution;
  State y(system.equations.size());
  for (size_t i = 0; i < y.size(); ++i) {
    const OdeEquation& equation = system.equations[i];
    Term table = solution.tables.emplace_back(
        NewRealTable(settings.start, settings.separation, settings.points));
    SetChild(table, 0,
             MakeFunctionReference(CopyTerm(equation.dependent), CopyTerm(system.independent)));
    y[i] = TableCells(table)[0] = equation.initialValue;
  }

  // The theory of the first statement serves for all equations, so the system must not be empty.
  const ScopedSet context(gNameContextTheory, EnclosingTheory(system.equations.front().statement));
  const MemoSession session;
  OdeStepper stepper(system);
  int row = 1;
  try {
    for (; row < settings.points; ++row) {
      const double t = (row - 1) * settings.separation + settings.start;
      if (settings.method == OdeMethod::Euler) {
        y = stepper.eulerStep(t, y, settings.separation);
      } else {
        std::optional<State> next = stepper.rungeKutta(t, y, settings.separation);
        // At a pole the integration stops without an error, and the remaining rows keep the NaN
        // that the tables were made with.
        if (!next) break;
        y = std::move(*next);
      }
      for (size_t i = 0; i < y.size(); ++i) TableCells(solution.tables[i])[row] = y[i];
    }
  } catch (const oError& error) {
    if (row == 1) throw;
    solution.error = error.id;
  }
  return solution;
}

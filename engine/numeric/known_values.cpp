#include "engine/numeric/known_values.h"

#include <algorithm>
#include <memory>
#include <string>
#include <unordered_map>

#include "engine/numeric/handlers.h"
#include "engine/terms/error_term.h"
#include "engine/terms/memo.h"
#include "engine/terms/sources.h"
#include "portable/runtime/scoped.h"

namespace {

class KnownValue {
 public:
  // Whether an evaluation would now give the same.
  bool holds() const {
    // Each computing statement needs the sources, and the innermost integrals are the roughest.
    if (cells_.empty() || grounds_.unsteady || statement_ != gComputingStatement ||
        integrals_ > gIntegrationLevel || defaultIncrements_ > gAllowDefaultIncrement ||
        undefinedNames_ > gShapeProbe)
      return false;
    // A constant is rounded alike each time, so it need not be shaken.
    const bool isOtherShake = shake_ != gRoundingProbe;
    if (isOtherShake && shake_) return false;
    return std::ranges::equal(grounds_.places, lent_, [&](const auto* place, const auto& lent) {
      return *place == lent && !(isOtherShake && lent);
    });
  }

  StackValue value() { return {cells_.data()}; }

  const Grounds& grounds() const { return grounds_; }

  // Empty ones, whose memory can be used again.
  Grounds takeGrounds() {
    forget();
    grounds_.places.clear();
    return {std::move(grounds_.places)};
  }
  void restOn(Grounds grounds) {
    forget();
    grounds_ = std::move(grounds);
  }

  void keep(StackValue value) {
    cells_.assign(value.cells, value.cells + value.cellCount());
    lent_.clear();
    for (const TemporaryValue* place : grounds_.places) lent_.push_back(*place);
    statement_ = gComputingStatement;
    integrals_ = gIntegrationLevel;
    shake_ = gRoundingProbe;
    defaultIncrements_ = gAllowDefaultIncrement;
    undefinedNames_ = gShapeProbe;
  }
  void forget() { cells_.clear(); }

  std::uint64_t openSince = 0;  // changes of the grounds when its evaluation began

 private:
  std::vector<StackCell> cells_;
  Grounds grounds_;
  std::vector<TemporaryValue> lent_;  // at the places of the grounds
  Term statement_ = nullptr;
  int integrals_ = 0;
  int shake_ = 0;
  bool defaultIncrements_ = false;
  bool undefinedNames_ = false;
};

// Shared with the evaluations under way, since a separate memory inside one begins with none.
using KnownValues = std::unordered_map<const VarRecord*, std::shared_ptr<KnownValue>>;
PerComputation<KnownValues> gKnownValues;

constexpr std::size_t kMostCalls = 1 << 16;
PerComputation<std::unordered_map<std::string, KnownValue>> gKnownCalls;

// Of the function, the starts that count, the shake and the arguments, which are shaken, too.
std::string KeyOfCall(const VarRecord& function, int arguments) {
  std::string key;
  const auto add = [&](const auto& part) {
    key.append(reinterpret_cast<const char*>(&part), sizeof part);
  };
  add(&function);
  add(gTriedStart);
  add(gRoundingProbe);
  for (int i = 0; i < arguments; ++i) {
    const StackValue argument = ValueAtDepth(i);
    add(argument.shape());
    for (int cell = 1; cell < argument.cellCount(); ++cell) add(argument.cells[cell].number);
  }
  return key;
}

}  // namespace

bool Grounds::has(const TemporaryValue& place) const {
  return std::ranges::binary_search(places, &place);
}

void Grounds::add(const TemporaryValue& place) {
  const auto at = std::ranges::lower_bound(places, &place);
  if (at == places.end() || *at != &place) places.insert(at, &place);
}

void Grounds::add(const Grounds& others) {
  for (const TemporaryValue* place : others.places) add(*place);
  unsteady |= others.unsteady;
}

void Grounds::remove(const TemporaryValue& place) { std::erase(places, &place); }

void PushValueOnce(const VarRecord& name, Term definition) {
  const MemoSession session;
  std::shared_ptr<KnownValue>& listed = (*gKnownValues)[&name];
  if (!listed) listed = std::make_shared<KnownValue>();
  if (listed->holds()) {
    if (gGrounds) gGrounds->add(listed->grounds());
    return PushCopy(listed->value());
  }
  if (listed->openSince == gChangesOfGrounds)
    RaiseErrorAtTerm(Message::CircularDefinition, definition);
  const std::shared_ptr<KnownValue> shared = listed;
  KnownValue& known = *shared;
  {
    const ScopedSet open(known.openSince, gChangesOfGrounds);
    // Not in place: the definition may come back to the name, with another value of its variable.
    Grounds grounds = known.takeGrounds();
    // Also after an error, which may be caught within the definition around this one.
    const ScopeExit handOn([&, outer = gGrounds] {
      if (outer) outer->add(grounds);
      known.restOn(std::move(grounds));
    });
    const ScopedSet inner(gGrounds, &grounds);
    EvaluateTerm(definition);
  }
  known.keep(TopEntry());
}

void PushCallOnce(const VarRecord& function, int arguments, std::uint32_t own,
                  const std::function<void()>& evaluate) {
  const MemoSession session;
  std::string key = KeyOfCall(function, arguments);
  if (const auto at = (*gKnownCalls).find(key); at != (*gKnownCalls).end() && at->second.holds()) {
    if (gGrounds) gGrounds->add(at->second.grounds());
    return PushCopy(at->second.value());
  }
  Grounds grounds;
  {
    const ScopeExit handOn([&, outer = gGrounds] {
      grounds.unsteady &= ~own;
      if (outer) outer->add(grounds);
    });
    const ScopedSet inner(gGrounds, &grounds);
    evaluate();
  }
  if ((*gKnownCalls).size() >= kMostCalls) (*gKnownCalls).clear();
  KnownValue& known = (*gKnownCalls)[std::move(key)];
  known.restOn(std::move(grounds));
  known.keep(TopEntry());
}

std::shared_ptr<void> SetKnownValuesAside() {
  return std::make_shared<ScopedSet<KnownValues>>(*gKnownValues, KnownValues());
}

void ForgetKnownValues() {
  (*gKnownCalls).clear();
  for (auto& [name, known] : *gKnownValues) known->forget();
}

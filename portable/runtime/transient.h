// Globals that belong to the command in progress. Work that interrupts a person, such as a
// recompute, sets them all aside at once, so that no result depends on what happened before.
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "portable/runtime/scoped.h"

// While one lives, every transient global has its first value; afterwards the one it had before.
class [[nodiscard]] TransientsSetAside {
 public:
  TransientsSetAside() {
    for (const auto& variable : Variables()) saved_.push_back(variable->setAside());
  }

 private:
  template <class T>
  friend T& Transient(T first);

  struct Variable {
    virtual ~Variable() = default;
    // The value comes back when the result is destroyed.
    virtual std::shared_ptr<void> setAside() = 0;
  };

  template <class T>
  struct VariableOf : Variable {
    explicit VariableOf(T firstValue) : first(firstValue), value(std::move(firstValue)) {}
    std::shared_ptr<void> setAside() override {
      return std::make_shared<ScopedSet<T>>(value, first);
    }
    const T first;
    T value;
  };

  // Never destroyed, since the destructors of other globals may still read them.
  static std::vector<std::unique_ptr<Variable>>& Variables() {
    static auto& variables = *new std::vector<std::unique_ptr<Variable>>;
    return variables;
  }

  std::vector<std::shared_ptr<void>> saved_;
};

// Declares such a global: `inline bool& gInPlaceCompute = Transient(false);`
template <class T>
T& Transient(T first) {
  auto variable = std::make_unique<TransientsSetAside::VariableOf<T>>(std::move(first));
  T& value = variable->value;
  TransientsSetAside::Variables().push_back(std::move(variable));
  return value;
}

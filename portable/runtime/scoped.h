// State that is set for a while and comes back on every way out.
#pragma once

#include <type_traits>
#include <utility>

// Gives a variable a value (or only remembers it) and restores the old one at the scope's end.
template <class T>
class [[nodiscard]] ScopedSet {
 public:
  explicit ScopedSet(T& variable) : variable_(variable), saved_(variable) {}
  ScopedSet(T& variable, std::type_identity_t<T> value)
      : variable_(variable), saved_(std::exchange(variable, std::move(value))) {}
  ScopedSet(const ScopedSet&) = delete;
  ScopedSet& operator=(const ScopedSet&) = delete;
  ~ScopedSet() { variable_ = std::move(saved_); }

  const T& saved() const { return saved_; }

 private:
  T& variable_;
  T saved_;
};

// Runs an action, which must not raise, at the scope's end unless it was dismissed.
template <class Action>
class [[nodiscard]] ScopeExit {
 public:
  explicit ScopeExit(Action action) : action_(std::move(action)) {}
  ScopeExit(const ScopeExit&) = delete;
  ScopeExit& operator=(const ScopeExit&) = delete;
  ~ScopeExit() {
    if (armed_) action_();
  }

  void dismiss() { armed_ = false; }

 private:
  Action action_;
  bool armed_ = true;
};

// One row of the struct through which a room calls the rooms above it, which fill it at start-up.
#pragma once

#include <functional>
#include <type_traits>
#include <utility>

// An unfilled row does nothing and gives the empty result: false, null, none, Cancel.
template <class Signature>
class Upcall;

template <class Result, class... Arguments>
class Upcall<Result(Arguments...)> {
 public:
  using Target = std::function<Result(Arguments...)>;

  Upcall() = default;
  template <class Function>
  requires(!std::is_same_v<Function, Upcall> && std::is_constructible_v<Target, Function>)
      Upcall(Function function)
      : target_(std::move(function)) {}

  explicit operator bool() const { return bool(target_); }
  Result operator()(Arguments... arguments) const {
    return target_ ? target_(std::forward<Arguments>(arguments)...) : Result();
  }

 private:
  Target target_;
};

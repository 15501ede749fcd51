// The owner of a temporary term, which frees it when an error passes.
#pragma once

#include <utility>

#include "engine/terms/term.h"

class OwnedTerm {
 public:
  OwnedTerm() = default;
  explicit OwnedTerm(Term term) : term_(term) {}
  OwnedTerm(OwnedTerm&& other) noexcept : term_(other.release()) {}
  OwnedTerm& operator=(OwnedTerm&& other) noexcept {
    reset(other.release());
    return *this;
  }
  ~OwnedTerm() { reset(); }

  // Lends the term. Whatever takes a term over must be given release() instead.
  Term get() const { return term_; }
  operator Term() const { return term_; }

  [[nodiscard]] Term release() { return std::exchange(term_, nullptr); }
  void reset(Term term = nullptr) noexcept {
    Term old = std::exchange(term_, term);
    if (old && old != term) FreeTermIfOrphan(old);
  }

 private:
  Term term_ = nullptr;
};

// The value of a name is computed once within a computation (MemoSession), and again only after a
// change of what it rests on: a value that a name is lent, an argument ?x, chance.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "engine/names/names.h"
#include "engine/terms/owned.h"
#include "portable/runtime/transient.h"

// What a value rests on, besides the statements. What its own integrals, sums and functions give to
// their variables is none of it.
struct Grounds {
  static constexpr std::uint32_t kChance = 1u << 31;
  static constexpr std::uint32_t argument(char letter) { return 1u << (letter - 'a'); }

  bool has(const TemporaryValue& place) const;
  void add(const TemporaryValue& place);
  void add(const Grounds& others);
  void remove(const TemporaryValue& place);

  // Where names have what they are lent, also when that is nothing; in order.
  std::vector<const TemporaryValue*> places;
  std::uint32_t unsteady = 0;  // arguments and chance, for which no value is kept
};

// Of the definition that is being evaluated; null outside of definitions.
inline Grounds* gGrounds = nullptr;

// Counts what may make the next look at a definition differ from the last: each value that is lent
// or taken back, each argument and random number that is read.
inline std::uint64_t& gChangesOfGrounds = Transient<std::uint64_t>(1);

inline void NoteRead(const TemporaryValue& place) {
  if (gGrounds) [[unlikely]]
    gGrounds->add(place);
}
inline void NoteUnsteady(std::uint32_t read) {
  ++gChangesOfGrounds;
  if (gGrounds) gGrounds->unsteady |= read;
}

// f(3) = 7, while it is found out whether f(3) has a value by what stands before that.
inline Term& gTriedStart = Transient<Term>(nullptr);

// Pushes the value of a name, which has that definition. Raises when this leads back to the name
// with nothing changed.
void PushValueOnce(const VarRecord& name, Term definition);
// The same for a call of a function that calls itself or takes long. Its arguments are the top
// values, which its own letters read.
void PushCallOnce(const VarRecord& function, int arguments, std::uint32_t own,
                  const std::function<void()>& evaluate);
// Until the result is destroyed, names are evaluated anew.
std::shared_ptr<void> SetKnownValuesAside();
// After a statement has been working only for a trial.
void ForgetKnownValues();

// Definitions that have an equal form which rounds less; null for those that have none.
using BetterForms = std::unordered_map<Term, OwnedTerm>;
inline const BetterForms*& gBetterForms = Transient<const BetterForms*>(nullptr);

// What to evaluate for a definition.
inline Term BestFormOf(Term definition) {
  if (!gBetterForms) return definition;
  const auto found = gBetterForms->find(definition);
  return found != gBetterForms->end() && found->second ? found->second.get() : definition;
}

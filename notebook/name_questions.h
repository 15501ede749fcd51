// Which undeclared names a command asks about: those that it needs. A question about another line
// would come as a surprise, and come again after Cancel.
#pragma once

#include <cstdint>
#include <optional>
#include <unordered_set>
#include <vector>

#include "engine/terms/term.h"
#include "notebook/undo.h"
#include "portable/runtime/scoped.h"

// While one lives, only names that the statements read are asked about: in their own formulas and
// in what defines those. The others stay open for a later command. Without one, all are. The parts
// of a larger command have no say.
class [[nodiscard]] NameQuestions {
 public:
  explicit NameQuestions(std::vector<Term> statements);
  NameQuestions(const NameQuestions&) = delete;
  ~NameQuestions();

  static bool include(Term name);
  // When nothing else comes of the command, Undo takes the declaration back.
  static void noteDeclared(Term declaration);

 private:
  bool isRead(Term statement);

  const std::vector<Term> statements_;
  std::optional<std::unordered_set<Term>> read_;  // once a name has been met
  bool leftOpen_ = false;
  const std::uint64_t undoListBefore_ = UndoListNumber();
  std::vector<Term> declared_;
  static inline NameQuestions* current = nullptr;
  const ScopedSet<NameQuestions*> asCurrent_{current, current ? current : this};
};

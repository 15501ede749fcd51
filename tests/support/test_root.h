// A notebook's root to compute in, without a notebook.
#pragma once

#include <string_view>

#include "engine/names/names.h"
#include "engine/terms/host.h"
#include "engine/terms/options.h"
#include "engine/terms/owned.h"
#include "engine/terms/questions.h"
#include "portable/runtime/scoped.h"
#include "tests/support/notation.h"

// While it lives it is the current root and the name context, with the default options. It declares
// every predefined name, the Variables x y z a b u w t, the Constants c k, the Matrices A B M and
// the Function f. Options and host calls that a test changes come back afterwards.
class TestRoot {
 public:
  TestRoot();
  ~TestRoot();

  Term root() const { return root_; }

  // Appends an assumption, not a working one, to the theory (null: the root) and returns it.
  Term assume(std::string_view body, Term theory = nullptr);
  // Makes such an assumption working, with the checks of the command. I(m1x2(x,y)) declares x and y
  // independent of each other.
  Term let(std::string_view body, Term theory = nullptr);
  // Removes all statements but the declarations.
  void clearStatements();

 private:
  void bindStatements();

  OwnedTerm root_;
  EngineOptions options_;
  ScopedSet<Term> currentRoot_{gCurrentNotebookRoot};
  ScopedSet<Term> context_{gNameContextTheory};
  ScopedSet<EngineOptions*> currentOptions_{gEngineOptions, &options_};
  ScopedSet<EngineHost> host_{gEngineHost};
  ScopedSet<bool> repeatSimplify_{gRepeatSimplify, true};
  ScopedSet<bool> autoCasing_{gAutoCasing, false};
  ScopedSet<std::int32_t> answers_{gDialogAnswers, kNoDialogAnswers};
  ScopedSet<Message> shown_{gLastShownMessage, Message::None};
};

// The class of a term, and which factors of a product may change places.
#pragma once

#include <forward_list>

#include "engine/terms/predefined.h"
#include "engine/terms/term.h"
#include "portable/runtime/scoped.h"

// None for null and for statements. Binds undeclared names on its way.
NameClass TermClass(Term term);
// Whether a name may be called: f, log_2, and the f_1 of f_1(x), which by itself is a value.
bool NamesFunction(Term name);
// Whether only the index makes a name of the user's: v_0 beside v(t), the current i_1, a diameter
// d_1. But x_1 may be an element of x.
bool IsNameByIndex(Term name);

// While it lives, a computation takes the names that it was given for another class.
class AssumedClasses {
 public:
  void add(Term name, NameClass assumed);

 private:
  std::forward_list<ScopedSet<NameClass>> classes_;  // the latest is given back first
};

bool TermsCommute(Term a, Term b);

// The class of a term, and which factors of a product may change places.
#pragma once

#include "engine/terms/predefined.h"
#include "engine/terms/term.h"

// None for null and for statements. Binds undeclared names on its way.
NameClass TermClass(Term term);
// Whether a name may be called: f, log_2, and the f_1 of f_1(x), which by itself is a value.
bool NamesFunction(Term name);
// Whether only the index makes a name of the user's: v_0 beside v(t), the current i_1, a diameter
// d_1. But x_1 may be an element of x.
bool IsNameByIndex(Term name);

bool TermsCommute(Term a, Term b);

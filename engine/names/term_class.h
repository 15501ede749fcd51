// The class of a term, and which factors of a product may change places.
#pragma once

#include "engine/terms/predefined.h"
#include "engine/terms/term.h"

// None for null and for statements. Binds undeclared names on its way.
NameClass TermClass(Term term);

bool TermsCommute(Term a, Term b);

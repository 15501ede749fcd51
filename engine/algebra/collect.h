// The Collect command's regrouping of a term.
#pragma once

#include "engine/terms/term.h"

// A sum: common factors out, the rest by powers of its main variable. A product: one power for
// each factor. A small power: written out. An evaluated indefinite integral: a definite one.
// Consumes the term.
Term CollectStep(Term term);

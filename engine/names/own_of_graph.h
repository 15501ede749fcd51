// A graph can have a definition for its own: a working conclusion in it that follows a statement of
// the page. Only its plots read that. The statements of the page go on meaning the page's names.
// One that follows a table is only the name that the table has there.
#pragma once

#include "engine/terms/term.h"

bool IsOwnOfGraph(Term definition);
// Where the lookup of a variable begins: in `gNameContextTheory` or, when a statement of the page
// reads what that graph has for its own, around the graph.
Term TheoryOfLookup(Term variable);
// The statement itself when it is a table, or the one that such a conclusion follows; else null.
Term TableBehind(Term statement);

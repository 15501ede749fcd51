// What must hold of the program whenever it waits for the user. Each check throws
// std::runtime_error with the first thing that is wrong.
#pragma once

#include <string>

class Notebook;

// Parents and indexes agree; selection, sources, names and pending work point into the tree.
void CheckLinks(const Notebook& notebook);
// Its text can be read again, and then gives the same text.
void CheckRoundTrip(const Notebook& notebook);
// What its conclusions claim without a mark follows from their sources.
void CheckClaims(const Notebook& notebook);
// Laying out everything anew moves nothing, and its window shows what painting it anew shows.
void CheckScreen(Notebook& notebook);

// Its statements as they would be saved.
std::string RecordsOf(const Notebook& notebook);

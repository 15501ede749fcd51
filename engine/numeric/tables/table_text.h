// The values of a table as plain text, one entry a line, as data files, the clipboard and the
// notebook file hold them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/terms/owned.h"
#include "portable/runtime/streams.h"

// Whether there is a number outside of words.
bool HoldsNumber(std::string_view text);

void WriteTableValuesText(Term table, oOStream& out);

// Into a file, which an error leaves as it was.
void SaveTableValues(Term table, const std::string& path);

// Replaces the table's values; an extra first column gives its start and step. With a limit, as
// inside a notebook, reading stops at that many entries. Values read before an error stay.
void ReadTableValues(Term table, oIStream& in, std::optional<int> limit = {});

// What another program wrote, as `ReadTableValues` takes it: decimal commas as points, without a
// heading, and with a "?" in cells without a value, so that each other stays in its column. Columns
// without any are left out: such tabs only align the others.
std::string ReadableCells(std::string_view text);

// A matrix of the numbers as they are written. Null for uneven rows, and for what may as well be a
// table: evenly spaced points and at most two columns of values, or more rows than a matrix may
// have.
OwnedTerm NewMatrixFromText(std::string_view cells, bool mayBeTable);

// A new real table of the text or, when it has a third column, a complex table.
Term NewTableFromText(std::string_view text);

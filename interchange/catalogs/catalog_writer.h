// Expressions as text, spelled entirely by the strings of gCatalog.
#pragma once

#include <string>
#include <string_view>

#include "boxes/expr.h"

class oOStream;

// Lines end in CR LF. A catalog that asks for a drawing or a size lays the box out anew. Raises
// UnbalancedCatalogStyles.
std::string WriteCatalogText(eExpr& box, const PortColor& background = kNoBackground);

// With the escapes for characters decoded and all others as they stand; at most 255 bytes.
std::string DecodeCatalogString(int table, int index);

std::string MadeWithParameter();
// The maker, size and background of a plug-in tag for one equation. Lays the box out in points.
void WriteEquationTagParameters(oOStream& out, eExpr& box);

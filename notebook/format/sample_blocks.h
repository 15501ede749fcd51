// The sampled points of a plot, as the blocks "%s index size" of its record. They are only a cache:
// a plot without them is sampled again.
#pragma once

#include <string_view>

#include "engine/terms/term.h"
#include "portable/runtime/streams.h"

inline constexpr std::string_view kSampleBlockMark = "%s ";

void WriteSampleBlocks(oOStream& out, Term plot);
// Blocks that are damaged or do not suit the plot are dropped.
void ReadSampleBlocks(Term plot, std::string_view blocks);

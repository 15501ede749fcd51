// Commas and points in the numbers of other programs.
#pragma once

#include <string>
#include <string_view>

// Decimal commas become points, and signs between thousands are left out, where the text tells that
// they are such. "1,234.5" could be two numbers as well: where nothing tells, it becomes a "?".
std::string WithDecimalPoints(std::string_view text);

// Whether "1,5" stands alone in each line, so that it could be one number or two. Where another
// line tells, it is settled by the above.
bool MayHaveDecimalCommas(std::string_view text);

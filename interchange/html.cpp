/*
 * Replaces HTML's special signs by entities and copies all other characters.
 */
#include "interchange/html.h"

std::string HtmlEscapeText(std::string_view text) {
  std::string escaped;
  for (const char& c : text)
    escaped += HtmlEntityOf(c).empty() ? std::string_view(&c, 1) : HtmlEntityOf(c);
  return escaped;
}

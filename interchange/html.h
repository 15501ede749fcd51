// Text in HTML, between tags and in the quotation marks of an attribute.
#pragma once

#include <string>
#include <string_view>

// What stands for one of HTML's own signs; empty for any other character.
constexpr std::string_view HtmlEntityOf(char c) {
  switch (c) {
    case '"': return "&quot;";
    case '&': return "&amp;";
    case '<': return "&lt;";
    case '>': return "&gt;";
    default: return {};
  }
}

std::string HtmlEscapeText(std::string_view text);

// One line of a menu or dialog resource, read word by word.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class ResourceLine {
 public:
  explicit ResourceLine(std::string_view line);

  int indent() const { return indent_; }
  bool atEnd() const { return rest_.empty(); }

  // Each takes the next word only when it is of that form.
  bool take(std::string_view word);
  std::optional<int> number();
  std::optional<std::string> text();
  std::string_view word();

  int requireNumber();
  std::string requireText();
  // Throws std::invalid_argument with the line.
  [[noreturn]] void reject() const;

 private:
  void skip(std::size_t count);

  std::string_view line_;
  std::string_view rest_;
  int indent_;
};

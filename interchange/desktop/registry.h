// The tree of keys in which programs tell each other of their document classes. Here it is one
// text file of the user's.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

class Registry {
 public:
  // What is missing or damaged in the text is left out.
  explicit Registry(const std::string& text = {});
  std::string text() const;

  // A key is a path parted by backslashes, in any case; it is made together with those above it.
  // The empty name is the key's default value.
  void SetClassesRootValue(const std::string& key, const std::string& subKey,
                           const std::optional<std::string>& value, const std::string& name = {});
  // Not called yet.
  std::optional<std::string> value(const std::string& key, const std::string& name = {}) const;
  // False when there is no such key.
  bool DeleteRegistryTree(const std::string& key);

 private:
  struct AnyCase {
    bool operator()(const std::string& a, const std::string& b) const;
  };
  using Values = std::map<std::string, std::string, AnyCase>;

  std::map<std::string, Values, AnyCase> keys_;
};

// The notebook as a class that can be embedded, and as the type of its files.
void RegisterOleServer(Registry& registry, const std::string& program);
// The files' extensions with their content types.
void RegisterNotebookFileTypes(Registry& registry, const std::string& program);

/*
 * Keeps a registry in memory as one flat sorted map from full key paths to named values, reads and
 * writes it as quoted lines of text, and fills it with the entries of the notebook class. Every
 * change goes through SetClassesRootValue, which also makes the keys above, or through
 * DeleteRegistryTree, which takes the keys below along, so no key stands without its parents. The
 * two registering functions clear old keys before they write and share the notebook's type key,
 * where the later call decides title, icon and command.
 */
#include "interchange/desktop/registry.h"

#include <strings.h>

#include <iomanip>
#include <sstream>
#include <vector>

#include "interchange/embedding/object_storage.h"
#include "portable/ui/file_kinds.h"

namespace {

constexpr char kSeparator = '\\';
constexpr char kType[] = "quorvane";
constexpr char kClassId[] = "{7E31A9C4-2D58-4B0F-8E67-C5D9104A3B82}";

struct Entry {
  const char* subKey;
  // Left out of a list, as in {"Insertable"}, it is an empty string, so that key gets an empty
  // default value rather than none.
  std::string value;
};

void SetAll(Registry& registry, const std::string& key, const std::vector<Entry>& entries) {
  for (const auto& [subKey, value] : entries) registry.SetClassesRootValue(key, subKey, value);
}

void RegisterType(Registry& registry, const char* title, const std::string& program) {
  // By the Windows convention, the number after the comma picks an icon within the program file,
  // and %1 stands for the document to open.
  SetAll(
      registry, kType,
      {{"", title}, {"DefaultIcon", program + ",1"}, {R"(shell\open\command)", program + " %1"}});
}

}  // namespace

// Spellings that differ only in case meet in one key or name, and the map keeps the spelling that
// came first.
bool Registry::AnyCase::operator()(const std::string& a, const std::string& b) const {
  return strcasecmp(a.c_str(), b.c_str()) < 0;
}

// Each line is: "key", or "key" "name" "value".
Registry::Registry(const std::string& text) {
  std::istringstream in(text);
  // After a key that stands alone comes the newline, after one with a value a space. A name or
  // value that can't be read fails the stream, which ends the loop and drops the rest of the text.
  for (std::string key, name, value; in >> std::quoted(key);) {
    if (in.peek() != ' ')
      SetClassesRootValue(key, {}, std::nullopt);
    else if (in >> std::quoted(name) >> std::quoted(value))
      SetClassesRootValue(key, {}, value, name);
  }
}

std::string Registry::text() const {
  std::ostringstream out;
  for (const auto& [key, values] : keys_) {
    // A key without values needs a line of its own, or it would be lost when the text is read
    // back.
    if (values.empty()) out << std::quoted(key) << '\n';
    for (const auto& [name, value] : values)
      out << std::quoted(key) << ' ' << std::quoted(name) << ' ' << std::quoted(value) << '\n';
  }
  return out.str();
}

void Registry::SetClassesRootValue(const std::string& key, const std::string& subKey,
                                   const std::optional<std::string>& value,
                                   const std::string& name) {
  const std::string path = subKey.empty() ? key : key + kSeparator + subKey;
  // For quorvane\shell\open\command this makes quorvane, quorvane\shell and quorvane\shell\open.
  // Those that exist already keep their values.
  for (auto end = path.find(kSeparator); end != path.npos; end = path.find(kSeparator, end + 1))
    keys_.try_emplace(path.substr(0, end));
  Values& values = keys_[path];
  if (value) values[name] = *value;
}

std::optional<std::string> Registry::value(const std::string& key, const std::string& name) const {
  const auto found = keys_.find(key);
  if (found == keys_.end() || !found->second.contains(name)) return std::nullopt;
  return found->second.at(name);
}

bool Registry::DeleteRegistryTree(const std::string& key) {
  // The closing separator spares siblings: deleting .vdn must not take .vdnx.
  const std::string below = key + kSeparator;
  std::erase_if(keys_, [&](const auto& each) {
    return oSameTextNoCase(each.first.substr(0, below.size()), below);
  });
  return keys_.erase(key) > 0;
}

void RegisterOleServer(Registry& registry, const std::string& program) {
  const std::string expression = ClipboardFormatName(cfExpression);
  // Removes subkeys of an earlier registration that the entries below would not overwrite.
  registry.DeleteRegistryTree(kType);
  for (const char* extension : {".exp", ".fmx"})
    registry.SetClassesRootValue(extension, {}, "expr");
  for (const char* extension : {".vdp", ".vdn"}) registry.SetClassesRootValue(extension, {}, kType);
  RegisterType(registry, kFullUserType, program);
  SetAll(
      registry, kType,
      {
          {"CLSID", kClassId},
          {"Insertable"},
          {"protocol"},
          {R"(protocol\StdExecute)"},
          {R"(protocol\StdExecute\Server)", program},
          {R"(protocol\StdFileEditing)"},
          {R"(protocol\StdFileEditing\RequestDataFormats)", "Native,CF_METAFILPICT," + expression},
          {R"(protocol\StdFileEditing\Server)", program},
          {R"(protocol\StdFileEditing\SetDataFormats)", "Native," + expression},
          {R"(protocol\StdFileEditing\verb)"},
          {R"(protocol\StdFileEditing\verb\0)", "Edit"},
      });
  // Type and class refer to each other: CLSID under the type holds the class id, and ProgId here
  // names the type, so the two must change together.
  SetAll(registry, std::string("CLSID") + kSeparator + kClassId,
         {
             {"", kFullUserType},
             {"LocalServer", program},
             {"InProcHandler", "OLE2.DLL"},
             {"ProgId", kType},
             {"Insertable"},
             {"DefaultIcon", program + ",1"},
             // Name, menu flags, attributes.
             {"Verb"},
             {R"(Verb\0)", "&Edit,0,2"},
             {R"(Verb\-1)", "Show,0,0"},
             {R"(Verb\-2)", "Open,0,0"},
             {R"(Verb\-3)", "Hide,0,0"},
             {"AuxUserType"},
             {R"(AuxUserType\2)", kShortUserType},
             {R"(AuxUserType\3)", kFullUserType},
             {"MiscStatus", "16"},
             {R"(MiscStatus\1)", "17"},
             // Format, aspect, medium, direction.
             {"DataFormats"},
             {R"(DataFormats\GetSet)"},
             {R"(DataFormats\GetSet\0)", expression + ",1,1,3"},
             {R"(DataFormats\GetSet\1)", "Embed_Source,1,8,1"},
             {R"(DataFormats\GetSet\2)", "3,1,32,1"},
             {R"(DataFormats\GetSet\3)", "2,1,16,1"},
             {R"(DataFormats\GetSet\4)", "8,1,1,3"},
         });
}

void RegisterNotebookFileTypes(Registry& registry, const std::string& program) {
  for (const auto& [extension, contentType] :
       {std::pair{".vdn", "application/x-veridane"}, {".vdp", "plugin/x-veridane"}}) {
    registry.DeleteRegistryTree(extension);
    registry.SetClassesRootValue(extension, {}, kType);
    registry.SetClassesRootValue(extension, {}, contentType, "Content Type");
  }
  RegisterType(registry, "Quorvane Notebook", program);
}

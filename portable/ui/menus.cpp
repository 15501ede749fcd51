#include "portable/ui/menus.h"

#include <algorithm>
#include <map>

#include "platform/windows/window.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/library_strings.h"
#include "portable/ui/resource_line.h"

namespace {

using platform::Menu;
using platform::MenuItem;

constexpr int kIdsPerMenu = 256;
constexpr std::string_view kMainMenuFile = "menus/main.txt";

int MenuNumberOf(int id) { return id / kIdsPerMenu; }

class MenuParser {
 public:
  explicit MenuParser(std::string_view text) {
    for (const std::string_view line : oResourceLines(text))
      if (const ResourceLine words(line); !words.atEnd()) lines_.push_back(words);
  }

  // The lines indented deeper than `indent`; `lastId` counts on through unnumbered menus.
  void readItems(Menu& menu, int indent, int& lastId) {
    while (next_ < lines_.size() && lines_[next_].indent() > indent) {
      ResourceLine line = lines_[next_++];
      if (line.take("values")) {
        while (!line.atEnd()) menu.items.push_back(readBareValue(line, lastId));
        continue;
      }
      MenuItem item = line.take("menu") ? readPopup(line, lastId) : readItem(line, lastId);
      if (line.take("disabled")) item.enabled = false;
      if (line.take("checked")) item.checked = true;
      if (!line.atEnd()) line.reject();
      menu.items.push_back(std::move(item));
    }
  }

 private:
  MenuItem readPopup(ResourceLine& line, int& lastId) {
    MenuItem title{.popup = std::make_shared<Menu>()};
    const std::optional<int> number = line.number();
    title.text = line.requireText();
    if (!number) {
      readItems(*title.popup, line.indent(), lastId);
      return title;
    }
    title.id = ++lastId;
    title.popup->number = *number;
    int ownLastId = *number * kIdsPerMenu;
    readItems(*title.popup, line.indent(), ownLastId);
    return title;
  }

  static MenuItem readBareValue(ResourceLine& line, int& lastId) {
    if (line.take("-")) return {.id = ++lastId, .value = kMenuSeparatorValue};
    const int value = line.requireNumber();
    return {.id = ++lastId, .text = std::to_string(value), .value = value};
  }

  static MenuItem readItem(ResourceLine& line, int& lastId) {
    if (line.take("-")) return {.id = ++lastId, .value = kMenuSeparatorValue};
    lastId = line.number().value_or(lastId + 1);
    MenuItem item{.id = lastId, .text = line.requireText()};
    item.help = line.text().value_or("");
    if (line.take("=")) item.value = line.requireNumber();
    return item;
  }

  std::vector<ResourceLine> lines_;
  std::size_t next_ = 0;
};

struct ValueMenu {
  std::shared_ptr<Menu> menu;
  std::vector<int> values;
};
std::map<PopupMenu, ValueMenu> gPopupMenuCache;

void CollectValues(const Menu& menu, std::vector<int>& values) {
  for (const MenuItem& item : menu.items) {
    if (item.popup)
      CollectValues(*item.popup, values);
    else
      values.push_back(item.value);
  }
}

void LoadPopupMenus() {
  for (const ResourceFile& file : oResourceFilesIn("menus/")) {
    if (file.path == kMainMenuFile) continue;
    const std::shared_ptr<Menu> titles = oParseMenus(file.bytes);
    for (const MenuItem& title : titles->items) {
      ValueMenu& entry = gPopupMenuCache[PopupMenu(title.popup->number)];
      entry.menu = title.popup;
      CollectValues(*entry.menu, entry.values);
    }
  }
}

const ValueMenu* FindValueMenu(PopupMenu menu) {
  if (gPopupMenuCache.empty()) LoadPopupMenus();
  const auto found = gPopupMenuCache.find(menu);
  return found == gPopupMenuCache.end() ? nullptr : &found->second;
}

MenuItem* FindMainItem(int id) { return gMainMenu ? gMainMenu->findItem(id) : nullptr; }

MenuItem* FindPopupItem(int code) {
  Menu* menu = oLoadPopupMenu(PopupMenu(MenuNumberOf(code)));
  return menu ? menu->findItem(code) : nullptr;
}

struct DynamicCommand {
  int id;
  std::function<void()> callback;
  const void* owner;
};
std::vector<DynamicCommand> gMenuCommands;

auto FindCommand(MenuId menu, const void* owner) {
  return std::ranges::find_if(gMenuCommands, [&](const DynamicCommand& command) {
    return command.owner == owner && MenuNumberOf(command.id) == menu.value;
  });
}

// One more than the largest; when that would reach into the next menu, one that was given back.
int FreeId(const Menu& menu) {
  const int base = menu.number * kIdsPerMenu;
  int largest = base;
  for (const MenuItem& item : menu.items) largest = std::max(largest, item.id);
  if (MenuNumberOf(largest + 1) == menu.number) return largest + 1;
  for (int id = base + 1; id < base + kIdsPerMenu; ++id)
    if (std::ranges::count(menu.items, id, &MenuItem::id) == 0) return id;
  return 0;
}

int AppendCommand(MenuId number, std::string text, std::function<void()> callback,
                  const void* owner) {
  Menu* menu = gMainMenu ? gMainMenu->findMenu(number.value) : nullptr;
  const int id = menu ? FreeId(*menu) : 0;
  if (id == 0) return 0;
  menu->items.push_back({.id = id, .text = std::move(text)});
  gMenuCommands.push_back({id, std::move(callback), owner});
  return id;
}

std::string WithLiteralAmpersands(std::string_view text) {
  std::string escaped;
  for (const char c : text) escaped.append(c == '&' ? 2 : 1, c);
  return escaped;
}

}  // namespace

std::shared_ptr<Menu> oParseMenus(std::string_view text) {
  auto root = std::make_shared<Menu>();
  int lastId = 0;
  MenuParser(text).readItems(*root, -1, lastId);
  return root;
}

void oLoadMainMenu() {
  gMenuCommands.clear();
  gMainMenu = oParseMenus(ResourceBlock::load(kMainMenuFile).text());
  if (Menu* notebooks = gMainMenu->findMenu(kNotebookListMenu)) notebooks->items.clear();
  if (!gMainMenu->items.empty()) {
    const int help = gMainMenu->items.back().popup->number;
    const std::string about =
        oFormat(oLoadResString(LibraryString::AboutProduct), oLoadResString(ProductString::Name));
    oAddMenuSeparator(help, nullptr);
    oAddMenuCommand(
        help, about, [] { gShellCalls.menuCommand(kAboutCommand); }, nullptr);
  }
  oMainFrame().setMenuBar(gMainMenu);
}

void oFreeMenus() {
  gPopupMenuCache.clear();
  gMenuCommands.clear();
  gMainMenu.reset();
}

Menu* oFindMenuOfCommand(MenuId command) {
  return gMainMenu ? gMainMenu->findMenuHolding(command.value) : nullptr;
}

void oCheckMenuItem(MenuId command, bool checked) {
  if (MenuItem* item = FindMainItem(command.value)) item->checked = checked;
}

void oEnableMenuItem(MenuId command, bool enabled) {
  MenuItem* item = FindMainItem(command.value);
  if (!item) item = FindPopupItem(command.value);
  if (item) item->enabled = enabled;
}

void oEnableMenuTree(Menu& menu, bool enabled) {
  for (MenuItem& item : menu.items) {
    if (item.popup)
      oEnableMenuTree(*item.popup, enabled);
    else
      item.enabled = enabled;
  }
}

int oAddMenuCommand(MenuId menu, std::string_view text, std::function<void()> callback,
                    const void* owner) {
  if (text.empty()) return 0;
  return AppendCommand(menu, WithLiteralAmpersands(text), std::move(callback), owner);
}

void oAddMenuSeparator(MenuId menu, const void* owner) {
  AppendCommand(
      menu, {}, [] {}, owner);
}

void oRemoveMenuCommand(MenuId menu, const void* owner) {
  const auto command = FindCommand(menu, owner);
  if (command == gMenuCommands.end()) return;
  if (Menu* holder = oFindMenuOfCommand(command->id))
    std::erase_if(holder->items,
                  [id = command->id](const MenuItem& item) { return item.id == id; });
  gMenuCommands.erase(command);
}

void oCheckMenuCommand(MenuId menu, const void* owner, bool checked) {
  if (const auto command = FindCommand(menu, owner); command != gMenuCommands.end())
    oCheckMenuItem(command->id, checked);
}

bool oRunMenuCommandCallback(int id) {
  const auto command = std::ranges::find(gMenuCommands, id, &DynamicCommand::id);
  if (command == gMenuCommands.end()) return false;
  // A copy, since the command may remove itself.
  const std::function<void()> callback = command->callback;
  callback();
  return true;
}

std::span<const int> MenuValuesOf(PopupMenu menu) {
  const ValueMenu* entry = FindValueMenu(menu);
  return entry ? std::span<const int>(entry->values) : std::span<const int>();
}

int MenuValueCount(PopupMenu menu) { return static_cast<int>(MenuValuesOf(menu).size()); }

int oMenuCodeOfPosition(PopupMenu menu, int position) {
  return static_cast<int>(menu) * kIdsPerMenu + position + 1;
}

int oMenuCodeOfValue(PopupMenu menu, int value) {
  const std::span<const int> values = MenuValuesOf(menu);
  const auto found = std::ranges::find(values, value);
  return found == values.end() ? 0 : oMenuCodeOfPosition(menu, int(found - values.begin()));
}

int MenuValueOfCode(PopupMenu menu, int code) {
  const int position = code % kIdsPerMenu - 1;
  return position >= 0 && position < MenuValueCount(menu) ? MenuValuesOf(menu)[position] : 0;
}

Menu* oLoadPopupMenu(PopupMenu menu) {
  const ValueMenu* entry = FindValueMenu(menu);
  return entry ? entry->menu.get() : nullptr;
}

std::string oGetMenuItemText(int code) {
  const MenuItem* item = FindPopupItem(code);
  return item ? oWithoutMnemonics(item->text) : std::string();
}

std::string oWithoutMnemonics(std::string_view text) {
  std::string plain;
  for (std::size_t at = 0; at < text.size(); ++at) {
    if (text[at] == '&') ++at;
    if (at < text.size()) plain += text[at];
  }
  return plain;
}

void InitMenuButtonByCode(MenuButton& button, PopupMenu menu, int code) {
  button = {.value = MenuValueOfCode(menu, code), .menu = menu, .code = code};
}

void InitMenuButtonByValue(MenuButton& button, PopupMenu menu, int value) {
  button = {.value = value, .menu = menu, .code = oMenuCodeOfValue(menu, value)};
}

void SetColourButtonFromPortColor(const PortColor& colour, MenuButton& button) {
  constexpr int kOtherColourItem = 21267;
  const int item = oMenuCodeOfValue(PopupMenu::Color, PortColorToRGB(colour));
  InitMenuButtonByCode(button, PopupMenu::Color, item ? item : kOtherColourItem);
}

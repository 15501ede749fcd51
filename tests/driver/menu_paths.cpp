/*
 * Walks the main menu depth first, joins the text of each item to those of the menus above it, and
 * returns the id of the one item without a submenu whose path ends with the wanted texts.
 */
#include "menu_paths.h"

#include <stdexcept>
#include <vector>

#include "portable/ui/menus.h"

namespace {

constexpr std::string_view kStep = " > ";

std::string PlainText(const platform::MenuItem& item) {
  std::string text = oWithoutMnemonics(item.text.substr(0, item.text.find('\t')));
  text.erase(text.find_last_not_of(". ") + 1);
  return text;
}

void CollectItems(const platform::Menu& menu, const std::string& above, std::string_view wanted,
                  std::vector<int>& found) {
  for (const platform::MenuItem& item : menu.items) {
    // Starts with a step even at the top, so only whole texts match: "Open" fits " > File > Open"
    // but not " > File > Reopen".
    const std::string path = above + std::string(kStep) + PlainText(item);
    if (item.popup)
      CollectItems(*item.popup, path, wanted, found);
    else if (path.ends_with(std::string(kStep) + std::string(wanted)))
      found.push_back(item.id);
  }
}

}  // namespace

int MenuItemNamed(std::string_view path) {
  std::vector<int> found;
  CollectItems(*gMainMenu, {}, path, found);
  if (found.size() == 1) return found[0];
  throw std::runtime_error((found.empty() ? "there is no menu item \"" : "several items are \"") +
                           std::string(path) + '"');
}

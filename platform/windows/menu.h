// Menus are plain trees that the program owns and changes at will; the toolkit reads one afresh
// each time it opens.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/types.h"

namespace platform {

class Bitmap;
struct Menu;

struct MenuItem {
  int id = 0;
  std::string text;  // '&' marks the mnemonic, a tab begins the key's name; empty: a separator
  std::string help;
  bool checked = false;
  bool enabled = true;
  std::shared_ptr<Menu> popup;
  int value = 0;  // the program's own

  bool isSeparator() const { return text.empty(); }
};

// Draws the items of a menu in place of the toolkit.
struct MenuPainter {
  std::function<Size(const Menu&, const MenuItem&)> measure;
  std::function<void(const Menu&, const MenuItem&, bool selected, Bitmap&)> draw;
};

struct Menu {
  int number = 0;
  std::vector<MenuItem> items;
  const MenuPainter* painter = nullptr;
  int itemsPerColumn = 0;  // for a menu with a painter; 0: one column

  // Both search the nested popups too.
  MenuItem* findItem(int id);
  Menu* findMenu(int number);
  Menu* findMenuHolding(int id);
};

// Shows the menu at a point of the screen until the user is done: the id chosen, or 0.
int RunPopupMenu(const Menu& menu, Point onScreen);

}  // namespace platform

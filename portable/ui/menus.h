// The main menu, the popup menus with their values, and the button that shows such a menu.
//
// The files of resources/menus/ (main.txt is the menu bar, all others hold popups) are trees by
// indentation, with texts in double quotes as in the string tables:
//
//   menu 2 "&Edit"                                   a menu with its number
//     513 "&Undo\tCtrl+Z" "Takes back the last change."   id, text and, if any, help
//     -                                              a separator
//     menu 3 "&Select"                               a nested menu
//       769 "&All"
//     531 "&Unfinished" disabled                     also: checked
//
//   menu 47 "Style Change"
//     "Add" = 1                                      an item with a value, decimal or 0x...
//     values 2 3 - 4                                 items that have no text but their values
//     menu "More"                                    its items go on counting in the outer menu
//
// Items with values, and the separators among them, are numbered by position: menu * 256 + 1, ...
#pragma once

#include <functional>
#include <limits>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/windows/menu.h"
#include "portable/runtime/box_rect.h"
#include "portable/ui/menu_ids.h"
#include "portable/ui/ports/port_color.h"

class oWidget;

// The id of an item, or the number of a menu, from whichever enumeration names it.
struct MenuId {
  template <class T>
  requires std::is_enum_v<T> || std::is_integral_v<T>
  constexpr MenuId(T id) : value(static_cast<int>(id)) {}
  int value;
};

// The main menu. Without one, the operations on it do nothing.

inline std::shared_ptr<platform::Menu> gMainMenu;
inline constexpr int kNotebookListMenu = 9;
inline constexpr int kAboutCommand = 15999;

// A whole file of menus as the items of one menu; throws std::invalid_argument at a bad line.
std::shared_ptr<platform::Menu> oParseMenus(std::string_view text);
// Reads it, adds "About" to the last menu and gives it to the frame.
void oLoadMainMenu();
void oFreeMenus();

platform::Menu* oFindMenuOfCommand(MenuId command);
void oCheckMenuItem(MenuId command, bool checked);
// Also reaches the items of the popup menus.
void oEnableMenuItem(MenuId command, bool enabled);
void oEnableMenuTree(platform::Menu& menu, bool enabled);

// Commands that come and go while the program runs. Answers the new id, 0 when nothing was added.
int oAddMenuCommand(MenuId menu, std::string_view text, std::function<void()> callback,
                    const void* owner);
void oAddMenuSeparator(MenuId menu, const void* owner);
void oRemoveMenuCommand(MenuId menu, const void* owner);
void oCheckMenuCommand(MenuId menu, const void* owner, bool checked);
// False when the id is none of these commands.
bool oRunMenuCommandCallback(int id);

// Menus that the program draws itself: set a menu's painter to this.
platform::Size MeasureMenuItem(const platform::Menu& menu, const platform::MenuItem& item);
void DrawMenuItem(const platform::Menu& menu, const platform::MenuItem& item, bool selected,
                  platform::Bitmap& bitmap);
extern const platform::MenuPainter kOwnerDrawnMenu;

// Popup menus with values. A code is the id of the item at a position.

inline constexpr int kMenuSeparatorValue = std::numeric_limits<int>::min();
inline constexpr int kMenuOtherValue = -1;  // "Other...": always counts as a new choice

std::span<const int> MenuValuesOf(PopupMenu menu);
int MenuValueCount(PopupMenu menu);
int oMenuCodeOfPosition(PopupMenu menu, int position);
int oMenuCodeOfValue(PopupMenu menu, int value);  // 0 when no item has it
int MenuValueOfCode(PopupMenu menu, int code);    // 0 when there is no such item
platform::Menu* oLoadPopupMenu(PopupMenu menu);
std::string oGetMenuItemText(int code);  // as shown, without mnemonics
std::string oWithoutMnemonics(std::string_view text);

// Plain data. The box's descent is the distance from its top to the baseline of the text.
struct MenuButton {
  BoxRect box;
  int value = 0;
  PopupMenu menu = PopupMenu::None;
  int code = 0;
};

class oMeasurePort;
class oGraphPort;

void InitMenuButtonByCode(MenuButton& button, PopupMenu menu, int code);
void InitMenuButtonByValue(MenuButton& button, PopupMenu menu, int value);
void SetColourButtonFromPortColor(const PortColor& colour, MenuButton& button);  // not called yet
// Keeps the box's top left.
void SizeMenuButton(MenuButton& button, oMeasurePort& port, int font);
void DrawMenuButton(const MenuButton& button, oGraphPort& port, int font, int dx, int dy);

enum class MenuChoice { None = 0, Same = 1, Changed = 2 };
// Pops the menu up when the point lies on the button, which stands moved by (dx, dy).
MenuChoice TrackMenuButton(MenuButton& button, BoxPoint point, oWidget& widget, int dx, int dy);

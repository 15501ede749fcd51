/*
 * Builds and runs the menus of the toolbars: the list that switches them on and off, the menu of a
 * single toolbar, the popup of a button drawn as palette cells, and the dialog for a name. The
 * menu functions answer what platform::RunPopupMenu gives them and carry out nothing themselves.
 * Codes of cells serve as item ids in the button's popup, and toolbar commands in the others.
 */
#include "shell/palettes/toolbar_menus.h"

#include <algorithm>
#include <memory>

#include "boxes/editor/editor.h"
#include "platform/windows/menu.h"
#include "platform/windows/queue.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/dialogs/form.h"
#include "portable/ui/ports/native_port.h"
#include "shell/palettes/cell_drawing.h"
#include "shell/palettes/cell_table.h"
#include "shell/palettes/layouts.h"

namespace {

using platform::Menu;
using platform::MenuItem;

// The values are the ids of string resources, so the names without a number depend on their order:
// Rename is 29 and ShowAll is 33.
enum class ToolbarString { Hide = 27, DefaultName, Rename, Customize, HideAll = 32, ShowAll };

// To a menu, an empty text is a separator and "&" marks a key.
std::string AsItemText(std::string_view name) {
  std::string text;
  // A doubled "&" shows as one: "R&D" becomes "R&&D".
  for (const char character : name) text.append(character == '&' ? 2 : 1, character);
  return text.empty() ? " " : text;
}

Menu BuildToolbarListMenu(std::span<const ToolbarSlot> toolbars) {
  Menu menu;
  // The id carries the index, so the toolbar is found again by subtracting FirstToggle.
  for (int n = 0; n < std::ssize(toolbars); ++n)
    menu.items.push_back({.id = ToolbarCommand::FirstToggle + n,
                          .text = AsItemText(GetToolbarName(toolbars, n)),
                          .checked = toolbars[n].visible});
  if (std::ranges::any_of(toolbars, &ToolbarSlot::visible))
    menu.items.push_back({ToolbarCommand::HideAll, oLoadResString(ToolbarString::HideAll)});
  else
    menu.items.push_back({ToolbarCommand::ShowAll, oLoadResString(ToolbarString::ShowAll)});
  return menu;
}

// Prefers columns that come out full: 12 items give 3, 8 give 4, 10 give 5. A count such as 7 fits
// none and falls back to 3, with a short last column.
int ItemsPerColumn(int count) {
  for (const int rows : {3, 4, 5})
    if (count % rows == 0) return rows;
  return 3;
}

// An item's value is the width of its cell.
const platform::MenuPainter kCellMenu{
    .measure =
        [](const Menu&, const MenuItem& item) {
          constexpr platform::Size kMargins{10, 4};
          return platform::Size{item.value + kMargins.width, kCellSide + kMargins.height};
        },
    .draw =
        [](const Menu&, const MenuItem& item, bool selected, platform::Bitmap& bitmap) {
          oCanvasPort port(bitmap.canvas(), ToBoxRect(bitmap.bounds()));
          BoxRect box = port.bounds;
          // Takes half of the spare room off each side, so that the face keeps its cell's size in
          // the middle of the item.
          InsetBoxRect(box, (port.width - item.value) / 2, (port.height - kCellSide) / 2);
          DrawCellFace(port, CellOfCode(item.id), box, 1);
          if (selected) port.tintAsSelected(port.bounds);
        }};

}  // namespace

std::string GetToolbarName(std::span<const ToolbarSlot> toolbars, int n) {
  // The index counts from 0 and the default names from 1.
  return toolbars[n].name.value_or(oFormat(oLoadResString(ToolbarString::DefaultName), n + 1));
}

int RunToolbarListMenu(std::span<const ToolbarSlot> toolbars) {
  return platform::RunPopupMenu(BuildToolbarListMenu(toolbars), platform::Input().pointer);
}

int RunToolbarMenu(std::span<const ToolbarSlot> toolbars, int n) {
  // The name is a disabled heading, and the empty items are separators.
  const Menu menu{.items = {{.text = AsItemText(GetToolbarName(toolbars, n)), .enabled = false},
                            {},
                            {ToolbarCommand::Rename, oLoadResString(ToolbarString::Rename)},
                            {ToolbarCommand::Hide, oLoadResString(ToolbarString::Hide)},
                            {},
                            {.text = oLoadResString(ToolbarString::Customize),
                             .popup = std::make_shared<Menu>(BuildToolbarListMenu(toolbars))}}};
  return platform::RunPopupMenu(menu, platform::Input().pointer);
}

int ShowToolbarPopup(int code) {
  CollectTypingStyle();
  const PaletteGrid grid = OpenSubPalette(code);
  Menu menu{.painter = &kCellMenu};
  for (const GridSpan& button : ButtonsOf(grid)) {
    const int item = grid.at(button.first).code;
    // Blank cells are left out, and a code that stands in the grid twice gets one item, since the
    // answer is only its id.
    if (item == Command::None || menu.findItem(item)) continue;
    const char* tip = oLoadResString(TipOfCode(item));
    // The text is a space because an empty one would make a separator; the face itself comes from
    // kCellMenu, which needs the width in value.
    menu.items.push_back(
        {.id = item, .text = " ", .help = tip ? tip : "", .value = SpanBox(button, 1).width()});
  }
  // Also the way out for a code that opens no sub-palette, whose grid is empty.
  if (menu.items.empty()) return Command::None;
  menu.itemsPerColumn = ItemsPerColumn(int(menu.items.size()));
  return platform::RunPopupMenu(menu, platform::Input().pointer);
}

bool RunToolbarRenameDialog(std::string& name) {
  constexpr int kNameField = 360;
  constexpr std::size_t kLongestName = 239;
  if (!Form().text(kNameField, name).run(DialogId::RenameToolbar)) return false;
  // The minimum keeps resize from padding a shorter name with null characters.
  name.resize(std::min(name.size(), kLongestName));
  return true;
}

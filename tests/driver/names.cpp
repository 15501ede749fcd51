/*
 * Turns the names that a test uses into the numbers of menu items, dialogs, controls, commands and
 * messages. Each lookup gathers its candidates as numbers with names and hands them to one search,
 * which returns the number if exactly one candidate fits and otherwise throws, listing near names
 * or the rivals. Commands and messages come from included tables, and menu items from the main
 * menu as it is at the call. Dialogs are read from the resource files at the first need and then
 * kept.
 */
#include "names.h"

#include <algorithm>
#include <cctype>
#include <functional>
#include <iterator>
#include <map>
#include <set>
#include <stdexcept>
#include <tuple>
#include <vector>

#include "boxes/command_codes.h"
#include "examples/step_dialog.h"
#include "portable/runtime/message.h"
#include "portable/runtime/resources.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/menus.h"

namespace {

using platform::ControlKind;

constexpr std::string_view kStep = " > ";

// Menu items leave ownName out and so repeat their path there; dialogs put their file in it, and
// controls their kind and place.
struct Named {
  int value;
  std::string name;
  std::string ownName = name;  // which nothing else has
};

const std::vector<Named> kCommands = {
#include "command_names.inc"
};
const std::vector<Named> kMessages = {
#include "message_names.inc"
};

// How many letters must change before the wanted text stands somewhere in the other.
int Distance(std::string_view wanted, std::string_view text) {
  // The cast is needed because tolower is undefined for a negative char.
  const auto lower = [](char c) { return std::tolower(static_cast<unsigned char>(c)); };
  // best[i] is the cost of turning the wanted letters so far into some piece of the text that ends
  // before position i. It starts as all zeros, so the piece may begin anywhere for nothing.
  std::vector<int> best(text.size() + 1);
  for (const char letter : wanted) {
    // At the left edge there is no text to match, so each wanted letter costs one change. `before`
    // keeps the old value to the upper left, which the row is about to overwrite.
    int before = best[0]++;
    for (std::size_t i = 0; i < text.size(); ++i) {
      const int replaced = before + (lower(letter) != lower(text[i]));
      before = best[i + 1];
      best[i + 1] = std::min({replaced, before + 1, best[i] + 1});
    }
  }
  // The piece may end anywhere too: "isolat" costs 0 in "Compute > Isolate".
  return std::ranges::min(best);
}

std::string NearNames(std::string_view wanted, const std::vector<Named>& all) {
  constexpr int kListed = 4;
  // The order of the set is the ranking: fewer changes first, then shorter names, then the
  // alphabet. A name that equals its ownName enters only once.
  std::set<std::tuple<int, std::size_t, std::string>> nearest;
  for (const Named& one : all)
    for (const std::string& name : {one.name, one.ownName})
      if (!name.empty()) nearest.emplace(Distance(wanted, name), name.size(), name);
  std::string list;
  for (int left = kListed; const auto& [distance, size, name] : nearest)
    if (left-- > 0) list += (list.empty() ? "\"" : ", \"") + name + '"';
  return list;
}

// The one that has the wanted name, or another that fits.
int TheOnly(const std::string& kind, std::string_view wanted, const std::vector<Named>& all,
            const std::function<bool(std::string_view name)>& fits = {}) {
  // Two entries that fit are an error even if they carry the same number.
  std::vector<Named> found;
  std::ranges::copy_if(all, std::back_inserter(found), [&](const Named& one) {
    return one.ownName == wanted || (fits && fits(one.name));
  });
  if (found.size() == 1) return found[0].value;

  const std::string called = kind + " \"" + std::string(wanted) + '"';
  if (found.empty())
    throw std::runtime_error("there is no " + called + "; near are " + NearNames(wanted, all));
  std::string list;
  for (const Named& one : found) list += (list.empty() ? "" : ", ") + one.ownName;
  throw std::runtime_error("there is more than one " + called + ": " + list);
}

// A text of nothing but `ends` becomes empty, since npos + 1 is 0.
std::string Trimmed(std::string text, const char* ends) {
  text.erase(text.find_last_not_of(ends) + 1);
  return text.erase(0, text.find_first_not_of(' '));
}

// A submenu only lengthens the paths of what it holds and is no candidate itself. Items without
// text are left out, so they cannot turn up among the near names.
void CollectItems(const platform::Menu& menu, const std::string& above, std::vector<Named>& items) {
  for (const platform::MenuItem& item : menu.items) {
    const std::string text = item.text.substr(0, item.text.find('\t'));
    const std::string path = above + Trimmed(oWithoutMnemonics(text), ". ");
    if (item.popup)
      CollectItems(*item.popup, path + std::string(kStep), items);
    else if (!text.empty())
      items.push_back({item.id, path});
  }
}

struct KnownDialog {
  platform::DialogTemplate layout;
  std::string file;
};

// The list is built once and does not change, so iterators from separate calls belong to the same
// vector and can be compared.
const std::vector<KnownDialog>& KnownDialogs() {
  static const std::vector<KnownDialog> all = [] {
    // Takes what lies between the first `start` and the last dot: with '-',
    // "a-graph-variables-two.b" gives "graph-variables-two".
    const auto between = [](std::string_view path, char start) {
      const std::size_t from = path.find(start) + 1;
      return std::string(path.substr(from, path.rfind('.') - from));
    };
    std::vector<KnownDialog> dialogs;
    for (const ResourceFile& file : oResourceFilesIn("dialogs/"))
      dialogs.push_back({oParseDialog(file.bytes).layout, between(file.path, '-')});
    for (const ResourceFile& file : oResourceFilesIn("tours/"))
      for (const StepDialog& step : LoadStepDialogs(between(file.path, '/')))
        dialogs.push_back(
            {{.id = step.id, .caption = step.caption, .size = step.size, .controls = step.buttons},
             step.caption});
    return dialogs;
  }();
  return all;
}

std::vector<Named> ControlsOf(const platform::DialogTemplate& dialog) {
  // A kind that is missing here makes at() throw below, so a new kind of control needs an entry.
  static const std::map<ControlKind, std::string> kKinds = {
      {ControlKind::Label, "label"},    {ControlKind::Group, "group"},
      {ControlKind::Button, "button"},  {ControlKind::Check, "check"},
      {ControlKind::Radio, "radio"},    {ControlKind::Edit, "edit"},
      {ControlKind::Combo, "combo"},    {ControlKind::List, "list"},
      {ControlKind::Drawing, "drawing"}};
  std::vector<Named> controls;
  std::map<ControlKind, int> count;
  std::string labelBefore;
  for (const platform::ControlTemplate& control : dialog.controls) {
    const std::string text = Trimmed(oWithoutMnemonics(control.text), " ");
    const bool isLabel = control.kind == ControlKind::Label;
    // A control without a positive id is neither listed nor counted, but a label without one still
    // names the next control. A label "Width" followed by the first edit field gives that field
    // the name "Width" and the own name "edit 1".
    if (control.id > 0)
      controls.push_back({control.id, text.empty() || isLabel ? labelBefore : text,
                          kKinds.at(control.kind) + ' ' + std::to_string(++count[control.kind])});
    // Only the control directly after a label takes its text; anything in between clears it.
    labelBefore = isLabel ? text : "";
  }
  return controls;
}

}  // namespace

int MenuItemNamed(std::string_view path) {
  std::vector<Named> items;
  CollectItems(*gMainMenu, {}, items);
  // A path from the top, such as "Compute > Isolate", is found as the own name, since no step
  // stands before it. This rule adds the tails, such as "Isolate" alone.
  return TheOnly("menu item", path, items, [&](std::string_view whole) {
    return whole.ends_with(std::string(kStep) + std::string(path));
  });
}

int DialogNamed(std::string_view title) {
  std::vector<Named> dialogs;
  for (const auto& [layout, file] : KnownDialogs())
    dialogs.push_back({layout.id, layout.caption, file});
  return TheOnly("dialog", title, dialogs, [&](std::string_view known) { return known == title; });
}

int ControlNamed(int dialog, std::string_view text) {
  const auto known = std::ranges::find(KnownDialogs(), dialog,
                                       [](const KnownDialog& one) { return one.layout.id; });
  if (known == KnownDialogs().end())
    throw std::runtime_error("there is no dialog " + std::to_string(dialog));
  const std::vector<Named> controls = ControlsOf(known->layout);
  // A whole text wins over parts: with "Color" and "Color range" in one dialog, "Color" means the
  // first and is not ambiguous.
  const bool isWhole = std::ranges::count(controls, text, &Named::name) > 0;
  return TheOnly("control", text, controls, [&](std::string_view whole) {
    return isWhole ? whole == text : whole.find(text) != whole.npos;
  });
}

// Without a looser rule, commands and messages must be spelled exactly as their own names, in the
// same case.
int CommandNamed(std::string_view name) { return TheOnly("command", name, kCommands); }
int MessageNamed(std::string_view name) { return TheOnly("message", name, kMessages); }

// An id that is not in the table gives the bare number, so this can be used while an error is
// being reported.
std::string MessageText(int id) {
  const auto known = std::ranges::find(kMessages, id, &Named::value);
  return std::to_string(id) + (known == kMessages.end() ? "" : " (" + known->name + ')');
}

/*
 * Turns the text of a dialog resource into a DialogResource. oParseDialog goes through the lines
 * in order, fills the head of the layout from the dialog line and hands every other line that is
 * not empty to ReadControl. A ResourceLine is consumed from left to right, so the order of the
 * calls is the grammar of the line.
 */
#include "portable/runtime/resources.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/resource_line.h"

namespace {

using platform::ControlKind;
using platform::ControlTemplate;

constexpr std::pair<std::string_view, ControlKind> kControlKinds[] = {
    {"label", ControlKind::Label},     {"group", ControlKind::Group},
    {"button", ControlKind::Button},   {"check", ControlKind::Check},
    {"radio", ControlKind::Radio},     {"edit", ControlKind::Edit},
    {"combo", ControlKind::Combo},     {"list", ControlKind::List},
    {"drawing", ControlKind::Drawing}, {"arrow", ControlKind::Drawing},
    {"picture", ControlKind::Drawing},
};

constexpr std::pair<std::string_view, bool ControlTemplate::*> kControlFlags[] = {
    {"default", &ControlTemplate::isDefault},   {"password", &ControlTemplate::password},
    {"multiline", &ControlTemplate::multiline}, {"readonly", &ControlTemplate::readOnly},
    {"centred", &ControlTemplate::centred},     {"right", &ControlTemplate::rightAligned},
    {"bold", &ControlTemplate::bold},           {"insistent", &ControlTemplate::insistent},
};

template <class Value, std::size_t count>
Value LookUp(const std::pair<std::string_view, Value> (&table)[count], std::string_view word,
             const ResourceLine& line) {
  for (const auto& [name, value] : table)
    if (name == word) return value;
  // reject() must not come back, since there is no value to return here.
  line.reject();
}

void ReadControl(ResourceLine& line, DialogResource& dialog) {
  const std::string_view kind = line.word();
  // Braces evaluate their parts from left to right, which parentheses would not promise, so here
  // and below the numbers are taken in the order in which they stand.
  ControlTemplate control{.kind = LookUp(kControlKinds, kind, line), .id = line.requireNumber()};
  const platform::Point corner{line.requireNumber(), line.requireNumber()};
  const platform::Size size{line.requireNumber(), line.requireNumber()};
  control.box = platform::Rect::at(corner, size);
  control.text = line.text().value_or("");
  while (!line.atEnd()) {
    if (line.take("ends="))
      dialog.endCodes[control.id] = line.requireNumber();
    else
      control.*LookUp(kControlFlags, line.word(), line) = true;
  }

  // Arrows and pictures are plain drawings in the layout; what sets them apart from other drawings
  // is noted beside it.
  if (kind == "arrow") dialog.arrows.push_back(control.id);
  if (kind == "picture") {
    // The same picture may stand twice, so the controls count down from -1.
    const int picture = control.id;
    // The size is read before the entry is added, so the first picture gets -1 and the second -2.
    control.id = -1 - static_cast<int>(dialog.pictures.size());
    dialog.pictures[control.id] = picture;
  }
  dialog.layout.controls.push_back(std::move(control));
}

}  // namespace

DialogResource oParseDialog(std::string_view text) {
  // The usual codes go in first, so that an "ends=" on button 1 or 2 overwrites its entry.
  DialogResource dialog{
      .endCodes = {{kOkButton, kDialogAccepted}, {kCancelButton, kDialogCancelled}}};
  for (const std::string_view source : oResourceLines(text)) {
    ResourceLine line(source);
    if (line.take("dialog")) {
      dialog.layout.id = line.requireNumber();
      dialog.layout.caption = line.requireText();
      dialog.layout.size = {line.requireNumber(), line.requireNumber()};
      dialog.layout.sudden = line.take("sudden");
    } else if (!line.atEnd()) {
      ReadControl(line, dialog);
    }
  }
  return dialog;
}

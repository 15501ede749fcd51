/*
 * Runs two font dialogs: one for a notebook's face and its three linked sizes, the other for a
 * rule that changes family, size and style. Each builds a Form that ties controls to fields of the
 * caller's record, filling them on opening and writing them back on OK. Both share the family
 * list. What happens between opening and OK is left to a command handler, which changes controls
 * and not the record.
 */
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/dialogs/form.h"
#include "shell/dialogs/dialogs.h"

namespace {

// The size modes are a run of radio buttons from 1643 to 1645, so the middle one, 1644, needs no
// name here.
enum Control {
  RuleFamilies = 1641,
  KeepFamily = 1642,
  FirstSizeMode = 1643,
  LastSizeMode = 1645,
  RuleSize = 1646,
  Bold = 1650,
  Italic = 1652,
  Underline = 1654,
  Squeeze = 1656,

  NotebookFamilies = 6249,
  MainSize = 6251,
  SmallerSize = 6253,
  SmallestSize = 6255,
  UseItalics = 6256,
};

// The face comes back empty when no family is selected.
void AddFamilyList(Form& form, int id, std::string& face, oListBox*& list) {
  // The list exists only once the dialog opens. Both lambdas hold references, so `face` and `list`
  // must live until the form has run.
  form.field([id, &face, &list] { list = &NewFontListBox(id, face); },
             [&face, &list] {
               const int selected = list->selectedItem();
               face = selected < 0 ? "" : GetFontFaceName(selected);
             });
}

void LinkSizeFields(FontSizeField changed) {
  const FontSizes typed{oGetDlgInt(MainSize), oGetDlgInt(SmallerSize), oGetDlgInt(SmallestSize)};
  const std::optional<FontSizes> linked = LinkNotebookFontSizes(typed, changed);
  // Without an answer from the linking, the three fields stay as typed.
  if (!linked) return;
  // Setting a field moves its caret, so only the fields that differ are set.
  if (linked->main != typed.main) oSetDlgInt(MainSize, linked->main);
  if (linked->smaller != typed.smaller) oSetDlgInt(SmallerSize, linked->smaller);
  if (linked->smallest != typed.smallest) oSetDlgInt(SmallestSize, linked->smallest);
}

void NotebookFontCommand(int id, Notify how) {
  switch (id) {
    case MainSize: return LinkSizeFields(FontSizeField::Main);
    case SmallerSize: return LinkSizeFields(FontSizeField::Smaller);
    case SmallestSize: return LinkSizeFields(FontSizeField::Smallest);
    case NotebookFamilies:
      // A double click on a family chooses it and closes the dialog as OK does.
      if (how == Notify::DoubleClicked) gDialogResult = kDialogAccepted;
  }
}

}  // namespace

bool RunNotebookFontDialog(NotebookFontDialogRecord& record) {
  oListBox* families = nullptr;
  Form form;
  AddFamilyList(form, NotebookFamilies, record.face, families);
  return form.integerText(MainSize, record.mainSize)
      .integerText(SmallerSize, record.smallerSize)
      .integerText(SmallestSize, record.smallestSize)
      .check(UseItalics, record.italics)
      .onCommand(NotebookFontCommand)
      .run(DialogId::NotebookFont);
}

bool RunFontSizeStyleDialog(FontRuleDialogRecord& record) {
  oListBox* families = nullptr;
  // `families` is captured by reference because it is still null here; it is set when the dialog
  // opens, before a command can arrive.
  const auto command = [&](int id, Notify how) {
    if (id != RuleFamilies && id != KeepFamily) return;
    // The tick and a selected family exclude each other. Choosing a family clears the tick, and
    // choosing to keep the family sets it and clears the selection, so that the family comes back
    // empty.
    oSetDlgCheck(KeepFamily, id == KeepFamily);
    if (id == KeepFamily) families->selectItem(-1);
    if (how == Notify::DoubleClicked) gDialogResult = kDialogAccepted;
  };
  Form form;
  AddFamilyList(form, RuleFamilies, record.family, families);
  return form.check(KeepFamily, record.keepFamily)
      .radio(FirstSizeMode, LastSizeMode, record.sizeMode)
      .integerText(RuleSize, record.sizeText)
      .combo(Bold, PopupMenu::StyleChange, record.bold)
      .combo(Italic, PopupMenu::ItalicChange, record.italic)
      .combo(Underline, PopupMenu::StyleChange, record.underline)
      .combo(Squeeze, PopupMenu::StyleChange, record.squeeze)
      .field(ClearStyleDialogSize)
      .onCommand(command)
      .run(DialogId::FontChangeRule);
}

#include "commands/dialogs/get_info.h"

#include <vector>

#include "commands/dialogs/choices.h"
#include "commands/driver.h"
#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/special_names.h"
#include "notebook/selection.h"
#include "notebook/tree.h"
#include "portable/runtime/error.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/menus.h"
#include "view/cells.h"

namespace {

enum Control {
  MoreInfo = 6502,
  Item = 6503,
  KindLine = 6504,
  ClassLine = 6505,
  SubexpressionLine = 6506,
  PropositionLine = 6507,
  Name = 6760,
  FirstRole = 6761,
  SourceCountLine = 7270,
  FirstSource = 7271,
};
constexpr int kMoreInfoCode = 2;
constexpr int kMostSourcesShown = 7;
constexpr int kDimensionsString = 558;

// ---- More Info

// A click on one of the statements, of which some may be null, ends the dialog and reveals it.
void OfferStatements(DialogId dialog, int firstControl, const std::vector<Term>& statements,
                     const std::function<void()>& fillOtherControls) {
  // The end codes up to this one are those of the buttons.
  constexpr int kFirstEntryCode = kDialogAccepted + 1;
  std::vector<oDlgWidget*> pictures;
  const auto init = [&] {
    fillOtherControls();
    for (int control = firstControl; const Term statement : statements)
      pictures.push_back(&ShowFramedTerm(control++, statement));
  };
  const auto command = [&](int id, Notify) {
    const int index = id - firstControl;
    if (index >= 0 && index < std::ssize(statements) && statements[index] &&
        TrackButtonBox(*pictures[index], pictures[index]->bounds))
      gDialogResult = kFirstEntryCode + index;
  };
  const int answer = oRunModalDialog(dialog, {init, command});
  if (answer >= kFirstEntryCode)
    ShowTermAndRepaint(RevealTerm(statements[answer - kFirstEntryCode]));
}

void ShowNameInfo(Term name) {
  const Term declaration = DeclarationOf(BaseName(name));
  const auto showName = [=] { ShowFramedTerm(Name, name); };
  if (!FindVarRecord(name))
    return OfferStatements(DialogId::PredefinedNameInfo, FirstRole, {declaration}, showName);

  const VarRecord& record = LookupVarRecord(name);
  OfferStatements(DialogId::DeclaredNameInfo, FirstRole,
                  {declaration, record.value.statement, record.upperBound.statement,
                   record.lowerBound.statement, record.increment.statement, record.order.statement},
                  showName);
}

// The control's own text is the format.
void FormatCount(int control, int count) {
  oSetDlgText(control, oFormat(oGetDlgText(control).c_str(), count));
}

void ShowDerivationSources(Term item) {
  std::vector<Term> sources(Sources(item).begin(), Sources(item).end());
  const int count = static_cast<int>(sources.size());
  sources.resize(kMostSourcesShown);
  OfferStatements(DialogId::DerivationInfo, FirstSource, sources,
                  [=] { FormatCount(SourceCountLine, count); });
}

// ---- Get Info

std::string ClassText(Term item) {
  if (IsStatementTerm(item) || Is(item, Kind::Name)) return {};
  const int code = oMenuCodeOfValue(PopupMenu::NameClass, static_cast<int>(TermClass(item)));
  return code ? oGetMenuItemText(code) : std::string();
}

void FillLine(int control, const std::string& insert) {
  if (insert.empty())
    oSetDlgText(control, "");
  else
    oFormatDlgText(control, insert);
}

void FillGetInfoTexts(Term item) {
  const char* kind = oLoadResString(KindNameId(KindOf(item)));
  FillLine(KindLine, kind ? kind : "");
  FillLine(ClassLine, ClassText(item));

  const int end = IsTheoryTerm(item) ? FirstBodyStatementIndex(item) : ChildCount(item);
  if (end > FirstBodyChild(item))
    FormatCount(SubexpressionLine, end - FirstBodyChild(item));
  else
    oSetDlgText(SubexpressionLine, "");

  if (IsTheoryTerm(item)) {
    FormatCount(PropositionLine, ChildCount(item) - end);
  } else if (Is(item, Kind::Matrix)) {
    const auto [rows, columns] = GetMatrixDims(item);
    oSetDlgText(PropositionLine, oFormat(oLoadResString(kDimensionsString), rows, columns));
  } else {
    oSetDlgText(PropositionLine, "");
  }
}

void DescribeItem(Term item) {
  const ScopedSet context(gNameContextTheory, EnclosingTheory(item));
  const bool isName = IsVariableTerm(item);
  const auto init = [&] {
    ShowFramedTerm(Item, item);
    FillGetInfoTexts(item);
    oEnableDlgItem(MoreInfo, isName || HasSourceList(item));
  };
  if (oRunModalDialog(DialogId::GetInfo, {init}) != kMoreInfoCode) return;
  if (isName)
    ShowNameInfo(item);
  else
    ShowDerivationSources(item);
}

}  // namespace

void DoGetInfoCommand() {
  if (SelectedEntries().empty()) oRaiseError(Message::GetInfoNothingSelected);
  ResolveNamesUnasked();
  // More Info changes the selection.
  const std::vector<SelectionEntry> entries(SelectedEntries().begin(), SelectedEntries().end());
  for (const SelectionEntry& entry : entries) DescribeItem(SkipParentheses(entry.term));
}

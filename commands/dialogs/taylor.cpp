#include "commands/dialogs/taylor.h"

#include <algorithm>

#include "commands/dialogs/choices.h"
#include "commands/driver.h"
#include "engine/calculus/variables.h"
#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/steps/taylor.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/owned.h"
#include "notebook/cascade/definitions.h"
#include "notebook/declaring.h"
#include "portable/ui/dialogs/dialog_widgets.h"

namespace {

enum Control {
  Expression = 4454,
  Variables = 4456,
  AtZero = 4458,
  AtName = 4459,
  Points = 4460,
  Order = 4462,
  TermCount = 4464,
};

struct TaylorDialogRecord {
  OwnedTerm variable;
  OwnedTerm point;
  int terms = TaylorParameters().terms;
};

void SyncTaylorTermCount() {
  const int order = std::clamp(oGetDlgInt(Order), 1, kMostTaylorTerms - 1);
  // Writing what stands there already would move the caret.
  if (oGetDlgText(Order) != std::to_string(order)) {
    oSetDlgInt(Order, order);
    oSetDlgEditSel(Order, 0, static_cast<int>(oGetDlgText(Order).size()));
  }
  oSetDlgInt(TermCount, order + 1);
}

// The x of (1 + x)^n, and of 2 y where y = e^x.
OwnedTerm VariableBehind(Term expression) {
  const OwnedTerm shown = WithVariableShown(OwnedTerm(CopyTerm(expression)), "");
  if (OwnedTerm usual = FreeUsualVariableOf(shown)) return usual;
  return OwnedTerm(CopyTerm(FindRunningVariable(shown, {})));
}

bool RunTaylorDialog(Term expression, TaylorDialogRecord& record) {
  ListNamesWithValue();
  // Found first: a look at x_0 puts it among the names.
  const OwnedTerm variable = VariableBehind(expression);
  CollectUserDefinedNames({.subscripted = true, .constants = true});
  oListBox* variables = nullptr;
  oListBox* points = nullptr;
  const auto init = [&] {
    ShowFramedTerm(Expression, expression);
    variables = ShowUserNameList(Variables, variable);
    points = ShowUserNameList(Points, nullptr);
    oSetDlgRadio(AtZero, AtName, 0);
    oEnableDlgItem(AtName, false);
    oSetDlgInt(Order, record.terms - 1);
    SyncTaylorTermCount();
  };
  const auto command = [](int id, Notify) {
    if (id == Points) oSetDlgRadio(AtZero, AtName, AtName - AtZero);
    if (id == Order) SyncTaylorTermCount();
  };
  const auto accept = [&](int) {
    record.variable.reset(UserNameAt(variables->selectedItem()));
    record.point.reset(oGetDlgCheck(AtName) ? UserNameAt(points->selectedItem()) : nullptr);
    if (!record.point) record.point.reset(NewZeroTerm());
    record.terms = oGetDlgInt(Order) + 1;
  };
  return oRunModalDialog(DialogId::Taylor, {init, command, accept}) == kDialogAccepted;
}

// Null for Cancel.
Term AskAndExpand(Term part) {
  OwnedTerm expression(part);
  CheckTaylorSelection(expression);
  for (TaylorDialogRecord record; RunTaylorDialog(expression, record);) {
    const TaylorParameters parameters{record.variable, record.point, record.terms};
    const Message objection = CheckTaylorParameters(parameters);
    if (objection == Message::None) return TaylorStep(expression.release(), parameters);
    ReportErrorAtTerm(objection, nullptr);
  }
  return nullptr;
}

}  // namespace

void DoTaylorCommand() {
  bool cancelled = false;
  const auto step = [&](Term part) {
    const Term series = AskAndExpand(part);
    cancelled = !series;
    // The driver records no step when it is interrupted.
    if (cancelled) oRaiseError(Message::UserBreak);
    return series;
  };
  const Message error = oCatchError([&] { ApplyToSelection(step, DerivationCode::TaylorSeries); });
  if (!cancelled) RaiseIfError(error);
}

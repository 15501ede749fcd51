#include "tables/table_dialogs.h"

#include <algorithm>
#include <cmath>

#include "commands/dialogs/choices.h"
#include "engine/numeric/table.h"
#include "engine/terms/numbers.h"
#include "notebook/declaring.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/dialogs/form.h"

namespace {

enum Control {
  RealValues = 4713,
  ComplexValues = 4714,
  Expression = 4717,
  Variables = 4719,
  Method = 4969,
  Equation = 4970,
  DependentVariable = 5223,
  InitialValue = 5225,
};

void ShowNumber(int control, double x) { oSetDlgText(control, FormatOdeField(x)); }
double NumberIn(int control) { return ParseNumeralText(oGetDlgText(control)); }

// The four edits of a domain.
struct DomainFields {
  int start, end, points, separation;

  bool has(int id) const { return id == start || id == end || id == points || id == separation; }

  void show(const TableDomain& domain) const {
    ShowNumber(start, domain.start);
    ShowNumber(end, domain.end);
    oSetDlgInt(points, domain.points);
    ShowNumber(separation, domain.separation);
  }

  // Only the edited field is read, so that the others keep their last digits.
  void read(int id, TableDomain& domain) const {
    const double value = NumberIn(id);
    if (id == start) domain.start = value;
    if (id == end) domain.end = value;
    if (id == separation) domain.separation = value;
    if (id != points) return;
    const double whole = std::floor(value + 0.5);
    domain.points = whole > 0 ? int(std::min(whole, kMaxTableCount + 1.0)) : 0;
    if (std::isfinite(value) && whole != value) ShowNumber(points, whole);
  }

  void followSeparation(TableDomain& domain) const {
    if (UpdateOdeSeparation(domain)) ShowNumber(separation, domain.separation);
  }
};

constexpr DomainFields kNewTableFields{4721, 4723, 4725, 4728};
constexpr DomainFields kOdeFields{4972, 4974, 4976, 4979};

// The separation moves the end; all else moves the separation.
void EditNewTableField(int id, TableDomain& domain) {
  kNewTableFields.read(id, domain);
  if (id != kNewTableFields.separation) return kNewTableFields.followSeparation(domain);
  if (domain.points < 1) return;
  domain.end = (domain.points - 1) * domain.separation + domain.start;
  ShowNumber(kNewTableFields.end, domain.end);
}

// The number of points moves the separation; all else moves the number of points.
void EditOdeField(int id, TableDomain& domain) {
  kOdeFields.read(id, domain);
  if (id == kOdeFields.points) return kOdeFields.followSeparation(domain);
  if (UpdateOdePointCount(domain)) oSetDlgInt(kOdeFields.points, domain.points);
}

}  // namespace

bool RunNewTableDialog(Term expression, NewTableDialogRecord& record) {
  CollectUserDefinedNames({.subscripted = true, .constants = true});
  oListBox* list = nullptr;
  const auto chooseVariable = [&] {
    if (const Term chosen = UserNameAt(list->selectedItem())) record.variable = OwnedTerm(chosen);
  };
  return Form()
      .radio(RealValues, ComplexValues, record.isComplex)
      .field([&] { ShowFramedTerm(Expression, expression); })
      .field([&] { list = ShowUserNameList(Variables, record.variable); }, chooseVariable)
      .field([&] { kNewTableFields.show(record.domain); })
      .onCommand([&](int id, Notify what) {
        if (id == Variables && gListBoxDoubleClicked) gDialogResult = kDialogAccepted;
        if (kNewTableFields.has(id) && what == Notify::TextChanged)
          EditNewTableField(id, record.domain);
      })
      .run(DialogId::NewTable);
}

bool RunOdeSolverDialog(Term equation, OdeSettings& settings) {
  return Form()
      .combo(Method, PopupMenu::Algorithm, settings.method)
      .field([&] { ShowFramedTerm(Equation, equation); })
      .field([&] { kOdeFields.show(settings); })
      .onCommand([&](int id, Notify what) {
        if (kOdeFields.has(id) && what == Notify::TextChanged) EditOdeField(id, settings);
      })
      .run(DialogId::OdeSolver);
}

bool RunInitialValueDialog(Term variable, double& value) {
  return Form()
      .field([&] { ShowFramedTerm(DependentVariable, variable); })
      .field([&] { ShowNumber(InitialValue, value); }, [&] { value = NumberIn(InitialValue); })
      .run(DialogId::InitialValue);
}

#include "tables/table_dialogs.h"

#include <algorithm>
#include <cmath>

#include "commands/dialogs/choices.h"
#include "engine/numeric/tables/table.h"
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

  // Only the edited field is read, so that the others keep their last digits. False when it holds
  // no number, or not yet.
  bool read(int id, TableDomain& domain) const {
    const std::optional<double> value = oGetDlgNumber(id);
    if (!value) return false;
    if (id == start) domain.start = *value;
    if (id == end) domain.end = *value;
    if (id == separation) domain.separation = *value;
    if (id != points) return true;
    const double whole = std::floor(*value + 0.5);
    domain.points = whole > 0 ? int(std::min(whole, kMaxTableCount + 1.0)) : 0;
    if (whole != *value) ShowNumber(points, whole);
    return true;
  }

  void followSeparation(TableDomain& domain) const {
    if (UpdateOdeSeparation(domain)) ShowNumber(separation, domain.separation);
  }

  void addTo(Form& form, const TableDomain& domain) const {
    for (const int id : {start, end, points, separation})
      form.require(id, [id] { return ObjectionToReal(id); });
    form.require(points, [&domain] {
      const bool isCount = domain.points >= 1 && domain.points <= kMaxTableCount;
      return isCount ? Message::None : Message::NumberOutOfRange;
    });
    form.field([*this, &domain] { show(domain); });
  }
};

constexpr DomainFields kNewTableFields{
    .start = 4721, .end = 4723, .points = 4725, .separation = 4728};
constexpr DomainFields kOdeFields{.start = 4972, .end = 4974, .points = 4976, .separation = 4979};

// The separation moves the end; all else moves the separation.
void EditNewTableField(int id, TableDomain& domain) {
  if (!kNewTableFields.read(id, domain)) return;
  if (id != kNewTableFields.separation) return kNewTableFields.followSeparation(domain);
  if (domain.points < 1) return;
  domain.end = (domain.points - 1) * domain.separation + domain.start;
  ShowNumber(kNewTableFields.end, domain.end);
}

// The number of points moves the separation; all else moves the number of points, and then the
// separation as little as brings the last point to the end.
void EditOdeField(int id, OdeSettings& settings, double& wantedSeparation) {
  if (!kOdeFields.read(id, settings)) return;
  if (id == kOdeFields.separation) wantedSeparation = settings.separation;
  if (id != kOdeFields.points) {
    settings.separation = wantedSeparation;
    if (UpdateOdePointCount(settings)) oSetDlgInt(kOdeFields.points, settings.points);
  }
  if (id == kOdeFields.separation)
    UpdateOdeSeparation(settings);
  else
    kOdeFields.followSeparation(settings);
  if (id == kOdeFields.points) wantedSeparation = settings.separation;
}

// The fields contradict each other while the separation does not lead from the start to the end.
Message ObjectionToOdeSeparation(TableDomain domain) {
  const int points = domain.points;
  domain.separation = oGetDlgReal(kOdeFields.separation);
  const bool leadsToEnd = UpdateOdePointCount(domain) && domain.points == points;
  return leadsToEnd || points == 1 ? Message::None : Message::NumberOutOfRange;
}

}  // namespace

bool RunNewTableDialog(Term expression, NewTableDialogRecord& record) {
  CollectUserDefinedNames({.subscripted = true, .constants = true});
  oListBox* list = nullptr;
  const auto chooseVariable = [&] {
    if (const Term chosen = UserNameAt(list->selectedItem())) record.variable = OwnedTerm(chosen);
  };
  Form form;
  kNewTableFields.addTo(form, record.domain);
  return form.radio(RealValues, ComplexValues, record.isComplex)
      .field([&] { ShowFramedTerm(Expression, expression); })
      .field([&] { list = ShowUserNameList(Variables, record.variable); }, chooseVariable)
      .onCommand([&](int id, Notify what) {
        if (id == Variables && gListBoxDoubleClicked) gDialogResult = kDialogAccepted;
        if (kNewTableFields.has(id) && what == Notify::TextChanged)
          EditNewTableField(id, record.domain);
      })
      .run(DialogId::NewTable);
}

bool RunOdeSolverDialog(Term equation, OdeSettings& settings) {
  double wantedSeparation = settings.separation;
  Form form;
  kOdeFields.addTo(form, settings);
  return form.combo(Method, PopupMenu::Algorithm, settings.method)
      .field([&] { ShowFramedTerm(Equation, equation); })
      .require(kOdeFields.separation, [&] { return ObjectionToOdeSeparation(settings); })
      .onCommand([&](int id, Notify what) {
        if (kOdeFields.has(id) && what == Notify::TextChanged)
          EditOdeField(id, settings, wantedSeparation);
      })
      .run(DialogId::OdeSolver);
}

bool RunInitialValueDialog(Term variable, double& value) {
  return Form()
      .field([&] { ShowFramedTerm(DependentVariable, variable); })
      .require(InitialValue, [] { return ObjectionToReal(InitialValue); })
      .field([&] { ShowNumber(InitialValue, value); }, [&] { value = oGetDlgReal(InitialValue); })
      .run(DialogId::InitialValue);
}

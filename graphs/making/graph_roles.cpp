#include "graphs/making/graph_roles.h"

#include <algorithm>
#include <array>
#include <tuple>
#include <utility>

#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/match.h"
#include "graphs/graph_strings.h"
#include "graphs/making/graph_dialogs.h"
#include "graphs/making/plot_terms.h"
#include "notebook/selection.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/message_box.h"

namespace {

constexpr char kIndependent = 'i';
constexpr char kDependent = 'd';

int CountOf(std::string_view roles, char role) {
  return static_cast<int>(std::ranges::count(roles, role));
}

// How many independent and how many dependent variables the new plot needs.
std::pair<int, int> RoleCounts(GraphMode mode, const GraphTypeInfo& type) {
  switch (mode) {
    case GraphMode::NewGraph:
      return {CountOf(type.roles, kIndependent), CountOf(type.roles, kDependent)};
    case GraphMode::AddLine: return {1, type.coordinateCount() - 1};
    case GraphMode::AddSurface:
    case GraphMode::AddContour: return {2, 1};
    case GraphMode::AddField: return {type.coordinateCount(), 1};
    case GraphMode::AddImplicit: return {2, 0};
    default: return {0, 0};
  }
}

bool IsParametric(GraphType type) {
  return type == GraphType::Parametric || type == GraphType::ParametricThreeD ||
         type == GraphType::ParametricSurface;
}

// A name of the user's that stands for the same thing at every point of the plot.
bool IsPlainGraphVariable(Term term) {
  return term && IsVariableTerm(term) &&
         (Is(BaseName(term), Predefined::None) || IsNameByIndex(term)) &&
         (!Is(term, Kind::Subscript) || IsFreeOfVariables(Child(term, 1)));
}

Term WithoutLog(Term coordinate) {
  return IsLogCall(coordinate) ? Child(coordinate, 1) : coordinate;
}

char LetterOf(Term variable) {
  const std::string_view name = NameText(BaseName(variable));
  return name.empty() ? '\0' : name.front();
}

Term FirstSelectedFormula() {
  const std::vector<Term> statements = SelectedStatements();
  const auto found = std::ranges::find_if(statements, IsAssumptionOrConclusion);
  return found == statements.end() ? nullptr : *found;
}

}  // namespace

bool GraphRoleList::contains(Term variable) const {
  return std::ranges::find(entries, variable) != entries.end();
}

GraphRoles::GraphRoles(GraphMode mode, const GraphTypeInfo& graphType)
    : type(graphType), roles_(type.roles), blank_(NewPlaceholderTerm()) {
  coordinates.wanted = type.coordinateCount();
  std::tie(independents.wanted, dependents.wanted) = RoleCounts(mode, type);
  extras.wanted = std::max(0, independents.wanted + dependents.wanted - coordinates.wanted);
}

bool GraphRoles::resolve(const PlotSurvey& survey) {
  findAxes(survey);
  for (Term statement : SelectedStatements()) {
    const ScopedSet context(gNameContextTheory, Parent(statement));
    if (Is(statement, Kind::Table)) collectTable(statement);
    if (IsAssumptionOrConclusion(statement) && Is(StatementBody(statement), Kind::Equal))
      collectEquation(StatementBody(statement), survey.point);
  }
  if (type.type == GraphType::Implicit && !selected.equation)
    oRaiseError(Message::ImplicitNeedsEquation);
  if (type.type == GraphType::Complex) useComplexPlane();
  tieRoles();
  if (!standsOnAxis_) collectPlotVariables(survey);
  tieRoles();
  fillCoordinatesByLetters();
  tieRoles();

  if (!isInDoubt())
    tieRoles();
  else if (!AskGraphVariables(FirstSelectedFormula(), *this))
    return false;
  if (type.plotsData()) fillWithArbitraryNames();
  return !reportWhatIsMissing();
}

// ---- Rows

Term GraphRoles::variableOfRow(int row) const {
  return (row < coordinates.wanted ? coordinates : extras).entryOrNull(indexOfRow(row));
}

char GraphRoles::letterOfRow(int row) const {
  return row < std::ssize(type.letters) ? type.letters[row] : ' ';
}

bool GraphRoles::isDependentByDefault(int row) const {
  return row >= std::ssize(roles_) || roles_[row] == kDependent;
}

std::optional<bool> GraphRoles::isDependent(Term variable) const {
  const auto isIn = [&](const GraphRoleList& list) {
    return std::ranges::any_of(list.entries,
                               [&](Term entry) { return TermsEqualNumerically(entry, variable); });
  };
  const bool isDependent = isIn(dependents);
  return isDependent != isIn(independents) ? std::optional(isDependent) : std::nullopt;
}

void GraphRoles::clearLists() {
  for (GraphRoleList* list : {&coordinates, &extras, &independents, &dependents})
    list->entries.clear();
}

void GraphRoles::assignRow(int row, Term variable, bool isDependent) {
  add(listOfRow(row), variable);
  add(isDependent ? dependents : independents, variable);
}

// ---- Finding variables

void GraphRoles::add(GraphRoleList& list, Term variable) {
  if (!variable) return;
  auto known = std::ranges::find_if(
      variables_, [&](Term candidate) { return TermsEqualNumerically(candidate, variable); });
  if (known == variables_.end()) known = variables_.emplace(known, CopyTerm(variable));
  if (!list.contains(*known)) list.entries.push_back(*known);
}

void GraphRoles::addNamed(GraphRoleList& list, std::string_view name) {
  const OwnedTerm variable(NewNameTerm(name));
  BindNameToDeclaration(variable);
  add(list, variable);
}

std::string GraphRoles::usualAxes() const {
  std::string letters;
  for (int row = 0; row < coordinates.wanted; ++row)
    if (roles_[row] == kIndependent) letters += type.letters[row];
  return letters;
}

void GraphRoles::findAxes(const PlotSurvey& survey) {
  const bool isMatrix = Is(survey.point, Kind::Matrix);
  for (Term element : isMatrix ? Children(survey.point) : std::span<const Term>())
    for (Term range : {survey.firstRange, independents.wanted == 1 ? nullptr : survey.secondRange})
      if (Is(range, Kind::Equal) && TermsEqualNumerically(Child(range, 0), WithoutLog(element)))
        add(axes_, WithoutLog(element));
  // Measured points run through no names.
  const bool areMeasured = isMatrix && axes_.entries.empty() && independents.wanted == 1;
  if ((!survey.point || areMeasured) && type.type != GraphType::Complex)
    for (const char letter : usualAxes()) addNamed(axes_, {&letter, 1});
}

// Beside names that have a value.
bool GraphRoles::speaksOfAxesOnly(Term source) const {
  return !FindVariableInTerm(source, {.excluded1 = axes_.entryOrNull(0),
                                      .excluded2 = axes_.entryOrNull(1),
                                      .alsoClass = NameClass::Constant,
                                      .withoutValue = true});
}

// As x = 2 does in a graph over x.
bool GraphRoles::standsOnAxis(Term defined, Term graphPoint) const {
  return defined && graphPoint && axes_.count() == 1 && independents.wanted == 1 &&
         coordinates.wanted == 2 && TermsEqualNumerically(defined, axes_.entries[0]);
}

void GraphRoles::useOtherAxis(Term graphPoint) {
  standsOnAxis_ = true;
  rowOfAxis_ = TermsEqualNumerically(WithoutLog(Child(graphPoint, 0)), axes_.entries[0]) ? 1 : 0;
  const Term other = WithoutLog(Child(graphPoint, rowOfAxis_));
  if (IsPlainGraphVariable(other))
    add(independents, other);
  else
    addNamed(independents, type.letters.substr(rowOfAxis_, 1));
}

// A level does, and what is added to a graph unless it speaks of another free variable. But t_1 = 2
// stands upright over t.
bool GraphRoles::runsThroughAxes(Term defined, Term source, bool isAdded) const {
  if (!defined || axes_.count() == 0 || axes_.count() != independents.wanted ||
      std::ranges::count(axes_.entries, NameText(BaseName(defined)),
                         [](Term axis) { return NameText(BaseName(axis)); }) > 0 ||
      !speaksOfAxesOnly(source))
    return false;
  // With r_0 = 3, r = r_0 is a circle.
  const bool isParameter = FindVarRecord(source) && (Is(source, Kind::Subscript) ||
                                                     TermClass(source) == NameClass::Constant);
  return isAdded || isParameter || !FindRunningVariable(source);
}

void GraphRoles::useAxes(Term graphPoint) {
  for (Term axis : axes_.entries) add(independents, axis);
  if (graphPoint && axes_.count() == 1 && coordinates.wanted == 2 &&
      Occurs(axes_.entries[0], graphPoint))
    rowOfAxis_ = TermsEqualNumerically(WithoutLog(Child(graphPoint, 0)), axes_.entries[0]) ? 0 : 1;
}

// False when the head is not that of a function that this type can plot.
bool GraphRoles::collectFunction(Term head, Term graphPoint) {
  if (!Is(head, Kind::Application) || dependents.wanted != 1 || IsParametric(type.type) ||
      axes_.entries.empty())
    return false;
  const Term list = Child(head, 1);
  const auto parameters = Is(list, Kind::Matrix) ? Children(list) : Children(head).last(1);
  const auto isWildcard = [](Term parameter) { return Is(parameter, Kind::Wildcard); };
  if (!std::ranges::all_of(parameters, isWildcard)) return false;
  if (std::ssize(parameters) != axes_.count()) RaiseErrorAtTerm(Message::WrongArgumentCount, head);
  selected.function = Child(head, 0);
  useAxes(graphPoint);
  return true;
}

void GraphRoles::collectEquation(Term equation, Term graphPoint) {
  selected.equation = equation;
  // More axes, or a title, are about the graph.
  const bool decorates = graphPoint && independents.wanted == 0;
  if (type.plotsData() || decorates || collectFunction(Child(equation, 0), graphPoint)) return;
  Term defined = FindVariableInTerm(Child(equation, 0), {.alsoClass = NameClass::Matrix});
  // Beside a curve, radius = 2 names no axis.
  if (!defined && (SelectedStatements().size() == 1 || FindRunningVariable(Child(equation, 1))))
    defined = FindVariableInTerm(Child(equation, 0), {.alsoClass = NameClass::Constant});
  // The F of F = (t, t^2) is one whatever else the page means by it.
  const bool isPoint = defined == Child(equation, 0) && Is(Child(equation, 1), Kind::Matrix);
  if (IsParametric(type.type) && (isPoint || TermClass(defined) == NameClass::Matrix))
    useVector(defined);
  add(dependents, defined);

  OwnedTerm source =
      formula::Copy(type.type == GraphType::Implicit ? equation : Child(equation, 1));
  // y = y_1 - y_2 is a curve over the x of both.
  if (independents.wanted == 1) source = WithCurvesOpened(std::move(source));
  if (type.type != GraphType::Implicit)
    source = WithUsualVariableKept(WithVariableShown(std::move(source), usualAxes()),
                                   Child(equation, 1));
  if (standsOnAxis(defined, graphPoint) && speaksOfAxesOnly(source))
    return useOtherAxis(graphPoint);
  if (runsThroughAxes(defined, source, graphPoint != nullptr)) return useAxes(graphPoint);
  add(independents, UsualVariableOf(source));
  for (const NameClass alsoClass : {NameClass::Constant, NameClass::None})
    add(independents, FindRunningVariable(source, {.excluded1 = independents.entryOrNull(0),
                                                   .excluded2 = independents.entryOrNull(1),
                                                   .alsoClass = alsoClass}));
  // y = k x is proposed as a line over x.
  if (const OwnedTerm usual = FreeUsualVariableOf(source))
    std::ranges::stable_partition(independents.entries,
                                  [&](Term name) { return TermsEqual(name, usual); });
}

void GraphRoles::collectTable(Term table) {
  const Term label = TableLabel(table);
  if (Is(label, Kind::Application)) {
    selected.tableArgument = FindVariableInTerm(Child(label, 1));
    add(independents, selected.tableArgument);
    add(dependents, FindVariableInTerm(Child(label, 0)));
  } else if (!IsVariableTerm(label) || !NamesFunction(label)) {
    RaiseErrorAtTerm(Message::TableNeedsName, table);
  }
  selected.tables.push_back(table);
}

// The coordinates then only name the axes. A curve's vector gets a row of its own.
void GraphRoles::useVector(Term name) {
  const bool isFirst = !std::exchange(selected.vector, name);
  if (!isFirst) return;
  for (int row = 0; row < coordinates.wanted; ++row) {
    addNamed(coordinates, type.letters.substr(row, 1));
    addNamed(dependents, type.letters.substr(row, 1));
  }
  if (type.type == GraphType::ParametricSurface) return;
  roles_ += kDependent;
  dependents.wanted = CountOf(roles_, kDependent);
  extras.wanted = static_cast<int>(roles_.size()) - coordinates.wanted;
}

// The function's own variable will be defined by the two parts of a complex number.
void GraphRoles::useComplexPlane() {
  for (Term variable : std::exchange(independents.entries, {})) add(dependents, variable);
  addNamed(independents, oLoadResString(GraphString::Real));
  addNamed(independents, oLoadResString(GraphString::Imaginary));
}

void GraphRoles::collectPlotVariables(const PlotSurvey& survey) {
  // A curve has no use for the second range, which is only that of an axis.
  for (Term range : {survey.firstRange, independents.wanted == 1 ? nullptr : survey.secondRange})
    if (Is(range, Kind::Equal) && IsVariableTerm(Child(range, 0)))
      add(independents, Child(range, 0));
  if (!Is(survey.point, Kind::Matrix)) return;

  const ScopedSet context(gNameContextTheory, EnclosingTheory(survey.point));
  const bool hasNoCoordinates = coordinates.entries.empty();
  for (int index = 0; index < 2; ++index) {
    Term element = ChildOrNull(survey.point, index);
    if (hasNoCoordinates && IsLogCall(element)) element = Child(element, 1);
    if (!IsPlainGraphVariable(element)) continue;
    add(coordinates, element);
    if (!TermsEqualNumerically(element, independent(0))) add(dependents, element);
  }
  Term height = ChildOrNull(survey.point, 2);
  if (Is(height, Kind::AbsoluteValue)) height = Child(height, 0);
  if (IsPlainGraphVariable(height)) add(coordinates, height);
}

// ---- Settling them

// What is known of a row as a place, or as a role, is passed on to the other.
void GraphRoles::tieRow(int row) {
  GraphRoleList& places = listOfRow(row);
  GraphRoleList& roles = roles_[row] == kDependent ? dependents : independents;
  const Term byRole = roles.entryOrNull(CountOf(roles_.substr(0, row), roles_[row]));
  if (byRole && !coordinates.contains(byRole) && !extras.contains(byRole))
    places.entries.push_back(byRole);
  const Term byPlace = places.entryOrNull(indexOfRow(row));
  if (byPlace && !independents.contains(byPlace) && !dependents.contains(byPlace))
    roles.entries.push_back(byPlace);
}

// An independent parameter comes first, lest it be taken for a coordinate.
void GraphRoles::tieRoles() {
  const int rows = static_cast<int>(roles_.size());
  const auto isFirst = [&](int row) {
    return row >= coordinates.wanted && roles_[row] == kIndependent;
  };
  for (const bool first : {true, false})
    for (int row = 0; row < rows; ++row)
      if (isFirst(row) == first) tieRow(row);
}

// Missing coordinates get the usual names, and those that have a usual name get its place.
void GraphRoles::fillCoordinatesByLetters() {
  std::vector<Term>& entries = coordinates.entries;
  if (rowOfAxis_ >= 0 && !coordinates.isShort()) {
    if (entries[rowOfAxis_] != independent(0)) std::swap(entries[0], entries[1]);
    return;
  }
  // The values of a table are drawn upward, and its argument to the right, whatever their names.
  if (selected.tableArgument && type.plotsData() && !type.hasRadius() && coordinates.count() == 1 &&
      !TermsEqual(entries[0], selected.tableArgument)) {
    add(coordinates, selected.tableArgument);
    return std::swap(entries[0], entries[1]);
  }
  for (int row = coordinates.wanted - 1; row >= 0 && coordinates.isShort(); --row)
    if (std::ranges::count(entries, letterOfRow(row), LetterOf) == 0)
      addNamed(coordinates, type.letters.substr(row, 1));

  const int rows = std::min(coordinates.wanted, coordinates.count());
  const auto isSettled = [&](int row) { return LetterOf(entries[row]) == letterOfRow(row); };
  for (int row = 0; row < rows; ++row)
    for (int other = 0; other < rows && !isSettled(row); ++other)
      if (LetterOf(entries[other]) == letterOfRow(row)) std::swap(entries[row], entries[other]);
}

bool GraphRoles::isInDoubt() const {
  if (type.type == GraphType::ParametricSurface && selected.vector) return false;
  return std::ranges::any_of(std::array{&independents, &dependents}, [](const GraphRoleList* list) {
    return list->wanted > 1 || (list->wanted == 1 && list->count() != 1);
  });
}

void GraphRoles::fillWithArbitraryNames() {
  while (coordinates.isShort() || independents.isShort() || dependents.isShort()) {
    const OwnedTerm name(NewArbitraryName(ArbitraryKind::Variable));
    for (GraphRoleList* list : {&coordinates, &independents, &dependents})
      if (list->isShort()) add(*list, name);
  }
}

bool GraphRoles::reportWhatIsMissing() const {
  const bool lacksDependents =
      type.type == GraphType::Complex ? dependents.entries.empty() : dependents.isShort();
  if (coordinates.isShort())
    oShowErrorMessage(type.is3D() ? Message::GraphNeedsThreeVariables
                                  : Message::GraphNeedsTwoVariables);
  if (independents.isShort()) oShowErrorMessage(Message::NeedsIndependentVariables);
  if (lacksDependents) oShowErrorMessage(Message::NeedsDependentVariables);
  return coordinates.isShort() || independents.isShort() || lacksDependents;
}

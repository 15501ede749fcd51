/*
 * Compares the current notebook with what a script expects and throws when they differ. Statements
 * are compared as text first and then as parsed trees, where parentheses, nested sums and products
 * written like applications make no difference. Values and bounds are computed from copies whose
 * names are resolved in the context of the statement or graph, so the notebook keeps its own
 * terms. Button texts come from the menu codes that belong to the kind of statement.
 */
#include "expect.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/numeric/evaluator.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "engine/terms/owned.h"
#include "engine/terms/term_text.h"
#include "graphs/graph_node.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/streams.h"
#include "portable/ui/menus.h"
#include "tests/driver/program.h"

namespace {

// Relative above 1, absolute below.
bool IsClose(double a, double b, double tolerance) {
  // An infinite b needs the same infinity in a, and NaN agrees with NaN. The subtraction below
  // would give NaN for two equal infinities and reject them.
  if (!std::isfinite(b)) return a == b || (std::isnan(a) && std::isnan(b));
  // The scale comes from b alone. With a tolerance of 1e-9, b = 1000 allows a difference of 1e-6,
  // while b = 0.001 allows 1e-9.
  return std::abs(a - b) <= tolerance * std::max(1.0, std::abs(b));
}

// The notation reads x(x + 1) and (x + 1)(x - 1) as applications, as it does sin(x).
bool AppliesNoFunction(Term term) {
  if (!Is(term, Kind::Application)) return false;
  // Looks for the name under indices and exponents, so that f_1^2(x) is judged by f.
  Term name = Child(term, 0);
  while (Is(name, Kind::Subscript) || Is(name, Kind::Power)) name = Child(name, 0);
  // A head that is no name, such as (x + 1), makes the term a product, except for a wildcard,
  // which may stand for a function.
  if (!Is(name, Kind::Name)) return !Is(name, Kind::Wildcard);
  const Term declaration = FindDeclarationOfName(gCurrentNotebookRoot, name);
  // A name without a declaration counts as a function here, so the term stays an application.
  return declaration && ClassOfDeclaration(declaration) != NameClass::Function;
}

Kind KindMeant(Term term) { return AppliesNoFunction(term) ? Kind::Product : KindOf(term); }

// (a + b) + c has the operands of a + b + c.
std::vector<Term> Operands(Term term) {
  std::vector<Term> operands;
  for (Term child : Children(term)) {
    child = SkipParentheses(child);
    // Only an n-ary term or a product in disguise takes in the operands of a child of its own
    // kind. The order is kept, so a + b does not match b + a.
    if ((IsNaryTerm(term) || AppliesNoFunction(term)) && KindMeant(child) == KindMeant(term))
      std::ranges::copy(Operands(child), std::back_inserter(operands));
    else
      operands.push_back(child);
  }
  return operands;
}

bool SameTree(Term a, Term b) {
  a = SkipParentheses(a);
  b = SkipParentheses(b);
  // Numbers are compared before kinds, so the integer 2 matches the decimal 2.0. Two integers get
  // tolerance 0, any other pair the default one.
  if (IsNumberTerm(a) && IsNumberTerm(b)) {
    const bool exact = Is(a, Kind::Integer) && Is(b, Kind::Integer);
    return IsClose(TermToDouble(a), TermToDouble(b), exact ? 0 : kDefaultTolerance);
  }
  if (KindMeant(a) != KindMeant(b)) return false;
  if (HasTextPayload(a)) return LeafText(a) == LeafText(b);
  // A 2 by 3 and a 3 by 2 matrix can have the same six operands, so the shape has to be compared
  // by itself.
  if (Is(a, Kind::Matrix) && GetMatrixDims(a) != GetMatrixDims(b)) return false;
  if (Is(a, Kind::Limit) && DirectionOfLimit(a) != DirectionOfLimit(b)) return false;
  return std::ranges::equal(Operands(a), Operands(b), SameTree);
}

std::string WithoutBlanks(std::string_view text) {
  std::string rest(text);
  std::erase(rest, ' ');
  return rest;
}

// The two sides of a rule are compared as the rows of one matrix.
OwnedTerm ParseContent(std::string_view statement) {
  return OwnedTerm(ParseTermText('[' + std::string(statement.substr(2)) + ']').term);
}

bool SameStatement(std::string_view expected, std::string_view actual) {
  if (WithoutBlanks(expected) == WithoutBlanks(actual)) return true;
  // The two leading characters must agree, and a statement marked "Q:" can match only by its text
  // above.
  if (expected.substr(0, 2) != actual.substr(0, 2) || actual.starts_with("Q:")) return false;
  // Both texts have at least two characters here, as ParseContent needs: shorter ones with equal
  // beginnings are equal as a whole and have returned already. A text that cannot be parsed counts
  // as different.
  const OwnedTerm a = ParseContent(expected), b = ParseContent(actual);
  return a && b && SameTree(a, b);
}

// Codes may be 0, which ExpectButtons passes over. A statement of a kind not named here gives an
// empty list.
std::vector<int> ButtonCodes(Term statement) {
  using enum GraphButton;
  std::vector<int> codes;
  if (IsGraphTerm(statement)) {
    for (const GraphButton button : {Speed, Mode, Aspect, Cropping})
      codes.push_back(GraphButtonCode(statement, button));
    if (Is(statement, Kind::Graph3D)) codes.push_back(GraphButtonCode(statement, Perspective));
  } else if (IsPlotStatement(statement)) {
    std::ranges::copy(SettingsOfPlot(statement).buttonCodes, std::back_inserter(codes));
  } else if (Is(statement, Kind::Declaration)) {
    codes = {oMenuCodeOfValue(PopupMenu::NameClass, int(ClassOfDeclaration(statement).nameClass)),
             oMenuCodeOfValue(PopupMenu::Behaviour, int(NumberOfDeclaration(statement)))};
  } else if (Is(statement, Kind::Rule)) {
    codes = {oMenuCodeOfValue(PopupMenu::Rule, int(ChoiceOfRule(statement)))};
  } else if (Is(statement, Kind::Independence)) {
    codes = {oMenuCodeOfValue(PopupMenu::Independence, int(ScopeOfIndependence(statement)))};
  }
  return codes;
}

}  // namespace

void ExpectStatements(const std::vector<std::string>& lines) {
  const std::vector<ShownStatement> shown = ShownStatements();
  const auto fail = [&](const std::string& what) {
    std::string notebook;
    for (const std::string& line : NotebookLines()) notebook += " | " + line;
    throw std::runtime_error(what + "; the notebook shows" + notebook);
  };
  // Past this check every index of lines is valid in shown too, and shown[0] is read only when
  // there is a line.
  if (lines.size() != shown.size()) fail(oFormat("expected %zu statements", lines.size()));

  // The block may stand at any margin, and its first indented line says how wide a level is.
  int margin = 0, step = 0;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    // A line must hold something besides blanks; Script::expect ends its block at the first blank
    // line.
    const int indent = static_cast<int>(lines[i].find_first_not_of(' '));
    const std::string expected = lines[i].substr(indent);
    const int depth = shown[i].depth - shown[0].depth;
    if (i == 0) margin = indent;
    // Indents of 4, 6 and 8 at depths 0, 1 and 2 give margin 4 and step (6 - 4) / 1 = 2, and the
    // third line is due at 4 + 2 * 2 = 8. The minimum of 1 makes a nested line without extra
    // indent fail.
    if (step == 0 && depth != 0) step = std::max(1, (indent - margin) / depth);
    if (indent != margin + depth * step) fail("\"" + expected + "\" stands at another level");
    if (!SameStatement(expected, StatementText(shown[i].statement)))
      fail("expected \"" + expected + '"');
  }
}

void ExpectValue(int statementNumber, double expected, double tolerance) {
  Term statement = ShownStatementAt(statementNumber);
  if (!IsAssumptionOrConclusion(statement)) throw std::runtime_error("the statement has no value");
  Term body = SkipParentheses(StatementBody(statement));
  const ScopedSet context(gNameContextTheory, Parent(statement));
  // Of a relation such as x = 3 the right side is taken, otherwise the whole body.
  const OwnedTerm side(ResolveNamesInTerm(CopyTerm(IsRelationTerm(body) ? Child(body, 1) : body)));
  const double value = EvaluateToReal(side);
  if (!IsClose(value, expected, tolerance))
    throw std::runtime_error(oFormat("the value is %.15g", value));
}

void ExpectBounds(int statementNumber, const std::vector<double>& expected, double tolerance) {
  Term graph = ShownStatementAt(statementNumber);
  if (!IsGraphTerm(graph)) throw std::runtime_error("the statement is no graph");
  const ScopedSet context(gNameContextTheory, graph);
  std::vector<double> bounds;
  std::string text = "the bounds are";
  for (int axis = 0; axis < AxisCount(graph); ++axis) {
    const OwnedTerm range(ResolveNamesInTerm(CopyTerm(GraphRange(graph, GraphAxis(axis)))));
    if (!Is(range, Kind::Range)) throw std::runtime_error("a range is " + TermText(range));
    for (Term bound : Children(range))
      text += oFormat(" %.15g", bounds.emplace_back(EvaluateToReal(bound)));
  }
  const auto agree = [&](double a, double b) { return IsClose(a, b, tolerance); };
  // A different number of bounds fails as well, and the message lists all bounds found, not just
  // the first that is off.
  if (!std::ranges::equal(bounds, expected, agree)) throw std::runtime_error(text);
}

void ExpectButtons(int statementNumber, const std::vector<std::string>& items) {
  std::vector<std::string> shown;
  std::string text = "the buttons show";
  for (const int code : ButtonCodes(ShownStatementAt(statementNumber)))
    if (code != 0) text += " \"" + shown.emplace_back(oGetMenuItemText(code)) + '"';
  // Checks only that each item is present. Further buttons that the script does not name do not
  // fail.
  for (const std::string& item : items)
    if (std::ranges::count(shown, item) == 0) throw std::runtime_error(text);
}

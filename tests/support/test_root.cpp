/*
 * Builds a main theory with declarations for the names that tests use, makes it the current root,
 * and adds or removes statements below them. The declarations have to be there before a statement
 * is read, since reading binds its names to them. let() and clearStatements() bind the whole root
 * anew; assume() does not.
 */
#include "tests/support/test_root.h"

#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "engine/terms/special_names.h"

namespace {

constexpr std::pair<std::string_view, NameClass> kLetters[] = {{"xyzabuwt", NameClass::Variable},
                                                               {"ck", NameClass::Constant},
                                                               {"ABM", NameClass::Matrix},
                                                               {"f", NameClass::Function}};

}  // namespace

TestRoot::TestRoot() : root_(NewMainTheory()) {
  for (const auto& [letters, nameClass] : kLetters)
    for (char letter : letters)
      AppendChild(root_, NewDeclarationStatement(NewNameTerm({&letter, 1}), nameClass));
  const auto declare = [&](std::string_view text, Predefined number) {
    AppendChild(root_, NewDeclarationStatement(NewNameTerm(text), NameClass::Function));
    SetDeclarationBehaviour(LastChild(root_), number);
  };
  for (const SpecialNameEntry& name : SpecialNames()) declare(name.text, name.number);
  declare("Beta", Predefined::Beta);
  gCurrentNotebookRoot = root_;
  bindStatements();
}

// This runs before the members are destroyed, so the error term is cleared while the root still
// stands.
TestRoot::~TestRoot() { ClearErrorTerm(); }

void TestRoot::bindStatements() {
  BindWorkingStatements(root_);
  SetNameContext(root_);
  gNamesDirty = gDeclarationsChanged = false;
}

Term TestRoot::assume(std::string_view body, Term theory) {
  if (!theory) theory = root_;
  // ReadCaseTerm binds names in this context, so it must be the theory that will hold the
  // statement.
  const ScopedSet context(gNameContextTheory, theory);
  Term term = ReadCaseTerm(body).release();
  AppendChild(theory, IsStatementTerm(term) ? term : NewAssumption(term));
  return LastChild(theory);
}

Term TestRoot::let(std::string_view body, Term theory) {
  Term statement = assume(body, theory);
  // A body that is another kind of statement is only bound.
  if (Is(statement, Kind::Assumption)) MakeWorkingStatement(statement, true, true);
  bindStatements();
  return statement;
}

void TestRoot::clearStatements() {
  // Backwards, so that a removal does not shift the children still to be looked at.
  for (int i = ChildCount(root_) - 1; i >= FirstBodyStatementIndex(root_); --i)
    if (!Is(Child(root_, i), Kind::Declaration)) RemoveChildRange(root_, i, i + 1);
  bindStatements();
}

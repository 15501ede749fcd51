#include "notebook/name_questions.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <unordered_map>

#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/terms/payload.h"
#include "notebook/notebook.h"
#include "notebook/tree.h"

namespace {

// x of x_1 = 3, f of f(?a) = ?a + 1, and also of x < 3, x^3 = 0 and d x = 0.1. What is not yet
// known to be a function stands in a product with its brackets.
std::string_view SubjectOf(Term statement) {
  if (!IsAssumptionOrConclusion(statement) || !IsRelationTerm(StatementBody(statement))) return {};
  constexpr KindSet kAroundName{Kind::Application, Kind::Subscript, Kind::Power};
  Term name = SkipParentheses(Child(StatementBody(statement), 0));
  if (Is(name, Kind::Product) && ChildCount(name) == 2)
    name = Child(name, Is(Child(name, 1), Kind::Parentheses) ? 0 : 1);
  while (kAroundName.contains(KindOf(name))) name = SkipParentheses(Child(name, 0));
  return NameText(name);
}

// The statements with those nested in them, and all that may define a name in one of these.
std::unordered_set<Term> ReadBy(std::vector<Term> statements) {
  std::unordered_multimap<std::string, Term> definitions;
  ForEachStatement(gCurrentNotebookRoot, [&](Term statement) {
    if (const std::string_view name = SubjectOf(statement); !name.empty())
      definitions.emplace(name, statement);
  });

  std::unordered_set<Term> read;
  for (const Term statement : statements)
    ForEachStatement(statement, [&](Term each) { read.insert(each); });
  while (!statements.empty()) {
    const Term statement = statements.back();
    statements.pop_back();
    WalkTermTree(statement, [&](Term term) {
      const auto [first, end] = definitions.equal_range(std::string(NameText(term)));
      for (auto each = first; each != end; ++each)
        if (read.insert(each->second).second) statements.push_back(each->second);
      definitions.erase(first, end);
    });
  }
  return read;
}

}  // namespace

NameQuestions::NameQuestions(std::vector<Term> statements) : statements_(std::move(statements)) {}

NameQuestions::~NameQuestions() {
  if (leftOpen_) MarkDeclarationsChanged();
  if (declared_.empty() || UndoListNumber() != undoListBefore_) return;
  ResetUndoList();
  std::ranges::for_each(declared_, RecordUndoInsert);
}

void NameQuestions::noteDeclared(Term declaration) {
  if (current) current->declared_.push_back(declaration);
}

bool NameQuestions::include(Term name) {
  const Term statement = EnclosingStatement(name);
  if (!current || current->isRead(statement)) return true;
  current->leftOpen_ = true;
  return false;
}

// Rules, independence, tables and working statements count everywhere.
bool NameQuestions::isRead(Term statement) {
  if (!IsAssumptionOrConclusion(statement) || IsWorkingStatement(statement)) return true;
  if (!read_) read_ = ReadBy(statements_);
  return read_->contains(statement);
}

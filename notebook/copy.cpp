#include <algorithm>
#include <unordered_map>

#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/derivation.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/cascade.h"
#include "notebook/cascade/definitions.h"
#include "notebook/cascade/graph_definitions.h"
#include "notebook/files/files.h"
#include "notebook/format/record_text.h"
#include "notebook/format/text_format.h"
#include "notebook/format/unicode_math.h"
#include "notebook/notebook_calls.h"
#include "notebook/paste.h"
#include "notebook/tree.h"
#include "notebook/undo.h"

namespace {

using Copies = std::unordered_map<Term, Term>;

struct CopiedFormula {
  std::string clipboardText, notation;
};
CopiedFormula gCopiedFormula;

// A copied result that also follows a line which was not copied, such as an equation that was
// dragged in. Its copy can follow it, too, as long as that line is there.
struct CopiedFollower {
  struct Source {
    int index = -1;           // of a copy, among all that were copied
    Term original = nullptr;  // else; only compared
    std::string told;         // what the original defines, or says
  };
  int index = -1;
  std::vector<Source> sources;
  std::vector<DerivationStep> steps;
  // Of a curve in a graph that was not copied. The graph is only compared.
  Term graph = nullptr;
  std::string curve;
};
struct {
  std::string text;
  std::vector<CopiedFollower> followers;
} gCopiedFollowers;

std::vector<Term> AllStatementsIn(Term theory) {
  std::vector<Term> found;
  ForEachStatement(theory, [&](Term statement) { found.push_back(statement); });
  return found;
}

std::string TextOf(Term term, bool statementData) {
  ClipboardStream out;
  const bool rounded = gCurrentPrefs && gCurrentPrefs->copyNumbersRounded;
  const bool caches = gCurrentPrefs && gCurrentPrefs->graphSaving & kGraphCachesInCopies;
  WriteNotebookTerm(out, term, false, {statementData, rounded, false, caches && statementData});
  return out.text;
}

Term CopyOrPlaceholder(const SelectionEntry& entry) {
  const Term part = CopySelectedPart(entry, false);
  return part ? part : NewPlaceholderTerm();
}

void PairUp(Term statement, Term copy, Copies& copies) {
  copies[statement] = copy;
  if (!IsTheoryTerm(statement)) return;
  for (int i = FirstBodyStatementIndex(statement); i < ChildCount(statement); ++i)
    PairUp(Child(statement, i), Child(copy, i), copies);
}

void AppendGroup(Term theory, Term head, Copies& copies) {
  for (Term statement : OutlineGroup(head)) {
    const Term copy = CopyTerm(statement);
    const int level = Node(statement).level;
    Node(copy).level = level == kHiddenLevel ? level : level - Node(head).level;
    AppendChild(theory, copy);
    PairUp(statement, copy, copies);
  }
}

// The declarations of all names that the copies hold. They are marked as never shown, so that Paste
// can tell them from what was copied.
void BringDeclarations(Term theory, Copies& copies) {
  std::vector<Term> declarations;
  const auto bring = [&](Term declaration) {
    if (Is(declaration, Kind::Declaration) && !copies.contains(declaration) &&
        !std::ranges::count(declarations, declaration))
      declarations.push_back(declaration);
  };
  WalkTermTree(theory, [&](Term term) {
    if (Is(term, Kind::DeclaredName)) bring(DeclarationOf(term));
    if (HasSourceList(term)) std::ranges::for_each(Sources(term), bring);
  });
  int index = FirstBodyStatementIndex(theory);
  for (Term declaration : declarations) {
    const Term copy = CopyTerm(declaration);
    Node(copy).level = kHiddenLevel;
    InsertTermChild(theory, index++, copy);
    copies[declaration] = copy;
  }
}

// What only used the value of a name takes the one that the name has where it goes. Until then it
// isn't among those who have the name's declaration, as it is where a result holds for any value.
void LeaveDefinitionsBehind(Term conclusion, const Copies& copies) {
  const std::vector<Term> sources(Sources(conclusion).begin(), Sources(conclusion).end());
  for (Term source : sources) {
    if (copies.contains(source) || !CanBeMadeWithout(conclusion, source)) continue;
    ForgetSource(conclusion, source);
    if (const Term name = NameToDefine(source)) ForgetSource(conclusion, DeclarationSeenBy(name));
    if (Is(source, Kind::Rule) || Is(source, Kind::Independence))
      SetStatementBit(conclusion, StatementBit::Stale);
    else
      SetMadeElsewhere(conclusion, true);
  }
}

// It may have got another value since.
std::string ToldBy(Term statement) {
  return NameToDefine(statement) ? TermText(DefinedName(statement)) : TextOf(statement, false);
}

CopiedFollower FollowerFor(Term conclusion, std::span<const Term> all, const Copies& copies) {
  const auto indexOf = [&](Term copy) { return int(std::ranges::find(all, copy) - all.begin()); };
  const std::span<DerivationStep> steps = DerivationSteps(conclusion);
  CopiedFollower follower{indexOf(conclusion), {}, {steps.begin(), steps.end()}};
  for (Term source : Sources(conclusion)) {
    const bool isCopied = copies.contains(source) && !Is(source, Kind::Declaration);
    follower.sources.push_back(isCopied ? CopiedFollower::Source{indexOf(copies.at(source))}
                                        : CopiedFollower::Source{-1, source, ToldBy(source)});
  }
  return follower;
}

// The copies follow each other; one whose source stayed behind follows nothing, until it is pasted
// beside that.
void RemapCopiedSourceLists(Term theory, const Copies& copies) {
  const std::vector<Term> all = AllStatementsIn(theory);
  gCopiedFollowers = {};
  for (const auto& [line, copy] : copies)
    for (Term curve : DependentsOf(line))
      if (IsOwnCurve(curve) && !copies.contains(curve)) {
        CopiedFollower& follower =
            gCopiedFollowers.followers.emplace_back(FollowerFor(curve, all, copies));
        follower.graph = Parent(curve);
        follower.curve = TermText(StatementBody(curve));
      }
  ForEachStatement(theory, [&](Term statement) {
    if (!HasSourceList(statement)) return;
    if (Is(statement, Kind::Conclusion)) LeaveDefinitionsBehind(statement, copies);
    if (std::ranges::all_of(Sources(statement),
                            [&](Term source) { return copies.contains(source); })) {
      for (int i = 0; i < std::ssize(Sources(statement)); ++i)
        SetSource(statement, i, copies.at(Sources(statement)[i]));
    } else {
      // A result that was copied by itself is a formula.
      const bool isByItself = Parent(statement) == theory && Node(statement).level == 0;
      if (Is(statement, Kind::Conclusion) && !isByItself)
        gCopiedFollowers.followers.push_back(FollowerFor(statement, all, copies));
      StopFollowing(statement);
      ClearDependencies(statement);
      // Its samples would outlive what they were made from.
      if (IsGraphTerm(statement)) gNotebookCalls.updateGraph(statement, false);
    }
  });
}

}  // namespace

std::string NotebookTextOfTerm(Term term) { return TextOf(term, false); }

std::string NotebookTextOfSelectedStatements() {
  const OwnedTerm theory(NewMainTheory());
  Copies copies;
  for (const SelectionEntry& selected : SelectedEntries()) {
    const SelectionEntry entry = MeantEntry(selected);
    if (!IsStatementTerm(entry.term))
      AppendChild(theory, NewAssumption(CopyOrPlaceholder(entry)));
    else if (Parent(entry.term))
      AppendGroup(theory, entry.term, copies);
  }
  BringDeclarations(theory, copies);
  RemapCopiedSourceLists(theory, copies);
  return gCopiedFollowers.text = TextOf(theory, true);
}

bool FollowAsCopied(std::string_view text, std::span<const Term> pasted) {
  if (gCopiedFollowers.text != text) return true;
  const std::vector<Term> here = AllStatementsIn(gCurrentNotebookRoot);
  bool allFollow = true;
  for (const CopiedFollower& follower : gCopiedFollowers.followers) {
    std::vector<Term> sources;
    for (const auto& [index, original, told] : follower.sources)
      if (original ? std::ranges::count(here, original) > 0 && ToldBy(original) == told
                   : index < std::ssize(pasted))
        sources.push_back(original ? original : pasted[index]);
    Term statement = follower.index < std::ssize(pasted) ? pasted[follower.index] : nullptr;
    if (follower.graph) {
      // With a line that was cut, its curve has gone.
      OwnedTerm curve(NewAssumption(ParseTermText(follower.curve).term));
      if (!std::ranges::count(here, follower.graph) || !IsGraphTerm(follower.graph) ||
          FindRival(follower.graph, curve))
        continue;
      SetWorkingBit(curve, true);
      InsertStatementIntoContainer(statement = curve.release(), follower.graph);
      RecordUndoInsert(statement);
    }
    if (sources.size() != follower.sources.size() || !Is(statement, Kind::Assumption)) {
      allFollow = false;
      continue;
    }
    SetKind(statement, Kind::Conclusion);
    for (Term source : sources) AppendSource(statement, source);
    for (const DerivationStep& step : follower.steps) AppendDerivationStep(statement, step);
    GoStale(statement);
  }
  return allFollow;
}

std::string SelectionAsNotebookText() {
  std::vector<SelectionEntry> entries;
  std::ranges::transform(SelectedEntries(), std::back_inserter(entries), MeantEntry);
  if (const Term relation = RelationOfSides(entries)) entries = {{relation}};
  // What has already been cut leaves a question mark, which must not replace it on the clipboard.
  if (std::ranges::all_of(entries, IsPlaceholderTerm, &SelectionEntry::term)) return {};
  RequireUnlockedNotebook();
  if (std::ranges::any_of(entries, IsStatementTerm, &SelectionEntry::term))
    return NotebookTextOfSelectedStatements();
  const auto copyOf = [](const SelectionEntry& entry) {
    return OwnedTerm(CopySelectedPart(entry, false));
  };
  if (std::ranges::none_of(entries, copyOf)) return {};  // only carets
  if (entries.size() == 1) return NotebookTextOfTerm(copyOf(entries.front()));
  const OwnedTerm row(NewMatrixTerm(1, int(entries.size())));
  for (int i = 0; i < std::ssize(entries); ++i) SetChild(row, i, CopyOrPlaceholder(entries[i]));
  return NotebookTextOfTerm(row);
}

bool CopySelectionAsNotebookText() {
  const std::string text = SelectionAsNotebookText();
  if (text.empty()) return false;
  if (text.starts_with(kRecordMark)) return gNotebookCalls.setClipboardText(text);
  const std::string notation = WithoutContinuations(text);
  gCopiedFormula = {UnicodeTextOfNotation(notation), notation};
  return gNotebookCalls.setClipboardText(gCopiedFormula.clipboardText);
}

std::string_view CopiedNotation(std::string_view clipboardText) {
  return clipboardText == gCopiedFormula.clipboardText ? gCopiedFormula.notation
                                                       : std::string_view();
}

#include "tests/driver/invariants.h"

#include <algorithm>
#include <stdexcept>
#include <unordered_set>
#include <vector>

#include "engine/names/names.h"
#include "engine/terms/payload.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/cascade.h"
#include "notebook/cascade/definitions.h"
#include "notebook/cascade/judging.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/format/record_text.h"
#include "notebook/format/text_format.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "platform/drawing/bitmap.h"
#include "platform/windows/window.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "tests/driver/program.h"
#include "view/highlight.h"
#include "view/layout/metrics.h"
#include "view/layout/term_layout.h"
#include "view/refresh.h"

namespace {

void Require(bool holds, const char* otherwise) {
  if (!holds) throw std::runtime_error(otherwise);
}

// Checks the way down, so that the other checks may trust every term of the set.
void CollectTerms(Term term, std::unordered_set<Term>& terms) {
  Require(terms.insert(term).second, "a term stands in two places");
  for (int i = FirstBodyChild(term); i < ChildCount(term); ++i) {
    const Term child = Child(term, i);
    Require(child, "a slot is empty");
    Require(Parent(child) == term && IndexInParent(child) == i, "a child has lost its parent");
    const bool isInBody = IsTheoryTerm(term) && i >= FirstBodyStatementIndex(term);
    Require(IsStatementTerm(child) == isInBody, "formulas and statements are mixed up");
    CollectTerms(child, terms);
  }
}

std::string RecordsOf(Term root) {
  StringStream out;
  WriteNotebookTerm(out, root, false, {});
  return out.text;
}

std::string LineAround(const std::string& text, std::size_t place) {
  const std::size_t start = text.rfind('\n', place - 1) + 1;
  return text.substr(start, text.find('\n', place) - start);
}

struct PlacedTerm {
  Term term;
  BoxRect box;
  bool operator==(const PlacedTerm&) const = default;
};

// All that is laid out, also where no window shows it; the innermost first.
void CollectPlaced(Term term, std::vector<PlacedTerm>& placed) {
  if (!IsPlaced(term)) return;
  for (const Term child : Children(term)) CollectPlaced(child, placed);
  placed.push_back({term, Node(term).box});
}

// Where a clip cuts a smooth outline, its grey may be rounded the other way, or a breath of it is
// missing.
bool LookAlike(const platform::Bitmap& a, const platform::Bitmap& b) {
  constexpr int kRounding = 16;
  if (a == b) return true;
  for (int y = 0; y < a.size().height; ++y)
    for (int x = 0; x < a.size().width; ++x)
      for (const auto part : {platform::RedOf, platform::GreenOf, platform::BlueOf})
        if (std::abs(part(a.pixel({x, y})) - part(b.pixel({x, y}))) > kRounding) return false;
  return a.size() == b.size();
}

// -7 = 3 - x does follow from y - x = 3 - x on a page that says both y = 3 and y = -6.
bool HasRivalSources(Term conclusion) {
  const std::span<const Term> sources = Sources(conclusion);
  return std::ranges::any_of(sources,
                             [=](Term source) { return AreRivals(source, sources.front()); });
}

void CheckClaim(Term conclusion) {
  if (HasFailed(conclusion) || IsStale(conclusion) || HasRivalSources(conclusion)) return;
  bool isFalse = false;
  oCatchError([&] { isFalse = ContradictsSource(conclusion); });  // Esc leaves it unjudged
  if (isFalse)
    throw std::runtime_error(StatementText(conclusion) + " does not follow from " +
                             StatementText(Sources(conclusion).front()));
}

}  // namespace

std::string RecordsOf(const Notebook& notebook) { return RecordsOf(notebook.root); }

void CheckLinks(const Notebook& notebook) {
  std::unordered_set<Term> terms;
  CollectTerms(notebook.root, terms);
  for (const Term term : terms) {
    if (Is(term, Kind::DeclaredName)) {
      const Term declaration = DeclarationOf(term);
      Require(terms.contains(declaration) && Is(declaration, Kind::Declaration),
              "a name has outlived its declaration");
      if (!Encloses(Parent(declaration), term))
        throw std::runtime_error(TermText(term) + " in " + StatementText(EnclosingStatement(term)) +
                                 " can't see its declaration");
    }
    if (HasSourceList(term))
      for (const Term source : Sources(term))
        Require(terms.contains(source) && IsStatementTerm(source) && source != term,
                "a conclusion has lost a source");
  }
  for (const SelectionEntry& entry : notebook.selection) {
    if (!entry.term) break;
    Require(terms.contains(entry.term), "something outside the notebook is selected");
  }
  for (const Term pending : notebook.pendingRecompute)
    Require(terms.contains(pending) && Is(pending, Kind::Conclusion),
            "something that is no conclusion of the notebook waits to be recomputed");
  if (gEditedComment && &notebook == gCurrentNotebook)
    Require(terms.contains(gEditedComment), "a comment outside the notebook is being edited");
}

// But not while an operation is still typed on both sides, nor in a graph, where an animation may
// have lent a name another value.
void CheckClaims(const Notebook& notebook) {
  const Term typed =
      gNotebookCalls.isApplyModeArmed() ? EnclosingStatement(FirstSelectedTerm()) : nullptr;
  RunAsideFromTyping([&] {
    ForEachStatement(notebook.root, [=](Term statement) {
      if (Is(statement, Kind::Conclusion) && statement != typed && !IsGraphTerm(Parent(statement)))
        CheckClaim(statement);
    });
  });
}

void CheckRoundTrip(const Notebook& notebook) {
  const ScopedSet uninterrupted(gPollingOff, true);
  std::string saved, again;
  if (oCatchError([&] { again = RecordsOf(ReadTheoryText(saved = RecordsOf(notebook))); }) !=
      Message::None)
    throw std::runtime_error("this cannot be read again (" + gErrorDetail + "):\n" + saved);
  if (saved == again) return;
  const std::size_t place = std::ranges::mismatch(saved, again).in1 - saved.begin();
  throw std::runtime_error("saved\n" + LineAround(saved, place) + "\nbut read\n" +
                           LineAround(again, place));
}

void CheckScreen(Notebook& notebook) {
  platform::Window& window = *notebook.views.front()->nativeWindow();
  const platform::Bitmap shown = window.pixels();
  std::vector<PlacedTerm> before, anew;
  CollectPlaced(notebook.root, before);
  RelayoutNotebook(&notebook);
  CollectPlaced(notebook.root, anew);
  if (const auto [was, is] = std::ranges::mismatch(before, anew); was != before.end()) {
    const bool isStatement = IsStatementTerm(was->term);
    const auto corners = [](const BoxRect& box) {
      return oFormat("%d,%d %d,%d", box.left, box.top, box.right, box.bottom);
    };
    throw std::runtime_error("laying out everything anew moves " +
                             (isStatement ? StatementText(was->term) : TermText(was->term)) +
                             " in " + StatementText(EnclosingStatement(was->term)) + " from " +
                             corners(was->box) + " to " + corners(is->box));
  }
  window.updateNow();
  if (LookAlike(shown, window.pixels())) return;
  shown.savePng("screen-shown.png");
  window.pixels().savePng("screen-anew.png");
  throw std::runtime_error("screen-shown.png differs from screen-anew.png");
}

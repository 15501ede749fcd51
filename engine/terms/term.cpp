#include "engine/terms/term.h"

#include <exception>
#include <utility>

#include "engine/names/names.h"
#include "engine/terms/derivation.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/options.h"
#include "engine/terms/payload.h"
#include "engine/terms/sources.h"

namespace {

// ---- What statements own besides their children. The copy starts with the original's bytes.

using CopyPayload = void (*)(Term copy);

void CopyNothing(Term) {}

// It gets a table of its own when its names are resolved.
void CopyTheory(Term theory) { VarTableOf(theory) = nullptr; }

void CopySources(Term copy) {
  SourceListOf(copy) = DuplicateHandle(SourceListOf(copy));
  LinkSources(copy);
}

void CopyGraph(Term graph) {
  CopyTheory(graph);
  CopySources(graph);
  StateOfGraph(graph).bits |= GraphBit::RedrawRequested;
}

void CopyConclusion(Term conclusion) {
  CopySources(conclusion);
  if (DerivationChain*& chain = DerivationChainOf(conclusion)) chain = new DerivationChain(*chain);
}

void CopyComment(Term comment) {
  CommentRecord*& record = CommentRecordOf(comment);
  record = record && gEngineHost.copyComment ? gEngineHost.copyComment(record) : nullptr;
  Node(comment).flags &= TermFlag::Collapsed | TermFlag::Locked;
}

void CopyPicture(Term statement) {
  ExprPicture*& picture = PictureOf(statement);
  picture = picture && gEngineHost.copyPicture ? gEngineHost.copyPicture(picture) : nullptr;
}

void CopyPlot(Term plot) { SampleBufferOf(plot) = DuplicateHandle(SampleBufferOf(plot)); }

// Its lines are computed again.
void CopyGridPlot(Term plot) {
  CopyPlot(plot);
  for (Handle& line : GridLines(plot)) line = nullptr;
}

// Nobody types into the copy.
void CopyTable(Term table) { TableBits(table) &= ~TableBit::EditPending; }

constexpr auto kCopyKindTable = KindTable<CopyPayload>(CopyNothing)
                                    .with(kTheoryKinds, CopyTheory)
                                    .with(kGraphKinds, CopyGraph)
                                    .with(Kind::Conclusion, CopyConclusion)
                                    .with(Kind::Comment, CopyComment)
                                    .with(Kind::Picture, CopyPicture)
                                    .with(Kind::Table, CopyTable)
                                    .with(kPlotKinds, CopyPlot)
                                    .with(Kind::GridPlot, CopyGridPlot);

using FreePayload = void (*)(Term statement);

void FreeNothing(Term) {}

void FreeTheory(Term theory) {
  if (theory == gNameContextTheory) ClearNameContext();
  FreeVarTable(theory);
}

void FreeGraph(Term graph) {
  ClearDependencies(graph);
  FreeTheory(graph);
}

void FreeConclusion(Term conclusion) {
  ClearDependencies(conclusion);
  FreeDerivationSteps(conclusion);
}

void FreeComment(Term comment) {
  if (CommentRecordOf(comment) && gEngineHost.freeComment)
    gEngineHost.freeComment(CommentRecordOf(comment));
}

void FreePicture(Term statement) {
  if (PictureOf(statement) && gEngineHost.freePicture)
    gEngineHost.freePicture(PictureOf(statement));
}

void FreePlot(Term plot) { FreeHandle(SampleBufferOf(plot)); }

void FreeGridPlot(Term plot) {
  for (Handle line : GridLines(plot)) FreeHandle(line);
  FreePlot(plot);
}

constexpr auto kFreeKindTable = KindTable<FreePayload>(FreeNothing)
                                    .with(kTheoryKinds, FreeTheory)
                                    .with(kGraphKinds, FreeGraph)
                                    .with(Kind::Conclusion, FreeConclusion)
                                    .with(Kind::Comment, FreeComment)
                                    .with(Kind::Picture, FreePicture)
                                    .with(kPlotKinds, FreePlot)
                                    .with(Kind::GridPlot, FreeGridPlot);

void FreeStatementPayload(Term statement) {
  if (statement == gComputingStatement) gComputingStatement = nullptr;
  if (gUsedSources) std::erase(*gUsedSources, statement);
  gEngineHost.forgetStatement(statement);
  kFreeKindTable[KindOf(statement)](statement);
}

// The error term that the unwinding of its error would have freed.
Term gKeptErrorTerm = nullptr;

// Whether the error term, about to be freed, is spared for the message that is on its way.
bool SpareErrorTerm() {
  if (std::uncaught_exceptions() == 0 || IsStatementTerm(gErrorTerm)) {
    gErrorTerm = nullptr;
    return false;
  }
  Node(gErrorTerm).parent = nullptr;
  // Only a term that is whole can be drawn.
  bool whole = true;
  WalkTermTree(gErrorTerm, [&](Term part) {
    for (Term child : Children(part)) whole = whole && child;
  });
  if (!whole) {
    gErrorTerm = nullptr;
    return false;
  }
  FreeTerm(std::exchange(gKeptErrorTerm, gErrorTerm));
  return true;
}

void AdoptChildren(Term term) {
  for (Term child : Children(term))
    if (child) Node(child).parent = term;
}

// A small copy is never interrupted; a large one looks for Esc and for the end of memory.
Term CopyCounting(Term term, std::size_t& nodes) {
  constexpr std::size_t kNodesBetweenPolls = 8192;
  if (!term) return nullptr;
  if (++nodes % kNodesBetweenPolls == 0) oPollUserBreakAfterMuchWork();
  Term copy = reinterpret_cast<Term>(DuplicateHandle(HandleOf(term)));
  Node(copy).parent = nullptr;
  SetFlag(copy, TermFlag::LayoutValid | TermFlag::Drawn, false);
  int i = FirstBodyChild(term);
  try {
    for (; i < ChildCount(term); ++i) {
      Term child = Slots(copy)[i] = CopyCounting(Child(term, i), nodes);
      if (child) Node(child).parent = copy;
    }
  } catch (const oError&) {
    // The later slots and the payload are still the original's.
    while (i > FirstBodyChild(term)) FreeTerm(Slots(copy)[--i]);
    FreeHandle(HandleOf(copy));
    throw;
  }
  if (IsStatementTerm(copy)) kCopyKindTable[KindOf(copy)](copy);
  return copy;
}

}  // namespace

Term NewTermNode(Kind kind, std::size_t slotBytes) {
  Term term = reinterpret_cast<Term>(NewHandle(sizeof(TermNode) + slotBytes));
  Node(term).kind = kind;
  Node(term).index = -1;
  return term;
}

Term CopyTerm(Term term) {
  std::size_t nodes = 0;
  return CopyCounting(term, nodes);
}

void FreeTerm(Term term) noexcept {
  if (!term || (term == gErrorTerm && SpareErrorTerm())) return;
  if (IsStatementTerm(term)) FreeStatementPayload(term);
  for (Term child : Children(term)) FreeTerm(child);
  FreeHandle(HandleOf(term));
}

void FreeTermIfOrphan(Term term) noexcept {
  if (term && !Parent(term)) FreeTerm(term);
}

void ClearErrorTerm() {
  gErrorTerm = nullptr;
  gErrorDisplayHook = nullptr;
  FreeTerm(std::exchange(gKeptErrorTerm, nullptr));
}

void SwapTermBodies(Term a, Term b) {
  NoteNodeChanged(a);
  NoteNodeChanged(b);
  NoteNodeChanged(Parent(a));
  NoteNodeChanged(Parent(b));
  UnlinkSources(a);
  UnlinkSources(b);
  SwapHandleBodies(HandleOf(a), HandleOf(b));
  LinkSources(a);
  LinkSources(b);
  std::swap(Node(a).parent, Node(b).parent);
  std::swap(Node(a).index, Node(b).index);
  std::swap(Node(a).level, Node(b).level);
  AdoptChildren(a);
  AdoptChildren(b);
}

void WalkTermTree(Term term, const std::function<void(Term)>& before,
                  const std::function<void(Term)>& after) {
  if (!term) return;
  if (before) before(term);
  for (int i = FirstBodyChild(term); i < ChildCount(term); ++i)
    WalkTermTree(Child(term, i), before, after);
  if (after) after(term);
}

bool Encloses(Term outer, Term inner) {
  while (inner && inner != outer) inner = Parent(inner);
  return inner != nullptr;
}

Term EnclosingStatement(Term term) {
  while (term && !IsStatementTerm(term)) term = Parent(term);
  return term;
}

Term EnclosingTheory(Term term) {
  if (Term statement = EnclosingStatement(term)) return Parent(statement);
  return gNameContextTheory ? gNameContextTheory : gCurrentNotebookRoot;
}

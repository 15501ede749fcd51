// Name resolution: the walk that turns what was typed into what it means.
#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "engine/terms/term_text.h"
#include "portable/runtime/scoped.h"

namespace {

bool gResolvingQuietly = false;

Term Relaid(Term term) {
  if (!gResolvingQuietly && EnclosingStatement(term)) gEngineHost.deferLayout(term);
  return term;
}

// After a term's kind or children have changed in place.
Term Reshaped(Term term) {
  gEngineHost.termReplaced(term, term);
  return Relaid(term);
}

Term RemoveParentheses(Term parentheses) {
  gEngineHost.termReplaced(parentheses, Child(parentheses, 0));
  if (!Parent(parentheses)) return KeepOnlyChild(parentheses, 0);
  Term inner = DetachChild(parentheses, 0);
  ReplaceTermInParent(parentheses, inner);
  return Relaid(inner);
}

bool CanApply(Term function, Term argument) {
  return TermClass(function) == NameClass::Function && TermClass(argument) <= NameClass::Operator;
}

// ---- Each rule returns the term that now stands where its term stood.

// A child's index is read again after its walk, which may have declared a name above it.
Term WalkChildren(Term term) {
  for (int i = FirstBodyChild(term); i < ChildCount(term); ++i)
    if (Child(term, i)) i = IndexInParent(ResolveNamesInTerm(Child(term, i)));
  return term;
}

Term WalkName(Term name) {
  if (BindNameToDeclaration(name) == Kind::DeclaredName) return Relaid(name);
  if (gFullResolution) gEngineHost.offerDeclaration(name, !gResolvingQuietly);
  return name;
}

Term WalkNumeral(Term numeral) {
  if (gFullResolution && ResolveNumeralTerm(numeral) != Kind::Numeral) Relaid(numeral);
  return numeral;
}

Term WalkParentheses(Term term) {
  return gFullResolution ? RemoveParentheses(WalkChildren(term)) : term;
}

Term WalkDeclaration(Term declaration) {
  while (Is(DeclaredNameOf(declaration), Kind::Parentheses))
    RemoveParentheses(DeclaredNameOf(declaration));
  return declaration;
}

// The label y(x) stays an application whatever the class of y.
Term WalkTable(Term table) {
  Term label = TableLabel(table);
  if (Is(label, Kind::Product) && ChildCount(label) == 2) {
    SetKind(label, Kind::Application);
    Reshaped(label);
  }
  if (Is(label, Kind::Application))
    WalkChildren(label);
  else
    ResolveNamesInTerm(label);
  return table;
}

// g(x) -> g x    g no function
Term WalkApplication(Term term) {
  WalkChildren(term);
  // A name that is still undeclared may yet turn out to be a function.
  if (Is(Child(term, 0), Kind::Name) || CanApply(Child(term, 0), Child(term, 1))) return term;
  SetKind(term, Kind::Product);
  return Reshaped(term);
}

// a (g x) b -> a g x b
void SpliceFactors(Term product, int index) {
  Term inner = Child(product, index);
  gEngineHost.termReplaced(inner, product);
  InsertTermChild(product, index + 1, DetachChild(inner, 1));
  ReplaceTermInParent(inner, DetachChild(inner, 0));
  Reshaped(product);
}

// a f x b -> a f(x) b    f a function
Term WalkProduct(Term product) {
  for (int i = 0; i < ChildCount(product); ++i) {
    const bool wasApplication = Is(Child(product, i), Kind::Application);
    if (Is(ResolveNamesInTerm(Child(product, i)), Kind::Product) && wasApplication)
      SpliceFactors(product, i++);
  }
  for (int i = ChildCount(product) - 2; i >= 0; --i) {
    if (!CanApply(Child(product, i), Child(product, i + 1))) continue;
    if (ChildCount(product) == 2) {
      SetKind(product, Kind::Application);
    } else {
      RequireRoomToNest(product, Child(product, i + 1));
      Term argument = RemoveChild(product, i + 1);
      SetChild(product, i, MakeFunctionReference(DetachChild(product, i), argument));
    }
    Reshaped(product);
  }
  return product;
}

constexpr auto kNameWalkKindTable = KindTable<Term (*)(Term)>(WalkChildren)
                                        .with(Kind::Name, WalkName)
                                        .with(Kind::Numeral, WalkNumeral)
                                        .with(Kind::Parentheses, WalkParentheses)
                                        .with(Kind::Declaration, WalkDeclaration)
                                        .with(Kind::Table, WalkTable)
                                        .with(Kind::Application, WalkApplication)
                                        .with(Kind::Product, WalkProduct);

void CheckDeclaration(Term declaration) {
  Term name = DeclaredNameOf(declaration);
  if (IsPlaceholderTerm(name)) return;
  if (!Is(name, Kind::Name)) {
    gEngineHost.revealStatement(declaration);
    RaiseErrorAtTerm(Message::BadDeclaredName, name);
  }
  Term theory = Parent(declaration);
  Term first = FindDeclarationOfName(theory, name);
  if (first == declaration) first = FindDeclarationOfName(Parent(theory), name);
  if (!first) return;
  gEngineHost.revealStatement(first);
  ReportErrorAtTerm(Message::DeclaredTwice, name);
}

void ClearResolutionMarks() { gNamesDirty = gDeclarationsChanged = false; }

}  // namespace

void NormalizeNameOrNumeral(Term term) {
  if (Is(term, Kind::Name) && BindNameToDeclaration(term) == Kind::DeclaredName) Relaid(term);
  if (Is(term, Kind::Numeral) && ResolveNumeralTerm(term) != Kind::Numeral) Relaid(term);
}

Term ResolveNamesInTerm(Term term) {
  if (!term) return nullptr;
  if (oStackExhausted()) RaiseErrorAtTerm(Message::CircularDefinition, term);
  return kNameWalkKindTable[KindOf(term)](term);
}

void ResolveNamesWalk(Term tree, bool full) {
  const ScopedSet fullness(gFullResolution, full);
  BindWorkingStatements(ResolveNamesInTerm(tree));
}

void ResolveNames(Term tree) {
  ScopeExit unfinished(MarkDeclarationsChanged);
  for (;;) {
    gDeclarationsChanged = false;
    RebuildVarTables(tree);
    ResolveNamesWalk(tree, true);
    if (!gDeclarationsChanged) break;
    while (Parent(tree)) tree = Parent(tree);
  }
  CheckDeclarations(tree);
  unfinished.dismiss();
}

void CheckDeclarations(Term tree) {
  if (!gDeclarationCheckOn || !IsTheoryTerm(tree)) return;
  for (Term statement : BodyStatements(tree)) {
    if (Is(statement, Kind::Declaration)) CheckDeclaration(statement);
    CheckDeclarations(statement);
  }
}

void ResolvePendingNames() {
  if (!gCurrentNotebookRoot) return;
  if (gDeclarationsChanged)
    ResolveNames(gCurrentNotebookRoot);
  else if (gNamesDirty)
    ResolveNamesWalk(gCurrentNotebookRoot, false);
  ClearResolutionMarks();
}

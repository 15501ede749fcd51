// What names mean: each theory's table of its variables, the working statements that define them,
// and the resolution that binds typed names to their declarations.
#pragma once

#include <compare>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/names/meaning.h"
#include "engine/terms/payload.h"
#include "engine/terms/term.h"

// ---- Tables

// The working statement that plays one role for a name.
struct RoleBinding {
  Term statement = nullptr;
  bool searched = false;   // for an increment
  bool inclusive = false;  // of a bound
};

// What was found for one asking statement, until another line is made working.
struct KnownMeaning {
  Term asking = nullptr;
  std::uint64_t changes = 0;
  Meaning meaning;
};
// How often that has happened.
inline std::uint64_t gWorkingStatementChanges = 1;

// What an iteration lends a variable.
struct TemporaryValue {
  char type = 0;  // a ValueType, or 0 when there is no value
  double re = 0;
  double im = 0;

  explicit operator bool() const { return type != 0; }
  bool operator==(const TemporaryValue&) const = default;
};

// An index under which a subscripted name has a record: a user-defined name, or else an integer.
struct SubscriptKey {
  Term declaration = nullptr;
  int number = 0;

  auto operator<=>(const SubscriptKey&) const = default;
};
inline constexpr int kMaxSubscript = 30000;

// A record stays where it is until names are resolved again.
struct VarRecord {
  Term declaration = nullptr;  // null in the record of a subscripted name
  RoleBinding value;           // an equation, the definition of a function, or a table
  RoleBinding lowerBound;
  RoleBinding upperBound;
  RoleBinding increment;
  RoleBinding order;
  Term independence = nullptr;
  TemporaryValue temporary;
  KnownMeaning known;
  Term classed = nullptr;  // the definition for which the next line tells
  bool holdsMatrix = false;
  Term traced = nullptr;  // likewise
  bool callsItself = false;
  bool takesLong = false;  // a call of that function has taken long
  // Whether f(0) = 1 gives that function a value which it has not by itself.
  std::map<Term, bool> neededStarts;
  std::map<SubscriptKey, VarRecord> subscripts;
};

// A record for each user-defined name that a theory sees, those of the outermost theory first.
struct VarTable {
  std::vector<std::unique_ptr<VarRecord>> records;
  // What a trial lends names that nothing declares yet, by their text.
  std::map<std::string, TemporaryValue> undeclared;
};

// The theory's table, which is built when it is missing.
VarTable& EnsureVarTable(Term theory);
void FreeVarTable(Term theory) noexcept;
// The theory's table forgets all that it knows of a statement that goes, or by it.
void ForgetInVarTable(Term theory, Term statement);
void RebuildVarTables(Term tree);

// The theory in which names are looked up. For a while: ScopedSet(gNameContextTheory, theory).
inline Term gNameContextTheory = nullptr;
inline void SetNameContext(Term theory) { gNameContextTheory = theory; }
inline void ClearNameContext() { gNameContextTheory = nullptr; }

// A declared name (an undeclared one is bound first), or one subscripted by usable indices.
bool IsVariableTerm(Term term);
// Of x, also for x_0.
Term DeclarationOfVariable(Term variable);
// h, h_1 and x_h, while nothing declares h.
bool IsUndeclaredName(Term term);
// Where such a name has what it is lent.
TemporaryValue& PlaceOfUndeclared(Term name);
// Raises unless the term is a user-defined variable.
VarRecord& LookupVarRecord(Term variable);
// Null where LookupVarRecord raises.
VarRecord* FindVarRecord(Term variable);
// The record of name_index, made when it is missing.
VarRecord& FindOrAddSubscriptRecord(VarRecord& name, SubscriptKey index);
Term NewIndexTerm(SubscriptKey index);

// ---- Lookups. They may make a statement working ("Guess Working Stmts"), and they record the
// statement that they use as a source of the computing statement. No term is a copy.

struct NameValue {
  TemporaryValue temporary;  // comes before the others, which are then not looked for
  Term value = nullptr;      // the right side of the defining equation
  Term statement = nullptr;  // that equation's statement, or a table

  bool isTable() const { return Is(statement, Kind::Table); }
};
NameValue LookupNameValue(Term variable, bool guess = true);
// The statement where that would find the value; null without one. Makes none working, and records
// only the name's declaration: whoever has that among its sources follows any definition of the
// name.
Term DefinitionInSight(Term variable);
// The right side of that equation; null also for a table.
Term ValueInSight(Term variable);
// Whether a matrix is the value in sight of a name, whatever that is declared as. Then the
// computation follows any definition of the name.
bool HoldsMatrix(Term name);
// Whether it is a single element of a list or matrix, which its letter stands for: a number.
bool NamesElement(Term subscripted);
// Looks up the values in sight of a term's names, for a step that asks for signs: that of k decides
// how k x < 6 turns, also where nothing has used it yet.
void UseValuesIn(Term term, Term unknown = nullptr);
// Whether a definition of the variable speaks of the other, also by way of further names, and even
// if it counts for nothing because it leads back to the variable.
bool IsDefinedThrough(Term variable, Term other);

struct NameBounds {
  Term lower = nullptr;
  Term upper = nullptr;
  bool lowerInclusive = false;
  bool upperInclusive = false;
};
NameBounds LookupNameBounds(Term variable);

// Pushes h of "d x = h" on the value stack. The default is a ten-thousandth of the span between the
// name's bounds, or of 1; where none is allowed, a missing increment raises.
enum class DefaultIncrement { Refused, Allowed };
void PushNameIncrement(Term variable, DefaultIncrement fallback = DefaultIncrement::Refused);
bool NameIncrementIsZero(Term variable);
// n of "x^n = 0", or -1.
int NameOrder(Term variable);

// ---- Working statements

enum class Role : char {
  Value = '=',      // x = 3
  Function = 'f',   // f(?a) = ?a + 1
  Table = 'n',      // a table of values
  Increment = 'd',  // d x = 0.1
  Order = 'o',      // x^3 = 0
  Less = '<',       // the bounds
  LessOrEqual = '[',
  Greater = '>',
  GreaterOrEqual = ']',
};

// With `check`, a statement that can define nothing shows why and does not become working.
void MakeWorkingStatement(Term statement, bool on, bool check);
// Binds the working statements of a theory and of those inside it anew.
void BindWorkingStatements(Term theory);
// Makes the statement play the role for the name (null: whichever name it defines), or says why
// not.
Message BindStatementRole(Term statement, Term name, Role role);
// The x of f(?x) = x^2, which was to be ?x; null when the statement defines no function so. In
// f(?x) = x ?x it is meant.
Term ArgumentWithoutMark(Term statement);
// The same, or that of f(?x) = ?x^2 + x, in which the x may be meant as another name.
Term LetterOfArgument(Term statement, bool alsoBesideMarked = true);
// Whether a command has solved it for a name: u = r j, or r = u/j that was made of it. Such a
// formula gives way to a number.
bool IsSolvedEquation(Term statement);
// I = U/R, of which I = 3 was calculated; else the statement. A case may have an R of its own.
Term FormulaBehind(Term statement);
// The same, if a name that it reads has another value for a while, as in a table over R.
Term DefinitionAtPlace(Term statement);
// x^2 = 4 x has given x = 0 and x = 4, so neither defines x. A conclusion that was made from the
// other only rewrites it.
bool IsOneOfSeveralSolutions(Term statement, Term name);
// Whether it gives the name a value: x = 3, f(?a) = ?a + 1, or a table.
bool Defines(Term statement, Term name);
// The statement that counts for the variable, which becomes working by that.
Term UseDefinition(Term variable, Term asking);
// Makes the first statement working that says what d x is, searching from the theory outward, but
// not in `outside` (null: in all).
void FindIncrement(Term theory, Term outside, Term name);
// Whether f(?n) = ... uses f, which has that record, also by way of other functions.
bool CallsItself(VarRecord& record, Term function, Term definition);
// f(0) = 1, with which f(?n) = ?n f(?n - 1) begins.
bool IsStartOfFunction(Term statement);
// The nearest such statement that has a value for wanted arguments; null without one. With an end,
// only those before it are looked at, and those of the theories around it.
Term FindStartOfFunction(Term function, const std::function<bool(Term arguments)>& isWanted,
                         Term end = nullptr);

// ---- Resolution

inline bool gNamesDirty = true;           // working statements must be bound again
inline bool gDeclarationsChanged = true;  // the next resolution must be a full one
inline bool gDeclarationCheckOn = true;
// True while a full resolution runs, which raises what a light one passes over.
inline bool gFullResolution = false;

inline void MarkNamesDirty() { gNamesDirty = true; }
inline void MarkDeclarationsChanged() { gNamesDirty = gDeclarationsChanged = true; }

// In place: a name is bound to its declaration, a numeral becomes a number.
void NormalizeNameOrNumeral(Term term);

// Binds names, and tells f x from f(x) by the class of f. In a full resolution numerals become
// numbers, parentheses go, and undeclared names are offered to the user. Returns the term, or what
// has taken its place.
Term ResolveNamesInTerm(Term term);
// One walk over a statement tree, then the binding of its working statements.
void ResolveNamesWalk(Term tree, bool full);
// New tables and a full walk, until no declaration is added; then the declarations are checked.
void ResolveNames(Term tree);
void CheckDeclarations(Term tree);
// A declaration that was renamed to what another one declares gets its name back, with a message.
bool RefuseTakenName(Term declaration);

// These work on the current notebook.
void ResolvePendingNames();

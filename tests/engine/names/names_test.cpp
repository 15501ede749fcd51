/*
 * Follows names from typed text to declarations and values. Statements go into a notebook root or
 * a theory nested in it, a resolution pass binds their names, and lookups then read definitions as
 * seen from a chosen theory. Global options decide whether unused assumptions may be taken as
 * definitions, and host callbacks stand in for the user when a name is missing. Several tests run
 * a pass twice, because what the first one leaves behind is what they check.
 */
#include "engine/names/names.h"

#include <gtest/gtest.h>

#include "engine/names/declarations.h"
#include "engine/numeric/name_values.h"
#include "engine/numeric/value_stack.h"
#include "engine/terms/build.h"
#include "engine/terms/host.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"
#include "engine/terms/special_names.h"
#include "engine/terms/term_text.h"
#include "tests/support/test_root.h"

namespace {

// Deriving from TestRoot gives each test its own notebook root and lets it call let, assume and
// root directly.
class Names : public testing::Test, protected TestRoot {
 protected:
  // An assumption as it is before any resolution.
  Term type(std::string_view text, Term theory = nullptr) {
    // The text is parsed but its names are left unbound. The tree owns the statement, and the
    // returned term just refers to it.
    Term statement = NewAssumption(ParseTermText(text).term);
    AppendChild(theory ? theory : root(), statement);
    return statement;
  }
  Term addCaseTheory() {
    AppendChild(root(), NewCaseTheoryNode());
    return LastChild(root());
  }
  std::string valueOf(std::string_view name, Term theory = nullptr) {
    // The lookup starts from this theory, so the same name can have another value inside a nested
    // theory than at the root.
    const ScopedSet context(gNameContextTheory, theory ? theory : root());
    return CaseText(LookupNameValue(ReadCaseTerm(name)).value);
  }
  void undeclare(Predefined number) {
    FreeTerm(RemoveChild(root(), IndexInParent(FindPredefinedDeclaration(number))));
  }
};

TEST_F(Names, AFullResolutionTellsApplicationsFromProducts) {
  // A function name followed by a factor takes that factor as its argument, and y stays outside:
  // sin*cos*x*y is sin(cos(x)) times y. In an exponent the function still takes the x after it. A
  // variable before brackets is multiplied, so y(x) is y times x, and a function with nothing to
  // take stays bare, as in ln/y(x).
  const std::pair<const char*, const char*> cases[] = {
      {"f*x", ";(f,x)"},
      {"2*sin*cos*x*y", "*(2,;(sin,;(cos,x)),y)"},
      {"2*y(x)*z", "*(2,y,x,z)"},
      {"2*e^-cos*x", "*(2,^(e,-(;(cos,x))))"},
      {"2^ln*x/ln*2", "/(^(2,;(ln,x)),;(ln,2))"},
      {"sin^2*Group[Group[x + #1\\2E50]]", ";(^(sin,2),+(x,1.5))"},
      {"ln/y(x)", "/(ln,*(y,x))"},
      // Put in front of brackets.
      {"2*sin*Group[x]^2*y", "*(2,^(;(sin,x),2),y)"},
      {"sqrt*(x + 1)!", "!(%(+(x,1)))"},
      {"sqrt*Group[x/2]", "%(/(x,2))"}};
  for (const auto& [typed, expected] : cases) {
    Term statement = type(typed);
    // The next one reads what has come apart in the first, and there it stays.
    for (int times = 0; times < 3; ++times) ResolveNames(root());
    EXPECT_EQ(CaseText(StatementBody(statement)), expected);
  }
}

TEST_F(Names, ALightWalkLeavesWhatIsBeingTyped) {
  Term statement = type("x + Group[y] + #2\\2E");
  // With false, the plain x is bound, but the bracketed y and the number with nothing after its
  // point stay as typed.
  ResolveNamesWalk(root(), false);
  Term sum = StatementBody(statement);
  EXPECT_TRUE(Is(Child(sum, 0), Kind::DeclaredName));
  EXPECT_TRUE(Is(Child(Child(sum, 1), 0), Kind::Name));
  EXPECT_TRUE(Is(Child(sum, 2), Kind::Numeral));
}

TEST_F(Names, NamesDeclaredDuringTheWalkGetTheirValuesAndCancelAsksAgain) {
  SetWorkingBit(type("g = h"), true);
  SetWorkingBit(type("h = 2"), true);
  // Raising the error here plays a user who cancels while the declaration is being offered.
  gEngineHost.offerDeclaration = [](Term, bool) { oRaiseError(Message::UserBreak); };
  MarkDeclarationsChanged();
  EXPECT_EQ(oCatchError(ResolvePendingNames), Message::UserBreak);

  gEngineHost.offerDeclaration = [](Term name, bool) {
    InsertNewDeclarationNamed(LeafText(name), NameClass::Variable, gCurrentNotebookRoot);
    BindNameToDeclaration(name);
  };
  // Nothing marks the declarations as changed again, so this works only if the cancelled pass left
  // its work pending.
  ResolvePendingNames();
  // The value of g is the name h and that of h is 2, which together read h2. Both names were
  // undeclared when their definitions were entered.
  EXPECT_EQ(valueOf("g") + valueOf("h"), "h2");
}

TEST_F(Names, ASecondDeclarationIsReportedAndTheInnerOneIsBound) {
  Term theory = addCaseTheory();
  Term inner = InsertNewDeclarationNamed("x", NameClass::Constant, theory);
  Term statement = type("x", theory);
  ResolveNames(root());
  EXPECT_EQ(gLastShownMessage, Message::DeclaredTwice);
  EXPECT_EQ(DeclarationOf(StatementBody(statement)), inner);

  // The reference must be unbound before its declaration is removed, or it would still point at
  // the removed one. The next pass then finds the outer x.
  UnbindVariableReference(StatementBody(statement));
  RemoveChildRange(theory, IndexInParent(inner), IndexInParent(inner) + 1);
  ResolveNames(root());
  EXPECT_EQ(Parent(DeclarationOf(StatementBody(statement))), root());
}

TEST_F(Names, ANewDefinitionDisplacesTheOldOneOnlyInItsOwnTheory) {
  Term first = let("=(x,3)");
  Term second = let("=(x,4)");
  let("=(_(y,1),7)");
  Term theory = addCaseTheory();
  let("=(x,5)", theory);
  // x=4 takes over from x=3 in the same theory, while x=5 in the nested one leaves it working. The
  // value for index 1 is visible from inside, but it says nothing about index 2.
  EXPECT_FALSE(IsWorkingStatement(first));
  EXPECT_TRUE(IsWorkingStatement(second));
  EXPECT_EQ(valueOf("x"), "4");
  EXPECT_EQ(valueOf("x", theory), "5");
  EXPECT_EQ(valueOf("_(y,1)", theory), "7");
  EXPECT_EQ(valueOf("_(y,2)", theory), "null");
}

TEST_F(Names, GuessingTakesTheFirstDefinitionThatIsNotCircularAndRecordsIt) {
  Term circular = assume("=(x,+(x,1))");
  Term sound = assume("=(x,3)");
  gEngineOptions->guessWorkingStatements = false;
  EXPECT_EQ(valueOf("x"), "null");

  // The circular x = x+1 comes first and would be taken if order alone decided. It is passed over,
  // x=3 becomes a working statement, and it is entered as the one source of the conclusion.
  gEngineOptions->guessWorkingStatements = true;
  ResolveNames(root());
  const OwnedTerm conclusion(NewStatementNode(Kind::Conclusion));
  const ScopedSet computing(gComputingStatement, conclusion);
  EXPECT_EQ(valueOf("x"), "3");
  EXPECT_FALSE(IsWorkingStatement(circular));
  EXPECT_TRUE(IsWorkingStatement(sound));
  EXPECT_EQ(std::vector(Sources(conclusion).begin(), Sources(conclusion).end()),
            std::vector{sound});
}

TEST_F(Names, GuessingClosesNoCircleBehindAWithheldName) {
  Term ofY = assume("=(y,/(z,x))"), ofZ = assume("=(z,/(x,y))");
  ResolveNames(root());
  const OwnedTerm x = ReadCaseTerm("x");
  NameValueScope open(x);
  // x is open but gives no value, so neither y = z/x nor z = x/y can be worked out.
  open.withhold();
  valueOf("y");
  valueOf("z");
  // The lookups are made for the guesses they leave behind. Once one definition works, accepting
  // the other would make y and z depend on each other, so exactly one may be working.
  EXPECT_NE(IsWorkingStatement(ofY), IsWorkingStatement(ofZ));
}

TEST_F(Names, BoundsGiveTheDefaultIncrement) {
  const auto incrementOf = [](std::string_view name, DefaultIncrement fallback) {
    const EvalScope scope;
    PushNameIncrement(ReadCaseTerm(name), fallback);
    return PopReal();
  };
  let("](x,0)");
  let("<(x,10)");
  let("=(*(d,y),0.5)");
  let("=(^(z,3),0)");
  const NameBounds bounds = LookupNameBounds(ReadCaseTerm("x"));
  EXPECT_TRUE(bounds.lowerInclusive && !bounds.upperInclusive);
  // The interval from 0 to 10 gives 0.001, a ten-thousandth of its length, and z, which has no
  // bounds, gets 0.0001. The increment of y is defined as 0.5 and so is found even when defaults
  // are refused. The same refusal for x raises an error.
  EXPECT_DOUBLE_EQ(incrementOf("x", DefaultIncrement::Allowed), 0.001);
  EXPECT_DOUBLE_EQ(incrementOf("z", DefaultIncrement::Allowed), 0.0001);
  EXPECT_DOUBLE_EQ(incrementOf("y", DefaultIncrement::Refused), 0.5);
  EXPECT_EQ(oCatchError([&] { incrementOf("x", DefaultIncrement::Refused); }), Message::NoValue);
  EXPECT_EQ(NameOrder(ReadCaseTerm("z")), 3);
}

TEST_F(Names, AMissingPredefinedNameIsIntroducedUnderAFreeName) {
  undeclare(Predefined::Sec);
  undeclare(Predefined::Cot);
  EXPECT_EQ(CaseText(OwnedTerm(PredefinedNameTerm(Predefined::Sec))), "sec");

  // The first suggestion, x, is already in use, so the host is called once more with again set and
  // answers ctg. The derivative must then be written with that name.
  gEngineHost.introduceName = [](Predefined, const std::string&, bool again) {
    return std::optional<std::string>(again ? "ctg" : "x");
  };
  EXPECT_EQ(CaseText(OwnedTerm(PredefinedDerivative(Predefined::Csc, ReadCaseTerm("x")))),
            "-(*(;(csc,x),;(ctg,x)))");
  EXPECT_EQ(gLastShownMessage, Message::NameInUse);
}

TEST_F(Names, DecliningANameHalfWayThroughAFormulaLeaksNothing) {
  undeclare(Predefined::Cot);
  gEngineHost.introduceName = [](Predefined, const std::string&, bool) {
    // An empty answer means the user declined, which ends the formula with UserBreak after part of
    // it may have been built.
    return std::optional<std::string>();
  };
  // Counted after the declaration is removed, since freeing it changes the number of live handles.
  const std::size_t handles = LiveHandleCount();
  EXPECT_EQ(oCatchError([] { PredefinedAntiderivative(Predefined::Csc, ReadCaseTerm("x")); }),
            Message::UserBreak);
  EXPECT_EQ(LiveHandleCount(), handles);
}

TEST_F(Names, GeneratedNamesAreNewAndUsableAtOnce) {
  const OwnedTerm first(NewArbitraryName(ArbitraryKind::Real));
  const OwnedTerm second(NewArbitraryName(ArbitraryKind::Variable));
  // Both kinds draw on one counter, so the second name gets 2 although its letter differs. Their
  // records can be looked up without a resolution pass in between.
  EXPECT_EQ(CaseText(first) + CaseText(second), "_(C,1)_(n,2)");
  EXPECT_NE(&LookupVarRecord(first), &LookupVarRecord(second));
}

}  // namespace

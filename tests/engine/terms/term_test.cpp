/*
 * Checks the ground layer of terms: the memory of handles, the lists of children, copies, the
 * forms of numbers, and the steps and answers that a statement records. Most tests use the fixture
 * Terms, which counts the live handles at the start and again at the end, so each term made in a
 * test needs an owner or must be passed to something that takes it over. Built does that for a
 * term that is needed just for its text. Records are checked both in memory and after a trip
 * through a stream.
 */
#include "engine/terms/term.h"

#include <gmock/gmock.h>

#include <cstring>

#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/derivation.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/match.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "engine/terms/questions.h"
#include "engine/terms/selection_code.h"
#include "portable/runtime/floats.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "tests/support/test_root.h"

namespace {

using testing::ElementsAre;

// Every test here must also give back all that it took.
class Terms : public testing::Test {
 protected:
  // Runs when the locals of the test are gone but root_ is still there, so the two counts cover
  // the same things. A kept error term would count as a leak.
  ~Terms() override {
    ClearErrorTerm();
    EXPECT_EQ(LiveHandleCount(), handles_);
  }

  // Must stay ahead of handles_: members are initialized in this order, and the handles of the
  // root belong in the first count.
  TestRoot root_;
  const std::size_t handles_ = LiveHandleCount();
};

std::string Built(Term term) { return CaseText(OwnedTerm(term)); }

OwnedTerm NewConclusion(std::string_view body) {
  return OwnedTerm(SetChild(NewStatementNode(Kind::Conclusion), 0, ReadCaseTerm(body).release()));
}

TEST_F(Terms, AHandleKeepsItsBytesWhenItGrowsOutOfAUsedBlock) {
  // Filled and freed so that the next handle can get a block with old bytes in it.
  Handle dirty = NewHandle(48);
  std::memset(dirty->body, 'x', 48);
  FreeHandle(dirty);

  Handle handle = NewHandle(4);
  std::memcpy(handle->body, "abcd", 4);
  // Asking for 40 with 8 to spare makes 48 bytes. The later request for 10 must not shrink them,
  // so 44 bytes follow the four letters, and they must be zero instead of the old x.
  EnsureHandleSize(handle, 40, 8);
  EnsureHandleSize(handle, 10);
  EXPECT_EQ(std::string(static_cast<char*>(handle->body), HandleSize(handle)),
            "abcd" + std::string(44, '\0'));
  FreeHandle(handle);
}

TEST_F(Terms, ChildrenKnowTheirPlacesAfterInsertionAndRemoval) {
  const OwnedTerm sum = ReadCaseTerm("+(a,b,c,x)");
  InsertTermChild(sum, 0, NewOneTerm());
  AppendChild(sum, NewTwoTerm());
  // The sum is now 1,a,b,c,x,2. The range ends before its second number, so b and c go. In the
  // next line the end lies before the start, and nothing is removed.
  RemoveChildRange(sum, 2, 4);
  RemoveChildRange(sum, 3, 1);
  EXPECT_EQ(CaseText(sum), "+(1,a,x,2)");
  for (int i = 0; i < ChildCount(sum); ++i) {
    EXPECT_EQ(Parent(Child(sum, i)), sum.get());
    EXPECT_EQ(IndexInParent(Child(sum, i)), i);
  }
  // An end beyond the last child is cut back to it. A range of one child gives that child alone,
  // without a sum around it.
  EXPECT_EQ(Built(CopyChildRange(sum, 2, 9)), "+(x,2)");
  EXPECT_EQ(Built(CopyChildRange(sum, 1, 2)), "a");
  EXPECT_EQ(oCatchError([] { NewNaryTerm(Kind::Sum, kMaxChildren + 1); }), Message::TooManyTerms);
}

TEST_F(Terms, ACopiedStatementSharesNothingWithItsOriginal) {
  OwnedTerm conclusion = NewConclusion("l+(x,0,m1x2(x,1))");
  AppendSource(conclusion, root_.root());
  AppendDerivationStep(conclusion, {.code = DerivationCode::Expand, .words = {1, 2}});
  // One flag of each sort: the lock belongs to the statement and is copied, the valid layout is
  // not.
  SetFlag(conclusion, TermFlag::LayoutValid | TermFlag::Locked);

  const OwnedTerm copy(CopyTerm(conclusion));
  // Freed before the copy is looked at, so that anything still shared would show.
  conclusion.reset();
  EXPECT_EQ(CaseText(copy), "C(l+(x,0,m1x2(x,1)))");
  EXPECT_THAT(std::vector(Sources(copy).begin(), Sources(copy).end()), ElementsAre(root_.root()));
  EXPECT_THAT(DerivationSteps(copy)[0].words, ElementsAre(1, 2));
  EXPECT_EQ(Node(copy).flags, TermFlag::Locked);

  const OwnedTerm graph(NewGraphNode(Kind::Graph2D));
  AppendChild(graph, NewStatementNode(Kind::GridPlot, 1));
  EnsureGridLineSlots(LastChild(graph), 3);
  // The grid line and the variable table are worked out for one graph. The copy starts without
  // them and asks to be redrawn instead.
  GridLines(LastChild(graph))[1] = NewHandle(8);
  EnsureVarTable(graph);
  const OwnedTerm graphCopy(CopyTerm(graph));
  EXPECT_EQ(VarTableOf(graphCopy), nullptr);
  EXPECT_EQ(GridLines(LastChild(graphCopy))[1], nullptr);
  EXPECT_TRUE(StateOfGraph(graphCopy).bits & GraphBit::RedrawRequested);
}

// Freed, it would still be among those that follow the source.
TEST_F(Terms, WhatHasNoMemoryForASourceDoesNotFollowIt) {
  const OwnedTerm conclusion = NewConclusion("x");
  // No new memory from here on, though room already at hand may still take some sources. The loop
  // ends at the first refusal, which must leave the two lists equally long.
  const ScopedSet ceiling(gHandleCeiling, 0);
  while (oCatchError([&] { AppendSource(conclusion, root_.root()); }) == Message::None) continue;
  EXPECT_EQ(FollowersOf(root_.root()).size(), Sources(conclusion).size());
}

TEST_F(Terms, SwappedBodiesLeaveEachStatementInItsPlace) {
  const OwnedTerm theory(NewCaseTheoryNode());
  AppendChild(theory, NewAssumption(NewOneTerm()));
  // Points to the node inside the theory. After the swap the same node must hold the conclusion,
  // while its level stays, being part of the place and not of the content.
  Term placed = LastChild(theory);
  Node(placed).level = 3;
  const OwnedTerm saved = NewConclusion("x");

  SwapTermBodies(placed, saved);
  EXPECT_EQ(CaseText(theory), "T(C(x))");
  EXPECT_EQ(CaseText(saved), "A(1)");
  EXPECT_EQ(Node(placed).level, 3);
  // The links upwards have to be mended too: from the new body the way leads to this theory.
  EXPECT_EQ(EnclosingTheory(StatementBody(placed)), theory.get());
}

TEST_F(Terms, TheErrorTermOutlivesItsErrorButNeverDangles) {
  // The term read here is freed while the error is on its way, yet the part to blame can still be
  // shown afterwards.
  oCatchError([] { TermToInteger(ReadCaseTerm("-(+(x,1))")); });
  EXPECT_EQ(CaseText(gErrorTerm), "+(x,1)");

  // Set without an error, the term is freed at the end of this line, and the pointer must then be
  // null.
  SetErrorTerm(ReadCaseTerm("y"));
  EXPECT_EQ(gErrorTerm, nullptr);
}

TEST_F(Terms, KindsHaveTheirNames) {
  for (const auto& [kind, name] : {std::pair{Kind::Factorial, "Factorial op"},
                                   {Kind::CaseTheory, "Case Theory"},
                                   {Kind::AbsoluteValue, "Absolute Value op"}})
    EXPECT_STREQ(oLoadResString(KindNameId(kind)), name);
  // Zero stands for a kind without a name.
  EXPECT_EQ(KindNameId(Kind::Picture), 0);
}

TEST_F(Terms, NumbersBecomeTheirPlainestTerm) {
  // A value within rounding of an integer becomes that integer, minus zero loses its sign, and a
  // negative number becomes a minus around a positive one.
  for (const auto& [x, expected] : {std::pair{2.9999999999999996, "3"},
                                    {-2.5, "-(2.5)"},
                                    {-0.0, "0"},
                                    {1e20, "1.0e+20"},
                                    {gNegInfinity, "-(inf)"},
                                    {gQuietNaN, "?"}})
    EXPECT_EQ(Built(NewRealTerm(x)), expected);
  // 2147483648 is one more than a 32-bit integer can hold, so a real stands under the minus.
  EXPECT_EQ(Built(NewIntegerTerm(INT32_MIN)), "-(2147483648.0)");
  // Next to 2 the real part 1e-20 is dropped as rounding.
  EXPECT_EQ(Built(NewComplexTerm(1e-20, 2)), "*(2,i)");
  EXPECT_EQ(Built(NewComplexTerm(1, -2)), "+(1,*(-(2),i))");
  // The two minus signs cancel, the parentheses and the sum of one term fall away, and the empty
  // product is 1.
  EXPECT_EQ(Built(UnwrapTrivialTerm(ReadCaseTerm("-(-(((+(*()))))").release())), "1");
}

TEST_F(Terms, NumeralsResolveToTheirValue) {
  const std::string mark{kExponentMark}, infinity{kInfinitySign};
  // A # in the text marks a numeral that has stayed unresolved. Nine digits make an integer, ten
  // already a real, even where 32 bits would do. Too large a number is left as typed, but one too
  // small becomes 0.0.
  const std::pair<std::string, std::string> cases[] = {{"123456789", "123456789"},
                                                       {"1234567890", "1234567890.0"},
                                                       {"1.0", "1.0"},
                                                       {".5", "0.5"},
                                                       {"1" + mark + "3", "1000.0"},
                                                       {"1e3", "1000.0"},
                                                       {"2" + mark + "-", "#2" + mark + "-"},
                                                       {infinity, '#' + infinity},
                                                       {"?", "#?"},
                                                       {"", "#"},
                                                       {"1e999", "#1e999"},
                                                       {"1e-999", "0.0"}};
  for (const auto& [text, expected] : cases) {
    const OwnedTerm numeral(NewNumeralTerm(text));
    ResolveNumeralTerm(numeral);
    EXPECT_EQ(CaseText(numeral), expected) << text;
  }
}

TEST_F(Terms, RealsAreShownAndEditedWithTheirExponentMark) {
  const std::string mark{kExponentMark};
  EXPECT_EQ(FormatRealText(0.1), "0.1");
  EXPECT_EQ(FormatRealText(2e-5), "2" + mark + "-5");
  EXPECT_EQ(FormatRealText(9.99999999999999), "10");
  EXPECT_EQ(FormatRealText(1.5e20, RealDigits::Full, ExponentStyle::LetterE), "1.5e20");
  EXPECT_EQ(FormatRealText(0.1, RealDigits::Full), "0.1");
  EXPECT_EQ(FormatRealText(999999999999999., RealDigits::Full), "999999999999999");

  gEngineOptions->displayDigits = 3;
  const OwnedTerm real(NewRealLeaf(3.14159));
  // Shown as 3.14 with the 14 selected. The numeral brings back the hidden digits, and the
  // selection grows to cover 14159.
  EXPECT_EQ(RealTermToNumeral(real, RangeCode(2, 4)), RangeCode(2, 7));
  EXPECT_EQ(LeafText(real), "3.14159");
  // 2.86e5 is edited as what it looks like.
  const OwnedTerm large(NewRealLeaf(285714.5));
  // The selected exponent starts at 4 in the short text and at 8 in the long one, so the selection
  // moves along with it.
  EXPECT_EQ(RealTermToNumeral(large, RangeCode(4, 6)), RangeCode(8, 10));
  EXPECT_EQ(LeafText(large), "2.857145" + mark + "5");

  // What was typed is shown, unless it has hidden digits.
  const std::pair<std::string, std::string> retyped[] = {
      {"2.50", "2.50"}, {"2.7180", "2.72"}, {"07", "07"}, {"999999999999999", "1" + mark + "15"}};
  // With three digits 2.7180 is shown as 2.72, but editing brings back what was typed, down to its
  // last zero.
  for (const auto& [typed, shown] : retyped) {
    const OwnedTerm number(NewNumeralTerm(typed));
    ResolveNumeralTerm(number);
    EXPECT_EQ(ShownNumberText(number), shown);
    RealTermToNumeral(number);
    EXPECT_EQ(LeafText(number), typed);
  }

  // The text has as many digits as the value needs, up to 17 for 1/7, but noise in the last place
  // is removed: 0.1 + 0.2 is stored as 0.30000000000000004 and edited as 0.3.
  const std::pair<double, const char*> edited[] = {{3.14159265358879, "3.14159265358879"},
                                                   {1. / 7, "0.14285714285714285"},
                                                   {1. / 3, "0.3333333333333333"},
                                                   {0.1 + 0.2, "0.3"},
                                                   {1 - 1e-16, "1"}};
  // How many digits are displayed must make no difference to the text that is edited.
  for (const int digits : {3, 15}) {
    gEngineOptions->displayDigits = digits;
    std::int32_t selection = -1;
    for (const auto& [x, text] : edited) EXPECT_EQ(TextForEditing(x, selection), text);
  }
}

TEST(Fractions, AreExactOrRefused) {
  EXPECT_EQ(AddFractions({1, 6}, {1, 3}), (Fraction{1, 2}));
  EXPECT_EQ(DivideFractions({3, 4}, {-1, 2}), (Fraction{-3, 2}));
  // Over zero just the sign is left.
  EXPECT_EQ(ReduceFraction({-5, 0}), (Fraction{-1, 0}));
  // 2147483646 is the largest sum allowed; INT32_MAX itself is already refused.
  EXPECT_EQ(CheckedAdd(2147483645, 1), 2147483646);
  EXPECT_FALSE(CheckedAdd(2147483646, 1));
  EXPECT_FALSE(CheckedAdd(-1, INT32_MIN));
  // The sum 3/65536 would fit, but the product of the denominators is 2^31 and does not. In the
  // next line the quotient itself is 2^31.
  EXPECT_FALSE(AddFractions({1, 65536}, {1, 32768}));
  EXPECT_FALSE(DivideFractions({-65536, 1}, {-1, 32768}));
}

TEST_F(Terms, AStepRecordsItsPathAndReplaysItsAnswers) {
  const OwnedTerm conclusion = NewConclusion("=(y,+(x,1))");
  Term sum = Child(StatementBody(conclusion), 1);
  RecordSelectionPath(conclusion, sum, RangeCode(0, 2));

  // Static so that the host's callback, a lambda without captures, can reach it.
  static std::vector<BigExpandAnswer> answers;
  using enum BigExpandAnswer;
  const std::vector given{Yes, No, Numerically, Yes, Yes, Numerically, Yes};
  // Reversed because the callback takes its answers from the back.
  answers.assign(given.rbegin(), given.rend());
  gEngineHost.askBigExpand = [](Term, bool) {
    // Removes the answer after the reply has been built from it.
    const ScopeExit next([] { answers.pop_back(); });
    return BigExpandReply{answers.back()};
  };
  BigExpandAnswer standing = No;
  while (!answers.empty()) AskBigExpand(sum, standing, true);
  // The first step takes the recorded path and answers with it. The second finds nothing left and
  // must not inherit them.
  AttachDerivationStep(DerivationCode::Expand, conclusion);
  AttachDerivationStep(DerivationCode::Simplify, conclusion);

  const std::span<DerivationStep> steps = DerivationSteps(conclusion);
  // For each node on the path the sign stands in the high byte and the number of children in the
  // low one. The 1 between them leads from the equation to its right side.
  EXPECT_THAT(steps[0].words, ElementsAre('=' << 8 | 2, 1, '+' << 8 | 2, -1, -1, 0xFFFF));
  EXPECT_EQ(steps[1], (DerivationStep{DerivationCode::Simplify, true}));
  EXPECT_EQ(DerivationStepNames(conclusion), "Expand Simplify");

  const ScopedSet replaying(gReplayingDerivation, true);
  gDialogAnswers = steps[0].answers;
  for (BigExpandAnswer answer : given) EXPECT_EQ(AskBigExpand(sum, standing, true), answer);
  // The record is used up and the callback has nothing left to give, so the last answer has to
  // serve again.
  EXPECT_EQ(AskBigExpand(sum, standing, true), given.back());
}

TEST_F(Terms, StepsSurviveAFileAndDamagedOnesAreRefused) {
  constexpr int kVersion = 300;
  const OwnedTerm written = NewConclusion("x");
  AppendDerivationStep(written, {DerivationCode::CopyAsIs});
  // One word is negative and one needs more than 16 bits, so both must survive the compact form.
  AppendDerivationStep(written, {DerivationCode::RowEchelon, true, true, 9, 1, {-1, 70000}});
  SetStatementBit(written, StatementBit::Stale);
  ConclusionError(written) = Message::NoValue;
  oOMemoryStream out;
  WriteDerivationSteps(out, written);
  const std::string text = out.takeBuffer();

  const auto readInto = [](Term conclusion, std::string_view bytes) {
    oIMemoryStream in(bytes);
    return oCatchError([&] { ReadDerivationSteps(conclusion, in, kVersion); });
  };
  const OwnedTerm read = NewConclusion("x");
  EXPECT_EQ(readInto(read, text), Message::None);
  EXPECT_EQ(DerivationChainOf(read)->steps, DerivationChainOf(written)->steps);
  EXPECT_TRUE(HasStatementBit(read, StatementBit::Stale));
  // That there was an error is kept, but not which one.
  EXPECT_EQ(ConclusionError(read), Message::ErrorWhenSaved);

  // Wherever the file breaks off, the loss must be noticed, even if a single byte is missing.
  for (std::size_t cut = 0; cut < text.size(); ++cut)
    EXPECT_EQ(readInto(NewConclusion("x"), text.substr(0, cut)), Message::DamagedNotebook) << cut;
  // A count that the stream cannot back up has to be reported as damage, not as a lack of memory.
  for (int count : {-5, INT32_MAX}) {
    for (int word : {1, count, 0, 0, 0, 0}) out.writeCompactInt(word);
    EXPECT_EQ(readInto(NewConclusion("x"), out.takeBuffer()), Message::DamagedNotebook);
  }
}

}  // namespace

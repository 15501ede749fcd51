#include "boxes/editor/editor.h"

#include <gtest/gtest.h>

#include <random>

#include "boxes/command_codes.h"
#include "boxes/document.h"
#include "boxes/layout/draw.h"
#include "boxes/layout/layout.h"
#include "code_of.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/ports/pixmap.h"

namespace {

using namespace Command;

class Editor : public testing::Test, public ExprHost {
 protected:
  ~Editor() override {
    EndExprEdit();
    SetExprDrawOptions({});
  }

  void changed() override {
    ++changes;
    LayoutComment(text, port, width);
  }
  void marksChanged() override {}
  void setWidth(int points) override { width = points; }

  void open(std::string_view plainText) {
    EndExprEdit();
    text = NewTextDocument(plainText);
    LayoutComment(text, port, width);
    BeginExprEdit(text, *this);
  }

  static void press(const std::vector<int>& codes) {
    for (const int code : codes) EXPECT_TRUE(TypeKeyAtCarets(code)) << code;
  }

  BoxPoint pointAt(int paragraph, int position) {
    const BoxRect caret = CaretRect(CaretAt(*text->child(paragraph), position));
    return {caret.left, caret.top + 2};
  }

  void drag(BoxPoint from, BoxPoint to) {
    ExprMouseDown(from.x, from.y, false, false);
    ExprMouseDrag(to.x, to.y);
  }

  // The code of the paragraphs alone.
  std::string paragraphs() const {
    const std::string code = CodeOf(*text);
    return code.substr(3, code.size() - 4);
  }

  oPixMap port{{0, 0, 200, 100}, 21, PixelKind::Bgr24};
  ExprPtr text;
  int width = 120;
  int changes = 0;
};

}  // namespace

TEST_F(Editor, KeysBuildTextAndTemplates) {
  const struct {
    const char* text;
    std::vector<int> codes;
    std::string expected;
  } cases[] = {
      {"", {'a', 'b', ' ', Key + 'c', SelectNext}, "(wab;pswc;pT)"},
      {"", {'a', 'b', Power, '2'}, "(wa;X [wb;][][w2;].)"},
      {"x", {Power, '2', CaretRight, Subscript, 'i'}, "(X [wx;][wi;][w2;].)"},
      {"", {Divide, '1', SelectNext, 'x', SelectNext, '!'}, "(Q![w1;][wx;].w!;)"},
      {"one two", {SelectIn, Divide, '3'}, "(wone;psQ![wtwo;][w3;].)"},
      {"x", {SelectIn, Root, '3'}, "(R [wx;][w3;].)"},
      {"x", {SelectIn, SquareRoot, '3'}, "(R [wx;][w3;].)"},
      {"x", {SelectIn, Parentheses, 'y'}, "(K1[wx;].wy;)"},
      {"f", {EvaluateAt, 'a'}, "(X [K#[wf;].][wa;][].)"},
      {"", {Derivative, 'x'}, "(Q![wd;][wdx;].)"},
      {"", {Command::Matrix + 0x12, 'a', NewMatrixRow, 'c'}, R"((K1[G""[wa;][][wc;][].].))"},
      {"", {SymbolCharacter + 'a', 'b', Add}, "(" + kSymbolStyle + "wa;f wb;f!w+;)"},
      {"", {Add, CaretLeft, CaretRight, 'b'}, "(" + kSymbolStyle + "w+;f wb;)"},
      {"a", {StyleBold, 'b'}, "(wa;" + kBoldStyle + "wb;)"},
      {"abc", {CaretLeft, NewMatrixRow, 'x'}, "(wab;)(wxc;)"},
      {"a\nb", {SelectFirst, DeleteBack, 'x'}, "(waxb;)"},
      {"a\nb", {SelectFirst, CaretLeft, 'x', CaretDown, 'y'}, "(wax;)(wby;)"},
      {"a", {SelectFirst, DeleteBack, CaretLeft, CaretUp}, "(wa;)"},
      {"ab", {CaretLeft, SquareRoot, DeleteBack}, "(wab;)"},
      {"a", {SquareRoot, 'x', CaretRight, DeleteBack}, "(wa;R [wx;][].)"},
      {"a", {SquareRoot, 'x', CaretRight, DeleteBack, DeleteBack}, "(wa;)"},
      {"a", {Divide, '1', CaretDown, '2', CaretUp, '3'}, "(wa;Q![w13;][w2;].)"},
      {"a", {Divide, '1', SelectOut, SelectOut, SelectIn, 'n'}, "(wa;Q![wn;][].)"},
      {"a\nb", {SelectProposition, Parentheses}, "(K1[wa;pswb;].)"},
      {"a\nb\nc", {SelectOut, SelectOut, Clear}, "()"}};
  for (const auto& [start, codes, expected] : cases) {
    open(start);
    press(codes);
    EXPECT_EQ(paragraphs(), expected);
  }
  EXPECT_FALSE(TypeKeyAtCarets(Simplify));
  EXPECT_FALSE(TypeKeyAtCarets('\t'));
}

TEST_F(Editor, WithShiftTheCaretKeysExtendTheSelection) {
  const struct {
    const char* text;
    std::vector<int> codes, shifted;
    std::string expected;
  } cases[] = {
      {"one two", {}, {CaretLeft, CaretLeft, CaretLeft}, "(wone;pswx;)"},
      {"one two", {SelectFirst}, {SelectLast, CaretLeft}, "(wxo;)"},
      {"one two", {}, {SelectFirst}, "(wx;)"},
      {"ab\ncd", {}, {CaretUp}, "(wabx;)"},
      {"a", {SquareRoot, 'y', 'z', CaretRight, 'b'}, {CaretLeft, CaretLeft, CaretLeft}, "(wx;)"},
  };
  for (const auto& [start, codes, shifted, expected] : cases) {
    open(start);
    press(codes);
    {
      const ScopedSet shift(gShiftDown, true);
      press(shifted);
    }
    press({'x'});
    EXPECT_EQ(paragraphs(), expected);
  }
}

TEST_F(Editor, UndoExchangesTheLastStep) {
  open("");
  EXPECT_FALSE(UndoExprEdit());
  press({'a', ' ', 'b', 'c'});
  EXPECT_TRUE(UndoExprEdit());
  EXPECT_EQ(paragraphs(), "(wa;ps)");
  press({'x', Power, '2'});
  UndoExprEdit();
  EXPECT_EQ(paragraphs(), "(wa;psX [wx;][][].)");
  UndoExprEdit();
  press({'3'});
  EXPECT_EQ(paragraphs(), "(wa;psX [wx;][][w23;].)");

  open("abcd\ne");
  press({CaretUp, CaretLeft, 'x', 'y'});
  const std::string typed = paragraphs();
  UndoExprEdit();
  EXPECT_EQ(paragraphs(), "(wabcd;)(we;)");
  UndoExprEdit();
  EXPECT_EQ(paragraphs(), typed);
  UndoExprEdit();
  press({'z'});
  EXPECT_EQ(paragraphs().size(), typed.size() - 1);
}

TEST_F(Editor, ASuppressedEditIsOneChangeAndOneStep) {
  open("a");
  BeginSuppressedEdit();
  press({' ', 'b', NewMatrixRow, 'c'});
  EXPECT_EQ(changes, 0);
  EndSuppressedEdit();
  EXPECT_EQ(changes, 1);
  UndoExprEdit();
  EXPECT_EQ(paragraphs(), "(wa;)");
}

TEST_F(Editor, ASelectionAcrossParagraphsIsCopiedAndReplaced) {
  open("abc\nd\nefg");
  drag(pointAt(2, 2), pointAt(0, 1));
  const ExprPtr copy = Expr(CodeOf(*CopyExprSelection()));
  press({'x'});
  EXPECT_EQ(paragraphs(), "(waxg;)");
  InsertExprAtCarets(*copy);
  press({'y'});
  EXPECT_EQ(paragraphs(), "(waxbc;)(wd;)(wefyg;)");
}

TEST_F(Editor, TheMouseTakesWordsAndWidensToWholeBoxes) {
  open("one two");
  press({Divide, '1', '2'});
  const BoxPoint inTwo = pointAt(0, 5), start = pointAt(0, 1);
  const BoxRect inNumerator = CaretRect(CaretAt(*gExprSelectionList->box, 1));
  ExprMouseDown(inTwo.x, inTwo.y, true, false);
  ExprMouseDrag(inTwo.x + 1, inTwo.y);
  EXPECT_EQ(CodeOf(*CopyExprSelection()), "wtwo;");
  ExprMouseDown(start.x, start.y, false, true);
  EXPECT_EQ(CodeOf(*CopyExprSelection()), "wne;ps");
  drag({inNumerator.left, inNumerator.top + 2}, inTwo);
  EXPECT_EQ(CodeOf(*CopyExprSelection()), "wwo;Q![w12;][].");
}

TEST_F(Editor, StylesCutAndJoinWords) {
  open("word");
  drag(pointAt(0, 2), pointAt(0, 4));
  press({StyleBold});
  EXPECT_EQ(paragraphs(), "(wwo;" + kBoldStyle + "wrd;)");
  CollectTypingStyle();
  EXPECT_EQ(gTypingStyle.bold, StyleSwitch::On);
  press({SelectProposition});
  EXPECT_EQ(gTypingStyle.bold, StyleSwitch::Inherit);
  press({Style + static_cast<int>(StandardStyle::Plain), CaretRight, StyleBold});
  EXPECT_EQ(TextRuns(*text).size(), 1u);
  CollectTypingStyle();
  EXPECT_EQ(gTypingStyle.bold, StyleSwitch::On) << "a style chosen at the caret must last";
}

TEST_F(Editor, TheCaretBlinksButASelectionStays) {
  open("a paragraph that is long enough to be wrapped\nand another");
  DrawExprAt(*text, port, false, 5, 5);
  const platform::Bitmap clean = port.bitmap();
  press({CaretLeft});
  DrawExprMarks(port, 5, 5, false);
  EXPECT_TRUE(port.bitmap() == clean);
  DrawExprMarks(port, 5, 5, true);
  EXPECT_FALSE(port.bitmap() == clean);

  const platform::Bitmap withCaret = port.bitmap();
  press({SelectProposition});
  DrawExprMarks(port, 5, 5, false);
  EXPECT_FALSE(port.bitmap() == withCaret);
}

TEST_F(Editor, TheRulerSetsTabsCentringAndWidth) {
  open("a");
  EXPECT_FALSE(ExprRulerMouse(95, -5, true));
  SetExprDrawOptions({.rulerMode = true});
  for (const int x : {95, 47, 3, 49}) EXPECT_TRUE(ExprRulerMouse(x, -5, true));
  EXPECT_EQ(SettingsOfParagraph(*text->child(0)),
            (ParagraphSettings{ParagraphSettings::Align::Centre, {72}}));
  EXPECT_TRUE(ExprRulerMouse(text->width() - 2, -5, true));
  EXPECT_TRUE(ExprRulerMouse(208, 30, false));
  EXPECT_EQ(width, 160);
  EXPECT_FALSE(ExprRulerMouse(20, 5, true));
  EXPECT_FALSE(ExprRulerMouse(20, 5, false));
}

TEST_F(Editor, RefusesToNestDeeperThanFilesCanHold) {
  open("");
  press(std::vector<int>(kMaxTemplateDepth + 1, Parentheses));
  press({'x'});
  EXPECT_EQ(TemplateDepth(*text), kMaxTemplateDepth);
  EXPECT_NE(paragraphs().find("K1[wx;]"), std::string::npos);
}

TEST_F(Editor, RandomWorkLeavesATidyDocument) {
  constexpr int kCodes[] = {
      'a',        'b',         ' ',        Add,          Power,          Subscript,
      Divide,     Root,        Summation,  Piecewise,    LimitFromAbove, DoubleIntegral,
      DeleteBack, DeleteBack,  Clear,      NewMatrixRow, SelectNext,     SelectIn,
      SelectOut,  SelectFirst, SelectLast, CaretLeft,    CaretRight,     CaretUp,
      CaretDown,  StyleBold,   Colour + 3};
  std::mt19937 random(11);
  SetExprDrawOptions({.showInvisibles = true, .rulerMode = true});
  for (int step = 0; step < 6000; ++step) {
    if (step % 100 == 0) open("some text\nto work on");
    const int x = random() % 170, y = random() % 90 - 16;
    switch (random() % 12) {
      case 0: ExprMouseDown(x, y, random() % 2, random() % 2); break;
      case 1: ExprMouseDrag(x, y); break;
      case 2: ExprRulerMouse(x, y, true); break;
      case 3: UndoExprEdit(); break;
      case 4: InsertExprAtCarets(*Expr("wx;H! wy;")); break;
      default: press({kCodes[random() % std::size(kCodes)]});
    }
    DrawExprAt(*text, port, false, 0, 0);
    DrawExprMarks(port, 0, 0, true);

    ExprPtr afresh = Expr(CodeOf(*text));
    ForEachBox(*afresh, [](eExpr& box) {
      if (box.isString()) JoinWords(box);
    });
    LayoutComment(afresh, port, width);
    ASSERT_EQ(CodeOf(*afresh), CodeOf(*text)) << step;
    ASSERT_EQ(afresh->box, text->box) << step;
    ASSERT_LE(gExprSelectionList->to, StopCount(*gExprSelectionList->box)) << step;
  }
}

TEST(NoEditor, EveryOperationIsHarmless) {
  oPixMap port{{0, 0, 20, 10}, 21, PixelKind::Bgr24};
  TypeDoubleByteChar(0x82A0);
  InsertExprAtCarets(*Expr("wx;"));
  EndSuppressedEdit();
  CollectTypingStyle();
  SetExprBackground(kPortWhite);
  ExprMouseDown(0, 0, false, false);
  ExprMouseDrag(1, 1);
  DrawExprMarks(port, 0, 0, true);
  DrawExprRuler(port, 0, 0);
  EXPECT_FALSE(TypeKeyAtCarets('a') || UndoExprEdit() || ExprRulerMouse(0, -1, true));
  EXPECT_EQ(gExprSelectionList, nullptr);
}

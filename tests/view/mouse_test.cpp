#include "boxes/document.h"
#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "fixture.h"
#include "notebook/comments.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/runtime/resources.h"
#include "portable/ui/menus.h"
#include "view/highlight.h"
#include "view/layout/metrics.h"
#include "view/notebook_view.h"
#include "view/outline.h"

namespace {

class MouseTest : public ViewTest {
 protected:
  static BoxPoint IconOf(int index) {
    return {BoxOf(At(index)).left + 8, BoxOf(At(index)).baseline()};
  }
  void DoubleClick(BoxPoint point, platform::Modifiers modifiers = {}) {
    Click(point, modifiers);
    gCurrentFileView->periodicUpdate();
    Mouse(platform::EventKind::LeftDouble, point, modifiers);
    Mouse(platform::EventKind::LeftUp, point);
    driver_->runUntilIdle();
  }
};

TEST_F(MouseTest, APressSelectsWhatIsUnderIt) {
  Open("~A : 12 = a/b + ?\n");
  const std::pair<BoxPoint, const char*> cases[] = {
      {MiddleOf(At(0, {0, 0})), "12@1"},
      {{BoxOf(At(0, {0, 0})).right + 1, MiddleOf(At(0)).y}, "12@2"},
      {{MiddleOf(At(0, {0, 0})).x, BoxOf(At(0, {0})).top + 1}, "12@1"},
      {{BoxOf(At(0, {0, 0})).right + 8, MiddleOf(At(0)).y}, "12 = a/b + ?"},
      {MiddleOf(At(0, {0, 1, 0})), "a/b"},
      {MiddleOf(At(0, {0, 1, 1})), "?"},
      {IconOf(0), "A"},
      {{BoxOf(At(0, {0})).left - 2, MiddleOf(At(0)).y}, "12@0"},
      {{300, MiddleOf(At(0)).y}, "?"},
      {{300, 200}, ""}};
  for (const auto& [point, selected] : cases) {
    Click(point);
    EXPECT_EQ(Selection(), selected);
  }
  EXPECT_EQ(gCurrentFileView->describePoint(MiddleOf(At(0, {0, 0}))).cursor, CursorKind::IBeam);
  EXPECT_STREQ(oLoadResString(gCurrentFileView->describePoint(MiddleOf(At(0, {0, 1, 0}))).helpId),
               "Click selects this whole operation.");
}

TEST_F(MouseTest, ShiftAddsAndTakesOut) {
  Open("~A : a/b + c/d\n");
  Click(MiddleOf(At(0, {0, 0})));
  Click(MiddleOf(At(0, {0, 1})), {.shift = true});
  EXPECT_EQ(Selection(), "a/b & c/d");
  Click(MiddleOf(At(0, {0, 0})), {.shift = true});
  EXPECT_EQ(Selection(), "c/d");

  const BoxPoint name = MiddleOf(At(0, {0, 0, 0}));
  for (const char* selected : {"c/d & a", "c/d"}) {
    DoubleClick(name, {.shift = true});
    EXPECT_EQ(Selection(), selected);
  }
}

TEST_F(MouseTest, ADoubleClickTakesANameWithItsIndex) {
  Open("~A : v_0^2 + log_2(8)\n");
  const std::pair<Term, const char*> cases[] = {{At(0, {0, 0, 0, 0}), "v_0"},
                                                {At(0, {0, 0, 0, 1}), "v_0"},
                                                {At(0, {0, 0, 1}), "2"},
                                                {At(0, {0, 1, 0, 0}), "log"},
                                                {At(0, {0, 1, 0, 1}), "2"}};
  for (const auto& [part, selected] : cases) {
    DoubleClick(MiddleOf(part));
    EXPECT_EQ(Selection(), selected);
  }
}

TEST_F(MouseTest, NothingMovesUnderThePointerBeforeADoubleClick) {
  Open("~A : 3/Group[x + 1]\n");
  const BoxRect name = BoxOf(At(0, {0, 1, 0, 0}));
  DoubleClick({name.left + 1, name.baseline()});
  EXPECT_EQ(Selection(), "x");
  EXPECT_EQ(BoxOf(At(0, {0, 1, 0, 0})).left, name.left);
  now_ += 10'000;
  gCurrentFileView->periodicUpdate();
  EXPECT_GT(BoxOf(At(0, {0, 1, 0, 0})).left, name.left);

  Open("");
  Keys("«6642»wrong«Return»x«Return»y");
  gCurrentPrefs->showRulers = true;
  const int top = BoxOf(At(1)).top;
  DoubleClick({BoxOf(At(0)).left + gIconSize + gTextSize, MiddleOf(At(0)).y});
  Keys("right");
  EXPECT_EQ(TextRuns(*CommentRecordOf(At(0))->text), std::vector<std::string>{"right"});
  EXPECT_GT(BoxOf(At(1)).top, top);
  DoubleClick(MiddleOf(At(1, {0})));
  EXPECT_EQ(Selection(), "x");
}

TEST_F(MouseTest, ADragSelectsARangeThatCanBeEdited) {
  Open("~A : a + b + c\n~A : [1, 2; 3, 4; 5, 6]\n~A : abcd\n~A : a/(b + c)\n");
  Drag(MiddleOf(At(0, {0, 0})), MiddleOf(At(0, {0, 1})));
  EXPECT_EQ(Selection(), "a + b + c@0:2");
  Keys("/2");
  EXPECT_EQ(Formula(0), "(a + b)/2 + c");

  Drag(MiddleOf(At(1, {0, 5})), MiddleOf(At(1, {0, 1})));
  EXPECT_EQ(Selection(), "3 elements");
  Keys("«Back»");
  EXPECT_EQ(Formula(1), "[1; 3; 5]");

  Drag(MiddleOf(At(2, {0})), {BoxOf(At(2, {0})).left, MiddleOf(At(2)).y});
  Keys("x");
  EXPECT_EQ(Formula(2), "xcd");

  // The bar of the fraction is a little longer than the denominator.
  const BoxRect below = BoxOf(At(3, {0, 1}));
  const int y = MiddleOf(At(3, {0, 1})).y;
  Drag({below.left - 1, y}, {below.right, y});
  EXPECT_EQ(Selection(), "b + c");

  // So it is with what stands between brackets or bars.
  Open("~A : x*cos(x^2)\n~A : Abs[x - 1]\n");
  const auto dragOver = [&](Term part, int leftSlip, int rightSlip) {
    const BoxRect box = BoxOf(part);
    const int middle = MiddleOf(part).y;
    Drag({box.left - leftSlip, middle}, {box.right + rightSlip, middle});
    return Selection();
  };
  const Term argument = At(0, {0, 1, 1}), size = At(1, {0, 0});
  EXPECT_EQ(dragOver(argument, 1, -1), "x^2");
  EXPECT_EQ(dragOver(argument, -1, 1), "x^2");
  EXPECT_EQ(dragOver(argument, 1, 1), "x^2");
  EXPECT_EQ(dragOver(size, 1, -1), "x - 1");
  EXPECT_EQ(dragOver(size, -1, 1), "x - 1");
  EXPECT_EQ(dragOver(size, 1, 1), "x - 1");
  EXPECT_EQ(dragOver(Parent(size), -1, -1), "Abs[x - 1]");
}

TEST_F(MouseTest, ADragMayBeginAnywhereAndReachOtherStatements) {
  Open("~A : a + b + c = 12\n~A1 : d\n~A : e\n~A : f\n");
  const auto term = [](int index) { return At(0, {0, 0, index}); };
  const int y = MiddleOf(At(0)).y;
  const auto signAfter = [&](int index) { return BoxPoint{BoxOf(term(index)).right + 6, y}; };
  const std::tuple<BoxPoint, BoxPoint, const char*> cases[] = {
      {{300, y}, {BoxOf(At(0, {0, 1})).left + 1, y}, "12@0:2"},
      {{300, y}, IconOf(0), "a + b + c = 12"},
      {signAfter(0), MiddleOf(term(2)), "a + b + c@1:3"},
      {signAfter(1), signAfter(0), "b@0:1"},
      {signAfter(0), {signAfter(0).x + 1, y}, "a + b + c"},
      {MiddleOf(term(0)), {300, MiddleOf(At(2)).y}, "A & A"},
      {{300, IconOf(3).y + 60}, IconOf(2), "A & A"},
      {IconOf(0), {300, IconOf(3).y + 60}, "A & A & A"},
      {IconOf(3), IconOf(1), "A & A & A"}};
  for (const auto& [from, to, selected] : cases) {
    Drag(from, to);
    EXPECT_EQ(Selection(), selected);
  }
  Keys("«Back»");
  EXPECT_EQ(Outline(), "A0:a + b + c = 12");
}

TEST_F(MouseTest, WhatIsBegunAfterAClickIntoTheBlankStandsThere) {
  const auto typeBelow = [this](int index) {
    Open("~A : a/b\n~A1 : c/d\n~T\n~A : e/f\n~A : g\n~@\n~A : h\n");
    Click({300, BoxOf(At(index)).bottom + 2});
    Keys("7");
    return Outline();
  };
  EXPECT_EQ(typeBelow(0), "A0:a/b A1:c/d A0:7 T0 A0:h");
  EXPECT_EQ(typeBelow(2), "A0:a/b A1:c/d T0 A0:7 A0:h");
  EXPECT_EQ(typeBelow(3), "A0:a/b A1:c/d T0 A0:h A0:7");

  // Inside a case, and after Undo has taken the line above away.
  Open("~T\n~A : e/f\n~A : g\n~@\n~A : h\n");
  const auto linesOfCase = [] { return BodyStatements(At(0)); };
  const auto clickBelow = [this](Term line) { Click({300, BoxOf(line).bottom + 2}); };
  clickBelow(linesOfCase()[0]);
  Keys("7/8");
  ASSERT_EQ(linesOfCase().size(), 3u);
  clickBelow(linesOfCase()[1]);
  UndoLastChange();
  ClearSelection();
  Keys("9");
  EXPECT_EQ(Outline(), "T0 A0:h A0:9");
}

TEST_F(MouseTest, AnIconLightsTheGroupThatWouldGoWithIt) {
  Open("~A : a\n~A1 : b\n~A : c\n");
  const auto picture = [](int index) { return Picture(BoxOf(At(index)))->readPixels(); };
  const auto child = picture(1), next = picture(2);
  Click(IconOf(0));
  EXPECT_NE(picture(1), child);
  EXPECT_EQ(picture(2), next);
  Keys("«Expression»");
  EXPECT_EQ(picture(1), child);
}

TEST_F(MouseTest, APopupButtonChangesItsStatement) {
  Open("~V (5 0) : f\n~V (2 0) : x\n~A : f(x)^2 + 1\n");
  Click(MiddleOf(At(2, {0, 1})));
  for (const NameClass chosen : {NameClass::Variable, NameClass::Function}) {
    const std::string before = Outline(), selected = Selection();
    driver_->answerPopup(oMenuCodeOfValue(PopupMenu::NameClass, int(chosen)));
    Click({IconOf(0).x + 50, IconOf(0).y});
    ResolvePendingNames();
    EXPECT_EQ(ClassOfDeclaration(At(0)), chosen);
    EXPECT_NE(Outline(), before);
    Keys("«Undo»");
    ResolvePendingNames();
    EXPECT_EQ(Outline(), before);
    EXPECT_EQ(Selection(), selected);
    Keys("«Undo»");
  }
}

TEST_F(MouseTest, TheMappingOfASurfaceDecidesOnItsColourButtons) {
  Open("");
  const Term surface = NewStatementNode(Kind::SurfacePlot, 4);
  for (int i = 1; i <= 4; ++i) SetChild(surface, i, NewPlaceholderTerm());
  const int red = oMenuCodeOfValue(PopupMenu::Color, 0xFF0000);
  SettingsOfPlot(surface) = {
      {oMenuCodeOfValue(PopupMenu::Optical, 3), oMenuCodeOfValue(PopupMenu::Mesh, 1),
       oMenuCodeOfValue(PopupMenu::ColorMapping, 1), red, red},
      {0xFF0000, 0xFF0000}};
  InsertAtSelectionPlace(surface);
  // A point on each button, in reading order.
  const auto buttons = [&] {
    std::vector<BoxPoint> found;
    const BoxRect box = BoxOf(surface);
    for (int y = box.top; y < box.bottom; ++y)
      for (int x = box.left; x < box.right; ++x) {
        const BoxRect part = gCurrentFileView->describePoint({x, y}).box;
        if (part.left == x && part.top == y && part.height() > gIconSize)
          found.push_back({x + 8, y + 8});
      }
    return found;
  };
  const auto choose = [&](int button, PopupMenu menu, int value) {
    driver_->answerPopup(oMenuCodeOfValue(menu, value));
    Click(buttons().at(button));
  };
  EXPECT_EQ(buttons().size(), 4u);
  choose(2, PopupMenu::ColorMapping, 2);
  choose(4, PopupMenu::Color, 0x0000FF);
  EXPECT_EQ(SettingsOfPlot(surface).colours, (std::array{0xFF0000u, 0x0000FFu}));
  gNotebookCalls.chooseColour = [](platform::Rgb present) {
    return platform::MakeRgb(1, 2, platform::BlueOf(present));
  };
  choose(4, PopupMenu::Color, kMenuOtherValue);
  EXPECT_EQ(SettingsOfPlot(surface).colours, (std::array{0xFF0000u, 0x0102FFu}));
  choose(2, PopupMenu::ColorMapping, 3);
  EXPECT_EQ(SettingsOfPlot(surface).buttonCodes[3], oMenuCodeOfValue(PopupMenu::CustomMapping, 1));
}

TEST_F(MouseTest, APressInACommentEditsIt) {
  Open("");
  Keys("«6642»Text«Return»x");
  Click(MiddleOf(At(0)));
  EXPECT_EQ(gEditedComment, At(0));
  Click(MiddleOf(At(1, {0})));
  EXPECT_EQ(gEditedComment, nullptr);
  EXPECT_EQ(FirstSelectedTerm(), At(1, {0}));
}

TEST_F(MouseTest, IndentingAndFolding) {
  Open("~A : a\n~A : b\n~A1 : c\n~Ak : d\n");
  Click(IconOf(1));
  Keys("«6632»«6632»");
  EXPECT_EQ(Outline(), "A0:a A1:b A2:c A0:d");

  const int lastTop = BoxOf(At(3)).top;
  Click(IconOf(0));
  Keys("«6632»«750B»");
  EXPECT_FALSE(PlacedBox(At(1)) || PlacedBox(At(2)));
  EXPECT_LT(BoxOf(At(3)).top, lastTop);
  Mouse(platform::EventKind::LeftDouble, IconOf(0));
  Mouse(platform::EventKind::LeftUp, IconOf(0));
  driver_->runUntilIdle();
  Click(IconOf(3));
  EXPECT_EQ(BoxOf(At(3)).top, lastTop);

  Keys("«6632»");
  EXPECT_EQ(shown_, std::vector{Message::LockedStatement});

  // Undo takes the mark of a fold away with the statement that was in it.
  Open("~A : a\n~A : b\n");
  const int height = BoxOf(At(0)).height();
  Click(IconOf(1));
  Keys("«6632»");
  Click(IconOf(0));
  Keys("«750B»");
  EXPECT_GT(BoxOf(At(0)).height(), height);
  UndoLastChange();
  EXPECT_EQ(Outline(), "A0:a A0:b");
  EXPECT_EQ(BoxOf(At(0)).height(), height);
}

TEST_F(MouseTest, GroupsAreDroppedIntoTheGapsOfOthers) {
  Open("~A : a\n~A1 : b\n~A : c\n~A : d\n");
  Click(IconOf(0));
  EXPECT_FALSE(HitTestGroupHandles({0, BoxOf(At(0)).bottom}, true));
  EXPECT_TRUE(HitTestGroupHandles({200, BoxOf(At(2)).bottom}, true));
  EXPECT_EQ(Outline(), "A0:c A1:a A2:b A0:d");
  EXPECT_TRUE(HitTestGroupHandles({0, BoxOf(At(3)).bottom}, true));
  EXPECT_EQ(Outline(), "A0:c A0:d A0:a A1:b");

  // A line that comes under a does not take b, which was made of that.
  Click(IconOf(0));
  EXPECT_TRUE(HitTestGroupHandles({0, BoxOf(At(2)).bottom}, true));
  EXPECT_EQ(Outline(), "A0:d A0:a A1:b A0:c");

  // Not into a case, nor under it as if it were inside.
  Open("~A : a\n~T\n~A : b\n~A : c\n~@\n");
  Click(IconOf(0));
  EXPECT_FALSE(HitTestGroupHandles({200, BoxOf(At(1)).bottom - 2}, true));
  EXPECT_TRUE(HitTestGroupHandles({200, BoxOf(At(1)).bottom + 2}, true));
  EXPECT_EQ(Outline(), "T0 A0:a");
}

}  // namespace

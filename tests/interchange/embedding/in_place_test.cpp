#include "container.h"
#include "interchange/embedding/object_storage.h"
#include "platform/bitmap.h"
#include "portable/ui/application.h"
#include "portable/ui/menus.h"
#include "portable/ui/window.h"
#include "shell/menu_commands.h"
#include "shell/palettes/toolbars.h"

namespace {

using platform::Rect;
using testing::Contains;
using testing::ElementsAre;

class InPlace : public Embedding {
 protected:
  platform::Window& activate() {
    EXPECT_EQ(letter.object->DoVerb(OLEIVERB_PRIMARY), S_OK);
    program.driver.runUntilIdle();
    platform::Window* hatch = nullptr;
    letter.as<IOleInPlaceObject>()->GetWindow(hatch);
    return *hatch;
  }

  platform::Window& document = *gApplication.activeDocument->nativeWindow();
  platform::Window& strip = *ToolbarStrip()->nativeWindow();
};

TEST_F(InPlace, TheNotebookAndItsToolsMoveInAndComeBack) {
  const std::string title = document.title();
  platform::Window& hatch = activate();
  EXPECT_EQ(letter.takeCalls(), "InPlace ShowObject UI");
  EXPECT_FALSE(oMainFrame().visible());
  EXPECT_EQ(hatch.parent(), &letter.window);
  EXPECT_EQ(hatch.outerBox(), letter.position.grown(1));
  EXPECT_EQ(document.parent(), &hatch);
  EXPECT_EQ(document.clientSize(), letter.position.size());
  EXPECT_TRUE(hatch.visible() && document.visible() && letter.activeObject);
  EXPECT_THAT(letter.menuTitles(), ElementsAre("Letter", "Edit", "Notebook", "View", "Compute",
                                               "Graph", "Examples", "Window", "Help"));
  EXPECT_THAT(letter.menuGroups.widths, ElementsAre(1, 2, 1, 3, 1, 1));

  const int bare = letter.border.top;
  ShowAllToolbars();
  EXPECT_GT(letter.border.top, bare);
  EXPECT_EQ(strip.parent(), &letter.window);
  EXPECT_EQ(strip.outerBox(), (Rect{0, 0, letter.window.clientSize().width, letter.border.top}));

  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_OPEN), S_OK);
  EXPECT_EQ(letter.takeCalls(), "NoUI RemoveMenus NotInPlace ShowObject Opened");
  EXPECT_TRUE(oMainFrame().visible() && document.visible() && document.maximised());
  EXPECT_FALSE(document.parent() || strip.parent() || hatch.visible() || letter.activeObject);
  EXPECT_EQ(document.title(), title);
  EXPECT_TRUE(gMainMenu->findItem(MenuCommand::NewAssumption));
}

TEST_F(InPlace, MenusAndKeysReachTheNotebookAndItsPlaceGrows) {
  activate();
  uint32_t connection = 0;
  letter.as<IDataObject>()->DAdvise(ContentFormat(CF_BITMAP, TYMED_GDI), 0, &letter, connection);
  const Rect before = letter.position;
  letter.choose("View", 2);
  letter.choose("Notebook", MenuCommand::NewAssumption);
  program.driver.runUntilIdle();
  program.type("y=1/x");
  EXPECT_THAT(letter.ownCommands, ElementsAre(2));
  EXPECT_THAT(NotebookLines(), Contains("A: y = 1/x"));
  EXPECT_GT(letter.position.height(), before.height());
  EXPECT_EQ(letter.position.topLeft(), before.topLeft());
  ASSERT_TRUE(letter.lastData.hBitmap);
  EXPECT_EQ(letter.lastData.hBitmap->size(), letter.position.size());
  EXPECT_EQ(document.clientSize(), letter.position.size());
}

TEST_F(InPlace, TheContainerScalesAndClipsIt) {
  platform::Window& hatch = activate();
  const auto [width, height] = letter.position.size();
  const Rect wide = Rect::at({10, 10}, {2 * width, height});
  letter.as<IOleInPlaceObject>()->SetObjectRects(wide, {0, 0, 50, 20});
  EXPECT_EQ(hatch.outerBox(), (Rect{9, 9, 50, 20}));
  EXPECT_EQ(document.outerBox(), Rect::at({1, 1}, wide.size()));
  letter.SaveObject();
  EXPECT_EQ(StreamOf(*letter.storage, "Params"), (DisplayScale{2, 1}.bytes()));

  letter.object->SetExtent(DVASPECT_CONTENT, {2540, 1270});
  EXPECT_EQ(hatch.outerBox(), Rect::at({9, 9}, {98, 50}));
  EXPECT_EQ(document.clientSize(), (platform::Size{96, 48})) << "no scroll bars";
}

TEST_F(InPlace, OnlyTheStepsThatWereUndoneAreRepeated) {
  activate();
  letter.takeCalls();
  letter.as<IOleInPlaceObject>()->UIDeactivate();
  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_UIACTIVATE), S_OK);
  EXPECT_EQ(letter.takeCalls(), "NoUI UI RemoveMenus");

  const Counted<IOleInPlaceActiveObject> active = letter.activeObject;
  active->OnDocWindowActivate(false);
  EXPECT_FALSE(letter.activeObject);
  active->OnDocWindowActivate(true);
  EXPECT_EQ(letter.menuTitles().size(), 9);

  letter.object->DoVerb(OLEIVERB_HIDE);
  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_DISCARDUNDOSTATE), S_OK);
  letter.takeCalls();
  EXPECT_TRUE(activate().visible());
  EXPECT_EQ(letter.takeCalls(), "ShowObject UI");
}

TEST_F(InPlace, AContainerMayKeepItsMenusAndItsBorder) {
  letter.sharesItsFrame = false;
  EXPECT_TRUE(activate().visible());
  EXPECT_TRUE(letter.menuTitles().empty());
  EXPECT_EQ(strip.parent(), nullptr);
  EXPECT_EQ(letter.border, Rect{});
}

TEST_F(InPlace, EitherTheWindowOrTheObjectMayGoFirst) {
  Container other;
  other.object->DoVerb(OLEIVERB_SHOW);
  other.as<IOleInPlaceObject>()->UIDeactivate();
  activate();
  other.object = nullptr;
  EXPECT_EQ(other.references, 0);
  EXPECT_EQ(strip.parent(), &letter.window);

  letter.takeCalls();
  program.driver.close(document);
  program.driver.runUntilIdle();
  EXPECT_EQ(letter.takeCalls(), "NoUI RemoveMenus NotInPlace");
  EXPECT_EQ(strip.parent(), nullptr);
}

TEST_F(InPlace, TheBorderIsHatchedAndReportsADoubleClick) {
  platform::Window& hatch = activate();
  std::string top, inside;
  for (int x = 1; x <= 8; ++x) {
    top += hatch.pixels().pixel({x, 0}) == platform::kBlack ? '#' : '.';
    inside += hatch.pixels().pixel({x, 1}) == platform::kBlack ? '#' : '.';
  }
  EXPECT_EQ(top, "..#...#.");
  EXPECT_EQ(inside, "........");

  std::vector<std::pair<int, int>> notices;
  const platform::Procedure usual = document.procedure;
  document.procedure = [&](const platform::Event& event) {
    if (event.kind == platform::EventKind::Command) notices.emplace_back(event.id, event.value);
    usual(event);
  };
  program.driver.mouse(hatch, platform::EventKind::LeftDouble, {});
  program.driver.mouse(hatch, platform::EventKind::LeftUp, {});
  program.driver.runUntilIdle();
  document.procedure = usual;
  EXPECT_THAT(notices, ElementsAre(std::pair(2000, 1)));
}

}  // namespace

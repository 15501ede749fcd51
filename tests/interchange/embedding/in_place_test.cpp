/*
 * Follows a notebook as it is activated inside the container's window, used there and sent back.
 * `activate` runs the primary verb, lets the program settle and returns the hatched window around
 * the notebook; the tests then compare window parents, rectangles and menus, and the calls that
 * `takeCalls` has gathered since it was last asked. Several tests add a second container, because
 * the toolbar strip is shared and has to follow whichever object is active. The last two look at
 * the hatching itself, pixel by pixel.
 */
#include "container.h"
#include "interchange/embedding/hatch_window.h"
#include "interchange/embedding/object_storage.h"
#include "interchange/embedding/server_object.h"
#include "platform/drawing/bitmap.h"
#include "portable/ui/application.h"
#include "portable/ui/menus.h"
#include "portable/ui/window.h"
#include "shell/palettes/toolbars.h"
#include "view/menu_commands.h"

namespace {

using platform::Rect;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

class InPlace : public Embedding {
 protected:
  platform::Window& activate() {
    EXPECT_EQ(letter.object->DoVerb(OLEIVERB_PRIMARY), S_OK);
    program.driver.runUntilIdle();
    platform::Window* hatch = nullptr;
    letter.as<IOleInPlaceObject>()->GetWindow(hatch);
    return *hatch;
  }

  // Bound when the fixture is built, so it stays the window of `letter`'s object even after a
  // second container brings another document to the front.
  platform::Window& document = *gApplication.activeDocument->nativeWindow();
  platform::Window& strip = *ToolbarStrip()->nativeWindow();
};

TEST_F(InPlace, TheContainersQuestionsAreAnsweredAndLeaveTheObjectActive) {
  activate();
  // Empties the record, so that the last check proves that none of these questions made the object
  // call its container.
  letter.takeCalls();
  IOleObject& object = *letter.object.get();
  IOleInPlaceActiveObject& active = *letter.activeObject.get();
  Counted<IOleClientSite> site;
  Counted<IDataObject> data;
  std::u16string type;
  uint32_t status = 1;
  GUID shown{}, stored{};
  // A braced list is evaluated from left to right, so the calls run in the order written.
  // `OLE_S_USEREG` sends the container to the registry for the answer.
  const std::pair<HRESULT, HRESULT> answers[] = {
      {object.GetClientSite(site), S_OK},
      {object.GetUserClassID(shown), letter.as<IPersistStorage>()->GetClassID(stored)},
      {object.EnumVerbs(), OLE_S_USEREG},
      {object.GetUserType(1, type), OLE_S_USEREG},
      {object.GetMiscStatus(DVASPECT_CONTENT, status), OLE_S_USEREG},
      {object.GetClipboardData(data), E_NOTIMPL},
      {object.InitFromData(nullptr, true), S_FALSE},
      {object.IsUpToDate(), S_OK},
      {object.SetColorScheme({}), S_OK},
      {active.TranslateAccelerator({}), S_FALSE},
      {active.EnableModeless(false), S_OK},
      {active.ResizeBorder({}), S_OK},
      {letter.as<IOleInPlaceObject>()->ReactivateAndUndo(), INPLACE_E_NOTUNDOABLE},
  };
  // The pointer difference prints the index of the row that failed.
  for (const auto& each : answers) EXPECT_EQ(each.first, each.second) << &each - answers;
  EXPECT_EQ(site.get(), static_cast<IOleClientSite*>(&letter));
  EXPECT_TRUE(SameGuid(shown, stored));
  EXPECT_EQ(letter.border.top, 0);
  EXPECT_EQ(letter.takeCalls(), "");
}

TEST_F(InPlace, TheNotebookAndItsToolsMoveInAndComeBack) {
  const std::string title = document.title();
  platform::Window& hatch = activate();
  EXPECT_EQ(letter.takeCalls(), "InPlace ShowObject UI");
  EXPECT_FALSE(oMainFrame().visible());
  EXPECT_EQ(hatch.parent(), &letter.window);
  // The hatched window reaches one pixel beyond the object on each side, and the document fills
  // what is inside.
  EXPECT_EQ(hatch.outerBox(), letter.position.grown(1));
  EXPECT_EQ(document.parent(), &hatch);
  EXPECT_EQ(document.clientSize(), letter.position.size());
  EXPECT_TRUE(hatch.visible() && document.visible() && letter.activeObject);
  EXPECT_THAT(letter.menuTitles(), ElementsAre("Letter", "Edit", "Notebook", "View", "Compute",
                                               "Graph", "Examples", "Window", "Help"));
  // The widths count titles from left to right: Letter; Edit and Notebook; View; Compute, Graph
  // and Examples; Window; Help. They add up to the nine above.
  EXPECT_THAT(letter.menuGroups.widths, ElementsAre(1, 2, 1, 3, 1, 1));

  const int bare = letter.border.top;
  ShowAllToolbars();
  EXPECT_GT(letter.border.top, bare);
  EXPECT_EQ(strip.parent(), &letter.window);
  // The strip spans the container's full width and is just as high as the border space granted at
  // the top.
  EXPECT_EQ(strip.outerBox(), (Rect{0, 0, letter.window.clientSize().width, letter.border.top}));

  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_OPEN), S_OK);
  // Opening in a window of its own first undoes the activation, innermost step first, and only
  // then shows the object.
  EXPECT_EQ(letter.takeCalls(), "NoUI RemoveMenus NotInPlace ShowObject Opened");
  EXPECT_TRUE(oMainFrame().visible() && document.visible() && document.maximised());
  EXPECT_FALSE(document.parent() || strip.parent() || hatch.visible() || letter.activeObject);
  EXPECT_EQ(document.title(), title);
  // The menus lent to the shared bar must be back in the program's own.
  EXPECT_TRUE(gMainMenu->findItem(MenuCommand::NewAssumption));
}

TEST_F(InPlace, MenusAndKeysReachTheNotebookAndItsPlaceGrows) {
  activate();
  uint32_t connection = 0;
  // Asks for a bitmap at each change, which the container keeps in `lastData`.
  letter.as<IDataObject>()->DAdvise(ContentFormat(CF_BITMAP, TYMED_GDI), 0, &letter, connection);
  const Rect before = letter.position;
  // Both choices travel through the container's window: the one under View is its own, the one
  // under Notebook goes on to the object.
  letter.choose("View", 2);
  letter.choose("Notebook", MenuCommand::NewAssumption);
  program.driver.runUntilIdle();
  program.type("y=1/x");
  EXPECT_THAT(letter.ownCommands, ElementsAre(2));
  EXPECT_THAT(NotebookLines(), Contains("A: y = 1/x"));
  EXPECT_GT(letter.position.height(), before.height());
  // The object may grow only to the right and downwards.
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
  // One pixel around (10, 10) starts at (9, 9), and the clip then cuts the right and bottom edges
  // to 50 and 20. The document inside keeps its full size and is merely covered.
  EXPECT_EQ(hatch.outerBox(), (Rect{9, 9, 50, 20}));
  EXPECT_EQ(document.outerBox(), Rect::at({1, 1}, wide.size()));
  // The window is twice as wide on the screen, but its client size still counts unscaled units, so
  // lines break where they did.
  EXPECT_EQ(document.clientSize(), (platform::Size{width, height})) << "the layout stays";
  EXPECT_EQ(document.toClient(document.toScreen({20, 20})), (platform::Point{20, 20}));
  letter.SaveObject();
  EXPECT_EQ(StreamOf(*letter.storage, "Params"), (DisplayScale{2, 1}.bytes()));

  // 2540 by 1270 is 96 by 48 pixels, and the border adds two each way. The small clip no longer
  // applies, because the container answers the new position with its whole page.
  letter.object->SetExtent(DVASPECT_CONTENT, {2540, 1270});
  EXPECT_EQ(hatch.outerBox(), Rect::at({9, 9}, {98, 50}));
  EXPECT_EQ(document.outerBox().size(), (platform::Size{96, 48}));
  EXPECT_EQ(document.clientSize(), (platform::Size{width, height})) << "no scroll bars";
}

TEST_F(InPlace, OnlyTheStepsThatWereUndoneAreRepeated) {
  activate();
  letter.takeCalls();
  letter.as<IOleInPlaceObject>()->UIDeactivate();
  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_UIACTIVATE), S_OK);
  // There is no `InPlace`, since only the user interface was given up. The old shared bar is taken
  // apart after the new activation is announced, not at `NoUI`.
  EXPECT_EQ(letter.takeCalls(), "NoUI UI RemoveMenus");

  // Holds its own reference, because the next call makes the container drop its one.
  const Counted<IOleInPlaceActiveObject> active = letter.activeObject;
  active->OnDocWindowActivate(false);
  EXPECT_FALSE(letter.activeObject);
  active->OnDocWindowActivate(true);
  EXPECT_EQ(letter.menuTitles().size(), 9);

  letter.object->DoVerb(OLEIVERB_HIDE);
  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_DISCARDUNDOSTATE), S_OK);
  letter.takeCalls();
  EXPECT_TRUE(activate().visible());
  // Hiding left the object active in place, so that step is not announced again.
  EXPECT_EQ(letter.takeCalls(), "ShowObject UI");
}

TEST_F(InPlace, AContainerMayKeepItsMenusAndItsBorder) {
  // Both the menus and the border space are refused, yet activation must still succeed, with the
  // toolbars staying out of the container.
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
  // Drops the last reference without `Close`. The object must release its site and sink by itself
  // and leave the strip with the other container.
  other.object = nullptr;
  EXPECT_EQ(other.references, 0);
  EXPECT_EQ(strip.parent(), &letter.window);

  letter.takeCalls();
  // Now the window goes first, while the container still holds the object and later closes it in
  // its destructor.
  program.driver.close(document);
  program.driver.runUntilIdle();
  EXPECT_EQ(letter.takeCalls(), "NoUI RemoveMenus NotInPlace");
  EXPECT_EQ(strip.parent(), nullptr);
}

TEST_F(InPlace, TheToolsPassToAnObjectThatIsStillActive) {
  Container other;
  other.object->DoVerb(OLEIVERB_SHOW);
  activate();
  // `other` was never deactivated, so the strip moves there and does not return to the main
  // window.
  letter.as<IOleInPlaceObject>()->InPlaceDeactivate();
  EXPECT_EQ(strip.parent(), &other.window);
}

TEST_F(InPlace, ChangesAreSavedOnClosingUnlessTheContainerDeclines) {
  const auto closeChanged = [&](const std::function<void(Container&)>& close) {
    Container container;
    container.as<IPersistStorage>()->InitNew(container.storage.get());
    container.object->DoVerb(OLEIVERB_SHOW);
    write("y=12345");
    uint32_t connection = 0;
    // `ADVF_PRIMEFIRST` asks for the data at once, without waiting for a change.
    container.as<IDataObject>()->DAdvise(ContentFormat(cfExpression), ADVF_PRIMEFIRST, &container,
                                         connection);
    close(container);
    program.driver.runUntilIdle();
    // Only the document of `letter` may be left.
    EXPECT_EQ(gDocumentWindowCount, 1);
    EXPECT_TRUE(container.lastData.hGlobal) << "the container keeps what it shows";
    // Read before the local container is destroyed, while its storage still exists.
    return StreamOf(*container.storage, "Contents");
  };
  const auto byContainer = [&](uint32_t option) {
    return closeChanged([&](Container& c) { EXPECT_EQ(c.object->Close(option), S_OK); });
  };
  const auto byUser = [&](Container& container) {
    oWindow& window = *gApplication.activeDocument;
    // A failed save must keep the window open, so that the work is not lost. Once saving works
    // again, the second attempt closes it.
    container.saveResult = STG_E_WRITEFAULT;
    ASSERT_FALSE(window.close());
    container.saveResult = S_OK;
    window.close();
  };
  EXPECT_THAT(closeChanged(byUser), HasSubstr("12345"));
  EXPECT_THAT(byContainer(OLECLOSE_PROMPTSAVE), HasSubstr("12345"));
  EXPECT_THAT(byContainer(OLECLOSE_NOSAVE), testing::Not(HasSubstr("12345")));
  // Neither the failed save nor `OLECLOSE_PROMPTSAVE` may put a question to the user.
  EXPECT_TRUE(program.driver.takeMessages().empty());
}

TEST(HatchBorder, FillsTheRectangleOrSurroundsIt) {
  const auto rowOf = [](HatchMode mode, int y) {
    platform::Bitmap bitmap({16, 16}, platform::Bitmap::Kind::Bgr24);
    // A border of four around a square from 4 to 12 reaches all edges of the bitmap.
    DrawHatchBorder({4, 4, 12, 12}, bitmap.canvas(), mode, 4);
    std::string row;
    for (int x = 0; x < 16; ++x) row += bitmap.pixel({x, y}) == platform::kBlack ? '#' : '.';
    return row;
  };
  EXPECT_EQ(rowOf(HatchMode::Whole, 1), "................");
  // Black falls where x + y leaves 3 when divided by 4: in row 9 that is x = 2, 6, 10 and 14.
  // `Whole` keeps 6 and 10, which lie inside the square, and `Outside` keeps 2 and 14.
  EXPECT_EQ(rowOf(HatchMode::Whole, 9), "......#...#.....");
  EXPECT_EQ(rowOf(HatchMode::Outside, 1), "..#...#...#...#.");
  EXPECT_EQ(rowOf(HatchMode::Outside, 9), "..#...........#.");
}

TEST_F(InPlace, TheBorderIsHatchedAndReportsADoubleClick) {
  platform::Window& hatch = activate();
  std::string top, inside;
  // Row 0 is border and shows the pattern at x = 3 and 7. Row 1 already lies inside, where x = 2
  // would be black if the hatching went on.
  for (int x = 1; x <= 8; ++x) {
    top += hatch.pixels().pixel({x, 0}) == platform::kBlack ? '#' : '.';
    inside += hatch.pixels().pixel({x, 1}) == platform::kBlack ? '#' : '.';
  }
  EXPECT_EQ(top, "..#...#.");
  EXPECT_EQ(inside, "........");

  EXPECT_EQ(oWindowFromHandle(&document)->embeddedObject->m_pHatch->notifyWindow(), &document);
  std::vector<std::pair<int, int>> notices;
  const platform::Procedure usual = document.procedure;
  document.procedure = [&](const platform::Event& event) {
    if (event.kind == platform::EventKind::Command) notices.emplace_back(event.id, event.value);
    // Passes each event on, so the document behaves as usual while it is watched.
    usual(event);
  };
  // The default point is the corner (0, 0), which belongs to the border and not to the document.
  program.driver.mouse(hatch, platform::EventKind::LeftDouble, {});
  program.driver.mouse(hatch, platform::EventKind::LeftUp, {});
  program.driver.runUntilIdle();
  // The recorder refers to locals of this test, and the document outlives them, so the usual
  // procedure must be put back.
  document.procedure = usual;
  EXPECT_THAT(notices, ElementsAre(std::pair(2000, 1)));
}

}  // namespace

/*
 * Plays an OLE container against embedded notebook objects and checks the return codes, the calls
 * that come back to the container, the storage and the program's global counters. Requests go in
 * through the object's interfaces, while its notifications gather in the container until takeCalls
 * reads and empties the record, so where a test calls it decides which steps an expectation
 * covers. Typed input reaches the notebook that is active at that moment. The BitmapToDib tests at
 * the end need no object and compare converted bitmaps with bytes worked out by hand.
 */
#include "container.h"
#include "interchange/com/bytes.h"
#include "interchange/embedding/bitmap_to_dib.h"
#include "interchange/embedding/object_storage.h"
#include "interchange/embedding/server.h"
#include "interchange/embedding/transfer.h"
#include "notebook/file_view.h"
#include "platform/metafile/dib.h"
#include "portable/ui/application.h"
#include "portable/ui/window.h"

namespace {

using platform::Answer;
using platform::Size;
using testing::HasSubstr;

// Moves only the right and bottom edges of the root box, by the difference between the wanted and
// the measured extent. If the content measures 300 by 100 and 420 by 220 is wanted, both edges
// move by 120. A new layout of the notebook would undo this, so call it just before the extent is
// used.
void PretendContentSize(Size wanted) {
  const Size real = gCurrentFileView->contentExtent();
  BoxRect& box = Node(gCurrentNotebook->root).box;
  box.right += wanted.width - real.width;
  box.bottom += wanted.height - real.height;
}

TEST_F(Embedding, TheProgramStaysHiddenAndEndsWithItsLastObject) {
  EXPECT_FALSE(oMainFrame().visible());
  EXPECT_EQ(gDocumentWindowCount, 1);
  EXPECT_EQ(letter.as<IPersist>().get(), letter.as<IPersistStorage>().get());
  EXPECT_FALSE(letter.as<IOleWindow>());
  EXPECT_EQ(Query<IOleObject>(letter.as<IDataObject>().get()).get(), letter.object.get());

  // Starts out non-null, so that the null check below proves that a refused creation clears the
  // result.
  void* answer = &letter;
  EXPECT_EQ(NotebookFactory()->CreateInstance(letter.storage.get(), IUnknown::kIid, &answer),
            CLASS_E_NOAGGREGATION);
  EXPECT_EQ(answer, nullptr);
  // The factory has no outer object to refuse here, but the interface is unknown. The count of 1
  // afterwards shows that the failed attempt leaves no object behind.
  EXPECT_EQ(NotebookFactory()->CreateInstance(nullptr, IStream::kIid, &answer), E_NOINTERFACE);
  EXPECT_EQ(gServerObjectCount, 1);
  EXPECT_FALSE(gQuitRequested);

  // Drops the container's reference. The window count and the quit request are checked without
  // running the message loop, so both must change during the release itself.
  letter.object = nullptr;
  EXPECT_EQ(gDocumentWindowCount, 0);
  EXPECT_TRUE(gQuitRequested);
}

TEST_F(Embedding, ALockKeepsTheProgramUntilItIsLifted) {
  NotebookFactory()->LockServer(true);
  letter.object = nullptr;
  EXPECT_EQ(gApplication.activeDocument->embeddedObject, nullptr);
  // With the lock held, neither the loss of the last object nor the closing of the frame may end
  // the program. Lifting the lock has to make up for the quit that was held back, and the loop
  // must run before that shows.
  program.driver.close(oMainFrame());
  program.driver.runUntilIdle();
  EXPECT_FALSE(gQuitRequested);
  NotebookFactory()->LockServer(false);
  program.driver.runUntilIdle();
  EXPECT_TRUE(gQuitRequested);
}

TEST_F(Embedding, VerbsOpenAndHideTheProgramsOwnFrame) {
  letter.allowsInPlace = false;
  // An unknown positive verb is accepted and an unknown negative one fails. The in-place verbs
  // fail because the container forbids in-place activation, and none of the five may show the
  // frame.
  const std::pair<int, HRESULT> idle[] = {{7, S_OK},
                                          {-7, E_FAIL},
                                          {OLEIVERB_UIACTIVATE, E_FAIL},
                                          {OLEIVERB_INPLACEACTIVATE, E_FAIL},
                                          {OLEIVERB_DISCARDUNDOSTATE, OLE_E_NOT_INPLACEACTIVE}};
  for (const auto& [verb, result] : idle) EXPECT_EQ(letter.object->DoVerb(verb), result) << verb;
  EXPECT_FALSE(oMainFrame().visible());

  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_PRIMARY), S_OK);
  EXPECT_TRUE(oMainFrame().visible());
  // The object is already open in its own frame, so the container's new willingness changes
  // nothing: showing succeeds there and in-place activation still fails.
  letter.allowsInPlace = true;
  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_SHOW), S_OK);
  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_UIACTIVATE), E_FAIL);
  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_HIDE), S_OK);
  EXPECT_FALSE(oMainFrame().visible());
  // The record covers the whole test, so the second show verb must not have announced the object
  // again.
  EXPECT_EQ(letter.takeCalls(), "ShowObject Opened Shut");
}

TEST_F(Embedding, ClosingSavesAsAskedAndStaysOpenWhenThatFails) {
  letter.object->DoVerb(OLEIVERB_OPEN);
  write("y=12345");
  const Container other;  // its window is now the active one
  program.driver.answer(Answer::Cancel);
  // The prompt must concern the letter although another notebook is active. Cancelling it leaves
  // the object open with its changes, which the next Close still finds to save.
  EXPECT_EQ(letter.object->Close(OLECLOSE_PROMPTSAVE), OLE_E_PROMPTSAVECANCELLED);
  EXPECT_EQ(program.driver.takeMessages().at(0).text, "Update the document in Letter ?");
  letter.saveResult = STG_E_WRITEFAULT;
  EXPECT_EQ(letter.object->Close(OLECLOSE_SAVEIFDIRTY), STG_E_WRITEFAULT);
  // The failed save is returned to the caller and the window survives: one for the letter, one for
  // the other container.
  EXPECT_EQ(gDocumentWindowCount, 2);

  letter.saveResult = S_OK;
  letter.takeCalls();
  const Counted<IExternalConnection> link = letter.as<IExternalConnection>();
  // Only strong connections keep a count that can close the object. Giving up a weak one returns 0
  // and triggers nothing, even with the flag for closing set; giving up the last strong one saves
  // and shuts.
  EXPECT_EQ(link->AddConnection(EXTCONN_STRONG), 1);
  EXPECT_EQ(link->ReleaseConnection(EXTCONN_WEAK, true), 0);
  EXPECT_EQ(letter.takeCalls(), "");
  EXPECT_EQ(link->ReleaseConnection(EXTCONN_STRONG, true), 0);
  EXPECT_EQ(letter.takeCalls(), "SaveObject Saved Shut");
  EXPECT_EQ(gDocumentWindowCount, 1);

  // Without its window it can only fail, and must not empty the storage.
  EXPECT_EQ(letter.SaveObject(), E_FAIL);
  EXPECT_EQ(letter.object->DoVerb(OLEIVERB_SHOW), OLE_E_NOTRUNNING);
  EXPECT_THAT(StreamOf(*letter.storage, "Contents"), HasSubstr("12345"));
}

TEST_F(Embedding, TheUserClosesTheFrameAndUpdatesTheContainer) {
  letter.object->DoVerb(OLEIVERB_OPEN);
  write("y=12345");
  letter.takeCalls();
  // The first pass fails to save, so the window count at the start of the second pass proves that
  // the frame's closing was called off. The record then holds two SaveObject calls but a single
  // Saved.
  for (const HRESULT result : {STG_E_WRITEFAULT, S_OK}) {
    EXPECT_EQ(gDocumentWindowCount, 1);
    letter.saveResult = result;
    program.driver.answer(Answer::Yes);
    program.driver.close(oMainFrame());
    program.driver.runUntilIdle();
  }
  EXPECT_EQ(letter.takeCalls(), "SaveObject SaveObject Saved Shut");
  EXPECT_THAT(StreamOf(*letter.storage, "Contents"), HasSubstr("12345"));
  EXPECT_FALSE(oMainFrame().visible());
  // The container still holds its reference, so the closed frame does not end the program.
  EXPECT_FALSE(gQuitRequested);
}

TEST_F(Embedding, SinksAndTheTableOfRunningObjectsHearOfChanges) {
  const Counted<IDataObject> data = letter.as<IDataObject>();
  Counted<IEnumSTATDATA> list;
  EXPECT_EQ(data->DUnadvise(1), OLE_E_NOCONNECTION);
  // Without connections the call succeeds but hands out no enumerator, so callers must test the
  // pointer and not just the result.
  EXPECT_EQ(data->EnumDAdvise(list), S_OK);
  EXPECT_FALSE(list);
  uint32_t once = 0, always = 0;
  // ADVF_PRIMEFIRST notifies at once, ADVF_NODATA makes that notice carry no medium, and
  // ADVF_ONLYONCE then drops the connection. That is why the list below holds just the second one.
  data->DAdvise(ContentFormat(CF_DIB), ADVF_PRIMEFIRST | ADVF_ONLYONCE | ADVF_NODATA, &letter,
                once);
  EXPECT_EQ(letter.lastData.tymed, TYMED_NULL);
  data->DAdvise(ContentFormat(cfExpression), 0, &letter, always);
  data->EnumDAdvise(list);
  STATDATA connections[2];
  size_t count = 0;
  // Two entries are asked for and one exists, hence S_FALSE instead of S_OK.
  EXPECT_EQ(list->Next(connections, count), S_FALSE);
  EXPECT_EQ(connections[0].dwConnection, always);

  RunningObjectTable& running = GetRunningObjectTable();
  // The arguments are not what names the object: the result follows the moniker that the container
  // offers at that moment. A new name replaces the old entry in the table, and the failed third
  // call leaves the second name registered.
  EXPECT_EQ(letter.object->SetMoniker(0, nullptr), S_OK);
  const Counted<IMoniker> first = std::exchange(letter.moniker, NewMoniker(u"Letter!2"));
  EXPECT_EQ(letter.object->SetMoniker(0, nullptr), S_OK);
  const Counted<IMoniker> second = std::exchange(letter.moniker, nullptr);
  EXPECT_EQ(letter.object->SetMoniker(0, nullptr), E_FAIL);
  EXPECT_FALSE(running.GetObject(*first));
  EXPECT_EQ(running.GetObject(*second).get(), letter.as<IUnknown>().get());
  EXPECT_FALSE(running.GetTimeOfLastChange(*second));

  write("y=12345");
  letter.object->Update();
  EXPECT_THAT(*letter.lastData.hGlobal, HasSubstr("12345"));
  EXPECT_TRUE(running.GetTimeOfLastChange(*second));
  EXPECT_EQ(data->DUnadvise(always), S_OK);
  letter.object->Update();
  letter.object->Close(OLECLOSE_NOSAVE);
  // The first Changed comes from the primed connection, the two Renamed from the two monikers that
  // were accepted, and the last Changed from the first Update. The Update after DUnadvise adds
  // nothing.
  EXPECT_EQ(letter.takeCalls(), "Changed Renamed Renamed Changed");
  EXPECT_FALSE(running.GetObject(*second));
}

TEST_F(Embedding, ANewExtentScalesTheContent) {
  PretendContentSize({420, 220});
  Size extent;
  EXPECT_EQ(letter.object->GetExtent(DVASPECT_ICON, extent), E_FAIL);
  EXPECT_EQ(letter.object->SetExtent(DVASPECT_ICON, extent), E_FAIL);
  letter.object->GetExtent(DVASPECT_CONTENT, extent);
  // Extents are in hundredths of a millimetre at 96 pixels per inch: 420 * 2540 / 96 = 11112.5,
  // rounded to 11113, and 220 * 2540 / 96 = 5820.8, rounded to 5821.
  EXPECT_EQ(extent, (Size{11113, 5821}));
  // Twice the natural width gives a horizontal scale of 2, and a height of 0 leaves the vertical
  // scale at 1. GetExtent goes on reporting the unscaled size; the scale shows up in the Params
  // stream.
  EXPECT_EQ(letter.object->SetExtent(DVASPECT_CONTENT, {2 * 11113, 0}), S_OK);
  letter.object->GetExtent(DVASPECT_CONTENT, extent);
  EXPECT_EQ(extent, (Size{11113, 5821}));

  STGMEDIUM medium;
  const Counted<IDataObject> data = letter.as<IDataObject>();
  ASSERT_EQ(data->GetData(ContentFormat(cfEmbedSource, TYMED_ISTORAGE), medium), S_OK);
  EXPECT_EQ(StreamOf(*medium.pstg, "Params"), (DisplayScale{2, 1}.bytes()));
  load(*medium.pstg);

  // A storage is requested, yet the descriptor arrives in a global block.
  ASSERT_EQ(data->GetData(ContentFormat(cfObjectDescriptor, TYMED_ISTORAGE), medium), S_OK);
  std::string_view descriptor = *medium.hGlobal;
  EXPECT_EQ(TakeLowFirst<uint32_t>(descriptor), medium.hGlobal->size());
  EXPECT_EQ(GuidFromBytes(descriptor), kNotebookClass);
  descriptor.remove_prefix(kGuidSize);
  // The width is 840 pixels, and 840 * 2540 / 96 is exactly 22225, one less than twice the rounded
  // 11113. The size, the class and these eight fields take 4 + 16 + 32 = 52 bytes, which is the
  // offset of the first name, so the remaining text must begin with it.
  for (const int field : {1, 22225, 0, 0, 0, 1, 52, 100})
    EXPECT_EQ(TakeLowFirst<int>(descriptor), field);
  EXPECT_TRUE(descriptor.starts_with(std::string("Q\0u\0o\0", 6)));
}

TEST_F(Embedding, FormatsAreAnnouncedExactlyAndServedGenerously) {
  const struct {
    FORMATETC request;
    // QueryGetData and GetData may differ: a medium set that merely includes the right one is not
    // announced but is served.
    HRESULT announced, served;
  } cases[] = {
      {ContentFormat(CF_BITMAP, TYMED_GDI), S_OK, S_OK},
      {ContentFormat(CF_BITMAP), DV_E_FORMATETC, DV_E_FORMATETC},
      {ContentFormat(CF_DIB, TYMED_HGLOBAL | TYMED_ISTREAM), DV_E_FORMATETC, S_OK},
      {{.cfFormat = CF_DIB, .dwAspect = DVASPECT_ICON}, DV_E_FORMATETC, DV_E_FORMATETC},
      {ContentFormat(CF_METAFILEPICT, TYMED_MFPICT), S_OK, STG_E_MEDIUMFULL},
      {ContentFormat(CF_TEXT), DV_E_FORMATETC, DV_E_FORMATETC},
      {ContentFormat(cfLinkSource, TYMED_ISTORAGE), DV_E_FORMATETC, DV_E_FORMATETC},
      {ContentFormat(cfLinkSourceDescriptor, TYMED_ISTORAGE), DV_E_FORMATETC, S_OK},
  };
  const Counted<IDataObject> data = letter.as<IDataObject>();
  for (const auto& [request, announced, served] : cases) {
    STGMEDIUM medium;
    EXPECT_EQ(data->QueryGetData(request), announced) << request.cfFormat;
    EXPECT_EQ(data->GetData(request, medium), served) << request.cfFormat;
  }

  bool transparent = false;
  EXPECT_EQ(SetTransparency(true), E_FAIL);
  EXPECT_EQ(GetTransparency(transparent), E_FAIL);

  FORMATETC given = ContentFormat(CF_DIB), canonical;
  EXPECT_EQ(data->GetCanonicalFormatEtc(&given, &canonical), DATA_S_SAMEFORMATETC);
  // A target device makes no difference to the data, so the canonical format is the same one
  // without it.
  given.ptd = NewGlobalBlock("printer");
  EXPECT_EQ(data->GetCanonicalFormatEtc(&given, &canonical), S_OK);
  EXPECT_EQ(canonical, ContentFormat(CF_DIB));
}

TEST_F(Embedding, ThePicturesShowTheWholeNotebookWithoutItsSelection) {
  const auto render = [](Container& container, CLIPFORMAT format, uint32_t tymed) {
    Size extent;
    STGMEDIUM medium;
    container.object->GetExtent(DVASPECT_CONTENT, extent);
    EXPECT_EQ(container.as<IDataObject>()->GetData(ContentFormat(format, tymed), medium), S_OK);
    return medium;
  };
  write("y=x^2");
  program.select(int(ShownStatements().size()));
  program.menu(MenuCommand::GraphCurve);
  program.idle();
  const platform::Bitmap picture = *render(letter, CF_BITMAP, TYMED_GDI).hBitmap;
  EXPECT_FALSE(picture == platform::Bitmap(picture.size(), platform::Bitmap::Kind::Mono));
  EXPECT_EQ(*render(letter, CF_DIB, TYMED_HGLOBAL).hGlobal,
            BitmapToDib(picture, DibCompression::None, 8));

  // Just loaded, it has no selection and has had no time for its graph; nor is it the current one.
  letter.SaveObject();
  const auto loaded = load(*letter.storage);
  // Creating it makes another notebook current. Rendering must use the notebook of the object that
  // was asked, and the picture must match to the pixel.
  const Container another;
  EXPECT_TRUE(*render(*loaded, CF_BITMAP, TYMED_GDI).hBitmap == picture);
}

TEST(BitmapToDib, RowsRunFromTheBottomAndIndexTheTable) {
  platform::Bitmap bitmap({100, 50}, platform::Bitmap::Kind::Mono);
  bitmap.setPixel({1, 49}, platform::kBlack);
  const std::string dib = BitmapToDib(bitmap, DibCompression::None, 8).value();
  // A header of 40 bytes, 256 table entries of 4 bytes, and 50 rows of 100 bytes, which need no
  // padding to a multiple of 4.
  EXPECT_EQ(dib.size(), 40 + 1024 + 5000);
  EXPECT_EQ(dib.substr(40, 8), std::string("\0\0\0\0\xFF\xFF\xFF\0", 8));
  // The black pixel is in the lowest row, which is stored first: white, black, white gives 1, 0,
  // 1. With one bit per pixel the same row starts with 10111111, or BF, after a table of two
  // entries.
  EXPECT_EQ(dib.substr(40 + 1024, 3), std::string("\1\0\1", 3));
  EXPECT_EQ(BitmapToDib(bitmap, DibCompression::None, 0).value().substr(40 + 8, 2), "\xBF\xFF");
  // The old 12-byte header declares 4 bits per pixel, and its tables use 3 bytes per entry instead
  // of 4.
  EXPECT_EQ(DibColorTableSize(std::string("\x0C\0\0\0\1\0\1\0\1\0\4\0", 12)), 16 * 3);
}

TEST(BitmapToDib, KeepsAllColoursOrPacksRuns) {
  using enum DibCompression;
  using namespace std::string_literals;
  platform::Bitmap bitmap({300, 2}, platform::Bitmap::Kind::Bgr24);
  bitmap.setPixel({0, 0}, 0x010203);
  EXPECT_TRUE(platform::BitmapFromDib(BitmapToDib(bitmap, None, 0).value()) == bitmap);
  // The lower row is 255 + 45 pixels of index 1 and an end-of-line pair. The upper row is one
  // pixel of index 0, then 255 + 44 of index 1, and the end-of-bitmap pair. The s suffix keeps the
  // zero bytes in the literal.
  EXPECT_EQ(BitmapToDib(bitmap, Runs8, 8).value().substr(40 + 1024),
            "\xFF\1\x2D\1\0\0\1\0\xFF\1\x2C\1\0\1"s);
  const std::string halves = BitmapToDib(bitmap, Runs4, 4).value();
  // Compression 2 is RLE4. The lower row takes 6 bytes and the upper one 8, together 14.
  EXPECT_EQ(halves.substr(16, 8), LowFirst(2) + LowFirst(14)) << "compression and image size";
  EXPECT_EQ(halves.substr(40 + 64, 2), "\xFF\x11");
  // Runs of half bytes cannot hold 8-bit indices, so this combination yields no value.
  EXPECT_FALSE(BitmapToDib(bitmap, Runs4, 8));
}

}  // namespace

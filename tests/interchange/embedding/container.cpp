/*
 * Plays the container's side of embedding, so that tests can drive a notebook object and see what
 * it asks for. The constructor creates the object and becomes its site and sink; the object then
 * calls back for a window, a position, menus and border space, and the answers are kept in members
 * or noted in `calls_`. Commands from the shared menu bar go either to the object's window or to
 * the container's own list. The destructor closes the object and checks that no reference is left
 * over.
 */
#include "container.h"

#include <algorithm>

#include "interchange/embedding/object_storage.h"
#include "portable/ui/application.h"
#include "portable/ui/menus.h"
#include "view/menu_commands.h"

namespace {

constexpr platform::Rect kPage{0, 0, 900, 600};
constexpr platform::Point kObjectCorner{60, 80};
constexpr char kMenus[] = R"(menu 1 "&Letter"
  1 "&Send"
menu 2 "&View"
  2 "&Zoom"
menu 3 "&Window"
  3 "&Tile"
)";

}  // namespace

Counted<IClassFactory> NotebookFactory() {
  Counted<IClassFactory> factory;
  EXPECT_EQ(CoGetClassObject(kNotebookClass, factory), S_OK);
  return factory;
}

// A missing stream gives a marker text instead of a failure, so a caller can compare the answer
// directly.
std::string StreamOf(IStorage& storage, std::string_view name) {
  // The object keeps its streams to itself, so they are read from a copy.
  const Counted<IStream> stream = OpenStreamAnyhow(*NewReadOnlyStorage(storage), name);
  return stream ? ReadWholeStream(*stream).value() : "(no such stream)";
}

Container::Container()
    : window(oMainFrame(), platform::WindowKind::Host, "Letter", kPage,
             [this](const platform::Event& event) { handle(event); }) {
  void* created = nullptr;
  EXPECT_EQ(NotebookFactory()->CreateInstance(nullptr, IOleObject::kIid, &created), S_OK);
  // `CreateInstance` hands over one reference, which `adopt` takes without adding another. One too
  // many would fail the count in the destructor.
  object = Counted<IOleObject>::adopt(static_cast<IOleObject*>(created));
  object->SetClientSite(this);
  object->SetHostNames(u"Writer's Desk", u"Letter");
  // The connection number is not kept, so the sink is never withdrawn by hand. The object has to
  // release it by the time it is gone.
  uint32_t connection = 0;
  object->Advise(this, connection);
  window.show(platform::Show::Normal);
}

Container::~Container() {
  // A test may have dropped the object already, and then there is nothing to close.
  if (object) {
    as<IOleInPlaceObject>()->UIDeactivate();
    object->DoVerb(OLEIVERB_HIDE);
    object->Close(OLECLOSE_NOSAVE);
    // `Release` returns what remains, so a pair of calls reads the count: with one owner it goes
    // from 1 to 2 and back to 1. An `activeObject` still set here would show up as a second owner.
    object->AddRef();
    EXPECT_EQ(object->Release(), 1) << "references to the object";
    object = nullptr;
  }
  // Comes after the object is gone, because the object holds references to its site and sink.
  EXPECT_EQ(references, 0) << "references to the container";
  storage->AddRef();
  EXPECT_EQ(storage->Release(), 1) << "references to the storage";
}

HRESULT Container::note(const std::string& call) {
  calls_ += (calls_.empty() ? "" : " ") + call;
  return S_OK;
}

// Without an object window, or when the menu groups do not forward the command, it belongs to the
// container.
void Container::handle(const platform::Event& event) {
  if (event.kind != platform::EventKind::Command) return;
  if (!objectWindow_ || !menuGroups.forward(event, *objectWindow_)) ownCommands.push_back(event.id);
}

std::vector<std::string> Container::menuTitles() const {
  std::vector<std::string> titles;
  for (const platform::MenuItem& item : menu_ ? menu_->items : std::vector<platform::MenuItem>{})
    titles.push_back(oWithoutMnemonics(item.text));
  return titles;
}

// Needs a shared bar. An unknown title gives a place past the end, for which `at` throws. The
// command is only posted, so the caller must let the program run before looking for its effect.
void Container::choose(std::string_view title, int id) {
  const std::vector<std::string> titles = menuTitles();
  const int place = int(std::ranges::find(titles, title) - titles.begin());
  ASSERT_TRUE(menu_->items.at(place).popup->findItem(id));
  platform::Post({platform::EventKind::Command, &window, id, place});
}

HRESULT Container::QueryInterface(const GUID& iid, void** answer) {
  if (iid == IOleInPlaceSite::kIid) return AnswerWith<IOleInPlaceSite>(this, answer);
  return NoSuchInterface(answer);
}

HRESULT Container::SaveObject() {
  note("SaveObject");
  // A refusal set by a test comes after the note, so the attempt is still recorded, and nothing is
  // written.
  if (Failed(saveResult)) return saveResult;
  const HRESULT result = as<IPersistStorage>()->Save(storage.get(), true);
  return Failed(result) ? result : as<IPersistStorage>()->SaveCompleted(nullptr);
}

HRESULT Container::GetMoniker(uint32_t, uint32_t, Counted<IMoniker>& name) {
  name = moniker;
  return name ? S_OK : E_FAIL;
}

HRESULT Container::GetWindow(platform::Window*& answer) {
  answer = &window;
  return S_OK;
}

HRESULT Container::GetWindowContext(InPlaceContext& context) {
  platform::Size extent;
  object->GetExtent(DVASPECT_CONTENT, extent);
  // The extent is in hundredths of a millimetre: 2540 by 1270 becomes 96 by 48 pixels, placed at
  // (60, 80).
  position = platform::Rect::at(kObjectCorner,
                                {HimetricToPixels(extent.width), HimetricToPixels(extent.height)});
  context = {.frame = this, .document = this, .position = position, .clip = kPage};
  return S_OK;
}

HRESULT Container::OnUIDeactivate(bool) {
  // Clears the object window along with the bar, so later commands stay with the container.
  SetMenu(nullptr, {}, nullptr);
  return note("NoUI");
}

// Grants whatever the object wants, and calls back into it with the whole page as the clip.
HRESULT Container::OnPosRectChange(const platform::Rect& wanted) {
  position = wanted;
  return as<IOleInPlaceObject>()->SetObjectRects(position, kPage);
}

HRESULT Container::RequestBorderSpace(const BORDERWIDTHS&) {
  return sharesItsFrame ? S_OK : INPLACE_E_NOTOOLSPACE;
}

HRESULT Container::SetBorderSpace(const BORDERWIDTHS* widths) {
  border = widths ? *widths : BORDERWIDTHS{};
  return S_OK;
}

HRESULT Container::SetActiveObject(IOleInPlaceActiveObject* active, std::u16string_view) {
  activeObject = active;
  return S_OK;
}

HRESULT Container::InsertMenus(platform::Menu& shared, OLEMENUGROUPWIDTHS& widths) {
  if (!sharesItsFrame) return E_FAIL;
  shared = *oParseMenus(kMenus);
  // The container fills groups 0, 2 and 4 with one title each and leaves 1, 3 and 5 to the object.
  widths = {1, 0, 1, 0, 1, 0};
  return S_OK;
}

HRESULT Container::SetMenu(std::shared_ptr<platform::Menu> shared, const OleMenuDescriptor& groups,
                           platform::Window* objectWindow) {
  window.setMenuBar(menu_ = shared);
  menuGroups = groups;
  objectWindow_ = objectWindow;
  return S_OK;
}

HRESULT Container::RemoveMenus(platform::Menu& shared) {
  std::string left;
  for (const platform::MenuItem& item : shared.items) left += item.text;
  // The object must have taken its own titles out by now, leaving exactly the three that were
  // lent.
  EXPECT_EQ(left, "&Letter&View&Window");
  shared.items.clear();
  return note("RemoveMenus");
}

void Container::OnDataChange(const FORMATETC&, const STGMEDIUM& medium) {
  lastData = medium;
  note("Changed");
}

Embedding::Embedding() {
  // `program` is declared before `letter`, so it is already running when the object is created.
  EXPECT_EQ(letter.as<IPersistStorage>()->InitNew(letter.storage.get()), S_OK);
  program.driver.runUntilIdle();
}

std::unique_ptr<Container> Embedding::load(IStorage& storage, HRESULT result) {
  auto container = std::make_unique<Container>();
  // The container works on a copy, so the source storage stays as it was, and it is returned even
  // when `Load` fails as expected.
  storage.CopyTo(*container->storage);
  EXPECT_EQ(container->as<IPersistStorage>()->Load(container->storage.get()), result);
  return container;
}

void Embedding::write(std::string_view formula) {
  program.menu(MenuCommand::NewAssumption);
  program.type(formula);
}

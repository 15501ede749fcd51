// A word processor's part in embedding: a window with three menus, and a site for one object.
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "interchange/com/embedded_object.h"
#include "interchange/com/in_place.h"
#include "interchange/com/tables.h"
#include "tests/driver/program.h"

class Container final : public IOleClientSite,
                        public IOleInPlaceSite,
                        public IOleInPlaceFrame,
                        public IAdviseSink {
 public:
  // Creates an object and becomes its site and its sink.
  Container();
  // Lets go of the object, and fails the test unless every reference has come back.
  ~Container() override;

  template <class Interface>
  Counted<Interface> as() const {
    return Query<Interface>(object.get());
  }
  // What the object has asked or told since the last time, with blanks between.
  std::string takeCalls() { return std::exchange(calls_, {}); }
  // Chooses an item under a title of the shared bar.
  void choose(std::string_view title, int id);

  HRESULT QueryInterface(const GUID& iid, void** answer) override;
  int AddRef() override { return ++references; }
  int Release() override { return --references; }

  HRESULT SaveObject() override;
  HRESULT GetMoniker(uint32_t, uint32_t, Counted<IMoniker>& name) override;
  HRESULT ShowObject() override { return note("ShowObject"); }
  HRESULT OnShowWindow(bool shown) override { return note(shown ? "Opened" : "Shut"); }

  HRESULT GetWindow(platform::Window*& window) override;
  HRESULT ContextSensitiveHelp(bool) override { return E_NOTIMPL; }
  HRESULT CanInPlaceActivate() override { return allowsInPlace ? S_OK : S_FALSE; }
  HRESULT OnInPlaceActivate() override { return note("InPlace"); }
  HRESULT OnUIActivate() override { return note("UI"); }
  HRESULT GetWindowContext(InPlaceContext& context) override;
  HRESULT OnUIDeactivate(bool) override;
  HRESULT OnInPlaceDeactivate() override { return note("NotInPlace"); }
  HRESULT OnPosRectChange(const platform::Rect& wanted) override;

  HRESULT RequestBorderSpace(const BORDERWIDTHS&) override;
  HRESULT SetBorderSpace(const BORDERWIDTHS* widths) override;
  HRESULT SetActiveObject(IOleInPlaceActiveObject* active, std::u16string_view) override;
  HRESULT InsertMenus(platform::Menu& shared, OLEMENUGROUPWIDTHS& widths) override;
  HRESULT SetMenu(std::shared_ptr<platform::Menu> shared, const OleMenuDescriptor& groups,
                  platform::Window* objectWindow) override;
  HRESULT RemoveMenus(platform::Menu& shared) override;

  void OnDataChange(const FORMATETC&, const STGMEDIUM& medium) override;
  void OnRename(IMoniker&) override { note("Renamed"); }
  void OnSave() override { note("Saved"); }

  std::vector<std::string> menuTitles() const;

  platform::Window window;
  Counted<IOleObject> object;
  Counted<IStorage> storage = NewStorageInMemory();
  Counted<IMoniker> moniker = NewMoniker(u"Letter!1");
  Counted<IOleInPlaceActiveObject> activeObject;
  STGMEDIUM lastData;
  platform::Rect position;
  BORDERWIDTHS border;
  OleMenuDescriptor menuGroups;
  std::vector<int> ownCommands;
  int references = 0;

  bool allowsInPlace = true;
  bool sharesItsFrame = true;  // menus and border space
  HRESULT saveResult = S_OK;

 private:
  HRESULT note(const std::string& call);
  void handle(const platform::Event& event);

  std::string calls_;
  std::shared_ptr<platform::Menu> menu_;
  platform::Window* objectWindow_ = nullptr;
};

// The program as a container starts it, with one object in a new storage.
class Embedding : public testing::Test {
 protected:
  Embedding();
  // A second object, for which `result` is what Load has answered.
  static std::unique_ptr<Container> load(IStorage& storage, HRESULT result = S_OK);
  void write(std::string_view formula);

  Program program{{"-Embedding"}};
  Container letter;
};

Counted<IClassFactory> NotebookFactory();
std::string StreamOf(IStorage& storage, std::string_view name);

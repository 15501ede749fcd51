/*
 * Checks how an embedded notebook gets into and out of storages and files, and what remains when
 * that fails. A container hands its storage to the object, which has to be initialised or loaded
 * exactly once; after that, saving and the completion of saving alternate. Storages held in memory
 * stand in for disks, among them one with limited room and a read-only one. The tests compare raw
 * stream bytes as well as the lines of the notebook, since a save may look right in one and not in
 * the other.
 */
#include <cmath>

#include "container.h"
#include "interchange/embedding/object_storage.h"
#include "portable/runtime/files.h"
#include "portable/ui/application.h"
#include "portable/ui/window.h"
#include "tests/driver/temporary_folder.h"
#include "view/menu_commands.h"

namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

// Forwards to a storage in memory whose streams cannot grow beyond a size.
class SmallDisk final : public CountedObject<IStorage> {
 public:
  HRESULT CreateStream(std::string_view name, uint32_t mode, Counted<IStream>& stream) override {
    const HRESULT result = real_->CreateStream(name, mode, stream);
    // The wrapper takes its own counted reference to the real stream before the variable is
    // overwritten. After a failed creation there is nothing to wrap.
    if (stream) stream = new Stream(stream, room);
    return result;
  }
  HRESULT OpenStream(std::string_view, uint32_t, Counted<IStream>&) override { return E_NOTIMPL; }
  // With OpenStream and EnumElements refused, copying into another storage is the way to read what
  // was written here.
  HRESULT CopyTo(IStorage& target) override { return real_->CopyTo(target); }
  HRESULT EnumElements(std::vector<std::string>&) override { return E_NOTIMPL; }
  HRESULT SetClass(const GUID& clsid) override { return real_->SetClass(clsid); }
  HRESULT Stat(STATSTG& status) override { return real_->Stat(status); }

  // Streams refer to this field and do not copy it, so a test can change the limit while the
  // object keeps its streams open.
  uint64_t room = UINT64_MAX;

 private:
  struct Stream final : CountedObject<IStream> {
    Stream(Counted<IStream> real, const uint64_t& room) : real(real), room(room) {}
    HRESULT Read(std::span<char> bytes, size_t& read) override { return real->Read(bytes, read); }
    HRESULT Write(std::string_view bytes, size_t& written) override {
      // Limits the length of a single write and does not look at the stream's position. A write
      // that is cut short still reports how many bytes went in, so callers have to compare the
      // count.
      return real->Write(bytes.substr(0, room), written);
    }
    HRESULT Seek(int64_t move, SeekFrom from) override { return real->Seek(move, from); }
    HRESULT SetSize(uint64_t size) override {
      // Growth beyond the limit fails before the real stream is touched, so its old contents stay
      // complete.
      return size > room ? STG_E_MEDIUMFULL : real->SetSize(size);
    }
    HRESULT CopyTo(IStream&, uint64_t) override { return E_NOTIMPL; }
    HRESULT Stat(STATSTG& status) override { return real->Stat(status); }

    Counted<IStream> real;
    // Belongs to the storage, which this stream does not keep alive; the stream must be released
    // before the storage goes.
    const uint64_t& room;
  };

  Counted<IStorage> real_ = NewStorageInMemory();
};

// Both streams are created even when their text is empty, which lets a test tell an empty stream
// from an absent one.
Counted<IStorage> StorageWith(std::string_view contents, std::string_view params = "") {
  Counted<IStorage> storage = NewStorageInMemory();
  WriteNewStream(*storage, kContentsStream, contents);
  WriteNewStream(*storage, kParamsStream, params);
  return storage;
}

TEST_F(Embedding, ANewStorageIsFilledAndGoesThroughItsStates) {
  STATSTG status;
  letter.storage->Stat(status);
  EXPECT_EQ(status.clsid, kNotebookClass);
  // Two floats of 1.0, low byte first: 0x3F800000 becomes 00 00 80 3F.
  EXPECT_EQ(StreamOf(*letter.storage, "Params"), std::string("\0\0\x80\x3F\0\0\x80\x3F", 8));
  EXPECT_TRUE(StreamOf(*letter.storage, "Contents").ends_with('\0'));
  EXPECT_THAT(StreamOf(*letter.storage, kFormatStream), HasSubstr("Quorvane Forge Expression"));

  const Counted<IPersistStorage> persist = letter.as<IPersistStorage>();
  IStorage* const storage = letter.storage.get();
  // The fixture has already initialised the object, and neither InitNew nor Load may run a second
  // time.
  EXPECT_EQ(persist->InitNew(storage), E_UNEXPECTED);
  EXPECT_EQ(persist->Load(storage), E_UNEXPECTED);
  EXPECT_EQ(persist->SaveCompleted(nullptr), E_UNEXPECTED);
  EXPECT_EQ(persist->Save(nullptr, false), E_POINTER);
  // The second argument says that the object's own storage is meant, so no pointer is needed. From
  // here until SaveCompleted a further Save is refused.
  EXPECT_EQ(persist->Save(nullptr, true), S_OK);
  EXPECT_EQ(persist->Save(nullptr, true), E_UNEXPECTED);
  EXPECT_EQ(persist->SaveCompleted(nullptr), S_OK);
  // While in its normal state the object keeps its stream open exclusively. HandsOffStorage gives
  // it up, and the container can then open it.
  EXPECT_FALSE(OpenStreamAnyhow(*storage, "Contents"));
  EXPECT_EQ(persist->HandsOffStorage(), S_OK);
  EXPECT_TRUE(OpenStreamAnyhow(*storage, "Contents"));
  EXPECT_EQ(persist->HandsOffStorage(), E_UNEXPECTED);
  // Having let go of its storage, the object needs to be given one. A storage without the expected
  // stream is refused but does not end the waiting state, so the right one is still accepted
  // afterwards.
  EXPECT_EQ(persist->SaveCompleted(nullptr), E_UNEXPECTED);
  EXPECT_EQ(persist->SaveCompleted(NewStorageInMemory().get()), STG_E_FILENOTFOUND);
  EXPECT_EQ(persist->SaveCompleted(storage), S_OK);
}

TEST_F(Embedding, WhatWasDeletedDoesNotStayInTheStorage) {
  write("y=12345");
  write("z=98765");
  EXPECT_EQ(letter.as<IPersistStorage>()->IsDirty(), S_OK);
  EXPECT_EQ(letter.SaveObject(), S_OK);
  EXPECT_EQ(letter.as<IPersistStorage>()->IsDirty(), S_FALSE);
  const std::string longer = StreamOf(*letter.storage, "Contents");
  EXPECT_THAT(longer, HasSubstr("98765"));

  program.select(int(ShownStatements().size()));
  program.menu(MenuCommand::Clear);
  const std::vector<std::string> lines = NotebookLines();
  EXPECT_EQ(letter.SaveObject(), S_OK);
  const std::string shorter = StreamOf(*letter.storage, "Contents");
  EXPECT_THAT(shorter, Not(HasSubstr("98765")));
  // The only zero byte is the last one: the stream was cut to the new length and nothing of the
  // longer text follows.
  EXPECT_EQ(shorter.find('\0'), shorter.size() - 1);

  // Older programs left the tail there.
  const auto again = load(*StorageWith(shorter + longer.substr(shorter.size())));
  // Reading must stop at the first zero byte, or the deleted statement would return from the
  // appended tail.
  EXPECT_EQ(NotebookLines(), lines);
  EXPECT_THAT(lines, Contains("A: y = 12345"));
}

TEST_F(Embedding, SaveAsMovesToTheNewStorage) {
  const Counted<IPersistStorage> persist = letter.as<IPersistStorage>();
  // Keeps the old storage alive for the check below and gives the container the new one, which
  // SaveCompleted then makes the object's own.
  const Counted<IStorage> old = std::exchange(letter.storage, NewStorageInMemory());
  EXPECT_EQ(persist->Save(letter.storage.get(), false), S_OK);
  EXPECT_EQ(persist->SaveCompleted(letter.storage.get()), S_OK);
  program.menu(MenuCommand::NewComment);
  program.type("unfinished");
  // The comment is still being edited here; a save must include text whose editing has not ended.
  EXPECT_EQ(letter.SaveObject(), S_OK);
  EXPECT_THAT(StreamOf(*old, "Contents"), Not(HasSubstr("unfinished")));
  const auto again = load(*letter.storage);
  EXPECT_THAT(NotebookLines(), Contains(HasSubstr("unfinished")));
}

TEST_F(Embedding, AFullDiskLosesNeitherTheChangesNorTheOlderNotebook) {
  Container other;
  // The container's counted pointer owns the disk. This plain pointer is there to reach the room
  // field.
  auto* disk = new SmallDisk;
  other.storage = disk;
  const Counted<IPersistStorage> persist = other.as<IPersistStorage>();
  disk->room = 100;
  // A failed InitNew must not count as the one permitted initialisation, since the same object is
  // initialised again below.
  EXPECT_EQ(persist->InitNew(disk), STG_E_MEDIUMFULL);
  disk->room = UINT64_MAX;
  ASSERT_EQ(persist->InitNew(disk), S_OK);
  const std::string before = StreamOf(*disk, "Contents");

  // Leaves exactly enough room for the notebook as it was, so the added statement cannot fit. As
  // the old bytes must survive, the size has to be secured before anything is overwritten.
  disk->room = before.size();
  write("y=12345");
  EXPECT_EQ(other.object->Close(OLECLOSE_SAVEIFDIRTY), STG_E_MEDIUMFULL);
  // Still dirty, so a later save has something to write once there is room again.
  EXPECT_EQ(persist->IsDirty(), S_OK);
  EXPECT_EQ(StreamOf(*disk, "Contents"), before);
  disk->room = UINT64_MAX;
  EXPECT_EQ(other.SaveObject(), S_OK);
}

TEST_F(Embedding, AReadOnlyStorageLoadsButTakesNoSave) {
  Container other;
  other.storage = NewReadOnlyStorage(*letter.storage);
  EXPECT_EQ(other.as<IPersistStorage>()->Load(other.storage.get()), S_OK);
  // After loading from a read-only storage the stream is not locked, unlike in the writable case.
  EXPECT_TRUE(OpenStreamAnyhow(*other.storage, "Contents"));
  EXPECT_EQ(other.SaveObject(), STG_E_ACCESSDENIED);
}

TEST_F(Embedding, AbsurdScalesBecomeOne) {
  const std::string contents = StreamOf(*letter.storage, "Contents");
  // Values that are not finite, negative or far too large turn into 1. In the last case 7 of 8
  // bytes are present: the first float is complete and stays 3, the second is cut and becomes 1.
  const std::pair<std::string, DisplayScale> cases[] = {
      {DisplayScale{2, .5}.bytes(), {2, .5}},
      {DisplayScale{NAN, INFINITY}.bytes(), {1, 1}},
      {DisplayScale{-2, 1e30}.bytes(), {1, 1}},
      {DisplayScale{3, 3}.bytes().substr(0, 7), {3, 1}},
  };
  for (const auto& [stored, expected] : cases) {
    const auto other = load(*StorageWith(contents, stored));
    // Saving writes the scale that the object really uses, which is how the correction can be
    // seen.
    other->SaveObject();
    EXPECT_EQ(StreamOf(*other->storage, "Params"), expected.bytes());
  }
}

TEST_F(Embedding, ADamagedObjectLoadsOrLeavesEverythingAsItWas) {
  load(*NewStorageInMemory(), STG_E_READFAULT);
  load(*StorageWith(""), STG_E_READFAULT);
  write("y=x^2");
  letter.SaveObject();
  const std::string sound = StreamOf(*letter.storage, "Contents");

  auto other = std::make_unique<Container>();
  const std::vector<std::string> fresh = NotebookLines();
  // Loads the bytes into the waiting container and reports success. After a failure the same
  // container is used again, which works only if the failed load left the object uninitialised;
  // the E_UNEXPECTED from saving confirms that. After a success it is replaced, because a loaded
  // object refuses a second load.
  const auto loads = [&](const std::string& bytes) {
    other->storage = StorageWith(bytes);
    const HRESULT result = other->as<IPersistStorage>()->Load(other->storage.get());
    if (result != S_OK) {
      EXPECT_EQ(result, STG_E_READFAULT);
      EXPECT_EQ(NotebookLines(), fresh);
      EXPECT_EQ(other->SaveObject(), E_UNEXPECTED);
      return false;
    }
    EXPECT_EQ(other->SaveObject(), S_OK);
    other.reset();
    other = std::make_unique<Container>();
    return true;
  };
  for (size_t at = 0; at < sound.size(); ++at) {
    SCOPED_TRACE(at);
    // A cut text may load only if everything from the cut onwards is line ends, spaces or the
    // final zero byte. The explicit length of 4 keeps that zero byte in the set.
    const bool onlyBlanksLost =
        sound.find_first_not_of(std::string(" \r\n\0", 4), at) == sound.npos;
    EXPECT_EQ(loads(sound.substr(0, at)), onlyBlanksLost);
    std::string changed = sound;
    // Flips one bit, a different one from byte to byte: bit 0 at place 0, bit 2 at place 10.
    // Either outcome is allowed, so the result is not compared; the checks inside loads still
    // apply.
    changed[at] ^= char(1 << at % 8);
    loads(changed);
  }
  // A changed version number brings a warning; the failures are the container's to report.
  EXPECT_THAT(program.takeMessages(), testing::Each(int(Message::NotebookTooOld)));
}

TEST_F(Embedding, TheNotebookIsSavedToAFileAndAFileIsOpened) {
  const TemporaryFolder folder;
  const std::u16string name = *WideText(folder / "größer.vdn");
  const Counted<IPersistFile> file = letter.as<IPersistFile>();
  std::u16string current;
  // Without a file the call answers S_FALSE and offers a pattern for a file dialog.
  EXPECT_EQ(file->GetCurFile(current), S_FALSE);
  EXPECT_EQ(current, u"*.*");
  write("y=12345");
  EXPECT_EQ(file->Save(nullptr, true), E_FAIL);
  EXPECT_EQ(file->Save(WideText(folder / "none/a.vdn")->c_str(), true), STG_E_ACCESSDENIED);
  // Saving without remembering the name writes a copy and leaves the notebook dirty. Once
  // SaveCompleted has supplied the name, saving with a null name works, and it clears the dirty
  // state.
  EXPECT_EQ(file->Save(name.c_str(), false), S_OK);
  EXPECT_EQ(file->IsDirty(), S_OK);
  EXPECT_EQ(file->SaveCompleted(name.c_str()), S_OK);
  EXPECT_EQ(file->Save(nullptr, false), S_OK);
  EXPECT_EQ(file->IsDirty(), S_FALSE);
  EXPECT_TRUE(oReadFile(folder / "größer.vdn").ends_with('\0'));

  Container other;
  const Counted<IPersistFile> link = other.as<IPersistFile>();
  EXPECT_EQ(link->Load(std::u16string(1024, u'a').c_str(), STGM_READ), E_FAIL);
  EXPECT_EQ(link->Load(WideText(folder / "missing.vdn")->c_str(), STGM_READ), E_FAIL);
  // Two loads failed, but only one message was shown. Neither failure may use up the object, which
  // loads the real file next.
  EXPECT_EQ(program.takeMessages().size(), 1);
  EXPECT_TRUE(gApplication.embedding);
  EXPECT_EQ(link->Load(name.c_str(), STGM_READ), S_OK);
  EXPECT_THAT(NotebookLines(), Contains("A: y = 12345"));
  EXPECT_EQ(link->GetCurFile(current), S_OK);
  EXPECT_EQ(current, name);
  EXPECT_TRUE(oMainFrame().visible());
  EXPECT_EQ(other.object->Close(OLECLOSE_NOSAVE), S_OK);
  EXPECT_EQ(gDocumentWindowCount, 3);
}

}  // namespace

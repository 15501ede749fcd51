// Where objects are found: the factories by their class, and running objects by their name. Both
// tables reach no further than this process.
#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "interchange/com/advise.h"

class IClassFactory : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x001);

  virtual HRESULT CreateInstance(IUnknown* outer, const GUID& iid, void** answer) = 0;
  virtual HRESULT LockServer(bool lock) = 0;
};

// The table holds a reference until the registration, never 0, is revoked.
uint32_t CoRegisterClassObject(const GUID& clsid, Counted<IClassFactory> factory);
HRESULT CoRevokeClassObject(uint32_t registration);
HRESULT CoGetClassObject(const GUID& clsid, Counted<IClassFactory>& factory);  // not called yet

// It holds no references: an object must revoke its registration before it goes.
class RunningObjectTable {
 public:
  using Time = std::chrono::system_clock::time_point;

  uint32_t Register(IUnknown& object, IMoniker& name);  // never 0
  HRESULT Revoke(uint32_t registration);
  HRESULT NoteChangeTime(uint32_t registration, Time time);

  Counted<IUnknown> GetObject(IMoniker& name) const;              // not called yet
  std::optional<Time> GetTimeOfLastChange(IMoniker& name) const;  // not called yet

 private:
  struct Entry {
    IUnknown* object;
    std::u16string name;
    std::optional<Time> changed;
  };
  const Entry* find(IMoniker& name) const;

  std::map<uint32_t, Entry> entries_;
  uint32_t lastRegistration_ = 0;
};

RunningObjectTable& GetRunningObjectTable();

/*
 * Keeps two process-wide tables, of class factories and of running objects, both keyed by
 * registration number. Registering gives out a number, and that number is what revoking takes.
 * Lookups go through the entries by class or by name instead, so several registrations may share
 * one.
 */
#include "interchange/com/tables.h"

namespace {

struct ClassEntry {
  GUID clsid;
  Counted<IClassFactory> factory;
};

std::map<uint32_t, ClassEntry> gClasses;
uint32_t gLastClassRegistration = 0;

}  // namespace

uint32_t CoRegisterClassObject(const GUID& clsid, Counted<IClassFactory> factory) {
  // Counted up before use, so the first number is 1 and 0 can stand for no registration.
  gClasses[++gLastClassRegistration] = {clsid, std::move(factory)};
  return gLastClassRegistration;
}

HRESULT CoRevokeClassObject(uint32_t registration) {
  return gClasses.erase(registration) ? S_OK : E_INVALIDARG;
}

HRESULT CoGetClassObject(const GUID& clsid, Counted<IClassFactory>& factory) {
  factory = nullptr;
  // Goes on after a match, so the latest registration of a class wins. If 1 and 3 share a class, 3
  // answers, and 1 again once 3 is revoked.
  for (const auto& [registration, entry] : gClasses)
    if (SameGuid(entry.clsid, clsid)) factory = entry.factory;
  return factory ? S_OK : REGDB_E_CLASSNOTREG;
}

uint32_t RunningObjectTable::Register(IUnknown& object, IMoniker& name) {
  // Keeps the name's text, so the moniker needn't outlive the call and an equal name from another
  // moniker matches.
  entries_[++lastRegistration_] = {&object, name.GetDisplayName()};
  return lastRegistration_;
}

HRESULT RunningObjectTable::Revoke(uint32_t registration) {
  return entries_.erase(registration) ? S_OK : E_INVALIDARG;
}

HRESULT RunningObjectTable::NoteChangeTime(uint32_t registration, Time time) {
  const auto found = entries_.find(registration);
  if (found == entries_.end()) return E_INVALIDARG;
  found->second.changed = time;
  return S_OK;
}

const RunningObjectTable::Entry* RunningObjectTable::find(IMoniker& name) const {
  const std::u16string wanted = name.GetDisplayName();
  // Stops at the first match, so here the oldest registration of a name wins.
  for (const auto& [registration, entry] : entries_)
    if (entry.name == wanted) return &entry;
  return nullptr;
}

Counted<IUnknown> RunningObjectTable::GetObject(IMoniker& name) const {
  const Entry* entry = find(name);
  // Turning the plain pointer into a Counted takes a reference for the caller.
  return entry ? entry->object : nullptr;
}

std::optional<RunningObjectTable::Time> RunningObjectTable::GetTimeOfLastChange(
    IMoniker& name) const {
  const Entry* entry = find(name);
  return entry ? entry->changed : std::nullopt;
}

RunningObjectTable& GetRunningObjectTable() {
  static RunningObjectTable table;
  return table;
}

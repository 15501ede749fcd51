// How an object tells those who asked for it that it has changed, been saved or been renamed.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "interchange/com/data_object.h"

// The name of an object, which only its container can interpret.
class IMoniker : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x00F);

  virtual std::u16string GetDisplayName() = 0;
};

Counted<IMoniker> NewMoniker(std::u16string name);  // not called yet

class IAdviseSink : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x10F);

  virtual void OnDataChange(const FORMATETC& format, const STGMEDIUM& medium) = 0;
  virtual void OnRename(IMoniker& name) = 0;
  virtual void OnSave() = 0;
};

enum : uint32_t {
  ADVF_NODATA = 1,      // the medium comes empty
  ADVF_PRIMEFIRST = 2,  // the first notice comes at once
  ADVF_ONLYONCE = 4,
};

struct STATDATA {
  FORMATETC formatetc;
  uint32_t advf = 0;
  Counted<IAdviseSink> pAdvSink;
  uint32_t dwConnection = 0;
};

class IEnumSTATDATA : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x105);

  // S_FALSE when fewer were left than there is room for.
  virtual HRESULT Next(std::span<STATDATA> connections, size_t& fetched) = 0;
};

// The sinks of one object, each under the number of its connection. A sink may come or go while
// the others are being told.
class AdviseHolder {
 public:
  HRESULT Unadvise(uint32_t connection);
  // Null when there are none.
  HRESULT EnumAdvise(Counted<IEnumSTATDATA>& connections) const;
  void clear() { connections_.clear(); }

 protected:
  HRESULT add(STATDATA wanted, uint32_t& connection);
  template <class Tell>
  void tellAll(Tell tell) {
    for (const STATDATA& each : std::vector(connections_))
      if (has(each.dwConnection)) tell(each);
  }

 private:
  bool has(uint32_t connection) const;

  std::vector<STATDATA> connections_;
  uint32_t lastConnection_ = 0;
};

class OleAdviseHolder : public AdviseHolder {
 public:
  HRESULT Advise(IAdviseSink* sink, uint32_t& connection);
  void SendOnRename(IMoniker& name);
  void SendOnSave();
};

class DataAdviseHolder : public AdviseHolder {
 public:
  HRESULT Advise(IDataObject& source, const FORMATETC& format, uint32_t flags, IAdviseSink* sink,
                 uint32_t& connection);
  // A sink whose format cannot be rendered gets an empty medium.
  void SendOnDataChange(IDataObject& source);

 private:
  void send(IDataObject& source, const STATDATA& to);
};

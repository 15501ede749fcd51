/*
 * Keeps the connections of sinks that want to hear about an object, and sends them its notices.
 * Both holders register through add, which numbers the connections, and send through tellAll,
 * which walks a copy of the list and skips connections that have gone in the meantime.
 * DataAdviseHolder also fetches the data for each sink in the format it asked for. Enumerators get
 * a copy of the list, so later changes do not disturb them.
 */
#include "interchange/com/advise.h"

#include <algorithm>

namespace {

class NameMoniker final : public CountedObject<IMoniker> {
 public:
  explicit NameMoniker(std::u16string name) : name_(std::move(name)) {}
  std::u16string GetDisplayName() override { return name_; }

 private:
  const std::u16string name_;
};

class ConnectionEnumerator final : public CountedObject<IEnumSTATDATA> {
 public:
  explicit ConnectionEnumerator(std::vector<STATDATA> all) : all_(std::move(all)) {}

  HRESULT Next(std::span<STATDATA> connections, size_t& fetched) override {
    // With three connections left and room for five, three are copied and the answer is S_FALSE;
    // the next call fetches 0.
    fetched = std::min(connections.size(), all_.size() - position_);
    std::copy_n(all_.begin() + position_, fetched, connections.begin());
    position_ += fetched;
    return fetched == connections.size() ? S_OK : S_FALSE;
  }

 private:
  const std::vector<STATDATA> all_;
  size_t position_ = 0;
};

}  // namespace

Counted<IMoniker> NewMoniker(std::u16string name) { return new NameMoniker(std::move(name)); }

HRESULT AdviseHolder::add(STATDATA wanted, uint32_t& connection) {
  connection = 0;
  if (!wanted.pAdvSink) return E_INVALIDARG;
  // Numbers start at 1, so the 0 set above can mean that there is no connection. A number is not
  // handed out again after Unadvise, which lets tellAll recognise a connection that has gone.
  connection = wanted.dwConnection = ++lastConnection_;
  connections_.push_back(std::move(wanted));
  return S_OK;
}

bool AdviseHolder::has(uint32_t connection) const {
  return std::ranges::count(connections_, connection, &STATDATA::dwConnection) != 0;
}

HRESULT AdviseHolder::Unadvise(uint32_t connection) {
  const auto isIt = [connection](const STATDATA& each) { return each.dwConnection == connection; };
  return std::erase_if(connections_, isIt) ? S_OK : OLE_E_NOCONNECTION;
}

HRESULT AdviseHolder::EnumAdvise(Counted<IEnumSTATDATA>& connections) const {
  connections = connections_.empty() ? nullptr : new ConnectionEnumerator(connections_);
  return S_OK;
}

HRESULT OleAdviseHolder::Advise(IAdviseSink* sink, uint32_t& connection) {
  return add({.pAdvSink = sink}, connection);
}

void OleAdviseHolder::SendOnRename(IMoniker& name) {
  tellAll([&name](const STATDATA& each) { each.pAdvSink->OnRename(name); });
}

void OleAdviseHolder::SendOnSave() {
  tellAll([](const STATDATA& each) { each.pAdvSink->OnSave(); });
}

HRESULT DataAdviseHolder::Advise(IDataObject& source, const FORMATETC& format, uint32_t flags,
                                 IAdviseSink* sink, uint32_t& connection) {
  const HRESULT result = add({format, flags, sink}, connection);
  // With ADVF_ONLYONCE as well, this first notice is the only one, and the connection has already
  // ended when its number reaches the caller.
  if (Succeeded(result) && flags & ADVF_PRIMEFIRST) send(source, {format, flags, sink, connection});
  return result;
}

void DataAdviseHolder::SendOnDataChange(IDataObject& source) {
  tellAll([&](const STATDATA& each) { send(source, each); });
}

void DataAdviseHolder::send(IDataObject& source, const STATDATA& to) {
  // Removed before the sink is told, so that a change made during the notice does not reach it
  // again. The entry passed in must not be the stored one, which is erased here; tellAll passes
  // its copy and Advise a temporary.
  if (to.advf & ADVF_ONLYONCE) Unadvise(to.dwConnection);
  STGMEDIUM medium;
  if (!(to.advf & ADVF_NODATA)) source.GetData(to.formatetc, medium);
  to.pAdvSink->OnDataChange(to.formatetc, medium);
}

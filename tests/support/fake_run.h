// A develop run without a file or an image server: FakeRun{{kZelPropertyLooksetID, 129u}} gives a step its settings.
#pragma once

#include <cstring>
#include <initializer_list>
#include <map>
#include <string>
#include <type_traits>
#include <vector>

#include "core/memory_stream.h"
#include "run/property_server.h"

namespace zel::test {

struct Setting {
  ZelPropertyID id;
  std::vector<uint8_t> bytes;
  // The size of the setting is that of the C++ type: 129u makes 4 bytes, a double 8. A vector is
  // not trivially copyable, so it goes to the other constructor and its contents become the
  // setting.
  template <class T>
  requires std::is_trivially_copyable_v<T> Setting(ZelPropertyID id, const T& value) : id(id), bytes(sizeof value) {
    std::memcpy(bytes.data(), &value, sizeof value);
  }
  Setting(ZelPropertyID id, std::vector<uint8_t> bytes) : id(id), bytes(std::move(bytes)) {}
};

// Answers exactly the settings it was given; everything else is absent (7). Its process data are empty, for tests to
// put tables into.
class FakeServer : public CZelPropertyServer {
 public:
  // Layers is static, so it can be called before any part of this object exists.
  FakeServer() : CZelPropertyServer(Layers()) {}

  using CZelPropertyServer::values_;
  std::map<ZelPropertyID, std::vector<uint8_t>> settings;

  // The unnamed number is ignored here and below: there is one value for each id. Either output
  // may be null.
  ZelError GetPropertySize(ZelPropertyID id, uint32_t, uint32_t* type, uint32_t* size) override {
    const auto found = settings.find(id);
    if (found == settings.end()) return kZelError_NotSupported;
    const PropertyType* known = FindPropertyType(id);
    // An id that FindPropertyType does not know is reported with type 0, not as an error.
    if (type) *type = known ? known->valueType : 0;
    if (size) *size = static_cast<uint32_t>(found->second.size());
    return kZelError_None;
  }
  ZelError GetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, void* data) override {
    const auto found = settings.find(id);
    if (found == settings.end()) return kZelError_NotSupported;
    if (!data) return kZelError_NullOutput;
    // A larger buffer is accepted, and only the stored bytes are written to it.
    if (size < found->second.size()) return kZelError_SizeMismatch;
    std::memcpy(data, found->second.data(), found->second.size());
    return kZelError_None;
  }
  ZelError SetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, const void* data) override {
    const auto* bytes = static_cast<const uint8_t*>(data);
    settings[id].assign(bytes, bytes + size);
    return kZelError_None;
  }
  ZelError HasPropertyData(ZelPropertyID id, uint32_t* has) override {
    *has = settings.contains(id);
    return kZelError_None;
  }
  // An absent setting gives state 0 and an error, whereas HasPropertyData reports it as 0 without
  // one.
  ZelError GetPropertyState(ZelPropertyID id, uint32_t* state) override {
    *state = settings.contains(id);
    return *state ? kZelError_None : kZelError_NotSupported;
  }
  bool HasValue(ZelPropertyID id) override { return settings.contains(id); }
  const void* GetValuePointer(ZelPropertyID id) override {
    const auto found = settings.find(id);
    // Points into the map's own bytes, so it holds only until that setting is changed or removed.
    return found == settings.end() ? nullptr : found->second.data();
  }

 private:
  // The server clones what it is given.
  static Source Layers() {
    // Made once and kept to the end of the program, so the bare pointers in the result stay valid
    // after the return.
    static const auto stream = MakeZel<CZelMemoryStream>();
    static const auto parse = MakeZel<CZelParseData>();
    Source layers;
    layers.stream = stream.get();
    layers.parse = parse.get();
    return layers;
  }
};

class FakeRun {
 public:
  FakeRun(std::initializer_list<Setting> settings = {}) : server_(MakeZel<FakeServer>()) {
    // If an id is given twice, the later value wins.
    for (const Setting& setting : settings) server_->settings[setting.id] = setting.bytes;
  }
  ZelRef<CZelPropertyServer> server() const { return server_; }
  operator ZelRef<CZelPropertyServer>() const { return server_; }
  FakeServer* operator->() const { return server_.get(); }
  RunValues& values() { return server_->values_; }

 private:
  ZelRef<FakeServer> server_;
};

}  // namespace zel::test

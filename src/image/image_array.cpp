/*
 * Streams the two arrays as a 32-bit count followed by the elements: pictures as their whole
 * contents, image servers only as 64-bit addresses. Because an address read back proves nothing by
 * itself, LiveImageServer keeps a locked set of the living servers, and the server array's Read
 * takes a reference through Find before it appends.
 */
#include "image/image_array.h"

#include <algorithm>
#include <mutex>
#include <set>

namespace {

struct Servers {
  std::mutex lock;
  std::set<CZelObject*> alive;
};

Servers& TheServers() {
  // Never deleted, so a server that dies during static destruction still finds the lock and the
  // set.
  static auto* servers = new Servers;
  return *servers;
}

template <class T>
void WriteNumber(CZelStream& stream, T number) {
  uint8_t stored[sizeof(T)];
  zel::StoreAs<T>(stored, number);
  zel::Check(zel::WriteExactly(stream, sizeof stored, stored));
}

template <class T>
T ReadNumber(CZelStream& stream) {
  uint8_t stored[sizeof(T)];
  zel::Check(zel::ReadExactly(stream, sizeof stored, stored));
  return zel::LoadAs<T>(stored);
}

}  // namespace

ZelError CZelImageArray::Write(CZelStream& stream) {
  zel::OpenScope open(stream);
  // Must equal the number of pictures written below, since Read takes exactly that many: three
  // elements with one null give 2.
  WriteNumber(stream, static_cast<uint32_t>(std::count_if(begin(), end(), [](const auto& i) { return bool(i); })));
  for (const auto& image : *this) {
    if (image) zel::Check(image->Write(stream));
  }
  return kZelError_None;
}

ZelError CZelImageArray::Read(CZelStream& stream) {
  return zel::Guarded([&] {
    zel::OpenScope open(stream);
    for (auto count = ReadNumber<uint32_t>(stream); count > 0; --count) {
      auto image = CZelImage::CreateNull();
      zel::Check(image->Read(stream));
      Append(std::move(image));
    }
    return kZelError_None;
  });
}

ZelError CZelImageServerArray::Write(CZelStream& stream) {
  zel::OpenScope open(stream);
  WriteNumber(stream, Count());
  for (const auto& server : *this) WriteNumber<uint64_t>(stream, reinterpret_cast<uintptr_t>(server.get()));
  return kZelError_None;
}

ZelError CZelImageServerArray::Read(CZelStream& stream) {
  return zel::Guarded([&] {
    zel::OpenScope open(stream);
    for (auto count = ReadNumber<uint32_t>(stream); count > 0; --count) {
      const auto address = ReadNumber<uint64_t>(stream);
      auto server = zel::LiveImageServer::Find(address);
      // Address 0 stands for an empty element and comes back as null; only a nonzero address
      // without a living server fails.
      if (address != 0 && !server) return kZelError_InvalidObject;
      Append(std::move(server));
    }
    return kZelError_None;
  });
}

zel::LiveImageServer::LiveImageServer(CZelObject* server) : server_(server) {
  std::lock_guard guard(TheServers().lock);
  TheServers().alive.insert(server);
}

zel::LiveImageServer::~LiveImageServer() {
  std::lock_guard guard(TheServers().lock);
  TheServers().alive.erase(server_);
}

zel::ZelRef<CZelObject> zel::LiveImageServer::Find(uint64_t address) {
  std::lock_guard guard(TheServers().lock);
  for (CZelObject* server : TheServers().alive) {
    // The destructor needs the same lock to erase the entry, so the pointer stays usable during
    // TryRetain.
    if (reinterpret_cast<uintptr_t>(server) == address && server->TryRetain()) return ZelRef<CZelObject>::Adopt(server);
  }
  return nullptr;
}

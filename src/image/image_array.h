// The two arrays of objects that hosts fill: pictures, and image servers.
#pragma once

#include "core/arrays.h"
#include "image/image.h"

class CZelImageArray : public CZelArray<zel::ZelRef<CZelImage>> {
 public:
  CZelImageArray() : CZelArray(kZelObjectType_ImageArray) {}
  // The count of the pictures and each of them whole; empty elements are left out.
  ZelError Write(CZelStream& stream) override;
  ZelError Read(CZelStream& stream) override;
};

// Image servers live in a room above this one; here they are objects of that type.
class CZelImageServerArray : public CZelArray<zel::ZelRef<CZelObject>> {
 public:
  CZelImageServerArray() : CZelArray(kZelObjectType_ImageServerArray) {}
  // The handles, which mean something in this process and only while the servers live; any other gives 208.
  ZelError Write(CZelStream& stream) override;
  ZelError Read(CZelStream& stream) override;
};

namespace zel {

// A member of every image server: makes its handle known for as long as the server lives.
class LiveImageServer {
 public:
  explicit LiveImageServer(CZelObject* server);
  ~LiveImageServer();
  LiveImageServer(const LiveImageServer&) = delete;
  LiveImageServer& operator=(const LiveImageServer&) = delete;

  // The server with this address, or null when none lives there.
  static ZelRef<CZelObject> Find(uint64_t address);

 private:
  CZelObject* const server_;
};

}  // namespace zel

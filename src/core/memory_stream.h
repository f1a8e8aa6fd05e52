// CZelMemoryStream, a stream over memory: its own, which grows, or a caller's, which does not.
#pragma once

#include <cstdlib>
#include <memory>

#include "core/stream.h"

class CZelMemoryStream : public CZelStream {
 public:
  // With a buffer the stream works on it and never frees it; with null it owns `size` cleared bytes. Either way its
  // length is `size` and it stands at 0. Invalid when there is no memory.
  explicit CZelMemoryStream(uint64_t size = 0, void* buffer = nullptr);

  // Moves when the stream grows.
  void* GetBuffer() const { return external_ ? external_ : own_.get(); }
  zel::ByteView view() const { return {GetBuffer(), size_}; }

  zel::ZelRef<CZelObject> Clone() const override;
  ZelError ReadData(uint64_t count, void* buffer, uint64_t* read) override;
  ZelError WriteData(uint64_t count, const void* buffer, uint64_t* written) override;
  ZelError Seek(int64_t offset, Origin origin) override;
  ZelError GetPosition(uint64_t* position) override;
  ZelError GetLength(uint64_t* length) override;
  // The length stays.
  ZelError SetEndOfStream() override { return kZelError_None; }

 private:
  struct Free {
    void operator()(uint8_t* block) const { std::free(block); }
  };
  bool Grow(uint64_t size);

  uint8_t* const external_;
  std::unique_ptr<uint8_t, Free> own_;
  uint64_t size_, capacity_, position_ = 0;
};

// The same as an object of its own; null when there is no memory.
zel::ZelRef<CZelMemoryStream> ZelNewMemoryStream(uint64_t size, void* buffer = nullptr);

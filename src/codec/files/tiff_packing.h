// LZW and PackBits: streams of bytes that continue from call to call, however the rows are asked for.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

namespace zel::codec {

class TiffRowSource {
 public:
  virtual ~TiffRowSource() = default;
  // The packed bytes of a new strip; they stay alive while it is read.
  [[nodiscard]] virtual bool Begin(const uint8_t* data, uint64_t size) = 0;
  // False where the strip ends or breaks before `count` bytes came out.
  [[nodiscard]] virtual bool Read(uint8_t* to, uint64_t count) = 0;
};

class LzwDecoder final : public TiffRowSource {
 public:
  bool Begin(const uint8_t* data, uint64_t size) override;
  bool Read(uint8_t* to, uint64_t count) override;

 private:
  static constexpr uint32_t kClear = 256, kEnd = 257, kFirstFree = 258, kEntries = 4096;
  struct Entry {
    uint16_t prefix;
    uint16_t length;  // 0: not defined
    uint8_t last, first;
  };
  int32_t NextCode();
  void Expand(uint32_t code, uint8_t* end) const;  // writes the string so that it ends there

  std::array<Entry, kEntries> entries_ = {};
  const uint8_t* at_ = nullptr;
  const uint8_t* end_ = nullptr;
  uint64_t bits_ = 0;
  uint32_t held_ = 0;
  uint32_t width_ = 9;
  uint32_t free_ = kFirstFree;
  int32_t previous_ = -1;
  std::array<uint8_t, kEntries> pending_ = {};  // the rest of a string that did not fit into the last call
  uint32_t pending_at_ = 0, pending_end_ = 0;
};

class PackBitsDecoder final : public TiffRowSource {
 public:
  bool Begin(const uint8_t* data, uint64_t size) override;
  bool Read(uint8_t* to, uint64_t count) override;

 private:
  const uint8_t* at_ = nullptr;
  const uint8_t* end_ = nullptr;
  uint32_t run_ = 0;
  bool repeat_ = false;
};

}  // namespace zel::codec

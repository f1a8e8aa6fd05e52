/*
 * Copies the tone and chroma tables of the process data into buffers of fixed length, so that an
 * index within that length is valid however short the stored data was. StoredTable makes sure that
 * there is at least one entry; copying then limits the values and repeats the last one up to the
 * end. Fill computes a table entry by entry where doubled values or a given list take the place of
 * stored data.
 */
#include "proc/raw/recipe/raw_tone_tables.h"

#include <algorithm>
#include <cstring>

#include "base/error.h"
#include "base/vectorised.h"

namespace zel {
namespace {

constexpr int32_t kHighest = 262144;

ZEL_VECTORISED void CopyLimited(const uint8_t* bytes, int32_t* __restrict out, int32_t count) {
  for (int32_t i = 0; i < count; ++i) {
    int32_t value;
    // The bytes may not be aligned for int32_t, so they are copied and not read through a cast
    // pointer.
    std::memcpy(&value, bytes + sizeof value * static_cast<size_t>(i), sizeof value);
    out[i] = std::clamp(value, -kHighest, kHighest);
  }
}

// A table of the process data, read up to its real end; the last entry goes on.
class StoredTable {
 public:
  StoredTable(const CZelProcessData& process, ZelCacheSlot slot) : bytes_(process.slot(slot).table()) {
    if (bytes_.size() < sizeof(int32_t)) throw CZelException(kZelError_NoInputImage);
  }
  void CopyLimitedTo(int32_t* out, int32_t count) const {
    // Bytes left over after the last whole entry are ignored: 10 bytes give two entries. The
    // constructor's check keeps stored at 1 or more, which out[stored - 1] relies on.
    const auto stored = static_cast<int32_t>(std::min<uint64_t>(bytes_.size() / sizeof(int32_t), count));
    CopyLimited(bytes_.data(), out, stored);
    std::fill(out + stored, out + count, out[stored - 1]);
  }

 private:
  ByteView bytes_;
};

int32_t Limited(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, -kHighest, kHighest)); }

OwnedToneTable NewTable() { return OwnedToneTable(MakePlaneBuffer<RawToneTable>(1).release()); }

OwnedToneTable CopyOf(const StoredTable& stored) {
  OwnedToneTable table = NewTable();
  stored.CopyLimitedTo(table->data(), kRawToneEntries);
  return table;
}

template <class Value>
OwnedToneTable Fill(Value&& value) {
  OwnedToneTable table = NewTable();
  for (int32_t v = 0; v < kRawToneEntries; ++v) (*table)[static_cast<size_t>(v)] = value(v);
  return table;
}

}  // namespace

RawToneTables MakeRawToneTables(const CZelProcessData& process, bool thumbnail, bool withoutFirst) {
  constexpr int32_t kChromaEntries = 65536;
  const bool own = thumbnail && !process.slot(ZelCacheSlot::PreviewToneTable).empty();
  // Looked up even if withoutFirst is set, so a missing tone table throws then too.
  const StoredTable first(process, own ? ZelCacheSlot::PreviewToneTable : ZelCacheSlot::ToneTable);
  const StoredTable second(process, ZelCacheSlot::DepthTable), chroma(process, ZelCacheSlot::ChromaTable);
  RawToneTables tables{withoutFirst ? Fill([](int32_t v) { return 2 * v; }) : CopyOf(first), CopyOf(second),
                       MakePlaneBuffer<int32_t>(kChromaEntries)};
  chroma.CopyLimitedTo(tables.chroma.get(), kChromaEntries);
  return tables;
}

OwnedToneTable MakeRawToneTable(std::span<const uint32_t> values) {
  return Fill([&](int32_t v) {
    // The unsigned values are widened to 64 bits before limiting, so 4294967295 becomes 262144 and
    // not -1.
    return values.empty() ? 2 * v : Limited(values[std::min(static_cast<size_t>(v), values.size() - 1)]);
  });
}

}  // namespace zel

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
    std::memcpy(&value, bytes + sizeof value * static_cast<size_t>(i), sizeof value);
    out[i] = std::clamp(value, -kHighest, kHighest);
  }
}

// A table of the process data, read up to its real end.
class StoredTable {
 public:
  StoredTable() = default;
  StoredTable(const CZelProcessData& process, ZelCacheSlot slot) : bytes_(process.slot(slot).table()) {
    count_ = static_cast<int32_t>(std::min<uint64_t>(bytes_.size() / 4, kRawToneEntries));
  }
  explicit operator bool() const { return count_ > 0; }
  int32_t operator[](int32_t i) const {
    int32_t value;
    std::memcpy(&value, bytes_.data() + size_t{4} * static_cast<size_t>(std::min(i, count_ - 1)), sizeof value);
    return value;
  }
  void CopyLimitedTo(int32_t* out, int32_t count) const {
    const int32_t stored = std::min(count, count_);
    CopyLimited(bytes_.data(), out, stored);
    std::fill(out + stored, out + count, out[stored - 1]);
  }

 private:
  ByteView bytes_;
  int32_t count_ = 0;
};

struct StoredPair {
  StoredTable coarse, fine;

  StoredPair(const CZelProcessData& process, ZelCacheSlot coarseSlot, ZelCacheSlot fineSlot, bool preview)
      : coarse(process, coarseSlot), fine(process, fineSlot) {
    if (!coarse && !fine) throw CZelException(kZelError_NoInputImage);
    if (preview && coarse) fine = {};
  }
};

int32_t Limited(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, -kHighest, kHighest)); }

// The coarse first table has one entry for 64 values.
int32_t ReadBetween(const StoredTable& table, int32_t v) {
  const int32_t low = std::min(v / 64, 2047), high = std::min((v + 63) / 64, 2047);
  if (low == high) return Limited(int64_t{64} * table[low]);
  return Limited(int64_t{table[low]} * (64 * high - v) + int64_t{table[high]} * (v - 64 * low));
}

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

RawToneTables MakeRawToneTables(const CZelProcessData& process, const RawToneOptions& options) {
  const StoredPair first(process, ZelCacheSlot::PreviewToneTable, ZelCacheSlot::ToneTable, options.preview);
  const StoredPair second(process, ZelCacheSlot::GainRecordB, ZelCacheSlot::DepthTable, options.preview);
  const StoredPair chroma(process, ZelCacheSlot::GainRecordC, ZelCacheSlot::ChromaTable, options.preview);

  RawToneTables tables;
  if (options.withoutFirst)
    tables.first = Fill([](int32_t v) { return 2 * v; });
  else if (first.fine)
    tables.first = CopyOf(first.fine);
  else if (options.linear)
    tables.first = Fill([&](int32_t v) { return Limited(int64_t{64} * first.coarse[std::min((v + 1) / 32, 2047)]); });
  else
    tables.first = Fill([&](int32_t v) { return ReadBetween(first.coarse, v); });
  tables.second = second.fine ? CopyOf(second.fine)
                              : Fill([&](int32_t v) { return Limited(int64_t{32} * second.coarse[(v + 1) / 32]); });
  constexpr int32_t kChromaEntries = 65536;
  tables.chroma = MakePlaneBuffer<int32_t>(kChromaEntries);
  if (chroma.fine) {
    chroma.fine.CopyLimitedTo(tables.chroma.get(), kChromaEntries);
  } else {
    for (int32_t i = 0; i < kChromaEntries; ++i)
      tables.chroma[static_cast<size_t>(i)] = Limited(int64_t{32} * chroma.coarse[std::min((i + 1) / 32, 2047)]);
  }
  return tables;
}

OwnedToneTable MakeRawToneTable(std::span<const uint32_t> values) {
  return Fill([&](int32_t v) {
    return values.empty() ? 2 * v : Limited(values[std::min(static_cast<size_t>(v), values.size() - 1)]);
  });
}

}  // namespace zel

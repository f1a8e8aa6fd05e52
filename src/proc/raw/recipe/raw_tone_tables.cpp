#include "proc/raw/recipe/raw_tone_tables.h"

#include <algorithm>
#include <cstring>

#include "base/error.h"

namespace zel {
namespace {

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

int32_t Limited(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, -262144, 262144)); }

// The coarse first table has one entry for 64 values.
int32_t ReadBetween(const StoredTable& table, int32_t v) {
  const int32_t low = std::min(v / 64, 2047), high = std::min((v + 63) / 64, 2047);
  if (low == high) return Limited(int64_t{64} * table[low]);
  return Limited(int64_t{table[low]} * (64 * high - v) + int64_t{table[high]} * (v - 64 * low));
}

template <class Value>
OwnedToneTable Fill(Value&& value) {
  OwnedToneTable table(MakePlaneBuffer<RawToneTable>(1).release());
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
    tables.first = Fill([&](int32_t v) { return Limited(first.fine[v]); });
  else if (options.linear)
    tables.first = Fill([&](int32_t v) { return Limited(int64_t{64} * first.coarse[std::min((v + 1) / 32, 2047)]); });
  else
    tables.first = Fill([&](int32_t v) { return ReadBetween(first.coarse, v); });
  tables.second = Fill([&](int32_t v) {
    return second.fine ? Limited(second.fine[v]) : Limited(int64_t{32} * second.coarse[(v + 1) / 32]);
  });
  tables.chroma = MakePlaneBuffer<int32_t>(65536);
  for (int32_t i = 0; i < 65536; ++i)
    tables.chroma[static_cast<size_t>(i)] =
        chroma.fine ? Limited(chroma.fine[i]) : Limited(int64_t{32} * chroma.coarse[std::min((i + 1) / 32, 2047)]);
  return tables;
}

OwnedToneTable MakeRawToneTable(std::span<const uint32_t> values) {
  return Fill([&](int32_t v) {
    return values.empty() ? 2 * v : Limited(values[std::min(static_cast<size_t>(v), values.size() - 1)]);
  });
}

}  // namespace zel

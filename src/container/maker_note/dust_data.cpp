/*
 * Rewrites the dust record of a maker note as a big-endian packet: a header of 50 bytes, then 6
 * bytes for each spot. The first byte of the record picks the layout by which its fields are
 * found. Both public functions go through LayoutOf, so an unknown version or a record that ends
 * before its spots gives size 0 and an empty packet.
 */
#include "container/maker_note/dust_data.h"

#include <cmath>

#include "container/maker_note/shot_values.h"

namespace zel {
namespace {

// Where a record keeps its fields, in bytes.
struct Layout {
  // The numbers in the names are byte offsets in the finished packet; the values are offsets in
  // the record.
  uint8_t aperture, distance, count, word18, word20, pair22, pair26, word34, word36, bytes30, date, exposure, spots;
};
constexpr Layout kLayouts[] = {
    {2, 3, 4, 6, 8, 10, 14, 18, 20, 22, 26, 31, 34},
    {2, 4, 6, 8, 10, 12, 16, 20, 22, 24, 28, 33, 36},
    {2, 4, 6, 8, 10, 14, 18, 22, 24, 26, 30, 35, 38},
    {2, 4, 6, 8, 10, 14, 18, 22, 24, 26, 30, 35, 38},
};
constexpr uint32_t kHeaderBytes = 50, kSpotBytes = 6;
constexpr uint16_t kSeeNextWord = 0xEEFE;

const Layout* LayoutOf(ByteView record) {
  const uint8_t version = record.GetOr<uint8_t>(0, 0xFF);
  if (version >= std::size(kLayouts) || record.size() < kLayouts[version].spots) return nullptr;
  return &kLayouts[version];
}

}  // namespace

uint32_t GetTag0097PacketSize(ByteView record) {
  const Layout* layout = LayoutOf(record);
  const uint32_t spots = layout ? record.Get<uint16_t>(layout->count) : 0;
  return spots == 0 ? 0 : spots * kSpotBytes + kHeaderBytes;
}

std::vector<uint8_t> BuildTag0097Packet(ByteView record, uint32_t focusDistance) {
  const uint32_t size = GetTag0097PacketSize(record);
  if (size == 0) return {};
  const Layout& at = *LayoutOf(record);
  const uint8_t version = record.Get<uint8_t>(0);
  const auto byte = [record](size_t offset) { return record.Get<uint8_t>(offset); };
  const auto word = [record](size_t offset) { return record.Get<uint16_t>(offset); };

  ByteWriter packet(ByteOrder::Big);
  packet.Put(version).Put(byte(1));
  packet.Put(FocusDistance(version == 0 ? byte(at.distance) : word(at.distance))).Put(focusDistance);
  constexpr double kSixteenthOfAnOctave = 1.044273782427414;
  // Sixteen codes double the value, which is written as a fraction over 100: code 8 gives 100/100,
  // code 24 about 200/100.
  packet.Put(static_cast<uint32_t>(std::pow(kSixteenthOfAnOctave, byte(at.aperture) - 8) * 100)).Put(uint32_t{100});
  const uint16_t word20 = word(at.word20);
  // From version 2 on, the marker means that the value is in the following word, for which those
  // layouts leave room.
  packet.Put(word(at.word18)).Put(version >= 2 && word20 == kSeeNextWord ? word(at.word20 + 2u) : word20);
  for (const size_t pair : {at.pair22, at.pair26}) packet.Put(word(pair)).Put(word(pair + 2));
  packet.PutBytes(record.Part(at.bytes30, 4).span()).Put(word(at.word34)).Put(word(at.word36));
  const uint8_t exposure = byte(at.exposure);
  // Adds a fifth in whole numbers: 10 becomes 12, 9 becomes 10.
  packet.Put(static_cast<uint16_t>(exposure + exposure / 5));
  packet.Put(static_cast<uint16_t>(byte(at.date) + 1900));
  for (const size_t part : {2, 3, 4}) packet.Put(uint16_t{byte(at.date + part)});
  packet.Put(word(at.count));
  // A record that ends early leaves its last spots zero.
  const ByteView spots = record.Part(at.spots, size - kHeaderBytes);
  for (size_t offset = 0; offset + 2 <= spots.size(); offset += 2) packet.Put(spots.Get<uint16_t>(offset));
  packet.PutZeros(size - packet.size());
  return packet.Take();
}

}  // namespace zel

/*
 * Finds the two scrambled colour grids of a registered Lookset, descrambles copies of them and has
 * them unpacked. Version, slot and grid kind give place and size; size, style and model give the
 * conversion. The result is both grids or nothing.
 */
#include "container/maker_note/preset_records.h"

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "property/looksets.h"

namespace zel {
namespace {

constexpr uint32_t kFirstVersion = 0x10000000, kLargeVersion = 0x2000000D;

struct Payload {
  uint32_t points = 0;  // 0: the version is not known
  uint64_t offset = 0;
  uint64_t bytes = 0;
};

Payload PayloadOf(uint32_t version, uint32_t slot, uint32_t kind) {
  // The slots follow one another here, each with both grids: grid 1 of slot 0x42 is at 884 + 6672
  // = 7556. Slots below 0x41 would wrap around, so Decode rejects them first.
  if (version == kFirstVersion) return {9, (kind == 1 ? 884u : 3800u) + 6672u * (slot - 0x41), 4 * 9 * 9 * 9};
  if (version < 0x20000000 || version == 0x20000002) return {};
  // The slot plays no part from here on. The size is 1024 numbers for 1000 points because the
  // 10-point grid is stored with gaps, see PackedIndex.
  if (version < kLargeVersion) return {10, kind == 1 ? 304u : 4400u, 4 * 1024};
  return {17, kind == 1 ? 304u : 19956u, 4 * 17 * 17 * 17};
}

GridConversion ConversionOf(uint32_t points, uint32_t kind, uint32_t style, uint32_t modelID) {
  if (points == 9) return kP288;
  // The second coefficients come into question for grid 1 alone, and for these two styles.
  const bool neutral = kind == 1 && (style == kLooksetStandard || style == kLooksetNeutral);
  if (points == 17) return neutral ? kQ1023 : kP1023;
  const uint32_t g = GetModelIndex(modelID);
  const bool recent = ZelIsHighBitSystemCameraModel(modelID) ? g == 73 || (g >= 75 && g <= 87) || g >= 90
                                                             : !ZelIsSystemCameraModel(modelID);
  return neutral && (g >= 99 || recent) ? kQ320 : kP320;
}

std::optional<PresetGrids> Decode(ByteView block, bool largeOnly, uint32_t slot, uint32_t style, uint32_t modelID,
                                  const PresetScrambling& scrambling) {
  // Empty tables must be turned away here, as descrambling takes remainders by their sizes.
  if (scrambling.tableA.empty() || scrambling.tableB.empty() || slot < 0x41 || slot > 0x43) return std::nullopt;
  const uint32_t version = block.GetOr<uint32_t>(4, 0);
  if (largeOnly && version < kLargeVersion) return std::nullopt;

  PresetGrids grids;
  for (const uint32_t kind : {1u, 2u}) {
    const Payload payload = PayloadOf(version, slot, kind);
    if (payload.points == 0 || !block.Holds(payload.offset, payload.bytes)) return std::nullopt;
    const auto stored = block.Part(payload.offset, payload.bytes).span();
    // Descrambling works in place, so it gets a copy and the block stays as recorded.
    std::vector<uint8_t> bytes(stored.begin(), stored.end());
    DescrambleMakerNoteBlock(bytes, scrambling.seeds[version != kFirstVersion][kind - 1], scrambling);
    (kind == 1 ? grids.sRGB : grids.other) =
        UnpackPresetGrid(bytes, kind, payload.points, ConversionOf(payload.points, kind, style, modelID));
  }
  return grids;
}

}  // namespace

// Both tables are run through in circles, each at its own length. As the bytes are combined by
// exclusive or, a second call with the same seed restores them.
void DescrambleMakerNoteBlock(std::span<uint8_t> bytes, uint32_t seed, const PresetScrambling& scrambling) {
  const auto [a, b, constant, seeds] = scrambling;
  size_t i = seed % a.size(), j = seed % b.size();
  for (uint8_t& byte : bytes) {
    byte ^= a[i] ^ b[j] ^ constant;
    if (++i == a.size()) i = 0;
    if (++j == b.size()) j = 0;
  }
}

std::optional<PresetGrids> DecodeMakerNotePresets(ByteView block, uint32_t slot, uint32_t style, uint32_t modelID,
                                                  const PresetScrambling& scrambling) {
  // The first word is the length of the block; what lies behind it is cut off before the grids are
  // looked for.
  return Decode(block.Part(0, block.GetOr<uint32_t>(0, 0)), false, slot, style, modelID, scrambling);
}
std::optional<PresetGrids> DecodeLargeMakerNotePresets(ByteView block, uint32_t slot, uint32_t style, uint32_t modelID,
                                                       const PresetScrambling& scrambling) {
  // Here the block is used at its full given length, without regard to its first word.
  return Decode(block, true, slot, style, modelID, scrambling);
}

}  // namespace zel

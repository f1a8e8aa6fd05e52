/*
 * Finds the first record of a lens data block that fits a lens and cuts it into views of its
 * parts. The header is checked against the size of the whole block before a record is touched, so
 * the offsets computed from it later lie inside. The query is then turned into a key of the form
 * that records start with, and the records are compared with it in their order. The byte order is
 * set once on entry, and everything below reads through that view.
 */
#include "lens/data/lens_data_block.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "lens/lens_description.h"

namespace zel {
namespace {

enum RecordPart { kHead, kVignetting, kOpenAperture, kDistortion, kAberration, kBlot, kPartCount };
// The grids read at fixed offsets and rely on these sizes. The vignetting grid, for one, takes 28
// bytes of thresholds and radii, four focal zones of 8 + 192 bytes and a 4-byte end mark, 832 in
// all.
constexpr uint32_t kSmallestParts[kPartCount] = {48, 832, 16, 224, 1600, 48};

struct BlockHeader {
  static constexpr uint32_t kBytes = 48, kPartSizes = 16;
  using RecordCount = Field<uint16_t, 2>;
  using HeaderSize = Field<uint16_t, 4>;

  uint32_t recordCount = 0, recordSize = 0;
  std::array<uint32_t, kPartCount> partSizes{};
};

using FarLimitCode = Field<uint16_t, 46>;  // of a record: the far limit as an inverse distance, 0 for infinity

// The start of a record.
struct ZelLensDataKey {
  // Words and marks are numbered by their place in the record, first eight words of two bytes,
  // then sixteen marks of one, so the order of the names is the format.
  enum Word { kLensId, kUnused, kFocalLength, kShortest, kNearLimit, kExtendedId, kZero, kLast, kWordCount };
  enum Mark { kWideLens, kDistortionMode, kCoarseUnit, kCoarseUnitAgain, kConverter, kMarkCount = 16 };

  std::array<uint16_t, kWordCount> words{};
  std::array<uint8_t, kMarkCount> marks{};
  friend bool operator==(const ZelLensDataKey&, const ZelLensDataKey&) = default;
};
using Key = ZelLensDataKey;

// Sizes have to add up exactly. With the smallest parts a record has 2768 bytes, so a block with
// one such record must have 2816. A part size that the block is too short to hold counts as 0 and
// fails the minimum.
std::optional<BlockHeader> ParseLensDataHeader(ByteView block) {
  if (BlockHeader::HeaderSize::Read(block) != BlockHeader::kBytes) return std::nullopt;
  BlockHeader header{.recordCount = BlockHeader::RecordCount::Read(block)};
  for (size_t part = 0; part < kPartCount; ++part) {
    header.partSizes[part] = block.GetOr<uint16_t>(BlockHeader::kPartSizes + 2 * part, 0);
    if (header.partSizes[part] < kSmallestParts[part]) return std::nullopt;
    header.recordSize += header.partSizes[part];
  }
  const bool fits = header.partSizes[kHead] == kSmallestParts[kHead] && header.recordSize <= UINT16_MAX &&
                    block.size() == BlockHeader::kBytes + uint64_t{header.recordCount} * header.recordSize;
  return fits ? std::optional(header) : std::nullopt;
}

// What is not set here stays 0, and a stored key must have 0 there as well unless Compared clears
// it. A 24-70 mm zoom gives kShortest 24 and kFocalLength 70; a fixed 50 mm lens gives 0 and 50.
Key BuildLensDataKey(const ZelLensDataQuery& query) {
  constexpr uint32_t kCoarseLens = 124;
  Key key;
  key.words[Key::kLensId] = static_cast<uint16_t>(query.lensId);
  if (query.HasExtendedId()) {
    key.words[Key::kExtendedId] = static_cast<uint16_t>(query.lensId >> 16);
  } else {
    const auto shortest = ToInt<uint16_t>(query.shortestFocalLength);
    key.words[Key::kShortest] = shortest;
    key.words[Key::kFocalLength] = ToInt<uint16_t>(shortest != 0 ? query.longestFocalLength : query.focalLength);
  }
  key.marks[Key::kWideLens] = IsLens13Or490(query.lensId);
  key.marks[Key::kDistortionMode] = static_cast<uint8_t>(query.distortionMode);
  key.marks[Key::kCoarseUnit] = key.marks[Key::kCoarseUnitAgain] = query.lensId == kCoarseLens;
  key.marks[Key::kConverter] = query.hasConverter;
  return key;
}

Key StoredKey(ByteView record) {
  Key key;
  for (size_t i = 0; i < key.words.size(); ++i) key.words[i] = record.Get<uint16_t>(2 * i);
  std::copy_n(record.data() + sizeof key.words, key.marks.size(), key.marks.begin());
  return key;
}

// Without the words that do not identify the lens.
Key Compared(Key key) {
  const uint16_t lens = key.words[Key::kLensId];
  key.words[Key::kUnused] = key.words[Key::kNearLimit] = 0;
  if (lens == 94 || lens == 95) key.words[Key::kLast] = 0;
  // BuildLensDataKey leaves both focal lengths at 0 for such a lens, so the stored ones must not
  // count. Only this copy loses them; LoadLensDataRecord reads the key again.
  if (lens == ZelLensDataQuery::kExtendedId) key.words[Key::kFocalLength] = key.words[Key::kShortest] = 0;
  return key;
}

ZelLensDataRecordContext LoadLensDataRecord(const BlockHeader& header, ByteView record) {
  std::array<ByteView, kPartCount> parts;
  for (size_t part = 0, start = 0; part < kPartCount; start += header.partSizes[part++])
    parts[part] = record.Part(start, header.partSizes[part]);
  const Key key = StoredKey(record);
  const bool coarse = key.marks[Key::kCoarseUnit] == 1;
  // Code 100 gives 10000 tenths, or 1000 in the coarse unit. Code 0 is taken out before the
  // division and becomes 655350.
  const uint32_t farCode = FarLimitCode::Read(record);
  return {.lensId = key.words[Key::kLensId],
          .focalLength = key.words[Key::kFocalLength],
          .nearLimit = key.words[Key::kNearLimit],
          .farLimit = farCode == 0 ? ZelLensDataRecordContext::kInfinity * 10 : (coarse ? 100000 : 1000000) / farCode,
          .coarseUnit = coarse,
          .vignetting = parts[kVignetting],
          .openAperture = parts[kOpenAperture],
          .distortion = parts[kDistortion],
          .aberration = parts[kAberration],
          .blot = parts[kBlot]};
}

}  // namespace

std::optional<ZelLensDataRecordContext> FindLensDataRecord(ByteView block, const ZelLensDataQuery& query) {
  block = block.WithOrder(ByteOrder::Big);
  const auto header = ParseLensDataHeader(block);
  if (!header || query.lensId == 0) return std::nullopt;
  const Key wanted = BuildLensDataKey(query);
  for (uint64_t i = 0; i < header->recordCount; ++i) {
    const ByteView record = block.Part(BlockHeader::kBytes + i * header->recordSize, header->recordSize);
    if (Compared(StoredKey(record)) == wanted) return LoadLensDataRecord(*header, record);
  }
  return std::nullopt;
}

}  // namespace zel

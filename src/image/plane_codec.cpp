#include "image/plane_codec.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <cstring>

#include "base/bytes.h"
#include "base/plane.h"
#include "image/rows.h"

using zel::Field;
using zel::Plane;

namespace {

constexpr uint32_t kHeaderSize = 68;
constexpr int32_t kBands = 4;

using VersionField = Field<uint32_t, 0>;
using HeaderSizeField = Field<uint32_t, 4>;
using ColorModelField = Field<uint32_t, 8>;
using ImageKindField = Field<uint32_t, 12>;
using WidthField = Field<uint32_t, 16>;
using HeightField = Field<uint32_t, 20>;
using RowBytesField = Field<uint32_t, 24>;
using BitsField = Field<uint32_t, 28>;
using BandsField = Field<uint32_t, 32>;
constexpr size_t kBandOffsets = 36;

// The code of a category: how many bits the difference has. As many value bits follow it.
struct Code {
  uint32_t bits, length;
};
constexpr std::array<Code, 16> kCodes{{{0b11100, 5},
                                       {0b111110, 6},
                                       {0b11110, 5},
                                       {0b1100, 4},
                                       {0b010, 3},
                                       {0b100, 3},
                                       {0b00, 2},
                                       {0b101, 3},
                                       {0b011, 3},
                                       {0b1101, 4},
                                       {0b11101, 5},
                                       {0b11111110, 8},
                                       {0b1111110, 7},
                                       {0b111111110, 9},
                                       {0b1111111110, 10},
                                       {0b1111111111, 10}}};

// What each kind of sample predicts from: the sample kReach before it in its row, else the same one in the row above,
// else kStart.
template <class Sample>
struct Prediction;
template <>
struct Prediction<uint16_t> {
  static constexpr int32_t kReach = 2, kStart = 8192, kMostBits = 25;  // even and odd samples are two colours
};
template <>
struct Prediction<uint8_t> {
  static constexpr int32_t kReach = 1, kStart = 128, kMostBits = 11;
};

struct Band {
  int32_t begin, end;
};
Band BandAt(int32_t i, int32_t bands, int32_t height) {
  const int32_t rows = height / bands / 2 * 2;
  return {i * rows, i + 1 < bands ? (i + 1) * rows : height};
}

// ---- packing ----

class BitWriter {
 public:
  explicit BitWriter(uint8_t* to) : start_(to), to_(to) {}
  void Put(uint32_t bits, uint32_t length) {
    window_ = window_ << length | bits;
    held_ += length;
    if (held_ >= 32) {
      held_ -= 32;
      zel::StoreAs<uint32_t>(to_, static_cast<uint32_t>(window_ >> held_), zel::ByteOrder::Big);
      to_ += 4;
    }
  }
  uint64_t Finish() {  // the last byte is filled up with ones
    while (held_ >= 8) held_ -= 8, *to_++ = static_cast<uint8_t>(window_ >> held_);
    if (held_ > 0) *to_++ = static_cast<uint8_t>(window_ << (8 - held_) | 0xFF >> held_);
    held_ = 0;
    return to_ - start_;
  }

 private:
  uint8_t *start_, *to_;
  uint64_t window_ = 0;
  uint32_t held_ = 0;
};

// False for the one difference that has no code.
inline bool PutDifference(BitWriter& writer, int32_t difference) {
  const uint32_t category = std::bit_width(static_cast<uint32_t>(std::abs(difference)));
  if (category > 15) return false;
  const uint32_t value = static_cast<uint32_t>(difference - (difference < 0)) & ((1u << category) - 1);
  writer.Put(kCodes[category].bits << category | value, kCodes[category].length + category);
  return true;
}

template <class Sample>
uint64_t PackBand(Plane<const Sample> rows, uint8_t* to) {
  using P = Prediction<Sample>;
  auto difference = [](int32_t sample, int32_t prediction) {
    return sizeof(Sample) == 2 ? static_cast<int16_t>(sample - prediction) : sample - prediction;
  };
  BitWriter writer(to);
  const int32_t edge = std::min(P::kReach, rows.width());
  bool good = true;
  for (int32_t y = 0; y < rows.height(); ++y) {
    const Sample* row = rows[y];
    for (int32_t x = 0; x < edge; ++x)
      good &= PutDifference(writer, difference(row[x], y == 0 ? P::kStart : rows[y - 1][x]));
    for (int32_t x = edge; x < rows.width(); ++x) good &= PutDifference(writer, difference(row[x], row[x - P::kReach]));
    if (!good) throw CZelException(kZelError_Stopped);
  }
  return writer.Finish();
}

template <class Sample>
ZelPackedPlane Pack(Plane<const Sample> plane) {
  std::array<ZelPackedPlane, kBands> bands;
  zel::Check(zel::ParallelRows(
      kBands,
      [&](int32_t begin, int32_t end) {
        for (int32_t i = begin; i < end; ++i) {
          const Band band = BandAt(i, kBands, plane.height());
          // Room for the longest codes; what stays unused costs no memory.
          const uint64_t samples = uint64_t{static_cast<uint32_t>(band.end - band.begin)} * plane.width();
          bands[i].bytes = zel::MakePlaneBuffer<uint8_t>(samples * Prediction<Sample>::kMostBits / 8 + 16);
          bands[i].size = PackBand(plane.Rows(band.begin, band.end), bands[i].bytes.get());
        }
      },
      zel::RowsFor(uint64_t{static_cast<uint32_t>(plane.height())} * plane.width())));
  ZelPackedPlane block;
  block.size = kHeaderSize;
  for (const auto& band : bands) block.size += band.size;
  block.bytes = zel::MakePlaneBuffer<uint8_t>(block.size);
  std::memset(block.bytes.get(), 0, kHeaderSize);
  uint64_t offset = kHeaderSize;
  for (int32_t i = 0; i < kBands; ++i) {
    zel::StoreAs<uint32_t>(block.bytes.get() + kBandOffsets + 4 * i, static_cast<uint32_t>(offset));
    std::memcpy(block.bytes.get() + offset, bands[i].bytes.get(), bands[i].size);
    offset += bands[i].size;
  }
  return block;
}

// ---- unpacking ----

// For the next 12 bits: the whole difference where code and value fit in, else the category and the code's length.
struct Lookup {
  int16_t difference;
  uint8_t length, category;  // category 0: the difference is complete
};
constexpr int kLookupBits = 12;

constexpr int32_t DifferenceOf(uint32_t value, uint32_t category) {
  if (category == 0) return 0;
  const auto v = static_cast<int32_t>(value);
  return value >> (category - 1) ? v : v - ((1 << category) - 1);
}

constexpr std::array<Lookup, 1 << kLookupBits> kLookup = [] {
  std::array<Lookup, 1 << kLookupBits> table{};
  for (uint32_t next = 0; next < table.size(); ++next) {
    for (uint32_t category = 0; category < kCodes.size(); ++category) {
      const Code& code = kCodes[category];
      if (next >> (kLookupBits - code.length) != code.bits) continue;
      const uint32_t length = code.length + category;
      if (length <= kLookupBits) {
        const uint32_t value = next >> (kLookupBits - length) & ((1u << category) - 1);
        table[next] = {static_cast<int16_t>(DifferenceOf(value, category)), static_cast<uint8_t>(length), 0};
      } else {
        table[next] = {0, static_cast<uint8_t>(code.length), static_cast<uint8_t>(category)};
      }
    }
  }
  return table;
}();

class BitReader {
 public:
  BitReader(const uint8_t* from, const uint8_t* end) : from_(from), end_(end) {}

  int32_t NextDifference() {
    if (held_ < 25) Refill();
    const Lookup entry = kLookup[window_ >> (64 - kLookupBits)];
    window_ <<= entry.length;
    held_ -= entry.length;
    if (entry.category == 0) return entry.difference;
    const auto value = static_cast<uint32_t>(window_ >> (64 - entry.category));
    window_ <<= entry.category;
    held_ -= entry.category;
    return DifferenceOf(value, entry.category);
  }
  // More was taken than there was; zeros stood in for it.
  bool Overrun() const { return held_ < 0; }

 private:
  void Refill() {
    if (end_ - from_ >= 8) {
      window_ |= zel::LoadAs<uint64_t>(from_, zel::ByteOrder::Big) >> held_;
      from_ += (63 - held_) >> 3;
      held_ |= 56;
    } else {
      for (; held_ <= 56 && from_ < end_; held_ += 8) window_ |= static_cast<uint64_t>(*from_++) << (56 - held_);
    }
  }

  const uint8_t *from_, *end_;
  uint64_t window_ = 0;  // the next bits, first one on top
  int32_t held_ = 0;
};

template <class Sample>
ZelError UnpackBand(const uint8_t* from, const uint8_t* end, Plane<Sample> rows) {
  using P = Prediction<Sample>;
  BitReader reader(from, end);
  const int32_t edge = std::min(P::kReach, rows.width());
  for (int32_t y = 0; y < rows.height(); ++y) {
    Sample* row = rows[y];
    for (int32_t x = 0; x < edge; ++x)
      row[x] = static_cast<Sample>((y == 0 ? P::kStart : rows[y - 1][x]) + reader.NextDifference());
    for (int32_t x = edge; x < rows.width(); ++x)
      row[x] = static_cast<Sample>(row[x - P::kReach] + reader.NextDifference());
    if (reader.Overrun()) return kZelError_Stopped;
  }
  return kZelError_None;
}

template <class Sample>
ZelError Unpack(zel::ByteView block, Plane<Sample> plane) {
  const auto bands = static_cast<int32_t>(BandsField::Read(block));
  // Where rows overlap, only the order in which they were packed gives every place its last value.
  const bool apart = plane.rowBytes() >= static_cast<ptrdiff_t>(plane.width() * sizeof(Sample));
  auto unpack = [&](int32_t begin, int32_t end) -> ZelError {
    for (int32_t i = begin; i < end; ++i) {
      const Band band = BandAt(i, bands, plane.height());
      const uint8_t* from = block.data() + block.Get<uint32_t>(kBandOffsets + 4 * i);
      const ZelError error = UnpackBand(from, block.data() + block.size(), plane.Rows(band.begin, band.end));
      if (error != kZelError_None) return error;
    }
    return kZelError_None;
  };
  return apart ? zel::ParallelRows(bands, unpack, zel::RowsFor(block.size())) : unpack(0, bands);
}

bool IsKnownLayout(uint32_t bits, uint32_t colorModel) {
  return bits == 8 || (bits == 16 && colorModel == kZelColorModel_Mosaic);
}

}  // namespace

ZelPackedPlane ZelPackImagePlanes(const uint8_t* plane, tagZelSize size, uint32_t rowBytes, uint32_t bits,
                                  uint32_t colorModel, uint32_t imageKind) {
  if (!IsKnownLayout(bits, colorModel)) throw CZelException(kZelError_NotSupported);
  const auto width = static_cast<int32_t>(size.width), height = static_cast<int32_t>(size.height);
  ZelPackedPlane block =
      bits == 8 ? Pack(Plane<const uint8_t>(plane, rowBytes, width, height))
                : Pack(Plane<const uint16_t>(reinterpret_cast<const uint16_t*>(plane), rowBytes, width, height));
  const std::span header(block.bytes.get(), kHeaderSize);
  VersionField::Write(header, 1);
  HeaderSizeField::Write(header, kHeaderSize);
  ColorModelField::Write(header, colorModel);
  ImageKindField::Write(header, imageKind);
  WidthField::Write(header, size.width);
  HeightField::Write(header, size.height);
  RowBytesField::Write(header, rowBytes);
  BitsField::Write(header, bits);
  BandsField::Write(header, kBands);
  return block;
}

ZelError ZelUnpackImagePlanes(const uint8_t* data, uint64_t blockSize, tagZelSize size, uint32_t rowBytes,
                              uint32_t bits, uint32_t colorModel, uint32_t imageKind, uint64_t planeSize,
                              uint8_t* plane) {
  const zel::ByteView block(data, blockSize);
  if (!block.Holds(0, kHeaderSize)) return kZelError_InvalidObject;
  if (VersionField::Read(block) != 1) return kZelError_NotSupported;
  if (WidthField::Read(block) != size.width || HeightField::Read(block) != size.height ||
      RowBytesField::Read(block) != rowBytes || BitsField::Read(block) != bits ||
      ColorModelField::Read(block) != colorModel || ImageKindField::Read(block) != imageKind)
    return kZelError_NullPointer;
  if (!IsKnownLayout(bits, colorModel)) return kZelError_NotSupported;
  const uint64_t lastRow =
      size.height == 0 ? 0 : uint64_t{size.height - 1} * rowBytes + uint64_t{size.width} * (bits / 8);
  if (std::max(lastRow, uint64_t{size.height} * rowBytes) > planeSize || size.width > INT32_MAX ||
      size.height > INT32_MAX)
    return kZelError_SizeMismatch;
  const uint32_t bands = BandsField::Read(block);
  if (bands < 1 || bands > kBands) return kZelError_InvalidObject;
  for (uint32_t i = 0; i < bands; ++i)
    if (block.Get<uint32_t>(kBandOffsets + 4 * i) > blockSize) return kZelError_InvalidObject;

  const auto width = static_cast<int32_t>(size.width), height = static_cast<int32_t>(size.height);
  return bits == 8 ? Unpack(block, Plane<uint8_t>(plane, rowBytes, width, height))
                   : Unpack(block, Plane<uint16_t>(reinterpret_cast<uint16_t*>(plane), rowBytes, width, height));
}

ZelUnpackedPlane ZelUnpackImagePlanesAlloc(const uint8_t* data, uint64_t blockSize) {
  const zel::ByteView block(data, blockSize);
  if (!block.Holds(0, kHeaderSize)) throw CZelException(kZelError_InvalidObject);
  ZelUnpackedPlane result{nullptr,
                          {WidthField::Read(block), HeightField::Read(block)},
                          RowBytesField::Read(block),
                          BitsField::Read(block),
                          ColorModelField::Read(block),
                          ImageKindField::Read(block)};
  const uint64_t planeSize = uint64_t{result.rowBytes} * result.size.height;
  // Every sample takes at least two bits, so a small block cannot ask for a large plane.
  const uint64_t samples = uint64_t{result.size.width} * result.size.height;
  if (result.rowBytes < uint64_t{result.size.width} * (result.bits / 8) || samples / 4 > blockSize)
    throw CZelException(kZelError_InvalidObject);
  result.plane.reset(static_cast<uint8_t*>(zel::AllocateClearedPlane(planeSize)));
  if (!result.plane) throw CZelException(kZelError_OutOfMemory);
  zel::Check(ZelUnpackImagePlanes(data, blockSize, result.size, result.rowBytes, result.bits, result.colorModel,
                                  result.imageKind, planeSize, result.plane.get()));
  return result;
}

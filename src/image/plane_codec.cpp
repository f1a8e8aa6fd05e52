#include "image/plane_codec.h"

#include <algorithm>
#include <array>
#include <bit>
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
constexpr std::array<Code, 17> kCodes{{{0b11100, 5},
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
                                       {0b1111111111, 10},
                                       {0, 0}}};  // so that every difference finds a place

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

// Collects bits, first one on top, and stores whole bytes of them without asking how many there are.
class BitWriter {
 public:
  explicit BitWriter(uint8_t* to) : start_(to), to_(to) {}
  void Put(uint64_t bits, uint32_t length) {
    window_ = window_ << length | bits;
    held_ += length;
  }
  // After at most 57 bits. Writes up to eight bytes from where it stands.
  void Store() {
    zel::StoreAs<uint64_t>(to_, window_ << 1 << (63 - held_), zel::ByteOrder::Big);
    to_ += held_ / 8;
    held_ %= 8;
  }
  // How many bits there are; at least a byte of zeros follows them.
  uint64_t Finish() {
    to_[1] = 0;
    return static_cast<uint64_t>(to_ - start_) * 8 + held_;
  }

 private:
  uint8_t *start_, *to_;
  uint64_t window_ = 0;
  uint32_t held_ = 0;
};

// -32768, the one difference without a code, takes an empty one and is told by IsCodable.
constexpr bool IsCodable(int32_t difference) { return difference != -32768; }

inline void PutDifference(BitWriter& writer, int32_t difference) {
  const int32_t sign = difference >> 31;
  const auto magnitude = static_cast<uint32_t>((difference ^ sign) - sign);
  const uint32_t category = 31 - std::countl_zero(magnitude * 2 + 1);
  const uint32_t value = static_cast<uint32_t>(difference + sign) & ((1u << category) - 1);
  writer.Put(kCodes[category].bits << category | value, kCodes[category].length + category);
}

// Packs rows of a band; `above` is the row before them, null at the band's start. Answers the number of bits.
template <class Sample>
uint64_t PackRows(Plane<const Sample> rows, const Sample* above, uint8_t* to) {
  using P = Prediction<Sample>;
  auto difference = [](int32_t sample, int32_t prediction) -> int32_t {
    return sizeof(Sample) == 2 ? static_cast<int16_t>(sample - prediction) : sample - prediction;
  };
  BitWriter writer(to);
  const int32_t width = rows.width(), edge = std::min(P::kReach, width);
  for (int32_t y = 0; y < rows.height(); ++y) {
    const Sample* row = rows[y];
    bool good = true;
    auto put = [&](int32_t d) {
      good &= IsCodable(d);
      PutDifference(writer, d);
    };
    for (int32_t x = 0; x < edge; ++x) {
      put(difference(row[x], above ? above[x] : P::kStart));
      writer.Store();
    }
    int32_t x = edge;
    for (; x + 1 < width; x += 2) {  // two codes and what was left fit into the window
      put(difference(row[x], row[x - P::kReach]));
      put(difference(row[x + 1], row[x + 1 - P::kReach]));
      writer.Store();
    }
    if (x < width) {
      put(difference(row[x], row[x - P::kReach]));
      writer.Store();
    }
    if (!good) throw CZelException(kZelError_Stopped);
    above = row;
  }
  return writer.Finish();
}

// Some rows of a band, packed on their own and then moved to their place in the block.
struct Piece {
  int32_t begin, end;
  zel::PlaneBuffer<uint8_t> bytes;
  uint64_t bits = 0, start = 0;  // start: in bits of the block

  uint8_t ByteAt(uint64_t bit) const {
    const uint32_t shift = bit % 8;
    return static_cast<uint8_t>(bytes[bit / 8] << shift | bytes[bit / 8 + 1] >> (8 - shift));
  }
  // Copies the bytes that belong to this piece alone.
  void CopyWholeBytes(uint8_t* block) const {
    uint64_t to = (start + 7) / 8;
    const uint64_t end = (start + bits) / 8, shift = (to * 8 - start) % 8;
    const uint8_t* from = bytes.get();
    for (; to + 8 <= end; to += 8, from += 8) {
      const auto word = zel::LoadAs<uint64_t>(from, zel::ByteOrder::Big);
      zel::StoreAs<uint64_t>(block + to, word << shift | from[8] >> (8 - shift), zel::ByteOrder::Big);
    }
    for (; to < end; ++to) block[to] = ByteAt(to * 8 - start);
  }
  // Adds its bits to the bytes that it shares with its neighbours.
  void AddEnds(uint8_t* block) const {
    if (bits == 0) return;
    const uint64_t first = start / 8, last = (start + bits) / 8;
    if (start % 8 != 0) block[first] |= bytes[0] >> (start % 8);
    if ((start + bits) % 8 != 0 && (last > first || start % 8 == 0)) block[last] |= ByteAt(last * 8 - start);
  }
};

template <class Sample>
ZelPackedPlane Pack(Plane<const Sample> plane) {
  constexpr int32_t kPieces = 4;  // of each band, so that more than four workers have something to do
  std::array<Piece, kBands * kPieces> pieces;
  const auto options = zel::RowsFor(uint64_t(plane.height()) * plane.width());
  zel::Check(zel::ParallelRows(
      static_cast<int32_t>(pieces.size()),
      [&](int32_t begin, int32_t end) {
        for (int32_t i = begin; i < end; ++i) {
          const Band band = BandAt(i / kPieces, kBands, plane.height());
          const int64_t rows = band.end - band.begin, part = i % kPieces;
          Piece& piece = pieces[i];
          piece.begin = band.begin + static_cast<int32_t>(rows * part / kPieces);
          piece.end = band.begin + static_cast<int32_t>(rows * (part + 1) / kPieces);
          // Room for the longest codes; what stays unused costs no memory.
          const uint64_t samples = uint64_t(piece.end - piece.begin) * plane.width();
          piece.bytes = zel::MakePlaneBuffer<uint8_t>(samples * Prediction<Sample>::kMostBits / 8 + 32);
          const Sample* above = piece.begin == band.begin ? nullptr : plane[piece.begin - 1];
          piece.bits = PackRows(plane.Rows(piece.begin, piece.end), above, piece.bytes.get());
        }
      },
      options));

  std::array<uint32_t, kBands> offsets;
  uint64_t place = kHeaderSize * 8;
  for (size_t i = 0; i < pieces.size(); ++i) {
    if (i % kPieces == 0) place = (place + 7) / 8 * 8, offsets[i / kPieces] = static_cast<uint32_t>(place / 8);
    pieces[i].start = place;
    place += pieces[i].bits;
  }
  ZelPackedPlane block;
  block.size = (place + 7) / 8;
  block.bytes = zel::MakePlaneBuffer<uint8_t>(block.size + 1);
  uint8_t* bytes = block.bytes.get();
  std::memset(bytes, 0, kHeaderSize);
  for (int32_t i = 0; i < kBands; ++i) zel::StoreAs<uint32_t>(bytes + kBandOffsets + 4 * i, offsets[i]);

  for (const Piece& piece : pieces) bytes[piece.start / 8] = bytes[(piece.start + piece.bits) / 8] = 0;
  zel::Check(zel::ParallelRows(
      static_cast<int32_t>(pieces.size()),
      [&](int32_t begin, int32_t end) {
        for (int32_t i = begin; i < end; ++i) pieces[i].CopyWholeBytes(bytes);
      },
      options));
  for (size_t i = 0; i < pieces.size(); ++i) {
    pieces[i].AddEnds(bytes);
    const uint64_t end = pieces[i].start + pieces[i].bits;
    if (i % kPieces == kPieces - 1 && end % 8 != 0) bytes[end / 8] |= 0xFF >> (end % 8);  // bands end in ones
  }
  return block;
}

// ---- unpacking ----

struct Lookup {
  uint8_t length, category;
};
constexpr int kLookupBits = 10;  // the longest code

constexpr std::array<Lookup, 1 << kLookupBits> kLookup = [] {
  std::array<Lookup, 1 << kLookupBits> table{};
  for (uint32_t next = 0; next < table.size(); ++next) {
    for (uint32_t category = 0; category < 16; ++category) {
      const Code& code = kCodes[category];
      if (next >> (kLookupBits - code.length) == code.bits)
        table[next] = {static_cast<uint8_t>(code.length), static_cast<uint8_t>(category)};
    }
  }
  return table;
}();

class BitReader {
 public:
  BitReader(const uint8_t* from, const uint8_t* end) : from_(from), end_(end) {}

  // Room for two differences; kFar: at least eight bytes are left.
  template <bool kFar>
  void Refill() {
    if (kFar || end_ - from_ >= 8) {
      window_ |= zel::LoadAs<uint64_t>(from_, zel::ByteOrder::Big) >> held_;
      from_ += (63 - held_) >> 3;
      held_ |= 56;
    } else {
      for (; held_ <= 56 && from_ < end_; held_ += 8) window_ |= static_cast<uint64_t>(*from_++) << (56 - held_);
    }
  }
  // Without a branch: which difference comes next is anybody's guess.
  int32_t NextDifference() {
    const Lookup code = kLookup[window_ >> (64 - kLookupBits)];
    const uint64_t value = window_ << code.length;
    const int32_t below = static_cast<int32_t>(~static_cast<int64_t>(value) >> 63);  // all ones when the top bit is 0
    window_ = value << code.category;
    held_ -= code.length + code.category;
    return static_cast<int32_t>(value >> 1 >> (63 - code.category)) + (below & (1 - (1 << code.category)));
  }
  bool Holds(uint64_t bytes) const { return static_cast<uint64_t>(end_ - from_) >= bytes; }
  // Whether more bits were taken than there were; the missing ones read as zeros.
  bool Overrun() const { return held_ < 0; }

 private:
  const uint8_t *from_, *end_;
  uint64_t window_ = 0;  // the next bits, first one on top
  int32_t held_ = 0;
};

template <bool kFar, class Sample>
void UnpackRow(BitReader& from, const Sample* above, Sample* row, int32_t width) {
  using P = Prediction<Sample>;
  const int32_t edge = std::min(P::kReach, width);
  BitReader reader = from;  // in registers
  reader.Refill<kFar>();
  for (int32_t x = 0; x < edge; ++x)
    row[x] = static_cast<Sample>((above ? above[x] : P::kStart) + reader.NextDifference());
  int32_t x = edge;
  for (; x + 1 < width; x += 2) {
    reader.Refill<kFar>();
    row[x] = static_cast<Sample>(row[x - P::kReach] + reader.NextDifference());
    row[x + 1] = static_cast<Sample>(row[x + 1 - P::kReach] + reader.NextDifference());
  }
  reader.Refill<kFar>();
  if (x < width) row[x] = static_cast<Sample>(row[x - P::kReach] + reader.NextDifference());
  from = reader;
}

template <class Sample>
ZelError UnpackBand(const uint8_t* from, const uint8_t* end, Plane<Sample> rows) {
  BitReader reader(from, end);
  const uint64_t longestRow = uint64_t(rows.width()) * Prediction<Sample>::kMostBits / 8 + 32;
  for (int32_t y = 0; y < rows.height(); ++y) {
    const Sample* above = y == 0 ? nullptr : rows[y - 1];
    if (reader.Holds(longestRow)) {
      UnpackRow<true>(reader, above, rows[y], rows.width());
    } else {
      UnpackRow<false>(reader, above, rows[y], rows.width());
      if (reader.Overrun()) return kZelError_Stopped;
    }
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

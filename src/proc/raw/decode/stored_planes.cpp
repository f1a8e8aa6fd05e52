/*
 * Loads two planes of 16-bit samples from a block at the end of a stream and joins them with a
 * mosaic. The block is found from its length, read whole and then walked from plane to plane, each
 * with its own size in front. A block that is absent or does not hold what it announces gives no
 * result, while a packed plane that fails to unpack throws. Joining copies all samples, so the new
 * image needs neither source afterwards.
 */
#include "proc/raw/decode/stored_planes.h"

#include <cstring>
#include <vector>

#include "base/parallel.h"
#include "image/plane_codec.h"

namespace zel {
namespace {

constexpr uint32_t kPacked = 1;

// The length of the block stands behind it, at the very end of the file.
std::vector<uint8_t> ReadBlock(CZelStream& stream) {
  const OpenScope open(stream);
  uint64_t length = 0;
  uint8_t number[4];
  if (stream.GetLength(&length) != kZelError_None || length < 4 ||
      stream.Seek(static_cast<int64_t>(length - 4), CZelStream::Origin::Begin) != kZelError_None ||
      ReadExactly(stream, 4, number) != kZelError_None)
    return {};
  const uint32_t size = LoadAs<uint32_t>(number);
  // The block must fit in front of its length: in a file of 1000 bytes, a size of 300 puts its
  // start at 696.
  if (size == 0 || size > length - 4 ||
      stream.Seek(static_cast<int64_t>(length - 4 - size), CZelStream::Origin::Begin) != kZelError_None)
    return {};
  std::vector<uint8_t> block(size);
  if (ReadExactly(stream, size, block.data()) != kZelError_None) return {};
  return block;
}

}  // namespace

std::optional<StoredPlanes> ReadStoredPlanes(CZelStream& stream) {
  const std::vector<uint8_t> bytes = ReadBlock(stream);
  const ByteView block(bytes);
  StoredPlanes stored;
  stored.size = {block.GetOr<uint32_t>(8, 0), block.GetOr<uint32_t>(12, 0)};
  const bool packed = block.GetOr<uint32_t>(16, 0) == kPacked;
  const uint64_t needed = SaturatingProduct(stored.size.width, SaturatingProduct(stored.size.height, 2));
  // An empty block ends here too, since its width and height fall back to 0.
  if (needed == 0) return std::nullopt;
  stored.rowBytes = stored.size.width * 2;
  uint64_t at = 20;
  for (auto& plane : stored.planes) {
    const uint32_t size = block.GetOr<uint32_t>(at, 0);
    // A plane that is not packed may be longer than needed; the surplus is skipped, because the
    // next plane is looked for behind the stated size.
    if (size == 0 || !block.Holds(at + 4, size) || (!packed && size < needed)) return std::nullopt;
    const uint8_t* data = block.data() + at + 4;
    if (packed) {
      ZelUnpackedPlane unpacked{};
      const ZelError error = Guarded([&]() -> ZelError {
        unpacked = ZelUnpackImagePlanesAlloc(data, size);
        return kZelError_None;
      });
      if (error != kZelError_None || unpacked.bits != 16 || unpacked.size.width != stored.size.width ||
          unpacked.size.height != stored.size.height || unpacked.rowBytes < stored.size.width * 2)
        throw CZelException(static_cast<ZelError>(2));
      // Both planes share one rowBytes, which the first one sets, so the second must agree with
      // it.
      if (&plane != stored.planes && unpacked.rowBytes != stored.rowBytes)
        throw CZelException(static_cast<ZelError>(2));
      stored.rowBytes = unpacked.rowBytes;
      plane = std::move(unpacked.plane);
    } else {
      plane = MakePlaneBuffer<uint8_t>(needed);
      std::memcpy(plane.get(), data, needed);
    }
    at += 4 + uint64_t{size};
  }
  return stored;
}

CZelImage::Ref JoinStoredPlanes(const CZelImage& mosaic, const StoredPlanes& stored, tagZelPoint corner) {
  auto joined = CZelImage::CreateUncleared({mosaic.width, mosaic.height}, 4, kZelPixelOrder_Planar, true, 16);
  joined->validRect = mosaic.validRect;
  const auto width = static_cast<int32_t>(stored.size.width), height = static_cast<int32_t>(stored.size.height);
  // Cells stay whole: the second sample of a pair follows the first one, wherever that was mirrored to.
  const int32_t x0 = corner.x | 1, y0 = corner.y & 1 ? corner.y + 1 : corner.y;
  const Plane<const uint16_t> samples = mosaic.Samples<const uint16_t>(0);
  Check(ParallelRows(samples.height(), [&](int32_t first, int32_t last) {
    for (int32_t y = first; y < last; ++y) {
      for (uint32_t p = 0; p < 2; ++p) {
        const Plane<const uint16_t> from(reinterpret_cast<const uint16_t*>(stored.planes[p].get()), stored.rowBytes,
                                         width, height);
        const uint16_t* row = from.MirroredRow(y + y0);
        uint16_t* to = joined->Samples<uint16_t>(p)[y];
        for (int32_t x = 0; x < samples.width(); x += 2) {
          // The first column taken is odd and the first row even: a corner at (4, 3) gives x0 = 5
          // and y0 = 4, so columns 0 and 1 of the result come from columns 5 and 6.
          const int32_t column = MirrorIndex(x + x0, width);
          to[x] = row[column];
          // A mosaic of odd width ends with half a pair, and a pair that starts in the last stored
          // column repeats that column.
          if (x + 1 < samples.width()) to[x + 1] = row[ClampIndex(column + 1, width)];
        }
      }
      // The mosaic goes into the third plane unchanged, with no shift by the corner.
      std::memcpy(joined->Samples<uint16_t>(2)[y], samples[y], static_cast<size_t>(samples.width()) * 2);
    }
  }));
  return joined;
}

}  // namespace zel

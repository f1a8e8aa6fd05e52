/*
 * Builds, compares, turns and stores single retouching edits. A record holds the geometry in which
 * it was painted and one or more positions; a position carries either a run-coded brush mask or,
 * for single-value strokes, a strength. The mask is a square whose side follows from brushSize, so
 * the two must change together. Writing and reading agree on heads of 60 bytes with fixed offsets,
 * and reading limits coordinates and refuses records that cannot exist.
 */
#include "property/retouching/stamp_record.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/fpoint.h"
#include "base/geometry.h"
#include "base/mask_runs.h"
#include "property/stream_reader.h"

namespace zel {
namespace {

// Stands in the place of the mask length and says that a strength follows instead of mask bytes.
constexpr uint32_t kSingleValueMark = 0xFFFFFFFF;
constexpr double kFarthest = 1 << 24;  // no picture reaches so far
// Gives a side of 2 * 8191 + 1 = 16383 cells, so even the cell count of the full square fits into
// 32 bits.
constexpr uint32_t kLargestMaskRadius = 8191;

// A value that is not a number differs from itself and becomes 0; std::clamp would let it through.
// Infinite values end at the limits.
double Coordinate(double value) { return value == value ? std::clamp(value, -kFarthest, kFarthest) : 0.0; }
int32_t Coordinate(int32_t value) { return std::clamp(value, -(1 << 24), 1 << 24); }

// The size is that of the picture after the turn. A picture of 4 by 3 becomes 3 by 4: clockwise,
// the corner (0, 0) goes to (2, 0), and the other way round to (0, 3).
tagZelFPoint Turned(const tagZelFPoint& p, ZelQuarterTurn direction, const tagZelSize& size) {
  return direction == ZelQuarterTurn::Clockwise ? tagZelFPoint{size.width - 1.0 - p.y, p.x}
                                                : tagZelFPoint{p.y, size.height - 1.0 - p.x};
}

// Drops a mask that is larger than any speck of dust: the spot is then found anew.
void TurnMask(CCopyStampPositionInfo& position, ZelQuarterTurn direction) {
  constexpr uint32_t kLargestTurnedRadius = 512;
  std::vector<uint8_t> cells;
  tagZelSize size{};
  if (position.brushSize > kLargestTurnedRadius || position.DecodeBrushMask(cells, &size) != kZelError_None)
    return position.mask.clear();
  // The cells move as points do in Turned, with the square mask as the picture. In a mask of side
  // 3 the first cell goes to index 2 on a clockwise turn, the end of the first row, and otherwise
  // to index 6, the start of the last row.
  const size_t side = size.width, last = side - 1;
  std::vector<uint8_t> turned(cells.size());
  for (size_t y = 0; y < side; ++y)
    for (size_t x = 0; x < side; ++x)
      turned[direction == ZelQuarterTurn::Clockwise ? x * side + (last - y) : (last - x) * side + y] =
          cells[y * side + x];
  Check(position.EncodeBrushMask(turned, size));
}

// Lists the pairs of kind and shape that ReadStampRecord accepts. A new kind or shape must be
// entered here, or histories holding it can be written but not read.
bool IsPossible(uint32_t kind, uint32_t brushShape) {
  switch (kind) {
    case CCopyStampInfo::kCopyStamp:
      return brushShape <= 1;
    case CCopyStampInfo::kDustRepair0:
    case CCopyStampInfo::kDustRepair1:
    case CCopyStampInfo::kDustDelete:
      return brushShape == 2;
    case CCopyStampInfo::kPartAdjustment:
      return brushShape == 0;
    default:
      return false;
  }
}

bool IsSameGeometry(const ZelEditGeometry& a, const ZelEditGeometry& b) {
  // Orientations are equal if they differ by full turns, such as -90 and 270. The subtraction is
  // done in 64 bits because the difference of two 32-bit values may not fit into 32.
  return a.size.width == b.size.width && a.size.height == b.size.height &&
         (int64_t{a.orientation} - b.orientation) % 360 == 0 && a.lensVariant == b.lensVariant &&
         IsNearlyEqual(a.rotation, b.rotation) && IsNearlyEqual(a.lensValue, b.lensValue) &&
         IsNearlyEqual(a.lensFactor, b.lensFactor);
}

}  // namespace

CCopyStampPositionInfo CCopyStampPositionInfo::Stamp(const tagZelPoint& source, const tagZelPoint& destination,
                                                     uint32_t brushSize, const tagZelRect& changedRect,
                                                     uint32_t applied, uint32_t strength) {
  CCopyStampPositionInfo position;
  position.source = ToFPoint(source);
  position.destination = ToFPoint(destination);
  position.brushSize = brushSize;
  position.changedRect = changedRect;
  position.applied = applied;
  position.strength = strength;
  return position;
}

CCopyStampPositionInfo CCopyStampPositionInfo::SingleValue(const tagZelPoint& destination, uint32_t brushSize,
                                                           uint32_t strength, uint32_t applied) {
  CCopyStampPositionInfo position;
  position.destination = ToFPoint(destination);
  position.brushSize = brushSize;
  position.strength = strength;
  position.applied = applied;
  // This flag decides that the strength is stored and compared; without it neither happens.
  position.isSingleValue = true;
  return position;
}

// The brush size must be the radius for which the mask was made, since DecodeBrushMask works out
// the side of the square from it. The position counts as applied from the start.
CCopyStampPositionInfo CCopyStampPositionInfo::Masked(const tagZelPoint& destination, uint32_t brushSize,
                                                      const tagZelRect& changedRect, std::vector<uint8_t> mask) {
  CCopyStampPositionInfo position;
  position.destination = ToFPoint(destination);
  position.brushSize = brushSize;
  position.changedRect = changedRect;
  position.mask = std::move(mask);
  position.applied = 1;
  return position;
}

ZelError CCopyStampPositionInfo::DecodeBrushMask(std::vector<uint8_t>& cells, tagZelSize* size) const {
  if (!size) return kZelError_NullPointer;
  *size = {0, 0};
  // From here on every failure leaves the cells empty and the size at zero, so old content is
  // never mistaken for a result.
  cells.clear();
  if (mask.empty() || brushSize == 0) return kZelError_NotInitialized;
  // The limit is tested before the side is worked out, as doubling a very large radius would wrap
  // around in 32 bits.
  if (brushSize > kLargestMaskRadius) return kZelError_OutOfMemory;
  return Guarded([&] {
    auto decoded = DecodeMaskRuns(mask, 2 * brushSize + 1);
    if (!decoded) return kZelError_OutOfMemory;
    cells = std::move(*decoded);
    *size = {2 * brushSize + 1, 2 * brushSize + 1};
    return kZelError_None;
  });
}

ZelError CCopyStampPositionInfo::EncodeBrushMask(std::span<const uint8_t> cells, const tagZelSize& size) {
  // Only a square with an odd side has a middle cell and thus a whole radius: a side of 7 gives 3.
  // The product is formed in 64 bits so that it cannot wrap and match by accident.
  if (size.width != size.height || size.width % 2 == 0 || cells.size() != uint64_t{size.width} * size.height) {
    return kZelError_NullPointer;
  }
  return Guarded([&] {
    // Encoding comes first; if it throws, mask and brushSize both keep their old values and still
    // fit together.
    mask = EncodeMaskRuns(cells);
    brushSize = (size.width - 1) / 2;
    return kZelError_None;
  });
}

// The changed rectangle and the applied value are left out, so positions that differ in these
// alone are the same. MergeRecordsInto then keeps its own record.
bool IsSameCopyStampPosition(const CCopyStampPositionInfo& a, const CCopyStampPositionInfo& b) {
  return IsSameFPoint(a.source, b.source) && IsSameFPoint(a.destination, b.destination) && a.brushSize == b.brushSize &&
         (!a.isSingleValue || a.strength == b.strength) && a.mask == b.mask;
}

bool IsSameCopyStampInfo(const CCopyStampInfo& a, const CCopyStampInfo& b) {
  return IsSameGeometry(a.geometry, b.geometry) && a.timeStamp == b.timeStamp && a.kind == b.kind &&
         a.brushShape == b.brushShape &&
         std::equal(a.positions.begin(), a.positions.end(), b.positions.begin(), b.positions.end(),
                    IsSameCopyStampPosition);
}

// Needs the size after the turn, as Turned does. An empty mask is skipped, which also covers
// single-value strokes.
void TurnCopyStampPositions(CCopyStampInfo& record, ZelQuarterTurn direction, const tagZelSize& newSize) {
  for (CCopyStampPositionInfo& position : record.positions) {
    position.source = Turned(position.source, direction, newSize);
    position.destination = Turned(position.destination, direction, newSize);
    if (!position.mask.empty()) TurnMask(position, direction);
  }
}

// The fields up to the position count form the head that ReadStampRecord takes apart by offset, so
// order and widths must change in both places together.
void WriteStampRecord(ByteWriter& out, const CCopyStampInfo& record) {
  const ZelEditGeometry& g = record.geometry;
  out.Put(g.size.width).Put(g.size.height).Put(g.orientation).Put(g.rotation);
  out.Put(g.lensValue).Put(g.lensVariant).Put(g.lensFactor);
  out.Put(record.timeStamp).Put(record.kind).Put(record.brushShape);
  out.Put(static_cast<uint32_t>(record.positions.size()));
  for (const CCopyStampPositionInfo& p : record.positions) {
    // The zero fills four bytes at offset 32, which ReadStampPosition passes over; the rectangle
    // starts at 36.
    out.Put(p.source.x).Put(p.source.y).Put(p.destination.x).Put(p.destination.y).Put<uint32_t>(0);
    out.Put(p.changedRect.x).Put(p.changedRect.y).Put(p.changedRect.width).Put(p.changedRect.height);
    out.Put(p.brushSize);
    if (p.isSingleValue) {
      out.Put(kSingleValueMark).Put(p.strength);
    } else {
      out.Put(static_cast<uint32_t>(p.mask.size())).PutBytes(p.mask);
    }
    // Comes after the part of variable length and is therefore not in the fixed head.
    out.Put(p.applied);
  }
}

static CCopyStampPositionInfo ReadStampPosition(StreamReader& in) {
  const auto head = in.GetRecord<60>();
  const ByteView bytes(head);
  const auto point = [&](uint64_t at) {
    return tagZelFPoint{Coordinate(bytes.Get<double>(at)), Coordinate(bytes.Get<double>(at + 8))};
  };
  // Limits whole numbers in the same way as the points, so that adding a position and a width from
  // a stored rectangle stays within 32 bits.
  const auto whole = [&](uint64_t at) { return Coordinate(bytes.Get<int32_t>(at)); };
  CCopyStampPositionInfo position;
  position.source = point(0);
  position.destination = point(16);
  position.changedRect = {whole(36), whole(40), whole(44), whole(48)};
  position.brushSize = bytes.Get<uint32_t>(52);
  const auto maskSize = bytes.Get<uint32_t>(56);
  if (maskSize == kSingleValueMark) {
    position.isSingleValue = true;
    position.strength = in.Get<uint32_t>();
  } else {
    position.mask = in.GetBlock(maskSize);
  }
  position.applied = in.Get<uint32_t>();
  return position;
}

CCopyStampInfo ReadStampRecord(StreamReader& in) {
  const auto head = in.GetRecord<60>();
  const ByteView bytes(head);
  CCopyStampInfo record;
  record.geometry.size = {bytes.Get<uint32_t>(0), bytes.Get<uint32_t>(4)};
  record.geometry.orientation = bytes.Get<int32_t>(8);
  record.geometry.rotation = bytes.Get<double>(12);
  record.geometry.lensValue = bytes.Get<double>(20);
  record.geometry.lensVariant = bytes.Get<int32_t>(28);
  record.geometry.lensFactor = bytes.Get<double>(32);
  record.timeStamp = bytes.Get<int64_t>(40);
  record.kind = bytes.Get<uint32_t>(48);
  record.brushShape = bytes.Get<uint32_t>(52);
  const auto count = bytes.Get<uint32_t>(56);
  // A position takes at least 64 bytes, 60 for its head and 4 for the applied value. With 640
  // bytes left, a count above 10 cannot be true and is refused before memory is reserved for it.
  if (!IsPossible(record.kind, record.brushShape) || count == 0 || count > CCopyStampInfo::kMostPositions ||
      count > in.left() / 64) {
    // Read of the history runs under Guarded and has not changed any member by then.
    throw CZelException(kZelError_ShortRead);
  }
  record.positions.reserve(count);
  for (uint32_t i = 0; i < count; ++i) record.positions.push_back(ReadStampPosition(in));
  return record;
}

}  // namespace zel

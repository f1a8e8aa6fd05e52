// One retouching edit: a copy stamp, a dust repair or a stroke of a part adjustment, with every point it was made at.
// Histories keep these records, recipes store them, and a develop run plays them again.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "ZelCore.h"
#include "image/image.h"

// The geometry of the picture when an edit was made.
struct ZelEditGeometry {
  tagZelSize size{};
  int32_t orientation = 0;  // degrees
  double rotation = 0;
  double lensValue = 0;  // distortion correction; 0, variant -1 and factor 0 while it is off
  int32_t lensVariant = -1;
  double lensFactor = 0;
};

namespace zel {

struct CCopyStampPositionInfo {
  tagZelFPoint source{};  // where a copy stamp takes its pixels from
  tagZelFPoint destination{};
  tagZelRect changedRect{};    // what it covered when it was made
  uint32_t brushSize = 0;      // radius in pixels, also of the mask
  std::vector<uint8_t> mask;   // see base/mask_runs.h; often empty
  uint32_t applied = 0;        // non-zero when pixels were changed
  uint32_t strength = 0;       // of a part-adjustment brush, or in percent of a stamp between two pictures
  bool isSingleValue = false;  // has a strength and no mask, as part adjustments do

  static CCopyStampPositionInfo Stamp(const tagZelPoint& source, const tagZelPoint& destination, uint32_t brushSize,
                                      const tagZelRect& changedRect, uint32_t applied, uint32_t strength = 0);
  static CCopyStampPositionInfo SingleValue(const tagZelPoint& destination, uint32_t brushSize, uint32_t strength,
                                            uint32_t applied);
  static CCopyStampPositionInfo Masked(const tagZelPoint& destination, uint32_t brushSize,
                                       const tagZelRect& changedRect, std::vector<uint8_t> mask);

  // The cells of the mask, 0 and 127, and its sides. 2 without a mask, 3 for one that does not fit its brush size.
  ZelError DecodeBrushMask(std::vector<uint8_t>& cells, tagZelSize* size) const;
  // 96 unless the mask is square with odd sides.
  ZelError EncodeBrushMask(std::span<const uint8_t> cells, const tagZelSize& size);
};

struct CCopyStampInfo {
  enum Kind : uint32_t {
    kCopyStamp = 0,
    kDustRepair1 = 1,  // dust reduction of mode 1
    kDustRepair0 = 2,  // dust reduction of mode 0
    kDustDelete = 3,   // found by the camera's dust data
    kPartAdjustment = 4
  };
  static constexpr int64_t kNoTime = -1;
  static constexpr uint32_t kMostPositions = 0x100000;  // that a file can hold

  ZelEditGeometry geometry;
  int64_t timeStamp = kNoTime;  // when the editing mode that made the record began, in seconds since 1970
  uint32_t kind = kCopyStamp;
  uint32_t brushShape = 0;  // of copy stamps: 0 soft, 1 hard
  std::vector<CCopyStampPositionInfo> positions;

  bool IsDustRepair() const { return kind == kDustRepair0 || kind == kDustRepair1; }
};

// Whether both are the same edit; what it changed in the picture does not count.
bool IsSameCopyStampPosition(const CCopyStampPositionInfo& a, const CCopyStampPositionInfo& b);
bool IsSameCopyStampInfo(const CCopyStampInfo& a, const CCopyStampInfo& b);

enum class ZelQuarterTurn : uint32_t { CounterClockwise = 0, Clockwise = 1 };
// Turns the positions with a picture that has `newSize` afterwards.
void TurnCopyStampPositions(CCopyStampInfo& record, ZelQuarterTurn direction, const tagZelSize& newSize);

class ByteWriter;
class StreamReader;

// The stored form of records. Reading throws 45 for impossible records.
void WriteStampRecord(ByteWriter& out, const CCopyStampInfo& record);
CCopyStampInfo ReadStampRecord(StreamReader& in);
inline constexpr uint64_t kSmallestStampRecord = 60 + 64;

}  // namespace zel

// The block that holds the correction data of every known lens: a header, then records of equal size, each with a key
// and grids of points (lens_grids.h reads those). All numbers are big-endian. Blocks come from hosts and from files.
#pragma once

#include <cstdint>
#include <optional>

#include "base/bytes.h"

// A lens and how it was used for one shot.
struct ZelLensDataQuery {
  static constexpr uint16_t kExtendedId = 65535;  // in the low half: the high half tells the lens

  uint32_t lensId = 0;
  double focalLength = 0;  // mm
  uint32_t fNumber10 = 0;
  uint32_t focusPosition = 0;  // 0 at the far limit, 1023 at the near one
  int16_t coarseDistance = 0;
  double shortestFocalLength = 0, longestFocalLength = 0;  // the shortest is 0 for a lens that has only one
  int16_t openAperture = 0, setAperture = 0;               // 64 log2(f-number)
  bool hasConverter = false;
  uint32_t modelIndex = 0;
  uint32_t distortionMode = 0;

  bool HasExtendedId() const { return static_cast<uint16_t>(lensId) == kExtendedId; }
};

// One record. Its parts lie in the block, which has to outlive it.
struct ZelLensDataRecordContext {
  static constexpr uint32_t kInfinity = 65535;  // as a distance

  uint16_t lensId, focalLength;
  uint32_t nearLimit, farLimit;  // of the focus, in tenths of the unit of distances
  bool coarseUnit;               // that unit is ten times the usual one, and focus positions are linear in it
  zel::ByteView vignetting, openAperture, distortion, aberration, blot;
};

namespace zel {

// The first record whose key fits the lens. Nothing without one, and for a block whose sizes do not add up.
std::optional<ZelLensDataRecordContext> FindLensDataRecord(ByteView block, const ZelLensDataQuery& query);

}  // namespace zel

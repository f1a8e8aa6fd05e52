/*
 * Turns settings of a run into numbers for the RAW steps: white-balance gains, the white level and
 * the highest channel value. The limits form a chain: the raised white level on 12 bits is scaled
 * to 14 bits, unless a fast preview on the screen takes the fixed 32767. Interpolation and the
 * reference sensitivity stand alone and read nothing from the run.
 */
#include "proc/raw/raw_values.h"

#include <algorithm>
#include <cmath>

#include "base/levels.h"
#include "base/numbers.h"
#include "camera/request_names.h"
#include "property/preset_records.h"

namespace zel {

CellValues ReadRunGains(CZelPropertyServer& run, const CellValues& otherwise) {
  CellValues gains = run.GetOr(prop::RunWhiteBalanceGains, otherwise);
  if (ZelIsScreenFastPreviewSequence(static_cast<uint32_t>(run.values.sequenceType)))
    gains = run.GetOr(prop::RunPreviewGains, gains);
  // A gain has 23 bits; what stands above them is no part of it.
  const auto gain = [](int32_t word) { return static_cast<int32_t>(static_cast<uint32_t>(word) << 9) >> 9; };
  // Shifting up by 9 and back copies bit 22 into the bits above it, so gains are signed: 0x7FFFFF
  // becomes -1.
  return {gain(gains.red), gain(gains.green1), gain(gains.green2), gain(gains.blue)};
}

int32_t RaisedWhiteLevel(CZelPropertyServer& run) {
  const auto record = run.TryGet(prop::LevelRecord);
  if (!record) return 0;
  const uint32_t white = ZelLevelsOn12Bits(record->levels).white;
  const double exposure = run.GetOr(prop::ExposureCompensation, 0.0);
  // An exposure of -1 gives a factor of 0.5, so 4095 becomes 8190. Positive exposures leave the
  // level alone, and the floor of 0.1 ends the rise at ten times.
  const double factor = std::isfinite(exposure) ? std::clamp(std::exp2(exposure), 0.1, 1.0) : 1.0;
  return ToInt(white / factor);
}

int32_t HighestRawValue(int32_t raisedWhiteLevel) {
  // 8190 becomes 32766; the 0 of a missing level record ends at 16383.
  return static_cast<int32_t>(std::clamp<int64_t>(int64_t{raisedWhiteLevel} * 16383 / 4095, 16383, 32767));
}

int32_t HighestBalancedValue(CZelPropertyServer& run) {
  if (ZelIsScreenFastPreviewSequence(static_cast<uint32_t>(run.values.sequenceType))) return 32767;
  return HighestRawValue(RaisedWhiteLevel(run));
}

int32_t InterpolateClampedLinear(tagZelPoint a, tagZelPoint b, int32_t x) {
  // Keeps the division below from a width of zero.
  if (a.x >= b.x) return b.y;
  const double along = static_cast<double>(int64_t{std::clamp(x, a.x, b.x)} - a.x);
  const double rise = static_cast<double>(int64_t{b.y} - a.y), run = static_cast<double>(int64_t{b.x} - a.x);
  return std::clamp(RoundToInt(along * rise / run + a.y), std::min(a.y, b.y), std::max(a.y, b.y));
}

}  // namespace zel

uint32_t ZelGetReferenceIso(uint32_t modelIndex, uint32_t iso) {
  switch (modelIndex) {
    case 1:
    case 2:
    case 7:
    case 12:
      return iso < 100 ? 100 : 0;
    case 3:
      return 300;
    case 4:
    case 5:
    case 6:
    case 10:
    case 11:
    case 13:
    case 17:
    case 21:
    case 22:
    case 23:
    case 25:
    case 27:
    case 28:
    case 31:
    case 32:
    case 35:
    case 36:
    case 37:
      return 100;
    case 8:
    case 9:
      return 200;
    case 16:
    case 19:
      // For example, 640 gives 200 but 800 gives 100.
      for (const uint32_t pushed : {160u, 320u, 640u, 1250u, 2500u, 5000u, 10000u})
        if (iso == pushed) return 200;
      return 100;
    default:
      return 0;
  }
}

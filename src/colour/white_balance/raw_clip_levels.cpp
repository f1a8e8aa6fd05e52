/*
 * Derives clipping levels from the white level, clip level and ISO speed in an image's properties.
 * Levels are kept on a 12-bit scale during the work and widened at the end, either by 16383 / 4095
 * or by 4. The limit for older models depends on the ISO speed, so it is applied before the levels
 * are capped at 12 bits.
 */
#include "colour/white_balance/raw_clip_levels.h"

#include <algorithm>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"

using namespace zel;

namespace {

constexpr uint32_t kTop12 = 4095, kTop14 = 16383;

}  // namespace

uint32_t ZelGetRawClipLevels(int64_t* red, int64_t* green, int64_t* blue, CZelObject* source,
                             const uint32_t coefficients[4]) {
  if (!red || !green || !blue || !source || !coefficients) return 0;
  const uint32_t model = source->GetOr(prop::ModelID, 0);
  uint32_t white = source->GetOr(prop::WhiteLevel, kTop12);
  if (!ZelIsSystemCameraModel(model)) {
    const uint32_t iso = source->GetOr(prop::ISOSpeed, 0);
    ZelLimitOldModelWhiteLevel(white, {coefficients[0], coefficients[1], coefficients[2], coefficients[3]}, iso,
                               GetModelIndex(model));
  }
  if (source->GetOr(prop::IsSmallRaw, 0)) white = source->GetOr(prop::SmallRawWhiteLevel, white);

  int64_t levels[3];
  // Without a clip level the three channels share the white level: 2000 becomes 2000 * 16383 /
  // 4095 = 8001 at the end.
  std::fill(levels, levels + 3, std::min(white, kTop12));
  if (source->TryGet(prop::ClipLevel)) {  // only that it is there counts
    const uint32_t times = white / kTop12;
    levels[1] = kTop12;
    if (coefficients[0] < times) levels[0] = int64_t{coefficients[0]} * kTop12;
    if (coefficients[3] < times) levels[2] = int64_t{coefficients[3]} * kTop12;
  }
  *red = levels[0] * kTop14 / kTop12;
  *green = levels[1] * kTop14 / kTop12;
  *blue = levels[2] * kTop14 / kTop12;
  return 1;
}

int32_t ZelGetFullRawLevel(CZelObject& source, int32_t black) {
  // Capping before widening keeps the result at 16380 or less.
  const auto wide = [](uint32_t level) { return 4.0 * std::min(level, kTop12); };
  const uint32_t model = source.GetOr(prop::ModelID, 0), white = source.GetOr(prop::WhiteLevel, kTop12);
  uint32_t clip = source.GetOr(prop::ClipLevel, 0);  // without the black level
  if (clip == 0 && !ZelIsSystemCameraModel(model)) {
    clip = white;
    constexpr uint32_t kUnity = 1024;
    ZelLimitOldModelWhiteLevel(clip, {kUnity, kUnity, kUnity, kUnity}, source.GetOr(prop::ISOSpeed, 0),
                               GetModelIndex(model));
  }
  // The black level is added after widening, so it must be on the 14-bit scale. With white 4095,
  // clip 3000 and black 512, the smaller of 16380 and 12512 is taken, and 0.98 of it is about
  // 12262.
  return ToInt(0.98 * (clip == 0 ? wide(white) : std::min(wide(white), wide(clip) + black)));
}

uint32_t ZelGetDividedRawPixelLimit(uint32_t modelId) {
  return DemosaicsInSmallParts(modelId) ? 9'000'000 : 12'000'000;
}

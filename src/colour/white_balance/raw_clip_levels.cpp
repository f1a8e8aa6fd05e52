#include "colour/white_balance/raw_clip_levels.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"

using namespace zel;

namespace {

constexpr uint32_t kTop12 = 4095, kTop14 = 16383;

bool Read(CZelObject& source, ZelPropertyID id, uint32_t* value) {
  uint32_t read = 0;
  if (source.GetPropertyData(id, 0, sizeof read, &read) != kZelError_None) return false;
  *value = read;
  return true;
}

}  // namespace

uint32_t ZelGetRawClipLevels(int64_t* red, int64_t* green, int64_t* blue, CZelObject* source,
                             const uint32_t coefficients[4]) {
  if (!red || !green || !blue || !source || !coefficients) return 0;
  uint32_t model = 0, isSmall = 0, white = kTop12, iso = 0, ignored = 0;
  Read(*source, kZelPropertyModelID, &model);
  Read(*source, kZelPropertyIsSmallRaw, &isSmall);
  Read(*source, kZelPropertyWhiteLevel, &white);
  if (!ZelIsSystemCameraModel(model)) {
    Read(*source, kZelPropertyISOSpeed, &iso);
    ZelLimitOldModelWhiteLevel(white, {coefficients[0], coefficients[1], coefficients[2], coefficients[3]}, iso,
                               GetModelIndex(model));
  }
  if (isSmall) Read(*source, kZelPropertySmallRawWhiteLevel, &white);

  int64_t levels[3];
  std::fill(levels, levels + 3, std::min(white, kTop12));
  if (Read(*source, kZelPropertyClipLevel, &ignored)) {  // only that it is there counts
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

uint32_t ZelGetDividedRawPixelLimit(uint32_t modelId) {
  return ZelIsModelInCumulativeList(8, modelId) ? 9'000'000 : 12'000'000;
}

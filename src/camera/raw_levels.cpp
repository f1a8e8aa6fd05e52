/*
 * Derives numbers from the camera model or from the way RAW data was stored: size factors, a
 * limited white level, a default level record and sharpening defaults. Nothing is kept between
 * calls, so their order is free. The size functions share one scale in 256ths and therefore agree
 * with each other. Sharpening defaults take two steps: model and mode choose a table, then the
 * preset chooses its row.
 */
#include "camera/raw_levels.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"

using namespace zel;

bool ZelIsRawFileKind(uint32_t fileKind) {
  return fileKind == kZelFileKind_ORW || fileKind == kZelFileKind_TIFFRAW || fileKind == kZelFileKind_OR2 ||
         fileKind == kZelFileKind_OR3 || fileKind == kZelFileKind_RAWMovie;
}

// Code 2 gives 208/256 = 0.8125 and code 3 one half; every other code, known or not, means full
// size.
uint32_t ZelGetRawSizeScale256(uint32_t sizeCode) { return sizeCode == 2 ? 208 : sizeCode == 3 ? 128 : 256; }

double ZelGetRawSizeScale(uint32_t sizeCode) { return ZelGetRawSizeScale256(sizeCode) / 256.0; }

void ZelScaleRectByRawSize(tagZelRect& out, const tagZelRect& in, uint32_t sizeCode) {
  const uint32_t scale = ZelGetRawSizeScale256(sizeCode);
  // The shift drops the fraction: with code 2, 1001 becomes 208208 >> 8 = 813. Position and extent
  // are cut separately, so the scaled right edge can differ by one from x plus width.
  const auto scaled = [scale](int32_t value) {
    return static_cast<int32_t>((static_cast<uint32_t>(value) * scale) >> 8);
  };
  // All four values are computed before the assignment, so both arguments may be the same
  // rectangle.
  out = {scaled(in.x), scaled(in.y), scaled(in.width), scaled(in.height)};
}

void ZelLimitOldModelWhiteLevel(uint32_t& level, const uint32_t (&channels)[4], uint32_t iso, uint32_t modelIndex) {
  // Index 0, a camera that is not in the table, passes this test and gets the general limits
  // below.
  if (modelIndex == 65 || modelIndex >= 76) return;
  const uint64_t lowest = *std::min_element(std::begin(channels), std::end(channels));
  // The weakest channel decides. A lowest value of 500 gives (500 + 384) * 16 = 14144; values up
  // to 486 end at 13926, and from 640 on at 16383. The sum is made in 64 bits so that a large
  // channel value cannot wrap.
  const uint64_t reached = std::clamp<uint64_t>((lowest + 384) * 16, 13926, 16383);
  double white = 16383, offset = 512;
  if (modelIndex == 47 || modelIndex == 49) {
    white = iso >= 1000 && iso < 8000 ? 13760 : 13120;
    if (iso >= 1000) offset = 2048;
  } else if (modelIndex == 62 || modelIndex == 70 || modelIndex == 71) {
    white = 14950;
    offset = 2048;
  }
  // The constants count on a scale that ends at 16383, and this factor moves them to that of the
  // level. For index 47 at ISO 400, a level of 16383 and a lowest channel of 500, the smallest
  // candidate is 13120, and the result 13120 - 512 = 12608.
  const double scale = level / 16383.0;
  const int64_t limited = std::min({ToInt<int64_t>(white * scale), ToInt<int64_t>(static_cast<double>(reached) * scale),
                                    static_cast<int64_t>(level)});
  level = static_cast<uint32_t>(limited - ToInt<int64_t>(offset * scale));
}

// A shorter span gets as many of the defaults as fit, an empty one none; entries after the sixth
// stay as they are.
void ZelInitLevelParams(std::span<double> levels) {
  constexpr double kDefaults[] = {14, 0, 16383, 1200, 0, 16383};
  std::copy_n(kDefaults, std::min(std::size(kDefaults), levels.size()), levels.begin());
}

// Brings the white level from its own bit depth to 12 bits: 16000 on 14 bits becomes 4000, which
// is not above. The size is tested first, so a record without a white level gives false and is not
// read.
bool ZelIsLevelAbove12Bit(std::span<const double> levels) {
  return levels.size() >= 3 && ToInt<int64_t>(std::exp2(12 - levels[0]) * levels[2]) > 4095;
}

namespace {

struct Detail {
  double strength, fineness, threshold;
};
// The order here is the row order of all five tables below. A new preset needs a row at the same
// place in each, since DetailTable returns a bare pointer and no length is checked.
constexpr uint32_t kPresets[] = {kZelLookset_135,  kZelLookset_Standard, kZelLookset_Portrait, kZelLookset_Landscape,
                                 kZelLookset_Fine, kZelLookset_Neutral,  kZelLookset_Exact,    kZelLookset_Monochrome};
constexpr Detail kNewestSystemCameras[] = {{4, 2, 3}, {4, 2, 3}, {3, 2, 4}, {5, 2, 3},
                                           {4, 1, 1}, {0, 2, 2}, {0, 2, 2}, {4, 2, 3}};
constexpr Detail kOlderCameras[] = {{3, 4, 4}, {3, 4, 4}, {2, 4, 4}, {4, 4, 4},
                                    {4, 1, 1}, {0, 2, 2}, {0, 2, 2}, {3, 4, 4}};
constexpr Detail kSystemCameras[] = {{4, 2, 4}, {4, 2, 4}, {3, 2, 4}, {5, 2, 4},
                                     {4, 1, 1}, {0, 2, 2}, {0, 2, 2}, {4, 2, 4}};
constexpr Detail kCompactsInMode1[] = {{4, 4, 4}, {4, 4, 4}, {3, 4, 4}, {5, 4, 4},
                                       {5, 1, 1}, {0, 2, 2}, {0, 2, 2}, {4, 4, 4}};
constexpr Detail kCompacts[] = {{5, 2, 4}, {5, 2, 4}, {4, 2, 4}, {6, 2, 4}, {5, 1, 1}, {0, 2, 2}, {0, 2, 2}, {5, 2, 4}};

// Cameras that are not in the table have index 0 and so count as older ones, unless the generation
// group claims them. The mode matters only for cameras outside the system family from index 87 on.
const Detail* DetailTable(uint32_t modelId, uint32_t mode) {
  const uint32_t index = GetModelIndex(modelId);
  if (ZelIsSystemCameraModel(modelId)) {
    return ZelIsGen100GroupModel(modelId) ? kNewestSystemCameras : index < 90 ? kOlderCameras : kSystemCameras;
  }
  return index < 87 ? kOlderCameras : mode == 1 ? kCompactsInMode1 : kCompacts;
}

}  // namespace

void ZelGetLooksetDefaultDetailParams(uint32_t modelId, uint32_t presetId, uint32_t mode, double* strength,
                                      double* fineness, double* threshold) {
  const auto* preset = std::find(std::begin(kPresets), std::end(kPresets), presetId);
  // A preset that is not found takes row 0. Landscape is row 3, which in kCompacts gives strength
  // 6, fineness 2 and threshold 4.
  const Detail& detail = DetailTable(modelId, mode)[preset == std::end(kPresets) ? 0 : preset - kPresets];
  if (strength) *strength = detail.strength;
  if (fineness) *fineness = detail.fineness;
  if (threshold) *threshold = detail.threshold;
}

/*
 * Finds the size of the corrected picture by sending points on its sides through the inverse part
 * of the distortion table and keeping the smallest half height and half width.
 * ComputeDistortionCropScale chooses how many points are tried: two centres, a quarter of the
 * outline, or all four sides when the lens centre may lie elsewhere. It then doubles the halves,
 * takes off a margin, and fits the result to the captured proportions or to a fixed frame. The
 * quarter search remembers its last result for all threads, behind a mutex.
 */
#include "lens/crop_scale.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <mutex>
#include <tuple>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "lens/optical_centre.h"
#include "lens/radial_distortion.h"
#include "property/image_area_record.h"

namespace zel {
namespace {

constexpr double kFrameLong = 6666, kFrameShort = 4444;

struct Search {
  const int32_t* inverse;
  double pitch, amount;
  int32_t entries;

  // Half the side that stays filled, seen from a point at a distance `y` from the centre and `x` beside it.
  int32_t At(double x, double y) const { return ZelCalcDistortionShift(inverse, x, y, pitch, entries, amount); }
};

struct HalfSides {
  // The ceiling from which the searches take their minimum.
  int32_t height = 65535, width = 65535;
};

// Tries only the middle of the top and of the left side. For the width the axes change places and
// half the width goes in as `y`, which works because the shift depends on direction only through
// the radius and `y`.
HalfSides SearchCentres(const Search& search, int32_t width, int32_t height) {
  return {std::min(std::abs(search.At(0, -height / 2.0)), 65535),
          std::min(std::abs(search.At(0, -width / 2.0)), 65535)};
}

// From a corner to the middle of the side: the lens is the same everywhere around its centre.
HalfSides SearchQuarter(const Search& search, int32_t width, int32_t height) {
  HalfSides half;
  for (int32_t x = -(width / 2); x <= 0; ++x)
    half.height = std::min(half.height, std::abs(search.At(x, -height / 2.0)));
  for (int32_t y = -(height / 2); y <= 0; ++y) half.width = std::min(half.width, std::abs(search.At(y, -width / 2.0)));
  return half;
}

// A develop asks for the same search more than a dozen times.
HalfSides SearchQuarterOrRecall(const Search& search, int32_t width, int32_t height) {
  static std::mutex mutex;
  static std::tuple<double, double, int32_t, int32_t, int32_t> lastKey;
  static std::array<int32_t, kInverseEntries> lastTable;
  static HalfSides last;
  const std::tuple key{search.pitch, search.amount, search.entries, width, height};
  const std::lock_guard guard(mutex);
  // The table is compared by content, as its address would not show that the memory now holds
  // other values. The lock is held during the search too, so a second thread with the same
  // question waits and finds the answer ready.
  if (key != lastKey || !std::equal(search.inverse, search.inverse + search.entries, lastTable.begin())) {
    lastKey = key;
    std::copy_n(search.inverse, search.entries, lastTable.begin());
    last = SearchQuarter(search, width, height);
  }
  return last;
}

HalfSides SearchAllSides(const Search& search, int32_t width, int32_t height, const tagZelFPoint& offset) {
  HalfSides half;
  // Without distortion the offset cancels out: with a height of 4000 and an offset.y of 10 the top
  // lies at -2010, At gives 2010, and less 10 that is 2000 again. The x offset has the opposite
  // sign, here and when it is taken back below.
  const double top = std::trunc(-height / 2.0 - offset.y), left = std::trunc(offset.x - width / 2.0);
  for (int32_t i = 0; i < width; ++i)
    for (const double y : {top, top + height})
      half.height = std::min(half.height, std::abs(ToInt(search.At(left + i, y) - offset.y)));
  for (int32_t i = 0; i < height; ++i)
    for (const double x : {left, left + width})
      half.width = std::min(half.width, std::abs(ToInt(search.At(top + i, x) + offset.x)));
  return half;
}

// The middle of the picture, seen from the centre of the lens. Shifted lenses mirror x, which changes only roundings.
tagZelFPoint MiddleFromCentre(const ZelLensMapping& lens, ICZelPropertyContainer& settings, bool told) {
  const tagZelFPoint centre = MapPointThroughDistortion(
      CentreWithoutDistortion(settings, &ZelLensCorrectionOffsets::distortion),
      told ? 100 : settings.GetOr(prop::DistortionCorrection, 0), PitchInMillimetres(lens.pitch), lens.table);
  return {told ? -centre.x : centre.x, -centre.y};
}

// The size that the camera gave its own corrected picture.
void TakeRecordedSize(ICZelPropertyContainer& settings, uint32_t* width, uint32_t* height) {
  const uint32_t model = settings.GetOr(prop::ModelID, 0);
  if (!ZelIsRecentCompactModel(model) && settings.GetOr(prop::HasBaseDistortion, 0) != 1) return;
  ZelImageAreaRecord area{};
  settings.ReadIfPresent(prop::ImageArea, &area);
  const uint32_t recordedWidth = area.validWidth, recordedHeight = area.validHeight;
  double ratio = 1.0;
  // A recorded size counts only when it is smaller on both sides or larger on both. For 6060 x
  // 4020 against 6000 x 4000 the ratio noted is max(1.01, 1.005) = 1.01; a smaller or mixed size
  // leaves it at 1.0.
  const bool known = recordedWidth != 0 && recordedHeight != 0;
  if (known && recordedWidth < *width && recordedHeight < *height) {
    *width = recordedWidth, *height = recordedHeight;
  } else if (known && GetModelIndex(model) != 92 && *width != 0 && *height != 0 && recordedWidth > *width &&
             recordedHeight > *height) {
    ratio = std::max(static_cast<double>(recordedWidth) / *width, static_cast<double>(recordedHeight) / *height);
    *width = recordedWidth, *height = recordedHeight;
  }
  settings.SetIfHeld(prop::DistortionEnlargement, ratio);
}

}  // namespace

int32_t ZelCalcDistortionShift(const int32_t* inverse, double x, double y, double millimetresPerPixel, int32_t entries,
                               double amount) {
  const double steps = LensSteps(std::sqrt(x * x + y * y) * millimetresPerPixel);
  // The centre has no direction to scale, and the division below needs a radius above 0; NaN is
  // turned away as well.
  if (!(steps > 0)) return 0;
  // Undistorted over distorted radius scales `y`: if the entry for 2000 steps is 210000000, that
  // is 2100 steps, and y = -1000 gives 1050. A negative amount makes 2000 - 1050 = 950 of it.
  const int32_t shift = ToInt(EntryAt(inverse, steps, entries - 1) / 100000 * y * -1 / steps);
  return amount < 0 ? ToInt(-2 * y - shift) : shift;
}

int32_t FindInverseTablePlateau(uint32_t width, uint32_t height, const int32_t* inverse) {
  if (width == 0 && height == 0) return 0;
  constexpr int32_t kLast = 12284, kFarOut = 9000;
  const auto radius = [&](int32_t k) { return inverse[k] / 100000; };
  // Compares whole steps: 900110000, 900150000 and 900190000 all become 9001 and end the search.
  // The highest index read is 12285, two beyond the last `k`.
  for (int32_t k = 0; k < kLast; ++k)
    if (radius(k) > kFarOut && radius(k) == radius(k + 1) && radius(k) == radius(k + 2)) return k;
  return 0;
}

ZelCropScale ComputeDistortionCropScale(const ZelLensMapping& lens, const tagZelFPoint& captured,
                                        ICZelPropertyContainer& settings) {
  const int32_t imageWidth = std::clamp(ToInt(captured.x), 0, 1 << 20);
  const int32_t imageHeight = std::clamp(ToInt(captured.y), 0, 1 << 20);
  const uint32_t fitMode = settings.GetOr(prop::HasDistortionModes, 0);
  const uint32_t marginMode = settings.GetOr(prop::DistortionMode, 0);
  ZelCropScale crop{captured.x, captured.y, 1.0, fitMode == 1};
  if (!lens.table || imageWidth == 0 || imageHeight == 0 || lens.pitch == 0) return crop;

  const int32_t* const inverse = lens.table + kForwardEntries;
  const bool told = settings.IsOn(prop::LensCorrectionOffsets);
  const int32_t plateau =
      fitMode == 1 && marginMode == 1 ? FindInverseTablePlateau(imageWidth, imageHeight, inverse) : 0;
  // A plateau shortens the table to the entries before it, and the quarter is then searched
  // instead of the two centres.
  const Search search{inverse, PitchInMillimetres(lens.pitch), lens.amount, plateau > 1 ? plateau : kInverseEntries};
  const bool byCentres = fitMode == 1 && plateau == 0 && marginMode != 0;
  const bool isElsewhere = settings.GetOr(prop::IsTiltShiftLens, 0) != 0 || (byCentres && told);
  const HalfSides half = isElsewhere
                             ? SearchAllSides(search, imageWidth, imageHeight, MiddleFromCentre(lens, settings, told))
                         : byCentres ? SearchCentres(search, imageWidth, imageHeight)
                                     : SearchQuarterOrRecall(search, imageWidth, imageHeight);

  const double margin = marginMode == 1 ? 0.95 : marginMode == 2 || marginMode == 3 ? 0.98 : 1.0;
  auto height = ToInt<uint32_t>(2.0 * half.height * margin), width = ToInt<uint32_t>(2.0 * half.width * margin);
  if (fitMode != 1) {
    const uint64_t w = imageWidth, h = imageHeight;
    // No real lens halves or doubles a picture; damaged points would make one of any size.
    width = static_cast<uint32_t>(std::clamp<uint64_t>(width, w / 2, 2 * w));
    height = static_cast<uint32_t>(std::clamp<uint64_t>(height, h / 2, 2 * h));
    // Shortens the side that is too long for the captured proportions. For a capture of 6000 x
    // 4000 and 5800 x 3800 found, a width of 5800 would need a height of 3866, so the width
    // becomes 5700.
    if (width * h / w >= height) {
      width = static_cast<uint32_t>(height * w / h);
    } else {
      height = static_cast<uint32_t>(width * h / w);
    }
  } else if (width == 0) {
    width = static_cast<uint32_t>(kFrameLong), height = static_cast<uint32_t>(kFrameShort);
  } else {
    const bool upright = width < height;
    // One factor serves both sides, and only one below 1 is used: 8000 x 5000 gives min(0.833,
    // 0.889) and so about 6666 x 4166. The captured proportions play no part here.
    const auto fit = static_cast<float>(std::min((upright ? kFrameShort : kFrameLong) / width,
                                                 (upright ? kFrameLong : kFrameShort) / std::max(height, 1u)));
    if (fit > 0 && fit < 1) {
      width = ToInt<uint32_t>(width * fit), height = ToInt<uint32_t>(height * fit);
      crop.scale = fit;
    }
  }
  // Comes last, so a recorded size replaces even one fitted to the frame; crop.scale stays as it
  // is.
  TakeRecordedSize(settings, &width, &height);
  crop.width = width, crop.height = height;
  return crop;
}

}  // namespace zel

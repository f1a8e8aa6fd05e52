/*
 * Sharpens or softens the luminance in place, by a weight per pixel drawn from a certainty map and
 * a shift map. Prepare decides whether there is work and keeps the maps; a null certainty_ makes
 * Process return at once. Process cuts the picture and both maps to the rectangle they share, so
 * that one pair of coordinates serves all three. Pixels of negative weight are then blurred into a
 * plane between, and those of positive weight are sharpened from there back into the picture.
 */
#include "proc/detail/sharpening/photodiode_sharpening.h"

#include <cmath>

#include "base/scratch.h"
#include "proc/detail/work_planes.h"
#include "proc/photodiode_operation.h"
#include "proc/reported_rows.h"
#include "proc/step_pictures.h"
#include "property/image_area_record.h"
#include "run/develop_predicates.h"

namespace zel {
namespace {

constexpr int32_t kReach = 2, kSide = 2 * kReach + 1;

// The parts of the two maps that lie over the plane which is sharpened.
struct FocusMaps {
  Plane<const uint8_t> certainty;
  Plane<const int8_t> shift;
  // In the unit of the scaled shift, where 127 becomes 6.0. A pixel's term falls to 0 at the
  // distance `scale` from `offset`, so `scale` must not be 0.
  double offset, gain, scale;
};

// How much each pixel of a row is sharpened; below 0 it is softened. `columns` is a row to work in.
void BuildFocusWeights(const FocusMaps& maps, int32_t y, double* columns, double* weights) {
  // The 5 x 5 mean is summed down the columns first, then across five of these sums. With offset
  // 0, scale 2 and gain 1, an area of certainty 255 gets weight 1 for shift 0 and 1 - 6 / 2 = -2
  // for shift 127. Certainty 0 adds nothing but still counts in the 25. The caller keeps y two
  // rows from either edge.
  const int32_t width = maps.certainty.width();
  std::fill_n(columns, width, 0.0);
  for (int32_t row = y - kReach; row <= y + kReach; ++row) {
    const uint8_t* certainty = maps.certainty[row];
    const int8_t* shift = maps.shift[row];
    for (int32_t x = 0; x < width; ++x)
      columns[x] += (1 - std::abs(shift[x] * 6.0 / 127.0 - maps.offset) / maps.scale) * certainty[x] / 255;
  }
  for (int32_t x = kReach; x < width - kReach; ++x) {
    const double sum = columns[x - 2] + columns[x - 1] + columns[x] + columns[x + 1] + columns[x + 2];
    weights[x] = maps.gain * sum / (kSide * kSide);
  }
}

// Applies the weights of one sign. The blur takes every other sample; the rim, which lacks some of them, is copied.
void ApplyWeightedUnsharpMask(const FocusMaps& maps, double sign, Plane<const uint16_t> in, Plane<uint16_t> out,
                              int32_t begin, int32_t end) {
  const int32_t width = in.width();
  Scratch<double> lines;
  double *columns = lines.Get(2 * static_cast<uint64_t>(width)), *weights = columns + width;
  for (int32_t y = begin; y < end; ++y) {
    // The copy comes first because pixels of weight 0 or of the other sign are skipped below, and
    // the plane between starts uncleared.
    std::copy_n(in[y], width, out[y]);
    if (y < kReach || y >= in.height() - kReach) continue;
    BuildFocusWeights(maps, y, columns, weights);
    const uint16_t *above = in[y - 2], *middle = in[y], *below = in[y + 2];
    for (int32_t x = kReach; x < width - kReach; ++x) {
      if (weights[x] * sign <= 0) continue;
      const auto three = [x](const uint16_t* row) { return row[x - 2] + 2 * row[x] + row[x + 2]; };
      const double blurred = (three(above) + 2 * three(middle) + three(below)) / 16.0;
      // With 1000 in the middle and a blur of 900, weight 0.5 gives 1050 and -0.5 gives 950.
      out[y][x] = ToInt<uint16_t>((middle[x] - blurred) * weights[x] + middle[x]);
    }
  }
}

ZelError ApplyMXRAWSharpening(const OperationCall& call, const FocusMaps& maps, Plane<uint16_t> plane) {
  constexpr int32_t kStrip = 32;
  const tagZelSize size{static_cast<uint32_t>(plane.width()), static_cast<uint32_t>(plane.height())};
  const auto between = CZelImage::CreateUncleared(size, kZelColorModel_Work, kZelPixelOrder_Planar, true, 16);
  const Plane<uint16_t> softened = between->Samples<uint16_t>(0);
  const auto soften = [&](int32_t begin, int32_t end) {
    ApplyWeightedUnsharpMask(maps, -1, plane, softened, begin, end);
  };
  const auto sharpen = [&](int32_t begin, int32_t end) {
    ApplyWeightedUnsharpMask(maps, 1, softened, plane, begin, end);
  };
  // Softening must be complete before sharpening starts: the second pass reads two rows beyond its
  // strip and overwrites the plane that the first one reads.
  if (const ZelError stop = ReportedRows(call, plane.height(), kStrip, soften, 0, 50); stop != kZelError_None)
    return stop;
  return ReportedRows(call, plane.height(), kStrip, sharpen, 50, 100);
}

// Previews and fast developing are spared the making of the maps.
bool DoesWithoutMaps(const RunValues& values) {
  return values.sequenceType != kZelProcessSequenceType_Normal || values.developQuality == kFastQuality;
}

template <class T>
Plane<T> PartOf(Plane<T> plane, const Rect& part) {
  const tagZelRect r = part.Record();
  return plane.Part(r.x, r.y, r.width, r.height);
}

}  // namespace

bool IsMXRAWSharpeningActive(CZelPropertyServer& run) {
  return run.GetOr(prop::HasDualPhotodiodeImage, 0) != 0 &&
         (run.IsOn(prop::DualPhotodiodeSharpening) || run.IsOn(prop::DualPhotodiodeSharpeningLevel));
}

CPreGammaSharpProc_forMXRAW::CPreGammaSharpProc_forMXRAW(ZelRef<CZelPropertyServer> server)
    : CZelBaseProc(std::move(server), kStepVignettingCorrection) {}

ZelError CPreGammaSharpProc_forMXRAW::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  // Set before the checks, so that the early returns without an error hand the input on.
  SetOutputImage(ZelRef<CZelImage>::Retain(source));
  if (!IsMXRAWSharpeningActive(run())) return kZelError_None;
  const auto* maps = As<CZelImageArray>(run().imageArray.get());
  CZelImage *certainty = ZelFindImageInArray(maps, kImageKind_Certainty),
            *shift = ZelFindImageInArray(maps, kImageKind_Shift);
  if (!certainty || !shift) return DoesWithoutMaps(run().values) ? kZelError_None : kZelError_NotSupported;
  const auto isMap = [](const CZelImage& map) { return map.planeCount == 1 && map.GetBytesPerPixel() == 1; };
  if (!LuminancePlane(*source) || !isMap(*certainty) || !isMap(*shift) ||
      FocusRecord::Of(*certainty).version != FocusRecord::kVersion)
    return kZelError_DataMissing;
  // Kept only once all checks have passed, since Process takes a certainty map as the sign that
  // there is work.
  certainty_ = ZelRef<CZelImage>::Retain(certainty);
  shift_ = ZelRef<CZelImage>::Retain(shift);
  SetOutputImage(OwnPicture(*source));
  return kZelError_None;
}

ZelError CPreGammaSharpProc_forMXRAW::Process(Band& band) {
  if (!certainty_) return kZelError_None;
  CZelImage& picture = *outputImage();
  const auto record = FocusRecord::Of(*certainty_);
  // The origin counts from the corner of the sensor, the place in the maps from that of their valid rectangle.
  const ZelImageAreaRecord sensor = run().GetOr(prop::ImageArea, {});
  const tagZelFPoint origin = run().GetOr(prop::RunOrigin, {});
  // The column of the maps under the picture's first one: with the origin at 100, sensor.x 80, and
  // ValidX 0 for the picture and 4 for the map, it is 24.
  const int64_t x = int64_t{ToInt(origin.x + 0.5)} - sensor.x - picture.ValidX() + certainty_->ValidX();
  const int64_t y = int64_t{ToInt(origin.y + 0.5)} - sensor.y - picture.ValidY() + certainty_->ValidY();
  const Rect inMaps = Rect{x, y, picture.width, picture.height}
                          .Intersect(Rect::Of({certainty_->width, certainty_->height}))
                          .Intersect(Rect::Of({shift_->width, shift_->height}));
  // The weights are divided by the scale, so a record with scale 0 leaves the picture as it is.
  if (inMaps.empty() || record.scale == 0) return kZelError_None;
  const FocusMaps maps{PartOf(certainty_->Samples<const uint8_t>(0), inMaps),
                       PartOf(shift_->Samples<const int8_t>(0), inMaps), record.offset / 1000.0, record.gain / 1000.0,
                       record.scale / 1000.0};
  // The same overlap, seen from the picture: with x = -10 it starts at column 0 of the maps and
  // column 10 of the picture. Pixels outside it are not touched.
  const Rect inPicture{inMaps.x - x, inMaps.y - y, inMaps.width, inMaps.height};
  return ApplyMXRAWSharpening({run(), {}, picture, {}, &band}, maps, PartOf(LuminancePlane(picture), inPicture));
}

}  // namespace zel

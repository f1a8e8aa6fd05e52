/*
 * Reduces a source to a small picture of fixed size without white balance, and derives from it, on
 * demand, a balanced copy with luminance. The shrink step does all its work in Prepare;
 * BalancedShrinkImage later reads the result from the run and leaves it unchanged, so a new white
 * balance needs no new reduction. Both ask the same property whether to smooth, so that each
 * picture is smoothed in just one of the two places. The remaining functions tell which gains the
 * data still lack.
 */
#include "proc/detail/lighting/shrink_image.h"

#include "base/luminance.h"
#include "camera/model_groups.h"
#include "colour/model_blocks.h"
#include "image/resample.h"
#include "proc/colour/luminance_rows.h"
#include "proc/detail/lighting/coarse_planes.h"
#include "proc/detail/lighting/inner_steps.h"
#include "proc/detail/work_planes.h"
#include "proc/lens/vignetting.h"
#include "proc/raw/demosaic/demosaic_half.h"
#include "proc/raw/small_raw_colours.h"
#include "proc/reported_rows.h"
#include "property/image_area_record.h"
#include "run/geometry/lens_correction_geometry.h"

using namespace zel;

namespace {

// The demosaicing leaves the outermost two pixels out; where the sensor has no margin they belong to the photo.
void FillFrame(Plane<uint16_t> plane) {
  constexpr int32_t kFrame = 2;
  const int32_t width = plane.width(), height = plane.height();
  // A plane this small has no inner pixel to copy from and stays as it is.
  if (width <= 2 * kFrame || height <= 2 * kFrame) return;
  // The sides come first, because the rows copied below take their filled ends along and so fill
  // the corners too. At a width of 10, columns 0 and 1 repeat column 2, and columns 8 and 9 repeat
  // column 7.
  for (int32_t y = kFrame; y < height - kFrame; ++y) {
    std::fill_n(plane[y], kFrame, plane[y][kFrame]);
    std::fill_n(plane[y] + width - kFrame, kFrame, plane[y][width - kFrame - 1]);
  }
  for (int32_t y = 0; y < kFrame; ++y) {
    std::copy_n(plane[kFrame], width, plane[y]);
    std::copy_n(plane[height - kFrame - 1], width, plane[height - 1 - y]);
  }
}

ZelRef<CZelImage> ColoursOf(CZelPropertyServer& run, CZelImage& source) {
  if (source.colorModel != kZelColorModel_Mosaic)
    return RunInnerStep<CZelSRAW2RGBYProc>(run, source, CZelSRAW2RGBYProc::Output::Clamped);
  // Gains stay out here, as BalancedShrinkImage applies those of the run; black is taken off
  // first, since a gain would scale it too.
  constexpr ZelHalfDemosaicOptions kQuarter{.reduction = kZelProcessRatio_Quarter,
                                            .applyGains = false,
                                            .subtractBlack = true,
                                            .colours = ZelHalfDemosaicOptions::Colours::RGB};
  auto colours = RunInnerStep<CZelInterpolateHalfProc>(run, source, kQuarter);
  for (uint32_t c = 0; c < 3; ++c) FillFrame(colours->Samples<uint16_t>(c));
  return colours;
}

// Cameras that judge the lighting by themselves do it on the sharper picture.
bool IsKeptSharp(CZelPropertyServer& run) { return run.GetOr(prop::UsesKTOStep, 0) != 0; }

// The shrink image has one shape for all photos; the correction wants round circles.
ZelRef<CZelImage> WithoutVignetting(CZelPropertyServer& run, const CZelImage& shrunk) {
  const bool onSensor = ZelIsGen100GroupModel(run.GetOr(prop::ModelID, 0));
  const ZelImageAreaRecord area = run.GetOr(onSensor ? prop::FullImageArea : prop::ImageArea, {});
  // The longer side of the area gets the width of the shrink image: 480 for an area of 6000 by
  // 4000 is a scale of 0.08 and gives 480 by 320. The 1 keeps an empty area from dividing by zero.
  const double scale = static_cast<double>(shrunk.width) / std::max({area.validWidth, area.validHeight, 1u});
  const auto side = [scale](uint32_t length) { return std::max(RoundToInt<uint32_t>(length * scale), 1u); };
  const auto shaped = shrunk.CreateResizedImage({side(area.validWidth), side(area.validHeight)}, kResample_Linear);
  return RunInnerStep<CZelVignettingCorrectionProc>(run, *shaped, scale);
}

}  // namespace

// A geometry that cannot be calculated counts as no correction rather than as an error.
bool zel::CorrectsVignetting(CZelPropertyServer& run) {
  ZelLensCorrectionGeometry geometry;
  return ZelCalcLensCorrectionGeometry(run, {}, false, {}, &geometry) == kZelError_None && geometry.amount != 0;
}

ZelShrinkRecord ZelShrinkRecord::Of(CZelPropertyServer& run) {
  constexpr uint32_t kLongestSide = 8192;
  ZelShrinkRecord record{};
  const auto isSize = [](tagZelSize size) {
    return std::min(size.width, size.height) > 0 && std::max(size.width, size.height) <= kLongestSide;
  };
  // Both sizes are checked, each side from 1 to 8192, so a caller may use either without a test of
  // its own.
  if (!run.ReadRecord(kZelPropertyModelShadowHighlight, &record) || !isSize(record.size) || !isSize(record.secondSize))
    throw CZelException(kZelError_DataMissing);
  return record;
}

CZelOhyearShrinkProc::CZelOhyearShrinkProc(ZelRef<CZelPropertyServer> server)
    : CZelBaseProc(std::move(server), kStepOhyearShrink) {}

ZelError CZelOhyearShrinkProc::Prepare(CZelImage* input) {
  constexpr uint32_t kSmallest = 8;
  CZelImage* source = sourceImage(input);
  if (!source || !IsPlanar16(*source)) return kZelError_NoInputImage;
  const ZelShrinkRecord record = ZelShrinkRecord::Of(run());
  // Stays black for a mosaic of a few samples, which tells its readers that nothing is left.
  auto shrunk = CZelImage::Create(record.size, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  if (source->ValidWidth() >= kSmallest && source->ValidHeight() >= kSmallest)
    ReducePlanes(*ColoursOf(run(), *source), *shrunk, record.smoothing == 1);
  // Pictures kept sharp are smoothed in BalancedShrinkImage instead; change the two tests
  // together, or a picture is smoothed twice or not at all.
  if (!IsKeptSharp(run()))
    for (uint32_t c = 0; c < 3; ++c) Smooth5x5(shrunk->Samples<uint16_t>(c));
  SetOutputImage(std::move(shrunk));
  return kZelError_None;
}

ZelRef<CZelImage> zel::BalancedShrinkImage(CZelPropertyServer& run, bool correctVignetting) {
  if (!run.shrinkImage) throw CZelException(kZelError_PartMissing);
  const CZelImage& shrunk = *run.shrinkImage;
  auto balanced = CZelImage::CreateLike(shrunk, kZelColorModel_RGBPlus, kZelPixelOrder_Planar, true, 16);
  const CellValues cells = run.GetOr(prop::RunWhiteBalanceGains, CellValues::Same(1024));
  const int32_t gains[] = {cells.red, cells.green(), cells.blue};
  for (uint32_t c = 0; c < 3; ++c) {
    const Plane<const uint16_t> from = shrunk.Samples<const uint16_t>(c);
    const Plane<uint16_t> to = balanced->Samples<uint16_t>(c);
    // Limited to 16 bits, the gain times a sample is at most 65535 * 65535, which still fits into
    // 32 unsigned bits; a negative gain becomes 0.
    const uint32_t gain = Clamp16(gains[c]);
    ForEachRow(to.height(), [&](int32_t y) {
      // A sample of 20000 with a gain of 2048 would be 40000 and stops at 32767, the white of 15
      // bits.
      std::transform(from[y], from[y] + to.width(), to[y],
                     [gain](uint16_t sample) { return static_cast<uint16_t>(std::min(sample * gain >> 10, 32767u)); });
    });
    if (IsKeptSharp(run)) Smooth5x5(to);
  }
  // Luminance has to wait until all three colours are balanced and smoothed, for it is made from
  // their final rows.
  ForEachRow(static_cast<int32_t>(shrunk.height), [&](int32_t y) {
    const auto row = [&](uint32_t c) { return balanced->Samples<uint16_t>(c)[y]; };
    FillLuminance(row(0), row(1), row(2), row(3), static_cast<int32_t>(shrunk.width));
  });
  // The corrected picture has the shape of the photo, so callers must take the size from the
  // result and not from the shrink image.
  return correctVignetting && CorrectsVignetting(run) ? WithoutVignetting(run, *balanced) : balanced;
}

std::array<double, 3> zel::MissingGains(CZelPropertyServer& run) {
  const CellValues unity = CellValues::Same(1024);
  const CellValues wanted = run.GetOr(prop::RunWhiteBalanceGains, unity);
  // Data of reduced size count as having no balance yet, so all of the wanted gains are missing.
  const CellValues applied = run.GetOr(prop::IsSmallRaw, 0) == 1 ? unity : ReadRunGains(run, unity);
  // Wanted 2048 over applied 1024 leaves 2. A gain of 0 or less on either side gives 1, so the
  // results are above 0 and can be divided by.
  const auto missing = [](double has, double wants) { return has > 0 && wants > 0 ? wants / has : 1.0; };
  return {missing(applied.red, wanted.red), missing(applied.green(), wanted.green()),
          missing(applied.blue, wanted.blue)};
}

double zel::MissingBalance(CZelPropertyServer& run) {
  const auto [red, green, blue] = MissingGains(run);
  // Grey that is 1 in each channel after the gains was 1 / gain before them, so the quotient
  // compares its luminance after and before.
  return Luminance(1, 1, 1) / Luminance(1 / red, 1 / green, 1 / blue);
}

#include "proc/lens/distortion.h"

#include <cmath>

#include "base/numbers.h"
#include "base/rotation.h"
#include "camera/model_groups.h"
#include "proc/step_pictures.h"
#include "run/geometry/output_geometry.h"

using namespace zel;

namespace {

tagZelFPoint SizeOf(CZelPropertyServer& run, Property<tagZelSize> property, ZelSizeIndex index) {
  const tagZelSize size = run.Require(property, index);
  return {static_cast<double>(size.width), static_cast<double>(size.height)};
}
tagZelFPoint SizeAt(CZelPropertyServer& run, ZelSizeIndex index) {
  return SizeOf(run, ZelSizePropertyOfSource(run.values.imageSource), index);
}

double FineRotationOf(CZelPropertyServer& run) {
  const double degrees = run.GetOr(prop::FineRotation, 0);
  return std::isfinite(degrees) ? degrees : 0;
}

// The requested rectangle in the frame of the picture before its quarter turn.
Rect UnturnedRequest(CZelPropertyServer& run) {
  const tagZelFPoint shown = SizeAt(run, kZelSizeIndex_Full);
  const tagZelRect& asked = run.values.sourceRect;
  return Rect{asked.x, asked.y, static_cast<uint32_t>(asked.width), static_cast<uint32_t>(asked.height)}.Turned(
      {ToInt(shown.x), ToInt(shown.y)}, -ZelNormalizeAngle360(run.GetOr(prop::Orientation, 0)));
}

// From a picture of `size` that shows `asked` to the whole source, whose first pixel reaches from 0 to 1.
PictureMapping MappingToSource(CZelPropertyServer& run, const LensMap& lens, const Rect& asked, tagZelSize size) {
  const tagZelFPoint turned = SizeAt(run, kZelSizeIndex_LensAndFineAngle),
                     corrected = SizeAt(run, kZelSizeIndex_LensOnly);
  const tagZelFPoint captured = SizeAt(run, kZelSizeIndex_Stored);
  // The lens counts in pixels of the full view, also where a thumbnail is developed.
  const double enlarged = lens.scales.empty() ? 1 : SizeOf(run, prop::TrimmedSize, kZelSizeIndex_Stored).x / captured.x;
  const double k = enlarged / lens.zoom, t = DegreesToRadians(-FineRotationOf(run));
  const double c = std::cos(t) * k, s = std::sin(t) * k;
  const double stepX = static_cast<double>(asked.width) / size.width,
               stepY = static_cast<double>(asked.height) / size.height;
  const double left = static_cast<double>(asked.x) + 0.5 * stepX - turned.x / 2;
  const double top = static_cast<double>(asked.y) + 0.5 * stepY - turned.y / 2;

  constexpr tagZelFRect kEverywhere{-1e9, -1e9, 2e9, 2e9};
  // A frame that is not turned has no corners to be black.
  const tagZelFRect frame{-corrected.x / 2 * k - lens.centre.x, -corrected.y / 2 * k - lens.centre.y, corrected.x * k,
                          corrected.y * k};
  // Only lenses with a choice of modes may leave parts of their frame empty. With others the frame was made to fit,
  // and misses the edge of the source by a rounding at most.
  const bool mayBeEmpty = run.GetOr(prop::HasDistortionModes, 0) == 1;
  return {.start = {c * left - s * top - lens.centre.x, s * left + c * top - lens.centre.y},
          .column = {c * stepX, s * stepX},
          .row = {-s * stepY, c * stepY},
          .frame = t == 0 ? kEverywhere : frame,
          .scales = lens.scales.lookup(),
          .centre = {captured.x / 2 + lens.centre.x / enlarged, captured.y / 2 + lens.centre.y / enlarged},
          .pixels = {1 / enlarged, 1 / enlarged},
          .seen = mayBeEmpty ? tagZelFRect{-1, -1, captured.x + 2, captured.y + 2} : kEverywhere};
}

// Makes `mapping` lead to the samples of a picture that shows `area` of the source in `size` pixels.
void AimAtPicture(PictureMapping& mapping, const tagZelFRect& area, const tagZelFPoint& size) {
  const double x = size.x / area.width, y = size.y / area.height;
  const tagZelFRect seen = mapping.seen;
  mapping.centre = {(mapping.centre.x - area.x) * x - 0.5, (mapping.centre.y - area.y) * y - 0.5};
  mapping.pixels = {mapping.pixels.x * x, mapping.pixels.y * y};
  mapping.seen = {(seen.x - area.x) * x - 0.5, (seen.y - area.y) * y - 0.5, seen.width * x, seen.height * y};
}

// Six taps for pictures that are looked at closely.
Interpolation InterpolationOf(CZelPropertyServer& run, const LensMap& lens) {
  const RunValues& values = run.values;
  if (run.GetOr(prop::IsLegacyEngineModel, 0) != 0 ||
      (values.imageSource == kZelImageSrc_FullView && run.GetOr(prop::RawSizeCode, 1) != 1))
    return Interpolation::Bilinear;
  const bool small = values.imageSource == kZelImageSrc_Thumbnail || values.imageSource == kZelImageSrc_DCFThumbnail ||
                     values.ratio != kZelProcessRatio_Full;
  const bool sharp = lens.fromCameraCurves || !(small || HasPlainSmallRaw(run.GetOr(prop::ModelID, 0)));
  return sharp ? Interpolation::SixTaps : Interpolation::Bilinear;
}

}  // namespace

ZelError CZelDistortionCorrectionProc::IsNeeded(CZelPropertyServer& run, bool& needed) {
  return Guarded([&] {
    needed = !LensMap::Of(run).scales.empty() || FineRotationOf(run) != 0;
    return kZelError_None;
  });
}

std::optional<tagZelFRect> CZelDistortionCorrectionProc::AreaBehindLens(CZelPropertyServer& run) {
  const LensMap lens = LensMap::Of(run);
  if (lens.scales.empty()) return std::nullopt;
  // A lens bends edges gently; the area gets a margin for the taps anyway.
  constexpr uint32_t kSteps = 128;
  const PictureMapping mapping = MappingToSource(run, lens, UnturnedRequest(run), {kSteps, kSteps});
  const tagZelFPoint captured = SizeAt(run, kZelSizeIndex_Stored);
  tagZelFPoint least = captured, most{};
  for (uint32_t step = 0; step <= kSteps; ++step) {
    const double along = step - 0.5, first = -0.5, last = kSteps - 0.5;
    for (const auto& [x, y] : {std::pair{along, first}, {along, last}, {first, along}, {last, along}}) {
      const tagZelFPoint q = mapping.PointOf(x, y), place = mapping.PlaceOf(q, mapping.scales.At(mapping.LengthOf(q)));
      const double across = std::clamp(place.x, 0.0, captured.x), down = std::clamp(place.y, 0.0, captured.y);
      least = {std::min(least.x, across), std::min(least.y, down)};
      most = {std::max(most.x, across), std::max(most.y, down)};
    }
  }
  return tagZelFRect{least.x, least.y, most.x - least.x, most.y - least.y};
}

ZelError CZelDistortionCorrectionProc::Prepare(CZelImage* input) {
  CZelImage* given = sourceImage(input);
  if (!given) return kZelError_NoInputImage;
  source_ = PlanarPicture(*given);
  if (area_.width <= 0 || area_.height <= 0 || source_->ValidWidth() == 0 || source_->ValidHeight() == 0)
    return kZelError_PartMissing;
  const Rect asked = UnturnedRequest(run());
  const auto side = [&](int64_t length) {
    return static_cast<uint32_t>(std::max(ToInt(static_cast<double>(length) * run().values.requestScale + 0.5), 1));
  };
  const tagZelSize size{side(asked.width), side(asked.height)};
  auto output =
      CZelImage::CreateUncleared(size, source_->colorModel, kZelPixelOrder_Planar, true, source_->bitsPerSample);
  output->CopyAttributes(*source_);
  output->SetValidRect(0, 0, size.width, size.height);
  output->workingCopy = 1;
  SetOutputImage(std::move(output));

  lens_ = LensMap::Of(run());
  interpolation_ = InterpolationOf(run(), lens_);
  mapping_ = MappingToSource(run(), lens_, asked, size);
  AimAtPicture(mapping_, area_, {source_->validRect.width, source_->validRect.height});
  return kZelError_None;
}

template <class T>
ZelError CZelDistortionCorrectionProc::Sample(Band& band) const {
  MappedPlanes<T> planes;
  planes.count = static_cast<int32_t>(std::min(source_->planeCount, 4u));
  for (int32_t c = 0; c < planes.count; ++c) {
    planes.from[c] =
        source_->Samples<const T>(static_cast<uint32_t>(c))
            .Part(static_cast<int32_t>(source_->ValidX()), static_cast<int32_t>(source_->ValidY()),
                  static_cast<int32_t>(source_->ValidWidth()), static_cast<int32_t>(source_->ValidHeight()));
    planes.to[c] = band.out<T>(c);
  }
  constexpr int32_t kStrip = 32;
  for (int32_t top = band.top(); top < band.bottom(); top += kStrip) {
    const int32_t bottom = std::min(top + kStrip, band.bottom());
    SampleMappedRows(planes, mapping_, interpolation_, top, bottom);
    for (int32_t y = top; y < bottom; ++y) Check(band.ReportRow(y));
  }
  return kZelError_None;
}

ZelError CZelDistortionCorrectionProc::Process(Band& band) {
  return source_->bitsPerSample == 8 ? Sample<uint8_t>(band) : Sample<uint16_t>(band);
}

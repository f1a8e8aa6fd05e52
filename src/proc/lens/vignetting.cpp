#include "proc/lens/vignetting.h"

#include "base/debug_print.h"
#include "base/prefetch.h"
#include "base/scratch.h"
#include "camera/model_groups.h"
#include "core/plain_text.h"
#include "core/resource_files.h"
#include "lens/debug_config.h"
#include "lens/lens_records.h"
#include "lens/optical_centre.h"
#include "lens/radial_distortion.h"
#include "proc/lens/radial_gain.h"
#include "proc/step_pictures.h"
#include "property/process_wide.h"
#include "run/geometry/lens_correction_geometry.h"

using namespace zel;

namespace {

// "prs/coeff.txt" has lines like "G_H 0.25": how far the centre of the light lies to the right, in millimetres.
tagZelFPoint ReadVignettingCenterCoefficients() {
  tagZelFPoint shift{};
  const auto file = ReadWholeFile(ResourceFile(u"prs", u"coeff.txt"));
  if (!file) return shift;
  for (const std::string_view line : SplitLines(TextOf(*file))) {
    TextScanner text(TrimBlanks(line));
    const auto takeToken = [&text](std::string_view token) {
      if (!text.Take(token)) return false;
      const size_t behind = text.rest().size();
      while (text.Take(" ") || text.Take(",") || text.Take("_")) continue;
      return text.rest().size() < behind;
    };
    if (!takeToken("G")) continue;
    if (double* axis = takeToken("H") ? &shift.x : takeToken("V") ? &shift.y : nullptr)
      *axis = text.Number().value_or(*axis);
  }
  return shift;
}

// As this one lens was made, or as the people who measure it set it: in millimetres, to the right and upwards.
tagZelFPoint LightCentreOfLens(CZelPropertyServer& run, const std::optional<ZelLensDebugSettings>& debug) {
  if (ZelIsLensDebuggingOn()) {
    const tagZelFPoint listed = ReadVignettingCenterCoefficients();
    return debug ? tagZelFPoint{listed.x + debug->shiftX, listed.y + debug->shiftY} : listed;
  }
  const ZelLensManuCorrection made = run.GetOr(prop::LensManufacturingCorrection, {});
  const bool counts = made.valid == 1 && !run.IsOn(prop::LensCorrectionOffsets);
  return counts ? tagZelFPoint{made.G_H, made.G_V} : tagZelFPoint{};
}

// In millimetres, to the right and downwards: the mosaic has the pixels of the sensor at every RAW size, the offsets do
// not.
tagZelFPoint MovedCentre(CZelPropertyServer& run) {
  const double pitch = PixelPitchOf(run);
  const tagZelFPoint pixels =
      MovedOpticalCentre(run, LensGeometry::Of(run, run.processData()), &ZelLensCorrectionOffsets::vignetting);
  tagZelFPoint moved{pixels.x * pitch, pixels.y * pitch};
  if (ZelIsRecentCompactModel(run.GetOr(prop::ModelID, 0))) {
    const double sensorPitch = PitchInMillimetres(run.GetOr(prop::RecordedPixelPitch, 0));
    for (const auto& [x, y] : run.GetOr(prop::VignettingCenterShift, {}).pairs)
      moved.x += x * sensorPitch, moved.y += y * sensorPitch;
  }
  return moved;
}

double GainFor(double illumination, double amount) {
  return illumination > 0 ? 1 + amount * (1 / illumination - 1) : 1;
}

// What recent compact cameras correct in any case; empty for others.
std::vector<double> MakerNoteGains(CZelPropertyServer& run) {
  if (!ZelIsRecentCompactModel(run.GetOr(prop::ModelID, 0)) || run.GetOr(prop::HasVignettingCurve, 0) == 0) return {};
  std::vector<double> gains(4096);
  const auto bytes = static_cast<uint32_t>(gains.size() * sizeof(double));
  if (run.GetPropertyData(kZelPropertyVignettingGains, 0, bytes, gains.data()) != kZelError_None) return {};
  return gains;
}

RadialTable GainTable(CZelPropertyServer& run, const ZelLensCorrectionGeometry& geometry, double percent) {
  const double amount = ToInt(percent * 1024 / 100 + 0.5) / 1024.0;
  if (const auto& byPixel = geometry.vignettingTable; byPixel.size() >= 2)
    return {byPixel.size(), 1.0, [&](size_t i) { return GainFor(byPixel[i], amount); }};
  if (!geometry.lensTable) throw CZelException(kZelError_NotInitialized);
  if (!(geometry.pitch > 0)) throw CZelException(kZelError_NotSupported);  // nothing tells where a pixel lies
  const ByteView light = geometry.lensTable->view();
  const std::vector<double> first = MakerNoteGains(run);
  return {light.size() / sizeof(int32_t), LensSteps(geometry.pitch / geometry.scale), [&](size_t i) {
            const double gain = GainFor(light.Get<int32_t>(i * sizeof(int32_t)) / 1e6, amount);
            return first.empty() ? gain : gain * first[std::min(i, first.size() - 1)];
          }};
}

bool HoldsLight(const CZelImage& picture) {
  const uint32_t model = picture.colorModel;
  return picture.bitsPerSample == 16 && (model == kZelColorModel_Mosaic || model == kZelColorModel_RGB ||
                                         model == kZelColorModel_BGR || model == kZelColorModel_RGBPlus);
}

}  // namespace

VignettingGains::VignettingGains(CZelPropertyServer& run, tagZelFPoint corner, bool mosaic,
                                 std::optional<double> scale) {
  ZelLensCorrectionGeometry geometry;
  Check(ZelCalcLensCorrectionGeometry(run, corner, mosaic, scale, &geometry));
  if (geometry.amount == 0) return;

  const auto debug = ActiveLensDebugSettings();
  const double weight = debug && debug->vignettingDataWeight != 0 ? 100.0 / debug->vignettingDataWeight : 1;
  table_ = GainTable(run, geometry, geometry.amount * weight);

  tagZelFPoint shift{};
  if (geometry.pitch > 0) {
    const tagZelFPoint moved = MovedCentre(run), own = LightCentreOfLens(run, debug);
    shift = {(moved.x + own.x) / geometry.pitch, (moved.y - own.y) / geometry.pitch};
    if (ZelIsLensDebuggingOn())
      ZelDebugPrint("[LENS_MANU_DEBUG] VignettingCenterShift = (%lf, %lf)\n", own.x / geometry.pitch * geometry.scale,
                    own.y / geometry.pitch * geometry.scale);
  }
  const auto axis = [&](double origin, double centre, double moved) {
    constexpr double kFarOutside = 1 << 22;
    const double place = moved * geometry.scale - origin - centre;
    return std::isnan(place) ? 0 : std::clamp(place, -kFarOutside, kFarOutside);
  };
  centre_ = {axis(geometry.origin.x, geometry.centre.x, shift.x), axis(geometry.origin.y, geometry.centre.y, shift.y)};
}

void VignettingGains::FillRow(int32_t y, float* gains, int32_t width) const {
  RadialGainsOfRow(table_.lookup(), static_cast<float>(-centre_.x), static_cast<float>(y - centre_.y), gains, width);
}

CZelVignettingCorrectionProc::CZelVignettingCorrectionProc(ZelRef<CZelPropertyServer> server,
                                                           std::optional<double> scale)
    : CZelBaseProc(std::move(server), kStepVignettingCorrection), scale_(scale) {
  bands.banding = true;
}

ZelError CZelVignettingCorrectionProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  const bool mosaic = source->colorModel == kZelColorModel_Mosaic;
  gains_ = {run(), {source->validRect.x, source->validRect.y}, mosaic, scale_};
  if (gains_.empty()) {
    SetOutputImage(ZelRef<CZelImage>::Retain(source));
    return kZelError_None;
  }
  if (!HoldsLight(*source)) return kZelError_NotSupported;

  // The newest cameras come here with their white balance, which took black off.
  if (mosaic && !ZelIsGen100GroupModel(run().GetOr(prop::ModelID, 0))) black_ = run().GetOr(prop::RawBlackLevels, {});

  auto [picture, inPlace] = InPlaceOrCopy(*source, true);
  inPlace_ = inPlace;
  SetOutputImage(std::move(picture));
  return kZelError_None;
}

void CZelVignettingCorrectionProc::CorrectRow(Band& band, int32_t y, const float* gains) const {
  const CZelImage& picture = *outputImage();
  if (picture.colorModel == kZelColorModel_Mosaic) {
    const auto level = [](int32_t black) { return std::clamp(black, 0, 32767); };
    int16_t* out = band.out<int16_t>(0)[y];
    ApplyGainsAboveBlack(gains, inPlace_ ? out : band.in<int16_t>(0)[y], out, band.right(),
                         level(y & 1 ? black_.blue : black_.green1), level(y & 1 ? black_.green1 : black_.red));
    return;
  }
  // Luminance is a sum of the colours, so it takes the same gain.
  for (int channel = 0; channel < static_cast<int>(picture.channels); ++channel) {
    const Plane<const uint16_t> in = inPlace_ ? band.out(channel) : band.in(channel);
    Prefetch(in.ClampedRow(y + 1), band.right());
    ApplyGains(gains, in[y], band.out(channel)[y], band.right());
  }
}

ZelError CZelVignettingCorrectionProc::Process(Band& band) {
  if (gains_.empty()) return kZelError_None;
  Scratch<float> row;
  float* const gains = row.Get(static_cast<uint64_t>(band.right()));
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    gains_.FillRow(y, gains, band.right());
    CorrectRow(band, y, gains);
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}

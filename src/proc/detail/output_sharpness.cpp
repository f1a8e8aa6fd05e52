/*
 * Works out how much a picture is to be sharpened and runs SharpenLuminance on its valid area.
 * Prepare gets the amount from the settings of the run and chooses the output: the source itself
 * if there is nothing to do, otherwise a picture to write to. It leaves amount_ and inPlace_ for
 * Process, so it has to run first.
 */
#include "proc/detail/output_sharpness.h"

#include "base/numbers.h"
#include "camera/model_table.h"
#include "proc/detail/luminance_sharpening.h"
#include "proc/step_pictures.h"
#include "run/develop_predicates.h"

using namespace zel;

namespace {

double ScaleOf(const RunValues& values) {
  switch (values.ratio) {
    case kZelProcessRatio_Full:
      return 1.0;
    case kZelProcessRatio_Half:
      return 0.8;
    case kZelProcessRatio_Quarter:
      return 0.6;
    case kZelProcessRatio_Eighth:
      return 0.4;
    default:
      return std::min(values.freeScale, 1.0);
  }
}

}  // namespace

int32_t zel::OutputSharpnessAmount(CZelPropertyServer& run) {
  if (run.StateOf(prop::SharpnessMode) == 0) return 0;
  const RunValues& values = run.values;
  const bool raw = DevelopsRaw(run);
  const bool thumbnail =
      values.imageSource == kZelImageSrc_Thumbnail || values.imageSource == kZelImageSrc_DCFThumbnail;

  // Stays 0, which means no sharpening, unless the mode is kSharpenPicture or a raw picture is
  // developed as a thumbnail or at reduced quality.
  double strength = 0;
  if (run.GetOr(prop::SharpnessMode, 0) == kSharpenPicture)
    strength = run.GetOr(prop::OutputSharpness, 0);
  else if (raw && (values.imageSource == kZelImageSrc_Thumbnail || values.developQuality == kReducedQuality))
    strength = run.GetOr(prop::SharpnessStrength, 0);
  const uint32_t model = GetModelIndex(run.GetOr(prop::ModelID, 0));
  const double full = strength * (model == 25 || model == 27 || model == 37 ? 40 : 50);
  if (full == 0) return 0;

  double scale = ScaleOf(values);
  if (thumbnail) scale *= raw && ZelIsExtendedISO(run.GetOr(prop::ISOSpeed, 0)) ? 0.5 : 0.125;
  // The scale counts squared: half size keeps 0.8 * 0.8 = 64 % of the amount, and a factor of
  // 0.125 for thumbnails leaves 1/64. The limits are those of SharpenLuminance.
  return std::clamp(ToInt(scale * scale * full + 0.5), -32767, 32767);
}

CZelSharpnessProc::CZelSharpnessProc(ZelRef<CZelPropertyServer> server)
    : CZelBaseProc(std::move(server), kStepSharpness) {}

ZelError CZelSharpnessProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  // SharpenLuminance would only copy pictures this small, so they are passed on like those with
  // amount 0.
  amount_ = source->ValidWidth() < 3 || source->ValidHeight() < 3 ? 0 : OutputSharpnessAmount(run());
  if (amount_ == 0) {
    SetOutputImage(ZelRef<CZelImage>::Retain(source));
    return kZelError_None;
  }
  // Comes after the check for 0, so that pictures of other colour models still pass when nothing
  // is to be sharpened.
  if (source->colorModel != kZelColorModel_RGB && source->colorModel != kZelColorModel_BGR)
    return kZelError_NotSupported;
  const bool whole = source->ValidWidth() == source->width && source->ValidHeight() == source->height;
  auto [picture, inPlace] = InPlaceOrCopy(*source, whole);
  inPlace_ = inPlace;
  SetOutputImage(std::move(picture));
  return kZelError_None;
}

template <class T>
ZelError CZelSharpnessProc::Sharpen(Band& band) const {
  std::array<int, 3> channels;
  const CZelImage& picture = *outputImage();
  if (!FindColourChannels(picture, channels)) return kZelError_NotSupported;
  const auto x = static_cast<int32_t>(picture.ValidX()), y = static_cast<int32_t>(picture.ValidY());
  const auto width = static_cast<int32_t>(picture.ValidWidth()), height = static_cast<int32_t>(picture.ValidHeight());
  ColourPlanes<T> to;
  ColourPlanes<const T> from;
  for (size_t c = 0; c < 3; ++c) {
    to[c] = band.out<T>(channels[c]).Part(x, y, width, height);
    // In place, the samples to read are those already in the output planes.
    from[c] = inPlace_ ? Plane<const T>(to[c]) : band.in<T>(channels[c]).Part(x, y, width, height);
  }
  return SharpenLuminance(from, to, amount_);
}

// One band: the filter spreads over the workers by itself.
ZelError CZelSharpnessProc::Process(Band& band) {
  // The output is the source itself in this case, so nothing may be written to it.
  if (amount_ == 0) return kZelError_None;
  return outputImage()->bitsPerSample == 8 ? Sharpen<uint8_t>(band) : Sharpen<uint16_t>(band);
}

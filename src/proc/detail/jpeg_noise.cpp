#include "proc/detail/jpeg_noise.h"

#include "proc/detail/chrominance_noise.h"
#include "proc/detail/luminance_noise.h"
#include "proc/step_pictures.h"

using namespace zel;

CZelJpegNRProc::CZelJpegNRProc(ZelRef<CZelPropertyServer> server) : CZelBaseProc(std::move(server), kStepJpegNR) {}

ZelError CZelJpegNRProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  luminance_ = run().GetOr(prop::LuminanceNoiseReduction, 0);
  chrominance_ = run().GetOr(prop::ChrominanceNoiseReduction, 0);
  active_ =
      (luminance_ > 0 || chrominance_ > 0) && source->width >= kLeastNoiseSize && source->height >= kLeastNoiseSize;
  if (!active_) {
    SetOutputImage(ZelRef<CZelImage>::Retain(source));
    return kZelError_None;
  }
  std::array<int, 3> channels;
  if (!FindColourChannels(*source, channels)) return kZelError_NullPointer;
  SetOutputImage(OwnPicture(*PlanarPicture(*source)));
  return kZelError_None;
}

ZelError CZelJpegNRProc::Reduce(CZelImage& picture, Band& band) const {
  std::array<int, 3> channels;
  if (!FindColourChannels(picture, channels)) return kZelError_NullPointer;
  ColourPlanes<uint16_t> planes;
  for (size_t c = 0; c < 3; ++c) planes[c] = picture.Samples<uint16_t>(static_cast<uint32_t>(channels[c]));
  if (luminance_ > 0)
    if (const ZelError error = ReduceLuminanceNoise(planes, luminance_); error != kZelError_None) return error;
  if (const ZelError error = band.ReportPercent(50); error != kZelError_None) return error;
  const bool grey = channels[0] == channels[1];
  return chrominance_ > 0 && !grey ? ReduceChrominanceNoise(planes, chrominance_) : kZelError_None;
}

// One band: the filters spread over the workers by themselves. They work on 16 bits.
ZelError CZelJpegNRProc::Process(Band& band) {
  if (!active_) return kZelError_None;
  CZelImage& output = *outputImage();
  if (output.bitsPerSample == 16) return Reduce(output, band);
  const auto wide = output.CreateConverted16Bit();
  if (const ZelError error = Reduce(*wide, band); error != kZelError_None) return error;
  auto narrow = wide->CreateConverted8Bit();
  narrow->workingCopy = 1;
  SetOutputImage(std::move(narrow));
  return kZelError_None;
}

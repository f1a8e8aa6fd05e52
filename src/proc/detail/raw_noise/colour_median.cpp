/*
 * Runs a median filter over the red and blue planes, guided by green, and copies the other planes.
 * Prepare settles whether there is work and which planes are meant; Process does nothing when the
 * input was handed on.
 */
#include "proc/detail/raw_noise/colour_median.h"

#include <algorithm>

#include "proc/detail/raw_noise/medians.h"
#include "proc/step_pictures.h"

using namespace zel;

ZelError CZelMedianProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  const uint32_t quality = run().values.developQuality;
  // FindColourChannels has to come before the comparison, since it fills channels_. A picture
  // where it finds no colours is handed on, not refused.
  works_ = quality != kReducedQuality && quality != 4 && run().GetOr(prop::RawSizeCode, 1) == 1 &&
           FindColourChannels(*source, channels_) && channels_[0] != channels_[1];
  if (!works_) {
    SetOutputImage(ZelRef<CZelImage>::Retain(source));
    return kZelError_None;
  }
  if (!source->IsPlanar() || source->bitsPerSample != 16) return kZelError_NotSupported;
  SetOutputImage(NewWorkingPicture(*source, source->colorModel));
  bands.banding = true;
  return kZelError_None;
}

ZelError CZelMedianProc::Process(Band& band) {
  if (!works_) return kZelError_None;
  const Plane<const int16_t> green = band.in<int16_t>(1);
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    for (int c = 0; c < static_cast<int>(outputImage()->planeCount); ++c) {
      const Plane<const int16_t> in = band.in<int16_t>(c);
      int16_t* out = band.out<int16_t>(c)[y];
      if (c == channels_[0] || c == channels_[2]) {
        // In the top row y - 1 is -1, hence ClampedRow for the neighbours.
        MedianFilterRow({in.ClampedRow(y - 1), in[y], in.ClampedRow(y + 1)},
                        {green.ClampedRow(y - 1), green[y], green.ClampedRow(y + 1)}, in.width(), out);
      } else {
        std::copy_n(in[y], in.width(), out);
      }
    }
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}

#include "proc/lens/quarter_turn.h"

#include <utility>

#include "image/rotate_plane.h"

using namespace zel;

ZelError CZel90RotationProc::Prepare(CZelImage* input) {
  source_ = ZelRef<CZelImage>::Retain(sourceImage(input));
  if (!source_) return kZelError_NoInputImage;
  angle_ = run().GetOr(prop::Orientation, 0);
  tagZelSize size{source_->ValidWidth(), source_->ValidHeight()};
  if (angle_ == 90 || angle_ == 270) std::swap(size.width, size.height);
  auto output =
      CZelImage::CreateUncleared(size, source_->colorModel, source_->pixelOrder, true, source_->bitsPerSample);
  output->CopyAttributes(*source_);
  output->SetValidRect(0, 0, size.width, size.height);
  output->workingCopy = 1;
  SetOutputImage(std::move(output));
  return kZelError_None;
}

// One band: the kernel spreads over the workers by itself.
ZelError CZel90RotationProc::Process(Band& band) {
  CZelImage& output = *outputImage();
  const tagZelSize from{source_->ValidWidth(), source_->ValidHeight()}, to{output.width, output.height};
  const tagZelPoint corner{static_cast<int32_t>(source_->ValidX()), static_cast<int32_t>(source_->ValidY())};
  for (uint32_t p = 0; p < output.planeCount; ++p) {
    if (!source_->planes[p] || !output.planes[p]) continue;
    if (const ZelError error = ZelRotatePlaneRightAngle({source_->planes[p], source_->rowBytes, from, corner},
                                                        {output.planes[p], output.rowBytes, to, {0, 0}}, angle_,
                                                        output.GetBytesPerPixel());
        error != kZelError_None)
      return error;
    if (const ZelError error = band.ReportPercent((p + 1) * 100.0 / output.planeCount); error != kZelError_None)
      return error;
  }
  return kZelError_None;
}

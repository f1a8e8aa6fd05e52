// RAW data at half of their size and less, and the small picture in colour that RAW files hold.
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "camera/request_names.h"
#include "pipeline/finish_geometry.h"
#include "pipeline/fixed_chains.h"
#include "pipeline/raw_develop_server.h"
#include "run/geometry/output_geometry.h"

using namespace zel;

using Image = CZelDevelopServer::Image;

namespace {

double Ratio(uint32_t part, int32_t whole) {
  return whole == 0 ? 1.0 : part / static_cast<double>(static_cast<uint32_t>(whole));
}

// By how much a request reduces each side of the unturned photo, and the one scale at which steps find the place of a
// pixel.
struct Reduction {
  double x, y, scale;

  explicit Reduction(CZelPropertyServer& run) {
    const tagZelRect& rect = run.values.sourceRect;
    x = Ratio(run.values.outputSize.width, rect.width);
    y = Ratio(run.values.outputSize.height, rect.height);
    scale = rect.width >= rect.height ? x : y;  // rounding changes the longer side least
    const bool rounded = std::abs(rect.width * (x - scale)) <= 1 && std::abs(rect.height * (y - scale)) <= 1;
    if (!rounded) x = y = scale = std::max(x, y);  // the finish stretches the picture
    if (run.GetOr(prop::Orientation, 0) % 180 != 0) std::swap(x, y);
  }
};

}  // namespace

// ---- half size and less ----

const CZelRawDevelopServer::Graphs& CZelDevelopServerRawReductionImage::graphs() const {
  static constexpr Graphs kGraphs{{kRAWHalf, kRAWHalfDv},
                                  {kRAWHalfExpComposite1st, kRAWHalfDvExpComposite1st},
                                  {kRAWHalfExpComposite2nd, kRAWHalfDvExpComposite2nd},
                                  {kRAWHalfFast1st, kRAWHalfDvFast1st},
                                  {kRAWHalfFast2nd, kRAWHalfDvFast2nd}};
  return kGraphs;
}

// The later stages of a preview work in the size of their output.
double CZelDevelopServerRawReductionImage::GetOutputScale() const {
  const RunValues& values = run().values;
  return ZelIsFastPreviewLaterLevel(values.sequenceType, values.level) ? Reduction(run()).scale
                                                                       : CZelDevelopServer::GetOutputScale();
}

Image CZelDevelopServerRawReductionImage::CropForSecondStage(const Work& work, CZelImage& input) {
  const double s = input.scale;
  const Reduction reduction(run());
  if (input.ValidWidth() == 0 || input.ValidHeight() == 0) throw CZelException(kZelError_OutOfMemory);
  tagZelRect part = FindArea(input, work.area, s);
  const tagZelSize size{std::max(ToInt<uint32_t>(part.width * reduction.x / s + 0.5), 1u),
                        std::max(ToInt<uint32_t>(part.height * reduction.y / s + 0.5), 1u)};
  Image image = input.CreatePartialImageWithResize(part, size, CZelImage::kAutomaticMode, true);
  image->workingCopy = 1;
  image->scale = reduction.scale;
  image->processRatio = kZelProcessRatio_Unknown;
  WorkAtScale(reduction.scale);
  return image;
}

Image CZelDevelopServerRawReductionImage::ProcessCopyStamp(const Work& work) {
  if (work.level == kZelProcessLV_1st || work.level == kZelProcessLV_2nd) throw CZelException(kZelError_NotSupported);
  return ResizeToOutputSize(CorrectDistortionAndRotate(server(), CropDecodedImage(work.input, work.area)));
}

Image CZelDevelopServerRawReductionImage::ProcessPartAdjustment(const Work& work) {
  if (work.level == kZelProcessLV_1st || work.level == kZelProcessLV_2nd) throw CZelException(kZelError_NotSupported);
  return AdjustParts(work);
}

// ---- thumbnails ----

const CZelRawDevelopServer::Graphs& CZelDevelopServerRawThumbnail::graphs() const {
  static constexpr Graphs kGraphs{{kRAWThumbnail, kRAWDvThumbnail},
                                  {kRAWThumbnailExpComposite1st, kRAWThumbnailExpComposite1st},
                                  {kRAWThumbnailExpComposite2nd, kRAWDvThumbnailExpComposite2nd},
                                  {kRAWThumbnailFast1st, kRAWThumbnailFast1st},
                                  {kRAWThumbnailFast2nd, kRAWDvThumbnailFast2nd}};
  return kGraphs;
}

// The thumbnails of most cameras are decoded at the ratio of the request that asked for them.
double CZelDevelopServerRawThumbnail::ScaleOfDecoded(const CZelImage& decoded) const {
  const double part =
      Ratio(decoded.ValidWidth(), static_cast<int32_t>(SourceSizeOf(run(), kZelSizeIndex_Stored).width));
  return part > 0.75 ? 1 : part > 0.375 ? 0.5 : part > 0.1875 ? 0.25 : 0.125;
}

Image CZelDevelopServerRawThumbnail::ProcessRGBHistogram(const Work& work) {
  return work.level == kZelProcessLV_1st ? CropAndRun(work, {kRAWThumbnailHistogram, kRAWDvThumbnailHistogram})
                                         : ZelRunRGBColorChain(server(), work.Input());
}

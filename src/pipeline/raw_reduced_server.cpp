// RAW data at half of their size and less, and the small picture in colour that RAW files hold.
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "camera/request_names.h"
#include "pipeline/finish_geometry.h"
#include "pipeline/fixed_chains.h"
#include "pipeline/raw_develop_server.h"
#include "proc/raw/decode/stored_colours.h"

using namespace zel;

namespace {

constexpr uint32_t kAutomaticMode = 0xFFFFFFFF;

double Ratio(uint32_t part, int32_t whole) {
  return whole == 0 ? 1.0 : part / static_cast<double>(static_cast<uint32_t>(whole));
}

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
  return ZelIsFastPreviewLaterLevel(values.sequenceType, values.level)
             ? Ratio(values.outputSize.width, values.sourceRect.width)
             : CZelDevelopServer::GetOutputScale();
}

CZelDevelopServer::Image CZelDevelopServerRawReductionImage::CropForSecondStage(const Work& work, CZelImage& input) {
  RunValues& values = run().values;
  const double s = input.scale, fx = Ratio(values.outputSize.width, values.sourceRect.width),
               fy = Ratio(values.outputSize.height, values.sourceRect.height);
  const auto cut = [s](double start, double length, uint32_t most, int32_t& from, int32_t& size) {
    from = std::max(ToInt(start * s + 0.5), 0);
    size = static_cast<int32_t>(std::min<int64_t>(ToInt(length * s + 0.5), int64_t{most} - from));
  };
  tagZelRect part{};
  cut(work.area.rect.x, work.area.rect.width, input.width, part.x, part.width);
  cut(work.area.rect.y, work.area.rect.height, input.height, part.y, part.height);
  if (part.width < 1 || part.height < 1) return nullptr;
  const tagZelSize size{std::max(ToInt<uint32_t>(part.width * fx / s + 0.5), 1u),
                        std::max(ToInt<uint32_t>(part.height * fy / s + 0.5), 1u)};
  Image image = input.CreatePartialImageWithResize(part, size, kAutomaticMode, true);
  image->workingCopy = 1;
  image->scale = values.freeScale = fx;
  image->processRatio = values.ratio = kZelProcessRatio_Unknown;
  return image;
}

ZelError CZelDevelopServerRawReductionImage::ProcessCopyStamp(const Work& work, Image& output) {
  if (work.level == kZelProcessLV_1st || work.level == kZelProcessLV_2nd) return kZelError_NotSupported;
  Area area = work.area;
  output = CropDecodedImage(work.input, area);
  if (!output) return kZelError_OutOfMemory;
  if (const ZelError error = CorrectDistortionAndRotate(server(), output, work.area.rect); error != kZelError_None)
    return error;
  ResizeToOutputSize(output);
  return kZelError_None;
}

ZelError CZelDevelopServerRawReductionImage::ProcessPartAdjustment(const Work& work, Image& output) {
  if (work.level == kZelProcessLV_1st || work.level == kZelProcessLV_2nd) return kZelError_NotSupported;
  return CZelRawDevelopServer::ProcessPartAdjustment(work, output);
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

// Sizes count from the decoded thumbnail where it has the size ratio of the run already.
bool CZelDevelopServerRawThumbnail::IsDecodedReduced() const {
  return ZelDecodesThumbnailReduced(run().GetOr(prop::ModelID, 0));
}

CZelRawDevelopServer::Work CZelDevelopServerRawThumbnail::AtThumbnailScale(const Work& work) const {
  Work scaled = work;
  if (IsDecodedReduced()) scaled.area.scale = 1;
  return scaled;
}

ZelError CZelDevelopServerRawThumbnail::Develop(const Work& work, bool composite, Image& output) {
  Work scaled = AtThumbnailScale(work);
  if (IsDecodedReduced()) {
    const double s = ZelProcessRatioScale(run().values.ratio);
    tagZelFRect& r = scaled.area.rect;
    r = {std::trunc(r.x * s), std::trunc(r.y * s), std::max(std::round(r.width * s), 1.0),
         std::max(std::round(r.height * s), 1.0)};
  }
  return CZelRawDevelopServer::Develop(scaled, composite, output);
}

CZelDevelopServer::Image CZelDevelopServerRawThumbnail::CropForSecondStage(const Work& work, CZelImage& input) {
  return CropDecodedImageWithMargins(&input, AtThumbnailScale(work).area, {8, 8, 8, 8});
}

ZelError CZelDevelopServerRawThumbnail::ProcessFastPreview(const Work& work, Image& output) {
  return CZelRawDevelopServer::ProcessFastPreview(AtThumbnailScale(work), output);
}

ZelError CZelDevelopServerRawThumbnail::ProcessRGBHistogram(const Work& work, Image& output) {
  if (work.level == kZelProcessLV_1st)
    return CropAndRun(AtThumbnailScale(work), {kRAWThumbnailHistogram, kRAWDvThumbnailHistogram}, output);
  return work.input ? ZelRunRGBColorChain(server(), *work.input, output) : kZelError_PartMissing;
}

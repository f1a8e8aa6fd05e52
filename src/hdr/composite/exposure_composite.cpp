#include "hdr/composite/exposure_composite.h"

#include <mutex>

#include "base/scratch.h"
#include "hdr/colour_picture.h"
#include "hdr/composite/composite_kernel.h"
#include "hdr/photo_values.h"

namespace zel::hdr {
namespace {

// Tells the host of finished rows, from whichever worker gets there: rising numbers, one call at a time, none after a
// stop.
class RowProgress {
 public:
  RowProgress(const ProgressTarget& target, int64_t rows) : target_(target), rows_(rows) {}

  // False once the host has asked to stop.
  bool RowDone() {
    if (!target_.function) return true;
    const std::lock_guard guard(lock_);
    const int64_t percent = done_++ * 100 / rows_;
    if (stop_ == 0 && percent > reported_) {
      reported_ = percent;
      target_.function(static_cast<uint32_t>(percent), target_.context, &stop_);
    }
    return stop_ == 0;
  }

 private:
  const ProgressTarget target_;
  const int64_t rows_;
  std::mutex lock_;
  int64_t done_ = 0, reported_ = -1;
  uint32_t stop_ = 0;
};

Composite CompositeOf(const DoubleExposure& request) {
  const Composite modes[] = {{CompositeMode::Sum},
                             {CompositeMode::Mix, 50},
                             {CompositeMode::Mix, request.weight},
                             {CompositeMode::Maximum},
                             {CompositeMode::Minimum}};
  if (request.mode >= std::size(modes) || !(request.weight >= 0 && request.weight <= 100))
    throw CZelException(kZelError_NullPointer);
  return modes[request.mode];
}

bool IsLinear(const CZelImage& image) {
  return image.processSequenceType == kZelProcessSequenceType_ExpComposite && image.processLevel == kZelProcessLV_1st;
}

// `covered` is where the rows of `over` lie in the result.
void CompositeImages(const ColourRows& under, const ColourRows& over, const Rect& covered, Composite how,
                     const ProgressTarget& target, const ColourPicture& result) {
  RowProgress progress(target, result.height());
  ForBands(result.size(), [&](int32_t begin, int32_t end) {
    Scratch<uint16_t> spare;
    for (int32_t y = begin; y < end; ++y) {
      for (int c = 0; c < 3; ++c) {
        uint16_t* out = result.planes[c][y];
        const uint16_t* first = under.Row(c, y, out);
        const auto keep = [&](int64_t from, int64_t to) {
          if (first != out) std::copy(first + from, first + to, out + from);
        };
        if (y < covered.y || y >= covered.bottom()) {
          keep(0, result.width());
          continue;
        }
        keep(0, covered.x);
        CompositeRow(first + covered.x, over.Row(c, static_cast<int32_t>(y - covered.y), spare.Get(covered.width)),
                     out + covered.x, static_cast<int32_t>(covered.width), how);
        keep(covered.right(), result.width());
      }
      if (!progress.RowDone()) return kZelError_Stopped;
    }
    return kZelError_None;
  });
}

Rect CountedFrom(const Rect& rect, const Rect& frame) {
  return {rect.x - frame.x, rect.y - frame.y, rect.width, rect.height};
}

}  // namespace

bool ZelCheckExpCompositeImages(ICZelImageServer& first, ICZelImageServer& second) {
  const auto both = [&](auto&& holds) { return holds(first) && holds(second); };
  const auto same = [&](auto&& value) {
    const auto ofFirst = value(first);
    return ofFirst == value(second);
  };
  return both(IsRaw) &&
         both([](CZelObject& photo) { return photo.Require(prop::FileKind) != kZelFileKind_RAWMovie; }) &&
         both([](ICZelImageServer& photo) { return !photo.IsPackage(); }) &&
         same([](CZelObject& photo) { return photo.Require(prop::ModelID); }) &&
         same([](CZelObject& photo) { return PictureSizeOf(photo, kSizeAsRecorded); }) &&
         same([](CZelObject& photo) { return photo.Require(prop::ISOSpeed); }) &&
         same([](CZelObject& photo) { return photo.GetOr(prop::HighlightRangeMode, 0) != 0; });
}

CZelImage::Ref ZelExpCompositeImages(const CZelImage& first, const CZelImage& second, const DoubleExposure& request) {
  const Composite how = CompositeOf(request);
  const Rect rect = Rect::From(request.rect);
  if (request.linearOnly > 1 || (request.linearOnly && !(IsLinear(first) && IsLinear(second))) || rect.empty() ||
      !ValidAreaOf(first).Contains(rect))
    throw CZelException(kZelError_NullPointer);

  const Rect placed{request.offset.x, request.offset.y, second.ValidWidth(), second.ValidHeight()};
  const Rect covered = rect.Intersect(placed);
  if (covered.empty()) {
    tagZelRect part = request.rect;
    return first.CreatePartialImage(part, 0, 0, true, false, true);
  }
  const ColourRows under(first, rect), over(second, CountedFrom(covered, placed));
  const ColourPicture result = ColourPicture::Create(rect.size());
  CompositeImages(under, over, CountedFrom(covered, rect), how, request.progress, result);
  result.image->CopyAttributes(first);  // the second level of a develop goes by them
  return result.image;
}

}  // namespace zel::hdr

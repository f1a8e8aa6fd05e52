#include "proc/colour/write_heif.h"

#include <algorithm>

#include "container/exif_filter.h"
#include "container/xmp_rating.h"
#include "platform/heif/heif_writer.h"
#include "proc/colour/heif_planes.h"
#include "run/run_values.h"

namespace zel {
namespace {

// What readers of this engine look up: keys with one number each, and a byte to end the list.
std::vector<uint8_t> AttributeBlock(const CZelImage& image, uint32_t model) {
  ByteWriter out;
  out.Put(uint16_t{3});
  const std::pair<uint32_t, uint32_t> entries[] = {{0x40001, 16}, {0x40002, image.hdrPeakCode}, {0x40010, model}};
  for (const auto& [key, value] : entries) out.Put(key).Put(uint32_t{1}).Put(value);
  out.Put(uint8_t{0});
  return out.Take();
}

// A copy that fits into a square, with even sides.
CZelImage::Ref ZelCreateFittedImage(const CZelImage& image, uint32_t limit) {
  const double width = image.ValidWidth(), height = image.ValidHeight();
  double scale = limit / std::max(width, height);
  if (static_cast<uint32_t>(std::min(width, height) * scale) > limit) scale = limit / std::min(width, height);
  const auto side = [&](double length) {
    return std::min(limit, (static_cast<uint32_t>(length * scale + 0.5) + 1) & ~1u);
  };
  return image.CreateResizedImage({side(width), side(height)}, 0);
}

// The same as a HEIF picture; nothing for a picture so long that its other side would vanish.
std::optional<HeifPicture> SmallVersion(const CZelImage& image, uint32_t limit) {
  try {
    return ToHeifPicture(*ZelCreateFittedImage(image, limit));
  } catch (const CZelException&) {
    return std::nullopt;
  }
}

}  // namespace

ZelError WriteHeif(std::u16string_view path, CZelObject* photo, const CZelImage& image, const CZelImage* thumbnail,
                   ByteView exif) {
  constexpr uint32_t kThumbnailSide = 320, kPreviewSide = 1620, kPeakOfLight = 65535;
  // With this code light counts from a peak that the picture does not tell, where the file has PQ codes.
  if (image.hdrSubMode == kHdrKept && image.hdrPeakCode == kPeakOfLight) return kZelError_NotSupported;
  HeifContent content;
  content.attributes = AttributeBlock(image, photo ? photo->GetOr(prop::ModelID, 0) : 0);
  const std::string packet = ZelMakeXmpRatingPacket(photo ? photo->GetOr(prop::Rating, 0) : 0);
  content.xmp.assign(packet.begin(), packet.end());
  if (!exif.empty()) {
    content.cameraExif = UprightExif(exif);
    content.exif = FilterExif(exif);
  }
  auto primary = ToHeifPicture(image);
  if (!primary) return kZelError_NotInitialized;
  content.primary = std::move(*primary);
  content.thumbnail = thumbnail ? ToHeifPicture(*thumbnail) : SmallVersion(image, kThumbnailSide);
  if (std::max(image.ValidWidth(), image.ValidHeight()) > kPreviewSide)
    content.preview = SmallVersion(image, kPreviewSide);
  return WriteHeifFile(path, content) ? kZelError_None : kZelError_NotInitialized;
}

}  // namespace zel

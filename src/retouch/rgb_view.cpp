/*
 * Gives retouching code one view of a picture, three 16-bit planes cut to the valid rectangle, and
 * makes the converted or partial copies it works on.
 */
#include "retouch/rgb_view.h"

#include "image/rows.h"
#include "proc/step_pictures.h"

namespace zel {

std::optional<RgbView16> RgbView16::Of(const CZelImage& image, Grey grey) {
  // A mono picture needs the caller's consent, because a write through one of its three planes
  // shows in the others.
  const bool taken =
      image.colorModel == kZelColorModel_Mono ? grey == Grey::Taken : image.channels >= 3 && image.IsPlanar();
  const Rect valid{image.ValidX(), image.ValidY(), image.ValidWidth(), image.ValidHeight()};
  std::array<int, 3> channels{};
  if (!taken || image.bitsPerSample != 16 || !FindColourChannels(image, channels) ||
      !Rect{0, 0, image.width, image.height}.Contains(valid))
    return std::nullopt;
  RgbView16 whole;
  for (size_t c = 0; c < 3; ++c) whole.planes[c] = image.Samples<uint16_t>(static_cast<uint32_t>(channels[c]));
  // From here on, coordinates count from the corner of the valid rectangle.
  return whole.Part(valid);
}

RgbView16 RgbView16::Part(const Rect& rect) const {
  const tagZelRect r = rect.Record();
  RgbView16 part;
  for (size_t c = 0; c < 3; ++c) part.planes[c] = planes[c].Part(r.x, r.y, r.width, r.height);
  return part;
}

CZelImage::Ref WithPlanes16(CZelImage& image) {
  if (image.bitsPerSample == 16) return PlanarPicture(image);
  const auto wide = image.CreateConverted16Bit();
  wide->workingCopy = 1;
  return PlanarPicture(*wide);
}

CZelImage::Ref CopyOfArea(const CZelImage& image, const Rect& rect) {
  // Three samples of two bytes make 6 bytes a pixel.
  const WorkerLimit limit(WorkersForCopy(6 * static_cast<uint64_t>(rect.width * rect.height)));
  tagZelRect area = rect.Record();
  return image.CreatePartialImage(area, 0, 0, true, false, false);
}

}  // namespace zel

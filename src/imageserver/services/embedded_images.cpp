// What hosts get without a develop: the images in the file, and small copies of pictures for the RAW histogram.
#include <algorithm>

#include "imageserver/open/refresh.h"
#include "imageserver/open/seen_picture.h"
#include "imageserver/services/services.h"
#include "property/image_area_record.h"

using namespace zel;

namespace {

constexpr ZelPropertyID kEmbeddedImages[] = {kZelPropertyImageArea, kZelPropertyReducedImageArea,
                                             kZelPropertyPreviewImageArea, kZelPropertyThumbnailImageArea};

// `wholeFile`: the image is the file itself, which a save can have made longer since the area was read.
std::vector<uint8_t> ReadImage(CZelStream& stream, ZelImageAreaRecord area, bool wholeFile) {
  const OpenScope open(stream);
  uint64_t length = 0;
  Check(stream.GetLength(&length));
  if (wholeFile) area.size = length;
  if (area.offset > length || area.size > length - area.offset) throw CZelException(kZelError_ReadPastEnd);
  if (area.size > UINT32_MAX) throw CZelException(kZelError_OutOfMemory);
  std::vector<uint8_t> bytes(area.size);
  Check(stream.Seek(static_cast<int64_t>(area.offset), CZelStream::Origin::Begin));
  uint64_t read = 0;
  Check(stream.ReadData(bytes.size(), bytes.data(), &read));
  if (read != bytes.size()) throw CZelException(kZelError_ReadPastEnd);
  return bytes;
}

constexpr ZelError kTooSmall = kZelError_OutOfMemory;  // to copy a pixel of; hosts know this code for it

struct Sampling {
  int32_t x, y, width, height;  // the part of the source that is copied
  int32_t step;                 // from one copied pixel to the next
};

// The copy has all channels of the source; those that are not copied stay black.
CZelImage::Ref ThinOut(const CZelImage& source, const Sampling& part, uint32_t copiedChannels) {
  const tagZelSize size{static_cast<uint32_t>(part.width / part.step), static_cast<uint32_t>(part.height / part.step)};
  auto image =
      CZelImage::Create(size, source.colorModel, kZelPixelOrder_Planar, /*aligned=*/true, source.bitsPerSample);
  image->CopyAttributes(source);
  for (uint32_t c = 0; c < std::min(copiedChannels, image->channels); ++c) {
    const auto in = source.Samples<const uint16_t>(c);
    const auto out = image->Samples<uint16_t>(c);
    for (int32_t y = 0; y < out.height(); ++y) {
      const uint16_t* from = in[part.y + y * part.step] + part.x;
      for (int32_t x = 0; x < out.width(); ++x) out[y][x] = from[x * part.step];
    }
  }
  return image;
}

// Whole cells of the colour filter: G R over B G, which begin at even places.
CZelImage::Ref ThinOutMosaic(const CZelImage& source, const Sampling& part) {
  const int32_t startX = part.x + part.x % 2, startY = part.y + part.y % 2;
  const int32_t width = (part.x + part.width - startX) / part.step & ~1;
  const int32_t height = (part.y + part.height - startY) / part.step & ~1;
  if (width <= 0 || height <= 0) throw CZelException(kTooSmall);
  auto image = CZelImage::Create({static_cast<uint32_t>(width), static_cast<uint32_t>(height)}, kZelColorModel_Mosaic,
                                 kZelPixelOrder_Interleaved, /*aligned=*/true, source.bitsPerSample);
  const auto in = source.Samples<const uint16_t>(0);
  const auto out = image->Samples<uint16_t>(0);
  for (int32_t y = 0; y < height; ++y) {
    const uint16_t* from = in[startY + (y & ~1) * part.step + y % 2] + startX;  // row y % 2 of its cell
    for (int32_t x = 0; x < width; ++x) out[y][x] = from[(x & ~1) * part.step + x % 2];
  }
  return image;
}

bool IsSmallRaw(PhotoState& photo) {
  const ReadyScope scope(photo);
  return photo.facts.smallRaw;
}

}  // namespace

// The photo stays locked until its stream is closed again, because every read moves the position of the stream.
ZelError zel::GetEmbeddedImage(PhotoState& photo, uint32_t index, CZelStream& output) {
  const ReadyScope scope(photo);
  const LockScope file(*photo.fileUse->lock);
  RequireSeenPicture(photo);
  ZelImageAreaRecord area{};
  if (index >= std::size(kEmbeddedImages) ||
      photo.parse->GetPropertyData(kEmbeddedImages[index], 0, sizeof area, &area) != kZelError_None || area.size == 0)
    return kZelError_DataMissing;
  std::vector<uint8_t> bytes;
  const ZelError error = Guarded([&] {
    bytes = ReadImage(*photo.stream, area, photo.facts.fileKind == kZelFileKind_JPEG && area.offset == 0);
    return kZelError_None;
  });
  if (PictureHasMoved(photo)) return GetEmbeddedImage(photo, index, output);  // what was read lay at the old place
  Check(error);
  const OpenScope open(output);
  Check(output.Seek(0, CZelStream::Origin::Begin));
  return WriteExactly(output, bytes.size(), bytes.data());
}

ZelError zel::CreateRawHistogramImage(PhotoState& photo, CZelImage& source, ZelRef<CZelImage>& image) {
  // The fourth channel of a preview is its luminance, which hosts get although no histogram counts it. In small RAW it
  // only repeats green, so there it stays black.
  const uint32_t copiedChannels = IsSmallRaw(photo) ? 3 : 4;
  if (source.bitsPerSample != 16 || (!source.IsPlanar() && source.channels != 1)) return kZelError_NotSupported;
  const auto x = static_cast<int32_t>(std::min(source.ValidX(), source.width));
  const auto y = static_cast<int32_t>(std::min(source.ValidY(), source.height));
  const Sampling part{x, y, std::min(ToInt(source.validRect.width), static_cast<int32_t>(source.width) - x),
                      std::min(ToInt(source.validRect.height), static_cast<int32_t>(source.height) - y),
                      source.imageSource == kZelImageSrc_Thumbnail ? 1 : 8};  // a thumbnail is small already
  if (part.width < part.step || part.height < part.step) return kTooSmall;
  image =
      source.colorModel == kZelColorModel_Mosaic ? ThinOutMosaic(source, part) : ThinOut(source, part, copiedChannels);
  return kZelError_None;
}

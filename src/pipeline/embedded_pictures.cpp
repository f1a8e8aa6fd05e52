// The pictures that RAW files carry for quick looks: previews and thumbnails in JPEG form, and one kind without any
// compression. Places and sizes come from the file, so nothing is read or copied before it was compared with what is
// there.
#include "base/geometry.h"
#include "base/parallel.h"
#include "container/picture_end.h"
#include "pipeline/codec_reports.h"
#include "pipeline/decoding_server.h"

using namespace zel;

namespace {

constexpr codec::DecodeRequest kPicture{.sampleFormat = 1, .photometric = 2};

// The codec also reports the kind of file that it found, which nobody here needs. The callers that
// go on to cut or scale the picture test it for null first.
ZelRef<CZelImage> DecodeBlock(CZelPropertyServer& run, const std::vector<uint8_t>& block) {
  CodecReports reports(run);
  uint32_t kind = 0;
  ZelRef<CZelImage> image;
  Check(ZelComplibDecodeMemory(reports.holder, block.data(), block.size(), 0, kPicture, image, kind));
  return image;
}

}  // namespace

std::vector<uint8_t> CZelImageDecodingServer::ReadBlock(const ZelImageAreaRecord& area, bool coded) const {
  CZelStream& stream = *server_->stream();
  // Keeps the stream open until the block is read, also when one of the checks throws.
  const OpenScope open(stream);
  const uint64_t end = EndOfPictures(stream, coded);
  // Comparing with what is left behind the offset avoids a sum that could overflow, and testing
  // the offset first keeps the subtraction from wrapping. With an end at 1000 and an offset of
  // 900, a size of 100 passes and 200 throws.
  if (area.size == 0 || area.offset > end || area.size > end - area.offset) throw CZelException(kZelError_ReadPastEnd);
  // The size comes from the file, so it is limited before memory is asked for.
  if (area.size >= INT32_MAX) throw CZelException(kZelError_OutOfMemory);
  std::vector<uint8_t> block(area.size);
  Check(stream.Seek(static_cast<int64_t>(area.offset), CZelStream::Origin::Begin));
  uint64_t read = 0;
  Check(stream.ReadData(block.size(), block.data(), &read));
  if (read != block.size()) throw CZelException(kZelError_ReadPastEnd);
  return block;
}

// Cuts the bars off a thumbnail whose shape differs from the photo's. The picture stays as it is
// if the part is empty, equals the whole, sticks out of it or is smaller in both directions.
void CZelImageDecodingServer::CutThumbnail(Image& image, const ZelImageAreaRecord& thumbnail) const {
  tagZelRect stored{};
  const int64_t width = image->width, height = image->height;
  // Without a stored rectangle the part is taken from the middle: 160 x 107 in a picture of 160 x
  // 120 begins at row 13 / 2 = 6. The signed 64-bit sums let a part that is too large begin below
  // zero, which the Contains test then turns down.
  Rect part{(width - int64_t{thumbnail.width}) / 2, (height - int64_t{thumbnail.height}) / 2, thumbnail.width,
            thumbnail.height};
  if (server_->Get(prop::ThumbnailCropRect, &stored) == kZelError_None)
    part = {stored.x, stored.y, static_cast<uint32_t>(stored.width), static_cast<uint32_t>(stored.height)};
  const Rect whole{0, 0, width, height};
  if (part.empty() || part == whole || !whole.Contains(part)) return;
  // Bars lie on two sides. A part that is smaller both ways belongs to a thumbnail that another program has replaced.
  if (part.width < width && part.height < height) return;
  tagZelRect cut = part.Record();
  image = image->CreatePartialImage(cut, 0, 0, true, true, false);
}

CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeEmbeddedThumbnail() {
  const ZelImageAreaRecord area = AreaOf(prop::ThumbnailImageArea);
  Image image = DecodeBlock(*server_, ReadBlock(area));
  if (image) CutThumbnail(image, area);
  return image;
}

// Cameras of this kind store the preview larger than they mean it.
CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeScaledPreview() {
  const ZelImageAreaRecord area = AreaOf(prop::PreviewImageArea);
  Image image = DecodeBlock(*server_, ReadBlock(area));
  if (!image || area.width == 0 || area.height == 0) return image;
  tagZelRect whole{0, 0, static_cast<int32_t>(image->width), static_cast<int32_t>(image->height)};
  image = image->CreatePartialImageWithResize(whole, {area.width, area.height}, CZelImage::kAutomaticMode, false);
  // These numbers count in the reduced picture, so they are set after the resize.
  if (area.validWidth != 0 && area.validHeight != 0)
    image->SetValidRect(area.x, area.y, area.validWidth, area.validHeight);
  return image;
}

CZelImageDecodingServer::Image CZelImageDecodingServer::CopyRgbThumbnail() {
  const ZelImageAreaRecord area = AreaOf(prop::PreviewImageArea);
  // The copy below moves its pointer without a check of its own, so three bytes for each pixel
  // must be there: 160 x 120 needs 57,600. The product saturates, so that huge sizes can't wrap
  // round to a small number and pass.
  if (area.width == 0 || area.height == 0 || SaturatingProduct(uint64_t{area.width} * area.height, 3) > area.size)
    throw CZelException(kZelError_DataMissing);
  const std::vector<uint8_t> block = ReadBlock(area, false);
  // Clearing would be wasted, as the loop writes each sample of all three planes.
  Image image =
      CZelImage::CreateUncleared({area.width, area.height}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 8);
  const Plane<uint8_t> planes[] = {image->Samples<uint8_t>(0), image->Samples<uint8_t>(1), image->Samples<uint8_t>(2)};
  // The bytes lie pixel by pixel without gaps between rows, and the innermost loop spreads them
  // over the planes.
  const uint8_t* pixel = block.data();
  for (int32_t y = 0; y < planes[0].height(); ++y)
    for (int32_t x = 0; x < planes[0].width(); ++x)
      for (const auto& plane : planes) plane[y][x] = *pixel++;
  return image;
}

CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeEmbedded(uint32_t fileKind) {
  const bool preview = server_->values.imageSource == kZelImageSrc_Preview;
  // A case that breaks, such as a TIFFRAW file asked for something other than its preview, ends in
  // NotSupported below.
  switch (fileKind) {
    case kZelFileKind_ORW:
      return DecodeScaledPreview();
    case kZelFileKind_TIFFRAW:
      if (preview) return CopyRgbThumbnail();
      break;
    case kZelFileKind_OR2:
    case kZelFileKind_OR3:
      return preview ? DecodeBlock(*server_, ReadBlock(AreaOf(prop::PreviewImageArea))) : DecodeEmbeddedThumbnail();
    case kZelFileKind_RAWMovie:
      // A preview is answered with null, not with an exception, so the caller has to expect a
      // missing picture here.
      return preview ? nullptr : DecodeEmbeddedThumbnail();
    default:
      break;
  }
  throw CZelException(kZelError_NotSupported);
}

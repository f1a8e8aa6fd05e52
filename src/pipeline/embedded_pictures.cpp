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

constexpr uint32_t kAutomaticMode = 0xFFFFFFFF;
constexpr codec::DecodeRequest kPicture{.sampleFormat = 1, .photometric = 2};

ZelError DecodeBlock(CZelPropertyServer& run, const std::vector<uint8_t>& block, ZelRef<CZelImage>& image) {
  CodecReports reports(run);
  uint32_t kind = 0;
  return ZelComplibDecodeMemory(reports.holder, block.data(), block.size(), 0, kPicture, image, kind);
}

}  // namespace

std::vector<uint8_t> CZelImageDecodingServer::ReadBlock(const ZelImageAreaRecord& area) const {
  CZelStream& stream = *server_->stream();
  const OpenScope open(stream);
  const uint64_t end = EndOfPictures(stream);
  if (area.size == 0 || area.offset > end || area.size > end - area.offset) throw CZelException(kZelError_ReadPastEnd);
  if (area.size >= INT32_MAX) throw CZelException(kZelError_OutOfMemory);
  std::vector<uint8_t> block(area.size);
  Check(stream.Seek(static_cast<int64_t>(area.offset), CZelStream::Origin::Begin));
  uint64_t read = 0;
  Check(stream.ReadData(block.size(), block.data(), &read));
  if (read != block.size()) throw CZelException(kZelError_ReadPastEnd);
  return block;
}

void CZelImageDecodingServer::CutThumbnail(Image& image, const ZelImageAreaRecord& thumbnail) const {
  tagZelRect stored{};
  const int64_t width = image->width, height = image->height;
  Rect part{(width - int64_t{thumbnail.width}) / 2, (height - int64_t{thumbnail.height}) / 2, thumbnail.width,
            thumbnail.height};
  if (server_->Get(prop::ThumbnailCropRect, &stored) == kZelError_None)
    part = {stored.x, stored.y, static_cast<uint32_t>(stored.width), static_cast<uint32_t>(stored.height)};
  const Rect whole{0, 0, width, height};
  if (part.empty() || part == whole || !whole.Contains(part)) return;
  // Bars lie on two sides. What is smaller both ways belongs to a thumbnail that another program has replaced.
  if (part.width < width && part.height < height) return;
  tagZelRect cut = part.Record();
  image = image->CreatePartialImage(cut, 0, 0, true, true, false);
}

ZelError CZelImageDecodingServer::DecodeEmbeddedPreview(Image& output) {
  return DecodeBlock(*server_, ReadBlock(AreaOf(prop::PreviewImageArea)), output);
}

ZelError CZelImageDecodingServer::DecodeEmbeddedThumbnail(Image& output) {
  const ZelImageAreaRecord area = AreaOf(prop::ThumbnailImageArea);
  const ZelError error = DecodeBlock(*server_, ReadBlock(area), output);
  if (error == kZelError_None && output) CutThumbnail(output, area);
  return error;
}

// Cameras of this kind store the preview larger than they mean it.
ZelError CZelImageDecodingServer::DecodeScaledPreview(Image& output) {
  const ZelImageAreaRecord area = AreaOf(prop::PreviewImageArea);
  if (const ZelError error = DecodeBlock(*server_, ReadBlock(area), output); error != kZelError_None) return error;
  if (!output || area.width == 0 || area.height == 0) return kZelError_None;
  tagZelRect whole{0, 0, static_cast<int32_t>(output->width), static_cast<int32_t>(output->height)};
  output = output->CreatePartialImageWithResize(whole, {area.width, area.height}, kAutomaticMode, false);
  if (area.validWidth != 0 && area.validHeight != 0)
    output->SetValidRect(area.x, area.y, area.validWidth, area.validHeight);
  return kZelError_None;
}

ZelError CZelImageDecodingServer::CopyRgbThumbnail(Image& output) {
  const ZelImageAreaRecord area = AreaOf(prop::PreviewImageArea);
  if (area.width == 0 || area.height == 0 || SaturatingProduct(uint64_t{area.width} * area.height, 3) > area.size)
    return kZelError_DataMissing;
  const std::vector<uint8_t> block = ReadBlock(area);
  output = CZelImage::CreateUncleared({area.width, area.height}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 8);
  const Plane<uint8_t> planes[] = {output->Samples<uint8_t>(0), output->Samples<uint8_t>(1),
                                   output->Samples<uint8_t>(2)};
  const uint8_t* pixel = block.data();
  for (int32_t y = 0; y < planes[0].height(); ++y)
    for (int32_t x = 0; x < planes[0].width(); ++x)
      for (const auto& plane : planes) plane[y][x] = *pixel++;
  return kZelError_None;
}

ZelError CZelImageDecodingServer::DecodeEmbedded(uint32_t fileKind, Image& output) {
  const bool preview = server_->values.imageSource == kZelImageSrc_Preview;
  switch (fileKind) {
    case kZelFileKind_ORW:
      return DecodeScaledPreview(output);
    case kZelFileKind_TIFFRAW:
      return preview ? CopyRgbThumbnail(output) : kZelError_NotSupported;
    case kZelFileKind_OR2:
    case kZelFileKind_OR3:
      return preview ? DecodeEmbeddedPreview(output) : DecodeEmbeddedThumbnail(output);
    case kZelFileKind_RAWMovie:
      return preview ? kZelError_None : DecodeEmbeddedThumbnail(output);
    default:
      return kZelError_NotSupported;
  }
}

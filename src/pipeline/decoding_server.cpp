#include "pipeline/decoding_server.h"

#include "container/picture_end.h"
#include "core/file_stream.h"
#include "pipeline/codec_reports.h"
#include "platform/heif/heif_reader.h"
#include "proc/colour/heif_planes.h"

using namespace zel;

namespace {

constexpr uint32_t kAutomaticMode = 0xFFFFFFFF;

codec::DecodeRequest RequestOf(CZelPropertyServer& run) {
  codec::DecodeRequest request;
  request.bitsPerSample = run.GetOr(prop::BitsPerSample, 8);
  request.sampleFormat = run.GetOr(prop::SampleFormat, 1);
  request.photometric = run.GetOr(prop::PhotometricInterpretation, 2);
  request.pictureEnd = EndOfPictures(*run.stream());
  return request;
}

// How often the main image may be halved before it gets smaller than the thumbnail.
uint32_t HalvingsFor(uint32_t width, uint32_t thumbnailWidth) {
  if (thumbnailWidth == 0) return 0;
  const uint32_t ratio = width / thumbnailWidth;
  return ratio >= 8 ? 3 : ratio >= 4 ? 2 : ratio >= 2 ? 1 : 0;
}

}  // namespace

bool CZelImageDecodingServer::FindArea(ZelPropertyID id, ZelImageAreaRecord& area) const {
  area = {};
  return server_->GetPropertyData(id, 0, sizeof area, &area) == kZelError_None;
}

ZelImageAreaRecord CZelImageDecodingServer::AreaOf(ZelPropertyID id) const {
  ZelImageAreaRecord area;
  if (!FindArea(id, area)) throw CZelException(kZelError_DataMissing);
  return area;
}

ZelError CZelImageDecodingServer::DecodeSourceImage(Image& output) {
  output = nullptr;
  if (!server_ || !server_->stream()) return kZelError_PartMissing;
  uint32_t kind = 0;
  if (server_->Get(prop::FileKind, &kind) != kZelError_None) return kZelError_DataMissing;
  switch (kind) {
    case kZelFileKind_JPEG:
    case kZelFileKind_TIFF:
    case kZelFileKind_TIFF16:
      return DecodeJpegOrTiff(output);
    case kZelFileKind_HEIF:
      return DecodeHeif(output);
    default:
      return DecodeRawFile(kind, output);
  }
}

ZelError CZelImageDecodingServer::DecodeRawFile(uint32_t fileKind, Image& output) {
  const kZelImageSrc source = server_->values.imageSource;
  if (source < kZelImageSrc_FullView || source > kZelImageSrc_DCFThumbnail) return kZelError_NullPointer;
  const bool embedded = source == kZelImageSrc_Preview || source == kZelImageSrc_DCFThumbnail;
  return embedded ? DecodeEmbedded(fileKind, output) : DecodeRaw(fileKind, output);
}

ZelError CZelImageDecodingServer::DecodeJpegOrTiff(Image& output) {
  const codec::DecodeRequest request = RequestOf(*server_);
  CodecReports reports(*server_);
  reports.holder.postFilter = server_->GetOr(prop::DecodeOption, 0);
  uint32_t kind = 0, reduction = 0;
  const auto decodeMain = [&] {
    return ZelComplibDecodeStream(reports.holder, server_->stream(), reduction, request, output, kind);
  };

  const kZelImageSrc source = server_->values.imageSource;
  switch (source) {
    case kZelImageSrc_FullView:
      reduction = server_->values.sourceHalvings;
      return decodeMain();
    case kZelImageSrc_Preview:
      return decodeMain();
    case kZelImageSrc_Thumbnail:
    case kZelImageSrc_DCFThumbnail: {
      uint32_t code = 0;  // a reduced form of the main image, where the file's own thumbnail does not suit it
      if (server_->Get(prop::ThumbnailReduction, &code) != kZelError_None) break;
      reduction = code >= 1 && code <= 3 ? code - 1 : 3;
      return decodeMain();
    }
    default:
      return kZelError_NullPointer;
  }

  if (const ZelError error = ZelComplibDecodeStreamDetectKind(reports.holder, server_->stream(), request, output, kind);
      error != kZelError_None)
    return error;
  ZelImageAreaRecord thumbnail, main;
  const bool known = FindArea(prop::ThumbnailImageArea, thumbnail);
  if (!output) {
    if (known && FindArea(prop::ImageArea, main)) reduction = HalvingsFor(main.validWidth, thumbnail.validWidth);
    if (const ZelError error = decodeMain(); error != kZelError_None) return error;
    if (!output || !known || thumbnail.width == 0 || thumbnail.height == 0) return kZelError_None;
    tagZelRect valid{0, 0, static_cast<int32_t>(output->ValidWidth()), static_cast<int32_t>(output->ValidHeight())};
    output = output->CreatePartialImageWithResize(valid, {thumbnail.width, thumbnail.height}, kAutomaticMode, true);
  } else if (known && source == kZelImageSrc_Thumbnail) {
    CutThumbnail(output, thumbnail);
  }
  if (known && source == kZelImageSrc_DCFThumbnail && thumbnail.validWidth != 0 && thumbnail.validHeight != 0)
    output->SetValidRect(thumbnail.x, thumbnail.y, thumbnail.validWidth, thumbnail.validHeight);
  return kZelError_None;
}

ZelError CZelImageDecodingServer::DecodeHeif(Image& output) {
  const auto* file = As<CZelFileStream>(server_->stream());
  if (!file || file->GetPath().view().empty()) return kZelError_NotInitialized;
  const auto reader = HeifReader::Open(file->GetPath().view());
  if (!reader) return kZelError_NotInitialized;
  switch (server_->values.imageSource) {
    case kZelImageSrc_FullView:
    case kZelImageSrc_Preview:
      return FromHeifPicture(reader->PrimaryPicture(), output);
    case kZelImageSrc_Thumbnail:
    case kZelImageSrc_DCFThumbnail:
      return FromHeifPicture(reader->ThumbnailCount() == 0 ? reader->PrimaryPicture() : reader->Thumbnail(0), output);
    default:
      return kZelError_NullPointer;
  }
}

/*
 * Chooses a decoder by the kind of file first and by the requested image second. JPEG and TIFF go
 * through the codec library on the run's stream, HEIF through a reader that opens the file by its
 * path, and every other kind to the RAW functions. DecodeSourceImage checks the stream and the
 * kind before it branches, and the functions behind it rely on that.
 */
#include "pipeline/decoding_server.h"

#include "container/picture_end.h"
#include "core/file_stream.h"
#include "pipeline/codec_reports.h"
#include "platform/heif/heif_reader.h"
#include "proc/colour/heif_planes.h"

using namespace zel;

namespace {

// Needs a stream, because the end of the pictures is looked up in it. Missing properties fall back
// to 1 and 2.
codec::DecodeRequest RequestOf(CZelPropertyServer& run) {
  codec::DecodeRequest request;
  request.sampleFormat = run.GetOr(prop::SampleFormat, 1);
  request.photometric = run.GetOr(prop::PhotometricInterpretation, 2);
  request.pictureEnd = EndOfPictures(*run.stream());
  return request;
}

// How often the main image may be halved before it gets smaller than the thumbnail.
uint32_t HalvingsFor(uint32_t width, uint32_t thumbnailWidth) {
  // An unknown thumbnail width means no halving, and it must not reach the division.
  if (thumbnailWidth == 0) return 0;
  // Whole division rounds down, which keeps the result at least as wide as the thumbnail: 1000
  // against 300 gives 3, so one halving to 500. More than three halvings are not asked for.
  const uint32_t ratio = width / thumbnailWidth;
  return ratio >= 8 ? 3 : ratio >= 4 ? 2 : ratio >= 2 ? 1 : 0;
}

}  // namespace

// The record starts from zeros, so a caller that goes on without an area can test its width and
// height.
bool CZelImageDecodingServer::FindArea(ZelPropertyID id, ZelImageAreaRecord& area) const {
  area = {};
  return server_->GetPropertyData(id, 0, sizeof area, &area) == kZelError_None;
}

ZelImageAreaRecord CZelImageDecodingServer::AreaOf(ZelPropertyID id) const {
  ZelImageAreaRecord area;
  if (!FindArea(id, area)) throw CZelException(kZelError_DataMissing);
  return area;
}

CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeSourceImage() {
  if (!server_->stream()) throw CZelException(kZelError_PartMissing);
  uint32_t kind = 0;
  if (server_->Get(prop::FileKind, &kind) != kZelError_None) throw CZelException(kZelError_DataMissing);
  switch (kind) {
    case kZelFileKind_JPEG:
    case kZelFileKind_TIFF:
    case kZelFileKind_TIFF16:
      return DecodeJpegOrTiff();
    case kZelFileKind_HEIF:
      return DecodeHeif();
    default:
      // Unknown kinds end up here as well, so the RAW functions have to cope with any value.
      return DecodeRawFile(kind);
  }
}

CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeRawFile(uint32_t fileKind) {
  switch (server_->values.imageSource) {
    case kZelImageSrc_FullView:
    case kZelImageSrc_Thumbnail:
      return DecodeRaw(fileKind);
    case kZelImageSrc_Preview:
    case kZelImageSrc_DCFThumbnail:
      return DecodeEmbedded(fileKind);
    default:
      throw CZelException(kZelError_NullPointer);
  }
}

CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeJpegOrTiff() {
  const codec::DecodeRequest request = RequestOf(*server_);
  // The codec gets the address of this object as its callback context, so it has to stay in place
  // until the last decode below. One object serves both attempts, and its weight is added to the
  // progress once.
  CodecReports reports(*server_);
  reports.holder.postFilter = server_->GetOr(prop::DecodeOption, 0);
  uint32_t kind = 0;
  Image image;
  const auto decodeMain = [&](uint32_t reduction) {
    Check(ZelComplibDecodeStream(reports.holder, server_->stream(), reduction, request, image, kind));
    return image;
  };

  const kZelImageSrc source = server_->values.imageSource;
  switch (source) {
    case kZelImageSrc_FullView:
      return decodeMain(server_->values.sourceHalvings);
    case kZelImageSrc_Preview:
      return decodeMain(0);
    // Codes 1 to 3 stand for reductions 0 to 2, and any other code for 3: code 2 gives 1, code 7
    // gives 3. Without a code, control goes on to the file's own thumbnail.
    case kZelImageSrc_Thumbnail:
    case kZelImageSrc_DCFThumbnail:
      // A reduced form of the main image, where the file's own thumbnail does not suit it.
      if (const auto code = server_->TryGet(prop::ThumbnailReduction))
        return decodeMain(*code >= 1 && *code <= 3 ? *code - 1 : 3);
      break;
    default:
      throw CZelException(kZelError_NullPointer);
  }

  // Other programs leave thumbnails that are damaged, grey or packed in another way: the main image stands in.
  const ZelError own = ZelComplibDecodeStreamDetectKind(reports.holder, server_->stream(), request, image, kind);
  // These two answers do not end the request, so that an empty image can be replaced by the main
  // one. Other failures go through Check.
  if (own != kZelError_NotAnImage && own != kZelError_NotSupported) Check(own);
  ZelImageAreaRecord thumbnail, main;
  const bool known = FindArea(prop::ThumbnailImageArea, thumbnail);
  // With a main image 4000 wide and a thumbnail of 160, the ratio of 25 gives three halvings, and
  // the rest is resized to the thumbnail's exact size. If no thumbnail size is known, the main
  // image is decoded without halving and returned as it is.
  if (!image) {
    if (!known) FindArea(prop::ReducedImageArea, thumbnail);  // the second page of a TIFF file
    decodeMain(FindArea(prop::ImageArea, main) ? HalvingsFor(main.validWidth, thumbnail.validWidth) : 0);
    if (!image || thumbnail.validWidth == 0 || thumbnail.validHeight == 0) return image;
    tagZelRect valid{0, 0, static_cast<int32_t>(image->ValidWidth()), static_cast<int32_t>(image->ValidHeight())};
    return image->CreatePartialImageWithResize(valid, {thumbnail.validWidth, thumbnail.validHeight},
                                               CZelImage::kAutomaticMode, true);
  }
  if (known && source == kZelImageSrc_Thumbnail) CutThumbnail(image, thumbnail);
  // Here only the valid rectangle is set, and an empty area is passed over.
  if (known && source == kZelImageSrc_DCFThumbnail && thumbnail.validWidth != 0 && thumbnail.validHeight != 0)
    image->SetValidRect(thumbnail.x, thumbnail.y, thumbnail.validWidth, thumbnail.validHeight);
  return image;
}

CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeHeif() {
  // The reader takes a path and not a stream, so a source that is no file stream, or has no path,
  // cannot be decoded.
  const auto* file = As<CZelFileStream>(server_->stream());
  if (!file || file->GetPath().view().empty()) throw CZelException(kZelError_NotInitialized);
  const auto reader = HeifReader::Open(file->GetPath().view());
  if (!reader) throw CZelException(kZelError_NotInitialized);
  const kZelImageSrc source = server_->values.imageSource;
  // The range check depends on the order of the enumerators.
  if (source < kZelImageSrc_FullView || source > kZelImageSrc_DCFThumbnail) throw CZelException(kZelError_NullPointer);
  // A file without thumbnails answers with its primary picture, which is not reduced here.
  const bool main = source == kZelImageSrc_FullView || source == kZelImageSrc_Preview || reader->ThumbnailCount() == 0;
  Image image;
  Check(FromHeifPicture(main ? reader->PrimaryPicture() : reader->Thumbnail(0), image));
  return image;
}

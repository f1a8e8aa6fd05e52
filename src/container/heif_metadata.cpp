/*
 * Joins what the HEIF container tells with what its Exif block tells. Opening collects the
 * attributes and picks one Exif block; Describe stores the picture's size and the raw block, and
 * Finish runs once the block has become properties, because it corrects and supplements them.
 */
#include "container/heif_metadata.h"

#include "container/exif_filter.h"
#include "container/store.h"
#include "container/xmp_rating.h"

namespace zel {

std::optional<HeifMetadata> HeifMetadata::Open(std::u16string_view path) {
  auto reader = HeifReader::Open(path);
  return reader ? std::optional(HeifMetadata(std::move(reader))) : std::nullopt;
}

// Members are initialised in the order of their declaration: the later ones read through reader_,
// and exifIsCameras_ is settled before the body falls back to the other block.
HeifMetadata::HeifMetadata(std::unique_ptr<HeifReader> reader)
    : reader_(std::move(reader)),
      attributes_(ReadAttributes(reader_->AttributeBlock())),
      hasMakerNote_(reader_->HasCameraMakerNote()),
      exif_(reader_->CameraExifBlock()),
      exifIsCameras_(!exif_.empty()) {
  if (exif_.empty()) exif_ = reader_->ExifBlock();
}

HeifMetadata::Attributes HeifMetadata::ReadAttributes(ByteView block) {
  Attributes attributes;
  const size_t count = block.GetOr<uint16_t>(0, 0);
  // A count of 2 bytes, then 12 bytes per entry with the key at 0 and the value at 8. A block too
  // short for its count leaves both attributes 0, which Finish takes as absent.
  if (13 * count > block.size() || 2 + 12 * count > block.size()) return attributes;
  uint32_t bits = kNoValue, peak = 0;
  for (size_t i = 0; i < count; ++i) {
    const uint8_t* entry = block.data() + 2 + 12 * i;
    const auto key = LoadAs<uint16_t>(entry);
    const auto value = LoadAs<uint32_t>(entry + 8);
    if (key == 1) bits = value;
    if (key == 2) peak = value;
    if (key == 16) attributes.modelID = value;
  }
  // A peak of 1000 in 10 bits becomes 1000 << 6 = 64000. The bound of 48 below keeps the right
  // shift under 32, beyond which it would be undefined.
  if (bits <= 16) attributes.hdrPeak = peak << (16 - bits);
  if (bits > 16 && bits < 48) attributes.hdrPeak = peak >> (bits - 16);
  return attributes;
}

std::vector<uint8_t> HeifMetadata::CorrectedExif() {
  if (!exifIsCameras_) return {};
  std::vector<uint8_t> seen = FilterExif(reader_->ExifBlock());
  // Both sides are filtered, so a difference in entries that the filter drops does not count. A
  // visible block that cannot be filtered also gives an empty answer.
  return seen == FilterExif(exif_) ? std::vector<uint8_t>() : seen;
}

void HeifMetadata::Describe(CMetaDataSetter& setter, CZelPropertyContainer& data) {
  setter.images[CMetaDataSetter::Main] =
      WholeFileImage(kZelImageDataFormat_JPEG, 0, reader_->width(), reader_->height());
  StoreBytes(data, kZelPropertyExifData, exif_);
  if (!exifIsCameras_) StoreBytes(data, kZelPropertyXMPData, reader_->XmpPacket());
}

// Pictures inside the Exif block were found by their place in it; hosts look for them in the file.
void HeifMetadata::PlaceImages(CZelPropertyContainer& data) {
  const auto exif = reader_->ExifPlace();
  for (const Property<ZelImageAreaRecord> which :
       {prop::ReducedImageArea, prop::PreviewImageArea, prop::ThumbnailImageArea}) {
    ZelImageAreaRecord image;
    if (data.Get(which, &image) != kZelError_None || image.size == 0) continue;
    // With the Exif block at 5000, an offset of 200 becomes 5200. The place is added to the stored
    // value, so a second run would shift it again.
    image.offset = exif ? *exif + image.offset : 0;
    if (!exif) image.size = 0;
    Store(data, which, image);
  }
}

ZelError HeifMetadata::Finish(CZelPropertyContainer& data, ZelError status) {
  // Has to come before the thumbnail is fetched below, whose offset and size are carried into the
  // new records.
  PlaceImages(data);
  const std::vector<uint8_t> xmp = reader_->XmpPacket();
  if (const auto rating = ReadXmpRating({reinterpret_cast<const char*>(xmp.data()), xmp.size()}))
    Store(data, prop::Rating, *rating);
  if (attributes_.hdrPeak != 0) Store(data, prop::HDRPeakCode, attributes_.hdrPeak);
  if (attributes_.modelID != 0) {
    Store(data, prop::ModelID, attributes_.modelID);
  } else if (hasMakerNote_) {
    uint32_t model;
    // The outcome of this lookup replaces the status so far: a maker note that yielded no model ID
    // makes its error the answer.
    status = data.Get(prop::ModelID, &model);
  }
  ZelImageAreaRecord thumbnail = data.GetOr(prop::ThumbnailImageArea, {});
  if (reader_->ThumbnailCount() == 0) {
    if (data.Get(prop::ImageArea, &thumbnail) == kZelError_None) Store(data, prop::ThumbnailImageArea, thumbnail);
    return status;
  }
  for (uint32_t i = 0; i < reader_->ThumbnailCount(); ++i) {
    uint32_t width, height;
    if (!reader_->ThumbnailSize(i, width, height)) continue;
    // Format, offset and size stay as the Exif block gave them; only the dimensions come from the
    // first HEIF thumbnail that tells its size.
    thumbnail = {1, thumbnail.format, 0, thumbnail.offset, thumbnail.size, width, height, 0, 0, width, height};
    Store(data, prop::ThumbnailImageArea, thumbnail);
    Store(data, prop::ReducedImageArea, thumbnail);
    break;
  }
  return status;
}

}  // namespace zel

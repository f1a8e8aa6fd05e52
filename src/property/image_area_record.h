// Where an image lies in its file, how large it is and which part of it shows the picture: the value of the properties
// kZelPropertyThumbnailImageArea to kZelPropertyDualPhotodiodeImageArea. Readers of containers write it, decoders
// follow it.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/property_types.h"

enum ZelImageDataFormat : uint16_t {
  kZelImageDataFormat_MainJPEG = 3,   // the whole file is the JPEG image; also its count of components
  kZelImageDataFormat_JPEG = 8,       // an embedded JPEG, and the main image of a HEIF file
  kZelImageDataFormat_RAW12 = 12,     // lossless RAW data of a RAW file in TIFF
  kZelImageDataFormat_RAW14 = 14,     // lossless RAW data of an OR2 file
  kZelImageDataFormat_OR3Track = 16,  // a sample of an OR3 track
};

struct ZelImageAreaRecord {
  uint32_t present;  // 1 when the record describes an image
  uint16_t format;   // ZelImageDataFormat; for TIFF images their bits per sample
  uint16_t reserved;
  uint64_t offset;  // in the file, in bytes
  uint64_t size;
  uint32_t width;
  uint32_t height;
  int32_t x;  // the valid area: the part that shows the picture
  int32_t y;
  uint32_t validWidth;
  uint32_t validHeight;
};
static_assert(sizeof(ZelImageAreaRecord) == 48);
static_assert(offsetof(ZelImageAreaRecord, offset) == 8);
static_assert(offsetof(ZelImageAreaRecord, width) == 24);
static_assert(offsetof(ZelImageAreaRecord, validHeight) == 44);

namespace zel::prop {
inline constexpr auto ThumbnailImageArea = RecordProperty<ZelImageAreaRecord, kZelPropertyThumbnailImageArea>();
inline constexpr auto PreviewImageArea = RecordProperty<ZelImageAreaRecord, kZelPropertyPreviewImageArea>();
inline constexpr auto ReducedImageArea = RecordProperty<ZelImageAreaRecord, kZelPropertyReducedImageArea>();
inline constexpr auto ImageArea = RecordProperty<ZelImageAreaRecord, kZelPropertyImageArea>();
inline constexpr auto FullImageArea = RecordProperty<ZelImageAreaRecord, kZelPropertyFullImageArea>();
inline constexpr auto DualPhotodiodeImageArea =
    RecordProperty<ZelImageAreaRecord, kZelPropertyDualPhotodiodeImageArea>();
}  // namespace zel::prop

namespace zel {

// An image that is the whole file, all of it valid.
inline ZelImageAreaRecord WholeFileImage(uint16_t format, uint64_t size, uint32_t width, uint32_t height) {
  return {1, format, 0, 0, size, width, height, 0, 0, width, height};
}

// The same image at an eighth of its size.
inline ZelImageAreaRecord EighthOf(ZelImageAreaRecord image) {
  image.width /= 8;
  image.height /= 8;
  image.x /= 8;
  image.y /= 8;
  image.validWidth /= 8;
  image.validHeight /= 8;
  return image;
}

}  // namespace zel

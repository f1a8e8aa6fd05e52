// Opens a HEIF file: sizes and metadata come from its boxes, pictures from the codec module, which is
// loaded when the first picture is asked for. Readers of metadata and pictures come here.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "platform/heif/heif_picture.h"

namespace zel {

struct HeifItem;

class HeifReader {
 public:
  // Null when it is no HEIF file with a primary image. Throws 2 when the file cannot be opened.
  static std::unique_ptr<HeifReader> Open(std::u16string_view path);
  ~HeifReader();

  uint32_t width() const;  // of the primary image
  uint32_t height() const;
  uint32_t ThumbnailCount() const;
  // The size of a thumbnail; false when it has none.
  bool ThumbnailSize(uint32_t index, uint32_t& width, uint32_t& height) const;

  // Decode a picture. Throw 10 without the codec module and 2 when the picture does not decode.
  HeifPicture PrimaryPicture();
  HeifPicture Thumbnail(uint32_t index);

  // Each block is empty when the file has none. Exif blocks begin with their TIFF header.
  std::vector<uint8_t> ExifBlock();        // what every program reads
  std::vector<uint8_t> CameraExifBlock();  // as the camera or host gave it, with its maker note
  // Where the camera's Exif block, else the common one, begins in the file; nothing when it lies there in pieces.
  std::optional<uint64_t> ExifPlace();
  std::vector<uint8_t> XmpPacket();
  std::vector<uint8_t> AttributeBlock();
  // Whether the camera's Exif block is of a camera that the engine knows: its make, and a maker note with a model id.
  bool HasCameraMakerNote();

 private:
  struct Content;  // the open file and its items
  explicit HeifReader(std::u16string_view path);
  HeifPicture Decode(const HeifItem& item);
  HeifPicture DecodeCoded(const HeifItem& item);
  HeifPicture DecodeGrid(const HeifItem& item);

  std::unique_ptr<Content> content_;
};

}  // namespace zel

// What the boxes of a HEIF file tell beside its Exif block: size, thumbnail, rating, camera and brightest light. The
// general reader of metadata comes here, and reads the Exif block like that of any file.
#pragma once

#include <optional>

#include "container/ifd.h"
#include "platform/heif/heif_reader.h"

namespace zel {

class HeifMetadata {
 public:
  // Nothing for a file that does not open as a HEIF file.
  static std::optional<HeifMetadata> Open(std::u16string_view path);

  // Only the pictures of known cameras can be developed.
  bool IsCameras() const { return hasMakerNote_ || attributes_.modelID != 0; }
  ByteView exif() const { return exif_; }
  // A file that was exported here tells the shot twice, and other programs correct only what they see: their block,
  // when it tells something else.
  std::vector<uint8_t> CorrectedExif();
  // Before and after the Exif block has become properties. Finish answers what becomes of the `status` so far.
  void Describe(CMetaDataSetter& setter, CZelPropertyContainer& data);
  ZelError Finish(CZelPropertyContainer& data, ZelError status);

 private:
  struct Attributes {
    uint32_t hdrPeak = 0;  // scaled to 16 bits
    uint32_t modelID = 0;
  };
  static Attributes ReadAttributes(ByteView block);
  void PlaceImages(CZelPropertyContainer& data);
  explicit HeifMetadata(std::unique_ptr<HeifReader> reader);

  std::unique_ptr<HeifReader> reader_;
  Attributes attributes_;
  bool hasMakerNote_;
  std::vector<uint8_t> exif_;
  bool exifIsCameras_;
};

}  // namespace zel

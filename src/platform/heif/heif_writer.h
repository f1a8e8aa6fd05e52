// Writes a HEIF file with its pictures and metadata. The encoder of pictures for hosts comes here.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "platform/heif/heif_picture.h"

namespace zel {

struct HeifContent {
  HeifPicture primary;
  std::optional<HeifPicture> thumbnail;
  std::optional<HeifPicture> preview;
  std::vector<uint8_t> exif;        // a little-endian or big-endian TIFF block for every program; may be empty
  std::vector<uint8_t> cameraExif;  // the block as the host gave it, for this engine only; may be empty
  std::vector<uint8_t> xmp;
  std::vector<uint8_t> attributes;
};

// False when the codec module is absent, a picture does not encode or the file cannot be written. A file that stood at
// `path` before is replaced only by a complete one.
[[nodiscard]] bool WriteHeifFile(std::u16string_view path, const HeifContent& content);

}  // namespace zel

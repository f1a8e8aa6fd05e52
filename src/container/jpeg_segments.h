// What a JPEG stream tells before its pictures are decoded: size, Exif block, colour profile. Segments are stepped
// over, only those that matter are read.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/byte_source.h"

namespace zel {

struct JpegFrame {
  uint8_t marker;  // 0xC0 to 0xC3
  uint32_t width;
  uint32_t height;
  uint32_t components;
  uint8_t sampling[4];  // of the first components: horizontal and vertical factor
};

struct JpegScan {
  std::optional<uint64_t> exifOffset;  // of the TIFF header
  std::vector<uint8_t> profile;        // empty unless it is complete
  std::optional<JpegFrame> frame;
};

// One pass from the start of a JPEG file to its picture data.
JpegScan ScanJpegSegments(ByteSource& source);

// The first frame head of the JPEG stream that lies between the two offsets; nothing when there is none.
std::optional<JpegFrame> FindJpegFrame(ByteSource& source, uint64_t start, uint64_t end);

// Where the picture data of a JPEG file begin; nothing when it ends before them.
std::optional<uint64_t> FindJpegData(ByteSource& source);

}  // namespace zel

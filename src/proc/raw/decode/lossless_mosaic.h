// Decodes the RAW data of a camera, a lossless JPEG frame, into the plane of samples that the sensor delivered. All
// workers take part, and the result is the same for every number of them.
#pragma once

#include <functional>

#include "base/bytes.h"
#include "image/image.h"

namespace zel {

// The value of kZelPropertyRawSlices. Decoded samples fill `count` vertical strips from left to right, then one of
// lastWidth columns, each from top to bottom.
struct MosaicSlices {
  uint16_t count, width, lastWidth, reserved;
};
static_assert(sizeof(MosaicSlices) == 8);

struct MosaicRequest {
  tagZelSize size{};  // of the mosaic; empty: what the frame says
  MosaicSlices slices{};
  std::function<bool(double percent)> progress;  // from any worker; false stops
  uint32_t partBytes = 1 << 16;                  // less data than this are not worth a worker
};

// One channel of 16-bit samples on a 14-bit scale, with room for 32 more rows and columns. Throws 44 for a frame that
// has fewer samples, 2 for data that do not decode and when `progress` stops.
CZelImage::Ref DecodeLosslessMosaic(ByteView stream, const MosaicRequest& request);

}  // namespace zel

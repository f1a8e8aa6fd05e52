// What a develop server asks of the decode entries for picture files. The server that fills it in and the entries that
// read it share this record.
#pragma once

#include <cstdint>

namespace zel::codec {

struct DecodeRequest {
  uint32_t sampleFormat = 0;  // must be 1 for TIFF files with an Exif IFD
  uint32_t photometric = 0;   // must be 2 for them
  uint32_t mode = 0;          // 4: the lossless frame embedded at `frameOffset`
  uint16_t fullSlices = 0, sliceWidth = 0, lastSliceWidth = 0;
  uint64_t frameOffset = 0;
  uint64_t frameLength = 0;
  uint64_t pictureEnd = UINT64_MAX;            // what the source holds behind it is no part of any picture
  uint32_t outputWidth = 0, outputHeight = 0;  // used when both are set
  bool wholeFrame = false;                     // decode in one go, with interpolated colour
};

}  // namespace zel::codec

// The JPEG encoder: baseline streams of one interleaved scan from interleaved 8-bit pictures. Create it over a file or
// over memory, change settings, feed rows, close it. The bytes are the same for every number of workers, and for one
// call or many bands of whole MCU rows.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "codec/image_desc.h"
#include "codec/status.h"

namespace zel::codec {

struct JpegEncoderContext;

struct JpegEncoderDeleter {
  void operator()(JpegEncoderContext* encoder) const;
};
using JpegEncoder = std::unique_ptr<JpegEncoderContext, JpegEncoderDeleter>;

// `out` is set only on success. The file is created at once and begins with SOI.
CodecStatus JpegEncoderCreateFile(const std::u16string& path, JpegEncoder& out);
CodecStatus JpegEncoderCreateMemory(JpegEncoder& out);

// --- settings; they count until the first rows arrive. The engine needs size, sampling and quality, the others are for
// completeness ---
inline constexpr uint32_t kJpegDefaultSampling = 0x221111;
inline constexpr uint32_t kJpegDefaultQuality = 90;

CodecStatus JpegEncoderSetImageSize(JpegEncoderContext* encoder, uint32_t width, uint32_t height);
CodecStatus JpegEncoderSetComponentCount(JpegEncoderContext* encoder, uint32_t count);
// One byte H<<4|V for each component, the last one lowest.
CodecStatus JpegEncoderSetSampling(JpegEncoderContext* encoder, uint32_t packed);
CodecStatus JpegEncoderSetQuality(JpegEncoderContext* encoder, uint32_t quality);  // 1..100
// The table before it is scaled by the quality, in row-major order.
CodecStatus JpegEncoderSetQuantTableValues(JpegEncoderContext* encoder, uint32_t slot,
                                           const std::array<int16_t, 64>& steps);
CodecStatus JpegEncoderSetQuantTable(JpegEncoderContext* encoder, uint32_t component, uint32_t slot);
CodecStatus JpegEncoderSetDcTable(JpegEncoderContext* encoder, uint32_t component, uint32_t slot);
CodecStatus JpegEncoderSetAcTable(JpegEncoderContext* encoder, uint32_t component, uint32_t slot);
CodecStatus JpegEncoderSetRestartInterval(JpegEncoderContext* encoder, uint16_t mcus);  // 0: no restart markers
CodecStatus JpegEncoderSetRgbMode(JpegEncoderContext* encoder);  // three components without colour transform
CodecStatus JpegEncoderSetComponentIdStyle(JpegEncoderContext* encoder, uint32_t style);   // 0: numbers also for RGB
CodecStatus JpegEncoderSetSmoothDownsampling(JpegEncoderContext* encoder, uint32_t mode);  // 1: average, 0: left pixel
CodecStatus JpegEncoderGetSmoothDownsampling(JpegEncoderContext* encoder, uint32_t* mode);
// Without SSE2 in the mask the other transform runs, which rounds differently.
CodecStatus JpegEncoderSetCpuFeatures(JpegEncoderContext* encoder, uint32_t mask);

// --- marker segments of the caller, between creation and the first rows ---
CodecStatus JpegEncoderBeginSegment(JpegEncoderContext* encoder, uint16_t marker, uint32_t length);
CodecStatus JpegEncoderWriteSegmentData(JpegEncoderContext* encoder, const void* data, uint32_t count);
CodecStatus JpegEncoderWriteSegment(JpegEncoderContext* encoder, uint16_t marker, const void* data, uint32_t length);

// --- headers of streams that a caller puts together from single steps ---
struct JpegScanRecord {
  struct Component {
    uint8_t id = 0, dc = 0, ac = 0;
  };
  std::vector<Component> components;
  uint8_t first = 0, last = 63;  // coefficients
  uint8_t high = 0, low = 0;     // bit positions
};
struct JpegFrameRecord {
  struct Component {
    uint8_t id = 0, sampling = 0x11, quant = 0;
  };
  uint8_t precision = 8;
  uint16_t height = 0, width = 0;
  std::vector<Component> components;
};
CodecStatus JpegEncoderWriteScanHeader(JpegEncoderContext* encoder, const JpegScanRecord& scan);
CodecStatus JpegEncoderWriteFrameHeader(JpegEncoderContext* encoder, uint16_t marker, const JpegFrameRecord& frame);

// --- the picture ---
// Encodes the next `rows` rows, which begin at image.data. Every band but the last holds whole MCU rows. A preset
// height larger than the band's says that more follow; without any, the stream ends with its line count.
CodecStatus JpegEncoderWriteRows(JpegEncoderContext* encoder, const JpegImageDesc& image, uint32_t rows);

// Both end the stream and destroy the encoder, whatever they answer.
CodecStatus JpegEncoderClose(JpegEncoder encoder);
CodecStatus JpegEncoderCloseGetBuffer(JpegEncoder encoder, std::vector<uint8_t>& stream);

}  // namespace zel::codec

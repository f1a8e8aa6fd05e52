// How bands of pixels travel into and out of the codec: one descriptor for encoder, decoder and TIFF strips, and the
// few helpers that set one up and copy between two of them. Samples are interleaved, colour in the order B, G, R.
#pragma once

#include <cstdint>

#include "base/plane_memory.h"
#include "codec/status.h"

namespace zel::codec {

struct JpegImageDesc {
  uint32_t width = 0;
  uint32_t height = 0;
  uint32_t stride = 0;  // bytes from row to row
  uint32_t bitsPerPixel = 0;
  uint32_t components = 0;
  uint32_t bitsPerSample = 0;
  uint8_t* data = nullptr;
  uint64_t byteSize = 0;  // what `data` holds

  uint8_t* Row(uint64_t y) const { return data + y * stride; }
  // The same picture from row `y` on, with `rows` rows.
  JpegImageDesc Band(uint32_t y, uint32_t rows) const;
};

// The pixel buffer between the codec and the picture objects. Who made it owns its memory.
using ZelComplibPixelBuffer = JpegImageDesc;

// The bytes of a picture, computed in 64 bits so that crafted sides cannot wrap.
uint64_t JpegImageBytes(uint32_t width, uint32_t height, uint32_t components, uint32_t bitsPerSample);

// Fills in size and layout of a picture that must fit into byteSize (kCodecOutOfMemory). Empty sides change nothing.
CodecStatus JpegImageDescSetup(JpegImageDesc& desc, uint32_t width, uint32_t height, uint32_t components,
                               uint32_t bits);

// --- for completeness; the engine does without ---
// Counts negative coordinates from the right and lower edge.
uint8_t* JpegImageDescPixelAddress(const JpegImageDesc& desc, int64_t x, int64_t y);

// Copies the area that both pictures and the limits have in common; drops samples that the destination does not hold.
CodecStatus JpegCopyImageRows(const JpegImageDesc& to, const JpegImageDesc& from, uint32_t widthLimit,
                              uint32_t heightLimit);
// Exchanges samples 0 and 2 of every pixel within the limits.
CodecStatus JpegSwapRedBlue(const JpegImageDesc& desc, uint32_t widthLimit, uint32_t heightLimit);

// The first sample of every pixel into a picture of one component; 16 bits at most.
CodecStatus JpegExtractSample(const JpegImageDesc& to, const JpegImageDesc& from, uint32_t width, uint32_t height);

// Memory for a picture whose size and layout are set. Null when there is none.
PlaneBuffer<uint8_t> JpegImageDescAlloc(JpegImageDesc& desc);

// One bit plane of a picture of bytes as a picture of bits, the first pixel highest. Bit 0 is the highest one.
void JpegPackBitPlane(const JpegImageDesc& to, const JpegImageDesc& from, uint32_t bit);
// Pictures of bits only; answers the rows that were inverted. Bits behind the last pixel stay.
uint32_t JpegInvertBilevel(const JpegImageDesc& desc);

}  // namespace zel::codec

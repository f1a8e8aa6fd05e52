/*
 * Computes sizes and addresses for pixel descriptors and copies, reorders or packs the samples
 * they point to. Nothing is kept between calls; the descriptors carry everything, and rows are
 * reached through their stride, so padding between rows is left alone. There are two ways to a
 * usable descriptor: JpegImageDescSetup fits a layout into memory whose byteSize is already set,
 * while JpegImageDescAlloc starts from the layout and obtains the memory.
 */
#include "codec/image_desc.h"

#include <algorithm>
#include <cstring>

#include "base/numbers.h"

namespace zel::codec {
namespace {

// Samples take whole bytes: 8 bits need 1, 12 and 16 bits need 2.
constexpr uint32_t WholeBytes(uint32_t bits) { return (bits + 7) / 8; }

// Steps by whole pixels, so a fourth sample stays where it is: 1, 2, 3, 4 becomes 3, 2, 1, 4. The
// samples go through memcpy because a row need not be aligned for 16-bit access.
template <class Sample>
void SwapRow(uint8_t* row, uint32_t width, uint32_t components) {
  for (uint32_t x = 0; x < width; ++x, row += components * sizeof(Sample)) {
    Sample first, third;
    std::memcpy(&first, row, sizeof first);
    std::memcpy(&third, row + 2 * sizeof(Sample), sizeof third);
    std::memcpy(row, &third, sizeof third);
    std::memcpy(row + 2 * sizeof(Sample), &first, sizeof first);
  }
}

}  // namespace

// The band shares the pixels of the picture, which must outlive it. Neither `y` nor `rows` is
// checked against the height; only byteSize is guarded: with a stride of 100 and 1000 bytes, row 3
// leaves 700, and a start past the end leaves 0.
JpegImageDesc JpegImageDesc::Band(uint32_t y, uint32_t rows) const {
  JpegImageDesc band = *this;
  const uint64_t skipped = static_cast<uint64_t>(y) * stride;
  band.data = data + skipped;
  band.byteSize = byteSize > skipped ? byteSize - skipped : 0;
  band.height = rows;
  return band;
}

uint64_t JpegImageBytes(uint32_t width, uint32_t height, uint32_t components, uint32_t bitsPerSample) {
  // Every sample is rounded up to bytes by itself: 1000 by 10 pixels of three 12-bit samples take
  // 6 bytes each, 60000 in all. Single-bit pixels count as a byte apiece here.
  const uint64_t pixel = SaturatingProduct(components, WholeBytes(bitsPerSample));
  return SaturatingProduct(SaturatingProduct(width, height), pixel);
}

CodecStatus JpegImageDescSetup(JpegImageDesc& desc, uint32_t width, uint32_t height, uint32_t components,
                               uint32_t bits) {
  if (width == 0 || height == 0) return kCodecOk;
  const uint64_t stride = JpegImageBytes(width, 1, components, bits);
  // Both checks come before the first assignment, so a failure leaves the descriptor unchanged.
  if (stride > UINT32_MAX || SaturatingProduct(stride, height) > desc.byteSize) return kCodecOutOfMemory;
  desc.width = width;
  desc.height = height;
  desc.stride = static_cast<uint32_t>(stride);
  // Counts the bits a pixel occupies, not those it uses: three 12-bit samples give 48, not 36.
  desc.bitsPerPixel = WholeBytes(bits) * 8 * components;
  desc.components = components;
  desc.bitsPerSample = bits;
  return kCodecOk;
}

uint8_t* JpegImageDescPixelAddress(const JpegImageDesc& desc, int64_t x, int64_t y) {
  // Only one width is added: with 640 pixels, -1 becomes 639, but -641 still lies outside. The
  // caller keeps coordinates in range.
  if (x < 0) x += desc.width;
  if (y < 0) y += desc.height;
  return desc.data + x * (desc.bitsPerPixel / 8) + y * desc.stride;
}

CodecStatus JpegCopyImageRows(const JpegImageDesc& to, const JpegImageDesc& from, uint32_t widthLimit,
                              uint32_t heightLimit) {
  const uint32_t width = std::min({to.width, from.width, widthLimit});
  const uint32_t height = std::min({to.height, from.height, heightLimit});
  if (to.components == from.components && to.bitsPerSample == from.bitsPerSample) {
    // Equal layouts are copied row by row as plain bytes, rounded up for pictures of bits: 13
    // pixels take 2 bytes.
    const uint64_t bytes = (static_cast<uint64_t>(width) * from.bitsPerPixel + 7) / 8;
    for (uint32_t y = 0; y < height; ++y) std::memcpy(to.Row(y), from.Row(y), bytes);
    return kCodecOk;
  }
  // The first sample of two, or the first three of four 8-bit ones; everything else has no meaning.
  const uint32_t kept = std::min(to.components, from.components);
  const uint32_t sample = WholeBytes(from.bitsPerSample);
  const bool firstOfTwo = from.components == 2 && kept == 1 && sample <= 2;
  const bool threeOfFour = from.components == 4 && kept == 3 && sample == 1;
  if (!(firstOfTwo || threeOfFour) || WholeBytes(to.bitsPerSample) != sample) return kCodecNotSupported;
  // With three of four 8-bit samples the source moves 4 bytes per pixel and the target 3.
  const size_t bytes = static_cast<size_t>(kept) * sample, step = static_cast<size_t>(from.components) * sample;
  for (uint32_t y = 0; y < height; ++y) {
    const uint8_t* source = from.Row(y);
    uint8_t* target = to.Row(y);
    for (uint32_t x = 0; x < width; ++x, source += step, target += bytes) std::memcpy(target, source, bytes);
  }
  return kCodecOk;
}

CodecStatus JpegSwapRedBlue(const JpegImageDesc& desc, uint32_t widthLimit, uint32_t heightLimit) {
  if (!desc.data) return kCodecBadParameter;
  // With fewer than three samples there is nothing to exchange, and other depths are left as they
  // are; both count as success.
  if (desc.components < 3 || (desc.bitsPerSample != 8 && desc.bitsPerSample != 16)) return kCodecOk;
  const uint32_t width = std::min(desc.width, widthLimit), height = std::min(desc.height, heightLimit);
  for (uint32_t y = 0; y < height; ++y) {
    if (desc.bitsPerSample == 8) {
      SwapRow<uint8_t>(desc.Row(y), width, desc.components);
    } else {
      SwapRow<uint16_t>(desc.Row(y), width, desc.components);
    }
  }
  return kCodecOk;
}

// The sides are used as given, not cut to either picture, so the caller must keep them within
// both.
CodecStatus JpegExtractSample(const JpegImageDesc& to, const JpegImageDesc& from, uint32_t width, uint32_t height) {
  const size_t sample = WholeBytes(from.bitsPerSample), step = from.bitsPerPixel / 8;
  if (sample == 0 || sample > 2) return kCodecNotSupported;
  for (uint32_t y = 0; y < height; ++y) {
    const uint8_t* source = from.Row(y);
    uint8_t* target = to.Row(y);
    for (uint32_t x = 0; x < width; ++x, source += step, target += sample) std::memcpy(target, source, sample);
  }
  return kCodecOk;
}

// The caller has to hold the returned buffer as long as it uses the descriptor, which merely
// points into it. A stride that is already set is kept; 0 is replaced by the tightest one, such as
// 300 for 100 pixels of 24 bits. On failure data is null and byteSize 0.
PlaneBuffer<uint8_t> JpegImageDescAlloc(JpegImageDesc& desc) {
  if (desc.stride == 0) {
    const uint64_t stride = uint64_t{desc.bitsPerPixel} / 8 * desc.width;
    if (stride > UINT32_MAX) return nullptr;
    desc.stride = static_cast<uint32_t>(stride);
  }
  const uint64_t bytes = uint64_t{desc.stride} * desc.height + 4;
  PlaneBuffer<uint8_t> memory(static_cast<uint8_t*>(AllocatePlane(bytes)));
  desc.data = memory.get();
  desc.byteSize = memory ? bytes : 0;
  return memory;
}

void JpegPackBitPlane(const JpegImageDesc& to, const JpegImageDesc& from, uint32_t bit) {
  const uint32_t width = std::min(to.width, from.width), height = std::min(to.height, from.height);
  for (uint32_t y = 0; y < height; ++y) {
    const uint8_t* source = from.Row(y);
    uint8_t* target = to.Row(y);
    // The loop below only sets bits, so the row must start at zero; this also clears the bits
    // behind the last pixel.
    std::memset(target, 0, (size_t{width} + 7) / 8);
    for (uint32_t x = 0; x < width; ++x) {
      // The shift brings the wanted bit to the top: bit 3 tests 0x10. Pixel 10 lands in byte 1
      // under the mask 0x80 >> 2 = 0x20.
      if (source[x] << bit & 0x80) target[x / 8] = static_cast<uint8_t>(target[x / 8] | 0x80 >> x % 8);
    }
  }
}

uint32_t JpegInvertBilevel(const JpegImageDesc& desc) {
  if (desc.bitsPerPixel != 1) return 0;
  for (uint32_t y = 0; y < desc.height; ++y) {
    uint8_t* row = desc.Row(y);
    for (uint32_t i = 0; i < desc.width / 8; ++i) row[i] = static_cast<uint8_t>(~row[i]);
    // For a width of 13 the mask is 0xFF00 >> 5 & 0xFF = 0xF8, which flips the five pixels and
    // keeps the three bits behind them.
    if (desc.width % 8)
      row[desc.width / 8] = static_cast<uint8_t>(row[desc.width / 8] ^ (0xFF00 >> desc.width % 8 & 0xFF));
  }
  return desc.height;
}

}  // namespace zel::codec

// ToolkitImage, the small picture: one buffer of interleaved pixels and nothing else. Tone mapping (retinex), rendering
// in grey and the conversions between RGB spaces run on it; new code takes CZelImage and Plane instead. The rest of
// this folder is for completeness; the engine does without. What makes one throws CZelException 3 when the format is
// refused or memory runs out; results take over the attributes of their source.
#pragma once

#include <cstdint>

#include "base/plane.h"
#include "base/plane_memory.h"

namespace zel {

// Samples in memory order; X is one that nothing reads or writes.
enum ToolkitPixelFormat : uint16_t {
  kToolkitPixelFormat_BGR8 = 0,
  kToolkitPixelFormat_BGRX8 = 1,
  kToolkitPixelFormat_BGR16 = 2,
  kToolkitPixelFormat_BGRX16 = 3,
  kToolkitPixelFormat_RGB8 = 8,
  kToolkitPixelFormat_XRGB8 = 9,
  kToolkitPixelFormat_RGB16 = 10,
  kToolkitPixelFormat_XRGB16 = 11,
  kToolkitPixelFormat_Four16 = 254,
  kToolkitPixelFormat_Five16 = 255  // the fourth and fifth samples are signed
};

struct ToolkitImage {
  uint8_t* data = nullptr;      // row 0
  PlaneBuffer<uint8_t> buffer;  // holds the pixels; empty when they belong to somebody else
  uint32_t width = 0, height = 0;
  int32_t stride = 0;    // bytes from row to row
  uint16_t format = 0;   // ToolkitPixelFormat
  uint16_t auxWord = 0;  // attributes that every operation hands on and none reads
  uint32_t aux1 = 0, aux2 = 0;

  // Every sample of a row side by side.
  template <class T>
  Plane<T> Samples(uint32_t perPixel = 3) const {
    return {reinterpret_cast<T*>(data), stride, static_cast<int32_t>(width * perPixel), static_cast<int32_t>(height)};
  }
  void CopyAttributes(const ToolkitImage& source) { auxWord = source.auxWord, aux1 = source.aux1, aux2 = source.aux2; }
};

// ---- formats ----
uint32_t GetToolkitBytesPerPixel(uint16_t format);   // of the formats that operations work on; 0 for all with an X
uint32_t GetToolkitPixelSize(uint16_t format);       // of the coloured formats, those with an X too
uint32_t GetToolkitBytesPerSample(uint16_t format);  // of the coloured formats
// Where R, G and B stand in a pixel; unchanged for formats without colours.
void GetToolkitChannelOrder(uint16_t format, int32_t& red, int32_t& green, int32_t& blue);

// ---- making and copying ----
// Formats without an X. Rows start at multiples of 16 bytes; pixels hold anything.
ToolkitImage CreateToolkitImage(uint16_t format, uint32_t width, uint32_t height);
inline ToolkitImage CreateToolkitImageBGR8(uint32_t width, uint32_t height) {
  return CreateToolkitImage(kToolkitPixelFormat_BGR8, width, height);
}
inline ToolkitImage CreateToolkitImageBGR16(uint32_t width, uint32_t height) {
  return CreateToolkitImage(kToolkitPixelFormat_BGR16, width, height);
}
// The coloured formats, with any distance between rows.
ToolkitImage CreateToolkitImageWithStride(uint16_t format, uint32_t width, uint32_t height, int32_t stride);
ToolkitImage CopyToolkitImage(const ToolkitImage& source);

// ---- converting ----
// Between RGB and BGR and 8 and 16 bits, into a picture that is at least as large. False, with nothing changed, for all
// other pairs, equal formats included.
bool ConvertToolkitImagePixels(ToolkitImage& destination, const ToolkitImage& source);
ToolkitImage ConvertToolkitImageFormat(const ToolkitImage& source, uint16_t format);

// ---- parts ----
ToolkitImage CropToolkitImage(const ToolkitImage& source, uint32_t x, uint32_t y, uint32_t width, uint32_t height);
// Puts the whole source at (x, y), as much as fits, in the destination's format. False when that cannot be had.
bool PasteToolkitImage(ToolkitImage& destination, const ToolkitImage& source, uint32_t x, uint32_t y);
// Copies a block between pictures of one format, also inside one picture. False, with nothing changed, when it does not
// lie inside both.
bool BlitToolkitImage(ToolkitImage& destination, uint32_t toX, uint32_t toY, uint32_t width, uint32_t height,
                      const ToolkitImage& source, uint32_t x, uint32_t y);
// The same with every second pixel, and with every pixel twice; width and height are those of the result.
bool BlitToolkitImageHalf(ToolkitImage& destination, uint32_t toX, uint32_t toY, uint32_t width, uint32_t height,
                          const ToolkitImage& source, uint32_t x, uint32_t y);
bool BlitToolkitImageDouble(ToolkitImage& destination, uint32_t toX, uint32_t toY, uint32_t width, uint32_t height,
                            const ToolkitImage& source, uint32_t x, uint32_t y);

}  // namespace zel

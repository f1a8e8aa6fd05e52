// Whole rows of samples on their way out: colour samples brought to full width, components interleaved, YCbCr turned
// into B, G, R.
#pragma once

#include <cstdint>

namespace zel::codec {

struct PixelRowKernels {
  // 2 * count samples: each one, then its rounded mean with the next. in[count] must be readable.
  void (*interpolate2)(const uint8_t* in, uint8_t* out, int count);
  // Each sample twice.
  void (*repeat2)(const uint8_t* in, uint8_t* out, int count);
  // Three rows into `count` pixels of three bytes. Inputs are readable for 32 samples more.
  void (*yccToBgr)(const uint8_t* y, const uint8_t* u, const uint8_t* v, uint8_t* out, int count);
  // The same into three rows.
  void (*yccToPlanes)(const uint8_t* y, const uint8_t* u, const uint8_t* v, uint8_t* b, uint8_t* g, uint8_t* r,
                      int count);
  void (*interleave3)(const uint8_t* a, const uint8_t* b, const uint8_t* c, uint8_t* out, int count);
};
extern const PixelRowKernels kPlainPixelRows;
#if defined(__x86_64__)
extern const PixelRowKernels kAvx2PixelRows;  // the same results
#endif

// Any whole factor; the general form of the two above.
void InterpolateRow(const uint8_t* in, uint8_t* out, int count, int factor);
void RepeatRow(const uint8_t* in, uint8_t* out, int count, int factor);

}  // namespace zel::codec

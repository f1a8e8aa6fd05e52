/*
 * Plain loops that widen rows of samples and put three planes side by side as pixels. The variants
 * for a factor of 2 and the two ways to join planes are reached through kPlainPixelRows, while
 * InterpolateRow and RepeatRow take the factor as an argument.
 */
#include "codec/pixel_rows.h"

#include "base/numbers.h"

namespace zel::codec {
namespace {

void Interpolate2(const uint8_t* in, uint8_t* out, int count) {
  for (int i = 0; i < count; ++i) {
    out[2 * i] = in[i];
    // Reads in[count] for the last output, so the row needs one sample more than `count`.
    out[2 * i + 1] = static_cast<uint8_t>((in[i] + in[i + 1] + 1) >> 1);
  }
}

void Repeat2(const uint8_t* in, uint8_t* out, int count) {
  for (int i = 0; i < count; ++i) out[2 * i] = out[2 * i + 1] = in[i];
}

// Full-range BT.601 in 14-bit fixed point, every term rounded on its own.
void YccToBgr(const uint8_t* y, const uint8_t* u, const uint8_t* v, uint8_t* out, int count) {
  for (int i = 0; i < count; ++i) {
    const int32_t du = u[i] - 128, dv = v[i] - 128;
    out[3 * i] = Clamp8(y[i] + ((29033 * du + 8192) >> 14));
    // Joining the two roundings would change pixels: u = 129 and v = 130 lower green by 1 here,
    // but by 2 if the sum were rounded once.
    out[3 * i + 1] = Clamp8(y[i] + ((-5638 * du + 8192) >> 14) + ((-11700 * dv + 8192) >> 14));
    out[3 * i + 2] = Clamp8(y[i] + ((22970 * dv + 8192) >> 14));
  }
}

void Interleave3(const uint8_t* a, const uint8_t* b, const uint8_t* c, uint8_t* out, int count) {
  for (int i = 0; i < count; ++i) {
    out[3 * i] = a[i];
    out[3 * i + 1] = b[i];
    out[3 * i + 2] = c[i];
  }
}

}  // namespace

// The order matters: Interpolate2 and Repeat2 have the same signature, so the compiler would not
// notice a swap.
const PixelRowKernels kPlainPixelRows = {Interpolate2, Repeat2, YccToBgr, Interleave3};

// For 0 followed by 10 and a factor of 4 this writes 0, 3, 5, 8. Like Interpolate2 it looks one
// sample past `count`.
void InterpolateRow(const uint8_t* in, uint8_t* out, int count, int factor) {
  for (int i = 0; i < count; ++i) {
    *out++ = in[i];
    for (int k = 1; k < factor; ++k) {
      *out++ = static_cast<uint8_t>(((factor - k) * in[i] + k * in[i + 1] + factor / 2) / factor);
    }
  }
}

void RepeatRow(const uint8_t* in, uint8_t* out, int count, int factor) {
  for (int i = 0; i < count; ++i) {
    for (int k = 0; k < factor; ++k) *out++ = in[i];
  }
}

}  // namespace zel::codec

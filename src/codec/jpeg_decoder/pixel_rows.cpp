#include "codec/jpeg_decoder/pixel_rows.h"

#include "base/numbers.h"

namespace zel::codec {
namespace {

void Interpolate2(const uint8_t* in, uint8_t* out, int count) {
  for (int i = 0; i < count; ++i) {
    out[2 * i] = in[i];
    out[2 * i + 1] = static_cast<uint8_t>((in[i] + in[i + 1] + 1) >> 1);
  }
}

void Repeat2(const uint8_t* in, uint8_t* out, int count) {
  for (int i = 0; i < count; ++i) out[2 * i] = out[2 * i + 1] = in[i];
}

// Full-range BT.601 in 14-bit fixed point, every term rounded on its own.
inline void Convert(int32_t y, int32_t u, int32_t v, uint8_t& b, uint8_t& g, uint8_t& r) {
  u -= 128;
  v -= 128;
  b = Clamp8(y + ((29033 * u + 8192) >> 14));
  g = Clamp8(y + ((-5638 * u + 8192) >> 14) + ((-11700 * v + 8192) >> 14));
  r = Clamp8(y + ((22970 * v + 8192) >> 14));
}

void YccToBgr(const uint8_t* y, const uint8_t* u, const uint8_t* v, uint8_t* out, int count) {
  for (int i = 0; i < count; ++i) Convert(y[i], u[i], v[i], out[3 * i], out[3 * i + 1], out[3 * i + 2]);
}

void YccToPlanes(const uint8_t* y, const uint8_t* u, const uint8_t* v, uint8_t* b, uint8_t* g, uint8_t* r, int count) {
  for (int i = 0; i < count; ++i) Convert(y[i], u[i], v[i], b[i], g[i], r[i]);
}

void Interleave3(const uint8_t* a, const uint8_t* b, const uint8_t* c, uint8_t* out, int count) {
  for (int i = 0; i < count; ++i) {
    out[3 * i] = a[i];
    out[3 * i + 1] = b[i];
    out[3 * i + 2] = c[i];
  }
}

}  // namespace

const PixelRowKernels kPlainPixelRows = {Interpolate2, Repeat2, YccToBgr, YccToPlanes, Interleave3};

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

// Cubic convolution (Keys 1981). The shots of a series differ so little that long runs of pixels take their samples
// from the same rows and side by side, which lets the processor use vectors.

#include "base/vectorised.h"
#include "platform/focusstacking/focus_stacking.h"
#include "platform/focusstacking/rows.h"

namespace zel::stacking {
namespace {

constexpr int32_t kPiece = 256;

// Where the pixels of a piece of a row come from, along one axis: four samples from `first` on.
struct Taps {
  int32_t first[kPiece];
  float weights[4][kPiece];
};

ZEL_VECTORISED void FindTaps(double start, double step, int32_t side, int32_t count, Taps& taps) {
  constexpr double kBeyond = 2;  // from there on all taps are the edge
  const double last = side + kBeyond;
  for (int32_t i = 0; i < count; ++i) {
    const double wanted = start + step * i;
    // Adding 2 keeps the place from being negative, so that the cast rounds down. A place of 10.25
    // gives whole 12, t 0.25 and first 9: samples 9 to 12 with weights -0.070, 0.867, 0.227 and
    // -0.023. With t 0 the weights are 0, 1, 0 and 0, a plain copy.
    const double place = (wanted > -kBeyond ? wanted < last ? wanted : last : -kBeyond) + kBeyond;
    const auto whole = static_cast<int32_t>(place);
    const auto t = static_cast<float>(place - whole), s = 1 - t;
    taps.first[i] = whole - static_cast<int32_t>(kBeyond) - 1;
    taps.weights[0][i] = -0.5f * t * s * s;
    taps.weights[1][i] = 1 + t * t * (1.5f * t - 2.5f);
    taps.weights[2][i] = 1 + s * s * (1.5f * s - 2.5f);
    taps.weights[3][i] = -0.5f * s * t * t;
  }
}

// Beside a hard edge the negative weights can carry a value past either end, so it is held within
// 0 to 65535 before rounding.
inline uint16_t Sample(float value) {
  return static_cast<uint16_t>(static_cast<int32_t>((value > 0 ? value < 65535 ? value : 65535 : 0) + 0.5f));
}

// Pixel i of the piece reads from rows[k][i + offset] on.
ZEL_VECTORISED void WeighRun(std::array<const uint16_t*, 4> rows, int32_t offset, const Taps& across, const Taps& down,
                             int32_t begin, int32_t end, float gain, uint16_t* out) {
#pragma GCC ivdep
  for (int32_t i = begin; i < end; ++i) {
    const auto along = [&](size_t k) {
      const uint16_t* at = rows[k] + (i + offset);
      return down.weights[k][i] * (across.weights[0][i] * at[0] + across.weights[1][i] * at[1] +
                                   across.weights[2][i] * at[2] + across.weights[3][i] * at[3]);
    };
    out[i] = Sample(gain * (along(0) + along(1) + along(2) + along(3)));
  }
}

void WarpPiece(const Rgb& shot, const Taps& across, const Taps& down, int32_t count, const Gain& gain,
               const std::array<uint16_t*, 3>& out) {
  const int32_t width = shot[0].width();
  const auto isInside = [&](int32_t i) { return across.first[i] >= 0 && across.first[i] + 3 < width; };
  for (int32_t begin = 0, end = 0; begin < count; begin = end) {
    const int32_t column = across.first[begin], row = down.first[begin];
    const bool inside = isInside(begin);
    end = begin + 1;
    // A run goes on while each pixel reads one column further in the same rows: pixel 40 from
    // column 140, pixel 41 from 141. A pixel whose samples pass the left or right side is a run of
    // its own.
    while (inside && end < count && across.first[end] == column + (end - begin) && down.first[end] == row &&
           isInside(end))
      ++end;
    for (size_t c = 0; c < 3; ++c) {
      std::array<const uint16_t*, 4> rows;
      uint16_t atEdge[4][4];
      for (int32_t k = 0; k < 4; ++k) {
        const uint16_t* samples = shot[c].ClampedRow(row + k);
        // Such a pixel gets a copy of its samples with the edge repeated. Rows above or below need
        // no copy, as ClampedRow repeats them.
        for (int32_t i = 0; !inside && i < 4; ++i) atEdge[k][i] = samples[ClampIndex(column + i, width)];
        rows[static_cast<size_t>(k)] = inside ? samples + column : atEdge[k];
      }
      // The rows begin at the samples of pixel `begin`, while WeighRun counts from the start of
      // the piece; -begin makes up the difference.
      WeighRun(rows, -begin, across, down, begin, end, static_cast<float>(gain[c]), out[c]);
    }
  }
}

ZEL_VECTORISED void GainRow(const uint16_t* in, float gain, uint16_t* out, int32_t width) {
  for (int32_t x = 0; x < width; ++x) out[x] = Sample(gain * in[x]);
}

}  // namespace

void ApplyGain(const Rgb& shot, const Gain& gain, const RgbOut& out) {
  ForEachRow(shot[0].height(), [&](int32_t y) {
    for (size_t c = 0; c < 3; ++c) GainRow(shot[c][y], static_cast<float>(gain[c]), out[c][y], shot[c].width());
  });
}

void Warp(const Rgb& shot, const Transform& transform, const Gain& gain, const RgbOut& out) {
  const int32_t width = shot[0].width(), height = shot[0].height();
  ForEachRow(height, [&](int32_t y) {
    Taps across, down;
    for (int32_t x = 0; x < width; x += kPiece) {
      const int32_t count = std::min(kPiece, width - x);
      // Transform counts from the centres, hence the shift before and after it. Within a row only
      // x changes, so each pixel moves the place by xx across and by yx down; xy and yy enter
      // through the start alone.
      const tagZelFPoint start = transform(x - CentreOf(width), y - CentreOf(height));
      FindTaps(start.x + CentreOf(width), transform.xx, width, count, across);
      FindTaps(start.y + CentreOf(height), transform.yx, height, count, down);
      WarpPiece(shot, across, down, count, gain, {out[0][y] + x, out[1][y] + x, out[2][y] + x});
    }
  });
}

}  // namespace zel::stacking

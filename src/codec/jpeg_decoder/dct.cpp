/*
 * Turns runs of coefficient blocks into 8-bit samples by an inverse DCT in integers, at full,
 * half, quarter or eighth size. SelectBlockTransform picks one function for a scale, and that
 * function then handles whole BlockRuns, multiplying by the quantisation steps as it goes. The
 * full and half sizes transform columns first, then rows, through a buffer on the stack; the
 * smaller ones use closed sums. No state is kept between calls, and blocks of a run land side by
 * side in the output.
 */
#include "codec/jpeg_decoder/dct.h"

#include "base/vectorised.h"

namespace zel::codec {
namespace {

// Crafted coefficients overflow 32 bits; sums and products wrap.
struct Wrapping {
  uint32_t v;
  // Leaves v unset, so the y arrays cost nothing before a step fills them.
  Wrapping() = default;
  constexpr Wrapping(int32_t value) : v(static_cast<uint32_t>(value)) {}
  constexpr int32_t Signed() const { return static_cast<int32_t>(v); }
};
// The sums run on unsigned values, where overflow is defined: 2147483647 + 1 becomes -2147483648.
constexpr Wrapping operator+(Wrapping a, Wrapping b) { return static_cast<int32_t>(a.v + b.v); }
constexpr Wrapping operator-(Wrapping a, Wrapping b) { return static_cast<int32_t>(a.v - b.v); }
constexpr Wrapping operator*(Wrapping a, Wrapping b) { return static_cast<int32_t>(a.v * b.v); }
// Shifts the signed value, so that negative numbers keep their sign and round down: -5 >> 1 is -3.
constexpr Wrapping operator>>(Wrapping a, int shift) { return a.Signed() >> shift; }

constexpr int32_t Saturate16(int32_t value) { return std::clamp(value, -32768, 32767); }

// Keeps the low 16 bits only: 300 * 300 = 90000 becomes 24464.
int16_t Product(int16_t coefficient, int16_t step) {
  return static_cast<int16_t>(static_cast<uint32_t>(coefficient) * static_cast<uint32_t>(step));
}

// One-dimensional step on eight inputs that lie `Step` apart.
enum class Odd { Rounded, Direct };
// The factors are cosines times 4096, for example 2896 for 45 degrees. Outputs k and 7 - k share
// their even part and differ in the sign of the odd part, so each pair costs one addition and one
// subtraction.
template <Odd odd, int Step>
inline void InverseStep(const int32_t* in, Wrapping* y) {
  const Wrapping x0 = in[0], x1 = in[Step], x2 = in[2 * Step], x3 = in[3 * Step];
  const Wrapping x4 = in[4 * Step], x5 = in[5 * Step], x6 = in[6 * Step], x7 = in[7 * Step];
  const Wrapping e = (x0 + x4) * 2896, f = (x0 - x4) * 2896;
  const Wrapping g = x2 * 3784 + x6 * 1567, h = x2 * 1567 - x6 * 3784;
  const Wrapping a = x1 * 4017 + x7 * 799, b = x1 * 799 - x7 * 4017;
  const Wrapping c = x3 * 3406 + x5 * 2276, d = x5 * 3406 - x3 * 2276;
  const Wrapping o0 = a + c, o3 = b + d;
  Wrapping o1, o2;
  if constexpr (odd == Odd::Rounded) {
    const Wrapping p = a - c, q = b - d;
    // p and q already carry the factor 4096. It is rounded away before the second multiplication,
    // or o1 and o2 would not match the scale of the even part.
    o1 = ((p + q + 2048) >> 12) * 2896;
    o2 = ((p - q + 2048) >> 12) * 2896;
  } else {
    // The same rotation multiplied out, with no rounding inside; low bits can therefore differ
    // from the other form.
    o1 = x1 * 3406 - x3 * 799 - x5 * 4017 - x7 * 2276;
    o2 = x1 * 2276 - x3 * 4017 + x5 * 799 + x7 * 3406;
  }
  y[0] = e + g + o0;
  y[7] = e + g - o0;
  y[1] = f + h + o1;
  y[6] = f + h - o1;
  y[2] = f - h + o2;
  y[5] = f - h - o2;
  y[3] = e - g + o3;
  y[4] = e - g - o3;
}

// The two passes. Direct sums keep 16 bits between them and clamp at the end; the rounded rotation keeps 32 bits and
// wraps at the end.
template <Odd odd>
inline void TransformBlock(const int16_t* coefficients, const int16_t* steps, uint8_t* out, ptrdiff_t rowBytes) {
  int32_t in[64], between[64];
  for (int i = 0; i < 64; ++i) in[i] = Product(coefficients[i], steps[i]);
  for (int column = 0; column < 8; ++column) {
    Wrapping y[8];
    // Columns use the rounded rotation in both forms; `odd` changes only the row pass and the
    // limits.
    InverseStep<Odd::Rounded, 8>(in + column, y);
    for (int i = 0; i < 8; ++i) {
      // Three fraction bits stay for the row pass. The shifts 9 and 17 make 26: 24 for two factors
      // of 4096, 2 for the transform's own quarter. A lone DC of 80 becomes 453 here and 10 after
      // the rows, which is 80 / 8.
      const int32_t value = ((y[i] + 256) >> 9).Signed();
      between[i * 8 + column] = odd == Odd::Direct ? Saturate16(value) : value;
    }
  }
  for (int row = 0; row < 8; ++row) {
    Wrapping y[8];
    InverseStep<odd, 1>(between + row * 8, y);
    uint8_t* to = out + row * rowBytes;
    for (int i = 0; i < 8; ++i) {
      const int32_t value = ((y[i] + 65536) >> 17).Signed();
      to[i] = odd == Odd::Direct ? static_cast<uint8_t>(std::clamp(value + 128, 0, 255)) : JpegRangeLimit(value);
    }
  }
}

template <Odd odd>
inline void TransformBlocks(const BlockRun& run) {
  for (int i = 0; i < run.count; ++i) {
    TransformBlock<odd>(run.coefficients + i * 64, run.steps, run.out + i * 8, run.rowBytes);
  }
}

ZEL_VECTORISED void FullRounded(const BlockRun& run) { TransformBlocks<Odd::Rounded>(run); }
ZEL_VECTORISED void FullDirect(const BlockRun& run) { TransformBlocks<Odd::Direct>(run); }

// 4 x 4 samples from the sixteen lowest coefficients.
ZEL_VECTORISED void Half(const BlockRun& run) {
  for (int i = 0; i < run.count; ++i) {
    const int16_t* coefficients = run.coefficients + i * 64;
    int32_t between[16];
    const auto step = [](Wrapping c0, Wrapping c1, Wrapping c2, Wrapping c3, Wrapping* y) {
      const Wrapping e0 = (c0 + c2) * 4096, e1 = (c0 - c2) * 4096;
      const Wrapping o0 = c1 * 5352 + c3 * 2217, o1 = c3 * 5352 - c1 * 2217;
      y[0] = e0 + o0;
      // o1 holds the odd part with its sign turned, hence the minus here and the plus in y[2].
      y[1] = e1 - o1;
      y[2] = e1 + o1;
      y[3] = e0 - o0;
    };
    for (int column = 0; column < 4; ++column) {
      const auto in = [&](int row) -> int32_t {
        return Product(coefficients[row * 8 + column], run.steps[row * 8 + column]);
      };
      Wrapping y[4];
      step(in(0), in(1), in(2), in(3), y);
      // This pass removes the factor 4096 entirely; the row pass shifts by 15 and so also divides
      // by 8.
      for (int row = 0; row < 4; ++row) between[row * 4 + column] = ((y[row] + 2048) >> 12).Signed();
    }
    for (int row = 0; row < 4; ++row) {
      const int32_t* in = between + row * 4;
      Wrapping y[4];
      step(in[0], in[1], in[2], in[3], y);
      uint8_t* to = run.out + row * run.rowBytes + i * 4;
      for (int column = 0; column < 4; ++column) to[column] = JpegRangeLimit(((y[column] + 16384) >> 15).Signed());
    }
  }
}

// 2 x 2 samples from the four lowest coefficients. Four 16-bit products cannot overflow 32 bits,
// so plain integers do. With c0 = 80, c1 = 16 and the others 0, the upper row is 12 and 8 before
// JpegRangeLimit.
void Quarter(const BlockRun& run) {
  for (int i = 0; i < run.count; ++i) {
    const int16_t* coefficients = run.coefficients + i * 64;
    const int32_t c0 = Product(coefficients[0], run.steps[0]), c1 = Product(coefficients[1], run.steps[1]);
    const int32_t c8 = Product(coefficients[8], run.steps[8]), c9 = Product(coefficients[9], run.steps[9]);
    const int32_t a = c0 + c8, b = c0 - c8, c = c1 + c9, d = c1 - c9;
    uint8_t* to = run.out + i * 2;
    to[0] = JpegRangeLimit((a + c + 4) >> 3);
    to[1] = JpegRangeLimit((a - c + 4) >> 3);
    to[run.rowBytes] = JpegRangeLimit((b + d + 4) >> 3);
    to[run.rowBytes + 1] = JpegRangeLimit((b - d + 4) >> 3);
  }
}

// One sample for each block, from the DC coefficient alone, divided by 8 with rounding.
void Eighth(const BlockRun& run) {
  for (int i = 0; i < run.count; ++i) {
    run.out[i] = JpegRangeLimit((Product(run.coefficients[i * 64], run.steps[0]) + 4) >> 3);
  }
}

}  // namespace

BlockTransform SelectBlockTransform(int scale, DctForm form, [[maybe_unused]] bool avx2) {
#if defined(__x86_64__)
  if (avx2 && scale == 2) return HalfAvx2;
  // Only the direct form has an AVX2 version at full size; the rounded one falls through to the
  // switch. Half size ignores `form`, so its test above does too.
  if (avx2 && scale == 3 && form == DctForm::DirectSums) return FullDirectAvx2;
#endif
  switch (scale) {
    case 0:
      return Eighth;
    case 1:
      return Quarter;
    case 2:
      return Half;
    // Scale 3, and whatever lies outside 0 to 2, means full size.
    default:
      return form == DctForm::RoundedRotation ? FullRounded : FullDirect;
  }
}

}  // namespace zel::codec

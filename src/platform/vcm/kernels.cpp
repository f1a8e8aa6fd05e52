/*
 * Converts rows of 16-bit red, green and blue samples in place, one plane for each channel.
 * ConvertByMatrix goes through decode tables, a matrix and encode tables; ConvertByGrid
 * interpolates between the nodes of a grid. Both cast their results to 16 bits unchecked, so
 * encode tables and nodes must hold values from 0 to 65535.
 */
#include "platform/vcm/kernels.h"

#include <cmath>

#include "base/vectorised.h"

namespace zel::vcm {
namespace {

// The square root gives dark tones more cells. Light of 1 lands on cell kEncodeCells and still
// reads the entry behind it, so a table needs kEncodeCells + 2 entries. The added 0.5 turns the
// caller's truncation into rounding.
inline float Encoded(const float* table, float light) {
  const float limited = light > 0 ? (light < 1 ? light : 1) : 0;
  const float place = std::sqrt(limited) * MatrixStep::kEncodeCells;
  const auto cell = static_cast<int32_t>(place);
  return table[cell] + (table[cell + 1] - table[cell]) * (place - static_cast<float>(cell)) + 0.5f;
}

}  // namespace

ZEL_VECTORISED void ConvertByMatrix(uint16_t* __restrict r, uint16_t* __restrict g, uint16_t* __restrict b,
                                    int32_t count, MatrixStep step) {
  const float *dr = step.decode[0], *dg = step.decode[1], *db = step.decode[2];
  const float *er = step.encode[0], *eg = step.encode[1], *eb = step.encode[2];
  const float* m = step.matrix;
  const float m0 = m[0], m1 = m[1], m2 = m[2], m3 = m[3], m4 = m[4], m5 = m[5], m6 = m[6], m7 = m[7], m8 = m[8];
  for (int32_t i = 0; i < count; ++i) {
    // All three lights are read before the first write, because the results replace the samples.
    const float lr = dr[r[i]], lg = dg[g[i]], lb = db[b[i]];
    // The first factor of each row belongs to the channel's own light, the others to differences
    // from it. Factors 1, 0.2 and 0.1 weigh red, green and blue by 0.7, 0.2 and 0.1. For grey the
    // differences vanish.
    r[i] = static_cast<uint16_t>(static_cast<int32_t>(Encoded(er, m0 * lr + m1 * (lg - lr) + m2 * (lb - lr))));
    g[i] = static_cast<uint16_t>(static_cast<int32_t>(Encoded(eg, m3 * lg + m4 * (lr - lg) + m5 * (lb - lg))));
    b[i] = static_cast<uint16_t>(static_cast<int32_t>(Encoded(eb, m6 * lb + m7 * (lr - lb) + m8 * (lg - lb))));
  }
}

ZEL_VECTORISED void ConvertByGrid(uint16_t* __restrict r, uint16_t* __restrict g, uint16_t* __restrict b, int32_t count,
                                  const GridNode* nodes) {
  typedef float Vector __attribute__((vector_size(16)));
  constexpr int32_t kLast = kGridPoints - 2, kR = kGridPoints * kGridPoints, kG = kGridPoints, kB = 1;
  constexpr float kScale = (kGridPoints - 1) / 65535.0f;
  for (int32_t i = 0; i < count; ++i) {
    const float pr = static_cast<float>(r[i]) * kScale, pg = static_cast<float>(g[i]) * kScale,
                pb = static_cast<float>(b[i]) * kScale;
    int32_t cr = static_cast<int32_t>(pr), cg = static_cast<int32_t>(pg), cb = static_cast<int32_t>(pb);
    // A sample of 65535 lies on the last point; it uses the cell before with a fraction of 1, so
    // no corner falls outside the grid.
    cr = cr < kLast ? cr : kLast;
    cg = cg < kLast ? cg : kLast;
    cb = cb < kLast ? cb : kLast;
    const float fr = pr - static_cast<float>(cr), fg = pg - static_cast<float>(cg), fb = pb - static_cast<float>(cb);

    // The largest fraction is walked first, the smallest last.
    float f1 = fr, f2 = fg, f3 = fb;
    int32_t s1 = kR, s2 = kG, s3 = kB;
    const auto order = [](float& fa, float& fb, int32_t& sa, int32_t& sb) {
      const bool swap = fa < fb;
      const float high = swap ? fb : fa, low = swap ? fa : fb;
      const int32_t first = swap ? sb : sa, second = swap ? sa : sb;
      fa = high, fb = low, sa = first, sb = second;
    };
    order(f1, f2, s1, s2);
    order(f2, f3, s2, s3);
    order(f1, f2, s1, s2);

    const GridNode* corner = nodes + cr * kR + cg * kG + cb;
    const auto at = [&](int32_t offset) { return *reinterpret_cast<const Vector*>(corner[offset].value); };
    // The weights add up to 1. Fractions 0.2, 0.7 and 0.5 of red, green and blue weigh the near
    // corner 0.3, the step in green 0.2, green and blue 0.3, and the far corner 0.2.
    const Vector sum = at(0) * (1 - f1) + at(s1) * (f1 - f2) + at(s1 + s2) * (f2 - f3) + at(kR + kG + kB) * f3 + 0.5f;
    r[i] = static_cast<uint16_t>(static_cast<int32_t>(sum[0]));
    g[i] = static_cast<uint16_t>(static_cast<int32_t>(sum[1]));
    b[i] = static_cast<uint16_t>(static_cast<int32_t>(sum[2]));
  }
}

}  // namespace zel::vcm

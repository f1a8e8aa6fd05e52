#include "codec/jpeg_decoder/post_filter.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/parallel.h"
#include "base/scratch.h"
#include "base/vectorised.h"

namespace zel::codec {
namespace {

constexpr int32_t kBlock = 8, kActiveGradient = 30000;

// One row of the picture as 32-bit samples. Column 0 is at [1]; its neighbours repeat the edge pixels.
struct Line {
  int32_t *y, *u, *v;
};

inline int32_t Limit(int32_t value, int32_t most) { return std::clamp(value, -most, most); }
inline int32_t Clamp65535(int32_t value) { return std::clamp(value, 0, 65535); }

ZEL_VECTORISED void ReadLine(const uint8_t* bgr, int32_t width, Line line) {
  int32_t *y = line.y + 1, *u = line.u + 1, *v = line.v + 1;
  for (int32_t x = 0; x < width; ++x) {
    const int32_t b = bgr[3 * x] << 8, g = bgr[3 * x + 1] << 8, r = bgr[3 * x + 2] << 8;
    y[x] = (1225 * r + 2404 * g + 467 * b) >> 12;
    u[x] = (-691 * r - 1357 * g + 2048 * b) >> 12;
    v[x] = (2048 * r - 1715 * g - 333 * b) >> 12;
  }
  for (int32_t* plane : {line.y, line.u, line.v}) {
    plane[0] = plane[1];
    plane[width + 1] = plane[width];
  }
}

// How far a sample lies from the weighted mean with the two on either side of the block's edge.
inline int32_t EdgeChange(int32_t a, int32_t b, int32_t c, int32_t blend) {
  const int32_t d = ((819 * (a + c) + 2458 * b) >> 12) - b;
  return (d * blend * 41) >> 12;
}

// Corrections of one row: luma for all three channels, chroma by its own weights.
struct Changes {
  int32_t *y, *u, *v;
};

// The first and last rows of blocks: taps above and below, towards the corner at the corners.
ZEL_VECTORISED void SmoothAcross(const JpegPostFilter& filter, int32_t width, Line inner, Line line, Line outer,
                                 Changes changes) {
  const int32_t blend = filter.edgeBlend;
  const auto smooth = [&](const int32_t* a, const int32_t* b, const int32_t* c, int32_t* change, int32_t most) {
    for (int32_t x = 0; x < width; ++x) change[x] = Limit(EdgeChange(a[x + 1], b[x + 1], c[x + 1], blend), most);
    for (int32_t x = 0; x < width; x += kBlock) {  // the outer tap lies in the block at the corner
      change[x] = Limit(EdgeChange(a[x + 2], b[x + 1], c[x], blend), most);
    }
    for (int32_t x = kBlock - 1; x < width; x += kBlock) {
      change[x] = Limit(EdgeChange(a[x], b[x + 1], c[x + 2], blend), most);
    }
  };
  smooth(inner.u, line.u, outer.u, changes.u, filter.chroma);
  smooth(inner.v, line.v, outer.v, changes.v, filter.chroma);
  smooth(inner.y, line.y, outer.y, changes.y, filter.luma);
  for (int32_t x = 0; x < width; ++x) line.y[x + 1] += changes.y[x];
}

// The rows between: only the first and last columns of blocks. The first one sees the result of its left neighbour.
void SmoothAlong(const JpegPostFilter& filter, int32_t width, Line line, Changes changes) {
  const auto column = [&](int32_t x) {
    const auto change = [&](const int32_t* p, int32_t most) {
      return Limit(EdgeChange(p[x], p[x + 1], p[x + 2], filter.edgeBlend), most);
    };
    changes.u[x] = change(line.u, filter.chroma);
    changes.v[x] = change(line.v, filter.chroma);
    changes.y[x] = change(line.y, filter.luma);
    line.y[x + 1] += changes.y[x];
  };
  for (int32_t x = 0; x < width; x += kBlock) {
    column(x);
    if (x + kBlock - 1 < width) column(x + kBlock - 1);
  }
}

ZEL_VECTORISED void Apply(const uint8_t* bgr, int32_t width, Changes changes, int32_t* b, int32_t* g, int32_t* r) {
  for (int32_t x = 0; x < width; ++x) {
    const int32_t y = changes.y[x], u = changes.u[x], v = changes.v[x];
    b[x] = Clamp65535(Clamp65535((bgr[3 * x] << 8) + y) + ((u * 7258) >> 12));
    g[x] = Clamp65535(Clamp65535((bgr[3 * x + 1] << 8) + y) - ((u * 1409) >> 12) - ((v * 2925) >> 12));
    r[x] = Clamp65535(Clamp65535((bgr[3 * x + 2] << 8) + y) + ((v * 5743) >> 12));
  }
}

// Marks the block columns that have a strong edge in this row.
ZEL_VECTORISED void MarkActive(int32_t width, const int32_t* above, const int32_t* here, const int32_t* below,
                               uint8_t* active) {
  for (int32_t x = 0; x < width; ++x) {
    const int32_t left = above[x] + here[x] + below[x], right = above[x + 2] + here[x + 2] + below[x + 2];
    const int32_t top = above[x] + above[x + 1] + above[x + 2], bottom = below[x] + below[x + 1] + below[x + 2];
    active[x] = std::abs(left - right) + std::abs(top - bottom) > kActiveGradient;
  }
}

// The mean with those neighbours that belong to the same surface.
ZEL_VECTORISED void SigmaChange(const JpegPostFilter& filter, int32_t from, int32_t to, const int32_t* above,
                                const int32_t* here, const int32_t* below, int32_t* change) {
  const int32_t threshold = filter.threshold, blend = filter.sigmaBlend, most = filter.luma;
  for (int32_t x = from; x < to; ++x) {
    const int32_t centre = here[x + 1];
    int32_t sum = centre;
    const auto add = [&](int32_t value) { sum += std::abs(value - centre) < threshold ? value : centre; };
    add(above[x]), add(above[x + 1]), add(above[x + 2]);
    add(here[x]), add(here[x + 2]);
    add(below[x]), add(below[x + 1]), add(below[x + 2]);
    change[x] = Limit(((((sum * 455) >> 12) - centre) * blend * 41) >> 12, most);
  }
}

ZEL_VECTORISED void WriteLine(const int32_t* b, const int32_t* g, const int32_t* r, const int32_t* change,
                              int32_t width, uint8_t* bgr) {
  for (int32_t x = 0; x < width; ++x) {
    bgr[3 * x] = static_cast<uint8_t>(Clamp65535(b[x] + change[x]) >> 8);
    bgr[3 * x + 1] = static_cast<uint8_t>(Clamp65535(g[x] + change[x]) >> 8);
    bgr[3 * x + 2] = static_cast<uint8_t>(Clamp65535(r[x] + change[x]) >> 8);
  }
}

// One row of blocks, with nothing but unfiltered pixels as its source, so that all can be done at the same time.
class BlockRowFilter {
 public:
  BlockRowFilter(const JpegPostFilter& filter, const JpegImageDesc& from, const JpegImageDesc& to)
      : filter_(filter), from_(from), to_(to), width_(static_cast<int32_t>(from.width)) {
    const auto line = static_cast<size_t>(width_) + 2;
    int32_t* next = memory_.Get(line * (3 * kLines + 3 + 3 * kBlock + 1) + line);
    const auto take = [&] { return std::exchange(next, next + line); };
    for (Line& l : lines_) l = {take(), take(), take()};
    changes_ = {take(), take(), take()};
    for (auto& row : filtered_) {
      for (int32_t*& channel : row) channel = take();
    }
    sigma_ = take();
    active_ = reinterpret_cast<uint8_t*>(take());
  }

  void Run(int32_t top) {
    const auto height = static_cast<int32_t>(from_.height);
    const int32_t rows = std::min(kBlock, height - top);
    // lines_[2] is the first row of the band; before it the last two of the band above, behind it the first one below.
    for (int32_t i = top > 0 ? -2 : -1; i <= rows; ++i) {
      ReadLine(from_.Row(static_cast<uint64_t>(std::clamp(top + i, 0, height - 1))), width_, lines_[i + 2]);
    }
    // The band above has smoothed its last row before this one looks at it.
    if (top > 0) SmoothAcross(filter_, width_, lines_[0], lines_[1], lines_[2], changes_);
    for (int32_t i = 0; i < rows; ++i) {
      const Line &line = lines_[i + 2], &above = lines_[i + 1], &below = lines_[i + 3];
      if (i == 0) {
        SmoothAcross(filter_, width_, below, line, above, changes_);
      } else if (i == kBlock - 1) {
        SmoothAcross(filter_, width_, above, line, below, changes_);
      } else {
        for (int32_t* change : {changes_.y, changes_.u, changes_.v}) std::fill_n(change, width_, 0);
        SmoothAlong(filter_, width_, line, changes_);
      }
      Apply(from_.Row(static_cast<uint64_t>(top + i)), width_, changes_, filtered_[i][0], filtered_[i][1],
            filtered_[i][2]);
    }
    Sharpen(top, rows);
  }

 private:
  static constexpr int32_t kLines = kBlock + 3;

  void Sharpen(int32_t top, int32_t rows) {
    const int32_t blocks = (width_ + kBlock - 1) / kBlock;
    uint8_t* blockActive = active_ + width_;
    std::memset(blockActive, 0, static_cast<size_t>(blocks));
    const auto luma = [&](int32_t row) { return lines_[row + 2].y; };
    for (int32_t i = 0; i < rows; ++i) {
      MarkActive(width_, luma(i - 1), luma(i), luma(i + 1), active_);
      for (int32_t x = 0; x < width_; ++x) blockActive[x / kBlock] |= active_[x];
    }
    for (int32_t i = 0; i < rows; ++i) {
      std::fill_n(sigma_, width_, 0);
      for (int32_t block = 0; block < blocks; ++block) {
        if (!blockActive[block]) continue;
        int32_t end = block;
        while (end < blocks && blockActive[end]) ++end;
        SigmaChange(filter_, block * kBlock, std::min(end * kBlock, width_), luma(i - 1), luma(i), luma(i + 1), sigma_);
        block = end;
      }
      WriteLine(filtered_[i][0], filtered_[i][1], filtered_[i][2], sigma_, width_,
                to_.Row(static_cast<uint64_t>(top + i)));
    }
  }

  const JpegPostFilter& filter_;
  const JpegImageDesc &from_, &to_;
  const int32_t width_;
  Scratch<int32_t> memory_;
  Line lines_[kLines];
  Changes changes_;
  int32_t* filtered_[kBlock][3];
  int32_t* sigma_;
  uint8_t* active_;
};

}  // namespace

JpegPostFilterNeed JpegPostFilterInit(JpegPostFilter& filter, uint32_t width, uint32_t height, uint32_t mode,
                                      uint32_t lumaStep, uint32_t chromaStep) {
  if (width == 0 || height == 0) return JpegPostFilterNeed::EmptyPicture;
  static constexpr int32_t kEdgeBlend[10] = {50, 55, 60, 65, 70, 75, 80, 85, 90, 100};
  mode = std::clamp(mode, 1u, 10u);
  const auto luma = static_cast<int32_t>(std::min(lumaStep, 199u)),
             chroma = static_cast<int32_t>(std::min(chromaStep, 199u));
  filter.luma = luma < 19 ? 0 : (171888 * luma - 127500) / 1000;
  filter.chroma = chroma < 15 ? 0 : (232894 * chroma - 141100) / 1000;
  filter.threshold = (filter.luma * 4100) >> 12;
  filter.sigmaBlend = static_cast<int32_t>(10 * mode);
  filter.edgeBlend = kEdgeBlend[mode - 1];
  return filter.luma == 0 && filter.chroma == 0 ? JpegPostFilterNeed::Nothing : JpegPostFilterNeed::Ready;
}

ZelError JpegPostFilterRun(const JpegPostFilter& filter, const JpegImageDesc& from, const JpegImageDesc& to) {
  const RowsOptions whole{.step = kBlock};
  return ParallelRows(
      static_cast<int32_t>(from.height),
      [&](int32_t begin, int32_t end) {
        BlockRowFilter rows(filter, from, to);
        for (int32_t top = begin; top < end; top += kBlock) rows.Run(top);
      },
      whole);
}

}  // namespace zel::codec

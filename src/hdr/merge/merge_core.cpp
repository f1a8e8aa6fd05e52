/*
 * Merges frames into radiance in two passes over bands of rows. FirstPass weighs each channel by
 * itself, divides codes by the exposure factor of their frame and marks pixels whose hue fits no
 * shot. GhostPass then blends marked pixels and their surroundings towards a mean with one weight
 * per frame. The second pass reads marks from neighbouring rows, also across bands, so the mask
 * must be complete before it starts. The range of luminance is kept per row and joined at the end.
 */
#include "hdr/merge/merge_core.h"

#include "base/luminance.h"
#include "base/scratch.h"
#include "base/vectorised.h"
#include "hdr/hsv.h"
#include "hdr/merge/exposures.h"
#include "hdr/merge/ghosts.h"

namespace zel::hdr {
namespace {

constexpr double kHalf = 32768;

// Exact in doubles, so there is no need for tables.
inline double WeightOf(FrameKind kind, double code) {
  // At code 16384 the dark frame weighs 0.25, the middle one 0.5 and the bright one 1. From the
  // half upwards the dark frame weighs 1 while the two others fall to 0 at full scale.
  const double rising = code / kHalf, falling = (kFullScale - code) / kHalf;
  const double below = kind == FrameKind::Dark ? rising * rising : kind == FrameKind::Middle ? rising : 1;
  const double above = kind == FrameKind::Dark ? 1 : falling;
  return code < kHalf ? below : above;
}

// Highlights of the darkest shot and shadows of the brightest are lowered before they are weighed.
inline double DarkCurve(double code) {
  // The two lines meet at 58082, which becomes 53456, and the upper one ends with 65535 unchanged,
  // so the curve has no step and full stays full.
  const double flat = (code - kHalf) * 0.8172552737615548 + kHalf, steep = (code - 58082) * 1.6206896551724137 + 53456;
  const double upper = code <= 58082 ? flat : steep;
  return code < kHalf ? code : upper;
}
inline double BrightCurve(double code) {
  // The lines meet at 15420, which becomes 9766, and the upper one reaches 32768 at the half,
  // where unchanged codes take over.
  const double flat = code * 0.6333333333333333, steep = (code - 15420) * 1.325916532165091 + 9766;
  const double lower = code <= 15420 ? flat : steep;
  return code < kHalf ? lower : code;
}

// Works in place too: Load passes the spare row as both input and output when the frame does not
// cover the whole row.
ZEL_VECTORISED void CurveRow(FrameKind kind, const uint16_t* in, uint16_t* out, int32_t width) {
  if (kind == FrameKind::Dark)
    for (int32_t x = 0; x < width; ++x) out[x] = ToCode(DarkCurve(in[x]));
  else
    for (int32_t x = 0; x < width; ++x) out[x] = ToCode(BrightCurve(in[x]));
}

// Adds one channel of one frame. `trusted` counts the channels of a pixel that have a weight worth mentioning.
ZEL_VECTORISED void AddWeighted(FrameKind kind, double factor, const uint16_t* codes, double* __restrict sums,
                                double* __restrict weights, int32_t* __restrict trusted, int32_t width) {
  // Each call below passes a constant kind, so the choice of weight can be settled outside the
  // loop over pixels.
  const auto add = [&](FrameKind fixed) {
    for (int32_t x = 0; x < width; ++x) {
      const double code = codes[x], weight = WeightOf(fixed, code);
      weights[x] += weight;
      // The factor brings shots to one scale: code 20000 at factor 2 and code 10000 at factor 1
      // both stand for 10000.
      sums[x] += code * weight / factor;
      trusted[x] += static_cast<int32_t>(weight >= 0.01 ? 1.0 : 0.0);
    }
  };
  if (kind == FrameKind::Dark) add(FrameKind::Dark);
  if (kind == FrameKind::Middle) add(FrameKind::Middle);
  if (kind == FrameKind::Bright) add(FrameKind::Bright);
}

// False when there are pixels without any weight, whose results mean nothing.
ZEL_VECTORISED bool DivideRow(double* __restrict sums, const double* weights, int32_t width) {
  int64_t unweighted = 0;
  for (int32_t x = 0; x < width; ++x) {
    // Zero divided by zero gives not-a-number here instead of a branch in the loop; FirstPass
    // replaces those values when the count is not zero.
    sums[x] /= weights[x];
    unweighted += weights[x] == 0;
  }
  return unweighted == 0;
}

// Marks the pixels of which the frame gave some channels but not all.
ZEL_VECTORISED void MarkMixed(const int32_t* trusted, uint8_t* __restrict marks, int32_t width) {
  for (int32_t x = 0; x < width; ++x) marks[x] |= trusted[x] == 1 || trusted[x] == 2;
}

// Merges one row after the other; each worker has its own.
class RowMerger {
 public:
  RowMerger(std::span<const MergeFrame> frames, Size size)
      : frames_(frames),
        size_(size),
        width_(static_cast<int32_t>(size.width)),
        spare_(width_, static_cast<int32_t>(3 * frames.size())),
        weights_(width_, 3),
        trusted_(width_, 1) {}

  // `dark` is the radiance that the darkest frame spans.
  void FirstPass(int32_t y, Range<double> dark, Rows3<double> out, uint8_t* ghosts);
  // Merges marked pixels again with one weight for all three channels, which keeps the hue.
  void GhostPass(int32_t y, const uint8_t* ghosts, Rows3<double> out);

 private:
  void Load(int32_t y, bool curved);
  double WithoutWeight(int channel, int32_t x) const;
  bool IsGhost(int32_t x, const Hsv& merged) const;

  const std::span<const MergeFrame> frames_;
  const Size size_;
  const int32_t width_;
  OwnedPlane<uint16_t> spare_;
  OwnedPlane<double> weights_;
  OwnedPlane<int32_t> trusted_;
  const uint16_t* codes_[kMostFrames][3] = {};
};

// Points codes_ at one row of each frame, valid until the next call. Rows that fill the width and
// need no curve are read directly from the picture; others are built in the spare row of that
// frame and channel.
void RowMerger::Load(int32_t y, bool curved) {
  for (size_t i = 0; i < frames_.size(); ++i) {
    const ColourPicture& picture = frames_[i].picture;
    // A picture 6000 wide on a size of 5800 is placed at -100, so its first 100 pixels are
    // skipped; one that is narrower gets black on both sides.
    const Rect placed{size_.width / 2 - picture.width() / 2, size_.height / 2 - picture.height() / 2, picture.width(),
                      picture.height()};
    const Rect covered = placed.Intersect({0, y, width_, 1});
    for (int c = 0; c < 3; ++c) {
      uint16_t* spare = spare_[static_cast<int32_t>(3 * i + c)];
      const uint16_t* codes =
          covered.empty() ? spare : picture.planes[c][static_cast<int32_t>(y - placed.y)] + (covered.x - placed.x);
      if (covered.width != width_) {
        std::fill_n(spare, width_, 0);
        if (!covered.empty()) std::copy_n(codes, covered.width, spare + covered.x);
        codes = spare;
      }
      if (curved && frames_[i].kind != FrameKind::Middle) {
        CurveRow(frames_[i].kind, codes, spare, width_);
        codes = spare;
      }
      codes_[i][c] = codes;
    }
  }
}

// Every frame is black or full here: the least that the brightest black one could have seen, else the most that the
// darkest full one could.
double RowMerger::WithoutWeight(int channel, int32_t x) const {
  // Black counts as code 1 and full as one code below full scale. With factors 0.5 and 4 and both
  // frames black, the result is 1 / 4, the smaller of the two bounds.
  double black = 0, full = HUGE_VAL;
  for (size_t i = 0; i < frames_.size(); ++i) {
    if (codes_[i][channel][x] == 0)
      black = std::max(black, frames_[i].factor);
    else
      full = std::min(full, frames_[i].factor);
  }
  return black > 0 ? 1 / black : (kFullScale - 1) / full;
}

bool RowMerger::IsGhost(int32_t x, const Hsv& merged) const {
  constexpr double kDegrees = 359;
  // Pale or very dark pixels are passed over, as small differences between channels swing their
  // hue widely.
  if (!(merged.saturation * 100 > 30 && merged.value * 100 > 10)) return false;
  double hues[kMostFrames];
  size_t count = 0;
  for (size_t i = 0; i < frames_.size(); ++i) {
    const auto [red, green, blue] = codes_[i];
    const Hsv own = RgbToHsv(red[x] / kFullScale, green[x] / kFullScale, blue[x] / kFullScale);
    // A grey shot has no hue to compare. If fewer than two hues remain, the pixel is not a ghost.
    if (own.saturation != 0) hues[count++] = own.hue * kDegrees;
  }
  return IsHueOutsideArc({hues, count}, merged.hue * kDegrees);
}

void RowMerger::FirstPass(int32_t y, Range<double> dark, Rows3<double> out, uint8_t* ghosts) {
  // A single frame has no other to give way to, so its codes stay uncurved.
  Load(y, frames_.size() > 1);
  std::ranges::fill(weights_.samples(), 0.0);
  for (int c = 0; c < 3; ++c) std::fill_n(out[c], width_, 0.0);
  std::fill_n(ghosts, width_, 0);
  for (size_t i = 0; i < frames_.size(); ++i) {
    // Counted anew for each frame, since a pixel is mixed when one frame gives only one or two of
    // its channels; the marks themselves add up over the frames.
    std::ranges::fill(trusted_.samples(), 0);
    for (int c = 0; c < 3; ++c)
      AddWeighted(frames_[i].kind, frames_[i].factor, codes_[i][c], out[c], weights_[c], trusted_[0], width_);
    MarkMixed(trusted_[0], ghosts, width_);
  }
  for (int c = 0; c < 3; ++c) {
    if (DivideRow(out[c], weights_[c], width_)) continue;
    for (int32_t x = 0; x < width_; ++x)
      if (weights_[c][x] == 0) out[c][x] = WithoutWeight(c, x);
  }

  // Radiance is measured against the range of the darkest frame to get the 0 to 1 that hue and
  // saturation need: in a range of 100 to 1100, 600 becomes 0.5. A frame of one even code has no
  // span, and then no pixel is a ghost.
  const double span = dark.most - dark.least;
  const auto share = [&](double radiance) { return (radiance - dark.least) / span; };
  for (int32_t x = 0; x < width_; ++x) {
    if (ghosts[x] == 0) continue;
    ghosts[x] = span > 0 && IsGhost(x, RgbToHsv(share(out.red[x]), share(out.green[x]), share(out.blue[x]))) ? 255 : 0;
  }
}

void RowMerger::GhostPass(int32_t y, const uint8_t* ghosts, Rows3<double> out) {
  // Uncurved codes are used here, as a curve applied to each channel would shift the hue that this
  // pass is to keep.
  Load(y, false);
  for (int32_t x = 0; x < width_; ++x) {
    if (ghosts[x] == 0) continue;
    double weights = 0, sums[3] = {};
    for (size_t i = 0; i < frames_.size(); ++i) {
      double weight = 0;
      // A dark frame with codes 16384, 32768 and 49152 has the weights 0.25, 1 and 1, so all its
      // channels count with 0.75.
      for (int c = 0; c < 3; ++c) weight += WeightOf(frames_[i].kind, codes_[i][c][x]);
      weight /= 3;
      weights += weight;
      for (int c = 0; c < 3; ++c) sums[c] += codes_[i][c][x] * weight / frames_[i].factor;
    }
    // Without any weight there is no mean, and the value of the first pass stays.
    if (weights == 0) continue;
    // A mark of 255 replaces the pixel entirely; a softened 51 takes one fifth from the new mean,
    // which hides the border of the corrected area.
    const double share = ghosts[x] / 255.0;
    for (int c = 0; c < 3; ++c) out[c][x] = (1 - share) * out[c][x] + share * (sums[c] / weights);
  }
}

Range<double> RadianceOf(const MergeFrame& frame) {
  const auto& [red, green, blue] = frame.picture.planes;
  const auto codes = Range<uint16_t>::Join(RangeOf(red), Range<uint16_t>::Join(RangeOf(green), RangeOf(blue)));
  return {codes.least / frame.factor, codes.most / frame.factor};
}

Range<double> LuminanceOf(Rows3<const double> row, int32_t width) {
  return Range<double>::Of(width, [=](int32_t x) { return Luminance(row.red[x], row.green[x], row.blue[x]); });
}

}  // namespace

ZelHdrMergeResult MergeHdrFrames(std::span<const MergeFrame> frames, Size size) {
  ZelHdrMergeResult result{ZelHdrImage(size), {}, static_cast<uint32_t>(frames.size())};
  const ZelHdrImage& image = result.image;
  const int32_t width = image.width();
  // Relies on the darkest frame being first; taken from its codes before any curve.
  const Range<double> dark = RadianceOf(frames[0]);
  const OwnedPlane<uint8_t> ghosts(width, static_cast<int32_t>(size.height));
  std::vector<Range<double>> luminance(size.height);  // of each row, taken while it is in the cache
  ForBands(size, [&](int32_t begin, int32_t end) {
    // Each band has its own merger, because the row buffers are overwritten with every row; the
    // image and the mask are shared, but a band writes only its own rows.
    RowMerger merger(frames, size);
    for (int32_t y = begin; y < end; ++y) {
      merger.FirstPass(y, dark, image[y], ghosts[y]);
      luminance[y] = LuminanceOf(image[y], width);
    }
  });
  ForBands(size, [&](int32_t begin, int32_t end) {
    RowMerger merger(frames, size);
    Scratch<uint16_t> sums;
    Scratch<uint8_t> softened;
    for (int32_t y = begin; y < end; ++y) {
      if (!BlurGhostMaskRow(ghosts, y, sums.Get(width), softened.Get(width))) continue;
      merger.GhostPass(y, softened.Get(width), image[y]);
      // Measured again, as the ghost pass has changed the row; rows without marks nearby keep
      // their first range.
      luminance[y] = LuminanceOf(image[y], width);
    }
  });
  // Starts from a real row, as a start of 0 to 0 would pull the least down to 0. This needs a
  // height of at least one.
  result.luminance = std::accumulate(luminance.begin(), luminance.end(), luminance.front(), Range<double>::Join);
  return result;
}

}  // namespace zel::hdr

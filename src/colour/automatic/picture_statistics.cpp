/*
 * Counts the valid pixels once, into a histogram of luminance and one for each colour, and reduces
 * these to a few numbers. Mean, black, white and subject come from the luminance alone; the
 * colours only tell how strongly the bright places are tinted. The subject is located on a
 * smoothed copy, where humps and valleys stand out, but averaged over the raw counts. An empty
 * histogram has its own answers: a mean of 255, no cast, subject 0 and the usual black and white.
 */
#include "colour/automatic/picture_statistics.h"

#include <array>
#include <numeric>

#include "base/luminance.h"
#include "colour/automatic/brightness_curve.h"
#include "colour/curves/fixed_blends.h"

namespace zel {
namespace {

constexpr int32_t kLevels = 256, kTop = kLevels - 1;
constexpr int32_t kCountedFrom = 10, kCountedTo = 250;  // pixels outside say nothing about exposure

using Bins = std::span<const int64_t, kLevels>;

// Levels outside the histogram count as empty, so a walk may look one bin past either end.
int64_t At(Bins bins, int32_t level) { return level < 0 || level > kTop ? 0 : bins[static_cast<size_t>(level)]; }

int64_t Sum(Bins bins, int32_t from, int32_t to) {
  return std::accumulate(bins.begin() + from, bins.begin() + to, int64_t{0});
}

int32_t MeanOf(Bins luminance) {
  int64_t sum = 0;
  for (int32_t level = 0; level < kCountedTo; ++level) sum += level * At(luminance, level);
  const int64_t count = Sum(luminance, 0, kCountedTo);
  return count == 0 ? kTop : BvxDivide(sum, count);
}

int32_t ComputeColourCastWeight(Bins red, Bins green, Bins blue) {
  constexpr int32_t kBrightFrom = 210, kBrightInFull = 240, kNoCast = 10, kFullCast = 40;
  const int64_t pixels = Sum(red, 0, kLevels);
  if (pixels == 0) return 0;
  const auto bright = [](Bins bins) {
    int64_t sum = 0;
    for (int32_t level = kBrightFrom; level < kLevels; ++level)
      sum += InterpolateByLevel(level, kBrightFrom, kBrightInFull, 0, Narrow(At(bins, level)));
    return sum;
  };
  const int64_t r = bright(red), g = bright(green), b = bright(blue);
  // An excess of blue alone does not count, since blue enters only the minimum. If red is bright
  // in 40 percent of the pixels and blue, the least, in 15, the spread is 25, halfway from kNoCast
  // to kFullCast, which gives 50.
  const int32_t spread = BvxDivide((std::max(r, g) - std::min({r, g, b})) * 100, pixels);
  return InterpolateByLevel(spread, kNoCast, kFullCast, 0, 100);
}

// Walks from `start` to `end` and passes a percent of the pixels, or as many as are heaped in the first two bins.
int32_t FindEndLevel(Bins luminance, int32_t start, int32_t end, int64_t counted) {
  const int32_t step = end > start ? 1 : -1;
  int32_t level = start;
  while (level != end && At(luminance, level) == 0) level += step;
  const int64_t heap = At(luminance, level) + At(luminance, level + step);
  // With 10000 counted pixels and a heap of 60 the walk may pass 100 pixels. With a heap of 500
  // the percent becomes 5, so the whole heap is passed and the walk stops at the next occupied
  // bin.
  const int64_t percent = heap <= counted / 100 ? 1 : BvxDivide(heap * 100, counted);
  for (int64_t passed = 0; level != end; level += step)
    if ((passed += At(luminance, level)) > counted * percent / 100) break;
  return level;
}

void FindBvxLevels(Bins luminance, BvxJpegStatistics& s) {
  const int64_t counted = Sum(luminance, kCountedFrom, kCountedTo);
  s.black = counted == 0 ? kBvxUsualBlack : FindEndLevel(luminance, 0, kTop, counted);
  s.white = s.measuredWhite = counted == 0 ? kBvxUsualWhite : FindEndLevel(luminance, kCountedTo, 0, counted);
  // The missing range is shared out by the room each end has left. Black 100 and white 105 lack 25
  // with a room of 250, so white rises by 15 to 120 and black falls by 10 to 90.
  const int32_t lacking = kBvxLeastRange - (s.white - s.black), room = kTop - (s.white - s.black);
  if (lacking <= 0) return;
  s.white += BvxDivide(lacking * (kTop - s.white), room);
  s.black -= BvxDivide(lacking * s.black, room);
  if (s.black < 0) {
    s.black = 0, s.white = kBvxLeastRange;
  } else if (s.white > kBvxUsualWhite) {
    // Only a range that had to be widened is held to kBvxUsualWhite; a wide one has returned above
    // with its white as found, which may be up to 250.
    s.black = kBvxUsualWhite - kBvxLeastRange, s.white = kBvxUsualWhite;
  }
}

std::array<int64_t, kLevels> Smoothed(Bins luminance) {
  constexpr int32_t kWindow = 31, kHalf = kWindow / 2, kFirst = 3, kLast = 252;
  std::array<int64_t, kLevels> smooth;
  int64_t sum = Sum(luminance, kFirst, kHalf + 1);
  for (int32_t level = 0; level < kLevels; ++level) {
    // The sum is carried along instead of being added up anew for each level. Level 0 adds nothing
    // because the first sum already holds bin kHalf. The divisor stays the same where the window
    // hangs over an end, so the counts fade out there.
    if (level - kHalf >= kFirst) sum -= At(luminance, level - kHalf);
    if (level > 0 && level + kHalf <= kLast) sum += At(luminance, level + kHalf);
    smooth[static_cast<size_t>(level)] = sum / kWindow;
  }
  return smooth;
}

struct Hump {
  int32_t start, peak;
};

// Splits the counts at their valleys, each hump reaching to the start of the next. The list is
// never empty, and a hump that is not seen to fall keeps kTop as its peak.
std::vector<Hump> FindHumps(Bins smooth) {
  bool falling = smooth[1] < smooth[0];
  std::vector<Hump> humps{{0, falling ? 0 : kTop}};
  for (int32_t level = 1; level < kTop - 1; ++level) {
    const int64_t here = At(smooth, level), next = At(smooth, level + 1);
    // A fall to zero ends a hump at once, so an empty stretch belongs to the hump after it. Equal
    // neighbours change nothing.
    if (falling && (next > here || (next < here && next == 0))) {
      humps.push_back({level, kTop});
      falling = false;
    } else if (!falling && next < here) {
      humps.back().peak = level;
      falling = true;
    }
  }
  return humps;
}

// Bright peaks count the less the brighter they are: a sky is not the subject.
int64_t HighestPeak(Bins smooth) {
  constexpr int32_t kInFullTo = 140;
  int64_t highest = 0;
  for (int32_t level = 0; level < kLevels; ++level) {
    const int64_t height = At(smooth, level);
    // A height of 11500 at level 200 counts as 11500 / 115 * 55 = 5500.
    highest = std::max(highest, level <= kInFullTo ? height : height / (kTop - kInFullTo) * (kTop - level));
  }
  return highest;
}

}  // namespace

int32_t EstimateSubjectLevel(std::span<const int64_t, 256> luminance) {
  constexpr int64_t kShallowPercent = 20, kDeepPercent = 70;
  constexpr int64_t kLargeCount = 41943;  // larger ones are divided first
  const auto smooth = Smoothed(luminance);
  const std::vector<Hump> humps = FindHumps(smooth);
  const int64_t highest = HighestPeak(smooth);
  const int64_t shallow = kShallowPercent * highest / 100, deep = kDeepPercent * highest / 100;

  int64_t weight = 100, depth = 0, peakBefore = 0, weights = 0, weighted = 0;
  for (size_t n = 0; n < humps.size(); ++n) {
    if (n > 0) {
      peakBefore = std::max(peakBefore, At(smooth, humps[n - 1].peak));
      // The depth is measured from the highest peak so far and never shrinks, so later humps
      // cannot regain weight. If the highest peak is 1000, a valley 450 deep leaves (700 - 450) *
      // 100 / 500 = 50 percent, and one deeper than 700 ends the search.
      depth = std::max(depth, peakBefore - At(smooth, humps[n].start));
      if (depth > deep) break;
      if (depth >= shallow) weight = (deep - depth) * 100 / NonZero(deep - shallow, 1);
    }
    const int32_t end = n + 1 < humps.size() ? humps[n + 1].start : kTop;
    for (int32_t level = humps[n].start; level < end; ++level) {
      const int64_t count = At(luminance, level);
      const auto share = [&](int64_t factor) {
        return count > kLargeCount ? count / 100 * factor : count * factor / 100;
      };
      weights += share(weight);
      weighted += share(level * weight);
    }
  }
  return weights == 0 ? 0 : BvxDivide(weighted, weights);
}

BvxJpegStatistics ComputeBvxJpegStatistics(const CZelImage& image) {
  enum Part : uint32_t {
    kLuminance = 0,
    kRed = kLevels,
    kGreen = 2 * kLevels,
    kBlue = 3 * kLevels,
    kAll = 4 * kLevels
  };
  const Histogram all =
      AnalysedPicture<uint8_t>(image).CountValidPixels(kAll, [](uint32_t* bins, uint32_t r, uint32_t g, uint32_t b) {
        // One pass fills all four histograms, which lie end to end; a Part is the offset of its
        // first bin.
        ++bins[kLuminance + LuminanceFloor(r, g, b)], ++bins[kRed + r], ++bins[kGreen + g], ++bins[kBlue + b];
      });
  const auto bins = [&](Part part) { return Bins(all.data() + part, kLevels); };

  BvxJpegStatistics statistics{};
  statistics.mean = MeanOf(bins(kLuminance));
  statistics.cast = ComputeColourCastWeight(bins(kRed), bins(kGreen), bins(kBlue));
  statistics.subject = EstimateSubjectLevel(bins(kLuminance));
  FindBvxLevels(bins(kLuminance), statistics);
  return statistics;
}

}  // namespace zel

// Moves a pair of colour differences by where it lies: up to three regions, each a range of hues, of distances from
// grey and of luminances, with soft edges. Camera models bring them as a record of 65 words.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>

struct ZelColourPair {
  int32_t blue, red;
};

namespace zel {

// The record, unpacked once so that loops over pixels contain nothing but arithmetic.
class RegionColours {
 public:
  explicit RegionColours(const int32_t record[65]);

  static constexpr int32_t kMost = 128;  // pixels at once

  // Pairs lie in -16384..16383, before and after; both luminances on 0..16383.
  void Move(int32_t* blue, int32_t* red, const int32_t* luminance, const int32_t* weightedLuminance,
            int32_t count) const {
    int32_t weights[3][kMost], newBlue[kMost];
    for (int r = 0; r < 3; ++r) {
      const Region region = regions_[r];
      for (int32_t i = 0; i < count; ++i)
        weights[r][i] = region.Weight(blue[i], red[i], luminance[i], weightedLuminance[i]);
    }
    const Rule forBlue = blue_, forRed = red_;
    for (int32_t i = 0; i < count; ++i)
      newBlue[i] = forBlue.Apply(weights[0][i], weights[1][i], weights[2][i], red[i], blue[i]);
    for (int32_t i = 0; i < count; ++i) {
      red[i] = forRed.Apply(weights[0][i], weights[1][i], weights[2][i], blue[i], red[i]);
      blue[i] = newBlue[i];
    }
  }

 private:
  // Products and sums that wrap like the 32-bit registers for which the records are made.
  static constexpr int32_t Times(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) * static_cast<uint32_t>(b));
  }
  static constexpr int32_t Plus(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
  }
  static constexpr int32_t Limit(int32_t v, int32_t low, int32_t high) { return v < low ? low : v > high ? high : v; }

  static constexpr int32_t Select(int32_t mask, int32_t set, int32_t clear) { return (set & mask) | (clear & ~mask); }

  struct Gain {  // value * times >> right
    int32_t times = 1, right = 0;
    int32_t Of(int32_t value) const { return value * times >> right; }
  };

  struct Angle {
    int32_t flipX, flipY, alongX, alongY;  // flips are masks of all bits
    Gain gain;

    explicit Angle(int32_t word);
    int32_t Weight(int32_t x, int32_t y) const {
      return Limit(gain.Of(alongY * ((y >> 4) ^ flipY) + alongX * ((x >> 4) ^ flipX)), 0, 1023);
    }
  };

  struct Region {
    int32_t byWeighted, eitherAngle, rangeOn;  // masks of all bits
    int32_t rangeBase, slopeBelow, slopeAbove, baseAbove, pivot;
    Angle first, second;
    int32_t outerEdge, darkEdge, brightEdge;
    Gain inner, outer, dark, bright, chromaScale, luminanceScale;

    Region(const int32_t* range, const int32_t* shape, bool byWeighted);

    int32_t Range(int32_t v) const {
      const int32_t distance = v - pivot;
      const int32_t below = Plus(Times(slopeBelow, v) >> 7, rangeBase);
      const int32_t above = Plus(Times(slopeAbove, std::min(distance, 1023)) >> 7, baseAbove);
      return Select(rangeOn, Limit(distance < 0 ? below : above, -4096, 2047), rangeBase);
    }
    int32_t Weight(int32_t x, int32_t y, int32_t luminance, int32_t weightedLuminance) const {
      const int32_t level = Select(byWeighted, weightedLuminance, luminance);
      const int32_t a = first.Weight(x, y), b = second.Weight(x, y);
      const int32_t angle = Select(eitherAngle, std::max(a, b), std::min(a, b));

      // The ring around grey; the distance is that of an octagon.
      const int32_t sx = Limit(chromaScale.Of(x), -1024, 1023), sy = Limit(chromaScale.Of(y), -1024, 1023);
      const int32_t ax = sx < 0 ? ~sx : sx, ay = sy < 0 ? ~sy : sy, distance = std::max(ax + 2 * ay, ay + 2 * ax);
      const int32_t rising = inner.Of(Limit(distance - 2 * Range(level >> 4), 0, 2047));
      const int32_t falling = outer.Of(Limit(outerEdge - distance, 0, 2047));

      const int32_t light = 2 * Limit(luminanceScale.Of(level), 0, 1023);
      const int32_t fromDark = dark.Of(Limit(light - darkEdge, 0, 1023));
      const int32_t toBright = bright.Of(Limit(brightEdge - light, 0, 1023));
      return std::min(std::min(std::min(angle, 1023), std::min(rising, falling)), std::min(fromDark, toBright));
    }
  };

  // How one difference follows from itself and the other one.
  struct Rule {
    int32_t chained, anywhere, on[3];  // 1 or 0
    int32_t scale[3], cross[3];        // 0 for a region that is off

    explicit Rule(const int32_t* words);

    // A mask of all bits when one is above 0 and the other below.
    static int32_t Apart(int32_t a, int32_t b) { return ((a ^ b) & (a | -a) & (b | -b)) >> 31; }
    // The stronger of two that pull the same way, else their mean.
    static int32_t Pair(int32_t a, int32_t b) {
      const int32_t stronger = std::abs(a) > std::abs(b) ? a : b;
      return Select(Apart(a, b), (a + b) >> 1, stronger);
    }
    static int32_t Triple(const int32_t (&c)[3], int32_t w0, int32_t w1, int32_t w2) {
      const int32_t t0 = Times(c[0], w0) >> 7, t1 = Times(c[1], w1) >> 7, t2 = Times(c[2], w2) >> 7;
      const int32_t both = Pair(Pair(t0, t1), t2), outer = Pair(Pair(t0, t2), t1), last = Pair(Pair(t1, t2), t0);
      return Select(Apart(t0, t1), Select(Apart(t2, t0), last, outer), both);
    }
    int32_t Apply(int32_t w0, int32_t w1, int32_t w2, int32_t other, int32_t own) const {
      const int32_t moved = Plus(Times(Triple(cross, w0, w1, w2), other) >> 10, own);
      const int32_t from = own + (moved - own) * chained;
      const int32_t result = Limit(Plus(Times(from, Triple(scale, w0, w1, w2)) >> 10, moved), -16384, 16383);
      return w0 * on[0] + w1 * on[1] + w2 * on[2] + anywhere > 0 ? result : 0;
    }
  };

  Region regions_[3];
  Rule blue_, red_;
};

}  // namespace zel

inline ZelColourPair ZelEvalPackedCoefficients(const int32_t record[65], ZelColourPair pair, int32_t luminance,
                                               int32_t weightedLuminance) {
  zel::RegionColours(record).Move(&pair.blue, &pair.red, &luminance, &weightedLuminance, 1);
  return pair;
}

/*
 * Checks how packed records of 65 words shift a pair of colour differences, once with a record
 * made by hand and once with random ones. The namespace plain restates the rules for one pixel,
 * and its results must equal those of RegionColours::Move exactly. In a record, words 0 to 2
 * choose the luminance for each of three regions, 3 to 20 hold their range rules, 21 to 44 their
 * shapes, and 45 and 55 start the rules for blue and red. Evaluate turns these into three weights
 * and applies both rules to the pair as it came in.
 */
#include "proc/raw/recipe/region_colours.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <random>

namespace {

// The rules of the record word by word.
namespace plain {

// Products and sums that wrap like the 32-bit registers for which the records are made.
constexpr int32_t Times(int32_t a, int32_t b) {
  return static_cast<int32_t>(static_cast<uint32_t>(a) * static_cast<uint32_t>(b));
}
constexpr int32_t Plus(int32_t a, int32_t b) {
  return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}
// Multiplies instead of shifting left, as value may be negative. The limit of 15 keeps the shift
// count valid for whatever code a record holds.
constexpr int32_t Shifted(int32_t value, int32_t left) {
  left = std::clamp(left, -15, 15);
  return left >= 0 ? value * (1 << left) : value >> -left;
}
// The complement makes -400 into 399, one less than the true magnitude, and cannot overflow.
constexpr int32_t Magnitude(int32_t v) { return v < 0 ? ~v : v; }

int32_t EvalRangeWeight(const int32_t* rule, int32_t v) {
  const int32_t base = rule[0] & 0x7FF, distance = v - rule[5];
  if (rule[1] == 0) return base;
  // Below rule[5] the slope applies to v itself, above it to the distance. Only the top is
  // limited, so the result may be negative.
  const int32_t weight =
      distance < 0 ? Plus(Times(rule[2], v) >> 7, base) : Plus(Times(rule[3], std::min(distance, 1023)) >> 7, rule[4]);
  return std::min(weight, 2047);
}

int32_t EvalAngleWeight(int32_t word, int32_t x, int32_t y) {
  x >>= 4, y >>= 4;
  // Bit 5 belongs to both fields. For 3 << 5 | 16 = 112 the quadrant is 3 and the angle 48, not
  // 16.
  const int32_t quadrant = word >> 5 & 3, angle = word & 63;
  if (quadrant <= 1) x = ~x;
  if (quadrant == 1 || quadrant == 2) y = ~y;
  // The two factors always add up to 32. Angle 48 gives 16 and 16, so x = y = 25 after the shift
  // yields 800.
  const int32_t s = std::abs(32 - angle) * y + (angle < 32 ? angle : 64 - angle) * x;
  int32_t weight = s;
  // The steps run from 3 / 64 up to 1 / 2; code 7 has no case and keeps s as it is.
  switch (word >> 8 & 7) {
    case 0:
      weight = 3 * s >> 6;
      break;
    case 1:
      weight = s >> 4;
      break;
    case 2:
      weight = 3 * s >> 5;
      break;
    case 3:
      weight = s >> 3;
      break;
    case 4:
      weight = 3 * s >> 4;
      break;
    case 5:
      weight = ((3 * s >> 1) + 3 * s) >> 4;
      break;
    case 6:
      weight = s >> 1;
      break;
  }
  return std::clamp(weight, 0, 1023);
}

int32_t ChromaGain(int32_t word, int32_t v) {
  // Code 1 has no case and leaves v alone. The order of products and shifts matters, since each
  // shift drops a fraction.
  switch (word >> 11 & 7) {
    case 0:
      v = 3 * v >> 2;
      break;
    case 2:
      v += v >> 2;
      break;
    case 3:
      v = 3 * v >> 1;
      break;
    case 4:
      v = 2 * v;
      break;
    case 5:
      v = 3 * v;
      break;
    case 6:
      v = 3 * v + (3 * v >> 1);
      break;
    case 7:
      v = 8 * v;
      break;
  }
  return std::min(v, 1023);
}

// Both edges of the ring around grey; the distance is that of an octagon.
int32_t EvalChromaWindow(int32_t inner, int32_t outer, int32_t x, int32_t y, int32_t range) {
  const int32_t ax = Magnitude(x), ay = Magnitude(y), distance = std::max(ax + 2 * ay, ay + 2 * ax);
  // The distance is about twice the larger difference, hence the doubled edges. A negative range
  // can be so large that doubling it needs 64 bits.
  const auto rising = static_cast<int32_t>(std::clamp<int64_t>(distance - 2 * int64_t{range}, 0, 2047));
  const int32_t falling = std::clamp(2 * (outer & 0x7FF) - distance, 0, 2047);
  return std::min(ChromaGain(inner, rising), ChromaGain(outer, falling));
}

int32_t EvalLuminanceWindow(int32_t lower, int32_t upper, int32_t luminance) {
  const int32_t rising = std::clamp(2 * luminance - (lower & 0x7FF), 0, 1023) << (lower >> 11 & 3);
  const int32_t falling = std::clamp((upper & 0x7FF) - 2 * luminance, 0, 1023) << (upper >> 11 & 3);
  return std::min({rising, falling, 1023});
}

int32_t EvalRegionWeight(const int32_t* shape, int32_t x, int32_t y, int32_t range, int32_t luminance) {
  const int32_t a = EvalAngleWeight(shape[0], x, y), b = EvalAngleWeight(shape[1], x, y);
  // Bit 7 joins the two half planes; without it only their overlap counts.
  const int32_t angle = shape[0] & 0x80 ? std::max(a, b) : std::min(a, b);
  if (angle == 0) return 0;
  const auto scaled = [](int32_t v, int32_t code, int32_t low) {
    // Code 4 leaves the value unchanged. Limiting the code first keeps the subtraction from
    // overflowing.
    return std::clamp(Shifted(v, std::clamp(code, -100, 100) - 4), low, 1023);
  };
  const int32_t chroma =
      EvalChromaWindow(shape[2], shape[3], scaled(x, shape[4], -1024), scaled(y, shape[4], -1024), range);
  return std::min({angle, chroma, EvalLuminanceWindow(shape[5], shape[6], scaled(luminance, shape[7], 0))});
}

// Zero agrees with either sign.
bool SameSign(int32_t a, int32_t b) { return int64_t{a} * b >= 0; }

// The stronger of two that pull the same way, else their mean.
int32_t CombineSignedPair(int32_t a, int32_t b) {
  if (a == 0) return b;
  if (b == 0) return a;
  if (SameSign(a, b)) return std::abs(int64_t{a}) > std::abs(int64_t{b}) ? a : b;
  // Opposite signs cannot overflow here. The shift rounds down: 100 and -51 give 24.
  return (a + b) >> 1;
}

int32_t CombineSignedTriple(const int32_t* coefficients, const int32_t (&weights)[3]) {
  int32_t t[3];
  for (int i = 0; i < 3; ++i) t[i] = Times(coefficients[i], weights[i]) >> 7;
  // Two that agree are joined first, so that the opposing one is averaged in last. 100, -40, 60
  // gives 100 and then 30; taken in order it would be 60. If neither of the first two tests holds,
  // the last two must agree.
  if (SameSign(t[0], t[1])) return CombineSignedPair(CombineSignedPair(t[0], t[1]), t[2]);
  if (SameSign(t[2], t[0])) return CombineSignedPair(CombineSignedPair(t[0], t[2]), t[1]);
  return CombineSignedPair(CombineSignedPair(t[1], t[2]), t[0]);
}

int32_t ApplyRegionRule(const int32_t* rule, const int32_t (&weights)[3], int32_t other, int32_t own) {
  int32_t active[3];
  // A word other than 0 switches that region off for this colour alone.
  for (int i = 0; i < 3; ++i) active[i] = rule[1 + i] != 0 ? 0 : weights[i];
  if (rule[0] & 2 && active[0] == 0 && active[1] == 0 && active[2] == 0) return 0;
  const int32_t scale = CombineSignedTriple(rule + 4, active), cross = CombineSignedTriple(rule + 7, active);
  const int32_t moved = Plus(Times(cross, other) >> 10, own);
  // Bit 0 chooses whether the scale acts on the value before or after the share of the other
  // colour was added.
  return std::clamp(Plus(Times(rule[0] & 1 ? moved : own, scale) >> 10, moved), -16384, 16383);
}

ZelColourPair Evaluate(const int32_t record[65], ZelColourPair pair, int32_t luminance, int32_t weightedLuminance) {
  const auto [x, y] = pair;
  int32_t weights[3];
  for (int i = 0; i < 3; ++i) {
    const int32_t level = record[i] == 1 ? weightedLuminance : luminance;
    const int32_t range = EvalRangeWeight(record + 3 + 6 * i, level >> 4);
    weights[i] = EvalRegionWeight(record + 21 + 8 * i, x, y, range, level);
  }
  return {ApplyRegionRule(record + 45, weights, y, x), ApplyRegionRule(record + 55, weights, x, y)};
}

}  // namespace plain

TEST(RegionColours, MoveWhatLiesInARegionAndNothingElse) {
  int32_t record[65] = {};
  record[21] = record[22] = 7 << 8 | 3 << 5 | 16;  // towards positive differences, steep
  record[23] = 7 << 11, record[24] = 7 << 11 | 2047, record[25] = 4;
  record[26] = 3 << 11, record[27] = 3 << 11 | 2047, record[28] = 4;
  record[49] = 64;  // up to half as much blue again
  const ZelColourPair inside = ZelEvalPackedCoefficients(record, {400, 400}, 500, 500);
  // Angle weight 800 is the smallest of the three, the scale is 64 * 800 >> 7 = 400, and 400 +
  // (400 * 400 >> 10) = 556.
  EXPECT_EQ(inside.blue, 556);
  EXPECT_EQ(inside.red, 400);
  const ZelColourPair outside = ZelEvalPackedCoefficients(record, {-400, -400}, 500, 500);
  EXPECT_EQ(outside.blue, -400);
  record[45] = 2;  // nothing stays outside all regions
  EXPECT_EQ(ZelEvalPackedCoefficients(record, {-400, -400}, 500, 500).blue, 0);
}

TEST(RegionColours, FollowThePlainRules) {
  std::mt19937 random(3);
  const auto within = [&](int32_t low, int32_t high) { return std::uniform_int_distribution(low, high)(random); };
  int moved = 0;
  for (int round = 0; round < 300; ++round) {
    std::array<int32_t, 65> record;
    // A third of the words are 0 or 1, so that switches are often off.
    for (int32_t& word : record) word = within(0, 2) ? within(-700, 700) : within(0, 1);
    for (size_t range = 3; range < 21; range += 6) record[range] = within(0, 60), record[range + 2] = within(-20, 20);
    for (size_t shape = 21; shape < 45; shape += 8) {
      const auto word = [&](int32_t gains, int32_t low, int32_t high) {
        return within(0, gains) << 11 | within(low, high);
      };
      record[shape] = within(0, 0x7FF), record[shape + 1] = within(0, 0x7FF);
      // Edges far apart keep the windows from being empty most of the time.
      record[shape + 2] = word(7, 0, 2047), record[shape + 3] = word(7, 1000, 2047), record[shape + 4] = within(0, 5);
      record[shape + 5] = word(3, 0, 300), record[shape + 6] = word(3, 1500, 2047), record[shape + 7] = within(0, 4);
    }
    int32_t blue[61], red[61], light[61], weighted[61];
    ZelColourPair expected[61];
    for (int i = 0; i < 61; ++i) {
      blue[i] = within(-16384, 16383) >> within(0, 9), red[i] = within(-16384, 16383) >> within(0, 9);
      light[i] = within(0, 16383), weighted[i] = within(0, 16383);
      // Must come before Move, which overwrites blue and red.
      expected[i] = plain::Evaluate(record.data(), {blue[i], red[i]}, light[i], weighted[i]);
      // Leaves out pixels set to 0, which show no real shift.
      moved += expected[i].blue != blue[i] && expected[i].blue != 0;
    }
    zel::RegionColours(record.data()).Move(blue, red, light, weighted, 61);
    for (int i = 0; i < 61; ++i) {
      ASSERT_EQ(blue[i], expected[i].blue) << "round " << round << ", pixel " << i;
      ASSERT_EQ(red[i], expected[i].red) << "round " << round << ", pixel " << i;
    }
  }
  EXPECT_GT(moved, 500);
}

}  // namespace

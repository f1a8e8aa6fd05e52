/*
 * Turns the brightness curves of a block, from a RAW file or built in, into points, whole curves
 * and gains by light. TonePointsOf and ReferencePointsOf hand on the stored points almost as they
 * are. BuildKnotCurvePoints instead draws a spline through them, weakens it to the limits for the
 * frame, and reads it behind the curve that raises the frame. FineCurveOf supplies the light for
 * each level, which BuildSegmentTable needs to restate a finished curve as gains. The helpers hold
 * no state; the built-in block is the one object that lasts.
 */
#include "colour/looks/preset_curves.h"

#include <algorithm>
#include <bit>

#include "colour/curves/fixed_blends.h"

namespace zel {
namespace {

// Entries are capped at kTop, the last index, because the value of one curve serves as the index
// into another.
constexpr int32_t kWhite = 255, kTop = 288;
using Curve289 = std::array<int32_t, kTop + 1>;

constexpr uint16_t kCheckLevels[] = {32, 64, 128, 224};
// The highest value that each strength may reach at the check levels: strength 0 may lift 64 to
// 95, before the percentage of the frame is applied.
constexpr uint16_t kLimits[kPresetCurveStrengths][4] = {{46, 95, 162, 228}, {52, 108, 173, 231}, {59, 120, 184, 233}};

// ZelPresetCurveBlock::tail
struct SeriesWords {
  uint16_t brightness;  // of the frame
  uint16_t exposure;    // by which it is raised, 96 to a step of the rows below
  uint16_t unused;
  struct Knot {
    // Eight columns make seven pairs, hence kLastPair = 6 below, which reads columns 6 and 7.
    uint16_t x, yByExposure[8];
  } knots[2];
  uint16_t brightnesses[5];
  uint16_t limitPercents[kPresetCurveStrengths][5];  // at those brightnesses
  uint16_t rest[3];
};
// std::bit_cast needs equal sizes, so a field added here must be taken from rest.
static_assert(sizeof(SeriesWords) == sizeof(ZelPresetCurveBlock::tail));

// Only the neighbour is compared, so an equal x further back stays. The later y wins.
void Append(CurvePoints& points, ZelCurvePoint32 point) {
  if (!points.empty() && points.back().x == point.x) points.pop_back();
  points.push_back(point);
}

CurvePoints PointsOf(const uint16_t* x, const uint16_t* y, size_t count) {
  const auto level = [](int32_t value) { return value == kWhite + 1 || value == kTop ? value - 1 : value; };
  CurvePoints points;
  // Points at 255 and 256 become a single one here, with the y of the second, since the levels are
  // mapped before Append compares them.
  for (size_t i = 0; i < count; ++i) Append(points, {level(x[i]), level(y[i])});
  return points;
}

// The strength is used as an index unchecked; it must be below kPresetCurveStrengths.
const ZelPresetCurve& CurveOf(const ZelPresetCurveBlock& block, uint32_t strength, bool secondGroup) {
  return (secondGroup ? block.asShotCurves : block.curves)[strength];
}

// Through points that do not fall, up to the first that reaches white; else the identity. It never falls.
Curve289 BuildSplineCurve289(const CurvePoints& given) {
  Curve289 curve = IdentityCurve<Curve289>();
  CurvePoints points;
  for (const ZelCurvePoint32& point : given) {
    // Unused places hold 0, so a second x of 0 ends the list just as a falling x does. Without a
    // point at white before that, the curve stays the identity.
    if (!points.empty() && (point.x < points.back().x || point.x == 0)) break;
    Append(points, point);
    if (point.x < kWhite) continue;
    // A lone point, already at white, gives no spline and leaves the identity.
    if (points.size() >= 2) SampleFixedSpline(points, 1, curve);
    break;
  }
  for (int32_t& entry : curve) entry = std::min(entry, kTop);
  MakeCurveMonotone(curve);
  return curve;
}

// What raising the frame does to its levels.
Curve289 BuildDefaultKnotCurve(const SeriesWords& words) {
  constexpr int32_t kStep = 96, kLastPair = 6;
  if (words.exposure == 0) return IdentityCurve<Curve289>();
  // An exposure of 240 gives pair 2, between the columns for 192 and 288. From 576 on the last
  // pair serves.
  const int32_t pair = std::min(words.exposure / kStep, kLastPair);
  // Knots whose x is 0 stop the spline right after this point, and the frame then counts as not
  // raised.
  CurvePoints points{{0, 0}};
  for (const auto& [x, y] : words.knots)
    points.push_back({x, InterpolateByLevel(words.exposure, pair * kStep, (pair + 1) * kStep, y[pair], y[pair + 1])});
  points.push_back({kWhite, kWhite});
  return BuildSplineCurve289(points);
}

// Finds one share, in 512ths, of the curve's lift that keeps all four check levels within their
// limits. The tightest level decides for the whole curve, so its shape is kept.
void LimitCurveAtCheckPoints(Curve289& curve, const Curve289& raised, uint32_t strength, int32_t percent) {
  int32_t share = 512;
  for (size_t k = 0; k < std::size(kCheckLevels); ++k) {
    // The curve works on raised levels, so its lift counts from x, while the limit belongs to the
    // level before raising.
    const int32_t x = raised[kCheckLevels[k]], lift = curve[static_cast<size_t>(x)] - x;
    const int32_t limit = BlendByPercent(kLimits[strength][k], kCheckLevels[k], percent);
    if (limit < x) share = 0;
    // With x = 64, a limit of 95 and a lift of 62, the share is 31 * 512 / 62 = 256, half the
    // lift. If raising alone passes the limit, nothing of the lift is left.
    if (limit >= x && lift > 0) share = std::min(share, (limit - x) * 512 / lift);
  }
  WeakenCurve(curve, share);
}

// Half steps lie between two entries.
int64_t LightAt(const FineCurve& fine, int32_t halfSteps) {
  // Half step 101 averages entries 50 and 51; the clamp lets 511 take entry 255 twice.
  const auto at = [&](int32_t level) { return int64_t{fine[static_cast<size_t>(std::clamp(level, 0, kWhite))]}; };
  return (at(halfSteps / 2) + at(halfSteps / 2 + halfSteps % 2)) / 2;
}

}  // namespace

const ZelPresetCurveBlock& DefaultPresetCurves() {
  static constexpr ZelPresetCurveBlock block = [] {
    ZelPresetCurveBlock made{.pointCount = 6,
                             .matrix = {},
                             .curves = {},
                             .asShotCurves = {},
                             .referenceX = {0, 32, 64, 96, 128, 160, 192, 224, 256, 288},
                             .referenceY = {0, 90, 128, 156, 181, 202, 221, 239, 256, 288},
                             .hasFineCurve = 0,
                             .fineCurve = {},
                             .tail = {}};
    // Zeros mean an exposure of 0, so the built-in block never raises a frame.
    SeriesWords words{};
    for (size_t strength = 0; strength < kPresetCurveStrengths; ++strength) {
      ZelPresetCurve& curve = made.curves[strength];
      for (size_t k = 0; k < std::size(kCheckLevels); ++k) {
        curve.x[k + 1] = kCheckLevels[k];
        // For strength 0 at level 64 this is (64 + 95) / 2 = 79.
        curve.y[k + 1] = static_cast<uint16_t>((kCheckLevels[k] + kLimits[strength][k]) / 2);
      }
      curve.x[5] = curve.y[5] = 256;
      made.asShotCurves[strength] = curve;
      std::ranges::fill(words.limitPercents[strength], 100);
    }
    std::ranges::copy(std::bit_cast<std::array<uint16_t, std::size(made.tail)>>(words), made.tail);
    // Half as much colour again, for cameras that colour lifted places by this matrix.
    constexpr int32_t kHalfLuma[] = {9798, 19235, 3735}, kOneAndAHalf = 98304;
    // In 1/65536, each row adds up to 98304 - 32768 = 65536, so greys stay as they are. Negative
    // entries are stored in two's complement.
    for (size_t r = 0; r < 3; ++r)
      for (size_t c = 0; c < 3; ++c)
        made.matrix[r][c] = static_cast<uint32_t>((r == c ? kOneAndAHalf : 0) - kHalfLuma[c]);
    return made;
  }();
  return block;
}

CurvePoints TonePointsOf(const ZelPresetCurveBlock& block, uint32_t strength, bool secondGroup) {
  const ZelPresetCurve& curve = CurveOf(block, strength, secondGroup);
  // The count comes from the file, so it is checked before PointsOf walks the arrays.
  return block.pointCount > std::size(curve.x) ? CurvePoints() : PointsOf(curve.x, curve.y, block.pointCount);
}

CurvePoints ReferencePointsOf(const ZelPresetCurveBlock& block) {
  return PointsOf(block.referenceX, block.referenceY, std::size(block.referenceX));
}

CurvePoints BuildKnotCurvePoints(const ZelPresetCurveBlock& block, uint32_t strength, bool secondGroup) {
  const auto words = std::bit_cast<SeriesWords>(block.tail);
  const ZelPresetCurve& stored = CurveOf(block, strength, secondGroup);
  CurvePoints points;
  // All places are taken, whatever pointCount says, for BuildSplineCurve289 finds the end itself.
  // Here 256 stays 256.
  for (size_t i = 0; i < std::size(stored.x); ++i) points.push_back({stored.x[i], stored.y[i]});
  Curve289 curve = BuildSplineCurve289(points);
  const Curve289 raised = BuildDefaultKnotCurve(words);
  const int32_t percent = InterpolateTableByLevel(words.brightnesses, words.limitPercents[strength], words.brightness);
  LimitCurveAtCheckPoints(curve, raised, strength, percent);

  points.clear();
  // Above 127 the samples lie closer together. Each goes through the raising curve first and the
  // limited curve second.
  for (const int32_t x : {0, 31, 63, 95, 127, 143, 159, 175, 191, 207, 223, 239, 250, 255}) {
    const int32_t y = curve[static_cast<size_t>(raised[static_cast<size_t>(x)])];
    points.push_back({x, points.empty() ? y : std::max(y, points.back().y)});
  }
  return points;
}

FineCurve FineCurveOf(const ZelPresetCurveBlock& block) {
  FineCurve fine;
  if (block.hasFineCurve != 0) {
    std::ranges::copy(block.fineCurve, fine.begin());
    return fine;
  }
  // A straight start of 29 for each level, then ever steeper up to white.
  for (uint64_t level = 0; level < fine.size(); ++level) {
    // Up to level 10 the second term is 0. At 255 bent is 245, the fraction is 1, and 7420 + 58115
    // = 65535. The product before the division passes 32 bits, hence uint64_t.
    const uint64_t bent = level > 10 ? level - 10 : 0, rest = 65535 - 255 * 291 / 10;
    fine[level] = static_cast<uint32_t>(level * 291 / 10 + rest * bent * bent * (bent + 245) / (245 * 245 * 490));
  }
  return fine;
}

// The curve is indexed in half steps, so knot k stands at 2 * k. The knots must rise and be no
// more than the record has places for.
void BuildSegmentTable(const HalfStepCurve& curve, const FineCurve& fine, std::span<const uint8_t> knots,
                       ZelSegmentRecord& record) {
  constexpr uint32_t kUnity = 128, kMostGain = 1023, kFullLight = 16383;
  constexpr int32_t kMargin = 5;
  int32_t head = 1, tail = 511;  // where the curve leaves the identity, and where it comes back
  while (head < 512 && curve[static_cast<size_t>(head)] == head) ++head;
  while (tail > 0 && curve[static_cast<size_t>(tail)] == tail) --tail;

  // Unused places hold full light at a gain of one, so the segment after the last used knot leads
  // back to no change there. An identity curve leaves only these.
  std::ranges::fill(record.x, kFullLight);
  std::ranges::fill(record.quarterY, kUnity);
  uint32_t used = 0;
  for (const int32_t knot : knots) {
    if (2 * knot <= head + kMargin || 2 * knot >= tail - kMargin) continue;
    const int64_t light = LightAt(fine, 2 * knot), lifted = LightAt(fine, curve[2 * static_cast<size_t>(knot)]);
    record.x[used] = static_cast<uint32_t>(light / 4);
    // A gain g is stored as 256 * g - 128: light 8000 lifted to 12000 gives 384 - 128 = 256, and
    // no change gives 128.
    record.quarterY[used++] =
        static_cast<uint32_t>(std::clamp<int64_t>(lifted * 256 / NonZero(light, 1) - kUnity, 0, kMostGain));
  }
  record.words[1] = used;
  for (size_t i = 0; i + 1 < ZelSegmentRecord::kKnots; ++i) {
    const int64_t rise = int64_t{record.quarterY[i + 1]} - record.quarterY[i];
    int64_t slope = DivideRounded(rise * 8192, NonZero(int64_t{record.x[i + 1]} - record.x[i], 1));
    int32_t shift = 7;
    // Each halving that brings the slope into -512 to 511 takes one off the shift. A rise of 128
    // over 1000 gives 1049, then 524, then 262 with shift 5.
    for (; shift > 0 && (slope < -512 || slope > 511); --shift) slope /= 2;
    record.slope[i] = Narrow(slope);
    record.shift[i] = shift;
  }
}

}  // namespace zel

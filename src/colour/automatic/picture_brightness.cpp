#include "colour/automatic/picture_brightness.h"

#include <array>
#include <vector>

#include "colour/automatic/brightness_curve.h"
#include "colour/automatic/face_level.h"
#include "colour/automatic/picture_statistics.h"
#include "colour/curves/fixed_blends.h"

namespace zel {
namespace {

using Four = std::array<int32_t, 4>;

constexpr Four kLimitInputs{32, 64, 128, 224};
constexpr std::array<int32_t, 8> kKneeInputs{15, 20, 30, 50, 70, 100, 120, 139};

struct Range {
  int32_t from, to;
};

// How far black and white may move. Each strength has two sets, whose weights the camera tells.
struct TargetSet {
  int32_t blackFloor, whiteCeiling, whiteCap;
};

struct Strength {
  ZelPropertyID property;
  TargetSet sets[2];
  int32_t mostGain;  // in tenths, where white is lifted
  Range light;       // of the scene, over which `lift` and the knee grow
  Range lift;
  int32_t leastKneePercent;
  std::array<int32_t, 8> kneeTargets;
  Four limits;
  Range faceLevels;  // from a face that is lifted in full to one that is bright enough
  Four faceCeilings;
};

// clang-format off
constexpr Strength kStrengths[] = {
    {kZelPropertyAutoBrightnessCurveWeak, {{30, 190, 190}, {30, 190, 190}}, 16, {48, 208}, {0, 40}, 0,
     {15, 21, 35, 61, 84, 108, 124, 139}, {46, 95, 162, 228}, {45, 180}, {40, 82, 151, 225}},
    {kZelPropertyAutoBrightnessCurveNormal, {{15, 210, 210}, {10, 210, 200}}, 18, {-72, 128}, {5, 50}, 10,
     {15, 22, 38, 66, 91, 115, 127, 139}, {52, 108, 173, 231}, {69, 180}, {46, 95, 162, 228}},
    {kZelPropertyAutoBrightnessCurveStrong, {{15, 210, 210}, {10, 210, 200}}, 18, {-72, 128}, {10, 50}, 20,
     {15, 23, 41, 74, 101, 121, 130, 139}, {59, 120, 184, 233}, {85, 200}, {52, 108, 173, 231}},
};
// clang-format on

// What the camera recorded about the shot. Without it the scene counts as bright and the picture as free of noise.
struct Attributes {
  int32_t noise, light;
  int32_t setWeights[2];

  explicit Attributes(ICZelPropertyContainer& settings) {
    const auto word = [&](auto property, int32_t otherwise) {
      return static_cast<int32_t>(settings.GetOr(property, otherwise));
    };
    noise = word(prop::AutoBrightnessFaceLimit, 0) / 4 + 32;
    light = Narrow(int64_t{word(prop::AutoBrightnessLift, 32767)} * 4 - 352);
    setWeights[0] = std::clamp(word(prop::AutoBrightnessTargetWeight0, 0), 0, 65535);
    setWeights[1] = std::clamp(word(prop::AutoBrightnessTargetWeight1, 0), 0, 65535);
  }
  bool present() const { return setWeights[0] != 0 || setWeights[1] != 0; }
};

// The limits of a strength, which allow less where there is more noise to lift.
std::array<ZelCurvePoint32, 4> LimitPoints(const Strength& strength, const Attributes& attributes) {
  constexpr uint16_t kNoise[] = {83, 88, 104, 112, 120}, kPercent[] = {100, 87, 50, 37, 25};
  const int32_t share = InterpolateTableByLevel(kNoise, kPercent, attributes.noise);
  std::array<ZelCurvePoint32, 4> points;
  for (size_t k = 0; k < points.size(); ++k)
    points[k] = {kLimitInputs[k], BlendByPercent(strength.limits[k], kLimitInputs[k], share)};
  return points;
}

constexpr ZelCurvePoint32 kFirstKnot{0, 0}, kLastKnot{256, 256};

std::vector<ZelCurvePoint32> BuildFaceKnots(const Strength& strength, int32_t faceLevel, int32_t cast) {
  std::vector<ZelCurvePoint32> knots{kFirstKnot};
  for (size_t k = 0; k < kLimitInputs.size(); ++k) {
    const auto [dark, bright] = strength.faceLevels;
    int32_t output = InterpolateByLevel(faceLevel, dark, bright, strength.limits[k], kLimitInputs[k]);
    if (output > strength.faceCeilings[k]) output = BlendByPercent(output, strength.faceCeilings[k], 100 - cast);
    knots.push_back({kLimitInputs[k], output});
  }
  knots.push_back(kLastKnot);
  return knots;
}

// The curves of pictures without faces: black and white move apart, and a knee lifts the subject. What one strength
// corrects in the levels of the picture stays so for the next.
class HistogramCurves {
 public:
  HistogramCurves(const BvxJpegStatistics& statistics, const Attributes& attributes)
      : measured_(statistics), attributes_(attributes), l_{statistics.black, statistics.white, 0, 0} {}

  BvxToneCurve Build(const Strength& strength) {
    ComputeBvxTargets(strength);
    LimitWhiteLift();
    LimitBvxSlope(strength);
    SpareBrightPictures();
    if (l_.black > l_.white - kBvxLeastRange + 1) TakeUsualLevels();
    l_.blackTarget = SparingCast(l_.blackTarget, l_.black);
    l_.whiteTarget = SparingCast(l_.whiteTarget, l_.white);
    return BuildBvxCurve(l_, BuildHistogramKnots(ComputeKneePoint(strength)));
  }

 private:
  struct Targets {
    int32_t black, white;
  };

  void TakeUsualLevels() { l_ = {kBvxUsualBlack, kBvxUsualWhite, kBvxUsualBlack, kBvxUsualWhite}; }
  int32_t ByLight(const Strength& strength, Range values) const {
    return InterpolateByLevel(attributes_.light, strength.light.from, strength.light.to, values.from, values.to);
  }
  // The more colour is in the light, which is meant to show, the less changes.
  int32_t SparingCast(int32_t changed, int32_t unchanged) const {
    return BlendByPercent(changed, unchanged, InterpolateByLevel(measured_.cast, 0, 100, 100, 0));
  }
  // Night shots are meant to be dark.
  int32_t SparingNight(int32_t changed, int32_t unchanged) const {
    return InterpolateByLevel(measured_.measuredWhite, 80, 120, unchanged, changed);
  }

  // Shares the lift out between black and white.
  Targets ComputeTargetGuides(const TargetSet& set, int32_t lift) const {
    constexpr int32_t kGreyBlack = 30;  // from here on black is lowered
    const int32_t above = std::max(set.whiteCeiling - l_.white, 0), below = l_.black - kGreyBlack;
    Targets guides{set.blackFloor, l_.white + lift};
    if (std::max(l_.black - set.blackFloor, 0) + above <= lift) {
      guides.white = set.whiteCeiling;
    } else if (below >= 0) {
      const int32_t room = below * kBlackPercent / 100 + above;
      guides = {l_.black - BvxDivide(lift * below, room), l_.white + BvxDivide(lift * above, room)};
    }
    return {std::max({guides.black, l_.black - lift, set.blackFloor}), std::min(guides.white, set.whiteCeiling)};
  }

  Targets ComputeTargetPair(const TargetSet& set, int32_t lift) const {
    const Targets guides = ComputeTargetGuides(set, lift);
    Targets targets{l_.black, std::max(l_.white, std::min(guides.white, set.whiteCap))};
    if (l_.black > guides.black)
      targets.black +=
          std::max((guides.black - l_.black) * kBlackPercent / 100, (set.blackFloor - l_.black) * kFloorPercent / 100);
    return targets;
  }

  void ComputeBvxTargets(const Strength& strength) {
    const int32_t lift = ByLight(strength, strength.lift);
    TargetSet second = strength.sets[1];  // holds white lower in dark pictures
    second.whiteCap = InterpolateByLevel(measured_.mean, 70, 90, second.whiteCap - 15, second.whiteCap);
    const Targets a = ComputeTargetPair(strength.sets[0], lift), b = ComputeTargetPair(second, lift);
    const auto mixed = [&](int32_t ofFirst, int32_t ofSecond) {
      const auto [first, other] = attributes_.setWeights;
      return other == 0 ? ofFirst : other == 100 ? ofSecond : BlendFixed4096(ofFirst, ofSecond, first, other);
    };
    l_.blackTarget = mixed(a.black, b.black);
    l_.whiteTarget = mixed(a.white, b.white);
    if (std::max(l_.black, l_.blackTarget) <= (attributes_.present() ? 40 : 12)) l_.black = l_.blackTarget = kTrueBlack;
    if (l_.black >= l_.white) TakeUsualLevels();
  }

  // White follows black a little when that is lowered.
  void LimitWhiteLift() {
    const int32_t percent = InterpolateByLevel(l_.white, 220, kBvxUsualWhite, 10, 0);
    l_.whiteTarget = std::min(std::max(l_.whiteTarget, l_.white + (l_.black - l_.blackTarget) * percent / 100), 255);
  }

  void LimitBvxSlope(const Strength& strength) {
    constexpr int32_t kMostSlope = 11;  // in tenths, where white stays
    l_.blackTarget = SparingNight(l_.blackTarget, l_.black);
    l_.whiteTarget = std::min(SparingNight(l_.whiteTarget, l_.white), strength.mostGain * l_.white / 10);

    const bool trueBlack = l_.black == kTrueBlack;
    const int32_t from = trueBlack ? std::min(l_.white - kBvxLeastRange + 1, 13) : l_.black;
    const int32_t to = trueBlack ? from : l_.blackTarget;
    if (l_.white <= from) return;
    const int32_t range = l_.white - from, raised = l_.whiteTarget - l_.white, lowered = from - to;
    int32_t most = kMostSlope * range;  // the widest range of the targets, in tenths
    if (raised > 0) most = BlendFixed4096(most, strength.mostGain * range, std::max(lowered, 0), raised);
    if (l_.whiteTarget - to <= most / 10) return;
    // Both targets give way in the ratio in which they moved.
    const int32_t fixed = l_.whiteTarget * from - l_.white * to;
    if (!trueBlack) l_.blackTarget = BvxDivide(fixed - lowered * most / 10, raised + lowered);
    l_.whiteTarget = BvxDivide(fixed + raised * most / 10, raised + lowered);
  }

  // The mean of a bright picture stays where it is.
  void SpareBrightPictures() {
    const int32_t mean = measured_.mean;
    int32_t keeping = l_.white;
    if (l_.black < mean && mean < l_.white)
      keeping = mean + BvxDivide((l_.blackTarget - mean) * (l_.white - mean), l_.black - mean);
    const int32_t most = BlendByPercent(keeping, l_.whiteTarget, InterpolateByLevel(mean, 160, 180, 0, 100));
    if (l_.white < l_.whiteTarget) l_.whiteTarget = std::min(l_.whiteTarget, std::max(most, l_.white));
  }

  static int32_t KneeTarget(const Strength& strength, int32_t level) {
    if (level <= kKneeInputs.front() || level >= kKneeInputs.back()) return level;
    const auto to = static_cast<size_t>(std::ranges::upper_bound(kKneeInputs, level) - kKneeInputs.begin());
    const int32_t rise = strength.kneeTargets[to] - strength.kneeTargets[to - 1];
    return strength.kneeTargets[to - 1] +
           Narrow(DivideRounded((level - kKneeInputs[to - 1]) * rise, kKneeInputs[to] - kKneeInputs[to - 1]));
  }

  ZelCurvePoint32 ComputeKneePoint(const Strength& strength) const {
    const int32_t stretched =
        BvxDivide((l_.whiteTarget - l_.blackTarget) * (measured_.subject - l_.black), l_.white - l_.black);
    const int32_t input = std::clamp(l_.blackTarget + stretched, 0, 255);
    const int32_t percent = ByLight(strength, {strength.leastKneePercent, 100});
    int32_t output = input + (KneeTarget(strength, input) - input) * percent / 100;
    output = SparingNight(SparingCast(output, input), input);
    // A picture without black is hazy; lifting would make it more so.
    if (!attributes_.present()) output = BlendByPercent(output, input, InterpolateByLevel(l_.black, 12, 30, 100, 30));
    return {input, output};
  }

  // Anchors keep the deepest shadows and the highlights where they are.
  static std::vector<ZelCurvePoint32> BuildHistogramKnots(ZelCurvePoint32 knee) {
    constexpr ZelCurvePoint32 kShadows{10, 10}, kHighlights{210, 210};
    constexpr int32_t kDistance = 5;
    std::vector<ZelCurvePoint32> knots{kFirstKnot};
    if (knee.x > kShadows.x + kDistance) knots.push_back(kShadows);
    if (knee.x > 0) knots.push_back(knee);
    if (knee.x < kHighlights.x - kDistance) knots.push_back(kHighlights);
    knots.push_back(kLastKnot);
    return knots;
  }

  static constexpr int32_t kTrueBlack = 1;
  static constexpr int32_t kBlackPercent = 40, kFloorPercent = 20;  // of the way to its guide and to its floor

  const BvxJpegStatistics measured_;
  const Attributes attributes_;
  BvxLevels l_;
};

}  // namespace

ZelError AnalyzeBVXJpeg(const CZelImage& image, std::span<const ZelFaceInfo> faces, ICZelPropertyContainer& settings) {
  return Guarded([&] {
    const Attributes attributes(settings);
    const BvxJpegStatistics statistics = ComputeBvxJpegStatistics(image);
    const std::optional<int32_t> faceLevel = CollectFaceHistograms(image, faces);
    HistogramCurves histogramCurves(statistics, attributes);
    for (const Strength& strength : kStrengths) {
      BvxToneCurve curve = faceLevel ? BuildSplineCurve577(BuildFaceKnots(strength, *faceLevel, statistics.cast))
                                     : histogramCurves.Build(strength);
      LimitBvxCurve(LimitPoints(strength, attributes), curve);
      MakeCurveMonotone(curve);
      Check(settings.SetPropertyData(strength.property, 0, sizeof curve, curve.data()));
    }
    return kZelError_None;
  });
}

}  // namespace zel

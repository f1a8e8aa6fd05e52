/*
 * Turns the luminance histogram of a raw picture, and the level of its faces if there are any,
 * into black, middle and white levels and into settings for shadows and highlights. The levels are
 * first read from the ends of the histogram, then fitted either to the faces or to the histogram
 * itself. Both ways simulate the develop with a tone table built from the current levels, so the
 * order in which levels are set and tables are built matters. Storing simulates once more with the
 * final levels, to see how much is left in the deep shadows and bright highlights.
 */
#include "colour/automatic/raw_brightness.h"

#include <array>
#include <cmath>
#include <numeric>

#include "camera/auto_brightness_block.h"
#include "colour/automatic/analysed_picture.h"
#include "colour/automatic/face_level.h"
#include "colour/curves/tone_tables.h"
#include "colour/integer_division.h"
#include "colour/model_blocks.h"
#include "property/preset_records.h"

namespace zel {
namespace {

constexpr int32_t kBins = 16384;       // two samples each
constexpr int32_t kEntriesPerBin = 4;  // of a tone table
constexpr int32_t kWhite = 4095;
constexpr int32_t kFull = 512;  // of strengths and weights

// On 12 bits, and limited so that their products fit.
struct Levels {
  int64_t black, middle, white;

  static int64_t Limited(double level) { return std::clamp(ToInt(level), 0, 1 << 20); }
};

// Where a level lies among the thresholds, from 0 to 4.
double PlaceAmong(const BvxRawThresholds::Step (&steps)[5], int64_t level) {
  for (int k = 0; k < 5; ++k) {
    if (level > steps[k].threshold) continue;
    if (k == 0) return 0;
    // The level lies above this threshold and not above the next, so the divisor is positive. A
    // level midway between the second and third thresholds gives 1.5.
    const int64_t below = steps[k - 1].threshold;
    return k - 1 + static_cast<double>(level - below) / static_cast<double>(steps[k].threshold - below);
  }
  return 4;
}

class RawAnalysis {
 public:
  explicit RawAnalysis(ICZelPropertyContainer& settings)
      : p_(settings.Require(prop::ModelAutoBrightness)),
        thresholds_(settings.Require(prop::ModelShadowHighlight)),
        tone_(settings.Require(prop::ModelToneParameters).header),
        record_(settings.Require(prop::ModelLevelRecord)),
        scale_(std::exp2(record_.levels.bitDepth)),
        usualMiddle_(Levels::Limited(record_.levels.middle / scale_ * 4096)) {
    // Written as a negated range so that a bit depth that is not a number fails too. The usual
    // middle is a divisor later and must not be 0.
    if (!(record_.levels.bitDepth >= 1 && record_.levels.bitDepth <= 16) || usualMiddle_ < 1)
      throw CZelException(kZelError_NullPointer);
  }

  void Measure(const CZelImage& image, std::span<const ZelFaceInfo> faces) {
    histogram_ = AnalysedPicture<uint16_t>(image).CountValidPixels(kBins, [](uint32_t* bins, auto r, auto g, auto b) {
      // The weights add up to 257, so the shift by 9 gives about half the sample: a grey of 1000
      // falls into bin 501. Greys from 32639 up share the last bin.
      ++bins[std::min<uint32_t>((73 * r + 156 * g + 28 * b) >> 9, kBins - 1)];
    });
    // Needs the histogram just counted. The fits that follow start from these levels and overwrite
    // them.
    l_ = {FindBlack(), usualMiddle_, FindWhite()};
    if (const auto faceLevel = CollectFaceHistograms(image, faces)) {
      FitToFaces(*faceLevel);
    } else {
      FitToHistogram();
    }
  }

  void Store(ICZelPropertyContainer& settings) const {
    const Spreads spreads = MeasureSpreads();
    const auto moved = [&](int64_t from, int32_t target, int64_t weight) {
      // A weight of 512 reaches the target and 0 stays put. From 16 towards a target of 80, a
      // weight of 256 gives 16 + 32 = 48.
      return from + ((target - from) * weight >> 9);
    };
    const int64_t shadow = moved(16, p_.lowTargets[1], WeightOf(spreads.dark));
    // Where faces were lifted, `strength_` caps the weight, so the highlights are held back less.
    const int64_t highlight = moved(128, p_.highTargets[0], std::min(WeightOf(spreads.bright), strength_));
    Check(settings.Set(prop::Shadow, PlaceAmong(thresholds_.shadows, shadow)));
    // Shadows are stored from 0 to 4, highlights from -4 to 0.
    Check(settings.Set(prop::Highlight, PlaceAmong(thresholds_.highlights, highlight) - 4));

    const auto stored = [&](int64_t level) { return static_cast<double>(level) / 4096 * scale_; };
    ZelLevelRecord record = record_;
    // With a linear tone the middle level of the record stays as it was.
    if (settings.GetOr(prop::LinearTone, 0) == 0) record.levels.middle = stored(l_.middle);
    record.levels.white = stored(l_.white);
    record.levels.black = stored(std::max<int64_t>(l_.black - p_.blackReduction * l_.middle / 123, 0));
    record.levels.outputLow = 0;
    record.levels.outputHigh = 16383;
    Check(settings.Set(prop::LevelRecord, record));
  }

 private:
  // From `start` towards the middle level, the first bin behind more than this share of the pixels.
  int64_t PassPixels(int64_t start, int32_t perMille) const {
    const int64_t pixels = std::accumulate(histogram_.begin(), histogram_.end(), int64_t{0});
    // The walk ends at the middle level at the latest, which is also the answer when the histogram
    // is empty.
    const int64_t end = std::min<int64_t>(usualMiddle_, kBins - 1), step = start == 0 ? 1 : -1;
    int64_t bin = start;
    for (int64_t passed = 0; bin != end; bin += step)
      if ((passed += histogram_[static_cast<size_t>(bin)]) > perMille * pixels / 1000) break;
    return bin;
  }
  int64_t FindBlack() const { return std::clamp<int64_t>(p_.highestShadow, 0, PassPixels(0, p_.shadowPerMille)) / 2; }
  int64_t FindWhite() const {
    const int64_t white = ToInt(static_cast<double>(PassPixels(kBins - 1, p_.highlightPerMille)) * 0.753 - 391.0);
    // Moves a white below kWhite towards it: a pull of 100 percent keeps the level as found, 0
    // makes it kWhite. Bin 5000 gives 3374, and 50 percent turns that into 3734.
    return white < kWhite ? ((white - kWhite) * p_.whitePullPercent + kWhite * 100) / 100 : white;
  }

  int64_t Shifted(double level, double ev) const { return Levels::Limited(std::exp2(ev) * level); }
  int64_t ShiftedMiddle(double ev) const { return Shifted(static_cast<double>(usualMiddle_), ev); }
  void SetWhite(int64_t white) { l_.white = Levels::Limited(static_cast<double>(white)); }

  // A dark picture is stretched as a whole; one that reaches beyond white is held back.
  void FitToHistogram() {
    const int64_t lowest = Shifted(p_.whiteReference, p_.lowestWhite / 100.0);
    if (l_.white < std::max<int64_t>(lowest, p_.whiteReference)) {
      SetWhite(std::max(l_.white, lowest));
      // Middle and white keep their usual ratio: a white at three quarters of the reference takes
      // the middle down to three quarters as well.
      l_.middle = usualMiddle_ * l_.white / NonZero(p_.whiteReference, 1);
    } else {
      SetWhite(std::min<int64_t>(l_.white, p_.highestWhite));
    }
    if (l_.white <= kWhite) return;
    // The middle rises by half as many stops as white lies above kWhite. A white of 8190 is one
    // stop above, so the middle grows by a factor of about 1.41 unless the limit is lower.
    l_.middle = ShiftedMiddle(
        std::min(p_.highestMiddleWithoutFaces / 100.0, std::log2(static_cast<double>(l_.white) / kWhite) / 2));
    // The spread has to be measured after white and middle are set, because the table is built
    // from them.
    Soften(MeasureSpreads().dark);
  }

  // Holding back must not drown a picture that has much in its shadows.
  void Soften(int64_t spread) {
    if (spread <= p_.softenFrom) return;
    const auto share = [&](double softened) {
      const double done = spread >= p_.softenTo ? 1
                                                : static_cast<double>(spread - p_.softenFrom) /
                                                      (static_cast<double>(p_.softenTo) - p_.softenFrom);
      // The share runs from 1 at `softenFrom` to softened / base at `softenTo`. With a base of 100
      // and a softened value of 40, halfway gives 0.7, so a middle 200 above the usual one ends
      // 140 above it.
      return std::trunc(p_.softenBase + done * (softened - p_.softenBase)) /
             static_cast<double>(NonZero(p_.softenBase, 1));
    };
    l_.middle = Levels::Limited(static_cast<double>(l_.middle - usualMiddle_) * share(p_.softenedMiddle) +
                                static_cast<double>(usualMiddle_));
    l_.black = Levels::Limited(static_cast<double>(l_.black) * share(p_.softenedBlack));
  }

  // The entry of the tone table at which a face looks right.
  int64_t FindFaceAnchor() const {
    constexpr uint32_t kFaceOutput = 0xB400;
    const std::vector<uint32_t> table = BuildToneTable();
    size_t low = 0, high = kBins - 1;
    // Bisection, which relies on a rising table. It keeps the last entry found not to exceed the
    // output; 0 means that no entry tried was low enough.
    for (size_t middle = high / 2; middle != low; middle = (low + high) / 2)
      (table[middle] <= kFaceOutput ? low : high) = middle;
    return static_cast<int64_t>(low);
  }

  void FitToFaces(int64_t faceLevel) {
    SetWhite(l_.white < p_.whiteReference ? p_.whiteReference : std::min<int64_t>(l_.white, p_.highestWhite));
    // The table has two entries for each sample, hence the factor 2. A face at 3000 lies at entry
    // 6000; with the anchor at 8000 the middle becomes three quarters of the usual one. White must
    // be set before, since the anchor depends on it.
    if (const int64_t anchor = FindFaceAnchor(); anchor != 0) l_.middle = usualMiddle_ * 2 * faceLevel / anchor;

    const auto usual = static_cast<double>(usualMiddle_);
    // The middle that suits the current black and white; with black at 0 and white at kWhite it is
    // the usual one.
    const double between =
        static_cast<double>(l_.white - l_.black) * usual / kWhite + static_cast<double>(4 * l_.black);
    // The lower limit is applied last and wins if the two cross.
    l_.middle = std::max(std::min(l_.middle, Shifted(between, p_.highestMiddle)), Shifted(between, p_.lowestMiddle));
    // At least 1, because the lift below divides by the middle.
    l_.middle = std::max({std::min(l_.middle, ShiftedMiddle(1.3)), ShiftedMiddle(p_.mostLift), int64_t{1}});

    // Where faces are darkened, white gives way too.
    const auto middle = static_cast<double>(l_.middle), halfStop = static_cast<double>(ShiftedMiddle(0.5));
    // The order of the tests keeps the division from meeting a zero: it is reached only when
    // `halfStop` is above `usual`.
    const double darkened = middle > halfStop ? 1 : middle <= usual ? 0 : (middle - usual) / (halfStop - usual);
    const double reference = std::lerp(p_.whiteReference / double{kWhite}, 1.0, darkened);
    // White is only ever raised here. At the usual middle it is at least the reference, and half a
    // stop above that about 1.41 * kWhite.
    l_.white = std::max(l_.white, Levels::Limited(reference * middle / usual * kWhite));

    // Where faces are lifted, black and the highlights are touched less.
    const double lift = std::clamp(between / middle, 1.0, 1.75);
    // A lift of 1 gives 512, 1.375 gives 320 and the most, 1.75, gives 128, which leaves a quarter
    // of black.
    const double strength = kFull - (lift - 1) * 384 / 0.75;
    l_.black = ToInt(strength * static_cast<double>(l_.black) / kFull);
    strength_ = ToInt(strength);
  }

  // Rescales the curve and levels of the record from its bit depth. An unusable number of points
  // is replaced by a straight line, whose first point is already zero.
  ZelCurvePoints CurvePoints() const {
    const auto on = [&](double level, double top) { return ToInt<uint16_t>(level / (scale_ - 1) * top); };
    ZelCurvePoints points{};
    points.storedCount = 16, points.word2 = 9;
    if (record_.pointCount >= 2 && record_.pointCount <= static_cast<double>(std::size(record_.points))) {
      points.count = ToInt<uint16_t>(record_.pointCount);
      for (size_t i = 0; i < points.count; ++i)
        points.x[i] = on(record_.points[i].x, 16383), points.y[i] = on(record_.points[i].y, 16383);
    } else {
      points.count = 2, points.x[1] = points.y[1] = 16383;
    }
    points.inputHigh = on(record_.levels.white, kWhite), points.inputLow = on(record_.levels.black, kWhite);
    points.outputHigh = on(record_.levels.outputHigh, kWhite), points.outputLow = on(record_.levels.outputLow, kWhite);
    points.word270 = 1, points.word272 = on(record_.levels.middle, 16383);
    return points;
  }

  // What a develop with the levels of the moment would make of the picture.
  std::vector<uint32_t> BuildToneTable() const {
    constexpr size_t kEntries = 131072;
    const ZelCurvePoints points = CurvePoints();
    const auto word = [](int64_t level) { return static_cast<uint32_t>(std::max(Narrow(level), 0)); };
    std::vector<uint32_t> table(kEntries);
    ZelBuildToneTable({.header = tone_,
                       .points = points,
                       .low = word(l_.black),
                       .mid = word(l_.middle),
                       .high = word(l_.white),
                       .pivot = points.word272,
                       .oneWay = true},
                      table);
    return table;
  }

  struct Spreads {
    int64_t dark, bright;  // -1 for a half that holds next to nothing
  };
  Spreads MeasureSpreads() const {
    constexpr int64_t kGrey = 128;
    const std::vector<uint32_t> table = BuildToneTable();
    std::array<int64_t, 2 * kGrey> developed{};
    for (size_t bin = 0; bin < histogram_.size(); ++bin)
      developed[std::min(table[kEntriesPerBin * bin], 65535u) / 256] += histogram_[bin];
    const auto spread = [&](int64_t first) -> int64_t {
      int64_t pixels = 0, squares = 0;
      for (int64_t level = first; level < first + kGrey; ++level) {
        const int64_t count = developed[static_cast<size_t>(level)] / 4;
        pixels += count;
        // The mean square distance from mid-grey: pixels that all sit at level 28 give 10000. The
        // shifts by 6 and 4 together match the shift by 10 of the divisor.
        squares += (count >> 6) * (level - kGrey) * (level - kGrey) >> 4;
      }
      return pixels >> 10 == 0 ? -1 : DivideRounded(squares, pixels >> 10);
    };
    return {spread(0), spread(kGrey)};
  }

  int64_t WeightOf(int64_t spread) const {
    if (spread < p_.spreadFrom) return 0;
    // Rises evenly between the two limits: from 2000 to 6000, a spread of 3000 weighs 128.
    return spread > p_.spreadTo ? kFull
                                : (spread - p_.spreadFrom) * kFull / NonZero(int64_t{p_.spreadTo} - p_.spreadFrom, 1);
  }

  const BvxRawParams p_;
  const BvxRawThresholds thresholds_;
  const ZelToneHeader tone_;
  // Must stay declared before `scale_` and `usualMiddle_`, which are computed from it; members are
  // initialised in the order of their declaration.
  const ZelLevelRecord record_;
  const double scale_;  // of the record's levels
  const int64_t usualMiddle_;
  Histogram histogram_;
  Levels l_{};
  int64_t strength_ = kFull;
};

}  // namespace

ZelError AnalyzeBVX(const CZelImage& image, std::span<const ZelFaceInfo> faces, ICZelPropertyContainer& settings) {
  // The constructor copies the parameters and the level record, so storing the new record does not
  // alter what the analysis works from. Storing relies on the histogram and levels that measuring
  // leaves behind.
  RawAnalysis analysis(settings);
  analysis.Measure(image, faces);
  analysis.Store(settings);
  return kZelError_None;
}

}  // namespace zel

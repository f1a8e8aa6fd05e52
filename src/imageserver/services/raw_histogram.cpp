// How bright the RAW data of a photo are: a histogram over 17 stops, 11 of them below the middle level.
#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>

#include "base/numbers.h"
#include "base/parallel.h"
#include "camera/request_names.h"
#include "imageserver/develop/process_image.h"
#include "imageserver/parameters/develop_parameters.h"
#include "imageserver/rules/limited_mode.h"
#include "imageserver/services/services.h"
#include "imageserver/settings/properties.h"
#include "run/tables/preparation.h"

using namespace zel;

namespace {

using Levels = std::vector<uint64_t>;
constexpr size_t kLevels = 65536;

enum Colour : size_t { kRed, kGreen1, kGreen2, kBlue };

struct Balance {
  std::array<int32_t, 4> black{}, gains{1024, 1024, 1024, 1024};  // by Colour
  double exposure = 1;

  int64_t LightOf(int32_t sample, Colour colour) const {
    const int64_t balanced = (int64_t{sample} - black[colour]) * gains[colour] / 1024;
    // With this light alone the mean of four is at the highest level. More would only let the sums overflow.
    constexpr int64_t kMost = 4 * 65535;
    return std::clamp<int64_t>(ToInt<int64_t>(static_cast<double>(balanced) * exposure), 0, kMost);
  }
};

// `level(x, y)` of every place, counted by all workers.
template <class Level>
Levels Count(int32_t width, int32_t height, Level&& level) {
  Levels total(kLevels);
  std::mutex mutex;
  Check(ParallelRows(height, [&](int32_t begin, int32_t end) {
    std::vector<uint32_t> part(kLevels);
    for (int32_t y = begin; y < end; ++y)
      for (int32_t x = 0; x < width; ++x) ++part[static_cast<size_t>(std::clamp<int64_t>(level(x, y), 0, 65535))];
    const std::scoped_lock lock(mutex);
    for (size_t i = 0; i < kLevels; ++i) total[i] += part[i];
  }));
  return total;
}

// The cells of the colour filter begin at the corner of the mosaic, so the dark border of the sensor counts too.
Levels CountMosaic(const CZelImage& image, const Balance& balance) {
  const auto plane = image.Samples<const uint16_t>(0);
  return Count(plane.width() / 2, plane.height() / 2, [&](int32_t x, int32_t y) {
    const uint16_t *upper = plane[2 * y] + 2 * x, *lower = plane[2 * y + 1] + 2 * x;
    return (balance.LightOf(upper[0], kGreen1) + balance.LightOf(upper[1], kRed) + balance.LightOf(lower[0], kBlue) +
            balance.LightOf(lower[1], kGreen2)) /
           4;
  });
}

using Planes = std::array<Plane<const uint16_t>, 3>;
Planes PlanesOf(const CZelImage& image) {
  return {image.Samples<const uint16_t>(0), image.Samples<const uint16_t>(1), image.Samples<const uint16_t>(2)};
}

// Colours have no black level left, and only one green. Their margins are made up, so they do not count.
Levels CountColours(const CZelImage& image, Balance balance) {
  balance.black = {};
  balance.gains[kGreen1] = static_cast<int32_t>((int64_t{balance.gains[kGreen1]} + balance.gains[kGreen2]) / 2);
  const auto inner = image.CreateValidRectImage();
  const Planes planes = PlanesOf(*inner);
  return Count(planes[0].width(), planes[0].height(), [&](int32_t x, int32_t y) {
    return (balance.LightOf(planes[0][y][x], kRed) + balance.LightOf(planes[1][y][x], kGreen1) +
            balance.LightOf(planes[2][y][x], kBlue)) /
           3;
  });
}

bool HasThreePlanes(const CZelImage& image) {
  return image.bitsPerSample == 16 && image.IsPlanar() && image.channels >= 3;
}

// Small RAW holds luminance and colour differences. A develop makes balanced colours of them, without a tone curve.
Levels CountSmallRaw(PhotoMoment& photo, CZelImage& image, double exposure, const ProgressTarget& progress) {
  const tagZelRect rect{ToInt(image.validRect.x), ToInt(image.validRect.y), ToInt(image.validRect.width),
                        ToInt(image.validRect.height)};
  const auto developed = RunProcessImage(photo, {.source = static_cast<kZelImageSrc>(image.imageSource),
                                                 .sequence = kZelProcessSequenceType_RAWHistogram,
                                                 .rect = rect,
                                                 .outputSize = {image.ValidWidth(), image.ValidHeight()},
                                                 .input = &image,
                                                 .progress = progress});
  if (!developed || !HasThreePlanes(*developed)) throw CZelException(kZelError_NotSupported);
  const auto inner = developed->CreateValidRectImage();
  const Planes planes = PlanesOf(*inner);
  return Count(planes[0].width(), planes[0].height(), [&](int32_t x, int32_t y) {
    return ToInt<int64_t>((planes[0][y][x] + planes[1][y][x] + planes[2][y][x]) * exposure / 3.0);
  });
}

// `isPreview`: the data were multiplied by the gains of fast previews, so only what is missing to the balance counts.
void ReadWhiteBalance(PhotoState& photo, Balance& balance, bool isPreview) {
  constexpr ZelPropertyID id = kZelPropertyRunWhiteBalanceGains;
  if (photo.usesLegacyEngine()) {  // hosts know its previews to count like its RAW data
    CZelCombinedRecipe settings(photo.layersWithoutProcess());
    return Check(photo.model->GetDevelopPropertyData(settings, id, 0, sizeof balance.gains, balance.gains.data()));
  }
  ZelDevelopRequest request;
  request.prepare = false;  // the white balance is all that counts
  const auto run = BuildDevelopParameters(photo, request);
  Check(PrepareWhiteBalance(*run->processData(), *run));
  Check(run->GetPropertyData(id, 0, sizeof balance.gains, balance.gains.data()));
  if (!isPreview) return;
  std::array<int32_t, 4> before{};
  Check(run->GetPropertyData(kZelPropertyRunPreviewGains, 0, sizeof before, before.data()));
  for (size_t i = 0; i < 4; ++i) balance.gains[i] = ToInt(balance.gains[i] * 1024.0 / std::max(before[i], 1));
}

// By how much a develop would brighten the RAW data.
double ExposureOf(PhotoState& photo) {
  double stops = 0;
  Check(ReadValue(photo, prop::ExposureCompensation, &stops));
  // A photo that was shot for the camera's own colour tables gets a stop brighter where it is developed without them.
  // Only limited mode uses these tables.
  uint32_t usesTables = 0;
  if (IsLimitedModeSet(photo.modes)) IfPossible(ReadValue(photo, prop::UseGamutTable, &usesTables));
  if (usesTables == 0 && photo.parse->GetOr(prop::AsShotUseGamutTable, 0) != 0) stops += 1;
  return std::exp2(stops);
}

// ---- from levels to stops ----

constexpr double kStops = 17, kBelowMiddle = 11;

// Level 0 has no logarithm. It counts as level 4 does, in whole stops below the middle: at least 5 and at most 11.
double StopOfBlack(uint32_t middle) { return std::clamp(std::floor(-std::log2(middle / 4)), -kBelowMiddle, -5.0); }

void SortIntoStops(const Levels& levels, uint32_t middle, std::span<double> bins) {
  const auto last = static_cast<double>(bins.size() - 1);
  uint64_t total = 0;
  for (size_t i = 0; i < kLevels; ++i) {
    const double stop = i == 0 ? StopOfBlack(middle) : std::log2(static_cast<double>(i) / middle);
    const double bin = (stop + kBelowMiddle) * static_cast<double>(bins.size()) / kStops + 0.5;
    bins[static_cast<size_t>(std::clamp(bin, 0.0, last))] += static_cast<double>(levels[i]);
    total += levels[i];
  }
  // A bin is full at 20 thirds of the average. Pictures with hardly any pixels get a small number in its place.
  const uint64_t thirdOfAverage = total / (3 * bins.size());
  const double scale = 256.0 / static_cast<double>(thirdOfAverage == 0 ? 2 : thirdOfAverage) / 20;
  for (double& bin : bins) bin = std::min(bin * scale, 255.0) / 255;
}

// Few levels share the dark stops, so that bins between them stay empty. Straight lines join the lone ones.
void FillGaps(std::span<double> bins) {
  size_t lastLone = 0;  // 0: none so far
  for (size_t i = 1; i + 1 < bins.size(); ++i) {
    const bool isLone = bins[i] != 0 && bins[i - 1] == 0 && bins[i + 1] == 0;
    if (!isLone) continue;
    if (lastLone != 0) {
      const double slope = (bins[i] - bins[lastLone]) / static_cast<double>(i - lastLone);
      for (size_t between = lastLone + 1; between < i; ++between)
        if (bins[between] == 0) bins[between] = bins[lastLone] + slope * static_cast<double>(between - lastLone);
    }
    lastLone = i;
  }
}

// Each bin becomes the mean of its two neighbours; what it held itself goes to them.
void Smooth(std::span<double> bins) {
  const std::vector<double> before(bins.begin(), bins.end());
  for (size_t i = 1; i + 1 < bins.size(); ++i) bins[i] = (before[i - 1] + before[i + 1]) / 2;
}

}  // namespace

// `image`: a decoded picture, the small copy of one, or the first level of a fast preview.
ZelError zel::CalculateRawHistogram(PhotoState& photo, CZelImage& image, std::span<double> bins,
                                    const ProgressTarget& progress) {
  if (bins.empty()) return kZelError_NullPointer;
  PhotoMoment moment(photo);
  std::ranges::fill(bins, 0.0);
  uint32_t middle = 0;
  Check(ReadValue(moment, prop::ExposureBase, &middle));  // of the RAW data
  if (middle == 0) return kZelError_DataMissing;
  const double exposure = ExposureOf(moment);
  if (image.colorModel == kZelColorModel_RGB) return kZelError_NotSupported;  // finished: it has a tone curve

  const bool isPreview = ZelIsFastPreviewFirstLevel(image.processSequenceType, image.processLevel);
  Levels levels;
  if (moment.facts.smallRaw && !isPreview) {  // its previews hold colours already
    levels = CountSmallRaw(moment, image, exposure, progress);
  } else {
    const bool isMosaic = image.colorModel == kZelColorModel_Mosaic && image.bitsPerSample == 16;
    if (!isMosaic && !HasThreePlanes(image)) return kZelError_NotSupported;
    Balance balance{.exposure = exposure};
    Check(ReadProperty(moment, kZelPropertyRawBlackLevels, 0, sizeof balance.black, balance.black.data()));
    ReadWhiteBalance(moment, balance, isPreview);
    levels = isMosaic ? CountMosaic(image, balance) : CountColours(image, balance);
  }
  SortIntoStops(levels, middle, bins);
  FillGaps(bins);
  Smooth(bins);
  return kZelError_None;
}

// What hosts make of a click into the picture: white balance and tone curves that turn the clicked colour into grey.
#include <algorithm>
#include <array>

#include "base/luminance.h"
#include "camera/raw_levels.h"
#include "colour/curves/curve_records.h"
#include "imageserver/open/refresh.h"
#include "imageserver/parameters/develop_parameters.h"
#include "imageserver/services/services.h"
#include "imageserver/settings/properties.h"
#include "proc/raw/small_raw_colours.h"
#include "property/image_area_record.h"
#include "property/looksets.h"
#include "run/geometry/output_geometry.h"
#include "run/tables/white_balance_levels.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

constexpr uint32_t kSampleDepth = 14;
constexpr ZelClickSample kAutomatic{kSampleDepth, {}};

bool IsOutside(const tagZelPoint& point) { return point.x == -1 || point.y == -1; }

// ---- what the picture shows at a place ----

// The pixel that shows a point of the valid area; points beside it count as its edge.
std::pair<uint32_t, uint32_t> PixelAt(const CZelImage& image, tagZelPoint point) {
  const auto place = [](int32_t at, uint32_t start, uint32_t length) {
    return start + static_cast<uint32_t>(std::clamp<int64_t>(at, 0, std::max<int64_t>(int64_t{length} - 1, 0)));
  };
  const uint32_t x = place(point.x, image.ValidX(), image.ValidWidth());
  const uint32_t y = place(point.y, image.ValidY(), image.ValidHeight());
  if (x >= image.width || y >= image.height) throw CZelException(kZelError_NotSupported);
  return {x, y};
}

ZelClickSample SamplePixel(const CZelImage& image, tagZelPoint point) {
  if (IsOutside(point)) return kAutomatic;
  const auto [x, y] = PixelAt(image, point);
  uint32_t values[3];
  for (uint32_t colour = 0; colour < 3; ++colour) {
    const uint8_t* plane = image.GetChannelPointerByCode(6 + colour);
    if (!plane) throw CZelException(kZelError_NotSupported);
    const uint8_t* sample = plane + uint64_t{y} * image.rowBytes + uint64_t{x} * image.GetBytesPerPixel();
    values[colour] = image.bitsPerSample == 8 ? *sample * 64u : LoadAs<uint16_t>(sample);
  }
  return {kSampleDepth, {values[0], values[1], values[1], values[2]}};
}

// The mean of 10 x 10 cells of the colour filter around the point.
ZelClickSample SampleMosaic(const CZelImage& image, tagZelPoint point, const tagZelSize& size,
                            const std::array<int32_t, 4>& black) {
  constexpr int32_t kSide = 20;
  if (IsOutside(point)) return kAutomatic;
  const auto plane = image.Samples<const uint16_t>(0);
  if (image.bitsPerSample != 16 || plane.width() < kSide || plane.height() < kSide)
    throw CZelException(kZelError_NotSupported);
  const auto start = [](int32_t at, uint32_t side, uint32_t valid, int32_t end) {
    const int64_t centre = std::min(std::max<int64_t>(at, kSide / 2), int64_t{side} - kSide / 2) - kSide / 2;
    const int64_t place = 2 * (int64_t{valid} / 2 + centre / 2);
    return static_cast<int32_t>(std::clamp<int64_t>(place, 0, (end - kSide) & ~1));
  };
  const int32_t x0 = start(point.x, size.width, image.ValidX(), plane.width());
  const int32_t y0 = start(point.y, size.height, image.ValidY(), plane.height());
  int32_t sums[2][2] = {};
  for (int32_t y = 0; y < kSide; ++y)
    for (int32_t x = 0; x < kSide; ++x) sums[y % 2][x % 2] += plane[y0 + y][x0 + x];
  const auto mean = [&](int row, int column) { return sums[row][column] / (kSide * kSide / 4); };
  const auto above = [](int64_t value) { return static_cast<uint32_t>(std::clamp<int64_t>(value, 0, 65535)); };
  const uint32_t green = above((int64_t{mean(0, 0)} + mean(1, 1) - black[1] - black[2]) / 2);
  return {kSampleDepth, {above(int64_t{mean(0, 1)} - black[0]), green, green, above(int64_t{mean(1, 0)} - black[3])}};
}

// Reduced RAW data hold luminance and colour differences, which the conversion of a develop turns into colours.
ZelClickSample SampleSmallRaw(PhotoState& photo, const CZelImage& image, tagZelPoint point) {
  if (IsOutside(point)) return kAutomatic;
  if (image.bitsPerSample != 16 || !image.IsPlanar()) throw CZelException(kZelError_NotSupported);
  const auto [x, y] = PixelAt(image, point);
  const auto pixel = CZelImage::Create({1, 1}, image.colorModel, kZelPixelOrder_Planar, true, 16);
  for (uint32_t c = 0; c < 3; ++c)
    pixel->Samples<uint16_t>(c)[0][0] = image.Samples<const uint16_t>(c)[static_cast<int32_t>(y)][x];
  StepChain chain(BuildDefaultDevelopParameters(photo));
  chain.Add<CZelSRAW2RGBYProc>();
  CZelImage::Ref converted;
  Check(chain.Run(*pixel, converted));
  return SamplePixel(*converted, {0, 0});
}

// ---- the place itself ----

class ClickedPlace {
 public:
  ClickedPlace(PhotoState& photo, uint32_t trimIndex) : photo_(photo), trimIndex_(trimIndex) {}

  ZelClickSample Sample(const CZelImage& image, tagZelPoint point) {
    CZelCombinedRecipe view(photo_.layersWithoutProcess());
    ZelImageAreaRecord area{};
    const ZelPropertyID areaId = trimIndex_ != 0 ? kZelPropertyReducedImageArea : kZelPropertyImageArea;
    const bool hasArea = view.GetPropertyData(areaId, 0, sizeof area, &area) == kZelError_None;
    if (!IsOutside(point)) {
      tagZelFRect source{};
      const tagZelFRect clicked{static_cast<double>(point.x), static_cast<double>(point.y), 1.0, 1.0};
      Check(ZelTransformRectToSource(&view, photo_.process.get(), clicked, &source, hasArea ? &area : nullptr));
      point = {ToInt(source.x), ToInt(source.y)};
    }
    if (photo_.facts.smallRaw)
      return image.colorModel == kZelColorModel_BGR ? SampleSmallRaw(photo_, image, point) : SamplePixel(image, point);
    if (image.processSequenceType == kZelProcessSequenceType_FastHalfPreview && !IsOutside(point))
      point = {point.x / 2, point.y / 2};
    if (image.processSequenceType == kZelProcessSequenceType_FastPreview ||
        image.processSequenceType == kZelProcessSequenceType_FastHalfPreview)
      return WithoutCameraGains(SamplePixel(image, point));
    return image.colorModel == kZelColorModel_Mosaic ? SampleSensor(image, point, view) : SamplePixel(image, point);
  }

 private:
  tagZelSize SizeOf(ZelPropertyID id) {
    tagZelSize size{};
    IfPossible(ReadProperty(photo_, id, static_cast<uint32_t>(kZelSizeIndex_Stored), sizeof size, &size));
    return size;
  }

  // These previews are balanced already.
  ZelClickSample WithoutCameraGains(ZelClickSample sample) {
    ZelWbRecord record{};
    if (!photo_.parse || !ReadRecord(*photo_.parse, kZelPropertyWhiteBalanceRecord, &record)) return sample;
    for (size_t i = 0; i < 4; ++i) {
      const int32_t gain = record.sets[1][i];
      sample.values[i] = (sample.values[i] << 10) / static_cast<uint32_t>(gain > 0 ? gain : 1024);
    }
    return sample;
  }

  ZelClickSample SampleSensor(const CZelImage& image, tagZelPoint point, ICZelPropertyContainer& view) {
    std::array<int32_t, 4> black{};
    IfPossible(ReadProperty(photo_, kZelPropertyRawBlackLevels, 0, sizeof black, black.data()));
    tagZelSize full = SizeOf(prop::TrimmedSize);
    const tagZelSize shown = trimIndex_ == 1 ? SizeOf(ZelTrimIndexToPropertyId(1)) : tagZelSize{};
    const auto scale = [](int32_t value, uint32_t to, uint32_t from) {
      return to && from && value != -1 ? ToInt(static_cast<double>(value) * to / from) : value;
    };
    point = {scale(point.x, full.width, shown.width), scale(point.y, full.height, shown.height)};
    if (photo_.facts.fileKind == kZelFileKind_OR3 && !IsOutside(point)) {
      const double size = ZelGetRawSizeScale(view.GetOr(prop::RawSizeCode, 1));
      point = {ToInt(point.x / size), ToInt(point.y / size)};
      full = {ToInt<uint32_t>(full.width / size), ToInt<uint32_t>(full.height / size)};
    }
    return SampleMosaic(image, point, full, black);
  }

  PhotoState& photo_;
  const uint32_t trimIndex_;
};

// The identity with its middle moved: 512 is no change.
ZelToneCurve MakeClickGammaCurve(uint32_t gain) {
  ZelToneCurve curve;
  InitToneCurve(&curve);
  curve.pointCount = 3;
  curve.points[1] = {127, gain * 255 >> 10};
  curve.points[2] = {255, 255};
  return curve;
}

uint32_t GainTowardsGreen(uint32_t green, uint32_t value) {
  constexpr uint64_t kLeast = 205, kMost = 819;
  return static_cast<uint32_t>(value == 0 ? kMost : std::clamp((uint64_t{green} << 9) / value, kLeast, kMost));
}

}  // namespace

ZelError zel::CanClickWhiteBalance(PhotoState& photo, uint32_t* flag) {
  const ReadyScope scope(photo);
  *flag = photo.facts.isRaw() && photo.status.developable;
  return kZelError_None;
}

ZelError zel::CanClickRGBGamma(PhotoState& photo, uint32_t* flag) {
  const ReadyScope scope(photo);
  *flag = photo.facts.fileKind != kZelFileKind_Unknown && photo.status.developable;
  return kZelError_None;
}

// There is nothing to work out ahead of a click.
ZelError zel::CalculateClickWhiteBalance(PhotoState& photo) { return Refresh(photo); }

ZelError zel::GetClickWhiteBalanceRecipe(PhotoState& photo, tagZelPoint point, uint32_t trimIndex, CZelImage* displayed,
                                         CZelRecipe& recipe) {
  if (!displayed) return kZelError_DataMissing;
  const ReadyScope scope(photo);
  if (!photo.process) return kZelError_PartMissing;
  const ZelClickSample sample = ClickedPlace(photo, trimIndex).Sample(*displayed, point);

  recipe.SetFileKind(photo.facts.fileKind);
  recipe.SetIfHeld(prop::WhiteBalanceMode, 0xFFFFFFFF);
  recipe.SetIfHeld(kZelPropertyClickWhiteBalanceSample, sample);
  uint32_t type = 0, size = 0;
  if (ReadPropertySize(photo, kZelPropertyWhiteBalanceRecord, 0, &type, &size) != kZelError_None || size == 0)
    return kZelError_None;
  std::vector<uint8_t> bytes(size);
  if (ReadProperty(photo, kZelPropertyWhiteBalanceRecord, 0, size, bytes.data()) != kZelError_None)
    return kZelError_None;
  IfHeld(recipe.SetPropertyData(kZelPropertyClickWhiteBalanceRecord, 0, size, bytes.data()));
  ZelWbRecord record{};
  std::memcpy(&record, bytes.data(), std::min<size_t>(size, sizeof record));
  std::array<int32_t, 4> levels{1024, 1024, 1024, 1024};
  if (ZelResolveWhiteBalanceValues(levels.data(), record, sample, kLooksetStandard, photo.facts.modelID) ==
      kZelError_None)
    recipe.SetIfHeld(kZelPropertyClickWhiteBalanceLevels, levels);
  return kZelError_None;
}

ZelError zel::GetClickRGBGammaRecipe(PhotoState& photo, const ZelClickedColor& color, CZelRecipe& recipe) {
  const ReadyScope scope(photo);
  const double light = Luminance(color.red, color.green, color.blue);
  const bool dark = light <= (color.bitsPerSample == 8 ? 10 : 2550);  // too dark to have a colour
  constexpr uint32_t kNoChange = 512;
  const std::array curves{MakeClickGammaCurve(dark ? kNoChange : GainTowardsGreen(color.green, color.red)),
                          MakeClickGammaCurve(kNoChange),
                          MakeClickGammaCurve(dark ? kNoChange : GainTowardsGreen(color.green, color.blue))};
  return recipe.SetPropertyData(kZelPropertyChannelToneCurves, 0, sizeof curves, curves.data());
}

// What hosts make of a click into the picture: white balance and tone curves that turn the clicked colour into grey.
#include <algorithm>
#include <array>

#include "base/luminance.h"
#include "camera/raw_levels.h"
#include "colour/curves/curve_records.h"
#include "colour/white_balance/raw_clip_levels.h"
#include "imageserver/develop/decode_source.h"
#include "imageserver/open/refresh.h"
#include "imageserver/parameters/develop_parameters.h"
#include "imageserver/services/services.h"
#include "imageserver/settings/properties.h"
#include "imageserver/state/layer_values.h"
#include "proc/raw/small_raw_colours.h"
#include "property/looksets.h"
#include "run/develop_predicates.h"
#include "run/geometry/output_geometry.h"
#include "run/tables/white_balance_levels.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

constexpr uint32_t kSampleDepth = 14;
constexpr ZelClickSample kAutomatic{kSampleDepth, {}};  // makes the white balance automatic

// Hosts pass -1 for no place at all, in one coordinate or both. Other points beside the picture count as its edge.
bool IsNoPlace(const tagZelPoint& point) { return point.x == -1 || point.y == -1; }

// ---- the light of the RAW data at a place ----

// The pixel that shows a point of the valid area.
std::pair<uint32_t, uint32_t> PixelAt(const CZelImage& image, tagZelPoint point) {
  const auto place = [](int32_t at, uint32_t start, uint32_t length) {
    return start + static_cast<uint32_t>(std::clamp<int64_t>(at, 0, std::max<int64_t>(int64_t{length} - 1, 0)));
  };
  const uint32_t x = place(point.x, image.ValidX(), image.ValidWidth());
  const uint32_t y = place(point.y, image.ValidY(), image.ValidHeight());
  if (x >= image.width || y >= image.height) throw CZelException(kZelError_NotSupported);
  return {x, y};
}

// The mean of 10 x 10 cells of the colour filter around the point, in a photo of `size`. A cell where the sensor was
// `full` has lost its colour and does not count.
ZelClickSample SampleMosaic(const CZelImage& image, tagZelPoint point, const tagZelSize& size, const CellValues& black,
                            int32_t full) {
  constexpr int32_t kSide = 20;
  const auto plane = image.Samples<const uint16_t>(0);
  if (image.bitsPerSample != 16 || plane.width() < kSide || plane.height() < kSide)
    throw CZelException(kZelError_NotSupported);
  // Where the cells begin on one axis: around the point, but inside the photo, which begins behind `margin` in the
  // plane. Cells lie at even places.
  const auto start = [](int32_t at, uint32_t photoLength, uint32_t margin, int32_t planeLength) {
    const int64_t first = std::min(std::max<int64_t>(int64_t{at} - kSide / 2, 0), int64_t{photoLength} - kSide);
    const int64_t place = 2 * (int64_t{margin} / 2 + first / 2);
    return static_cast<int32_t>(std::clamp<int64_t>(place, 0, (planeLength - kSide) & ~1));
  };
  const int32_t x0 = start(point.x, size.width, image.ValidX(), plane.width());
  const int32_t y0 = start(point.y, size.height, image.ValidY(), plane.height());
  int32_t red = 0, green1 = 0, green2 = 0, blue = 0, cells = 0;
  for (int32_t y = y0; y < y0 + kSide; y += 2)
    for (int32_t x = x0; x < x0 + kSide; x += 2) {
      const uint16_t *upper = plane[y] + x, *lower = plane[y + 1] + x;
      if (std::max({upper[0], upper[1], lower[0], lower[1]}) >= full) continue;
      ++cells;
      green1 += upper[0], red += upper[1];
      blue += lower[0], green2 += lower[1];
    }
  if (cells == 0) return kAutomatic;
  const auto light = [](int64_t value) { return static_cast<uint32_t>(std::clamp<int64_t>(value, 0, 65535)); };
  const uint32_t green = light((int64_t{green1 / cells} + green2 / cells - black.green1 - black.green2) / 2);
  return {kSampleDepth,
          {light(int64_t{red / cells} - black.red), green, green, light(int64_t{blue / cells} - black.blue)}};
}

ZelClickSample SampleSensor(PhotoState& photo, const CZelImage& image, tagZelPoint point) {
  CellValues black{};
  IfPossible(ReadValue(photo, prop::RawBlackLevels, &black));
  tagZelSize size{};
  Check(ReadValue(photo, prop::TrimmedSize, &size, kZelSizeIndex_Stored));
  // At a reduced RAW size the photo has fewer pixels than the mosaic, in whose pixels point and size count below.
  const double scale = ZelGetRawSizeScale(photo.facts.rawSizeCode);
  point = {ToInt(point.x / scale), ToInt(point.y / scale)};
  size = {ToInt<uint32_t>(size.width / scale), ToInt<uint32_t>(size.height / scale)};
  return SampleMosaic(image, point, size, black, ZelGetFullRawLevel(*photo.parse, black.green1));
}

// Small RAW holds luminance and colour differences, which the conversion of a develop turns into colours.
ZelClickSample SampleSmallRaw(PhotoState& photo, const CZelImage& image, tagZelPoint point) {
  if (image.bitsPerSample != 16 || !image.IsPlanar()) throw CZelException(kZelError_NotSupported);
  const auto [x, y] = PixelAt(image, point);
  const auto pixel = CZelImage::Create({1, 1}, image.colorModel, kZelPixelOrder_Planar, true, 16);
  for (uint32_t c = 0; c < 3; ++c)
    pixel->Samples<uint16_t>(c)[0][0] = image.Samples<const uint16_t>(c)[static_cast<int32_t>(y)][x];
  StepChain chain(BuildDevelopParameters(photo));
  chain.Add<CZelSRAW2RGBYProc>(CZelSRAW2RGBYProc::Output::CameraGains);
  const auto colours = chain.Run(*pixel);
  const auto sample = [&](uint32_t channel) -> uint32_t { return colours->Samples<const uint16_t>(channel)[0][0]; };
  return {kSampleDepth, {sample(0), sample(1), sample(1), sample(2)}};
}

// ---- the place of a click ----

// The captured pixel behind a point of the developed photo, or of one of its smaller pictures.
tagZelPoint CapturedPoint(PhotoState& photo, ICZelPropertyContainer& view, tagZelPoint point, uint32_t shownPicture) {
  if (IsNoPlace(point)) return point;
  tagZelFRect place{static_cast<double>(point.x), static_cast<double>(point.y), 1.0, 1.0};
  tagZelSize full{}, shown{};
  const auto shownSize = ZelSizePropertyOfSource(static_cast<int32_t>(shownPicture));
  if (shownPicture != kZelImageSrc_FullView && shownSize.id != 0) {  // other numbers count as the full view
    Check(ReadValue(photo, prop::TrimmedSize, &full));
    Check(ReadValue(photo, shownSize, &shown));
    if (shown.width == 0 || shown.height == 0) throw CZelException(kZelError_DataMissing);
    // The middle of the pixel, which covers several of the full view.
    place.x = (place.x + 0.5) * full.width / shown.width;
    place.y = (place.y + 0.5) * full.height / shown.height;
  }
  Check(ZelTransformRectToSource(&view, photo.process.get(), place, &place));
  return {ToInt(place.x), ToInt(place.y)};
}

// ---- tone curves whose middle is moved; its height is in 1/1024 ----

constexpr uint32_t kUnmoved = 512;

ZelToneCurve CurveThrough(uint32_t middle) {
  ZelToneCurve curve;
  InitToneCurve(&curve);
  curve.pointCount = 3;
  curve.points[1] = {127, middle * 255 / 1024};
  curve.points[2] = {255, 255};
  return curve;
}

uint32_t MiddleTowardsGreen(uint32_t green, uint32_t value) {
  constexpr uint64_t kLeast = 205, kMost = 819;
  return static_cast<uint32_t>(value == 0 ? kMost : std::clamp(uint64_t{green} * kUnmoved / value, kLeast, kMost));
}

}  // namespace

ZelError zel::CanClickWhiteBalance(PhotoState& photo, uint32_t* flag) {
  const ReadyScope scope(photo);
  *flag = photo.facts.isRaw() && photo.status.developable && !photo.facts.neutralColor && !IsInfraredShot(*photo.parse);
  return kZelError_None;
}

ZelError zel::CanClickRGBGamma(PhotoState& photo, uint32_t* flag) {
  const ReadyScope scope(photo);
  *flag = photo.facts.fileKind != kZelFileKind_Unknown && photo.status.developable;
  return kZelError_None;
}

// There is nothing to work out ahead of a click.
ZelError zel::CalculateClickWhiteBalance(PhotoState& photo) { return Refresh(photo); }

ZelError zel::GetClickWhiteBalanceRecipe(PhotoState& photo, tagZelPoint point, uint32_t shownPicture,
                                         CZelImage* displayed, CZelRecipe& recipe) {
  // Hosts have to pass the picture that they show, though nothing reads it: the light is that of the RAW data.
  if (!displayed) return kZelError_DataMissing;
  PhotoMoment moment(photo);
  uint32_t possible = 0;
  Check(CanClickWhiteBalance(moment, &possible));
  if (!possible) return kZelError_NotSupported;
  const Source source = DecodeSource(moment, {}, {});
  CZelCombinedRecipe view(moment.layersWithoutProcess());
  const tagZelPoint captured = CapturedPoint(moment, view, point, shownPicture);
  const ZelClickSample sample = IsNoPlace(point)        ? kAutomatic
                                : moment.facts.smallRaw ? SampleSmallRaw(moment, *source.picture, captured)
                                                        : SampleSensor(moment, *source.picture, captured);

  recipe.SetFileKind(moment.facts.fileKind);
  recipe.SetIfHeld(prop::WhiteBalanceMode, kZelWhiteBalance_Clicked);
  recipe.SetIfHeld(kZelPropertyClickWhiteBalanceSample, sample);
  // What is grey now would not stay so with a shift that was made for another light, by the user or in the camera.
  recipe.SetIfHeld(prop::TintShift, 0);
  recipe.SetIfHeld(prop::TemperatureShift, 0);
  // For other photos that get this recipe: their cameras may see the same light differently.
  const std::vector<uint8_t> bytes = ReadBytes(view, kZelPropertyWhiteBalanceRecord);
  if (bytes.empty()) return kZelError_None;  // a photo without the record still has its click
  IfHeld(recipe.SetPropertyData(kZelPropertyClickWhiteBalanceRecord, 0, static_cast<uint32_t>(bytes.size()),
                                bytes.data()));

  // Files hold these levels with each click, though nothing here reads them.
  ZelWbRecord record{};
  std::memcpy(&record, bytes.data(), std::min(bytes.size(), sizeof record));
  std::array<int32_t, 4> levels{1024, 1024, 1024, 1024};
  if (ZelResolveWhiteBalanceValues(levels.data(), record, sample, kLooksetStandard, moment.facts.modelID) ==
      kZelError_None)
    recipe.SetIfHeld(kZelPropertyClickWhiteBalanceLevels, levels);
  return kZelError_None;
}

ZelError zel::GetClickRGBGammaRecipe(PhotoState& photo, const ZelClickedColor& color, CZelRecipe& recipe) {
  const ReadyScope scope(photo);
  const double light = Luminance(color.red, color.green, color.blue);
  const bool dark = light <= (color.bitsPerSample == 8 ? 10 : 2550);  // of 255 or 65535: too dark to have a colour
  const std::array curves{CurveThrough(dark ? kUnmoved : MiddleTowardsGreen(color.green, color.red)),
                          CurveThrough(kUnmoved),
                          CurveThrough(dark ? kUnmoved : MiddleTowardsGreen(color.green, color.blue))};
  return recipe.SetPropertyData(kZelPropertyChannelToneCurves, 0, sizeof curves, curves.data());
}

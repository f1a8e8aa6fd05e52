// RAW files of a scene that a test describes by its light, taken with any camera, and what a develop shows of them.
#pragma once

#include <array>
#include <functional>

#include "camera/model_table.h"
#include "tests/api/opened_photo.h"
#include "tests/support/raw_photo.h"

namespace zel::test {

// Model indices: one camera of each way through the graphs.
inline constexpr uint32_t kOlderCamera = 43, kToningCamera = 94, kNewestCamera = 102;

using SceneLight = std::array<double, 3>;  // 1 is white
using Scene = std::function<SceneLight(double x, double y)>;
inline SceneLight Grey(double light) { return {light, light, light}; }

// Index 0 is the sample camera, which has colour data and a black level; the others have neither.
inline std::string RawFileOf(const Scene& scene, uint32_t width, uint32_t height, uint32_t camera) {
  const Sensor sensor = camera == 0 ? Sensor{} : Sensor{.black = 0};
  std::vector<uint16_t> light;
  for (uint32_t y = 0; y < height; ++y)
    for (uint32_t x = 0; x < width; ++x)
      for (const double channel : scene(x, y)) light.push_back(RoundToInt<uint16_t>(channel * 65535));
  ShotOptions shot = ShotOf(width, height, sensor);
  if (camera != 0) {
    shot.moreMakerNote = {};
    shot.modelID = GetModelIdFromIndex(camera);
  }
  const auto file =
      Or2Photo(shot, MosaicOfLight(light, width, height, sensor), ThumbnailOfLight(light, width, height, sensor)).bytes;
  return {file.begin(), file.end()};
}

// A sample of the valid part, on 0 to 255.
inline double CodeAt(const CZelImage& image, uint32_t x, uint32_t y, uint32_t channel = 1) {
  return image.Samples<uint16_t>(channel)[static_cast<int32_t>(image.ValidY() + y)][image.ValidX() + x] / 257.0;
}
inline double LightAt(const CZelImage& image, uint32_t x, uint32_t y, uint32_t channel = 1) {
  return LightOfCode(CodeAt(image, x, y, channel) / 255);
}

// How far a part of the photo, developed alone, is from the whole there, in codes of 255. At half size the outermost
// pixels do not count: the sharpening of the finished picture does not look beyond them.
inline double PartAgainstWhole(const OpenedPhoto& photo, const tagZelRect& rect, uint32_t divisor) {
  const tagZelSize all = photo.Size();
  const tagZelSize size{static_cast<uint32_t>(rect.width) / divisor, static_cast<uint32_t>(rect.height) / divisor};
  Handle handle;
  EXPECT_EQ(ZelProcessImage(photo.server, kZelImageSrc_FullView, kZelProcessLV_All, rect, size, &handle),
            kZelError_None);
  const auto whole = photo.Develop({all.width / divisor, all.height / divisor});
  if (!handle || !whole) return 255;
  const CZelImage& part = *As<CZelImage>(ObjectOf(handle));
  const uint32_t left = static_cast<uint32_t>(rect.x) / divisor, top = static_cast<uint32_t>(rect.y) / divisor;
  const uint32_t rim = divisor - 1;
  double largest = 0;
  for (uint32_t c = 0; c < 3; ++c)
    for (uint32_t y = rim; y < size.height - rim; ++y)
      for (uint32_t x = rim; x < size.width - rim; ++x)
        largest = std::max(largest, std::abs(CodeAt(part, x, y, c) - CodeAt(*whole, left + x, top + y, c)));
  return largest;
}

}  // namespace zel::test

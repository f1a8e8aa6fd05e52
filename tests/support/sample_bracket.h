// Brackets of a dark room with a bright window, which no single shot can hold, taken from a tripod or by hand.
#pragma once

#include "tests/support/raw_photo.h"

namespace zel::test {

struct BracketShot {
  int stops = 0;                            // against the middle shot; -8 to 8
  double right = 0, down = 0, degrees = 0;  // where the camera looked: in pixels, and turned about the centre
};
inline constexpr BracketShot kTripodBracket[] = {{-2}, {0}, {2}};
inline constexpr BracketShot kHandHeldBracket[] = {{-2}, {0, 12.3, -7.6, 0.2}, {2, -9.4, 5.2, -0.15}};

// The light that reaches the sensor, as MosaicOfLight takes it, cut where the sensor is full. The view is made for
// 3 : 2. `grain` is the spread of the noise at middle grey, in 255ths.
std::vector<uint16_t> RoomLight(uint32_t width, uint32_t height, const BracketShot& shot, double grain = 0);
// The inverse of LightOf: what a camera makes of that light for its JPEG files.
std::vector<uint16_t> CodesOf(std::span<const uint16_t> light);

// Files whose exposure time tells the stops. `picture` is a JPEG stream.
PhotoFile BracketJpeg(std::vector<uint8_t> picture, uint32_t width, uint32_t height, int stops);
PhotoFile BracketOr2(std::span<const uint16_t> light, uint32_t width, uint32_t height, int stops);

}  // namespace zel::test

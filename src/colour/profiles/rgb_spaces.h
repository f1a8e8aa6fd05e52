// Converts toolkit pictures between five RGB working spaces without any profile: a matrix between two tone curves.
// Adobe RGB counts as coded like sRGB here.
#pragma once

#include <cstdint>
#include <vector>

#include "image/toolkit/toolkit_image.h"

// From a space to another one. The numbers between them are not used.
enum ZelRgbConversion : uint16_t {
  kZelRgbConversion_SrgbToAdobe = 0,
  kZelRgbConversion_SrgbToWideGamut = 1,
  kZelRgbConversion_AdobeToSrgb = 2,
  kZelRgbConversion_AdobeToWideGamut = 3,
  kZelRgbConversion_WideGamutToSrgb = 4,
  kZelRgbConversion_WideGamutToAdobe = 5,
  kZelRgbConversion_SrgbToApple = 6,
  kZelRgbConversion_SrgbToColorMatch = 7,
  kZelRgbConversion_AdobeToApple = 10,
  kZelRgbConversion_AdobeToColorMatch = 11,
  kZelRgbConversion_AppleToSrgb = 12,
  kZelRgbConversion_ColorMatchToSrgb = 13
};

// Four tone curves with 65536 entries: to light and back, for sRGB and for gamma 1.8.
struct ZelRgbToneTables {
  std::vector<uint16_t> srgbToLight, lightToSrgb, gammaToLight, lightToGamma;
};
const ZelRgbToneTables& ZelGetRgbToneTables();

struct ZelRgbArea {
  int32_t x, y, width, height;
};

namespace zel {

// The rectangle in place; `fast` takes shorter tables, as pictures with 8 bits always do. False, with nothing changed,
// for other formats than BGR and RGB, a rectangle that is not inside the picture, or an unknown conversion.
bool ConvertColorSpaceRgb(ToolkitImage& image, uint16_t conversion, bool fast, ZelRgbArea area);
// From one picture into the same rectangle of another one with the same format and size. Without tables as if `fast`.
bool ConvertColorSpaceRgbTo(ToolkitImage& destination, const ToolkitImage& source, uint16_t conversion, bool fast,
                            ZelRgbArea area, const ZelRgbToneTables* tables);

// The conversion between two spaces: 0 or 0x8001 sRGB, 1 Adobe RGB, 2 Wide Gamut RGB, 3 Apple RGB, 4 ColorMatch RGB.
// 0xFFFF, which nothing converts, for pairs without one.
uint16_t ZelFindRgbConversion(uint32_t sourceCode, uint32_t destinationCode);

}  // namespace zel

#include "lens/extenders.h"

#include <algorithm>
#include <cstdlib>

#include "platform/lensresources/lens_resources.h"

namespace zel {
namespace {

// Lenses that have an id of their own on a converter.
constexpr uint16_t kAlways14[] = {166, 181, 187, 225, 243, 252, 497, 500, 748, 755};
constexpr uint16_t kAlways20[] = {167, 182, 188, 226, 244, 253, 498, 501, 749, 756};

// Lenses of one focal length, which report a longer one on a converter.
constexpr struct {
  uint16_t lensId, focalLength;
} kBases[] = {{174, 135}, {173, 180}, {151, 200}, {162, 200}, {170, 200}, {248, 200}, {142, 300}, {177, 300},
              {491, 300}, {164, 400}, {172, 400}, {184, 400}, {191, 400}, {492, 400}, {506, 400}, {757, 400},
              {143, 500}, {493, 500}, {185, 600}, {494, 600}, {758, 600}, {249, 800}};

// In whole numbers: 180 x 1.4 is less than 252 in doubles.
uint32_t DetectExtenderFactor(int64_t base, int64_t reported) {
  return std::abs(10 * reported - 14 * base) <= 10 ? 14 : reported == 2 * base ? 20 : 0;
}

}  // namespace

uint32_t DetectExtenderFromLensTable(uint32_t lensId, uint32_t focalLength) {
  if (std::ranges::count(kAlways14, lensId) != 0) return 14;
  if (std::ranges::count(kAlways20, lensId) != 0) return 20;
  for (const auto& base : kBases)
    if (base.lensId == lensId) return DetectExtenderFactor(base.focalLength, focalLength);
  return 0;
}

uint32_t DetectExtender(uint32_t lensId, uint32_t focalLength, uint32_t shortest, uint32_t longest) {
  if (shortest == longest) shortest = longest = focalLength;
  uint32_t factor = 0;
  if (ZelLensResourceGetExtenderFactor(lensId, shortest, longest, &factor) == kZelError_None && factor != 0)
    return factor;
  return DetectExtenderFromLensTable(lensId, focalLength);
}

}  // namespace zel

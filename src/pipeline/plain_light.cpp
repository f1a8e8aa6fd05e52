/*
 * Lets a change that is made for sRGB codes act on linear light. A coded copy is made from the
 * samples times 4 and given to the change; afterwards the difference in light between the new and
 * the old code, divided by 4, is added to the sample.
 */
#include "pipeline/plain_light.h"

#include "base/parallel.h"
#include "colour/profiles/rgb_spaces.h"

namespace zel {

void ChangeAsCoded(CZelImage& light, const std::function<void(CZelImage& coded)>& change) {
  constexpr int32_t kToFullScale = 4;
  const ZelRgbToneTables& srgb = ZelGetRgbToneTables();
  const auto codeOf = [&](uint16_t sample) { return srgb.lightToSrgb[Clamp16(sample * kToFullScale)]; };
  const auto coded = CZelImage::CreateLike(light, light.colorModel, kZelPixelOrder_Planar, true, 16);
  const auto forEachSample = [&](auto&& visit) {
    Check(ParallelRows(static_cast<int32_t>(light.height), [&](int32_t begin, int32_t end) {
      for (uint32_t c = 0; c < light.channels; ++c) {
        const Plane<uint16_t> samples = light.Samples<uint16_t>(c), codes = coded->Samples<uint16_t>(c);
        for (int32_t y = begin; y < end; ++y)
          for (int32_t x = 0; x < samples.width(); ++x) visit(samples[y][x], codes[y][x]);
      }
    }));
  };

  forEachSample([&](uint16_t sample, uint16_t& code) { code = codeOf(sample); });
  change(*coded);
  forEachSample([&](uint16_t& sample, uint16_t code) {
    // The old code is derived again from the sample, so an unchanged code gives a difference of
    // exactly 0 and the rounding of the tables does not show. If the light of the code rises from
    // 8000 to 8400, the sample gains 100.
    sample = Clamp16(sample + (srgb.srgbToLight[code] - srgb.srgbToLight[codeOf(sample)]) / kToFullScale);
  });
}

}  // namespace zel

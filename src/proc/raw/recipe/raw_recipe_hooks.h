// The two places at which a special plug-in is offered each pixel of the RAW stage. What it answers takes the place of
// the tone curve; a pixel that it refuses goes the usual way. Kernels use these only in their forms with a plug-in.
#pragma once

#include "plugin_api/special_plugin.h"
#include "proc/raw/recipe/raw_recipe_stages.h"

namespace zel::recipe {

// What the plug-in made of the channels of a block, on 16 bits.
struct Answers {
  bool given[kBlock];
  Block::Values c[3];

  Answers(const ZelRawRecipeKernelParams& p, uint32_t stage, const Block& b, const Place& at) {
    for (int32_t i = 0; i < at.count; ++i) {
      std::array<uint32_t, 3> rgb;
      for (size_t k = 0; k < 3; ++k) rgb[k] = static_cast<uint32_t>(b.c[k][i]);
      uint32_t bits = 15;
      given[i] = p.pixelHook(stage, static_cast<uint32_t>(at.x + i), static_cast<uint32_t>(at.y), &bits, rgb);
      for (size_t k = 0; k < 3; ++k)
        c[k][i] = std::min(Limit(static_cast<int32_t>(rgb[k]), 0, 65535) * (bits == 15 ? 2 : 1), 65535);
    }
  }

  void ReplaceChannels(Block& b, const Place& at) const {
    for (size_t k = 0; k < 3; ++k)
      for (int32_t i = 0; i < at.count; ++i)
        if (given[i]) b.c[k][i] = c[k][i];
  }
};

// In the place of SubtractOffsets and DevelopLuminance.
inline void DevelopLuminanceWithHook(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  const Answers answers(p, kZelSPStage_Luminance, b, at);
  SubtractOffsets(b, at);
  DevelopLuminance(p, b, at);
  for (int32_t i = 0; i < at.count; ++i) {
    if (!answers.given[i]) continue;
    int32_t sum = 2048;
    for (size_t k = 0; k < 3; ++k) sum += p.luminance[k] * (answers.c[k][i] - (at.offset[k] ? at.offset[k][i] : 0));
    b.luminance[i] = Limit(std::min(sum >> 12, 65535) + (at.detail ? 4 * at.detail[i] : 0), 0, 65535);
  }
}

// In the place of ApplySecondTone.
inline void ApplySecondToneWithHook(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  const Answers answers(p, kZelSPStage_Colour, b, at);
  ApplySecondTone(p, b, at);
  answers.ReplaceChannels(b, at);
}

}  // namespace zel::recipe

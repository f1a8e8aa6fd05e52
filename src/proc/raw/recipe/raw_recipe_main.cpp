/*
 * Develops an area of RAW planes block by block. Each block finds how much colour may stay,
 * develops luminance from channels joined with the luminance plane, then builds the channels again
 * from the balanced ones for the colour differences, and joins both results. One template,
 * Develop, serves both kernels: the first takes groups of eight columns with divisions that round
 * down and the leftover columns with divisions towards zero, the second takes each column alone
 * and can call a pixel hook.
 */
#include "base/vectorised_widest.h"
#include "proc/raw/recipe/raw_recipe_hooks.h"

using namespace zel;
using namespace zel::recipe;

namespace {

constexpr int32_t kGroup = 8;

template <bool kDown, bool kHooked = false>
inline void Develop(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  if (p.whiteBalanceOnly) return WriteBalanced(p, b, at);
  Balance(p, b, at);
  FindFade<kDown>(p, b, at);

  JoinLuminance<kDown>(b, at);
  BalanceJoined(p, b, at);
  ApplyGainPlane<kDown>(b, at);
  LimitRebuilt(b, at);
  if constexpr (kHooked) {
    DevelopLuminanceWithHook(p, b, at);
  } else {
    SubtractOffsets(b, at);
    DevelopLuminance(p, b, at);
  }

  // This overwrites the working channels from the balanced ones, so the luminance has to be
  // finished before; offsets and the gain plane must then be applied again.
  FadeColours<kDown>(p, b, at);
  SubtractOffsets(b, at);
  ApplyGainPlane<kDown>(b, at);
  LimitFaded(b, at);
  kHooked ? ApplySecondToneWithHook(p, b, at) : ApplySecondTone(p, b, at);

  TakeDifferences<kDown>(p, b, at);
  if (!p.chromaByMagnitude)
    CurveEachChroma(p, b, at);
  else if (p.chromaTableIsGain)
    GainChroma<kDown, 6>(p, b, at);
  else
    CurveLargerChroma<kDown>(p, b, at);
  CrossChroma<kDown>(p, b, at, 11);
  SuppressHighlights(p, b, at);
  WriteColours(b, at);
}

ZEL_VECTORISED_WIDEST void DevelopGroups(const ZelRawRecipeKernelParams& p, const ZelRawRecipePlanes& planes,
                                         Rect area) {
  // A width of 21 gives 16 columns here and leaves 5 to the caller.
  const auto left = static_cast<int32_t>(area.x), whole = static_cast<int32_t>(area.width) / kGroup * kGroup;
  ForBlocks(p, planes, area, left, left + whole, kGroup, [&](Block& b, const Place& at) { Develop<true>(p, b, at); });
}

}  // namespace

ZelRawRecipeKernelParams::LevelLimits ZelFindLevelLimits(const ZelRawRecipeKernelParams& params) {
  const auto level = [](const uint16_t* first, int32_t step) {
    int32_t count = 1;
    while (count < 1024 && first[count * step] == *first) ++count;
    return count;
  };
  const uint16_t* middle = params.greenRedLimit + 1023;
  // If the middle entry and the 99 to its left are equal, the count is 100 and the level stretch
  // begins at 1024 - 100 = 924.
  return {level(params.luminanceLimit, 1), 1024 - level(middle, -1), 1023 + level(middle, 1),
          level(params.greenBlueLimit, 1)};
}

void ZelRawRecipeMainKernel(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                            const Rect& area) {
  DevelopGroups(params, planes, area);
  // The last columns have the limits of their group's first one, too.
  const auto right = static_cast<int32_t>(area.right()), rest = static_cast<int32_t>(area.width) % kGroup;
  ForBlocks(params, planes, area, right - rest, right, kGroup,
            [&](Block& b, const Place& at) { Develop<false>(params, b, at); });
}

void ZelRawRecipeMainKernelScalar(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                                  const Rect& area) {
  const auto develop = params.pixelHook ? Develop<false, true> : Develop<false>;
  ForBlocks(params, planes, area, static_cast<int32_t>(area.x), static_cast<int32_t>(area.right()), 1,
            [&](Block& b, const Place& at) { develop(params, b, at); });
}

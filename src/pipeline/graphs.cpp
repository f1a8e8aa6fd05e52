#include "pipeline/graphs.h"

#include <array>

namespace zel {
namespace {

using enum GraphStep;
using enum Trait;

template <size_t... kCounts>
constexpr auto Join(const std::array<Link, kCounts>&... parts) {
  std::array<Link, (kCounts + ...)> all{};
  size_t next = 0;
  const auto add = [&](const auto& part) {
    for (const Link& link : part) all[next++] = link;
  };
  (add(parts), ...);
  return all;
}
template <size_t kCount>
constexpr std::array<Link, kCount> Links(const Link (&links)[kCount]) {
  return std::to_array(links);
}
constexpr Condition kNever = ImageLog && !ImageLog;

// ---- pieces that several graphs share ----

// From the colours that the camera means to those of the output.
constexpr std::array<Link, 6> ColoursFrom(GraphStep last, Condition sharpness = {}) {
  return {{{last, Profile},
           {Profile, RGBRecipe},
           {RGBRecipe, EightAxisProfile},
           {EightAxisProfile, ActualColorSpaceProfile},
           {ActualColorSpaceProfile, Sharpness, sharpness},
           {Sharpness, ColorMoireReduction}}};
}

constexpr auto kFullDemosaic = Links({{Through, Wb}, {Wb, InterpolateFullHQ}});

// Either demosaicing, and behind the fast one what the other does by itself. The Ohyear step looks at the mosaic, or at
// the result where that is smaller.
constexpr std::array<Link, 8> DemosaicFrom(GraphStep mosaic) {
  const Condition converts = FastDemosaic && MultiFrame;
  return {{{mosaic, InterpolateFullHQ, !FastDemosaic},
           {InterpolateFullHQ, InterpolateFullLowQuality, FastDemosaic},
           {Wb, Ohyear, FullRawSize},
           {InterpolateFullLowQuality, Ohyear, !FullRawSize},
           {InterpolateFullLowQuality, RGB2YUV, converts},
           {RGB2YUV, Pony, converts},
           {Pony, YUV2RGBY, converts},
           {YUV2RGBY, HighlightRangeCorrection, FastDemosaic}}};
}

// The RAW recipe with its two corrections, up to where the Ohyear step comes in.
constexpr std::array<Link, 7> RecipeFrom(GraphStep source, GraphStep recipe, Condition when = {}) {
  return {{{source, TkrRecipe, when},
           {source, TkrCorrection, when},
           {TkrRecipe, TkrCorrection, when},
           {source, UnSharpMask, when},
           {source, recipe, when},
           {TkrCorrection, UnSharpMask, when},
           {TkrCorrection, recipe, when}}};
}
constexpr auto kOhyearInRecipe = Links({{Ohyear, UnSharpMask}, {UnSharpMask, RawRecipe}, {Ohyear, RawRecipe}});

constexpr auto kMixWithVignetting = Links({{Ohyear, OhyearMix}, {VignettingCorrection, OhyearMix}});
constexpr auto kMixWithLira = Links({{Ohyear, OhyearMix}, {LiraCorrection, OhyearMix}});

// ---- full size ----

constexpr auto kFullStart =
    Join(Links({{Through, Wb}}), DemosaicFrom(Wb), Links({{HighlightRangeCorrection, VignettingCorrection}}));
constexpr auto kFull = Join(kFullStart,
                            Links({{VignettingCorrection, DebugMXRAW, ImageLog},
                                   {DebugMXRAW, UnSharpMask, ImageLog},
                                   {DebugMXRAW, RawRecipe, ImageLog},
                                   {VignettingCorrection, PreGammaSharp, DualPhotodiodes && !ImageLog}}),
                            RecipeFrom(PreGammaSharp, RawRecipe, !ImageLog), kOhyearInRecipe, ColoursFrom(RawRecipe));
constexpr auto kFullComposite1st = Join(kFullStart, kMixWithVignetting);

constexpr auto kFullDvStart =
    Join(Links({{Through, Wb}, {Wb, VignettingCorrection}}), DemosaicFrom(VignettingCorrection),
         Links({{HighlightRangeCorrection, KTO}, {KTO, LiraCorrection}}));
constexpr auto kFullDv = Join(kFullDvStart,
                              Links({{LiraCorrection, DebugMXRAW, ImageLog},
                                     {DebugMXRAW, Lipton, ImageLog},
                                     {DebugMXRAW, RawRecipe, ImageLog},
                                     {LiraCorrection, PreGammaSharp, DualPhotodiodes && !ImageLog},
                                     {PreGammaSharp, Lipton, !ImageLog},
                                     {PreGammaSharp, Median, !ImageLog},
                                     {Median, RawRecipe, !ImageLog},
                                     {Ohyear, Lipton},
                                     {Ohyear, RawRecipe},
                                     {Lipton, PostApc},
                                     {RawRecipe, PostApc}}),
                              ColoursFrom(PostApc));
constexpr auto kFullDvComposite1st = Join(kFullDvStart, kMixWithLira);

constexpr auto kFullIR =
    Join(Links({{Through, InterpolateFullHQ}, {InterpolateFullHQ, Ohyear}, {InterpolateFullHQ, VignettingCorrection}}),
         RecipeFrom(VignettingCorrection, RawRecipe), kOhyearInRecipe,
         Links({{RawRecipe, RecipedYUV2RGB, NewestCamera}}), ColoursFrom(RecipedYUV2RGB));

constexpr auto kFullDvFast1st = Links({{Through, Wb},
                                       {Wb, VignettingCorrection},
                                       {VignettingCorrection, InterpolateFullHQ},
                                       {InterpolateFullHQ, KTO},
                                       {KTO, LiraCorrection}});
constexpr auto kFullFast2nd = Join(Links({{Through, HighlightRangeCorrection, !OldestCamera},
                                          {HighlightRangeCorrection, VignettingCorrection},
                                          {VignettingCorrection, Ohyear},
                                          {VignettingCorrection, PreGammaSharp, DualPhotodiodes}}),
                                   RecipeFrom(PreGammaSharp, RawRecipe), kOhyearInRecipe, ColoursFrom(RawRecipe));
constexpr auto kFullDvFast2nd = Join(Links({{Through, HighlightRangeCorrection},
                                            {HighlightRangeCorrection, Ohyear},
                                            {HighlightRangeCorrection, PreGammaSharp, DualPhotodiodes},
                                            {PreGammaSharp, Lipton},
                                            {PreGammaSharp, Median},
                                            {Median, RawRecipe},
                                            {Ohyear, Lipton},
                                            {Ohyear, RawRecipe},
                                            {RawRecipe, PostApc},
                                            {Lipton, PostApc}}),
                                     ColoursFrom(PostApc));
constexpr auto kFullComposite2nd =
    Join(Links({{Through, PreGammaSharp, DualPhotodiodes}}), RecipeFrom(PreGammaSharp, CompositeRecipe),
         Links({{UnSharpMask, CompositeRecipe}}), ColoursFrom(CompositeRecipe));
constexpr auto kFullDvComposite2nd = Join(Links({{Through, PreGammaSharp, DualPhotodiodes},
                                                 {PreGammaSharp, Lipton},
                                                 {PreGammaSharp, Median},
                                                 {Median, CompositeRecipe},
                                                 {Lipton, PostApc},
                                                 {CompositeRecipe, PostApc}}),
                                          ColoursFrom(PostApc));

// ---- half size and less ----

constexpr auto kHalfDemosaicOnly = Links({{Through, InterpolateHalf}});
constexpr auto kHalfNoise = Links({{InterpolateHalf, Pony, HalfSizeNoise}, {Pony, YUV2RGBY, HalfSizeNoise}});
constexpr auto kHalfFast1st =
    Join(Links({{Through, Wb, NeedsKTO}, {Wb, KTO, NeedsKTO}, {KTO, InterpolateHalf}}), kHalfNoise);
constexpr auto kHalfStart = Join(
    kHalfFast1st,
    Links({{Pony, Ohyear}, {YUV2RGBY, HighlightRangeCorrection}, {HighlightRangeCorrection, VignettingCorrection}}));
constexpr auto kHalfRecipe = Links({{VignettingCorrection, TkrRecipe},
                                    {VignettingCorrection, TkrCorrection},
                                    {TkrRecipe, TkrCorrection},
                                    {VignettingCorrection, RawRecipe},
                                    {TkrCorrection, RawRecipe},
                                    {Ohyear, RawRecipe}});
constexpr auto kHalf = Join(kHalfStart, kHalfRecipe, Links({{RawRecipe, AfterGammaPony}}), ColoursFrom(AfterGammaPony));
constexpr auto kHalfComposite1st = Join(kHalfStart, kMixWithVignetting);

constexpr auto kHalfDvDemosaic =
    Join(Links({{Through, Wb}, {Wb, VignettingCorrection}, {VignettingCorrection, InterpolateHalf}}), kHalfNoise);
constexpr auto kHalfDvStart = Join(kHalfDvDemosaic, Links({{Pony, Ohyear},
                                                           {YUV2RGBY, HighlightRangeCorrection},
                                                           {HighlightRangeCorrection, KTO},
                                                           {KTO, LiraCorrection}}));
constexpr auto kHalfDv = Join(kHalfDvStart,
                              Links({{LiraCorrection, RawRecipe},
                                     {Ohyear, RawRecipe},
                                     {RawRecipe, RecipedYUV2RGB},
                                     {RecipedYUV2RGB, AfterGammaPony}}),
                              ColoursFrom(AfterGammaPony));
constexpr auto kHalfDvComposite1st = Join(kHalfDvStart, kMixWithLira);
constexpr auto kHalfDvFast1st = Join(kHalfDvDemosaic, Links({{YUV2RGBY, KTO}, {KTO, LiraCorrection}}));

constexpr auto kHalfFast2nd = Join(Links({{Through, HighlightRangeCorrection},
                                          {HighlightRangeCorrection, VignettingCorrection},
                                          {VignettingCorrection, Ohyear}}),
                                   kHalfRecipe, ColoursFrom(RawRecipe));
constexpr auto kHalfDvFast2nd = Join(Links({{Through, HighlightRangeCorrection},
                                            {HighlightRangeCorrection, Ohyear},
                                            {HighlightRangeCorrection, RawRecipe},
                                            {Ohyear, RawRecipe},
                                            {RawRecipe, RecipedYUV2RGB}}),
                                     ColoursFrom(RecipedYUV2RGB));
constexpr auto kHalfComposite2nd =
    Join(Links({{Through, CompositeRecipe}, {CompositeRecipe, AfterGammaPony}}), ColoursFrom(AfterGammaPony));
constexpr auto kHalfDvComposite2nd =
    Join(Links({{Through, CompositeRecipe}, {CompositeRecipe, RecipedYUV2RGB}, {RecipedYUV2RGB, AfterGammaPony}}),
         ColoursFrom(AfterGammaPony));

// ---- thumbnails, which are in colour already ----

constexpr auto kThumbnailBalance = Links({{Through, RGBWb}, {RGBWb, Pony, ExtendedISO}, {Pony, YUV2RGBY, ExtendedISO}});
constexpr auto kThumbnailFast1st =
    Join(kThumbnailBalance, Links({{YUV2RGBY, HighlightRangeCorrection, WhiteLevelMoved}}));
constexpr auto kThumbnailRecipe = Join(
    kThumbnailFast1st, Links({{HighlightRangeCorrection, VignettingCorrection}, {VignettingCorrection, RawRecipe}}));
constexpr auto kThumbnail = Join(kThumbnailRecipe, ColoursFrom(RawRecipe, ExtendedISO));
constexpr auto kThumbnailHistogram = Join(kThumbnailRecipe, Links({{RawRecipe, Profile}}));
constexpr auto kRecipeToRGB = Links({{RawRecipe, RecipedYUV2RGB}});
constexpr auto kDvThumbnail = Join(kThumbnailRecipe, kRecipeToRGB, ColoursFrom(RecipedYUV2RGB, ExtendedISO));
constexpr auto kDvThumbnailHistogram = Join(kThumbnailRecipe, kRecipeToRGB, Links({{RecipedYUV2RGB, Profile}}));
constexpr auto kThumbnailComposite1st =
    Join(kThumbnailBalance, Links({{YUV2RGBY, HighlightRangeCorrection, WhiteLevelKnown},
                                   {HighlightRangeCorrection, VignettingCorrection},
                                   {VignettingCorrection, OhyearMix}}));
constexpr auto kThumbnailFast2nd = Join(Links({{Through, VignettingCorrection}, {VignettingCorrection, RawRecipe}}),
                                        ColoursFrom(RawRecipe, ExtendedISO));
constexpr auto kDvThumbnailFast2nd = Join(Links({{Through, VignettingCorrection}, {VignettingCorrection, RawRecipe}}),
                                          kRecipeToRGB, ColoursFrom(RecipedYUV2RGB, ExtendedISO));
constexpr auto kThumbnailComposite2nd = Join(Links({{Through, CompositeRecipe}}), ColoursFrom(CompositeRecipe, kNever));
constexpr auto kDvThumbnailComposite2nd =
    Join(Links({{Through, CompositeRecipe}, {CompositeRecipe, RecipedYUV2RGB}}), ColoursFrom(RecipedYUV2RGB, kNever));

// ---- RAW data that cameras stored at a reduced size ----

constexpr auto kSmallFast1st =
    Links({{Through, SRAW2RGBY}, {SRAW2RGBY, SRAWColorAberration}, {SRAWColorAberration, SRAWNoiseReduction}});
constexpr auto kSmallStart =
    Join(kSmallFast1st, Links({{SRAWNoiseReduction, Ohyear}, {SRAWNoiseReduction, VignettingCorrection}}));
constexpr auto kSmallEnd = Join(Links({{RawRecipe, RecipedYUV2RGB, NewestCamera}}), ColoursFrom(RecipedYUV2RGB));
constexpr auto kSmallRecipe =
    Join(Links({{VignettingCorrection, UnSharpMask}, {VignettingCorrection, RawRecipe}}), kOhyearInRecipe, kSmallEnd);
constexpr auto kSmall = Join(kSmallStart, kSmallRecipe);
constexpr auto kSmallComposite1st = Join(kSmallStart, kMixWithVignetting);
constexpr auto kSmallFast2nd =
    Join(Links({{Through, VignettingCorrection}, {VignettingCorrection, Ohyear}}), kSmallRecipe);
constexpr auto kSmallComposite2nd =
    Join(Links({{Through, UnSharpMask}, {Through, RawRecipe}, {UnSharpMask, RawRecipe}}), kSmallEnd);

}  // namespace

constexpr Graph kRAWFullHQ{"RAWFullHQ", kFull, kFullDemosaic, 0};
constexpr Graph kRAWFullDvHQ{"RAWFullDvHQ", kFullDv, kFullDemosaic, 4, true};
constexpr Graph kRAWFullIR{"RAWFullIR", kFullIR};
constexpr Graph kRAWFullExpComposite1st{"RAWFullExpComposite1st", kFullComposite1st, kFullDemosaic, 0};
constexpr Graph kRAWFullDvExpComposite1st{"RAWFullDvExpComposite1st", kFullDvComposite1st, kFullDemosaic, 4, true};
constexpr Graph kRAWFullFast1st{"RAWFullFast1st", kFullDemosaic, {}, 0};
constexpr Graph kRAWFullDvFast1st{"RAWFullDvFast1st", kFullDvFast1st, {}, 4};
constexpr Graph kRAWFullFast2nd{"RAWFullFast2nd", kFullFast2nd};
constexpr Graph kRAWFullDvFast2nd{"RAWFullDvFast2nd", kFullDvFast2nd};
constexpr Graph kRAWFullExpComposite2nd{"RAWFullExpComposite2nd", kFullComposite2nd};
constexpr Graph kRAWFullDvExpComposite2nd{"RAWFullDvExpComposite2nd", kFullDvComposite2nd};

constexpr Graph kRAWHalf{"RAWHalf", kHalf, kHalfDemosaicOnly};
constexpr Graph kRAWHalfDv{"RAWHalfDv", kHalfDv, kHalfDemosaicOnly};
constexpr Graph kRAWHalfExpComposite1st{"RAWHalfExpComposite1st", kHalfComposite1st, kHalfDemosaicOnly};
constexpr Graph kRAWHalfDvExpComposite1st{"RAWHalfDvExpComposite1st", kHalfDvComposite1st, kHalfDemosaicOnly};
constexpr Graph kRAWHalfFast1st{"RAWHalfFast1st", kHalfFast1st};
constexpr Graph kRAWHalfDvFast1st{"RAWHalfDvFast1st", kHalfDvFast1st};
constexpr Graph kRAWHalfFast2nd{"RAWHalfFast2nd", kHalfFast2nd};
constexpr Graph kRAWHalfDvFast2nd{"RAWHalfDvFast2nd", kHalfDvFast2nd};
constexpr Graph kRAWHalfExpComposite2nd{"RAWHalfExpComposite2nd", kHalfComposite2nd};
constexpr Graph kRAWHalfDvExpComposite2nd{"RAWHalfDvExpComposite2nd", kHalfDvComposite2nd};

constexpr Graph kRAWThumbnail{"RAWThumbnail", kThumbnail};
constexpr Graph kRAWDvThumbnail{"RAWDvThumbnail", kDvThumbnail};
constexpr Graph kRAWThumbnailHistogram{"RAWThumbnail for histograms", kThumbnailHistogram};
constexpr Graph kRAWDvThumbnailHistogram{"RAWDvThumbnail for histograms", kDvThumbnailHistogram};
constexpr Graph kRAWThumbnailExpComposite1st{"RAWThumbnailExpComposite1st", kThumbnailComposite1st};
constexpr Graph kRAWThumbnailFast1st{"RAWThumbnailFast1st", kThumbnailFast1st};
constexpr Graph kRAWThumbnailFast2nd{"RAWThumbnailFast2nd", kThumbnailFast2nd};
constexpr Graph kRAWDvThumbnailFast2nd{"RAWDvThumbnailFast2nd", kDvThumbnailFast2nd};
constexpr Graph kRAWThumbnailExpComposite2nd{"RAWThumbnailExpComposite2nd", kThumbnailComposite2nd};
constexpr Graph kRAWDvThumbnailExpComposite2nd{"RAWDvThumbnailExpComposite2nd", kDvThumbnailComposite2nd};

constexpr Graph kSmallRAW{"SmallRAW", kSmall, kSmallFast1st};
constexpr Graph kSmallRAWExpComposite1st{"SmallRAWExpComposite1st", kSmallComposite1st, kSmallFast1st};
constexpr Graph kSmallRAWFast1st{"SmallRAWFast1st", kSmallFast1st};
constexpr Graph kSmallRAWFast2nd{"SmallRAWFast2nd", kSmallFast2nd};
constexpr Graph kSmallRAWExpComposite2nd{"SmallRAWExpComposite2nd", kSmallComposite2nd};

}  // namespace zel

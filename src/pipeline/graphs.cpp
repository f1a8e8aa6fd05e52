/*
 * Each graph is a function that adds links to a Wiring in a fixed order, with branches for the
 * traits of the run. Small helpers build the common parts: they take the step that the picture
 * comes from, and many answer the step that it leaves by. Some also link from steps such as Wb or
 * Ohyear that the caller must have reached before, so calls can't be reordered freely. First and
 * second stages divide the corrections between them, with the second starting again at Through.
 * The constants at the end tie these functions to names and to the settings for demosaicing.
 */
#include "pipeline/graphs.h"

namespace zel {
namespace {

using enum GraphStep;
using enum Trait;

// ---- pieces that several graphs share; those that answer a step answer the last one ----

void Colours(Wiring& w, GraphStep last, bool sharpens = true) {
  // The steps hang one behind the other in the order of kColourSteps. When Sharpness is left out,
  // the next step takes the picture from the one before it.
  for (const GraphStep step : kColourSteps)
    if (sharpens || step != Sharpness) last = w.Chain({last, step});
}

// The recipe of the newest cameras leaves luminance and colour differences.
GraphStep RecipeResult(Wiring& w) { return w.Has(NewestCamera) ? w.Chain({RawRecipe, RecipedYUV2RGB}) : RawRecipe; }

// Without second photodiodes no link is made, and the caller goes on from the step that it gave.
GraphStep PhotodiodeSharpening(Wiring& w, GraphStep last) {
  return w.Has(DualPhotodiodes) ? w.Chain({last, PreGammaSharp}) : last;
}

// Full demosaicing, or the fast one with the steps for what the full one does by itself. The Ohyear step looks at the
// mosaic, or at the result where that is smaller.
GraphStep Demosaic(Wiring& w, GraphStep mosaic) {
  GraphStep last = w.Chain({mosaic, w.Has(FastDemosaic) ? InterpolateFullLowQuality : InterpolateFullHQ});
  // At full RAW size Ohyear takes the output of Wb, which the caller must have linked already; in
  // FullDvStart that is the mosaic before VignettingCorrection. At other sizes it takes the
  // demosaiced picture before the corrections below.
  w.Chain({w.Has(FullRawSize) ? Wb : last, Ohyear});
  if (!w.Has(FastDemosaic)) return last;
  if (w.Has(MultiFrame)) last = w.Chain({last, RGB2YUV, Pony, YUV2RGBY});
  last = w.Chain({last, HighlightRangeCorrection});
  // FullDvStart adds KTO for the newest cameras itself. With KTO here as well, its chain would
  // link the step to itself.
  return w.Has(NeedsKTO) && !w.Has(NewestCamera) ? w.Chain({last, KTO}) : last;
}

// TkrCorrection gets the picture as its first input and the result of TkrRecipe as its second.
void Tkr(Wiring& w, GraphStep source) {
  w.Chain({source, TkrRecipe});
  w.Chain({source, TkrCorrection});
  w.Chain({TkrRecipe, TkrCorrection});
}

// The RAW recipe with its two corrections, up to where the Ohyear step comes in.
void Recipe(Wiring& w, GraphStep source, GraphStep recipe = RawRecipe) {
  Tkr(w, source);
  // With OhyearInRecipe called afterwards, the inputs of RawRecipe are source, TkrCorrection,
  // UnSharpMask and Ohyear, in this order, and those of UnSharpMask are source, TkrCorrection and
  // Ohyear. Moving a link changes which input a step finds at which place.
  for (const GraphStep from : {source, TkrCorrection}) {
    w.Chain({from, UnSharpMask});
    w.Chain({from, recipe});
  }
}

void OhyearInRecipe(Wiring& w) {
  w.Chain({Ohyear, UnSharpMask, RawRecipe});
  w.Chain({Ohyear, RawRecipe});
}

// Recipe and OhyearInRecipe for the newest cameras.
void DvRecipe(Wiring& w, GraphStep source, GraphStep recipe = RawRecipe) {
  // Lipton has no successor yet: the callers link it to PostApc, beside the recipe.
  w.Chain({source, Lipton});
  w.Chain({source, Median, recipe});
}

void OhyearInDvRecipe(Wiring& w) {
  w.Chain({Ohyear, Lipton});
  w.Chain({Ohyear, RawRecipe});
}

// Ohyear is the first input of the mix and the picture the second. An earlier link must have led
// to Ohyear.
void Mix(Wiring& w, GraphStep last) {
  w.Chain({Ohyear, OhyearMix});
  w.Chain({last, OhyearMix});
}

// ---- full size ----

void FullDemosaic(Wiring& w) { w.Chain({Through, Wb, InterpolateFullHQ}); }

// The inner calls run first, so the links come in the order of the picture's path: Through to Wb,
// the demosaicing with Ohyear, then VignettingCorrection.
GraphStep FullStart(Wiring& w) { return w.Chain({Demosaic(w, w.Chain({Through, Wb})), VignettingCorrection}); }

// With the image log the recipe takes the exchanged light as it is: without TkrCorrection here, without Median in
// FullDv.
void Full(Wiring& w) {
  const GraphStep start = FullStart(w);
  // PreGammaSharp is left out with the log too, even where DualPhotodiodes holds.
  if (w.Has(ImageLog)) {
    w.Chain({start, DebugMXRAW, UnSharpMask});
    w.Chain({DebugMXRAW, RawRecipe});
  } else {
    Recipe(w, PhotodiodeSharpening(w, start));
  }
  OhyearInRecipe(w);
  Colours(w, RawRecipe);
}

// The maps of the second photodiodes lie as on the sensor, so double exposures are sharpened before they are turned.
void FullComposite1st(Wiring& w) { Mix(w, PhotodiodeSharpening(w, FullStart(w))); }

// VignettingCorrection works on the mosaic here, while FullStart has it after demosaicing. KTO
// runs whatever NeedsKTO says.
GraphStep FullDvStart(Wiring& w) {
  const GraphStep mosaic = w.Chain({Through, Wb, VignettingCorrection});
  return w.Chain({Demosaic(w, mosaic), KTO, LiraCorrection});
}

void FullDv(Wiring& w) {
  const GraphStep start = FullDvStart(w);
  if (w.Has(ImageLog)) {
    w.Chain({start, DebugMXRAW, Lipton});
    w.Chain({DebugMXRAW, RawRecipe});
  } else {
    DvRecipe(w, PhotodiodeSharpening(w, start));
  }
  OhyearInDvRecipe(w);
  w.Chain({Lipton, PostApc});
  w.Chain({RawRecipe, PostApc});
  Colours(w, PostApc);
}

void FullDvComposite1st(Wiring& w) { Mix(w, PhotodiodeSharpening(w, FullDvStart(w))); }

// For infrared shots. Their white balance is neutral and takes only the black level off. The newest cameras need no
// graph of their own for them.
void FullIR(Wiring& w) {
  // FastDemosaic has no effect on this graph. Ohyear branches off before VignettingCorrection.
  w.Chain({Through, Wb, InterpolateFullHQ, Ohyear});
  Recipe(w, w.Chain({InterpolateFullHQ, VignettingCorrection}));
  OhyearInRecipe(w);
  Colours(w, RawRecipe);
}

// VignettingCorrection is done in this stage, so FullDvFast2nd has none. FullDemosaic, the first
// stage for other cameras, stops before it and leaves it to FullFast2nd.
void FullDvFast1st(Wiring& w) { w.Chain({Through, Wb, VignettingCorrection, InterpolateFullHQ, KTO, LiraCorrection}); }

void FullFast2nd(Wiring& w) {
  w.Chain({Through, HighlightRangeCorrection, VignettingCorrection, Ohyear});
  Recipe(w, PhotodiodeSharpening(w, VignettingCorrection));
  OhyearInRecipe(w);
  Colours(w, RawRecipe);
}

void FullDvFast2nd(Wiring& w) {
  w.Chain({Through, HighlightRangeCorrection, Ohyear});
  DvRecipe(w, PhotodiodeSharpening(w, HighlightRangeCorrection));
  OhyearInDvRecipe(w);
  // RawRecipe is the first input of PostApc here and Lipton the second; in FullDv it is the other
  // way round.
  w.Chain({RawRecipe, PostApc});
  w.Chain({Lipton, PostApc});
  Colours(w, PostApc);
}

void FullComposite2nd(Wiring& w) {
  Recipe(w, Through, CompositeRecipe);
  // Ohyear went into the mix of the first stage, so it is not linked again. CompositeRecipe gets
  // the picture, TkrCorrection and UnSharpMask, in this order.
  Colours(w, w.Chain({UnSharpMask, CompositeRecipe}));
}

void FullDvComposite2nd(Wiring& w) {
  DvRecipe(w, Through, CompositeRecipe);
  w.Chain({Lipton, PostApc});
  w.Chain({CompositeRecipe, PostApc});
  Colours(w, PostApc);
}

// ---- half size and less ----

void HalfDemosaicOnly(Wiring& w) { w.Chain({Through, InterpolateHalf}); }

// Unlike in Demosaic, no RGB2YUV stands before Pony. The sequencer tells the steps about the same
// trait through reducesNoise, so both have to agree.
GraphStep HalfDemosaic(Wiring& w, GraphStep mosaic) {
  w.Chain({mosaic, InterpolateHalf});
  return w.Has(HalfSizeNoise) ? w.Chain({InterpolateHalf, Pony, YUV2RGBY}) : InterpolateHalf;
}

// The Ohyear step looks at the picture before its colours are converted back.
GraphStep HalfHighlights(Wiring& w, GraphStep mosaic) {
  const GraphStep colours = HalfDemosaic(w, mosaic);
  w.Chain({w.Has(HalfSizeNoise) ? Pony : InterpolateHalf, Ohyear});
  return w.Chain({colours, HighlightRangeCorrection});
}

// Without KTO there is no Wb step either, and the steps that follow are made with balanced off.
GraphStep HalfMosaic(Wiring& w) { return w.Has(NeedsKTO) ? w.Chain({Through, Wb, KTO}) : Through; }
GraphStep HalfStart(Wiring& w) { return w.Chain({HalfHighlights(w, HalfMosaic(w)), VignettingCorrection}); }

// Ohyear must be linked before this is called. RawRecipe gets the picture, TkrCorrection and
// Ohyear, in this order; half-size graphs have no UnSharpMask.
GraphStep HalfRecipe(Wiring& w, GraphStep source) {
  Tkr(w, source);
  for (const GraphStep from : {source, TkrCorrection, Ohyear}) w.Chain({from, RawRecipe});
  return RawRecipe;
}

void Half(Wiring& w) { Colours(w, w.Chain({HalfRecipe(w, HalfStart(w)), AfterGammaPony})); }
void HalfComposite1st(Wiring& w) { Mix(w, HalfStart(w)); }
void HalfComposite2nd(Wiring& w) { Colours(w, w.Chain({Through, CompositeRecipe, AfterGammaPony})); }
void HalfFast1st(Wiring& w) { HalfDemosaic(w, HalfMosaic(w)); }

// Does what HalfFast1st leaves out: the corrections of highlights and vignetting, and Ohyear.
// AfterGammaPony, which Half has, is not run.
void HalfFast2nd(Wiring& w) {
  w.Chain({Through, HighlightRangeCorrection, VignettingCorrection, Ohyear});
  Colours(w, HalfRecipe(w, VignettingCorrection));
}

GraphStep HalfDvMosaic(Wiring& w) { return w.Chain({Through, Wb, VignettingCorrection}); }
// KTO follows the highlight correction here, while HalfMosaic puts it before demosaicing.
GraphStep HalfDvStart(Wiring& w) { return w.Chain({HalfHighlights(w, HalfDvMosaic(w)), KTO, LiraCorrection}); }

GraphStep HalfDvRecipe(Wiring& w, GraphStep source) {
  w.Chain({source, RawRecipe});
  return w.Chain({Ohyear, RawRecipe, RecipedYUV2RGB});
}

void HalfDv(Wiring& w) { Colours(w, w.Chain({HalfDvRecipe(w, HalfDvStart(w)), AfterGammaPony})); }
void HalfDvComposite1st(Wiring& w) { Mix(w, HalfDvStart(w)); }
void HalfDvComposite2nd(Wiring& w) { Colours(w, w.Chain({Through, CompositeRecipe, RecipedYUV2RGB, AfterGammaPony})); }
void HalfDvFast1st(Wiring& w) { w.Chain({HalfDemosaic(w, HalfDvMosaic(w)), KTO, LiraCorrection}); }

void HalfDvFast2nd(Wiring& w) {
  // VignettingCorrection, KTO and LiraCorrection already ran in HalfDvFast1st.
  w.Chain({Through, HighlightRangeCorrection, Ohyear});
  Colours(w, HalfDvRecipe(w, HighlightRangeCorrection));
}

// ---- thumbnails, which are in colour already ----

GraphStep ThumbnailStart(Wiring& w, Trait correctsHighlights) {
  GraphStep last = w.Chain({Through, RGBWb});
  if (w.Has(ExtendedISO)) last = w.Chain({last, Pony, YUV2RGBY});
  return w.Has(correctsHighlights) ? w.Chain({last, HighlightRangeCorrection}) : last;
}

GraphStep ThumbnailRecipe(Wiring& w) {
  return w.Chain({ThumbnailStart(w, WhiteLevelMoved), VignettingCorrection, RawRecipe});
}

// Sharpness runs only at extended ISO, the case in which ThumbnailStart also puts Pony in.
void ThumbnailColours(Wiring& w, GraphStep last) { Colours(w, last, w.Has(ExtendedISO)); }

void Thumbnail(Wiring& w) { ThumbnailColours(w, ThumbnailRecipe(w)); }
void DvThumbnail(Wiring& w) { ThumbnailColours(w, w.Chain({ThumbnailRecipe(w), RecipedYUV2RGB})); }
void ThumbnailHistogram(Wiring& w) { w.Chain({ThumbnailRecipe(w), Profile}); }
void DvThumbnailHistogram(Wiring& w) { w.Chain({ThumbnailRecipe(w), RecipedYUV2RGB, Profile}); }

// The answered step is not needed, as nothing follows it in this stage. ThumbnailFast2nd goes on
// with VignettingCorrection.
void ThumbnailFast1st(Wiring& w) { ThumbnailStart(w, WhiteLevelMoved); }
void ThumbnailFast2nd(Wiring& w) { ThumbnailColours(w, w.Chain({Through, VignettingCorrection, RawRecipe})); }
void DvThumbnailFast2nd(Wiring& w) {
  ThumbnailColours(w, w.Chain({Through, VignettingCorrection, RawRecipe, RecipedYUV2RGB}));
}

void ThumbnailComposite1st(Wiring& w) {
  // WhiteLevelKnown brings in the highlight correction even for a white level as shot: with 15000
  // in both records and no linear tone, Known holds and Moved does not. The picture is the only
  // input of the mix, as thumbnails have no Ohyear step.
  w.Chain({ThumbnailStart(w, WhiteLevelKnown), VignettingCorrection, OhyearMix});
}
void ThumbnailComposite2nd(Wiring& w) { Colours(w, w.Chain({Through, CompositeRecipe}), /*sharpens=*/false); }
void DvThumbnailComposite2nd(Wiring& w) {
  Colours(w, w.Chain({Through, CompositeRecipe, RecipedYUV2RGB}), /*sharpens=*/false);
}

// ---- RAW data that cameras stored at a reduced size ----

void SmallFast1st(Wiring& w) { w.Chain({Through, SRAW2RGBY, SRAWColorAberration, SRAWNoiseReduction}); }

// Ohyear branches off before VignettingCorrection here, but after it in SmallFast2nd.
GraphStep SmallStart(Wiring& w) {
  SmallFast1st(w);
  w.Chain({SRAWNoiseReduction, Ohyear});
  return w.Chain({SRAWNoiseReduction, VignettingCorrection});
}

void SmallRecipe(Wiring& w, GraphStep source) {
  w.Chain({source, UnSharpMask});
  w.Chain({source, RawRecipe});
  OhyearInRecipe(w);
  // RecipeResult adds the conversion for the newest cameras, so one set of small graphs serves
  // them and the others.
  Colours(w, RecipeResult(w));
}

void Small(Wiring& w) { SmallRecipe(w, SmallStart(w)); }
void SmallComposite1st(Wiring& w) { Mix(w, SmallStart(w)); }

void SmallFast2nd(Wiring& w) {
  w.Chain({Through, VignettingCorrection, Ohyear});
  SmallRecipe(w, VignettingCorrection);
}

// RawRecipe stands where the other second composite stages have CompositeRecipe. Its inputs are
// the picture and then UnSharpMask.
void SmallComposite2nd(Wiring& w) {
  w.Chain({Through, UnSharpMask});
  w.Chain({Through, RawRecipe});
  w.Chain({UnSharpMask, RawRecipe});
  Colours(w, RecipeResult(w));
}

}  // namespace

// The extern declarations in the header give these constants external linkage, which constexpr
// alone would not. The scale of 0 becomes 4 if the run uses the KTO step and 1 otherwise.
constexpr Graph kRAWFullHQ{"RAWFullHQ", Full, FullDemosaic, 0};
// The last value makes a cloud run end after FullDemosaic; with RAWFullHQ such a run goes through
// the whole graph.
constexpr Graph kRAWFullDvHQ{"RAWFullDvHQ", FullDv, FullDemosaic, 4, true};
// Without a function for demosaicing only, a run that asks to end there still gets the whole
// graph.
constexpr Graph kRAWFullIR{"RAWFullIR", FullIR};
constexpr Graph kRAWFullExpComposite1st{"RAWFullExpComposite1st", FullComposite1st, FullDemosaic, 0};
constexpr Graph kRAWFullDvExpComposite1st{"RAWFullDvExpComposite1st", FullDvComposite1st, FullDemosaic, 4, true};
constexpr Graph kRAWFullFast1st{"RAWFullFast1st", FullDemosaic, nullptr, 0};
constexpr Graph kRAWFullDvFast1st{"RAWFullDvFast1st", FullDvFast1st, nullptr, 4};
constexpr Graph kRAWFullFast2nd{"RAWFullFast2nd", FullFast2nd};
constexpr Graph kRAWFullDvFast2nd{"RAWFullDvFast2nd", FullDvFast2nd};
constexpr Graph kRAWFullExpComposite2nd{"RAWFullExpComposite2nd", FullComposite2nd};
constexpr Graph kRAWFullDvExpComposite2nd{"RAWFullDvExpComposite2nd", FullDvComposite2nd};

constexpr Graph kRAWHalf{"RAWHalf", Half, HalfDemosaicOnly};
constexpr Graph kRAWHalfDv{"RAWHalfDv", HalfDv, HalfDemosaicOnly};
constexpr Graph kRAWHalfExpComposite1st{"RAWHalfExpComposite1st", HalfComposite1st, HalfDemosaicOnly};
constexpr Graph kRAWHalfDvExpComposite1st{"RAWHalfDvExpComposite1st", HalfDvComposite1st, HalfDemosaicOnly};
constexpr Graph kRAWHalfFast1st{"RAWHalfFast1st", HalfFast1st};
constexpr Graph kRAWHalfDvFast1st{"RAWHalfDvFast1st", HalfDvFast1st};
constexpr Graph kRAWHalfFast2nd{"RAWHalfFast2nd", HalfFast2nd};
constexpr Graph kRAWHalfDvFast2nd{"RAWHalfDvFast2nd", HalfDvFast2nd};
constexpr Graph kRAWHalfExpComposite2nd{"RAWHalfExpComposite2nd", HalfComposite2nd};
constexpr Graph kRAWHalfDvExpComposite2nd{"RAWHalfDvExpComposite2nd", HalfDvComposite2nd};

constexpr Graph kRAWThumbnail{"RAWThumbnail", Thumbnail};
constexpr Graph kRAWDvThumbnail{"RAWDvThumbnail", DvThumbnail};
constexpr Graph kRAWThumbnailHistogram{"RAWThumbnail for histograms", ThumbnailHistogram};
constexpr Graph kRAWDvThumbnailHistogram{"RAWDvThumbnail for histograms", DvThumbnailHistogram};
constexpr Graph kRAWThumbnailExpComposite1st{"RAWThumbnailExpComposite1st", ThumbnailComposite1st};
constexpr Graph kRAWThumbnailFast1st{"RAWThumbnailFast1st", ThumbnailFast1st};
constexpr Graph kRAWThumbnailFast2nd{"RAWThumbnailFast2nd", ThumbnailFast2nd};
constexpr Graph kRAWDvThumbnailFast2nd{"RAWDvThumbnailFast2nd", DvThumbnailFast2nd};
constexpr Graph kRAWThumbnailExpComposite2nd{"RAWThumbnailExpComposite2nd", ThumbnailComposite2nd};
constexpr Graph kRAWDvThumbnailExpComposite2nd{"RAWDvThumbnailExpComposite2nd", DvThumbnailComposite2nd};

// Ending after demosaicing means after SRAWNoiseReduction here, with the same links as
// SmallRAWFast1st.
constexpr Graph kSmallRAW{"SmallRAW", Small, SmallFast1st};
constexpr Graph kSmallRAWExpComposite1st{"SmallRAWExpComposite1st", SmallComposite1st, SmallFast1st};
constexpr Graph kSmallRAWFast1st{"SmallRAWFast1st", SmallFast1st};
constexpr Graph kSmallRAWFast2nd{"SmallRAWFast2nd", SmallFast2nd};
constexpr Graph kSmallRAWExpComposite2nd{"SmallRAWExpComposite2nd", SmallComposite2nd};

}  // namespace zel

/*
 * Builds up to three layers from a merged picture and combines them row by row into an ordinary
 * one. ApplyHdrToneMapping takes the kept layers out of preview_, Map has CompleteLayers fill
 * those that are absent or out of date, and Finish mixes and grades the pixels. A full mapping
 * starts without layers and leaves none behind, so its base picture also serves as the output. A
 * preview writes to a new picture and puts the layers back, even after a failure.
 */
#include "hdr/tone_mapping/tone_mapper.h"

#include "base/scratch.h"
#include "hdr/composite/composite_kernel.h"
#include "hdr/tone_mapping/finishing.h"
#include "hdr/tone_mapping/global_operators.h"
#include "hdr/tone_mapping/gradient_domain.h"
#include "hdr/tone_mapping/retinex.h"

namespace zel::hdr {

const ZelHdrImage& ToneMapper::PreviewSource(Layers& layers) const {
  constexpr int64_t kLargestWhole = 2500;
  const auto [width, height] = merged_.image.size();
  // The longer side decides: 6000 by 4000 is halved, 2500 by 1600 is used whole. A picture one
  // pixel high or wide is used whole too, however long it is.
  if (std::max(width, height) <= kLargestWhole || std::min(width, height) < 2) return merged_.image;
  if (!layers.half) layers.half = HalveZelHdrImage(merged_.image);
  return *layers.half;
}

void ToneMapper::CompleteLayers(Layers& layers, const ZelHdrImage& source, const ZelHdrToneParams& params,
                                const ToneProgress& progress) const {
  constexpr double kBias = 2;
  progress.Report(5);
  if (!layers.base)
    layers.base = merged_.frameCount == 1 ? MapLinearRange(source, merged_.luminance)
                                          : ApplyAdaptiveLogOperator(source, merged_.image, kBias);
  progress.Report(10);
  if (params.detail > 0 && !layers.detail) layers.detail = ComputeDetailLayer(*layers.base, progress);
  progress.Report(30);
  // Smoothness 0 to 100 becomes 1 to 50 iterations: 10 gives 490 / 100 + 1 = 5. Values 0, 1 and 2
  // all give 1, so moving between them keeps the compressed layer.
  const int32_t iterations = params.smoothness * 49 / 100 + 1;
  if (params.compression > 0 && !(layers.compressed && layers.iterations == iterations)) {
    // Like the base, from the full picture in a preview too, so that both have the same light.
    layers.compressed =
        ApplyGradientDomainOperator(ReduceZelHdrImage(merged_.image), source, iterations, progress.Span(30, 80));
    // Set only once the layer is there: if the operator throws, the older layer stays beside the
    // count it was made with.
    layers.iterations = iterations;
  }
  progress.Report(85);
}

// All that is left works on single pixels, so each row goes through it in one go. `result` may be the base picture.
void ToneMapper::Finish(const Layers& layers, const ZelHdrToneParams& params, const ColourPicture& result) {
  constexpr uint16_t kUnchangedBrightness = 50;
  const Composite mix{CompositeMode::Mix, params.compression * 85 / 100.0};
  const CodeCurve slope = CodeCurve::Slope(params.detail * 60 / 100.0);
  const CodeCurve brightness = CodeCurve::Brightness(params.brightness / 100.0);
  const CodeCurve contrast = CodeCurve::Contrast(params.contrast);
  const SaturationControl saturation(params.saturation);
  const int32_t width = result.width();
  ForBands(result.size(), [&](int32_t begin, int32_t end) {
    Scratch<uint16_t> scratch;
    uint16_t* detail = scratch.Get(width);
    for (int32_t y = begin; y < end; ++y) {
      if (params.detail > 0) slope.Apply((*layers.detail)[y], detail, width);
      for (int c = 0; c < 3; ++c) {
        const uint16_t* base = layers.base->planes[c][y];
        uint16_t* row = result.planes[c][y];
        if (params.compression > 0)
          CompositeRow(base, layers.compressed->planes[c][y], row, width, mix);
        else if (row != base)
          std::copy_n(base, width, row);
        if (params.detail > 0) CompositeRow(detail, row, row, width, {CompositeMode::LightBlend});
        if (params.brightness != kUnchangedBrightness) brightness.Apply(row, row, width);
      }
      // Needs all three channels of the row, so it waits for the loop above to end, and contrast
      // then works on its result.
      saturation.Apply(result[y], width);
      for (int c = 0; c < 3; ++c) contrast.Apply(result[y][c], result[y][c], width);
    }
  });
}

CZelImage::Ref ToneMapper::Map(Layers& layers, const ZelHdrToneParams& params, bool full,
                               const ToneProgress& progress) const {
  CompleteLayers(layers, full ? merged_.image : PreviewSource(layers), params, progress);
  const ColourPicture result = full ? *layers.base : ColourPicture::Create(layers.base->size());
  progress.Report(90);
  Finish(layers, params, result);
  progress.Report(95);
  progress.Report(100);
  return result.image;
}

CZelImage::Ref ToneMapper::ApplyHdrToneMapping(const ZelHdrToneParams& params, ToneQuality quality,
                                               const ToneProgress& progress) {
  // A host can ask for another mapping from its callback, so each has its layers for itself.
  Layers layers = std::exchange(preview_, {});
  const bool full = quality == ToneQuality::Full;
  if (full) layers = {};  // the memory is needed now
  // The base and the half-size source stay, as no parameter goes into them.
  if (quality == ToneQuality::FreshPreview) layers.compressed.reset(), layers.detail.reset();
  CZelImage::Ref mapped;
  const ZelError error = Guarded([&] {
    mapped = Map(layers, params, full, progress);
    return kZelError_None;
  });
  // Done before Check throws, so a stopped preview keeps the layers it had finished. It also
  // replaces whatever a mapping started from the callback has stored.
  if (!full) preview_ = std::move(layers);
  Check(error);
  return mapped;
}

}  // namespace zel::hdr

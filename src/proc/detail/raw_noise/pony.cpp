/*
 * Reduces noise in a picture of luma and two colour differences, in two passes over strips of
 * rows. Prepare settles whether there is work: it converts thumbnails that are not yet in that
 * form, derives the filter settings from the run and creates the output, or hands the picture on.
 * Process then writes the medians of luma straight into the output and those of the colours into a
 * buffer, from which the second pass picks colours. An empty filters_ tells Process that nothing
 * is left to do, so Prepare has to run first.
 */
#include "proc/detail/raw_noise/pony.h"

#include <atomic>

#include "base/parallel.h"
#include "proc/colour/colour_models.h"
#include "proc/step_pictures.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

// How the filters shrink with the picture.
struct Scale {
  // `picture` sets the rim that stays untouched, `window` the radius in which neighbours are
  // picked.
  double picture, window;
};
Scale ScaleOf(const RunValues& values) {
  switch (values.ratio) {
    case kZelProcessRatio_Full:
      return {1, 1};
    case kZelProcessRatio_Half:
      return {0.5, 0.4};
    case kZelProcessRatio_Quarter:
      return {0.25, 0.3};
    case kZelProcessRatio_Eighth:
      return {0.125, 0.2};
    default:
      return {values.freeScale, values.freeScale};
  }
}

PonySettings SettingsFor(CZelPropertyServer& run, NoiseLevels levels, const CZelImage& picture, bool thumbnail) {
  const Scale scale = ScaleOf(run.values);
  // At full size 23 gives a rim of 23 / 2 + 1 = 12. At a quarter 5.75 is raised to 7, which gives
  // 3 + 1 = 4, the smallest rim possible. The mask below keeps the rim even.
  const int32_t window = std::clamp(ToInt(23 * scale.picture * (thumbnail ? 0.125 : 1)), 7, 23);
  // The offset turns a column of this picture into one of the whole photo: column validRect.x
  // lands on origin.x.
  const tagZelFPoint origin = run.GetOr(prop::RunOrigin, {});
  return {.levels = levels,
          .noise = SensorNoise::Of(run, 1),
          .wideMedian = !thumbnail && levels.colour >= 15,
          .radius = std::clamp(ToInt(11 * scale.window), 1, 11),
          .rim = (window / 2 + 1) & ~1,
          .offset = {origin.x - picture.validRect.x, origin.y - picture.validRect.y},
          .centre = run.GetOr(prop::RunCenter, {})};
}

ZelRef<CZelImage> WithBorder(const CZelImage& picture) {
  CZelImage::Margins margins{16, 16, 16, 16};  // small pictures get less
  auto bordered = picture.CreateMirrorBorderedImage(margins);
  // The valid rectangle moves with its pixels, so the border stays outside it. The margins are
  // read after the call because it may have lowered them.
  bordered->SetValidRect(picture.ValidX() + margins.left, picture.ValidY() + margins.top, picture.ValidWidth(),
                         picture.ValidHeight());
  return bordered;
}

template <class T>
LumaColourPlanes<T> PlanesOf(const CZelImage& picture) {
  return {picture.Samples<T>(0), picture.Samples<T>(1), picture.Samples<T>(2)};
}

// Calls work(top, bottom) for all rows of a step that runs as one band, and reports `share` percent from `begin` on.
template <class Work>
ZelError InStrips(Band& band, double begin, double share, Work work) {
  constexpr int32_t kRows = 64;
  const int32_t height = band.bottom();
  std::atomic<int32_t> done{0};
  const auto part = [&](int32_t first, int32_t last) -> ZelError {
    for (int32_t top = first; top < last; top += kRows) {
      const int32_t bottom = std::min(top + kRows, last);
      work(top, bottom);
      // Strips finish in any order, so progress counts finished rows: with begin 30, share 70 and
      // 128 of 640 rows done it reports 44. An error from the report ends this part early.
      const int32_t finished = done += bottom - top;
      if (const ZelError error = band.ReportPercent(begin + share * finished / height); error != kZelError_None)
        return error;
    }
    return kZelError_None;
  };
  return ParallelRows(height, part, {.step = kRows});
}

}  // namespace

// Half the colour level but no more than 4: level 6 gives 3, level 8 and above give 4.
double zel::PonyOffsetAtFullSize(CZelPropertyServer& run) { return std::min(NoiseLevels::Of(run).colour / 2, 4.0); }

ZelError CZelPonyProc::Prepare(CZelImage* input) {
  source_ = ZelRef<CZelImage>::Retain(sourceImage(input));
  if (!source_) return kZelError_NoInputImage;
  // The offset raises levels of 0 too, so with a positive one the step works even when the run
  // asks for no reduction.
  const NoiseLevels levels = NoiseLevels::Of(run(), strengthOffset_);
  const kZelImageSrc from = run().values.imageSource;
  const bool thumbnail = from == kZelImageSrc_Thumbnail || from == kZelImageSrc_DCFThumbnail;
  bool works = !thumbnail && levels.any() && run().GetOr(prop::IsSmallRaw, 0) == 0;
  if (thumbnail && source_->colorModel != kZelColorModel_Three) {
    // A thumbnail of less than 8 pixels either way is still converted below, but leaves without
    // border and filtering.
    works = source_->ValidWidth() >= 8 && source_->ValidHeight() >= 8;  // at any level
    if (works) source_ = WithBorder(*source_);
    StepChain chain(server());
    chain.Add<CZelRGB2YUVProc>();
    source_ = chain.Run(*source_);
  }
  if (!works) {
    SetOutputImage(source_);
    return kZelError_None;
  }
  if (source_->colorModel != kZelColorModel_Three || !source_->IsPlanar() || source_->bitsPerSample != 16)
    return kZelError_NoInputImage;
  // The full width is passed, border included, since the filters look up a place for each column
  // of the planes.
  filters_.emplace(SettingsFor(run(), levels, *source_, thumbnail), static_cast<int32_t>(source_->width));
  SetOutputImage(NewWorkingPicture(*source_, kZelColorModel_Three));
  return kZelError_None;
}

// One band: neighbours are picked from medians of other rows, so those must all be there first.
ZelError CZelPonyProc::Process(Band& band) {
  if (!filters_) return kZelError_None;
  const auto out = PlanesOf<int16_t>(*outputImage());
  const int32_t width = out.luma.width(), height = out.luma.height();
  const size_t samples = static_cast<size_t>(width) * static_cast<size_t>(height);
  // All of u comes first, then all of v, without gaps between rows.
  const auto memory = MakePlaneBuffer<int16_t>(2 * samples);
  const LumaColourPlanes<int16_t> medians{out.luma,
                                          {memory.get(), ptrdiff_t{width} * 2, width, height},
                                          {memory.get() + samples, ptrdiff_t{width} * 2, width, height}};
  const ZelError error = InStrips(band, 0, 30, [&](int32_t top, int32_t bottom) {
    filters_->TakeMedians(PlanesOf<const int16_t>(*source_), medians, top, bottom);
  });
  if (error != kZelError_None) return error;
  // ScatterColours only reads luma, so the medians already in the output can serve as its input
  // while out.u and out.v are written.
  return InStrips(band, 30, 70, [&](int32_t top, int32_t bottom) {
    filters_->ScatterColours({medians.luma, medians.u, medians.v}, out.u, out.v, top, bottom);
  });
}

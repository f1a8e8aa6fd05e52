/*
 * Reduces noise in pictures that hold red, green and blue already, and fills a fourth plane with
 * their luminance. Prepare decides the path: with noise to reduce it keeps the source in noisy_
 * and gives Process a new picture to fill, otherwise noisy_ stays null and Process adds the
 * luminance only. Both operations end in ReduceNoise, which works tile by tile, and differ in the
 * levels and colour rounds they pass. Purple fringes come last, on the finished output.
 */
#include "proc/detail/raw_noise/small_raw_noise.h"

#include "proc/colour/luminance_rows.h"
#include "proc/detail/raw_noise/linear_noise.h"
#include "proc/detail/raw_noise/purple_fringes.h"
#include "proc/operation_tiles.h"
#include "proc/step_pictures.h"

namespace zel {
namespace {

// The tile arrives with a margin on all sides; where that reaches past the picture, columns and
// rows are mirrored. Columns from begin up to end lie inside and are copied in one go: with left
// at -3, begin is 3 and only columns 0 to 2 are mirrored on that side.
void CopyWithMargin(Plane<const uint16_t> from, const Tile& tile, Plane<uint16_t> to) {
  const int32_t left = tile.x - LinearNoiseFilter::kMargin, top = tile.y - LinearNoiseFilter::kMargin;
  const int32_t begin = std::max(-left, 0), end = std::min(to.width(), from.width() - left);
  for (int32_t y = 0; y < to.height(); ++y) {
    const uint16_t* row = from.MirroredRow(top + y);
    for (int32_t x = 0; x < begin; ++x) to[y][x] = row[MirrorIndex(left + x, from.width())];
    std::copy_n(row + (left + begin), end - begin, to[y] + begin);
    for (int32_t x = end; x < to.width(); ++x) to[y][x] = row[MirrorIndex(left + x, from.width())];
  }
}

ZelError ReduceNoise(const OperationCall& call, NoiseLevels levels, int32_t colourRounds) {
  const CZelImage* source = call.sources[0];
  // The output must not be the source: tiles read a margin from their neighbours, which could hold
  // filtered samples by then.
  if (!source || source == &call.output || !HasFourPlanes(*source) || !HasFourPlanes(call.output) ||
      source->width != call.output.width || source->height != call.output.height)
    return kZelError_NullPointer;
  // A pixel of a reduced picture is the mean of several, and has less noise.
  const double scale = std::clamp(call.run.values.requestScale, 0.125, 1.0);
  // Averaging lowers the variance with the number of pixels, hence the square: at half size four
  // pixels make one, and 0.5 gives 0.25.
  const LinearNoiseSettings settings{levels, SensorNoise::Of(call.run, scale * scale), colourRounds};
  const tagZelFPoint origin = call.run.GetOr(prop::RunOrigin, {});
  const Point corner{RoundToInt(origin.x - source->validRect.x), RoundToInt(origin.y - source->validRect.y)};
  return ForEachTile<LinearNoiseFilter>(call, AreaOf(call), [&](const Tile& tile, LinearNoiseFilter& filter) {
    const auto& input = filter.Input(tile.width, tile.height);
    for (uint32_t c = 0; c < 3; ++c) CopyWithMargin(source->Samples<const uint16_t>(c), tile, input[c]);
    const auto out = [&](uint32_t c) { return tile.Of(call.output.Samples<uint16_t>(c)); };
    filter.Filter(settings, {corner.x + tile.x, corner.y + tile.y}, 65535, {out(0), out(1), out(2), out(3)});
  });
}

ZelError AddLuminance(CZelImage& picture) {
  const auto plane = [&picture](uint32_t c) { return picture.Samples<uint16_t>(c); };
  return ParallelRows(plane(0).height(), [&](int32_t top, int32_t bottom) {
    for (int32_t y = top; y < bottom; ++y)
      FillLuminance(plane(0)[y], plane(1)[y], plane(2)[y], plane(3)[y], plane(0).width());
  });
}

}  // namespace

ZelError SmallRawNoiseOperation(const OperationCall& call) { return ReduceNoise(call, NoiseLevels::Of(call.run), 4); }

ZelError QuickSmallRawNoiseOperation(const OperationCall& call) {
  NoiseLevels levels = NoiseLevels::Of(call.run);
  // Levels of 8 and 6 become 2 and 4.
  if (call.run.values.developQuality == kReducedQuality) levels = {levels.luminance / 4, levels.colour / 1.5};
  return ReduceNoise(call, levels, 2);
}

}  // namespace zel

using namespace zel;

ZelError CZelSRAWNoiseReductionProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source || !HasFourPlanes(*source)) return kZelError_NoInputImage;
  if (!NoiseLevels::Of(run()).any()) {
    SetOutputImage(OwnPicture(*source));
    return kZelError_None;
  }
  // Held until Finish, as Process reads the source through it and takes it as the sign that noise
  // reduction is wanted.
  noisy_ = ZelRef<CZelImage>::Retain(source);
  SetOutputImage(NewWorkingPicture(*source, source->colorModel));
  return kZelError_None;
}

// The operations fill the margins too, at which later steps look.
ZelError CZelSRAWNoiseReductionProc::Process(Band& band) {
  const bool quick = run().values.developQuality <= kFastQuality, fringes = !quick && WantsFringeCorrection(run());
  CZelImage& output = *outputImage();
  const double split = fringes ? 80 : 100;
  const ZelError error = noisy_ ? RunOperation(quick ? Operation::QuickSmallRawNoise : Operation::SmallRawNoise,
                                               {run(), {noisy_.get()}, output, {}, &band, 0, split})
                                : AddLuminance(output);
  if (error != kZelError_None || !fringes) return error;
  return RunOperation(Operation::PurpleFringes, {run(), {&output}, output, {}, &band, split, 100});
}

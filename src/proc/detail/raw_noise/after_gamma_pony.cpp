/*
 * Splits each row into luma and two colour differences, smooths the differences over seven pixels
 * along the row and then over seven rows, and joins them with the unchanged luma. Prepare decides
 * whether there is work and finds the colour channels, and Process relies on both. A ring of seven
 * rows holds differences already smoothed along themselves, so a band splits each input row it
 * needs just once.
 */
#include "proc/detail/raw_noise/after_gamma_pony.h"

#include <algorithm>

#include "base/scratch.h"
#include "base/vectorised.h"
#include "proc/colour/luma_chroma.h"
#include "proc/detail/colour_smoothing.h"
#include "proc/detail/raw_noise/noise_levels.h"
#include "proc/step_pictures.h"

using namespace zel;

namespace {

constexpr int32_t kReach = 3, kTaps = 2 * kReach + 1;
// Must not be less than kReach, because the taps are not checked against the edges: the first
// smoothed column, 4, reads columns 1 to 7.
constexpr int32_t kRim = 4;  // of the picture, which keeps its colours

struct Row {
  int16_t *luma, *u, *v;  // luma is unsigned
};

ZEL_VECTORISED void Separate(const uint16_t* red, const uint16_t* green, const uint16_t* blue, Row to, int32_t width) {
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) {
    const LumaChroma colour = ToLumaChroma(red[x], green[x], blue[x]);
    // Only the bits matter here: a luma of 40000 is stored as -25536, and Join casts it back to
    // 40000.
    to.luma[x] = static_cast<int16_t>(colour.y);
    to.u[x] = static_cast<int16_t>(colour.u), to.v[x] = static_cast<int16_t>(colour.v);
  }
}

ZEL_VECTORISED void Join(Row from, uint16_t* red, uint16_t* green, uint16_t* blue, int32_t width) {
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) {
    const Rgb16 colour = FromLumaChroma(static_cast<uint16_t>(from.luma[x]), from.u[x], from.v[x]);
    red[x] = colour.r, green[x] = colour.g, blue[x] = colour.b;
  }
}

ZEL_VECTORISED void SmoothTaps(std::array<const int16_t*, kTaps> taps, int16_t* out, int32_t count) {
#pragma GCC ivdep
  for (int32_t x = 0; x < count; ++x)
    out[x] = static_cast<int16_t>(SmoothSeven([&](int32_t i) { return taps[static_cast<size_t>(kReach + i)][x]; }));
}

// One row of a colour difference from the rows tap(-3) to tap(3); without `inside` it is tap(0).
void Smooth(auto tap, bool inside, int16_t* out, int32_t width) {
  // The copy gives the rim its colours, and SmoothTaps then writes over the middle. `out` must not
  // be a row that the taps read.
  std::copy_n(tap(0), width, out);
  if (!inside) return;
  std::array<const int16_t*, kTaps> taps;
  for (int32_t i = 0; i < kTaps; ++i) taps[static_cast<size_t>(i)] = tap(i - kReach) + kRim;
  SmoothTaps(taps, out + kRim, width - 2 * kRim);
}

}  // namespace

ZelError CZelAfterGammaPonyProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  works_ = source->width >= 2 * kRim && source->height >= 2 * kRim && NoiseLevels::Of(run()).colour >= 10 &&
           run().GetOr(prop::IsSmallRaw, 0) == 0;
  if (!works_) {
    SetOutputImage(ZelRef<CZelImage>::Retain(source));
    return kZelError_None;
  }
  // Checked only when there is work, so a picture that is handed on may have another format.
  if (source->planeCount < 3 || source->bitsPerSample != 16 || !FindColourChannels(*source, channels_))
    return kZelError_NotSupported;
  SetOutputImage(NewWorkingPicture(*source, source->colorModel));
  bands.banding = true;
  return kZelError_None;
}

ZelError CZelAfterGammaPonyProc::Process(Band& band) {
  if (!works_) return kZelError_None;
  const auto [red, green, blue] = channels_;
  const int32_t width = band.in(red).width(), height = band.in(red).height();
  const auto stride = static_cast<size_t>(width);
  Scratch<int16_t> scratch;
  int16_t* const memory = scratch.Get((3 * kTaps + 2) * stride);
  // These two rows serve twice: first for the unsmoothed differences of an incoming row, then for
  // the finished differences of row y.
  int16_t *const u = memory + 3 * kTaps * stride, *const v = u + stride;
  const auto kept = [&](int32_t y) {  // the last rows, smoothed along themselves
    // Row 20 needs rows 17 to 23, which take the slots 3, 4, 5, 6, 0, 1 and 2, so none displaces
    // another.
    int16_t* row = memory + 3 * static_cast<size_t>(y % kTaps) * stride;
    return Row{row, row + stride, row + 2 * stride};
  };
  const auto inside = [height](int32_t y) { return y >= kRim && y < height - kRim; };

  // Each band fills its own ring from three rows above its top, so the result does not depend on
  // where the picture is cut.
  for (int32_t y = band.top(), next = std::max(y - kReach, 0); y < band.bottom(); ++y) {
    for (; next <= y + kReach && next < height; ++next) {
      Separate(band.in(red)[next], band.in(green)[next], band.in(blue)[next], {kept(next).luma, u, v}, width);
      Smooth([u](int32_t i) { return u + i; }, inside(next), kept(next).u, width);
      Smooth([v](int32_t i) { return v + i; }, inside(next), kept(next).v, width);
    }
    // In the rim only tap(0) is called, so `kept` is never asked for a row outside the picture.
    Smooth([&](int32_t i) { return kept(y + i).u; }, inside(y), u, width);
    Smooth([&](int32_t i) { return kept(y + i).v; }, inside(y), v, width);
    Join({kept(y).luma, u, v}, band.out(red)[y], band.out(green)[y], band.out(blue)[y], width);
    if (band.out(3)) std::copy_n(band.in(3)[y], width, band.out(3)[y]);
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}

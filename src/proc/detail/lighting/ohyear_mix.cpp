/*
 * Turns a planar 16-bit colour picture into red, green and blue on 15 bits, with exposure, an
 * optional gain map and, for RAW data of reduced size, white balance applied. Prepare gathers the
 * settings of the run into one set of rules and keeps the source; Process then only reads both, so
 * a row depends on nothing but the same row of its inputs. In between, samples are counted
 * doubled, and the last step halves them again.
 */
#include "proc/detail/lighting/ohyear_mix.h"

#include "base/luminance.h"
#include "base/vectorised.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "colour/model_blocks.h"
#include "proc/colour/luma_chroma.h"
#include "proc/detail/lighting/ohyear_luminance.h"
#include "proc/detail/work_planes.h"
#include "proc/raw/raw_values.h"
#include "proc/side_inputs.h"
#include "proc/step_pictures.h"

using namespace zel;

namespace {

using Rules = CZelOhyearMixProc::Rules;

// The sensor's white level on 12 bits.
int64_t SensorWhite(CZelPropertyServer& run, uint32_t model, const CellValues& gains) {
  auto white = static_cast<uint32_t>(run.GetOr(prop::WhiteLevel, 4095));
  if (!ZelIsSystemCameraModel(model)) {
    const auto word = [](int32_t gain) { return static_cast<uint32_t>(gain); };
    ZelLimitOldModelWhiteLevel(white, {word(gains.red), word(gains.green1), word(gains.green2), word(gains.blue)},
                               run.GetOr(prop::ISOSpeed, 0), GetModelIndex(model));
  }
  // A level given for RAW data of reduced size wins; the one found above is its fallback.
  return std::clamp(run.GetOr(prop::SmallRawWhiteLevel, static_cast<int32_t>(white)), 0, 65535);
}

Rules RulesOf(CZelPropertyServer& run) {
  constexpr int32_t kMostFactor = 1 << 24;  // every sample is white long before
  ZelModelParameters parameters{};
  // The luminance weights come from this block and have no fallback, so the step cannot go on
  // without it.
  if (!run.ReadRecord(prop::ModelParameters, &parameters)) throw CZelException(kZelError_DataMissing);
  const uint32_t model = run.GetOr(prop::ModelID, 0);
  const CellValues gains = run.GetOr(prop::RunWhiteBalanceGains, CellValues::Same(1024));
  Rules rules;
  rules.balances = run.GetOr(prop::IsSmallRaw, 0) == 1;
  // Gains count in 1/1024. Bounded to 2^24, their products with doubled 16-bit samples stay near
  // 2^41, well inside 64 bits.
  rules.gains = {std::clamp(gains.red, 0, kMostFactor), std::clamp(gains.green(), 0, kMostFactor),
                 std::clamp(gains.blue, 0, kMostFactor)};
  std::ranges::copy(parameters.luminance, rules.weights.begin());
  rules.exposure = std::min(ExposureFactor(run), kMostFactor);
  rules.limit = DoubledWhiteLevel(run, 131072);
  rules.gainedLimit = run.GetOr(prop::RunGainClipLevel, 65535);
  const bool clips =
      run.values.sequenceType == kZelProcessSequenceType_ExpComposite && ZelIsHighBitSystemCameraModel(model);
  // The white level moves with the exposure because Mix compares it with exposed samples: 4095
  // gives 32760 at an exposure of 512 and 65520 at 1024.
  rules.clip = clips ? SensorWhite(run, model, gains) * 8 * rules.exposure / 512 : 65535;
  return rules;
}

using Colour = std::array<int64_t, 3>;

// The colour differences come from the channels, the brightness from the luminance; each takes the same way.
inline Colour Mix(const Rules& rules, const Colour& in, int64_t y, int64_t gain) {
  const auto [red, green, blue] = in;
  const auto [u0, v0] = DifferencesTimes4096(red, green, blue);
  const Colour joined = ColoursTimes4096(y, u0 / 4096, v0 / 4096);
  const int32_t whiteness = rules.balances ? WhiteRange().Whiteness(red, green, blue) : 0;
  Colour colour;
  int64_t brightness = 2048;
  for (size_t c = 0; c < 3; ++c) {
    // The joined colours are 4096-fold, so 2048 rounds them; a channel that a low luminance pushes
    // below black counts as 0.
    int64_t own = 2 * in[c], rebuilt = 2 * (std::max<int64_t>(joined[c] + 2048, 0) >> 12);
    if (rules.balances) {
      // The whiter the pixel, the closer each gain comes to that of green: red at 2048 and green
      // at 1024 give 1536 halfway.
      const int64_t balance = rules.gains[c] + ((rules.gains[1] - rules.gains[c]) * whiteness >> kWhitenessBits);
      own = std::min(own * balance >> 10, rules.gainedLimit);
      rebuilt = std::min(rebuilt * balance >> 10, rules.limit);
    }
    // The clip has to come before the gain map, or a raised gain would lift cut-off samples by
    // different amounts. With a clip of 32760, an exposed 40000 and a gain of 24576, which is 1.5,
    // become 49140 before the last limit.
    const auto gained = [&](int64_t exposed) {
      return std::min(std::min(exposed, rules.clip) * gain >> 14, rules.limit);
    };
    colour[c] = gained(std::min(own * rules.exposure >> 9, rules.limit));
    brightness += rules.weights[c] * gained(rebuilt * rules.exposure >> 9);
  }
  const int64_t luma = std::min<int64_t>(brightness / 4096, 65535);
  // The weights taken off, 1357 and 691, add up to the 2048 of blue. Grey therefore leaves only
  // the added 2048, which the division drops, and u is 0.
  const int64_t u = ((colour[2] + 1) * 2048 - 1357 * colour[1] - 691 * colour[0]) / 4096;
  const int64_t v = ((colour[0] + 1) * 2048 - 1715 * colour[1] - 334 * colour[2]) / 4096;
  return ColoursTimes4096(luma, u, v);
}

// `in[3]` and `gains` may be null; the gains end at `gainCount`.
ZEL_VECTORISED void MixRow(Rules rules, std::array<const uint16_t*, 4> in, const uint16_t* gains, int32_t gainCount,
                           std::array<uint16_t*, 3> out, int32_t width) {
  for (int32_t x = 0; x < width; ++x) {
    const Colour colour{in[0][x], in[1][x], in[2][x]};
    const int64_t luminance = in[3] ? in[3][x] : LuminanceFloor(colour[0], colour[1], colour[2]);
    const Colour mixed = Mix(rules, colour, luminance, x < gainCount ? gains[x] : kNeutralGain);
    // Rounds off the factor 4096, then halves the doubled value, so the brightest sample written
    // is 32767.
    for (size_t c = 0; c < 3; ++c)
      out[c][x] = static_cast<uint16_t>(std::clamp<int64_t>((mixed[c] + 2048) >> 12, 0, 65535) >> 1);
  }
}

}  // namespace

CZelOhyearMixProc::CZelOhyearMixProc(ZelRef<CZelPropertyServer> server) : CZelBaseProc(std::move(server), kStepOhyear) {
  // Bands need no overlap, as no row looks at its neighbours.
  bands.banding = true;
}

ZelError CZelOhyearMixProc::Prepare(CZelImage* input) {
  CZelImage* source = MainPicture(*this, input);
  if (!source || !IsPlanar16(*source) || source->planeCount < 3 || source->colorModel == kZelColorModel_Three)
    return kZelError_NoInputImage;
  rules_ = RulesOf(run());
  // Process reads the source for each band, so it is held until Finish lets it go.
  source_ = ZelRef<CZelImage>::Retain(source);
  SetOutputImage(NewWorkingPicture(*source, kZelColorModel_RGB));
  return kZelError_None;
}

ZelError CZelOhyearMixProc::Process(Band& band) {
  const CZelImage* map = PictureOfInput(*this, kStepOhyear);
  const Plane<const uint16_t> gains = map ? LuminancePlane(*map) : Plane<uint16_t>();
  const Plane<const uint16_t> luminance = LuminancePlane(*source_);
  const bool blueFirst = source_->colorModel == kZelColorModel_BGR;
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    const auto in = [&](uint32_t c) { return source_->Samples<const uint16_t>(blueFirst ? 2 - c : c)[y]; };
    // Rows below the end of the map pass no gains and a count of 0, which MixRow takes as the
    // neutral gain throughout.
    const bool mapped = y < gains.height();
    MixRow(rules_, {in(0), in(1), in(2), luminance ? luminance[y] : nullptr}, mapped ? gains[y] : nullptr,
           mapped ? gains.width() : 0, {band.out(0)[y], band.out(1)[y], band.out(2)[y]}, band.right());
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}

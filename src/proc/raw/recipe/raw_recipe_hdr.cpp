/*
 * Develops linear channels into PQ codes for HDR pictures. The constructor of the tables reads the
 * run once and works out the look, the curve, the output range and two limits; the kernel then
 * only reads them, block by block. In a block, balance and gains come first, then the optional
 * look, the change to wide primaries and the curve. An empty range table decides the ending: luma
 * and colour differences without it, three ranged channels with it.
 */
#include "proc/raw/recipe/raw_recipe_hdr.h"

#include "base/levels.h"
#include "base/vectorised.h"
#include "colour/looks/lookset_id.h"
#include "colour/looks/own_looks.h"
#include "colour/profiles/rgb_spaces.h"
#include "proc/colour/hdr_levels.h"
#include "proc/colour/luma_chroma.h"
#include "proc/detail/lighting/stops.h"
#include "proc/raw/recipe/raw_recipe_stages.h"
#include "property/preset_records.h"

using namespace zel;
using namespace zel::recipe;

namespace {

constexpr int32_t kCurveEntries = 32768;

// ITU-R BT.2087.
constexpr float kWideColours[3][3] = {
    {0.6274f, 0.3293f, 0.0433f}, {0.0691f, 0.9195f, 0.0114f}, {0.0164f, 0.0880f, 0.8956f}};

// The profiles of the looks are made for ordinary pictures and stay out here. HDR mode offers the built-in ones only.
std::optional<ColourCube> BuildLook(CZelPropertyServer& run) {
  const uint32_t lookset = BaseLooksetInUse(run);
  const LookSteps steps{run.GetOr(prop::LooksetContrast, 0), run.GetOr(prop::LooksetColor1, 0),
                        run.GetOr(prop::LooksetColor2, 0)};
  const OwnLook own(lookset, steps);
  const bool grey = lookset == kLooksetMonochrome;
  // Without a cube, Develop skips the detour through sRGB codes and applies the stretch by itself.
  // Monochrome always needs the cube.
  if (!grey && own.ChangesNothing()) return std::nullopt;
  const ColourChange change =
      grey ? MonochromeLook(run.GetOr(prop::MonochromeFilter, 0), run.GetOr(prop::MonochromeToning, 0), steps.contrast)
           : own;
  return ColourCube([&](int32_t r, int32_t g, int32_t b) {
    constexpr double kLast = ColourCube::kPoints - 1;
    const RgbColour colour = change({r / kLast, g / kLast, b / kLast});
    const auto sample = [](double code) { return RoundToInt<uint16_t>(code * 65535); };
    return ColourCube::Colour{sample(colour.red), sample(colour.green), sample(colour.blue)};
  });
}

std::vector<uint16_t> BuildRange(CZelPropertyServer& run) {
  ZelLevelRecord output{kZelDefaultPresetLevels, 0, {}};
  run.ReadRecord(prop::RunLevelRecord, &output);
  const double low = ToInt(output.levels.outputLow), scale = (ToInt(output.levels.outputHigh) - low) / 16383;
  // At full scale the picture is light, with its peak as the highest value.
  const auto levels = run.GetOr(prop::RunHDRFullScale, 0) != 0 ? ZelCalcHdrPqLevels(run) : std::nullopt;
  std::vector<uint16_t> range(65536);
  for (size_t code = 0; code < range.size(); ++code) {
    // Code 0 lands on outputLow and 65535 on outputHigh, both brought from 16383 to 65535 as full
    // scale.
    range[code] = ToInt<uint16_t>(static_cast<double>(code) * scale + low / 16383 * 65535);
    // Reads the entry just written: the output levels act on PQ codes, so they must be applied
    // before the change to light.
    if (levels) range[code] = ToInt<uint16_t>(PqToLinear(range[code]) * 65536 / levels->maxNits);
  }
  return range;
}

void LimitChannels(Block& b, const Place& at, int32_t most) {
  for (auto& channel : b.c)
    for (int32_t i = 0; i < at.count; ++i) channel[i] = Limit(channel[i], 0, most);
}

// Leaves the channels stretched, which the coding needs.
inline void ApplyLook(const RawHdrTables& hdr, Block& b, const Place& at) {
  // Channels hold half of the 16-bit scale, hence the 2 on the way in and the halving on the way
  // out. The clamp keeps the index inside the table when the stretch lifts a value above 65535.
  const ZelRgbToneTables& srgb = ZelGetRgbToneTables();
  uint16_t codes[3][kBlock];
  for (size_t c = 0; c < 3; ++c)
    for (int32_t i = 0; i < at.count; ++i)
      codes[c][i] = srgb.lightToSrgb[Clamp16(static_cast<int32_t>(2 * hdr.stretch * static_cast<float>(b.c[c][i])))];
  hdr.look->Convert(codes[0], codes[1], codes[2], at.count);
  for (size_t c = 0; c < 3; ++c)
    for (int32_t i = 0; i < at.count; ++i) b.c[c][i] = (srgb.srgbToLight[codes[c][i]] + 1) / 2;
}

inline void Develop(const ZelRawRecipeKernelParams& p, const RawHdrTables& hdr, Block& b, const Place& at) {
  JoinLuminance<true>(b, at);
  BalanceJoined(p, b, at);
  // Cuts what the balance pushed past the sensor's level before the gain plane can scale it. The
  // second cut below also removes negative values left by the offsets; without it they could
  // become negative indices into the curve.
  LimitChannels(b, at, hdr.sensorLimit);
  ApplyGainPlane<true>(b, at);
  SubtractOffsets(b, at);
  LimitChannels(b, at, hdr.limit);
  if (hdr.look) ApplyLook(hdr, b, at);
  // ApplyLook has stretched the channels already, and a second time would change the exposure.
  const float stretch = hdr.look ? 1 : hdr.stretch;

  // Reuses the block's balanced values as storage. The results cannot go into b.c, since each of
  // the three rows still reads all of its channels.
  auto& coded = b.balanced;
  const uint16_t* curve = hdr.curve.data();
  for (size_t c = 0; c < 3; ++c) {
    const float *row = kWideColours[c], red = row[0] * stretch, green = row[1] * stretch, blue = row[2] * stretch;
    for (int32_t i = 0; i < at.count; ++i) {
      const float light = red * static_cast<float>(b.c[0][i]) + green * static_cast<float>(b.c[1][i]) +
                          blue * static_cast<float>(b.c[2][i]);
      // The weights of each row add up to 1, so grey stays grey. A look can leave 32768 in all
      // channels, one past the last entry, which this brings back to 32767.
      coded[c][i] = std::min(static_cast<int32_t>(light + 0.5f), kCurveEntries - 1);
    }
    for (int32_t i = 0; i < at.count; ++i) coded[c][i] = curve[coded[c][i]];
  }

  if (hdr.range.empty()) {
    for (int32_t i = 0; i < at.count; ++i) {
      const LumaChroma colour = ToLumaChroma(coded[0][i], coded[1][i], coded[2][i]);
      at.out[0][i] = static_cast<uint16_t>(colour.y);
      // A negative difference is stored modulo 65536, so -1 would become 65535.
      at.out[1][i] = static_cast<uint16_t>(colour.u);
      at.out[2][i] = static_cast<uint16_t>(colour.v);
    }
    return;
  }
  const uint16_t* range = hdr.range.data();
  for (size_t c = 0; c < 3; ++c) {
    // Detail is added to the codes behind the curve, equally to all three channels. The limit
    // keeps the sum a valid index into the 65536 entries of the range.
    if (at.detail)
      for (int32_t i = 0; i < at.count; ++i) coded[c][i] = Limit(coded[c][i] + 4 * at.detail[i], 0, 65535);
    for (int32_t i = 0; i < at.count; ++i) at.out[c][i] = range[coded[c][i]];
  }
}

// Needs `p.hdr` to be set, as it is dereferenced for each block without a check.
ZEL_VECTORISED void DevelopArea(const ZelRawRecipeKernelParams& p, const ZelRawRecipePlanes& planes, Rect area) {
  ForBlocks(p, planes, area, static_cast<int32_t>(area.x), static_cast<int32_t>(area.right()), 0,
            [&](Block& b, const Place& at) { Develop(p, *p.hdr, b, at); });
}

}  // namespace

RawHdrTables::RawHdrTables(CZelPropertyServer& run, bool newestCamera) : look(BuildLook(run)), curve(kCurveEntries) {
  const auto tones = ZelHdrToneCurves::Of(run);
  if (!tones) throw CZelException(kZelError_NoInputImage);
  const double top = newestCamera ? 49152 : 65535;
  // For the newest cameras a code of 65535 is stored as 49152; for others codes keep their value
  // and the range table follows.
  for (int32_t i = 0; i < kCurveEntries; ++i)
    curve[static_cast<size_t>(i)] = ToInt<uint16_t>(tones->At(i) * top / 65535);
  if (!newestCamera) range = BuildRange(run);

  // The curves know no exposure, so the light is stretched. Nor do they end where the sensor is full: all three
  // channels have to, or such places turn pink.
  ZelLevelRecord record{kZelDefaultPresetLevels, 0, {}};
  run.ReadRecord(prop::LevelRecord, &record);
  // The lower bound keeps the stretch finite. A white level of 32766 gives 2 here, and so a
  // stretch of 0.5.
  const double white = std::clamp(ToInt(record.levels.white), 16, 16 * 16383) / 16383.0;
  stretch = static_cast<float>(1 / white);
  // Grows with the white level just as the stretch shrinks, so a full channel always reaches the
  // curve at twice the sensor level: with a white of 2, four times that level is halved again.
  limit = ToInt(2 * SensorLevel(run) * white);
  // With a white below 1 the first cut stays at the sensor's own level, so that gains below
  // neutral can still bring brighter values under the tighter limit.
  sensorLimit = std::max(limit, ToInt(2 * SensorLevel(run)));
}

void ZelRawRecipeHdrKernel(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes, const Rect& area) {
  DevelopArea(params, planes, area);
}

/*
 * Turns the properties of a run into the parameters, tables and kernel of the RAW stage. The
 * constructor gathers scalar properties in one Facts record and fills params in steps: white
 * balance comes first, because the colour matrix step reads the gain mode it sets, and levels
 * follow. An HDR run leaves after these two with its own kernel. Otherwise tables and model
 * parameters are added, and the choice of kernel decides whether the colour matrix or the radial
 * limits are set. params points into tables of the same object, which must therefore stay in place
 * while a kernel runs.
 */
#include "proc/raw/recipe/raw_recipe_settings.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/error.h"
#include "base/levels.h"
#include "base/numbers.h"
#include "base/spline.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "camera/request_names.h"
#include "colour/curves/tone_levels.h"
#include "colour/curves/tone_tables.h"
#include "colour/looks/lookset_id.h"
#include "colour/looks/raw_parameter_tables.h"
#include "colour/model_blocks.h"
#include "colour/white_balance/raw_clip_levels.h"
#include "modules/special_plugin.h"
#include "proc/raw/highlight_range.h"
#include "proc/raw/raw_values.h"
#include "property/looksets.h"
#include "property/preset_records.h"

namespace zel {
namespace {

// The largest doubled 16-bit value is 131070, and 131070 * 16383 = 2147319810 is still below 2^31.
constexpr int32_t kMostGain = 16383;  // products of the kernels fit into 32 bits up to here
constexpr int32_t kWhite12 = 4095, kWhite14 = 16383, kWhite15 = 32767;

template <size_t n>
std::array<int32_t, n> Widened(const std::array<int16_t, n>& words) {
  std::array<int32_t, n> wide;
  std::ranges::copy(words, wide.begin());
  return wide;
}

// A 12-bit level on the scale of the kernels.
int32_t Cap(int64_t white) { return static_cast<int32_t>(std::min<int64_t>(white * kWhite15 / kWhite12, kRawLevels)); }

// What fills the sensor is cut at one level in every colour: else it is not white where highlights are held back.
void LevelOut(int64_t (&levels)[3]) { std::fill(levels, levels + 3, *std::max_element(levels, levels + 3)); }

}  // namespace

// Members are initialised in the order of their declaration: index needs model, and cameraTones
// needs asksCameraTones and model, so these must stay in this order.
struct RawRecipeSettings::Facts {
  uint32_t model, index;
  bool newest, compact, smallRaw, highlightRange;
  int32_t iso;
  uint32_t lookset = kLooksetStandard;
  uint32_t black = 0, middle = 0, white = 0;  // of the level record, on 12 bits
  bool asksCameraTones;                       // tone tables made from the camera's own points, where
  bool cameraTones;                           // the camera has them
  bool gamutTable;  // a RAW movie whose colours come from a table of their own: its levels do not count
  double exposure;
  CellValues gains;
  ZelModelParameters parameters;
  ZelModelToneParameters toneParameters;

  explicit Facts(CZelPropertyServer& run)
      : model(run.GetOr(prop::ModelID, 0)),
        index(GetModelIndex(model)),
        newest(ZelIsGen100GroupModel(model)),
        compact(!ZelIsSystemCameraModel(model)),
        smallRaw(run.GetOr(prop::IsSmallRaw, 0) != 0),
        highlightRange(run.GetOr(prop::HighlightRangeMode, 0) > 1),
        iso(static_cast<int32_t>(run.GetOr(prop::ISOSpeed, 0))),
        asksCameraTones(run.GetOr(prop::CameraToneTables, 0) == 1 && run.GetOr(prop::LooksetID, 0) == kLooksetAsShot),
        cameraTones(asksCameraTones && IsOldestModel(model)),
        gamutTable(run.GetOr(prop::CachedImageLimitedMode, 0) != 0 && run.GetOr(prop::UseGamutTable, 0) != 0),
        gains(run.GetOr(prop::RunWhiteBalanceGains, CellValues::Same(1024))),
        parameters(run.GetOr(prop::ModelParameters, {})),
        toneParameters(run.GetOr(prop::ModelToneParameters, {})) {
    // A lookset that cannot be resolved counts as the standard one, whatever the failed call left
    // in the variable.
    if (ZelResolveLooksetId(&run, &lookset) != kZelError_None) lookset = kLooksetStandard;
    const ZelLevels12 levels = ZelLevelsOn12Bits(run.GetOr(prop::LevelRecord, {}).levels);
    black = levels.black, middle = levels.middle, white = levels.white;
    // The property to read depends on the stage: the linear one takes the exposure of the run, the
    // others the compensation. The value is in stops, since later steps raise 2 to it.
    exposure = FiniteOrZero(
        run.GetOr(run.GetOr(prop::LinearRawStage, 0) != 0 ? prop::RunExposure : prop::ExposureCompensation, 0));
  }
  // A level record without a white, or a missing one, counts as full 12-bit white. The minimum is
  // taken before the cast, so a huge unsigned value cannot turn negative.
  int32_t White() const { return white < 1 ? kWhite12 : static_cast<int32_t>(std::min<uint32_t>(white, kRawLevels)); }
};

RawRecipeSettings::RawRecipeSettings(CZelPropertyServer& run, bool extraGains, tagZelFPoint validCorner) {
  const CZelProcessData* process = run.processData();
  if (!process) throw CZelException(kZelError_DataMissing);

  const Facts facts(run);
  const kZelImageSrc source = run.values.imageSource;
  params.whiteBalanceOnly = run.GetOr(prop::WhiteBalanceOnly, 0) == 1;
  SetWhiteBalance(run, facts);
  SetLevels(run, facts);
  // The HDR tables are kept in hdr_ because params.hdr only points to them. White balance alone
  // skips this branch even in HDR mode, and goes on to the ordinary kernels.
  if (run.GetOr(prop::HDRMode, 0) != 0 && !params.whiteBalanceOnly) {
    params.hdr = &hdr_.emplace(run, facts.newest);
    kernel = ZelRawRecipeHdrKernel;
    return;
  }

  tones_ = MakeRawToneTables(*process, source != kZelImageSrc_FullView, params.whiteBalanceOnly);
  params.firstTone = tones_.first.get();
  params.secondTone = tones_.second.get();
  params.chroma = tones_.chroma.get();

  SetModelParameters(facts);
  SetChromaLimits(run, facts);

  // One entry for each magnitude from 0 to 32767, which is where the kernels cap their index.
  saturation_.resize(32768);
  BuildHighIsoCurve(saturation_.data(), 32768, facts.smallRaw, static_cast<uint32_t>(facts.iso),
                    static_cast<uint16_t>(facts.index), source == kZelImageSrc_Thumbnail);
  // The kernels multiply by an entry and shift by 7, so 128 changes nothing. A table of nothing
  // but 128 is not handed over, which spares them the look-up.
  if (std::any_of(saturation_.begin(), saturation_.end(), [](uint16_t s) { return s != 128; }))
    params.saturation = saturation_.data();

  // The bound function holds a bare pointer to the plugin, so the attached object has to outlive
  // the use of params.
  if (const auto* plugin = As<CZelSpecialPluginObject>(run.attachedObject()); plugin && plugin->ProbeModifyPlanarRGB())
    params.pixelHook = std::bind_front(&CZelSpecialPluginObject::ModifyPixelRGB, plugin);

  // Thumbnails and fast previews ask for vectors whatever the priority says; other pictures do so
  // unless simdPriority is 1.
  const bool vectors = source == kZelImageSrc_Thumbnail || source == kZelImageSrc_DCFThumbnail ||
                       ZelIsFastPreviewSequence(static_cast<uint32_t>(run.values.sequenceType)) ||
                       run.values.simdPriority != 1;
  // The first condition that holds wins: a newest model takes the packed kernel even in the linear
  // stage, and the linear stage goes before the colour matrix.
  if (facts.newest) {
    kernel = ZelRawRecipePackedKernel;
  } else if (run.GetOr(prop::LinearRawStage, 0) != 0) {
    kernel = ZelRawRecipeLinearKernel;
  } else if (facts.parameters.usesColourMatrix != 0) {
    kernel = ZelRawRecipeChromaKernel;
    SetColourMatrix(run, facts, extraGains);
  } else {
    // A pixel hook forces the scalar kernel, since the vectorised one has no call for it.
    kernel = vectors && !params.pixelHook ? ZelRawRecipeMainKernel : ZelRawRecipeMainKernelScalar;
    SetRadialLimits(run, facts, validCorner);
  }
}

void RawRecipeSettings::SetWhiteBalance(CZelPropertyServer& run, const Facts& facts) {
  // Ratios are worked out in floating point, and follow a click into deep water as far as finished pictures do.
  const int32_t most = facts.smallRaw ? kMostGain : INT32_MAX;
  const auto limited = [most](int32_t gain) { return std::clamp(gain, 0, most); };
  const auto colours = [&](const CellValues& gains) -> std::array<int32_t, 3> {
    return {limited(gains.red), limited(gains.green()), limited(gains.blue)};
  };
  params.gains = colours(facts.gains);
  // With None the kernels pass the data through without gains. Gain multiplies by gains / 1024,
  // and Ratio, set below for fast previews, multiplies by gains / divisors.
  params.gainUse = facts.smallRaw ? RawGainUse::Gain : RawGainUse::None;
  if (ZelIsScreenFastPreviewSequence(static_cast<uint32_t>(run.values.sequenceType))) {
    // The data of fast previews have the gains of an earlier moment.
    CellValues before{};
    // Without the earlier gains there is nothing to divide by, so the run ends here instead of
    // showing wrong colours.
    if (run.Get(prop::RunPreviewGains, &before) != kZelError_None) throw CZelException(kZelError_DataMissing);
    params.divisors = colours(before);
    // A gain of 0 counts as 1024, which is unity; the kernels divide by these numbers without a
    // test of their own.
    for (int32_t& divisor : params.divisors)
      if (divisor == 0) divisor = 1024;
    if (!facts.smallRaw) {
      params.gainUse = RawGainUse::Ratio;
      // Where there is room above white, blown light stays white in the gains of the moment. This is for thumbnails:
      // full views have these gains since their highlights were brought back.
      params.white = {kRawLevels, 2 * kRawLevels};
      if (const int32_t raised = RaisedWhiteLevel(run); raised > kWhite12) {
        const auto [red, green, blue] = HighlightRange::ClipLevels(run, before, HighlightRange::IsSimple(run));
        // Compares gains[0] / divisors[0] with gains[2] / divisors[2] without dividing. Red 1800
        // over 2000 and blue 1700 over 1600 give 2880000 < 3400000, so red falls. The gains may
        // reach INT32_MAX here, hence 64 bits.
        const bool redFalls =
            int64_t{params.gains[0]} * params.divisors[2] < int64_t{params.gains[2]} * params.divisors[0];
        // Light is coloured until the falling one of red and blue clips, which lamp light puts above all data.
        const int32_t last = redFalls ? red : blue;
        const int32_t full = last > kWhite15 ? last : std::min(last, HighestRawValue(raised));
        // The upper end lies at least 256 above green, so that the range in which light turns
        // white is never empty.
        params.white = {green, std::max(full, green + 256)};
      }
    }
  }
  params.limits.whiteBalance =
      static_cast<int32_t>(std::min<uint32_t>(run.GetOr(prop::RunGainClipLevel, 65535), kRawLevels));
  // 512 is unity: one stop up gives 1024, one stop down 256. Five stops would be 16384 and are
  // held at 16383.
  params.scale = std::clamp(ToInt(std::exp2(facts.exposure) * 512), 0, kMostGain);
  // Only a darker exposure sets this gain; from 0 stops up the default of the parameters stays.
  if (facts.exposure < 0) {
    uint32_t unused = 0;
    params.exposureGain =
        ComputeCompensatedGain1024(&unused, std::exp2(facts.exposure), facts.iso, 0, facts.highlightRange);
  }
}

// Derives the levels at which the kernels cut their values, on a scale where 12-bit white is
// 32767. The newest models start from 14-bit clip levels, the others from a 12-bit sensor white.
// In both cases the three colours are made equal before they are scaled.
void RawRecipeSettings::SetLevels(CZelPropertyServer& run, const Facts& facts) {
  const int64_t white = facts.White();
  ZelRawRecipeKernelParams::Limits& limits = params.limits;
  // These four begin at the white of the settings; the branch for the newest models below and
  // SetColourMatrix may replace rebuilt afterwards.
  params.toneInputCap = params.chromaTermCap = limits.balanced = limits.rebuilt = Cap(white);
  const auto word = [](int32_t gain) { return static_cast<uint32_t>(gain); };
  const uint32_t gains[4] = {word(facts.gains.red), word(facts.gains.green1), word(facts.gains.green2),
                             word(facts.gains.blue)};

  if (facts.newest) {
    int64_t levels[3] = {kWhite14, kWhite14, kWhite14};
    ZelGetRawClipLevels(&levels[0], &levels[1], &levels[2], &run, gains);
    LevelOut(levels);
    for (size_t c = 0; c < 3; ++c) {
      int64_t level = std::clamp<int64_t>(levels[c], 0, kWhite14);
      if (white < kWhite12)
        level = level * white / kWhite12;
      else if (white < 4607)
        level = InterpolateClampedLinear({kWhite12, static_cast<int32_t>(level)}, {4607, 18431},
                                         static_cast<int32_t>(white));
      else if (white > 4607)
        level = white * kWhite14 / kWhite12;
      // From the 14-bit scale to that of the kernels: 16383 becomes 32767, and nothing passes
      // kRawLevels.
      limits.chroma[c] = limits.exposure[c] =
          static_cast<int32_t>(std::min<int64_t>(level * kWhite15 / kWhite14, kRawLevels));
    }
    // After LevelOut the three colours are equal and were scaled alike, so the first stands for
    // all.
    limits.rebuilt = limits.chroma[0];
    return;
  }

  uint32_t sensor = run.GetOr(prop::WhiteLevel, kWhite12);
  if (facts.compact)
    ZelLimitOldModelWhiteLevel(sensor, {gains[0], gains[1], gains[2], gains[3]}, static_cast<uint32_t>(facts.iso),
                               facts.index);
  const int64_t start = std::min<int64_t>(sensor, kWhite12);
  int64_t levels[3] = {start, start, start};
  if (const int64_t clip = run.GetOr(prop::ClipLevel, 0); clip > 0) {
    levels[1] = clip;
    if (facts.gains.red < sensor / clip) levels[0] = clip * facts.gains.red;
    if (facts.gains.blue < sensor / clip) levels[2] = clip * facts.gains.blue;
  }
  LevelOut(levels);
  for (size_t c = 0; c < 3; ++c) {
    const int64_t level = std::clamp<int64_t>(levels[c], 0, kWhite12) * kWhite15 / kWhite12;
    const int64_t scaled = std::min<int64_t>(level * white / kWhite12, kRawLevels);
    limits.chroma[c] = static_cast<int32_t>(scaled);
    // A white below 4095 lowers both limits: 2048 takes 32767 down to 16387. A higher white raises
    // the chroma limit alone, and the exposure limit stays at the unscaled level.
    limits.exposure[c] = static_cast<int32_t>(white < kWhite12 ? scaled : level);
  }
}

void RawRecipeSettings::SetModelParameters(const Facts& f) {
  ZelRawRecipeKernelParams& p = params;
  const ZelModelParameters& m = f.parameters;
  p.redFromRed = m.redFromRed, p.redFromBlue = m.redFromBlue;
  p.blueFromRed = m.blueFromRed, p.blueFromBlue = m.blueFromBlue;
  // The data have one green channel, so it gets the weights of both greens.
  p.base = {m.baseRed, m.baseGreen1 + m.baseGreen2, m.baseBlue};
  // Only the source of the cross terms differs for the newest models; the kernels read the same
  // four fields.
  const ZelModelParameters::Cross& cross = f.newest ? m.newestCross : m.cross;
  p.crossNegativeV = cross.negativeV, p.crossNegativeU = cross.negativeU;
  p.crossU = cross.u, p.crossV = cross.v;
  p.blueGainPositive = m.blueGainPositive, p.blueGainNegative = m.blueGainNegative;
  p.redGainPositive = m.redGainPositive, p.redGainNegative = m.redGainNegative;
  p.minimumWeights = Widened(m.minimumWeights);
  p.luminance = Widened(m.luminance);
  p.toneOffsets = Widened(m.toneOffsets);

  const bool early = IsEarlyCompactModel(f.model);
  p.indexByMinimum = early || (f.index > 91 && m.indexesByMinimum != 0);
  p.darkChroma = early;
  p.darkChromaMode = static_cast<int32_t>(ToneTableVariant(f.index));
  p.boostU = m.boostsU != 0;
  // Chooses how the main kernels treat the differences: models up to index 22 pass each through
  // the table on its own, later ones let the larger of the two decide for both.
  p.chromaByMagnitude = f.index > 22;
  p.chromaTableIsGain = HasEvenChromaTables(f.index, f.compact);
  p.addToneOffsets = f.lookset == kLooksetMonochrome;
  // Without this the pointers keep their default; SuppressHighlights does nothing unless it finds
  // both tables.
  if (m.suppresses != 0) {
    BuildClampedRampTable256(suppressionU_.data(), m.suppressionU);
    BuildClampedRampTable256(suppressionV_.data(), m.suppressionV);
    p.suppressionU = suppressionU_.data();
    p.suppressionV = suppressionV_.data();
  }
  // Copied into a member first, because the facts end with the constructor while the pointer in
  // params is used later.
  regions_ = m.regions;
  p.regions = regions_.data();
  p.regionWeights = Widened(m.regionWeights);
}

// Fills the four limit tables of the camera, lets the run replace them, and fits them to the white
// level. The result tells the kernels how much colour stays by luminance, green minus red, and
// green minus blue.
void RawRecipeSettings::SetChromaLimits(CZelPropertyServer& run, const Facts& facts) {
  ZelRawParamQuery query{.modelId = facts.model,
                         .highlightRange = facts.highlightRange,
                         .looksetId = facts.lookset,
                         .iso = facts.iso,
                         .colourSpace = run.GetOr(prop::ColorSpace, 1),
                         .smallRaw = facts.smallRaw};
  auto white = static_cast<int32_t>(std::min<uint32_t>(facts.white, INT32_MAX));
  auto& tables = cameraLimits;
  // Each pass writes exposurePercent again, so the value of the last kind is the one that stays.
  // The loop for the gamut table below leaves it alone.
  for (uint32_t kind = 0; kind < 4; ++kind)
    params.exposurePercent =
        static_cast<int32_t>(SelectRawParamTable(static_cast<ZelRawParamKind>(kind), query, tables[kind]));
  // Tables of a limited gamut take the place of those just selected, and are fitted to full 12-bit
  // white instead of the level record.
  if (facts.gamutTable) {
    white = kWhite12;
    query.limitedMode = true;
    query.limitedColourSpace = static_cast<int32_t>(run.GetOr(prop::GamutColorSpace, kNoValue));
    for (uint32_t kind = 0; kind < 4; ++kind)
      SelectRawParamTable(static_cast<ZelRawParamKind>(kind), query, tables[kind]);
  }
  constexpr ZelPropertyID replacements[] = {kZelPropertyRunChromaLimitTable0, kZelPropertyRunChromaLimitTable1,
                                            kZelPropertyRunChromaLimitTable2, kZelPropertyRunChromaLimitTable3};
  for (size_t kind = 0; kind < 4; ++kind) {
    uint32_t type = 0, size = 0;
    // A table is 1024 entries of 16 bits, or 2048 bytes. A property that is missing or shorter
    // leaves the selected table in place, and of a longer one only the first 2048 bytes count.
    if (run.GetPropertySize(replacements[kind], 0, &type, &size) != kZelError_None || size < 2048) continue;
    std::vector<uint8_t> bytes(size);
    if (run.GetPropertyData(replacements[kind], 0, size, bytes.data()) == kZelError_None)
      std::memcpy(tables[kind], bytes.data(), 2048);
  }

  const ZelModelToneParameters::Limits &thresholds = facts.toneParameters.thresholds,
                                       &knees = facts.toneParameters.knees;
  const auto curve = [&](ZelRawParamKind kind, uint32_t threshold, uint32_t knee) -> ZelChannelCurve {
    return {tables[kind], static_cast<uint16_t>(threshold), static_cast<int32_t>(knee)};
  };
  uint16_t unused[1024], greenRed[1024];
  ResampleChannelCurves(luminanceLimit_.data(), unused, greenRed, greenBlueLimit_.data(),
                        curve(kZelRawParam_Luminance, thresholds.luminance, knees.luminance),
                        curve(kZelRawParam_GreenRed, thresholds.greenRed, knees.greenRed),
                        curve(kZelRawParam_GreenBlue, thresholds.greenBlue, knees.greenBlue), white);
  // Both signs share one table with its middle at 1023: a difference of +5 is found at 1028, one
  // of -5 at 1018. The negative side comes straight from the camera's table, without resampling,
  // and starts at 1 so that the middle keeps the entry written here.
  for (size_t i = 0; i < 1024; ++i) greenRedLimit_[1023 + i] = greenRed[i];
  for (size_t i = 1; i < 1024; ++i) greenRedLimit_[1023 - i] = tables[kZelRawParam_GreenRedNegative][i];
  params.luminanceLimit = luminanceLimit_.data();
  params.greenRedLimit = greenRedLimit_.data();
  params.greenBlueLimit = greenBlueLimit_.data();
  // This reads through the three pointers set above, so it has to come after them and after the
  // last change to the tables.
  params.levelLimits = ZelFindLevelLimits(params);
}

void RawRecipeSettings::SetRadialLimits(CZelPropertyServer& run, const Facts& facts, tagZelFPoint validCorner) {
  const auto sequence = run.values.sequenceType;
  if (facts.index <= 77 || facts.compact || run.values.imageSource == kZelImageSrc_Thumbnail ||
      sequence == kZelProcessSequenceType_ExpComposite || sequence == kZelProcessSequenceType_HDRComposite)
    return;
  if (ZelCalcLensCorrectionGeometry(run, validCorner, false, {}, &geometry_) != kZelError_None || !geometry_.lensTable)
    return;
  // The kernels interpolate between entry i and i + 1 up to 13999, so a shorter table would be
  // read past its end. Written as a negation, the second test also turns away a scale that is not
  // a number.
  if (geometry_.lensTable->size() < 14000 * sizeof(uint32_t) || !(geometry_.scale > 0)) return;
  RawRadialLimits& radial = params.radial;
  // A percentage on a scale of 1024: 50 gives 512, and more than 100 counts as 100.
  radial.blend = std::clamp(RoundToInt(geometry_.amount * 1024 / 100), 0, 1024);
  radial.scale = geometry_.pitch / geometry_.scale / 21.635 * 4095.0;
  radial.x = geometry_.origin.x + geometry_.centre.x;
  radial.y = geometry_.origin.y + geometry_.centre.y;
  // The table belongs to geometry_, which is a member for this reason.
  radial.gains = reinterpret_cast<const uint32_t*>(geometry_.lensTable->data());
}

// Adds what the chroma kernel needs: the matrices, gains for the colour part, another limit for
// rebuilt values and, where the camera has them, separate tone tables for red and blue. It relies
// on gainUse from SetWhiteBalance and replaces limits.rebuilt from SetLevels.
void RawRecipeSettings::SetColourMatrix(CZelPropertyServer& run, const Facts& facts, bool extraGains) {
  ZelRawRecipeKernelParams& p = params;
  p.colourMatrix = Widened(facts.parameters.colourMatrix);
  p.outputMix = Widened(facts.parameters.outputMix);

  const bool ratio = p.gainUse == RawGainUse::Ratio;
  const CellValues before = run.GetOr(prop::RunPreviewGains, CellValues::Same(1024));
  // A quotient with 1024 as unity: 1500 over 2000 gives 768. A divisor of 0 counts as 1024.
  const auto per = [](int64_t gain, int64_t divisor) { return gain * 1024 / (divisor == 0 ? 1024 : divisor); };
  const auto limited = [](int64_t gain) { return static_cast<int32_t>(std::clamp<int64_t>(gain, 0, 16384)); };
  if (extraGains && IsOldestModel(facts.model)) {
    // The extra gains are taken relative to what the data already hold: the earlier gains in a
    // fast preview, else those of the run.
    const CellValues unity = CellValues::Same(1024), &base = ratio ? before : facts.gains;
    const CellValues first = run.GetOr(prop::RunExtraGains, unity);
    const CellValues second = run.GetOr(prop::RunExtraCompanionGains, unity);
    const int64_t green = (per(first.green1, base.green1) + per(first.green2, base.green2)) / 2;
    // The product of two gains on the scale of 1024 is brought back to that scale: 2048 and 1536
    // give 3072.
    p.chromaGains = {static_cast<int32_t>(int64_t{limited(per(first.red, base.red))} * limited(second.red) / 1024),
                     static_cast<int32_t>(int64_t{limited(green)} * limited(second.green1) / 1024),
                     static_cast<int32_t>(int64_t{limited(per(first.blue, base.blue))} * limited(second.blue) / 1024)};
    p.chromaDivisor = 1024;
  } else if (ratio) {
    const CellValues& gains = facts.gains;
    p.chromaGains = {limited(per(gains.red, before.red)),
                     limited((per(gains.green1, before.green1) + per(gains.green2, before.green2)) / 2),
                     limited(per(gains.blue, before.blue))};
    p.chromaDivisor = 1024;
  }

  // From 12 to 14 bits: a curve that reaches its end at 4000 sets the limit to 16000. Where camera
  // tones are asked for but the model has none, the limit from SetLevels stays.
  if (!facts.asksCameraTones)
    p.limits.rebuilt =
        4 * std::min(ZelFindToneCurveSaturation(run.processData()->modelCurves.tone, kWhite12), kWhite12);
  if (!facts.cameraTones) return;
  p.limits.rebuilt = kWhite14;

  const auto pivot = static_cast<int32_t>(run.GetOr(prop::ExposureBase, facts.middle));
  // With a gamut table the levels of the record do not count for the ends, so the curve spans all
  // 12 bits; the middle still comes from the record.
  const uint32_t black = facts.gamutTable ? 0 : facts.black, white = facts.gamutTable ? kWhite12 : facts.white;
  const auto make = [&](const ZelCurvePoints& curve) {
    std::vector<uint32_t> table(131072);
    ZelBuildToneTable({.header = facts.toneParameters.header,
                       .points = curve,
                       .low = black,
                       .mid = facts.middle,
                       .high = white,
                       .pivot = pivot,
                       .highlight = run.GetOr(prop::Highlight, 0),
                       .shadow = run.GetOr(prop::Shadow, 0),
                       .oneWay = true},
                      table);
    return MakeRawToneTable(table);
  };
  // The members own the tables, and params gets bare pointers to them.
  redTone_ = make(run.processData()->modelCurves.redTone);
  blueTone_ = make(run.processData()->modelCurves.blueTone);
  p.redTone = redTone_.get();
  p.blueTone = blueTone_.get();
}

}  // namespace zel

// Fits a spline through the points and walks up from 0 to the first input whose rounded output is
// at least n - 1. A straight curve with n = 4095 gives 4094; a curve that never gets there gives n
// - 1 as well.
int32_t ZelFindToneCurveSaturation(const ZelCurvePoints& curve, int32_t n) {
  // The count comes with the record, so it is cut to the size of the two arrays below.
  const size_t count = std::min<size_t>(curve.count, ZelCurvePoints::kMaxPoints);
  double x[ZelCurvePoints::kMaxPoints], y[ZelCurvePoints::kMaxPoints];
  for (size_t i = 0; i < count; ++i) x[i] = curve.x[i] * (n / 16383.0), y[i] = curve.y[i] * (n / 16383.0);
  const zel::Spline spline({x, count}, {y, count});
  for (int32_t i = 0; i < n; ++i)
    if (zel::RoundToInt(spline.At(i)) >= n - 1) return i;
  return n - 1;
}

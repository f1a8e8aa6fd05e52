// The record from which a player develops the frames of a RAW movie itself. It holds what a develop here would use.
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "colour/looks/lookset_id.h"
#include "colour/looks/raw_parameter_tables.h"
#include "colour/model_blocks.h"
#include "colour/profiles/profile.h"
#include "colour/white_balance/raw_clip_levels.h"
#include "imageserver/parameters/develop_parameters.h"
#include "imageserver/services/services.h"
#include "proc/raw/raw_values.h"
#include "proc/raw/recipe/raw_recipe_settings.h"
#include "proc/raw/recipe/raw_tone_tables.h"
#include "property/preset_records.h"
#include "run/tables/preparation.h"

using namespace zel;

static_assert(sizeof(ZelRawMovieParam) == 5280 && offsetof(ZelRawMovieParam, modelParameters) == 108);
static_assert(offsetof(ZelRawMovieParam, colorLimitBytes) == 3316 &&
              offsetof(ZelRawMovieParam, adjustmentGridBytes) == 5052);
static_assert(offsetof(ZelRawMovieParam, lensTableBytes) == 5008 && offsetof(ZelRawMovieParam, colorLimits) == 5088);

namespace {

// kZelPropertyModelMovieParameters. A player gets the middle part.
struct MovieParameters {
  uint8_t forEngine[72], forPlayer[444], end[4];
};
static_assert(sizeof(MovieParameters) == 520);

// ZelReleaseRawMovieParam frees the record and each of its blocks; until they are handed out, these do.
class Allocations {
 public:
  ~Allocations() {
    for (void* block : blocks_) std::free(block);
  }

  // A copy of the values as T; null for none.
  template <class T, class From>
  T* Copy(const From* values, size_t count, uint32_t* bytes = nullptr) {
    if (!values || count == 0) return nullptr;
    T* block = static_cast<T*>(Allocate(count * sizeof(T)));
    std::copy_n(values, count, block);
    if (bytes) *bytes = static_cast<uint32_t>(count * sizeof(T));
    return block;
  }
  void* Copy(const CZelProcessCacheData& slot, uint32_t* bytes) {
    auto* profile = slot.object<CZelProfile>();
    const auto loaded = profile ? profile->GetLoadedData() : nullptr;
    const ByteView view = loaded ? loaded->view() : slot.table();
    return Copy<uint8_t>(view.data(), view.size(), bytes);
  }
  void HandOut() { blocks_.clear(); }

 private:
  void* Allocate(size_t bytes) {
    void*& block = blocks_.emplace_back();
    block = std::malloc(bytes);
    if (!block) throw CZelException(kZelError_OutOfMemory);
    return block;
  }

  std::vector<void*> blocks_;
};

float Real(ICZelPropertyContainer* settings, Property<double> property) {
  constexpr double kLargest = std::numeric_limits<float>::max();
  return settings ? static_cast<float>(std::clamp(settings->GetOr(property, 0), -kLargest, kLargest)) : 0;
}

void TellLens(CZelPropertyServer& run, ZelRawMovieParam& record) {
  // A locked correction stays as shot.
  const auto settingsFor = [&run](uint32_t locked) -> ICZelPropertyContainer* {
    if (locked != 0) return run.layers().atCapture;
    return &run;
  };
  record.vignettingLocked = run.GetOr(prop::VignettingLocked, 1);
  ICZelPropertyContainer* from = settingsFor(record.vignettingLocked);
  record.vignettingOn = from && from->IsOn(prop::VignettingCorrection);
  record.vignetting = Real(from, prop::VignettingCorrection);

  record.aberrationLocked = run.GetOr(prop::ChromaticAberrationLocked, 1);
  from = settingsFor(record.aberrationLocked);
  record.aberrationOn = from && from->IsOn(prop::ChromaticAberrationCorrection);
  record.aberration = Real(from, prop::ChromaticAberrationCorrection);
  record.aberrationRed = Real(from, prop::ChromaticAberrationRed);
  record.aberrationBlue = Real(from, prop::ChromaticAberrationBlue);
}

void TellLevels(CZelPropertyServer& run, ZelRawMovieParam& record) {
  const CellValues black = run.GetOr(prop::RawBlackLevels, CellValues::Same(0));
  const CellValues gains = run.GetOr(prop::RunWhiteBalanceGains, CellValues::Same(1024));
  std::memcpy(record.blackLevels, &black, sizeof black);
  std::memcpy(record.gains, &gains, sizeof gains);
  record.whiteLevel = run.GetOr(prop::WhiteLevel, 4095);
  record.clipLevel = run.GetOr(prop::ClipLevel, 0);

  ZelLevelRecord levels{};
  run.ReadRecord(prop::LevelRecord, &levels);
  const ZelLevels12 on12Bits = ZelLevelsOn12Bits(levels.levels);
  std::ranges::copy(std::array{on12Bits.black, on12Bits.middle, on12Bits.white}, record.levels);
  int64_t clip[3] = {16383, 16383, 16383};
  ZelGetRawClipLevels(&clip[0], &clip[1], &clip[2], &run, std::bit_cast<std::array<uint32_t, 4>>(gains).data());
  for (size_t c = 0; c < 3; ++c)
    record.channelClipLevels[c] = static_cast<uint32_t>(std::clamp<int64_t>(clip[c], 0, UINT32_MAX));
}

void TellSettings(CZelPropertyServer& run, ZelRawMovieParam& record) {
  record.exposure = Real(&run, prop::RunExposure);
  record.luminanceNoiseReduction = Real(&run, prop::LuminanceNoiseReduction);
  record.chrominanceNoiseReduction = Real(&run, prop::ChrominanceNoiseReduction);
  record.modelID = run.GetOr(prop::ModelID, 0);
  if (ZelResolveLooksetId(&run, &record.looksetID) != kZelError_None) record.looksetID = kLooksetStandard;
  record.hdrMode = run.GetOr(prop::HDRMode, 0);
  record.highlightRangeMode = run.GetOr(prop::HighlightRangeMode, 0);
  record.isoSpeed = run.GetOr(prop::ISOSpeed, 0);
  record.colorSpace = run.GetOr(prop::ColorSpace, 1);
  record.linearTone = run.GetOr(prop::LinearTone, 0);
  record.gamutColorSpace = run.GetOr(prop::GamutColorSpace, 0);
  record.useGamutTable = run.GetOr(prop::UseGamutTable, 0);
  record.gamutMatrixCode = run.GetOr(prop::GamutMatrixCode, 0);
}

void TellModel(CZelPropertyServer& run, ZelRawMovieParam& record) {
  ZelModelToneParameters tone{};
  run.ReadRecord(prop::ModelToneParameters, &tone);
  record.toneValue = static_cast<float>(tone.header.rampBlend);
  record.toneSwitch = tone.blendsRatio;
  for (size_t i = 0; i < 2; ++i) {
    record.toneValues[i] = static_cast<float>(tone.redLed[i]);
    record.toneValues[2 + i] = static_cast<float>(tone.blueLed[i]);
  }
  MovieParameters movie{};
  run.ReadRecord(kZelPropertyModelMovieParameters, &movie);
  std::memcpy(record.modelParameters, movie.forPlayer, sizeof movie.forPlayer);
}

// What a tone curve makes of light that is stretched first.
std::vector<int32_t> Stretched(const RawToneTable& tone, double stretch) {
  std::vector<int32_t> stretched(kRawLevels);
  for (size_t light = 0; light < stretched.size(); ++light) {
    const double place = std::min(static_cast<double>(light) * stretch, kRawLevels - 1.0);
    const auto below = static_cast<size_t>(place);
    stretched[light] = ToInt(std::lerp(tone[below], tone[below + 1], place - static_cast<double>(below)));
  }
  return stretched;
}

void AddCurves(CZelPropertyServer& run, ZelRawMovieParam& record, Allocations& blocks) {
  const bool hdr = record.hdrMode != 0;
  const CZelProcessData& tables = *run.processData();
  const RawToneTables curves =
      MakeRawToneTables(tables, /*thumbnail=*/false, /*withoutFirst=*/run.GetOr(prop::WhiteBalanceOnly, 0) == 1);
  // In HDR mode exposure moves the white level, and a develop stretches the light to it before the first curve. A
  // player does not, so the stretch goes into the curve.
  const double stretch = hdr && record.levels[2] != 0 ? 4095.0 / record.levels[2] : 1;
  record.firstTone = blocks.Copy<int32_t>(Stretched(*curves.first, stretch).data(), kRawLevels, &record.firstToneBytes);
  // The second curve is for the colour differences. HDR mode has another one in its place, which goes on from what the
  // first one gives to the code of the display.
  record.secondTone =
      hdr ? static_cast<int32_t*>(blocks.Copy(tables.slot(ZelCacheSlot::SecondToneTable), &record.secondToneBytes))
          : blocks.Copy<int32_t>(curves.second->data(), kRawLevels, &record.secondToneBytes);
  record.chroma = blocks.Copy<int32_t>(curves.chroma.get(), /*count=*/65536, &record.chromaBytes);
}

void AddColourLimits(CZelPropertyServer& run, ZelRawMovieParam& record, Allocations& blocks) {
  constexpr size_t kLimits = 1024, kSaturations = 32768, kSuppressions = 256;
  const RawRecipeSettings stage(run, /*extraGains=*/false);
  const ZelRawRecipeKernelParams& p = stage.params;
  record.exposurePercent = static_cast<uint32_t>(p.exposurePercent);
  std::ranges::copy(p.luminance, record.luminanceWeights);
  std::ranges::copy(p.base, record.baseWeights);
  std::ranges::copy(std::array{p.redFromRed, p.redFromBlue, p.blueFromRed, p.blueFromBlue}, record.differenceMatrix);

  // greenRedLimit holds differences from -1023 to 1023. A player gets both halves apart, each from 0 on.
  const uint16_t* greenRed = p.greenRedLimit + kLimits - 1;
  std::array<uint16_t, kLimits> redGreen;
  std::reverse_copy(p.greenRedLimit, greenRed + 1, redGreen.begin());
  // Both kinds of limits go by ZelRawParamKind. These are fitted to the white of the settings.
  const uint16_t* const fitted[] = {greenRed, p.greenBlueLimit, p.luminanceLimit, redGreen.data()};
  for (size_t kind = 0; kind < 4; ++kind) {
    record.colorLimits[kind] = blocks.Copy<uint32_t>(fitted[kind], kLimits, &record.colorLimitBytes[kind]);
    record.cameraLimits[kind] =
        blocks.Copy<uint16_t>(stage.cameraLimits[kind], kLimits, &record.cameraLimitBytes[kind]);
  }
  const std::vector<uint16_t> neutral(kSaturations, 128);
  record.saturation =
      blocks.Copy<uint16_t>(p.saturation ? p.saturation : neutral.data(), kSaturations, &record.saturationBytes);
  record.highlightSuppression[0] = blocks.Copy<uint16_t>(p.suppressionU, kSuppressions);
  record.highlightSuppression[1] = blocks.Copy<uint16_t>(p.suppressionV, kSuppressions);
}

void AddTables(CZelProcessData& process, ZelRawMovieParam& record, Allocations& blocks) {
  for (size_t i = 0; i < 3; ++i)
    record.lensTables[i] = blocks.Copy(process.curveSlot(ZelCacheSlot::DistortionTable, i), &record.lensTableBytes[i]);
  for (size_t i = 0; i < 4; ++i)
    record.userCurves[i] = blocks.Copy(process.curveSlot(ZelCacheSlot::UserCurve, i), &record.userCurveBytes[i]);
  record.looksetGrid = blocks.Copy(process.slot(ZelCacheSlot::LooksetProfile), &record.looksetGridBytes);
  // The preset of the host, else the one as shot.
  const CZelProcessCacheData& hostsPreset = process.slot(ZelCacheSlot::CustomLooksetProfile);
  record.presetGrid = blocks.Copy(hostsPreset.empty() ? process.slot(ZelCacheSlot::SecondLooksetProfile) : hostsPreset,
                                  &record.presetGridBytes);
  record.adjustmentGrid = blocks.Copy(process.slot(ZelCacheSlot::HueAxisProfile), &record.adjustmentGridBytes);
}

}  // namespace

ZelError zel::CreateRawMovieParam(PhotoState& photo, void** made, uint32_t* size) {
  const LockScope scope(*photo.lock);
  if (!photo.status.developable) return kZelError_NotSupported;
  ZelDevelopRequest request;
  request.prepare = false;  // done here, as a player needs other tables
  const auto run = BuildDevelopParameters(photo, request);
  CZelProcessData& tables = *run->processData();
  Check(PrepareWhiteBalance(tables, *run));
  Check(PrepareModelParameterTables(tables, *run, photo.model.get()));
  Check(PrepareDevelopParameters(tables, *run));
  photo.process->TakeAllTablesFrom(tables);
  // Only now, as the photo has no use for them: a develop has profiles in the place of colour grids.
  Check(PrepareColourGrids(tables, *run));

  ZelRawMovieParam record{};
  Allocations blocks;
  TellLevels(*run, record);
  TellLens(*run, record);
  TellSettings(*run, record);
  TellModel(*run, record);
  AddTables(tables, record, blocks);
  AddCurves(*run, record, blocks);
  // In HDR mode the RAW stage has no colour limits, but a player needs them. So the mode ends before they are made.
  if (record.hdrMode != 0) Check(run->Set(prop::HDRMode, 0));
  AddColourLimits(*run, record, blocks);
  *made = blocks.Copy<ZelRawMovieParam>(&record, 1, size);
  blocks.HandOut();
  return kZelError_None;
}

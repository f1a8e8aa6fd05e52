#include "run/tables/preparation.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <vector>

#include "colour/curves/tone_levels.h"
#include "colour/looks/lookset_id.h"
#include "property/preset_records.h"
#include "run/develop_predicates.h"
#include "run/property_server.h"
#include "run/tables/colour_tables.h"
#include "run/tables/lens_tables.h"
#include "run/tables/tone_tables.h"
#include "run/tables/white_balance_levels.h"

namespace zel {
namespace {

using Slot = ZelCacheSlot;

// What every function of the header needs to know first.
struct Picture {
  bool embedded = false;  // nothing to prepare
  uint32_t fileKind = 0;
  uint32_t model = 0;
  bool isCoreRaw = false;

  explicit Picture(ICZelPropertyContainer& source)
      : embedded(ZelIsEmbeddedImageSource(RunValuesOf(source).imageSource)) {
    Check(source.Get(prop::FileKind, &fileKind) == kZelError_None ? kZelError_None : kZelError_DataMissing);
    model = source.GetOr(prop::ModelID, 0);
    isCoreRaw = ZelIsCoreDevelopedRaw(fileKind, model);
  }
};

ZelError SetLensCacheKeys(CZelProcessData& process, ICZelPropertyContainer& source) {
  if (source.GetOr(prop::HasLensData, 1) == 0) return kZelError_None;
  if (!process.lensData() || !source.HasValue(prop::SubjectDistance)) return kZelError_DataMissing;
  const auto key = ZelDistortionKey::Of(source);
  for (const Slot slot : {Slot::DistortionTable, Slot::VignettingTable, Slot::AberrationTable})
    process.slot(slot).SetKey(key);
  return kZelError_None;
}

// The curves of the camera model, shaped by the levels and the sliders for shadows and highlights.
ZelError SetModelCurveKeys(CZelProcessData& process, ICZelPropertyContainer& source, CZelModelObject* model) {
  if (!model) return kZelError_PartMissing;
  ZelModelCurves curves{};
  if (const ZelError error = model->GetDevelopPropertyData(source, kZelPropertyModelCurves, 0, sizeof curves, &curves);
      error != kZelError_None)
    return error;
  process.modelCurves = curves;

  ZelLevelRecord record{};
  record.levels = kZelDefaultPresetLevels;
  record.levels.middle = source.GetOr(prop::ExposureBase, 1200);
  source.ReadIfPresent(prop::LevelRecord, &record);
  const uint32_t sensorLevel = curves.tone.x[8] | uint32_t{curves.tone.x[9]} << 16;
  if (const ZelError error = process.Set(prop::RunSensorLevel, sensorLevel); error != kZelError_None) return error;

  const double shadow = source.GetOr(prop::Shadow, 0), highlight = source.GetOr(prop::Highlight, 0);
  const uint32_t linear = source.GetOr(prop::LinearTone, 0), hdr = source.GetOr(prop::HDRMode, 0);
  const bool limited = DevelopsInLimitedMode(source);
  const uint32_t gamut = limited ? source.GetOr(prop::UseGamutTable, 0) : 0;
  if (gamut != 0) record.levels = kZelDefaultPresetLevels;

  const auto setKeys = [&](const ZelCurvePoints& curve, bool withSliders, uint32_t linearTone,
                           std::initializer_list<Slot> slots) {
    ZelCurveBlock key{};
    InitNormalizedGainRecord(record.levels, curve, withSliders ? shadow : 0, withSliders ? highlight : 0, linearTone,
                             hdr, gamut, &key);
    // In HDR mode the look decides how far the highlights reach.
    if (hdr != 0 && withSliders) key.lookset = static_cast<uint16_t>(BaseLooksetInUse(source));
    if (limited) key.gamutTable |= 1u << 31;  // shadows and highlights then count both ways
    for (const Slot slot : slots) process.slot(slot).SetKey(key);
  };
  setKeys(curves.tone, hdr == 0, linear,
          {Slot::PreviewToneTable, Slot::PreviewGainTable, Slot::ToneTable, Slot::GainTable});
  setKeys(curves.depth, hdr == 0, linear, {Slot::GainRecordB, Slot::DepthTable});
  setKeys(curves.chroma, true, linear, {Slot::GainRecordC, Slot::ChromaTable});
  if (hdr != 0) setKeys(curves.hdrTone, true, 0, {Slot::SecondPreviewToneTable, Slot::SecondToneTable});
  return kZelError_None;
}

// A stored curve can hold anything.
ZelToneCurvePoints PointsOf(const ZelToneCurve& curve) {
  const auto level = [](uint32_t value) { return std::min(value, 255u); };
  ZelToneCurvePoints points{
      std::min(curve.bitDepth, 16u),
      {level(curve.inputMin), level(curve.inputMax), level(curve.outputMin), level(curve.outputMax)},
      std::min(curve.pointCount, uint32_t{std::size(ZelToneCurvePoints{}.points)}),
      {}};
  // Not all points of a long curve fit; its upper end always does.
  const uint32_t last = std::min(curve.pointCount, kZelToneCurveMaxPoints) - 1;
  for (uint32_t i = 0; i < points.pointCount; ++i) {
    const ZelToneCurvePoint point = curve.points[i + 1 == points.pointCount ? last : i];
    points.points[i] = {level(point.x), level(point.y)};
  }
  return points;
}

void SetUserCurveKeys(CZelProcessData& process, ICZelPropertyContainer& source) {
  ZelToneCurveSet set{};
  if (source.Get(prop::ToneCurveSet, &set) != kZelError_None) return;
  const ZelToneCurve* const curves[] = {&set.master, &set.red, &set.green, &set.blue};
  for (size_t channel = 0; channel < std::size(curves); ++channel) {
    ZelToneCurvePoints points = PointsOf(*curves[channel]);
    ZelCurveBlock key{};
    const bool isCurve = BuildToneCurveRecord(set.interpolation, &points, &key);
    for (const Slot first : {Slot::PreviewUserCurve, Slot::UserCurve}) {
      CZelProcessCacheData& slot = process.curveSlot(first, channel);
      if (isCurve) {
        slot.SetKey(key);
      } else {
        slot.Clear();  // a curve without points changes nothing
      }
    }
  }
}

ZelError SetToneCacheKeys(CZelProcessData& process, ICZelPropertyContainer& source, CZelModelObject* model,
                          bool isRaw) {
  if (isRaw)
    if (const ZelError error = SetModelCurveKeys(process, source, model); error != kZelError_None) return error;
  SetUserCurveKeys(process, source);
  return kZelError_None;
}

void SetRestorationKey(CZelProcessData& process, ICZelPropertyContainer& source) {
  const double restoration[] = {source.GetOr(prop::SubjectDistance, 0), source.GetOr(prop::RestorationAmount, 0)};
  process.slot(Slot::RestorationFilter).SetKey(restoration);
}

struct ModelBlock {
  ZelPropertyID id;
  uint32_t bytes;
};
constexpr ModelBlock kMosaicNoise{kZelPropertyModelBayerNoiseReduction, 48};
constexpr ModelBlock kRequiredBlocks[] = {{kZelPropertyModelMovieParameters, 520},
                                          {kZelPropertyModelAutoBrightness, 160},
                                          {kZelPropertyModelShadowHighlight, 1768},
                                          {kZelPropertyModelParameters, 1984},
                                          {kZelPropertyModelToneParameters, 112},
                                          {kZelPropertyModelBlock0F0C, 8},
                                          kMosaicNoise};
constexpr ModelBlock kOptionalBlocks[] = {
    {kZelPropertyModelBlock0F0E, 236},        {kZelPropertyModelRestorationValue, 4},
    {kZelPropertyRunChromaLimitTable0, 2048}, {kZelPropertyRunChromaLimitTable1, 2048},
    {kZelPropertyRunChromaLimitTable2, 2048}, {kZelPropertyRunChromaLimitTable3, 2048}};
constexpr ModelBlock kHDRTables{kZelPropertyModelHDRTables, 1453928};
constexpr ModelBlock kSharpening{kZelPropertyModelSharpening, 170840};

ZelError Fetch(CZelProcessData& process, ICZelPropertyContainer& source, CZelModelObject& model,
               const ModelBlock& block) {
  std::vector<uint8_t> bytes(block.bytes);
  const ZelError error = model.GetDevelopPropertyData(source, block.id, 0, block.bytes, bytes.data());
  return error != kZelError_None ? error : process.SetPropertyData(block.id, 0, block.bytes, bytes.data());
}

// A camera may lack the block, but one that it has must not get lost.
void FetchOptional(CZelProcessData& process, ICZelPropertyContainer& source, CZelModelObject& model,
                   const ModelBlock& block) {
  if (Fetch(process, source, model, block) == kZelError_OutOfMemory) throw CZelException(kZelError_OutOfMemory);
}

ZelError PrepareRaw(CZelProcessData& process, ICZelPropertyContainer& source, CZelModelObject& model) {
  for (const ModelBlock& block : kRequiredBlocks)
    if (const ZelError error = Fetch(process, source, model, block); error != kZelError_None) return error;
  for (const ModelBlock& block : kOptionalBlocks) FetchOptional(process, source, model, block);

  ZelHueAxisRecord axes[kHueAxisCount];
  InitEightAxisHueTable(axes);
  ZelError error = process.SetPropertyData(kZelPropertyRunHueAxisTable, 0, sizeof axes, axes);
  if (source.GetOr(prop::HDRMode, 0) != 0) FetchOptional(process, source, model, kHDRTables);
  if (error == kZelError_None) error = SetLensCacheKeys(process, source);
  if (error == kZelError_None) error = SetToneCacheKeys(process, source, &model, true);
  if (error == kZelError_None) SetColourCacheKeys(process, source, true);
  if (error == kZelError_None) SetRestorationKey(process, source);
  if (SharpensRawData(source)) FetchOptional(process, source, model, kSharpening);
  return error;
}

// Runs one builder after the other until one fails.
template <class... Builders>
ZelError InOrder(Builders&&... builders) {
  ZelError error = kZelError_None;
  ((error = error == kZelError_None ? builders() : error), ...);
  return error;
}

}  // namespace

ZelError PrepareModelParameterTables(CZelProcessData& process, ICZelPropertyContainer& source, CZelModelObject* model) {
  process.prepared = true;
  const Picture picture(source);
  if (picture.embedded) return kZelError_None;
  process.SetColorSpace(source.GetOr(prop::ColorSpace, kNoValue));
  process.SetRawStageSetting(source.GetOr(prop::LinearTone, 0));
  if (picture.isCoreRaw) return model ? PrepareRaw(process, source, *model) : kZelError_PartMissing;
  const ZelError error = SetToneCacheKeys(process, source, model, false);
  if (error == kZelError_None) SetColourCacheKeys(process, source, false);
  return error;
}

void PrepareForDecoding(CZelProcessData& process, ICZelPropertyContainer& source, CZelModelObject* model) {
  if (Picture(source).isCoreRaw) Check(model ? Fetch(process, source, *model, kMosaicNoise) : kZelError_PartMissing);
}

ZelError PrepareWhiteBalance(CZelProcessData& process, ICZelPropertyContainer& source) {
  const Picture picture(source);
  return picture.isCoreRaw && !picture.embedded ? BuildWhiteBalance(process, source) : kZelError_None;
}

ZelError PrepareForImageServer(CZelProcessData& process, ICZelPropertyContainer& source) {
  const Picture picture(source);
  if (picture.embedded) return kZelError_None;
  const bool legacyOr2 = picture.fileKind == kZelFileKind_OR2 && source.GetOr(prop::IsLegacyEngineModel, 0) == 1;
  return InOrder(
      [&] {
        return legacyOr2 || picture.isCoreRaw ? BuildLensTables(process, source, picture.fileKind) : kZelError_None;
      },
      [&] { return BuildToneTables(process, source); },
      [&] { return BuildColourProfiles(process, source, picture.fileKind); });
}

ZelError PrepareDevelopParameters(CZelProcessData& process, ICZelPropertyContainer& source) {
  const Picture picture(source);
  if (!source.HasValue(prop::ModelID)) return kZelError_DataMissing;
  return InOrder([&] { return BuildLensTables(process, source, picture.fileKind); },
                 [&] { return BuildToneTables(process, source); });
}

ZelError PrepareColourGrids(CZelProcessData& process, ICZelPropertyContainer& source) {
  return BuildColourGrids(process, source, Picture(source).fileKind, /*renew=*/true);
}

}  // namespace zel

#include "imageserver/as_shot/at_capture_recipe.h"

#include <cmath>
#include <cstring>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "colour/curves/curve_records.h"
#include "colour/curves/model_curves.h"
#include "colour/looks/lookset_id.h"
#include "colour/profiles/profile_manager.h"
#include "colour/whole_settings.h"
#include "core/clone.h"
#include "imageserver/as_shot/captured_raw_settings.h"
#include "imageserver/as_shot/captured_values.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/state/layer_values.h"
#include "property/geometry_record.h"
#include "property/looksets.h"
#include "property/setting_rules.h"

namespace zel {
namespace {

// What the host has set for all photos, as far as this one can have it. `hdr`: it was shot in HDR mode.
ZelRef<CZelRecipe> LibrarySettings(const FileFacts& facts, bool hdr) {
  auto settings = CloneOf(facts.library);
  if (!settings) return nullptr;
  if (!facts.isRaw()) ResetAll(*settings, kDetailSettings);
  if ((settings->GetOr(prop::HDRMode, 0) == 1) != hdr) {  // looks of the other mode have other levels
    ResetAll(*settings, kSettingsWith<PresetBlock>);
    settings->ResetIfHeld(prop::LevelRecord);
  }
  if (IsUserLookset(settings->GetOr(prop::LooksetID, kNoLookset))) {  // another camera has other ones in these places
    const auto base = static_cast<uint32_t>(ZelResolveBaseLooksetId(settings.get()));
    settings->ResetIfHeld(prop::LooksetID);
    if (IsBuiltInLookset(base)) settings->SetDefaultIfHeld(prop::LooksetID, base);
  }
  ResetAll(*settings, kSettingsWith<NoStart>);
  if (!settings->HasValue(prop::ToneCurveSet))  // without the curve these sliders change nothing
    ResetAll(*settings, {kZelPropertyToneCurveBrightness, kZelPropertyToneCurveContrast});
  MakeOwnStatesCount(*settings);
  return settings;
}

class Setup {
 public:
  explicit Setup(PhotoState& photo)
      : photo_(photo), to_(*photo.atCapture), parse_(*photo.parse), isRaw_(photo.facts.isRaw()) {}

  void Run() {
    SetOrientation();
    SetColourSpace();
    SetHDRMode();
    SetRawSize();
    SetWhiteBalance();
    SetLevels();
    SetUsualValues();
    SetRetouching();
    SetTrimming();
    SetAutoBrightness();
    if (isRaw_) SetCapturedRawSettings(photo_, hdr_);
    FollowLookset();
    photo_.defaults = CloneOf(to_);
    photo_.defaults->SetModified(false);
    TakeLibrarySettings();
    FollowLookset();  // the library's, where it chose another
    to_.SetModified(false);
  }

 private:
  void SetOrientation();
  void SetColourSpace();
  void SetHDRMode();
  void SetRawSize();
  void SetWhiteBalance();
  void SetLevels();
  void SetUsualValues();
  void SetRetouching();
  void SetTrimming();
  void SetAutoBrightness();
  void FollowLookset();
  void TakeLibrarySettings();
  void TakeLibrarySharpness(CZelRecipe& library);

  PhotoState& photo_;
  CZelRecipe& to_;
  CZelParseData& parse_;
  const bool isRaw_;
  bool hdr_ = false;  // shot in HDR mode
};

void Setup::SetOrientation() {
  to_.SetDefaultIfHeld(prop::Orientation, parse_.GetOr(prop::Orientation, 0));
  to_.SetDefaultIfHeld(prop::PendingRotation, 0);
  to_.SetDefaultIfHeld(prop::FineRotation, 0.0);
}

void Setup::SetColourSpace() {
  uint32_t space = parse_.GetOr(prop::ColorSpace, 1);
  uint32_t type = 0, size = 0;
  const void* profile = parse_.GetValuePointer(kZelPropertyICCProfileData);
  auto* manager = CZelColorProfileManager::GetExisting();
  if (profile && manager && parse_.GetPropertySize(kZelPropertyICCProfileData, 0, &type, &size) == kZelError_None &&
      size != 0)
    if (const int32_t known = manager->IdentifyWorkingSpace(profile, size); known >= 0) {
      space = static_cast<uint32_t>(known);
      parse_.SetIfHeld(prop::ColorSpace, space);
    }
  parse_.SetIfHeld(prop::SourceColorSpace, space);
  to_.SetDefaultIfHeld(prop::ColorSpace, space);
}

void Setup::SetHDRMode() {
  hdr_ = isRaw_ ? parse_.GetOr(prop::IsHDRShot, 0) == 1 : photo_.facts.fileKind == kZelFileKind_HEIF;
  to_.SetDefaultIfHeld(prop::HDRMode, hdr_);
  if (isRaw_) to_.SetIfHeld(prop::HDRMode, hdr_);  // hosts know it so: in recipes of RAW photos it counts as an edit
}

void Setup::SetRawSize() {
  CZelCombinedRecipe view(photo_.layersWithoutProcess());
  const bool needsFullSize = isRaw_ && (hdr_ || view.GetOr(prop::ShotSetting, 0) != 0);
  if (needsFullSize) {
    to_.SetDefaultIfHeld(prop::RawSizeCode, 1);
  } else if (SupportsReducedRawSizes(photo_.facts)) {
    to_.SetDefaultIfHeld(prop::RawSizeCode, DefaultRawSizeCode(photo_.facts));
  }
}

void Setup::SetWhiteBalance() {
  to_.SetDefaultIfHeld(prop::WhiteBalanceMode, kZelWhiteBalance_AsShot);
  const double recorded = parse_.GetOr(prop::ColorTemperature, 0.0);
  to_.SetDefaultIfHeld(prop::ColorTemperature, recorded >= 2000 && recorded <= 10000 ? recorded : 5200.0);
  to_.SetDefaultIfHeld(prop::TintShift, parse_.GetOr(prop::AsShotTintShift, 0));
  to_.SetDefaultIfHeld(prop::TemperatureShift, parse_.GetOr(prop::AsShotTemperatureShift, 0));
}

void Setup::SetLevels() {
  // First, as the module of the camera may look for it in `view`.
  to_.SetDefaultIfHeld(prop::LooksetID, kLooksetStandard);
  ZelLevelRecord levels{}, modelLevels{};
  levels.levels = kZelDefaultPresetLevels;
  auto middle = static_cast<uint32_t>(levels.levels.middle);
  ZelModelLevelPoints told{};
  CZelCombinedRecipe view(photo_.layersWithoutProcess());
  if (photo_.model && photo_.model->GetDevelopPropertyData(view, kZelPropertyModelLevelPoints, 0, sizeof told, &told) ==
                          kZelError_None) {
    // Files hold at most 10 points here, and a `pointCount` of 0.
    const int32_t count = std::min(int32_t{told.pointCount}, 10);
    for (int32_t i = 0; i < count; ++i)
      modelLevels.points[i] = {static_cast<double>(told.curve.x[i]), static_cast<double>(told.curve.y[i])};
    middle = told.middleLevel;
  }
  parse_.SetIfHeld(prop::ExposureBase, middle);
  levels.levels.white *= std::exp2(parse_.GetOr(prop::WhiteLevelBias, 0.0));
  levels.levels.middle = middle;
  modelLevels.levels = levels.levels;
  to_.SetDefaultIfHeld(prop::LevelRecord, levels);
  to_.SetDefaultIfHeld(prop::ModelLevelRecord, modelLevels);
}

void Setup::SetUsualValues() {
  for (const SettingRule& rule : kSettingRules) {
    if (!rule.first) continue;
    const PropertyType& type = *FindPropertyType(rule.id);
    const double real = *rule.first;
    const auto whole = static_cast<int64_t>(real);  // its first bytes are the same number in any shorter type
    const bool isReal = HoldsValueType<double>(type.valueType, type.bytes);
    IfHeld(to_.SetDefaultPropertyData(rule.id, 0, type.bytes, isReal ? static_cast<const void*>(&real) : &whole));
  }
  to_.SetDefaultIfHeld(prop::SharpnessMode, isRaw_ ? kSharpenRawData : kSharpenPicture);
  SetCapturedState(to_, prop::ColorMoireReduction, 0);
  if (photo_.facts.fileKind == kZelFileKind_JPEG) to_.SetDefaultIfHeld(prop::DecodeOption, 0);
  if (isRaw_ && OffersShotSetting(photo_)) to_.SetDefaultIfHeld(prop::ShotSetting, 0);
  if (isRaw_ && IsLatestModel(photo_.facts.modelID) && HasLiraReference(parse_))
    to_.SetDefaultIfHeld(prop::UseLiraReference, 0);

  ZelToneCurveSet curves;
  InitToneCurveSet(&curves);
  to_.SetDefaultIfHeld(prop::ToneCurveSet, curves);
  constexpr std::array<uint8_t, 24> kNoAdjustment{};
  for (uint32_t id = kZelPropertyColorAdjustRed; id <= kZelPropertyColorAdjustMagenta; ++id)
    SetCapturedRecord(to_, static_cast<ZelPropertyID>(id), kNoAdjustment);
  WriteDefaultLensSettings(photo_, to_);
  SetCapturedRecord(to_, kZelPropertyRecipeEndEntry, std::array<uint32_t, 3>{0, 0, 8});  // as files hold it
}

void Setup::SetRetouching() {
  SetCapturedState(to_, prop::DustDeleteActive, 0);
  to_.SetDefaultIfHeld(prop::PartAdjustmentState, kZelNoPartAdjustments);
  ZelStoreEmptyRetouchHistories(&parse_, to_, {.copyStamp = true, .dustDelete = true});
  ZelStoreEmptyPartHistories(&parse_, to_);
}

void Setup::SetTrimming() {
  uint32_t aspect = 0;
  std::array<double, 2> ratio{1.5, 1.0};
  if (parse_.HasValue(prop::AspectSetting) && parse_.HasValue(prop::AspectRatio)) {
    aspect = parse_.GetOr(prop::AspectSetting, aspect);
    parse_.ReadRecord(prop::AspectRatio, &ratio);
  }
  to_.SetDefaultIfHeld(prop::AspectSetting, aspect);
  to_.SetDefaultIfHeld(prop::AspectRatio, ratio);
  ZelGeometryParam geometry;
  ZelInitGeometryParam(&geometry);
  if (!parse_.ReadRecord(prop::GeometryRecord, &geometry))
    geometry.orientation = parse_.GetOr(prop::Orientation, 0);  // the aspect ratio is that of the picture turned so
  to_.SetDefaultIfHeld(prop::GeometryRecord, geometry);
}

void Setup::SetAutoBrightness() {
  // Always with a value: without one there would be nothing to set an edited photo back to.
  to_.SetDefaultIfHeld(prop::AutoBrightness, parse_.GetOr(prop::AutoBrightness, 1));
  SetCapturedState(to_, prop::AutoBrightness, parse_.GetOr(prop::AsShotAutoBrightnessOn, 0) == 1);
}

// A photo is developed with the block of its Lookset. The single settings hold the same, as hosts compare those.
void Setup::FollowLookset() {
  ZelPresetBlock block;
  if (isRaw_ && ReadPresetBlock(to_, ZelLooksetPropertyId(to_.GetOr(prop::LooksetID, kNoLookset)), &block))
    ZelApplyPresetBlockToRecipe(to_, block);
}

void Setup::TakeLibrarySettings() {
  const auto library = LibrarySettings(photo_.facts, hdr_);
  if (!library) return;
  IfPossible(to_.MergeFrom(library.get()));
  if (photo_.usesLegacyEngine())
    for (const ZelPropertyID id : kSettingsWith<WholeSteps>) TruncatePropertyDouble(id, to_);
  constexpr uint32_t kColorSpaceOfFile = 0;
  if (library->GetOr(prop::ColorSpace, 1) == kColorSpaceOfFile)
    to_.SetDefaultIfHeld(prop::ColorSpace, parse_.GetOr(prop::ColorSpace, 1));
  TakeLibrarySharpness(*library);
}

// A photo is developed with the sharpness in the block of its Lookset, so that of the library goes there too: into the
// block as shot, and into that of the look with which the photo starts.
void Setup::TakeLibrarySharpness(CZelRecipe& library) {
  uint32_t mode = 0;
  if (library.Get(prop::SharpnessMode, &mode) != kZelError_None) return;
  for (const uint32_t lookset : {uint32_t{kLooksetAsShot}, to_.GetOr(prop::LooksetID, kLooksetAsShot)}) {
    ZelPresetBlock block{};
    if (!ReadPresetBlock(to_, ZelLooksetPropertyId(lookset), &block)) continue;
    const auto take = [&](Property<double> property, double& field) {
      field = library.GetOr(property, field);
      if (photo_.usesLegacyEngine()) field = std::trunc(field);
    };
    if (mode == kSharpenPicture) take(prop::OutputSharpness, block.outputSharpness);
    if (mode == kSharpenRawData) {
      take(prop::SharpnessStrength, block.sharpnessStrength);
      take(prop::SharpnessFineness, block.sharpnessFineness);
      take(prop::SharpnessThreshold, block.sharpnessThreshold);
    }
    IfHeld(to_.WriteRecord(ZelLooksetPropertyId(lookset), block));
  }
}

}  // namespace

void SetupAtCaptureRecipe(PhotoState& photo) {
  if (!photo.atCapture) throw CZelException(kZelError_PartMissing);
  Setup(photo).Run();
}

void FollowShotSetting(PhotoState& photo, uint32_t value) {
  if (!photo.status.parsed || photo.modes.shotSetting == value) return;
  photo.modes.shotSetting = value;
  SetupAtCaptureRecipe(photo);
}

void WriteDefaultLensSettings(const PhotoLayers& photo, CZelRecipe& recipe) {
  recipe.SetDefaultIfHeld(prop::SubjectDistance, 2.109375);  // hosts expect just this number
  recipe.SetDefaultIfHeld(prop::FocalLengthOverride, photo.parse->GetOr(prop::FocalLength, 0.0));
  SetCapturedValue(recipe, prop::VignettingCorrection, 100.0, 0);
  SetCapturedValue(recipe, prop::ChromaticAberrationCorrection, 100.0, 0);
  recipe.SetDefaultIfHeld(prop::PurpleFringeCorrection, 0);
  recipe.SetDefaultIfHeld(prop::DiffractionCorrection, 0);
  SetCapturedValue(recipe, prop::DistortionCorrection, 100.0, 0);
  SetCapturedValue(recipe, prop::RestorationAmount, 50.0, 0);
  recipe.SetDefaultIfHeld(prop::ChromaticAberrationRed, 0.0);
  recipe.SetDefaultIfHeld(prop::ChromaticAberrationBlue, 0.0);
  SetCapturedValue(recipe, prop::DistortionMode, 0, 0);
}

}  // namespace zel

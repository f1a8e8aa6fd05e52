#include "imageserver/as_shot/at_capture_recipe.h"

#include <cmath>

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
    CopyLooksetBlockToSettings();
    photo_.defaults = CloneOf(to_);
    photo_.defaults->SetModified(false);
    TakeLibrarySettings();
    CopyLooksetBlockToSettings();  // again, as the library can choose another Lookset and sharpness
    to_.SetModified(false);
  }

 private:
  void SetOrientation() {
    to_.SetDefaultIfHeld(prop::Orientation, parse_.GetOr(prop::Orientation, 0));
    to_.SetDefaultIfHeld(prop::PendingRotation, 0);
    to_.SetDefaultIfHeld(prop::FineRotation, 0.0);
  }

  // A profile in the file counts before the colour space that the file names.
  void SetColourSpace() {
    const std::vector<uint8_t> profile = ReadBytes(parse_, kZelPropertyICCProfileData);
    const auto size = static_cast<uint32_t>(profile.size());
    auto* manager = CZelColorProfileManager::GetExisting();
    const int32_t known = manager ? manager->IdentifyWorkingSpace(profile.data(), size) : -1;
    if (known >= 0) parse_.SetIfHeld(prop::ColorSpace, static_cast<uint32_t>(known));
    const uint32_t space = parse_.GetOr(prop::ColorSpace, 1);
    parse_.SetIfHeld(prop::SourceColorSpace, space);
    to_.SetDefaultIfHeld(prop::ColorSpace, space);
  }

  // Hosts know it so: HEIF files count as shot in HDR mode, and in RAW photos the mode counts as an edit.
  void SetHDRMode() {
    hdr_ = isRaw_ ? parse_.GetOr(prop::IsHDRShot, 0) == 1 : photo_.facts.fileKind == kZelFileKind_HEIF;
    to_.SetDefaultIfHeld(prop::HDRMode, hdr_);
    if (isRaw_) to_.SetIfHeld(prop::HDRMode, hdr_);
  }

  void SetRawSize() {
    CZelCombinedRecipe view(photo_.layersWithoutProcess());
    const bool needsFullSize = isRaw_ && (hdr_ || view.GetOr(prop::ShotSetting, 0) != 0);
    if (needsFullSize) {
      to_.SetDefaultIfHeld(prop::RawSizeCode, kFullRawSize);
    } else if (SupportsReducedRawSizes(photo_.facts)) {
      to_.SetDefaultIfHeld(prop::RawSizeCode, DefaultRawSizeCode(photo_.facts));
    }
  }

  void SetWhiteBalance() {
    to_.SetDefaultIfHeld(prop::WhiteBalanceMode, kZelWhiteBalance_AsShot);
    const double recorded = parse_.GetOr(prop::ColorTemperature, 0.0);
    to_.SetDefaultIfHeld(prop::ColorTemperature, recorded >= 2000 && recorded <= 10000 ? recorded : 5200.0);
    to_.SetDefaultIfHeld(prop::TintShift, parse_.GetOr(prop::AsShotTintShift, 0));
    to_.SetDefaultIfHeld(prop::TemperatureShift, parse_.GetOr(prop::AsShotTemperatureShift, 0));
  }

  void SetLevels() {
    // First, as the module of the camera may look for it in `view`.
    to_.SetDefaultIfHeld(prop::LooksetID, kLooksetStandard);
    ZelLevelRecord levels{}, modelLevels{};
    levels.levels = kZelDefaultPresetLevels;
    auto middle = static_cast<uint32_t>(levels.levels.middle);
    ZelModelLevelPoints told{};
    CZelCombinedRecipe view(photo_.layersWithoutProcess());
    if (photo_.model && photo_.model->GetDevelopPropertyData(view, kZelPropertyModelLevelPoints, 0, sizeof told,
                                                             &told) == kZelError_None) {
      // In kZelPropertyModelLevelRecord files hold at most 10 points, and 0 as their count.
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

  void SetUsualValues() {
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

  void SetRetouching() {
    SetCapturedState(to_, prop::DustDeleteActive, 0);
    to_.SetDefaultIfHeld(prop::PartAdjustmentState, kZelNoPartAdjustments);
    ZelStoreEmptyHistory(&parse_, to_, kZelPropertyCopyStampHistory);
    ZelStoreEmptyHistory(&parse_, to_, kZelPropertyDustDeleteHistory);
    ZelStoreEmptyPartHistories(&parse_, to_);
  }

  void SetTrimming() {
    to_.SetDefaultIfHeld(prop::AspectSetting, parse_.GetOr(prop::AspectSetting, 0));
    to_.SetDefaultIfHeld(prop::AspectRatio, parse_.GetOr(prop::AspectRatio, {1.5, 1.0}));
    ZelGeometryParam geometry;
    ZelInitGeometryParam(&geometry);
    if (!parse_.ReadRecord(prop::GeometryRecord, &geometry))
      geometry.orientation = parse_.GetOr(prop::Orientation, 0);  // for which the aspect ratio is meant
    to_.SetDefaultIfHeld(prop::GeometryRecord, geometry);
  }

  void SetAutoBrightness() {
    // Always with a value: without one there would be nothing to set an edited photo back to.
    to_.SetDefaultIfHeld(prop::AutoBrightness, parse_.GetOr(prop::AutoBrightness, 1));
    SetCapturedState(to_, prop::AutoBrightness, parse_.GetOr(prop::AsShotAutoBrightnessOn, 0) == 1);
  }

  // A photo is developed with the block of its Lookset. The single settings hold the same, as hosts compare those.
  void CopyLooksetBlockToSettings() {
    ZelPresetBlock block;
    if (isRaw_ && ReadPresetBlock(to_, ZelLooksetPropertyId(to_.GetOr(prop::LooksetID, kNoLookset)), &block))
      ZelApplyPresetBlockToRecipe(to_, block);
  }

  void TakeLibrarySettings() {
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

  // A photo is developed with the sharpness in the block of its Lookset, so that of the library goes there too: into
  // the block as shot, and into that of the look with which the photo starts.
  void TakeLibrarySharpness(CZelRecipe& library) {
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

  PhotoState& photo_;
  CZelRecipe& to_;
  CZelParseData& parse_;
  const bool isRaw_;
  bool hdr_ = false;  // shot in HDR mode
};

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

/*
 * Fills a photo's at-capture recipe in layers: broadly, usual values first, then what the file
 * recorded, then the settings of the library, with later writes replacing earlier ones. Run in
 * Setup fixes that order. Its steps share the recipe, the parse data, which may be null, and two
 * flags for RAW and HDR. The default recipe is copied off just before the library is merged, so
 * that merge does not reach it. The free functions at the end need no Setup and write single
 * states, lens settings and empty histories.
 */
#include "imageserver/open/at_capture_recipe.h"

#include <cmath>
#include <cstring>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "colour/curves/curve_records.h"
#include "colour/curves/model_curves.h"
#include "colour/profiles/profile_manager.h"
#include "colour/whole_settings.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/open/captured_raw_settings.h"
#include "imageserver/open/file_rules.h"
#include "imageserver/retouching/retouch_settings.h"
#include "property/geometry_record.h"
#include "property/image_area_record.h"
#include "property/looksets.h"
#include "property/process_wide.h"

namespace zel {
namespace {

constexpr Property<double> kZeroDoubles[] = {prop::ExposureCompensation,
                                             prop::LooksetContrast,
                                             prop::LooksetColor1,
                                             prop::LooksetColor2,
                                             prop::Shadow,
                                             prop::Highlight,
                                             prop::SharpnessThreshold,
                                             prop::ToneCurveBrightness,
                                             prop::ToneCurveContrast,
                                             prop::LuminanceNoiseReduction,
                                             prop::ChrominanceNoiseReduction,
                                             prop::OutputSharpness,
                                             prop::Unused20502,
                                             prop::HueRotation};
constexpr Property<uint32_t> kZeroWords[] = {prop::Unused10201, prop::LinearTone, prop::MonochromeToning,
                                             prop::MonochromeFilter, prop::CopyStampActive};

// The settings of the library that pictures of this kind can take over.
ZelRef<CZelRecipe> LibrarySettings(const FileFacts& facts) {
  // Without a system recipe the answer is null, and TakeLibrarySettings then leaves the recipe as
  // it is.
  const auto system = ZelGetSystemRecipeObject();
  if (!system) return nullptr;
  // Works on a clone, because the resets below would otherwise change the settings of the whole
  // process.
  const auto copy = system->Clone();
  auto settings = ZelRef<CZelRecipe>::Retain(As<CZelRecipe>(copy.get()));
  if (!settings) throw CZelException(kZelError_OutOfMemory);
  // Noise reduction and sharpness of the library are meant for RAW files here; other kinds keep
  // the values that the earlier steps gave them.
  if (!ZelIsRawFileKind(facts.fileKind))
    for (const ZelPropertyID id :
         {kZelPropertyLuminanceNoiseReduction, kZelPropertyChrominanceNoiseReduction, kZelPropertySharpnessMode,
          kZelPropertyOutputSharpness, kZelPropertySharpnessStrength, kZelPropertySharpnessFineness,
          kZelPropertySharpnessThreshold})
      settings->ResetIfHeld(id);
  // SetGeometry has already taken the RAW size from the system recipe, and SetHDRMode may have
  // forced it to 1 since. Merging it again would undo that.
  settings->ResetIfHeld(prop::RawSizeCode);
  return settings;
}

// Lives for one run and owns nothing. The at-capture recipe must exist, since the constructor
// dereferences it; parse_ may be null, so the steps test it.
class Setup {
 public:
  explicit Setup(CZelImageServer& server) : s(server), to_(*server.atCapture), parse_(server.parse.get()) {}

  // The order matters: SetHDRMode can replace the RAW size from SetGeometry and settles hdr_,
  // which SetCapturedRawSettings takes; SetRecordedValues must follow the usual values, or those
  // would cover what the file says.
  void Run() {
    raw_ = ZelIsRawFileKind(s.facts.fileKind);
    SetGeometry();
    SetColourSpace();
    SetHDRMode();
    SetLevels();
    SetUsualValues();
    SetRecordedValues();
    if (raw_ && parse_) SetCapturedRawSettings(s, hdr_);
    MakeDefaults();
    TakeLibrarySettings();
    // Everything written so far is the starting point and must not count as an edit.
    to_.SetModified(false);
  }

 private:
  void SetGeometry();
  void SetColourSpace();
  void SetHDRMode();
  void SetLevels();
  void SetUsualValues();
  void SetRecordedValues();
  void MakeDefaults();
  void TakeLibrarySettings();
  // An ISO speed that is not recorded counts as 100.
  bool ShotSettingCounts() const {
    const uint32_t iso = parse_ ? parse_->GetOr(prop::ISOSpeed, 100) : 100;
    return ZelIsGen100GroupKind7Shot(s.facts.modelID, iso, s.facts.fileKind, s.facts.package);
  }

  template <class T>
  void Set(Property<T> property, const std::type_identity_t<T>& value) {
    to_.SetDefaultIfHeld(property, value);
  }
  // Stores the bytes of the value as they stand, so T must have exactly the layout of the stored
  // record.
  template <class T>
  void SetRecord(ZelPropertyID id, const T& value) {
    IfHeld(to_.SetDefaultPropertyData(id, 0, sizeof value, &value));
  }
  void SetState(ZelPropertyID id, uint32_t state) { SetCapturedState(to_, id, state); }

  CZelImageServer& s;
  CZelRecipe& to_;
  CZelParseData* const parse_;
  bool raw_ = false;
  bool hdr_ = false;
};

void Setup::SetGeometry() {
  Set(prop::Orientation, 0);
  Set(prop::PendingRotation, 0);
  Set(prop::FineRotation, 0.0);
  if (!SupportsReducedRawSizes(s.facts)) return;
  const auto system = ZelGetSystemRecipeObject();
  Set(prop::RawSizeCode, system ? system->GetOr(prop::RawSizeCode, 1) : 1);
}

// Goes from weakest to strongest source: 1, then the recorded colour space, then a working space
// recognised in the embedded ICC profile.
void Setup::SetColourSpace() {
  uint32_t space = 1;
  if (parse_) {
    space = parse_->GetOr(prop::ColorSpace, 1);
    uint32_t type = 0, size = 0;
    const void* profile = parse_->GetValuePointer(kZelPropertyICCProfileData);
    auto* manager = CZelColorProfileManager::GetExisting();
    if (profile && manager && parse_->GetPropertySize(kZelPropertyICCProfileData, 0, &type, &size) == kZelError_None &&
        size != 0)
      if (const int32_t known = manager->IdentifyWorkingSpace(profile, size); known >= 0) {
        // The parse data are corrected as well, because SetRecordedValues copies the colour space
        // from there again and would otherwise bring the old value back. TakeLibrarySettings reads
        // it there too.
        space = static_cast<uint32_t>(known);
        parse_->SetIfHeld(prop::ColorSpace, space);
      }
    // Keeps the space of the file itself, which a colour space from the library does not touch.
    parse_->SetIfHeld(prop::SourceColorSpace, space);
  }
  Set(prop::ColorSpace, space);
}

void Setup::SetHDRMode() {
  // For files that are not RAW the kind alone decides; for RAW files with parse data the recorded
  // flag replaces this below.
  hdr_ = s.facts.fileKind == kZelFileKind_HEIF;
  Set(prop::HDRMode, hdr_);
  if (!raw_) return;
  if (parse_) {
    hdr_ = parse_->GetOr(prop::IsHDRShot, 0) == 1;
    to_.SetIfHeld(prop::HDRMode, hdr_);
    if (hdr_) Set(prop::RawSizeCode, 1);
  }
  if (ShotSettingCounts()) Set(prop::ShotSetting, 0);
  // The view is made after the shot setting was written, so it can see the 0 from above. Any other
  // value in the layers forces RAW size 1, as HDR does.
  CZelCombinedRecipe view(s.layersWithoutProcess());
  if (view.GetOr(prop::ShotSetting, 0) != 0) Set(prop::RawSizeCode, 1);
  if (parse_ && ZelIsModelIndexAtLeast102(s.facts.modelID) && HasLiraReference(*parse_)) Set(prop::UseLiraReference, 0);
}

void Setup::SetLevels() {
  Set(prop::WhiteBalanceMode, 255);
  double temperature = 5200.0;
  if (parse_) {
    const double recorded = parse_->GetOr(prop::ColorTemperature, temperature);
    // Recorded temperatures outside 2000 to 10000 are ignored, not clamped: 12000 gives 5200,
    // while 10000 is kept.
    if (recorded >= 2000 && recorded <= 10000) temperature = recorded;
  }
  Set(prop::ColorTemperature, temperature);
  const auto shift = [this](Property<int32_t> id) { return parse_ ? parse_->GetOr(id, 0) : 0; };
  Set(prop::TintShift, shift(prop::AsShotTintShift));
  Set(prop::TemperatureShift, shift(prop::AsShotTemperatureShift));
  Set(prop::LooksetID, kLooksetStandard);

  ZelLevelRecord levels{};
  levels.levels = kZelDefaultPresetLevels;
  // Both records start from the same preset levels; the curve points of the model go into the
  // second one alone.
  ZelLevelRecord modelLevels = levels;
  uint32_t base = 1200;
  ZelModelLevelPoints model{};
  CZelCombinedRecipe view(s.layersWithoutProcess());
  if (s.model &&
      s.model->GetDevelopPropertyData(view, kZelPropertyModelLevelPoints, 0, sizeof model, &model) == kZelError_None) {
    // At most ten points are taken, so a count of 14 copies the first 10; a count of 0 or less
    // copies none.
    const int32_t count = std::min(int32_t{model.pointCount}, 10);
    for (int32_t i = 0; i < count; ++i)
      modelLevels.points[i] = {static_cast<double>(model.curve.x[i]), static_cast<double>(model.curve.y[i])};
    base = model.middleLevel;
  }
  if (parse_) {
    parse_->SetIfHeld(prop::ExposureBase, base);
    const double bias = parse_->GetOr(prop::WhiteLevelBias, 0.0);
    if (bias != 0) {
      // The bias is in powers of two: 1 doubles the white level, -1 halves it, and 0.5 multiplies
      // it by about 1.41.
      levels.levels.white *= std::exp2(bias);
      modelLevels.levels.level1 = levels.levels.level1;
      modelLevels.levels.white = levels.levels.white;
    }
  }
  // The middle level is the base, 1200 or that of the model, in both records; the bias does not
  // move it.
  levels.levels.middle = modelLevels.levels.middle = base;
  Set(prop::LevelRecord, levels);
  Set(prop::ModelLevelRecord, modelLevels);
}

void Setup::SetUsualValues() {
  for (const Property<double> property : kZeroDoubles) Set(property, 0.0);
  for (const Property<uint32_t> property : kZeroWords) Set(property, 0);
  Set(prop::SharpnessStrength, 3.0);
  Set(prop::SharpnessFineness, 2.0);
  Set(prop::Saturation, 100.0);
  // Gives 1 for RAW files and 0 for others.
  Set(prop::SharpnessMode, raw_);
  Set(prop::Unused20501, 1);
  Set(prop::ColorMoireReduction, 2);
  // The value stays 2; just the state is set to 0.
  SetState(prop::ColorMoireReduction, 0);
  Set(prop::DustDeleteActive, 0);
  SetState(prop::DustDeleteActive, 0);
  if (s.facts.package) Set(prop::PackagePlanes, 0.0);

  ZelToneCurveSet curves;
  InitToneCurveSet(&curves);
  Set(prop::ToneCurveSet, curves);
  constexpr std::array<uint8_t, 24> kNoAdjustment{};
  // Relies on the ids from red to magenta being consecutive; each gets a record of 24 zero bytes.
  for (uint32_t id = kZelPropertyColorAdjustRed; id <= kZelPropertyColorAdjustMagenta; ++id)
    SetRecord(static_cast<ZelPropertyID>(id), kNoAdjustment);

  WriteDefaultLensSettings(s, to_);
  Set(prop::PartAdjustmentState, kZelNoPartAdjustments);
  ZelStoreEmptyRetouchHistories(parse_, to_, {.copyStamp = true, .dustDelete = true});
  for (const ZelPropertyID group : kZelPartAdjustmentHistories) SetEmptyPartAdjustmentHistory(group, parse_, to_);

  uint32_t aspect = 0;
  std::array<double, 2> ratio{1.5, 1.0};
  // Setting and ratio belong together: if the file lacks either, both stay at 0 and 1.5 to 1.
  if (parse_ && parse_->HasValue(prop::AspectSetting) && parse_->HasValue(prop::AspectRatio)) {
    aspect = parse_->GetOr(prop::AspectSetting, aspect);
    ReadRecord(*parse_, prop::AspectRatio, &ratio);
  }
  Set(prop::AspectSetting, aspect);
  Set(prop::AspectRatio, ratio);
  ZelGeometryParam geometry;
  ZelInitGeometryParam(&geometry);
  // The geometry is initialised first, so a file without the record still gets a complete one.
  if (parse_) ReadRecord(*parse_, prop::GeometryRecord, &geometry);
  Set(prop::GeometryRecord, geometry);
  SetRecord(kZelPropertyRecipeEndEntry, std::array<uint32_t, 3>{0, 0, 8});
}

void Setup::SetRecordedValues() {
  if (!parse_) return;
  // Also where the file says nothing of it: else there would be nothing to set it back to.
  Set(prop::AutoBrightness, parse_->GetOr(prop::AutoBrightness, 1));
  // Value and state come from different entries: the value can be 1 while the state is 0, because
  // the camera had it off or did not say.
  SetState(prop::AutoBrightness, parse_->GetOr(prop::AsShotAutoBrightnessOn, 0) == 1);
  // Entries that the file lacks are skipped, so the colour space and the orientation of 0 from the
  // earlier steps remain.
  for (const Property<uint32_t> property : {prop::ColorSpace, prop::Orientation})
    if (uint32_t value = 0; parse_->Get(property, &value) == kZelError_None) Set(property, value);
}

// Must run before the library is merged. In the defaults, files with reduced RAW sizes or a shot
// setting have their noise reduction reset; the at-capture recipe keeps its own.
void Setup::MakeDefaults() {
  const auto copy = to_.Clone();
  s.defaults = ZelRef<CZelRecipe>::Retain(As<CZelRecipe>(copy.get()));
  if (!s.defaults) throw CZelException(kZelError_OutOfMemory);
  if (SupportsReducedRawSizes(s.facts) || ShotSettingCounts()) {
    s.defaults->ResetIfHeld(prop::LuminanceNoiseReduction);
    s.defaults->ResetIfHeld(prop::ChrominanceNoiseReduction);
  }
  s.defaults->SetModified(false);
}

void Setup::TakeLibrarySettings() {
  const auto library = LibrarySettings(s.facts);
  if (!library) return;
  IfPossible(to_.MergeFrom(library.get()));
  // For engine kind 2 the merged amounts lose their fractions: 3.7 becomes 3.
  const bool legacy = s.model && s.model->engineKind() == 2;
  if (legacy)
    for (const ZelPropertyID id :
         {kZelPropertyLuminanceNoiseReduction, kZelPropertyChrominanceNoiseReduction, kZelPropertySharpnessStrength,
          kZelPropertySharpnessFineness, kZelPropertySharpnessThreshold, kZelPropertyOutputSharpness})
      TruncatePropertyDouble(id, to_);
  // A 0 in the library means no choice of its own here: the merge has just written it, so the
  // colour space of the file is put back, or 1 without parse data.
  if (library->GetOr(prop::ColorSpace, 1) == 0) Set(prop::ColorSpace, parse_ ? parse_->GetOr(prop::ColorSpace, 1) : 1);

  ZelPresetBlock block{};
  // The as-shot preset block holds its own copy of the sharpness values, which the merge did not
  // reach, so they are carried over by hand.
  if (!library->HasValue(prop::SharpnessMode) || !ReadRecord(to_, prop::PresetBlockAsShot, &block)) return;
  const auto take = [&](Property<double> property, double& field) { field = library->GetOr(property, field); };
  // Mode 0 takes the single output value, mode 1 the three others; any other mode takes none.
  // Fields that the library does not hold keep their value.
  const uint32_t mode = library->GetOr(prop::SharpnessMode, 0);
  if (mode == 0) take(prop::OutputSharpness, block.outputSharpness);
  if (mode == 1) {
    take(prop::SharpnessStrength, block.sharpnessStrength);
    take(prop::SharpnessFineness, block.sharpnessFineness);
    take(prop::SharpnessThreshold, block.sharpnessThreshold);
  }
  // The block must match the single properties truncated above. Fractions are cut towards zero:
  // 4.9 becomes 4 and -1.5 becomes -1.
  if (legacy)
    for (double* field :
         {&block.sharpnessStrength, &block.sharpnessFineness, &block.sharpnessThreshold, &block.outputSharpness})
      *field = std::trunc(*field);
  WriteRecordIfHeld(to_, prop::PresetBlockAsShot, block);
}

}  // namespace

ZelError SetupAtCaptureRecipe(CZelImageServer& server) {
  // Must come first, since building a Setup dereferences this recipe.
  if (!server.atCapture) return kZelError_PartMissing;
  return Guarded([&] {
    Setup(server).Run();
    return kZelError_None;
  });
}

// Passes a size of 0 and no data, so the call carries states but no value. The other two states
// are marked as captured.
void SetCapturedState(CZelPropertyContainer& recipe, ZelPropertyID id, uint32_t state) {
  IfHeld(recipe.SetPropertyValue(
      id, {.state = state, .state2 = CZelProperty::kCaptured, .state3 = CZelProperty::kCaptured}, 0, nullptr));
}

// Each value is written first, and its state is lowered afterwards for those given as 0. With
// state 1, the default argument, no state is written at all.
void WriteDefaultLensSettings(PhotoLayers& server, CZelRecipe& recipe) {
  const auto set = [&recipe]<class T>(Property<T> property, const std::type_identity_t<T>& value, uint32_t state = 1) {
    recipe.SetDefaultIfHeld(property, value);
    if (state == 0) SetCapturedState(recipe, property.id, 0);
  };
  set(prop::SubjectDistance, 2.109375);
  // Without parse data the focal length is left alone; with them, an unrecorded one becomes 0.
  if (server.parse) set(prop::FocalLengthOverride, server.parse->GetOr(prop::FocalLength, 0.0));
  set(prop::VignettingCorrection, 100.0, 0);
  set(prop::ChromaticAberrationCorrection, 100.0, 0);
  set(prop::PurpleFringeCorrection, 0);
  set(prop::DiffractionCorrection, 0);
  set(prop::DistortionCorrection, 100.0, 0);
  set(prop::RestorationAmount, 50.0, 0);
  set(prop::ChromaticAberrationRed, 0.0);
  set(prop::ChromaticAberrationBlue, 0.0);
  set(prop::DistortionMode, 0, 0);
}

// The history is sized by the valid image area. Without parse data or that record the area stays
// zeroed, which gives a history of 0 by 0.
void SetEmptyPartAdjustmentHistory(ZelPropertyID group, CZelParseData* parse, CZelRecipe& recipe) {
  ZelImageAreaRecord area{};
  if (parse) parse->ReadIfPresent(prop::ImageArea, &area);
  const auto history = MakeZel<CZelPartAdjustmentHistoryData>(tagZelSize{area.validWidth, area.validHeight});
  recipe.SetObjectIfHeld(group, history.get());
}

}  // namespace zel

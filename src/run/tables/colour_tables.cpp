#include "run/tables/colour_tables.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>
#include <vector>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/looks/lookset_id.h"
#include "colour/looks/lookset_profiles.h"
#include "colour/profiles/profile_manager.h"
#include "property/process_wide.h"
#include "run/develop_predicates.h"
#include "run/property_server.h"

using namespace zel;

namespace {

using Slot = ZelCacheSlot;

constexpr uint32_t kNone = 0xFFFFFFFF;
constexpr uint32_t kMonochrome = 134, kAsShot = 240, kCustom = 255;
constexpr bool IsUserSlot(uint32_t id) { return id >= 33 && id <= 35; }
constexpr bool IsNestedUserSlot(uint32_t id) { return id >= 65 && id <= 67; }

uint32_t StateOf(ICZelPropertyContainer& source, ZelPropertyID id) {
  uint32_t state = 0;
  return source.GetPropertyState(id, &state) == kZelError_None ? state : 0;
}
uint32_t LooksetOf(ICZelPropertyContainer& source) {
  const uint32_t id = source.GetOr(prop::LooksetID, kNone);
  return id == kAsShot ? source.GetOr(prop::LooksetID.System(), id) : id;
}

// From this sensitivity on, a camera's presets are another kind.
struct HighIso {
  uint32_t modelIndex, iso;
};
constexpr HighIso kHighIso[] = {
    {66, 3200},  {67, 3200}, {68, 3200},  {69, 3200}, {73, 6400}, {75, 25600}, {77, 25600}, {81, 6400},
    {82, 6400},  {83, 6400}, {84, 6400},  {89, 3200}, {90, 6400}, {91, 25600}, {92, 6400},  {93, 6400},
    {94, 12800}, {95, 6400}, {96, 12800}, {97, 6400}, {98, 6400}, {99, 6400},  {101, 6400}, {104, 6400},
};

// The curve of the automatic brightness that the key of the slot names; empty when the photo has none.
std::vector<int32_t> AutoBrightnessCurve(ICZelPropertyContainer& source, const CZelProcessCacheData& slot) {
  uint32_t strength = kNone;
  if (slot.key() && slot.key()->size() >= sizeof strength) std::memcpy(&strength, slot.key()->data(), sizeof strength);
  if (strength == kNone) return {};
  const ZelPropertyID id = strength == 0   ? kZelPropertyAutoBrightnessCurveWeak
                           : strength == 2 ? kZelPropertyAutoBrightnessCurveStrong
                                           : kZelPropertyAutoBrightnessCurveNormal;
  uint32_t type = 0, size = 0;
  if (source.GetPropertySize(id, 0, &type, &size) != kZelError_None || size < kZelLumaCurveEntries * 4) return {};
  std::vector<int32_t> curve(size / 4 + 1);
  if (source.GetPropertyData(id, 0, size, curve.data()) != kZelError_None) return {};
  curve.resize(kZelLumaCurveEntries);
  return curve;
}

class ProfileBuilder {
 public:
  ProfileBuilder(CZelProcessData& process, ICZelPropertyContainer& source, bool renew)
      : process_(process), source_(source), renew_(renew), space_(source.GetOr(prop::ColorSpace, kNone)) {}

  void BuildForPicture() {
    if (IsWanted(Slot::InputProfile) && process_.slot(Slot::InputProfile).key()) {
      const auto curve = AutoBrightnessCurve(source_, process_.slot(Slot::InputProfile));
      if (!curve.empty()) Store(Slot::InputProfile, WrapProfileData(curve));
    }
    BuildHueAxes();
  }

  void BuildForRaw() {
    if (HasChosenLook()) throw CZelException(kZelError_NotSupported);
    const bool preview = RunValuesOf(source_).imageSource != kZelImageSrc_FullView;
    const Slot variant = preview ? Slot::InputEmbeddedProfile : Slot::InputProfile;
    if (ZelIsLooksetVariantRequired(source_)) {
      process_.looksetVariant = true;
      if (IsWanted(variant)) Store(variant, CameraToneProfile());
    }
    if (IsWanted(Slot::LooksetProfile)) Store(Slot::LooksetProfile, PresetProfile());
    if (IsWanted(Slot::CustomLooksetProfile) && LooksetOf(source_) == kCustom &&
        source_.GetObject<CZelObject>(kZelPropertyCustomLookset))
      throw CZelException(kZelError_NotSupported);  // what its blocks do to colours is not worked out
    BuildHueAxes();
  }

  void BuildHueAxes() {
    if (!IsWanted(Slot::HueAxisProfile)) return;
    ZelHueAxisChange axes[kHueAxisCount] = {};
    for (uint32_t i = 0; i < kHueAxisCount; ++i)
      (void)source_.GetPropertyData(kZelPropertyColorAdjustRed + i, 0, sizeof axes[i], &axes[i]);
    Store(Slot::HueAxisProfile, BuildColorAdjustProfile(space_, axes));
  }

 private:
  // There are no data for the looks of the cameras. A shot comes out neutral with the look it was taken with; another
  // one would give the same picture and not what the host asked for. Black and white is worked out, custom ones bring
  // data.
  bool HasChosenLook() const {
    const uint32_t look = LooksetOf(source_);
    if (look == kNone || look == kMonochrome || look == kCustom) return false;
    uint32_t shot = source_.GetOr(prop::LooksetID.AtCapture(), look);
    if (shot == kAsShot) shot = source_.GetOr(prop::LooksetID.System(), look);
    return look != shot;
  }
  bool IsWanted(Slot slot) const { return renew_ || process_.slot(slot).empty(); }
  void Store(Slot slot, ZelRef<CZelProfile> profile) {
    if (profile || renew_) process_.slot(slot).SetObject(std::move(profile));
  }

  // The automatic brightness of the camera, as one of three curves that it sends along.
  ZelRef<CZelProfile> CameraToneProfile() {
    const uint32_t strength = source_.GetOr(prop::AutoBrightness, kNone);
    if (StateOf(source_, kZelPropertyAutoBrightness) != 1 || source_.GetOr(prop::UsesKTOStep, 0) == 0 || strength > 2)
      return nullptr;
    std::array<uint16_t, 940> block{};
    if (source_.GetPropertyData(kZelPropertyAsShotLooksetCurves, 0, sizeof block, block.data()) != kZelError_None)
      return nullptr;
    const bool second = LooksetOf(source_) == 135 || ZelIsAsShotLooksetVariant(&source_);
    const auto curve = ZelCameraLumaCurve(block, strength, second);
    return curve.empty() ? nullptr : WrapProfileData(curve);
  }

  ZelRef<CZelProfile> PresetProfile() {
    uint32_t style = LooksetOf(source_);
    if (source_.GetOr(prop::CachedImageLimitedMode, 0) != 0) return nullptr;
    if (IsUserSlot(style)) style = source_.GetOr(prop::UserLooksetBaseID, kNone);
    if (IsNestedUserSlot(style)) style = source_.GetOr(prop::NestedLooksetBaseID, kNone);
    if (style == kCustom) style = source_.GetOr(prop::CustomLooksetBaseID, kNone);
    if (style == kMonochrome)
      return BuildMonochromeProfile(source_.GetOr(prop::MonochromeFilter, 0), source_.GetOr(prop::MonochromeToning, 0));
    return BuildLooksetProfileFromArchive(space_, style);
  }

  CZelProcessData& process_;
  ICZelPropertyContainer& source_;
  const bool renew_;
  const uint32_t space_;
};

}  // namespace

bool ZelIsLooksetVariantRequired(ICZelPropertyContainer& source) {
  uint32_t lookset = source.GetOr(prop::LooksetID, kNone);
  if (lookset == kAsShot) {
    lookset = LooksetOf(source);
    if (ZelIsAsShotLooksetVariant(&source)) (void)ZelResolveLooksetId(&source, &lookset);
    if (IsUserSlot(lookset)) {
      const uint32_t base = source.GetOr(prop::UserLooksetBaseID, kNone);
      if (!IsNestedUserSlot(base)) lookset = base;
    }
  }
  const uint32_t model = source.GetOr(prop::ModelID, 0), index = GetModelIndex(model);
  const uint32_t iso = source.GetOr(prop::ISOSpeed, 0);
  if (lookset == 135 && source.GetOr(prop::IsNeutralColor, 0) == 0 && source.GetOr(prop::OffersLookset135, 0) != 0)
    return true;
  if (lookset == 134 && ZelIsModelGenerationInListE(model)) return true;
  if (source.GetOr(prop::LinearTone, 0) != 1 && StateOf(source, kZelPropertyAutoBrightness) == 1 &&
      source.GetOr(prop::AutoBrightness, kNone) != kNone)
    return true;
  if (source.GetOr(prop::IsSmallRaw, 0) != 0 && index == 51 && iso >= 51200) return true;
  const auto row = std::ranges::find(kHighIso, index, &HighIso::modelIndex);
  return row != std::end(kHighIso) && iso >= row->iso;
}

ZelError BuildColourProfiles(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind) {
  return Guarded([&]() -> ZelError {
    const bool limited = source.GetOr(prop::CachedImageLimitedMode, 0) != 0;
    const auto system = ZelGetSystemRecipeObject();
    if (!limited && system && system->GetOr(prop::SystemLimitedMode, 0) == 1)
      return BuildColourGrids(process, source, fileKind, true);
    if (limited)
      for (const Slot slot :
           {Slot::InputProfile, Slot::LooksetProfile, Slot::HueAxisProfile, Slot::SecondLooksetProfile})
        process.slot(slot).SetObject(nullptr);
    if (!CZelColorProfileManager::GetExisting()) return kZelError_None;

    ProfileBuilder builder(process, source, false);
    if (ZelIsCoreDevelopedRaw(fileKind, source.GetOr(prop::ModelID, 0)) ||
        source.GetOr(prop::IsLegacyEngineModel, 0) != 0) {
      builder.BuildForRaw();
    } else {
      builder.BuildForPicture();
    }
    return kZelError_None;
  });
}

ZelError BuildColourGrids(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind, bool renew) {
  return Guarded([&]() -> ZelError {
    if (!CZelColorProfileManager::GetExisting()) return kZelError_None;
    if (ZelIsCoreDevelopedRaw(fileKind, source.GetOr(prop::ModelID, 0))) return kZelError_NotSupported;
    if (source.GetOr(prop::UseGamutTable, 0) == 0) ProfileBuilder(process, source, renew).BuildHueAxes();
    return kZelError_None;
  });
}

ZelError PrepareCustomLookset(CZelProcessData& process, ICZelPropertyContainer& recipe, ZelRef<CZelProfile> profile) {
  if (!profile) return kZelError_NullPointer;
  const uint32_t lookset = LooksetOf(recipe), model = recipe.GetOr(prop::ModelID, 0);
  uint32_t space = recipe.GetOr(prop::ColorSpace, kNone);
  if (GetModelIndex(model) < 90 || ZelIsRecentCompactModel(model)) {
    if (!ZelIsHighBitSystemCameraModel(model) && space == 2) {
      space = 1;
    } else if (ZelIsEarlyGenerationModel(model) && lookset != 136) {
      space = 2;
    }
  }
  CZelProcessCacheData& slot = process.slot(Slot::CustomLooksetProfile);
  slot.SetKey(std::array<uint32_t, 6>{lookset, space, 0, 0, kNone, kNone});
  slot.SetObject(std::move(profile));
  return kZelError_None;
}

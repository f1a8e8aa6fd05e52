// Replacing, merging and setting back the settings of a photo.
#include "imageserver/settings/recipe_changes.h"

#include <cstring>
#include <iterator>
#include <optional>

#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/open/at_capture_recipe.h"
#include "imageserver/open/file_rules.h"
#include "imageserver/retouching/editing_mode.h"
#include "imageserver/retouching/retouch_settings.h"
#include "imageserver/settings/memory_recipe.h"
#include "property/looksets.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

CZelCombinedRecipe RecipesOf(const PhotoLayers& s) {
  return {s.memory.get(), s.file.get(), s.atCapture.get(), nullptr, nullptr};
}

// What selects the frame of a file is no edit: it survives when edits go.
class FrameSelections {
 public:
  FrameSelections(ICZelPropertyContainer& settings, bool movie) {
    Keep(settings, kZelPropertyFrameSelection);
    if (!movie) return;
    Keep(settings, kZelPropertyMovieFrameSelection);
    Keep(settings, kZelPropertyEmbeddedRecipe);
  }
  void RestoreTo(CZelRecipe& recipe) const {
    for (const auto& [id, bytes] : kept_)
      IfHeld(recipe.SetPropertyData(id, 0, static_cast<uint32_t>(bytes.size()), bytes.data()));
  }
  bool Has(ZelPropertyID id) const {
    for (const auto& value : kept_)
      if (value.first == id) return true;
    return false;
  }

 private:
  void Keep(ICZelPropertyContainer& settings, ZelPropertyID id) {
    uint32_t type = 0, size = 0;
    if (settings.GetPropertySize(id, 0, &type, &size) != kZelError_None || size == 0) return;
    std::vector<uint8_t> bytes(size);
    if (settings.GetPropertyData(id, 0, size, bytes.data()) == kZelError_None) kept_.emplace_back(id, std::move(bytes));
  }
  std::vector<std::pair<ZelPropertyID, std::vector<uint8_t>>> kept_;
};

bool RawClassesDiffer(uint32_t a, uint32_t b) {
  return a != kZelFileKind_Unknown && b != kZelFileKind_Unknown && ZelIsRawFileKind(a) != ZelIsRawFileKind(b);
}

// These carry other settings along, so they are written like those of a host. The Lookset comes first.
constexpr ZelPropertyID kWrittenOneByOne[] = {
    kZelPropertyLooksetID,         kZelPropertyLevelRecord,
    kZelPropertyLinearTone,        kZelPropertyCameraToneTables,
    kZelPropertyLooksetContrast,   kZelPropertyLooksetColor1,
    kZelPropertyLooksetColor2,     kZelPropertyMonochromeToning,
    kZelPropertyMonochromeFilter,  kZelPropertyShadow,
    kZelPropertyHighlight,         kZelPropertySharpnessMode,
    kZelPropertyOutputSharpness,   kZelPropertySharpnessStrength,
    kZelPropertySharpnessFineness, kZelPropertySharpnessThreshold,
};

void ApplyRawSize(CZelImageServer& s, CZelRecipe* memory, CZelRecipe* file, ICZelPropertyContainer& settings,
                  uint32_t code) {
  if (SupportsReducedRawSizes(s.facts)) IfPossible(ApplyRawSizeChange(s, memory, file, settings, code, false));
}

// Nothing is taken from the file for retouching, so both recipes get empty histories.
void ForgetRetouching(CZelImageServer& s) {
  for (CZelRecipe* recipe : {s.memory.get(), s.file.get()}) {
    if (!recipe) continue;
    ZelStoreEmptyRetouchHistories(s.parse.get(), *recipe, {.copyStamp = true, .dustDelete = true});
    if (recipe == s.memory.get() ? recipe->Exists(prop::PartAdjustmentState)
                                 : recipe->HasValue(prop::PartAdjustmentState))
      recipe->SetIfHeld(prop::PartAdjustmentState, kZelNoPartAdjustments);
  }
  for (const ZelPropertyID id : kZelPartAdjustmentHistories) {
    s.memory->ResetIfHeld(id);
    const auto* stored = s.file ? s.file->GetObject<CZelCopyStampHistoryData>(id) : nullptr;
    if (!stored) continue;
    const auto empty = MakeZel<CZelPartAdjustmentHistoryData>(stored->imageSize());
    s.memory->SetObjectIfHeld(id, empty.get());
    s.file->ResetIfHeld(id);
  }
}

}  // namespace

void zel::ResetPendingRotation(CZelPropertyContainer& recipe) {
  if (recipe.HasValue(prop::PendingRotation))
    if (void* value = recipe.EditValue(prop::PendingRotation)) std::memset(value, 0, sizeof(int32_t));
}

uint32_t zel::DefaultColourSpace(const PhotoLayers& server, uint32_t space) {
  return space == 0 && server.parse ? server.parse->GetOr(prop::ColorSpace, 1) : space;
}

void zel::ResetMemoryRecipe(CZelImageServer& server) {
  auto recipe = server.CreateMemoryRecipe();  // before the old one goes
  if (server.status.parsed)
    for (const ZelPropertyID id : server.facts.unsupportedIds) recipe->RemoveProperty(id);
  server.memory = std::move(recipe);
  server.pending.earlyPresets.clear();
  server.pending.convertToneCurve = server.pending.convertGeometry = server.pending.pastedPreset = false;
  server.pending.pastedExposureBase = 0;
  if (server.status.parsed && !server.status.developable) server.CleanUpParseData();  // such a photo has no settings
}

void zel::DescribeFileInHDRMode(PhotoLayers& server, uint32_t mode) {
  CZelParseData& parse = *server.parse;
  const bool hdr = mode == 1;
  if (const uint32_t recorded = parse.GetOr(prop::RecordedLooksetID, kNoLookset); IsLooksetWithoutHDRMode(recorded))
    Check(parse.Set(prop::AsShotLooksetID, hdr ? uint32_t{kLooksetStandard} : recorded));
  Check(parse.Set(prop::WhiteLevel, parse.GetOr(hdr ? prop::HDRWhiteLevel : prop::StandardWhiteLevel, 4095)));
  Check(parse.Set(prop::ClipLevel, parse.GetOr(hdr ? prop::HDRClipLevel : prop::StandardClipLevel, 4095)));
}

void zel::FollowStoredHDRMode(CZelImageServer& server) {
  if (!server.status.parsed || !server.atCapture) return;
  CZelCombinedRecipe stored(nullptr, server.file.get(), server.atCapture.get(), nullptr, nullptr);
  const uint32_t mode = stored.GetOr(prop::HDRMode, 0);
  if (OffersHDRMode(server)) DescribeFileInHDRMode(server, mode);
  server.modes.hdr = static_cast<int32_t>(mode);
}

uint32_t zel::DefaultRawSizeCode(const CZelImageServer& server) {
  if (!SupportsReducedRawSizes(server.facts)) return 1;
  const auto system = ZelGetSystemRecipeObject();
  return system ? system->GetOr(prop::RawSizeCode, 1) : 1;
}

ZelError zel::RevertItem(CZelImageServer& s, ZelPropertyID id) {
  ZelError error = s.memory->ResetProperty(id);
  if (error == kZelError_None) error = s.memory->SetState3(id, CZelProperty::kRevertedToCapture);
  if (error == kZelError_None) error = s.memory->SetState2(id, CZelProperty::kRevertedToCapture);
  s.memory->SetModified(true);
  if (id == kZelPropertyRawSizeCode) {
    CZelCombinedRecipe view = RecipesOf(s);
    ApplyRawSize(s, s.memory.get(), s.file.get(), view, DefaultRawSizeCode(s));
  }
  return error;
}

ZelError CZelImageServer::SetRecipe(CZelRecipe* given) {
  return Guarded([&] {
    const LockScope scope(*lock);
    if (!given) {
      ResetMemoryRecipe(*this);
      FollowStoredHDRMode(*this);
    } else {
      if (RawClassesDiffer(facts.fileKind, given->fileKind())) return kZelError_NotCompatible;
      ZelRef<CZelRecipe> limited;  // the host's own recipe stays as it is
      if (IsLimitedModeSet(modes)) {
        limited = MakeZel<CZelRecipe>();
        Check(limited->MergeFrom(given));
        ResetEditsForDevelopMode(*limited, given->GetOr(prop::UseGamutTable, 0) != 0, GetModelIndex(facts.modelID));
        given = limited.get();
      }
      const auto mode = static_cast<int32_t>(given->GetOr(prop::HDRMode, static_cast<uint32_t>(modes.hdr)));
      if (mode != modes.hdr) ApplyHDRMode(static_cast<uint32_t>(mode));
      if (const ZelError error = memory->MergeFrom(given); error != kZelError_None) return error;
      if (given->HasValue(prop::Orientation)) ResetPendingRotation(*memory);
      pending.convertToneCurve |= given->HasValue(kZelPropertyChannelToneCurves);
      pending.convertGeometry |= given->HasValue(prop::GeometryRecord) || given->HasValue(prop::FineRotation);
      for (const ZelPropertyID id : kWrittenOneByOne) {
        uint32_t type = 0, size = 0;
        const void* value = given->GetUnrevertedValuePointer(id);
        if (value && given->GetPropertySize(id, 0, &type, &size) == kZelError_None)
          IfPossible(SetPropertyData(id, 0, size, value));
      }
      CZelCombinedRecipe view = RecipesOf(*this);
      if (given->HasValue(prop::ShotSetting)) SetShotSetting(static_cast<uint32_t>(view.GetOr(prop::ShotSetting, 0)));
      if (given->HasValue(prop::RawSizeCode))
        ApplyRawSize(*this, memory.get(), file.get(), view, given->GetOr(prop::RawSizeCode, 1));
      ZelClearEmptyPastedHistories(parse.get(), *given, *memory);
      ZelFollowSetRecipe(*this, *given);
      if (memory->HasValue(prop::ColorSpace) && memory->GetOr(prop::ColorSpace, 0) == 0)
        memory->SetIfHeld(prop::ColorSpace, DefaultColourSpace(*this, 0));
      memory->SetModified(true);
    }
    if (process) process->ClearCustomLooksetCaches();
    return kZelError_None;
  });
}

ZelError CZelImageServer::ReplaceRecipe(CZelRecipe* given) {
  return Guarded([&] {
    const LockScope scope(*lock);
    if (given && RawClassesDiffer(facts.fileKind, given->fileKind())) return kZelError_NotCompatible;
    const auto kept = ZelRef<CZelRecipe>::Retain(given);
    ResetMemoryRecipe(*this);
    const auto current = static_cast<uint32_t>(modes.hdr);
    CZelCombinedRecipe view(given, file.get(), atCapture.get(), parse.get(), nullptr);
    const uint32_t mode = view.GetOr(prop::HDRMode, current);
    if (!given) {
      FollowStoredHDRMode(*this);
    } else {
      if (mode != current) ApplyHDRMode(mode);
      Check(memory->MergeFrom(given));
      pending.convertGeometry |= given->HasValue(prop::GeometryRecord);
    }
    if (process) process->ClearCustomLooksetCaches();
    return kZelError_None;
  });
}

ZelError CZelImageServer::RevertRecipeItemToCaptured(ZelPropertyID id) {
  return Guarded([&] {
    const LockScope scope(*lock);
    if (const auto answer = ZelRevertGroupSetting(*this, id)) return *answer;
    if (id == kZelPropertyTrimRect) id = kZelPropertyGeometryRecord;
    if (id == kZelPropertyFocalLengthOverrideFraction) id = kZelPropertyFocalLengthOverride;
    if (IsFixedByPackage(facts, id)) return kZelError_None;
    if (facts.package) {
      if (id == kZelPropertyPackagePlanes)
        return memory->SetPropertyValue(id, {.state = 0, .state2 = 0, .state3 = 0}, sizeof(double), "\0\0\0\0\0\0\0");
    }
    if (id == kZelPropertyCopyStampActive) {
      IfPossible(RevertItem(*this, id));
      id = kZelPropertyCopyStampHistory;
    } else if (id == kZelPropertyDustDeleteActive) {
      IfPossible(RevertItem(*this, id));
      id = kZelPropertyDustDeleteHistory;
    } else if (ZelIsRawFileKind(facts.fileKind) && (ZelIsPresetParameterId(id) || id == kZelPropertySharpnessMode)) {
      const bool detail = id == kZelPropertySharpnessMode || id == kZelPropertySharpnessStrength ||
                          id == kZelPropertySharpnessFineness || id == kZelPropertySharpnessThreshold ||
                          id == kZelPropertyOutputSharpness;
      const bool all = ZelGetSettingsPerLookset() == 0;
      // Written before the file was read, it would come back with the first refresh.
      const auto current = static_cast<int32_t>(memory->GetOr(prop::LooksetID, kNoLookset));
      std::erase_if(pending.earlyPresets, [&](const ZelEarlyPresetValue& early) {
        return early.id == id && (all || early.lookset == current);
      });
      if (detail) {  // the next refresh takes them from the presets as shot
        if (all) {
          pending.revertedPresets.insert(pending.revertedPresets.end(), std::begin(kZelPresetOrder),
                                         std::end(kZelPresetOrder));
        } else {
          pending.revertedPresets.push_back(memory->GetOr(prop::LooksetID, 0xFFFFFFFF));
        }
      } else {
        IfPossible(RevertItem(*this, prop::PresetBlockAsShot));
        for (uint32_t block = kZelPropertyPresetBlock135; all && block <= kZelPropertyPresetBlockCustom; ++block)
          IfPossible(RevertItem(*this, block));
        if (all) IfPossible(RevertItem(*this, kZelPropertyPresetBlockFine));
        CZelCombinedRecipe view(layersWithoutProcess());
        const uint32_t mode = view.GetOr(prop::HDRMode, 0);
        if (status.parsed && atCapture && mode != atCapture->GetOr(prop::HDRMode, 0xFFFFFFFF))
          RevertPresetsToCaptured(*this, mode);
      }
    }
    return RevertItem(*this, id);
  });
}

ZelError CZelImageServer::RevertRecipeItemOfSizeToCaptured() {
  const LockScope scope(*lock);
  const double none = 0;
  const int32_t upright = 0;
  ZelError error = RevertRecipeItemToCaptured(prop::TrimRect);
  if (error == kZelError_None && !IsUnsupported(facts, prop::DistortionCorrection) &&
      memory->Exists(prop::DistortionCorrection))
    error = Set(prop::DistortionCorrection, none);
  if (error == kZelError_None) error = Set(prop::Orientation, upright);
  if (error == kZelError_None) error = Set(prop::FineRotation, none);
  return error;
}

ZelError CZelImageServer::RevertRecipeToCaptured() {
  return Guarded([&] {
    const LockScope scope(*lock);
    CZelCombinedRecipe before(layers());
    const FrameSelections frames(before, facts.fileKind == kZelFileKind_RAWMovie);

    auto keptOfPackage = MakeZel<CZelRecipe>();
    if (facts.package)
      for (const ZelPropertyID id : kZelPackageSettings) before.CopyIfHeld(*keptOfPackage, id);

    ResetMemoryRecipe(*this);
    frames.RestoreTo(*memory);
    std::vector<ZelPropertyID> ids;
    for (const CZelProperty& property : memory->properties())
      if (!frames.Has(property.id)) ids.push_back(property.id);
    for (const ZelPropertyID id : ids) {
      IfHeld(memory->SetState3(id, CZelProperty::kRevertedToCapture));
      IfHeld(memory->SetState2(id, CZelProperty::kRevertedToCapture));
    }
    memory->SetModified(true);
    memory->SetOption(1);
    if (modes.shotSetting != 0) {
      memory->SetIfHeld(prop::ShotSetting, 0);
      SetShotSetting(0);
    }
    if (const uint32_t code = DefaultRawSizeCode(*this); code != facts.rawSizeCode) {
      memory->SetIfHeld(prop::RawSizeCode, code);
      CZelCombinedRecipe view(nullptr, nullptr, atCapture.get(), nullptr, nullptr);
      ApplyRawSize(*this, nullptr, file.get(), view, code);
    }

    if (status.parsed) ForgetRetouching(*this);  // else the marks above bring the empty histories of the shot
    if (facts.package) {
      for (const ZelPropertyID id : kZelPackageSettings)
        if (keptOfPackage->HasValue(id)) keptOfPackage->CopyIfHeld(*memory, id);
      IfPossible(RevertRecipeItemToCaptured(prop::PackagePlanes));
    }
    return kZelError_None;
  });
}

ZelError CZelImageServer::RevertRecipeToLastSaved() {
  return Guarded([&] {
    const LockScope scope(*lock);
    const FrameSelections frames(*memory, true);
    ResetMemoryRecipe(*this);
    frames.RestoreTo(*memory);
    FollowStoredHDRMode(*this);
    memory->SetModified(true);
    status.rereadFileRecipe = true;
    const uint32_t code = file ? file->GetOr(prop::RawSizeCode, DefaultRawSizeCode(*this)) : DefaultRawSizeCode(*this);
    if (code != facts.rawSizeCode) {
      CZelCombinedRecipe view = RecipesOf(*this);
      ApplyRawSize(*this, nullptr, nullptr, view, code);
    }
    return kZelError_None;
  });
}

/*
 * Fills the colour slots of a process data, as profiles or as grids, and sets the keys that say
 * which settings their content stands for. Both sides read the same settings through the helpers
 * at the top, so a setting that a builder starts to use has to enter the key of its slot too. A
 * build goes from the entry points at the end through Build to a ColourBuilder, which takes one
 * path for RAW and another for finished pictures. Slots that are filled already are kept, unless
 * grids are to be renewed.
 */
#include "run/tables/colour_tables.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/looks/lookset_id.h"
#include "colour/looks/lookset_profiles.h"
#include "colour/looks/user_profiles.h"
#include "colour/profiles/grid_profile.h"
#include "colour/profiles/profile_manager.h"
#include "run/develop_predicates.h"
#include "run/property_server.h"
#include "run/tables/curve_segments.h"

namespace zel {
namespace {

using Slot = ZelCacheSlot;
using Profile = ZelRef<CZelProfile>;

// They share one key, as the same settings decide on their content; which of them gets filled
// depends on the image source and the KTO step.
constexpr Slot kInputSlots[] = {Slot::InputAltProfile, Slot::InputEmbeddedProfile, Slot::InputProfile};

// The sensitivity from which on the presets of a camera need profiles of their own.
struct HighIso {
  uint32_t modelIndex, iso;
};
// One row for each index, as the search stops at the first match. The limit itself counts: index
// 75 needs a profile at 25600, but not at 12800.
constexpr HighIso kHighIso[] = {
    {66, 3200},  {67, 3200}, {68, 3200},  {69, 3200}, {73, 6400}, {75, 25600}, {77, 25600}, {81, 6400},
    {82, 6400},  {83, 6400}, {84, 6400},  {89, 3200}, {90, 6400}, {91, 25600}, {92, 6400},  {93, 6400},
    {94, 12800}, {95, 6400}, {96, 12800}, {97, 6400}, {98, 6400}, {99, 6400},  {101, 6400}, {104, 6400},
};

// Settings that come from anything but a property server have the neutral value 0 for the library
// mode, so they take profiles.
bool TakesGrids(ICZelPropertyContainer& source) {
  return source.GetOr(prop::CachedImageLimitedMode, 0) == 0 && RunValuesOf(source).libraryLimitedMode == 1;
}

// Empty without a value; valid until something is written.
ByteView BytesOf(ICZelPropertyContainer& source, ZelPropertyID id) {
  uint32_t type = 0, size = 0;
  return source.GetPropertySize(id, 0, &type, &size) == kZelError_None ? ByteView(source.GetValuePointer(id), size)
                                                                       : ByteView();
}

// Stands in a key for bytes that are too many for it.
uint64_t Fingerprint(ByteView bytes) {
  // std::hash promises equal results only within one execution, so these keys are good for memory
  // and not for a file.
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

// kNoValue while it is off.
uint32_t AutoBrightnessOf(ICZelPropertyContainer& source) {
  // The result is also kNoValue where the setting is on but holds no value.
  return source.IsOn(prop::AutoBrightness) ? source.GetOr(prop::AutoBrightness, kNoValue) : kNoValue;
}

// The curve that the set-up of a finished picture stored for the strength in use; empty before it.
ByteView BrightnessCurveOf(ICZelPropertyContainer& source) {
  const uint32_t strength = AutoBrightnessOf(source);
  if (strength == kNoValue) return {};
  // Strengths other than 0 and 2 take the normal curve.
  return BytesOf(source, strength == 0   ? kZelPropertyAutoBrightnessCurveWeak
                         : strength == 2 ? kZelPropertyAutoBrightnessCurveStrong
                                         : kZelPropertyAutoBrightnessCurveNormal);
}

ZelHueAxisChanges HueAxesOf(ICZelPropertyContainer& source) {
  ZelHueAxisChanges axes;
  // Relies on the ids of the axes following each other from red on, in the order of the array.
  for (uint32_t i = 0; i < axes.size(); ++i)
    axes[i] = source.GetOr(Property<ZelHueAxisChange>{kZelPropertyColorAdjustRed + i}, {});
  return axes;
}

// The key of the slots that follow the look.
struct PresetKey {
  uint32_t lookset, space, hdrMode = 0;
  uint32_t gamutTable = 0, gamutSpace = kNoValue, gamutMatrix = kNoValue;  // RAW movies in a limited mode

  static PresetKey Of(ICZelPropertyContainer& source) {
    PresetKey key{LooksetInUse(source), source.GetOr(prop::ColorSpace, kNoValue)};
    // Only one side is read, the other keeps its start values. So a change of the HDR mode does
    // not touch the key while a gamut table is in use, nor the gamut settings while none is.
    if (DevelopsInLimitedMode(source)) key.gamutTable = source.GetOr(prop::UseGamutTable, 0);
    if (key.gamutTable == 0) {
      key.hdrMode = source.GetOr(prop::HDRMode, 0);
    } else {
      key.gamutSpace = source.GetOr(prop::GamutColorSpace, kNoValue);
      key.gamutMatrix = source.GetOr(prop::GamutMatrixCode, kNoValue);
    }
    return key;
  }
};

// All that the look is made from, so it is also its key.
struct Look {
  PresetKey preset;
  uint32_t base, style;  // the style is one of a user's where that may have tables of its own
  uint32_t filter, toning;
  uint32_t grid;
  uint32_t model;
  LookSteps steps;

  Look(ICZelPropertyContainer& source, bool asGrid)
      : preset(PresetKey::Of(source)),
        base(BaseLooksetInUse(source)),
        filter(source.GetOr(prop::MonochromeFilter, 0)),
        toning(source.GetOr(prop::MonochromeToning, 0)),
        grid(asGrid),
        model(source.GetOr(prop::ModelKey, source.GetOr(prop::ModelID, 0))),
        steps{source.GetOr(prop::LooksetContrast, 0), source.GetOr(prop::LooksetColor1, 0),
              source.GetOr(prop::LooksetColor2, 0)} {
    const bool hostsProfile = RunValuesOf(source).looksetProfile != nullptr;
    // Has to come before the style, which takes over the corrected base. With kLookset135 as base
    // and no stored preset, base and style both become kLooksetStandard, while preset.lookset
    // keeps the choice itself.
    if (!IsBuiltInLookset(base) || base == kLookset135) base = kLooksetStandard;
    style = HasStoredPreset(source) ? preset.lookset : base;
    // Overrides the style from the line above: a preset or profile of the host and a variant as
    // shot all count as custom.
    if (preset.lookset == kLooksetCustom || hostsProfile || ZelIsAsShotLooksetVariant(&source)) style = kLooksetCustom;
    // The profile step tones the pictures of the earliest cameras itself.
    if (preset.lookset == kLooksetMonochrome && !hostsProfile && ZelIsEarlyGenerationModel(model)) toning = 0;
  }

  static bool HasStoredPreset(ICZelPropertyContainer& source) {
    return IsUserLookset(LooksetInUse(source)) && IsNestedLookset(source.GetOr(prop::UserLooksetBaseID, kNoLookset));
  }
};
// Six values of the preset key and base, style, filter, toning, grid and model make the 12.
// Padding would bring undefined bytes into the key, and equal looks could then differ. A new
// member has to raise the count.
static_assert(sizeof(Look) == 12 * sizeof(uint32_t) + sizeof(LookSteps), "a key has no gaps");

// The camera's curves for the automatic brightness; ours where the file has none.
ModelTableRequest ModelTableRequestOf(ICZelPropertyContainer& source) {
  ModelTableRequest request;
  request.model = source.GetOr(prop::ModelID, 0);
  // The result is not looked at: without a record in the file, the request goes on with the curves
  // it was made with.
  source.ReadRecord(kZelPropertyAsShotLooksetCurves, &request.curves);
  // A strength beyond the known curves leaves the default of the request in place.
  if (const uint32_t strength = AutoBrightnessOf(source); strength < kPresetCurveStrengths) request.strength = strength;
  request.secondGroup = LooksetInUse(source) == kLookset135;
  request.series = source.GetOr(prop::IsMultiFrameRaw, 0) != 0;
  return request;
}

// Makes the content of the slots for one process data and one set of settings, both held by
// reference, so it must not outlive them. Profiles and MissingGrids fill what is empty, AllGrids
// makes everything anew.
class ColourBuilder {
 public:
  enum class Form { Profiles, MissingGrids, AllGrids };

  ColourBuilder(CZelProcessData& process, ICZelPropertyContainer& source, Form form)
      : process_(process),
        source_(source),
        grids_(form != Form::Profiles),
        renew_(form == Form::AllGrids),
        space_(source.GetOr(prop::ColorSpace, kNoValue)) {}

  void BuildForPicture() {
    Fill(Slot::InputProfile, [&]() -> Profile {
      HalfStepCurve curve;
      const ByteView stored = BrightnessCurveOf(source_);
      // With the automatic brightness off, or with a block shorter than the curve, there is no
      // profile. Of a longer block only the start is read.
      if (!stored.Holds(0, sizeof curve)) return nullptr;
      std::memcpy(curve.data(), stored.data(), sizeof curve);
      return WrapProfileData(curve);
    });
    BuildHueAxes();
  }

  void BuildForRaw() {
    const Look look(source_, grids_);
    Fill(Slot::LooksetProfile, [&] { return look.preset.gamutTable != 0 ? GamutTable(look.preset) : ColoursOf(look); });
    // As a grid, the gamut table stands alone: camera tone, presets and hue axes are left out. In
    // the form of profiles the others are still made.
    if (grids_ && look.preset.gamutTable != 0) return;
    grids_ ? BuildCameraToneGrid() : BuildCameraToneProfiles();
    Fill(Slot::SecondLooksetProfile, [&] { return PresetOfShot(); });
    Fill(Slot::CustomLooksetProfile, [&] { return PresetOfHost(); });
    BuildHueAxes();
  }

 private:
  template <class Make>
  void Fill(Slot slot, Make&& make) {
    // The maker is called only when its result is wanted, so a filled slot costs no table. Should
    // it throw, the slot keeps what it had.
    if (renew_ || process_.slot(slot).empty()) process_.slot(slot).SetObject(make());
  }

  void BuildHueAxes() {
    Fill(Slot::HueAxisProfile, [&] {
      const ZelHueAxisChanges axes = HueAxesOf(source_);
      return grids_ ? BuildColorAdjustGrid(axes) : BuildColorAdjustProfile(space_, axes);
    });
  }

  Profile GamutTable(const PresetKey& key) const {
    return (grids_ ? BuildLooksetGridFromBuiltinTable : BuildLooksetProfileFromBuiltinTable)(key.gamutMatrix,
                                                                                             key.gamutSpace);
  }

  Profile OfChange(const ColourChange& change) const {
    return grids_ ? BuildLookGrid(space_, change) : BuildLookProfile(change);
  }

  // Tables hold neither the steps of a look nor black and white.
  Profile ColoursOf(const Look& look) const {
    // The order decides. Black and white comes first and takes only the contrast of the steps, so
    // colour steps have no effect on it. Any step other than 0 leads to a computed look, even in
    // HDR mode. Only a look without steps gets as far as the HDR grid or the archive.
    if (look.base == kLooksetMonochrome) return OfChange(MonochromeLook(look.filter, look.toning, look.steps.contrast));
    if (look.steps != LookSteps{}) return OfChange(OwnLook(look.base, look.steps));
    // The form of profiles has no such branch and takes the archive in HDR mode too.
    if (grids_ && look.preset.hdrMode != 0) return HDRGrid();
    const ZelLooksetQuery query{look.model, space_, look.style, look.base};
    return grids_ ? BuildLooksetGridFromArchive(query) : BuildLooksetProfileFromArchive(query);
  }

  Profile HDRGrid() const {
    constexpr size_t kGridOffset = 1394968;
    return BuildColorGrid17(BytesOf(source_, kZelPropertyModelHDRTables).Part(kGridOffset));
  }

  void BuildCameraToneGrid() {
    Fill(Slot::InputProfile, [&] {
      return ZelIsLooksetVariantRequired(source_) ? BuildLooksetGridFromModelTables(ModelTableRequestOf(source_))
                                                  : nullptr;
    });
  }

  // Makes a profile for either case: only the run shows whether a picture passes the KTO step.
  void BuildCameraToneProfiles() {
    using Stage = ModelTableRequest::Stage;
    // A full view with KTO gets two profiles: InputProfile to replace the step and InputAltProfile
    // to follow it. Without KTO it gets InputProfile alone. Other image sources get just
    // InputEmbeddedProfile, for the stage that KTO calls for.
    const bool fullView = RunValuesOf(source_).imageSource == kZelImageSrc_FullView;
    const bool kto = source_.GetOr(prop::UsesKTOStep, 0) != 0;
    ModelTableRequest request = ModelTableRequestOf(source_);
    const auto build = [&](Slot slot, Stage stage) {
      // The maker reads the shared request, so the stage has to be set before Fill calls it.
      request.stage = stage;
      Fill(slot, [&] { return BuildLooksetProfileFromModelTables(request); });
    };
    if (ZelIsLooksetVariantRequired(source_)) {
      // Stands outside Fill, so that a run whose slots are filled already gets the flag as well.
      process_.looksetVariant = true;
      build(fullView ? Slot::InputProfile : Slot::InputEmbeddedProfile, kto ? Stage::InsteadOfKto : Stage::Alone);
      if (kto && fullView) build(Slot::InputAltProfile, Stage::BehindKto);
    }
    // Independent of the variant: the KTO step gets its curve segments even where no profile was
    // needed.
    if (kto) StoreCurveSegments(process_, source_, request);
  }

  // A damaged stored preset counts as none.
  Profile PresetOfShot() const {
    // A stored preset goes before the variant as shot, and a damaged one does not fall back to it.
    if (Look::HasStoredPreset(source_)) {
      const ByteView block =
          BytesOf(source_, space_ == kSrgbSpace ? kZelPropertyUserLooksetGridSRGB : kZelPropertyUserLooksetGridOther);
      return grids_ ? ConvertPresetGrid17(block) : WrapPresetProfile(block);
    }
    // The variants as shot exist here only as profiles; a run with grids gets none.
    if (grids_ || !ZelIsAsShotLooksetVariant(&source_)) return nullptr;
    return SelectBuiltinProfileTable(space_, source_.GetOr(prop::AsShotLooksetVariant, 0));
  }

  // Without a preset that the host asked for there is no picture.
  Profile PresetOfHost() const {
    // The profile of the host holds for whatever Lookset is in use, while a preset counts only
    // under kLooksetCustom.
    if (const Profile& hosts = RunValuesOf(source_).looksetProfile) return hosts;
    auto* preset = source_.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
    if (!preset || LooksetInUse(source_) != kLooksetCustom) return nullptr;
    Profile made = (grids_ ? BuildLooksetGridFromCustomPreset : BuildLooksetProfileFromCustomPreset)(space_, *preset);
    if (!made) throw CZelException(kZelError_NotSupported);
    return made;
  }

  CZelProcessData& process_;
  ICZelPropertyContainer& source_;
  const bool grids_, renew_;
  const uint32_t space_;
};

ZelError Build(CZelProcessData& process, ICZelPropertyContainer& source, bool raw, ColourBuilder::Form form) {
  // Without a profile manager the slots stay as they are, and this counts as success.
  if (!CZelColorProfileManager::GetExisting()) return kZelError_None;
  ColourBuilder builder(process, source, form);
  raw ? builder.BuildForRaw() : builder.BuildForPicture();
  return kZelError_None;
}

// All preset files share one Lookset id, so their bytes tell them apart.
uint64_t HostsPresetFingerprint(ICZelPropertyContainer& source) {
  // The address stands for the profile, so an equal profile in another object counts as a
  // different one.
  if (const Profile& hosts = RunValuesOf(source).looksetProfile) return reinterpret_cast<uintptr_t>(hosts.get());
  const auto* preset = source.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
  if (!preset || LooksetInUse(source) != kLooksetCustom) return 0;
  // The factor makes the order count: fingerprints a, b and c give a * 961 + b * 31 + c, modulo
  // 2^64. Tables that change places thus change the key, and a missing one counts as 0.
  uint64_t sum = 0;
  for (const auto& bytes : {preset->file, preset->tables[0], preset->tables[1]})
    sum = sum * 31 + (bytes ? Fingerprint(*bytes) : 0);
  return sum;
}

void SetLooksetKeys(CZelProcessData& process, ICZelPropertyContainer& source, bool grids) {
  const Look look(source, grids);
  const uint64_t curves = Fingerprint(BytesOf(source, kZelPropertyAsShotLooksetCurves));
  // The grid flag is part of the key, so that a grid is not taken for a profile of the same
  // settings.
  for (const Slot slot : kInputSlots)
    process.slot(slot).SetKey(std::array<uint64_t, 4>{AutoBrightnessOf(source), look.preset.lookset, curves, grids});
  process.slot(Slot::LooksetProfile).SetKey(look);
  process.slot(Slot::SecondLooksetProfile).SetKey(std::array{look.preset.lookset, look.style, look.grid});
  process.slot(Slot::CustomLooksetProfile).SetKey(std::array<uint64_t, 2>{HostsPresetFingerprint(source), grids});
}

}  // namespace

void SetColourCacheKeys(CZelProcessData& process, ICZelPropertyContainer& source, bool isRaw) {
  const bool grids = TakesGrids(source);
  if (isRaw) {
    SetLooksetKeys(process, source, grids);
  } else {
    // Needs no grid flag, since the curve of a finished picture is wrapped in the same way for
    // both forms. The hue axes differ between them and carry the flag below.
    const std::array<uint64_t, 2> key{AutoBrightnessOf(source), Fingerprint(BrightnessCurveOf(source))};
    for (const Slot slot : kInputSlots) process.slot(slot).SetKey(key);
  }
  const struct {
    ZelHueAxisChanges axes;
    uint64_t grids;
  } hueAxes{HueAxesOf(source), grids};
  process.slot(Slot::HueAxisProfile).SetKey(hueAxes);
}

bool ZelIsLooksetVariantRequired(ICZelPropertyContainer& source) {
  // A picture developed as shot is judged by its base Lookset, unless a stored preset applies. The
  // tests that follow are independent of each other, and the first that holds decides.
  uint32_t lookset = LooksetInUse(source);
  if (source.GetOr(prop::LooksetID, kNoLookset) == kLooksetAsShot && !Look::HasStoredPreset(source))
    lookset = BaseLooksetInUse(source);
  const uint32_t model = source.GetOr(prop::ModelID, 0), index = GetModelIndex(model);
  const uint32_t iso = source.GetOr(prop::ISOSpeed, 0);
  if (lookset == kLookset135 && source.GetOr(prop::IsNeutralColor, 0) == 0 &&
      source.GetOr(prop::OffersLookset135, 0) != 0)
    return true;
  if (lookset == kLooksetMonochrome && HasOwnMonochromeTables(model)) return true;
  // The automatic brightness is no reason for a variant while the linear tone is on.
  if (source.GetOr(prop::LinearTone, 0) != 1 && AutoBrightnessOf(source) != kNoValue) return true;
  // Small RAW files of index 51 have a limit of their own, as the table has no row for that index.
  if (source.GetOr(prop::IsSmallRaw, 0) != 0 && index == 51 && iso >= 51200) return true;
  const auto row = std::ranges::find(kHighIso, index, &HighIso::modelIndex);
  return row != std::end(kHighIso) && iso >= row->iso;
}

ZelError BuildColourProfiles(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind) {
  // The settings can ask for grids here as well; then only empty slots are filled.
  if (TakesGrids(source)) return BuildColourGrids(process, source, fileKind, false);
  // Models of the legacy engine take the RAW path whatever the file kind, but only in the form of
  // profiles.
  const bool raw = ZelIsCoreDevelopedRaw(fileKind, source.GetOr(prop::ModelID, 0)) ||
                   source.GetOr(prop::IsLegacyEngineModel, 0) != 0;
  return Build(process, source, raw, ColourBuilder::Form::Profiles);
}

ZelError BuildColourGrids(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind, bool renew) {
  const bool raw = ZelIsCoreDevelopedRaw(fileKind, source.GetOr(prop::ModelID, 0));
  // Finished pictures get no grids while a gamut table is set, not even when renewal is asked for;
  // the answer is still success.
  if (!raw && source.GetOr(prop::UseGamutTable, 0) != 0) return kZelError_None;
  return Build(process, source, raw, renew ? ColourBuilder::Form::AllGrids : ColourBuilder::Form::MissingGrids);
}

}  // namespace zel

/*
 * Holds the rules for which settings a photo can have and which features it offers, judged by file
 * kind, camera model, lens data and limited mode. SetupUnsupportedIds gathers the ids that the
 * file cannot use, keeps them in the facts of the photo and removes them from its recipes;
 * IsUnsupported answers from that stored list. The other functions keep no results and read the
 * current state at each call. Much of this depends on the parse data, so the file has to be read
 * first.
 */
#include "imageserver/open/file_rules.h"

#include <algorithm>
#include <initializer_list>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "lens/lens_records.h"
#include "property/process_wide.h"

namespace zel {
namespace {

bool IsOneOf(ZelPropertyID id, std::initializer_list<uint32_t> ids) {
  return std::find(ids.begin(), ids.end(), id) != ids.end();
}

// The complete list for files that are not RAW: it is taken over as it stands, with no further
// tests.
constexpr ZelPropertyID kOnlyRawFiles[] = {
    kZelPropertyExposureCompensation,
    kZelPropertyWhiteBalanceMode,
    kZelPropertyColorTemperature,
    kZelPropertyTintShift,
    kZelPropertyTemperatureShift,
    kZelPropertyLinearTone,
    kZelPropertyWhiteBalanceOnly,
    kZelPropertyCameraToneTables,
    kZelPropertyLooksetID,
    kZelPropertyLevelRecord,
    kZelPropertyLooksetContrast,
    kZelPropertyLooksetColor1,
    kZelPropertyLooksetColor2,
    kZelPropertyMonochromeToning,
    kZelPropertyMonochromeFilter,
    kZelPropertySharpnessStrength,
    kZelPropertySharpnessFineness,
    kZelPropertySharpnessThreshold,
    kZelPropertyUserLooksetName,
    kZelPropertyCustomLooksetName,
    kZelPropertyShadow,
    kZelPropertyHighlight,
    kZelPropertySubjectDistance,
    kZelPropertyVignettingCorrection,
    kZelPropertyChromaticAberrationCorrection,
    kZelPropertyPurpleFringeCorrection,
    kZelPropertyDiffractionCorrection,
    kZelPropertyDistortionCorrection,
    kZelPropertyRestorationAmount,
    kZelPropertyChromaticAberrationRed,
    kZelPropertyChromaticAberrationBlue,
    kZelPropertyDistortionMode,
    kZelPropertyFocalLengthOverrideFraction,
    kZelPropertyCustomLookset,
    kZelPropertyRestorationAnalysis,
    kZelPropertyRestorationFilter,
    kZelPropertyRawAutoBrightness,
};

}  // namespace

void SetupUnsupportedIds(CZelImageServer& s) {
  // Runs once per list. A filled list ends the call before any recipe is touched, so the list must
  // be cleared to have the rules applied anew, as SwitchDevelopingOn does.
  if (!s.facts.unsupportedIds.empty()) return;
  std::vector<ZelPropertyID>& ids = s.facts.unsupportedIds;
  // Ids may go in twice, for instance the distortion mode when both the lens flag and the lens
  // data are lacking. Lookup and removal work by id, so the list is not kept unique.
  const auto add = [&ids](std::initializer_list<uint32_t> more) {
    for (const uint32_t id : more) ids.push_back(static_cast<ZelPropertyID>(id));
  };
  if (ZelIsRawFileKind(s.facts.fileKind)) {
    const auto addRestoration = [&] {
      // The restoration amount stays supported if this system setting is not 0, even where the
      // other lens corrections go.
      if (ZelGetSystemSettingF0522() == 0) add({kZelPropertyRestorationAmount});
    };
    const auto addLensCorrections = [&] {
      add({kZelPropertyVignettingCorrection, kZelPropertyChromaticAberrationCorrection,
           kZelPropertyPurpleFringeCorrection, kZelPropertyDistortionCorrection, kZelPropertyDiffractionCorrection});
      addRestoration();
      add({kZelPropertyChromaticAberrationRed, kZelPropertyChromaticAberrationBlue, kZelPropertyDistortionMode,
           kZelPropertyFocalLengthOverrideFraction, kZelPropertyRestorationAnalysis, kZelPropertyRestorationFilter});
    };
    if (s.facts.neutralColor) {
      add({kZelPropertyWhiteBalanceMode, kZelPropertyColorTemperature, kZelPropertyTintShift,
           kZelPropertyTemperatureShift, kZelPropertyAutoBrightness});
      addLensCorrections();
    }
    if (!s.facts.newGeneration) add({kZelPropertyAutoBrightness});
    if (!s.facts.lensFlag) add({kZelPropertyDistortionMode, kZelPropertyFocalLengthOverrideFraction});
    if (s.facts.smallRaw) addRestoration();
    // PrepareLensData writes this entry, so it has to run before. An absent entry counts as no
    // lens data, while absent parse data add nothing.
    if (s.parse && s.parse->GetOr(prop::HasLensData, 0) == 0) addLensCorrections();
  } else {
    ids.assign(std::begin(kOnlyRawFiles), std::end(kOnlyRawFiles));
  }
  // Recipes that do not exist at this moment are passed over.
  for (CZelRecipe* recipe : {s.memory.get(), s.atCapture.get(), s.defaults.get()})
    if (recipe)
      for (const ZelPropertyID id : ids) recipe->RemoveProperty(id);
}

bool IsUnsupported(const FileFacts& facts, ZelPropertyID id) {
  return std::find(facts.unsupportedIds.begin(), facts.unsupportedIds.end(), id) != facts.unsupportedIds.end();
}

bool IsInLimitedMode(const CZelImageServer& s) {
  return ZelIsRawFileKind(s.facts.fileKind) && IsLimitedModeSet(s.modes);
}

// Either the photo or the system recipe can turn the mode on; a photo value of 0 cannot turn off
// that of the system.
bool IsLimitedModeSet(const PhotoModes& modes) {
  if (modes.limited != 0) return true;
  const auto system = ZelGetSystemRecipeObject();
  return system && system->GetOr(prop::SystemLimitedMode, 0) != 0;
}

// Narrows step by step: ids refused in any case, then those refused for older models, then what
// depends on the gamut table. The first return that applies decides.
bool ZelIsPropertyAllowedInLimitedMode(ZelPropertyID id, const ZelLimitedModeState& state) {
  if (IsOneOf(id, {kZelPropertyColorMoireReduction, kZelPropertyToneCurveRow, kZelPropertyLinearTone,
                   kZelPropertyDiffractionCorrection, kZelPropertyRestorationAmount, kZelPropertyPurpleFringeCorrection,
                   kZelPropertyPartAdjustmentState, kZelPropertyCopyStampActive, kZelPropertyDustDeleteActive,
                   kZelPropertySubjectDistance, kZelPropertyUseLiraReference, kZelPropertyShotSetting}))
    return false;
  // A model index of 102 refuses both ids; 103 passes on to the rules below.
  if (state.modelIndex < 103 && IsOneOf(id, {kZelPropertyDistortionCorrection, kZelPropertyHDRMode})) return false;
  const bool isGamutValue = IsOneOf(id, {kZelPropertyGamutColorSpace, kZelPropertyGamutValue1, kZelPropertyGamutValue2,
                                         kZelPropertyGamutValue3, kZelPropertyGamutMatrixCode});
  // Where the table cannot be used, its switch is refused along with its values.
  if (!state.shotForGamutTable || state.hdr) return !isGamutValue && id != kZelPropertyUseGamutTable;
  // The table is possible but off: its switch is allowed, so that it can be turned on, but its
  // values are not.
  if (!state.useGamutTable) return !isGamutValue;
  const bool isCurveOrColour = IsOneOf(id, {kZelPropertyLooksetID, kZelPropertySharpnessMode, kZelPropertySaturation,
                                            kZelPropertyHueRotation, kZelPropertyToneCurveSet, kZelPropertyHDRMode}) ||
                               (id >= kZelPropertyColorAdjustRed && id <= kZelPropertyColorAdjustMagenta);
  // With the table on, its values are allowed, and curves, colours and preset parameters are
  // refused instead.
  return !isCurveOrColour && !ZelIsPresetParameterId(id);
}

bool ZelIsLensPropertyAvailable(ICZelPropertyContainer& settings, ZelPropertyID id) {
  // Zeroed first, so if no entry is read, word and code are both 0 and the corrections tested
  // below are unavailable.
  std::array<uint8_t, 712> lens{};
  ReadRecord(settings, prop::LensEntry, &lens);
  const uint16_t word = LoadAs<uint16_t>(lens.data() + 8);
  const uint32_t code = LoadAs<uint32_t>(lens.data() + 704);
  switch (id) {
    case kZelPropertyDistortionCorrection:
      // Compares the low 16 bits of the code: 0x0001EEFE passes, 0x0001EEFF does not.
      return word != 0 && code != 0 && (code & 0xFFFF) == 0xEEFE;
    case kZelPropertyVignettingCorrection:
    case kZelPropertyChromaticAberrationCorrection:
    case kZelPropertyChromaticAberrationRed:
    case kZelPropertyChromaticAberrationBlue:
    case kZelPropertyVignettingLocked:
    case kZelPropertyChromaticAberrationLocked: {
      // Lenses with these codes are refused although they have an entry, and so are tilt-shift
      // lenses.
      constexpr uint32_t kWithoutData[] = {10, 13, 80, 81, 82, 94, 95, 124, 490};
      return word != 0 && code != 0 &&
             std::find(std::begin(kWithoutData), std::end(kWithoutData), code) == std::end(kWithoutData) &&
             settings.GetOr(prop::IsTiltShiftLens, 0) == 0;
    }
    default:
      // Ids without a case need no lens data and count as available.
      return true;
  }
}

bool OffersHDRMode(const CZelImageServer& s) {
  return ZelIsRawFileKind(s.facts.fileKind) && ZelIsModelInListB(s.facts.modelID) && !s.facts.smallRaw && s.parse &&
         s.parse->GetOr(prop::OffersHDRMode, 0) != 0;
}

bool OffersDiffractionCorrection(const CZelImageServer& s) {
  return ZelIsRawFileKind(s.facts.fileKind) && s.facts.offersDiffractionCorrection && s.facts.systemModel &&
         s.status.developable;
}

// Having the record is not enough: its word at byte 270, after the reference, must also be
// nonzero.
bool HasLiraReference(ICZelPropertyContainer& parse) {
  struct {
    uint8_t reference[270];
    uint16_t available, unused;
  } record{};
  // The record is read as one block, so no padding may creep in: 270 + 2 + 2 = 274.
  static_assert(sizeof record == 274);
  return ReadRecord(parse, kZelPropertyLiraReferenceRecord, &record) && record.available != 0;
}

bool OffersLiraReference(const CZelImageServer& s) {
  return ZelIsRawFileKind(s.facts.fileKind) && ZelIsModelIndexAtLeast102(s.facts.modelID) && s.parse &&
         HasLiraReference(*s.parse);
}

}  // namespace zel

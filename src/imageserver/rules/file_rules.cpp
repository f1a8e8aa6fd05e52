#include "imageserver/rules/file_rules.h"

#include <algorithm>
#include <initializer_list>

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "lens/lens_records.h"
#include "lens/optical_centre.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"
#include "run/develop_predicates.h"

namespace zel {

void SetupUnsupportedIds(PhotoState& photo) {
  std::vector<ZelPropertyID>& ids = photo.facts.unsupportedIds;
  if (!ids.empty()) return;
  if (photo.facts.isRaw()) {
    // Lens debugging tries the restoration on every file.
    const auto addLens = [&](auto&& lacks) {
      for (const SettingRule& rule : kSettingRules)
        if (rule.Is(Lens) && lacks(rule) && (rule.id != kZelPropertyRestorationAmount || !ZelIsLensDebuggingOn()))
          ids.push_back(rule.id);
    };
    const auto allButDistance = [](const SettingRule& rule) { return rule.id != kZelPropertySubjectDistance; };
    const auto restoration = [](const SettingRule& rule) { return rule.id == kZelPropertyRestorationAmount; };
    if (photo.facts.neutralColor) {
      for (const SettingRule& rule : kSettingRules)
        if (rule.group == kZelPropertyGroup_WhiteBalance && rule.Is(OfRawFiles)) ids.push_back(rule.id);
      ids.push_back(kZelPropertyAutoBrightness);
      addLens(allButDistance);
    }
    if (!photo.facts.newGeneration) ids.push_back(kZelPropertyAutoBrightness);
    if (!photo.facts.hasDistortionModes)
      ids.insert(ids.end(), {kZelPropertyDistortionMode, kZelPropertyFocalLengthOverrideFraction});
    if (photo.facts.smallRaw) addLens(restoration);
    if (photo.parse && photo.parse->GetOr(prop::HasLensData, 0) == 0) {
      addLens(allButDistance);
    } else if (photo.parse && !(PixelPitchOf(*photo.parse) > 0)) {
      // Corrections count in millimetres on the sensor, but for curves that the file brings along.
      const bool ownCurves = photo.parse->HasValue(kZelPropertyCompactLensEntry);
      addLens([&](const SettingRule& rule) {
        return restoration(rule) ||
               (!ownCurves && rule.Is(LensCorrection) && rule.id != kZelPropertyPurpleFringeCorrection &&
                rule.id != kZelPropertyDiffractionCorrection);
      });
    }
  } else {
    ids.assign(kSettingsWith<OfRawFiles>.begin(), kSettingsWith<OfRawFiles>.end());
  }
  for (CZelRecipe* recipe : {photo.memory.get(), photo.atCapture.get(), photo.defaults.get()})
    if (recipe)
      for (const ZelPropertyID id : ids) recipe->RemoveProperty(id);
}

bool IsUnsupported(const FileFacts& facts, ZelPropertyID id) {
  return std::find(facts.unsupportedIds.begin(), facts.unsupportedIds.end(), id) != facts.unsupportedIds.end();
}

bool OffersHDRMode(const PhotoState& photo) {
  return photo.facts.isRaw() && HasHDRMode(photo.facts.modelID) && !photo.facts.smallRaw && photo.parse &&
         photo.parse->GetOr(prop::OffersHDRMode, 0) != 0;
}

bool IsDevelopedInHDRMode(const PhotoState& photo) {
  return HasHDRMode(photo.facts.modelID) && !photo.facts.smallRaw &&
         CZelCombinedRecipe(photo.recipes()).GetOr(prop::HDRMode, 0) == 1;
}

bool OffersDiffractionCorrection(const PhotoState& photo) {
  return photo.facts.isRaw() && photo.facts.offersDiffractionCorrection && photo.facts.systemModel &&
         photo.status.developable;
}

bool HasLiraReference(ICZelPropertyContainer& parse) {
  struct {
    uint8_t reference[270];
    uint16_t available, unused;
  } record{};
  static_assert(sizeof record == 274);
  return parse.ReadRecord(kZelPropertyLiraReferenceRecord, &record) && record.available != 0;
}

bool OffersLiraReference(const PhotoState& photo) {
  return photo.facts.isRaw() && IsLatestModel(photo.facts.modelID) && photo.parse && HasLiraReference(*photo.parse);
}

bool OffersShotSetting(const PhotoState& photo) {
  const uint32_t iso = photo.parse ? photo.parse->GetOr(prop::ISOSpeed, 100) : 100;
  return HasShotSetting(photo.facts.modelID, iso, photo.facts.fileKind, photo.facts.package);
}

bool SupportsReducedRawSizes(const FileFacts& facts) {
  return facts.fileKind == kZelFileKind_OR3 && facts.rawSizes && facts.dualPhotodiode == 0;
}

uint32_t DefaultRawSizeCode(const FileFacts& facts) {
  if (!SupportsReducedRawSizes(facts)) return 1;
  return facts.library ? facts.library->GetOr(prop::RawSizeCode, 1) : 1;
}

bool HasValidLensEntry(CZelPropertyContainer* parse) {
  constexpr uint32_t kSendsNoPoints = 4154;  // for which only the second flag can be set
  ZelLensEntry entry{};
  return parse && parse->ReadRecord(prop::LensEntry, &entry) &&
         (entry.isUseLensEntry2 == 1 || (entry.lensID == kSendsNoPoints && entry.isLensCommunicationCamera == 1));
}

bool HasLegacyEngineModel(CZelParseData& parse) {
  return ZelIsLegacyEngineModel(parse.GetOr(prop::ModelKey, parse.GetOr(prop::ModelID, 0)));
}

bool IsAsShotPresetSelected(const FileFacts& facts, ICZelPropertyContainer& settings) {
  return facts.asShotPreset && settings.GetOr(prop::LooksetID, kLooksetStandard) == kLooksetAsShot;
}

bool RawClassesDiffer(uint32_t fileKind, uint32_t otherKind) {
  return fileKind != kZelFileKind_Unknown && otherKind != kZelFileKind_Unknown &&
         ZelIsRawFileKind(fileKind) != ZelIsRawFileKind(otherKind);
}

}  // namespace zel

/*
 * Works out which settings and develop options a photo's file can have, from the facts, parse data
 * and recipes of the photo. RemoveUnsupportedSettings puts the table of setting rules through the
 * tests for RAW or other files, keeps the ids that fail in the photo's facts and strips them from
 * three recipes. IsUnsupported searches that list, so it answers false until the list was filled.
 * The other functions are queries that store nothing.
 */
#include "imageserver/rules/file_rules.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "lens/lens_description.h"
#include "lens/lens_records.h"
#include "lens/optical_centre.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"
#include "run/develop_predicates.h"

namespace zel {
namespace {

bool LacksLensSetting(const PhotoState& photo, const SettingRule& rule) {
  const bool isRestoration = rule.id == kZelPropertyRestorationAmount;
  if (isRestoration && ZelIsLensDebuggingOn()) return false;  // which tries it on every file
  const bool canBeCorrected = !photo.facts.neutralColor && photo.parse->GetOr(prop::HasLensData, 0) != 0;
  // All are missing then but the distance: a shot in neutral colour can have lens data, with which a develop needs it.
  if (!canBeCorrected) return rule.id != kZelPropertySubjectDistance;
  const bool hasPitch = PixelPitchOf(*photo.parse) > 0;
  // Restoration needs the pitch even where the file brings curves, so it is settled before the
  // exceptions below.
  if (isRestoration) return photo.facts.smallRaw || !hasPitch;
  // Corrections count in millimetres on the sensor, but for purple fringes, diffraction, and curves that a file brings.
  const bool bringsCurves = photo.parse->HasValue(kZelPropertyCompactLensEntry);
  // Without a pitch, a lens correction outside the two exceptions is missing unless the file holds
  // a compact lens entry; lens settings that are no corrections stay.
  const bool needsPitch = rule.Is(LensCorrection) && !bringsCurves && rule.id != kZelPropertyPurpleFringeCorrection &&
                          rule.id != kZelPropertyDiffractionCorrection;
  return needsPitch && !hasPitch;
}

bool RawFileLacks(const PhotoState& photo, const SettingRule& rule) {
  if (rule.Is(Lens) && LacksLensSetting(photo, rule)) return true;
  switch (rule.id) {
    case kZelPropertyAutoBrightness:
      return photo.facts.neutralColor || !photo.facts.newGeneration;
    case kZelPropertyDistortionMode:
    case kZelPropertyFocalLengthOverrideFraction:
      return !photo.facts.hasDistortionModes;
    default:  // neutral colour has no white balance, but keeps the records of a click, as other files do
      return photo.facts.neutralColor && rule.group == kZelPropertyGroup_WhiteBalance && rule.Is(OfRawFiles);
  }
}

}  // namespace

void RemoveUnsupportedSettings(PhotoState& photo) {
  // An empty list also stands for a search not yet made, so a file that lacks nothing is searched
  // again on the next call. For a RAW file not in neutral colour the search reads the parse data,
  // which must be there by then.
  std::vector<ZelPropertyID>& ids = photo.facts.unsupportedIds;
  if (ids.empty())  // else found already
    for (const SettingRule& rule : kSettingRules)
      if (photo.facts.isRaw() ? RawFileLacks(photo, rule) : rule.Is(OfRawFiles)) ids.push_back(rule.id);
  // Runs on later calls too, with the stored list, so that unsupported settings put into a recipe
  // since then go as well.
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

// The combined recipes decide here, not the parse data that OffersHDRMode asks; a value other than
// 1 counts as off.
bool IsDevelopedInHDRMode(const PhotoState& photo) {
  return photo.facts.isRaw() && HasHDRMode(photo.facts.modelID) && !photo.facts.smallRaw &&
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
  // The record is read straight into the struct, so its layout must hold: 270 bytes of reference
  // and two words of 2 bytes make 274, without padding.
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
  if (!SupportsReducedRawSizes(facts) || !facts.library) return kFullRawSize;
  return facts.library->GetOr(prop::RawSizeCode, kFullRawSize);
}

bool HasValidLensEntry(CZelPropertyContainer* parse) {
  ZelLensEntry entry{};
  return parse && GetStoredLensEntry(*parse, &entry);
}

bool HasLegacyEngineModel(CZelParseData& parse) {
  // The model key goes first; the model id stands in where it is missing, and 0 where both are.
  return ZelIsLegacyEngineModel(parse.GetOr(prop::ModelKey, parse.GetOr(prop::ModelID, 0)));
}

bool IsAsShotPresetSelected(const FileFacts& facts, ICZelPropertyContainer& settings) {
  return facts.hasToneTables && settings.GetOr(prop::LooksetID, kLooksetStandard) == kLooksetAsShot;
}

bool RawClassesDiffer(uint32_t fileKind, uint32_t otherKind) {
  return fileKind != kZelFileKind_Unknown && otherKind != kZelFileKind_Unknown &&
         ZelIsRawFileKind(fileKind) != ZelIsRawFileKind(otherKind);
}

}  // namespace zel

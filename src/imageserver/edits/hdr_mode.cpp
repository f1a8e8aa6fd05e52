#include "imageserver/edits/hdr_mode.h"

#include "imageserver/edits/raw_size_change.h"
#include "imageserver/edits/set_back.h"
#include "imageserver/presets/hdr_presets.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "property/looksets.h"
#include "property/setting_rules.h"

namespace zel {

void ApplyHDRMode(PhotoState& photo, uint32_t mode) {
  if (!OffersHDRMode(photo)) return;
  photo.modes.hdr = static_cast<int32_t>(mode);
  if (mode == 1) {  // only the full size; not by ChooseFullRawSize, which does nothing once the photo is in the mode
    photo.memory->SetIfHeld(prop::RawSizeCode, kFullRawSize);
    TryRawSizeChange(photo, kFullRawSize);
  } else {
    IfPossible(RevertSetting(photo, prop::RawSizeCode));
  }
  IfPossible(RevertSetting(photo, prop::ColorSpace));
  photo.memory->SetIfHeld(prop::LinearTone, 0);  // HDR mode has none, and going back does not bring it back
  for (const ZelPropertyID id : kSettingsOfGroup<kZelPropertyGroup_ToneCurve>) IfPossible(RevertSetting(photo, id));
  for (const ZelPropertyID id : kSettingsOfGroup<kZelPropertyGroup_ColorAdjustment>)
    IfPossible(RevertSetting(photo, id));

  // Stamps that were switched off would keep later ones from showing. The switch for the dust list is left to the host.
  IfPossible(RevertSetting(photo, prop::CopyStampActive));
  // Without empty histories the saved retouching would show again.
  ZelStoreEmptyHistory(photo.parse.get(), *photo.memory, kZelPropertyCopyStampHistory);
  ZelStoreEmptyHistory(photo.parse.get(), *photo.memory, kZelPropertyDustDeleteHistory);
  photo.memory->SetIfHeld(prop::PartAdjustmentState, kZelNoPartAdjustments);
  ZelStoreEmptyPartHistories(photo.parse.get(), *photo.memory);

  DescribeFileForMode(photo, mode);
  RenewPresetLevels(photo, mode);
}

void FollowStoredHDRMode(PhotoState& photo) {
  if (!photo.status.parsed || !photo.atCapture) return;
  CZelCombinedRecipe stored(nullptr, photo.file.get(), photo.atCapture.get(), nullptr, nullptr);
  const uint32_t mode = stored.GetOr(prop::HDRMode, 0);
  DescribeFileForMode(photo, mode);
  photo.modes.hdr = static_cast<int32_t>(mode);
}

void DescribeFileForMode(PhotoState& photo, uint32_t mode) {
  // A shot in the mode can be developed in it also where its file offers no choice.
  if (!OffersHDRMode(photo) && !IsDevelopedInHDRMode(photo)) return;
  CZelParseData& parse = *photo.parse;
  constexpr uint32_t kWhiteOf12Bits = 4095;
  const bool hdr = mode == 1;
  // HDR mode lacks some Looksets; a shot with one of them counts as Standard there.
  if (const uint32_t recorded = parse.GetOr(prop::RecordedLooksetID, kNoLookset); IsLooksetWithoutHDRMode(recorded))
    Check(parse.Set(prop::AsShotLooksetID, hdr ? uint32_t{kLooksetStandard} : recorded));
  Check(parse.Set(prop::WhiteLevel, parse.GetOr(hdr ? prop::HDRWhiteLevel : prop::StandardWhiteLevel, kWhiteOf12Bits)));
  Check(parse.Set(prop::ClipLevel, parse.GetOr(hdr ? prop::HDRClipLevel : prop::StandardClipLevel, kWhiteOf12Bits)));
}

}  // namespace zel

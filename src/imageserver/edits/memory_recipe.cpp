#include "imageserver/edits/memory_recipe.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>

#include "colour/curves/curve_records.h"
#include "colour/curves/curve_sliders.h"
#include "colour/whole_settings.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/edits/set_back.h"
#include "imageserver/edits/trim_conversion.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/presets/preset_refresh.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/state/layer_values.h"
#include "property/looksets.h"
#include "property/setting_rules.h"
#include "run/develop_predicates.h"
#include "run/geometry/output_geometry.h"

namespace zel {
namespace {

// ---- settings that were set back: one mark tells where the value comes from again, another where the state does ----

// The setting that a mark leads back to: the saved one, or that of the shot, which also counts where none was saved.
std::optional<CZelProperty> SettingBehind(uint32_t mark, ZelPropertyID id, const PhotoLayers& photo) {
  if (!CZelProperty::IsReverted(mark)) return std::nullopt;
  const bool wasSaved = photo.file && photo.file->HasValue(id);
  if (mark == CZelProperty::kRevertedToSaved && wasSaved) return *photo.file->FindProperty(id);
  if (!photo.atCapture->HasValue(id)) return std::nullopt;
  CZelProperty asShot = *photo.atCapture->FindProperty(id);
  asShot.valueMark = asShot.stateMark = CZelProperty::kCaptured;  // it counts as no edit, whatever it was marked with
  return asShot;
}

}  // namespace

void ResolveRevertedSettings(PhotoLayers& photo) {
  CZelRecipe& memory = *photo.memory;
  if (!memory.IsModified()) return;
  for (const ZelPropertyID id : memory.GetEditedIDs()) {
    const CZelProperty& setting = *memory.FindProperty(id);
    if (const auto from = SettingBehind(setting.valueMark, id, photo)) {
      IfHeld(memory.AdoptPropertyValue(id, {.state = {}, .valueMark = from->valueMark, .stateMark = {}}, from->value));
    } else if (setting.valueMark == CZelProperty::kRevertedToCapture) {
      IfHeld(memory.SetValueMark(id, CZelProperty::kCaptured));  // the other mark stays: a saved value can still come
    }
    if (const auto from = SettingBehind(setting.stateMark, id, photo)) {
      const ZelStateWords words{.state = from->state, .valueMark = {}, .stateMark = from->stateMark};
      IfHeld(memory.SetPropertyValue(id, words, 0, nullptr));
    }
  }
}

namespace {

// Changes a number that the recipe holds. Its marks stay: it does not become an edit.
void ChangeInPlace(CZelRecipe& recipe, ZelPropertyID id, uint32_t value) {
  if (void* place = recipe.EditValue(id)) std::memcpy(place, &value, sizeof value);
}

// ---- settings that the file or camera cannot have ----

void DropMissingLookset(CZelRecipe& memory, const FileFacts& facts) {
  const uint32_t lookset = memory.GetOr(prop::LooksetID, kNoLookset);
  const bool isMissing =
      (lookset == kLookset135 && !facts.offersLookset135) || (lookset == kLooksetFine && !facts.offersFineLookset);
  if (!isMissing) return;
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) memory.ResetIfHeld(id);
  memory.ResetIfHeld(ZelLooksetPropertyId(lookset));
}

void DropWhatTheFileCannotHave(PhotoState& photo) {
  CZelRecipe& memory = *photo.memory;
  if (!photo.facts.hasDistortionModes) memory.ResetIfHeld(kZelPropertyFocalLengthOverride);
  if (HasValidLensEntry(photo.parse.get()))  // the file brings correction points, which know no distance
    memory.ResetIfHeld(kZelPropertySubjectDistance);
  if (!photo.facts.offersWhiteBalance23 && memory.GetOr(prop::WhiteBalanceMode, 0) == kZelWhiteBalance_SecondAuto)
    ChangeInPlace(memory, prop::WhiteBalanceMode, kZelWhiteBalance_Auto);
  constexpr uint32_t kColorSpaceOfFile = 0;
  const bool isHeif = photo.facts.fileKind == kZelFileKind_HEIF;  // whose colour space cannot be chosen
  if (isHeif || memory.GetOr(prop::ColorSpace, kZelColorSpace_sRGB) == kColorSpaceOfFile)
    ChangeInPlace(memory, prop::ColorSpace, photo.parse->GetOr(prop::ColorSpace, kZelColorSpace_sRGB));
  if (!photo.facts.hasToneTables) memory.ResetIfHeld(kZelPropertyCameraToneTables);
  if (!OffersDiffractionCorrection(photo)) memory.ResetIfHeld(kZelPropertyDiffractionCorrection);
  DropMissingLookset(memory, photo.facts);
  if (!OffersLiraReference(photo)) memory.ResetIfHeld(kZelPropertyUseLiraReference);
}

void ApplyFocalLengthFraction(PhotoLayers& photo) {
  double fraction = 0;
  if (photo.memory->Get(prop::FocalLengthOverrideFraction, &fraction) != kZelError_None) return;
  const double length = ZelFractionToRangeValue(photo.parse->GetOr(prop::ShortestFocalLength, 0),
                                                photo.parse->GetOr(prop::LongestFocalLength, 0),
                                                photo.parse->GetOr(prop::FocalLength, 0.0), fraction);
  photo.memory->SetIfHeld(prop::FocalLengthOverride, length);
  photo.memory->ResetIfHeld(kZelPropertyFocalLengthOverrideFraction);
}

void ApplyShotSetting(PhotoState& photo) {
  if (!OffersShotSetting(photo)) return photo.memory->ResetIfHeld(kZelPropertyShotSetting);
  const uint32_t wanted = CZelCombinedRecipe(photo.recipes()).GetOr(prop::ShotSetting, 0);
  if (wanted != 0 && IsAtReducedRawSize(photo.facts)) ChooseFullRawSize(photo);  // the only one that it works at
  FollowShotSetting(photo, wanted);
}

// ---- settings that were written in another form ----

// The sliders that were set before the file was read, and the curves of single channels, go into the one tone curve.
void ConvertToneCurve(CZelRecipe& memory, ICZelPropertyContainer& view) {
  double brightness = 0, contrast = 0;  // 0 where none was set
  const bool hasBrightness = memory.Get(prop::ToneCurveBrightness, &brightness) == kZelError_None;
  const bool hasContrast = memory.Get(prop::ToneCurveContrast, &contrast) == kZelError_None;
  if (!hasBrightness && !hasContrast && !memory.HasValue(kZelPropertyChannelToneCurves)) return;

  ZelToneCurveSet set;
  InitToneCurveSet(&set);
  view.ReadRecord(prop::ToneCurveSet, &set);
  const auto readSlidersBack = [&] {
    memory.SetIfHeld(prop::ToneCurveBrightness, ZelCalcBrightnessFromLevels(set.master));
    memory.SetIfHeld(prop::ToneCurveContrast, ZelCalcContrastFromLevels(set.master));
  };
  // A curve whose points had to be moved apart stands for other values than the host has set.
  if (hasBrightness && ZelApplyBrightnessToToneCurve(brightness, set.master)) readSlidersBack();
  if (hasContrast && ZelApplyContrastToToneCurve(contrast, brightness, set.master)) readSlidersBack();
  std::array<ZelToneCurve, 3> channels{set.red, set.green, set.blue};
  if (memory.ReadRecord(kZelPropertyChannelToneCurves, &channels)) {
    set.red = channels[0];
    set.green = channels[1];
    set.blue = channels[2];
  }
  memory.SetIfHeld(prop::ToneCurveSet, set);
  memory.ResetIfHeld(kZelPropertyChannelToneCurves);
}

void ApplyPendingRotation(CZelRecipe& memory, ICZelPropertyContainer& view) {
  int32_t turn = 0;
  uint32_t orientation = 0;
  if (memory.Get(prop::PendingRotation, &turn) != kZelError_None ||
      view.Get(prop::Orientation, &orientation) != kZelError_None)
    return;
  const int64_t sum = int64_t{static_cast<int32_t>(orientation)} + turn;
  memory.SetIfHeld(prop::Orientation, static_cast<uint32_t>(ZelNormalizeAngle360(static_cast<int32_t>(sum % 360))));
  ResetPendingRotation(memory);
}

void ConvertForLegacyEngine(CZelRecipe& memory, CZelParseData& parse) {
  if (!HasLegacyEngineModel(parse)) return;
  for (const ZelPropertyID id : kSettingsWith<WholeSteps>) TruncatePropertyDouble(id, memory);
  ResetAll(memory, {kZelPropertyTintShift, kZelPropertyTemperatureShift});
  TruncateAdjustmentRecords(memory);
}

ZelError BringIntoOrder(PhotoState& photo) {
  CZelRecipe& memory = *photo.memory;
  CZelCombinedRecipe stored(nullptr, photo.file.get(), photo.atCapture.get(), photo.parse.get(), nullptr);
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  // First the settings that there are, as all else looks at them.
  ResolveRevertedSettings(photo);  // again, as a change of HDR mode since can have set settings back
  DropWhatTheFileCannotHave(photo);
  // Then the size of the picture: it follows the focal length, where distortion is corrected, and the shot setting.
  ApplyFocalLengthFraction(photo);
  ApplyShotSetting(photo);
  // Then what was drawn on a picture of another size.
  FitPastedRetouching(photo, memory);
  DropHistoriesOfOtherSizes(memory, photo.parse.get());
  if (const ZelError error = ConvertTrimming(photo, stored); error != kZelError_None) return error;
  // Then all that needs nothing but the above, in any order.
  if (photo.pending.convertToneCurve) ConvertToneCurve(memory, view);
  photo.pending.convertToneCurve = false;
  RefreshPresets(photo, stored, view);
  ApplyPendingRotation(memory, view);
  if (!photo.facts.isRaw()) ChangeInPlace(memory, prop::SharpnessMode, kSharpenPicture);
  // Last, as it rounds what the others have written.
  if (photo.facts.isRaw()) ConvertForLegacyEngine(memory, *photo.parse);
  return kZelError_None;
}

}  // namespace

void DropHistoriesOfOtherSizes(CZelRecipe& recipe, CZelParseData* parse) {
  const auto fits = [&](ZelPropertyID id) {
    const auto* history = recipe.GetObject<CZelCopyStampHistoryData>(id);
    // An empty one fits all: it stands for edits that were taken back.
    return !history || history->IsEmpty() || ZelHistoryFits(parse, *history);
  };
  if (!fits(kZelPropertyCopyStampHistory)) recipe.ResetIfHeld(kZelPropertyCopyStampHistory);
  const auto* dust = recipe.GetObject<CZelCopyStampHistoryData>(kZelPropertyDustDeleteHistory);
  const bool isOfKnownSize = dust && dust->imageSize().width != 0;  // older files do not tell it
  if (isOfKnownSize && !fits(kZelPropertyDustDeleteHistory)) recipe.ResetIfHeld(kZelPropertyDustDeleteHistory);
  if (std::all_of(std::begin(kZelPartAdjustmentHistories), std::end(kZelPartAdjustmentHistories), fits)) return;
  recipe.SetIfHeld(prop::PartAdjustmentState, kZelNoPartAdjustments);
  for (const ZelPropertyID group : kZelPartAdjustmentHistories) recipe.ResetIfHeld(group);
}

ZelError NormalizeMemoryRecipe(PhotoState& photo) {
  EnsureProcessData(photo);  // sizes and places in a photo whose distortion is corrected are computed with them
  CZelRecipe& memory = *photo.memory;
  if (memory.IsModified())
    if (const ZelError error = BringIntoOrder(photo); error != kZelError_None) return error;
  memory.SetFileKind(photo.facts.fileKind);
  memory.SetModelID(photo.facts.modelID);
  memory.SetModified(false);
  return kZelError_None;
}

}  // namespace zel

/*
 * An edited recipe is brought into line with the file in one pass: settings marked as reverted get
 * their value and state from the saved or at-capture recipe first, so that the later steps judge
 * the values that will really hold. Then come the drops, the conversions of older layouts and the
 * refresh of the presets. The steps work on the photo's memory recipe in place and share its facts
 * and pending flags. The modified mark is cleared at the very end, which makes the next pass
 * short.
 */
#include "imageserver/settings/memory_recipe.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "colour/curves/curve_records.h"
#include "colour/curves/curve_sliders.h"
#include "colour/whole_settings.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/open/file_rules.h"
#include "imageserver/presets/preset_refresh.h"
#include "imageserver/retouching/retouch_settings.h"
#include "imageserver/settings/trim_conversion.h"
#include "lens/lens_records.h"
#include "property/looksets.h"
#include "run/develop_predicates.h"
#include "run/geometry/output_geometry.h"

namespace zel {
namespace {

// ---- settings that were set back: their value or state comes from another layer ----

void ResolveMarks(CZelRecipe& memory, ZelPropertyID id, CZelRecipe* file, CZelRecipe& captured) {
  // Value and state are reverted independently, each with a mark of its own: state2 belongs to the
  // value, state3 to the state. A setting without a reverted mark in either is left alone.
  uint32_t state = 1, valueMark = 0, stateMark = 0;
  if (memory.GetState2(id, &valueMark) != kZelError_None || memory.GetState3(id, &stateMark) != kZelError_None) return;
  if (!CZelProperty::IsReverted(valueMark) && !CZelProperty::IsReverted(stateMark)) return;
  IfPossible(memory.GetPropertyState(id, &state));

  // A layer that does not tell a state counts as 1, the same default as above.
  const auto stateOf = [id](CZelRecipe& layer) {
    uint32_t word = 1;
    return layer.GetPropertyState(id, &word) == kZelError_None ? word : 1;
  };
  // A state reverted to the saved one falls back to the shot when the file has no such setting.
  // From the file its own mark comes along, since the saved setting may itself have been an edit
  // or as captured.
  bool taken = false;
  if (stateMark == CZelProperty::kRevertedToSaved && file && file->HasValue(id)) {
    state = stateOf(*file);
    IfHeld(file->GetState3(id, &stateMark));
    taken = true;
  } else if (CZelProperty::IsReverted(stateMark) && captured.HasValue(id)) {
    state = stateOf(captured);
    stateMark = CZelProperty::kCaptured;
    taken = true;
  }
  if (valueMark == CZelProperty::kRevertedToCapture) {
    captured.CopyIfHeld(memory, id);
    valueMark = CZelProperty::kCaptured;
  } else if (valueMark == CZelProperty::kRevertedToSaved) {
    if (file && file->CopyPropertyTo(memory, id) == kZelError_None) {
      IfHeld(file->GetState2(id, &valueMark));
    } else if (!taken && captured.CopyPropertyTo(memory, id) == kZelError_None) {
      valueMark = CZelProperty::kCaptured;
    }
  }
  // No data is passed, only the three words. This follows the copies above, so the marks collected
  // here are the ones that stand.
  IfHeld(memory.SetPropertyValue(id, {.state = state, .state2 = valueMark, .state3 = stateMark}, 0, nullptr));
}

void Reset(CZelRecipe& recipe, std::initializer_list<ZelPropertyID> ids) {
  for (const ZelPropertyID id : ids) recipe.ResetIfHeld(id);
}

// Changes a number without making it an edit.
void Put(CZelRecipe& recipe, ZelPropertyID id, uint32_t value) {
  // Writes four bytes straight into the stored value, so the setting must hold a 32-bit number. A
  // recipe without the setting does not gain it.
  if (!recipe.HasValue(id)) return;
  if (void* place = recipe.EditValue(id)) std::memcpy(place, &value, sizeof value);
}

// ---- settings that the file or camera cannot have ----

void DropLookset(CZelImageServer& s) {
  uint32_t lookset = 0;
  if (s.memory->Get(prop::LooksetID, &lookset) != kZelError_None) return;
  // Only these two Looksets depend on the file; another one stays. The ID goes together with the
  // settings that were made for it and with its block, or they would act on the Lookset that shows
  // from the layers below.
  if (!(lookset == kLookset135 && !s.facts.offersLookset135) &&
      !(lookset == kLooksetFine && !s.facts.offersFineLookset))
    return;
  Reset(*s.memory,
        {kZelPropertyLooksetID, kZelPropertyLinearTone, kZelPropertyLooksetContrast, kZelPropertyLooksetColor1,
         kZelPropertyLooksetColor2, kZelPropertyMonochromeToning, kZelPropertyMonochromeFilter,
         kZelPropertySharpnessMode, kZelPropertySharpnessStrength, kZelPropertySharpnessFineness,
         kZelPropertySharpnessThreshold, kZelPropertyOutputSharpness, kZelPropertyShadow, kZelPropertyHighlight,
         kZelPropertyLevelRecord, ZelLooksetPropertyId(static_cast<int32_t>(lookset))});
}

void DropWhatTheFileCannotHave(CZelImageServer& s) {
  CZelRecipe& memory = *s.memory;
  if (!s.facts.lensFlag)
    Reset(memory,
          {kZelPropertyDistortionMode, kZelPropertyFocalLengthOverrideFraction, kZelPropertyFocalLengthOverride});
  if (HasValidLensEntry(s.parse.get())) Reset(memory, {kZelPropertySubjectDistance});
  // The mode is overwritten with 0 instead of reset, so the recipe still has a mode of its own.
  if (!s.facts.offersWhiteBalance23 && memory.GetOr(prop::WhiteBalanceMode, 0) == 23)
    Put(memory, prop::WhiteBalanceMode, 0);
  if (!s.facts.asShotPreset) Reset(memory, {kZelPropertyCameraToneTables});
  if (!OffersDiffractionCorrection(s)) Reset(memory, {kZelPropertyDiffractionCorrection});
  DropLookset(s);
  if (!s.facts.newGeneration) Reset(memory, {kZelPropertyAutoBrightness});
}

// Turns the fraction into a focal length within the range of the lens, around the one as shot. The
// fraction is removed afterwards, so a later pass does not convert it again over a newer length.
void ApplyFocalLengthFraction(PhotoLayers& s) {
  double fraction = 0;
  if (!s.parse || s.memory->Get(prop::FocalLengthOverrideFraction, &fraction) != kZelError_None) return;
  const double length =
      ZelFractionToRangeValue(s.parse->GetOr(prop::ShortestFocalLength, 0), s.parse->GetOr(prop::LongestFocalLength, 0),
                              s.parse->GetOr(prop::FocalLength, 0.0), fraction);
  s.memory->SetIfHeld(prop::FocalLengthOverride, length);
  Reset(*s.memory, {kZelPropertyFocalLengthOverrideFraction});
}

void ApplyShotSetting(CZelImageServer& s) {
  if (!s.parse) return;
  const uint32_t iso = s.parse->GetOr(prop::ISOSpeed, 100);
  if (!ZelIsRawFileKind(s.facts.fileKind) ||
      !ZelIsGen100GroupKind7Shot(s.facts.modelID, iso, s.facts.fileKind, s.facts.package)) {
    Reset(*s.memory, {kZelPropertyShotSetting});
  } else {
    // A shot setting other than 0 brings the photo to the full RAW size first. SetShotSetting is
    // called only on a real change from the mode in force.
    const uint32_t wanted = s.memory->GetOr(prop::ShotSetting, 0);
    constexpr uint32_t kFullSize = 1;
    if (wanted != 0 && SupportsReducedRawSizes(s.facts)) IfPossible(s.Set(prop::RawSizeCode, kFullSize));
    if (wanted != s.modes.shotSetting) s.SetShotSetting(wanted);
  }

  if (!OffersLiraReference(s)) Reset(*s.memory, {kZelPropertyUseLiraReference});
}

// Retouching that was made on a picture of another size.
void DropHistoriesOfOtherSizes(PhotoLayers& s) {
  CZelRecipe& memory = *s.memory;
  // A missing history fits, so it never causes a drop.
  const auto fits = [&](ZelPropertyID id) {
    const auto* history = memory.GetObject<CZelCopyStampHistoryData>(id);
    return !history || ZelHistoryFits(s.parse.get(), *history);
  };
  if (!fits(kZelPropertyCopyStampHistory)) Reset(memory, {kZelPropertyCopyStampHistory});
  // The part adjustments stand or fall together: one history of another size removes all of them
  // and clears their state.
  if (std::all_of(std::begin(kZelPartAdjustmentHistories), std::end(kZelPartAdjustmentHistories), fits)) return;
  memory.SetIfHeld(prop::PartAdjustmentState, kZelNoPartAdjustments);
  for (const ZelPropertyID group : kZelPartAdjustmentHistories) Reset(memory, {group});
}

// ---- older layouts ----

// Brightness, contrast and the curves of the channels were settings of their own.
void ConvertToneCurve(CZelImageServer& s, ICZelPropertyContainer& view) {
  s.pending.convertToneCurve = false;
  CZelRecipe& memory = *s.memory;
  double brightness = 0, contrast = 0;
  // Both numbers are read before anything is applied, because `follow` overwrites both sliders in
  // the recipe.
  const bool hasBrightness = memory.Get(prop::ToneCurveBrightness, &brightness) == kZelError_None;
  const bool hasContrast = memory.Get(prop::ToneCurveContrast, &contrast) == kZelError_None;
  if (!hasBrightness && !hasContrast && !memory.HasValue(kZelPropertyChannelToneCurves)) return;

  ZelToneCurveSet set;
  InitToneCurveSet(&set);
  ReadRecord(view, prop::ToneCurveSet, &set);
  // When the master levels have moved, brightness and contrast are worked out from them again, so
  // that the sliders agree with the curve.
  const auto follow = [&](bool moved) {
    if (!moved) return;
    memory.SetIfHeld(prop::ToneCurveBrightness, ZelCalcBrightnessFromLevels(set.master));
    memory.SetIfHeld(prop::ToneCurveContrast, ZelCalcContrastFromLevels(set.master));
  };
  if (hasBrightness) follow(ZelApplyBrightnessToToneCurve(brightness, set.master));
  if (hasContrast) follow(ZelApplyContrastToToneCurve(contrast, set.master));
  // Curves of the channels replace those in the set; without them the set keeps its own. Their old
  // property is reset below, leaving the set as the one place for them.
  std::array<ZelToneCurve, 3> channels{set.red, set.green, set.blue};
  if (ReadRecord(memory, kZelPropertyChannelToneCurves, &channels)) {
    set.red = channels[0];
    set.green = channels[1];
    set.blue = channels[2];
  }
  memory.SetIfHeld(prop::ToneCurveSet, set);
  Reset(memory, {kZelPropertyChannelToneCurves});
}

void ApplyPendingRotation(CZelRecipe& memory, ICZelPropertyContainer& view) {
  int32_t turn = 0;
  uint32_t orientation = 0;
  if (memory.Get(prop::PendingRotation, &turn) != kZelError_None ||
      view.Get(prop::Orientation, &orientation) != kZelError_None)
    return;
  // Added in 64 bits, as the sum of two 32-bit numbers can overflow. An orientation of 270 with a
  // turn of 180 gives 450, and the remainder is 90. A negative remainder is left to
  // ZelNormalizeAngle360.
  const int64_t sum = int64_t{static_cast<int32_t>(orientation)} + turn;
  memory.SetIfHeld(prop::Orientation, static_cast<uint32_t>(ZelNormalizeAngle360(static_cast<int32_t>(sum % 360))));
  // Without this the next pass would turn the picture again.
  Put(memory, prop::PendingRotation, 0);
}

// ModelKey wins over ModelID where the file has both. For models of the legacy engine these
// settings lose their fractions, and the two shifts are dropped.
void ConvertForLegacyEngine(CZelRecipe& memory, CZelParseData& parse) {
  uint32_t model = parse.GetOr(prop::ModelID, 0);
  model = parse.GetOr(prop::ModelKey, model);
  if (!ZelIsLegacyEngineModel(model)) return;
  for (const ZelPropertyID id :
       {kZelPropertyLooksetContrast, kZelPropertyShadow, kZelPropertyHighlight, kZelPropertyLooksetColor2,
        kZelPropertyLooksetColor1, kZelPropertyOutputSharpness, kZelPropertySharpnessStrength,
        kZelPropertySharpnessFineness, kZelPropertySharpnessThreshold, kZelPropertyLuminanceNoiseReduction,
        kZelPropertyChrominanceNoiseReduction})
    TruncatePropertyDouble(id, memory);
  Reset(memory, {kZelPropertyTintShift, kZelPropertyTemperatureShift});
  TruncateAdjustmentRecords(memory);
}

ZelError Normalize(CZelImageServer& s) {
  CZelRecipe& memory = *s.memory;
  const auto stamp = [&] {
    memory.SetFileKind(s.facts.fileKind);
    memory.SetModelID(s.facts.modelID);
  };
  // A file that was read but cannot be developed keeps the geometry of the shot. This stands
  // before the test for changes, so it holds for an unmodified recipe too.
  if (s.status.parsed && !s.status.developable && memory.HasValue(prop::GeometryRecord)) {
    ZelGeometryParam captured;
    ZelInitGeometryParam(&captured);
    if (ReadRecord(*s.atCapture, prop::GeometryRecord, &captured))
      WriteRecordIfHeld(memory, prop::GeometryRecord, captured);
  }
  // Kind and model are stamped even when nothing was edited.
  if (!memory.IsModified()) {
    stamp();
    return kZelError_None;
  }
  // `stored` leaves out the edits and answers what held before them; `view` includes them.
  CZelCombinedRecipe stored(nullptr, s.file.get(), s.atCapture.get(), s.parse.get(), nullptr);
  CZelCombinedRecipe view(s.layersWithoutProcess());
  // ResolveMarks writes only the ID it is given, which the recipe already holds, so the walk by
  // index stays valid.
  for (uint32_t i = 0; i < memory.GetPropertyCount(); ++i)
    if (ZelPropertyID id{}; memory.GetPropertyIDAt(i, &id) == kZelError_None)
      ResolveMarks(memory, id, s.file.get(), *s.atCapture);
  DropWhatTheFileCannotHave(s);
  ApplyFocalLengthFraction(s);
  ApplyShotSetting(s);
  DropHistoriesOfOtherSizes(s);

  // Leaving here skips SetModified below, and the recipe stays due for another pass.
  if (s.pending.convertGeometry)
    if (const ZelError error = ConvertTrimming(s, stored); error != kZelError_None) return error;
  if (s.pending.convertToneCurve) ConvertToneCurve(s, view);
  RefreshPresets(s, stored, view);
  ApplyPendingRotation(memory, view);
  if (!ZelIsRawFileKind(s.facts.fileKind)) {
    Put(memory, prop::SharpnessMode, 0);
  } else if (s.parse) {
    // Runs late, so that values which ResolveMarks brought back are cut as well.
    ConvertForLegacyEngine(memory, *s.parse);
  }
  stamp();
  // Last, because the writes above may mark the recipe as modified themselves.
  memory.SetModified(false);
  return kZelError_None;
}

}  // namespace

// Normalize uses both recipes without a test for null, so they are checked here. The memory recipe
// comes first: a photo without one has nothing to do and gets 0, even if the at-capture recipe is
// missing.
ZelError NormalizeMemoryRecipe(CZelImageServer& server) {
  if (!server.memory) return kZelError_None;
  if (!server.atCapture) return kZelError_PartMissing;
  IfPossible(EnsureProcessData(server));
  return Guarded([&] { return Normalize(server); });
}

// Existing process data are kept, so repeated calls are harmless to the results in them.
ZelError EnsureProcessData(CZelImageServer& server) {
  return Guarded([&] {
    if (!server.process) server.process = MakeZel<CZelProcessData>(server.cameraParameterData);
    return kZelError_None;
  });
}

// Null or a file without the record gives false. Lens 4154 counts only together with its
// communication flag; for other lenses that flag alone is not enough.
bool HasValidLensEntry(CZelPropertyContainer* parse) {
  constexpr uint32_t kLensWithFlag = 4154;
  ZelLensEntry entry{};
  return parse && ReadRecord(*parse, prop::LensEntry, &entry) &&
         (entry.isUseLensEntry2 == 1 || (entry.lensID == kLensWithFlag && entry.isLensCommunicationCamera == 1));
}

}  // namespace zel

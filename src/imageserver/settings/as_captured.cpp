#include "imageserver/settings/as_captured.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "colour/curves/curve_records.h"
#include "imageserver/open/refresh.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/properties.h"
#include "imageserver/settings/recipes.h"
#include "property/geometry_record.h"
#include "property/setting_rules.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/trimming.h"

using namespace zel;

namespace {

// What the host has changed since the shot, saved or not.
ZelLayers EditsOf(const PhotoState& photo) { return {.memory = photo.memory.get(), .file = photo.file.get()}; }

// Hosts straighten photos by up to 45 degrees. A record without an angle has a larger number there.
bool IsTurned(double angle) { return angle != 0 && std::abs(angle) <= 45; }

bool IsGeometryAsCaptured(const PhotoState& photo) {
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  ZelGeometryParam used, captured;
  ZelInitGeometryParam(&used);
  ZelInitGeometryParam(&captured);
  view.ReadRecord(prop::GeometryRecord, &used);
  photo.parse->ReadRecord(prop::GeometryRecord, &captured);
  const bool isTrimmed = used.valid == 1, wasTrimmedByCamera = captured.valid == 1;
  // By the angle at which the rectangle was drawn, or by the present one.
  const bool isTurned = IsTurned(used.fineAngle) || IsTurned(view.GetOr(prop::FineRotation, 0));
  if (!isTrimmed && !isTurned) return !wasTrimmedByCamera;
  return wasTrimmedByCamera && ZelIsSameGeometryParam(&captured, &used);
}

bool IsSameCurve(const ZelToneCurve& a, const ZelToneCurve& b) {
  if (a.inputMin != b.inputMin || a.inputMax != b.inputMax || a.outputMin != b.outputMin || a.outputMax != b.outputMax)
    return false;
  const uint32_t count = std::min(a.pointCount, kZelToneCurveMaxPoints);
  return std::equal(a.points, a.points + count, b.points,
                    [](const auto& p, const auto& q) { return p.x == q.x && p.y == q.y; });
}

bool HasSameCurves(ICZelPropertyContainer& a, ICZelPropertyContainer& b) {
  ZelToneCurveSet x{}, y{};
  a.ReadRecord(prop::ToneCurveSet, &x);
  b.ReadRecord(prop::ToneCurveSet, &y);
  return IsSameCurve(x.master, y.master) && IsSameCurve(x.red, y.red) && IsSameCurve(x.green, y.green) &&
         IsSameCurve(x.blue, y.blue);
}

bool HasSameValue(ICZelPropertyContainer& a, ICZelPropertyContainer& b, ZelPropertyID id) {
  uint32_t typeA = 0, typeB = 0, sizeA = 0, sizeB = 0;
  if (a.GetPropertySize(id, 0, &typeA, &sizeA) != kZelError_None ||
      b.GetPropertySize(id, 0, &typeB, &sizeB) != kZelError_None || typeA != typeB || sizeA != sizeB)
    return false;
  const void *x = a.GetValuePointer(id), *y = b.GetValuePointer(id);
  if (!x || !y || x == y) return x == y;
  if (typeA != CZelAnyValue::kObject) return std::memcmp(x, y, sizeA) == 0;
  uint32_t equal = 0;
  const auto object = [](const void* value) { return static_cast<CZelObject*>(const_cast<void*>(value)); };
  return object(x)->IsEqual(*object(y), &equal) == kZelError_None && equal != 0;
}

// Nobody has given the setting another value than that of the shot.
bool HasCapturedValue(const PhotoState& photo, ZelPropertyID id) {
  CZelCombinedRecipe edits(EditsOf(photo));
  return !edits.HasValue(id) || HasSameValue(edits, *photo.atCapture, id);
}

// For IsPropertyDefaultValue: a host sees the setting as the photo started with it.
bool IsDefault(PhotoState& photo, ZelPropertyID id) {
  if (HeldAs(id) == kZelPropertyGeometryRecord) return IsGeometryAsCaptured(photo);
  const SettingRule rule = RuleOf(id);
  if (rule.Is(LensDetail) || id == kZelPropertyFocalLengthOverride) return true;  // changes nothing by itself
  if (rule.Is(LensCorrection)) {  // hosts ask whether it is off, whatever its amount
    uint32_t on = 0;
    // An amount has its state as a switch. The other corrections are a switch themselves: 0 or 1.
    const bool hasAmount = FindPropertyType(id)->bytes == sizeof(double);
    IfPossible(hasAmount ? ReadPropertyState(photo, id, &on) : ReadProperty(photo, id, 0, sizeof on, &on));
    return on != 1;
  }
  CZelCombinedRecipe edits(EditsOf(photo));
  if (!edits.HasValue(id)) return true;
  if (id == kZelPropertyAssumedLensType) return false;  // hosts expect that any type they assume is an edit
  // Hosts expect that the switches of these two count too, and no other.
  const bool switchCounts = id == kZelPropertyAutoBrightness || id == kZelPropertyColorMoireReduction;
  return HasCapturedValue(photo, id) && (!switchCounts || edits.StateOf(id) == photo.atCapture->StateOf(id));
}

// For IsRecipeModifiedEx: the setting develops as it was shot. The value of one that is switched off does not count.
bool DevelopsAsCaptured(const PhotoState& photo, ZelPropertyID id) {
  if (id == kZelPropertyGeometryRecord) return IsGeometryAsCaptured(photo);
  // Preset blocks and clicks show in other settings: in those of the Lookset in use, and in the white balance mode.
  if (RuleOf(id).Is(PresetBlock) || std::ranges::count(HeldBeside(kZelPropertyWhiteBalanceMode), id) != 0) return true;
  CZelCombinedRecipe edits(EditsOf(photo));
  CZelRecipe& captured = *photo.atCapture;
  if (!edits.HasValue(id)) return true;     // it was set back
  if (!captured.HasValue(id)) return true;  // hosts expect that what the shot lacks is no difference
  if (edits.StateOf(id) != captured.StateOf(id)) return false;
  if (edits.StateOf(id) == 0) return true;
  if (id == kZelPropertyToneCurveSet) return HasSameCurves(edits, captured);
  if (id == kZelPropertyLevelRecord) {
    const bool hasOwnMiddle = photo.parse->GetOr(prop::IsLegacyEngineModel, 0) != 1;  // else it follows from the others
    ZelLevelRecord now{}, then{};
    return edits.ReadRecord(id, &now) && captured.ReadRecord(id, &then) &&
           ZelIsSameLevels(now.levels, then.levels, hasOwnMiddle);
  }
  return HasSameValue(edits, captured, id);
}

bool ShowsInPicture(const FileFacts& facts, ZelPropertyID id) {
  const bool isDevelopSetting = id >> 16 == 0x02;  // as ZelCore.h numbers them
  return isDevelopSetting || id == kZelPropertyOrientation ||
         (id == kZelPropertyRawSizeCode && SupportsReducedRawSizes(facts)) || id == kZelPropertyFineRotation ||
         id == kZelPropertyTrimRect || id == kZelPropertyColorSpace || id == kZelPropertyHDRMode ||
         id == kZelPropertyGeometryRecord || id == kZelPropertyUseLiraReference || id == kZelPropertyShotSetting;
}

// The condition holds for every edited setting that shows in the picture.
template <class Condition>
bool HoldsForEdits(const PhotoState& photo, Condition&& condition) {
  // IsRetouched looks at part adjustments and stamps. The unused ids and the decode option are no edits to a host.
  constexpr ZelPropertyID kPassedOver[] = {kZelPropertyPartAdjustmentState, kZelPropertyCopyStampActive,
                                           kZelPropertyUnused20501, kZelPropertyUnused20502, kZelPropertyDecodeOption};
  for (const CZelRecipe* recipe : {photo.memory.get(), photo.file.get()}) {
    if (!recipe) continue;
    for (const ZelPropertyID id : recipe->GetEditedIDs()) {
      if (!ShowsInPicture(photo.facts, id) || std::ranges::count(kPassedOver, id) != 0) continue;
      // The fraction is only another way to write the focal length.
      if (!condition(id == kZelPropertyFocalLengthOverrideFraction ? kZelPropertyFocalLengthOverride : id))
        return false;
    }
  }
  return true;
}

bool IsRetouched(const PhotoState& photo) {
  CZelCombinedRecipe edits(EditsOf(photo));
  const ZelRetouchSummary retouching = ZelSummariseRetouchHistories(edits, photo.parse.get());
  if (retouching.hasStamps || retouching.triedDustDeletion) return true;
  ZelPartAdjustmentState state{};
  edits.ReadRecord(prop::PartAdjustmentState, &state);
  for (size_t group = 0; group < kZelPartGroupCount; ++group)
    if (ZelIsGroupShown(state, group)) return true;
  return false;
}

bool DiffersFromShot(const PhotoState& photo) {
  return IsRetouched(photo) || !HoldsForEdits(photo, [&](ZelPropertyID id) { return DevelopsAsCaptured(photo, id); });
}

// The settings of the library count as captured, but the camera did not know them. Here they have changed nothing that
// shows: the photo starts with the same values as without them (`defaults`).
bool StartsAsShot(const PhotoState& photo) {
  if (!photo.facts.library) return true;
  const std::vector<ZelPropertyID> ids = photo.facts.library->GetIDsWithValue();
  return std::ranges::all_of(ids, [&](ZelPropertyID id) {
    return !ShowsInPicture(photo.facts, id) || ZelComparePropertyInContainers(*photo.atCapture, *photo.defaults, id);
  });
}

// The file brings a JPEG at least half as wide and high as the photo. Hosts expect that those of the first cameras and
// of small RAW files are never used.
bool HasLargePreview(PhotoState& photo) {
  const FileFacts& facts = photo.facts;
  const bool isStillPhoto = (facts.isRaw() && facts.fileKind != kZelFileKind_RAWMovie) || facts.isJpegOrTiff() ||
                            facts.fileKind == kZelFileKind_HEIF;
  const uint32_t firstModel = facts.systemModel ? 23 : 76;
  if (!isStillPhoto || facts.smallRaw || GetModelIndex(facts.modelID) < firstModel) return false;
  tagZelSize full{}, preview{};
  return ReadValue(photo, prop::TrimmedSize, &full, kZelSizeIndex_Stored) == kZelError_None &&
         ReadValue(photo, prop::PreviewSize, &preview, kZelSizeIndex_Stored) == kZelError_None &&
         full.width <= uint64_t{2} * preview.width && full.height <= uint64_t{2} * preview.height;
}

}  // namespace

bool zel::HasUnsavedEdits(PhotoState& photo) {
  CZelRecipe& memory = *photo.memory;
  const ZelRetouchSummary retouching = ZelSummariseRetouchHistories(memory, photo.parse.get());
  const ZelRetouchSummary saved =
      photo.file ? ZelSummariseRetouchHistories(*photo.file, photo.parse.get()) : ZelRetouchSummary{};
  const auto isEdit = [&](ZelPropertyID id) {
    switch (id) {
      case kZelPropertyCopyStampHistory:  // an empty history is an edit where it takes saved retouching away
        return retouching.hasStamps || saved.hasStamps;
      case kZelPropertyDustDeleteHistory:
        return retouching.triedDustDeletion || saved.triedDustDeletion;
      case kZelPropertyRestorationAnalysis:
      case kZelPropertyRestorationFilter:  // worked out from other settings
      case kZelPropertyFaceInfo:           // never saved
        return false;
      case kZelPropertyAspectSetting:
      case kZelPropertyAspectRatio: {  // a shape counts once something was trimmed to it
        double angle = 0;
        IfPossible(ReadValue(photo, prop::FineRotation, &angle));
        ZelGeometryParam geometry;
        ZelInitGeometryParam(&geometry);
        CZelCombinedRecipe(photo.layersWithoutProcess()).ReadRecord(prop::GeometryRecord, &geometry);
        return angle != 0 || geometry.valid != 0;
      }
      default:
        return true;
    }
  };
  return std::ranges::any_of(memory.GetEditedIDs(), isEdit);
}

ZelError zel::IsPropertyDefaultValue(PhotoState& photo, ZelPropertyID id, uint32_t* isDefault) {
  const ReadyScope scope(photo);
  *isDefault = IsDefault(photo, id);
  return kZelError_None;
}

ZelError zel::IsRecipeModified(PhotoState& photo, uint32_t* flag) {
  const LockScope scope(*photo.lock);  // edits count also while the file cannot be read
  *flag = HasUnsavedEdits(photo);
  return kZelError_None;
}

ZelError zel::IsRecipeModifiedEx(PhotoState& photo, uint32_t mode, uint32_t* flag) {
  if (mode == 1) return IsRecipeModified(photo, flag);
  const ReadyScope scope(photo);
  *flag = DiffersFromShot(photo);
  return kZelError_None;
}

ZelError zel::CanUseEmbeddedJpegForPreview(PhotoState& photo, uint32_t* flag) {
  *flag = 0;
  const LockScope scope(*photo.lock);
  if (Refresh(photo) != kZelError_None) return kZelError_None;  // the develop that a host asks for instead tells why
  if (!HasLargePreview(photo) || DiffersFromShot(photo)) return kZelError_None;
  // DiffersFromShot passes over values that have no effect, as those of settings that are switched off. Here hosts
  // expect that they count too, but for the crop and for corrections of the lens. What such a correction is made with
  // (LensDetail) has no switch of its own, and counts.
  const auto isSame = [&](ZelPropertyID id) {
    const SettingRule rule = RuleOf(id);
    const bool isSwitchedCorrection = rule.Is(LensCorrection) && !rule.Is(LensDetail);
    return id == kZelPropertyGeometryRecord || isSwitchedCorrection || HasCapturedValue(photo, id);
  };
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  const bool isHDR = view.GetOr(prop::HDRMode, 0) == 1;  // which no JPEG shows
  *flag = !isHDR && StartsAsShot(photo) && HoldsForEdits(photo, isSame);
  return kZelError_None;
}

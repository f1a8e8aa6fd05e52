#include "imageserver/settings/as_captured.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "camera/model_table.h"
#include "colour/curves/curve_records.h"
#include "imageserver/open/refresh.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/properties.h"
#include "imageserver/settings/recipes.h"
#include "property/geometry_record.h"
#include "property/preset_records.h"
#include "property/setting_rules.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/trimming.h"

using namespace zel;

// ---- What the questions share ----

namespace {

// What the host has changed since the shot, saved or not.
ZelLayers EditsOf(const PhotoState& photo) { return {.memory = photo.memory.get(), .file = photo.file.get()}; }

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

// Hosts straighten photos by up to 45 degrees. A record without an angle has a larger number there.
bool IsTurned(double angle) { return angle != 0 && std::abs(angle) <= 45; }

// The photo is trimmed and straightened as its camera did it.
bool IsGeometryAsShot(const PhotoState& photo) {
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  ZelGeometryParam used, shot;
  ZelInitGeometryParam(&used);
  ZelInitGeometryParam(&shot);
  view.ReadRecord(prop::GeometryRecord, &used);
  photo.parse->ReadRecord(prop::GeometryRecord, &shot);
  const bool isTrimmed = used.valid == 1, wasTrimmedByCamera = shot.valid == 1;
  // By the angle at which the rectangle was drawn, or by the present one.
  const bool isTurned = IsTurned(used.fineAngle) || IsTurned(view.GetOr(prop::FineRotation, 0));
  if (!isTrimmed && !isTurned) return !wasTrimmedByCamera;
  return wasTrimmedByCamera && ZelIsSameGeometryParam(&shot, &used);
}

// A correction that hosts switch on and off. What it is made with, as the subject distance, has no switch.
bool IsLensCorrection(ZelPropertyID id) {
  const SettingRule rule = RuleOf(id);
  return rule.Is(LensCorrection) && !rule.Is(LensDetail);
}

}  // namespace

// ---- IsPropertyDefaultValue: does a host see the setting as the photo started with it? ----

namespace {

bool IsCorrectionOn(PhotoState& photo, ZelPropertyID id) {
  uint32_t on = 0;
  // An amount has its state as a switch. The other corrections are a switch themselves: 0 or 1.
  const bool hasAmount = FindPropertyType(id)->bytes == sizeof(double);
  IfPossible(hasAmount ? ReadPropertyState(photo, id, &on) : ReadProperty(photo, id, 0, sizeof on, &on));
  return on == 1;
}

bool IsDefault(PhotoState& photo, ZelPropertyID id) {
  if (HeldAs(id) == kZelPropertyGeometryRecord) return IsGeometryAsShot(photo);
  if (IsLensCorrection(id)) return !IsCorrectionOn(photo, id);  // the default is off, also where the shot has it on
  // What corrections are made with is always default: hosts ask for the corrections themselves.
  if (RuleOf(id).Is(LensDetail) || id == kZelPropertyFocalLengthOverride) return true;
  CZelCombinedRecipe edits(EditsOf(photo));
  if (!edits.HasValue(id)) return true;
  if (id == kZelPropertyAssumedLensType) return false;  // hosts expect that any type they assume is an edit
  if (!HasSameValue(edits, *photo.atCapture, id)) return false;
  // Hosts expect that the switches of these two count too, and no other.
  const bool switchCounts = id == kZelPropertyAutoBrightness || id == kZelPropertyColorMoireReduction;
  return !switchCounts || edits.StateOf(id) == photo.atCapture->StateOf(id);
}

}  // namespace

ZelError zel::IsPropertyDefaultValue(PhotoState& photo, ZelPropertyID id, uint32_t* isDefault) {
  const ReadyScope scope(photo);
  *isDefault = IsDefault(photo, id);
  return kZelError_None;
}

// ---- IsRecipeModifiedEx: does the photo develop unlike it was shot? ----

namespace {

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

bool ShowsInPicture(const FileFacts& facts, ZelPropertyID id) {
  const bool isDevelopSetting = id >> 16 == 0x02;  // as ZelCore.h numbers them
  return isDevelopSetting || id == kZelPropertyOrientation ||
         (id == kZelPropertyRawSizeCode && SupportsReducedRawSizes(facts)) || id == kZelPropertyFineRotation ||
         id == kZelPropertyTrimRect || id == kZelPropertyColorSpace || id == kZelPropertyHDRMode ||
         id == kZelPropertyGeometryRecord || id == kZelPropertyUseLiraReference || id == kZelPropertyShotSetting;
}

// The settings that the host has changed and that show in the picture, without those of retouching.
std::vector<ZelPropertyID> EditsThatShow(const PhotoState& photo) {
  constexpr ZelPropertyID kPassedOver[] = {
      kZelPropertyPartAdjustmentState, kZelPropertyCopyStampActive,                 // IsRetouched looks at these
      kZelPropertyUnused20501, kZelPropertyUnused20502, kZelPropertyDecodeOption};  // no edits to a host
  std::vector<ZelPropertyID> ids;
  for (const CZelRecipe* recipe : {photo.memory.get(), photo.file.get()}) {
    if (!recipe) continue;
    for (const ZelPropertyID id : recipe->GetEditedIDs()) {
      if (!ShowsInPicture(photo.facts, id) || std::ranges::count(kPassedOver, id) != 0) continue;
      // The fraction is only another way to write the focal length.
      ids.push_back(id == kZelPropertyFocalLengthOverrideFraction ? kZelPropertyFocalLengthOverride : id);
    }
  }
  return ids;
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

bool HasEffectOfShot(const PhotoState& photo, ZelPropertyID id) {
  if (id == kZelPropertyGeometryRecord) return IsGeometryAsShot(photo);
  // Preset blocks and clicks show in other settings: in those of the Lookset in use, and in the white balance mode.
  if (RuleOf(id).Is(PresetBlock) || std::ranges::count(HeldBeside(kZelPropertyWhiteBalanceMode), id) != 0) return true;
  CZelCombinedRecipe edits(EditsOf(photo));
  CZelRecipe& shot = *photo.atCapture;
  if (!edits.HasValue(id)) return true;  // it was set back
  if (!shot.HasValue(id)) return true;   // hosts expect that what the shot lacks is no difference
  if (edits.StateOf(id) != shot.StateOf(id)) return false;
  if (edits.StateOf(id) == 0) return true;  // off, whatever its value
  if (id == kZelPropertyToneCurveSet) return HasSameCurves(edits, shot);
  if (id == kZelPropertyLevelRecord) {
    const bool hasOwnMiddle = photo.parse->GetOr(prop::IsLegacyEngineModel, 0) != 1;  // else it follows from the others
    ZelLevelRecord now{}, then{};
    return edits.ReadRecord(id, &now) && shot.ReadRecord(id, &then) &&
           ZelIsSameLevels(now.levels, then.levels, hasOwnMiddle);
  }
  return HasSameValue(edits, shot, id);
}

bool DevelopsAsShot(const PhotoState& photo) {
  return !IsRetouched(photo) &&
         std::ranges::all_of(EditsThatShow(photo), [&](ZelPropertyID id) { return HasEffectOfShot(photo, id); });
}

}  // namespace

ZelError zel::IsRecipeModifiedEx(PhotoState& photo, uint32_t mode, uint32_t* flag) {
  if (mode == 1) return IsRecipeModified(photo, flag);
  const ReadyScope scope(photo);
  *flag = !DevelopsAsShot(photo);
  return kZelError_None;
}

// ---- CanUseEmbeddedJpegForPreview: does the camera's own JPEG show what a develop would? ----

namespace {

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

// The settings of the library show in the photo from the start, but the camera did not know them. `defaults` is
// `atCapture` without them.
bool IsChangedByLibrary(const PhotoState& photo) {
  if (!photo.facts.library) return false;
  return std::ranges::any_of(photo.facts.library->GetIDsWithValue(), [&](ZelPropertyID id) {
    return ShowsInPicture(photo.facts, id) && !ZelComparePropertyInContainers(*photo.atCapture, *photo.defaults, id);
  });
}

// The setting has no other value, not even one without effect, as that of a setting that is switched off. For the crop
// and corrections of the lens hosts expect that only the effect counts, which DevelopsAsShot compares.
bool IsUntouched(const PhotoState& photo, ZelPropertyID id) {
  if (id == kZelPropertyGeometryRecord || IsLensCorrection(id)) return true;
  CZelCombinedRecipe edits(EditsOf(photo));
  return !edits.HasValue(id) || HasSameValue(edits, *photo.atCapture, id);
}

}  // namespace

ZelError zel::CanUseEmbeddedJpegForPreview(PhotoState& photo, uint32_t* flag) {
  *flag = 0;
  const LockScope scope(*photo.lock);
  if (Refresh(photo) != kZelError_None) return kZelError_None;  // the develop that a host asks for instead tells why
  const bool isHDR = CZelCombinedRecipe(photo.layersWithoutProcess()).GetOr(prop::HDRMode, 0) == 1;  // no JPEG shows it
  *flag = HasLargePreview(photo) && DevelopsAsShot(photo) && !isHDR && !IsChangedByLibrary(photo) &&
          std::ranges::all_of(EditsThatShow(photo), [&](ZelPropertyID id) { return IsUntouched(photo, id); });
  return kZelError_None;
}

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

bool IsTurned(double angle) { return angle != 0 && std::abs(angle) <= 45; }  // a wider one counts as none

bool IsGeometryAsCaptured(PhotoState& photo) {
  double angle = 0;
  IfPossible(ReadValue(photo, prop::FineRotation, &angle));
  ZelGeometryParam used;
  ZelInitGeometryParam(&used);
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  view.ReadRecord(prop::GeometryRecord, &used);
  if (used.valid != 1 && !IsTurned(used.fineAngle) && !IsTurned(angle)) return true;
  ZelGeometryParam captured;
  ZelInitGeometryParam(&captured);
  return photo.parse->ReadRecord(prop::GeometryRecord, &captured) && ZelIsSameGeometryParam(&captured, &used);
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

// Levels count as equal when they round to the same numbers. The middle level differs between engines.
bool IsSameLevels(ICZelPropertyContainer& a, ICZelPropertyContainer& b, bool withMiddle) {
  ZelLevelRecord x{}, y{};
  if (!a.ReadRecord(prop::LevelRecord, &x) || !b.ReadRecord(prop::LevelRecord, &y)) return false;
  return ZelIsSameLevels(x.levels, y.levels, withMiddle);
}

bool IsSameValue(ICZelPropertyContainer& a, ICZelPropertyContainer& b, ZelPropertyID id) {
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

// Whether a setting has the very value as shot, or nobody has given it another one. A lens type that somebody assumes
// is always another one.
bool HasCapturedValue(PhotoState& photo, ZelPropertyID id) {
  CZelCombinedRecipe edits(photo.memory.get(), photo.file.get(), nullptr, nullptr, nullptr);
  if (!edits.HasValue(id)) return true;
  const bool hasSwitch = id == kZelPropertyAutoBrightness || id == kZelPropertyColorMoireReduction;
  return photo.atCapture && id != kZelPropertyAssumedLensType && IsSameValue(edits, *photo.atCapture, id) &&
         (!hasSwitch || edits.StateOf(id) == photo.atCapture->StateOf(id));
}

// Whether a host sees a setting as the photo started with it. Lens corrections start switched off, and their details
// alone change nothing.
bool IsDefault(PhotoState& photo, ZelPropertyID id) {
  if (HeldAs(id) == kZelPropertyGeometryRecord) return IsGeometryAsCaptured(photo);
  const SettingRule rule = RuleOf(id);
  if (rule.Is(LensDetail) || id == kZelPropertyFocalLengthOverride) return true;
  if (!rule.Is(LensCorrection)) return HasCapturedValue(photo, id);
  uint32_t on = 0;
  const bool isAmount = FindPropertyType(id)->bytes == sizeof(double);  // with a switch beside it
  IfPossible(isAmount ? ReadPropertyState(photo, id, &on) : ReadProperty(photo, id, 0, sizeof on, &on));
  return on != 1;
}

// Whether a setting develops as it was shot. The value of one that is switched off does not count.
bool DevelopsAsCaptured(PhotoState& photo, ZelPropertyID id) {
  if (id == kZelPropertyGeometryRecord) return IsGeometryAsCaptured(photo);
  if (RuleOf(id).Is(PresetBlock) || std::ranges::count(HeldBeside(kZelPropertyWhiteBalanceMode), id) != 0) return true;
  CZelCombinedRecipe edits(photo.memory.get(), photo.file.get(), nullptr, nullptr, nullptr);
  CZelRecipe* const captured = photo.atCapture.get();
  if (!edits.HasValue(id) || !captured || !captured->HasValue(id)) return true;
  const uint32_t state = edits.StateOf(id);
  if (state != captured->StateOf(id)) return false;
  if (state == 0) return true;
  if (id == kZelPropertyToneCurveSet) return HasSameCurves(edits, *captured);
  if (id == kZelPropertyLevelRecord)
    return IsSameLevels(edits, *captured, photo.parse->GetOr(prop::IsLegacyEngineModel, 0) != 1);
  return IsSameValue(edits, *captured, id);
}

bool ShowsInPicture(const FileFacts& facts, ZelPropertyID id) {
  const bool isDevelopSetting = id >> 16 == 0x02;
  return isDevelopSetting || id == kZelPropertyOrientation ||
         (id == kZelPropertyRawSizeCode && SupportsReducedRawSizes(facts)) || id == kZelPropertyFineRotation ||
         id == kZelPropertyTrimRect || id == kZelPropertyColorSpace || id == kZelPropertyHDRMode ||
         id == kZelPropertyGeometryRecord || id == kZelPropertyUseLiraReference || id == kZelPropertyShotSetting;
}

// Whether this is true of all edits, saved or not, that show in the picture. The ids in
// kPassedOver do not count: IsRetouched looks at retouching, and hosts do not regard the others as edits.
template <class Condition>
bool IsTrueOfEdits(const PhotoState& photo, Condition&& condition) {
  constexpr ZelPropertyID kPassedOver[] = {kZelPropertyPartAdjustmentState, kZelPropertyCopyStampActive,
                                           kZelPropertyUnused20501, kZelPropertyUnused20502, kZelPropertyDecodeOption};
  for (const CZelRecipe* recipe : {photo.memory.get(), photo.file.get()}) {
    if (!recipe) continue;
    for (const ZelPropertyID id : recipe->GetEditedIDs())
      if (ShowsInPicture(photo.facts, id) && std::ranges::count(kPassedOver, id) == 0 &&
          !condition(id == kZelPropertyFocalLengthOverrideFraction ? kZelPropertyFocalLengthOverride : id))
        return false;
  }
  return true;
}

bool IsRetouched(const PhotoState& photo) {
  CZelCombinedRecipe view(photo.memory.get(), photo.file.get(), nullptr, photo.parse.get(), nullptr);
  const ZelRetouchSummary retouching = ZelSummariseRetouchHistories(view, photo.parse.get());
  ZelPartAdjustmentState state{};
  view.ReadRecord(prop::PartAdjustmentState, &state);
  bool adjusted = false;
  for (size_t group = 0; group < state.size() / 2; ++group)
    adjusted |= state[group] != 0 && state[group + state.size() / 2] != 0;
  return adjusted || retouching.copyStampActive || retouching.dustDeleteActive;
}

// The settings of the library count as captured, but the camera did not know them.
bool StartsAsShot(const PhotoState& photo) {
  if (!photo.facts.library || !photo.atCapture) return true;
  const std::vector<ZelPropertyID> ids = photo.facts.library->GetIDsWithValue();
  return std::ranges::all_of(ids, [&](ZelPropertyID id) {
    return !ShowsInPicture(photo.facts, id) || ZelComparePropertyInContainers(*photo.atCapture, *photo.defaults, id);
  });
}

}  // namespace

bool zel::HasEdits(PhotoState& photo, CZelRecipe* recipe) {
  if (!recipe) return false;
  CZelCombinedRecipe view(recipe, nullptr, nullptr, photo.parse.get(), nullptr);
  const ZelRetouchSummary retouching = ZelSummariseRetouchHistories(view, photo.parse.get());
  // An empty history is an edit where it takes saved retouching away.
  const ZelRetouchSummary saved =
      photo.file ? ZelSummariseRetouchHistories(*photo.file, photo.parse.get()) : ZelRetouchSummary{};
  const auto followsFromOthers = [&](ZelPropertyID id) {
    switch (id) {
      case kZelPropertyCopyStampHistory:
        return !retouching.copyStampActive && !saved.copyStampActive;
      case kZelPropertyDustDeleteHistory:
        return !retouching.dustDeleteActive && !saved.dustDeleteActive;
      case kZelPropertyRestorationAnalysis:
      case kZelPropertyRestorationFilter:
      case kZelPropertyFaceInfo:
      case kZelPropertyRunCopyStampHistory:
      case kZelPropertyRunDustDeleteHistory:
        return true;
      case kZelPropertyAspectSetting:
      case kZelPropertyAspectRatio: {  // a shape that nothing was trimmed to
        double angle = 0;
        IfPossible(ReadValue(photo, prop::FineRotation, &angle));
        ZelGeometryParam geometry;
        ZelInitGeometryParam(&geometry);
        CZelCombinedRecipe all(photo.layersWithoutProcess());
        all.ReadRecord(prop::GeometryRecord, &geometry);
        return angle == 0 && geometry.valid == 0;
      }
      default:
        return id >= kZelPropertyRunPartAdjustmentHistory1 && id <= kZelPropertyRunPartAdjustmentHistory6;
    }
  };
  const std::vector<ZelPropertyID> ids = recipe->GetEditedIDs();
  return !std::all_of(ids.begin(), ids.end(), followsFromOthers);
}

ZelError zel::IsPropertyDefaultValue(PhotoState& photo, ZelPropertyID id, uint32_t* isDefault) {
  if (!isDefault) return kZelError_NullPointer;
  const LockScope scope(*photo.lock);
  if (const ZelError error = Refresh(photo); error != kZelError_None) return error;
  *isDefault = IsDefault(photo, id);
  return kZelError_None;
}

ZelError zel::IsRecipeModified(PhotoState& photo, uint32_t* flag) {
  const LockScope scope(*photo.lock);
  *flag = HasEdits(photo, photo.memory.get());
  return kZelError_None;
}

ZelError zel::IsRecipeModifiedEx(PhotoState& photo, uint32_t mode, uint32_t* flag) {
  if (mode == 1) return IsRecipeModified(photo, flag);
  const ReadyScope scope(photo);
  *flag = IsRetouched(photo) || !IsTrueOfEdits(photo, [&](ZelPropertyID id) { return DevelopsAsCaptured(photo, id); });
  return kZelError_None;
}

// The camera's own JPEG shows the photo as long as nothing was changed and it is large enough. Hosts expect that those
// of the first cameras are never used.
ZelError zel::CanUseEmbeddedJpegForPreview(PhotoState& photo, uint32_t* flag) {
  *flag = 0;
  const LockScope scope(*photo.lock);
  if (Refresh(photo) != kZelError_None || photo.facts.smallRaw) return kZelError_None;
  if (!photo.facts.isRaw() && !photo.facts.isJpegOrTiff() && photo.facts.fileKind != kZelFileKind_HEIF)
    return kZelError_None;
  if (photo.facts.fileKind == kZelFileKind_RAWMovie) return kZelError_None;
  tagZelSize full{}, preview{};
  if (ReadValue(photo, prop::TrimmedSize, &full, kZelSizeIndex_Stored) != kZelError_None ||
      ReadValue(photo, prop::PreviewSize, &preview, kZelSizeIndex_Stored) != kZelError_None ||
      full.width > uint64_t{2} * preview.width || full.height > uint64_t{2} * preview.height)
    return kZelError_None;
  if (GetModelIndex(photo.facts.modelID) < (photo.facts.systemModel ? 23u : 76u)) return kZelError_None;
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  uint32_t differs = 1;  // tells of the crop, retouching and lens corrections
  if (const ZelError error = IsRecipeModifiedEx(photo, 0, &differs); error != kZelError_None) return error;
  const auto isSame = [&](ZelPropertyID id) {
    const SettingRule rule = RuleOf(id);
    return id == kZelPropertyGeometryRecord || (rule.Is(LensCorrection) && !rule.Is(LensDetail)) ||
           HasCapturedValue(photo, id);
  };
  *flag = differs == 0 && StartsAsShot(photo) && IsTrueOfEdits(photo, isSame) && view.GetOr(prop::HDRMode, 0) != 1;
  return kZelError_None;
}

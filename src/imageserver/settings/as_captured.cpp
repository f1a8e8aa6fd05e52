#include "imageserver/settings/as_captured.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "colour/curves/curve_records.h"
#include "imageserver/open/refresh.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/properties.h"
#include "property/geometry_record.h"
#include "property/setting_rules.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/trimming.h"

using namespace zel;

namespace {

bool IsTurned(double angle) { return angle != 0 && std::abs(angle) <= 45; }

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

bool IsSameValue(ICZelPropertyContainer& a, ICZelPropertyContainer& b, ZelPropertyID id, uint32_t size) {
  const void *x = a.GetValuePointer(id), *y = b.GetValuePointer(id);
  if (!x || !y) return x == y;
  if (ZelGetPropertyValueType(id) != CZelAnyValue::kObject) return std::memcmp(x, y, size) == 0;
  auto* first = static_cast<CZelObject*>(const_cast<void*>(x));
  auto* second = static_cast<CZelObject*>(const_cast<void*>(y));
  uint32_t equal = 0;
  return first == second || (first->IsEqual(*second, &equal) == kZelError_None && equal != 0);
}

struct Comparison {
  bool values = false;  // lens corrections by value and state instead of whether they are switched on
  bool strict = false;  // for settings that are stored: value and state count
};

bool IsPropertyAsCaptured(PhotoState& photo, ZelPropertyID id, Comparison how) {
  if (id == kZelPropertyTrimRect || id == kZelPropertyGeometryRecord) return IsGeometryAsCaptured(photo);
  if (id == kZelPropertyFocalLengthOverrideFraction) id = kZelPropertyFocalLengthOverride;
  bool byValue = true, byState = id == kZelPropertyAutoBrightness || id == kZelPropertyColorMoireReduction;
  if (const SettingRule rule = RuleOf(id); rule.Is(LensDetail) || id == kZelPropertyFocalLengthOverride) {
    if (!how.values) return true;
    byState = false;
  } else if (rule.Is(LensCorrection)) {
    if (!how.values) {
      uint32_t on = 0;
      const bool isAmount = FindPropertyType(id)->bytes == sizeof(double);  // with a switch beside it
      IfPossible(isAmount ? ReadPropertyState(photo, id, &on) : ReadProperty(photo, id, 0, sizeof on, &on));
      return on != 1;
    }
    byValue = false;
    byState = true;
  }
  if (how.strict) byValue = byState = true;

  CZelCombinedRecipe edits(photo.memory.get(), photo.file.get(), nullptr, nullptr, nullptr);
  if ((id & (kZelPropertyIDSystemFlag | kZelPropertyIDAtCaptureFlag)) != 0 || !edits.HasValue(id)) return true;
  if (id == kZelPropertyAssumedLensType) return false;
  if (!photo.atCapture || !photo.atCapture->HasValue(id)) return how.strict;
  uint32_t type = 0, size = 0, capturedType = 0, capturedSize = 0;
  if (edits.GetPropertySize(id, 0, &type, &size) != kZelError_None ||
      photo.atCapture->GetPropertySize(id, 0, &capturedType, &capturedSize) != kZelError_None || type != capturedType ||
      size != capturedSize)
    return false;

  bool same = true;
  if (how.strict && id == kZelPropertyToneCurveSet) {
    same = HasSameCurves(edits, *photo.atCapture);
  } else if (how.strict && id == kZelPropertyLevelRecord) {
    same = IsSameLevels(edits, *photo.atCapture, photo.parse->GetOr(prop::IsLegacyEngineModel, 0) != 1);
  } else if (byValue) {
    same = IsSameValue(edits, *photo.atCapture, id, size);
  }
  if (byState) {
    const uint32_t state = edits.StateOf(id);
    if (state != photo.atCapture->StateOf(id)) return false;
    if (how.strict && state == 0) return true;  // switched off in both, so the value does not count
  }
  return same;
}

bool ShowsInPicture(const FileFacts& facts, ZelPropertyID id) {
  return id >> 16 == 0x02 || id == kZelPropertyOrientation ||
         (id == kZelPropertyRawSizeCode && SupportsReducedRawSizes(facts)) || id == kZelPropertyFineRotation ||
         id == kZelPropertyTrimRect || id == kZelPropertyColorSpace || id == kZelPropertyHDRMode ||
         id == kZelPropertyGeometryRecord || id == kZelPropertyUseLiraReference || id == kZelPropertyShotSetting;
}

// The same for everything that a recipe of this photo holds and that shows in the picture.
bool IsRecipeAsCaptured(PhotoState& photo, CZelRecipe* recipe, bool strict) {
  if (!recipe) return true;
  CZelCombinedRecipe view(photo.memory.get(), photo.file.get(), nullptr, photo.parse.get(), nullptr);
  const ZelRetouchSummary retouching = ZelSummariseRetouchHistories(view, photo.parse.get());
  if (strict && (retouching.copyStampActive || retouching.dustDeleteActive)) return false;

  for (const ZelPropertyID id : recipe->GetEditedIDs()) {
    if (!ShowsInPicture(photo.facts, id)) continue;
    switch (id) {
      case kZelPropertyPartAdjustmentState: {
        ZelPartAdjustmentState state{};
        view.ReadRecord(id, &state);
        for (size_t group = 0; group < state.size() / 2; ++group)
          if (state[group] != 0 && state[group + state.size() / 2] != 0) return false;
        continue;
      }
      case kZelPropertyCopyStampActive:
        if (!retouching.copyStampActive) continue;  // recipes bring it beside strokes that were taken back since
        break;
      case kZelPropertyUnused20501:
      case kZelPropertyUnused20502:
      case kZelPropertyDecodeOption:
        continue;
      case kZelPropertyClickWhiteBalanceLevels:
      case kZelPropertyClickWhiteBalanceSample:
      case kZelPropertyClickWhiteBalanceRecord:
        if (strict) continue;
        break;
      default:
        if (strict && RuleOf(id).Is(PresetBlock)) continue;
        break;
    }
    if (!IsPropertyAsCaptured(photo, id, {.values = true, .strict = strict})) return false;
  }
  return true;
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
  *isDefault = IsPropertyAsCaptured(photo, id, {});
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
  *flag = !IsRecipeAsCaptured(photo, photo.memory.get(), true) || !IsRecipeAsCaptured(photo, photo.file.get(), true);
  return kZelError_None;
}

// The camera's own JPEG shows the photo as long as nothing was changed and it is large enough.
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
  const uint32_t index = GetModelIndex(photo.facts.modelID);
  if (index < (photo.facts.systemModel ? 23u : 76u)) return kZelError_None;
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  uint32_t differs = 1;  // also by stamps and by the amount of a correction, which the comparison below leaves out
  if (const ZelError error = IsRecipeModifiedEx(photo, 0, &differs); error != kZelError_None) return error;
  *flag = differs == 0 && StartsAsShot(photo) && IsRecipeAsCaptured(photo, photo.memory.get(), false) &&
          IsRecipeAsCaptured(photo, photo.file.get(), false) && view.GetOr(prop::HDRMode, 0) != 1;
  return kZelError_None;
}

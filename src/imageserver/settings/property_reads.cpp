// What a photo answers when it is asked for a property. Most come from its layers; the rules here refuse what the file
// does not have, and work out what no layer holds.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "base/levels.h"
#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "colour/curves/curve_sliders.h"
#include "core/memory_stream.h"
#include "imageserver/open/refresh.h"
#include "imageserver/open/stored_recipe.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/limited_mode.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/properties.h"
#include "imageserver/state/layer_values.h"
#include "lens/lens_availability.h"
#include "lens/lens_records.h"
#include "lens/optical_centre.h"
#include "property/image_area_record.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "run/computed_properties.h"
#include "run/lens_state.h"

using namespace zel;

namespace {

// Index codes that ask for some of the layers.
enum LayerIndex : uint32_t {
  AsCaptured = 241,    // no edits, saved or not
  AsStored = 242,      // only what was saved
  EditsOnly = 243,     // only what was not saved yet; ZelGetComputedPropertyData asks no other layer then
  WithoutEdits = 244,  // what was saved, else as shot
};

// Answers that stand in no layer.
constexpr uint32_t kSpaceOfEmbeddedProfile = 48;  // of kZelPropertySourceColorSpace

ZelLayers SelectLayers(ZelLayers layers, uint32_t index) {
  if (index == AsCaptured || index == AsStored || index == WithoutEdits) layers.memory = nullptr;
  if (index == AsCaptured || index == EditsOnly) layers.file = nullptr;
  if (index == AsStored || index == EditsOnly) layers.atCapture = nullptr;
  return layers;
}

// The recipe that a movie frame was saved with, inside the settings; null without one.
ZelRef<CZelRecipe> CreateEmbeddedRecipe(const FileFacts& facts, ICZelPropertyContainer& settings) {
  std::vector<uint8_t> bytes = ReadBytes(settings, kZelPropertyEmbeddedRecipe);
  if (bytes.empty()) return nullptr;
  auto recipe = CreateMemoryRecipe(facts);
  return recipe->Read(*MakeZel<CZelMemoryStream>(bytes.size(), bytes.data())) == kZelError_None ? recipe : nullptr;
}

class PropertyRead {
 public:
  PropertyRead(PhotoState& photo, ZelPropertyID id, uint32_t index, uint32_t size, void* data)
      : photo_(photo), view_(photo.layersWithoutProcess()), id_(id), index_(index), size_(size), data_(data) {}

  ZelError Run() {
    const bool offered =
        !IsUnsupported(photo_.facts, id_) && (!IsInLimitedMode(photo_) || LimitedModeOffers()) && PhotoOffers();
    return offered ? Value() : kZelError_NotSupported;
  }

 private:
  // The caller's buffer is written whole or not at all.
  template <class T>
  ZelError Answer(const T& value) const {
    if (size_ < sizeof value) return kZelError_SizeMismatch;
    if (!data_) return kZelError_NullPointer;
    std::memcpy(data_, &value, sizeof value);
    return kZelError_None;
  }
  ZelError AskLayers() const {
    return ZelGetComputedPropertyData(SelectLayers(photo_.layers(), index_), id_, static_cast<int32_t>(index_), size_,
                                      data_);
  }

  bool LimitedModeOffers();
  bool PhotoOffers();
  bool HasLinearTone();
  ZelError Value();
  ZelError PresetParameter();
  ZelError LevelRecord(const ZelPresetBlock& block, bool linear);
  ZelError ResolvedMovieFrame();
  ZelError FocalLengthFraction();
  ZelError DustDeleteActive();
  ZelError ModelCodeText();
  ZelError RestorationGainTable();

  PhotoState& photo_;
  CZelCombinedRecipe view_;  // without the results of the last develop
  const ZelPropertyID id_;
  const uint32_t index_;
  const uint32_t size_;
  void* const data_;
};

bool PropertyRead::LimitedModeOffers() {
  CZelCombinedRecipe all(photo_.layers()), recipes(photo_.recipes());
  // An id with the flag asks what the camera recorded. That exists where the setting does, also while one of the
  // switches below hides the setting.
  const ZelPropertyID setting = id_ & ~kZelPropertyIDSystemFlag;
  if (!ZelIsPropertyAllowedInLimitedMode(setting, LimitedModeStateOf(photo_)) ||
      !ZelIsLensPropertyAvailable(all, setting))
    return false;
  switch (id_) {
    case kZelPropertyLimitedModeValue1:
    case kZelPropertyLimitedModeValue2:
      return recipes.GetOr(prop::LimitedModeSwitch, 1) != 0;
    case kZelPropertyVignettingCorrection:
      return recipes.GetOr(prop::VignettingLocked, 1) != 1;
    case kZelPropertyChromaticAberrationCorrection:
    case kZelPropertyChromaticAberrationRed:
    case kZelPropertyChromaticAberrationBlue:
      return recipes.GetOr(prop::ChromaticAberrationLocked, 1) != 1;
    case kZelPropertyGamutMatrixCode:
      return recipes.GetOr(prop::GamutColorSpace, 0) == 2;
    default:
      return true;
  }
}

// Linear tone has no effect in a Lookset as shot for which the camera has recorded tone tables.
bool PropertyRead::HasLinearTone() {
  return !IsAsShotPresetSelected(photo_.facts, view_) && view_.GetOr(prop::LinearTone, 0) == 1;
}

// Whether the photo's file, camera and lens have the setting, and its other settings leave it a use.
bool PropertyRead::PhotoOffers() {
  const FileFacts& facts = photo_.facts;
  const auto hasUseForAutoBrightness = [&] {
    return !HasLinearTone() && !(facts.highlightRange && HighlightRangeReplacesAutoBrightness(facts.modelID));
  };
  switch (id_) {
    case kZelPropertyPackagePlanes:
      return facts.package && photo_.parse->GetOr(prop::PackageBlockLength, 0) != 0;
    case kZelPropertySubjectDistance:  // correction points that a file brings along know no distance
      return !HasValidLensEntry(photo_.parse.get()) && !facts.neutralColor &&
             photo_.parse->GetOr(prop::HasLensData, 0) != 0;
    case kZelPropertyHDRMode:
      return facts.fileKind == kZelFileKind_HEIF || OffersHDRMode(photo_);
    case kZelPropertyChromaticAberrationCorrection:
    case kZelPropertyChromaticAberrationRed:
    case kZelPropertyChromaticAberrationBlue:  // the restoration takes these faults out too, and those of diffraction
      return !facts.isRaw() || !ZelIsCVXEnabled(view_, *photo_.parse);
    case kZelPropertyDiffractionCorrection:
      return OffersDiffractionCorrection(photo_) && !ZelIsCVXEnabled(view_, *photo_.parse);
    case kZelPropertyAutoBrightness:
      return !facts.isRaw() || hasUseForAutoBrightness();
    case kZelPropertyUseLiraReference:
      return OffersLiraReference(photo_) && view_.StateOf(prop::AutoBrightness) != 0 && hasUseForAutoBrightness();
    case kZelPropertyRestorationAvailable:
      return !facts.smallRaw;
    case kZelPropertyRestorationAmount: {
      uint32_t available = 0;
      return !facts.smallRaw && !IsAtReducedRawSize(facts) &&
             ZelCheckCVXLensData(photo_.parse.get(), &available) == kZelError_None && available == 1;
    }
    case kZelPropertyToneCurveRow:
    case kZelPropertyColorMoireReduction:
      return !facts.isRaw() || photo_.modes.hdr <= 0;
    case kZelPropertyRestorationFileID:
      return facts.isRaw() && !facts.neutralColor && !facts.smallRaw && photo_.status.developable;
    case kZelPropertyCameraToneTables:
      return facts.hasToneTables && view_.GetOr(prop::LooksetID, 0) == kLooksetAsShot;
    case kZelPropertyRawSizeCode:  // HDR mode and shot setting 1 have the full size only
      return SupportsReducedRawSizes(facts) && photo_.modes.hdr <= 0 && photo_.modes.shotSetting != 1;
    default:
      return true;
  }
}

// The frame selection of a saved movie frame wins over that of the photo.
ZelError PropertyRead::ResolvedMovieFrame() {
  std::array<uint8_t, 1024> frames{};
  if (size_ != sizeof frames) return kZelError_SizeMismatch;
  CZelCombinedRecipe recipes(photo_.recipes());
  const auto embedded = IsInLimitedMode(photo_) ? nullptr : CreateEmbeddedRecipe(photo_.facts, recipes);
  if (!embedded || !embedded->ReadRecord(kZelPropertyMovieFrameSelection, &frames))
    recipes.ReadRecord(kZelPropertyMovieFrameSelection, &frames);  // zeros without any
  return Answer(frames);
}

// Where the focal length that distortion mode 1 uses lies in the range that the lens allows around the one as shot.
ZelError PropertyRead::FocalLengthFraction() {
  if (!photo_.facts.isRaw() || size_ != sizeof(double) || view_.GetOr(prop::DistortionMode, kNoValue) != 1)
    return kZelError_NotSupported;
  const int shortest = photo_.parse->GetOr(prop::ShortestFocalLength, 0);
  const int longest = photo_.parse->GetOr(prop::LongestFocalLength, 0);
  const double asShot = photo_.parse->GetOr(prop::FocalLength, 0);
  if (shortest == 0 || shortest == longest) return kZelError_NotSupported;
  const double used = view_.GetOr(prop::FocalLengthOverride, asShot);
  return Answer(ZelRangeValueToFraction(shortest, longest, asShot, used));
}

ZelError PropertyRead::DustDeleteActive() {
  if (size_ < sizeof(uint32_t)) return kZelError_SizeMismatch;  // hosts know this code to come before a refusal
  if (!photo_.parse->HasValue(kZelPropertyDustDeleteData)) return kZelError_NotSupported;
  const auto* history = view_.GetObject<CZelCopyStampHistoryData>(kZelPropertyDustDeleteHistory);
  if (history && history->status() != 0) return Answer(history->status());  // the code with which it has failed
  return Answer(uint32_t{history && history->HasDustDeleteRecord()});
}

ZelError PropertyRead::ModelCodeText() {
  if (size_ < 8) return kZelError_SizeMismatch;  // before the refusal, as above
  const uint32_t model = view_.GetOr(prop::ModelID, 0);
  if (!ZelIsGen100GroupModel(model)) return kZelError_NotSupported;
  // Hosts expect the hexadecimal digits of the model read as a decimal number, as far as they are one, and written as
  // an octal one: 0x428 gives 654.
  char digits[16];
  std::snprintf(digits, sizeof digits, "%x", model & 0xFFFF);
  uint16_t number = 0;  // at most 9999
  for (const char* c = digits; *c >= '0' && *c <= '9'; ++c) number = static_cast<uint16_t>(number * 10 + (*c - '0'));
  std::array<char, 8> text{};
  std::snprintf(text.data(), text.size(), "%c%o", photo_.facts.systemModel ? 's' : 'c', number);
  return Answer(text);
}

// Of the last restoration, as long as the settings are still those that it was made with.
ZelError PropertyRead::RestorationGainTable() {
  std::array<int32_t, 33> table;
  if (size_ != sizeof table) return kZelError_NullPointer;  // the code that hosts expect
  if (!photo_.process) return kZelError_DataMissing;
  if (!view_.IsOn(prop::RestorationAmount)) return kZelError_NotSupported;
  if (!photo_.process->IsLensCacheValid(view_)) return kZelError_DataMissing;
  ZelRestorationProfile profile;
  ZelImageAreaRecord area{};
  Check(photo_.process->GetPropertyData(kZelPropertyRunRestorationProfile, 0, sizeof profile.gains, profile.gains));
  Check(photo_.process->Get(prop::RunRestorationProfileRadius, &profile.radius));
  Check(view_.Get(prop::ImageArea, &area));
  const tagZelFPoint moved = CentreOf(view_, &ZelLensCorrectionOffsets::restoration);
  double gains[33];
  Check(BuildRadialGainTable33(
      profile.gains, profile.radius, area.validWidth, area.validHeight, (area.validWidth - 1.0) / 2 + area.x + moved.x,
      (area.validHeight - 1.0) / 2 + area.y + moved.y, ToInt(view_.GetOr(prop::PixelPitch, 6400)), gains));
  std::ranges::transform(gains, table.begin(), ToInt<int32_t>);
  return Answer(table);
}

ZelError PropertyRead::LevelRecord(const ZelPresetBlock& block, bool linear) {
  if (size_ != sizeof(ZelLevelRecord)) return kZelError_SizeMismatch;
  ZelLevelRecord record{.levels = block.levels, .pointCount = 2, .points = {{0, 0}, {16383, 16383}}};
  if (linear) return Answer(record);
  if (!photo_.model) return kZelError_DataMissing;
  ZelModelCurves curves{};
  Check(photo_.model->GetDevelopPropertyData(view_, kZelPropertyModelCurves, 0, sizeof curves, &curves));
  // Hosts get the record in use with the levels of the Lookset and the curve of the camera model. The points behind
  // `pointCount`, which count for nothing, stay as stored.
  if (!view_.ReadRecord(prop::LevelRecord, &record)) return kZelError_DataMissing;
  record.levels = block.levels;
  // The curve is that for ordinary or for HDR developing. The record takes 16 points: the first ones of an ordinary
  // curve, and as many spread over an HDR curve, which has up to 64.
  const bool hdr = view_.GetOr(prop::HDRMode, 0) != 0;
  const ZelCurvePoints& curve = hdr ? curves.hdrLevels : curves.tone;
  const uint32_t all = std::min<uint32_t>(curve.count, hdr ? 64 : 16), count = std::min<uint32_t>(all, 16);
  record.pointCount = count;
  for (uint32_t i = 0; i < count; ++i) {
    const uint32_t from = all <= 16 ? i : i * (all - 1) / 15;
    record.points[i] = {static_cast<double>(curve.x[from]), static_cast<double>(curve.y[from])};
  }
  return Answer(record);
}

// Settings that belong to the Lookset in use.
ZelError PropertyRead::PresetParameter() {
  const uint32_t lookset = view_.Require(prop::LooksetID);
  ZelPresetBlock block{};
  if (!view_.ReadRecord(ZelLooksetPropertyId(lookset), &block)) return kZelError_DataMissing;
  const bool linear = HasLinearTone();
  if (id_ == kZelPropertyLevelRecord) return LevelRecord(block, linear);
  const bool cameraTone = IsAsShotPresetSelected(photo_.facts, view_) && view_.GetOr(prop::CameraToneTables, 0) == 1;
  if ((linear || cameraTone) &&
      (id_ == kZelPropertyLooksetContrast || id_ == kZelPropertyShadow || id_ == kZelPropertyHighlight))
    return kZelError_NotSupported;
  return ZelGetPresetBlockField(block, id_, size_, data_);
}

ZelError PropertyRead::Value() {
  switch (id_) {
    case kZelPropertyResolvedMovieFrameSelection:
      return ResolvedMovieFrame();
    case kZelPropertyKeptDevelopObject1:
    case kZelPropertyKeptDevelopObject2:  // no develop makes either
      return Answer(ZelHandle{});
    case kZelPropertyHDRMode:
      return photo_.facts.fileKind == kZelFileKind_HEIF ? Answer(uint32_t{1}) : AskLayers();
    case kZelPropertyPartAdjustmentState:
      return Answer(ZelCollectPartAdjustmentState(view_));
    case kZelPropertyFocalLengthOverrideFraction:
      return FocalLengthFraction();
    case kZelPropertyDistortionMaximum:
    case kZelPropertyDistortionMinimum: {
      view_.Require(prop::DistortionCorrection);  // there is no range without it
      const bool more = !IsInLimitedMode(photo_) &&
                        HasWideDistortionRange(photo_.facts.modelID, photo_.parse->GetOr(prop::LensID, 0));
      return Answer(id_ == kZelPropertyDistortionMaximum ? (more ? 120.0 : 100.0) : (more ? -20.0 : 0.0));
    }
    case kZelPropertySourceColorSpace:
      return photo_.parse->GetOr(prop::HasICCProfile, 0) == 1 ? Answer(kSpaceOfEmbeddedProfile) : AskLayers();
    case kZelPropertyRestorationDataMissing:
      return photo_.facts.package ? Answer(uint32_t{0}) : AskLayers();
    case kZelPropertyRestorationAvailable: {
      uint32_t available = 0;
      const ZelError error = ZelCheckCVXLensData(photo_.parse.get(), &available);
      Check(Answer(available));  // hosts get the 0 beside a refusal too
      return error;
    }
    case kZelPropertyRestorationActive:
      return Answer(uint32_t{photo_.facts.isRaw() && view_.GetOr(prop::RestorationAmount, 0) > 0 &&
                             ZelIsCVXEnabled(view_, *photo_.parse)});
    case kZelPropertyRunRestorationGainTable:
      return RestorationGainTable();
    case kZelPropertyLensDataFileID:  // by which hosts know files with RAW sizes, also once the lens was looked up
      return photo_.facts.rawSizes ? Answer(kFormatWithRawSizes) : AskLayers();
    case kZelPropertyDustDeleteActive:
      return DustDeleteActive();
    case kZelPropertyCopyStampActive:
      if (size_ < sizeof(uint32_t)) return kZelError_SizeMismatch;  // before the refusal, as for dust
      if (photo_.parse->GetOr(prop::IsLegacyEngineModel, 0) != 0) return kZelError_NotSupported;
      return Answer(uint32_t{ZelSummariseRetouchHistories(view_, nullptr).hasStamps});
    case kZelPropertyHasEmbeddedRecipe:
      return Answer(uint32_t{view_.HasValue(kZelPropertyEmbeddedRecipe)});
    case kZelPropertyModelCodeText:
      return ModelCodeText();
    default:  // an index that chooses layers asks for the value that stands there, not for that of the Lookset in use
      return photo_.facts.isRaw() && ZelIsPresetParameterId(id_) && index_ < AsCaptured ? PresetParameter()
                                                                                        : AskLayers();
  }
}

}  // namespace

// A photo that cannot be read is answered as a code here. A ReadyScope would throw it.
ZelError zel::ReadPropertySize(PhotoState& photo, ZelPropertyID id, uint32_t index, uint32_t* valueType,
                               uint32_t* size) {
  const LockScope scope(*photo.lock);
  if (const ZelError error = Refresh(photo); error != kZelError_None) return error;
  return CZelCombinedRecipe(photo.layers()).GetPropertySize(id, index, valueType, size);
}

ZelError zel::ReadProperty(PhotoState& photo, ZelPropertyID id, uint32_t index, uint32_t size, void* data) {
  const LockScope scope(*photo.lock);
  if (index == EditsOnly)  // a host can ask for what it has written before the file can be read
    return ZelGetComputedPropertyData(SelectLayers(photo.layers(), index), id, static_cast<int32_t>(index), size, data);
  if (const ZelError error = Refresh(photo); error != kZelError_None) return error;
  // What a value is worked out from may be missing; readers pass over that as over any other refusal.
  return Guarded([&] { return PropertyRead(photo, id, index, size, data).Run(); });
}

ZelError zel::ReadPropertyState(PhotoState& photo, ZelPropertyID id, uint32_t* state) {
  const LockScope scope(*photo.lock);
  if (const ZelError error = Refresh(photo); error != kZelError_None) return error;
  if (IsUnsupported(photo.facts, id)) return kZelError_NotSupported;
  // Not all cameras have this one, which the unsupported ids do not tell.
  if (id == kZelPropertyDiffractionCorrection && !OffersDiffractionCorrection(photo)) return kZelError_NotSupported;
  return CZelCombinedRecipe(photo.layers()).GetPropertyState(id, state);
}

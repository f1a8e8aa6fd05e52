// Writing the settings of a photo. Most go straight into its memory recipe; the rules here keep out what the file
// cannot have, and carry along what depends on the setting. A write that is ignored answers 0.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <optional>

#include "base/bytes.h"
#include "colour/curves/curve_sliders.h"
#include "colour/profiles/colour_grid.h"
#include "colour/whole_settings.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/edits/hdr_mode.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/edits/set_back.h"
#include "imageserver/open/develop_switch.h"
#include "imageserver/open/frame_selection.h"
#include "imageserver/open/refresh.h"
#include "imageserver/presets/preset_writes.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/limited_mode.h"
#include "imageserver/settings/properties.h"
#include "property/preset_records.h"
#include "property/setting_rules.h"
#include "run/computed_properties.h"
#include "run/lens_state.h"

using namespace zel;

namespace {

// These are taken in their own size only: no develop could read another.
bool IsHueChange(ZelPropertyID id) { return id >= kZelPropertyColorAdjustRed && id <= kZelPropertyColorAdjustMagenta; }

// How many bytes a value has to have before anybody looks at it. Longer records can be stored in part.
uint32_t LeastSize(ZelPropertyID id) {
  const PropertyType* type = FindPropertyType(id & ~kZelPropertyIDAtCaptureFlag);
  return type && (type->bytes <= sizeof(double) || type->id == kZelPropertyToneCurveSet || IsHueChange(id))
             ? type->bytes
             : 0;
}

// Whether a value is refused because no develop makes this correction. While it is off any value may stand.
bool AsksForMissingCorrection(PhotoState& photo, ZelPropertyID id, double amount) {
  const bool ofFringes = id != kZelPropertyDiffractionCorrection;  // red and blue have no switch of their own
  uint32_t on = 0;
  IfPossible(ReadPropertyState(photo, ofFringes ? kZelPropertyChromaticAberrationCorrection : id, &on));
  CZelCombinedRecipe view(photo.layers());
  return on != 0 && IsMissingLensCorrection(view, photo.atCapture.get(), id, amount);
}

using Reply = std::optional<ZelError>;  // what the write ends with
constexpr std::nullopt_t kGoOn = std::nullopt;
constexpr ZelError kIgnored = kZelError_None;

class PropertyWrite {
 public:
  PropertyWrite(PhotoState& photo, ZelPropertyID id, uint32_t index, uint32_t size, const void* data)
      : photo_(photo), id(id), index(index), size(size), data(data) {}
  ZelError Run();

 private:
  ZelError Write(ZelPropertyID to, uint32_t bytes, const void* value) const {
    return ZelLayersSetPropertyData(photo_.layers(), to, static_cast<int32_t>(index), bytes, value);
  }
  ZelError Write() const { return Write(id, size, data); }
  template <class T>
  T Value() const {
    T value;
    std::memcpy(&value, data, sizeof value);
    return value;
  }
  // The write goes on with another value; the caller's buffer stays as it is.
  template <class T>
  void Replace(T value) {
    std::memcpy(replaced_, &value, sizeof value);
    data = replaced_;
  }

  Reply SwitchDeveloping();
  Reply CheckLimitedMode();
  Reply FitToRawFile();
  Reply CheckLens();
  Reply PresetParameter();
  Reply ImageLimitedMode();
  Reply CarryAlong();
  Reply ToneCurveSliders();
  Reply QuarterTurn();
  ZelError WriteSetting();
  ZelError RawSize();

  PhotoState& photo_;
  ZelPropertyID id;
  const uint32_t index;
  const uint32_t size;
  const void* data;
  uint8_t replaced_[8] = {};
};

Reply PropertyWrite::SwitchDeveloping() {
  if (id != kZelPropertyDevelopSupported && id != kZelPropertyDevelopOffKeepOrientation) return kGoOn;
  const bool keepsOrientation = id == kZelPropertyDevelopOffKeepOrientation;
  if (keepsOrientation) photo_.status.keepOrientation = true;
  const uint32_t off = keepsOrientation ? 1 : 0;  // one id names the switching off, the other the developing
  if (Value<uint32_t>() != off) return SwitchDevelopingOn(photo_);
  SwitchDevelopingOff(photo_);
  return kZelError_None;
}

Reply PropertyWrite::CheckLimitedMode() {
  if (!IsInLimitedMode(photo_)) return kGoOn;
  ZelLimitedModeState state;
  if (photo_.status.parsed) {
    CZelCombinedRecipe view(photo_.layers());
    if (!ZelIsLensPropertyAvailable(view, id)) return kZelError_NotSupported;
    state = LimitedModeStateOf(photo_);
  }
  if (!ZelIsPropertyAllowedInLimitedMode(id, state)) return kZelError_NotSupported;
  // In this mode RAW data are sharpened, and never the finished picture.
  return id == kZelPropertySharpnessMode && Value<uint32_t>() != kSharpenRawData ? Reply(kIgnored) : kGoOn;
}

Reply PropertyWrite::FitToRawFile() {
  if (!photo_.facts.isRaw() || !photo_.status.parsed || !photo_.parse) return kGoOn;
  if (id == kZelPropertyFocalLengthOverrideFraction) {
    const double length = ZelFractionToRangeValue(photo_.parse->GetOr(prop::ShortestFocalLength, 0),
                                                  photo_.parse->GetOr(prop::LongestFocalLength, 0),
                                                  photo_.parse->GetOr(prop::FocalLength, 0), Value<double>());
    const ZelError error = photo_.memory->Set(prop::FocalLengthOverride, length);
    photo_.memory->ResetIfHeld(id);
    return error;
  }
  if (HasLegacyEngineModel(*photo_.parse)) {
    if (id == kZelPropertyTintShift || id == kZelPropertyTemperatureShift) return kIgnored;
    if (RuleOf(id).Is(WholeSteps)) Replace(std::trunc(Value<double>()));
    TruncateAdjustmentRecords(*photo_.memory);  // a recipe may have brought some with fractions
  }
  if (id == kZelPropertyWhiteBalanceMode && Value<uint32_t>() == kZelWhiteBalance_SecondAuto &&
      photo_.parse->GetOr(prop::OffersWhiteBalance23, 0) == 0)
    return kIgnored;
  if (id == kZelPropertyLinearTone && IsDevelopedInHDRMode(photo_)) Replace(uint32_t{0});
  if (id == kZelPropertyLooksetID && !TakeLooksetSettings(photo_, Value<uint32_t>())) return kIgnored;
  return kGoOn;
}

Reply PropertyWrite::CheckLens() {
  if (!photo_.status.parsed) return kGoOn;
  bool missing = false;
  switch (id) {
    case kZelPropertyDiffractionCorrection:
      missing = !OffersDiffractionCorrection(photo_) || AsksForMissingCorrection(photo_, id, Value<uint32_t>());
      break;
    case kZelPropertyChromaticAberrationCorrection:
    case kZelPropertyChromaticAberrationRed:
    case kZelPropertyChromaticAberrationBlue:
      missing = AsksForMissingCorrection(photo_, id, Value<double>());
      break;
    default:
      break;
  }
  return missing ? Reply(kZelError_NotSupported) : kGoOn;
}

Reply PropertyWrite::PresetParameter() {
  // A stream without a name tells its kind only when it is read.
  const bool mayBeRaw =
      photo_.facts.isRaw() || (!photo_.status.parsed && photo_.facts.fileKind == kZelFileKind_Unknown);
  if (!mayBeRaw || !ZelIsPresetParameterId(id)) return kGoOn;
  ZelPresetBlock unused{};  // tells a wrong size before anything is written
  ZelError error = ZelSetPresetBlockField(unused, id, size, data);
  if (error == kZelError_None) error = Write();
  return error == kZelError_None ? WritePresetParameter(photo_, id, size, data) : error;
}

Reply PropertyWrite::ImageLimitedMode() {
  if (!photo_.facts.isRaw() || id != kZelPropertyImageLimitedMode) return kGoOn;
  photo_.modes.limited = Value<uint32_t>();
  if (!photo_.status.parsed) return kZelError_None;
  photo_.parse->SetIfHeld(prop::CachedImageLimitedMode, photo_.modes.limited);
  SetupAtCaptureRecipe(photo_);
  if (photo_.file) photo_.file = CreateMemoryRecipe(photo_.facts);  // the refresh after limited mode reads it again
  photo_.status.readInLimitedMode = true;
  return photo_.modes.limited != 0 ? kZelError_None : Refresh(photo_);
}

// Brightness and contrast are two views of the tone curve: writing either changes the other.
Reply PropertyWrite::ToneCurveSliders() {
  CZelCombinedRecipe view(photo_.layers());
  const ZelCurveSliders shown{view.GetOr(prop::ToneCurveBrightness, 0.0), view.GetOr(prop::ToneCurveContrast, 0.0)};
  if (id == kZelPropertyToneCurveSet) {
    if (size != sizeof(ZelToneCurveSet)) return kGoOn;
    auto curves = Value<ZelToneCurveSet>();
    ZelWidenLimitsToPoints(curves);
    const ZelCurveSliders sliders = ZelCurveOnSliders::Of(shown, curves.master);
    if (Write(prop::ToneCurveBrightness, sizeof sliders.brightness, &sliders.brightness) == kZelError_None)
      IfPossible(Write(prop::ToneCurveContrast, sizeof sliders.contrast, &sliders.contrast));
    return Write(id, sizeof curves, &curves);
  }
  if (!photo_.status.parsed) {
    photo_.pending.convertToneCurve = true;
    return kGoOn;
  }
  ZelToneCurveSet curves{};
  if (!view.ReadRecord(prop::ToneCurveSet, &curves)) return kGoOn;
  const auto slider = id == kZelPropertyToneCurveBrightness ? &ZelCurveSliders::brightness : &ZelCurveSliders::contrast;
  ZelCurveSliders asked = shown;
  asked.*slider = Value<double>();
  const ZelCurveSliders reached = photo_.curveOnSliders.Move(shown, slider, Value<double>(), curves.master);
  const ZelError error = Write(prop::ToneCurveSet, sizeof curves, &curves);
  if (error != kZelError_None) return error;
  if (reached == asked) return kGoOn;  // the slider itself is written like any setting
  IfPossible(Write(prop::ToneCurveBrightness, sizeof reached.brightness, &reached.brightness));
  return Write(prop::ToneCurveContrast, sizeof reached.contrast, &reached.contrast);
}

Reply PropertyWrite::QuarterTurn() {
  const uint32_t direction = Value<uint32_t>();
  int32_t angle = photo_.memory->GetOr(prop::PendingRotation, 0) % 360;
  if (direction == 0) angle -= 90;
  if (direction == 1) angle += 90;
  const ZelError error = photo_.memory->Set(prop::PendingRotation, angle % 360);
  photo_.memory->SetModified(true);
  return error;
}

Reply PropertyWrite::CarryAlong() {
  switch (id) {
    case kZelPropertyToneCurveSet:
    case kZelPropertyToneCurveBrightness:
    case kZelPropertyToneCurveContrast:
      return ToneCurveSliders();
    case kZelPropertyOrientation:
      ResetPendingRotation(*photo_.memory);
      return kGoOn;
    case kZelPropertyTrimRect:
    case kZelPropertyFineRotation:
      photo_.pending.convertGeometry = true;
      photo_.memory->SetModified(true);
      return kGoOn;
    case kZelPropertyQuarterTurn:
      return QuarterTurn();
    default:
      return kGoOn;
  }
}

ZelError PropertyWrite::RawSize() {
  const bool needsFullSize = photo_.modes.hdr == 1 || photo_.modes.shotSetting != 0;
  if (photo_.parse && needsFullSize) return kIgnored;
  if (photo_.parse && !SupportsReducedRawSizes(photo_.facts)) return kZelError_NotSupported;
  const ZelError error = Write();
  if (error != kZelError_None || !photo_.parse) return error;
  return ApplyRawSizeChange(photo_, Value<uint32_t>());
}

ZelError PropertyWrite::WriteSetting() {
  switch (id) {
    case kZelPropertyHDRMode: {
      if (!photo_.status.parsed) {
        photo_.memory->SetModified(true);
        return photo_.memory->Set(prop::HDRMode, Value<uint32_t>());
      }
      if (!OffersHDRMode(photo_)) return kIgnored;
      const uint32_t mode = Value<uint32_t>();
      const ZelError error = photo_.memory->Set(prop::HDRMode, mode);
      if (error == kZelError_None && static_cast<int32_t>(mode) != photo_.modes.hdr) ApplyHDRMode(photo_, mode);
      return error;
    }
    case kZelPropertyToneCurveRow: {
      const auto row = Value<int16_t>();
      ZelSegmentRecord knots;
      const bool exists = ZelResampleCurveAtKnots(0, {}, {}, static_cast<uint16_t>(row), &knots) == kZelError_None;
      // The camera may have recorded one that only other cameras have. It counts as none, and may be set again.
      if (!exists && photo_.atCapture && row != photo_.atCapture->GetOr(prop::ToneCurveRow, 0))
        return kZelError_NotSupported;
      return photo_.modes.hdr > 0 ? kIgnored : Write();
    }
    case kZelPropertyAutoBrightness:
    case kZelPropertyColorMoireReduction:
      return photo_.modes.hdr > 0 ? kIgnored : Write();
    case kZelPropertyColorSpace: {
      const uint32_t space = Value<uint32_t>();
      if (space == kNoValue || (photo_.parse && (photo_.modes.hdr == 1 || photo_.facts.fileKind == kZelFileKind_HEIF)))
        return kIgnored;  // HDR pictures have the colours of BT.2020
      if (space == 0 && photo_.parse) Replace(photo_.parse->GetOr(prop::ColorSpace, 1));  // that of the file
      return Write();
    }
    case kZelPropertySharpnessMode:  // the other mode needs RAW data, and would leave the picture unsharpened
      if (photo_.status.parsed && !photo_.facts.isRaw()) Replace(kSharpenPicture);
      return Write();
    case kZelPropertyColorFilterPattern:
    case kZelPropertyWhiteBalanceRecord:  // no edits: they replace what the file says
      return photo_.parse ? photo_.parse->SetPropertyData(id, 0, size, data) : kIgnored;
    case kZelPropertyRawSizeCode:
      return RawSize();
    case kZelPropertyShotSetting: {
      if (photo_.status.parsed && !OffersShotSetting(photo_)) return kZelError_NotSupported;
      const ZelError error = Write();
      if (error != kZelError_None || !photo_.status.parsed) return error;
      const uint32_t setting = Value<uint32_t>();
      if (setting != 0) ChooseFullRawSize(photo_);
      SetShotSetting(photo_, setting);
      return error;
    }
    case kZelPropertyFrameSelection:
    case kZelPropertyMovieFrameSelection: {  // frame count, first and last frame, the selected one
      const void* asShot = photo_.atCapture ? photo_.atCapture->GetValuePointer(id) : nullptr;
      using Selection = std::array<uint32_t, 4>;
      if (asShot && size >= sizeof(Selection) && Value<Selection>()[3] >= LoadAs<uint32_t>(asShot))
        return kZelError_NullPointer;
      LeavePlayedFrame(photo_);
      return Write();
    }
    case kZelPropertyUseLiraReference:
      return photo_.status.parsed && !OffersLiraReference(photo_) ? kZelError_NotSupported : Write();
    default:
      return Write();
  }
}

ZelError PropertyWrite::Run() {
  if (const uint32_t least = LeastSize(id)) {
    if (!data) return kZelError_NullPointer;
    if (size < least || (IsHueChange(id) && size != least)) return kZelError_SizeMismatch;
  }
  // Hosts expect that a package takes another distance all the same.
  if (IsFixedByPackage(photo_.facts, id) && id != kZelPropertySubjectDistance) return kIgnored;
  if (id == kZelPropertyKeptPath) return kZelError_None;  // nothing reads it

  using Rule = Reply (PropertyWrite::*)();
  for (const Rule rule : {&PropertyWrite::SwitchDeveloping, &PropertyWrite::CheckLimitedMode,
                          &PropertyWrite::FitToRawFile, &PropertyWrite::CheckLens, &PropertyWrite::PresetParameter,
                          &PropertyWrite::ImageLimitedMode, &PropertyWrite::CarryAlong})
    if (const Reply reply = (this->*rule)()) return *reply;

  if (id & kZelPropertyIDAtCaptureFlag) {  // only the rating can be changed as shot; others are written as edits
    id &= ~kZelPropertyIDAtCaptureFlag;
    if (id == kZelPropertyRating) {
      if (const ZelError error = Refresh(photo_); error != kZelError_None) return error;
      return photo_.atCapture && photo_.status.parsed ? photo_.atCapture->SetDefaultPropertyData(id, 0, size, data)
                                                      : kZelError_PartMissing;
    }
  }
  return WriteSetting();
}

}  // namespace

ZelError zel::WriteProperty(PhotoState& photo, ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  const ChangeScope scope(photo);
  return PropertyWrite(photo, id, index, size, data).Run();
}

ZelError zel::WritePropertyState(PhotoState& photo, ZelPropertyID id, uint32_t state) {
  const ChangeScope scope(photo);
  CZelCombinedRecipe view(photo.layers());
  const auto isMissing = [&](auto amount) {
    return IsMissingLensCorrection(view, photo.atCapture.get(), amount, view.GetOr(amount, 0));
  };
  bool missing = false;
  if (id == kZelPropertyDiffractionCorrection && photo.status.parsed)
    missing = !OffersDiffractionCorrection(photo) || (state != 0 && isMissing(prop::DiffractionCorrection));
  if (id == kZelPropertyChromaticAberrationCorrection && state != 0)
    missing = isMissing(prop::ChromaticAberrationCorrection) || isMissing(prop::ChromaticAberrationRed) ||
              isMissing(prop::ChromaticAberrationBlue);
  return missing ? kZelError_NotSupported : view.SetPropertyState(id, state);
}

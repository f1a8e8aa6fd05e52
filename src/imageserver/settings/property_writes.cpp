// Writing the settings of a photo. Most go straight into its memory recipe; the rules here keep out what the file
// cannot have, and carry along what depends on the setting. A write that is ignored answers 0.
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
bool IsWholeRecord(ZelPropertyID id) {
  const bool isHueChange = id >= kZelPropertyColorAdjustRed && id <= kZelPropertyColorAdjustMagenta;
  return isHueChange || id == kZelPropertyToneCurveSet;
}

// How many bytes a value has to have before anybody looks at it. Other records can be stored in part.
uint32_t LeastSize(ZelPropertyID id) {
  const PropertyType* type = FindPropertyType(id);
  return type && (type->bytes <= sizeof(double) || IsWholeRecord(id)) ? type->bytes : 0;
}

using Reply = std::optional<ZelError>;  // what the write ends with
constexpr std::nullopt_t kGoOn = std::nullopt;
constexpr ZelError kIgnored = kZelError_None;

// While a file cannot be read its settings can be written all the same. `parse` is null then, and the first refresh
// does what the rules here leave out. Rules that ask for `parse` in place of `status.parsed` also count for files that
// were read but that the engine does not know.
class PropertyWrite {
 public:
  PropertyWrite(PhotoState& photo, ZelPropertyID id, uint32_t index, uint32_t size, const void* data)
      : photo_(photo), id_(id), index_(index), size_(size), data_(data) {}
  ZelError Run();

 private:
  ZelError Write(ZelPropertyID to, uint32_t bytes, const void* value) const {
    return ZelLayersSetPropertyData(photo_.layers(), to, static_cast<int32_t>(index_), bytes, value);
  }
  ZelError Write() const { return Write(id_, size_, data_); }
  template <class T>
  T Value() const {
    T value;
    std::memcpy(&value, data_, sizeof value);
    return value;
  }
  // The write goes on with another value; the caller's buffer stays as it is.
  template <class T>
  void Replace(T value) {
    std::memcpy(replaced_, &value, sizeof value);
    data_ = replaced_;
  }

  Reply SwitchDeveloping();
  Reply RulesOfLimitedMode();
  Reply RulesOfRawFiles();
  Reply RulesOfLens();
  Reply PresetParameter();
  Reply ImageLimitedMode();
  Reply CarryAlong();
  Reply ToneCurve();
  Reply ToneCurveSlider();
  Reply QuarterTurn();
  ZelError WriteSetting();
  ZelError HDRMode();
  ZelError RawSize();
  ZelError ShotSetting();
  ZelError SelectedFrame();
  ZelCurveSliders ShownSliders() const;
  void WriteSliders(const ZelCurveSliders& sliders) const;

  PhotoState& photo_;
  ZelPropertyID id_;
  const uint32_t index_;
  const uint32_t size_;
  const void* data_;
  uint8_t replaced_[8] = {};
};

ZelError PropertyWrite::Run() {
  // Only the rating can be changed as shot. Other settings become edits.
  const bool isAsShot = id_ & kZelPropertyIDAtCaptureFlag;
  id_ &= ~kZelPropertyIDAtCaptureFlag;
  if (const uint32_t least = LeastSize(id_)) {
    if (!data_) return kZelError_NullPointer;
    if (size_ < least || (IsWholeRecord(id_) && size_ != least)) return kZelError_SizeMismatch;
  }
  if (isAsShot && id_ == kZelPropertyRating) {
    if (const ZelError error = Refresh(photo_); error != kZelError_None) return error;
    return photo_.status.parsed ? photo_.atCapture->SetDefaultPropertyData(id_, 0, size_, data_)
                                : kZelError_PartMissing;
  }
  // The subject distance is fixed too, but hosts expect that they can change it.
  if (IsFixedByPackage(photo_.facts, id_) && id_ != kZelPropertySubjectDistance) return kIgnored;
  if (id_ == kZelPropertyKeptPath) return kZelError_None;  // nothing reads it

  // Each rule ends the write, or lets it go on, perhaps with another value.
  using Rule = Reply (PropertyWrite::*)();
  for (const Rule rule : {&PropertyWrite::SwitchDeveloping, &PropertyWrite::RulesOfLimitedMode,
                          &PropertyWrite::RulesOfRawFiles, &PropertyWrite::RulesOfLens, &PropertyWrite::PresetParameter,
                          &PropertyWrite::ImageLimitedMode, &PropertyWrite::CarryAlong})
    if (const Reply reply = (this->*rule)()) return *reply;
  return WriteSetting();
}

Reply PropertyWrite::SwitchDeveloping() {
  if (id_ != kZelPropertyDevelopSupported && id_ != kZelPropertyDevelopOffKeepOrientation) return kGoOn;
  const bool keepsOrientation = id_ == kZelPropertyDevelopOffKeepOrientation;
  const uint32_t valueForOff = keepsOrientation ? 1 : 0;
  if (Value<uint32_t>() != valueForOff) return SwitchDevelopingOn(photo_);
  if (keepsOrientation) photo_.status.keepOrientation = true;  // until developing is on again
  SwitchDevelopingOff(photo_);
  return kZelError_None;
}

Reply PropertyWrite::RulesOfLimitedMode() {
  if (!IsInLimitedMode(photo_)) return kGoOn;
  ZelLimitedModeState state;
  if (photo_.status.parsed) {
    CZelCombinedRecipe view(photo_.layers());
    if (!ZelIsLensPropertyAvailable(view, id_)) return kZelError_NotSupported;
    state = LimitedModeStateOf(photo_);
  }
  if (!ZelIsPropertyAllowedInLimitedMode(id_, state)) return kZelError_NotSupported;
  // In this mode RAW data are sharpened, and never the finished picture.
  return id_ == kZelPropertySharpnessMode && Value<uint32_t>() != kSharpenRawData ? Reply(kIgnored) : kGoOn;
}

Reply PropertyWrite::RulesOfRawFiles() {
  if (!photo_.facts.isRaw() || !photo_.status.parsed) return kGoOn;
  if (id_ == kZelPropertyFocalLengthOverrideFraction) {  // recipes keep the length that it stands for
    const double length = ZelFractionToRangeValue(photo_.parse->GetOr(prop::ShortestFocalLength, 0),
                                                  photo_.parse->GetOr(prop::LongestFocalLength, 0),
                                                  photo_.parse->GetOr(prop::FocalLength, 0), Value<double>());
    const ZelError error = photo_.memory->Set(prop::FocalLengthOverride, length);
    photo_.memory->ResetIfHeld(id_);  // one that waits for the file would replace this length
    return error;
  }
  if (HasLegacyEngineModel(*photo_.parse)) {
    if (id_ == kZelPropertyTintShift || id_ == kZelPropertyTemperatureShift) return kIgnored;
    if (RuleOf(id_).Is(WholeSteps)) Replace(std::trunc(Value<double>()));
  }
  if (id_ == kZelPropertyWhiteBalanceMode && Value<uint32_t>() == kZelWhiteBalance_SecondAuto &&
      photo_.parse->GetOr(prop::OffersWhiteBalance23, 0) == 0)
    return kIgnored;
  if (id_ == kZelPropertyLinearTone && IsDevelopedInHDRMode(photo_)) Replace(uint32_t{0});
  if (id_ == kZelPropertyLooksetID) {
    const bool hasLookset = TakeLooksetSettings(photo_, Value<uint32_t>());
    if (!hasLookset) return kIgnored;
  }
  return kGoOn;
}

// No develop corrects diffraction, or the fringes of some cameras. While such a correction is off any amount may stand.
Reply PropertyWrite::RulesOfLens() {
  const bool ofDiffraction = id_ == kZelPropertyDiffractionCorrection;
  const bool ofFringes = id_ == kZelPropertyChromaticAberrationCorrection ||
                         id_ == kZelPropertyChromaticAberrationRed || id_ == kZelPropertyChromaticAberrationBlue;
  if (!photo_.status.parsed || (!ofDiffraction && !ofFringes)) return kGoOn;
  if (ofDiffraction && !OffersDiffractionCorrection(photo_)) return kZelError_NotSupported;
  uint32_t on = 0;  // red and blue have no switch of their own
  IfPossible(ReadPropertyState(photo_, ofFringes ? kZelPropertyChromaticAberrationCorrection : id_, &on));
  CZelCombinedRecipe view(photo_.layers());
  const double amount = ofFringes ? Value<double>() : Value<uint32_t>();
  const bool isMissing = on != 0 && IsMissingLensCorrection(view, photo_.atCapture.get(), id_, amount);
  return isMissing ? Reply(kZelError_NotSupported) : kGoOn;
}

// Settings of a Lookset also go into preset blocks.
Reply PropertyWrite::PresetParameter() {
  // A stream without a name tells its kind only when it is read.
  const bool mayBeRaw =
      photo_.facts.isRaw() || (!photo_.status.parsed && photo_.facts.fileKind == kZelFileKind_Unknown);
  if (!mayBeRaw || !ZelIsPresetParameterId(id_)) return kGoOn;
  ZelPresetBlock probe{};  // tells a wrong size before anything is written
  ZelError error = ZelSetPresetBlockField(probe, id_, size_, data_);
  if (error == kZelError_None) error = Write();
  return error == kZelError_None ? WritePresetParameter(photo_, id_, size_, data_) : error;
}

Reply PropertyWrite::ImageLimitedMode() {
  if (id_ != kZelPropertyImageLimitedMode) return kGoOn;
  if (!photo_.facts.isRaw()) return kZelError_NotSupported;        // the mode is for RAW files
  if (Value<uint32_t>() == photo_.modes.limited) return kIgnored;  // the stored settings would be emptied for nothing
  photo_.modes.limited = Value<uint32_t>();
  if (!photo_.status.parsed) return kZelError_None;
  photo_.parse->SetIfHeld(prop::CachedImageLimitedMode, photo_.modes.limited);
  SetupAtCaptureRecipe(photo_);
  if (photo_.file) photo_.file = CreateMemoryRecipe(photo_.facts);  // in this mode the stored settings do not count
  photo_.status.readInLimitedMode = true;                           // when it ends, the refresh reads them again
  if (photo_.modes.limited != 0) return kZelError_None;
  return Refresh(photo_);  // here and not only in the ChangeScope, which would not tell the host of a failure
}

ZelCurveSliders PropertyWrite::ShownSliders() const {
  CZelCombinedRecipe view(photo_.layers());
  return {view.GetOr(prop::ToneCurveBrightness, 0.0), view.GetOr(prop::ToneCurveContrast, 0.0)};
}

void PropertyWrite::WriteSliders(const ZelCurveSliders& sliders) const {
  IfPossible(Write(prop::ToneCurveBrightness, sizeof sliders.brightness, &sliders.brightness));
  IfPossible(Write(prop::ToneCurveContrast, sizeof sliders.contrast, &sliders.contrast));
}

// Brightness and contrast are two views of the tone curve: writing one of the three changes the others.
Reply PropertyWrite::ToneCurve() {
  auto curves = Value<ZelToneCurveSet>();
  ZelWidenLimitsToPoints(curves);
  WriteSliders(ZelCurveOnSliders::Of(ShownSliders(), curves.master));
  return Write(id_, sizeof curves, &curves);
}

Reply PropertyWrite::ToneCurveSlider() {
  if (!photo_.status.parsed) {
    photo_.pending.convertToneCurve = true;
    return kGoOn;
  }
  ZelToneCurveSet curves{};
  if (!CZelCombinedRecipe(photo_.layers()).ReadRecord(prop::ToneCurveSet, &curves)) return kGoOn;
  const ZelCurveSliders shown = ShownSliders();
  const auto slider =
      id_ == kZelPropertyToneCurveBrightness ? &ZelCurveSliders::brightness : &ZelCurveSliders::contrast;
  ZelCurveSliders asked = shown;
  asked.*slider = Value<double>();
  const ZelCurveSliders reached = photo_.curveOnSliders.Move(shown, slider, Value<double>(), curves.master);
  const ZelError error = Write(prop::ToneCurveSet, sizeof curves, &curves);
  if (error != kZelError_None) return error;
  if (reached == asked) return kGoOn;  // the slider itself is written like any setting
  WriteSliders(reached);
  return kZelError_None;
}

Reply PropertyWrite::QuarterTurn() {
  const uint32_t direction = Value<uint32_t>();
  int32_t angle = photo_.memory->GetOr(prop::PendingRotation, 0) % 360;
  if (direction == 0) angle -= 90;
  if (direction == 1) angle += 90;
  const ZelError error = photo_.memory->Set(prop::PendingRotation, angle % 360);
  photo_.memory->SetModified(true);  // so that the refresh turns the picture
  return error;
}

Reply PropertyWrite::CarryAlong() {
  switch (id_) {
    case kZelPropertyToneCurveSet:
      return ToneCurve();
    case kZelPropertyToneCurveBrightness:
    case kZelPropertyToneCurveContrast:
      return ToneCurveSlider();
    case kZelPropertyOrientation:
      ResetPendingRotation(*photo_.memory);
      return kGoOn;
    case kZelPropertyTrimRect:
    case kZelPropertyFineRotation:
      photo_.pending.convertGeometry = true;
      photo_.memory->SetModified(true);  // so that the refresh looks at it
      return kGoOn;
    case kZelPropertyQuarterTurn:
      return QuarterTurn();
    default:
      return kGoOn;
  }
}

ZelError PropertyWrite::HDRMode() {
  const uint32_t mode = Value<uint32_t>();
  if (photo_.status.parsed && !OffersHDRMode(photo_)) return kIgnored;
  const ZelError error = photo_.memory->Set(prop::HDRMode, mode);
  if (error == kZelError_None && photo_.status.parsed && static_cast<int32_t>(mode) != photo_.modes.hdr)
    ApplyHDRMode(photo_, mode);
  return error;
}

ZelError PropertyWrite::RawSize() {
  if (!photo_.parse) return Write();
  const bool needsFullSize = photo_.modes.hdr == 1 || photo_.modes.shotSetting != 0;
  if (needsFullSize) return kIgnored;
  if (!SupportsReducedRawSizes(photo_.facts)) return kZelError_NotSupported;
  const ZelError error = Write();
  return error == kZelError_None ? ApplyRawSizeChange(photo_, Value<uint32_t>()) : error;
}

ZelError PropertyWrite::ShotSetting() {
  if (!photo_.status.parsed) return Write();
  if (!OffersShotSetting(photo_)) return kZelError_NotSupported;
  const ZelError error = Write();
  if (error != kZelError_None) return error;
  const uint32_t setting = Value<uint32_t>();
  if (setting != 0) ChooseFullRawSize(photo_);  // the only one that it works at
  FollowShotSetting(photo_, setting);
  return kZelError_None;
}

ZelError PropertyWrite::SelectedFrame() {
  FrameSelection asShot{};
  if (photo_.atCapture && photo_.atCapture->ReadRecord(id_, &asShot) && size_ >= sizeof(FrameSelection) &&
      Value<FrameSelection>().selected >= asShot.count)
    return kZelError_NullPointer;  // the code that hosts expect for a frame that does not exist
  LeavePlayedFrame(photo_);
  return Write();
}

ZelError PropertyWrite::WriteSetting() {
  switch (id_) {
    case kZelPropertyHDRMode:
      return HDRMode();
    case kZelPropertyToneCurveRow: {
      const auto row = Value<int16_t>();
      ZelSegmentRecord knots;
      const bool hasCurve = ZelResampleCurveAtKnots(0, {}, {}, static_cast<uint16_t>(row), &knots) == kZelError_None;
      // The camera may have recorded one that only other cameras have. It counts as none, and may be set again.
      const bool mayBeAsShot = !photo_.atCapture || row == photo_.atCapture->GetOr(prop::ToneCurveRow, 0);
      if (!hasCurve && !mayBeAsShot) return kZelError_NotSupported;
      [[fallthrough]];
    }
    case kZelPropertyAutoBrightness:
    case kZelPropertyColorMoireReduction:  // HDR mode goes without these
      return photo_.modes.hdr > 0 ? kIgnored : Write();
    case kZelPropertyColorSpace: {
      const uint32_t space = Value<uint32_t>();
      if (space == kNoValue) return kIgnored;  // hosts know this value to be passed over
      const bool isHDR = photo_.modes.hdr == 1 || photo_.facts.fileKind == kZelFileKind_HEIF;
      if (isHDR && photo_.parse) return kIgnored;  // the colour space of such pictures cannot be chosen
      if (space == 0 && photo_.parse) Replace(photo_.parse->GetOr(prop::ColorSpace, 1));  // that of the file
      return Write();
    }
    case kZelPropertySharpnessMode:  // the other mode needs RAW data, and would leave the picture unsharpened
      if (photo_.status.parsed && !photo_.facts.isRaw()) Replace(kSharpenPicture);
      return Write();
    case kZelPropertyColorFilterPattern:
    case kZelPropertyWhiteBalanceRecord:  // no edits: they replace what the file says
      return photo_.parse ? photo_.parse->SetPropertyData(id_, 0, size_, data_) : kIgnored;
    case kZelPropertyRawSizeCode:
      return RawSize();
    case kZelPropertyShotSetting:
      return ShotSetting();
    case kZelPropertyFrameSelection:
    case kZelPropertyMovieFrameSelection:
      return SelectedFrame();
    case kZelPropertyUseLiraReference:
      return photo_.status.parsed && !OffersLiraReference(photo_) ? kZelError_NotSupported : Write();
    default:
      return Write();
  }
}

}  // namespace

ZelError zel::WriteProperty(PhotoState& photo, ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  const ChangeScope scope(photo);
  return PropertyWrite(photo, id, index, size, data).Run();
}

ZelError zel::WritePropertyState(PhotoState& photo, ZelPropertyID id, uint32_t state) {
  const ChangeScope scope(photo);
  CZelCombinedRecipe view(photo.layers());
  // As for the amounts (RulesOfLens): a correction that no develop makes cannot be switched on.
  const auto isMissing = [&](auto setting) {
    return IsMissingLensCorrection(view, photo.atCapture.get(), setting, view.GetOr(setting, 0));
  };
  bool refused = false;
  if (photo.status.parsed && id == kZelPropertyDiffractionCorrection)
    refused = !OffersDiffractionCorrection(photo) || (state != 0 && isMissing(prop::DiffractionCorrection));
  if (photo.status.parsed && id == kZelPropertyChromaticAberrationCorrection && state != 0)
    refused = isMissing(prop::ChromaticAberrationCorrection) || isMissing(prop::ChromaticAberrationRed) ||
              isMissing(prop::ChromaticAberrationBlue);
  return refused ? kZelError_NotSupported : view.SetPropertyState(id, state);
}

/*
 * Runs the conversion of one maker note. A MakerNote is built from the setter, StoreDefaults
 * writes starting values, and the rows of kSteps then run in table order with that one note as
 * their shared memory. After the loop come the values that need what the steps gathered: white
 * levels, capabilities, image areas, the crop rectangle, dust data and crop margins. Results go
 * into the property container, where a later store replaces an earlier one, so defaults must
 * precede the steps and corrections must follow them.
 */
#include "container/maker_note/conversion.h"

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "container/maker_note/capabilities.h"
#include "container/maker_note/lens_dumps.h"
#include "container/maker_note/steps.h"
#include "container/maker_note/tilt_shift.h"
#include "container/store.h"

namespace zel {
namespace {

struct Step {
  // A tag whose value is empty counts as absent. Several rows may name the same tag, as with
  // 0x0093, 0x4001 and 0x4016; each runs at its own place in the sequence.
  uint16_t tag;  // runs only when the note has this tag; 0: always
  const char* what;
  MakerNoteStep run;
};

// The order matters: see the header.
constexpr Step kSteps[] = {
    {0, "what an earlier read left", ForgetOldestValues},
    {0x0001, "shooting settings", TakeShootingSettings},
    {0, "lens id and focal length", IdentifyLens},
    {0x0003, "targets of automatic brightness", TakeBrightnessTargets},
    {0x0004, "shot settings", TakeShotSettings},
    {0x0016, "rotation", TakeRotation},
    {0x001D, "word of 0x001D", TakeWord001D},
    {0x0099, "custom functions", TakeCustomFunctions},
    {0x009A, "aspect ratio", TakeAspect},
    {0x0093, "file settings", TakeFileSettings},
    {0x0093, "upper half of the lens id", TakeUpperLensID},
    {0, "restoration file id", FindRestorationFile},
    {0x0097, "dust data", TakeDustData},
    {0x0098, "crop margins", TakeCropMargins},
    {0x00A0, "processing settings", TakeProcessingSettings},
    {0x00A1, "colour tables", TakeColorTable00A1},
    {0x00A7, "sensor table", TakeSensorTable00A7},
    {0x00A8, "second sensor table", TakeSensorTable00A8},
    {0x00AA, "measured colour", TakeMeasuredColor},
    {0x002E, "white-balance shift", TakeWhiteBalanceShift},
    {0x0032, "mark of a series", TakeSeriesMark},
    {0x4001, "colour data", TakeColorData},
    {0x4001, "colour data follow-up", TakeLevelsOfColorData},
    {0x4002, "sample conversion table", TakeSampleConversionTable},
    {0x4008, "base of a user Lookset", TakeUserLooksetBase},
    {0x4009, "base of a nested user Lookset", TakeNestedLooksetBase},
    {0x4015, "lens data", TakeLensRecord},
    {0, "presets", TakePresetBlock},
    {0x4018, "lighting settings", TakeLightingSettings},
    {0x4016, "lens corrections", TakeCorrectionSwitches},
    {0x4016, "lens switches that restoration replaces", ClearLensSwitchesForModel},
    {0x4021, "neutral colour", TakeNeutralColor},
    {0x4026, "gamut settings", TakeGamutSettings},
    {0x402E, "colour table 402E", TakeBlock402E},
    {0x403A, "colour table 403A", TakeBlock403A},
    {0x4031, "colour table 4031", TakeBlock4031},
    {0, "lens manufacturing data", TakeManufacturingData},
    {0x403F, "frame series", TakeFrameSeries},
    {0x4049, "user data", TakeUserData},
    {0x404C, "large presets", TakeLargePresetBlock},
    {0x404D, "preset curves", TakeSeparatePresetCurves},
    {0, "distance of fixed lenses", TakeFixedLensDistance},
    {0, "Lookset details of RAW movies", TakeMovieLooksetDetails},
    {0, "white levels", TakeHDRWhiteLevels},
    {0, "bias of the white level", TakeWhiteLevelBias},
    {0, "aspect publication", PublishAspect},
    {0, "lens identification", PublishLens},
    {0, "Looksets of the oldest models", TakeOldestLooksets},
    {0, "white balance of the oldest models", BuildOldestWhiteBalance},
};

// What the camera's pictures offer: a rule of the model for each property.
struct Capability {
  Property<uint32_t> property;
  bool (*offers)(const MakerNote&);
};
// Order is free here, but OffersToneCurveRow has a side effect: StoreCapabilities recognises it by
// its id.
constexpr Capability kCapabilities[] = {
    {prop::OffersLookset135, OffersLookset135},
    {prop::OffersFineLookset, OffersFineLookset},
    {prop::OffersWhiteBalance23, OffersWhiteBalance23},
    {prop::OffersDiffractionCorrection, OffersDiffractionCorrection},
    {prop::UsesKTOStep, UsesKTOStep},
    {prop::OffersToneCurveRow, OffersToneCurveRow},
};

void StoreDefaults(MakerNote& note) {
  constexpr uint32_t kNeutral[] = {1024, 1024, 1024, 1024};
  Store(note.data, prop::WhiteBalanceMode, kZelWhiteBalance_AsShot);
  StoreBytes(note.data, kZelPropertyAsShotWhiteBalanceLevels, kNeutral, sizeof kNeutral);
  StoreBytes(note.data, kZelPropertyChannelGains, kNeutral, sizeof kNeutral);
  // This value comes from a field of the setter, not through Tag, so no row of kSteps is needed
  // for it.
  if (!ZelIsHighBitSystemCameraModel(note.modelID))
    Store(note.data, prop::MakerNote003FValue, note.setter.makerNoteWord3F);
}

// Runs after the steps, so that the rules see the filled note and a tone-curve row that a step has
// stored can still be withdrawn when the model does not offer one.
void StoreCapabilities(MakerNote& note) {
  for (const Capability& capability : kCapabilities) {
    const bool offers = capability.offers(note);
    Store(note.data, capability.property, offers);
    if (capability.property.id == kZelPropertyOffersToneCurveRow && !offers)
      note.data.ResetIfHeld(prop::AsShotToneCurveRow);
  }
}

uint32_t HasUserData(const MakerNote& note) {
  // An unknown model has index 0 and therefore ends here too.
  if (note.modelIndex <= 90) return 0;
  if (note.modelIndex >= 92) return note.userData;
  // Index 91 alone is judged by other values: the reduced size must be recorded, and the low byte
  // of the aspect kind must be 13, so 0x010D passes. An absent word reads as 0xFFFF and so counts
  // as not recorded.
  return note.Word(kReducedRawSize, 0xFFFF) != 0xFFFF && (note.aspectKind & 0xFF) == 13;
}

// The images as the file describes them, each only when it exists.
void StoreImages(MakerNote& note) {
  CMetaDataSetter& setter = note.setter;
  CZelPropertyContainer& data = note.data;
  const auto store = [&](CMetaDataSetter::Image which, Property<ZelImageAreaRecord> property) {
    if (setter.images[which].present == 1) Store(data, property, setter.images[which]);
  };
  store(CMetaDataSetter::Thumbnail, prop::ThumbnailImageArea);
  store(CMetaDataSetter::Preview, prop::PreviewImageArea);
  store(CMetaDataSetter::Reduced, prop::ReducedImageArea);
  // Stays false without a main image, so the property at the end is stored in either case.
  bool hasSecond = false;
  if (setter.images[CMetaDataSetter::Main].present == 1) {
    store(CMetaDataSetter::Main, prop::ImageArea);
    store(CMetaDataSetter::Main, prop::FullImageArea);
    store(CMetaDataSetter::Second, prop::DualPhotodiodeImageArea);
    ZelImageAreaRecord second = {};
    // Asks the container rather than the setter, because the lambda stores nothing when the second
    // image is not present.
    hasSecond = data.Get(prop::DualPhotodiodeImageArea, &second) == kZelError_None && second.present;
    Store(data, prop::HasUserData, HasUserData(note));
    StorePixelPitch(data);
    ZelCalcTiltShiftGeometry(data);
    // Comes last because the dump prints the pixel pitch and the tilt-shift values that the
    // container holds by then.
    DumpLensData(note);
  }
  Store(data, prop::HasDualPhotodiodeImage, hasSecond);
}

}  // namespace

// Members are initialised in the order of their declaration: the model id needs `data`, and key
// and index need the model id. Keep that order in the struct. A file without its own model key
// uses the id as the key.
MakerNote::MakerNote(CMetaDataSetter& of)
    : setter(of),
      data(of.data()),
      modelID(data.GetOr(prop::ModelID, 0)),
      modelKey(data.GetOr(prop::ModelKey, modelID)),
      modelIndex(GetModelIndex(modelID)) {}

void SetMetadataProperties(CMetaDataSetter& setter) {
  MakerNote note(setter);
  StoreDefaults(note);
  for (const Step& step : kSteps)
    if (step.tag == 0 || !note.Tag(step.tag).empty()) step.run(note);

  // Automatic brightness was on where AsShotAutoBrightnessOn says so. Its strength alone would lift photos of cameras
  // that do not offer it, and hosts could not switch it off.
  note.data.SetStateIfHeld(prop::AutoBrightness, 0);
  // Overrides what the steps may have stored, such as the brightness flag from the custom
  // functions, and therefore has to follow the loop.
  if (!ZelIsRawFileKind(setter.kind)) {
    Store(note.data, prop::AsShotAutoBrightnessOn, 0);
    Store(note.data, prop::IsSmallRaw, 0);
  }
  PublishWhiteLevels(note);
  StoreCapabilities(note);
  // HDR shots of this group report a preview of zero size. The change is made in the setter before
  // StoreImages copies the area; `present` is untouched, so the area itself is still stored.
  if (ZelIsGen100GroupModel(note.modelID) && note.data.GetOr(prop::IsHDRShot, 0) == 1) {
    setter.images[CMetaDataSetter::Preview].width = 0;
    setter.images[CMetaDataSetter::Preview].height = 0;
  }
  StoreImages(note);

  PublishCropRectangle(note);
  StoreBytes(note.data, kZelPropertyDustDeleteData, note.dustData);
  // Hosts get top, bottom, left, right, which is not the order of the fields in MakerNote. Margins
  // that no step has set go out as zeros.
  const uint32_t margins[] = {note.cropTop, note.cropBottom, note.cropLeft, note.cropRight};
  StoreBytes(note.data, kZelPropertyCropMargins, margins, sizeof margins);
}

}  // namespace zel

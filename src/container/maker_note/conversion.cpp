#include "container/maker_note/conversion.h"

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "container/store.h"

namespace zel {
namespace {

struct Step {
  uint16_t tag;  // runs only when the note has this tag; 0: always
  const char* what;
  MakerNoteStep run;  // null until it is written
};

// The order matters: see the header.
constexpr Step kSteps[] = {
    {0x0001, "shooting settings", nullptr},
    {0x0002, "focal values", nullptr},
    {0x000D, "lens id", nullptr},
    {0, "lens-id remapping and focal length", nullptr},
    {0x0003, "flash", nullptr},
    {0x0004, "shot settings", nullptr},
    {0x0016, "model variant", nullptr},
    {0x001D, "special mode", nullptr},
    {0x0099, "custom functions", nullptr},
    {0x009A, "aspect ratio", nullptr},
    {0x0093, "file settings", nullptr},
    {0x0093, "upper half of the lens id", nullptr},
    {0, "restoration file id", nullptr},
    {0x0097, "dust data", nullptr},
    {0x0098, "crop margins", nullptr},
    {0x00A0, "processing settings", nullptr},
    {0x00A1, "colour tables", nullptr},
    {0x00A4, "white-balance table of the oldest models", nullptr},
    {0x00A5, "white-balance nodes of the oldest models", nullptr},
    {0x00A7, "sensor table", nullptr},
    {0x00A8, "second sensor table", nullptr},
    {0x00AA, "measured colour", nullptr},
    {0x00AB, "white-balance reference of the oldest models", nullptr},
    {0x00AC, "white-balance pairs of the oldest models", nullptr},
    {0x002E, "white-balance shift", nullptr},
    {0x0032, "white-balance fine shift", nullptr},
    {0x4001, "colour data", nullptr},
    {0x4001, "colour data follow-up", nullptr},
    {0x4002, "sample conversion table", nullptr},
    {0x4003, "Lookset of the oldest models", nullptr},
    {0x4008, "black and white Lookset", nullptr},
    {0x4009, "toning Lookset", nullptr},
    {0x4015, "lens data", nullptr},
    {0x4005, "presets", nullptr},
    {0x4018, "lighting settings", nullptr},
    {0x4016, "lens corrections", nullptr},
    {0x4016, "lens switches of models without these corrections", nullptr},
    {0x4021, "multiple exposure", nullptr},
    {0x4026, "HDR settings", nullptr},
    {0x402E, "colour table 402E", nullptr},
    {0x403A, "colour table 403A", nullptr},
    {0x4031, "colour table 4031", nullptr},
    {0x4033, "lens manufacturing data", nullptr},
    {0x403F, "frame series", nullptr},
    {0x4049, "user data", nullptr},
    {0x404C, "preset parameters", nullptr},
    {0x404D, "preset curves", nullptr},
    {0, "fixed lenses", nullptr},
    {0, "Lookset details of RAW movies", nullptr},
    {0, "white levels", nullptr},
    {0, "Lookset strength", nullptr},
    {0, "aspect publication", nullptr},
    {0, "lens identification", nullptr},
    {0, "Looksets and white balance of the oldest models", nullptr},
};

// What the camera's pictures offer: a rule of the model for each property.
struct Capability {
  U32 property;
  bool (*offers)(const MakerNote&);  // null until it is written
};
constexpr Capability kCapabilities[] = {
    {U32{kZelPropertyOffersLookset135}, nullptr},     {U32{kZelPropertyOffersFineLookset}, nullptr},
    {U32{kZelPropertyOffersWhiteBalance23}, nullptr}, {U32{kZelPropertyOffersDiffractionCorrection}, nullptr},
    {U32{kZelPropertyUsesKTOStep}, nullptr},          {U32{kZelPropertyOffersToneCurveRow}, nullptr},
};

// Between the capabilities and the images.
constexpr MakerNoteStep kPublishWhiteLevels = nullptr;
// Behind the images, for files with a main image.
constexpr MakerNoteStep kTiltShiftGeometry = nullptr;
constexpr MakerNoteStep kLensDumps = nullptr;
// The picture inside its crop margins.
constexpr MakerNoteStep kPublishCrop = nullptr;

void Run(MakerNoteStep step, MakerNote& note) {
  if (step) step(note);
}

void StoreDefaults(MakerNote& note) {
  constexpr uint32_t kNeutral[] = {1024, 1024, 1024, 1024};
  Store(note.data, U32{kZelPropertyWhiteBalanceMode}, 255);
  StoreBytes(note.data, kZelPropertyAsShotWhiteBalanceLevels, kNeutral, sizeof kNeutral);
  StoreBytes(note.data, kZelPropertyChannelGains, kNeutral, sizeof kNeutral);
  if (!ZelIsHighBitSystemCameraModel(note.modelID))
    Store(note.data, U32{kZelPropertyMakerNote003FValue}, note.setter.makerNoteWord3F);
}

void StoreCapabilities(MakerNote& note) {
  for (const Capability& capability : kCapabilities) {
    if (!capability.offers) continue;
    const bool offers = capability.offers(note);
    Store(note.data, capability.property, offers);
    if (capability.property.id == kZelPropertyOffersToneCurveRow && !offers)
      (void)note.data.ResetProperty(kZelPropertyAsShotToneCurveRow);
  }
}

uint32_t HasUserData(const MakerNote& note) {
  if (note.modelIndex <= 90) return 0;
  if (note.modelIndex >= 92) return note.userData;
  return note.Word(kReducedRawSize, 0xFFFF) != 0xFFFF && (note.aspectKind & 0xFF) == 13;
}

// The images as the file describes them, each only when it exists.
void StoreImages(MakerNote& note) {
  CMetaDataSetter& setter = note.setter;
  CZelPropertyContainer& data = note.data;
  const auto store = [&](CMetaDataSetter::Image which, ImageArea property) {
    if (setter.images[which].present == 1) Store(data, property, setter.images[which]);
  };
  store(CMetaDataSetter::Thumbnail, ImageArea{kZelPropertyThumbnailImageArea});
  store(CMetaDataSetter::Preview, ImageArea{kZelPropertyPreviewImageArea});
  store(CMetaDataSetter::Reduced, ImageArea{kZelPropertyReducedImageArea});
  bool hasSecond = false;
  if (setter.images[CMetaDataSetter::Main].present == 1) {
    store(CMetaDataSetter::Main, ImageArea{kZelPropertyImageArea});
    store(CMetaDataSetter::Main, ImageArea{kZelPropertyFullImageArea});
    store(CMetaDataSetter::Second, ImageArea{kZelPropertyDualPhotodiodeImageArea});
    ZelImageAreaRecord second = {};
    hasSecond = data.Get(ImageArea{kZelPropertyDualPhotodiodeImageArea}, &second) == kZelError_None && second.present;
    Store(data, U32{kZelPropertyHasUserData}, HasUserData(note));
    Run(kTiltShiftGeometry, note);
    Run(kLensDumps, note);
  }
  Store(data, U32{kZelPropertyHasDualPhotodiodeImage}, hasSecond);
}

}  // namespace

MakerNote::MakerNote(CMetaDataSetter& of)
    : setter(of),
      data(of.data()),
      modelID(data.GetOr(U32{kZelPropertyModelID}, 0)),
      modelKey(data.GetOr(U32{kZelPropertyModelKey}, modelID)),
      modelIndex(GetModelIndex(modelID)) {}

}  // namespace zel

void SetMetadataProperties(CMetaDataSetter& setter) {
  using namespace zel;
  MakerNote note(setter);
  StoreDefaults(note);
  for (const Step& step : kSteps)
    if (step.run && (step.tag == 0 || !note.Tag(step.tag).empty())) step.run(note);

  if (!ZelIsRawFileKind(setter.kind)) {
    Store(note.data, U32{kZelPropertyAsShotAutoBrightnessOn}, 0);
    Store(note.data, U32{kZelPropertyIsSmallRaw}, 0);
  }
  Run(kPublishWhiteLevels, note);
  StoreCapabilities(note);
  if (ZelIsGen100GroupModel(note.modelID) && note.data.GetOr(Property<uint16_t>{kZelPropertyIsHDRShot}, 0) == 1) {
    setter.images[CMetaDataSetter::Preview].width = 0;
    setter.images[CMetaDataSetter::Preview].height = 0;
  }
  StoreImages(note);

  Run(kPublishCrop, note);
  StoreBytes(note.data, kZelPropertyDustDeleteData, note.dustData);
  const uint32_t margins[] = {note.cropTop, note.cropBottom, note.cropLeft, note.cropRight};
  StoreBytes(note.data, kZelPropertyCropMargins, margins, sizeof margins);
}

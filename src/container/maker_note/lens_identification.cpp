// Which lens took the shot, from the places in which cameras tell it, and the lens records that belong to it.
#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "container/maker_note/compact_lens_record.h"
#include "container/maker_note/dust_data.h"
#include "container/maker_note/lens_ids.h"
#include "container/maker_note/lens_info_record.h"
#include "container/maker_note/lens_manufacturing.h"
#include "container/maker_note/steps.h"
#include "container/store.h"
#include "lens/debug_config.h"
#include "lens/extenders.h"
#include "lens/lens_description.h"
#include "lens/restoration/file_ids.h"

namespace zel {
namespace {

// Marks a lens that could not be told. IdentifyLens does not store it, and TakeUpperLensID takes
// it as an empty lower half.
constexpr uint32_t kNoLens = 0xFFFFFFFF;
constexpr NoteWord kFocalValue{0x0002, 1};
constexpr NoteWord kUpperLensID{0x0093, 61};

// Cameras whose one lens is known by the camera; the oldest compact cameras are not among them.
bool HasFixedLens(const MakerNote& note) { return !ZelIsSystemCameraModel(note.modelID) && note.modelIndex >= 25; }

}  // namespace

// The id passes through four stages, each working on the result of the one before: the value
// already in the note, tag 0x000D as a stand-by, the remapping for the oldest models, and the
// debug setting. The debug id comes last so that it is used exactly as it was set and is not
// remapped.
void IdentifyLens(MakerNote& note) {
  const ByteView early = note.Tag(0x000D);
  // Fourteen bytes are needed because the id sits in bytes 12 and 13. It is read as big-endian
  // whatever the byte order of the note.
  if (early.size() >= 14 && (note.lensID == 0 || note.lensID == kNoLens))
    note.lensID = early.WithOrder(ByteOrder::Big).Get<uint16_t>(12);
  note.lensID = RemapLensId(note.lensID, note.shortFocalLength, note.longFocalLength, note.modelID);
  if (const auto settings = ActiveLensDebugSettings(); settings && settings->replaceLensId != 0)
    note.lensID = static_cast<uint32_t>(settings->replaceLensId);
  if (note.lensID != kNoLens) Store(note.data, prop::LensID, note.lensID);

  // Fills in a focal length only where none is stored or the stored one is 0. The recorded value
  // counts in units per millimetre: 100 with 2 units gives 50.0. The test of the units also keeps
  // the division from dividing by zero.
  const uint16_t focal = note.Word(kFocalValue), units = note.Word(kFocalUnits);
  if (focal != 0 && units != 0 && note.data.GetOr(prop::FocalLength, 0) == 0)
    Store(note.data, prop::FocalLength, static_cast<double>(focal) / units);
}

// The frames of RAW movies may bring this half alone; the other one then comes from an earlier frame.
void TakeUpperLensID(MakerNote& note) {
  const auto upper = note.Tag(kUpperLensID.tag).TryGet<uint16_t>(2 * size_t{kUpperLensID.index});
  if (!upper) return;
  // An upper half of 1 and a known id of 0x00B6 make 0x000100B6. The marker for no lens has to
  // count as 0, since joining its set bits with anything would give the marker again.
  const uint32_t known = note.data.GetOr(prop::LensID, 0);
  note.lensID = uint32_t{*upper} << 16 | (known == kNoLens ? 0 : known);
  Store(note.data, prop::LensID, note.lensID);
}

// Works from note.lensID and the stored focal length, so it has to run after IdentifyLens. When
// the lookup finds no file, the property stays as it was.
void FindRestorationFile(MakerNote& note) {
  const auto focalLength = ToInt<uint32_t>(note.data.GetOr(prop::FocalLength, 0));
  if (const auto file =
          LookupRestorationLensFileId(note.lensID, focalLength, note.shortFocalLength, note.longFocalLength))
    StoreBytes(note.data, kZelPropertyRestorationFileID, &*file, sizeof *file);
}

void TakeDustData(MakerNote& note) {
  if (WritesDustData(note.modelID)) note.dustData = BuildTag0097Packet(note.Tag(0x0097), note.focusDistance);
}

void TakeLensRecord(MakerNote& note) {
  // Other files than RAW are read only when their picture already had its distortion corrected in
  // part or in full, as HasBaseDistortion tells.
  if (!ZelIsRawFileKind(note.setter.kind) && note.data.GetOr(prop::HasBaseDistortion, 0) == 0) return;
  const ByteView record = note.Tag(0x4015);
  const bool isOldCompact = ZelIsOldCompactModel(note.modelID);
  // Stays at zeros for a record of less than two bytes. The zeros are stored all the same, so the
  // three properties do not keep values from elsewhere.
  ZelLensGeometry geometry;
  if (record.size() >= 2)
    geometry = ZelIsSystemCameraModel(note.modelID) || ZelIsRecentCompactModel(note.modelID)
                   ? DecodeLensInfoRecord(note.data, record, isOldCompact)
                   : DecodeCompactLensRecord(note.data, record, isOldCompact, note.setter.sensor);
  Store(note.data, prop::RecordedPixelPitch, geometry.pixelPitch);
  Store(note.data, prop::PixelPitchReferenceWidth, geometry.referenceWidth);
  Store(note.data, prop::LensGeometryWord3, geometry.third);
}

// The restoration of lens aberrations already does what these two corrections do.
void ClearLensSwitchesForModel(MakerNote& note) {
  if (note.modelID != 0x80000349 && note.modelID != 0x412) return;
  ZelLensParam param;
  // Needs the corrections that the lens record brought, so it has to run after TakeLensRecord.
  // Without them there is nothing to clear.
  if (note.data.GetOr(prop::AsShotRestorationOn, 0) == 0 ||
      note.data.Get(prop::AsShotLensCorrections, &param) != kZelError_None)
    return;
  // The diffraction switch is held twice, in this structure and as a property of its own. Both are
  // cleared so that they agree.
  param.bChromaticAberration = param.bApplyDiffraction = 0;
  Store(note.data, prop::AsShotLensCorrections, param);
  Store(note.data, prop::AsShotDiffractionOn, 0);
}

void TakeManufacturingData(MakerNote& note) {
  // Starts at zeros because the decoder writes nothing for a short record. These three models skip
  // the record as well, yet debug values still apply and the correction is stored in each case.
  ZelLensManuCorrection correction = {};
  if (note.modelID != 0x80000406 && note.modelID != 0x80000417 && note.modelID != 0x412)
    DecodeLensManufactData(note.Tag(0x4033), &correction);
  if (const auto settings = ActiveLensDebugSettings()) ApplyManufacturingOverrides(*settings, &correction);
  Store(note.data, prop::LensManufacturingCorrection, correction);
}

// Replaces the lens properties that IdentifyLens stored with those of the resolved lens. The work
// is done on a copy: note.lensID keeps the earlier id.
void PublishLens(MakerNote& note) {
  ZelShotLens lens = {note.lensID, note.shortFocalLength, note.longFocalLength, note.data.GetOr(prop::FocalLength, 0)};
  ResolveLensVariant(lens, note.modelID, note.Word(kApertureCode), note.Word(kLensState), note.Word(kFocalPosition));
  if (HasFixedLens(note)) {
    lens.lensId = FixedLensId(note.modelID);
    const bool isKnown = lens.lensId != kNoLens;
    Store(note.data, prop::RecordedSubjectDistance, isKnown ? note.Word(kSubjectDistance) : kNoValue);
  }
  Store(note.data, prop::LensID, lens.lensId);
  Store(note.data, prop::ShortestFocalLength, lens.minFocal);
  Store(note.data, prop::LongestFocalLength, lens.maxFocal);
  Store(note.data, prop::FocalLength, lens.focalLength);

  const uint32_t typeCode = MapLensTypeCode(note.modelID, note.Word(kTeleconverterKind));
  // Gets the values after ResolveLensVariant, so a built-in teleconverter that was in use is
  // already part of the focal lengths compared here.
  const uint32_t factor = DetectExtender(lens.lensId, ToInt<uint32_t>(lens.focalLength), lens.minFocal, lens.maxFocal);
  const bool extended = factor != 0;
  if (extended) Store(note.data, prop::TeleconverterFactor, factor);
  // The mask passes over bits 0, 8 and 12 and all above bit 15. Ids such as 0, 1, 256 and 4097
  // therefore give zero and get a type code only together with an extender.
  if (extended || (lens.lensId & 0xEEFE) != 0) Store(note.data, prop::LensTypeCode, typeCode);
}

}  // namespace zel

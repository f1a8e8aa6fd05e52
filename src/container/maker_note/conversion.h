// The maker-note conversion: turns the values that a camera recorded into properties of the parse data. It is one fixed
// sequence of steps; later steps read what earlier ones kept in MakerNote and overwrite what they stored.
#pragma once

#include "container/metadata_setter.h"

namespace zel {

// The last step of every metadata read. `setter` is set up.
void SetMetadataProperties(CMetaDataSetter& setter);

// A 16-bit element of a maker-note value.
struct NoteWord {
  uint16_t tag;
  uint16_t index;
  uint32_t notRecorded = 0x10000;  // the value with which the camera says so, where there is one
};

// Elements that steps of several files need.
inline constexpr NoteWord kFocalUnits{0x0001, 25};
inline constexpr NoteWord kApertureCode{0x0001, 26};
inline constexpr NoteWord kReducedRawSize{0x0001, 46};
inline constexpr NoteWord kCameraWhiteBalance{0x0004, 7};
inline constexpr NoteWord kSubjectDistance{0x0004, 19};
inline constexpr NoteWord kLegacyShiftSelector{0x0093, 3};
inline constexpr NoteWord kLegacyWhiteBalanceShift{0x0093, 4};
inline constexpr NoteWord kTeleconverterKind{0x0093, 26, 0xFFFF};
inline constexpr NoteWord kFocalPosition{0x0093, 28};
inline constexpr NoteWord kLensState{0x0093, 29};
inline constexpr NoteWord kCurveTail{0x0093, 45, 0x7FFF};
inline constexpr NoteWord kLegacyWhiteBalanceMode{0x00A0, 8};  // in its low byte

// What the steps of one conversion work on and hand on.
struct MakerNote {
  explicit MakerNote(CMetaDataSetter& setter);

  // The value of a tag in little-endian order with its real size; empty when the file has none.
  ByteView Tag(uint16_t tag) const { return setter.MakerNoteValue(tag); }
  // One element, or `otherwise` where the value ends before it or does not exist.
  uint16_t Word(NoteWord word, uint16_t otherwise = 0) const {
    const uint16_t value = Tag(word.tag).GetOr<uint16_t>(2 * size_t{word.index}, otherwise);
    return value == word.notRecorded ? otherwise : value;
  }

  CMetaDataSetter& setter;
  CZelPropertyContainer& data;
  const uint32_t modelID;
  const uint32_t modelKey;    // chooses the layout of the colour data
  const uint32_t modelIndex;  // grows with the age of the camera's design; 0 for an unknown one

  uint16_t looksetID = 0xFFFF;
  uint32_t lensID = kNoValue;
  uint16_t longFocalLength = 0;
  uint16_t shortFocalLength = 0;
  uint32_t shootingMode = kNoValue;
  uint32_t focusDistance = 0;  // of the dust data, from the file settings
  int32_t temperatureOffset = 0, tintOffset = 0;
  int32_t referenceWhiteLevel = 0;
  double hdrBias = 0;         // EV by which the white level of an HDR shot is raised
  bool combinedShot = false;  // made of several exposures
  bool neutralColor = false;
  bool colorEdited = false;
  bool userData = false;

  uint32_t aspectKind = 0;  // first word of the aspect record
  uint32_t aspectCode = 0;
  double aspectScaleX = 0;
  double aspectScaleY = 0;
  bool hasAspectRect = false;
  int64_t aspectRect[4] = {};  // x, y, width, height
  bool hasCropMargins = false;
  uint32_t cropLeft = 0, cropRight = 0, cropTop = 0, cropBottom = 0;

  std::vector<uint8_t> dustData;  // the packet made of tag 0x0097
};

using MakerNoteStep = void (*)(MakerNote&);

}  // namespace zel

// The maker-note conversion: turns the values that a camera recorded into properties of the parse data. It is one fixed
// sequence of steps; later steps read what earlier ones kept in MakerNote and overwrite what they stored.
#pragma once

#include "container/metadata_setter.h"

// The last step of every metadata read. `setter` is set up.
void SetMetadataProperties(CMetaDataSetter& setter);

namespace zel {

// What the steps of one conversion work on and hand on.
struct MakerNote {
  explicit MakerNote(CMetaDataSetter& setter);

  // The value of a tag in little-endian order with its real size; empty when the file has none.
  ByteView Tag(uint16_t tag) const { return setter.MakerNoteValue(tag); }

  CMetaDataSetter& setter;
  CZelPropertyContainer& data;
  const uint32_t modelID;
  const uint32_t modelKey;    // chooses the layout of the colour data
  const uint32_t modelIndex;  // grows with the age of the camera's design; 0 for an unknown one

  uint16_t looksetID = 0xFFFF;
  uint32_t lensID = 0xFFFFFFFF;
  uint16_t longFocalLength = 0;
  uint16_t shortFocalLength = 0;
  uint32_t referenceWhiteLevel = 0;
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

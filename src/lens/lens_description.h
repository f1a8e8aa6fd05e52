// All that the lens corrections need to know about the lens of one picture.
#pragma once

#include <cstdint>

#include "core/blob.h"
#include "lens/lens_records.h"
#include "property/property_container.h"

struct ZelLensDescription {
  uint32_t modelId;
  uint32_t lensId;
  uint32_t fNumber10;
  int32_t focusPosition;
  uint32_t coarseDistance;
  float longestFocalLength, shortestFocalLength, focalLength;  // mm
  uint32_t openAperture, apertureWord, setAperture;
  uint32_t lensDataSize;
  const uint8_t* lensData;
  uint32_t isLens13Or490;
  uint32_t distortionMode;
  uint32_t restorationFileId;
  uint32_t lensTypeCode, assumedLensType, teleconverterFactor;
  uint32_t hasStoredEntry;  // the camera brought the points itself
  uint32_t reciprocalDistance;
};
static_assert(sizeof(ZelLensDescription) == 88);

namespace zel {

// `distance` is the setting kZelPropertySubjectDistance. The description points into the lens data.
ZelLensDescription BuildLensDescription(ICZelPropertyContainer& source, const CZelData& lensData, double distance);
// Ten times the f-number of the shot; 0 when the file does not tell it.
uint32_t RecordedFNumber10(ICZelPropertyContainer& source);

// The points that the camera sent along, when it meant them to be used.
bool GetStoredLensEntry(ICZelPropertyContainer& source, ZelLensEntry* entry);
bool IsLens13Or490(uint32_t lensId);
// The id under which the lens of a camera that has only one is known; 0xFFFFFFFF for three old cameras.
uint32_t FixedLensId(uint32_t modelId);
// The data of tilt-shift lenses count only for shots that name the lens as one.
bool IsShiftLensEntryUsable(ICZelPropertyContainer& source, uint32_t lensId);

}  // namespace zel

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
  uint32_t word10060, teleconverterIndex, word10065;
  uint32_t hasStoredEntry;  // the camera brought the points itself
  uint32_t reciprocalDistance;
};
static_assert(sizeof(ZelLensDescription) == 88);

// False when nothing is known about the lens. `distance` is the setting kZelPropertySubjectDistance.
bool BuildLensDescription(ICZelPropertyContainer& source, const CZelData& lensData, double distance,
                          ZelLensDescription* description);
// The points for this lens, from the camera or from the lens data.
bool GetLensEntry(ICZelPropertyContainer& source, const CZelData& lensData, const ZelLensDescription& description,
                  ZelLensEntry* entry);

// What a lens makes of the distance setting.
struct ZelLensDataDefaults {
  double distance = 10.0;         // where the setting starts
  uint32_t availability[4] = {};  // kZelPropertyLensDataFlags
};
// False when the lens data say nothing about this lens. Also completes the description.
bool EvaluateLensDataDefaults(const CZelData& lensData, bool hasStoredEntry, uint32_t recordedDistance,
                              ZelLensDescription* description, ZelLensDataDefaults* defaults);

// The points that the camera sent along, when it meant them to be used.
bool GetStoredLensEntry(ICZelPropertyContainer& source, ZelLensEntry* entry);
bool IsLens13Or490(uint32_t lensId);
// The id under which the lens of a camera that has only one is known; 0xFFFFFFFF for three old cameras.
uint32_t FixedLensId(uint32_t modelId);
// The data of tilt-shift lenses count only for shots that name the lens as one.
bool IsShiftLensEntryUsable(ICZelPropertyContainer& source, uint32_t lensId);

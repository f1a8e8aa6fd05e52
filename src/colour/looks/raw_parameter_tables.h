// How much colour the RAW stage leaves, by brightness and by hue: tables that depend on the camera, the preset and the
// sensitivity.
#pragma once

#include <cstdint>

#include "property/looksets.h"

enum ZelRawParamKind : uint32_t {
  kZelRawParam_GreenRed = 0,          // by how far green lies above red
  kZelRawParam_GreenBlue = 1,         // by how far green lies above blue
  kZelRawParam_Luminance = 2,         // by brightness
  kZelRawParam_GreenRedNegative = 3,  // by how far red lies above green
};

struct ZelRawParamQuery {
  uint32_t modelId = 0;
  bool highlightRange = false;                 // kZelPropertyHighlightRangeMode is above 1
  uint32_t looksetId = zel::kLooksetStandard;  // resolved: see ZelResolveLooksetId
  int32_t iso = 0;
  uint32_t colourSpace = 1;
  bool smallRaw = false;
  bool hdr = false;
  bool limitedMode = false;  // RAW movies with the built-in gamut table, for that colour space
  int32_t limitedColourSpace = -1;
  bool asSystemCamera = false;  // whatever the model is
};

namespace zel {

// 1024 gains in 1/1024. Answers the exposure in percent by which the tables are read, 95 or 100.
uint32_t SelectRawParamTable(ZelRawParamKind kind, const ZelRawParamQuery& query, uint16_t table[1024]);

// The place of a preset in lists; 32768 for one that is in none.
uint32_t ZelLooksetIdToIndex(uint32_t looksetId);

// Steps of sensitivity between which the tables change.
bool IsUpperHalfStopIso(int32_t iso);
bool IsIsoAbove1599(int32_t iso);
uint32_t GetIsoStepClass(int32_t iso);
uint32_t GetIsoStepClassShort(int32_t iso);

}  // namespace zel

// The camera's own colour data: what the maker note tells about white balance, one record for each image (parse
// kZelPropertyWhiteBalanceRecord). container/ fills it, the white-balance arithmetic reads it.
#pragma once

#include <cstddef>
#include <cstdint>

// Levels in the order R, G1, G2, B; 1024 is unit gain.
struct ZelWbTempRow {
  int32_t aKey;  // rises from row to row
  int32_t bKey;
  int32_t redRatio, blueRatio;
  int32_t temperature;  // kelvin; falls from row to row
};

struct ZelWbStoredRow {
  int32_t word0, word4;
  int32_t red, blue;
  int32_t temperature;
};

constexpr int kZelWbTempRows = 15;
using ZelWbTempTable = ZelWbTempRow[kZelWbTempRows];

struct ZelWbRecord {
  int16_t sets[8][4];        // stored presets
  int16_t targetSets[3][4];  // reference sets A1 to A3
  int16_t sourceSets[3][4];  // reference sets B1 to B3
  int16_t knots[12];         // (R, B) pairs: three level knots and the three targets that belong to them
  int16_t carryKnots[6];     // three (R, B) points for carrying levels over to another record
  int32_t keyRatio;          // factor in 1/1024 below the first key temperature
  int32_t keyWords[2];
  int32_t keyTemperatures[3];
  int16_t brightness;  // factor in 1/1024, 0 stands for 1024
  int16_t levelBase;   // the level of a ratio of 1024
  int32_t outputBase;
  int32_t normaliseToGreen;
  ZelWbStoredRow storedRows[kZelWbTempRows];
  uint8_t bytes484[20];
  ZelWbTempTable temperatures;
  uint8_t bytes804[20];
  int16_t correctionSet[4];  // levels of mode 13
  int16_t form;              // negative: the new form; the low 12 bits are a version code
  int16_t alternativeSet[4];
  uint16_t shiftSteps[3];  // reciprocal temperature for one step of shift; R and B factor of one step of tint, 1/2048
  int16_t words848[2];
  int16_t sets852[2][4];
  int16_t words868[4];
  int16_t clickCoefficients[4];
  int16_t words884[10];
  uint32_t words904[8];
  uint8_t bytes936[36];
  uint16_t words972[3];
  uint8_t bytes978[2];

  bool IsNewForm() const { return form < 0; }
};
static_assert(sizeof(ZelWbRecord) == 980);
static_assert(offsetof(ZelWbRecord, knots) == 112 && offsetof(ZelWbRecord, keyRatio) == 148 &&
              offsetof(ZelWbRecord, brightness) == 172 && offsetof(ZelWbRecord, storedRows) == 184 &&
              offsetof(ZelWbRecord, temperatures) == 504 && offsetof(ZelWbRecord, correctionSet) == 824 &&
              offsetof(ZelWbRecord, form) == 832 && offsetof(ZelWbRecord, shiftSteps) == 842 &&
              offsetof(ZelWbRecord, clickCoefficients) == 876 && offsetof(ZelWbRecord, words904) == 904);

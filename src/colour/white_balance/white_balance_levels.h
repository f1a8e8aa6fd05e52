// The integer arithmetic that every white-balance mode shares, and the completion of a freshly decoded record. All of
// it holds for any input: products are 64 bits wide, zero divisors have a stand-in.
#pragma once

#include <cstdint>

#include "colour/white_balance/white_balance_record.h"

// Rebuilds the temperature table and the brightness keys from the stored rows. Only for the oldest bodies; the other
// decoders fill them in themselves, and this would wipe theirs.
void ZelPrepareWbRecord(ZelWbRecord* record);

// Words 2 and 3 of the gain record receive the ratios of R and B to the mean green; 4096 is unity.
void ZelWbLevelsToGains(int32_t gains[4], int32_t r, int32_t g1, int32_t g2, int32_t b);

// The weighted mean of a and b.
int32_t ZelBlendByWeights(int32_t a, int32_t b, int32_t weightA, int32_t weightB);

// Multiplies levels by the record's brightness ratio for the temperature `key`; answers true.
bool ZelScaleWbLevels(int32_t out[4], const ZelWbRecord* record, const int32_t levels[4], int32_t key);

int32_t ZelTemperatureFromKey(const ZelWbRecord* record, int32_t aKey);
void ZelLevelsFromRatios(int32_t out[4], const ZelWbRecord* record, int32_t r, int32_t g1, int32_t g2, int32_t b);

// Click values into levels; 0 without a record, else 1.
uint32_t ZelConvertWbLevels(uint16_t levels[4], const ZelWbRecord* record, const int16_t values[4]);

// Scales levels to a green mean of `unit`.
void ZelNormalizeLevels(const int32_t in[4], int32_t out[4], int32_t unit);
// Levels below 1 are raised to 1, in the caller's array too.
void ZelLevelsToGains(int32_t levels[4], int32_t gains[4], int32_t unit);

struct ZelLevelBounds {
  int32_t redMax, redMin, blueMax, blueMin;
};
void ZelGainsToLevelsBounded(const int32_t gains[4], int32_t levels[4], int32_t unit, ZelLevelBounds bounds);

// For 256 input levels 0, 4, 8 ... 1020: where in the rising table they are reached, in steps of `step` (0: 212).
void ZelBuildInverseLevelTable(uint32_t out[256], const int32_t rising[256], uint32_t step);

namespace zel {

// A straight piece of a curve between two level knots, with its slope in 1/4096. It works on four times the level.
struct WbKnotLine {
  int64_t slope, intercept;

  static WbKnotLine Through(int64_t from, int64_t to, int64_t otherFrom, int64_t otherTo);
  int64_t Map(int64_t fourfoldLevel) const { return (slope * fourfoldLevel + 2048) / 4096 + intercept; }
};

// Differences and sums of two levels in relation to their mean, in 1/1024.
int32_t WbNormDiff(int64_t p, int64_t q);
int32_t WbNormSum(int64_t p, int64_t q);

constexpr int64_t ReciprocalTemperature(int64_t kelvin) { return kelvin == 0 ? 0 : 100'000'000 / kelvin; }

enum class WbColumn { Red, Blue };
int32_t WbRatioAtMired(const ZelWbRecord& record, int64_t mired, WbColumn column);

// A colour on the axes warm-cold (a) and green-magenta (b), in 1/1024.
struct WbChroma {
  int32_t a, b;
};
WbChroma WbGainsToAB(const int32_t gains[4]);    // in floating point
WbChroma WbLevelsToAB(const int32_t levels[4]);  // in integers
void WbReciprocalGains(const int16_t levels[4], int32_t gains[4]);

}  // namespace zel

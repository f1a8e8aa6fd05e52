// White balance: from the camera's colour data and a mode to the four levels R, G1, G2, B that a develop applies
// (1024 = unit gain), and the shift of such levels along temperature and tint.
// The record is the caller's own copy: a brightness factor of 0 in it is replaced by 1024.
#pragma once

#include <array>
#include <cstdint>

#include "colour/white_balance/white_balance_record.h"

enum ZelWbMode : uint32_t {
  kZelWbMode_Stored0 = 0,
  kZelWbMode_ClickSamples = 1,  // four sampled values
  kZelWbMode_CarriedOver = 2,   // levels measured under record A, for the camera of record B
  kZelWbMode_ColourWheel = 3,   // turns the levels that the output holds already
  kZelWbMode_Stored2 = 4,
  kZelWbMode_Stored1 = 5,
  kZelWbMode_Stored3 = 6,
  kZelWbMode_Stored5 = 7,
  kZelWbMode_Stored6 = 8,
  kZelWbMode_Stored7 = 9,
  kZelWbMode_Stored4 = 11,
  kZelWbMode_Temperature = 12,  // kelvin in the low half of the parameter
  kZelWbMode_Correction = 13,
};

struct ZelWbRequest {
  uint32_t mode;
  uint32_t parameter = 0;
  std::array<int32_t, 4> clicked = {};
  uint32_t styleCode = 0;
  uint32_t modelId = 0;
};

// False for a missing record, mode 10 and modes above 13.
bool ZelComputeWhiteBalance(uint16_t levels[4], uint16_t companion[4], ZelWbRecord* recordA, ZelWbRecord* recordB,
                            const ZelWbRequest& request);

void ZelColorWheelWb(uint16_t out[4], const uint16_t in[4], uint32_t hue, uint32_t amount, uint32_t strength);
bool ZelKelvinToWbLevels(int32_t out[4], int32_t* temperature, const ZelWbRecord* record, uint32_t kelvin);
void ZelWbLevelsToTemperature(int32_t out[4], int32_t* temperature, const ZelWbRecord* record, const int32_t values[4]);
void ZelFinishWbLevels(uint16_t out[4], uint16_t companion[4], const int32_t levels[4], const ZelWbRecord* record);

// For newer models, and for the others. 0 for a missing argument.
uint32_t ZelShiftWbLevels(int32_t out[4], const int32_t in[4], const ZelWbRecord* record, double tint,
                          double temperatureShift);
uint32_t ZelShiftWbLevelsLegacy(int32_t out[4], const int32_t in[4], ZelWbRecord* record, double tint,
                                double temperatureShift, uint32_t modelId);
